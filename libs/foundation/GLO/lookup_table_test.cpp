/*
 * Checks lookups from both sides of a two-way table, and the defaults of a table whose values are
 * tables.
 */
#include "GLO/lookup_table.h"

#include <gtest/gtest.h>

#include <string>

namespace {

using Codes_t = glo::TwoWayLookupTable_t<int, std::string>;

TEST(TwoWayLookupTable, TranslatesBothWays) {
    const Codes_t::Pair_t pairs[] = {{3, "car"}, {1, "boat"}};
    const Codes_t codes(pairs, 2);
    EXPECT_EQ("boat", codes.FindByFirst(1)->second);
    EXPECT_EQ(3, codes.FindBySecond("car")->first);
    EXPECT_EQ(codes.end(), codes.FindByFirst(2));
    // The numbers differ, but one repeated value on either side is enough to end the process.
    const Codes_t::Pair_t twice[] = {{3, "car"}, {1, "car"}};
    EXPECT_DEATH(Codes_t(twice, 2), "");
}

TEST(LookupTable, GivesTheFirstOfAKeyOrTheDefault) {
    using Inner_t = glo::LookupTable_t<unsigned char, int>;
    using Outer_t = glo::LookupTable_t<unsigned short, Inner_t>;
    // Key 2 occurs twice; the stable sort keeps 92 ahead of 0.
    const Outer_t table(Inner_t(7, {}), {{9, Inner_t(90, {{2, 92}, {1, 91}, {2, 0}})}});
    EXPECT_EQ(91, table.find(9).find(1));
    EXPECT_EQ(92, table.find(9).find(2));
    EXPECT_EQ(90, table.find(9).find(3));
    // Key 8 is unknown, so the empty inner table answers with its own default, 7.
    EXPECT_EQ(7, table.find(8).find(1));
}

}  // namespace
