// A large file into an image and out again, each beside the system's cp; and many small files.
#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include <algorithm>
#include <stdexcept>
#include <vector>

#include "DSK/disk.h"
#include "DSK/file_media.h"
#include "DSK/used_blocks.h"
#include "WIN/files/temp_file.h"
#include "base/files/path.h"
#include "plat/fs.h"
#include "plat/process.h"

namespace {

using base::file::SystemPath;

constexpr std::uint64_t gcLargeSize = 1 << 30;

glo::SmartPtr_t<dsk::Media_t> HostFile(const std::wstring& path, bool isReadOnly) {
    return new mpl::FileMedia_t(path, isReadOnly, L"", thr::CancelRequestedFunctor_t());
}

// Makes an image for files of these sizes, which `fill` puts into its root directory.
template <typename Fill>
void WriteImage(const std::wstring& path, const std::vector<std::uint64_t>& sizes, Fill fill) {
    // The sizes determine both the number of blocks and their size, so they must cover everything
    // that `fill` is going to write.
    const dsk::UsedBlocks_t used(sizes);
    dsk::Disk_t disk(HostFile(path, false), 1, dsk::LargestGeometryFittingIn(0xFFFFFFFF), false);
    dsk::Partition_t& partition =
        disk.CreatePartition(L"Maps", {used.TotalBlocks(), used.BlockExponent()}, true);
    partition.Format(sizes);
    // Keeps the root from being written after each file. Commit() includes suspended directories,
    // so it can run while this object lives, and it reports errors that a destructor could not.
    const dsk::SuspendedFlush_t suspended(partition.RootDirectory());
    fill(partition.RootDirectory());
    disk.Commit();
}

const std::wstring& LargeFile() {
    // Must come before `path`, whose initializer writes to it. Both are static, so the file is
    // made on the first call and shared by all later ones.
    static const win::SmartTempFile_t temporary(L"large", 0);
    static const std::wstring path = [] {
        const std::vector<char> chunk(1 << 20, 'x');
        fil::File_t file(temporary.Path(), fil::File_t::OpenForWrite);
        while (file.Size() < gcLargeSize) {
            file.Write(chunk.data(), chunk.size());
        }
        // Otherwise the system might still be writing this file out while a copy is being timed.
        file.Sync();
        return temporary.Path();
    }();
    return path;
}

void CopyIn(const std::wstring& image) {
    WriteImage(image, {gcLargeSize}, [](const dsk::Directory_t& root) {
        dsk::File_t file(L"LARGE", root, dsk::File_t::WriteMode);
        dsk::CopyDskFile(LargeFile(), file);
    });
}

void Cp(const std::wstring& target) {
    int status = -1;
    // Either a nonzero result or a nonzero exit status counts as failure; a cp that gave up early
    // would otherwise look fast.
    if (plat::RunProgram({"cp", SystemPath(LargeFile()), SystemPath(target)}, status) || status) {
        throw std::runtime_error("cp failed");
    }
}

// Times `copy` into a new file. Removing that file is not counted.
template <typename Copy>
void TimeCopy(benchmark::State& state, Copy copy) {
    // Creates the source before the clock starts.
    LargeFile();
    const win::SmartTempFile_t target(L"target", 0);
    for (auto _ : state) {
        copy(target.Path());
    }
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    // Linux gives ru_maxrss in kilobytes. It is the highest value since the process began, so it
    // never falls from one benchmark to the next, and it leaves out the memory of the cp process.
    state.counters["peak MB"] = static_cast<double>(usage.ru_maxrss) / 1024;
    // The total for all iterations is expected here, which is right because Large() asks for just
    // one.
    state.SetBytesProcessed(gcLargeSize);
}

void IntoAnImage(benchmark::State& state) {
    TimeCopy(state, CopyIn);
}

void CpAndSync(benchmark::State& state) {
    TimeCopy(state, [](const std::wstring& target) {
        Cp(target);
        // Commit() returns only when the data is safe on the storage, so cp has to sync as well
        // for a fair comparison.
        plat::fs::Sync(SystemPath(target));
    });
}

void OutOfAnImage(benchmark::State& state) {
    const win::SmartTempFile_t image(L"image", 0);
    CopyIn(image.Path());
    TimeCopy(state, [&](const std::wstring& target) {
        const dsk::Disk_t disk(HostFile(image.Path(), true), 1);
        dsk::File_t file(L"LARGE", disk.GetPartition(0).RootDirectory(), dsk::File_t::ReadMode);
        dsk::CopyDskFile(file, target);
    });
}

void CpAlone(benchmark::State& state) {
    TimeCopy(state, Cp);
}

void SmallFiles(benchmark::State& state) {
    const std::vector<char> content(300, 'x');
    const std::vector<std::uint64_t> sizes(state.range(), content.size());
    for (auto _ : state) {
        // Made anew in each iteration, so creating and removing the image is part of the measured
        // time.
        const win::SmartTempFile_t image(L"image", 0);
        WriteImage(image.Path(), sizes, [&](const dsk::Directory_t& root) {
            for (std::size_t i = 0; i < sizes.size(); ++i) {
                dsk::File_t file(std::to_wstring(i), root, dsk::File_t::WriteMode);
                file.Write(content.data(), content.size());
            }
        });
    }
}

void Large(benchmark::internal::Benchmark* run) {
    // Real time is used because waiting for the storage or for cp takes hardly any processor time
    // in this process.
    run->Iterations(1)->Repetitions(7)->DisplayAggregatesOnly()->UseRealTime();
    run->Unit(benchmark::kMillisecond);
    // On a busy machine the fastest run says most.
    run->ComputeStatistics("min",
                           [](const std::vector<double>& all) { return std::ranges::min(all); });
}

BENCHMARK(IntoAnImage)->Apply(Large);
BENCHMARK(CpAndSync)->Apply(Large);
BENCHMARK(OutOfAnImage)->Apply(Large);
BENCHMARK(CpAlone)->Apply(Large);
BENCHMARK(SmallFiles)->Arg(10'000)->Arg(20'000)->Unit(benchmark::kMillisecond);

}  // namespace
