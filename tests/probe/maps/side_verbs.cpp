// The files that travel with a map product.
#include "GEO/box.h"
#include "UNT/core/text/collation.h"
#include "UNT/core/text/encoding.h"
#include "UNT/road/config/config.h"
#include "UNT/side/elevation/dem.h"
#include "UNT/side/sql/named_trails.h"
#include "UNT/side/sql/toll_fees.h"
#include "UNT/side/traffic_file.h"
#include "UNT/side/types/display_types.h"
#include "probe/commands.h"
#include "probe/maps/tile_words.h"

namespace probe {
namespace {

using namespace unt;
using Arguments_t = std::vector<std::string>;

// Joins a work area with the host that its files are read through, so that both live equally long.
// The function that opens the file is a template argument, which lets one struct serve several
// file types.
template <typename WorkArea, auto open>
struct Opened_t : WorkArea {
    explicit Opened_t(const std::string& word) : host(FolderOf(NarrowTextOf(word))) {
        // Runs in the body because it needs the finished host. The host already stands for the
        // folder, so only the file name is passed on.
        Check(open(*this, std::filesystem::path(NarrowTextOf(word)).filename(), host));
    }

    FolderHost_t host;
};
using Types_t = Opened_t<MDB_typ_wa_type, MDB_typ_open>;

// Begins with no files and adds the databases in the order of the words, so one lookup can draw on
// several of them.
struct Databases_t : FolderHost_t {
    explicit Databases_t(std::span<const std::string> words) : FolderHost_t(Files_t()) {
        for (const std::string& word : words) {
            AddDatabase(NarrowTextOf(word));
        }
    }
};

// Both tables share a single declaration because their row type has no name. RowOf finds the row
// of a word, and `is` then holds the choice as a flag.
constexpr struct {
    const char* name;
    bool is;
} cInterpolations[] = {{"nearest", false}, {"between", true}},
  cTimesOfDay[] = {{"night", false}, {"day", true}};

// ListTypes walks this table too, so the order of its rows is the order of the kinds in that
// answer.
constexpr struct {
    const char* name;
    TypKind_t kind;
} cTypKinds[] = {{"area", TypKind_t::Area}, {"line", TypKind_t::Line}, {"point", TypKind_t::Point}};

void ReadElevation(const Arguments_t& arguments, Answer_t& answer) {
    const bool interpolate = RowOf(cInterpolations, arguments[1]).is;
    Tile_t tile(arguments[0]);
    std::uint8_t level = 0;
    // Picks the lowest level that asks for any memory. The bound ends the search at gcHighestLevel
    // even if no level does, so the number stays in range.
    while (level < gcHighestLevel && MDB_dem_get_min_mem_size(tile, level) == 0) {
        ++level;
    }
    for (const std::string& word : std::span(arguments).subspan(2)) {
        std::uint32_t used = 0;
        // Set anew for each position, so a failed read prints "none" and not the height of the
        // position before it.
        std::int32_t elevation = gcNoElevation;
        // Reading is prepared again for each position. When that finds nothing the lookup is
        // skipped, and the line still appears, so answers and positions stay in step.
        if (Found(MDB_dem_init_read(tile, level, MDB_dem_get_min_mem_size(tile, level), used))) {
            Found(MDB_dem_get_pnt(tile, scposn_type::cvt(PositionOf(word)), interpolate, elevation),
                  tile.map_id);
        }
        answer.Line(elevation == gcNoElevation ? "none" : NumberWord(elevation));
    }
}

// Gives the English name of a type, or "none" if there is none to be found. The bytes are widened
// with the code page of the file itself.
std::string NameWord(const Types_t& types, const MDB_typ_item_type& item) {
    // Visits whatever kind of info the item holds. Only those derived from TypText_t have a label
    // position; the others give gcNone. The two returns must have the same type, as both are
    // compiled for a kind with text.
    const auto place = []<typename Info>(const Info& info) {
        if constexpr (std::is_base_of_v<TypText_t, Info>) {
            return info.lbl_pos;
        }
        return gcNone;
    };
    std::array<char, 1024> name{};
    const bool found =
        Found(MDB_typ_get_desc(types, std::visit(place, item.info), gcLanguageEnglish, name));
    return found ? TextWord(Widened(TextIn(name), types.typ_cp)) : "none";
}

// Prints the types, kind by kind, and then the drawing layers of the areas.
void ListTypes(const Arguments_t& arguments, Answer_t& answer) {
    Types_t types(arguments[0]);
    for (const auto& [name, kind] : cTypKinds) {
        MDB_typ_item_type item;
        // The first and the next step have the same signature, so one loop serves for both. The
        // item is handed back to each step, so it must not be cleared in between.
        for (auto step = MDB_typ_get_first; Found(step(types, kind, item));
             step = MDB_typ_get_nxt) {
            answer.Line(name, NumberWord(item.type), NumberWord(item.subtype),
                        NameWord(types, item));
        }
    }
    std::array<std::uint16_t, 256> layer{};
    std::array<std::uint32_t, 256> masks{};
    std::size_t count = 0;
    // The read is given the cursor each time and the loop ends when it finds nothing more. The two
    // arrays are reused, so only the first `count` entries belong to the current layer.
    for (FilePos_t cursor = 0;
         Found(MDB_typ_read_area_lyrs(types, cursor, layer, masks, count, false));) {
        std::vector<std::string> fields{"layer"};
        for (const std::uint16_t type : std::span(layer).first(count)) {
            fields.push_back(NumberWord(type));
        }
        answer.Line(fields);
    }
}

// Looks up one type, expands it into pixels and prints these row by row. Each branch tests the
// kind before the lookup, so a type number is never searched among another kind. If nothing
// matches, the answer is "none".
void Pixels(const Arguments_t& arguments, Answer_t& answer) {
    constexpr std::size_t cMostPixels = 255 * 255;
    const TypKind_t kind = RowOf(cTypKinds, arguments[1]).kind;
    const auto type = NumberOf<std::uint16_t>(arguments[2]);
    const auto subtype = NumberOf<std::uint8_t>(arguments[3]);
    const bool day = RowOf(cTimesOfDay, arguments[4]).is;
    const Types_t types(arguments[0]);
    std::vector<std::uint32_t> pixels(cMostPixels);
    // These are the sizes for an area. A line replaces the height and a point replaces both, which
    // has to happen before the rows are cut out of the pixels below.
    unsigned width = gcPatternSide, height = gcPatternSide;
    if (MDB_typ_carea_tag_type area;
        kind == TypKind_t::Area && Found(MDB_typ_get_carea_info(types, type, subtype, area))) {
        Check(MDB_typ_expand_carea_info(area, day, pixels));
    } else if (MDB_typ_cline_tag_type line;
               kind == TypKind_t::Line &&
               Found(MDB_typ_get_cline_info(types, type, subtype, line))) {
        Check(MDB_typ_expand_cline_info(line, day, pixels));
        height = line.row_cnt;
    } else if (MDB_typ_cpnt_info_type point;
               kind == TypKind_t::Point &&
               Found(MDB_typ_get_cpnt_info(types, type, subtype, point))) {
        std::vector<std::uint32_t> palette(cMostPixels);
        std::vector<std::uint8_t> rows(2 * cMostPixels);
        MDB_typ_image_type image{palette, rows};
        // The symbol has to be read into the image first, because the expansion works from that
        // image.
        Check(MDB_typ_get_cpnt_sym(types, point, image, day));
        Check(MDB_typ_expand_cpnt_info(point, image, day, pixels));
        width = point.width;
        height = point.height;
    } else {
        return answer.Line("none");
    }
    answer.Line(NumberWord(width), NumberWord(height));
    for (unsigned y = 0; y < height; ++y) {
        std::vector<std::string> row;
        for (const std::uint32_t pixel : std::span(pixels).subspan(y * width, width)) {
            // On a machine that stores the lowest byte first, this puts the highest byte first in
            // memory, so that it is also written first: the pixel 0x00ff0000 prints as 00ff0000.
            const std::uint32_t highestFirst = __builtin_bswap32(pixel);
            row.push_back(BytesWord(&highestFirst, sizeof highestFirst));
        }
        answer.Line(row);
    }
}

// Lists the countries by index until one is not found. The step builds a fresh record with only
// the next index set, so no field of the country before is carried over.
void Traffic(const Arguments_t& arguments, Answer_t& answer) {
    const Opened_t<TRF_wa_type, TRF_open> traffic(arguments[0]);
    for (trf_cntry_tbl_rec_type c; Found(trf_get_cntry_rec(traffic, c));
         c = {.cntry_idx = ++c.cntry_idx}) {
        answer.Line(NumberWord(c.cntry_idx), NumberWord(c.pnt_tbl_ofs), NumberWord(c.pnt_rec_sz),
                    NumberWord(c.pnt_cnt), NumberWord(c.road_tbl_ofs), NumberWord(c.road_rec_sz),
                    NumberWord(c.road_cnt), NumberWord(c.area_tbl_ofs), NumberWord(c.area_rec_sz),
                    NumberWord(c.area_cnt));
    }
}

void Trails(const Arguments_t& arguments, Answer_t& answer) {
    const geo::Box_t box = BoxOf(arguments[0]);
    const scposn_type origin = scposn_type::cvt(PositionOf(arguments[1]));
    // The size of this vector is the COUNT of the command, the room that the search has for its
    // ids.
    std::vector<std::uint32_t> ids(NumberOf<std::uint16_t>(arguments[2]));
    Databases_t host{std::span(arguments).subspan(3)};
    MDB_named_trail_wa_type wa;
    std::size_t count = 0;
    // An empty box is not searched at all. Then, or if the databases hold no trails, `count` stays
    // 0 and the answer is empty.
    if (!box.empty() && Found(MDB_init_named_trail(wa, host))) {
        Check(MDB_find_named_trail_ids(wa, MDB_bbox_type::cvt(box), origin, ids, count));
    }
    for (const std::uint32_t id : std::span(ids).first(count)) {
        MDB_trail_type trail;
        int segments = 0;
        Check(MDB_get_trail_info(wa, id, trail));
        // Counts the segments through the callback, which returns true for each. The world box is
        // passed instead of the box of the command, so segments outside that box count too.
        Check(MDB_iterate_trail_segs(
            wa, id, [&](const auto&) { return ++segments > 0; }, gcWorldBox));
        answer.Line(NumberWord(id), TextWord(TextIn(trail.name)), NumberWord(segments));
    }
}

// Looks up the fee of one toll at a place, time and kind of vehicle. The answer is "none" when no
// fee applies, which keeps it apart from a fee of 0.
void Toll(const Arguments_t& arguments, Answer_t& answer) {
    const Moment_t when = MapTimeOf(arguments[2]);
    MDB_rte_cfg_type request;
    // The request only points at the date and time, so `when` has to outlive the lookup.
    request.depart_date = &when.date;
    request.depart_time = &when.time;
    request.vehicle_type = NumberOf<std::uint8_t>(arguments[3]);
    Databases_t host{std::span(arguments).subspan(4)};
    std::int32_t fee = 0;
    std::int16_t currency = 0;
    if (!Found(MDB_dtf_get_fee(host, request, NumberOf<std::int32_t>(arguments[0]),
                               scposn_type::cvt(PositionOf(arguments[1])), fee, currency))) {
        return answer.Line("none");
    }
    answer.Line(NumberWord(fee), NumberWord(currency));
}

// Words marked with … may be repeated and are taken as the rest of the arguments: from the third
// on for the elevation, the fourth for the trails and the fifth for the toll.
constexpr Verb_t cVerbs[] = {
    {"elevation read", "TILE nearest/between POS…", "a line each: 1/256 m, or none", ReadElevation},
    {"types list", "TYP", "a line a type: kind, type, subtype, name; then a line a layer",
     ListTypes},
    {"types pixels", "TYP KIND TYPE SUBTYPE day/night", "width and height; then the rows", Pixels},
    {"tile traffic", "TRF",
     "a line a country: index; position, record size and count of its three tables", Traffic},
    {"road trails", "BOX POS COUNT DATABASE…", "nearest first: id, name, number of segments",
     Trails},
    {"road toll", "TOLL POS TIME VEHICLE DATABASE…", "fee and currency, or none", Toll},
};

}  // namespace

// The rows have static storage, so the caller may keep the span.
std::span<const Verb_t> SideVerbs() {
    return cVerbs;
}

}  // namespace probe
