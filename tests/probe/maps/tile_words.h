/*
 * Turns command words into engine values and back, and opens the engine's work areas for the map
 * verbs. Statuses are handled in two ways: Found lets a search come up empty, while Check is for
 * calls that must succeed; both report errors as exceptions. Index_t and Tile_t are engine work
 * areas that open in their constructors, so an object that exists is open. Each keeps the folder
 * host it was opened through, for as long as it lives.
 */
#pragma once

#include <filesystem>
#include <string>
#include <utility>

#include "GLO/time.h"
#include "MPL/exception.h"
#include "RTE/transit/moment.h"
#include "UNT/core/work_area.h"
#include "UNT/index/file/work_area.h"
#include "UNT/tile/opening/open.h"
#include "base/chrono.h"
#include "plat/fs.h"
#include "probe/words.h"
#include "support/folder_host.h"

// What the verbs of the map engine share.
namespace probe {

// Whether the engine has found something: false for NotFound.
inline bool Found(unt::Status_t status, std::uint32_t mapId = 0) {
    return mpl::MdbFound(status, mapId);
}

// Returns the whole content or throws, so a caller never sees part of a file.
inline std::string FileContent(const std::string& pathWord) {
    std::string content;
    if (const std::error_code error = plat::fs::ReadFile(NarrowTextOf(pathWord), content)) {
        throw std::system_error(error);
    }
    return content;
}

inline std::string ReferenceWord(std::uint32_t number) {
    return number == unt::gcNone ? "none" : NumberWord(number);
}

// A time as maps and timetables have it.
inline unt::Moment_t MapTimeOf(const std::string& word) {
    const long seconds = TimeOf(word).Seconds() - static_cast<long>(base::chrono::gcGpsEpoch);
    // Must come before the conversions, which take an unsigned count. A time one second before the
    // epoch gives -1 and is refused here instead of wrapping to 4294967295.
    RequireArguments(std::in_range<std::uint32_t>(seconds));
    return {unt::mdb_cnvt_date_from_internal(seconds), unt::mdb_cnvt_time_from_internal(seconds)};
}

// `none` without a date.
inline std::string MomentWord(const unt::Moment_t& moment) {
    if (moment.date == unt::date_type{}) {
        return "none";
    }
    return TimeWord(glo::Time_t(base::chrono::gcGpsEpoch +
                                unt::mdb_cnvt_date_to_internal(moment.date) +
                                unt::utl_cnvt_time_type(moment.time)));
}

// The file and line in the error are those of this helper, not of its caller.
inline void Check(unt::Status_t status) {
    mpl::MdbAssert(status, __FILE__, __LINE__);
}

// Made absolute first, because a bare name such as "T" has an empty parent path.
inline std::filesystem::path FolderOf(const std::filesystem::path& file) {
    return std::filesystem::absolute(file).parent_path();
}

// The error code keeps a missing folder from throwing: the loop then has nothing to visit and the
// result is empty, as it is when there is no sort file. With several, the first one the directory
// yields is taken.
inline std::string SortFileIn(const std::filesystem::path& folder) {
    std::error_code missing;
    for (const auto& entry : std::filesystem::directory_iterator(folder, missing)) {
        if (entry.path().extension() == ".SRT") {
            return entry.path().stem();
        }
    }
    return {};
}

// A search index, with the sort file of its name if there is one. The path may end in ".MDR".
struct Index_t : unt::MDB_mdr_work_area_type {
    explicit Index_t(const std::string& word) : path(NarrowTextOf(word)), host(FolderOf(path)) {
        const std::string name = path.stem();
        Check(MDB_mdr_open(*this, name, host.OpenMapFile(name + ".SRT") ? name : "", host));
    }

    // Declared before host because members are initialised in this order, and host is built from
    // path.
    std::filesystem::path path;
    FolderHost_t host;
};

// Takes whatever sort file lies in the folder, where Index_t wants one of its own name.
struct Tile_t : unt::MDB_work_area_type {
    explicit Tile_t(const std::string& word) : path(NarrowTextOf(word)), host(FolderOf(path)) {
        mpl::MdbAssert(MDB_open(*this, path.filename().string(), SortFileIn(FolderOf(path)), host),
                       __FILE__, __LINE__);
    }

    std::filesystem::path path;
    FolderHost_t host;
};

inline void Check(unt::Status_t status, const Tile_t& tile) {
    mpl::MdbAssert(status, __FILE__, __LINE__, mpl::MdbStrictCodes, tile.map_id);
}

}  // namespace probe
