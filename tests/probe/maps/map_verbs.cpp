// The maps of installed products.

#include <cmath>

#include "MPL/factory/link.h"
#include "MPL/factory/map_caching.h"
#include "MPL/factory/mdr_maps.h"
#include "MPL/map/search_criteria.h"
#include "MPL/search/address_searches.h"
#include "MPL/text/generic_labels.h"
#include "MPL/text/label_values.h"
#include "MPL/text/title_case.h"
#include "MPL/zones/time_zone.h"
#include "UNT/core/math/geometry.h"
#include "UNT/nearest/address/nearest_address.h"
#include "UNT/tile/label_options.h"
#include "probe/commands.h"
#include "probe/maps/map_words.h"
#include "probe/maps/tile_words.h"
#include "support/map_writer/products.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;

constexpr auto cMaps = mpl::ContentCategory_t::Maps;
constexpr std::size_t cOpenMaps = 40;
// Labels come in title case, and a feature without one is shown by the generic name of its type.
constexpr std::uint32_t cAsShown = unt::lbl_option::gcTitleCase | unt::lbl_option::gcGenericName;

// Reads a recipe, makes the products in memory and writes their files to the folder. The ids are
// answered last, so they stand for files that are already written.
void Make(const Arguments_t& arguments, Answer_t& answer) {
    const map_writer::Products_t products = map_writer::MakeProducts(FileContent(arguments[0]));
    map_writer::WriteFiles(products.files, NarrowTextOf(arguments[1]));
    for (const std::uint32_t id : products.ids) {
        answer.Line(NumberWord(id));
    }
}

// The place has four forms, tried in this order: the word base, an id after "id:", a plain number
// for a region, and a position, which is known by its comma.
mpl::Map_t MapAt(const std::string& product, const std::string& place) {
    if (place == "base") {
        return FactoryOf(product).BaseMap();
    }
    // Goes by the map index of the whole family, so only the family part of the product's id is
    // used and no factory is needed.
    if (place.starts_with("id:")) {
        return mpl::OpenMdrMap(tdb::FamilyIdOf(NumberOf<std::uint32_t>(product)),
                               NumberOf<std::uint32_t>(TypeAndValue(place).second));
    }
    if (place.find(',') == place.npos) {
        return FactoryOf(product).OpenMap(cMaps, NumberOf<std::uint32_t>(place), {}, {});
    }
    // The position helps to choose the factory as well as the map, which is opened at full
    // resolution.
    const geo::Position_t position = PositionOf(place);
    return FactoryOf(product, position).OpenMapAt(cMaps, position, {}, unt::gcFullResolution);
}

void Open(const Arguments_t& arguments, Answer_t& answer) {
    const mpl::Map_t map = MapAt(arguments[0], arguments[1]);
    // A map that is not open gives the one word "none". Opening can also throw, as for a position
    // outside all regions, and then nothing is answered from here.
    if (!map.IsOpen()) {
        answer.Line("none");
        return;
    }
    answer.Line(NumberWord(map.Id()), TextWord(map.Name()), BoxWord(map.Extents()),
                NumberWord(map.MinResolution()), NumberWord(map.MaxResolution()),
                TruthWord(map.IsRouteable()));
    for (const std::wstring& line : map.Copyrights()) {
        answer.Line(TextWord(line));
    }
}

void ListFeatures(const mpl::Map_t& map, const mpl::Criteria_t& criteria, Answer_t& answer) {
    // Gives all three kinds the same columns. The record is generic because areas and points hold
    // their type themselves, while lines hold it in their shape.
    const auto list = [&](const char* kind, const auto& record, const std::wstring& label,
                          double height, double depth) {
        answer.Line(NumberWord(map.Id()), kind, NumberWord(record.type), NumberWord(record.subtype),
                    TextWord(label), NumberWord(height), NumberWord(depth));
    };
    for (mpl::Area_t& area : map.FindAreas(criteria)) {
        list("area", area, map.GetLabel(area, cAsShown), map.GetAreaHeight(area),
             map.GetAreaDepth(area));
    }
    for (mpl::Line_t& line : map.FindLines(criteria)) {
        // The label is kept because the height and depth of a line are asked for with it: a line
        // labelled 120 can have a height of 36.576 metres, which is 120 feet. Points work the same
        // way, but areas are asked without a label. A value that is missing is NaN.
        const std::wstring label = map.GetLabelAndId(line, cAsShown).first;
        list("line", line.shape, label, map.GetLineHeight(line, label),
             map.GetLineDepth(line, label));
    }
    for (const mpl::Point_t& point : map.FindPoints(criteria)) {
        const std::wstring label = map.GetLabel(point, cAsShown);
        list("point", point, label, map.GetPointHeight(point, label),
             map.GetPointDepth(point, label));
    }
}

void Features(const Arguments_t& arguments, Answer_t& answer) {
    // The criteria take the resolution first and then the box, the other way round than the
    // arguments.
    const mpl::Criteria_t criteria{NumberOf<std::uint8_t>(arguments[2]), BoxOf(arguments[1])};
    const mpl::MapFactory_t factory = FactoryOf(arguments[0]);
    mpl::MapCaching_t cache(factory, cOpenMaps);
    // A box may touch several regions. Each is listed in turn, and the map id in the first column
    // tells them apart.
    for (const std::uint32_t region : factory.FindRegions(criteria.box, cMaps)) {
        // The region in use is a temporary that lives until the end of this statement, so the map
        // stays valid for the whole of ListFeatures.
        ListFeatures(mpl::UseRegion(cache, cMaps, region, criteria.resolution, true).Map(),
                     criteria, answer);
    }
}

void NearestLine(const mpl::Map_t& map, const geo::Position_t& position, Answer_t& answer) {
    unt::MDB_uline_type line;
    unt::MDB_nrst_linfo_type nearest;
    // Without a line nearby nothing is answered, not even an empty row.
    if (!map.GetNrstLines(position, line, nearest, 1)) {
        return;
    }
    const std::string label = TextWord(map.GetLabel(nearest, cAsShown));
    // A line without an offset into the road network has no link to open. Two words take the place
    // of id and size, so that the row keeps its four columns.
    if (nearest.net_ofs == unt::gcNone) {
        answer.Line("line", label, "none", "none");
        return;
    }
    const mpl::MapReference_t reference(map);
    const mpl::Link_t link(reference, nearest.net_ofs, unt::gcFullResolution,
                           mpl::Link_t::AsStored);
    answer.Line("line", label, NumberWord(link.Id()), NumberWord(link.max_size()));
}

// That of the side on which the position lies, or else of the other.
void NearestAddress(const mpl::Map_t& map, const geo::Position_t& position, Answer_t& answer) {
    unt::MDB_uline_type line;
    unt::MDB_nrst_linfo_type nearest;
    unt::MDB_nrst_adrs_type address;
    // The order matters: the address is looked up with the line and the details that the first
    // call fills in.
    if (!map.GetNrstLines(position, line, nearest, 1) ||
        !map.GetNrstAddressInfo(line, nearest, address)) {
        return;
    }
    // Compares the position with a point beside the street on the given side, so the nearer point
    // shows on which side it lies.
    const auto distanceTo = [&](bool isSideB) {
        return unt::MDB_flat_dist(mpl::BesideStreet(address.line_posn, address.heading, isSideB),
                                  scposn_type::cvt(position));
    };
    // A tie counts as the first side, since only a smaller distance picks side B.
    const bool isSideB = distanceTo(true) < distanceTo(false);
    // The side serves as an index, 0 or 1. A house number of 0 means that the side has no address;
    // then the other is taken, and if that has none either, the check below ends the search.
    const auto& side = address.side[address.side[isSideB].number != 0 ? isSideB : !isSideB];
    if (side.number == 0) {
        return;
    }
    std::wstring city, state, postalCode, country;
    map.LocationInfo(side, city, state, postalCode, country);
    // The house number and the label of the street are joined by the map, which is given the
    // format of the number.
    const std::wstring text =
        map.MakeAddress(side.number, side.nmbr_fmt, map.GetLabel(nearest, cAsShown));
    answer.Line("address", TextWord(text), TextWord(city), TextWord(state), TextWord(postalCode),
                TextWord(country));
}

void Near(const Arguments_t& arguments, Answer_t& answer) {
    // The circle is measured in semicircles, so the metres are divided by the length of one and
    // the fraction is cut off.
    constexpr auto cOneKilometre = static_cast<std::uint32_t>(1000 / geo::gcMetersPerSemicircle);
    const geo::Position_t position = PositionOf(arguments[1]);
    const mpl::Map_t map = MapAt(arguments[0], arguments[1]);
    // No call below is handed these criteria. They are tied to the map when they are made, so this
    // block has to stay ahead of the searches.
    mpl::SearchCriteria_t criteria(map);
    criteria.Resolution(unt::gcFullResolution);
    criteria.BoundingCircle({position, cOneKilometre});

    NearestLine(map, position, answer);
    NearestAddress(map, position, answer);
    // Each finding has a row only if there is one, so readers must go by the first word of a row
    // and not by its place.
    if (unt::mdb_ual_type_tag area; map.GetNrstArea(position, area)) {
        answer.Line("area", TextWord(map.GetLabel(area, cAsShown)));
    }
    // Room for a single result, the nearest point.
    mpl::Map_t::PointResults_t best(1);
    if (unt::MDB_upnt_type point; map.GetNrstPoints(position, point, best, {})) {
        answer.Line("point", TextWord(map.GetLabel(point, cAsShown)));
    }
    // NaN means that the map knows no elevation here. Zero is a real answer and is written.
    if (const double metres = map.GetDemElevation(position); !std::isnan(metres)) {
        answer.Line("elevation", NumberWord(metres));
    }
}

void Text(const Arguments_t& arguments, Answer_t& answer) {
    // Pairs each word with the function for its kind, so that the three share one path below.
    constexpr struct {
        const char* name;
        std::string (*label)(std::uint16_t type, std::uint8_t subtype);
    } cKinds[] = {{"area", mpl::mdb_get_generic_area_lbl},
                  {"line", mpl::mdb_get_generic_line_lbl},
                  {"point", mpl::mdb_get_generic_pnt_lbl}};

    // The number of arguments decides first: three ask for a generic label by type and subtype,
    // two for a title or a depth. Any other first word among the two is refused.
    if (arguments.size() == 3) {
        const std::string label =
            RowOf(cKinds, arguments[0])
                .label(NumberOf<std::uint16_t>(arguments[1]), NumberOf<std::uint8_t>(arguments[2]));
        // The label comes as bytes in the encoding of the application. If they can't be decoded,
        // the text is empty and the row is still written.
        answer.Line(TextWord(win::DecodedText(label, win::AppEncoding()).value_or(L"")));
    } else if (arguments[0] == "title") {
        std::wstring text = TextOf(arguments[1]);
        // Changes the text in place.
        mpl::TitleCase(text);
        answer.Line(TextWord(text));
    } else if (arguments[0] == "depth") {
        // Answers in metres: "12.5 FT" gives 3.81. A text that holds no depth gives NaN.
        answer.Line(NumberWord(mpl::GetDepthFromLabel(TextOf(arguments[1]))));
    } else {
        throw WrongArguments_t();
    }
}

void Zone(const Arguments_t& arguments, Answer_t& answer) {
    const geo::Position_t position = PositionOf(arguments[0]);
    const std::time_t time = TimeOf(arguments[1]).Seconds();
    // Start and end begin at zero, which the word below writes as "none" for a zone without known
    // changes.
    int offset = 0, saving = 0;
    std::time_t start = 0, end = 0;
    mpl::TimeZone().GetUtcAndDstInfo(position, time, offset, saving, start, end);
    const auto word = [](std::time_t when) {
        return when == 0 ? "none" : TimeWord(glo::Time_t(when));
    };
    // The last column is asked for on its own, as the saving is listed even when it is not in
    // force. In winter a zone can show 3600 and 3600 with an offset of 3600, in summer with 7200.
    answer.Line(NumberWord(offset), NumberWord(saving), word(start), word(end),
                NumberWord(mpl::TimeZone().OffsetFromUtcInSeconds(position, time)));
}

// Each row holds the words of the verb, its arguments, what it answers and its function. The
// functions read their arguments by position, so a change of order in a row needs the same change
// there.
constexpr Verb_t cVerbs[] = {
    {"map make", "RECIPE FOLDER", "the ids of the products written", Make},
    {"map open", "PRODUCT base/REGION/POS/id:N",
     "map id, name, extents, least and greatest resolution, routable; its copyrights", Open},
    {"map features", "PRODUCT BOX RESOLUTION",
     "map id, kind, type, subtype, label, height and depth of each", Features},
    {"map near", "PRODUCT POS",
     "the line, address, area and point within a kilometre; the elevation", Near},
    {"map text", "title/depth/area/line/point TEXT/TYPE [SUBTYPE]",
     "the title case; metres; the generic label", Text},
    {"map zone", "POS TIME", "offset, saving, its start and end, and the offset in force", Zone},
};

}  // namespace

// The span points to a constant table, so it stays valid for the whole run.
std::span<const Verb_t> MapVerbs() {
    return cVerbs;
}

}  // namespace probe
