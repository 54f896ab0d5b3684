/*
 * Runs the initializer on two threads at once and checks that both then see the same shared
 * objects.
 */
#include "MAP/view/start.h"

#include <gtest/gtest.h>

#include <thread>

#include "MAP/settings/display_settings.h"
#include "MAP/types/filters.h"

namespace {

TEST(RenderingSingletons, SeveralThreadsMayStartAtOnce) {
    const mpl::Filter_t* filters[2]{};
    const map::DisplaySettings_t* settings[2]{};
    {
        // Leaving the block joins the threads, so the pointers are written before they are
        // compared.
        std::jthread threads[2];
        for (int i : {0, 1}) {
            // A copy of i gives each thread its own slot.
            threads[i] = std::jthread([&, i] {
                const map::RenderingSingletonInitializer_t start;
                filters[i] = &map::CityAreaFilter();
                settings[i] = &map::DisplaySettings();
            });
        }
    }
    EXPECT_EQ(filters[0], filters[1]);
    EXPECT_EQ(settings[0], settings[1]);
}

}  // namespace
