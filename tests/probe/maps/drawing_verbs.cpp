// What a map view needs to draw maps.
#include <cmath>

#include "MAP/paints/pen_cache.h"
#include "MAP/symbols/symbol_tables.h"
#include "MAP/types/kinds.h"
#include "MAP/view/resolution.h"
#include "probe/commands.h"
#include "probe/graphics/picture_words.h"
#include "probe/maps/filter_names.h"
#include "probe/maps/legend.h"
#include "probe/maps/map_words.h"
#include "probe/maps/plain_view.h"
#include "probe/widgets/qt_application.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;

void LookupSymbol(const Arguments_t& arguments, Answer_t& answer) {
    const auto type = NumberOf<std::uint16_t>(arguments[0]);
    const auto subtype = NumberOf<std::uint8_t>(arguments[1]);
    answer.Line(NumberWord(map::LookupDefaultSymbolImage(type, subtype)),
                NumberWord(map::LookupNoaaSymbolImage(type, subtype)),
                NumberWord(map::LookupIALASymbolImage(type, subtype)));
}

void LookupPen(const Arguments_t& arguments, Answer_t& answer) {
    const auto type = NumberOf<int>(arguments[0]);
    RequireArguments(type >= 0 && type <= map::PenCache_t::cHighestType);
    const tdb::ProductSelection_t selection;
    const PlainView_t view(RealOf(arguments[1]));
    const map::PenCache_t pens(selection, view, false);
    const gdi::CoreGraphicsPen_t& pen = pens.find(type);
    constexpr double cPrecision = 1000;
    answer.Line(NumberWord(std::round(pen.Width() * cPrecision) / cPrecision),
                HexWord(pen.Color().GetValue(), 8));
}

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
    RequireArguments(arguments.size() == lookup.argumentCount + 1);
    lookup.run({arguments.begin() + 1, arguments.end()}, answer);
}

void Legend(const Arguments_t& arguments, Answer_t& answer) {
    StartQt();
    SavePicture(MapLegend(), arguments[0], gdi::ImageType_t::Png);
    answer.Ok();
}

constexpr Verb_t cVerbs[] = {
    {"draw legend", "PATH", "ok; a PNG of all that maps are drawn with", Legend},
    {"draw lookup", "WHAT ARG…",
     "`symbol TYPE SUBTYPE`: its picture by default, and in the symbols of NOAA and of IALA; "
     "`pen TYPE SCALE`: its width, and its colour as AARRGGBB; "
     "`kind TYPE SUBTYPE`: as an area, a line and a point; `filter NAME`; `resolution SCALE`",
     Lookup},
};

}  // namespace

std::span<const Verb_t> DrawingVerbs() {
    return cVerbs;
}

}  // namespace probe
