#pragma once

#include <cstdint>
#include <vector>

#include "GEO/line.h"
#include "GLO/optional.h"

namespace geo {
class Box_t;
class Region_t;
}  // namespace geo

// Geometry in the plane, for what is drawn. Longitudes are x and latitudes y, both in semicircles.
namespace map {

// The nearest whole number; halves go away from zero. What is too large becomes the largest there
// is, and what is no number becomes 0.
std::int32_t RoundedTo32Bits(double value);

class Point_t {
public:
    Point_t() = default;
    Point_t(double x, double y) : mX(x), mY(y) {}
    Point_t(const geo::Position_t& position) : Point_t(scposn_type::cvt(position)) {}
    Point_t(const scposn_type& position) : mX(position.lon), mY(position.lat) {}

    operator geo::Position_t() const;  // beyond a pole it becomes the pole
    operator scposn_type() const { return {RoundedTo32Bits(mY), RoundedTo32Bits(mX)}; }

    double X() const { return mX; }
    double Y() const { return mY; }
    void X(double x) { mX = x; }
    void Y(double y) { mY = y; }

    bool Equals(const Point_t& other) const { return mX == other.mX && mY == other.mY; }

    void Translate(double x, double y);
    void Rotate(const Point_t& centre, double sine, double cosine);  // clockwise

private:
    double mX = 0;
    double mY = 0;
};

// Above 0 when `c` lies to the left of the line from `a` to `b`, and 0 when it lies on it.
double CrossProd2D(const Point_t& a, const Point_t& b, const Point_t& c);

// Whether the segments from `a1` to `a2` and from `b1` to `b2` have a place in common. Segments
// that only meet with their ends do not count.
bool SegmentIntersect(const Point_t& a1, const Point_t& a2, const Point_t& b1, const Point_t& b2);

// Where the two segments cross or touch; unknown also for parallel ones.
glo::Optional_t<Point_t> IntersectionPoint(const Point_t& a1, const Point_t& a2, const Point_t& b1,
                                           const Point_t& b2);
// Where a segment crosses the outlines of a region, in their order.
std::vector<Point_t> IntersectionPoints(const Point_t& a1, const Point_t& a2,
                                        const geo::Region_t& region);

// Whether any part of the segment lies in the box. Either may cross the 180° meridian: the segment
// takes the shorter way round the earth.
bool SegmentInBox(const geo::Box_t& box, const Point_t& from, const Point_t& to);
bool SegmentInBox(const geo::Box_t& box, const geo::Line_t& line);

}  // namespace map
