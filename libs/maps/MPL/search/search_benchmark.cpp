// The first 20 streets for a prefix: through a directory, and by the engine's calls alone.

#include <benchmark/benchmark.h>

#include <map>
#include <random>

#include "MPL/search/map_directory.h"
#include "MPL/testing.h"

namespace {

using namespace mpl;
using unt::Status_t;

// With 5000 streets to a map, the smaller run has 4 maps and the larger one 40.
constexpr int cListed = 20, cStreetsInAMap = 5000;

std::string RandomName(std::mt19937& random, std::size_t length) {
    std::string name;
    while (name.size() < length) {
        name += static_cast<char>('A' + random() % 26);
    }
    return name;
}

// Families are kept by size for the life of the process, so both benchmarks search the same files
// and the costly making happens once for each size.
std::shared_ptr<const MapDirectory_t> DirectoryWith(int streets) {
    static std::map<int, testing::MadeFamily_t> families;
    if (!families.contains(streets)) {
        // A fixed seed gives the same street names in each run, which keeps timings comparable.
        std::mt19937 random(1);
        std::string recipe = testing::gcProduct;
        for (int i = 0; i < streets; ++i) {
            // Opens a new map before streets 0, 5000, 10000 and so on, with ids from 1.
            if (i % cStreetsInAMap == 0) {
                const std::string id = std::to_string(1 + i / cStreetsInAMap);
                recipe += "leaf " + id + "\ntile T id=" + id + "\npoint 1 0,0\n";
            }
            recipe += "street " + RandomName(random, 12) + "\n";
        }
        recipe += "directory\nindex I groups accelerator=2\nsort I order=\"";
        for (char letter = 'A'; letter <= 'Z'; ++letter) {
            // A space follows each letter but Z, after which the quotation mark closes the order.
            recipe += {letter, letter < 'Z' ? ' ' : '"'};
        }
        families.try_emplace(streets, recipe);
    }
    return MapDirectory(families.at(streets).id);
}

void ThroughDirectory(benchmark::State& state) {
    const auto directory = DirectoryWith(state.range(0));
    // The same seed as in EngineAlone(), so both go through the same sequence of prefixes.
    std::mt19937 random(2);
    for (auto _ : state) {
        const std::string prefix = RandomName(random, 3);
        int count = 0;
        for (const FoundStreet_t& street : directory->FindStreets(
                 {{prefix.begin(), prefix.end()}, directory->Encoding(), {}, gcFromNearestName})) {
            benchmark::DoNotOptimize(street.Name(*directory, 0));
            // Leaves before the iterator moves on, so no 21st street is looked up.
            if (++count == cListed) {
                break;
            }
        }
    }
}
BENCHMARK(ThroughDirectory)->Arg(20'000)->Arg(200'000);

void EngineAlone(benchmark::State& state) {
    const auto directory = DirectoryWith(state.range(0));
    unt::MDB_mdr_work_area_type& index = directory->WorkArea();
    std::mt19937 random(2);
    for (auto _ : state) {
        const std::string prefix = RandomName(random, 3);
        unt::MDB_mdr_street_sws_type search;
        search.txt_elem_cnt = prefix.size();
        Status_t status =
            MDB_mdr_splfnd_nrst_street(index, prefix, search, unt::street_option::gcBodyAsName);
        // Starts at 1 because the call above has already found the first street.
        for (int count = 1; status == Status_t::Ok; ++count) {
            unt::MDB_mdr_ustreet_type street;
            std::string name;
            MdbCheck(MDB_mdr_get_lloc_rec(index, search.list, search.rec_idx, street));
            MdbCheck(ReadName(index, unt::TrimmedStreet_t{street}, name, unt::street_form::gcBody));
            benchmark::DoNotOptimize(name);
            // After the 20th street NotFound ends the loop without another call, to match the
            // break in ThroughDirectory().
            status =
                count < cListed ? MDB_mdr_splfnd_nxt_street(index, search) : Status_t::NotFound;
        }
    }
}
BENCHMARK(EngineAlone)->Arg(20'000)->Arg(200'000);

}  // namespace
