/*
 * Writes positions as latitude and longitude, reads them back, and lays out the lines of such a
 * grid over a map box. For text, LatLon_t puts a letter or minus sign first and leaves the size of
 * the angle to the format's Angle; reading goes through impl::ReadLatLon, whatever the format. For
 * grid lines the box is first brought into the datum, lines are placed at multiples of a step in
 * semicircles, and their ends go back to WGS84. Angles are in radians between the methods, and in
 * degrees inside Angle and for the step.
 */
#include "GEO/grids/lat_lon.h"

#include <cmath>
#include <vector>

#include "GEO/box.h"
#include "GEO/grids/fields.h"
#include "GEO/grids/lat_lon_reader.h"
#include "GEO/radians.h"

namespace geo {

namespace {

// Loaded at the first call and never destroyed, so the reference stays valid until the program
// ends.
const std::wstring& DegreeSign() {
    static const auto& sign = *new std::wstring(
        win::ResourceString(L"crl", L"IDS_CRL_DEGREE_SYMBOL", __FILE__, __LINE__));
    return sign;
}

double Floored(double value, int decimals) {
    const double scale = std::pow(10, decimals);
    return std::floor(value * scale) / scale;
}

// From the first number to below the last.
std::vector<Semicircle_t> Multiples(double step, std::int64_t from, std::int64_t to) {
    std::vector<Semicircle_t> multiples;
    // Starts at the first multiple that is not below the start: from -25 with a step of 10, i
    // begins at -2, which gives -20. Multiplying each time keeps rounding errors from adding up.
    // The step must not be 0, which GridLines makes sure of.
    for (double i = std::ceil(from / step); i * step < to; ++i) {
        multiples.push_back(static_cast<Semicircle_t>(i * step));
    }
    return multiples;
}

// The ends are given in the datum.
Polyline_t LineBetween(const Position_t& from, const Position_t& to, const Datum_t& datum) {
    Polyline_t line;
    for (const Position_t& end : {from, to}) {
        FloatPosition_t place = InRadians(end);
        glo::Optional_t<double> noAltitude;
        datum.ConvertToWGS84(place, noAltitude);
        line.push_back(place.RadToSemi());
    }
    return line;
}

}  // namespace

std::wstring LatLon_t::PosToLatDesc(const Position_t& position, const Datum_t& datum) const {
    glo::Optional_t<double> noAltitude;
    return LatToAscii(InDatum(position, noAltitude, datum).latitude);
}

std::wstring LatLon_t::PosToLonDesc(const Position_t& position, const Datum_t& datum) const {
    glo::Optional_t<double> noAltitude;
    return LonToAscii(InDatum(position, noAltitude, datum).longitude);
}

std::wstring LatLon_t::Write(const FloatPosition_t& place, const Datum_t&) const {
    return LatToAscii(place.latitude) + L" " + LonToAscii(place.longitude);
}

FloatPosition_t LatLon_t::Read(const std::wstring& text, const Datum_t&) const {
    const auto [latitude, longitude] = impl::ReadLatLon(text);
    return {Radians(latitude), Radians(longitude)};
}

std::wstring LatLon_t::LatToAscii(double radians) const {
    return Mark(radians, L"N", L"S") + Angle(std::abs(radians) * gcDegreesPerRadian);
}

std::wstring LatLon_t::LonToAscii(double radians) const {
    return Mark(radians, L"E", L"W") + Angle(std::abs(radians) * gcDegreesPerRadian);
}

std::wstring LatLon_t::Mark(double angle, const wchar_t* positive, const wchar_t* negative) const {
    // Zero counts as negative here and is written with S or W; without letters it gets no sign.
    if (HasLetters()) {
        return angle > 0 ? positive : negative;
    }
    return angle < 0 ? L"-" : L"";
}

std::wstring LatLonDegrees_t::Angle(double degrees) const {
    return impl::Fixed(degrees, 5) + DegreeSign();
}

// Half a unit of the last place is added before the degrees are taken, so that no text ever shows
// 60 minutes.
std::wstring LatLonDegMins_t::Angle(double degrees) const {
    // 47.999995° is 59.9997 minutes, which would round to 60.000. With the half unit it passes 48
    // before the whole degrees are taken, and comes out as 48° 00.000'.
    const double rounded = degrees + 0.0005 / 60;
    const double whole = std::floor(rounded);
    return impl::Fixed(whole, 0) + DegreeSign() + L" " +
           impl::Fixed(Floored((rounded - whole) * 60, 3), 3, 6) + L"'";
}

std::wstring LatLonDMS_t::Angle(double degrees) const {
    // Half of the last place is 0.05 seconds here. 47° 59' 59.97" becomes 48° 00' 00.0", since the
    // carry reaches minutes and degrees before either is cut off.
    const double rounded = degrees + 0.05 / 3600;
    const double whole = std::floor(rounded);
    const double minutes = (rounded - whole) * 60;
    const double wholeMinutes = std::floor(minutes);
    return impl::Fixed(whole, 0) + DegreeSign() + L" " + impl::Fixed(wholeMinutes, 0, 2) + L"' " +
           impl::Fixed(Floored((minutes - wholeMinutes) * 60, 1), 1, 4) + L"\"";
}

// From the unit upwards the distance is rounded down to a multiple of it; below, the unit is
// halved until it fits. With a unit of 0.001, 0.0025 gives 0.002 and 0.0003 gives 0.00025. The
// distance must not be negative, as halving never gets below zero.
double LatLon_t::GridLineDegrees(const Semidiff_t& distance) const {
    const double degrees = distance.Semicircles() / gcSemicirclesPerDegree;
    double spacing = GridLineUnit();
    if (degrees >= spacing) {
        return spacing * std::floor(degrees / spacing);
    }
    if (degrees == 0) {
        return 0;
    }
    while (spacing > degrees) {
        spacing /= 2;
    }
    return spacing;
}

GridLines_t LatLon_t::GridLines(const Box_t& shown, const Semidiff_t& spacing,
                                const Datum_t& datum) const {
    const Box_t box = InDatum(shown, datum);
    const double step = GridLineDegrees(spacing) * gcSemicirclesPerDegree;
    GridLines_t lines;
    // A step of 0 means that no lines are wanted, and Multiples would divide by it.
    if (box.empty() || step == 0) {
        return lines;
    }
    const auto addMeridians = [&](std::int64_t from, std::int64_t to) {
        for (const Semicircle_t longitude : Multiples(step, from, to)) {
            const Polyline_t line =
                LineBetween({box.North(), longitude}, {box.South(), longitude}, datum);
            // The ends of the line are in WGS84 by now, and PosToLonDesc brings them back into the
            // datum for the label.
            lines.emplace_back(line, PosToLonDesc(line.front(), datum));
        }
    };
    // Multiples leaves out its end, so one more is needed for a line on the eastern edge itself.
    // The sum is made in 64 bits because it may not fit a semicircle.
    const std::int64_t pastEast = std::int64_t{box.East()} + 1;
    // A box across the 180° meridian has its east below its west, and is covered in two runs, one
    // from each side of that meridian.
    if (box.East() < box.West()) {
        addMeridians(gcMinLon, pastEast);
        addMeridians(box.West(), gcMaxLon);
    } else {
        addMeridians(box.West(), pastEast);
    }
    for (const Semicircle_t latitude : Multiples(step, box.South(), box.North())) {
        const Polyline_t line = LineBetween({latitude, box.West()}, {latitude, box.East()}, datum);
        lines.emplace_back(line, PosToLatDesc(line.front(), datum));
    }
    return lines;
}

const LatLonDegrees_t& LatLonDegrees() {
    static const auto& grid = *new LatLonDegrees_t;
    return grid;
}

const LatLonDegMins_t& LatLonDegMins() {
    static const auto& grid = *new LatLonDegMins_t;
    return grid;
}

const LatLonDMS_t& LatLonDMS() {
    static const auto& grid = *new LatLonDMS_t;
    return grid;
}

}  // namespace geo
