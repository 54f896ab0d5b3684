/*
 * Checks the search for routes without maps, and the choice of a product, on small generated
 * products. The fixture fills a database with routes whose names tell their case, and Unmatched
 * returns the names that were found, joined by commas.
 */
#include "DXH/maps/route_maps.h"

#include <fstream>

#include "DXH/maps/card_installations.h"
#include "MPL/testing.h"
#include "UDB/database/testing.h"

namespace {

using mpl::testing::At;
using mpl::testing::gcProduct;
using mpl::testing::MadeFamily_t;
using udb::testing::NamesIn;

// Region 1 has the maps 11 and 12, and region 2 lies over it.
constexpr char cRegions[] = R"(
    leaf 1
    tile A id=11
    line 6 0,0 50,50
    tile B id=12
    line 6 0,0 50,50
    leaf 2
    tile C id=13
    line 6 0,0 50,50
)";

class RouteMaps : public udb::testing::DatabaseFixture_t {
protected:
    // The ends of all routes made below, so they must be in the database first.
    RouteMaps() {
        AddWaypoint(L"Start");
        AddWaypoint(L"End");
    }

    struct Place_t {
        std::uint32_t mapId;
        // Lies within the lines of the tiles, which run from 0,0 to 50,50.
        geo::Position_t position = At(9, 9);
    };

    void AddRouteOver(const std::wstring& name, const std::vector<Place_t>& places) {
        udb::Route_t route = udb::testing::RouteThrough(mDb, {L"Start", L"End"});
        for (const Place_t& place : places) {
            udb::RouteNode_t node;
            node.mapId = place.mapId;
            node.position = place.position;
            // Inserting before the last point keeps the places in their order between Start and
            // End. Without places, the route has no calculated point.
            route.insert(std::prev(route.via_end()), node, {});
        }
        udb::RouteId_t key = udb::testing::Rte(name);
        mDb.rte_insert(key, route);
    }

    std::string Unmatched(const std::vector<std::uint32_t>& products) const {
        std::set<udb::RouteId_t> routes;
        dxh::FindRoutesWithNoMatchingMaps(mDb, products, routes);
        return NamesIn(routes);
    }
};

TEST_F(RouteMaps, AreFoundByTheFirstCalculatedPoint) {
    const MadeFamily_t family(gcProduct + cRegions), other(gcProduct);
    AddRouteOver(L"direct", {});
    // Map 12 exists, but not near this position, so the id alone must not count as a match.
    AddRouteOver(L"elsewhere", {{12, At(5000, 9)}});
    AddRouteOver(L"first map", {{11}, {99}});
    AddRouteOver(L"no map", {{0}, {99}});
    // The reverse of "first map": here the existing map 11 comes second and doesn't help.
    AddRouteOver(L"other map", {{99}, {11}});
    AddRouteOver(L"second map", {{12}});
    AddRouteOver(L"second region", {{13}});

    // Stays open during the searches, to show below that they leave it at its product and its base
    // map open.
    const mpl::MapFactory_t own = other.Factory();
    // No product has this id. It comes first in the list, so the search must get past the failure.
    const std::uint32_t missing = 7;
    EXPECT_EQ(Unmatched({missing, other.ProductId(), family.ProductId()}), "elsewhere,other map");
    // Without products, each route that can be judged is unmatched. "direct" and "no map" are
    // missing, as they have no map id to look for.
    EXPECT_EQ(Unmatched({}), "elsewhere,first map,other map,second map,second region");
    EXPECT_EQ(own.ProductId(), other.ProductId());
    EXPECT_TRUE(own.BaseMap().IsOpen());

    // The damage to this file costs region 1 both its maps, 11 and 12. Map 13 in region 2 still
    // opens.
    std::ofstream(family.bundle / "Product1/00000001/A.TRE") << "damaged";
    EXPECT_EQ(Unmatched({family.ProductId()}), "elsewhere,first map,other map,second map");
}

TEST_F(RouteMaps, RecommendedIsTheFirstProductWithTheMostMaps) {
    using enum mpl::ContentCategory_t;
    // The 50 elevation maps must not count; by its 3 maps, this product comes last of the three.
    dxh::Card::Installations().Set(1, {{Maps, 3}, {Elevation, 50}});
    dxh::Card::Installations().Set(2, {{Maps, 7}});
    dxh::Card::Installations().Set(3, {{Maps, 7}});
    EXPECT_EQ(2, dxh::RecommendedDeviceMapForRouteRecalc({9, 1, 2, 3}));
    dxh::Card::Installations().Remove(2);
    EXPECT_EQ(3, dxh::RecommendedDeviceMapForRouteRecalc({1, 2, 3}));
    // Neither product has an entry, so both count as 0 and the first one wins.
    EXPECT_EQ(9, dxh::RecommendedDeviceMapForRouteRecalc({9, 8}));
    EXPECT_EQ(0, dxh::RecommendedDeviceMapForRouteRecalc({}));
}

}  // namespace
