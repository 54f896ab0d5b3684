#pragma once

#include "GEO/grid.h"

namespace geo {

// The rectified skew grid of West Malaysia: "VW 500000 600000". The letters name the square, but
// the numbers are whole, so any two letters are read.
class WestMalaysian_t : public Grid_t {
public:
    Grids_t GridType() const override { return Grids_t::WestMalayRSO; }
    double Convergence(const Position_t& position, const Datum_t& datum) const override;

private:
    std::wstring Write(const FloatPosition_t& place, const Datum_t& datum) const override;
    FloatPosition_t Read(const std::wstring& text, const Datum_t& datum) const override;
};

}  // namespace geo
