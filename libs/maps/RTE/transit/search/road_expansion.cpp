/*
 * Expands one entry of a transit search. From a road node it follows the roads on foot, goes on
 * over the edge of the map and then enters stations; accesses and stops go straight to
 * expand_multi_adjs(). Each road that passes the checks becomes a new open entry whose parent is
 * the expanded one. Roads once read are kept in the workspace's known nodes, together with the
 * totals of the way that last followed them, so that a later way that is no better is cut off
 * early. At the end the entry is closed.
 */
#include <algorithm>
#include <optional>

#include "RTE/costs/junctions.h"
#include "RTE/maps/map_cache.h"
#include "RTE/transit/moves/adjacencies.h"
#include "RTE/transit/search/expansion.h"
#include "RTE/transit/search/lists.h"
#include "RTE/transit/search/new_entry.h"
#include "RTE/transit/search/progress.h"
#include "RTE/transit/search/workspace.h"
#include "UNT/core/math/headings.h"
#include "UNT/core/ok_if.h"
#include "UNT/road/graph/blocks.h"
#include "UNT/road/graph/nodes.h"

namespace unt {
namespace {

using Adjacency_t = MDB_adj_node_info_type;
using Entry_t = _rte_multi_entry_type;
using Workspace_t = _rte_multimodal_ws_type;

// Ferries and cable cars carry the walker.
bool IsCarried(const Adjacency_t& road) {
    return road.LinkType() == link_type::gcFerry || road.LinkType() == link_type::gcCableCar;
}

// A set bit shuts the class out, so true means closed.
bool IsClosedToWalkers(const Adjacency_t& road) {
    return Bit(road.AccessClasses(), vehicle::gcPedestrian);
}

// Serves a single entry. At first mNode holds no more than the place's id; FindRoads() fills in
// the rest, and all later steps rely on it.
class RoadExpansion_t {
public:
    RoadExpansion_t(Workspace_t& ws, Entry_t& entry)
        : mWs(ws), mEntry(entry), mSlot(ws.SlotOf(entry)) {
        mNode.node_id = ws.PlaceOf(entry);
    }

    // The order matters. FindWayBack() needs the roads, and Follow() needs mBack. LeaveMap()
    // writes into mWs.road_adjs, where mRoads may lie, so the loop over mRoads must be done by
    // then.
    Status_t Run() {
        UNT_TRY(FindRoads());
        FindWayBack();
        for (std::size_t i = 0; i < mRoads.size(); ++i) {
            UNT_TRY(Follow(mRoads[i], mSlot, mKnown != nullptr ? &mKnown->followed[i] : nullptr));
        }
        UNT_TRY(LeaveMap());
        return EnterStations();
    }

private:
    // Another map may have taken its work area meanwhile.
    const MDB_rte_nod_wa_type* Map() { return rte_get_map(mWs.map_cache, mSlot, true, nullptr); }

    Status_t FindRoads() {
        // The place may hold another node, or this node as the other side knows it. So both key
        // and side are compared before anything in it is used.
        mKnown = mWs.known_nodes.PlaceFor(mEntry.node_key, mWs.current_side);
        const bool isKnown =
            mKnown != nullptr && mKnown->key == mEntry.node_key && mKnown->side == mWs.current_side;
        if (!isKnown) {
            UNT_TRY(ReadRoads());
        }
        // If mKnown is still set, it describes this node for this side: ReadRoads() has either
        // filled it or set it to null.
        if (mKnown != nullptr) {
            mKnown->last_cost = mEntry.cost;
            mNode = mKnown->node;
            mAccesses = mKnown->accesses;
            mRoads = std::span(mKnown->roads).first(mKnown->road_count);
        }
        return Status_t::Ok;
    }

    // Keeps them if there is room.
    Status_t ReadRoads() {
        const MDB_rte_nod_wa_type* const map = Map();
        UNT_TRY(map != nullptr ? MDB_get_node_info(*map, mBlock, mNode, &mWs.link_cache)
                               : Status_t::Failure);
        std::uint8_t count = 0;
        // NotFound is no error here: a node may have no roads for walkers, and the count stays as
        // it is.
        UNT_TRY(OkIfNotFound(rte_get_pedestrian_adjs(*map, mNode, mBlock, &mWs.link_cache,
                                                     mWs.road_adjs, count, mAccesses)));
        mRoads = std::span(mWs.road_adjs).first(count);
        // A node with more roads than a record holds is not kept. Its roads stay in the workspace,
        // and with mKnown null the checks against earlier ways are skipped too. Otherwise the
        // whole record is reset first, since the ways of the node that had the place before would
        // make Follow() skip roads of this one.
        if (mKnown != nullptr && count <= KnownNode_t::cMostRoads) {
            *mKnown = {};
            mKnown->key = mEntry.node_key;
            mKnown->side = mWs.current_side;
            mKnown->road_count = count;
            mKnown->accesses = mAccesses;
            mKnown->node = mNode;
            std::ranges::copy(mRoads, mKnown->roads.begin());
        } else {
            mKnown = nullptr;
        }
        return Status_t::Ok;
    }

    void FindWayBack() {
        // The entry came along the link in via_key, so the same link in the other direction leads
        // back. A seed has no parent and therefore no way back, even if its via_key names a link.
        const auto found = std::ranges::find_if(mRoads, [&](const Adjacency_t& road) {
            return road.link_id == mEntry.via_key && road.Direction() != mEntry.direction;
        });
        if (mEntry.parent != nullptr && found != mRoads.end()) {
            mBack = *found;
        }
    }

    // Where the road goes on in a neighbouring map. One that has just come from there does not
    // return.
    Status_t LeaveMap() {
        const bool hasChangedMap = mEntry.parent != nullptr && mWs.SlotOf(*mEntry.parent) != mSlot;
        if (!mNode.Has(node_flag::gcOnEdge) || hasChangedMap) {
            return Status_t::Ok;
        }
        EdgeCrossing_t crossing{.position = mNode.posn};
        if (mBack) {
            // mBack looks back along the road just walked; half a turn makes that the direction of
            // travel.
            crossing.heading = mBack->heading + gcHalfTurn;
        }
        const MDB_rte_nod_wa_type* const map = Map();
        std::uint8_t count = 0;
        MDB_rte_nod_wa_type* newMap = nullptr;
        const Status_t status =
            map != nullptr
                ? rte_get_edge_adjacency(MapsOf(mWs), *map, crossing, mWs.road_adjs, count, newMap)
                : Status_t::Failure;
        // With NotFound no road goes on over there, and the expansion continues with the stations.
        if (status != Status_t::Ok) {
            return OkIfNotFound(status);
        }
        std::int16_t slot = gcNoMapIndex;
        // The slot is part of a node's key, so the neighbouring map needs one before its roads can
        // be followed.
        UNT_TRY(rte_multimodal_add_map(mWs, *newMap, true, slot));
        for (const Adjacency_t& road : std::span(mWs.road_adjs).first(count)) {
            // Null, because the totals in mKnown belong to the node's own roads by index, and
            // these come from another list.
            UNT_TRY(Follow(road, slot, nullptr));
        }
        return Status_t::Ok;
    }

    // The timed side goes in. The other one has come to where that will arrive, and ends.
    Status_t EnterStations() {
        if (!mWs.transit_allowed || !mNode.Has(node_flag::gcExtendedInfo)) {
            return Status_t::Ok;
        }
        const WayTotals_t way{mEntry.cost, mEntry.elapsed, mEntry.walk_distance,
                              static_cast<std::uint8_t>(mEntry.transfers)};
        // If a way that was as good has gone into the stations from here, this one can find
        // nothing better there.
        if (mKnown != nullptr && mKnown->entered.IsAsGoodAs(way)) {
            return Status_t::Ok;
        }
        // Asked for anew, since LeaveMap() may have brought in another map.
        const MDB_rte_nod_wa_type* const map = Map();
        if (map == nullptr) {
            return Status_t::Failure;
        }
        // For a known node ReadRoads() did not run, so mBlock is still empty and its header must
        // be read here.
        mBlock.blk_id = mNode.blk_id;
        UNT_TRY(MDB_rte_get_node_block_header(*map, mBlock, &mWs.link_cache));
        const FilePos_t* const accesses = mAccesses != 0 ? &mAccesses : nullptr;
        if (mWs.current_side == gcWalkingSide) {
            // A plain assignment will do: once it is true, ChooseSide() no longer picks the
            // walking side.
            mWs.one_sided = rte_is_access_available(*map, mBlock, mNode, accesses);
            return Status_t::Ok;
        }
        UNT_TRY(expand_multi_adjs(
            mWs, mEntry, {.map = map, .block = &mBlock, .node = &mNode, .access_pos = accesses}));
        // Who comes out of a station does not go back there.
        const bool entersAll =
            mEntry.parent == nullptr || mEntry.parent->Kind() == TransitPlace_t::Road;
        // An entry that skipped a station must not be noted. Otherwise a later way with the same
        // totals, coming from the road, would be kept out of the station that was skipped.
        if (mKnown != nullptr && entersAll) {
            mKnown->entered = way;
        }
        return Status_t::Ok;
    }

    // `followed` may be null.
    Status_t Follow(const Adjacency_t& road, std::int16_t slot, WayTotals_t* followed) {
        const std::uint32_t target = mWs.KeyOf(slot, road.node);
        const bool isClosed = IsClosedToWalkers(road);
        // Roads closed to walkers can be followed only until the side has reached an open one;
        // LeaveClosedRoads() below sees to that.
        if (road.node == gcNone || LeadsBack(road, target) || IsOwnRoadOfGoal(road, target) ||
            (isClosed && !mWs.CurrentSide().restricted_allowed)) {
            return Status_t::Ok;
        }
        PathTotals_t totals;
        UNT_TRY(AddUp(road, slot, totals));
        // Checked on the 64-bit totals, before memory is spent on an entry.
        if (!IsWithinLimits(mWs, totals)) {
            return Status_t::Ok;
        }
        const WayTotals_t way{static_cast<std::uint16_t>(totals.cost),
                              static_cast<std::uint16_t>(totals.elapsed),
                              static_cast<std::uint16_t>(totals.walk_distance),
                              static_cast<std::uint8_t>(mEntry.transfers)};
        if (followed != nullptr && followed->IsAsGoodAs(way)) {
            return Status_t::Ok;
        }
        Entry_t* next = nullptr;
        UNT_TRY(MakeEntry(mWs, totals, next));
        // When this entry is expanded in its turn, FindWayBack() looks for via_key and direction,
        // and LeadsBack() for the key of its parent.
        next->node_key = target;
        next->via_key = road.link_id;
        next->SetKind(TransitPlace_t::Road);
        next->mode_index = gcWalkingMode;
        next->direction = road.Direction();
        next->speed_class = road.SpeedPair().speed_class;
        next->transfers = mEntry.transfers;
        next->via_transit = mEntry.via_transit;
        next->parent = &mEntry;
        // The side has reached an ordinary road only if the insertion answers true and walkers may
        // use the road.
        if (rte_multimodal_insert_open_entry(mWs, next) && !isClosed) {
            LeaveClosedRoads(mWs);
        }
        // Noted only after MakeEntry() has succeeded, so a failed attempt does not block a later
        // way.
        if (followed != nullptr) {
            *followed = way;
        }
        return Status_t::Ok;
    }

    // The second test also bars a parallel road to the parent's node, and works when FindWayBack()
    // found nothing.
    bool LeadsBack(const Adjacency_t& road, std::uint32_t target) const {
        return (mBack && road.link_id == mBack->link_id &&
                road.Direction() == mBack->Direction()) ||
               (mEntry.parent != nullptr && mEntry.parent->node_key == target);
    }

    // There are entries for both ends of that already.
    bool IsOwnRoadOfGoal(const Adjacency_t& road, std::uint32_t target) const {
        // This side starts at the other side's target, whose road has the ends a and b. From a,
        // only the seed is stopped, and only on that road; from b, any road to a is barred.
        const MDB_rte_goal_type& start = mWs.StartGoal();
        const std::int16_t slot = mWs.CurrentSide().start_slot;
        const std::uint32_t a = mWs.KeyOf(slot, start.node_a), b = mWs.KeyOf(slot, start.node_b);
        const bool leavesSeedAlongIt =
            mEntry.parent == nullptr && mEntry.node_key == a && road.link_id == mEntry.via_key;
        return (leavesSeedAlongIt && target == b) || (mEntry.node_key == b && target == a);
    }

    Status_t AddUp(const Adjacency_t& road, std::int16_t slot, PathTotals_t& totals) const {
        const bool isCarried = IsCarried(road);
        // Widened to 64 bits, so the sums below can't wrap in the entry's smaller members.
        const std::uint64_t seconds =
            isCarried ? CarriedSeconds(mWs, road.length_m, road.SpeedPair().speed_class)
                      : mWs.speeds[gcWalkingMode].SecondsFor(road.length_m);
        // The far end is estimated from heading and length, so its node need not be read just for
        // the heuristic.
        const scposn_type farEnd = RTE_estimate_position(mWs.pos_factor, mNode.posn,
                                                         road.end_heading, road.StraightMetres());
        totals = {
            .cost = mEntry.cost + seconds,
            .elapsed = mEntry.elapsed + seconds,
            .walk_distance = mEntry.walk_distance + std::uint64_t{isCarried ? 0 : road.length_m},
            .heuristic = SecondsToTarget(mWs, farEnd, mWs.walk_heuristic_speed)};
        return AddDislikes(road, slot, seconds, totals.cost);
    }

    // What makes a road worse than the time that it takes.
    Status_t AddDislikes(const Adjacency_t& road, std::int16_t slot, std::uint64_t seconds,
                         std::uint64_t& cost) const {
        // Only the cost grows here, never the elapsed time. With prefer_transit and schedules, 100
        // seconds on foot add 10 and 100 to the weighted cost, or 10 and 50 without schedules. A
        // road closed to walkers adds another 400.
        const _MDB_rte_multi_config_type& cfg = *mWs.config;
        cost += WeightedCost(mWs, gcWalkingMode, seconds);
        if (!IsCarried(road)) {
            cost += seconds / 10;
            if (cfg.prefer_transit) {
                cost += mWs.multi_wa.HasSchedules() ? seconds : seconds / 2;
            }
        }
        // A seed has no road behind it, so there is no turn to pay for.
        if (mBack) {
            cost += rte_get_ped_turn_cost(*mBack, road, cfg.ped_turn_parameter);
        }
        if (IsClosedToWalkers(road)) {
            cost += 4 * seconds;
        }
        bool isCovered = false;
        // The transit file is asked only about flagged roads. With a factor of 2, 100 seconds on a
        // covered one add 200.
        if (road.IsFlaggedForWalkers()) {
            UNT_TRY(HasTransit(slot, isCovered));
        }
        cost += isCovered ? cfg.flagged_walk_factor * seconds : 0;
        return Status_t::Ok;
    }

    Status_t HasTransit(std::int16_t slot, bool& isCovered) const {
        const Status_t status =
            mWs.multi_wa.IsOpen()
                ? MDB_is_multi_rte_map(
                      mWs.multi_wa, rte_get_map_cache_node(mWs.map_cache, slot)->map_id, isCovered)
                : Status_t::NotFound;
        // Without an open file, or when it doesn't know the map, isCovered stays false and nothing
        // is added.
        return OkIfNotFound(status);
    }

    Workspace_t& mWs;
    Entry_t& mEntry;
    const std::int16_t mSlot;
    MDB_rte_node_block_type mBlock;
    MDB_rte_node_info_type mNode;
    FilePos_t mAccesses = 0;  // where the list of the node's accesses begins; 0: not known
    // Null when the roads are not kept; then no earlier ways are known either.
    KnownNode_t* mKnown = nullptr;
    // Owns nothing: it looks into mKnown->roads or mWs.road_adjs.
    std::span<const Adjacency_t> mRoads;
    // A copy, because LeaveMap() overwrites mWs.road_adjs and still needs this for the turn costs.
    std::optional<Adjacency_t> mBack;
};

Status_t LeaveTransitPlace(Workspace_t& ws, Entry_t& entry) {
    if (entry.Kind() == TransitPlace_t::Stop) {
        return expand_multi_adjs(ws, entry, {});
    }
    // Unlike a stop, an access is expanded with its street map; if that can't be had, the search
    // fails.
    const auto* const map = rte_get_map(ws.map_cache, ws.SlotOf(entry), true, nullptr);
    return map != nullptr ? expand_multi_adjs(ws, entry, {.map = map}) : Status_t::Failure;
}

}  // namespace

Status_t rte_expand_multi_open_root(Workspace_t& ws, Entry_t& entry) {
    // Remembered so that the walking side's list is emptied only by the expansion that ends that
    // side.
    const bool wasOneSided = ws.one_sided;
    UNT_TRY(OkIfNotFound(entry.Kind() == TransitPlace_t::Road ? RoadExpansion_t(ws, entry).Run()
                                                              : LeaveTransitPlace(ws, entry)));
    UNT_TRY(rte_multimodal_update_progress(ws, transit_phase::gcExpanded, &entry, entry.parent));
    // Must come before the loop below: an entry of the walking side would still be in the open
    // list and be dropped with the others.
    CloseEntry(ws, &entry);
    MultimodalSide_t& walking = ws.sides[gcWalkingSide];
    while (ws.one_sided && !wasOneSided && walking.open_list.root != nullptr) {
        DropOpenEntry(ws, walking, walking.open_list.root);
    }
    return Status_t::Ok;
}

}  // namespace unt
