/*
 * Builds, measures and searches chains of places. Both searches weigh the points themselves
 * against the feet that Line_t::Project() finds on the pieces between them, because the nearest
 * place may be a corner. Adding a chain goes through the virtual push_back(), where
 * FilteredPolyline_t thins out the points, while reading replaces them directly.
 */
#include "GEO/polyline.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "DOC/input.h"
#include "DOC/output.h"
#include "GEO/box.h"
#include "GEO/impl/vector.h"
#include "GEO/places_within.h"

namespace geo {

using namespace impl;

Polyline_t::Polyline_t(const Box_t& box)
    : mPoints{{box.North(), box.West()},
              {box.South(), box.West()},
              {box.South(), box.East()},
              {box.North(), box.East()},
              {box.North(), box.West()}} {}

Polyline_t::Polyline_t(const Circle_t& circle, unsigned int count, double startBearing,
                       double endBearing) {
    if (count < 2) {
        throw base::except::Assert_t(__FILE__, __LINE__);
    }
    if (circle.radius.Semicircles() == 0) {
        return;
    }
    double bearing = NormalizeBearing(startBearing);
    const double end = NormalizeBearing(endBearing);
    // An end that does not lie ahead is taken one turn later. From 90 to 45 with 3 points the step
    // is (405 - 90) / 2 = 157.5, which gives 90, 247.5 and 45.
    const double step = ((end > bearing ? end : end + 360) - bearing) / (count - 1);
    for (; count > 0; --count) {
        mPoints.push_back(Line_t(Vector_t(circle.centre, circle.radius.Meters(), bearing)).end);
        bearing = NormalizeBearing(bearing + step);
    }
}

void Polyline_t::insert(const_iterator where, const_iterator first, const_iterator last) {
    mPoints.insert(where, first, last);
}

void Polyline_t::push_back(const Position_t& point) {
    mPoints.push_back(point);
}

Polyline_t& Polyline_t::operator+=(const Polyline_t& other) {
    const std::size_t count = other.size();  // which grows when a line is added to itself
    // By index, because iterators would not survive the growth of a line that is added to itself.
    for (std::size_t index = 0; index < count; ++index) {
        push_back(Position_t(other[index]));
    }
    return *this;
}

void Polyline_t::reverse() {
    std::reverse(mPoints.begin(), mPoints.end());
}

double Polyline_t::length() const {
    if (empty()) {
        return 0;
    }
    double sum = 0;
    Vector3_t previous = front().Cartesian();
    for (auto point = begin() + 1; point != end(); ++point) {
        const Vector3_t current = point->Cartesian();
        sum += Meters(previous, current);
        previous = current;
    }
    return sum;
}

double Polyline_t::Area() const {
    if (empty()) {
        return 0;
    }
    double twice = 0;
    // Starting from the last point closes the ring. In a ring that repeats its first point this
    // adds a term of 0.
    Position_t previous = back();
    for (const Position_t& point : mPoints) {
        // Sums twice the area in square semicircles, with a sign for the direction of the ring.
        // The factor 1.0 makes the products floating-point numbers, since they would overflow
        // 32-bit integers.
        twice += 1.0 * point.Lat() * previous.Lon() - 1.0 * previous.Lat() * point.Lon();
        previous = point;
    }
    const auto [lowest, highest] = std::minmax_element(
        begin(), end(), [](const Position_t& a, const Position_t& b) { return a.Lat() < b.Lat(); });
    // Two latitudes of 90 degrees add up to 2^31, too much for 32 bits with a sign. The cosine of
    // this middle latitude then shortens the longitudes of the whole ring.
    const auto middle =
        static_cast<Semicircle_t>((std::int64_t{lowest->Lat()} + highest->Lat()) / 2);
    return std::abs(std::cos(RadiansFromSemicircles(middle)) * twice / 2) *
           (gcMetersPerSemicircle * gcMetersPerSemicircle);
}

Polyline_t::const_iterator Polyline_t::ClosestPoint(const Circle_t& circle) const {
    // A chain whose box misses the circle is turned away before any distance is measured.
    if (!Box_t(*this).Overlaps(PlacesWithin(circle.radius, {circle.centre, circle.centre}))) {
        return end();
    }
    const double radius = circle.radius.Meters();
    const auto isReachedBetween = [&](const Position_t& a, const Position_t& b) {
        double distance = 0;
        Position_t foot;
        Line_t::Relation_t relation;
        Line_t(a, b).Project(circle.centre, distance, foot, relation);
        return relation == Line_t::OnSegment && std::abs(distance) <= radius;
    };

    const_iterator closest = end();
    double best = std::numeric_limits<double>::max();
    const auto take = [&](const_iterator point, double distance) {
        closest = point;
        best = distance;
    };
    for (auto point = begin(); point != end(); ++point) {
        const double distance = Distance(*point, circle.centre);
        const auto next = point + 1;
        // Once a point within the circle is taken, best is at most the radius and no point outside
        // can replace it. Until then, a piece that passes through the circle offers its nearer
        // end.
        if (distance <= radius && distance < best) {
            take(point, distance);
        } else if (next != end() && isReachedBetween(*point, *next)) {
            if (distance <= best) {
                take(point, distance);
            }
            if (const double nextDistance = Distance(*next, circle.centre); nextDistance < best) {
                take(next, nextDistance);
            }
        }
    }
    return closest;
}

bool Polyline_t::ProjectedPosition(const Position_t& position, Position_t& foot,
                                   const_iterator& next, double& distance) const {
    if (empty()) {
        return false;
    }
    distance = std::numeric_limits<double>::max();
    const auto offer = [&](double candidate, const Position_t& place, const_iterator after) {
        if (candidate < distance) {
            distance = candidate;
            foot = place;
            next = after;
        }
    };
    for (auto point = begin() + 1; point != end(); ++point) {
        const Line_t line(point[-1], *point);
        double toLine = 0;
        Position_t nearest;
        Line_t::Relation_t relation;
        line.Project(position, toLine, nearest, relation);
        if (relation == Line_t::OnSegment) {
            offer(std::abs(toLine), nearest, point);
        }
        // On the outside of a bend neither piece has its foot between its ends, so the corners are
        // offered too. Of equal distances the first offer stays.
        offer(Distance(position, line.start), line.start, point);
    }
    offer(Distance(position, back()), back(), end());
    return true;
}

doc::Output_t& operator<<(doc::Output_t& out, const Polyline_t& polyline) {
    out.Stream() << polyline.mPoints;
    return out;
}

doc::Input_t& operator>>(doc::Input_t& in, Polyline_t& polyline) {
    std::vector<Position_t> points;
    in.Stream() >> points;
    if (!in.Stream().fail()) {
        polyline.mPoints = std::move(points);
    }
    return in;
}

void FilteredPolyline_t::push_back(const Position_t& point) {
    if (size() < 2) {
        Polyline_t::push_back(point);
        return;
    }
    // The cached vector is computed anew only when the point before the last is a different one,
    // as it may be after reverse() or a read.
    if (const Position_t& anchor = (*this)[size() - 2]; anchor != mAnchor) {
        mAnchor = anchor;
        mAnchorVector = anchor.Cartesian();
    }
    const Vector3_t last = back().Cartesian();
    // This measures the last point, not the new one. With a spacing of 9.5 and a point every
    // metre, 10 replaces 9, but 11 is added behind 10.
    if (Length(mAnchorVector - last) * gcEarthRadius < mSpacing) {
        ReplaceLast(point);
        return;
    }
    mAnchor = back();
    mAnchorVector = last;
    Polyline_t::push_back(point);
}

}  // namespace geo
