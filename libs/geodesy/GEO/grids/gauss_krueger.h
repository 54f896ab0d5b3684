#pragma once

#include "GEO/grid.h"

namespace geo {

// Zones of 3° from Greenwich to 15° east, and metres: "4 596125 5820000". The easting does not
// begin with the number of the zone.
class GaussKrueger_t : public Grid_t {
public:
    Grids_t GridType() const override { return Grids_t::GaussKrueger; }
    double Convergence(const Position_t& position, const Datum_t& datum) const override;

private:
    std::wstring Write(const FloatPosition_t& place, const Datum_t& datum) const override;
    FloatPosition_t Read(const std::wstring& text, const Datum_t& datum) const override;
};

}  // namespace geo
