// Map tiles, through the engine alone.
#include <array>
#include <filesystem>
#include <utility>

#include "GEO/box.h"
#include "MPL/exception.h"
#include "UNT/core/text/collation.h"
#include "UNT/core/text/encoding.h"
#include "UNT/core/text/sort_table.h"
#include "UNT/side/marine/lights.h"
#include "UNT/side/marine/navaids.h"
#include "UNT/tile/features/features.h"
#include "UNT/tile/labels.h"
#include "UNT/tile/opening/map_info.h"
#include "UNT/tile/opening/open.h"
#include "UNT/tile/regions/walk.h"
#include "probe/commands.h"
#include "probe/maps/tile_words.h"
#include "support/folder_host.h"
#include "support/map_writer/map_writer.h"

namespace probe {
namespace {

using namespace unt;
using Arguments_t = std::vector<std::string>;
using Fields_t = std::vector<std::string>;
namespace fs = std::filesystem;

// The area and line getters below get this mode, because FieldsOf prints each position that
// shape.points holds and a shape cut short would give a shorter line.
constexpr std::uint16_t cWholeShape = shape_mode::gcAllPoints;

// Ties the word for a kind on the command line to the engine's kind and, through a pointer to
// member, to the filter in the tile's search fields that applies to it. The order of the rows is
// also the order in which Features lists the kinds when none is asked for.
constexpr struct {
    const char* name;
    FeatureKind_t kind;
    mpl::Filter_t SearchFields_t::*filter;
} cKinds[] = {{"area", FeatureKind_t::Area, &SearchFields_t::area_fltr},
              {"line", FeatureKind_t::Line, &SearchFields_t::line_fltr},
              {"point", FeatureKind_t::Point, &SearchFields_t::pnt_fltr}};

Fields_t FieldsOf(const char* kind, const mdb_ual_type_tag& shape, std::uint32_t link) {
    Fields_t fields{kind,
                    NumberWord(shape.feature_ref),
                    NumberWord(shape.type),
                    NumberWord(shape.subtype),
                    ReferenceWord(shape.label_ref),
                    ReferenceWord(link)};
    for (const scposn_type& position : shape.points) {
        fields.push_back(PositionWord(position));
    }
    return fields;
}

// An area has no link to show, so gcNone fills that column with "none" and keeps the positions in
// the same place as for a line.
Fields_t FieldsOf(const mdb_ual_type_tag& area) {
    return FieldsOf("area", area, gcNone);
}

// The geometry and type of a line sit in its shape, the same type an area uses, so only the link
// has to be taken from the line itself.
Fields_t FieldsOf(const MDB_uline_type& line) {
    return FieldsOf("line", line.shape, line.net_ofs);
}

// A point has no shape and exactly one position, so the list is written out here, in the column
// order of the other kinds. Its poi_ref stands where a line has its link.
Fields_t FieldsOf(const MDB_upnt_type& point) {
    return {"point",
            NumberWord(point.feature_ref),
            NumberWord(point.type),
            NumberWord(point.subtype),
            ReferenceWord(point.label_ref),
            ReferenceWord(point.poi_ref),
            PositionWord(point.posn)};
}

// WriteFiles returns the files and fills ids through the pointer, so ids may only be read after
// that call. Output follows the same order: first the files, then the named items. A recipe that
// names nothing gives file lines alone.
void Make(const Arguments_t& arguments, Answer_t& answer) {
    const std::string recipe = FileContent(arguments[0]);
    map_writer::Ids_t ids;
    for (const auto& [name, bytes] :
         map_writer::WriteFiles(recipe, NarrowTextOf(arguments[1]), &ids)) {
        answer.Line(TextWord(name));
    }
    // Pointers to members let a single loop walk the six name lists of a file. The words here are
    // what is printed, and their order is the order of the lines within each file.
    constexpr std::pair<const char*, map_writer::TileIds_t::Named_t map_writer::TileIds_t::*>
        cKindsOfIds[] = {{"node", &map_writer::TileIds_t::nodes},
                         {"link", &map_writer::TileIds_t::links},
                         {"point", &map_writer::TileIds_t::points},
                         {"stop", &map_writer::TileIds_t::stops},
                         {"service", &map_writer::TileIds_t::services},
                         {"strand", &map_writer::TileIds_t::strands}};
    for (const auto& [file, all] : ids) {
        for (const auto& [kind, member] : cKindsOfIds) {
            for (const auto& [name, id] : all.*member) {
                answer.Line(kind, TextWord(file), TextWord(name), NumberWord(id));
            }
        }
    }
}

// Opening the tile comes first, and the header is then read into info. Most answers come from
// info, but the code page is the one the open tile carries.
void Info(const Arguments_t& arguments, Answer_t& answer) {
    Tile_t tile(arguments[0]);
    MDB_map_info_tag_type info;
    mpl::MdbAssert(MDB_get_map_info(tile, info), __FILE__, __LINE__, mpl::MdbStrictCodes,
                   tile.map_id);
    Fields_t resolutions{"resolutions"};
    // Only the first rsltn_cnt entries of rsltn count, so the span is cut to that length before
    // the loop.
    for (const std::uint8_t bits : std::span(info.rsltn).first(info.rsltn_cnt)) {
        resolutions.push_back(NumberWord(bits));
    }
    answer.Line("id", NumberWord(info.map_id));
    // The north-east corner comes before the south-west one, and a comma joins them into one word.
    // That is the order in which the BOX argument of the features verb is written, so the word can
    // be fed back to it.
    answer.Line("box", PositionWord(info.bbox.NE()) + "," + PositionWord(info.bbox.SW()));
    answer.Line(resolutions);
    answer.Line("code page", NumberWord(tile.code_page));
    answer.Line("family", NumberWord(info.map_family));
    answer.Line("date", NumberWord(info.date_code));
    answer.Line("flags", NumberWord(info.info_flags));
}

// Runs a pair of first and next getters to the end. Both must have the same function type, since
// step starts as one and becomes the other. The mode pack is either cWholeShape or empty, which
// lets getters with and without that parameter share the loop. The final nullptr declines the
// class details that Feature asks for.
template <typename Feature, typename Step, typename... Mode>
void List(Tile_t& tile, Answer_t& answer, Step first, Step next, Mode... mode) {
    // Declared outside the loop because every step gets the same object again, with the previous
    // feature still in it.
    Feature feature;
    // NotFound ends the list quietly, while an error status leaves as an exception that names the
    // map.
    for (Step step = first; Found(step(tile, feature, mode..., nullptr), tile.map_id);
         step = next) {
        answer.Line(FieldsOf(feature));
    }
}

// The feature type and the getter pair have to match, so they are chosen together here. Point is
// the remaining case, and its getters take no mode.
void ListKind(Tile_t& tile, FeatureKind_t kind, Answer_t& answer) {
    if (kind == FeatureKind_t::Area) {
        List<mdb_ual_type_tag>(tile, answer, MDB_get_1st_area, MDB_get_nxt_area, cWholeShape);
    } else if (kind == FeatureKind_t::Line) {
        List<MDB_uline_type>(tile, answer, MDB_get_1st_line, MDB_get_nxt_line, cWholeShape);
    } else {
        List<MDB_upnt_type>(tile, answer, MDB_get_1st_pnt, MDB_get_nxt_pnt);
    }
}

// Resolution, box and filter are state of the tile that the search reads, so all of them are set
// before ListKind runs. Each optional argument depends on those before it: a kind can only follow
// a box, and types can only follow a kind.
void Features(const Arguments_t& arguments, Answer_t& answer) {
    Tile_t tile(arguments[0]);
    MDB_set_rsltn(tile, NumberOf<std::uint8_t>(arguments[1]), 0);
    if (arguments.size() > 2) {
        const geo::Box_t box = BoxOf(arguments[2]);
        // A box that is empty is not converted; the search gets the engine's own MDB_invalid_bbox
        // in its place.
        tile.srch_bbox = box.empty() ? MDB_invalid_bbox : MDB_bbox_type::cvt(box);
    }
    // Without a kind there can be no types either, so the filters stay as the tile opened with
    // them and all three kinds are listed.
    if (arguments.size() <= 3) {
        for (const auto& row : cKinds) {
            ListKind(tile, row.kind, answer);
        }
        return;
    }
    // From here on only the row's own kind is listed, so only its filter needs setting.
    const auto& row = RowOf(cKinds, arguments[3]);
    mpl::Filter_t& filter = tile.*row.filter;
    filter.make_inclusive();
    // The types start at the fifth argument. With exactly four arguments the span is empty and
    // nothing is inserted. For "point 42 43", points of type 42 pass and one of type 4 is left
    // out.
    for (const std::string& type : std::span(arguments).subspan(4)) {
        filter.insert(NumberOf<std::uint16_t>(type));
    }
    ListKind(tile, row.kind, answer);
}

using Named_t = std::vector<std::pair<const char*, std::uint32_t>>;

// A visitor for the variant in the class details, with one overload for each alternative. It turns
// each into pairs of name and number, so AnswerFeature can print them all with one loop. An
// alternative that no overload accepts stops the build at std::visit.
struct NameClassValues_t {
    // A feature without class values gives an empty list, and so no lines.
    Named_t operator()(std::monostate) const { return {}; }
    Named_t operator()(const ClassNumber_t& v) const { return {{"value", v.value}}; }
    Named_t operator()(const ClassLabel_t& v) const {
        return {{"label_ref", v.label_ref}, {"lead_pos", v.lead_pos}};
    }
    Named_t operator()(const ClassPointPhoto_t& v) const {
        return {{"bit0", v.bit0},           {"bit1", v.bit1},           {"photo_ndx", v.photo_ndx},
                {"high_byte", v.high_byte}, {"next_byte", v.next_byte}, {"end_pos", v.end_pos}};
    }
    // The number of words is not fixed, so each becomes a pair of its own under the repeated name
    // "words". Named_t is a vector rather than a map, which keeps such duplicates and their order.
    Named_t operator()(const ClassAreaPhoto_t& v) const {
        Named_t named{{"code1", v.code1}, {"code2", v.code2}, {"photo_ndx", v.photo_ndx}};
        for (const std::uint32_t word : v.words) {
            named.emplace_back("words", word);
        }
        return named;
    }
    Named_t operator()(const ClassRegion_t& v) const {
        return {{"a", v.a},   {"b", v.b},   {"c1", v.c1}, {"d1", v.d1}, {"e1", v.e1},
                {"c2", v.c2}, {"d2", v.d2}, {"e2", v.e2}, {"f", v.f},   {"g", v.g}};
    }
    Named_t operator()(const ClassDepth_t& v) const {
        return {{"dh_unit", v.dh_unit},
                {"dh_value", v.dh_value},
                {"dh_value2", v.dh_value2},
                {"dh_flags", v.dh_flags}};
    }
    Named_t operator()(const ClassColourAndStyle_t& v) const {
        return {{"cl_colour", v.cl_colour}, {"cl_style", v.cl_style}, {"cl_extra", v.cl_extra}};
    }
    Named_t operator()(const ClassDanger_t& v) const {
        return {{"id_a", v.id_a},
                {"id_b", v.id_b},
                {"id_c", v.id_c},
                {"id_value", v.id_value},
                {"id_d", v.id_d}};
    }
    Named_t operator()(const ClassChartId_t& v) const { return {{"chart_id", v.chart_id}}; }
    Named_t operator()(const ClassMarineRoute_t& v) const { return {{"route_val", v.route_val}}; }
    Named_t operator()(const ClassRecommendedRoute_t& v) const {
        return {{"rr_a", v.rr_a}, {"rr_b", v.rr_b}, {"rr_c", v.rr_c}, {"rr_code", v.rr_code},
                {"rr_d", v.rr_d}, {"rr_e", v.rr_e}, {"rr_f", v.rr_f}, {"rr_g", v.rr_g}};
    }
    Named_t operator()(const ClassBuoy_t& v) const {
        return {{"by_buoy_colour", v.by_buoy_colour},
                {"by_light_colour", v.by_light_colour},
                {"by_light_char", v.by_light_char},
                {"by_flag", v.by_flag},
                {"by_a", v.by_a},
                {"by_b", v.by_b},
                {"by_c", v.by_c},
                {"by_light_period", v.by_light_period},
                {"flash_cnt", v.flash_cnt}};
    }
    Named_t operator()(const ClassLight_t& v) const {
        return {{"lt_char", v.lt_char},     {"lt_b", v.lt_b},           {"lt_c", v.lt_c},
                {"lt_flag", v.lt_flag},     {"lt_range1", v.lt_range1}, {"lt_range2", v.lt_range2},
                {"lt_period", v.lt_period}, {"lt_dir", v.lt_dir},       {"lt_v1", v.lt_v1},
                {"lt_v2", v.lt_v2},         {"lt_v3", v.lt_v3},         {"lt_d", v.lt_d},
                {"lt_colour", v.lt_colour}, {"lt_e", v.lt_e},           {"flash_cnt", v.flash_cnt}};
    }
    Named_t operator()(const ClassFlags_t& v) const {
        return {{"low_bits", v.low_bits}, {"bit2", v.bit2}, {"bit3", v.bit3}};
    }
};

// The list has the same names in the same order whatever f holds. AnswerFeature relies on this
// when it compares two such lists by index, so no entry may be left out depending on its value.
Named_t NameLocalFields(const MDB_lcl_field_type& f) {
    return {{"alias_pos", f.alias_pos},
            {"clear_pos", f.clear_pos},
            {"hgt_depth_pos", f.hgt_depth_pos},
            {"style_pos", f.style_pos},
            {"fill_style_pos", f.fill_style_pos},
            {"timezone_pos", f.timezone_pos},
            {"sect_ref", f.sect_ref},
            {"fld12_val", f.fld12_val},
            {"fld13_val", f.fld13_val},
            {"navaid_pos", f.navaid_pos},
            {"symbol_pos", f.symbol_pos},
            {"ext_info_pos", f.ext_info_pos},
            {"landmark_pos", f.landmark_pos},
            {"name_info_pos", f.name_info_pos},
            {"alias_type_pos", f.alias_type_pos},
            {"cntr0_pos", f.cntr0_pos},
            {"type_override", f.type_override},
            {"fld4_pos", f.fld4_pos},
            {"fld5_pos", f.fld5_pos},
            {"fld6_pos", f.fld6_pos},
            {"fld7_pos", f.fld7_pos},
            {"fld8_pos", f.fld8_pos},
            {"fld9_pos", f.fld9_pos},
            {"fld10_pos", f.fld10_pos},
            {"fld11_pos", f.fld11_pos},
            {"fld12_pos", f.fld12_pos},
            {"fld14_pos", f.fld14_pos}};
}

// Called for each feature found, whatever its class: when a first getter reports NotFound, its
// loop does not run and nothing is printed. The sectors are all listed before the flashes.
void AnswerLight(const Tile_t& tile, const MDB_aux_info_type& aux, Answer_t& answer) {
    // Holds the place in the list between calls. The first getter sets it up from aux, and the
    // next getter works from it without seeing aux again.
    MDB_light_sctr_sws_type sectors;
    MDB_light_sctr_type s;
    for (auto status = MDB_get_1st_light_sctr(tile, aux, sectors, s); Found(status);
         status = MDB_get_nxt_light_sctr(tile, sectors, s)) {
        answer.Line("sector", NumberWord(s.start), NumberWord(s.end), NumberWord(s.colour));
    }
    MDB_light_flash_sws_type flashes;
    MDB_light_flash_type flash;
    for (auto status = MDB_get_1st_light_flash(tile, aux, flashes, flash); Found(status);
         status = MDB_get_nxt_light_flash(tile, flashes, flash)) {
        answer.Line("flash", NumberWord(flash.on), NumberWord(flash.off));
    }
}

// Needs a real position, so the caller tests for gcNone first. The answer is nested by order
// alone: a light's sectors follow its own line and come before the next light.
void AnswerNavaid(const Tile_t& tile, std::uint32_t pos, Answer_t& answer) {
    MDB_lcl_navaid_type aid;
    Found(MDB_get_lcl_navaid(tile, pos, aid));
    answer.Line("navaid", NumberWord(aid.nav_buoy_colour), TextWord(TextIn(aid.nav_text)));
    // The header has no step of its own. The getter takes the walk state and moves done towards
    // total, so it has to be called once in each round.
    for (MDB_lcl_navaid_light_sws_type lights(aid); lights.done < lights.total;) {
        MDB_lcl_navaid_light_type light;
        Found(MDB_get_nxt_lcl_navaid_light(tile, lights, light));
        answer.Line("light", NumberWord(light.nl_a), NumberWord(light.nl_period));
        // The walk over the sectors is built from the light just read, so it cannot be set up
        // before that call.
        for (MDB_lcl_navaid_light_sector_sws_type sectors(light); sectors.done < sectors.total;) {
            MDB_lcl_navaid_light_sector_type s;
            Found(MDB_get_nxt_lcl_navaid_light_sector(tile, sectors, s));
            answer.Line("sector", NumberWord(s.start), NumberWord(s.end), NumberWord(s.colour));
        }
    }
}

// Only the fields that the feature has.
void AnswerFeature(const Tile_t& tile, bool found, const Fields_t& feature,
                   const MDB_aux_info_type& aux, const MDB_lcl_field_type& local,
                   Answer_t& answer) {
    // When nothing was found, the other arguments hold nothing read from the tile, so this test
    // has to come before any use of them.
    if (!found) {
        return answer.Line("none");
    }
    answer.Line(feature);
    if (aux.cls_kind != ClassKind_t::None) {
        answer.Line("cls_kind", NumberWord(static_cast<int>(aux.cls_kind)));
    }
    // ReferenceWord rather than NumberWord, because some of these values are references, and
    // gcNone then reads "none". A number class with 2612 gives the line "value 2612".
    for (const auto& [name, value] : std::visit(NameClassValues_t(), aux.values)) {
        answer.Line(name, ReferenceWord(value));
    }
    AnswerLight(tile, aux, answer);
    if (local.navaid_pos != gcNone) {
        AnswerNavaid(tile, local.navaid_pos, answer);
    }
    const Named_t fields = NameLocalFields(local);
    // The fields of a feature that has none serve as the yardstick: a field is printed when its
    // value differs from the default, so the code needs no list of which default belongs to which
    // field.
    const Named_t absent = NameLocalFields({});
    for (std::size_t i = 0; i < fields.size(); ++i) {
        if (fields[i].second != absent[i].second) {
            answer.Line(fields[i].first, NumberWord(fields[i].second));
        }
    }
}

// The kind has to be given because a reference is unique only within its kind: one tile can hold
// an area, a line and a point that are all 65537. A missing feature answers "none", while a
// reference the engine rejects ends in an exception.
void Feature(const Arguments_t& arguments, Answer_t& answer) {
    const FeatureKind_t kind = RowOf(cKinds, arguments[1]).kind;
    const auto ref = NumberOf<std::uint32_t>(arguments[2]);
    Tile_t tile(arguments[0]);
    MDB_aux_info_type aux;
    if (kind == FeatureKind_t::Point) {
        MDB_upnt_type point;
        // The getter has no parameter for the reference. It finds it in the point, so the point
        // must be initialised first.
        MDB_init_pnt(point, ref);
        const bool found = Found(MDB_get_pnt(tile, point, &aux), tile.map_id);
        return AnswerFeature(tile, found, found ? FieldsOf(point) : Fields_t(), aux,
                             point.local_fields, answer);
    }
    // Serves for areas too, since its shape is the type that MDB_get_area fills. Initialising the
    // line also puts the reference where the area getter looks for it.
    MDB_uline_type line;
    MDB_init_line(line, ref);
    const bool isArea = kind == FeatureKind_t::Area;
    const bool found = Found(isArea ? MDB_get_area(tile, line.shape, cWholeShape, &aux)
                                    : MDB_get_line(tile, line, cWholeShape, &aux),
                             tile.map_id);
    // FieldsOf is called even when nothing was found; AnswerFeature then drops the result.
    AnswerFeature(tile, found, isArea ? FieldsOf(line.shape) : FieldsOf(line), aux,
                  line.shape.local_fields, answer);
}

void Label(const Arguments_t& arguments, Answer_t& answer) {
    const auto label = NumberOf<std::uint32_t>(arguments[1]);
    const std::uint32_t options = arguments.size() > 2 ? NumberOf<std::uint32_t>(arguments[2]) : 0;
    Tile_t tile(arguments[0]);
    std::array<char, 4096> text{};
    if (!Found(mdb_get_lbl_offset(tile, label, text, options), tile.map_id)) {
        return answer.Line("none");
    }
    // A raw label is still in the tile's code page and must be widened with it, while any other
    // label arrives as system text. Choosing by the same option bit that the engine received keeps
    // the two in step.
    const bool isRaw = (options & lbl_option::gcRaw) != 0;
    answer.Line(TextWord(isRaw ? Widened(TextIn(text), tile.code_page) : SystemTextIn(text)));
}

// The host serves the folder and the file is opened by its bare name. The engine then looks for
// the table with the given id in that file; if it has none, the answer is "none".
void Compare(const Arguments_t& arguments, Answer_t& answer) {
    const fs::path path = NarrowTextOf(arguments[0]);
    FolderHost_t host(FolderOf(path));
    MDB_srt_wa_tag_type srt;
    mpl::MdbAssert(mdb_fopen(host, srt.srt_file, path.filename()), __FILE__, __LINE__);
    if (!Found(MDB_open_srt_work_area(srt, NumberOf<std::uint16_t>(arguments[1]), 0))) {
        return answer.Line("none");
    }
    // Words are converted to the code page of the sort table, since the comparison works on text
    // stored that way. The lambda reads srt by reference, so it may only be called once the table
    // is open.
    const auto stored = [&](const std::string& word) {
        return Narrowed(TextOf(word), srt.code_page, gcWholeTexts);
    };
    const int order = mdb_chr_strncmp_lvls(srt, stored(arguments[3]), stored(arguments[4]),
                                           gcWholeTexts, NumberOf<std::uint8_t>(arguments[2]));
    // Only the sign of the result is used, not its size.
    answer.Line(order < 0 ? "less" : order == 0 ? "equal" : "greater");
}

// The second string gives the arguments in the order in which the functions index them. Those in
// brackets are the ones whose presence a function tests by the size of the list, so both must
// change together.
constexpr Verb_t cVerbs[] = {
    {"tile make", "RECIPE FOLDER",
     "the names of the files written; then a line for whatever has a name: which, file, name, id",
     Make},
    {"tile info", "TILE", "id, box, resolutions, code page, family, date and flags", Info},
    {"tile features", "TILE BITS [BOX] [KIND] TYPE…",
     "a line each: kind, reference, type, subtype, label, link or details, positions", Features},
    {"tile feature", "TILE KIND REFERENCE", "that line, then its class and local fields", Feature},
    {"tile label", "TILE LABEL [OPTIONS]", "the text", Label},
    {"tile compare", "SRT ID LEVEL A B", "less, equal or greater", Compare},
};

}  // namespace

// The table has static storage, so the span stays valid for the whole run.
std::span<const Verb_t> TileVerbs() {
    return cVerbs;
}

}  // namespace probe
