#pragma once

#include "GEO/grids/zoneless.h"

namespace geo {

// The national grid of Switzerland: "600000 200000" is in Berne. Today's maps write "2600000
// 1200000", which is refused with a hint.
class SwissCH1903_t : public Zoneless_t {
public:
    Grids_t GridType() const override { return Grids_t::SwissCH1903; }
    double Convergence(const Position_t& position, const Datum_t& datum) const override;
    Coords_t FromLatLon(const FloatPosition_t& place, const Spheroid_t& spheroid) const override;
    FloatPosition_t ToLatLon(const Spheroid_t& spheroid, double easting,
                             double northing) const override;
};

}  // namespace geo
