#pragma once

#include "base/optional.h"

// Numbers that unit conversions and geodesy share.
namespace base::math {

inline constexpr double gcPi = 3.141592653589793;
inline constexpr double gcTwoPi = 6.283185307179586;
inline constexpr double gcDegreesPerRadian = 57.29577951308232;
inline constexpr double gcRadiansPerDegree = 0.017453292519943295;

inline constexpr double gcMetersPerFoot = 0.3048;
inline constexpr double gcFeetPerMile = 5280;
inline constexpr double gcMetersPerMile = 1609.344;
inline constexpr double gcMetersPerKnot = 1852;  // a nautical mile
inline constexpr double gcFeetPerFathom = 6;
inline constexpr double gcSquareFeetPerAcre = 43560;
inline constexpr double gcSquareMetersPerAcre = 4046.8564224;
inline constexpr double gcSquareMetersPerHectare = 10000;
inline constexpr double gcLitersPerGallon = 3.785411784;  // of the United States
inline constexpr double gcLitersPerImperialGallon = 4.54609;
inline constexpr double gcKilogramsPerPound = 0.45359237;
inline constexpr double gcGravityMetersPerSecondSquared = 9.80665;

inline constexpr double gcDegreesCPerDegreeF = 0.5555555555555556;
inline constexpr double gcDegreeConversionOffset = 32;  // 0 °C in °F

// The constants for pressure are pascals per unit, despite their names.
inline constexpr double gcMilBarsPerPascal = 100;
inline constexpr double gcBarsPerPascal = 100000;
inline constexpr double gcATMsPerPascal = 101325.335386;
inline constexpr double gcPSIsPerPascal = 6894.649752;
inline constexpr double gcMillimetersHGPerPascal = 133.322387415;
inline constexpr double gcInchesHGPerPascal = 3386.38866667;

// Clamps the value to the bounds that are given. The minimum is tested first.
double AdjustToRange(double value, const containers::optional<double>& minimum,
                     const containers::optional<double>& maximum);

}  // namespace base::math
