#include "GEO/places_within.h"

#include <algorithm>
#include <cmath>

namespace geo {

Box_t PlacesWithin(const Semidiff_t& distance, const Box_t& box) {
    if (box.empty()) {
        return box;
    }
    // The earth is flattened: near the equator, as many metres to the north are up to 0.7 % more
    // degrees than on a globe.
    constexpr double cFlattening = 1.007;
    constexpr std::uint32_t cHalfRound = 1u << 31;
    const double reach = std::min<double>(distance.Semicircles() * cFlattening, cHalfRound);
    Box_t wider = box;
    wider.Expand(static_cast<std::uint32_t>(reach), 0);
    // A step along the shorter of the two parallels takes most degrees. At a pole it takes them
    // all.
    const double shortest =
        std::cos(RadiansFromSemicircles(std::max(wider.North(), -wider.South())));
    const double byLongitude = std::ceil(reach / shortest) + 1;
    wider.Expand(0,
                 byLongitude < cHalfRound ? static_cast<std::uint32_t>(byLongitude) : cHalfRound);
    return wider;
}

}  // namespace geo
