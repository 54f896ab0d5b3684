/*
 * Gives both sides of the search their first entries. rte_multimodal_init_lists goes through the
 * timed side and then the walking side, with a seed for each end of the link where the side
 * starts. Timed seeds wait in the open list, while walking seeds are expanded or closed at once,
 * which shows early whether the timed side can do alone. Last, the timed side may get entries for
 * stations on the origin's own link. The helpers work for ws.current_side, so it has to be set
 * before they are called.
 */
#include "UNT/transit/search/seeds.h"

#include <cstdlib>

#include "UNT/road/graph/link_attributes.h"
#include "UNT/road/graph/nodes.h"
#include "UNT/route/maps/map_cache.h"
#include "UNT/route/restrictions/node_site.h"
#include "UNT/transit/moves/adjacencies.h"
#include "UNT/transit/search/expansion.h"
#include "UNT/transit/search/lists.h"
#include "UNT/transit/search/new_entry.h"

namespace unt {
namespace {

using Entry_t = _rte_multi_entry_type;
using Goal_t = MDB_rte_goal_type;
using Workspace_t = _rte_multimodal_ws_type;

std::uint32_t MetresTo(const Goal_t& goal, bool a) {
    return goal.DistanceTo(a) / gcSemicirclesPerMetre;
}

// On a ferry link the time passes but no metres on foot are counted, just as for carried roads in
// the expansion.
PathTotals_t TotalsAtEnd(const Workspace_t& ws, const Goal_t& goal, bool a) {
    const std::uint32_t metres = MetresTo(goal, a);
    const bool isCarried = goal.LinkKind() == link_kind::gcFerry;
    const std::uint32_t seconds = isCarried
                                      ? CarriedSeconds(ws, metres, goal.SpeedTowards(a).speed_class)
                                      : ws.speeds[gcWalkingMode].SecondsFor(metres);
    return {.cost = seconds,
            .elapsed = seconds,
            .walk_distance = isCarried ? 0 : metres,
            .heuristic = SecondsToTarget(ws, goal.posn, ws.walk_heuristic_speed)};
}

// For one end of the link from which the current side starts.
Status_t init_list_entry(Workspace_t& ws, bool a) {
    const Goal_t& goal = ws.StartGoal();
    // An end without a node gets no seed, and the other end may still have one.
    if (goal.NodeAt(a) == gcNone) {
        return Status_t::Ok;
    }
    // A node number too large for its share of the key must not reach KeyOf.
    if (!ws.FitsKey(goal.NodeAt(a))) {
        return Status_t::Failure;
    }
    Entry_t* entry = nullptr;
    const Status_t status = MakeEntry(ws, TotalsAtEnd(ws, goal, a), entry);
    if (status != Status_t::Ok) {
        // NotFound costs this end its seed but does not stop the search.
        return OkIfNotFound(status);
    }
    entry->node_key = ws.KeyOf(ws.CurrentSide().start_slot, goal.NodeAt(a));
    // The expansion compares this with the links at the node, to leave out the start link between
    // the two seeds.
    entry->via_key = goal.net_ofs;
    entry->mode_index = gcWalkingMode;
    entry->direction = !a;
    entry->SetKind(goal.Has(goal_flag::gcIsStop) ? TransitPlace_t::Stop : TransitPlace_t::Road);
    // A refused entry has nothing to expand, and a timed one waits for its turn in the open list.
    if (!rte_multimodal_insert_open_entry(ws, entry) || ws.current_side == gcTimedSide) {
        return Status_t::Ok;
    }
    ws.one_sided |= entry->Kind() == TransitPlace_t::Stop;  // from there one does not walk
    // This also holds for end b when the expansion of end a has just found a station: the second
    // seed is closed without being expanded.
    if (ws.one_sided) {
        CloseEntry(ws, entry);
        return Status_t::Ok;
    }
    return rte_expand_multi_open_root(ws, *entry);
}

// Stations whose access lies on the origin's own link, so that one need not walk on to its end.
class StationsOnLink_t {
public:
    // One end of the link is enough to find the accesses along it: end a if it has a node,
    // otherwise end b.
    explicit StationsOnLink_t(Workspace_t& ws)
        : mWs(ws), mGoal(ws.StartGoal()), mStartsAtA(mGoal.node_a != gcNone) {}

    Status_t Open() {
        std::uint8_t count = 0;
        UNT_TRY(Read(count));
        for (const _RTE_multimodal_adj_type& access : std::span(mWs.transit_adjs).first(count)) {
            if (access.Direction() == mStartsAtA) {
                UNT_TRY(Open(access));
            }
        }
        return Status_t::Ok;
    }

private:
    Status_t Read(std::uint8_t& count) {
        const std::int16_t slot = mWs.CurrentSide().start_slot;
        const MDB_rte_nod_wa_type* const map = rte_get_map(mWs.map_cache, slot, true, nullptr);
        if (map == nullptr) {
            return Status_t::Failure;
        }
        MDB_rte_node_block_type block;
        MDB_rte_node_info_type node{.node_id = mGoal.NodeAt(mStartsAtA)};
        UNT_TRY(MDB_get_node_info(*map, block, node, &mWs.link_cache));
        // The strand filter names the start link, as accesses on the node's other links are
        // reached by the normal expansion.
        const _RTE_multi_adj_filter filter{
            .mode_mask = 0xFFFF, .read_entrances = true, .strand_filter = mGoal.net_ofs};
        const Status_t status = RTE_get_multimodal_adjs(
            {.multi_wa = &mWs.multi_wa, .map = map, .block = &block, .node = &node}, node.node_id,
            &filter, nullptr, mWs.transit_adjs, count);
        // Neither a node without accesses nor a full list is an error; Open goes through as many
        // as `count` says.
        return status == Status_t::NotFound || status == Status_t::Full ? Status_t::Ok : status;
    }

    Status_t Open(const _RTE_multimodal_adj_type& access) {
        if (!mWs.FitsKey(access.target)) {
            return Status_t::Failure;
        }
        // Both distances count from the same end, so their difference is the way between origin
        // and access. With the access at 300 m and the origin at 120 m it is 180 m; with the
        // access at 50 m it is -70, hence the signed type and std::abs.
        const std::int64_t alongLink = std::int64_t{access.walk_link} - MetresTo(mGoal, mStartsAtA);
        const std::uint64_t metres =
            access.walk_access + static_cast<std::uint64_t>(std::abs(alongLink));
        const MoveTime_t time =
            TimeOf(mWs, access, mWs.speeds[gcWalkingMode].SecondsFor(LimitedCost(metres)));
        Entry_t* entry = nullptr;
        // The discount lowers the cost only, and `elapsed` keeps the full time.
        const Status_t status = MakeEntry(
            mWs,
            {.cost = time.seconds - time.discount,
             .elapsed = time.seconds,
             .walk_distance = metres,
             .heuristic = SecondsToTarget(mWs, access.position, mWs.walk_heuristic_speed)},
            entry);
        if (status != Status_t::Ok) {
            return OkIfNotFound(status);
        }
        entry->node_key = mWs.KeyOf(mWs.CurrentSide().start_slot, access.target);
        SetMove(*entry, access);
        (void)rte_multimodal_insert_open_entry(mWs, entry);
        return Status_t::Ok;
    }

    Workspace_t& mWs;
    const Goal_t& mGoal;
    const bool mStartsAtA;
};

}  // namespace

Status_t rte_multimodal_init_lists(Workspace_t& ws) {
    for (const std::uint8_t side : {gcTimedSide, gcWalkingSide}) {
        ws.current_side = side;
        for (const bool a : {true, false}) {
            UNT_TRY(init_list_entry(ws, a));
        }
    }
    // Arriving by a time, the origin's side has ended already if there is a station.
    ws.current_side = gcTimedSide;
    // An origin that is itself a stop has seeds of that kind already and needs no station on its
    // link.
    const bool mayEnter =
        ws.transit_allowed && !ws.arrive_by && !ws.StartGoal().Has(goal_flag::gcIsStop);
    return mayEnter ? StationsOnLink_t(ws).Open() : Status_t::Ok;
}

}  // namespace unt
