#pragma once

#include <cmath>

#include "GLO/solid.h"

// Arithmetic on vectors from the earth's centre.
namespace geo::impl {

using glo::Vector3_t;

inline Vector3_t operator*(const Vector3_t& a, double factor) {
    return {a.x * factor, a.y * factor, a.z * factor};
}

inline Vector3_t operator+(const Vector3_t& a, const Vector3_t& b) {
    return {a.x + b.x, a.y + b.y, a.z + b.z};
}

inline Vector3_t operator-(const Vector3_t& a, const Vector3_t& b) {
    return {a.x - b.x, a.y - b.y, a.z - b.z};
}

inline double Length(const Vector3_t& a) {
    return std::sqrt(Dot(a, a));
}

// Vectors of length 1 that are less apart than this, or opposite, span no plane.
inline constexpr double gcDegenerate = 1.567855942887398e-10;

// Between two places given as vectors of length 1: the angle, and metres on the flattened earth.
inline double Angle(const Vector3_t& a, const Vector3_t& b) {
    return std::atan2(Length(Cross(a, b)), Dot(a, b));
}
double Meters(const Vector3_t& a, const Vector3_t& b);

}  // namespace geo::impl
