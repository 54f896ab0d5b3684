#pragma once

#include <string>

namespace thr {
class CancelRequested_t;
class Progress_t;
}  // namespace thr
namespace udb {
class Database_t;
}

// Add the records of a FIT file to a database, which the caller completes. Paths are those of files
// on this computer. A damaged file is only logged (FITEX/reader.h).
namespace dxh {

class XferTypes_t;

void ReadFitLocations(const thr::CancelRequested_t& cancelRequested, thr::Progress_t& progress,
                      const std::wstring& path, udb::Database_t& database);
void ReadFitActivities(const thr::CancelRequested_t& cancelRequested, thr::Progress_t& progress,
                       const std::wstring& path, udb::Database_t& database);
void ReadFitCourses(const thr::CancelRequested_t& cancelRequested, thr::Progress_t& progress,
                    const std::wstring& path, udb::Database_t& database);

// Adds the records of a fitness history, whose form is in the README. Afterwards it takes the kinds
// that are not asked for out of the whole database. The user is told of a damaged file, which
// changes nothing.
void ReadSdxFile(thr::Progress_t& progress, const std::wstring& path, const XferTypes_t& types,
                 udb::Database_t& database, const thr::CancelRequested_t& cancelRequested);

}  // namespace dxh
