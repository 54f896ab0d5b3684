/*
 * Writes and reads places as an easting and a northing alone, leaving the projection to FromLatLon
 * and ToLatLon.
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
    // Taken before the call, whose arguments have no fixed order of evaluation.
    const double easting = fields.First();
    return ToLatLon(datum.spheroid, easting, fields.Second());
}

}  // namespace geo
