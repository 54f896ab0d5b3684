#pragma once

#include "GEO/grid.h"

namespace geo {

// Belts of 2° around the odd meridians, and metres west and south: "29 Y0012345 X3456789".
class SouthAfrican_t : public Grid_t {
public:
    Grids_t GridType() const override { return Grids_t::SouthAfrican; }
    double Convergence(const Position_t& position, const Datum_t& datum) const override;

private:
    std::wstring Write(const FloatPosition_t& place, const Datum_t& datum) const override;
    FloatPosition_t Read(const std::wstring& text, const Datum_t& datum) const override;
};

}  // namespace geo
