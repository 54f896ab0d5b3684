// Reading a product file, beside a loop that only takes the records and keeps each region's name.

#include <benchmark/benchmark.h>

#include <map>

#include "BIN/fstream.h"
#include "BIN/record.h"
#include "TDB/product/product.h"
#include "WIN/encoding.h"
#include "plat/fs.h"
#include "plat/utf8.h"
#include "support/product_files.h"

namespace {

// The member path gets its value before the constructor body runs, so WriteFile() can already use
// it.
struct File_t {
    explicit File_t(std::uint32_t leaves) {
        using namespace product_files;
        std::string bytes = gcCologne + gcWest;
        // Ids start at 2, because 1 is the parent that every leaf names.
        for (std::uint32_t i = 0; i < leaves; ++i) {
            bytes += Leaf(i + 2, 1);
        }
        plat::fs::WriteFile(path, bytes);
    }
    ~File_t() { plat::fs::Remove(path); }

    const std::string path =
        plat::fs::FreeNameBeside(plat::fs::Folder(plat::fs::Place::Temporary) + "/product.tdb");
};

void ReadProduct(benchmark::State& state) {
    // Made before the timed loop, so writing the file does not count, while opening and reading it
    // does.
    const File_t file(state.range(0));
    for (auto _ : state) {
        benchmark::DoNotOptimize(tdb::ReadProduct({.tdbFile = plat::ReadableWide(file.path)}));
    }
}

void PlainLoop(benchmark::State& state) {
    // Between id and name lie 4 bytes of parent id and a box of four 32-bit values: 4 + 16 = 20.
    constexpr int cParentAndBox = 20;
    const File_t file(state.range(0));
    for (auto _ : state) {
        bin::ifstream in(plat::ReadableWide(file.path));
        in.encodingg(win::gcEncodingWindowsLatin1);
        std::map<std::uint32_t, std::wstring> names;
        for (bin::oldrecord_t record('\0'); !(in >> record).fail();) {
            // The left side of >> is evaluated first, so id is already read when names[id] looks
            // it up.
            std::uint32_t id = 0;
            (record >> id).ignore(cParentAndBox) >> names[id];
        }
        benchmark::DoNotOptimize(names);
    }
}

BENCHMARK(ReadProduct)->Arg(5'000)->Arg(50'000)->Unit(benchmark::kMillisecond);
BENCHMARK(PlainLoop)->Arg(5'000)->Arg(50'000)->Unit(benchmark::kMillisecond);

}  // namespace
