/*
 * Turns a colour number into a colour by its place in a fixed table.
 */
#include "MAP/colors/colors.h"

#include <array>

#include "base/except.h"

namespace map {

gdi::Color_t LookupColor(unsigned char index) {
    // The order is the numbering, 0 to 20, so entries must not be moved. A 22nd entry would not
    // compile unless gcHighestColorIndex grew.
    static constexpr std::array<gdi::Color_t, gcHighestColorIndex + 1> cPalette = {
        gcMarineMapGrey,
        gcMarineMapBlue,
        gcMarineMapGreen,
        gcMarineMapLighterBlue,
        gcMarineMapRed,
        gcMarineMapMagenta,
        gcMarineMapYellow,
        gcMarineMapOrange,
        gcBlack,
        gcMarineMapLightBlue,
        gcMarineMapDarkBrown,
        gcMarineMapLightestBlue,
        gcMarineMapLightGreen,
        gcMarineMapLightMagenta,
        gcMarineMapLightBrown,
        gcWhite,
        gcBlack,
        gcBlue,
        gcBlue,
        gcBlue,
        gcWhite,
    };
    // Stops numbers from 21 up before they read past the table.
    base::Assert(index < cPalette.size());
    return cPalette[index];
}

}  // namespace map
