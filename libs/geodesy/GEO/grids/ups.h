#pragma once

#include "GEO/grid.h"

namespace geo {

// The Universal Polar Stereographic grid, for the places beyond UTM: "Z 2000000 2000000".
//
// Computed with one series for all datums, so it is consistent in itself, but up to 70 metres off
// the published grid at its edge.
class Ups_t : public Grid_t {
public:
    // Metres; the letter tells the pole and the side of the prime meridian (A and B are southern).
    struct Coords_t {
        wchar_t letter;
        int easting;
        int northing;
    };
    static Coords_t FromLatLon(const FloatPosition_t& place);
    static FloatPosition_t ToLatLon(wchar_t letter, double easting, double northing);
    static bool IsPolar(wchar_t letter);

    Grids_t GridType() const override { return Grids_t::Ups; }
    double Convergence(const Position_t& position, const Datum_t& datum) const override;

private:
    std::wstring Write(const FloatPosition_t& place, const Datum_t& datum) const override;
    FloatPosition_t Read(const std::wstring& text, const Datum_t& datum) const override;
};

}  // namespace geo
