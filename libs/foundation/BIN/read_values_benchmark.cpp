// Ten million 32-bit values from a file: one by one through a stream, against the C library in
// blocks. The first should take no more than three times as long as the second.
#include <benchmark/benchmark.h>

#include <cstdio>
#include <memory>
#include <numeric>
#include <vector>

#include "BIN/fstream.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace {

constexpr unsigned int cCount = 10'000'000;

class Values_t : public benchmark::Fixture {
public:
    void SetUp(const benchmark::State&) override {
        std::vector<unsigned int> values(cCount);
        std::iota(values.begin(), values.end(), 1);
        bin::ofstream out(plat::ReadableWide(mPath));
        out.write(values.data(), values.size() * sizeof values[0]);
    }
    void TearDown(const benchmark::State&) override { plat::fs::Remove(mPath); }

protected:
    const std::string mPath = plat::fs::Folder(plat::fs::Place::Temporary) + "/values";
};

BENCHMARK_F(Values_t, Stream)(benchmark::State& state) {
    for (auto _ : state) {
        bin::ifstream in(plat::ReadableWide(mPath));
        unsigned int sum = 0;
        for (unsigned int i = 0; i < cCount; ++i) {
            unsigned int value = 0;
            in >> value;
            sum += value;
        }
        benchmark::DoNotOptimize(sum);
    }
}

BENCHMARK_F(Values_t, BlocksOfTheCLibrary)(benchmark::State& state) {
    for (auto _ : state) {
        const std::unique_ptr<std::FILE, int (*)(std::FILE*)> in(std::fopen(mPath.c_str(), "rb"),
                                                                 std::fclose);
        std::vector<unsigned int> block(16'384);
        unsigned int sum = 0;
        while (const std::size_t count =
                   std::fread(block.data(), sizeof block[0], block.size(), in.get())) {
            sum = std::accumulate(block.begin(), block.begin() + count, sum);
        }
        benchmark::DoNotOptimize(sum);
    }
}

}  // namespace
