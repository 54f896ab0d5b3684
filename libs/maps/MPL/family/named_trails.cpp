/*
 * Answers questions about named trails from an SQL database that a product's family supplies. Each
 * query first lets OpenTrailDb() point the calling thread's manager at the right file, then makes
 * a work area and calls the engine with it. The search object itself has no state; what is open
 * belongs to the thread. Segments can also travel over a stack, where they are pushed in reverse
 * so that they come off in order.
 */
#include "MPL/family/named_trails.h"

#include <ranges>
#include <tuple>

#include "MPL/host.h"
#include "MPL/impl/products.h"
#include "MPL/map/features.h"
#include "TDB/product/family.h"
#include "THR/stack.h"
#include "WIN/files/file_operations.h"
#include "base/files/path.h"
#include "plat/utf8.h"

namespace mpl {
namespace {

using unt::Status_t;

// `search` is called as Status_t(work area, std::span of ids, count).
template <typename Search>
NamedTrailSearch_t::TrailIds_t FindIds(unsigned int most, Search search) {
    // The engine writes into the span, so the vector has its full length beforehand and is cut to
    // the number found. A failure cuts it to nothing.
    NamedTrailSearch_t::TrailIds_t ids(most);
    std::size_t count = 0;
    const Status_t status = search(NamedTrailWorkArea_t(), std::span(ids), count);
    ids.resize(status == Status_t::Ok ? count : 0);
    return ids;
}

// The path alone does not show that a file was replaced; another inode, size or time does.
bool AreSame(const plat::fs::Status& a, const plat::fs::Status& b) {
    return std::tie(a.device, a.inode, a.size, a.modified) ==
           std::tie(b.device, b.inode, b.size, b.modified);
}

}  // namespace

NamedTrailDbManager_t::NamedTrailDbManager_t() {
    mFileSystem.RegisterFileCollection(
        std::make_shared<mdb::SqlFileCollection_t>(mdb::db_class::gcNamedTrails));
}

void NamedTrailDbManager_t::Open(const std::wstring& path) {
    const std::string systemPath = base::file::SystemPath(path);
    plat::fs::Status status;
    // Taken before the file is opened. If it is replaced in between, the stored status is the
    // older one, and the next Open() sees the difference and opens it again.
    static_cast<void>(plat::fs::GetStatus(systemPath, status));  // without a file it stays empty
    if (mFile && mFile->FilePath() == systemPath && AreSame(status, mStatus)) {
        return;
    }
    // Done before the new file is tried, so a failure leaves no database and not that of another
    // family.
    Close();
    const auto file = std::make_shared<mdb::SqlFile_t>(systemPath);
    if (win::FileExists(path) && file->Open(unt::sql_mode::gcReadOnly)) {
        mFileSystem.AddFile(file);
        mFile = file;
        mStatus = status;
    }
}

void NamedTrailDbManager_t::Close() {
    if (mFile) {
        // The file system is told first, while mFile still names the file to remove.
        mFileSystem.RemoveFile(mFile);
        mFile.reset();
    }
}

std::wstring NamedTrailDbManager_t::DbPartNumber() const {
    return mFile ? plat::ReadableWide(mFile->PartNumber()) : L"";
}

NamedTrailDbManager_t& NamedTrailDbManager() {
    thread_local NamedTrailDbManager_t manager;
    return manager;
}

// The work area only borrows the databases, so there is nothing to close.
NamedTrailWorkArea_t::NamedTrailWorkArea_t() {
    MDB_user_hndl_type_struct host;
    static_cast<void>(MDB_init_named_trail(*this, host));  // IsOpen() tells
}

// The segments 21 and 22 go on as 22, 21 and then the count 2. Pop() thus gets the count first and
// then 21 and 22.
void TrailSegments_t::Push(thr::Stack_t& stack) const {
    for (const unt::MDB_trail_seg_type& segment : segments | std::views::reverse) {
        stack << segment;
    }
    stack << std::uint64_t{segments.size()};
}

void TrailSegments_t::Pop(thr::Stack_t& stack) {
    segments.clear();
    std::uint64_t count = 0;
    for (stack >> count; count > 0; --count) {
        unt::MDB_trail_seg_type segment;
        stack >> segment;
        segments.push_back(segment);
    }
}

thr::Stack_t& operator<<(thr::Stack_t& stack, const unt::MDB_trail_seg_type& segment) {
    return stack << segment.map_id << segment.link_id << segment.trail_id << segment.org_node_id
                 << segment.dst_node_id << ToPosition(segment.org_pnt)
                 << ToPosition(segment.dst_pnt);
}

// Reads the fields in exactly the reverse order of operator<<. A field added to one must be added
// at the mirrored place in the other.
thr::Stack_t& operator>>(thr::Stack_t& stack, unt::MDB_trail_seg_type& segment) {
    geo::Position_t origin, destination;
    stack >> destination >> origin >> segment.dst_node_id >> segment.org_node_id >>
        segment.trail_id >> segment.link_id >> segment.map_id;
    segment.org_pnt = scposn_type::cvt(origin);
    segment.dst_pnt = scposn_type::cvt(destination);
    return stack;
}

bool NamedTrailSearch_t::OpenTrailDb(std::uint32_t productId) const {
    const tdb::Family_t* family = impl::FamilyIfAny(tdb::FamilyIdOf(productId));
    const tdb::Family_t::Path_t path = family != nullptr ? family->NamedTrailsFile() : std::nullopt;
    if (path) {
        NamedTrailDbManager().Open(*path);
    }
    // Tells that the family names a file, not that it could be opened. In that case the manager
    // has no file, and the engine call that follows has to report it.
    return path.has_value();
}

NamedTrailSearch_t::TrailIds_t NamedTrailSearch_t::FindTrails(std::uint32_t productId,
                                                              const geo::Box_t& box,
                                                              unsigned int most) const {
    // The database is switched even when the box is empty.
    if (!OpenTrailDb(productId) || box.empty()) {
        return {};
    }
    return FindIds(most, [&](const auto& wa, auto ids, std::size_t& count) {
        return MDB_find_named_trail_ids(wa, ToEngineBox(box), scposn_type::cvt(box.Center()), ids,
                                        count);
    });
}

NamedTrailSearch_t::TrailIds_t NamedTrailSearch_t::FindTrailsByName(std::uint32_t productId,
                                                                    const geo::Box_t& /*box*/,
                                                                    const std::wstring& partOfName,
                                                                    unsigned int most) const {
    if (!OpenTrailDb(productId)) {
        return {};
    }
    return FindIds(most, [&](const auto& wa, auto ids, std::size_t& count) {
        // "ö_en" becomes "%ö_en%" and finds "Höhenweg". An empty part gives "%%", which matches
        // every name.
        return MDB_find_trails_by_name(wa, "%" + plat::ReadableUtf8(partOfName) + "%", ids, count);
    });
}

TrailSegments_t NamedTrailSearch_t::FindTrailSegments(std::uint32_t productId,
                                                      std::uint32_t trailId) const {
    if (!OpenTrailDb(productId)) {
        return {};
    }
    TrailSegments_t found;
    const auto append = [&](const unt::MDB_trail_seg_type& segment) {
        found.segments.push_back(segment);
        return true;
    };
    const NamedTrailWorkArea_t wa;
    unt::MDB_bbox_type box;
    // The first call fills the box that the second one needs, so the order matters. If either
    // fails, the segments gathered so far are dropped: callers get the whole trail or nothing.
    const bool isComplete = MDB_get_trail_bbox(wa, trailId, box) == Status_t::Ok &&
                            MDB_iterate_trail_segs(wa, trailId, append, box) == Status_t::Ok;
    return isComplete ? found : TrailSegments_t();
}

bool NamedTrailSearch_t::GetTrailInfo(std::uint32_t productId, std::uint32_t trailId,
                                      unt::MDB_trail_type& trail) const {
    // Clears what an earlier call left, also when no database is found.
    trail = {};
    // The work area is made only after OpenTrailDb() has switched the database.
    return OpenTrailDb(productId) &&
           MDB_get_trail_info(NamedTrailWorkArea_t(), trailId, trail) == Status_t::Ok;
}

bool NamedTrailSearch_t::GetTrailIcon(std::uint32_t productId, std::uint32_t trailId,
                                      std::vector<std::uint8_t>& icon) const {
    if (!OpenTrailDb(productId)) {
        return false;
    }
    const NamedTrailWorkArea_t wa;
    std::uint32_t size = 0;
    // Asked without a buffer, the engine tells the size. The second call then fills a vector of
    // that length. Without an icon `icon` keeps its old contents.
    if (MDB_get_trail_icon(wa, trailId, {}, size) != Status_t::Ok || size == 0) {
        return false;
    }
    icon.assign(size, 0);
    return MDB_get_trail_icon(wa, trailId, icon, size) == Status_t::Ok;
}

const NamedTrailSearch_t& NamedTrailSearch() {
    // Can be shared by all threads because it has no members; each thread has its own manager.
    static constexpr NamedTrailSearch_t cSearch;
    return cSearch;
}

}  // namespace mpl
