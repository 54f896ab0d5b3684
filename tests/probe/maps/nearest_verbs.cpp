// Names, points of interest, and what is nearest to a position.
#include <array>
#include <vector>

#include "RTE/snapping/snapping.h"
#include "UNT/core/text/collation.h"
#include "UNT/core/text/encoding.h"
#include "UNT/nearest/address/house_numbers.h"
#include "UNT/nearest/address/nearest_address.h"
#include "UNT/nearest/areas.h"
#include "UNT/nearest/crossings.h"
#include "UNT/nearest/lines/lines.h"
#include "UNT/nearest/measures.h"
#include "UNT/nearest/points.h"
#include "UNT/nearest/road_types.h"
#include "UNT/road/start_info.h"
#include "UNT/tile/details/point_details.h"
#include "UNT/tile/features/features.h"
#include "UNT/tile/names/feature_names.h"
#include "UNT/tile/regions/walk.h"
#include "probe/commands.h"
#include "probe/maps/route_settings.h"
#include "probe/maps/tile_words.h"

namespace probe {
namespace {

using namespace unt;
using Arguments_t = std::vector<std::string>;

// Shared by the searches for lines, areas, crossings and snaps, so that they all measure against
// the same shape of a feature.
constexpr std::uint16_t cWholeShape = shape_mode::gcAllPoints;

// Text straight from the tile is in the tile's own code page and has to be widened with it, or
// letters beyond ASCII would come out wrong.
std::string RawWord(const Tile_t& tile, std::span<const char> text) {
    return TextWord(Widened(TextIn(text), tile.code_page));
}

// The record is passed by value, so a caller's record stays as it is whatever the lookup does with
// its copy.
template <typename Record>
std::string NameWord(Tile_t& tile, Record record, std::uint32_t options = 0) {
    std::array<char, 4096> text{};
    if (!Found(MDB_get_lbl_id_ex(tile, record, text, options), tile.map_id)) {
        return "none";
    }
    // With gcRaw the label is still in the tile's code page; without it the text is read as system
    // text. Mixing up the two would garble the letters beyond ASCII.
    return (options & lbl_option::gcRaw) != 0 ? RawWord(tile, text) : TextWord(SystemTextIn(text));
}

// The label lookup takes records and not bare references, so an empty record is set up around the
// reference first. LineName and PointName do the same for their kinds, with the same signature, so
// that Name can choose among them from a table.
std::string AreaName(Tile_t& tile, std::uint32_t ref, std::uint32_t options) {
    mdb_ual_type_tag area;
    MDB_init_area(area, ref);
    return NameWord(tile, area, options);
}

std::string LineName(Tile_t& tile, std::uint32_t ref, std::uint32_t options) {
    MDB_uline_type line;
    MDB_init_line(line, ref);
    return NameWord(tile, line, options);
}

std::string PointName(Tile_t& tile, std::uint32_t ref, std::uint32_t options) {
    MDB_upnt_type point;
    MDB_init_pnt(point, ref);
    return NameWord(tile, point, options);
}

void Name(const Arguments_t& arguments, Answer_t& answer) {
    constexpr struct {
        const char* name;
        std::string (*read)(Tile_t&, std::uint32_t, std::uint32_t);
    } cKinds[] = {{"area", AreaName}, {"line", LineName}, {"point", PointName}};
    // The words are turned into a reader, a reference and options before the tile is opened. The
    // reference means nothing without its kind: the same number can be a line, an area and a
    // point.
    const auto read = RowOf(cKinds, arguments[1]).read;
    const auto ref = NumberOf<std::uint32_t>(arguments[2]);
    const std::uint32_t options = arguments.size() > 3 ? NumberOf<std::uint32_t>(arguments[3]) : 0;
    Tile_t tile(arguments[0]);
    answer.Line(read(tile, ref, options));
}

void Details(const Arguments_t& arguments, Answer_t& answer) {
    MDB_upnt_type point;
    MDB_init_pnt(point, NumberOf<std::uint32_t>(arguments[1]));
    Tile_t tile(arguments[0]);
    MDB_upinfo_tag_type info;
    // The point has to be loaded first, as its details are read through the record that this
    // fills. If the first call fails, the second is not made.
    if (!Found(MDB_get_pnt(tile, point), tile.map_id) ||
        !Found(MDB_get_pinfo(tile, info, point), tile.map_id)) {
        return answer.Line("none");
    }
    // Street and phone are stored text in the tile's code page, while the formatted phone is
    // handled as system text, hence the two ways of making words.
    const std::pair<const char*, std::string> fields[] = {
        {"name", NameWord(tile, info.name_lbl)},
        {"street", RawWord(tile, info.street_txt)},
        {"city", ReferenceWord(info.city_idx)},
        {"postal code", ReferenceWord(info.zip_idx)},
        {"phone", RawWord(tile, info.phone_txt)},
        {"formatted phone", TextWord(SystemTextIn(info.phone_fmt_txt))},
        {"brand", ReferenceWord(info.brand_id)}};
    for (const auto& [name, value] : fields) {
        // Emptiness is judged on the finished words: a field is left out if it reads like an empty
        // text or like a missing reference. A point with nothing but a name gives a single line.
        if (value != TextWord(L"") && value != ReferenceWord(gcNone)) {
            answer.Line(name, value);
        }
    }
}

// A tile that is ready for a search, from the arguments TILE POS METRES.
struct Around_t : Tile_t {
    // The base opens the tile before the position and the distance are read. The settings below
    // are stored in the tile itself, so each search that is handed this object uses them without
    // being told.
    explicit Around_t(const Arguments_t& arguments)
        : Tile_t(arguments[0]),
          position(scposn_type::cvt(PositionOf(arguments[1]))),
          metres(NumberOf<std::uint32_t>(arguments[2])) {
        cur_lvl = min_lvl;
        line_fltr = RoadFilter();
        // The box takes the distance converted by RadiusOf, while `metres` stays as it was typed
        // because Snap passes it on unconverted.
        MDB_set_srch_bbox(*this, position, RadiusOf(metres), 0);
    }

    bool Finds(unt::Status_t status) const { return Found(status, map_id); }

    scposn_type position;
    std::uint32_t metres;
    // A working record that the searches write to; Areas lends out just its shape. It holds
    // nothing worth keeping between searches.
    MDB_uline_type line;
};

// A number of 0 means that this side of the road has no address.
std::string HouseNumberWord(const MDB_nrst_adr_tag_type& side) {
    std::array<char, gcLabelBufferSize> text{};
    MDB_bld_adr_nmbr_str(text, side.number, side.nmbr_fmt);
    return side.number != 0 ? TextWord(TextIn(text)) : "none";
}

void Lines(const Arguments_t& arguments, Answer_t& answer) {
    // The size of the vector is the limit on the results: the search fills the slots it is given.
    // COUNT is read as 16 bits, so 65535 is the most.
    std::vector<MDB_nrst_linfo_type> lines(NumberOf<std::uint16_t>(arguments[3]));
    Around_t tile(arguments);
    MDB_nrst_adrs_type address;
    // A COUNT of 0 ends here without a search. Nothing found gives an empty answer, not "none" as
    // for a snap or a crossing.
    if (lines.empty() || !tile.Finds(MDB_get_nrst_lines(tile, tile.position, tile.line, cWholeShape,
                                                        lines, &address))) {
        return;
    }
    // A slot with no distance was not filled. With COUNT 3 and one road in reach, two slots go and
    // one line is written.
    std::erase_if(lines, [](const auto& slot) { return slot.dist == gcNone; });
    for (const MDB_nrst_linfo_type& line : lines) {
        answer.Line(NumberWord(line.feature_ref), NameWord(tile, line), NumberWord(line.dist),
                    PositionWord(line.nrst_pnt), NumberWord(line.seg_ndx), NumberWord(line.side),
                    NumberWord(line.one_way));
    }
    // The address belongs to the search as a whole and not to one road, so it comes once, after
    // the roads. One side with a number is enough; the other then reads "none".
    if (const auto& [a, b] = address.side; a.number != 0 || b.number != 0) {
        answer.Line("address", HouseNumberWord(a), HouseNumberWord(b));
    }
}

void Points(const Arguments_t& arguments, Answer_t& answer) {
    std::vector<MDB_nrst_pinfo_type> points(NumberOf<std::uint16_t>(arguments[3]));
    Around_t tile(arguments);
    // The search compares with names as the tile stores them, so the typed text is brought into
    // the tile's code page first.
    const std::string name =
        arguments.size() > 4 ? Narrowed(TextOf(arguments[4]), tile.code_page, gcWholeTexts) : "";
    const MDB_nrst_pnt_input_type input{.kind = PointSearch_t::Name, .pattern = name};
    MDB_upnt_type best;
    // The status does not end the function: the slots tell what was found, and if none is left no
    // line is written. Here an unused slot has reference 0, unlike the roads, which are marked by
    // their distance.
    tile.Finds(MDB_get_nrst_pnts(tile, tile.position, best, points, &input));
    std::erase_if(points, [](const auto& slot) { return slot.pnt_ref == 0; });
    for (const MDB_nrst_pinfo_type& point : points) {
        answer.Line(NumberWord(point.pnt_ref), PointName(tile, point.pnt_ref, 0),
                    NumberWord(point.dist));
    }
}

void Areas(const Arguments_t& arguments, Answer_t& answer) {
    std::vector<std::uint32_t> areas(NumberOf<std::uint16_t>(arguments[3]));
    Around_t tile(arguments);
    // This search returns bare references without distances, so gcByDistance is the one place
    // where nearness enters the answer. Names are looked up afterwards, one by one.
    tile.Finds(MDB_get_nrst_areas(tile, tile.position, tile.line.shape, cWholeShape | gcByDistance,
                                  areas));
    std::erase(areas, gcNone);
    for (const std::uint32_t area : areas) {
        answer.Line(NumberWord(area), AreaName(tile, area, 0));
    }
}

void Crossing(const Arguments_t& arguments, Answer_t& answer) {
    constexpr std::uint16_t cMostRoads = 30;
    Around_t tile(arguments);
    MDB_uline_type other;
    MDB_nrst_xinfo_type crossing;
    // SharedPoints is the mode for roads that have a shape point in common, and cMostRoads limits
    // how many of them the crossing may list. The search needs two line records, hence `other`
    // beside the tile's own.
    if (!tile.Finds(MDB_get_nrst_xlines(tile, tile.position, tile.line, other, cWholeShape,
                                        crossing, cMostRoads, CrossingMode_t::SharedPoints))) {
        return answer.Line("none");
    }
    answer.Line(PositionWord(crossing.xpnt), NumberWord(crossing.dist));
    for (const MDB_nrst_xline_type& road : crossing.lines) {
        answer.Line(NumberWord(road.feature_ref), LineName(tile, road.feature_ref, 0));
    }
}

void Snap(const Arguments_t& arguments, Answer_t& answer) {
    constexpr struct {
        const char* name;
        bool isStart;
    } cEnds[] = {{"start", true}, {"goal", false}};
    const bool isStart = RowOf(cEnds, arguments[3]).isStart;
    MDB_rte_cfg_type cfg;
    // The settings are applied before the search because access to a road is checked against this
    // configuration.
    for (const std::string& setting : std::span(arguments).subspan(4)) {
        ApplyRouteSetting(setting, cfg);
    }
    Around_t tile(arguments);
    // The request points at `cfg`, which must therefore outlive the search. The same spot can give
    // opposite answers as a start and as a goal: on a one-way road a start may allow travel
    // towards node B only, and a goal towards node A only.
    const MDB_rte_start_info_type start{.posn = tile.position,
                                        .max_dist = tile.metres,
                                        .snap_flag = isStart,
                                        .road_only = true,
                                        .check_access = true,
                                        .rte_cfg = &cfg};
    MDB_nrst_linfo_type nearest;
    MDB_rte_goal_type goal;
    if (!tile.Finds(MDB_get_nrst_nodes(tile, start, tile.line, cWholeShape, nearest, goal))) {
        return answer.Line("none");
    }
    answer.Line(PositionWord(goal.posn), NumberWord(goal.net_ofs), ReferenceWord(goal.node_a),
                ReferenceWord(goal.node_b), NumberWord(goal.dist_a), NumberWord(goal.dist_b),
                TruthWord((goal.goal_flags & goal_flag::gcTowardsA) != 0),
                TruthWord((goal.goal_flags & goal_flag::gcTowardsB) != 0));
}

// The second column is also the order of the arguments, counted from 0: in `nearest snap` the word
// start or goal is arguments[3] and the settings begin at 4. Changing a usage text means changing
// the indexes in its function.
constexpr Verb_t cVerbs[] = {
    {"tile name", "TILE KIND REFERENCE [OPTIONS]", "what the feature is called", Name},
    {"tile details", "TILE REFERENCE", "a line each for what the point has: name and value",
     Details},
    {"nearest lines", "TILE POS METRES COUNT",
     "a line a road: reference, name, distance, POS, segment, side, one_way; then the address",
     Lines},
    {"nearest points", "TILE POS METRES COUNT [NAME]", "a line each: reference, name, distance",
     Points},
    {"nearest areas", "TILE POS METRES COUNT", "a line each: reference, name", Areas},
    {"nearest crossing", "TILE POS METRES", "POS and distance; then a line a road: reference, name",
     Crossing},
    {"nearest snap", "TILE POS METRES start/goal SETTING…",
     "POS, link, both nodes, both distances, whether travel towards each is allowed", Snap},
};

}  // namespace

// The table has static storage, so the span stays valid as long as the program runs.
std::span<const Verb_t> NearestVerbs() {
    return cVerbs;
}

}  // namespace probe
