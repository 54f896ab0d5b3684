/*
 * Joins the UTM conversions and the cutting into cells of one base class with the text interface
 * of the other, and supplies the drawing of a single cell.
 */
#pragma once

#include "GEO/grids/utm_grid_base.h"

namespace geo {

// The Universal Transverse Mercator grid: "31 U 448252 5411944".
class Utm_t : public UtmGridBase_t, public Grid_t {
public:
    Grids_t GridType() const override { return Grids_t::Utm; }
    double Convergence(const Position_t& position, const Datum_t& datum) const override;
    bool SupportsGridLines() const override { return true; }
    GridLines_t GridLines(const Box_t& box, const Semidiff_t& spacing,
                          const Datum_t& datum) const override;

private:
    void AddGridLines(const Cell_t& cell, int spacing, const Datum_t& datum,
                      GridLines_t& lines) const override;
    std::wstring Write(const FloatPosition_t& place, const Datum_t& datum) const override;
    FloatPosition_t Read(const std::wstring& text, const Datum_t& datum) const override;
};

// The one shared grid, which stays valid until the program ends; callers must not delete it.
const Utm_t& Utm();

}  // namespace geo
