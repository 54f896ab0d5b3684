#include "UDB/values/tolerances.h"

#include <algorithm>
#include <cmath>

namespace udb {

namespace {

constexpr std::uint32_t cSemicircles = 325;
constexpr double cMetersOfAltitude = 1;
constexpr double cRounding = 0.0001;

bool IsClose(geo::Semicircle_t a, geo::Semicircle_t b) {
    return std::min(geo::EastwardDistance(a, b), geo::EastwardDistance(b, a)) <= cSemicircles;
}

}  // namespace

bool IsAboutSamePosition(const geo::Position_t& a, const geo::Position_t& b) {
    return IsClose(a.Lat(), b.Lat()) && IsClose(a.Lon(), b.Lon());
}

bool IsAboutSameAltitude(const glo::Optional_t<double>& a, const glo::Optional_t<double>& b) {
    return a == b || (a.IsKnown() && b.IsKnown() &&
                      std::abs(a.GetValue() - b.GetValue()) <= cMetersOfAltitude);
}

bool IsAboutSameNumber(double a, double b) {
    return std::abs(a - b) < cRounding || static_cast<float>(a) == static_cast<float>(b);
}

}  // namespace udb
