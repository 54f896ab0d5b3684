// What a map view needs to draw maps.
#include <cmath>

#include "GDI/drawing/context.h"
#include "MAP/paints/pen_cache.h"
#include "MAP/symbols/symbol_tables.h"
#include "MAP/types/kinds.h"
#include "MAP/view/resolution.h"
#include "probe/commands.h"
#include "probe/exchange/data_files.h"
#include "probe/graphics/picture_words.h"
#include "probe/maps/filter_names.h"
#include "probe/maps/legend.h"
#include "probe/maps/map_words.h"
#include "probe/maps/painter.h"
#include "probe/widgets/qt_application.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;

// Asks three symbol tables about the same type and subtype, so that their pictures can be compared
// in one line.
void LookupSymbol(const Arguments_t& arguments, Answer_t& answer) {
    const auto type = NumberOf<std::uint16_t>(arguments[0]);
    const auto subtype = NumberOf<std::uint8_t>(arguments[1]);
    answer.Line(NumberWord(map::LookupDefaultSymbolImage(type, subtype)),
                NumberWord(map::LookupNoaaSymbolImage(type, subtype)),
                NumberWord(map::LookupIALASymbolImage(type, subtype)));
}

void LookupPen(const Arguments_t& arguments, Answer_t& answer) {
    const auto type = NumberOf<int>(arguments[0]);
    // Checked before the cache is built, so find only gets types from 0 to cHighestType.
    RequireArguments(type >= 0 && type <= map::PenCache_t::cHighestType);
    const tdb::ProductSelection_t selection;
    const PlainView_t view(RealOf(arguments[1]));
    const map::PenCache_t pens(selection, view, false);
    const gdi::CoreGraphicsPen_t& pen = pens.find(type);
    constexpr double cPrecision = 1000;
    // Rounds to thousandths: 1.23456 becomes 1234.56, then 1235, then 1.235. This keeps the answer
    // short and steady.
    answer.Line(NumberWord(std::round(pen.Width() * cPrecision) / cPrecision),
                HexWord(pen.Color().GetValue(), 8));
}

// Looks up the same pair in three tables, because areas, lines and points have separate kinds.
void LookupKind(const Arguments_t& arguments, Answer_t& answer) {
    const auto type = NumberOf<std::uint16_t>(arguments[0]);
    const auto subtype = NumberOf<std::uint8_t>(arguments[1]);
    answer.Line(NumberWord(map::MapAreas().Lookup(type, subtype)),
                NumberWord(map::MapLines().Lookup(type, subtype)),
                NumberWord(map::MapPoints().Lookup(type, subtype)));
}

void LookupFilter(const Arguments_t& arguments, Answer_t& answer) {
    answer.Line(FilterWords(RowOf(gcFilters, arguments[0]).filter()));
}

void LookupResolution(const Arguments_t& arguments, Answer_t& answer) {
    answer.Line(NumberWord(map::CalculateResolution(RealOf(arguments[0]))));
}

// The count leaves out the name of the lookup itself. The functions index their arguments without
// a check of their own and rely on Lookup having compared the number first.
struct Lookup_t {
    std::string_view name;
    std::size_t argumentCount;
    void (*run)(const Arguments_t& arguments, Answer_t& answer);
};

constexpr Lookup_t cLookups[] = {
    {"symbol", 2, LookupSymbol},
    {"pen", 2, LookupPen},
    {"kind", 2, LookupKind},
    {"filter", 1, LookupFilter},
    {"resolution", 1, LookupResolution},
};

void Lookup(const Arguments_t& arguments, Answer_t& answer) {
    const Lookup_t& lookup = RowOf(cLookups, arguments[0]);
    // One more for the name: `pen TYPE SCALE` comes as three arguments for a count of 2.
    RequireArguments(arguments.size() == lookup.argumentCount + 1);
    // Drops the name, so that each function finds its own first argument at index 0.
    lookup.run({arguments.begin() + 1, arguments.end()}, answer);
}

// Joins the segments of a route into one way, so that it is drawn as a single line. A route
// without any points is left out, and the colour is made opaque.
void AddRoutes(const udb::Database_t& database, MapPainter_t& painter) {
    for (const auto& [key, route] : database.Routes()) {
        geo::Polyline_t way;
        for (const udb::RouteFilteredSegment_t& segment : route.RouteLine()) {
            way += segment.polyline;
        }
        if (!way.empty()) {
            painter.AddWay(way, {udb::ColorValue(route.Color()), gdi::Color_t::cOpaque});
        }
    }
}

void Map(const Arguments_t& arguments, Answer_t& answer) {
    constexpr int cMostPixels = 10000;
    // Takes 1 to 10000 pixels a side, which rules out an empty bitmap and bounds its memory. The
    // result is a double, as the frame's size is made of those.
    const auto pixels = [&](int index) -> double {
        const int count = NumberOf<int>(arguments[index]);
        RequireArguments(0 < count && count <= cMostPixels);
        return count;
    };
    const MapFrame_t frame{PositionOf(arguments[1]), RealOf(arguments[2]), {pixels(3), pixels(4)}};
    // The tile and the data are optional and told apart by position alone, so whoever gives DATA
    // has to give a tile as well, 0 for the default.
    const int tile = arguments.size() > 6 ? NumberOf<int>(arguments[6]) : 0;
    // The tile must be in range before it is cast to the enumeration below.
    RequireArguments(frame.scale > 0 && 0 <= tile &&
                     tile <= static_cast<int>(map::TileType_t::Marine));
    // Comes after the checks of numbers, so that wrong ones are refused before Qt starts, and
    // before the painter is made.
    StartQt();
    MapPainter_t painter(NumberOf<std::uint32_t>(arguments[0]), map::TileType_t{tile}, frame);
    painter.Read();
    if (arguments.size() > 7) {
        // Adds the routes between Read and Draw, as Draw is what puts them into the picture.
        AddRoutes(*DatabaseOf(arguments[7]), painter);
    }
    gdi::Bitmap_t bitmap(frame.size.width, frame.size.height);
    gdi::CoreGraphicsContext_t context(bitmap);
    // Has to precede Draw, since it sets the direction of the axes for all that follows.
    context.NormalizeOrientation();
    const DrawnCounts_t counts = painter.Draw(context);
    // The image is made from the bitmap once the drawing is complete, and the counts are answered
    // only after the picture has been saved.
    SavePicture(gdi::CoreGraphicsImage_t(bitmap), arguments[5], gdi::ImageType_t::Png);
    answer.Line(NumberWord(counts.areas), NumberWord(counts.lines), NumberWord(counts.points),
                NumberWord(counts.labels));
}

void Legend(const Arguments_t& arguments, Answer_t& answer) {
    // Qt is started before the legend is drawn, just as Map does before it makes its painter.
    StartQt();
    SavePicture(MapLegend(), arguments[0], gdi::ImageType_t::Png);
    answer.Ok();
}

// The words after `draw lookup` are told apart by cLookups, so a new lookup needs a row there and
// a mention in the help here.
constexpr Verb_t cVerbs[] = {
    {"draw map", "PRODUCT POS SCALE WIDTH HEIGHT PATH [0/1/2] [DATA]",
     "how many areas, lines, points and labels it drew into the PNG, with POS in the middle and "
     "SCALE semicircles a pixel, as a default, fishing or marine tile; over it the routes of DATA, "
     "a GPX or database file",
     Map},
    {"draw legend", "PATH", "ok; a PNG of all that maps are drawn with", Legend},
    {"draw lookup", "WHAT ARG…",
     "`symbol TYPE SUBTYPE`: its picture by default, and in the symbols of NOAA and of IALA; "
     "`pen TYPE SCALE`: its width, and its colour as AARRGGBB; "
     "`kind TYPE SUBTYPE`: as an area, a line and a point; `filter NAME`; `resolution SCALE`",
     Lookup},
};

}  // namespace

// Hands out a view of the static table, not a copy, so it stays valid while the program runs.
std::span<const Verb_t> DrawingVerbs() {
    return cVerbs;
}

}  // namespace probe
