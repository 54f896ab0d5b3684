#pragma once

#include "GEO/grids/zoneless.h"

namespace geo::impl {

// Metres around one meridian, by the transverse Mercator projection.
struct MeridianGrid_t {
    double centralMeridian;  // degrees
    double scale;
    int falseEasting;  // metres
    int falseNorthing;

    // Eastings and northings may be negative.
    Zoneless_t::Coords_t FromLatLon(const FloatPosition_t& place, const Spheroid_t& spheroid) const;
    FloatPosition_t ToLatLon(const Spheroid_t& spheroid, double easting, double northing) const;
    double Convergence(const Position_t& position, const Datum_t& datum) const;
};

}  // namespace geo::impl
