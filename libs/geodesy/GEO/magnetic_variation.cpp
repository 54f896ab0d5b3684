/*
 * Interpolates the magnetic variation between the four corners of a cell of 5 by 5 degrees, first
 * along its two meridians, then between them. The table holds angles in units of which 65536 make
 * a turn, so the corners are brought near the first one before they are averaged.
 */
#include "GEO/magnetic_variation.h"

#include <algorithm>
#include <cmath>

#include "GEO/impl/magnetic_table.h"

namespace geo {

namespace {

constexpr int cFullTurn = 65536;
constexpr double cDegreesPerUnit = 360.0 / cFullTurn;

// Near the poles neighbours lie on both sides of 180°: this takes the shorter way between them.
double Near(double reference, double value) {
    // With reference 32000 and value -32000 the difference of -64000 becomes 1536. The result is
    // 33536, 8.4 degrees further on instead of almost a turn back.
    return reference + std::remainder(value - reference, cFullTurn);
}

}  // namespace

double AutoMagVar(const Position_t& position) {
    constexpr int cColumns = std::size(impl::gMagVarTable[0]);
    constexpr int cLastRow = std::size(impl::gMagVarTable) - 1;
    const double northing = (position.LatDegrees() + 90) / 5;
    const double easting = (position.LonDegrees() + 180) / 5;
    const int row = static_cast<int>(northing);
    const int nextRow = std::min(row + 1, cLastRow);  // the north pole has none behind it
    const int column = static_cast<int>(easting);
    const double first = impl::gMagVarTable[row][column];
    const auto between = [&](int meridian) {
        const double south = Near(first, impl::gMagVarTable[row][meridian % cColumns]);
        const double north = Near(first, impl::gMagVarTable[nextRow][meridian % cColumns]);
        return south + (north - south) * (northing - row);
    };
    const double west = between(column);
    const double value = west + (between(column + 1) - west) * (easting - column);
    // Folds the result into half a turn on either side of 0: 33536 becomes -32000.
    return Near(0, value) * cDegreesPerUnit;
}

glo::Time_t MagVarDate() {
    return {2010, 1, 1};
}

}  // namespace geo
