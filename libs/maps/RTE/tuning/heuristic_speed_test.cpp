/*
 * Runs a table of trips through mdb_determine_initial_heuristic_speed, varying the place, length,
 * buffer and configuration, and compares the region and the speed that come out.
 */
#include "RTE/tuning/heuristic_speed.h"

#include <gtest/gtest.h>

namespace unt {
namespace {

scposn_type Degrees(double lat, double lon) {
    // This is 2^31 / 180, as half a turn is 2^31 semicircles.
    constexpr double cSemicircles = 11930464.7;
    return {static_cast<std::int32_t>(lat * cSemicircles),
            static_cast<std::int32_t>(lon * cSemicircles)};
}

TEST(HeuristicSpeed, GoesByRegionMemoryLengthAndWhatIsAvoided) {
    using enum SearchRegion_t;
    // Two configurations share this array. A count of 1 leaves out the second vignette, the one
    // that is avoided.
    const Vignette_t vignettes[] = {{1, 254}, {2, 255}};
    const MDB_rte_cfg_type car, noHighways{.road_class_levels = {0, 0, 255, 0}};
    const MDB_rte_cfg_type dearVignette{.vignettes = vignettes, .vignette_count = 1};
    const MDB_rte_cfg_type noVignette{.vignettes = vignettes, .vignette_count = 2};
    const MDB_rte_cfg_type shortest{.toll_level = 255, .cost_type = CostType_t::Distance};
    // `cfg` is a reference, so the configurations above must outlive the cases.
    const struct {
        const char* what;
        double lat, lon, degreesSouth;
        SearchRegion_t region;
        const MDB_rte_cfg_type& cfg;
        std::uint64_t mebibytes;
        int speed;
    } cases[] = {
        {"a short trip", 50, -100, 1, NorthAmerica, car, 1, 26},
        {"a long trip", 50, -100, 30, NorthAmerica, car, 5, 23},
        {"with more memory", 50, -100, 30, NorthAmerica, car, 8, 25},
        {"off the highways", 50, -100, 1, NorthAmerica, noHighways, 3, 12},
        {"between short and long", -15, 135, 20, Australasia, car, 3, 21},
        {"a vignette that is only dear", 48, 13, 1, Austria, dearVignette, 3, 26},
        {"a vignette that is avoided", 48, 13, 1, Austria, noVignette, 3, 17},
        {"avoiding counts only for time", 52, 13, 1, Europe, shortest, 3, 26},
        {"elsewhere", -10, -50, 1, Anywhere, noHighways, 3, 27},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        const scposn_type start = Degrees(c.lat, c.lon);
        EXPECT_EQ(c.region, rte_region_for_position(start));
        // Each case needs its own copy, because the call stores its result in heur_speed and
        // returns early when that isn't 0.
        MDB_rte_cfg_type cfg = c.cfg;
        // The goal lies due south, where a degree is about 111 km: 1 is a short trip in each
        // region, and 30 is a long one.
        mdb_determine_initial_heuristic_speed(cfg, start, Degrees(c.lat - c.degreesSouth, c.lon),
                                              c.mebibytes * gcMebibyte);
        EXPECT_EQ(c.speed, cfg.heur_speed);
    }
}

}  // namespace
}  // namespace unt
