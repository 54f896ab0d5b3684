#pragma once

#include "GEO/grids/zoneless.h"

namespace geo {

// The Dutch RD grid: "155000 463000" is in Amersfoort. Computed by published polynomials, so the
// spheroid is always that of its datum, whichever is given.
class Dutch_t : public Zoneless_t {
public:
    Grids_t GridType() const override { return Grids_t::DutchGrid; }
    double Convergence(const Position_t& position, const Datum_t& datum) const override;
    Coords_t FromLatLon(const FloatPosition_t& place, const Spheroid_t& spheroid) const override;
    FloatPosition_t ToLatLon(const Spheroid_t& spheroid, double easting,
                             double northing) const override;
};

}  // namespace geo
