/*
 * Builds an index of random features, trims it to some of its maps, and expects the same answers
 * about features as the whole index gives for those maps. Each parameter completes the recipe's
 * index line, so the same comparison runs for several layouts of the records.
 */
#include "MIC/MDR/features/features.h"

#include <gtest/gtest.h>

#include <random>

#include "MIC/MDR/answers.h"
#include "MIC/MDR/testing.h"

namespace mdr {
namespace {

using testing::Answers_t;
using unt::testing::MadeIndex_t;

class Features : public testing::TrimTest_t, public ::testing::WithParamInterface<const char*> {};

INSTANTIATE_TEST_SUITE_P(InEveryForm, Features,
                         ::testing::Values("version=1 accelerator=2 sparse=3",
                                           "version=1 feature-flags=0xC17",
                                           "version=1 feature-flags=0x8317",
                                           "version=2 feature-flags=0x1417"));

// Few names, so that many features share one, also across maps.
TEST_P(Features, AreFoundAsInTheWholeIndex) {
    constexpr int cMaps = 5;
    // The fixed seed makes the same features on each run, so a failure can be repeated.
    std::mt19937 random(8);
    const auto upTo = [&](int highest) { return std::to_string(1 + random() % highest); };
    std::string recipe = unt::testing::cSortRecipe;
    for (int map = 1; map <= cMaps; ++map) {
        const std::string id = std::to_string(map);
        recipe += "tile T" + id + " id=" + id +
                  "\nnation LAND\nstate NORTH nation=1\ntown ALBA state=1\ntown BERN state=1\n";
        for (int i = 0; i < 60; ++i) {
            // INN and Inn differ only in case, and INN and BAR also begin longer names, which
            // tests where one name ends and the next begins.
            const char* const names[] = {"INN", "Inn", "INNER", "BAR", "BARN", "OAK", "ZOO"};
            recipe += std::string("feature ") + names[random() % std::size(names)] +
                      " group=" + upTo(4) + " subtype=" + upTo(2) + " town=" + upTo(2) +
                      " point=0x" + upTo(9) + "0001\n";
        }
    }
    const auto files = map_writer::MakeFiles(recipe + "index I " + GetParam());
    // A single map, two that are not neighbours, and all five, where nothing is dropped.
    for (const unt::MapList_t& maps : {unt::MapList_t{2}, {1, 4}, {1, 2, 3, 4, 5}}) {
        MadeIndex_t whole(files);
        std::vector<mic::TileId_t> ids;
        std::ranges::transform(maps, std::back_inserter(ids),
                               [](std::uint32_t map) { return mic::TileId_t{map}; });
        MadeIndex_t trimmed(Trimmed(files, ids));
        const auto featuresOf = [](Answers_t answers) {
            std::erase_if(answers.lines,
                          [](const std::string& line) { return !line.starts_with("features"); });
            return answers;
        };
        // The whole index is limited to the kept maps, while the trimmed one is asked without a
        // limit.
        const Answers_t expected = featuresOf(Answers_t(whole, maps));
        // Two empty lists would be equal as well, so there must be enough lines to compare.
        EXPECT_LT(30u, expected.lines.size());
        EXPECT_EQ("", Differences(expected, featuresOf(Answers_t(trimmed))));
    }
}

}  // namespace
}  // namespace mdr
