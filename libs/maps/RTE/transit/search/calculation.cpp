/*
 * Calculates a trip on foot and by public transport, from the request to finished solutions. After
 * the preparation, the origin may be moved to a stop; then the search runs, and runs again with
 * other settings while its outcome suggests that this can help. Each solution gets its guidance
 * while the search is still open, and only then is the search closed and the result handed to the
 * request. The settings change in a local copy that the search refers to, so the caller's stay as
 * they were. The node files of both ends are closed on success and failure alike.
 */
#include "RTE/transit/search/calculation.h"

#include <algorithm>
#include <optional>

#include "RTE/calculation/preparation.h"
#include "RTE/transit/moves/adjacencies.h"
#include "RTE/transit/search/search.h"
#include "RTE/transit/solutions/guidance.h"
#include "RTE/transit/solutions/solution.h"
#include "RTE/transit/tables/stops.h"
#include "UNT/core/ok_if.h"
#include "UNT/road/graph/nodes.h"

namespace unt {
namespace {

using Config_t = _MDB_rte_multi_config_type;
using Goal_t = MDB_rte_goal_type;
using Request_t = MDB_rte_srch_wa_type;
using Tables_t = _MDB_multi_nod_wa_type;

// Maps with public transport are tried before others.
bool is_multimodal_supporting_map(const MDB_rte_map_info_type& map, const Request_t& request) {
    const std::uint32_t mapId = map.info.map_id;
    Tables_t tables;
    bool covers = false;
    // A map whose tables can't be opened or read just counts as one without transport. It doesn't
    // fail the request.
    return OpenTransitTables(request.open_multimodal, nullptr, mapId, tables) == Status_t::Ok &&
           MDB_is_multi_rte_map(tables, mapId, covers) == Status_t::Ok && covers;
}

// Of the stops to which the accesses at both ends of the origin's road lead.
Status_t FindNearestStop(const Request_t& request, const Tables_t& tables, std::uint32_t& stop) {
    const Goal_t& origin = request.start_goal;
    std::uint32_t least = gcNone;
    for (const std::uint32_t nodeId : {origin.node_a, origin.node_b}) {
        // An end of the road may be missing, and then the other one decides alone.
        if (nodeId == gcNone) {
            continue;
        }
        MDB_rte_node_block_type block;
        MDB_rte_node_info_type node{.node_id = nodeId};
        UNT_TRY(RTE_get_node_info(request.start_nod_wa, block, node));
        _RTE_multimodal_adj_type nearest;
        std::uint32_t distance = gcNone;
        const Status_t status = RTE_get_nearest_stop(
            {.multi_wa = &tables, .map = &request.start_nod_wa, .block = &block, .node = &node},
            origin.posn, nearest, distance);
        // No stop at this end is no failure, as the other end may still lead to one. Other errors
        // end the search for a stop.
        UNT_TRY(OkIfNotFound(status));
        // On a tie the stop found from `node_a` stays.
        if (distance < least) {
            least = distance;
            stop = nearest.target;
        }
    }
    return least != gcNone ? Status_t::Ok : Status_t::NotFound;
}

Status_t StartAtStop(Request_t& request) {
    Goal_t& origin = request.start_goal;
    Tables_t tables;
    UNT_TRY(
        OpenTransitTables(request.open_multimodal, &origin, request.start_nod_wa.map_id, tables));
    std::uint32_t stop = request.start_stop.value_or(gcNone);
    // A given stop is only checked for existence. An unknown number fails here and isn't replaced
    // by the nearest stop.
    if (request.start_stop) {
        _MDB_multi_stop_node_type known;
        UNT_TRY(RTE_get_stop_info(tables, stop, known));
    } else {
        UNT_TRY(FindNearestStop(request, tables, stop));
    }
    // From here `node_a` holds the number of a stop and no longer a road node, which gcIsStop
    // tells. The search for the nearest stop reads both road nodes, so it has to be done before
    // they are overwritten.
    origin.node_a = stop;
    origin.node_b = origin.net_ofs = gcNone;
    origin.dist_a = 0;
    origin.goal_flags = goal_flag::gcTowardsA | goal_flag::gcIsStop;
    origin.map_id = request.start_nod_wa.map_id;
    return Status_t::Ok;
}

// What is changed between one attempt and the next.
class Adjustment_t {
public:
    explicit Adjustment_t(Config_t& cfg) : mCfg(cfg) {}

    // False when there is nothing left to try.
    bool After(Status_t status) {
        // Short memory first makes the estimate rougher and only then cuts the walk. When nothing
        // was found, only a longer walk is tried. Any other status, success included, ends the
        // attempts.
        return (status == Status_t::Full && (LowerSpeed() || HalveWalk())) ||
               (status == Status_t::NotFound && DoubleWalk());
    }

private:
    // A search that takes the rest for farther goes straighter towards it. Not twice in a row,
    // unless that alone can help.
    bool LowerSpeed() {
        constexpr std::uint8_t cStep = 2;
        // After a doubling the speed may go down repeatedly, since a shorter walk has already
        // found nothing. The step is added to the minimum rather than taken from the speed, which
        // keeps the unsigned value from wrapping: with a minimum of 3, a speed of 5 goes to 3 and
        // then stays.
        if ((mHasLowered && !mHasDoubled) ||
            mCfg.walk_heuristic_speed < mCfg.min_walk_heuristic_speed + cStep) {
            return false;
        }
        mCfg.walk_heuristic_speed -= cStep;
        return mHasLowered = true;
    }

    bool HalveWalk() {
        constexpr std::uint32_t cTwoMiles = 3219;
        if (mCfg.max_walk_distance < cTwoMiles) {
            return false;
        }
        mCfg.max_walk_distance /= 2;
        // Allows the speed to be lowered once more, so that the two measures take turns.
        mHasLowered = false;
        // Bars any later doubling, because the longer walk has already run out of memory.
        // Otherwise the attempts could swing between the two.
        return mHasHalved = true;
    }

    bool DoubleWalk() {
        constexpr std::uint32_t cSixtyMiles = 96560;
        if (mHasHalved || mCfg.max_walk_distance >= cSixtyMiles) {
            return false;
        }
        // The last step is cut to the limit: 13000 metres become 26000, 52000 and then 96560,
        // after which there is nothing left to try.
        mCfg.max_walk_distance = std::min(mCfg.max_walk_distance * 2, cSixtyMiles);
        return mHasDoubled = true;
    }

    Config_t& mCfg;
    bool mHasLowered = false;  // the last time that memory was short
    bool mHasHalved = false, mHasDoubled = false;
};

Status_t SearchRepeatedly(_RTE_multimodal_wa_type& wa, Config_t& cfg) {
    Adjustment_t adjustment(cfg);
    // Also the answer when the configuration allows no attempts.
    Status_t status = Status_t::NotFound;
    for (unsigned attempt = 0; attempt < cfg.attempts; ++attempt) {
        // `wa` points to `cfg`, so each run sees what the adjustment has changed since the last
        // one.
        status = RTE_multimodal_calc(wa);
        if (!adjustment.After(status)) {
            break;
        }
    }
    return status;
}

// Needs the map cache and the free memory of the search, so it must run before CloseSearch. The
// first failure ends it and fails the whole trip.
Status_t AddGuidance(_RTE_multimodal_wa_type& wa, const Request_t& request) {
    for (_MDB_rte_multi_sol_type& solution : std::span(wa.solutions, wa.solution_count)) {
        UNT_TRY(RTE_get_multimodal_guidance(wa.map_cache, wa.multimodal_wa, solution,
                                            request.start_goal, request.goal_goal, *request.cfg,
                                            *request.multi_cfg, wa.free_memory));
    }
    return Status_t::Ok;
}

Status_t Calculate(Request_t& request, std::span<std::byte> memory) {
    if (request.start_at_stop) {
        UNT_TRY(StartAtStop(request));
    }
    // The attempts change the walking distance and the speed. In the caller's configuration such
    // changes would carry over into the next trip.
    Config_t cfg = *request.multi_cfg;
    _RTE_multimodal_wa_type wa{.memory = memory,
                               .origin = {&request.start_nod_wa, &request.start_goal},
                               .destination = {&request.goal_nod_wa, &request.goal_goal},
                               .config = &cfg,
                               .route_config = request.cfg,
                               .open_multimodal = request.open_multimodal,
                               .match_map = request.map_open_cb,
                               .match_map_data = request.map_caching,
                               .progress = {request.notify_cb, request.notify_user, {}}};
    wa.progress.phases[transit_phase::gcPercent] = true;
    // A detour search reports only its percentage, without the nodes that it expands or where its
    // sides meet.
    wa.progress.phases[transit_phase::gcExpanded] = wa.progress.phases[transit_phase::gcMeeting] =
        !request.cfg->detour_search;
    Status_t status = SearchRepeatedly(wa, cfg);
    if (status == Status_t::Ok) {
        // Set before the guidance, which reads this configuration.
        request.cfg->vehicle_type = vehicle::gcPedestrian;
        status = AddGuidance(wa, request);
    }
    // Closed before the status is looked at, since a failed search holds open files too.
    CloseSearch(wa);
    UNT_TRY(status);
    request.solutions = wa.solutions;
    request.solution_count = wa.solution_count;
    return Status_t::Ok;
}

}  // namespace

RouteCode_t MDB_multimodal_route(Request_t& request) {
    // Comes before the first return, so that a refused request doesn't keep the solutions of an
    // earlier one.
    request.ClearResults();
    if (request.multi_cfg == nullptr || request.start_info.posn == request.goal_posn) {
        return RouteCode_t::Failure;
    }
    Preparation_t preparation;
    std::span<std::byte> memory = request.buffer;
    RouteCode_t code = mdb_init_route_search(request, preparation, memory, {},
                                             [&](const MDB_rte_map_info_type& map) {
                                                 return is_multimodal_supporting_map(map, request);
                                             });
    if (code == RouteCode_t::Ok) {
        code = CodeOf(Calculate(request, memory));
    }
    (void)MDB_close_rte_nod_work_area(request.start_nod_wa);
    (void)MDB_close_rte_nod_work_area(request.goal_nod_wa);
    return code;
}

}  // namespace unt
