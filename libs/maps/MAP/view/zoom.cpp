#include "MAP/view/zoom.h"

#include <algorithm>
#include <cmath>

namespace map {

float CalculateZoomMultiplier(double scale, double base, double maximum, double minimum,
                              double referenceScale) {
    const double exponent = std::log(scale) / std::log(referenceScale);
    // In this order a scale that makes no sense gives the maximum.
    const double atMost = std::min(maximum, base / (exponent * exponent));
    return static_cast<float>(std::max(minimum, atMost));
}

}  // namespace map
