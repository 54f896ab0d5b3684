/*
 * Computes the transverse Mercator projection by series in the distance from the central meridian,
 * forwards and backwards. Both directions rest on MeridionalDistance and on the same set of terms,
 * taken at the latitude of the place on the way out and at the foot latitude on the way back. The
 * series lose accuracy away from the meridian, so callers pass small, wrapped differences in
 * longitude. Only UtmConvergence wraps for itself.
 */
#include "GEO/grids/utm_base.h"

#include <cmath>
#include <string_view>

#include "GEO/grids/fields.h"
#include "GEO/radians.h"

namespace geo {

namespace {

constexpr std::wstring_view cZoneLetters = L"ABCDEFGHJKLMNPQRSTUVWXYZ";

// What the series are made of, at one latitude.
struct Terms_t {
    Terms_t(const Spheroid_t& spheroid, double latitude)
        : sine(std::sin(latitude)), cosine(std::cos(latitude)), t(sine / cosine), T(t * t) {
        const double eccentricitySquared = spheroid.EccentricitySquared();
        const double second = eccentricitySquared / (1 - eccentricitySquared);
        C = second * cosine * cosine;
        D = second * sine * sine;
        N = spheroid.semiMajorAxis / std::sqrt(1 - eccentricitySquared * sine * sine);
    }

    // The order matters twice: t and T are initialized from the members before them, and the
    // functions below unpack all seven by position. As all are doubles, a swap would compile and
    // give wrong coordinates.
    double sine;
    double cosine;
    double t;
    double T;
    double C;
    double D;
    double N;
};

}  // namespace

double UtmBase_t::MeridionalDistance(const Spheroid_t& spheroid, double latitude) {
    // For a sphere this is 0, and the whole series shrinks to the radius times the latitude.
    // Southern latitudes give negative distances.
    const double n = spheroid.flattening / (2 - spheroid.flattening);
    const double n2 = n * n;
    return spheroid.semiMajorAxis / (1 + n) *
           ((1 + n2 / 4 + n2 * n2 / 64) * latitude -
            1.5 * n * (1 - n2 / 8) * std::sin(2 * latitude) +
            15.0 / 16 * n2 * (1 - n2 / 4) * std::sin(4 * latitude));
}

void UtmBase_t::TrueCoords(const Spheroid_t& spheroid, double scale, const FloatPosition_t& place,
                           double& x, double& y) {
    const Terms_t at(spheroid, place.latitude);
    const auto& [sine, cosine, t, T, C, D, N] = at;
    // On the central meridian this is 0, so x is 0 and y is the scaled meridional distance. x
    // holds odd powers of it and y even ones, so places east and west mirror each other.
    const double A = place.longitude * cosine;
    const double A2 = A * A;
    x = scale * N * A *
        (1 + A2 * ((1 - T + C) / 6 + A2 * (5 - 18 * T + T * T + 14 * C - 58 * D) / 120));
    y = scale * (MeridionalDistance(spheroid, place.latitude) +
                 N * t * A2 *
                     (0.5 + A2 * ((5 - T + 9 * C + 4 * C * C) / 24 +
                                  A2 * (61 - 58 * T + T * T + 270 * C - 330 * D) / 720)));
}

void UtmBase_t::TrueCoords(const Spheroid_t& spheroid, double scale, const FloatPosition_t& place,
                           int& x, int& y) {
    double exactX = 0;
    double exactY = 0;
    // The doubles select the other overload; with x and y, this function would call itself.
    TrueCoords(spheroid, scale, place, exactX, exactY);
    x = Rounded(exactX);
    y = Rounded(exactY);
}

FloatPosition_t UtmBase_t::LatDeltaLon(const Spheroid_t& spheroid, double scale, double x,
                                       double y) {
    const double along = y / scale;
    const double polarAxis = spheroid.semiMajorAxis * (1 - spheroid.flattening);
    double foot = along / polarAxis;  // the latitude on the central meridian that is as far north
    // Not 0, so that the loop runs at least once.
    double missing = 1;
    for (int i = 0; i < 10 && std::abs(missing) >= 0.5; ++i) {
        // The error in metres, turned into radians by the polar axis. That is within one percent
        // of the true radius of curvature on the Earth's spheroids, so each round leaves less than
        // a hundredth of the error, and a last step below half a metre leaves a few millimetres.
        missing = along - MeridionalDistance(spheroid, foot);
        foot += missing / polarAxis;
    }

    const Terms_t at(spheroid, foot);
    const auto& [sine, cosine, t, T, C, D, N] = at;
    const double Q = x / (N * scale);
    const double Q2 = Q * Q;
    const double latitude =
        foot -
        t * (1 + C) * Q2 *
            (0.5 - Q2 * ((5 + 3 * T + C - 4 * C * C - 9 * D) / 24 -
                         Q2 * (61 + 90 * T + 46 * C + 45 * T * T - 252 * D - 3 * C * C) / 720));
    const double deltaLongitude =
        Q *
        (1 - Q2 * ((1 + 2 * T + C) / 6 - Q2 * (5 + 28 * T + 6 * C + 8 * D + 24 * T * T) / 120)) /
        cosine;
    return {latitude, deltaLongitude};
}

double UtmBase_t::UtmConvergence(double deltaLongitude, double latitude,
                                 const Spheroid_t& spheroid) {
    // Allows callers to pass a plain difference of two longitudes.
    const double east = WrapLongitude(deltaLongitude);
    const double eccentricitySquared = spheroid.EccentricitySquared();
    const double second = eccentricitySquared / (1 - eccentricitySquared);
    const double sine = std::sin(latitude);
    const double sin2 = sine * sine;
    const double cos2 = std::cos(latitude) * std::cos(latitude);
    const double t = cos2 * east * east;
    // Zero on the central meridian and on the equator, and positive to the north-east of where
    // they cross: 3° east at 50° north gives about 3° * 0.766 = 2.30°.
    return east * sine *
           (1 + t * (1 + 3 * second * cos2) / 3 +
            t * t * (2 - sin2 / cos2 + 15 * second * (cos2 - sin2)) / 15) *
           gcDegreesPerRadian;
}

wchar_t UtmBase_t::GridLetter(int number) {
    if (number < 1 || number > static_cast<int>(cZoneLetters.size())) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
    return cZoneLetters[number - 1];
}

int UtmBase_t::GridIndex(wchar_t letter) {
    // One less than the number that GridLetter takes: A is 0 here and 1 there.
    const std::size_t index = cZoneLetters.find(letter);
    if (index == cZoneLetters.npos) {
        impl::Refuse("IDS_GEO_206", std::wstring(1, letter));
    }
    return static_cast<int>(index);
}

}  // namespace geo
