#pragma once

#include <string>

#include "GPXEX/gpx_file.h"

namespace lbf {
class Database_t;
}
namespace thr {
class Progress_t;
}

// The user's data in the GPX files that travel to and from devices. Failures and cancels are those
// of GPXEX/gpx_file.h.
namespace dxh {

class BrelkoDeviceFileIntf_t;
class XferTypes_t;

// Writes only those kinds; routes always bring their waypoints. The database stays as it is.
void WriteGpxFile(const udb::Database_t& database, const XferTypes_t& types,
                  gpxex::WriteExtensionMode_t mode, const std::wstring& path);
void WriteGpxFile(const udb::Database_t& database, const XferTypes_t& types,
                  gpxex::WriteExtensionMode_t mode, const std::wstring& path,
                  const thr::CancelRequested_t& cancelRequested);
// Writes all kinds, and the travel days of the routes.
void WriteGpxFile(const lbf::Database_t& library, gpxex::WriteExtensionMode_t mode,
                  const std::wstring& path, const thr::CancelRequested_t& cancelRequested);

// Merges the file into the database, and then takes the other kinds out of that: of all its
// records, also of those that it held before. A caller who wants to keep these reads into a fresh
// database.
//
// Routes that are calculated differently from their profiles get profiles that fit, which may ask
// the user.
void ReadGpxFile(thr::Progress_t& progress, const std::wstring& path, const XferTypes_t& types,
                 udb::Database_t& database, const thr::CancelRequested_t& cancelRequested);
void ReadGpxFile(thr::Progress_t& progress, const std::wstring& path, const XferTypes_t& types,
                 lbf::Database_t& library, const thr::CancelRequested_t& cancelRequested);

// The extensions that a device with this description file understands.
gpxex::WriteExtensionMode_t GpxExtensionMode(const BrelkoDeviceFileIntf_t& description);

}  // namespace dxh
