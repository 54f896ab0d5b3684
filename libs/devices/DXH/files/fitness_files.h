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

void ReadFitLocations(const thr::CancelRequested_t& cancelRequested, thr::Progress_t& progress,
                      const std::wstring& path, udb::Database_t& database);
void ReadFitActivities(const thr::CancelRequested_t& cancelRequested, thr::Progress_t& progress,
                       const std::wstring& path, udb::Database_t& database);
void ReadFitCourses(const thr::CancelRequested_t& cancelRequested, thr::Progress_t& progress,
                    const std::wstring& path, udb::Database_t& database);

}  // namespace dxh
