/*
 * Looks for routes that no map product can serve, and picks the product with the most maps on the
 * cards. The search begins with the routes that can be judged and strikes out, product after
 * product, those whose map opens. The helpers turn a product or map that fails to open into a
 * plain "no", so the search goes on with the next one.
 */
#include "DXH/maps/route_maps.h"

#include <algorithm>
#include <map>

#include "DXH/maps/card_installations.h"
#include "MPL/factory/map_factory.h"
#include "UDB/database/database.h"

namespace dxh {

namespace {

constexpr auto cMaps = mpl::ContentCategory_t::Maps;

// Null for a route without any.
const udb::RouteNode_t* FirstNode(const udb::Route_t& route) {
    const auto node = std::ranges::find_if(route, &udb::RoutePointIntf_t::IsRouteNode);
    return node == route.end() ? nullptr : &node->RouteNode();
}

bool HasMap(const mpl::MapFactory_t& factory, std::uint32_t regionId, std::uint32_t mapId) {
    try {
        return factory.OpenMap(cMaps, regionId, mapId, {}).IsOpen();
    } catch (const base::except::Exception_t&) {
        return false;
    }
}

// The map id alone is not enough: the map must also open in a region near the node. The factory is
// left at this product, so a caller can't rely on the one it had before.
bool HasMapOf(const udb::RouteNode_t& node, std::uint32_t productId, mpl::MapFactory_t& factory) {
    constexpr std::uint32_t cMargin = 100;  // for a node on the edge of its map
    try {
        factory.ChangeProduct(productId);
        factory.OpenBaseMap(node.position, unt::gcFullResolution, {});
    } catch (const base::except::Exception_t&) {
        return false;
    }
    const geo::Box_t around(node.position, cMargin, cMargin);
    // Regions may overlap, so the first one found need not be the one that has the map.
    return std::ranges::any_of(factory.FindRegions(around, cMaps), [&](std::uint32_t regionId) {
        return HasMap(factory, regionId, node.mapId);
    });
}

}  // namespace

void FindRoutesWithNoMatchingMaps(const udb::Database_t& database,
                                  const std::vector<std::uint32_t>& productIds,
                                  std::set<udb::RouteId_t>& routes) {
    // The nodes belong to the database, whose routes must not change until the search is over.
    std::map<udb::RouteId_t, const udb::RouteNode_t*> unmatched;
    for (const auto& [id, route] : database.Routes()) {
        const udb::RouteNode_t* const node = FirstNode(route);
        // The map id 0 names no map to look for. A later node is not tried instead, so a route
        // over the maps 0 and 99 is left out.
        if (route.via_size() > 1 && node != nullptr && node->mapId != 0) {
            unmatched.emplace(id, node);
        }
    }
    mpl::MapFactory_t factory = mpl::UniqueMapFactory();
    for (const std::uint32_t productId : productIds) {
        // A route is struck out by the first product that has its map. Without products, all
        // candidates remain.
        std::erase_if(unmatched, [&](const auto& route) {
            return HasMapOf(*route.second, productId, factory);
        });
    }
    for (const auto& [id, node] : unmatched) {
        routes.insert(id);
    }
}

std::uint32_t RecommendedDeviceMapForRouteRecalc(const std::vector<std::uint32_t>& productIds) {
    // Of equal counts, max_element takes the first. Products without maps count too: if none has
    // any, the first id is returned, and 0 is left for an empty list.
    const auto richest = std::ranges::max_element(productIds, {}, [](std::uint32_t productId) {
        return Card::Installations().MapCount(productId, cMaps);
    });
    return richest == productIds.end() ? 0 : *richest;
}

}  // namespace dxh
