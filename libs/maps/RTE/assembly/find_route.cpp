#include "RTE/assembly/find_route.h"

#include <algorithm>
#include <memory>
#include <vector>

#include "RTE/assembly/gaps.h"
#include "RTE/assembly/set_up.h"
#include "RTE/assembly/tracing.h"
#include "RTE/costs/places.h"
#include "RTE/existing/extended_goal.h"
#include "RTE/guide/route_maneuvers.h"
#include "RTE/maps/map_cache.h"
#include "RTE/search/first_entries.h"
#include "RTE/search/progress.h"
#include "RTE/search/search_loop.h"
#include "RTE/travel/speeds.h"
#include "UNT/side/sql/sql.h"

namespace unt {
namespace {

using MapRecord_t = MDB_rte_map_nod_info_type;

Status_t Search(RTE_wa_type& wa, const RouteAttempt_t& attempt) {
    UNT_TRY(setup_goal_entries(wa, wa.fwd));
    UNT_TRY(attempt.goal_route != nullptr
                ? Rte::AddRouteAsExtendedGoal(wa, wa.bwd, *attempt.goal_route,
                                              Rte::GetMapFromRouteWorkAreaById, &wa)
                : setup_goal_entries(wa, wa.bwd));
    const Status_t status = RTE_calc_route(wa);
    if (wa.stats != nullptr) {
        wa.stats->highest_level = std::max(wa.fwd.max_route_level, wa.bwd.max_route_level);
        wa.stats->solution_cost = wa.best_solution.best_cost;
    }
    UNT_TRY(status);
    return RebuildGaps(wa);
}

Status_t FindRecords(SearchSpace_t& space, const RouteAttempt_t& attempt, TracedRoute_t& route) {
    RTE_wa_type& wa = space.wa;
    if (!AreOnOnePiece(*wa.bwd.target_goal, *wa.fwd.target_goal)) {
        UNT_TRY(KeepOffAreaOnLoop(wa, wa.bwd));
        UNT_TRY(KeepOffAreaOnLoop(wa, wa.fwd));
    }
    if (const Status_t status = JoinWithoutSearch(wa, route); status != Status_t::NotFound) {
        const MDB_rte_type& header = route.header;
        const std::uint32_t totals[] = {header.total_distance, header.total_time,
                                        header.total_cost};
        if (wa.stats != nullptr) {
            wa.stats->solution_cost =
                totals[std::min(static_cast<unsigned>(wa.cfg->cost_type), 2U)];
        }
        return status;
    }
    UNT_TRY(Search(wa, attempt));
    space.EndSearch();
    UseCustomSpeeds(wa);
    return TraceSolution(wa, attempt, route);
}

// Between families or series of maps.
std::size_t CountJumps(const RTE_map_cache_type& cache,
                       std::span<const MDB_rte_node_id_type> nodes) {
    std::size_t count = 0;
    for (std::size_t i = 1; i < nodes.size(); ++i) {
        if (nodes[i - 1].map_id != nodes[i].map_id) {
            const MapRecord_t& from = *rte_get_map_cache_info(cache, nodes[i - 1].map_id);
            const MapRecord_t& to = *rte_get_map_cache_info(cache, nodes[i].map_id);
            count += from.family_id != to.family_id || from.series_id != to.series_id;
        }
    }
    return count;
}

// Leaves of the heap only a small one at its top, with the records of the maps, and answers the
// memory below that. It is empty, and nothing has changed, when the heap is too small.
std::span<std::byte> reorg_rte_heap(RTE_wa_type& wa) {
    constexpr std::size_t cBitmapBlocks = 2;
    const mdb_blk_heap_wa_type old = wa.list_mem.heap;
    const std::size_t blocks =
        gcManeuverScratchSize / old.block_size + 1 + wa.map_cache.map_count + cBitmapBlocks;
    if (blocks >= old.block_count) {
        return {};
    }
    std::vector<MapRecord_t> maps;
    for (const MapRecord_t* map = wa.map_cache.mru_head; map != nullptr; map = map->next) {
        maps.push_back(*map);
    }
    std::byte* const top = old.BlockAt(old.block_count - blocks);
    (void)rte_create_list_mem(wa.list_mem, top, blocks * old.block_size);
    MapRecord_t** link = &wa.map_cache.mru_head;
    for (const MapRecord_t& map : maps) {
        *link = new (mdb_blk_heap_alloc(wa.list_mem.heap)) MapRecord_t(map);
        link = &(*link)->next;
    }
    return {old.base, top};
}

// Puts the header, the jump records, the counts of vias and the nodes one behind the other.
Status_t LayOutRoute(RTE_wa_type& wa, const TracedRoute_t& traced, MDB_rte_type*& route,
                     std::byte*& roomEnd) {
    std::vector<MDB_rte_node_id_type> nodes;
    for (const _mdb_rte_node_link_t* record = traced.first; record; record = record->next) {
        nodes.push_back(*record);
    }
    const std::size_t jumps = CountJumps(wa.map_cache, nodes);
    const std::size_t matchesAt = sizeof(MDB_rte_type) + jumps * sizeof(MDB_rte_jump_type);
    const std::size_t nodesAt = matchesAt + (traced.matches.count + 3) / 4 * 4;
    const std::span<std::byte> room = reorg_rte_heap(wa);
    if (room.size() < nodesAt + std::span(nodes).size_bytes()) {
        return Status_t::Full;
    }
    roomEnd = room.data() + room.size();

    route = new (room.data()) MDB_rte_type(traced.header);
    route->nodes = reinterpret_cast<MDB_rte_node_id_type*>(room.data() + nodesAt);
    std::ranges::uninitialized_copy(nodes, std::span(route->nodes, nodes.size()));
    if ((route->map_change_count = jumps) != 0) {
        route->jump_records = reinterpret_cast<MDB_rte_jump_type*>(route + 1);
        std::uninitialized_value_construct_n(route->jump_records, jumps);
    }
    if ((route->shape_match_len = traced.matches.count) != 0) {
        route->shape_match = reinterpret_cast<std::uint8_t*>(room.data() + matchesAt);
        std::copy_n(traced.matches.increments.begin(), traced.matches.count, route->shape_match);
    }
    return Status_t::Ok;
}

// The route then lies where the heap was.
Status_t Assemble(SearchSpace_t& space, const RouteAttempt_t& attempt, MDB_rte_type*& route) {
    RTE_wa_type& wa = space.wa;
    const MDB_rte_goal_type& start = *attempt.start.goal;
    const MDB_rte_goal_type& destination = *attempt.destination.goal;
    TracedRoute_t traced;
    UNT_TRY(FindRecords(space, attempt, traced));
    traced.header.start_flag =
        wa.cfg->BarsNoThroughZones() && start.Has(goal_flag::gcInNoThroughZone);
    traced.header.goal_flag =
        wa.cfg->BarsNoThroughZones() && destination.Has(goal_flag::gcInNoThroughZone);

    std::byte* roomEnd = nullptr;
    UNT_TRY(LayOutRoute(wa, traced, route, roomEnd));
    const MDB_route_join_info_type* const join = attempt.join_info;
    UNT_TRY(
        RTE_get_route_maneuvers(wa, *route, start, destination, traced.meeting_node, roomEnd,
                                join != nullptr && join->join_found ? &join->join_entry : nullptr));
    wa.progress = 100;
    return ReportProgress(wa, progress_phase::gcSearching);
}

}  // namespace

Status_t mdb_find_route(const RouteAttempt_t& attempt, MDB_rte_type*& route) {
    route = nullptr;
    MDB_rte_type* assembled = nullptr;
    {
        const auto space = std::make_unique<SearchSpace_t>(attempt);
        const SqlCancel_t cancel([&space] {
            return ReportProgress(space->wa, progress_phase::gcSearching) != Status_t::Ok;
        });
        Status_t status = space->SetUp();
        status = status == Status_t::Ok ? Assemble(*space, attempt, assembled) : status;
        // A caller that cancels a route search is told of a failure. Only a query over a database
        // that was broken off for it has a status of its own.
        UNT_TRY(status == Status_t::Cancelled ? Status_t::Failure : status);
    }
    route = mdb_move_rte(RoutePlaceIn(attempt.buffer), *assembled);
    return Status_t::Ok;
}

}  // namespace unt
