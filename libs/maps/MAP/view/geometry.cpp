/*
 * Does plane geometry on points held as doubles, and rounds and clamps them when they become whole
 * semicircles. The tests on segments rest on CrossProd2D, whose sign tells the side of a line:
 * SegmentIntersect compares signs, while IntersectionPoint turns the products into places along
 * each segment. SegmentInBox moves the segment and the box so that the middle of the box is at x
 * 0, then tries the four sides.
 */
#include "MAP/view/geometry.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "GEO/region.h"

namespace map {
namespace {

// The place is given as a part of the segment's length.
bool IsOnSegment(double place) {
    return 0 <= place && place <= 1;
}

bool HaveSameSign(double a, double b) {
    // Zero has no sign, so an end that lies on the other line does not rule out a meeting.
    return (a < 0 && b < 0) || (a > 0 && b > 0);
}

bool Overlap(double a1, double a2, double b1, double b2) {
    // Strict, so that ranges which share only an end do not overlap: 0-2 and 1-3 do, 0-1 and 1-2
    // do not.
    return std::max(a1, a2) > std::min(b1, b2) && std::max(b1, b2) > std::min(a1, a2);
}

}  // namespace

std::int32_t RoundedTo32Bits(double value) {
    constexpr std::numeric_limits<std::int32_t> cRange;
    // NaN goes first and the clamping comes before the cast, since casting a number that does not
    // fit is undefined.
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
    // Both differences are taken before mX changes, as the new y needs the old x.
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
    // Two different lines share one point at most, so an end of each on the other's line means
    // they meet end to end. An end on just one line makes a T, and no such end a true crossing.
    if (!bEndsOnA || !aEndsOnB) {
        return true;
    }
    const bool isOneLine = sideOfB1 == 0 && sideOfB2 == 0;
    if (!isOneLine) {
        return false;
    }
    // On an upright line the x are all equal and could not overlap, so y decides there.
    return a1.X() != a2.X() ? Overlap(a1.X(), a2.X(), b1.X(), b2.X())
                            : Overlap(a1.Y(), a2.Y(), b1.Y(), b2.Y());
}

glo::Optional_t<Point_t> IntersectionPoint(const Point_t& a1, const Point_t& a2, const Point_t& b1,
                                           const Point_t& b2) {
    const double aWidth = a2.X() - a1.X(), aHeight = a2.Y() - a1.Y();
    const double bWidth = b2.X() - b1.X(), bHeight = b2.Y() - b1.Y();
    // Also 0 when a segment has no length.
    const double divisor = aWidth * bHeight - aHeight * bWidth;
    if (divisor == 0) {
        return {};
    }
    // How far along each of them they meet. Products of differences are exact; those of whole
    // coordinates would lose places, and with them the segments that just touch.
    const double alongA = CrossProd2D(b1, b2, a1) / divisor;
    // For 0,0 to 4,4 and 0,2 to 4,2 the divisor is -16, and both places come out as 0.5, which
    // gives 2,2.
    const double alongB = -CrossProd2D(a1, a2, b1) / divisor;
    if (!IsOnSegment(alongA) || !IsOnSegment(alongB)) {
        return {};
    }
    return Point_t(a1.X() + alongA * aWidth, a1.Y() + alongA * aHeight);
}

std::vector<Point_t> IntersectionPoints(const Point_t& a1, const Point_t& a2,
                                        const geo::Region_t& region) {
    std::vector<Point_t> found;
    for (const auto& [ring, isHole] : region.CreatePolylineList()) {
        for (std::size_t i = 1; i < ring.size(); ++i) {
            // A crossing at a corner may be found twice, once for each side that ends there.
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
    // A segment wholly inside crosses no side, so the tests below would miss it.
    if (box.Contains(geo::Position_t(from)) || box.Contains(geo::Position_t(to))) {
        return true;
    }
    // Seen from the middle of the box, as it or the segment may cross the 180° meridian.
    constexpr double cWholeTurn = 0x1p32;
    const double halfWidth = box.Width() / 2.0;
    const double middle = box.West() + halfWidth;
    const Point_t start(std::remainder(from.X() - middle, cWholeTurn), from.Y());
    // The end is the start plus the wrapped step. Wrapping it by itself could tear the segment
    // apart.
    const Point_t end(start.X() + std::remainder(to.X() - from.X(), cWholeTurn), to.Y());
    const Point_t northEast(halfWidth, box.North()), southWest(-halfWidth, box.South());
    const Point_t northWest(southWest.X(), northEast.Y()), southEast(northEast.X(), southWest.Y());
    return SegmentIntersect(start, end, southWest, northWest) ||
           SegmentIntersect(start, end, northWest, northEast) ||
           SegmentIntersect(start, end, northEast, southEast) ||
           SegmentIntersect(start, end, southEast, southWest);
}

bool SegmentInBox(const geo::Box_t& box, const geo::Line_t& line) {
    return SegmentInBox(box, line.start, line.end);
}

}  // namespace map
