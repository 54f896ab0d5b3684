// Sending a map image of a gigabyte to a folder that stands for a card, against the system's own
// copy. Both end when the bytes are on the disk.
#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "DXH/kinds/removable_media.h"
#include "TUI/message_box.h"
#include "UDB/database/database.h"
#include "WIN/files/temp_file.h"
#include "plat/utf8.h"

namespace {

constexpr std::size_t cBlock = 1 << 20;
// 1024 blocks of 1 MiB make 1 GiB.
constexpr std::size_t cBlocks = 1 << 10;

// An image whose content doesn't matter, and an empty volume.
struct Transfer_t {
    Transfer_t() {
        std::ofstream file(Source());
        for (std::size_t i = 0; i < cBlocks; ++i) {
            // The fill byte is the block number cut down to a char, so the content repeats after
            // 256 blocks.
            file << std::string(cBlock, static_cast<char>(i));
        }
        std::filesystem::create_directories(volume / "Brelko");
    }
    ~Transfer_t() { std::filesystem::remove_all(volume); }

    std::string Source() const { return plat::ReadableUtf8(image.Path()); }
    // A missing file is no error for remove, which matters in the first round.
    void Empty() const { std::filesystem::remove(volume / "Brelko/qmapsupp.img"); }

    // Must be declared before volume, whose initialiser calls Source() and so needs the image's
    // path.
    const win::SmartTempFile_t image{L"img", 0};
    const std::filesystem::path volume = std::filesystem::path(Source() + "_volume");
};

// Emptying the volume and flushing older writes happen while the clock stands still, so neither is
// charged to the send.
template <typename Send>
void Run(benchmark::State& state, const Transfer_t& transfer, Send send) {
    for (auto _ : state) {
        state.PauseTiming();
        transfer.Empty();
        std::system("sync");
        state.ResumeTiming();
        send();
    }
    state.SetBytesProcessed(state.iterations() * static_cast<std::int64_t>(cBlocks * cBlock));
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    // Linux gives ru_maxrss in kilobytes, so 51200 becomes 50. It is the peak of the whole process
    // so far, so the later benchmark includes that of the earlier one.
    state.counters["peak MB"] = static_cast<double>(usage.ru_maxrss) / 1024;
}

// The copy runs in child processes, so its memory doesn't show in the peak, which covers this
// process alone.
void CopyAndSync(benchmark::State& state) {
    const Transfer_t transfer;
    const std::string target = (transfer.volume / "Brelko/qmapsupp.img").string();
    const std::string command = "cp " + transfer.Source() + " " + target + " && sync " + target;
    Run(state, transfer, [&] {
        if (std::system(command.c_str()) != 0) {
            state.SkipWithError("no copy");
        }
    });
}
// Real time is needed, as the work of child processes and the wait for the disk don't count as
// processor time here.
BENCHMARK(CopyAndSync)->UseRealTime()->Unit(benchmark::kMillisecond)->Repetitions(5);

void SendMapImage(benchmark::State& state) {
    const Transfer_t transfer;
    // Made outside the timed loop, so the writing of the card's id isn't measured. It has no
    // parent device, so the image goes to the fixed place.
    const dxh::RemovableMedia_t card(transfer.volume.wstring() + L"/", L"Card");
    thr::CancelRequestedFunctor_t nobodyCancels;
    dxh::TransferProgress_t progress;
    tui::ConsoleMessageBox_t box;
    Run(state, transfer, [&] {
        card.SendMapImage(transfer.image, udb::Database_t(), L"", {nobodyCancels, progress, box});
    });
}
BENCHMARK(SendMapImage)->UseRealTime()->Unit(benchmark::kMillisecond)->Repetitions(5);

}  // namespace
