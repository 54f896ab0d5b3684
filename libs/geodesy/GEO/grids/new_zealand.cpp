/*
 * Turns latitudes and longitudes into the coordinates of one map grid and back, by polynomials
 * with fixed coefficients. On the way out, the latitude becomes an isometric latitude, which is
 * joined with the longitude into a complex number, and a complex polynomial carries that to the
 * map. The way back takes a first guess from another polynomial, improves it once against the
 * forward one, and then undoes the latitude step. Both directions share the origin, the false
 * coordinates and the axis.
 */
#include "GEO/grids/new_zealand.h"

#include <complex>
#include <iterator>

#include "GEO/grids/utm_base.h"
#include "GEO/radians.h"

namespace geo {

namespace {

using Complex_t = std::complex<double>;

constexpr double cOriginLatitude = Radians(-41);
constexpr double cOriginLongitude = Radians(173);
constexpr double cFalseEasting = 2510000;  // metres
constexpr double cFalseNorthing = 6023150;
constexpr double cSemiMajorAxis = 6378388;
constexpr double cLatitudeScale = 2.062648062;  // to units of 100000 seconds

// The coefficients of x, x² and so on, named as they were published: from latitude to isometric
// latitude, from there to the map, back in a first approximation, and back to latitude.
constexpr double cA[] = {0.6399175073, -0.1358797613, 0.063294409, -0.02526853, 0.0117879,
                         -0.0055161,   0.0026906,     -0.001333,   0.00067,     -0.00034};
constexpr Complex_t cB[] = {{0.7557853228, 0},          {0.249204646, 0.003371507},
                            {-0.001541739, 0.04105856}, {-0.10162907, 0.01727609},
                            {-0.26623489, -0.36249218}, {-0.6870983, -1.1651967}};
constexpr Complex_t cC[] = {{1.3231270439, 0},           {-0.577245789, -0.007809598},
                            {0.508307513, -0.112208952}, {-0.15094762, 0.18200602},
                            {1.01418179, 1.64497696},    {1.9660549, 2.5127645}};
constexpr double cD[] = {1.5627014243, 0.5185406398, -0.03333098, -0.1052906, -0.0368594,
                         0.007317,     0.0122,       0.00394,     -0.0013};

// Horner's scheme, from the highest power down. The sum is multiplied by x once more after the
// first coefficient, so there is no constant term and 0 gives 0: coefficients a and b become (b *
// x + a) * x.
template <typename Number, std::size_t count>
Number Polynomial(const Number (&coefficients)[count], const Number& x) {
    Number sum = 0;
    for (std::size_t i = count; i > 0; --i) {
        sum = (sum + coefficients[i - 1]) * x;
    }
    return sum;
}

// One step of Newton's method, which is enough for the millimetre.
Complex_t Refined(const Complex_t& map, const Complex_t& guess) {
    Complex_t numerator = map;
    Complex_t denominator = cB[0];
    Complex_t power = guess;
    for (std::size_t i = 1; i < std::size(cB); ++i) {
        // cB[i] belongs to the power i + 1. The slope needs the guess to the power i, and the
        // numerator one power more, so the multiplication has to stay between the two sums.
        denominator += (i + 1.0) * cB[i] * power;
        power *= guess;
        numerator += static_cast<double>(i) * cB[i] * power;
    }
    return numerator / denominator;
}

}  // namespace

double NewZealand_t::Convergence(const Position_t& position, const Datum_t& datum) const {
    const auto [latitude, longitude] = InRadians(position);
    return UtmBase_t::UtmConvergence(longitude - cOriginLongitude, latitude, datum.spheroid);
}

Zoneless_t::Coords_t NewZealand_t::FromLatLon(const FloatPosition_t& place,
                                              const Spheroid_t&) const {
    const double isometric = Polynomial(cA, (place.latitude - cOriginLatitude) * cLatitudeScale);
    // The real part points north and the imaginary part east. At the origin both are 0, which
    // leaves the false easting and northing.
    const Complex_t map = Polynomial(cB, Complex_t(isometric, place.longitude - cOriginLongitude));
    return {impl::SevenDigits(cFalseEasting + cSemiMajorAxis * map.imag()),
            impl::SevenDigits(cFalseNorthing + cSemiMajorAxis * map.real())};
}

FloatPosition_t NewZealand_t::ToLatLon(const Spheroid_t&, double easting, double northing) const {
    const Complex_t map((northing - cFalseNorthing) / cSemiMajorAxis,
                        (easting - cFalseEasting) / cSemiMajorAxis);
    const Complex_t place = Refined(map, Polynomial(cC, map));
    return {Polynomial(cD, place.real()) / cLatitudeScale + cOriginLatitude,
            place.imag() + cOriginLongitude};
}

}  // namespace geo
