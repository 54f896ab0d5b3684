// Appending a random walk, and simplifying it to a hundredth, against a plain loop that puts the
// points into a vector and sums their distances. Appending should take at most 4 times as long and
// under 300 bytes a point, simplifying at most 25 times. It also runs with a small
// stack (`ulimit -s 1024`).
#include <benchmark/benchmark.h>
#include <malloc.h>

#include "THR/cancel.h"
#include "THR/progress.h"
#include "UDB/tracks/testing.h"
#include "support/keep_pages.h"

using namespace udb::testing;

namespace {

void Sizes(benchmark::internal::Benchmark* run) {
    run->Setup(KeepPages)->Arg(100'000)->Arg(1'000'000)->Iterations(1)->Repetitions(5);
    run->DisplayAggregatesOnly()->Unit(benchmark::kMillisecond);
}

void PlainLoop(benchmark::State& state) {
    const Points_t walk = RandomWalk(state.range());
    for (auto _ : state) {
        Points_t points;
        double meters = 0;
        for (const udb::Trackpoint_t& point : walk) {
            meters += points.empty() ? 0 : geo::Distance(points.back().Position, point.Position);
            points.push_back(point);
        }
        benchmark::DoNotOptimize(meters);
    }
}

void Append(benchmark::State& state) {
    const Points_t walk = RandomWalk(state.range());
    for (auto _ : state) {
        state.PauseTiming();
        const std::size_t before = mallinfo2().uordblks;
        state.ResumeTiming();
        const udb::Track_t track = TrackOf(walk);
        state.counters["bytes a point"] = double(mallinfo2().uordblks - before) / walk.size();
    }
}

void Simplify(benchmark::State& state) {
    const Points_t walk = RandomWalk(state.range());
    for (auto _ : state) {
        state.PauseTiming();
        udb::Track_t track = TrackOf(walk);
        thr::Progress_t progress;
        state.ResumeTiming();
        track.DouglasFilter(track.begin(), track.end() - 1, walk.size() / 100, progress,
                            thr::CancelRequestedFunctor_t(), 1);
        state.counters["left"] = track.size();
    }
}

BENCHMARK(PlainLoop)->Apply(Sizes);
BENCHMARK(Append)->Apply(Sizes);
BENCHMARK(Simplify)->Apply(Sizes);

}  // namespace
