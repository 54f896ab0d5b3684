/*
 * Gives both sides of the search their first entries. For each side the ends of the link on which
 * it starts become seeds; those of the timed side stay in the open list, while those of the
 * walking side are expanded or closed at once. Then a way along one shared link is recorded as a
 * meeting, and stations on the first link of the timed side are entered directly. Nearly every
 * helper reads the start through ws.current_side, so that has to be set before it is called.
 */
#include "RTE/transit/search/seeds.h"

#include <array>
#include <cstdlib>

#include "RTE/maps/map_cache.h"
#include "RTE/transit/moves/adjacencies.h"
#include "RTE/transit/search/expansion.h"
#include "RTE/transit/search/lists.h"
#include "RTE/transit/search/new_entry.h"
#include "UNT/core/ok_if.h"
#include "UNT/road/graph/link_attributes.h"
#include "UNT/road/graph/nodes.h"

namespace unt {
namespace {

using Entry_t = _rte_multi_entry_type;
using Goal_t = MDB_rte_goal_type;
using Workspace_t = _rte_multimodal_ws_type;

// The result is in whole metres, with the fraction cut off.
std::uint32_t MetresTo(const Goal_t& goal, bool a) {
    return goal.DistanceTo(a) / gcSemicirclesPerMetre;
}

// For so many metres along the link from which the current side starts.
PathTotals_t TotalsAlongLink(const Workspace_t& ws, std::uint32_t metres, bool towardsA) {
    const Goal_t& goal = ws.StartGoal();
    // On a ferry one is carried, so the time depends on the speed class of the link and nothing is
    // added to the distance walked.
    const bool isCarried = goal.LinkKind() == link_kind::gcFerry;
    const std::uint32_t seconds =
        isCarried ? CarriedSeconds(ws, metres, goal.SpeedTowards(towardsA).speed_class)
                  : ws.speeds[gcWalkingMode].SecondsFor(metres);
    // The estimate is made from the goal's own position, not from the end of the link, so both
    // ends get the same one.
    return {.cost = seconds,
            .elapsed = seconds,
            .walk_distance = isCarried ? 0 : metres,
            .heuristic = SecondsToTarget(ws, goal.posn, ws.walk_heuristic_speed)};
}

// At one end of that link.
Status_t MakeSeed(Workspace_t& ws, const PathTotals_t& totals, bool a, Entry_t*& seed) {
    // A key packs the map's slot and the node into one number. A node too large for that would
    // alias another place, so it ends the search with Failure.
    const Goal_t& goal = ws.StartGoal();
    if (!ws.FitsKey(goal.NodeAt(a))) {
        return Status_t::Failure;
    }
    UNT_TRY(MakeEntry(ws, totals, seed));
    seed->node_key = ws.KeyOf(ws.CurrentSide().start_slot, goal.NodeAt(a));
    seed->via_key = goal.net_ofs;
    seed->mode_index = gcWalkingMode;
    seed->direction = !a;
    seed->SetKind(goal.Has(goal_flag::gcIsStop) ? TransitPlace_t::Stop : TransitPlace_t::Road);
    return Status_t::Ok;
}

Status_t init_list_entry(Workspace_t& ws, bool a) {
    const Goal_t& goal = ws.StartGoal();
    // An end without a node cannot be used, and the other one may still do.
    if (goal.NodeAt(a) == gcNone) {
        return Status_t::Ok;
    }
    Entry_t* entry = nullptr;
    const Status_t status = MakeSeed(ws, TotalsAlongLink(ws, MetresTo(goal, a), a), a, entry);
    // NotFound only drops this end, while any other status ends the whole set-up.
    if (status != Status_t::Ok) {
        return OkIfNotFound(status);
    }
    // The timed side's seed waits in the open list for the main search. Only the walking side goes
    // on from here.
    if (!rte_multimodal_insert_open_entry(ws, entry) || ws.current_side == gcTimedSide) {
        return Status_t::Ok;
    }
    // The flag stays set once either end is a stop, so an end handled after that one is closed
    // without being expanded.
    ws.one_sided |= entry->Kind() == TransitPlace_t::Stop;  // from there one does not walk
    if (ws.one_sided) {
        CloseEntry(ws, entry);
        return Status_t::Ok;
    }
    return rte_expand_multi_open_root(ws, *entry);
}

// Two goals without a link would compare equal, hence the test for gcNone. The nodes are compared
// as well because an end may be missing on one goal only.
bool AreBetweenSameNodes(const Goal_t& one, const Goal_t& other) {
    return one.net_ofs != gcNone && one.map_id == other.map_id && one.net_ofs == other.net_ofs &&
           one.node_a == other.node_a && one.node_b == other.node_b;
}

// From the origin straight on to the destination, where no node lies between them. The way still
// needs one, and has that behind the origin.
Status_t MeetOnLink(Workspace_t& ws) {
    // The target of one side is the start of the other. The destination is therefore read from the
    // side that starts at the origin, and the other way round.
    const std::uint8_t destinationSide = ws.arrive_by ? gcTimedSide : gcWalkingSide;
    const Goal_t& destination = *ws.sides[1 - destinationSide].target_goal;
    const Goal_t& origin = *ws.sides[destinationSide].target_goal;
    if (!AreBetweenSameNodes(origin, destination)) {
        return Status_t::Ok;
    }
    // One moves away from A when the origin is nearer to it. With both at the same spot any end
    // will do, so A is taken if it has a node.
    const bool leavesA = origin.dist_a < destination.dist_a ||
                         (origin.dist_a == destination.dist_a && origin.node_a != gcNone);
    // The subtraction is made in 64 bits because it is negative when the way leads towards A.
    const std::uint32_t metres =
        std::abs(std::int64_t{destination.dist_a} - origin.dist_a) / gcSemicirclesPerMetre;
    std::array<Entry_t*, 2> meeting{};
    // Both entries stand at the same node, and the side of the destination carries all the metres.
    // With the origin 300 m and the destination 500 m from A, that node is A, and the sides get
    // 200 m and 0 m.
    for (const std::uint8_t side : {gcTimedSide, gcWalkingSide}) {
        ws.current_side = side;
        const PathTotals_t totals =
            TotalsAlongLink(ws, side == destinationSide ? metres : 0, !leavesA);
        const Status_t status = IsWithinLimits(ws, totals)
                                    ? MakeSeed(ws, totals, leavesA, meeting[side])
                                    : Status_t::NotFound;
        // If either half is missing, no meeting is recorded, and the search goes on by the nodes.
        if (status != Status_t::Ok) {
            return OkIfNotFound(status);
        }
    }
    ws.best_meeting = {meeting[gcTimedSide], meeting[gcWalkingSide]};
    return Status_t::Ok;
}

// Stations whose access lies on the link from which the timed side starts, so that one need not
// walk by way of its end.
class StationsOnLink_t {
public:
    // Distances are measured from end A if it has a node, and otherwise from B.
    explicit StationsOnLink_t(Workspace_t& ws)
        : mWs(ws), mGoal(ws.StartGoal()), mStartsAtA(mGoal.node_a != gcNone) {}

    Status_t Open() {
        std::uint8_t count = 0;
        UNT_TRY(Read(count));
        // Accesses are listed for both directions of the link. Only those measured from the chosen
        // end can be compared with the start's distance from it.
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
        // The filter names this link, so accesses on the node's other links are left out.
        const _RTE_multi_adj_filter filter{
            .mode_mask = gcAllTransitModes, .read_entrances = true, .strand_filter = mGoal.net_ofs};
        const Status_t status = RTE_get_multimodal_adjs(
            {.multi_wa = &mWs.multi_wa, .map = map, .block = &block, .node = &node}, node.node_id,
            &filter, nullptr, mWs.transit_adjs, count);
        return OkIfSomeOrNone(status);
    }

    Status_t Open(const _RTE_multimodal_adj_type& access) {
        if (!mWs.FitsKey(access.target)) {
            return Status_t::Failure;
        }
        // Both distances count from the same end. A start at 120 m and an access at 300 m are 180
        // m apart, and the sign is dropped because the station may lie on either side of the
        // start.
        const std::int64_t alongLink = std::int64_t{access.walk_link} - MetresTo(mGoal, mStartsAtA);
        const std::uint64_t metres =
            access.walk_access + static_cast<std::uint64_t>(std::abs(alongLink));
        const MoveTime_t time =
            TimeOf(mWs, access, mWs.speeds[gcWalkingMode].SecondsFor(LimitedCost(metres)));
        Entry_t* entry = nullptr;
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

// Both lists need their seeds before the sides can be compared. The current side is set back to
// the timed one afterwards, because the stations are sought from its start and the loops before
// have left the walking side current.
Status_t rte_multimodal_init_lists(Workspace_t& ws) {
    for (const std::uint8_t side : {gcTimedSide, gcWalkingSide}) {
        ws.current_side = side;
        for (const bool a : {true, false}) {
            UNT_TRY(init_list_entry(ws, a));
        }
    }
    UNT_TRY(MeetOnLink(ws));
    ws.current_side = gcTimedSide;
    // One who starts at a stop is in the station already and needs no access.
    const bool mayEnter = ws.transit_allowed && !ws.StartGoal().Has(goal_flag::gcIsStop);
    return mayEnter ? StationsOnLink_t(ws).Open() : Status_t::Ok;
}

}  // namespace unt
