// Making an image of a gigabyte of tiles, against the plain copy of the same files. Both end when
// the bytes are on the disk.
#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include <cstdlib>
#include <fstream>

#include "MIC/image_databases.h"
#include "MIC/map_image.h"
#include "MPL/testing.h"
#include "THR/cancel.h"
#include "THR/progress.h"
#include "TUI/message_box.h"

namespace {

// With the padding below this makes 200 times 5'242'880 bytes, or 1'048'576'000.
constexpr int cRegions = 200;
constexpr std::size_t cPadding = 5 << 20;  // of each region

class SilentPhases_t : public mic::MapImagePhaseChangeIntf_t {
    void BuildingMdr() override {}
    void BuildingTrf() override {}
    void BuildingImg() override {}
};

// Its tiles are made long by bytes that nobody reads.
const mpl::testing::MadeFamily_t& LargeFamily() {
    // Made once, at the first call, and shared by both benchmarks. Map installation is allowed
    // before the family exists, as the sizes of maps depend on it.
    static const mpl::testing::MadeFamily_t family([] {
        tdb::ProductDir_t::AllowMapInstallation(true);
        std::string recipe = mpl::testing::gcProduct;
        for (int i = 1; i <= cRegions; ++i) {
            const std::string id = std::to_string(i);
            // The claim equals the padding added later, so that estimates come close to the real
            // files.
            recipe += "leaf " + id + " claims=" + std::to_string(cPadding) + "\ntile T" + id +
                      " id=" + id + "\npoint 1 0,0\n";
        }
        return recipe;
    }());
    // A static only for its initializer, which pads the files once. A second run would append the
    // bytes again.
    static const bool isPadded = [] {
        for (const auto& [path, bytes] : family.made.files) {
            if (path.ends_with(".RGN") && path.find("/T") != path.npos) {
                // Appending keeps the real content in front. The index points at the character
                // before ".RGN", for T12.RGN the '2', so that the filler differs between tiles.
                std::ofstream(family.folder / path, std::ios::app) << std::string(
                    cPadding, static_cast<char>(path.size() + path[path.size() - 5]));
            }
        }
        return true;
    }();
    static_cast<void>(isPadded);
    return family;
}

void CountBytes(benchmark::State& state) {
    // Counts the padding alone, so both benchmarks are measured by the same number of bytes.
    state.SetBytesProcessed(state.iterations() * cRegions * static_cast<std::int64_t>(cPadding));
    rusage usage{};
    // On Linux this is in KiB, and it is the peak of the whole process: a later benchmark can't
    // show less than an earlier one.
    getrusage(RUSAGE_SELF, &usage);
    state.counters["peak MB"] = static_cast<double>(usage.ru_maxrss) / 1024;
}

void CopyAndSync(benchmark::State& state) {
    const std::string from = (LargeFamily().bundle / "Product1").string();
    const std::string to = (LargeFamily().folder / "copy").string();
    for (auto _ : state) {
        state.PauseTiming();
        // If the folder were still there, cp would put the product inside it and not in its place.
        std::filesystem::remove_all(to);
        state.ResumeTiming();
        // One shell command, so the time includes the sync of the copied files.
        if (std::system(("cp -r " + from + " " + to + " && sync " + to + "/*/*").c_str()) != 0) {
            state.SkipWithError("no copy");
        }
    }
    std::filesystem::remove_all(to);
    CountBytes(state);
}
// Real time, because cp and sync work in other processes, whose processor time wouldn't count
// here.
BENCHMARK(CopyAndSync)->UseRealTime()->Unit(benchmark::kMillisecond)->Repetitions(5);

void CreateMapImage(benchmark::State& state) {
    udb::Database_t maps;
    mic::AddMapsInProductToDb(LargeFamily().Product(), maps);
    const std::filesystem::path image = LargeFamily().folder / "maps.img";
    for (auto _ : state) {
        state.PauseTiming();
        std::filesystem::remove(image);
        state.ResumeTiming();
        tui::ConsoleMessageBox_t messageBox;
        thr::Progress_t progress;
        SilentPhases_t phases;
        // This function has the same name, but the arguments' types lead the lookup to the one in
        // mic.
        CreateMapImage(messageBox, progress, thr::CancelRequestedFunctor_t(), phases,
                       image.wstring(), maps, L"", {});
    }
    std::filesystem::remove(image);
    CountBytes(state);
}
BENCHMARK(CreateMapImage)->UseRealTime()->Unit(benchmark::kMillisecond)->Repetitions(5);

}  // namespace
