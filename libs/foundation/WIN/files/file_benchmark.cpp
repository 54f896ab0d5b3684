// Sums and copies of a large file, ours beside those of the system's tools.
#include <benchmark/benchmark.h>

#include <fstream>
#include <vector>

#include "WIN/files/file_operations.h"
#include "WIN/files/md5.h"
#include "WIN/files/temp_file.h"
#include "plat/fs.h"
#include "plat/process.h"
#include "plat/utf8.h"

namespace {

// Blocks of 1,000,000 bytes, so the file has 1,000,000,000.
constexpr int cMegabytes = 1000;

// Writes the file on the first call and gives the same one to all benchmarks. When writing fails,
// that result is kept too, and each later call throws.
const std::wstring& LargeFile() {
    static const win::SmartTempFile_t file(L"large", 0);
    static const bool isWritten = [] {
        std::vector<char> block(1'000'000);
        for (std::size_t i = 0; i < block.size(); ++i) {
            block[i] = static_cast<char>(i * i >> 7);
        }
        const auto stream = win::CreateOutputFileStream(file.Path());
        for (int i = 0; i < cMegabytes; ++i) {
            stream->write(block.data(), static_cast<std::streamsize>(block.size()));
        }
        stream->flush();
        // Brought to the disk here, or the system might still be writing it while the first
        // benchmark is timed.
        return stream->good() && !plat::fs::Sync(plat::ReadableUtf8(file.Path()));
    }();
    if (!isWritten) {
        throw std::runtime_error("no room for the large file");
    }
    return file.Path();
}

void Run(const std::vector<std::string>& command) {
    int status = -1;
    // A program that can't be started and one that ends with an error both count as failed.
    if (plat::RunProgram(command, status) || status != 0) {
        throw std::runtime_error(command.front() + " failed");
    }
}

void Md5(benchmark::State& state) {
    // Fetched before the loop, so that making the file isn't measured.
    const std::wstring& file = LargeFile();
    for (auto _ : state) {
        benchmark::DoNotOptimize(win::CreateMD5Sum(file));
    }
}

void Md5OfOpenssl(benchmark::State& state) {
    const std::string file = plat::ReadableUtf8(LargeFile());
    for (auto _ : state) {
        // The time includes starting the process, which weighs little beside a file of this size.
        Run({"openssl", "md5", file});
    }
}

void Copy(benchmark::State& state) {
    const std::wstring& file = LargeFile();
    for (auto _ : state) {
        win::CopyFile(file, file + L".copy");
        // Removing the copy isn't timed, and each round writes to a new file.
        state.PauseTiming();
        win::RemoveFile(file + L".copy");
        state.ResumeTiming();
    }
}

void CopyOfCpAndSync(benchmark::State& state) {
    const std::string file = plat::ReadableUtf8(LargeFile());
    for (auto _ : state) {
        Run({"cp", file, file + ".copy"});
        // cp may return while the data is still in the system's cache; this makes the way to the
        // disk part of the time.
        Run({"sync", file + ".copy"});
        state.PauseTiming();
        Run({"rm", file + ".copy"});
        state.ResumeTiming();
    }
}

// Real time, since the work of child processes and the wait for the disk don't appear in this
// thread's processor time.
BENCHMARK(Md5)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(Md5OfOpenssl)->UseRealTime()->Unit(benchmark::kMillisecond);
// A disk has its moods, so the fastest repetition counts.
BENCHMARK(Copy)->UseRealTime()->Unit(benchmark::kMillisecond)->Repetitions(5);
BENCHMARK(CopyOfCpAndSync)->UseRealTime()->Unit(benchmark::kMillisecond)->Repetitions(5);

}  // namespace
