#pragma once

#include <algorithm>
#include <cmath>

#include "GEO/line.h"
#include "GEO/places_within.h"

// What the hit tests of routes and tracks share.
namespace udb {

// Holds the whole circle. What it holds besides is to be told by its distance.
inline geo::Box_t BoxAround(const geo::Circle_t& circle) {
    return geo::PlacesWithin(circle.radius, {circle.centre, circle.centre});
}

// A position, projected onto the great circle through a line.
struct Projection_t {
    Projection_t(const geo::Position_t& position, const geo::Line_t& line) {
        line.Project(position, across, foot, relation);
        across = std::abs(across);
    }

    bool IsOnLine() const { return relation == geo::Line_t::OnSegment; }
    bool IsOnLineWithin(double meters) const { return IsOnLine() && across <= meters; }

    double across = 0;  // metres
    geo::Position_t foot;
    geo::Line_t::Relation_t relation = geo::Line_t::OnSegment;
};

// Metres to the nearest place between the line's ends.
inline double DistanceToLine(const geo::Position_t& position, const geo::Line_t& line) {
    const Projection_t projection(position, line);
    return projection.IsOnLine()
               ? projection.across
               : std::min(geo::Distance(position, line.start), geo::Distance(position, line.end));
}

}  // namespace udb
