#pragma once

#include <utility>
#include <vector>

#include "GLO/optional.h"

namespace geo {

// Values along a way: distance from its start, growing, and mostly the elevation there.
using Profile_t = std::vector<std::pair<double, double>>;

// Smooths noisy profiles with the least distortion of their hills.
//
// Each value becomes a weighted mean of those around it. Up to 25 points the weights are those of a
// parabola fitted through them; wider windows have weights that fade out to both sides. Before its
// start the profile is extended by mirroring it through its first point, so that a straight slope
// stays straight, and likewise after its end.
class SavitskyGolayFilter_t {
public:
    // The windows are numbers of points: 5 or more for smoothing, 3 to 9 for slopes. The spacing is
    // in the units of the distances. In a monotonic profile no value falls below the one before,
    // and no slope below 0. The bounds are for smoothed values.
    SavitskyGolayFilter_t(unsigned int smoothingWindow, unsigned int derivativeWindow,
                          double spacing, bool isMonotonic,
                          const glo::Optional_t<double>& lowerBound,
                          const glo::Optional_t<double>& upperBound);

    // The profile at 0 and each multiple of the spacing, up to ten million points.
    Profile_t ResamplePoints(const Profile_t& profile) const;

    // The profile must be evenly spaced already. An even window takes in one point more.
    Profile_t SmoothPoints(const Profile_t& profile) const;

    // Resamples and smooths at once, keeping one point in `step`; the others cost nothing. An even
    // window takes in no point more. The last half window is less exact than that of
    // SmoothPoints().
    Profile_t ResampleAndSmoothPoints(const Profile_t& profile, unsigned int step) const;

    // Slopes in the place of the values; the profile must be evenly spaced.
    Profile_t DifferentiatePoints(const Profile_t& profile) const;

private:
    // Applies the bounds and the monotonic rule to a smoothed value.
    double Limited(double value, const Profile_t& before) const;

    unsigned int mSmoothingWindow;
    unsigned int mDerivativeWindow;
    double mSpacing;
    bool mIsMonotonic;
    glo::Optional_t<double> mLowerBound;
    glo::Optional_t<double> mUpperBound;
};

// Sums up all climbs and all drops, of the smoothed profile if so wished. False when there are none
// to sum up: fewer than two points leave both sums as they were.
bool AscentDescent(const Profile_t& profile, double& ascent, double& descent, bool isSmoothed);

}  // namespace geo
