/*
 * Moves positions between a datum and WGS 84, and finds how far the sea lies from the spheroid.
 * Both conversions go through Move() and differ only in the order of the spheroids and the sign of
 * the shift. Move() splits the shift into metres east and north with CET() and divides them by the
 * radii from Radii() to get radians. TrueMSL() stands apart and interpolates in a grid.
 */
#include "GEO/datum.h"

#include <algorithm>
#include <cmath>

#include "GEO/impl/msl_grid.h"
#include "GEO/impl/vector.h"
#include "GEO/radians.h"

namespace geo {

namespace {

constexpr double cQuarterTurn = gcPi / 2;

// From one spheroid to another. The shift is what is added to a place's coordinates from the
// earth's centre. An altitude is given only where it changes; its rule leaves the shift out.
void Move(FloatPosition_t& position, glo::Optional_t<double>* altitude, const Spheroid_t& from,
          const Spheroid_t& to, const glo::Vector3_t& shift) {
    double directions[3][3];
    Datum_t::CET(position.latitude, position.longitude, directions);
    // Projects the shift on one direction: how many metres of it go that way.
    const auto component = [&](const double(&direction)[3]) {
        return direction[0] * shift.x + direction[1] * shift.y + direction[2] * shift.z;
    };
    const double sine = std::sin(position.latitude);
    // Taken before the latitude changes, as the longitude below needs the old one. The lower limit
    // avoids a division by zero at the poles.
    const double cosine = std::max(std::cos(position.latitude), impl::gcDegenerate);
    const double axisChange = to.semiMajorAxis - from.semiMajorAxis;
    const double shapeChange =
        from.flattening * axisChange + from.semiMajorAxis * (to.flattening - from.flattening);
    double meridian = 0;
    double primeVertical = 0;
    Datum_t::Radii(sine * sine, from, meridian, primeVertical);

    position.latitude += (component(directions[1]) + 2 * shapeChange * sine * cosine) / meridian;
    position.longitude += component(directions[0]) / (primeVertical * cosine);
    if (std::abs(position.latitude) > cQuarterTurn) {  // over the pole
        // 91° becomes 180° - 91° = 89° on the opposite meridian, hence the half turn after it.
        position.latitude = std::copysign(gcPi, position.latitude) - position.latitude;
        position.longitude += gcPi;
    }
    position.longitude = WrapLongitude(position.longitude);
    if (altitude != nullptr && altitude->IsKnown()) {
        altitude->SetValue(altitude->GetValue() - (axisChange + shapeChange * sine * sine));
    }
}

}  // namespace

void Datum_t::ConvertToWGS84(FloatPosition_t& position, glo::Optional_t<double>& altitude) const {
    if (id != Datums_t::WGS84) {
        // The shift leads from WGS 84 to this datum, so it is negated for the way back. Without
        // ellipsoidal heights the altitude is withheld and stays as it is.
        Move(position, hasEllipsoidalHeights ? &altitude : nullptr, spheroid, gcWGS84Spheroid,
             {-dx, -dy, -dz});
    }
}

void Datum_t::ConvertFromWGS84(FloatPosition_t& position, glo::Optional_t<double>& altitude) const {
    if (id != Datums_t::WGS84) {
        Move(position, hasEllipsoidalHeights ? &altitude : nullptr, gcWGS84Spheroid, spheroid,
             {dx, dy, dz});
    }
}

void Datum_t::CET(double latitude, double longitude, double (&directions)[3][3]) {
    const double sinLatitude = std::sin(latitude);
    const double cosLatitude = std::max(std::cos(latitude), impl::gcDegenerate);
    const double sinLongitude = std::sin(longitude);
    const double cosLongitude = std::cos(longitude);
    const double rows[3][3] = {
        {-sinLongitude, cosLongitude, 0},
        {-sinLatitude * cosLongitude, -sinLatitude * sinLongitude, cosLatitude},
        {cosLatitude * cosLongitude, cosLatitude * sinLongitude, sinLatitude},
    };
    std::copy_n(&rows[0][0], 9, &directions[0][0]);
}

void Datum_t::Radii(double sinSquaredLatitude, const Spheroid_t& spheroid, double& meridian,
                    double& primeVertical) {
    const double eccentricitySquared = spheroid.EccentricitySquared();
    // At the equator this is 1, so the radius across is the semi-major axis itself; at a pole both
    // radii are the same.
    const double factor = 1 / (1 - eccentricitySquared * sinSquaredLatitude);
    primeVertical = spheroid.semiMajorAxis * std::sqrt(factor);
    meridian = spheroid.semiMajorAxis * (1 - eccentricitySquared) * factor * std::sqrt(factor);
}

double Datum_t::TrueMSL(double latitude, double longitude) {
    constexpr double cCellsPerRadian = gcDegreesPerRadian / 10;
    constexpr int cRows = std::size(impl::gMslGrid);
    constexpr int cColumns = std::size(impl::gMslGrid[0]);
    const auto cells = [](double angle, double limit) {  // from the south or west end; never NaN
        return (std::fmax(-limit, std::fmin(angle, limit)) + limit) * cCellsPerRadian;
    };
    // 5° north is (5 + 90) / 10 = 9.5 cells: row 9, halfway to row 10.
    const double northing = cells(latitude, cQuarterTurn);
    const double easting = cells(longitude, gcPi);
    // Stops one row early, because heightAt() also reads the row north of it.
    const int row = std::min(static_cast<int>(northing), cRows - 2);
    const int column = static_cast<int>(easting);
    // The modulo leads from the last column on to the first, across the 180° meridian.
    const auto heightAt = [&](int meridian) {
        const double south = impl::gMslGrid[row][meridian % cColumns];
        const double north = impl::gMslGrid[row + 1][meridian % cColumns];
        return south + (northing - row) * (north - south);
    };
    const double west = heightAt(column);
    // Negated, since the grid holds the sea's height above the spheroid.
    return -(west + (heightAt(column + 1) - west) * (easting - column));
}

const Datum_t& WGS84() {
    static const Datum_t datum{Datums_t::WGS84, gcWGS84Spheroid, 0, 0, 0};
    return datum;
}

}  // namespace geo
