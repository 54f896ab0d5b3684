/*
 * Projects places onto a cone and back, for grids defined by one parallel or by two. LambertGrid_t
 * holds the origin and the formulas; its subclasses supply Cone, which derives the shape from the
 * spheroid at each call, and Coordinate, which rounds metres and sets the limits. Parallels become
 * circles around the tip of the cone, and meridians become straight lines from it.
 */
#include "GEO/grids/lambert.h"

#include <cmath>

#include "GEO/grids/isometric_latitude.h"
#include "GEO/radians.h"

namespace geo {

namespace {

using impl::IsometricLatitude;

// The radius of a parallel, in parts of the semi-major axis.
double ParallelRadius(double latitude, const Spheroid_t& spheroid) {
    const double sine = std::sin(latitude);
    return std::cos(latitude) / std::sqrt(1 - spheroid.EccentricitySquared() * sine * sine);
}

}  // namespace

LambertGrid_t::LambertGrid_t(Grids_t type, double originLatitude, double originLongitude,
                             double falseEasting, double falseNorthing)
    : mType(type),
      mOrigin{Radians(originLatitude), Radians(originLongitude)},
      mFalseEasting(falseEasting),
      mFalseNorthing(falseNorthing) {}

double LambertGrid_t::Convergence(const Position_t& position, const Datum_t&) const {
    // With an origin at 30° north, a place 2° east of the central meridian gives 2° * 0.5, or 1°.
    return std::sin(mOrigin.latitude) * WrapLongitude(position.LonRadians() - mOrigin.longitude) *
           gcDegreesPerRadian;
}

Zoneless_t::Coords_t LambertGrid_t::FromLatLon(const FloatPosition_t& place,
                                               const Spheroid_t& spheroid) const {
    const Cone_t cone = Cone(spheroid);
    const auto radiusAt = [&](double latitude) {
        // On the cone's own parallel the exponent is 0, which leaves cone.radius.
        return cone.radius *
               std::exp(cone.opening * (cone.isometric - IsometricLatitude(latitude, spheroid)));
    };
    const double radius = radiusAt(place.latitude);
    const double angle = cone.opening * (place.longitude - mOrigin.longitude);
    return {Coordinate(radius * std::sin(angle) + mFalseEasting),
            Coordinate(radiusAt(mOrigin.latitude) - radius * std::cos(angle) + mFalseNorthing)};
}

FloatPosition_t LambertGrid_t::ToLatLon(const Spheroid_t& spheroid, double easting,
                                        double northing) const {
    const Cone_t cone = Cone(spheroid);
    const double originRadius =
        cone.radius *
        std::exp(cone.opening * (cone.isometric - IsometricLatitude(mOrigin.latitude, spheroid)));
    const double x = easting - mFalseEasting;
    const double y = originRadius - (northing - mFalseNorthing);
    // South of the equator opening and radius are both negative, so y is compared with the sign of
    // the radius instead of with 0.
    if (y / cone.radius <= 0) {  // beyond the tip of the cone
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
    // Solves the formula of radiusAt in FromLatLon for the isometric latitude.
    const double isometric =
        cone.isometric - std::log(std::hypot(x, y) / std::abs(cone.radius)) / cone.opening;
    // The check above settles the side of the tip, so the plain quotient is enough; atan2 would
    // turn southern cones, where y is negative, by 180°.
    return {impl::LatitudeFromIsometric(isometric, spheroid),
            std::atan(x / y) / cone.opening + mOrigin.longitude};
}

LambertGrid_t::Cone_t LambertConical_t::Cone(const Spheroid_t& spheroid) const {
    const double latitude = OriginLatitude();
    // The origin must lie off the equator, because its sine is the divisor.
    return {
        std::sin(latitude), IsometricLatitude(latitude, spheroid),
        spheroid.semiMajorAxis * mScale * ParallelRadius(latitude, spheroid) / std::sin(latitude)};
}

int LambertConical_t::Coordinate(double metres) const {
    const int coordinate = Rounded(metres);
    // Tested after rounding, so -0.4 still counts as 0.
    if (coordinate < 0) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
    return coordinate;
}

TwoParallelLambertConicConformal_t::TwoParallelLambertConicConformal_t(
    Grids_t type, double originLatitude, double originLongitude, double firstParallel,
    double secondParallel, double falseEasting, double falseNorthing)
    : LambertGrid_t(type, originLatitude, originLongitude, falseEasting, falseNorthing),
      mFirstParallel(Radians(firstParallel)),
      mSecondParallel(Radians(secondParallel)) {}

LambertGrid_t::Cone_t TwoParallelLambertConicConformal_t::Cone(const Spheroid_t& spheroid) const {
    const double firstRadius = ParallelRadius(mFirstParallel, spheroid);
    const double secondRadius = ParallelRadius(mSecondParallel, spheroid);
    const double first = IsometricLatitude(mFirstParallel, spheroid);
    const double second = IsometricLatitude(mSecondParallel, spheroid);
    // Chosen so that both parallels get the same scale, which is why they must differ.
    const double opening = std::log(firstRadius / secondRadius) / (second - first);
    return {opening, first, spheroid.semiMajorAxis * firstRadius / opening};
}

int TwoParallelLambertConicConformal_t::Coordinate(double metres) const {
    // Written as a negation so that NaN is refused too. The limits keep the rounded result within
    // 0 to 999999, six digits at most.
    if (!(metres > -0.5 && metres < 999999.5)) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
    return Rounded(metres);
}

}  // namespace geo
