// Decodes a hilly raster of 1,024 × 1,024 samples in tiles of 64, and lets zlib inflate the same.

#include <benchmark/benchmark.h>
#include <malloc.h>
#include <zlib.h>

#include <cmath>
#include <random>

#include "UNT/side/elevation/dem.h"
#include "UNT/tile/opening/open.h"
#include "support/folder_host.h"
#include "support/map_writer/map_writer.h"

namespace {

using namespace unt;

// The step is in position units and must match the spacing of the samples in the written file, or
// the comparison below fails.
constexpr int cSide = 1024, cTileSide = 64, cStep = 256;

// The fixed seed gives both benchmarks the same samples in every run. They stay between 260 and
// 1543, and the noise of 0 to 3 keeps the slopes from being perfectly smooth.
std::vector<std::int16_t> Hills() {
    std::mt19937 random(1);
    std::vector<std::int16_t> samples;
    for (int i = 0; i < cSide * cSide; ++i) {
        const double x = i % cSide, y = i / cSide;
        samples.push_back(900 + 600 * std::sin(x / 70) * std::cos(y / 90) +
                          40 * std::sin((x + 2 * y) / 11) + random() % 4);
    }
    return samples;
}

void Engine(benchmark::State& state) {
    const std::vector<std::int16_t> samples = Hills();
    std::string recipe = "tile T\npoint 1 0,0\nelevation 0 0,0";
    for (std::size_t i = 0; i < samples.size(); ++i) {
        recipe += (i % cSide == 0 ? "\nsamples " : " ") + std::to_string(samples[i]);
    }
    FolderHost_t host(map_writer::MakeFiles(recipe));
    MDB_work_area_type wa;
    std::uint32_t used = 0;
    bool isRight = MDB_open(wa, "T", "", host) == Status_t::Ok;
    // Taken after opening, so that the growth covers the index and the decoder but not the opened
    // map.
    const std::size_t heapBefore = mallinfo2().uordblks;
    isRight &= MDB_dem_init_read(wa, 0, 1 << 16, used) == Status_t::Ok;
    for (auto _ : state) {
        // The last sample of a tile needs all the others.
        for (int y = cTileSide - 1; y < cSide; y += cTileSide) {
            // 63, 127 and so on up to 1023: one query for each of the 256 tiles.
            for (int x = cTileSide - 1; x < cSide; x += cTileSide) {
                std::int32_t elevation = 0;
                // Rows run south, hence the minus. Elevations are in 1/256 metre, and the match
                // must be exact.
                isRight &= MDB_dem_get_pnt(wa, {-y * cStep, x * cStep}, false, elevation) ==
                               Status_t::Ok &&
                           elevation == samples[y * cSide + x] * 256;
            }
        }
    }
    const std::size_t heapGrowth = mallinfo2().uordblks - heapBefore;
    state.counters["heap bytes"] = heapGrowth;
    if (!isRight) {
        state.SkipWithError("wrong elevations");
    }
}
BENCHMARK(Engine)->Unit(benchmark::kMillisecond);

void Zlib(benchmark::State& state) {
    std::vector<std::int16_t> samples = Hills();
    auto* const bytes = reinterpret_cast<Bytef*>(samples.data());
    // compressBound() gives room for the worst case; compress() then replaces it with the true
    // size.
    uLongf size = 2 * samples.size(), packedSize = compressBound(size);
    std::vector<Bytef> packed(packedSize);
    compress(packed.data(), &packedSize, bytes, size);
    for (auto _ : state) {
        // `size` goes in as the room and comes back as the length written. Both are the full
        // 2,097,152 bytes, so it is right for the next round.
        if (uncompress(bytes, &size, packed.data(), packedSize) != Z_OK) {
            state.SkipWithError("not inflated");
        }
    }
}
BENCHMARK(Zlib)->Unit(benchmark::kMillisecond);

}  // namespace
