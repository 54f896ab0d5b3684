/*
 * Brings the contents of fitness files into a database. The FIT functions hand the path to a fitex
 * reader and use neither the progress nor the cancel flag. ReadSdxFile takes a detour: ReadHistory
 * transforms the file into a temporary GPX file and reads that, after which the database is
 * filtered, or the user is told of the failure.
 */
#include "DXH/files/fitness_files.h"

#include "DXH/impl/text.h"
#include "DXH/transfer/xfer_types.h"
#include "FITEX/reader.h"
#include "GLO/xslt.h"
#include "GPXEX/gpx_file.h"
#include "THR/progress.h"
#include "TUI/alert.h"
#include "WIN/files/temp_file.h"

namespace dxh {

namespace {

// False when the file is damaged, or no fitness history.
bool ReadHistory(thr::Progress_t& progress, const std::wstring& path, udb::Database_t& database,
                 const thr::CancelRequested_t& cancelRequested) {
    // Only the two exceptions caught below mean a damaged file; others go on to the caller.
    try {
        const win::SmartTempFile_t gpx(L"gpx", 0);
        glo::TransformXmlFile(path, gpx.Path(), {L"dxh", L"SW2toGPX11.xsl"});
        // A good file counts two steps. One that fails in the second stage has counted one.
        progress.Increment(1);
        gpxex::ReadDatabaseFromDocument11(gpx.Path(), cancelRequested, database);
        progress.Increment(1);
        return true;
    } catch (const glo::XsltException_t&) {
    } catch (const gpxex::InvalidGpxFile_t&) {  // its positions and times pass the style sheet
    }
    return false;
}

}  // namespace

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

void ReadSdxFile(thr::Progress_t& progress, const std::wstring& path, const XferTypes_t& types,
                 udb::Database_t& database, const thr::CancelRequested_t& cancelRequested) {
    if (ReadHistory(progress, path, database, cancelRequested)) {
        // This also removes records that were there before, so it must not run after a failed
        // reading.
        KeepOnly(types, database);
    } else {
        gui::Tell(Text("IDS_DXH_FILE_ERROR", path));
    }
}

}  // namespace dxh
