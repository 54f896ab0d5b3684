/*
 * Treats great circles as planes through the centre of a globe: places become unit vectors, and
 * cross products give the pole of a circle and the side on which a place lies. Lines and vectors
 * convert into each other with the flattening correction of Perturbation(), while Project() and
 * GreatCircle() stay on the sphere.
 */
#include "GEO/line.h"

#include <cmath>

#include "GEO/impl/vector.h"
#include "GEO/polyline.h"
#include "GEO/radians.h"

namespace geo {

using namespace impl;

namespace {

// A step of GreatCircle(): 18 km.
constexpr double cSineOfStep = 0.002822136951052505;
constexpr double cCosineOfStep = 0.9999960177635856;
constexpr double cStep = 0.0028221406971973163;
constexpr int cStepsOfHalfACircle = 1114;

// The pole of the great circle through two places.
Vector3_t PoleOf(const Vector3_t& a, const Vector3_t& b) {
    const Vector3_t pole = Cross(a, b);
    if (const double length = Length(pole); length > gcDegenerate) {
        return pole * (1 / length);
    }
    // Equal or opposite places: the meridian through them.
    const double fromAxis = std::hypot(a.x, a.y);
    return fromAxis < gcDegenerate ? Vector3_t{0, a.z, 0}
                                   : Vector3_t{a.y / fromAxis, -a.x / fromAxis, 0};
}

}  // namespace

double NormalizeBearing(double degrees) {
    const double rest = std::fmod(degrees, 360);
    // std::fmod keeps the sign, so -725 leaves -5 and becomes 355. Tiny negative rests go to 0
    // here, because adding 360 to them could round up to 360 itself.
    if ((rest > -0.0001 && rest < 0.00001) || (rest > 359.9999 && rest < 360.00001)) {
        return 0;
    }
    return rest < 0 ? rest + 360 : rest;
}

Line_t::Line_t(const Vector_t& vector) : start(vector.start) {
    const Vector3_t from = start.Cartesian();
    Vector3_t north;
    Vector3_t east;
    NorthEast(from, north, east);
    const double bearing = vector.bearing / gcDegreesPerRadian;
    const Vector3_t direction = north * std::cos(bearing) + east * std::sin(bearing);
    const auto after = [&](double angle) {
        return from * std::cos(angle) + direction * std::sin(angle);
    };
    const double angle = vector.distance / gcEarthRadius;
    // Meters() adds the correction to the angle, so it is subtracted here. It depends on the end
    // that is sought, for which the end on the plain sphere stands in.
    end = Position_t(after(angle - Perturbation(from.z, after(angle).z, angle)));
}

Vector_t::Vector_t(const Line_t& line) : start(line.start) {
    const Vector3_t from = line.start.Cartesian();
    const Vector3_t to = line.end.Cartesian();
    distance = Meters(from, to);
    // Equal or opposite places have no single direction between them, so the bearing stays 0.
    if (Length(Cross(from, to)) <= gcDegenerate) {
        return;
    }
    Vector3_t north;
    Vector3_t east;
    NorthEast(from, north, east);
    bearing = NormalizeBearing(std::atan2(Dot(to, east), Dot(to, north)) * gcDegreesPerRadian);
}

void Line_t::Project(const Position_t& position, double& distance, Position_t& foot,
                     Relation_t& relation) const {
    const Vector3_t from = start.Cartesian();
    const Vector3_t to = end.Cartesian();
    const Vector3_t place = position.Cartesian();
    const Vector3_t pole = PoleOf(from, to);
    const double sine = Dot(place, pole);
    const double cosine = Length(Cross(place, pole));
    distance = gcEarthRadius * std::atan2(sine, cosine);

    // A place at the pole of the circle is equally far from all of it: the start serves as foot,
    // and nothing is divided by almost 0.
    const Vector3_t nearest = cosine < gcDegenerate ? from : (place - pole * sine) * (1 / cosine);
    foot = Position_t(nearest);
    // A foot that has passed the end counts as beyond it up to half a turn from the start, and as
    // before the start after that.
    if (Dot(Cross(nearest, from), pole) > 0) {
        relation = BeforeStart;
    } else if (Dot(Cross(nearest, to), pole) < 0) {
        relation = BeyondEnd;
    } else {
        relation = OnSegment;
    }
}

Polyline_t Line_t::GreatCircle() const {
    Polyline_t way;
    way.push_back(start);
    if (start == end) {
        return way;
    }
    const Vector3_t to = end.Cartesian();
    Vector3_t here = start.Cartesian();
    for (int step = 0; step < cStepsOfHalfACircle; ++step) {
        // The sine of the angle still to go. It is small for an opposite place too, which ends the
        // loop before a division by almost 0.
        const double rest = Length(Cross(here, to));
        if (rest <= cStep) {
            break;
        }
        // Found without north and east, which lose their precision next to a pole.
        const Vector3_t direction = (to - here * Dot(here, to)) * (1 / rest);
        here = here * cCosineOfStep + direction * cSineOfStep;
        // Rounding errors would otherwise add up over as many as 1114 steps.
        here = here * (1 / Length(here));
        way.push_back(Position_t(here));
    }
    way.push_back(end);
    return way;
}

}  // namespace geo
