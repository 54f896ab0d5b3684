#pragma once

#include "GEO/position.h"
#include "GLO/optional.h"

// How far a place may move on its way through a device or an exchange format, and still be the
// same.
namespace udb {

// Whether two places are at most about 3 metres apart in latitude, and as many semicircles in
// longitude, the short way round.
bool IsAboutSamePosition(const geo::Position_t& a, const geo::Position_t& b);

// Whether both are unknown, or lie within a metre.
bool IsAboutSameAltitude(const glo::Optional_t<double>& a, const glo::Optional_t<double>& b);

// Whether a device that keeps such numbers as floats may have made one of the other.
bool IsAboutSameNumber(double a, double b);

}  // namespace udb
