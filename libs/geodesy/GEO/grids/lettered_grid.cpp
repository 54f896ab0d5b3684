/*
 * Writes a position as two letters and the metres within a square of 100 km, and reads that form
 * back. The projection supplies metres from the grid's origin; Write splits them into large
 * square, square and remainder, and Read adds the same three parts up again. The derived grids say
 * which large squares exist, through LargeSquare for writing and Corner for reading, and these two
 * must stay each other's inverse. A place outside the grid throws OutOfRange_t when written, while
 * unknown letters are refused as bad input.
 */
#include "GEO/grids/lettered_grid.h"

#include <algorithm>
#include <cmath>
#include <string_view>

#include "GEO/grids/fields.h"
#include "GEO/grids/square_letters.h"

namespace geo {

namespace {

constexpr int cSquare = 100000;  // metres
constexpr int cLargeSquare = 5 * cSquare;
constexpr int cMetreDigits = 5;

// Of the last field; 0 when it has a decimal point.
int DigitsOfWhole(const impl::Fields_t& fields) {
    const bool isWhole = fields.Taken().find_first_of(L".eE") == std::wstring_view::npos;
    return isWhole ? fields.WholeDigits() : 0;
}

// How many metres the last digit of both stands for. As in "TQ 388 773", fewer than five digits
// name a larger square by its south-west corner.
double Unit(int eastingDigits, int northingDigits) {
    // A decimal point or an exponent in either number means plain metres, whatever the count of
    // digits in the other.
    if (eastingDigits == 0 || northingDigits == 0) {
        return 1;
    }
    if (eastingDigits != northingDigits) {
        impl::Refuse("IDS_GEO_176");
    }
    // Three digits, as in "388 773", count in steps of 10^(5-3) = 100 metres. Five digits or more
    // are metres.
    return std::pow(10, std::max(0, cMetreDigits - eastingDigits));
}

}  // namespace

double LetteredGrid_t::Convergence(const Position_t& position, const Datum_t& datum) const {
    return mProjection.Convergence(position, datum);
}

std::wstring LetteredGrid_t::Write(const FloatPosition_t& place, const Datum_t& datum) const {
    const auto coords = mProjection.FromLatLon(place, datum.spheroid);
    // Must come before the divisions, which cut towards zero: -1 / 100000 is 0, and a place west
    // of the grid would get the letter of its first square.
    impl::RequireNotNegative(coords);
    const auto& [easting, northing] = coords;
    // Easting 538888 and northing 177326 give T, then Q, and leave 38888 and 77326 for the digits.
    return std::wstring{LargeSquare(coords),
                        impl::SquareLetter({easting / cSquare, northing / cSquare})} +
           L" " + impl::Fixed(easting % cSquare, 0, 5) + L" " +
           impl::Fixed(northing % cSquare, 0, 5);
}

FloatPosition_t LetteredGrid_t::Read(const std::wstring& text, const Datum_t& datum) const {
    impl::Fields_t fields(text);
    const std::wstring letters = fields.Word("IDS_GEO_148");
    if (letters.size() != 2) {
        impl::Refuse("IDS_GEO_149");
    }
    const auto corner = Corner(letters[0]);
    const double easting = fields.First();
    // Asked before the northing is read, because the fields only tell about the last one taken.
    const int eastingDigits = DigitsOfWhole(fields);
    const double northing = fields.Second();
    const int northingDigits = DigitsOfWhole(fields);
    // Compared as typed, before the unit is applied: "388" passes here and becomes 38800 below.
    if (easting >= cSquare) {
        impl::Refuse("IDS_GEO_154");
    }
    if (northing >= cSquare) {
        impl::Refuse("IDS_GEO_155");
    }
    const auto square = impl::FindSquare(letters[1]);
    if (!square) {
        impl::Refuse("IDS_GEO_157");
    }
    const double unit = Unit(eastingDigits, northingDigits);
    return mProjection.ToLatLon(datum.spheroid,
                                easting * unit + corner.easting + square->column * cSquare,
                                northing * unit + corner.northing + square->row * cSquare);
}

// The large squares of Britain are S and T, N and O, H and J, from south to north: the grid of them
// begins two squares further west and one further south.
wchar_t BritNational_t::LargeSquare(const Zoneless_t::Coords_t& coords) const {
    // Two large squares wide and three high, so 1000 km by 1500 km. Negative values have been
    // ruled out by Write.
    if (coords.easting >= 2 * cLargeSquare || coords.northing >= 3 * cLargeSquare) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
    return impl::SquareLetter(
        {coords.easting / cLargeSquare + 2, coords.northing / cLargeSquare + 1});
}

Zoneless_t::Coords_t BritNational_t::Corner(wchar_t largeSquare) const {
    const auto square = impl::FindSquare(largeSquare);
    // Undoes the shift of LargeSquare: T is column 3, row 1 among the letters, and its corner is
    // at 500000, 0. What is not a square letter becomes -1 and falls to the check below.
    const int column = square ? square->column - 2 : -1;
    const int row = square ? square->row - 1 : -1;
    if (column < 0 || column > 1 || row < 0 || row > 2) {
        impl::Refuse("IDS_GEO_185");
    }
    return {column * cLargeSquare, row * cLargeSquare};
}

wchar_t IrishTransMerc_t::LargeSquare(const Zoneless_t::Coords_t& coords) const {
    if (coords.easting >= cLargeSquare || coords.northing >= cLargeSquare) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
    return L'I';
}

Zoneless_t::Coords_t IrishTransMerc_t::Corner(wchar_t largeSquare) const {
    if (largeSquare != L'I') {
        impl::Refuse("IDS_GEO_159");
    }
    return {0, 0};
}

}  // namespace geo
