#include "DXH/files/fitness_files.h"

#include "FITEX/reader.h"

namespace dxh {

void ReadFitLocations(const thr::CancelRequested_t&, thr::Progress_t&, const std::wstring& path,
                      udb::Database_t& database) {
    fitex::ReadFitFiles_t().ReadLocationFitFile(path, database);
}

void ReadFitActivities(const thr::CancelRequested_t&, thr::Progress_t&, const std::wstring& path,
                       udb::Database_t& database) {
    fitex::ReadFitFiles_t().ReadRecordFitFile(path, database);
}

void ReadFitCourses(const thr::CancelRequested_t&, thr::Progress_t&, const std::wstring& path,
                    udb::Database_t& database) {
    fitex::ReadFitFiles_t().ReadCourseFitFile(path, database);
}

}  // namespace dxh
