#pragma once

#include "GEO/grids/zoneless.h"

namespace geo {

// A transverse Mercator grid that four numbers describe. Many national grids are no more than that,
// and users can have one of their own.
class UserGrid_t : public Zoneless_t {
public:
    // The central meridian is in degrees, the false easting and northing in metres.
    UserGrid_t(Grids_t type, double centralMeridian, double scale, double falseEasting,
               double falseNorthing);

    double CentralMeridian() const { return mCentralMeridian; }  // radians
    double Scale() const { return mScale; }
    double FalseEasting() const { return mFalseEasting; }
    double FalseNorthing() const { return mFalseNorthing; }

    Grids_t GridType() const override { return mType; }
    double Convergence(const Position_t& position, const Datum_t& datum) const override;
    Coords_t FromLatLon(const FloatPosition_t& place, const Spheroid_t& spheroid) const override;
    FloatPosition_t ToLatLon(const Spheroid_t& spheroid, double easting,
                             double northing) const override;

private:
    double mCentralMeridian;
    double mScale;
    double mFalseEasting;
    double mFalseNorthing;
    Grids_t mType;
};

// A grid of which users choose the central meridian only.
using Lon0Grid_t = UserGrid_t;

// The Swedish grid of 1999, which writes the northing first.
class SwedishRt99_t : public UserGrid_t {
public:
    SwedishRt99_t() : UserGrid_t(Grids_t::SwedishRT99, 15, 0.9996, 500000, 0) {}

private:
    std::wstring Write(const FloatPosition_t& place, const Datum_t& datum) const override;
    FloatPosition_t Read(const std::wstring& text, const Datum_t& datum) const override;
};

}  // namespace geo
