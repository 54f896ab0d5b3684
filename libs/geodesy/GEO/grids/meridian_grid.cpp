/*
 * Adds a central meridian and a false origin to the transverse Mercator formulas of UtmBase_t,
 * which work with longitudes relative to the meridian. FromLatLon and ToLatLon undo each other,
 * but for the rounding to whole metres in the first.
 */
#include "GEO/grids/meridian_grid.h"

#include "GEO/grids/utm_base.h"
#include "GEO/radians.h"

namespace geo::impl {

Zoneless_t::Coords_t MeridianGrid_t::FromLatLon(const FloatPosition_t& place,
                                                const Spheroid_t& spheroid) const {
    // Wrapped because the meridian may be near 180°: a place at -179° lies 4° east of one at 177°,
    // not 356° west.
    const double east = WrapLongitude(place.longitude - Radians(centralMeridian));
    int x = 0;
    int y = 0;
    UtmBase_t::TrueCoords(spheroid, scale, {place.latitude, east}, x, y);
    return {x + falseEasting, y + falseNorthing};
}

FloatPosition_t MeridianGrid_t::ToLatLon(const Spheroid_t& spheroid, double easting,
                                         double northing) const {
    const FloatPosition_t place =
        UtmBase_t::LatDeltaLon(spheroid, scale, easting - falseEasting, northing - falseNorthing);
    return {place.latitude, WrapLongitude(place.longitude + Radians(centralMeridian))};
}

double MeridianGrid_t::Convergence(const Position_t& position, const Datum_t& datum) const {
    const auto [latitude, longitude] = InRadians(position);
    // Neither the scale nor the false origin is needed, as they do not turn the grid.
    return UtmBase_t::UtmConvergence(longitude - Radians(centralMeridian), latitude,
                                     datum.spheroid);
}

}  // namespace geo::impl
