// Routes that a file may make long or many: one that rests at each of its via points, and many with
// the same ends, which are named by them and keep a copy of an end that is erased. Ten times as
// many should take at most fifteen times as long.
#include <benchmark/benchmark.h>

#include "BIN/stringstream.h"
#include "DOC/input.h"
#include "DOC/output.h"
#include "UDB/database/database.h"
#include "UDB/doc_info.h"
#include "support/keep_pages.h"

using namespace udb;

namespace {

RouteWaypoint_t Via(const std::wstring& name) {
    RouteWaypoint_t via;
    via.key = {Name_t(name), WaypointType_t::User};
    return via;
}

void Layovers(benchmark::State& state) {
    Route_t route;
    for (int i = 0; i < state.range(); ++i) {
        RouteWaypoint_t via = Via(L"Inn");
        via.layover = glo::TimeSpan_t(3600);
        route.push_back(via, {}, false);
    }
    bin::stringstream stored;
    doc::Output_t out(stored, DatabaseInfo(), {});
    out << route;
    const std::string bytes = stored.str();
    for (auto _ : state) {
        bin::stringstream file({bytes.begin(), bytes.end()});
        doc::Input_t in(file, DatabaseInfo(), false, {});
        in >> route;
        base::Assert(!in.Failed());
    }
}

Database_t WithRoutesToWork(benchmark::IterationCount count) {
    Route_t route;
    Database_t database(Name_t(), 32);
    for (const wchar_t* name : {L"Home", L"Work"}) {
        route.push_back(Via(name), {}, false);
        database.wpt_insert(Via(name).key, {});
    }
    for (int i = 0; i < count; ++i) {
        RouteId_t key({}, true);
        database.rte_insert(key, route);
    }
    return database;
}

void SameEnds(benchmark::State& state) {
    for (auto _ : state) {
        WithRoutesToWork(state.range());
    }
}

void EraseEnd(benchmark::State& state) {
    Database_t database = WithRoutesToWork(state.range());
    for (auto _ : state) {
        database.wpt_erase(Via(L"Home").key);
    }
}

void Sizes(benchmark::internal::Benchmark* run) {
    run->Setup(KeepPages)->Arg(4'000)->Arg(40'000)->Iterations(1)->Repetitions(5);
    run->DisplayAggregatesOnly()->Unit(benchmark::kMillisecond);
}

BENCHMARK(Layovers)->Apply(Sizes);
BENCHMARK(SameEnds)->Apply(Sizes);
BENCHMARK(EraseEnd)->Apply(Sizes);

}  // namespace
