#pragma once

#include "GEO/position.h"
#include "GLO/optional.h"

namespace geo {

// A reference ellipsoid.
struct Spheroid_t {
    double semiMajorAxis;  // metres
    double flattening;     // not its inverse, in which tables give it

    constexpr double EccentricitySquared() const {
        return 2 * flattening - flattening * flattening;
    }
    friend bool operator==(const Spheroid_t&, const Spheroid_t&) = default;
};

inline constexpr Spheroid_t gcWGS84Spheroid{6378137, 1 / 298.257223563};
inline constexpr Spheroid_t gcAiry{6377563.396, 1 / 299.3249646};
inline constexpr Spheroid_t gcModifiedAiry{6377340.189, 1 / 299.3249646};
inline constexpr Spheroid_t gcBessel1841{6377397.155, 1 / 299.1528128};
inline constexpr Spheroid_t gcBessel1841Namibia{6377483.865, 1 / 299.1528128};
inline constexpr Spheroid_t gcClarke1866{6378206.4, 1 / 294.9786982};
inline constexpr Spheroid_t gcClarke1880{6378249.145, 1 / 293.465};
inline constexpr Spheroid_t gcDanish{6377104, 1 / 300.0};
inline constexpr Spheroid_t gcEverest{6377276.345, 1 / 300.8017};
inline constexpr Spheroid_t gcModifiedEverest{6377304.063, 1 / 300.8017};
inline constexpr Spheroid_t gcModifiedFischer{6378155, 1 / 298.3};
inline constexpr Spheroid_t gcGRS67{6378160, 1 / 298.2472};
inline constexpr Spheroid_t gcGRS80{6378137, 1 / 298.257222101};
inline constexpr Spheroid_t gcHelmert1906{6378200, 1 / 298.3};
inline constexpr Spheroid_t gcHough{6378270, 1 / 297.0};
inline constexpr Spheroid_t gcInternational{6378388, 1 / 297.0};
inline constexpr Spheroid_t gcKrassovsky{6378245, 1 / 298.3};
inline constexpr Spheroid_t gcSouthAmerican1969{6378160, 1 / 298.25};
inline constexpr Spheroid_t gcWGS72{6378135, 1 / 298.26};
inline constexpr Spheroid_t gcTaiwan{6378155, 1 / 298.25};
inline constexpr Spheroid_t gcXian1980{6378140, 1 / 298.25722101};  // one digit short of GRS 80

// The datums that positions can be shown in, by the numbers that the settings keep: all from 0 to
// 131. Only those that the code refers to have a name here; datums.cpp has the table.
enum class Datums_t : int {
    Ch1903 = 25,
    Netherlands = 32,
    Finland = 36,
    NewZealand1949 = 40,
    Ireland1965 = 52,
    Nad27First = 69,  // North America 1927, region by region
    Nad27Last = 79,
    GreatBritain1936 = 95,
    Potsdam = 99,
    Qatar = 103,
    Sweden1990 = 107,
    WGS84 = 124,
    User = 127,  // its numbers are settings
    Yugoslavia = 128,
    Sweden1999 = 129,
    Beijing1954 = 130,
    Xian1980 = 131,
};
inline constexpr int gcDatumCount = 132;

// What latitudes and longitudes refer to: a spheroid, and where its centre lies.
//
// Positions are WGS 84 everywhere; a datum turns them into its own for a text, and back.
struct Datum_t {
    Datums_t id;
    Spheroid_t spheroid;
    // What is added to a place's coordinates in WGS 84, from the earth's centre, to have those in
    // this datum. In metres; x points to 0° 0°, z to the north pole.
    double dx;
    double dy;
    double dz;
    // Altitudes are heights above the spheroid, so they change too.
    bool hasEllipsoidalHeights = false;

    // Converts its arguments in place, by one step of the abridged Molodensky formulas. An altitude
    // that is not known stays so.
    void ConvertToWGS84(FloatPosition_t& position, glo::Optional_t<double>& altitude) const;
    void ConvertFromWGS84(FloatPosition_t& position, glo::Optional_t<double>& altitude) const;

    // The directions east, north and up at a place, as rows.
    static void CET(double latitude, double longitude, double (&directions)[3][3]);
    // How a spheroid is curved along the meridian and across it, in metres.
    static void Radii(double sinSquaredLatitude, const Spheroid_t& spheroid, double& meridian,
                      double& primeVertical);

    // Add this to a height above the WGS 84 spheroid to have the height above the sea, in metres.
    // From a coarse grid of 10°.
    static double TrueMSL(double latitude, double longitude);

    friend bool operator<(const Datum_t& a, const Datum_t& b) { return a.id < b.id; }
};

const Datum_t& WGS84();

}  // namespace geo
