/*
 * Checks lookups of exact subtypes, of whole types and of unlisted ones, with types in decimal.
 * Type 276, for example, is 114 in the rows: its subtype 5 has kind 5, while subtype 0 gets 13
 * from the whole type.
 */
#include "MAP/types/kinds.h"

#include <gtest/gtest.h>

namespace {

TEST(Kinds, ASubtypeWithoutItsOwnHasThatOfItsType) {
    const struct {
        const map::KindTable_t& table;
        std::uint16_t type;
        std::uint8_t subtype;
        int kind;
    } cases[] = {
        {map::MapLines(), 73, 3, 26},       {map::MapLines(), 73, 9, 23},
        {map::MapLines(), 76, 7, 75},       {map::MapLines(), 200, 0, 75},
        {map::MapPoints(), 263, 16, 38},    {map::MapPoints(), 263, 0, 40},
        {map::MapPoints(), 276, 0, 13},     {map::MapPoints(), 276, 5, 5},
        {map::MapAreas(), 147, 11, 43},     {map::MapAreas(), 147, 12, 67},
        {map::MapAreas(), 0xFFFF, 255, 67},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.kind, c.table.Lookup(c.type, c.subtype)) << c.type << "." << +c.subtype;
    }
}

}  // namespace
