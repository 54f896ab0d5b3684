// Guidance: maneuvers, signs and junction views.
#include <cmath>

#include "RTE/guide/signs/next_sign.h"
#include "RTE/guide/signs/signs.h"
#include "RTE/guide/views/images.h"
#include "UNT/core/text/encoding.h"
#include "probe/commands.h"
#include "probe/maps/route_query.h"
#include "probe/maps/route_settings.h"
#include "probe/maps/tile_words.h"

namespace probe {
namespace {

using namespace unt;
using Arguments_t = std::vector<std::string>;
using Text_t = std::array<char, 4 * gcLabelBufferSize>;

// Tolls and zones each come from two parallel arrays, so index i must name the same entry in both;
// their counts bound the loops. They are printed in stored order, the cues from the last record to
// the first.
void ListAnnotations(const MDB_rte_type& route, Answer_t& answer) {
    for (std::uint32_t i = 0; i < route.toll_position_count; ++i) {
        answer.Line("toll", NumberWord(route.toll_node_indexes[i]),
                    PositionWord(route.toll_positions[i]));
    }
    for (std::uint32_t i = 0; i < route.zone_count; ++i) {
        answer.Line("zone", NumberWord(route.zone_node_indexes[i]), NumberWord(route.zone_ids[i]));
    }
    // The test compares before it decrements, so three records are visited as 2, 1, 0, and a count
    // of 0 never enters the loop although i is unsigned.
    for (std::uint32_t i = route.guidance_record_count; i-- > 0;) {
        const auto& record = route.guidance_records[i];
        // Only the first cue_count entries of a record are printed; the count must not exceed the
        // size of cues, or first() has undefined behaviour.
        for (const GuidanceCue_t& cue : std::span(record.cues).first(record.cue_count)) {
            answer.Line("cue", NumberWord(record.node_index), NumberWord(cue.type),
                        HexWord(cue.flags, 4), ReferenceWord(cue.id), NumberWord(cue.distance));
        }
    }
}

void Route(const Arguments_t& arguments, Answer_t& answer) {
    RouteQuery_t query(arguments[0], std::span(arguments).subspan(3));
    RouteRequest_t& request = query.request;
    ViewFiles_t views(query.host);
    // The hook has to be set before Calculate runs, and views is a local of this function so that
    // it outlasts that call.
    request.jcv_cb = views.Hook();
    // Any code but Ok leaves by the exception, so request.route is dereferenced below only after a
    // successful calculation.
    if (const RouteCode_t code = request.Calculate(PlaceOf(arguments[1]), PlaceOf(arguments[2]));
        code != RouteCode_t::Ok) {
        throw std::runtime_error("no route: code " + WordFrom(code));
    }
    for (const MDB_rte_node_id_type& node : request.Nodes()) {
        answer.Line(PositionWord(node.position), HexWord(node.maneuver, 2), HexWord(node.flags, 8),
                    NumberWord(node.distance), NumberWord(node.travel_time));
    }
    answer.Line("total", NumberWord(request.route->total_distance),
                NumberWord(request.route->total_time));
    ListAnnotations(*request.route, answer);
}

void Signs(const Arguments_t& arguments, Answer_t& answer) {
    Tile_t tile(arguments[0]);
    // The aggregate takes the two bounds before the link, while the command line gives the link
    // first, hence the argument order 2, 3, 1.
    MDB_rte_sign_sws_type signs{NumberOf<std::uint16_t>(arguments[2]),
                                NumberOf<std::uint16_t>(arguments[3]),
                                NumberOf<std::uint32_t>(arguments[1])};
    // The search struct holds both the place in the walk and the current sign, so each step
    // replaces signs.sign; the body has to finish with it before the next call.
    for (auto status = MDB_get_1st_road_sign(tile, signs); Found(status);
         status = MDB_get_nxt_road_sign(tile, signs)) {
        const MDB_rte_sign_loc_type& sign = signs.sign;
        std::vector<std::string> fields = {NumberWord(sign.sign_pos), NumberWord(sign.text_link),
                                           NumberWord(sign.text_key), NumberWord(sign.text_block)};
        std::array<std::uint32_t, 64> codes;
        // Starting at 0 keeps the span below empty if the call leaves the count alone; the sign
        // then still gets its line of four numbers.
        std::uint8_t count = 0;
        Found(MDB_get_road_sign_text(tile, sign, codes, count));
        for (const std::uint32_t code : std::span(codes).first(count)) {
            Text_t text;
            Found(MDB_get_road_sign_label(tile, code, text, true, 0));
            // A text becomes one field, its kind before the colon, as in "2:M1", so the number of
            // fields varies with the number of texts.
            fields.push_back(NumberWord(SignKindOf(code)) + ":" + TextWord(SystemTextIn(text)));
        }
        answer.Line(fields);
    }
}

void Exit(const Arguments_t& arguments, Answer_t& answer) {
    constexpr std::uint32_t cMetresToRoad = 100;
    const Tile_t tile(arguments[0]);
    // The heading is a byte in which a full circle has 256 steps: 180 degrees gives 128, and 359.5
    // rounds to 256, which the cast wraps to 0, the same direction.
    MDB_rte_nxt_sign_sws_type search{
        tile,
        {.posn = PlaceOf(arguments[1]),
         .max_dist = cMetresToRoad,
         .snap_flag = true,
         .heading = static_cast<std::uint8_t>(std::lround(RealOf(arguments[2]) * 256 / 360)),
         .use_heading = true}};
    Text_t exit, roads, places;
    bool isRamp = false;
    // The three buffers and isRamp are read only when this returns true. The slash separates
    // several texts in one buffer, as in "Olathe/Salina".
    if (!MDB_get_nxt_road_sign_along_road(search, exit, roads, places, L"/", isRamp)) {
        return answer.Line("none");
    }
    answer.Line(TextWord(SystemTextIn(exit)), TextWord(SystemTextIn(roads)),
                TextWord(SystemTextIn(places)), TruthWord(isRamp));
}

// An open file of junction views that is its own work area: the base part is what the library
// calls take, and host stands for the folder the file lies in. The constructor throws or leaves it
// ready for use, so callers need no separate opening step.
struct ViewFile_t : MDB_jcv_wa_type {
    explicit ViewFile_t(const std::string& word) : host(FolderOf(NarrowTextOf(word))) {
        // This comes before MDB_jcv_open_wa, which is given the whole work area and can therefore
        // take the setting into account.
        with_second_group = true;
        // The folder has already gone into host, so only the bare file name is passed here. The
        // file must be open before the work area is.
        Check(standard_fopen(host, file, std::filesystem::path(NarrowTextOf(word)).filename()));
        Check(MDB_jcv_open_wa(*this));
    }

    std::vector<MDB_jcv_path_type> Paths(const std::string& mapWord, const std::string& linkWord) {
        std::vector<MDB_jcv_path_type> all;
        MDB_jcv_map_wa_type map;
        LinkPaths_t list;
        MDB_jcv_path_type path;
        // The link is looked up only once the map has been found and filled in. If either is
        // missing, the result is an empty vector, not an error.
        if (Found(MDB_jcv_find_jcv_map_wa(NumberOf<std::uint32_t>(mapWord), *this, map, {})) &&
            Found(
                mdb_jcv_find_info_for_link(*this, map, NumberOf<std::uint32_t>(linkWord), list))) {
            for (auto status = mdb_jcv_get_first_path_for_link(list, path); Found(status);
                 status = mdb_jcv_get_next_path_for_link(list, path)) {
                // The next step overwrites path, so a copy is kept.
                all.push_back(path);
            }
        }
        return all;
    }

    FolderHost_t host;
};

void Views(const Arguments_t& arguments, Answer_t& answer) {
    // The loop holds on to the vector that Paths returns by value; the temporary ViewFile_t is
    // needed only while that vector is being filled.
    for (const MDB_jcv_path_type& path :
         ViewFile_t(arguments[0]).Paths(arguments[1], arguments[2])) {
        answer.Line(NumberWord(path.group), NumberWord(path.node), NumberWord(int{path.direction}),
                    NumberWord(path.move_count),
                    path.position ? PositionWord(*path.position) : "none");
    }
}

void View(const Arguments_t& arguments, Answer_t& answer) {
    ViewFile_t views(arguments[0]);
    const std::vector<MDB_jcv_path_type> paths = views.Paths(arguments[1], arguments[2]);
    const auto index = NumberOf<std::size_t>(arguments[3]);
    MDB_jcv_img_info_type image;
    // PATH counts from 0 in the order that the views verb prints. The bounds test must stay first,
    // since it keeps paths[index] from being evaluated for an index past the end.
    if (index >= paths.size() ||
        !Found(mdb_jcv_get_first_img_lvl_info(
            views, views.host, paths[index],
            {NumberOf<std::uint8_t>(arguments[4]), NumberOf<std::uint8_t>(arguments[5])}, image))) {
        return answer.Line("none");
    }
    // The image's description gives the size, so it has to be fetched before the buffer can be
    // made and the bytes read.
    std::vector<std::uint8_t> data(image.data_size);
    Found(mdb_jcv_get_img_lvl(views, image, data, {}));
    answer.Line(BytesWord(data.data(), data.size()));
}

void Resource(const Arguments_t& arguments, Answer_t& answer) {
    std::vector<std::uint8_t> data;
    // The temporary lives to the end of this whole expression, so the file stays open while its
    // resource is read.
    Check(MDB_jcv_get_svg_external_resource_data(ViewFile_t(arguments[0]),
                                                 NumberOf<std::uint32_t>(arguments[1]), data));
    answer.Line(BytesWord(data.data(), data.size()));
}

// Handlers pick arguments by position, in the order of the words in these usage strings: for "TILE
// LINK LOWER UPPER" they are arguments[0] to arguments[3]. Changing one means changing the other.
constexpr Verb_t cVerbs[] = {
    {"guide route", "FOLDER FROM TO [SETTING…]",
     "a line a node: position, maneuver, flags, metres, seconds; the total; tolls, zones and cues",
     Route},
    {"guide signs", "TILE LINK LOWER UPPER",
     "a line a sign: position, text link, key, block, texts", Signs},
    {"guide exit", "TILE POS DEGREES", "the three texts of the next exit, and whether it is a ramp",
     Exit},
    {"guide views", "FILE MAP LINK", "a line a path: group, node, direction, moves, position",
     Views},
    {"guide view", "FILE MAP LINK PATH DAYNIGHT LANGUAGE", "the bytes of the path's best image",
     View},
    {"guide resource", "FILE INDEX", "its bytes", Resource},
};

}  // namespace

std::span<const Verb_t> GuideVerbs() {
    return cVerbs;
}

}  // namespace probe
