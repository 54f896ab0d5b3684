#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "GEO/box.h"
#include "GLO/smart_ptr.h"
#include "UNT/side/sql/named_trails.h"
#include "UNT/side/sql/sql_files.h"
#include "plat/fs.h"

// A family may bring a database of named trails. Each thread has one such database open at a time.
namespace mpl {

// The SQL files that the engine finds on one thread.
class NamedTrailDbManager_t : public glo::NonCopyable_t {
public:
    NamedTrailDbManager_t();

    // Opens a file in place of the one before, also when that had the same path and was replaced. A
    // file that is missing or does not open leaves none.
    void Open(const std::wstring& path);
    void Close();
    std::wstring DbPartNumber() const;  // empty without a file

    mdb::SqlFileSystem_t& FileSystem() { return mFileSystem; }

private:
    mdb::SharedSqlFile_t mFile;
    plat::fs::Status mStatus;  // of the file when it was opened
    mdb::SqlFileSystem_t mFileSystem;
};

// The manager of the calling thread. It lasts until the thread ends.
NamedTrailDbManager_t& NamedTrailDbManager();

// The trails of the calling thread, for engine calls within a scope. Its database must stay open.
class NamedTrailWorkArea_t : public unt::MDB_named_trail_wa_type,
                             public glo::RefCounter_t,
                             public glo::NonCopyable_t {
public:
    NamedTrailWorkArea_t();
    bool IsOpen() const { return MDB_named_trail_is_open(*this); }
};

struct TrailSegments_t {
    void Push(thr::Stack_t& stack) const;
    void Pop(thr::Stack_t& stack);

    std::vector<unt::MDB_trail_seg_type> segments;
};

thr::Stack_t& operator<<(thr::Stack_t& stack, const unt::MDB_trail_seg_type& segment);
thr::Stack_t& operator>>(thr::Stack_t& stack, unt::MDB_trail_seg_type& segment);

// Each question opens the database of the product's family on the calling thread. Where that is
// missing or damaged the answer is false or empty; nothing is thrown.
class NamedTrailSearch_t {
public:
    using TrailIds_t = std::vector<std::uint32_t>;

    // False when the family names none.
    bool OpenTrailDb(std::uint32_t productId) const;

    // The trails nearest to the middle of the box come first.
    TrailIds_t FindTrails(std::uint32_t productId, const geo::Box_t& box, unsigned int most) const;
    // Finds trails wherever they are, also outside the box. "%" and "_" in the part of the name are
    // wildcards.
    TrailIds_t FindTrailsByName(std::uint32_t productId, const geo::Box_t& box,
                                const std::wstring& partOfName, unsigned int most) const;

    TrailSegments_t FindTrailSegments(std::uint32_t productId, std::uint32_t trailId) const;
    bool GetTrailInfo(std::uint32_t productId, std::uint32_t trailId,
                      unt::MDB_trail_type& trail) const;
    bool GetTrailIcon(std::uint32_t productId, std::uint32_t trailId,
                      std::vector<std::uint8_t>& icon) const;
};

const NamedTrailSearch_t& NamedTrailSearch();

}  // namespace mpl
