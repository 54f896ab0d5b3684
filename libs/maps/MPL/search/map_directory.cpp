/*
 * Opens a family's index together with a sort file and keeps the engine's state of both in one
 * work area, from which the other methods answer. Open() fills the host before the engine uses it,
 * then settles the code page, on which the encoding of the texts depends. The conversions between
 * record numbers and map ids turn a failed status into an exception that names the number, while
 * Passed() rethrows an error kept in the host.
 */
#include "MPL/search/map_directory.h"

#include <algorithm>
#include <utility>

#include "MPL/impl/reason.h"
#include "TDB/types.h"
#include "base/except.h"
#include "plat/utf8.h"

namespace mpl {
namespace {

using impl::Reason;
using unt::Status_t;

// The binary search needs the names in ascending order, or it can miss one that is there. With
// several files and none of that name, no choice is made.
std::wstring SortFileFor(const std::wstring& name, const Names_t& sortFiles) {
    if (std::ranges::binary_search(sortFiles, name)) {
        return name;
    }
    return sortFiles.size() == 1 ? sortFiles.front() : L"";
}

}  // namespace

MapDirectory_t::MapDirectory_t(std::uint16_t familyId, const MapsDatabase_t& database,
                               const std::wstring& name) {
    Open(familyId, database, name);
}

void MapDirectory_t::Open(std::uint16_t familyId, const MapsDatabase_t& database,
                          const std::wstring& name) {
    // This also drops the country and state tables, which would otherwise still describe the
    // previous index.
    Close();
    mHost.database = database;
    mHost.familyId = familyId;
    const std::wstring sortName = SortFileFor(name, database.FindAllSort());
    const Status_t status =
        MDB_mdr_open(mIndex, plat::ReadableUtf8(name), plat::ReadableUtf8(sortName), mHost);
    // The host gets to report an outage first, before MdbCheck() handles the bare status.
    if (status != Status_t::Ok) {
        mHost.ThrowOutage();
    }
    MdbCheck(status);

    // Without a sort file it is the index's own header that tells the code page.
    unt::MDB_srt_wa_tag_type& order = mIndex.srt_wa;
    if (order.code_page == 0) {
        order.code_page = mIndex.code_page != 0 ? mIndex.code_page : unt::gcDefaultCodePage;
    }
    mEncoding = tdb::EncodingOfCodePage(order.code_page);
    if (order.IsOpen()) {  // should this fail, the table is read from the file
        static_cast<void>(LoadShared(
            order.srt_file, 0, static_cast<std::uint32_t>(order.srt_file.Size()), order.srt_image));
    }
}

void MapDirectory_t::Close() {
    MDB_mdr_close(mIndex);
    mCountries.reset();
    mStates.reset();
}

std::uint16_t MapDirectory_t::FamilyId() const {
    base::Assert(IsOpen());
    return mHost.familyId;
}

std::uint32_t MapDirectory_t::ConvertMapRNumToId(std::uint32_t number) const {
    std::uint32_t id = 0;
    if (const Status_t status = MDB_mdr_map_rnum_to_id(mIndex, number, id);
        status != Status_t::Ok) {
        throw MdbException_t(__FILE__, __LINE__, status,
                             Reason("RecNum: ", number, "\nBad record num\n"));
    }
    if (id == 0) {
        throw Exception_t(__FILE__, __LINE__, Reason("RecNum: ", number, "\nBad map id result\n"));
    }
    return id;
}

std::uint32_t MapDirectory_t::ConvertMapIdToRNum(std::uint32_t mapId) const {
    std::uint32_t number = 0;
    if (const Status_t status = MDB_mdr_map_id_to_rnum(mIndex, mapId, number);
        status != Status_t::Ok) {
        throw MdbException_t(__FILE__, __LINE__, status,
                             Reason("MapId: ", mapId, "\nBad map id\n"));
    }
    return number;
}

void MapDirectory_t::GetMapIds(std::set<std::uint32_t>& ids) const {
    ids.clear();
    // The count in the header is capped by what the file could hold, so a damaged one can't keep
    // the loop running: 1000 maps claimed in a file of 400 bytes with records of 8 give at most 50
    // rounds. Testing for no maps first avoids dividing by a record size that may be 0.
    const std::uint64_t count =
        MapCount() == 0
            ? 0
            : std::min<std::uint64_t>(MapCount(), mIndex.mdr_file.Size() / mIndex.maps.rec_sz);
    for (std::uint32_t number = 1; number <= count; ++number) {
        if (std::uint32_t id = 0; MDB_mdr_map_rnum_to_id(mIndex, number, id) == Status_t::Ok) {
            ids.insert(id);
        }
    }
}

bool MapDirectory_t::HasStreetTable() const {
    return mIndex.city_lloc.cnt != 0 || mIndex.state_lloc.cnt != 0 || mIndex.cntry_lloc.cnt != 0;
}

Status_t MapDirectory_t::Passed(Status_t status) const {
    // The kept error is taken out even when the status is Ok, so that a later call can't throw it
    // by mistake.
    const std::exception_ptr error = std::exchange(mHost.indexedMapError, nullptr);
    if (error && status != Status_t::Ok) {
        std::rethrow_exception(error);
    }
    return status;
}

}  // namespace mpl
