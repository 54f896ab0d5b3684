#pragma once

#include <cmath>
#include <sstream>
#include <string>

#include "GEO/box.h"

// Places and boxes as tests write them: in degrees.
namespace geo::testing {

inline Position_t At(double latitude, double longitude) {
    return Position_t::FromDegrees(latitude, longitude);
}

inline Box_t Of(double north, double east, double south, double west) {
    return {At(north, east), At(south, west)};
}

// The corners of the box, to a millionth of a degree.
inline std::string Degrees(const Box_t& box) {
    if (box.empty()) {
        return "empty";
    }
    const auto rounded = [](double degrees) { return std::round(degrees * 1e6) / 1e6; };
    std::ostringstream text;
    text << rounded(box.NE().LatDegrees()) << ',' << rounded(box.NE().LonDegrees()) << ','
         << rounded(box.SW().LatDegrees()) << ',' << rounded(box.SW().LonDegrees());
    return text.str();
}

}  // namespace geo::testing
