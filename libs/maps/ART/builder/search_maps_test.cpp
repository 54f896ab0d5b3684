/*
 * Calls the hooks of SearchMaps_t directly, in the place of the engine, and looks at which maps
 * and hosts they hand out. Each test builds a family, opens its maps through MapOf() so that the
 * cache knows them, and then asks for neighbours at a place; the first also enumerates the offered
 * maps.
 */
#include "ART/builder/search_maps.h"

#include <gmock/gmock.h>

#include "ART/testing.h"

namespace art::testing {
namespace {

using mpl::testing::At;

// Both tiles cover the same square, so a place within it belongs to either and both must be
// offered.
constexpr char cTwoTiles[] = R"(leaf 1
tile A id=101 kind=20 format=2
level 0
region
area 0x4B 0,0 100,0 100,100 0,100
road 6 10,10 90,10
leaf 2
tile B id=102 kind=20 format=2
level 0
region
area 0x4B 0,0 100,0 100,100 0,100
road 6 10,20 90,20
)";

// The engine opens their files again later, when the cache may have closed the maps.
TEST(SearchMaps, GivesHostsThatOutlastTheOpenMaps) {
    const mpl::testing::MadeFamily_t family(gcProduct + cTwoTiles);
    // With room for a single open map, opening region 2 has to close region 1, while the
    // references to both stay in the cache.
    mpl::MapCaching_t cache(family.Factory(), 1);
    const thr::CancelRequestedFunctor_t cancelled;
    SearchMaps_t maps(cache, cancelled);
    Listener_t listener;
    Progress_t progress(listener, 1, 100);
    const SearchHooks_t hooks = maps.Hooks(progress);
    for (const std::uint32_t region : {1, 2}) {
        maps.MapOf(region);  // closes the other
    }

    maps.OfferAll();
    const auto here = unt::MDB_bbox_type::cvt(geo::Box_t(At(50, 50), At(50, 50)));
    unt::MDB_rte_map_info_type map;
    unt::MDB_rte_cfg_type config;
    std::vector<unt::HostIntf_t*> offered;
    // The first call gives the base map and the later ones the tiles that meet the box at 50,50,
    // until the answer is no longer Ok.
    for (bool first = true;
         hooks.maps(first, map, &here, nullptr, &config, hooks.user) == unt::Status_t::Ok;
         first = false) {
        offered.push_back(map.user_hndl);
    }
    std::array<unt::MDB_rte_nod_wa_type, 2> neighbours;
    ASSERT_EQ(2, hooks.neighbours(scposn_type::cvt(At(50, 50)), nullptr, neighbours, family.id,
                                  hooks.user));
    maps.RethrowError();

    // The hosts must be those of the cached references, and the same for enumerating as for
    // neighbours.
    unt::HostIntf_t* const a = cache.find_region(1)->UserHandle();
    unt::HostIntf_t* const b = cache.find_region(2)->UserHandle();
    EXPECT_THAT(offered, ::testing::ElementsAre(maps.BaseMap().UserHandle(), a, b));
    EXPECT_EQ(a, neighbours[0].user_hndl);
    EXPECT_EQ(b, neighbours[1].user_hndl);
}

// There may be more of them around than the engine has room for.
TEST(SearchMaps, FindsAmongSmallMapsTheOneThatHoldsThePlace) {
    // The maps lie side by side, map i from 20 * i to 20 * (i + 1). The place asked for is at 6 *
    // 20 + 10 = 130, in the last one, which runs from 120 to 140. The others are all within the
    // margin.
    constexpr int cMaps = 6, cWidth = 20;
    std::string recipe = gcProduct;
    for (int i = 1; i <= cMaps; ++i) {
        const std::string id = std::to_string(i), west = std::to_string(i * cWidth),
                          east = std::to_string((i + 1) * cWidth);
        recipe += "leaf " + id + "\ntile T" + id + " id=10" + id + " kind=20\nroad 6 " + west +
                  ",0 " + east + ",20\n";
    }
    const mpl::testing::MadeFamily_t family(recipe);
    mpl::MapCaching_t cache(family.Factory(), cMaps + 1);
    const thr::CancelRequestedFunctor_t cancelled;
    SearchMaps_t maps(cache, cancelled);
    Listener_t listener;
    Progress_t progress(listener, 1, 100);
    const SearchHooks_t hooks = maps.Hooks(progress);
    for (int i = 1; i <= cMaps; ++i) {
        // The maps must be in the cache beforehand. A new one that does not hold the place would
        // be refused, and nothing would compete for the one free entry.
        maps.MapOf(i);
    }

    std::array<unt::MDB_rte_nod_wa_type, 1> neighbour;
    ASSERT_EQ(1, hooks.neighbours(scposn_type::cvt(At(cMaps * cWidth + 10, 10)), nullptr, neighbour,
                                  family.id, hooks.user));
    // The ids are put together as text, "10" and the number, so map 6 has id 106. The sum works as
    // long as the number has one digit.
    EXPECT_EQ(100 + cMaps, neighbour[0].map_id);
}

}  // namespace
}  // namespace art::testing
