#pragma once

#include "GEO/position.h"

namespace geo {

class Polyline_t;
struct Vector_t;

// The great circle from one place to another.
struct Line_t {
    // Where the foot of a projection lies.
    enum Relation_t : int { BeforeStart, OnSegment, BeyondEnd };

    Position_t start;
    Position_t end;

    Line_t() = default;
    Line_t(const Position_t& start, const Position_t& end) : start(start), end(end) {}
    explicit Line_t(const Vector_t& vector);

    // The nearest place on the whole great circle, and how far away it is: in metres on a sphere,
    // positive when the position lies to the left. A line of two equal places runs north.
    void Project(const Position_t& position, double& distance, Position_t& foot,
                 Relation_t& relation) const;

    // The way as a chain of points 18 km apart; only its ends when they are opposite each other.
    Polyline_t GreatCircle() const;
};

// A line given by its start, distance and bearing.
struct Vector_t {
    Position_t start;
    double distance = 0;  // metres
    double bearing = 0;   // degrees clockwise from true north, from 0 to below 360

    Vector_t() = default;
    Vector_t(const Position_t& start, double distance, double bearing)
        : start(start), distance(distance), bearing(bearing) {}
    explicit Vector_t(const Line_t& line);
};

struct Circle_t {
    Position_t centre;
    Semidiff_t radius;  // in semicircles: metres divided by gcMetersPerSemicircle
};

// A bearing from 0 to below 360 degrees. One within rounding error of north becomes 0.
double NormalizeBearing(double degrees);

}  // namespace geo
