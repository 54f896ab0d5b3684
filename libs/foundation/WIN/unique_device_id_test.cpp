/*
 * Checks equality and order for every pair from a list that is already sorted.
 */
#include "WIN/unique_device_id.h"

#include <gtest/gtest.h>

namespace {

// Space on several volumes is filled in this order.
TEST(UniqueDeviceId, PutsThoseWithoutAUnitIdFirst) {
    const win::UniqueDeviceId_t inOrder[] = {
        {{}, {}, {}},
        {{}, std::wstring(L"/media/a"), {}},
        {{}, std::wstring(L"/media/b"), {}},
        {{}, std::wstring(L"/media/a"), std::wstring(L"card 1")},
        {{}, {}, std::wstring(L"card 2")},
        {1u, std::wstring(L"/media/b"), {}},
        {2u, {}, {}},
    };
    for (const auto& a : inOrder) {
        for (const auto& b : inOrder) {
            // Both sit in one array, so comparing their addresses tells which has to come first,
            // and the diagonal checks equality.
            EXPECT_EQ(&a < &b, a < b);
            EXPECT_EQ(&a == &b, a == b);
        }
    }
}

}  // namespace
