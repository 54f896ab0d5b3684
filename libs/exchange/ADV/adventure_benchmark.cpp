// Proposing adventures for twice as many tracks should take at most 2.5 times as long. Packing 200
// photos should take at most 1.5 times as long as `zip -r`, by the clock.
#include <benchmark/benchmark.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <random>

#include "ADV/adventure.h"
#include "ADV/recipe.h"
#include "UDB/database/testing.h"

namespace {

using namespace udb::testing;

const std::filesystem::path cFolder =
    std::filesystem::temp_directory_path() / "adventure_benchmark";

// Tracks of 1,000 points and 10 km, among 10,000 waypoints in a square of 100 km.
void Propose(benchmark::State& state) {
    // The fixed seed gives the same data on each run. Waypoints come first, so the run with 2,000
    // tracks has the same waypoints as the one with 1,000, and its first 1,000 tracks are the same
    // too.
    std::mt19937 random(1);
    std::uniform_real_distribution degrees(0.0, 0.9);
    udb::Database_t database;
    for (int index = 0; index < 10'000; ++index) {
        database.wpt_insert(Wpt(std::to_wstring(index)),
                            udb::Waypoint_t(At(degrees(random), degrees(random))));
    }
    for (int index = 0; index < state.range(); ++index) {
        const double latitude = degrees(random);
        const double longitude = degrees(random);
        std::vector<geo::Position_t> points;
        for (int step = 0; step < 1000; ++step) {
            // Near the equator 6e-5° is about 6.7 m, so a diagonal step is about 9.4 m.
            points.push_back(At(latitude + step * 6e-5, longitude + step * 6e-5));
        }
        database.trk_insert(Trk(std::to_wstring(index)), TrackThrough(points));
    }
    for (auto _ : state) {
        std::set<adv::AdventureRecipe_t> recipes;
        adv::PossibleAdventures(database, recipes);
    }
}

// Photos can't be compressed, and neither can these files.
const adv::Adventure_t& Bundle() {
    // Made on the first call and shared by both packing benchmarks. They ask for it before their
    // timed loops, so its making isn't measured.
    static const auto* const made = [] {
        const std::filesystem::path bundle = cFolder / "bundle", photo = cFolder / "photo.jpg";
        std::filesystem::create_directories(bundle);
        // The bundle has to be on disk before the next line can open it by its path.
        adv::Adventure_t("packed", bundle.wstring()).Write();
        auto* const adventure = new adv::Adventure_t(bundle.wstring());
        std::mt19937 random(1);
        std::string bytes(300'000, '\0');
        for (int index = 0; index < 200; ++index) {
            // By reference, so that the generator moves on from photo to photo. A copy would start
            // from the same state each time and make 200 equal files.
            std::ranges::generate(bytes, std::ref(random));
            // The temporary stream is closed at the end of the statement, so the bytes are on disk
            // before the photo is added. The next round overwrites this file.
            std::ofstream(photo) << bytes;
            adventure->AddPhoto(L"", At(0, index * 0.001), photo.wstring(), L"");
        }
        adventure->Write();
        return adventure;
    }();
    return *made;
}

void Pack(benchmark::State& state) {
    const adv::Adventure_t& adventure = Bundle();
    for (auto _ : state) {
        adventure.WriteArchive((cFolder / "ours.zip").wstring());
    }
}

void ZipTool(benchmark::State& state) {
    // Called only for the folder that it leaves on disk, which is also needed when this benchmark
    // runs alone.
    Bundle();
    for (auto _ : state) {
        // zip would update an archive that it finds, so each one is removed before the next round.
        if (std::system(("cd '" + cFolder.string() + "' && zip -qr peer.zip bundle && rm peer.zip")
                            .c_str()) != 0) {
            state.SkipWithError("no zip");
        }
    }
}

void ThreeTimes(benchmark::internal::Benchmark* run) {
    run->Iterations(1)->Repetitions(3)->DisplayAggregatesOnly()->Unit(benchmark::kMillisecond);
}

BENCHMARK(Propose)->Arg(1000)->Arg(2000)->Apply(ThreeTimes);
// By the clock, because the CPU time of this process leaves out what the zip tool spends in its
// own.
BENCHMARK(Pack)->Apply(ThreeTimes)->UseRealTime();
BENCHMARK(ZipTool)->Apply(ThreeTimes)->UseRealTime();

}  // namespace

// Stands in for the library's ready-made main, so that the folder can be removed after the last
// benchmark.
int main(int argc, char** argv) {
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    std::filesystem::remove_all(cFolder);
}
