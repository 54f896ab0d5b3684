/*
 * Checks how the propagation window moves with each link, and where the climb to the earliest
 * ancestor stops.
 */
#include "RTE/records/entries.h"

#include <gtest/gtest.h>

namespace unt {
namespace {

TEST(PropagationDistance, CountsDownForwardAndUpBackward) {
    // The limit is 100 in each case. A length of 65536 would be 0 in 16 bits, so it shows that the
    // length is capped before it is narrowed. From 80 only 20 are left to add, and 150, already
    // past the limit, stays.
    const struct {
        bool forward, hasAttribute;
        std::uint16_t previous;
        std::uint32_t length;
        std::uint16_t dist;
    } cases[] = {{true, true, 10, 70, 100},   {true, false, 100, 70, 30},
                 {true, false, 30, 65536, 0}, {false, true, 90, 70, 0},
                 {false, false, 10, 70, 80},  {false, false, 80, gcNone, 100},
                 {false, false, 150, 70, 150}};
    for (const auto& c : cases) {
        const Rte::EntryPropagationDistance next(100, c.length, c.forward, c.hasAttribute,
                                                 {c.forward, c.previous});
        EXPECT_EQ(c.dist, next.dist) << c.previous << " and " << c.length;
    }
}

TEST(Entries, TheEarliestAncestorFollowsTheOrigin) {
    RTE_list_entry_base_type origin, first, second;
    first.parent = &origin;
    second.parent = &first;
    EXPECT_EQ(&first, &RTE_get_earliest_ancestor(second));
    // The origin has no parent, so the climb ends at once.
    EXPECT_EQ(&origin, &RTE_get_earliest_ancestor(origin));
}

}  // namespace
}  // namespace unt
