// What the route search makes of the moves at one junction.
#include <algorithm>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "RTE/search/explain.h"
#include "RTE/snapping/snapping.h"
#include "UNT/core/math/geometry.h"
#include "UNT/tile/opening/open.h"
#include "probe/commands.h"
#include "probe/maps/route_query.h"
#include "probe/maps/route_settings.h"
#include "probe/maps/tile_words.h"

namespace probe {
namespace {

using namespace unt;

// Only the goal leaves this function; the line and the distance record are there because the
// search call has to fill them.
unt::Status_t Snap(MDB_work_area_type& tile, const scposn_type& position, std::uint32_t radius,
                   MDB_rte_goal_type& goal) {
    MDB_uline_type line;
    MDB_nrst_linfo_type nearest;
    return MDB_get_nrst_nodes(tile, {.posn = position, .max_dist = radius}, line,
                              shape_mode::gcAllPoints, nearest, goal);
}

// Equal distances go to node_a, and a missing node loses to the other whatever its distance: 5 and
// 8 give node_a, 8 and 5 give node_b. With both missing the result is gcNone.
std::uint32_t NearerNode(const MDB_rte_goal_type& goal) {
    const bool isA = goal.node_a != gcNone && (goal.node_b == gcNone || goal.dist_a <= goal.dist_b);
    return isA ? goal.node_a : goal.node_b;
}

// NotFound unless the two are neighbours in that tile.
unt::Status_t Explain(const MDB_rte_map_info_type& listed, RouteRequest_t& request,
                      const scposn_type& from, const scposn_type& at,
                      std::vector<MoveReport_t>& moves) {
    MDB_work_area_type tile;
    MDB_rte_nod_wa_type map;
    MDB_rte_goal_type start, junction;
    UNT_TRY(MDB_open(tile, listed.map_name, "", *listed.user_hndl));
    UNT_TRY(MDB_open_rte_nod_work_area(tile, map, true));
    UNT_TRY(Snap(tile, from, request.start_info.max_dist, start));
    UNT_TRY(Snap(tile, at, request.start_info.max_dist, junction));
    // The start counts as accessible whatever the snap found, so the answer is about the junction
    // and not about the road that leads up to it.
    start.access_ok = true;
    // Both ends point at locals of this function, so nothing may keep the request after the call.
    return ExplainMoves({.start = {&map, &start},
                         .destination = {&map, &junction},
                         .buffer = request.buffer,
                         .cfg = request.cfg,
                         .services = request},
                        NearerNode(start), NearerNode(junction), moves);
}

// A refused move has no cost, only the reason in its place. Any other move has its total first and
// then each term, as in `63 turn=4 link=59`, where 4 and 59 make the 63.
std::vector<std::string> WordsOf(const MoveReport_t& move) {
    if (!move.refused_by.empty()) {
        return {PositionWord(move.far_end), "refused", std::string(move.refused_by)};
    }
    std::vector<std::string> words = {PositionWord(move.far_end), NumberWord(move.cost)};
    for (const MoveReport_t::Term_t& term : move.terms) {
        words.push_back(std::string(term.name) + "=" + std::to_string(term.cost));
    }
    return words;
}

void Moves(const std::vector<std::string>& arguments, Answer_t& answer) {
    RouteQuery_t query(arguments[0], std::span(arguments).subspan(3));
    const scposn_type from = PlaceOf(arguments[1]), at = PlaceOf(arguments[2]);
    AdaptAvoidances(query.request.config);
    AdaptToTrip(query.request.config, from, at, query.request.buffer.size());

    std::vector<MoveReport_t> moves;
    // The first map that explains the junction ends the search; one that fails just passes the
    // turn to the next. The box is a copy, widened a little so that a place right on the edge
    // still counts. Explain opens the tile, so the cheap tests stand before it.
    const bool isFound = std::ranges::any_of(query.maps.maps, [&](const auto& listed) {
        MDB_bbox_type box = listed.info.bbox;
        MDB_expand_bbox(gcSemicirclesPerMetre, box);
        return listed.IsRoutable() && box.Contains(from) && box.Contains(at) &&
               Found(Explain(listed, query.request, from, at, moves));
    });
    // A junction that was found but has no moves gives no line at all, which keeps it apart from
    // "none".
    if (!isFound) {
        answer.Line("none");
    }
    for (const MoveReport_t& move : moves) {
        answer.Line(WordsOf(move));
    }
}

// Moves reads the first three words by position without counting them, so they must be there;
// whatever follows them is a setting.
constexpr Verb_t cVerbs[] = {
    {"route moves", "FOLDER FROM AT [SETTING…]",
     "a line a move at that junction: where it ends; why it is refused, or its cost and terms",
     Moves},
};

}  // namespace

std::span<const Verb_t> MoveVerbs() {
    return cVerbs;
}

}  // namespace probe
