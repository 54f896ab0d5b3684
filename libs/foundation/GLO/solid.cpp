/*
 * Turns, moves and measures points and vectors in doubles, with no state beyond the coordinates.
 * The transforms share one 3 by 3 product, and both kinds of normal are cross products of
 * differences, so a normal's length follows from the input until Normalize is called.
 */
#include "GLO/solid.h"

#include <algorithm>
#include <cmath>

namespace glo {

namespace {

// This π is short by its last digits, as it is in geodesy and drawing: their results have to agree.
constexpr double cRadiansPerDegree = 3.14159265358979 / 180;
constexpr double cDegreesPerRadian = 180 / 3.14159265358979;

// Leads from b to a; this order decides the sign of the normals below.
Vector3_t Difference(const Point3_t& a, const Point3_t& b) {
    return {a.x - b.x, a.y - b.y, a.z - b.z};
}

// The result is complete before a caller assigns it over `c`. Written in place, the new x would
// spoil y and z.
template <typename Coordinates>
Coordinates Turned(const Coordinates& c, const double* matrix) {
    return {matrix[0] * c.x + matrix[4] * c.y + matrix[8] * c.z,
            matrix[1] * c.x + matrix[5] * c.y + matrix[9] * c.z,
            matrix[2] * c.x + matrix[6] * c.y + matrix[10] * c.z};
}

}  // namespace

double Point3_t::Distance(const Point3_t& other) const {
    const Vector3_t difference = Difference(*this, other);
    return std::sqrt(Dot(difference, difference));
}

Point3_t Point3_t::RotateX(double degrees) const {
    const double angle = degrees * cRadiansPerDegree;
    return {x, std::cos(angle) * y - std::sin(angle) * z,
            std::cos(angle) * z + std::sin(angle) * y};
}

void Point3_t::Transform(const double (&matrix)[16]) {
    *this = Turned(*this, matrix);
    // Added after the turn, so that the translation is not turned itself.
    Translation({matrix[12], matrix[13], matrix[14]});
}

void Point3_t::Transform(const std::vector<double>& matrix) {
    *this = Turned(*this, matrix.data());
}

void Point3_t::Translation(const Vector3_t& vector) {
    x += vector.x;
    y += vector.y;
    z += vector.z;
}

void Point3_t::Normal(const Point3_t& a, const Point3_t& b, const Point3_t& c) {
    Vector3_t normal;
    normal.Normal(a, b, c);
    *this = {normal.x, normal.y, normal.z};
}

Vector3_t& Vector3_t::operator/=(double divisor) {
    x /= divisor;
    y /= divisor;
    z /= divisor;
    return *this;
}

// The edge to c comes first in the product: (0,0,0), (1,0,0), (0,1,0) give (0,0,-1). Three points
// on one line give a zero vector.
void Vector3_t::Normal(const Point3_t& a, const Point3_t& b, const Point3_t& c) {
    *this = Cross(Difference(c, a), Difference(b, a));
}

void Vector3_t::Normal(const Point3_t& a, const Point3_t& b, const Point3_t& c, const Point3_t& d) {
    *this = Cross(Difference(b, a), Difference(d, c));
}

void Vector3_t::Normalize() {
    const double length = std::sqrt(Dot(*this, *this));
    if (length != 0) {
        *this /= length;
    }
}

void Vector3_t::Transform(const std::vector<double>& matrix) {
    *this = Turned(*this, matrix.data());
}

double Vector3_t::AngleDegrees(const Vector3_t& other) const {
    Vector3_t a = *this;
    Vector3_t b = other;
    a.Normalize();
    b.Normalize();
    if (a == b) {
        return 0;  // exactly, where the rounding of the product might not give it
    }
    // Rounding can lift the product just above 1, where acos gives NaN. A zero vector against a
    // nonzero one has the product 0, hence 90 degrees.
    return std::acos(std::clamp(Dot(a, b), -1.0, 1.0)) * cDegreesPerRadian;
}

}  // namespace glo
