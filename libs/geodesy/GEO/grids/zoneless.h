#pragma once

#include "GEO/grid.h"

namespace geo {

// The base of the national grids that write an easting and a northing alone: "155000 463000".
class Zoneless_t : public Grid_t {
public:
    struct Coords_t {
        int easting;  // metres, never negative
        int northing;
    };
    // Throws base::except::OutOfRange_t for a place that the grid cannot express.
    virtual Coords_t FromLatLon(const FloatPosition_t& place, const Spheroid_t& spheroid) const = 0;
    virtual FloatPosition_t ToLatLon(const Spheroid_t& spheroid, double easting,
                                     double northing) const = 0;

private:
    std::wstring Write(const FloatPosition_t& place, const Datum_t& datum) const override;
    FloatPosition_t Read(const std::wstring& text, const Datum_t& datum) const override;
};

namespace impl {

// Some grids ask this of their coordinates. Throws base::except::OutOfRange_t.
void RequireNotNegative(const Zoneless_t::Coords_t& coords);
int SevenDigits(double metres);  // whole, and not negative

}  // namespace impl

}  // namespace geo
