#pragma once

#include "UDB/database/database.h"

namespace udb {

// What a record names, but for its side files.
FileClaims_t::Files_t FilesOf(const Waypoint_t& waypoint);
FileClaims_t::Files_t FilesOf(const Track_t& track);
FileClaims_t::Files_t FilesOf(const KmlOverlayData_t& overlay,
                              const KmlGroundOverlays_t& held = {});
FileClaims_t::Files_t FilesOf(const JnxOverlayData_t& overlay);

// Of all records.
FileClaims_t::Files_t PathsIn(const Database_t& database);

}  // namespace udb
