/*
 * Compares FindRun with std::ranges::equal_range on a sorted table with gaps and repeats. A hint
 * may change the way to the run but not the run, so hints that miss it or are empty are tried too.
 */
#include "UNT/index/record_run.h"

#include <gtest/gtest.h>

#include <vector>

namespace unt {
namespace {

TEST(RecordRun, IsFoundWithAnyHint) {
    const std::vector<int> table{1, 1, 1, 3, 5, 5, 5, 5, 5, 7, 9, 9};
    const RecordRun_t all{1, static_cast<std::uint32_t>(table.size())};
    for (int key = 0; key <= 10; ++key) {
        const auto compare = [&](std::uint32_t number, int& order) {
            order = OrderOf(key, table.at(number - 1));
            return Status_t::Ok;
        };
        const auto [first, end] = std::ranges::equal_range(table, key);
        // Records count from 1: key 5 fills indexes 4 to 8 and gives Between(5, 10).
        const auto expected =
            RecordRun_t::Between(first - table.begin() + 1, end - table.begin() + 1);
        for (std::uint32_t begin = 1; begin <= all.End(); ++begin) {
            for (std::uint32_t count = 0; begin + count <= all.End(); ++count) {
                RecordRun_t found;
                EXPECT_EQ(Status_t::Ok, FindRun(all, {begin, count}, compare, found));
                EXPECT_EQ(expected, found) << key << " hinted at " << begin << "+" << count;
            }
        }
    }
}

}  // namespace
}  // namespace unt
