/*
 * Passes user data between databases and GPX files by way of gpxex. Writing by kinds filters a
 * copy and then makes the document, while reading merges the file first and filters the result. A
 * library is written unfiltered, together with its trip extensions.
 */
#include "DXH/files/gpx_file.h"

#include "DXH/description/device_file.h"
#include "DXH/description/keywords.h"
#include "DXH/files/device_xfer.h"
#include "LBF/database.h"
#include "LBF/trip_extensions.h"
#include "THR/cancel.h"
#include "THR/progress.h"
#include "UDB/database/route_profiles.h"

namespace dxh {

void WriteGpxFile(const udb::Database_t& database, const XferTypes_t& types,
                  gpxex::WriteExtensionMode_t mode, const std::wstring& path) {
    // Nobody else can reach this flag, so the writing can't be cancelled.
    WriteGpxFile(database, types, mode, path, thr::CancelRequestedFunctor_t());
}

void WriteGpxFile(const udb::Database_t& database, const XferTypes_t& types,
                  gpxex::WriteExtensionMode_t mode, const std::wstring& path,
                  const thr::CancelRequested_t& cancelRequested) {
    // KeepOnly removes records from the database that it is given, hence the copy.
    udb::Database_t chosen(database);
    KeepOnly(types, chosen);
    gpxex::WriteDocument(path, chosen, cancelRequested, mode, true, true);
}

void WriteGpxFile(const lbf::Database_t& library, gpxex::WriteExtensionMode_t mode,
                  const std::wstring& path, const thr::CancelRequested_t& cancelRequested) {
    // Declared before trips, so that it is destroyed after them.
    const xml::Lib_t hold;
    gpxex::RouteExtensions_t trips;
    lbf::GetTripExtensions(library, trips);
    gpxex::WriteDocument(path, library.UserData(), cancelRequested, {}, std::move(trips), {}, mode,
                         true, true);
}

void ReadGpxFile(thr::Progress_t& progress, const std::wstring& path, const XferTypes_t& types,
                 udb::Database_t& database, const thr::CancelRequested_t& cancelRequested) {
    gpxex::ReadDatabaseFromDocument(path, cancelRequested, database);
    // An exception from the reading skips this step and the filter.
    progress.Increment(gcStepsOfReading);
    // Filtering comes first, so that routes which are dropped anyway aren't recalculated and raise
    // no question to the user.
    KeepOnly(types, database);
    udb::UpdateRoutesToDesiredCalculationMode(database);
}

void ReadGpxFile(thr::Progress_t& progress, const std::wstring& path, const XferTypes_t& types,
                 lbf::Database_t& library, const thr::CancelRequested_t& cancelRequested) {
    ReadGpxFile(progress, path, types, library.UserData(), cancelRequested);
}

gpxex::WriteExtensionMode_t GpxExtensionMode(const BrelkoDeviceFileIntf_t& description) {
    // A single identifier for this transfer towards the device is enough for Newer.
    return description.XferIdentifiers(gcUserDataSync, XferDirection_t::ToDevice).empty()
               ? gpxex::WriteExtensionMode_t::Both
               : gpxex::WriteExtensionMode_t::Newer;
}

}  // namespace dxh
