/*
 * Turns the type and subtype of a map feature into the numbers of brushes, pens and fonts and the
 * colours of texts. Areas, lines and points are first looked up in the lists of map kinds; the
 * kind then picks a row of a constant table here or, for points, a range. Areas of depth skip that
 * lookup where their subtype has a row of its own. The tables never change, so the functions share
 * no state and can be called in any order.
 */
#include "probe/maps/looks.h"

#include <cstdint>
#include <iterator>

#include "MAP/types/filters.h"
#include "MAP/types/kinds.h"

namespace probe {

namespace {

// The enum is unscoped so that its names can stand among bare numbers in the tables below. None
// has the value of gcNoPaint, which callers compare with to leave an area out.
enum Brush_t : std::uint8_t {
    None = 0,
    Built = 87,
    Chart = 50,
    ChartLand = 46,
    ChartTown = 47,
    Ground = 32,
    Park = 7,
    River = 23,
    Runway = 29,
    Town = 6,
    Woods = 4,
};

// By the kinds of map::MapAreas(). The comments count.
constexpr std::uint8_t cBrushes[] = {
    // 0
    None, Town, Built, None, Runway, Park, Park, Park, Park, Park,
    // 10
    Park, Park, Park, Park, Park, Built, River, River, River, River,
    // 20
    River, River, River, River, River, River, River, None, Ground, 31,
    // 30: what grows, or lies bare
    14, 16, 15, Woods, 5, 3, 2, 17, 18, 19,
    // 40
    20, 21, 22, None, Ground, Chart, 52, 26, 28, Chart,
    // 50: airports
    Runway, None, None, None, None, Runway, Runway, Built, Runway, Runway,
    // 60
    Runway, Runway, Runway, Runway, Runway, River, None, None};
// One entry for each kind, with Unlisted as the last at index 67, so that the lookup in BrushOf
// needs no check of its range. This catches a missing or extra entry, but not two in the wrong
// order.
static_assert(std::size(cBrushes) == map::MapAreas_t::Unlisted + 1);

// Areas of depth by subtype: those of lakes, and from 8 on those of the sea, the shallowest first.
constexpr std::uint16_t cDepthArea = 0x83;
// Subtype 2 gives brush 40, 8 gives 39 and 9 gives 34. The last row is that of subtype 16.
constexpr std::uint8_t cDepthBrushes[] = {44, 39, 40, 41, 42, 43, 44,    44,   39,
                                          34, 35, 36, 37, 38, 38, Chart, Chart};

constexpr gdi::Color_t cWaterText = map::gcDarkBlue;
constexpr gdi::Color_t cParkText = map::gcDarkGreen;

constexpr LineLook_t Road(int fill, int outline = gcNoPaint) {
    return {fill, outline, map::gcBlack};
}
constexpr LineLook_t Water(int pen) {
    return {pen, gcNoPaint, cWaterText};
}
constexpr LineLook_t Height(int pen) {
    return {pen, gcNoPaint, map::gcBrown};
}

// Serves as row 0 and for kinds without a look of their own, inside the table and past its end.
constexpr LineLook_t cUnknownLine{36};
constexpr LineLook_t cStreet = Road(11, 12);
constexpr LineLook_t cMainStreet = Road(16, 20);
constexpr LineLook_t cBorder{35};
constexpr LineLook_t cStream = Water(2);
constexpr LineLook_t cChartLine{52};

// By the kinds of map::MapLines(), up to the last that has a look of its own.
constexpr LineLook_t cLines[] = {
    // 0
    cUnknownLine,
    Road(25, 26),  // the largest roads first
    Road(27, 28),
    Road(19, 20),
    cMainStreet,
    cMainStreet,
    cStreet,
    Road(13),
    cStreet,
    Road(7, 14),  // unpaved
    // 10
    cMainStreet,
    cStreet,
    cStreet,
    {21},       // railways
    Water(38),  // shores
    {30},       // trails
    cStream,
    {},
    Water(41),  // ferries
    cBorder,
    // 20
    cBorder,
    cBorder,
    Water(64),  // the middle of rivers
    Height(5),
    Height(18),
    Height(24),
    Water(64),  // depths
    Water(64),
    Water(49),
    Water(41),
    // 30: runways and what is painted on them
    {29},
    {74},
    {74},
    {74},
    {74},
    {74},
    {74},
    cUnknownLine,
    cUnknownLine,
    cChartLine,
    // 40
    {42},
    Water(49),  // depths on charts
    {59},
    {72},
    cChartLine,
    {47},
};

constexpr int cLargeFont = 6;
constexpr int cTownFont = 4;
constexpr int cUsualFont = 5;
constexpr int cSmallFont = 2;

template <typename Feature>
bool Has(const mpl::Filter_t& filter, const Feature& feature) {
    return filter.has(feature.type, feature.subtype);
}

}  // namespace

// Must agree with BrushOf, which gives land the brush ChartLand on the tiles that have Chart as
// their ground here.
int GroundBrush(map::TileType_t tile) {
    return tile == map::TileType_t::Default ? Ground : Chart;
}

int BrushOf(const mpl::Area_t& area, map::TileType_t tile) {
    // Depth comes first, so these areas look the same on every kind of tile. Subtype 17 and above
    // have no row and go on to the general lookup.
    if (area.type == cDepthArea && area.subtype < std::size(cDepthBrushes)) {
        return cDepthBrushes[area.subtype];
    }
    const int brush = cBrushes[map::MapAreas().Lookup(area.type, area.subtype)];
    if (tile == map::TileType_t::Default) {
        return brush;
    }
    // Compares brushes and not kinds, so kinds 28 and 44, which share Ground, both turn from 32
    // into 46. Towns turn from 6 into 47, and other brushes stay as they are.
    return brush == Ground ? ChartLand : brush == Town ? ChartTown : brush;
}

// The reference is to a constant of this file and stays valid for the whole run. The table ends
// with kind 45, so kind 46 gets pen 36 of cUnknownLine.
const LineLook_t& LookOf(const mpl::Line_t& line) {
    const int kind = map::MapLines().Lookup(line.shape.type, line.shape.subtype);
    return kind < std::ssize(cLines) ? cLines[kind] : cUnknownLine;
}

TextLook_t TextOf(const mpl::Area_t& area) {
    // The first filter that matches wins, so an area that counts as both water and park is
    // labelled as water.
    return {cUsualFont, Has(map::WaterAreaFilter(), area)   ? cWaterText
                        : Has(map::ParkAreaFilter(), area)  ? cParkText
                        : Has(map::WoodsAreaFilter(), area) ? cParkText
                                                            : map::gcDarkGray};
}

TextLook_t TextOf(const mpl::Line_t& line) {
    return {Has(map::RoadFilter(), line.shape) ? cUsualFont : cSmallFont, LookOf(line).text};
}

TextLook_t TextOf(const mpl::Point_t& point) {
    constexpr int cFirstTown = 1, cFirstSmallTown = 6, cLastTown = 13;
    const int kind = map::MapPoints().Lookup(point.type, point.subtype);
    // Kinds 1 to 5 get font 6, kinds 6 to 13 get font 4, and other points the small grey one.
    if (cFirstTown <= kind && kind <= cLastTown) {
        return {kind < cFirstSmallTown ? cLargeFont : cTownFont, map::gcBlack};
    }
    return {cSmallFont, map::gcDarkGray};
}

TextLook_t TextOnShields() {
    return {cSmallFont, map::gcBlack};
}

}  // namespace probe
