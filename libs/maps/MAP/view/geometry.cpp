#include "MAP/view/geometry.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "GEO/region.h"

namespace map {
namespace {

// A coordinate lies between those of a segment's ends. A segment across that axis is not asked.
bool IsWithin(double value, double end1, double end2) {
    return end1 == end2 || (std::min(end1, end2) <= value && value <= std::max(end1, end2));
}

bool HaveSameSign(double a, double b) {
    return (a < 0 && b < 0) || (a > 0 && b > 0);
}

bool Overlap(double a1, double a2, double b1, double b2) {
    return std::max(a1, a2) > std::min(b1, b2) && std::max(b1, b2) > std::min(a1, a2);
}

}  // namespace

std::int32_t RoundedTo32Bits(double value) {
    constexpr std::numeric_limits<std::int32_t> cRange;
    return std::isnan(value) ? 0
                             : static_cast<std::int32_t>(std::clamp<double>(
                                   std::round(value), cRange.min(), cRange.max()));
}

Point_t::operator geo::Position_t() const {
    const scposn_type position = *this;
    return {std::clamp(position.lat, geo::gcMinLat, geo::gcMaxLat), position.lon};
}

void Point_t::Translate(double x, double y) {
    mX += x;
    mY += y;
}

void Point_t::Rotate(const Point_t& centre, double sine, double cosine) {
    const double x = mX - centre.mX;
    const double y = mY - centre.mY;
    mX = centre.mX + cosine * x + sine * y;
    mY = centre.mY + cosine * y - sine * x;
}

double CrossProd2D(const Point_t& a, const Point_t& b, const Point_t& c) {
    return (b.X() - a.X()) * (c.Y() - a.Y()) - (b.Y() - a.Y()) * (c.X() - a.X());
}

bool SegmentIntersect(const Point_t& a1, const Point_t& a2, const Point_t& b1, const Point_t& b2) {
    const double sideOfB1 = CrossProd2D(a1, a2, b1);
    const double sideOfB2 = CrossProd2D(a1, a2, b2);
    const double sideOfA1 = CrossProd2D(b1, b2, a1);
    const double sideOfA2 = CrossProd2D(b1, b2, a2);
    if (HaveSameSign(sideOfB1, sideOfB2) || HaveSameSign(sideOfA1, sideOfA2)) {
        return false;
    }
    const bool bEndsOnA = sideOfB1 == 0 || sideOfB2 == 0;
    const bool aEndsOnB = sideOfA1 == 0 || sideOfA2 == 0;
    if (!bEndsOnA || !aEndsOnB) {
        return true;
    }
    const bool isOneLine = sideOfB1 == 0 && sideOfB2 == 0;
    if (!isOneLine) {
        return false;
    }
    return a1.X() != a2.X() ? Overlap(a1.X(), a2.X(), b1.X(), b2.X())
                            : Overlap(a1.Y(), a2.Y(), b1.Y(), b2.Y());
}

glo::Optional_t<Point_t> IntersectionPoint(const Point_t& a1, const Point_t& a2, const Point_t& b1,
                                           const Point_t& b2) {
    const double aWidth = a1.X() - a2.X(), aHeight = a1.Y() - a2.Y();
    const double bWidth = b1.X() - b2.X(), bHeight = b1.Y() - b2.Y();
    const double divisor = aWidth * bHeight - bWidth * aHeight;
    if (divisor == 0) {
        return {};
    }
    const double a = a1.X() * a2.Y() - a2.X() * a1.Y();
    const double b = b1.X() * b2.Y() - b2.X() * b1.Y();
    const double x = (bWidth * a - aWidth * b) / divisor;
    const double y = (a * bHeight - aHeight * b) / divisor;
    if (!IsWithin(x, a1.X(), a2.X()) || !IsWithin(x, b1.X(), b2.X()) ||
        !IsWithin(y, a1.Y(), a2.Y()) || !IsWithin(y, b1.Y(), b2.Y())) {
        return {};
    }
    return Point_t(x, y);
}

std::vector<Point_t> IntersectionPoints(const Point_t& a1, const Point_t& a2,
                                        const geo::Region_t& region) {
    std::vector<Point_t> found;
    for (const auto& [ring, isHole] : region.CreatePolylineList()) {
        for (std::size_t i = 1; i < ring.size(); ++i) {
            if (const auto point = IntersectionPoint(ring[i - 1], ring[i], a1, a2);
                point.IsKnown()) {
                found.push_back(point.GetValue());
            }
        }
    }
    return found;
}

bool SegmentInBox(const geo::Box_t& box, const Point_t& from, const Point_t& to) {
    if (box.empty()) {
        return false;
    }
    if (box.Contains(geo::Position_t(from)) || box.Contains(geo::Position_t(to))) {
        return true;
    }
    const Point_t northEast = box.NE(), southWest = box.SW();
    const Point_t northWest(southWest.X(), northEast.Y()), southEast(northEast.X(), southWest.Y());
    return SegmentIntersect(from, to, southWest, northWest) ||
           SegmentIntersect(from, to, northWest, northEast) ||
           SegmentIntersect(from, to, northEast, southEast) ||
           SegmentIntersect(from, to, southEast, southWest);
}

bool SegmentInBox(const geo::Box_t& box, const geo::Line_t& line) {
    return SegmentInBox(box, line.start, line.end);
}

}  // namespace map
