/*
 * Checks what filters pass in each mode, how inserting, erasing and adding change them, and that
 * they come off a stack as they went on. The numbers are chosen at the edges: subtypes 31 and 33,
 * type 0xFFFF, and lists that are out of order or name a type twice.
 */
#include "UNT/core/filter.h"

#include <gtest/gtest.h>

#include "THR/stack.h"

namespace mpl {
namespace {

TEST(Filter, PassesByModeTypeAndSubtype) {
    const Filter_t only(Filter_t::Inclusive, FilterElement_t(0x49, {0, 1, 2}));
    EXPECT_TRUE(only.has(0x49));
    EXPECT_TRUE(only.has(0x49, 33));  // which is subtype 1
    EXPECT_FALSE(only.has(0x49, 3));
    EXPECT_FALSE(only.has(0x20));

    const Filter_t allBut(Filter_t::Exclusive, FilterElement_t(0x108, 1));
    EXPECT_FALSE(allBut.has(0x108));
    EXPECT_FALSE(allBut.has(0x108, 1));
    EXPECT_TRUE(allBut.has(0x108, 2));
    EXPECT_TRUE(allBut.has(0x100));
}

TEST(Filter, PassesEverythingOnceEmptied) {
    Filter_t filter(Filter_t::Inclusive, FilterElement_t(0x21, 1));
    filter.erase(0x21, 1);
    EXPECT_TRUE(filter.empty());
    EXPECT_TRUE(filter.has(5, 5));
}

TEST(Filter, InsertingMergesButAListDoesNot) {
    Filter_t filter(Filter_t::Inclusive, {{0x21, 1}, {0x21, 2}, {3, 0}});
    EXPECT_EQ(3, filter.begin()->type);
    EXPECT_FALSE(filter.has(0x21, 2));
    filter.insert(0x21, 2);
    EXPECT_EQ(2u, filter.size());
    EXPECT_TRUE(filter.has(0x21, 1) && filter.has(0x21, 2));
}

TEST(Filter, AddsItsOwnModeAndSubtractsTheOther) {
    Filter_t filter =
        Filter_t(Filter_t::Inclusive, 1, 0x14A) + Filter_t(Filter_t::Inclusive, 0xFFFE, 0xFFFF);
    filter += Filter_t(Filter_t::Exclusive, FilterElement_t(0x20, 5));
    // The first range has 0x14A = 330 types and the second 2. Type 0x20 loses one subtype of 32
    // and so stays in the count.
    EXPECT_EQ(332u, filter.size());
    EXPECT_TRUE(filter.has(0x20, 4));
    EXPECT_FALSE(filter.has(0x20, 5));
}

TEST(Filter, TravelsOnAStack) {
    const Filter_t sent(Filter_t::Inclusive, {{0x108, 1}, {7, 31}});
    thr::Stack_t stack;
    stack << Filter_t(Filter_t::Exclusive) << sent;
    // A filter takes 4 bytes for the mode and 8 for the count, which makes 12, and 6 for each
    // element: 2 for the type and 4 for the mask.
    EXPECT_EQ(12u + 24u, stack.size());

    Filter_t received;
    stack >> received;
    EXPECT_TRUE(received.Equals(sent));
    // Pops into a filter that is already filled, whose elements and mode must both give way.
    stack >> received;
    EXPECT_TRUE(received.empty() && received.exclusive());
}

}  // namespace
}  // namespace mpl
