// A map and its display types are damaged in turn, and a user asks what lies at a place.

#include <gtest/gtest.h>

#include <thread>

#include "MAP/results/find_near.h"
#include "MPL/exception.h"
#include "MPL/testing.h"
#include "support/damaged_input.h"

namespace {

using namespace mpl::testing;

// The two roads cross at 50,0, with points, lines and areas close around it, so a search at 50,1
// meets many kinds of result at once.
constexpr char cProduct[] = R"(
    types A.TYP
    style point 42 01020202100000ff00ff000402
    layer 3 23
    layer 0x83 mask=4
    layer 0x93 mask=512
    product 1
    base
    tile BASE
    point 1 0,0
    leaf 1
    tile TOWN id=7
    chart 00
    nation FRANCE
    town LYON nation=1
    code 69001
    road 6 label="ELM ST" numbers=1-99/2-98 towns=1 codes=1 0,0 50,0 100,0
    road 6 label="OAK ST" 50,-50 50,0 50,50
    line 0x20 label=100 0,12 100,12
    line 0x43.1 class=9007 0,9 100,9
    area 3 label=TOWN -9,-60 109,-60 109,60 -9,60
    area 0x83.2 class=B40A14 0,-9 100,-9 100,9 0,9
    area 0x93.9 label=S1 0,-9 100,-9 100,9 0,9
    point 0x2A label=INN number=7 street="ELM ST" town=1 code=1 phone=123 51,4
    point 0x62 label=10 53,4
    point 0x102.1 label=BUOY 52,4
)";

// The answers are thrown away; asking is what matters. A result that is not of a map throws
// std::bad_cast, which Search does not catch.
void AskForAll(const map::NearestResultIntf_t& result) {
    result.NearestPosition();
    result.HasProperties();
    const auto& ofMap = dynamic_cast<const map::MapNearestResultIntf_t&>(result);
    if (ofMap.HasExtendedInfo()) {
        ofMap.City();
    }
}

// How many results there are; -1 for a map that can't be read.
int Search(const MadeFamily_t& family) {
    // Opening, searching and asking all happen inside the try, so an mpl::Exception_t from any of
    // them counts as a refusal. Other exceptions pass through and fail the test.
    try {
        const geo::Position_t here = At(50, 1);
        const map::Nearest_t nearest({here, 40 * 256}, {{family.Open()}}, unt::gcFullResolution);
        map::NearestResults_t results;
        FindNear(nearest, here, results, {}, {}, {});
        // Counted now, because the loop empties the results.
        const int count = results.size();
        while (!results.empty()) {
            AskForAll(*results.pop());
        }
        return count;
    } catch (const mpl::Exception_t&) {
        return -1;
    }
}

// How many damaged copies of the files with such a name change what `search` finds.
template <typename SearchFunction>
int CountChanges(const MadeFamily_t& family, const std::string& file, std::size_t mutations,
                 SearchFunction search) {
    // The count for sound files, which the damaged ones are compared with. A refusal, -1, would
    // fail the check below.
    const int all = search();
    EXPECT_GT(all, 8);
    int changes = 0;
    for (const auto& [name, sound] : family.made.files) {
        if (name.find(file) == name.npos) {
            continue;
        }
        ForEachDamaged(sound,
                       [&, &name = name](const std::string& bytes) {
                           map_writer::WriteFiles({{name, bytes}}, family.folder);
                           // A refusal differs from the sound count as well, so it adds one like
                           // any other change.
                           changes += search() != all;
                       },
                       {.cuts = mutations / 5, .mutations = mutations, .places = {}});
        // Puts the sound bytes back, so that the next file is damaged on its own.
        map_writer::WriteFiles({{name, sound}}, family.folder);
    }
    return changes;
}

TEST(DamagedMap, IsSearchedOrRefused) {
    const MadeFamily_t family(cProduct);
    // With 200 mutations there are also 40 cuts for each matching file. The lower limit shows that
    // the damage reaches data which the search reads.
    EXPECT_GT(CountChanges(family, "TOWN.", 200, [&] { return Search(family); }), 50);
}

TEST(DamagedMap, MayHaveDamagedDisplayTypes) {
    const MadeFamily_t family(cProduct);
    const auto searchOnNewThread = [&] {  // which has no display types open yet
        int count = 0;
        // The join comes before count is read, so the two threads never use it at the same time.
        std::thread([&] { count = Search(family); }).join();
        return count;
    };
    EXPECT_GT(CountChanges(family, "A.TYP", 40, searchOnNewThread), 3);
}

}  // namespace
