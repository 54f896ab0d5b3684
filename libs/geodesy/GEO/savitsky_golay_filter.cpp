/*
 * Smooths, resamples and differentiates profiles with symmetric weights, and sums up climbs and
 * drops. Where the spacing is already even, smoothing and slopes read neighbours by index through
 * ValueAt(), which extends the profile beyond both ends. Resampling and smoothing together instead
 * slide a window over samples drawn one after another from a Resampler_t, which moves forward
 * only. Smoothed values pass through Limited() in order, since the monotonic rule compares each
 * with the one put out before it. AscentDescent() uses the sliding way with a step near the
 * average distance between points, so its cost follows the number of points and not the length.
 */
#include "GEO/savitsky_golay_filter.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <deque>
#include <limits>
#include <optional>

#include "GEO/semicircle.h"

namespace geo {

namespace {

using Point_t = Profile_t::value_type;

// Ten million steps and the sample at the start. It also ends the loops when the spacing is tiny
// compared with the length.
constexpr std::size_t cMostSamples = 10'000'001;

// The weights of a point and of its neighbours on either side.
struct Kernel_t {
    // Entry 0 belongs to the point itself, entry k to both neighbours k places away.
    std::vector<double> weights;
    double sum = 0;  // of all weights, both sides

    int Reach() const { return static_cast<int>(weights.size()) - 1; }
};

// Of a parabola fitted through 2 * reach + 1 points.
Kernel_t ParabolaKernel(int reach) {
    // For reach 2 this is 17, which gives the weights 17, 12, -3 and the sum 5 * 21 / 3 = 35. For
    // reach 3 it is 35; as 5 * k * k is a multiple of 5 too, all weights can be divided by 5
    // without remainder: 7, 6, 3, -2, with the sum 21.
    const int first = 3 * reach * (reach + 1) - 1;
    const int commonFactor = first % 5 == 0 ? 5 : 1;
    Kernel_t kernel;
    for (int k = 0; k <= reach; ++k) {
        kernel.weights.push_back((first - 5 * k * k) / commonFactor);
    }
    // Multiplies before dividing by 3: the product is that of three successive odd numbers, one of
    // which is a multiple of 3, so nothing is lost.
    kernel.sum = (2 * reach + 1) * (4 * reach * reach + 4 * reach - 3) / 3 / commonFactor;
    return kernel;
}

Kernel_t FadingKernel(unsigned int window) {
    Kernel_t kernel;
    for (unsigned int k = 0; k <= window / 2; ++k) {
        // Falls from 1 in the middle to about 0.08 at the edge. The window is at least 26 here, so
        // the divisor is not 0.
        const double weight = 0.54 + 0.46 * std::cos(2 * gcPi * k / (window - 1));
        kernel.weights.push_back(weight);
        kernel.sum += k == 0 ? weight : 2 * weight;
    }
    return kernel;
}

// An even window gets the reach of the next smaller odd one for a parabola (6 gives 2), but window
// / 2 when fading (26 gives 13). Callers that want the larger one pass the window through Odd()
// first.
Kernel_t SmoothingKernel(unsigned int window) {
    constexpr unsigned int cWidestParabola = 25;
    return window <= cWidestParabola ? ParabolaKernel(static_cast<int>(window - 1) / 2)
                                     : FadingKernel(window);
}

unsigned int Odd(unsigned int window) {
    return window | 1;
}

// A value that may lie before the start or after the end. What is too far out for the turned
// profile is given the value at the other end.
double ValueAt(const Profile_t& profile, std::int64_t index) {
    const std::int64_t last = static_cast<std::int64_t>(profile.size()) - 1;
    if (index < 0) {
        // Values 10, 12, 15 read at -2 give 2 * 10 - 15 = 5; at -3 there is no point left to turn,
        // and the result is 15.
        return -index > last ? profile[last].second
                             : 2 * profile[0].second - profile[-index].second;
    }
    if (index > last) {
        const std::int64_t turned = 2 * last - index;
        return turned < 0 ? profile[0].second : 2 * profile[last].second - profile[turned].second;
    }
    return profile[index].second;
}

void CheckLength(const Profile_t& profile) {
    if (profile.size() > std::numeric_limits<std::uint32_t>::max()) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
}

// Reads a profile at even distances.
class Resampler_t {
public:
    Resampler_t(const Profile_t& profile, double spacing, double start)
        : mProfile(profile), mSpacing(spacing), mNext(start) {}

    // The next sample, or nothing after the last point.
    std::optional<Point_t> Take() {
        // Stops at the first point at or beyond the sample. The negated comparison also passes
        // over distances that are NaN, so these end the reading instead of yielding samples.
        while (mIndex < mProfile.size() && !(mNext <= mProfile[mIndex].first)) {
            ++mIndex;
        }
        if (mIndex == mProfile.size()) {
            return std::nullopt;
        }
        // The value has to be taken before mNext moves on, because ValueHere() reads it.
        const Point_t sample(mNext, ValueHere());
        mNext += mSpacing;
        return sample;
    }

    // Moves the position alone; the next Take() catches up with the points in between.
    void Skip(std::size_t count) { mNext += static_cast<double>(count) * mSpacing; }

private:
    double ValueHere() const {
        const Point_t& after = mProfile[mIndex];
        // Before the first point both references are the same point, whose value then holds: with
        // points (5, 1) and (10, 2) the sample at 0 is 1, and that at 6 is 1.2.
        const Point_t& before = mProfile[mIndex == 0 ? 0 : mIndex - 1];
        if (before.first == after.first) {
            return after.second;
        }
        return before.second + (after.second - before.second) * (mNext - before.first) /
                                   (after.first - before.first);
    }

    // Not a copy: the profile must outlive the reader.
    const Profile_t& mProfile;
    double mSpacing;
    double mNext;
    std::size_t mIndex = 0;
};

// The samples around the start: those after it, and the same turned about it before.
std::deque<Point_t> FirstWindow(const Point_t& start, std::size_t size, Resampler_t& samples) {
    // Grows by one at either end, so the size must be odd, and the start stays in the middle. From
    // a start (0, 100) the sample (1, 103) also gives (-1, 97). When the samples run out, the
    // outermost ones are repeated to fill the window.
    std::deque<Point_t> window = {start};
    while (window.size() < size) {
        if (const auto sample = samples.Take()) {
            window.push_back(*sample);
            window.emplace_front(2 * start.first - sample->first,
                                 2 * start.second - sample->second);
        } else {
            window.push_back(window.back());
            window.push_front(window.front());
        }
    }
    return window;
}

// The smoothed value in the middle of a whole window. Towards the end of the profile the back is
// missing: then the sample on the other side stands in, turned about the last one.
double Smoothed(const std::deque<Point_t>& window, const Kernel_t& kernel, int middle) {
    double sum = kernel.weights[0] * window[middle].second;
    for (int k = 1; k <= kernel.Reach(); ++k) {
        const double before = window[middle - k].second;
        const bool isThere = middle + k < static_cast<int>(window.size());
        const double after =
            isThere ? window[middle + k].second : 2 * window.back().second - before;
        sum += kernel.weights[k] * (before + after);
    }
    return sum / kernel.sum;
}

// In whole units, rounded up; 0 for a profile without length.
unsigned int AverageSpacing(const Profile_t& profile) {
    // Needs at least two points, or the divisor would be 0. The limit is applied before the cast,
    // since converting a double that does not fit is undefined.
    const double spacing =
        std::ceil(profile.back().first / static_cast<double>(profile.size() - 1));
    constexpr double cMost = std::numeric_limits<unsigned int>::max();
    return spacing > 0 ? static_cast<unsigned int>(std::min(spacing, cMost)) : 0;
}

bool SumUp(const Profile_t& profile, double& ascent, double& descent) {
    // Both sums are reset even for an empty profile, for which the result is false.
    ascent = 0;
    descent = 0;
    for (std::size_t i = 1; i < profile.size(); ++i) {
        const double rise = profile[i].second - profile[i - 1].second;
        (rise > 0 ? ascent : descent) += std::abs(rise);
    }
    return !profile.empty();
}

}  // namespace

SavitskyGolayFilter_t::SavitskyGolayFilter_t(unsigned int smoothingWindow,
                                             unsigned int derivativeWindow, double spacing,
                                             bool isMonotonic,
                                             const glo::Optional_t<double>& lowerBound,
                                             const glo::Optional_t<double>& upperBound)
    : mSmoothingWindow(std::max(smoothingWindow, 5u)),
      mDerivativeWindow(std::clamp(derivativeWindow, 3u, 9u)),
      mSpacing(spacing),
      mIsMonotonic(isMonotonic),
      mLowerBound(lowerBound),
      mUpperBound(upperBound) {}

// The upper bound comes last and so wins over the other rules. As the earlier values have been
// limited too, this cannot make a monotonic profile fall.
double SavitskyGolayFilter_t::Limited(double value, const Profile_t& before) const {
    if (mIsMonotonic && !before.empty()) {
        value = std::max(value, before.back().second);
    }
    if (mLowerBound.IsKnown()) {
        value = std::max(value, mLowerBound.GetValue());
    }
    return mUpperBound.IsKnown() ? std::min(value, mUpperBound.GetValue()) : value;
}

Profile_t SavitskyGolayFilter_t::ResamplePoints(const Profile_t& profile) const {
    Profile_t resampled;
    // Written as a negation so that NaN is turned away as well.
    if (!(mSpacing > 0)) {
        return resampled;
    }
    Resampler_t samples(profile, mSpacing, 0);
    while (const auto sample = resampled.size() < cMostSamples ? samples.Take() : std::nullopt) {
        resampled.push_back(*sample);
    }
    return resampled;
}

Profile_t SavitskyGolayFilter_t::SmoothPoints(const Profile_t& profile) const {
    CheckLength(profile);
    const Kernel_t kernel = SmoothingKernel(Odd(mSmoothingWindow));
    Profile_t smoothed;
    smoothed.reserve(profile.size());
    for (std::int64_t i = 0; i < static_cast<std::int64_t>(profile.size()); ++i) {
        double sum = kernel.weights[0] * profile[i].second;
        for (int k = 1; k <= kernel.Reach(); ++k) {
            sum += kernel.weights[k] * (ValueAt(profile, i - k) + ValueAt(profile, i + k));
        }
        smoothed.emplace_back(profile[i].first, Limited(sum / kernel.sum, smoothed));
    }
    return smoothed;
}

Profile_t SavitskyGolayFilter_t::ResampleAndSmoothPoints(const Profile_t& profile,
                                                         unsigned int step) const {
    Profile_t smoothed;
    if (step == 0 || profile.empty() || !(mSpacing > 0)) {
        return smoothed;
    }
    const Kernel_t kernel = SmoothingKernel(mSmoothingWindow);
    // Odd, so that there is a true middle with room for the kernel: window 6 has reach 2 and
    // middle 3, window 26 has 13 for both.
    const std::size_t size = Odd(mSmoothingWindow);
    const std::size_t middle = size / 2;
    Resampler_t samples(profile, mSpacing, mSpacing);
    std::deque<Point_t> window = FirstWindow(profile.front(), size, samples);
    // Near the end the window is no longer refilled and shrinks; the loop is over once the middle
    // sample is gone.
    while (window.size() > middle && smoothed.size() < cMostSamples) {
        smoothed.emplace_back(
            window[middle].first,
            Limited(Smoothed(window, kernel, static_cast<int>(middle)), smoothed));

        // A step may be longer than the window: with 51 samples and a step of 100000, all 51 leave
        // and the other 99949 are skipped without being computed.
        const std::size_t leaving = std::min<std::size_t>(step, window.size());
        window.erase(window.begin(), window.begin() + static_cast<std::ptrdiff_t>(leaving));
        samples.Skip(step - leaving);
        while (const auto sample = window.size() < size ? samples.Take() : std::nullopt) {
            window.push_back(*sample);
        }
    }
    return smoothed;
}

Profile_t SavitskyGolayFilter_t::DifferentiatePoints(const Profile_t& profile) const {
    CheckLength(profile);
    const int reach = static_cast<int>(Odd(mDerivativeWindow)) / 2;
    // Twice the sum of the squares of k: 10 for reach 2. Values rising by 0.5 per point give 1 * 1
    // + 2 * 2 = 5, and 5 / 10 is 0.5 again; the spacing then makes it a slope per unit of
    // distance.
    const int sumOfWeights = reach * (reach + 1) * (2 * reach + 1) / 3;
    Profile_t slopes;
    slopes.reserve(profile.size());
    for (std::int64_t i = 0; i < static_cast<std::int64_t>(profile.size()); ++i) {
        double sum = 0;
        for (int k = 1; k <= reach; ++k) {
            sum += k * (ValueAt(profile, i + k) - ValueAt(profile, i - k));
        }
        const double slope = sum / (sumOfWeights * mSpacing);
        slopes.emplace_back(profile[i].first, mIsMonotonic ? std::max(slope, 0.0) : slope);
    }
    return slopes;
}

bool AscentDescent(const Profile_t& profile, double& ascent, double& descent, bool isSmoothed) {
    if (profile.size() < 2) {
        return false;
    }
    if (!isSmoothed) {
        return SumUp(profile, ascent, descent);
    }
    constexpr std::size_t cWidestWindow = 50;
    const auto window = static_cast<unsigned int>(std::min(profile.size(), cWidestWindow));
    const SavitskyGolayFilter_t filter(window, 5, 1, false, {}, {});
    // A profile without length has spacing 0, for which nothing is resampled; the result is then
    // false with both sums 0.
    return SumUp(filter.ResampleAndSmoothPoints(profile, AverageSpacing(profile)), ascent, descent);
}

}  // namespace geo
