#pragma once

#include "UDB/database/database.h"

namespace udb {

// The files that a record names, but for its side files.
FileClaims_t::Files_t FilesOf(const Waypoint_t& waypoint);
FileClaims_t::Files_t FilesOf(const Track_t& track);
FileClaims_t::Files_t FilesOf(const KmlOverlayData_t& overlay,
                              const KmlGroundOverlays_t& held = {});
FileClaims_t::Files_t FilesOf(const JnxOverlayData_t& overlay);

// The files that all records name, but for their side files.
FileClaims_t::Files_t PathsIn(const Database_t& database);
FileClaims_t::Files_t PathsBesideWaypoints(const Database_t& database);  // those of all others

// The file that the overlay was made from.
std::wstring ArchiveOf(const KmlOverlayData_t& overlay, const Database_t& database);

}  // namespace udb
