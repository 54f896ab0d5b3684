/*
 * Chooses the picture of a point by asking one source after another, from the most specific to the
 * most general. A picture made for the point wins, then the colour of a light, the symbol that the
 * map names, the pictures of certain chart series, and last the default table. A source that knows
 * nothing lets the next one try, so the order of the steps is the order of precedence. Symbol_t
 * runs this once and holds on to the item it finds.
 */
#include "MAP/symbols/symbol.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <iterator>
#include <optional>
#include <variant>

#include "MAP/symbols/symbol_tables.h"
#include "MPL/map/map.h"

namespace map {

namespace {

// By the colour of the light; the first is for one without.
constexpr int cLightImages[] = {gcDotImage, 115, 116, 117, 118, 119, 138, 139, 140};
// The same picture as that of a white light, colour 3.
constexpr int cSectorLightImage = 117;

// Sectors are checked first and hide the colour: colour 1 with sectors gives 117, not 115. Colour
// 0 and colours from 9 up give the dot.
int LightImage(const unt::ClassLight_t& light) {
    if (light.sctr_pos != 0) {
        return cSectorLightImage;
    }
    return light.lt_colour < std::size(cLightImages) ? cLightImages[light.lt_colour] : gcDotImage;
}

// Two series of charts have symbols of their own.
constexpr std::uint16_t cChartSeries[] = {29, 31};

// An empty result leaves the point to the default table.
std::optional<int> ChartSeriesImage(const mpl::Point_t& point) {
    constexpr int cServices = 224, cChartNote = 223, cNote = 271, cPhoto = 233;
    constexpr int cTide = 259, cCurrent = 193;
    // By subtype. Subtype 4 is a current station; 9 is past the end and falls through to the
    // default picture.
    constexpr std::array cStations = {cTide,    cTide, cTide,    cTide,   cCurrent,
                                      cCurrent, cTide, cCurrent, cCurrent};
    constexpr std::uint8_t cNoteSubtype = 3, cPhotoSubtype = 13;
    switch (point.type) {
        case point_type::gcMarineServices:
            return cServices;
        case point_type::gcTideStation:
            if (point.subtype < cStations.size()) {
                return cStations[point.subtype];
            }
            break;
        case point_type::gcChartPoint:
            if (point.subtype == cNoteSubtype) {
                return cNote;
            }
            if (point.subtype == cPhotoSubtype) {
                return cPhoto;
            }
            break;
        case point_type::gcChartNote:
            return cChartNote;
    }
    return std::nullopt;
}

}  // namespace

int LookupSymbolImage(const mpl::Map_t& map, const mpl::Point_t& point, ImageList_t& images) {
    // This comes first because the list may make a picture for this very point, which is why it is
    // passed as mutable.
    if (const auto made = images.DynamicSymbolIndex(map, point); made.IsKnown()) {
        return made.GetValue();
    }
    if (point.type == point_type::gcLight) {
        // A light without its class field goes on to the steps below; one that has it never
        // reaches the symbol named by the map.
        if (const auto* light = std::get_if<unt::ClassLight_t>(&point.aux.values)) {
            return LightImage(*light);
        }
    }
    std::uint32_t localSymbol = 0;
    if (map.GetLocalPointSymbol(point, localSymbol)) {
        // A named symbol may still map to gcNoImage, as number 7 does; the point then keeps the
        // picture it would have had.
        if (const int image = LookupOverrideSymbolImage(localSymbol); image != gcNoImage) {
            return image;
        }
    }
    if (std::ranges::find(cChartSeries, map.Series()) != std::end(cChartSeries)) {
        if (const auto image = ChartSeriesImage(point)) {
            return *image;
        }
    }
    return LookupDefaultSymbolImage(point.type, point.subtype);
}

// The lookup has to run before the item is fetched by its index. Members are initialised in the
// order of their declaration, so mIndex must stay declared before mItem.
Symbol_t::Symbol_t(const mpl::Map_t& map, const mpl::Point_t& point, ImageList_t& images)
    : mIndex(LookupSymbolImage(map, point, images)), mItem(images.ImageItem(mIndex)) {}

}  // namespace map
