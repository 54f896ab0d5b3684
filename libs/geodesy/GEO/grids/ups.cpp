/*
 * Maps the areas around the two poles to a plane with the pole in its middle, and back. The
 * distance from the pole comes from a series, and the longitude is the direction. The conversions
 * themselves accept places at lower latitudes; it is Write and Convergence that refuse them first.
 */
#include "GEO/grids/ups.h"

#include <cmath>

#include "GEO/grids/fields.h"
#include "GEO/grids/utm_grid_base.h"
#include "GEO/radians.h"

namespace geo {

namespace {

constexpr double cFalseCoordinate = 2000000;  // of the pole, both ways

void RefuseUtmArea(double latitude) {
    // The limits themselves pass, and UTM accepts them too, so no gap is left between the grids.
    if (latitude > Radians(UtmGridBase_t::mcMinLat) &&
        latitude < Radians(UtmGridBase_t::mcMaxLat)) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
}

}  // namespace

Ups_t::Coords_t Ups_t::FromLatLon(const FloatPosition_t& place) {
    const bool isNorth = place.latitude >= 0;
    // The angle from the pole. At the pole it is 0, and with it x and y, which gives "Z 2000000
    // 2000000" in the north.
    const double b = gcPi / 2 - std::abs(place.latitude);
    const double b2 = b * b;
    const double fromPole =
        b * (6361536.988459 +
             b2 * (508600.09984 + b2 * (53122.087 + b2 * (5252.83 + b2 * (539.4 + b2 * 54)))));
    const double x = fromPole * std::sin(place.longitude);
    const double y = fromPole * std::cos(place.longitude) * (isNorth ? -1 : 1);
    return {isNorth ? (x >= 0 ? L'Z' : L'Y') : (x >= 0 ? L'B' : L'A'),
            Rounded(x + cFalseCoordinate), Rounded(y + cFalseCoordinate)};
}

FloatPosition_t Ups_t::ToLatLon(wchar_t letter, double easting, double northing) {
    // The letter decides about the hemisphere and nothing else; the side of the prime meridian
    // follows from the easting.
    const bool isNorth = letter > L'X';
    const double x = easting - cFalseCoordinate;
    // Turned so that y points along the prime meridian in both hemispheres, which lets atan2(x, y)
    // give the longitude. At the pole that is 0.
    const double y = isNorth ? cFalseCoordinate - northing : northing - cFalseCoordinate;
    const double conformal = gcPi / 2 - 2 * std::atan(std::hypot(x, y) / 12637640);
    const double latitude = conformal + 0.003370775881331682 * std::sin(2 * conformal) +
                            6.627690421917247e-6 * std::sin(4 * conformal);
    return {isNorth ? latitude : -latitude, std::atan2(x, y)};
}

bool Ups_t::IsPolar(wchar_t letter) {
    return letter == L'A' || letter == L'B' || letter == L'Y' || letter == L'Z';
}

double Ups_t::Convergence(const Position_t& position, const Datum_t&) const {
    RefuseUtmArea(position.LatRadians());
    return position.Lat() < 0 ? -position.LonDegrees() : position.LonDegrees();
}

std::wstring Ups_t::Write(const FloatPosition_t& place, const Datum_t&) const {
    RefuseUtmArea(place.latitude);
    const Coords_t coords = FromLatLon(place);
    // The parentheses make a string of the blank first. Without them, the letter would be added to
    // a pointer.
    return coords.letter + (L" " + std::to_wstring(coords.easting)) + L" " +
           std::to_wstring(coords.northing);
}

FloatPosition_t Ups_t::Read(const std::wstring& text, const Datum_t&) const {
    impl::Fields_t fields(text);
    const std::wstring letter = fields.Word("IDS_GEO_148");
    if (letter.size() != 1) {
        impl::Refuse("IDS_GEO_183");
    }
    if (!IsPolar(letter.front())) {
        impl::Refuse("IDS_GEO_198");
    }
    const double easting = fields.First();
    const double northing = fields.Second();
    return ToLatLon(letter.front(), easting, northing);
}

}  // namespace geo
