/*
 * Adds a meridian, a scale and false coordinates of one's own to the transverse Mercator
 * projection of UtmBase_t. The meridian is turned into radians once, at construction, and the
 * conversions work with longitudes relative to it. The Swedish grid uses the same conversions and
 * swaps the order of the two numbers in its text.
 */
#include "GEO/grids/user_grid.h"

#include "GEO/grids/fields.h"
#include "GEO/grids/utm_base.h"
#include "GEO/radians.h"

namespace geo {

UserGrid_t::UserGrid_t(Grids_t type, double centralMeridian, double scale, double falseEasting,
                       double falseNorthing)
    : mCentralMeridian(Radians(centralMeridian)),
      mScale(scale),
      mFalseEasting(falseEasting),
      mFalseNorthing(falseNorthing),
      mType(type) {}

double UserGrid_t::Convergence(const Position_t& position, const Datum_t& datum) const {
    const auto [latitude, longitude] = InRadians(position);
    return UtmBase_t::UtmConvergence(longitude - mCentralMeridian, latitude, datum.spheroid);
}

Zoneless_t::Coords_t UserGrid_t::FromLatLon(const FloatPosition_t& place,
                                            const Spheroid_t& spheroid) const {
    double x = 0;
    double y = 0;
    // The series need a small difference in longitude. With a meridian of 177°, a place at -179°
    // would be -356° away, which wraps to 4°.
    UtmBase_t::TrueCoords(spheroid, mScale,
                          {place.latitude, WrapLongitude(place.longitude - mCentralMeridian)}, x,
                          y);
    const double easting = x + mFalseEasting;
    const double northing = y + mFalseNorthing;
    // Tested before rounding, so that -0.4 is refused and does not become 0.
    if (easting < 0 || northing < 0) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
    return {Rounded(easting), Rounded(northing)};
}

FloatPosition_t UserGrid_t::ToLatLon(const Spheroid_t& spheroid, double easting,
                                     double northing) const {
    const FloatPosition_t place = UtmBase_t::LatDeltaLon(spheroid, mScale, easting - mFalseEasting,
                                                         northing - mFalseNorthing);
    return {place.latitude, WrapLongitude(mCentralMeridian + place.longitude)};
}

std::wstring SwedishRt99_t::Write(const FloatPosition_t& place, const Datum_t& datum) const {
    const Coords_t coords = FromLatLon(place, datum.spheroid);
    return std::to_wstring(coords.northing) + L" " + std::to_wstring(coords.easting);
}

FloatPosition_t SwedishRt99_t::Read(const std::wstring& text, const Datum_t& datum) const {
    impl::Fields_t fields(text);
    // Read in a statement of its own, because C++ does not fix the order in which arguments are
    // evaluated, and the first number has to be taken first.
    const double northing = fields.First();
    return ToLatLon(datum.spheroid, fields.Second(), northing);
}

}  // namespace geo
