/*
 * Converts between places and texts of a zone number and metres: Convergence and Write pick the
 * zone by longitude through ZoneOf, Read takes it from the text, and each projects through a
 * MeridianGrid_t built for that zone.
 */
#include "GEO/grids/gauss_krueger.h"

#include "GEO/grids/fields.h"
#include "GEO/grids/meridian_grid.h"
#include "GEO/radians.h"

namespace geo {

namespace {

constexpr int cLastZone = 5;

impl::MeridianGrid_t Projection(int zone) {
    return {3.0 * zone, 1, 500000, 0};
}

int ZoneOf(double longitude) {
    // The nearest multiple of 3° wins: 10.4° / 3 is 3.47, which gives zone 3 around 9°.
    const int zone = Rounded(longitude / Radians(3));
    if (zone < 0 || zone > cLastZone) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
    return zone;
}

}  // namespace

double GaussKrueger_t::Convergence(const Position_t& position, const Datum_t& datum) const {
    return Projection(ZoneOf(position.LonRadians())).Convergence(position, datum);
}

std::wstring GaussKrueger_t::Write(const FloatPosition_t& place, const Datum_t& datum) const {
    const int zone = ZoneOf(place.longitude);
    const auto coords = Projection(zone).FromLatLon(place, datum.spheroid);
    impl::RequireNotNegative(coords);
    return std::to_wstring(zone) + L" " + std::to_wstring(coords.easting) + L" " +
           std::to_wstring(coords.northing);
}

FloatPosition_t GaussKrueger_t::Read(const std::wstring& text, const Datum_t& datum) const {
    impl::Fields_t fields(text);
    const int zone = fields.Integer("IDS_GEO_148");
    if (zone < 0 || zone > cLastZone) {
        impl::Refuse("IDS_GEO_158");
    }
    // Read in a statement of its own, since C++ does not fix the order in which arguments are
    // evaluated and the easting comes first.
    const double easting = fields.First();
    return Projection(zone).ToLatLon(datum.spheroid, easting, fields.Second());
}

}  // namespace geo
