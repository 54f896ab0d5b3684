#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "GLO/smart_ptr.h"
#include "MIC/tile_id.h"

namespace mpl {
class MapDirectory_t;
}
namespace tdb {
class Family_t;
}
namespace thr {
class CancelRequested_t;
class Progress_t;
}  // namespace thr
namespace udb {
class Database_t;
}

// The files that each family of products adds to an image: its search index and traffic file, both
// cut down to the chosen maps, and its draw types.
namespace mic {

// Throws tdb::BadProductInstallation_t when it is not there.
const tdb::Family_t& InstalledFamily(std::uint16_t id);

// The search index of a family; null when it has none.
std::unique_ptr<mpl::MapDirectory_t> OpenIndex(const tdb::Family_t& family,
                                               const thr::CancelRequested_t& cancelled);

// The families of the chosen maps; maps without a family don't count. Throws glo::ExitThread_t when
// cancelled.
class FamilyIdList_t : public std::set<std::uint16_t> {
public:
    FamilyIdList_t(const udb::Database_t& maps, const thr::CancelRequested_t& cancelled);
};

// The tiles of the chosen maps by family, each once, as the families' map indexes tell them.
// Families without such an index are missing. Throws like FamilyIdList_t.
class FamilyMaps_t : public std::map<std::uint16_t, TileIds_t> {
public:
    FamilyMaps_t(const udb::Database_t& maps, const thr::CancelRequested_t& cancelled);
};

// Files that go with their owner, complete or not.
class WrittenFiles_t : public glo::NonCopyable_t {
public:
    ~WrittenFiles_t();
    // Call it before the first byte is written.
    const std::wstring& Add(const std::wstring& path) { return mPaths.emplace_back(path); }

private:
    std::vector<std::wstring> mPaths;
};

// What the trimmers report their progress into. Asks for a cancel each time, and throws
// glo::Terminate_t.
class TrimReport_t {
public:
    TrimReport_t(thr::Progress_t& progress, const thr::CancelRequested_t& cancelled,
                 std::uint32_t total);

    // For a trimmer whose work begins at that value.
    std::function<bool(unsigned char percent)> From(std::uint32_t start);

private:
    thr::Progress_t& mProgress;
    const thr::CancelRequested_t& mCancelled;
    std::optional<std::uint32_t> mLast;
};

// The constructors write the files, on this computer; the destructors remove them. One build at a
// time has the program's temporary folder: hold a BuildLock_t.
//
// Failures are glo::Exception_t and the errors of files.

// For each family, in this order: its trimmed index, its sort file if it has one, and its city
// index unless that failed.
class IndexBuilder_t {
public:
    IndexBuilder_t(thr::Progress_t& progress, const thr::CancelRequested_t& cancelled,
                   const udb::Database_t& maps);
    const std::vector<std::wstring>& Files() const { return mFiles; }

private:
    // The files have the path in common, up to their extensions.
    void BuildFamily(const mpl::MapDirectory_t& index, const TileIds_t& tiles,
                     const std::wstring& path);
    void BuildCityIndex(std::uint16_t familyId, const std::wstring& path);

    TrimReport_t mReport;
    WrittenFiles_t mWritten;
    std::vector<std::wstring> mFiles;
};

// Families whose chosen maps have no traffic locations get no file.
class TrafficBuilder_t {
public:
    TrafficBuilder_t(thr::Progress_t& progress, const thr::CancelRequested_t& cancelled,
                     const udb::Database_t& maps);
    const std::vector<std::wstring>& Files() const { return mFiles; }

private:
    void BuildFamily(const tdb::Family_t& family, const TileIds_t& tiles);

    TrimReport_t mReport;
    WrittenFiles_t mWritten;
    std::vector<std::wstring> mFiles;
};

// Writes nothing: draw types go into an image as they are installed. So a file of another kind,
// which a stranger's product could name, counts as missing.
class TypeBuilder_t {
public:
    TypeBuilder_t(const thr::CancelRequested_t& cancelled, const udb::Database_t& maps);
    const std::vector<std::wstring>& Files() const { return mFiles; }
    // A name for each by its family, like those of the other files.
    const std::vector<std::wstring>& NumberNames() const { return mNumberNames; }

private:
    std::vector<std::wstring> mFiles, mNumberNames;
};

}  // namespace mic
