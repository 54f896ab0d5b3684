#pragma once

#include <algorithm>
#include <array>
#include <cstddef>

// On maps of small scale, routes and tracks are drawn with fewer points.
namespace udb {

struct ZoomStep_t {
    double aboveScale;
    double spacing;  // metres between the points that are kept
};

inline constexpr std::array<ZoomStep_t, 4> gcZoomSteps = {
    {{800, 10}, {2500, 100}, {8000, 800}, {20000, 2000}}};

// How many of the steps in gcZoomSteps a scale lies beyond: 0 means full detail.
inline std::size_t ZoomStepsOf(double scale) {
    return std::ranges::count_if(
        gcZoomSteps, [scale](const ZoomStep_t& step) { return scale > step.aboveScale; });
}

}  // namespace udb
