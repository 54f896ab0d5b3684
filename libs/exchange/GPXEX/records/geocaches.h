#pragma once

#include <optional>

#include "GPXEX/impl/element.h"
#include "GPXEX/impl/output.h"
#include "UDB/geocaches/geocache_data.h"
#include "UDB/values/links.h"

// The two extensions of a geocache: `cache`, and the listing service's additions to it. No schema
// validates them, so they may hold anything.
namespace gpxex {

// None without a `cache`, whose later form is read too. The waypoint's links tell whether the
// listing service lists it.
std::optional<udb::GeocacheData_t> ReadGeocache(Element_t extensions, const udb::Links_t& links);
void WriteGeocache(Output_t& out, const udb::GeocacheData_t& data);

}  // namespace gpxex
