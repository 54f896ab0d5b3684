#pragma once

#include <algorithm>
#include <cmath>
#include <vector>

#include "RTE/calculation/testing.h"
#include "RTE/tracks/points.h"

// For tests only.
namespace unt::testing {

// Is drawn in the units of a recipe.
struct Track_t : std::vector<scposn_type> {
    Track_t(int east, int north) { push_back(Place(east, north)); }

    // Straight on, with a point about every `step`.
    Track_t& To(int east, int north, double step = 10) {
        const scposn_type from = trk::PointAt(back()), to = Place(east, north);
        const double up = to.lat - from.lat;
        const double across = static_cast<std::int32_t>(std::int64_t{to.lon} - from.lon);
        const long count = std::max(1L, std::lround(std::hypot(up, across) / 256 / step));
        for (long i = 1; i <= count; ++i) {
            const auto lat = static_cast<std::int32_t>(from.lat + std::lround(up * i / count));
            const auto lon = static_cast<std::int32_t>(from.lon + std::lround(across * i / count));
            push_back(trk::PointAt({lat, lon}));
        }
        return *this;
    }

    // Marks the last point.
    Track_t& Via() { return Mark(trk::PointKind_t::Via); }
    Track_t& Mark(trk::PointKind_t kind) {
        back() = trk::PointAt(back(), kind);
        return *this;
    }
};

}  // namespace unt::testing
