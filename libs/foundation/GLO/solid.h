#pragma once

#include <vector>

// Points and vectors in space.
//
// A transform is 16 numbers, column by column; the last column is the translation, and the last row
// is not used. One that is given as a vector of at least 11 numbers has no translation.
namespace glo {

struct Vector3_t;

struct Point3_t {
    double x = 0;
    double y = 0;
    double z = 0;

    double Distance(const Point3_t& other) const;
    Point3_t RotateX(double degrees) const;  // about the x axis
    void Transform(const double (&matrix)[16]);
    void Transform(const std::vector<double>& matrix);
    void Translation(const Vector3_t& vector);  // moves the point
    // Sets this point to what Vector3_t::Normal gives.
    void Normal(const Point3_t& a, const Point3_t& b, const Point3_t& c);
};

struct Vector3_t {
    double x = 0;
    double y = 0;
    double z = 0;

    Vector3_t& operator/=(double divisor);

    // Sets this to a normal (of any length) of the plane through three points or two lines.
    void Normal(const Point3_t& a, const Point3_t& b, const Point3_t& c);
    void Normal(const Point3_t& a, const Point3_t& b, const Point3_t& c, const Point3_t& d);
    void Normalize();  // to length 1; a zero vector is unchanged
    void Transform(const std::vector<double>& matrix);

    double AngleDegrees(const Vector3_t& other) const;  // 0 to 180
    bool operator==(const Vector3_t&) const = default;
};

inline double Dot(const Vector3_t& a, const Vector3_t& b) {
    return a.x * b.x + a.y * b.y + a.z * b.z;
}

inline Vector3_t Cross(const Vector3_t& a, const Vector3_t& b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

}  // namespace glo
