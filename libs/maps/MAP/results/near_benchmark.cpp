// What lies within 50 metres, in a small and in a large town of the same density.

#include <benchmark/benchmark.h>

#include "MAP/results/find_near.h"
#include "MPL/testing.h"

namespace {

using namespace mpl::testing;

// Two streets for each crossing.
struct Town_t {
    explicit Town_t(int side) : side(side), family(gcProduct + "leaf 1\ntile T\ncity " + Size()) {}

    std::string Size() const { return std::to_string(side) + " " + std::to_string(side); }
    // In the middle of a region, of which each has 8 by 8 crossings.
    geo::Position_t Middle() const {
        constexpr int cBlock = 90, cRegion = 8;
        const int crossing = (side / 2 / cRegion * cRegion + cRegion / 2) * cBlock;
        return At(crossing + 9, crossing + 9);
    }

    int side;
    MadeFamily_t family;
    mpl::Map_t map = family.Open();
};

void FindNear(benchmark::State& state) {
    const Town_t town(state.range(0));
    constexpr std::uint32_t cFiftyMetres = 5359;
    const map::Nearest_t nearest({town.Middle(), cFiftyMetres}, {{town.map}},
                                 unt::gcFullResolution);
    std::size_t found = 0;
    for (auto _ : state) {
        map::NearestResults_t results;
        FindNear(nearest, town.Middle(), results, {}, {}, {});
        found = results.size();
    }
    state.counters["found"] = found;
}
BENCHMARK(FindNear)->Arg(24)->Arg(224)->Unit(benchmark::kMicrosecond);

void ScanAll(benchmark::State& state) {
    const Town_t town(state.range(0));
    std::size_t found = 0;
    for (auto _ : state) {
        found = 0;
        for (const mpl::Line_t& line :
             town.map.FindLines({unt::gcFullResolution, unt::gcWorldBox})) {
            found += line.shape.points.size() > 1;
        }
    }
    state.counters["found"] = found;
}
BENCHMARK(ScanAll)->Arg(24)->Arg(224)->Unit(benchmark::kMicrosecond);

}  // namespace
