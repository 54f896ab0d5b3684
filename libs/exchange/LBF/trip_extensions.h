#pragma once

#include "GPXEX/gpx_file.h"

namespace lbf {

class Database_t;

// Adds a TripMetaData document for each route that a travel day holds, for gpxex::WriteDocument. Of
// several days the one with the lowest identifier counts.
void GetTripExtensions(const Database_t& library, gpxex::RouteExtensions_t& table);

}  // namespace lbf
