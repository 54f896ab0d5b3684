// Converts a track that zigzags through a grid of streets, with a point every 12 m and up to 5 m of
// jitter. The arguments are its points and the buffer's MiB.
#include <benchmark/benchmark.h>

#include <random>

#include "RTE/tracks/conversion.h"
#include "RTE/tracks/testing.h"

namespace {

using namespace unt;

constexpr int cBlock = 90, cSide = 30, cRegion = 5;

std::string GridRecipe() {
    std::string recipe = "tile 1 id=1 format=2\nlevel 1 bits=18 inherited\nregion\nlevel 0\n";
    const auto at = [](int x, int y) {
        return " " + std::to_string(x * cBlock) + "," + std::to_string(y * cBlock);
    };
    constexpr int cRegions = cSide / cRegion;
    for (int region = 0; region < cRegions * cRegions; ++region) {
        recipe += "region parent=1\n";
        for (int i = 0; i < cRegion * cRegion; ++i) {
            const int x = region % cRegions * cRegion + i % cRegion;
            const int y = region / cRegions * cRegion + i / cRegion;
            recipe +=
                "road 6" + at(x, y) + at(x + 1, y) + "\nroad 6" + at(x, y) + at(x, y + 1) + "\n";
        }
    }
    return recipe;
}

// Up a street and down the next, away from the edge, where fewer roads would be near.
std::vector<scposn_type> Zigzag(std::size_t count) {
    constexpr int cFirst = 6;
    testing::Track_t track(cFirst * cBlock, 0);
    for (int x = cFirst; track.size() < count; ++x) {
        const int north = x % 2 == 0 ? (cSide - 1) * cBlock : 0;
        track.To(x * cBlock, north, 5).To((x + 1) * cBlock, north, 5);
    }
    track.resize(count);
    std::mt19937 random(1);
    const auto jitter = [&] { return static_cast<int>(random() % 1024) - 512; };
    for (scposn_type& point : track) {
        point = trk::PointAt({point.lat + jitter(), point.lon + jitter()});
    }
    return track;
}

void Convert(benchmark::State& state) {
    FolderHost_t host(map_writer::MakeFiles(GridRecipe()));
    const RoutableMaps_t maps(host);
    RouteRequest_t request(maps, state.range(1) << 20);
    request.start_info.max_dist = 50;
    const std::vector<scposn_type> track = Zigzag(state.range(0));
    for (auto _ : state) {
        if (MDB_trk_2_arte_opt(request, track.data(), track.size()) != RouteCode_t::Ok) {
            return state.SkipWithError("no route");
        }
    }
    state.counters["entries"] = request.route->node_count;
    state.counters["metres on roads"] = request.route->total_distance;
}
BENCHMARK(Convert)->ArgsProduct({{1000, 10000}, {2, 64}})->Unit(benchmark::kMillisecond);

}  // namespace
