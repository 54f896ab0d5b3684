#pragma once

#include "GEO/grids/zoneless.h"

namespace geo {

// Grids on a cone around the earth, by Lambert's conformal projection.
//
// Longitudes are not wrapped: a grid ends at the 180° meridian.
class LambertGrid_t : public Zoneless_t {
public:
    Grids_t GridType() const override { return mType; }
    double Convergence(const Position_t& position, const Datum_t& datum) const override;
    Coords_t FromLatLon(const FloatPosition_t& place, const Spheroid_t& spheroid) const override;
    FloatPosition_t ToLatLon(const Spheroid_t& spheroid, double easting,
                             double northing) const override;

protected:
    // Angles are in degrees here, and in radians elsewhere.
    LambertGrid_t(Grids_t type, double originLatitude, double originLongitude, double falseEasting,
                  double falseNorthing);

    struct Cone_t {
        double opening;    // the part of a full turn that it covers, laid flat
        double isometric;  // of the parallel that is described
        double radius;     // of that parallel on the map, in metres
    };
    virtual Cone_t Cone(const Spheroid_t& spheroid) const = 0;
    // Throws base::except::OutOfRange_t for a number that the grid does not have.
    virtual int Coordinate(double metres) const = 0;

    double OriginLatitude() const { return mOrigin.latitude; }

private:
    Grids_t mType;
    FloatPosition_t mOrigin;
    double mFalseEasting;
    double mFalseNorthing;
};

// The cone is tangent at the origin's latitude, with a scale factor.
class LambertConical_t : public LambertGrid_t {
public:
    LambertConical_t(Grids_t type, double originLatitude, double originLongitude,
                     double falseEasting, double falseNorthing, double scale)
        : LambertGrid_t(type, originLatitude, originLongitude, falseEasting, falseNorthing),
          mScale(scale) {}

private:
    Cone_t Cone(const Spheroid_t& spheroid) const override;
    int Coordinate(double metres) const override;

    double mScale;
};

// The cone cuts the earth at two latitudes. Coordinates have at most six digits.
class TwoParallelLambertConicConformal_t : public LambertGrid_t {
public:
    TwoParallelLambertConicConformal_t(Grids_t type, double originLatitude, double originLongitude,
                                       double firstParallel, double secondParallel,
                                       double falseEasting, double falseNorthing);

private:
    Cone_t Cone(const Spheroid_t& spheroid) const override;
    int Coordinate(double metres) const override;

    double mFirstParallel;
    double mSecondParallel;
};

}  // namespace geo
