/*
 * Takes one entry of a search side and makes entries for the places that can be reached from it in
 * one move. rte_expand_multi_open_root is the way in: a road node goes through RoadExpansion_t, a
 * stop or an access goes straight to the transit moves. At a road node its own roads come first,
 * then those across the edge of the map, then stations. These steps share ws.road_adjs, which the
 * crossing overwrites, and the current side decides what a station means. After a success the
 * entry is closed.
 */
#include <algorithm>
#include <optional>

#include "UNT/road/graph/nodes.h"
#include "UNT/route/costs/junctions.h"
#include "UNT/route/maps/map_cache.h"
#include "UNT/route/restrictions/node_site.h"
#include "UNT/transit/moves/adjacencies.h"
#include "UNT/transit/search/expansion.h"
#include "UNT/transit/search/lists.h"
#include "UNT/transit/search/new_entry.h"
#include "UNT/transit/search/progress.h"
#include "UNT/transit/search/workspace.h"

namespace unt {
namespace {

using Adjacency_t = MDB_adj_node_info_type;
using Entry_t = _rte_multi_entry_type;
using Workspace_t = _rte_multimodal_ws_type;

// Ferries and cable cars carry the walker.
bool IsCarried(const Adjacency_t& road) {
    return road.LinkType() == link_type::gcFerry || road.LinkType() == link_type::gcCableCar;
}

bool IsClosedToWalkers(const Adjacency_t& road) {
    return Bit(road.AccessClasses(), vehicle::gcPedestrian);
}

// Nobody knows what for; such roads cost more where there is public transport.
bool IsFlagged(const Adjacency_t& road) {
    return Bits(road.adj_lnk_byte2, 0, 3) == 1;
}

// Lives for one entry, whose key gives the map slot and the node number. Recall or Read fills
// mNode and mAccesses, and FindWayBack fills mBack; the later steps read them, so the order in Run
// matters.
class RoadExpansion_t {
public:
    RoadExpansion_t(Workspace_t& ws, Entry_t& entry)
        : mWs(ws), mEntry(entry), mSlot(ws.SlotOf(entry)) {
        mNode.node_id = ws.PlaceOf(entry);
    }

    Status_t Run() {
        std::uint8_t count = 0;
        UNT_TRY(Recall(count) ? Status_t::Ok : Read(count));
        FindWayBack(count);
        // The node's own roads must be done before LeaveMap, which writes the neighbour's roads
        // into the same list.
        UNT_TRY(Follow(count, mSlot));
        UNT_TRY(LeaveMap());
        return EnterStations();
    }

private:
    // Another map may have taken its work area meanwhile.
    const MDB_rte_nod_wa_type* Map() { return rte_get_map(mWs.map_cache, mSlot, true, nullptr); }

    // Each key has one place, the remainder of its product with cSpread, and nodes that share a
    // place displace each other. With a memory of size zero the result is null, and Run reads the
    // node from its map.
    KnownRoadNode_t* PlaceInMemory() {
        constexpr std::uint32_t cSpread = 2654435761;
        const std::size_t size = mWs.known_nodes.size();
        return size != 0 ? &mWs.known_nodes[mEntry.node_key * cSpread % size] : nullptr;
    }

    bool Recall(std::uint8_t& count) {
        const KnownRoadNode_t* const known = PlaceInMemory();
        // The place may hold another node with the same remainder, so the whole key decides.
        if (known == nullptr || known->node_key != mEntry.node_key) {
            return false;
        }
        mNode = known->node;
        mAccesses = known->accesses;
        count = known->road_count;
        std::copy_n(known->roads.begin(), count, mWs.road_adjs.begin());
        return true;
    }

    Status_t Read(std::uint8_t& count) {
        const MDB_rte_nod_wa_type* const map = Map();
        UNT_TRY(map != nullptr ? MDB_get_node_info(*map, mBlock, mNode, &mWs.link_cache)
                               : Status_t::Failure);
        // NotFound must not end the expansion here, for a node without roads to walk may still lie
        // on an edge or have a station.
        UNT_TRY(OkIfNotFound(rte_get_pedestrian_adjs(*map, mNode, mBlock, &mWs.link_cache,
                                                     mWs.road_adjs, count, mAccesses)));
        KnownRoadNode_t* const known = PlaceInMemory();
        // A node with more roads than a place can hold is not remembered, and the place keeps what
        // it had.
        if (known != nullptr && count <= known->roads.size()) {
            *known = {mEntry.node_key, mNode, mAccesses, count, {}};
            std::copy_n(mWs.road_adjs.begin(), count, known->roads.begin());
        }
        return Status_t::Ok;
    }

    // Looks for the link by which the entry was reached, seen in the other direction: after link 7
    // in direction 1 it wants link 7 in direction 0. A seed has no parent, so mBack stays empty,
    // and with it go the turn costs and the first test of LeadsBack.
    void FindWayBack(std::uint8_t count) {
        const auto roads = std::span(mWs.road_adjs).first(count);
        const auto found = std::ranges::find_if(roads, [&](const Adjacency_t& road) {
            return road.link_id == mEntry.via_key && road.Direction() != mEntry.direction;
        });
        if (mEntry.parent != nullptr && found != roads.end()) {
            // This is a copy because LeaveMap overwrites the list that `found` points into.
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
        constexpr std::uint8_t cHalfTurn = 128;
        EdgeCrossing_t crossing{.position = mNode.posn};
        if (mBack) {
            // The road back points to where the way came from. Half a turn, 128 of 256 steps,
            // makes it the heading of travel: 64 becomes 192.
            crossing.heading = mBack->heading + cHalfTurn;
        }
        const MDB_rte_nod_wa_type* const map = Map();
        std::uint8_t count = 0;
        MDB_rte_nod_wa_type* newMap = nullptr;
        const Status_t status =
            map != nullptr
                ? rte_get_edge_adjacency(MapsOf(mWs), *map, crossing, mWs.road_adjs, count, newMap)
                : Status_t::Failure;
        if (status != Status_t::Ok) {
            return OkIfNotFound(status);
        }
        std::int16_t slot = gcNoMapIndex;
        // The neighbour needs a slot of its own first, as the keys of its nodes are made from slot
        // and node number.
        UNT_TRY(rte_multimodal_add_map(mWs, *newMap, true, slot));
        return Follow(count, slot);
    }

    // The timed side goes in. The other one has come to where that will arrive, and ends.
    Status_t EnterStations() {
        if (!mWs.transit_allowed || !mNode.Has(node_flag::gcExtendedInfo)) {
            return Status_t::Ok;
        }
        // LeaveMap may have brought in another map, so the pointer is fetched again. The node is
        // read again too, because Recall restores mNode but not mBlock.
        const MDB_rte_nod_wa_type* const map = Map();
        UNT_TRY(map != nullptr ? MDB_get_node_info(*map, mBlock, mNode, &mWs.link_cache)
                               : Status_t::Failure);
        const FilePos_t* const accesses = mAccesses != 0 ? &mAccesses : nullptr;
        if (mWs.current_side == gcWalkingSide) {
            // The flag is all that happens here; rte_expand_multi_open_root sees the change and
            // empties the open list of the walking side.
            mWs.one_sided = rte_is_access_available(*map, mBlock, mNode, accesses);
            return Status_t::Ok;
        }
        return expand_multi_adjs(
            mWs, mEntry, {.map = map, .block = &mBlock, .node = &mNode, .access_pos = accesses});
    }

    Status_t Follow(std::uint8_t count, std::int16_t slot) {
        for (const Adjacency_t& road : std::span(mWs.road_adjs).first(count)) {
            UNT_TRY(Follow(road, slot));
        }
        return Status_t::Ok;
    }

    // Makes an entry for the far end of one road. `slot` belongs to that far end, and after a
    // crossing it differs from the slot of mEntry. A road that is passed over gives Ok, so that
    // the loop goes on with the next one.
    Status_t Follow(const Adjacency_t& road, std::int16_t slot) {
        const std::uint32_t target = mWs.KeyOf(slot, road.node);
        const bool isClosed = IsClosedToWalkers(road);
        if (road.node == gcNone || LeadsBack(road, target) || IsOwnRoadOfGoal(road, target) ||
            (isClosed && !mWs.CurrentSide().restricted_allowed)) {
            return Status_t::Ok;
        }
        PathTotals_t totals;
        UNT_TRY(AddUp(road, slot, totals));
        // Comes before MakeEntry, so that a way beyond the limits uses up no entry.
        if (!IsWithinLimits(mWs, totals)) {
            return Status_t::Ok;
        }
        Entry_t* next = nullptr;
        UNT_TRY(MakeEntry(mWs, totals, next));
        next->node_key = target;
        // When the new entry is expanded in its turn, FindWayBack searches for this link and the
        // opposite of the direction below.
        next->via_key = road.link_id;
        next->SetKind(TransitPlace_t::Road);
        next->mode_index = gcWalkingMode;
        next->direction = road.Direction();
        next->speed_class = road.SpeedPair().speed_class;
        // Walking on is no change of vehicle, so both values pass from the parent as they are.
        next->transfers = mEntry.transfers;
        next->via_transit = mEntry.via_transit;
        next->parent = &mEntry;
        // LeaveClosedRoads waits for an entry that the list has accepted and that came over an
        // open road.
        if (rte_multimodal_insert_open_entry(mWs, next) && !isClosed) {
            LeaveClosedRoads(mWs);
        }
        return Status_t::Ok;
    }

    // The first test knows the link itself, whatever key its far end has. The second stops every
    // road to the parent's node, by whichever link it goes.
    bool LeadsBack(const Adjacency_t& road, std::uint32_t target) const {
        return (mBack && road.link_id == mBack->link_id &&
                road.Direction() == mBack->Direction()) ||
               (mEntry.parent != nullptr && mEntry.parent->node_key == target);
    }

    // There are entries for both ends of that already.
    bool IsOwnRoadOfGoal(const Adjacency_t& road, std::uint32_t target) const {
        const MDB_rte_goal_type& start = mWs.StartGoal();
        const std::int16_t slot = mWs.CurrentSide().start_slot;
        const std::uint32_t a = mWs.KeyOf(slot, start.node_a), b = mWs.KeyOf(slot, start.node_b);
        // A seed carries the start link as its via_key. From a, the road is dropped if it is that
        // link, leaves a seed and ends at b; from b, the two keys alone decide.
        const bool leavesSeedAlongIt =
            mEntry.parent == nullptr && mEntry.node_key == a && road.link_id == mEntry.via_key;
        return (leavesSeedAlongIt && target == b) || (mEntry.node_key == b && target == a);
    }

    // Time and distance get the plain figures, and AddDislikes raises the cost alone. So a
    // disliked road is chosen less readily but does not seem to take longer.
    Status_t AddUp(const Adjacency_t& road, std::int16_t slot, PathTotals_t& totals) const {
        const bool isCarried = IsCarried(road);
        const std::uint64_t seconds =
            isCarried ? CarriedSeconds(mWs, road.length_m, road.SpeedPair().speed_class)
                      : mWs.speeds[gcWalkingMode].SecondsFor(road.length_m);
        const scposn_type farEnd = RTE_estimate_position(mWs.pos_factor, mNode.posn,
                                                         road.end_heading, road.StraightMetres());
        // The sums are 64 bits wide, so that IsWithinLimits sees them before they could wrap at
        // 32.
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
        const _MDB_rte_multi_config_type& cfg = *mWs.config;
        cost += WeightedCost(mWs, gcWalkingMode, seconds);
        // A walk of 100 s adds 10 here, and with prefer_transit another 100 where there are
        // schedules, or 50 without. Below 10 s the tenth rounds down to nothing.
        if (!IsCarried(road)) {
            cost += seconds / 10;
            if (cfg.prefer_transit) {
                cost += mWs.multi_wa.HasSchedules() ? seconds : seconds / 2;
            }
        }
        if (mBack) {
            cost += rte_get_ped_turn_cost(*mBack, road, cfg.ped_turn_parameter);
        }
        if (IsClosedToWalkers(road)) {
            // Together with the time itself, 100 s on a closed road count as 500 before the other
            // additions.
            cost += 4 * seconds;
        }
        bool isCovered = false;
        // The transit file is asked for flagged roads only, since the factor below applies to no
        // others.
        if (IsFlagged(road)) {
            UNT_TRY(HasTransit(slot, isCovered));
        }
        cost += isCovered ? cfg.flagged_walk_factor * seconds : 0;
        return Status_t::Ok;
    }

    // Without an open transit file, or when that does not know the map, isCovered keeps the false
    // that the caller gave it, and the search goes on.
    Status_t HasTransit(std::int16_t slot, bool& isCovered) const {
        const Status_t status =
            mWs.multi_wa.IsOpen()
                ? MDB_is_multi_rte_map(
                      mWs.multi_wa, rte_get_map_cache_node(mWs.map_cache, slot)->map_id, isCovered)
                : Status_t::NotFound;
        return OkIfNotFound(status);
    }

    Workspace_t& mWs;
    Entry_t& mEntry;
    const std::int16_t mSlot;
    // Filled by Read and EnterStations; after Recall it holds nothing of this node yet.
    MDB_rte_node_block_type mBlock;
    MDB_rte_node_info_type mNode;
    FilePos_t mAccesses = 0;  // where the list of the node's accesses begins; 0: not known
    // Empty for a seed, and where none of the node's roads matches the entry's link.
    std::optional<Adjacency_t> mBack;
};

// A stop is expanded without a map. Another transit place needs the map of its slot, and not
// getting it is a failure.
Status_t LeaveTransitPlace(Workspace_t& ws, Entry_t& entry) {
    if (entry.Kind() == TransitPlace_t::Stop) {
        return expand_multi_adjs(ws, entry, {});
    }
    const auto* const map = rte_get_map(ws.map_cache, ws.SlotOf(entry), true, nullptr);
    return map != nullptr ? expand_multi_adjs(ws, entry, {.map = map}) : Status_t::Failure;
}

}  // namespace

// NotFound from the expansion counts as having no further moves, and the entry is closed all the
// same. Other errors return at once, before it is closed.
Status_t rte_expand_multi_open_root(Workspace_t& ws, Entry_t& entry) {
    // Kept from before the expansion, which may set one_sided. The loop below runs at that change
    // only and drops what the walking side still has open, as that side goes no further.
    const bool wasOneSided = ws.one_sided;
    UNT_TRY(OkIfNotFound(entry.Kind() == TransitPlace_t::Road ? RoadExpansion_t(ws, entry).Run()
                                                              : LeaveTransitPlace(ws, entry)));
    UNT_TRY(rte_multimodal_update_progress(ws, transit_phase::gcExpanded, &entry, entry.parent));
    CloseEntry(ws, &entry);
    MultimodalSide_t& walking = ws.sides[gcWalkingSide];
    while (ws.one_sided && !wasOneSided && walking.open_list.root != nullptr) {
        DropOpenEntry(ws, walking, walking.open_list.root);
    }
    return Status_t::Ok;
}

}  // namespace unt
