#pragma once

#include "GEO/position.h"
#include "GLO/optional.h"
#include "MPL/factory/map_caching.h"

namespace udb {
class Path_t;
class Route_t;
}  // namespace udb

namespace art {

class Progress_t;

// The height of the ground, in metres, from the maps of the cache's product. Unknown where none of
// them has it. Maps that this takes are put into the cache.
glo::Optional_t<double> Altitude(const geo::Position_t& position, mpl::MapCachingIntf_t& maps);

// Sums up the climbs and drops between the points of a path. What is unknown changes nothing.
void AddAscentDescent(udb::Path_t& path, mpl::MapCachingIntf_t& maps);
// Sums up the climbs and drops on all straight legs of a route, which are sampled on the way. Legs
// along roads keep what they have.
void AddAscentDescent(udb::Route_t& route, mpl::MapCachingIntf_t& maps, Progress_t& progress);

}  // namespace art
