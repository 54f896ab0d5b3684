/*
 * Checks the filter against results that can be worked out by hand: straight lines, a single
 * spike, a hill held within bounds, and sums of climbs. Of() builds profiles with one point per
 * unit, which suits the default spacing of Filter(), and ExpectNear() compares them point by
 * point. The later tests cover AscentDescent(), including what it does to its sums when it returns
 * false, and its speed on long ways.
 */
#include "GEO/savitsky_golay_filter.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cmath>

namespace {

using geo::Profile_t;
using Filter_t = geo::SavitskyGolayFilter_t;

Filter_t Filter(unsigned int smoothingWindow, unsigned int derivativeWindow = 5,
                double spacing = 1) {
    return {smoothingWindow, derivativeWindow, spacing, false, {}, {}};
}

void ExpectNear(const Profile_t& expected, const Profile_t& profile) {
    // Leaves this helper when the sizes differ, so that the loop does not read past the shorter
    // profile.
    ASSERT_EQ(expected.size(), profile.size());
    for (std::size_t i = 0; i < profile.size(); ++i) {
        EXPECT_NEAR(expected[i].first, profile[i].first, 1e-9) << i;
        EXPECT_NEAR(expected[i].second, profile[i].second, 1e-9) << i;
    }
}

template <typename Function>
Profile_t Of(int count, Function function) {
    Profile_t profile;
    for (int x = 0; x < count; ++x) {
        profile.emplace_back(x, function(x));
    }
    return profile;
}

TEST(Filter, ReadsAProfileAtEvenDistances) {
    ExpectNear({{0, 1}, {2, 1}, {4, 1}, {6, 1.2}, {8, 1.6}, {10, 2}},
               Filter(5, 5, 2).ResamplePoints({{5, 1}, {10, 2}}));
    EXPECT_TRUE(Filter(5, 5, 0).ResamplePoints({{0, 1}, {1, 2}}).empty());
    EXPECT_TRUE(Filter(5, 5, NAN).ResampleAndSmoothPoints({{0, 1}, {1, 2}}, 1).empty());
    // A spacing of 1e-9 over one unit would need a billion samples, so the limit ends it.
    EXPECT_EQ(10'000'001u, Filter(5, 5, 1e-9).ResamplePoints({{0, 1}, {1, 2}}).size());
}

TEST(Filter, LeavesStraightSlopesStraight) {
    const Profile_t line = Of(60, [](int x) { return 100 + 0.5 * x; });
    // 1 is raised to 5, 6 and 26 are even, and 25 and 26 lie on either side of the change from
    // parabola to fading weights.
    for (const unsigned int window : {1u, 5u, 6u, 25u, 26u, 41u}) {
        SCOPED_TRACE(window);
        ExpectNear(line, Filter(window).SmoothPoints(line));
        Profile_t resampled = Filter(window).ResampleAndSmoothPoints(line, 1);
        EXPECT_EQ(line.size(), resampled.size());
        // Window 41 reaches 20 points to each side, so the last 21 leave out those whose window
        // was incomplete.
        resampled.resize(line.size() - 21);
        ExpectNear({line.begin(), line.end() - 21}, resampled);
    }
    Profile_t slopes = line;
    for (auto& [x, slope] : slopes) {
        slope = 0.5;
    }
    // The derivative window of 12 is cut to 9.
    ExpectNear(slopes, Filter(5, 12).DifferentiatePoints(line));
}

// A single spike shows the weights of its neighbours. Those of the quadratic filter are in every
// textbook.
TEST(Filter, HasTheKnownWeights) {
    // With 15 points on either side, even the 13 neighbours checked for window 25 stay inside the
    // profile.
    const Profile_t spike = Of(31, [](int x) { return x == 15 ? 1.0 : 0.0; });
    const struct {
        unsigned int window;
        std::vector<double> weights;
        double sum;
    } cases[] = {
        {4, {17, 12, -3, 0}, 35},
        {6, {7, 6, 3, -2, 0}, 21},
        {25, {467, 462, 447, 422, 387, 342, 287, 222, 147, 62, -33, -138, -253, 0}, 5175},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.window);
        const Profile_t smoothed = Filter(c.window).SmoothPoints(spike);
        for (std::size_t k = 0; k < c.weights.size(); ++k) {
            EXPECT_NEAR(c.weights[k] / c.sum, smoothed[15 + k].second, 1e-12);
            EXPECT_NEAR(c.weights[k] / c.sum, smoothed[15 - k].second, 1e-12);
        }
    }
    // While it resamples, an even window has the weights of the next smaller one.
    EXPECT_NEAR(17.0 / 35, Filter(6).ResampleAndSmoothPoints(spike, 1)[15].second, 1e-12);
}

TEST(Filter, KeepsToItsLimits) {
    const Profile_t hill = Of(30, [](int x) { return 10 * std::sin(x / 5.0); });
    // The hill rises to nearly 10 and then drops below 0, so both bounds and the monotonic rule
    // come into play.
    const Filter_t filter(5, 3, 1, true, 0.5, 9.0);
    double last = 0.5;
    for (const auto& [x, value] : filter.SmoothPoints(hill)) {
        EXPECT_GE(value, last);
        EXPECT_LE(value, 9);
        last = value;
    }
    for (const auto& [x, slope] : filter.DifferentiatePoints(hill)) {
        EXPECT_GE(slope, 0);
    }
}

TEST(AscentDescent, SumsUpClimbsAndDrops) {
    double ascent = 7;
    double descent = 7;
    EXPECT_FALSE(geo::AscentDescent({{0, 100}}, ascent, descent, false));
    EXPECT_EQ(7, ascent);
    EXPECT_TRUE(geo::AscentDescent({{0, 100}, {10, 110}, {20, 105}}, ascent, descent, false));
    EXPECT_EQ(10, ascent);
    EXPECT_EQ(5, descent);
    // Both points lie at distance 0, so there is nothing to resample, yet the sums are set to 0.
    EXPECT_FALSE(geo::AscentDescent({{0, 100}, {0, 110}}, ascent, descent, true));
    EXPECT_EQ(0, ascent + descent);

    // A hill of 100 m, to which the noise would add climbs of 500 m.
    const Profile_t noisy =
        Of(1001, [](int x) { return 100 * std::sin(x * M_PI / 1000) + (x % 2 == 0 ? 0.5 : -0.5); });
    EXPECT_TRUE(geo::AscentDescent(noisy, ascent, descent, true));
    EXPECT_NEAR(100, ascent, 3);
    EXPECT_NEAR(100, descent, 3);
}

// 5000 points, 100 km apart: what lies between the kept samples is skipped, not computed.
TEST(AscentDescent, IsQuickOnLongWays) {
    Profile_t profile;
    for (int i = 0; i < 5000; ++i) {
        // The values climb from 0 to 99 fifty times, 4950 in all. At a spacing of 1 the way has
        // about 500 million samples.
        profile.emplace_back(i * 1e5, i % 100);
    }
    double ascent = 0;
    double descent = 0;
    const auto start = std::chrono::steady_clock::now();
    EXPECT_TRUE(geo::AscentDescent(profile, ascent, descent, true));
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(2));
    EXPECT_NEAR(4950, ascent, 100);
}

}  // namespace
