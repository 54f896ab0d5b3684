/*
 * Turns either a finished search or two goals close to each other into a route: totals in the
 * header, and a chain of node records. The short way out tries one link first and then a node that
 * both goals' links share, and answers NotFound when neither will do. After a search, the two
 * halves are walked from the meeting node outwards, freeing closed list entries on the way; each
 * half is costed and compacted before the pieces between goals and nodes are added. Each
 * direction's target is the other end, so `wa.bwd.target_goal` is the start and
 * `wa.fwd.target_goal` the destination.
 */
#include "RTE/assembly/tracing.h"

#include <algorithm>
#include <new>
#include <optional>

#include "RTE/costs/places.h"
#include "RTE/graph/access.h"
#include "RTE/guide/maneuver.h"
#include "RTE/lists/closed_list.h"
#include "RTE/lists/validation.h"
#include "RTE/maps/map_cache.h"
#include "RTE/search/entry_links.h"
#include "RTE/search/first_entries.h"
#include "RTE/travel/fuel.h"
#include "RTE/travel/speeds.h"
#include "UNT/road/graph/link_attributes.h"

namespace unt {
namespace {

using Goal_t = MDB_rte_goal_type;
using Record_t = _mdb_rte_node_link_t;

// A record before it knows anything of its link.
MDB_rte_node_id_type BareNode(std::uint32_t mapId, std::uint32_t node) {
    return {.map_id = mapId,
            .link_id = gcNoId24,
            .node_id = node,
            .speed_category = gcNoSpeedClass,
            .speed_limit_step = gcClassSpeedStep,
            .elevation = gcUnknownElevation};
}

// Takes a search id, which holds map index and node index in one, and stores the map's own id with
// the bare node index. An empty heap is first refilled by defragmenting the closed list, which may
// move entries, so hold no pointer to an entry across this call. On Full, neither `record` nor the
// node count has changed.
Status_t MakeRecord(RTE_wa_type& wa, std::uint32_t nodeId, TracedRoute_t& route,
                    Record_t*& record) {
    if (wa.list_mem.heap.free_count == 0) {
        (void)rte_clist_defrag_block(wa);
    }
    void* const block = mdb_blk_heap_alloc(wa.list_mem.heap);
    if (block == nullptr) {
        return Status_t::Full;
    }
    const std::uint32_t mapId = rte_get_map_cache_node(wa.map_cache, wa.MapOf(nodeId))->map_id;
    record = new (block) Record_t{BareNode(mapId, wa.IndexOf(nodeId))};
    ++route.header.node_count;
    return Status_t::Ok;
}

// The pieces between the goals and the route's nodes

struct EndPiece_t {
    std::uint32_t metres = 0, seconds = 0, fuel = 0;
};

// A ferry goes at its own speed, and burns none of the vehicle's fuel.
EndPiece_t PieceOf(const RTE_wa_type& wa, const Goal_t& goal, std::uint32_t metres, bool towardsA) {
    const SpeedPair_t pair = goal.SpeedTowards(towardsA);
    if (goal.LinkKind() == link_kind::gcFerry) {
        return {metres, SecondsFor(wa, metres, gcDefaultClassSpeeds[pair.speed_class])};
    }
    const std::uint16_t speed = SpeedOf(wa, pair);
    return {metres, SecondsFor(wa, metres, speed),
            RTE_spd_dist_to_fuel_cost(wa, metres, pair, speed)};
}

// A route without a search knows only the classes of its links.
EndPiece_t PieceAtClassSpeed(const RTE_wa_type& wa, const Goal_t& goal, std::uint32_t metres,
                             bool towardsA) {
    // Only the seconds are replaced, for ferries too. The fuel is still that for the speed PieceOf
    // chose.
    EndPiece_t piece = PieceOf(wa, goal, metres, towardsA);
    piece.seconds =
        SecondsFor(wa, metres, wa.class_speeds.dmps[goal.SpeedTowards(towardsA).speed_class]);
    return piece;
}

void AddToTotals(const EndPiece_t& piece, MDB_rte_type& header) {
    header.total_distance += piece.metres;
    header.total_time += piece.seconds;
    header.total_cost += piece.fuel;
}

// No record comes before the first node, so the way from the start to it is kept in the header's
// base fields.
void SetFirstPiece(const EndPiece_t& piece, MDB_rte_type& header) {
    header.base_distance = piece.metres;
    header.base_time = piece.seconds;
    header.base_cost = piece.fuel;
    AddToTotals(piece, header);
}

// The last record carries the way on from its node to the destination. Its other flags are kept.
void SetLastPiece(const EndPiece_t& piece, bool fromA, Record_t& last, MDB_rte_type& header) {
    last.distance = piece.metres;
    last.travel_time = piece.seconds;
    last.cost = piece.fuel;
    last.flags = fromA ? last.flags | route_node_flag::gcAlongLink
                       : last.flags & ~route_node_flag::gcAlongLink;
    AddToTotals(piece, header);
}

// Without a search

// With a node between them, the two measure their distances from different nodes.
std::optional<EndPiece_t> WayAlongLink(const RTE_wa_type& wa, const Goal_t& start,
                                       const Goal_t& destination) {
    if (!AreOnOnePiece(start, destination)) {
        return std::nullopt;
    }
    const bool byA = start.node_a != gcNone;
    const std::uint32_t from = start.DistanceTo(byA), to = destination.DistanceTo(byA);
    // Both distances count from the same node, A if the start has one and B otherwise. Going from
    // 300 to 100 means towards A when they count from A, but towards B when they count from B.
    const bool towardsA = (to < from) == byA;
    // Where a link ends without a node, only being one-way closes that direction.
    const bool isAllowed = start.NodeAt(towardsA) != gcNone
                               ? start.MayUse(towardsA)
                               : !start.Has(goal_flag::gcOneWay) || !towardsA;
    // Goals at the same spot pass even where the direction is closed, since nothing is driven: the
    // piece has length 0.
    if (!isAllowed && from != to) {
        return std::nullopt;
    }
    const std::uint32_t length = std::max(from, to) - std::min(from, to);
    return PieceAtClassSpeed(wa, start, length / gcSemicirclesPerMetre, towardsA);
}

struct SharedNode_t {
    bool start_a = false, destination_a = false;  // which end of each it is
};

// Of two, the one with the shorter way.
std::optional<SharedNode_t> FindSharedNode(const Goal_t& start, const Goal_t& destination) {
    // Summed in 64 bits, so that two long distances can't wrap around.
    const auto lengthOver = [&](SharedNode_t node) {
        return std::uint64_t{start.DistanceTo(node.start_a)} +
               destination.DistanceTo(node.destination_a);
    };
    // The links may meet with either end, so all four pairings are tried. Two links that share
    // both nodes can match twice: 400 + 100 over one node loses to 50 + 200 over the other. On a
    // tie the earlier pairing stays.
    std::optional<SharedNode_t> best;
    for (const SharedNode_t node :
         {SharedNode_t{true, true}, {true, false}, {false, true}, {false, false}}) {
        if (start.MayUse(node.start_a) && destination.MayUse(node.destination_a) &&
            start.NodeAt(node.start_a) == destination.NodeAt(node.destination_a) &&
            (!best || lengthOver(node) < lengthOver(*best))) {
            best = node;
        }
    }
    return best;
}

// Both goals must be in the same map, because the node's id is built with the start's map index.
// The checks that can refuse the node come before the record is made, so a refusal leaves the
// route without nodes.
Status_t JoinAtNode(RTE_wa_type& wa, SharedNode_t shared, TracedRoute_t& route) {
    const Goal_t& start = *wa.bwd.target_goal;
    const Goal_t& destination = *wa.fwd.target_goal;
    MDB_rte_node_info_type node{.node_id = start.NodeAt(shared.start_a)};
    const std::uint32_t nodeId =
        NodeId(wa.bwd.target_map_index, wa.IndexOf(node.node_id), wa.cfg->node_id_bits);
    MDB_rte_node_block_type block;
    MDB_rte_nod_wa_type* map = nullptr;
    UNT_TRY(GetMapOf(wa, nodeId, map));
    UNT_TRY(rte_get_node_info_ex(*map, block, node, &wa));
    if (node.HasRestrictions() || IsBarredByArea(wa, *map, start, node.posn) ||
        IsBarredByArea(wa, *map, destination, node.posn)) {
        return Status_t::NotFound;
    }
    UNT_TRY(MakeRecord(wa, nodeId, route, route.first));
    const auto pieceOf = [&](const Goal_t& goal, bool a, bool towardsA) {
        return PieceAtClassSpeed(wa, goal, MetresOf(goal.DistanceTo(a)), towardsA);
    };
    // The start's piece runs towards the shared node and the destination's away from it. If the
    // shared node is the destination's A end, that piece is driven towards B.
    SetFirstPiece(pieceOf(start, shared.start_a, shared.start_a), route.header);
    SetLastPiece(pieceOf(destination, shared.destination_a, !shared.destination_a),
                 shared.destination_a, *route.first, route.header);
    // A turn needs a stretch of road on both sides of the node. With a goal right at it, none is
    // set.
    if (start.DistanceTo(shared.start_a) != 0 &&
        destination.DistanceTo(shared.destination_a) != 0) {
        guide::SetTurn(*route.first,
                       guide::Reversed(guide::AngleAt(destination, shared.destination_a)) -
                           guide::AngleAt(start, shared.start_a));
    }
    return Status_t::Ok;
}

// After a search

// Walks one half from the meeting to its origin. It goes by keys, because making a record may move
// the entries.
class HalfWalk_t {
public:
    HalfWalk_t(RTE_wa_type& wa, RTE_srch_wa_type& search, const RTE_seg_id_type& meeting)
        : mWa(wa), mSearch(search), mKey(meeting) {}

    // Frees the entry that it stands on, and goes to its parent. False when that is the origin.
    bool Step() {
        // The entry is looked up anew at each step, as its address may have changed since the last
        // one. It must have a parent, so a walk can't begin at the origin.
        RTE_clist_entry_type* const entry = RTE_clist_find_seg(mWa, mSearch, mKey);
        // The origin gets no record. With the meeting M, its parent X and the origin above that,
        // the first step returns true and stands on X, and the second returns false.
        const bool hasNext = entry->parent->parent != nullptr;
        mLink = entry->link_word.link_id;
        mIsBackward = entry->entry_flags.backward;
        // Taken before the entry is freed, since the parent is reached through it.
        mKey = entry->parent->Key();
        free_clist_entry(mWa, mSearch, entry);
        return hasNext;
    }

    std::uint32_t Node() const { return mKey.node_id; }

    // That of the last step.
    void GiveLinkTo(Record_t& record) const {
        // Valid only after a step. The flags are overwritten as a whole, not added to.
        record.link_id = mLink;
        record.flags = mIsBackward ? route_node_flag::gcFromBackwardSearch : 0;
    }

private:
    RTE_wa_type& mWa;
    RTE_srch_wa_type& mSearch;
    RTE_seg_id_type mKey;
    std::uint32_t mLink = gcNoId24;
    bool mIsBackward = false;
};

Status_t TraceForwardHalf(RTE_wa_type& wa, TracedRoute_t& route, Record_t*& meeting) {
    UNT_TRY(MakeRecord(wa, route.meeting_node, route, meeting));
    route.first = meeting;
    // After a step, the link is that of the entry just left, and the node is its parent. The new
    // record thus holds the link that leads from its node on towards the meeting.
    for (HalfWalk_t walk(wa, wa.fwd, wa.best_solution.fwd); walk.Step();) {
        Record_t* record = nullptr;
        UNT_TRY(MakeRecord(wa, walk.Node(), route, record));
        walk.GiveLinkTo(*record);
        // Puts the record in front, since the walk runs against the direction of travel. Meeting
        // M, then X, then Y becomes Y, X, M.
        record->next = std::exchange(route.first, record);
    }
    return Status_t::Ok;
}

Status_t TraceBackwardHalf(RTE_wa_type& wa, TracedRoute_t& route, Record_t& meeting) {
    // The meeting also ended the forward half, so its link data starts afresh here, with only map
    // and node kept.
    static_cast<MDB_rte_node_id_type&>(meeting) = BareNode(meeting.map_id, meeting.node_id);
    Record_t* last = &meeting;
    // Here the parent lies nearer the destination, so the link goes to the record before the new
    // one. The last step returns false and gives no link, which leaves the final record with
    // `gcNoId24`.
    for (HalfWalk_t walk(wa, wa.bwd, wa.best_solution.bwd); walk.Step(); last = last->next) {
        walk.GiveLinkTo(*last);
        UNT_TRY(MakeRecord(wa, walk.Node(), route, last->next));
    }
    return Status_t::Ok;
}

// IsEndA only picks a candidate. The comparison then makes sure that the record really is that end
// of the goal's link, in the goal's map, and fails otherwise.
Status_t FindEnd(const Record_t& record, const Goal_t& goal, bool& a) {
    a = IsEndA(goal, record.node_id);
    return record.map_id == goal.map_id && record.node_id == goal.NodeAt(a) ? Status_t::Ok
                                                                            : Status_t::Failure;
}

Status_t AddEndPieces(const RTE_wa_type& wa, TracedRoute_t& route) {
    const Goal_t& start = *wa.bwd.target_goal;
    const Goal_t& destination = *wa.fwd.target_goal;
    // Searched for in the chain as it is after compaction, rather than remembered from the walk.
    Record_t* last = route.first;
    while (last->next != nullptr) {
        last = last->next;
    }
    bool toA = false, fromA = false;
    UNT_TRY(FindEnd(*route.first, start, toA));
    UNT_TRY(FindEnd(*last, destination, fromA));
    SetFirstPiece(PieceOf(wa, start, MetresOf(start.DistanceTo(toA)), toA), route.header);
    SetLastPiece(PieceOf(wa, destination, MetresOf(destination.DistanceTo(fromA)), !fromA), fromA,
                 *last, route.header);
    return Status_t::Ok;
}

}  // namespace

// Goals in different maps, a minimum distance, a shaped route or an area in between each call for
// a real search, however near the goals are.
Status_t JoinWithoutSearch(RTE_wa_type& wa, TracedRoute_t& route) {
    const Goal_t& start = *wa.bwd.target_goal;
    const Goal_t& destination = *wa.fwd.target_goal;
    if (wa.fwd.target_map_index != wa.bwd.target_map_index || wa.cfg->min_distance != 0 ||
        wa.shaped != nullptr || IsAreaBetweenGoals(wa)) {
        return Status_t::NotFound;
    }
    if (const std::optional<EndPiece_t> piece = WayAlongLink(wa, start, destination)) {
        // This route has no nodes: `route.first` and the node count stay untouched, and the whole
        // way is in the base fields and the totals.
        SetFirstPiece(*piece, route.header);
        return Status_t::Ok;
    }
    const std::optional<SharedNode_t> shared = FindSharedNode(start, destination);
    return shared ? JoinAtNode(wa, *shared, route) : Status_t::NotFound;
}

// The forward half is compacted first, which makes room for the other.
Status_t TraceSolution(RTE_wa_type& wa, const RouteAttempt_t& attempt, TracedRoute_t& route) {
    const auto compact = [&](Record_t* first, bool backwardHalf) {
        return compact_route(wa, route.header, first, backwardHalf, route.matches,
                             attempt.goal_route, attempt.join_info);
    };
    // Has to come before the walks, which take entries out of the closed list.
    AssertListsIfAsked(wa);
    route.meeting_node = wa.best_solution.fwd.node_id;
    Record_t* meeting = nullptr;
    UNT_TRY(TraceForwardHalf(wa, route, meeting));
    // The costs are worked out on the full chain, before compaction changes it.
    UNT_TRY(get_route_money_costs(wa, route.header, route.first, true));
    // When the start's piece leads straight to the meeting, the half is that one node and there is
    // nothing to compact.
    if (route.first != meeting) {
        UNT_TRY(compact(route.first, false));
    }
    // The meeting's record ends the first half and begins the second, so it has to outlast the
    // first compaction.
    UNT_TRY(TraceBackwardHalf(wa, route, *meeting));
    UNT_TRY(get_route_money_costs(wa, route.header, meeting, false));
    UNT_TRY(compact(meeting, true));
    return AddEndPieces(wa, route);
}

}  // namespace unt
