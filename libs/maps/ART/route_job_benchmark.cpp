// A whole job beside the engine's search alone, on the same maps.

#include <benchmark/benchmark.h>

#include "ART/builder/search_maps.h"
#include "ART/testing.h"
#include "PRO/profile_manager.h"
#include "RTE/calculation/calculation.h"

namespace {

using namespace art;
using namespace art::testing;
using mpl::testing::At;
using mpl::testing::MadeFamily_t;

// A tile is 20 crossings at a pitch of 50 wide, which makes 1000, so the 50 tiles give a road of
// 50,000 from end to end.
constexpr int cTiles = 50, cCrossings = 20, cPitch = 50, cWidth = cCrossings * cPitch;

// A road through all tiles, in each with hills and side streets.
const MadeFamily_t& Family() {
    // Made at the first call and then shared, so both benchmarks run on the same maps.
    static const MadeFamily_t family([] {
        std::string recipe = gcProduct;
        for (int tile = 0; tile < cTiles; ++tile) {
            // Positions in the recipe count from the west end of the whole road: at(25, 0) in tile
            // 3 is written "3025,0".
            const int west = tile * cWidth;
            const auto at = [&](int east, int north) {
                return std::to_string(west + east) + "," + std::to_string(north);
            };
            // The edge nodes W and E join the tiles: E of tile 0 lies at 1000,0, and so does W of
            // tile 1. Without that the road would end at the first border.
            recipe += "leaf " + std::to_string(tile + 1) + "\ntile T" + std::to_string(tile) +
                      " kind=20 format=2 id=" + std::to_string(101 + tile) +
                      "\nlevel 0\nregion\narea 0x4B " + at(0, -60) + " " + at(cWidth, -60) + " " +
                      at(cWidth, 60) + " " + at(0, 60) + "\nnode W " + at(0, 0) + " edge\nnode E " +
                      at(cWidth, 0) + " edge\n";
            // The roads are gathered apart, so that the nodes which they name come before them in
            // the recipe.
            std::string roads, last = "W";
            for (int i = 0; i < cCrossings; ++i) {
                // Crossings lie in the middle of their pitch, at 25, 75 and so on up to 975, so
                // none falls on an edge node.
                const int east = i * cPitch + cPitch / 2;
                const std::string node = "N" + std::to_string(i);
                recipe += "node " + node + " " + at(east, 0) + "\n";
                // The main road bends 3 to the north shortly before each crossing, which gives it
                // shape points as well as nodes.
                roads += "road 6 label=\"MAIN ST\" " + last + " " + at(east - 10, 3) + " " + node +
                         "\nroad 6 label=\"SIDE ST\" " + node + " " + at(east, 50) + "\n";
                last = node;
            }
            recipe +=
                roads + "road 6 label=\"MAIN ST\" " + last + " E\n" + "elevation 0 " + at(0, 100) +
                " step=100\nsamples 1 9 2 8 3 7 4 6 5 9 1 2\nsamples 1 9 2 8 3 7 4 6 5 9 1 2\n"
                "samples 1 9 2 8 3 7 4 6 5 9 1 2\n";
        }
        return recipe;
    }());
    return family;
}

const geo::Position_t cStart = At(10, 0), cGoal = At(cTiles * cWidth - 10, 0);

void WholeJob(benchmark::State& state) {
    // Asked for before the loop, so that making the maps is not timed.
    const std::uint32_t product = Family().ProductId();
    std::size_t points = 0;
    for (auto _ : state) {
        // The temporary trip lives until the end of the statement, so its route is counted before
        // it goes.
        points = Trip_t({cStart, cGoal}).Calculate(product).route->total_size();
    }
    state.counters["points"] = points;
}
BENCHMARK(WholeJob)->Unit(benchmark::kMillisecond);

void SearchAndHeightsAlone(benchmark::State& state) {
    const thr::CancelRequestedFunctor_t cancelled;
    std::size_t points = 0;
    for (auto _ : state) {
        // New in each round, so that none begins with maps that an earlier one left in the cache.
        mpl::MapCaching_t cache(Family().Factory(), 40);
        SearchMaps_t maps(cache, cancelled);
        maps.OfferAll();
        Listener_t listener;
        Progress_t progress(listener, 1, 100);
        const SearchHooks_t hooks = maps.Hooks(progress);
        const auto config = RouteConfig(pro::ProfileManager().Preferences(udb::gcDrivingProfile));
        ResultBuffer_t buffer;

        unt::MDB_rte_srch_wa_type request;
        request.start_info = {.posn = scposn_type::cvt(cStart),
                              .max_dist = 10000,
                              .snap_flag = true,
                              .side_value = 45};
        request.goal_posn = scposn_type::cvt(cGoal);
        request.cfg = config.Get();
        request.map_enum_cb = hooks.maps;
        request.map_open_cb = hooks.neighbours;
        request.notify_cb = hooks.progress;
        request.map_enum_user = request.map_caching = request.notify_user = hooks.user;
        request.buffer = buffer.Get(2 << 20);
        // SkipWithError() does not leave the loop by itself, hence the break.
        if (MDB_calc_route(request) != unt::RouteCode_t::Ok) {
            state.SkipWithError("no route");
            break;
        }
        points = request.route->node_count;
        for (const auto& node : std::span(request.route->nodes, points)) {
            // Keeps the compiler from dropping heights that nobody reads.
            benchmark::DoNotOptimize(
                cache.find_map(node.map_id)->Map().GetDemElevation(node.position));
        }
    }
    state.counters["points"] = points;
}
BENCHMARK(SearchAndHeightsAlone)->Unit(benchmark::kMillisecond);

}  // namespace
