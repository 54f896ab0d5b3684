/*
 * Writes and reads places as a bare easting and northing, leaving the projection to the derived
 * grid, and offers range checks for coordinates.
 */
#include "GEO/grids/zoneless.h"

#include "GEO/grids/fields.h"

namespace geo {

std::wstring Zoneless_t::Write(const FloatPosition_t& place, const Datum_t& datum) const {
    const Coords_t coords = FromLatLon(place, datum.spheroid);
    return std::to_wstring(coords.easting) + L" " + std::to_wstring(coords.northing);
}

FloatPosition_t Zoneless_t::Read(const std::wstring& text, const Datum_t& datum) const {
    impl::Fields_t fields(text);
    // Taken before the call below, because C++ does not fix the order in which arguments are
    // evaluated and the easting stands first in the text.
    const double easting = fields.First();
    return ToLatLon(datum.spheroid, easting, fields.Second());
}

void impl::RequireNotNegative(const Zoneless_t::Coords_t& coords) {
    if (coords.easting < 0 || coords.northing < 0) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
}

int impl::SevenDigits(double metres) {
    // Phrased as a negation so that NaN, which fails both comparisons, is refused too.
    if (!(metres >= 0 && metres < 10000000)) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
    return Rounded(metres);
}

}  // namespace geo
