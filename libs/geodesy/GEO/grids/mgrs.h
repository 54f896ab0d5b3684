#pragma once

#include "GEO/grids/ups.h"
#include "GEO/grids/utm.h"

namespace geo {

// The Military Grid Reference System: "31UDQ4825211944", a zone, a band, a square of 100 km and
// metres within it. Near the poles the squares are those of UPS, and there is no zone.
//
// Fewer digits are read too, down to none: they name the south-west corner of a larger square.
class Mgrs_t : public UtmGridBase_t, public Grid_t {
public:
    Grids_t GridType() const override { return Grids_t::Mgrs; }
    double Convergence(const Position_t& position, const Datum_t& datum) const override;
    bool SupportsGridLines() const override { return true; }
    GridLines_t GridLines(const Box_t& box, const Semidiff_t& spacing,
                          const Datum_t& datum) const override;

private:
    void AddGridLines(const Cell_t& cell, int spacing, const Datum_t& datum,
                      GridLines_t& lines) const override;
    // Adds the lines for the part of a cell that lies in one square of 100 km.
    static void AddSquareLines(const Cell_t& part, int spacing, const Datum_t& datum,
                               GridLines_t& lines);
    std::wstring Write(const FloatPosition_t& place, const Datum_t& datum) const override;
    FloatPosition_t Read(const std::wstring& text, const Datum_t& datum) const override;

    Ups_t mUps;
    Utm_t mUtm;
};

// The United States National Grid, which is MGRS by another name.
class Usng_t : public Mgrs_t {
public:
    Grids_t GridType() const override { return Grids_t::Usng; }
};

}  // namespace geo
