// 20,000 tiles of 20 kB, by the clock. Completing all downloads should take at most 3 times as long
// as `cat` of the images into one file, and the last thousand at most twice as long as the first.
// Reading them all should take at most 3 times as long as `cat` of the file, and asking for the
// provider no longer than for 20 tiles.
#include <benchmark/benchmark.h>

#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "JNX/overlays.h"
#include "JNX/testing.h"

namespace {

// Must be a multiple of cThousand: CompleteAll goes through the ids in whole groups, here 20, and
// its inner loop does not stop at cTiles.
constexpr std::uint32_t cTiles = 20'000;
constexpr std::uint32_t cThousand = 1'000;

const std::filesystem::path cFolder = std::filesystem::temp_directory_path() / "jnx_benchmark";
const std::filesystem::path cFile = cFolder / "all.jnx";

std::filesystem::path Image(std::uint32_t id) {
    return cFolder / "images" / std::to_string(id);
}

// Runs in cFolder, so the commands name their files relative to it. A command that fails ends the
// program, so that its time can't pass for a result.
void Shell(const std::string& command) {
    if (std::system(("cd '" + cFolder.string() + "' && " + command).c_str()) != 0) {
        std::abort();
    }
}

void WriteSkeleton(const std::filesystem::path& path, std::uint32_t tileCount) {
    jnx::File_t file = jnx::testing::EmptyFile();
    for (std::uint32_t id = 0; id < tileCount; ++id) {
        jnx::testing::AddPendingTile(file, id, 1);
    }
    file.WriteSkeleton(path.wstring());
}

// The removal is off the clock, and lets each run create the file anew.
void CatImages(benchmark::State& state) {
    for (auto _ : state) {
        Shell("cat images/* >all.cat");
        state.PauseTiming();
        Shell("rm all.cat");
        state.ResumeTiming();
    }
}

// Needs a fresh skeleton each time, as completing the downloads changes the file. Writing that is
// off the clock, reading it in is not. The finished file stays for CatFile and ReadAll.
void CompleteAll(benchmark::State& state) {
    using Clock_t = std::chrono::steady_clock;
    for (auto _ : state) {
        state.PauseTiming();
        WriteSkeleton(cFile, cTiles);
        state.ResumeTiming();
        jnx::File_t file;
        file.Read(cFile.wstring());
        std::vector<std::chrono::duration<double>> thousands;
        for (std::uint32_t first = 0; first < cTiles; first += cThousand) {
            const auto start = Clock_t::now();
            for (std::uint32_t id = first; id < first + cThousand; ++id) {
                file.DownloadCompleted(id, Image(id).wstring());
            }
            thousands.push_back(Clock_t::now() - start);
        }
        file.AllDownloadsCompleted();
        // The quotient of two durations is a plain number: 2 when the last thousand took twice as
        // long as the first.
        state.counters["last to first thousand"] = thousands.back() / thousands.front();
    }
}

void CatFile(benchmark::State& state) {
    for (auto _ : state) {
        Shell("cat all.jnx >/dev/null");
    }
}

void ReadAll(benchmark::State& state) {
    for (auto _ : state) {
        jnx::File_t file;
        file.Read(cFile.wstring());
        std::vector<char> jpeg;
        for (const jnx::TilePtr_t& tile : file.AllTiles()) {
            file.ReadImageData(*tile, jpeg);
        }
    }
}

void ProviderId(benchmark::State& state) {
    const std::filesystem::path path = cFolder / "provider.jnx";
    // Before the loop, so that only the question is timed. The argument is the number of tiles.
    WriteSkeleton(path, state.range());
    for (std::uint32_t id = 0; auto _ : state) {
        benchmark::DoNotOptimize(jnx::JnxProviderId(path.wstring(), id));
    }
}

// Wall-clock time, because cat works in a child process, whose processor time would be missing
// from this one's.
void FiveTimes(benchmark::internal::Benchmark* run) {
    run->Iterations(1)->Repetitions(5)->DisplayAggregatesOnly()->UseRealTime();
    run->Unit(benchmark::kMillisecond);
}

// They run in the order of registration. CompleteAll has to precede CatFile and ReadAll, which
// read the all.jnx that it leaves.
BENCHMARK(CatImages)->Apply(FiveTimes);
BENCHMARK(CompleteAll)->Apply(FiveTimes);
BENCHMARK(CatFile)->Apply(FiveTimes);
BENCHMARK(ReadAll)->Apply(FiveTimes);
BENCHMARK(ProviderId)->Arg(20)->Arg(cTiles);

}  // namespace

int main(int argc, char** argv) {
    std::filesystem::create_directories(cFolder / "images");
    for (std::uint32_t id = 0; id < cTiles; ++id) {
        // The temporary stream closes at the end of the statement, so each image is complete
        // before a benchmark runs. The filler is the low byte of the id: 256 gives the same as 0.
        std::ofstream(Image(id)) << jnx::gcStartOfImage
                                 << std::string(20'000, static_cast<char>(id));
    }
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    std::filesystem::remove_all(cFolder);
}
