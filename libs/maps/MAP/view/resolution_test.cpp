/*
 * Checks the resolution formula at ordinary and senseless scales, the precedence of the notices,
 * and the sizes that follow from the scale. A stub plays both the projector and the map
 * information, while the detail settings are the shared ones and carry over from step to step
 * within a test.
 */
#include "MAP/view/resolution.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "MAP/settings/display_settings.h"
#include "MAP/view/application_options.h"
#include "MAP/view/zoom.h"

namespace {

constexpr double cInfinity = std::numeric_limits<double>::infinity();

// One object serves both interfaces, so a test can change the scale and the maps' state together.
// As it stands, scale 100 wants resolution 25 and the maps have 24, which is just enough.
struct View_t : map::GeoProjectorIntf_t, map::ScaleInfoIntf_t {
    double MapScale() const override { return scale; }
    bool MayNeedNotice() const override { return mayNeedNotice; }
    bool ShowsOnlyBaseMap() const override { return showsOnlyBaseMap; }
    unsigned char HighestResolution() const override { return highestResolution; }

    double scale = 100;
    bool mayNeedNotice = true, showsOnlyBaseMap = false;
    unsigned char highestResolution = 24;
};

TEST(Resolution, FollowsScaleAndDetail) {
    const struct {
        double scale;
        // 128 is 2 to the power of 7, so 31 - 7 gives 24 with no rounding. At scale 1, two detail
        // levels make 32.17, which the upper limit cuts to 32. The huge scale would give -9 and
        // ends at 0, and so does the infinite one, whatever the detail.
        int detail, resolution;
    } cases[] = {
        {128, 0, 24},          {100, 0, 25}, {100, 4, 27}, {1, 0, 31},  {1, 2, 32},
        {std::exp2(40), 0, 0}, {0, 0, 32},   {-5, 0, 0},   {NAN, 0, 0}, {cInfinity, 7, 0},
    };
    for (const auto& c : cases) {
        map::DisplaySettings().DetailLevel(c.detail);
        EXPECT_EQ(c.resolution, map::CalculateResolution(c.scale)) << c.scale;
    }
}

TEST(Resolution, TheUserIsToldOfMissingDetail) {
    View_t view;
    bool isShown = true;
    const auto text = [&] { return map::ScaleNotationText(view, view, isShown); };
    EXPECT_EQ(L"", text());
    EXPECT_FALSE(isShown);

    view.highestResolution = 23;
    EXPECT_EQ(L"No more detail available", text());
    EXPECT_TRUE(isShown);
    // Level 4 would want 27, but the notice then goes by the raw 25.
    map::DisplaySettings().DetailLevel(4);
    view.highestResolution = 24;  // would not do for what the user wants
    EXPECT_EQ(L"", text());

    map::DisplaySettings().DetailedMaps(false);
    EXPECT_EQ(L"Detailed maps are switched off", text());
    // Overrides the switch turned off above, so only the resolutions are compared, and 24 is
    // enough.
    map::DisplaySettings().AlwaysDetailedMaps(true);
    EXPECT_EQ(L"", text());
    view.showsOnlyBaseMap = true;
    EXPECT_EQ(L"Only the base map covers this area", text());
    // Asked before anything else, so it silences even the base map notice.
    view.mayNeedNotice = false;
    EXPECT_EQ(L"", text());
    EXPECT_FALSE(isShown);
}

TEST(Resolution, SizesFollowTheScale) {
    // At the reference scale the ratio of the logarithms is 1, which leaves the base.
    EXPECT_EQ(1, map::CalculateZoomMultiplier(826, 1, 3, 0.25, 826));
    // The logarithm of 1 is 0, so the division gives infinity and the maximum holds.
    EXPECT_EQ(3, map::CalculateZoomMultiplier(1, 1, 3, 0.25, 826));
    EXPECT_EQ(2, map::MaxPointDiameterForLineWidth(5));
    EXPECT_EQ(3, map::MaxPointDiameterForLineWidth(5.5));
    EXPECT_EQ(1, map::DrawnPointDiameter(0, 9));
    // 100 metres would be about 107 pixels here, so the maximum applies.
    EXPECT_EQ(9, map::DrawnPointDiameter(100, 9));
    EXPECT_NEAR(1.0717, map::DrawnPointDiameter(10000, 9), 1e-4);
}

TEST(Resolution, OnlyTheMapProgramsAreOfTheSuite) {
    EXPECT_FALSE(map::ApplicationOptions().suiteApplication);
    EXPECT_TRUE(map::ApplicationOptions().alwaysOn);
}

}  // namespace
