#pragma once

#include <cstdint>
#include <string_view>

// Heights and depths that a map stores as text, or in a unit of its own. NaN stands for no value.
namespace mpl {

// The number that the text begins with, after white space: "12.5 FT". Whatever the locale, its
// fraction follows a point.
double LeadingNumber(std::wstring_view text);

// The number that the label begins with, taken as feet, in metres.
double GetDepthFromLabel(std::wstring_view label);
double GetElevationFromLabel(std::wstring_view label);

namespace mdb_unit {
enum : std::uint8_t { Feet, TenthsOfAFoot, Metres, TenthsOfAMetre, Fathoms };
}

// NaN for an unknown unit, which a damaged map can hold.
double MdbUnitsToMeters(double value, std::uint8_t unit);

}  // namespace mpl
