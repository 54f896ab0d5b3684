#pragma once

#include "GEO/grids/zoneless.h"

namespace geo {

// The New Zealand Map Grid of 1949, a projection of its own that was made to fit the islands. It
// has one spheroid, whichever is given.
class NewZealand_t : public Zoneless_t {
public:
    Grids_t GridType() const override { return Grids_t::NewZealand; }
    double Convergence(const Position_t& position, const Datum_t& datum) const override;
    Coords_t FromLatLon(const FloatPosition_t& place, const Spheroid_t& spheroid) const override;
    FloatPosition_t ToLatLon(const Spheroid_t& spheroid, double easting,
                             double northing) const override;
};

}  // namespace geo
