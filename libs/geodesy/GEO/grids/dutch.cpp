/*
 * Converts between latitude and longitude and Dutch grid metres with two pairs of polynomials
 * around Amersfoort, one pair for each direction. The spheroid that callers pass is ignored in
 * both, as the coefficients hold for one datum only; places must already be in it.
 */
#include "GEO/grids/dutch.h"

#include <cmath>
#include <span>

#include "GEO/grids/utm_base.h"
#include "GEO/radians.h"

namespace geo {

namespace {

// The tower of Amersfoort.
constexpr double cOriginLatitude = 52.156160556;  // degrees
constexpr double cOriginLongitude = 5.387638889;
// Added last on the way to the grid and taken off first on the way back, so Amersfoort itself is
// at 155000, 463000.
constexpr double cFalseEasting = 155000;  // metres
constexpr double cFalseNorthing = 463000;

struct Term_t {
    // The meaning depends on the table: towards the grid the first variable is north and the
    // second east, on the way back the first is east and the second north.
    int firstPower;
    int secondPower;
    double coefficient;
};

// In metres, from latitude and longitude in units of 10000 seconds.
constexpr Term_t cEasting[] = {
    {0, 1, 190066.98903}, {1, 1, -11830.85831}, {2, 1, -114.19754},
    {0, 3, -32.3836},     {3, 1, -2.34078},     {1, 3, -0.60639},
    {2, 3, 0.15774},      {4, 1, -0.04158},     {0, 5, -0.00661},
};
constexpr Term_t cNorthing[] = {
    {1, 0, 309020.3181}, {0, 2, 3638.36193}, {1, 2, -157.95222}, {2, 0, 72.97141}, {3, 0, 59.79734},
    {2, 2, -6.43481},    {0, 4, 0.09351},    {3, 2, -0.07379},   {1, 4, -0.05419}, {4, 0, -0.03444},
};
// In seconds, from easting and northing in units of 100 km.
constexpr Term_t cLatitude[] = {
    {0, 1, 3236.0331637}, {2, 0, -32.5915821}, {0, 2, -0.2472814}, {2, 1, -0.8501341},
    {0, 3, -0.0655238},   {2, 2, -0.0171137},  {4, 0, 0.0052771},  {2, 3, -0.0003859},
    {4, 1, 0.0003314},    {0, 4, 0.0000371},   {4, 2, 0.0000143},  {2, 4, -0.0000090},
};
constexpr Term_t cLongitude[] = {
    {1, 0, 5261.3028966}, {1, 1, 105.9780241}, {1, 2, 2.4576469},  {3, 0, -0.8192156},
    {3, 1, -0.0560092},   {1, 3, 0.0560089},   {3, 2, -0.0025614}, {1, 4, 0.0012770},
    {5, 0, 0.0002574},    {3, 3, -0.0000973},  {5, 1, 0.0000293},  {1, 5, 0.0000291},
};

// A power of 0 gives 1 even for a base of 0, so terms in one variable still count when the other
// is 0. With both at 0 the sum is 0, as no term is constant.
double Sum(std::span<const Term_t> terms, double first, double second) {
    double sum = 0;
    for (const Term_t& term : terms) {
        sum += term.coefficient * std::pow(first, term.firstPower) *
               std::pow(second, term.secondPower);
    }
    return sum;
}

}  // namespace

double Dutch_t::Convergence(const Position_t& position, const Datum_t& datum) const {
    const auto [latitude, longitude] = InRadians(position);
    return UtmBase_t::UtmConvergence(longitude - Radians(cOriginLongitude), latitude,
                                     datum.spheroid);
}

Zoneless_t::Coords_t Dutch_t::FromLatLon(const FloatPosition_t& place, const Spheroid_t&) const {
    // Degrees times 3600 / 10000 give the unit of the series. One degree east is 0.36, and the
    // leading term makes 0.36 * 190066.989, about 68424 m, of it.
    const double north = (place.latitude - Radians(cOriginLatitude)) * gcDegreesPerRadian * 0.36;
    const double east = (place.longitude - Radians(cOriginLongitude)) * gcDegreesPerRadian * 0.36;
    return {impl::SevenDigits(Sum(cEasting, north, east) + cFalseEasting),
            impl::SevenDigits(Sum(cNorthing, north, east) + cFalseNorthing)};
}

FloatPosition_t Dutch_t::ToLatLon(const Spheroid_t&, double easting, double northing) const {
    const double east = (easting - cFalseEasting) / 100000;
    const double north = (northing - cFalseNorthing) / 100000;
    // The sums are in seconds, hence the 3600. For 255000, 463000 east is 1 and north 0: the
    // longitude sum is about 5260.484 seconds or 1.46125 degrees, which leads to about 6.84888
    // degrees.
    return {Radians(cOriginLatitude + Sum(cLatitude, east, north) / 3600),
            Radians(cOriginLongitude + Sum(cLongitude, east, north) / 3600)};
}

}  // namespace geo
