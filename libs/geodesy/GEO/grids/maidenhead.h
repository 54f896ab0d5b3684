#pragma once

#include "GEO/grid.h"

namespace geo {

// The locators of radio amateurs, as "JN18DU": a field of 20° by 10°, a square of 2° by 1° in it
// and a subsquare of 5' by 2.5' in that. Reading gives the middle of the subsquare.
class Maidenhead_t : public Grid_t {
public:
    Grids_t GridType() const override { return Grids_t::Maidenhead; }
    double Convergence(const Position_t&, const Datum_t&) const override { return 0; }

private:
    std::wstring Write(const FloatPosition_t& place, const Datum_t& datum) const override;
    FloatPosition_t Read(const std::wstring& text, const Datum_t& datum) const override;
};

}  // namespace geo
