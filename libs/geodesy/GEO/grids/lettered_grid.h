#pragma once

#include "GEO/grids/meridian_grid.h"

namespace geo {

// A square of 100 km with two letters, and metres within it: "TQ 38888 77326". The second letter is
// that of the square in a larger one of 500 km, for which the first stands.
//
// Fewer digits are read too: "TQ 388 773" is the south-west corner of a square of 100 m.
class LetteredGrid_t : public Grid_t {
public:
    double Convergence(const Position_t& position, const Datum_t& datum) const override;

protected:
    explicit LetteredGrid_t(const impl::MeridianGrid_t& projection) : mProjection(projection) {}

private:
    // Throws base::except::OutOfRange_t where the grid ends.
    virtual wchar_t LargeSquare(const Zoneless_t::Coords_t& coords) const = 0;
    // The south-west corner. Other letters throw base::except::InvalidUserInput_t.
    virtual Zoneless_t::Coords_t Corner(wchar_t largeSquare) const = 0;

    std::wstring Write(const FloatPosition_t& place, const Datum_t& datum) const override;
    FloatPosition_t Read(const std::wstring& text, const Datum_t& datum) const override;

    impl::MeridianGrid_t mProjection;
};

class BritNational_t : public LetteredGrid_t {
public:
    BritNational_t() : LetteredGrid_t({-2, 0.9996012717, 400000, -5527064}) {}
    Grids_t GridType() const override { return Grids_t::BritNational; }

private:
    wchar_t LargeSquare(const Zoneless_t::Coords_t& coords) const override;
    Zoneless_t::Coords_t Corner(wchar_t largeSquare) const override;
};

// Ireland lies in one large square, I.
class IrishTransMerc_t : public LetteredGrid_t {
public:
    IrishTransMerc_t() : LetteredGrid_t({-8, 1.000035, 200000, -5679822}) {}
    Grids_t GridType() const override { return Grids_t::IrishTransMerc; }

private:
    wchar_t LargeSquare(const Zoneless_t::Coords_t& coords) const override;
    Zoneless_t::Coords_t Corner(wchar_t largeSquare) const override;
};

}  // namespace geo
