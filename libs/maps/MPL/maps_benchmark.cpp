// Finding regions and walking a map, each beside its peer.

#include <benchmark/benchmark.h>

#include <boost/geometry.hpp>
#include <boost/geometry/index/rtree.hpp>
#include <random>

#include "MPL/testing.h"
#include "UNT/tile/features/features.h"

namespace {

using namespace mpl;
using namespace mpl::testing;

// 100 rows of 100 make 10,000 regions in a square with sides of 1,000,000 units.
constexpr int cSide = 100;     // regions in a row
constexpr int cPitch = 10000;  // units from one to the next

// The first region holds 50,000 streets; the others have only their boxes.
const MadeFamily_t& Family() {
    // Built on first use and then shared. The benchmarks call this before their timed loops, so
    // the building isn't measured.
    static const MadeFamily_t family([] {
        std::string recipe = gcProduct;
        for (int i = 0; i < cSide * cSide; ++i) {
            // Regions are laid out row by row from the south-west: i = 203 is column 3 of row 2,
            // at 30000,20000, and gets the id 204.
            const int west = i % cSide * cPitch, south = i / cSide * cPitch;
            recipe += "leaf " + std::to_string(i + 1) + " " + std::to_string(west) + "," +
                      std::to_string(south) + " " + std::to_string(west + cPitch) + "," +
                      std::to_string(south + cPitch) + (i == 0 ? "\ntile T\ncity 200 125\n" : "\n");
        }
        return recipe;
    }());
    return family;
}

// Each meets about nine regions.
std::vector<geo::Box_t> Views() {
    // The fixed seed gives both peers the same views in each run.
    std::mt19937 random(1);
    std::vector<geo::Box_t> views(1000);
    for (geo::Box_t& view : views) {
        const int west = random() % (cSide * cPitch), south = random() % (cSide * cPitch);
        // A view from 12345 to 32345 meets columns 1, 2 and 3, and likewise three rows. At the
        // north and east edges fewer regions are met.
        view = BoxFrom(west, south, west + 2 * cPitch, south + 2 * cPitch);
    }
    return views;
}

// One iteration asks for all 1000 views. The count starts again each time, so the counter tells
// the total of one pass and can be compared between the peers.
template <typename Find>
void AskForViews(benchmark::State& state, Find find) {
    const std::vector<geo::Box_t> views = Views();
    std::size_t found = 0;
    for (auto _ : state) {
        found = 0;
        for (const geo::Box_t& view : views) {
            found += find(view).size();
        }
    }
    state.counters["found"] = found;
}

void FindRegions(benchmark::State& state) {
    const MapFactory_t factory = Family().Factory();
    AskForViews(state, [&](const geo::Box_t& view) { return factory.FindRegions(view, gcMaps); });
}
BENCHMARK(FindRegions);

void FindRegionsWithBoost(benchmark::State& state) {
    namespace bg = boost::geometry;
    using Corner_t = bg::model::point<int, 2, bg::cs::cartesian>;
    using Entry_t = std::pair<bg::model::box<Corner_t>, std::uint32_t>;
    // Latitude is the first axis. The tree and the queries share this conversion, so they can't
    // disagree on the order.
    const auto rectangle = [](const geo::Box_t& box) {
        return bg::model::box<Corner_t>({box.South(), box.West()}, {box.North(), box.East()});
    };
    bg::index::rtree<Entry_t, bg::index::quadratic<8, 4>> tree;
    for (const tdb::LeafRegion_t* leaf : Family().Product().RegionDir()->Leaves()) {
        tree.insert({rectangle(leaf->BoundingBox()), leaf->Id()});
    }
    std::vector<Entry_t> entries;
    AskForViews(state, [&](const geo::Box_t& view) {
        // Emptied for each view, though the vector keeps its memory from one query to the next.
        entries.clear();
        tree.query(bg::index::intersects(rectangle(view)), std::back_inserter(entries));
        std::set<std::uint32_t> ids;
        for (const Entry_t& entry : entries) {
            ids.insert(entry.second);
        }
        return ids;
    });
}
BENCHMARK(FindRegionsWithBoost);

void WalkThroughMap(benchmark::State& state) {
    const Map_t map = Family().Open();
    std::size_t points = 0;
    for (auto _ : state) {
        points = 0;
        // The criteria are applied again in each iteration, so their cost is part of what is
        // measured.
        for (const Line_t& line : map.FindLines({unt::gcFullResolution, unt::gcWorldBox})) {
            points += line.shape.points.size();
        }
    }
    state.counters["points"] = points;
}
BENCHMARK(WalkThroughMap);

void WalkThroughEngine(benchmark::State& state) {
    constexpr auto cMode = unt::shape_mode::gcAllPoints;
    const Map_t map = Family().Open();
    unt::MDB_work_area_type& wa = map.WorkArea();
    std::size_t points = 0;
    for (auto _ : state) {
        points = 0;
        unt::MDB_uline_type line;
        // Sets no level, box or filter, and so walks with the state in which the map was opened.
        // Any status but Ok ends the loop, so a failure shows up merely as a smaller count of
        // points.
        for (auto status = MDB_get_1st_line(wa, line, cMode); status == unt::Status_t::Ok;
             status = MDB_get_nxt_line(wa, line, cMode)) {
            points += line.shape.points.size();
        }
    }
    state.counters["points"] = points;
}
BENCHMARK(WalkThroughEngine);

}  // namespace
