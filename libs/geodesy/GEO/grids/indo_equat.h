/*
 * Gives a single Mercator grid its type and its conversions in both directions.
 */
#pragma once

#include "GEO/grids/zoneless.h"

namespace geo {

// Indonesia along the equator, on a Mercator map.
class IndoEquat_t : public Zoneless_t {
public:
    Grids_t GridType() const override { return Grids_t::IndoEquatLCO; }
    // Meridians run straight up a Mercator map, so grid north is true north everywhere.
    double Convergence(const Position_t&, const Datum_t&) const override { return 0; }
    Coords_t FromLatLon(const FloatPosition_t& place, const Spheroid_t& spheroid) const override;
    FloatPosition_t ToLatLon(const Spheroid_t& spheroid, double easting,
                             double northing) const override;
};

}  // namespace geo
