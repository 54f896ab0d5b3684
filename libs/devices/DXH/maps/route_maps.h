#pragma once

#include <cstdint>
#include <set>
#include <vector>

namespace udb {
class Database_t;
class RouteId_t;
}  // namespace udb

// Which maps of a device suit the user's routes.
namespace dxh {

// Adds the routes that follow roads which none of the map products has. The first calculated point
// of a route decides; one that was not calculated on an installed map is left out.
//
// Opens maps, but not in the thread's own mpl::MapFactory(). A product or map that does not open
// counts as one that is not there.
void FindRoutesWithNoMatchingMaps(const udb::Database_t& database,
                                  const std::vector<std::uint32_t>& productIds,
                                  std::set<udb::RouteId_t>& routes);

// The product that has the most maps on the memory cards, the first of several; 0 for none at all.
std::uint32_t RecommendedDeviceMapForRouteRecalc(const std::vector<std::uint32_t>& productIds);

}  // namespace dxh
