/*
 * Fills in the records of one half of a route, merges neighbours that go on alike, and in a
 * separate call collects the tolls. Run() walks the list once: Describe() reads a record's link
 * from the map, counts the vias on it and compares it with an old route, and only then may the
 * record merge into the one before. Both halves work on the same via counts and join, so the
 * forward half has to come first.
 */
#include "RTE/assembly/compaction.h"

#include <algorithm>
#include <optional>
#include <tuple>
#include <utility>

#include "RTE/existing/iterators.h"
#include "RTE/graph/access.h"
#include "RTE/maps/map_cache.h"
#include "RTE/records/money.h"
#include "RTE/restrictions/fees.h"
#include "RTE/restrictions/speed_limits.h"
#include "RTE/search/via_stages.h"
#include "UNT/nearest/road_rules.h"

namespace unt {
namespace {

using Record_t = _mdb_rte_node_link_t;
using Map_t = MDB_rte_nod_wa_type;

// The way from one node of a route to the next, as one of the two lists it.
struct Way_t {
    NodeSite_t site;
    MDB_adj_node_info_type adj;
    bool is_reversed = false;  // `site` is the later node

    bool Direction() const { return adj.Direction() != is_reversed; }
};

// NotFound when the node has no such adjacency. A link that is a ring has two, and the route took
// the shorter one that is open.
Status_t ReadWay(RTE_wa_type& wa, const Map_t& map, std::uint32_t from, std::uint32_t to,
                 std::uint32_t link, bool reversed, Way_t& way) {
    std::array<MDB_adj_node_info_type, gcMaxAdjacencies> adjs;
    std::uint8_t count = 0;
    UNT_TRY(ReadNodeSite(map, &wa, reversed ? to : from,
                         {.all_segments = true, .node = reversed ? from : to, .link_id = link},
                         way.site, adjs, count));
    if (count == 0) {
        return Status_t::NotFound;
    }
    // Travel goes against a reversed adjacency, so there the backward closure is the one that
    // matters.
    const std::uint32_t closed = reversed ? adj_flag::gcClosedBackward : adj_flag::gcClosedForward;
    way.adj = std::ranges::min(std::span(adjs).first(count), {}, [&](const auto& adj) {
        // Open ones sort first, then shorter ones: of 40 units closed and 90 open, the 90 wins. If
        // all are closed, the shortest is still taken.
        return std::tuple((adj.flags & closed) != 0, adj.length_units);
    });
    way.is_reversed = reversed;
    return Status_t::Ok;
}

// Only the earlier node knows the speed limits in the direction of travel. But it may lack the
// continuation by which the backward search came.
Status_t ReadWay(RTE_wa_type& wa, const Map_t& map, std::uint32_t from, std::uint32_t to,
                 std::uint32_t link, Way_t& way) {
    const Status_t status = ReadWay(wa, map, from, to, link, false, way);
    return status == Status_t::NotFound ? ReadWay(wa, map, from, to, link, true, way) : status;
}

bool IsSamePlace(const MDB_rte_node_id_type& a, const MDB_rte_node_id_type& b) {
    return a.map_id == b.map_id && a.node_id == b.node_id && a.link_id == b.link_id;
}

// A record without a link never matches, even if both lack one.
bool GoesOnAlike(const Record_t& a, const Record_t& b) {
    const auto key = [](const Record_t& r) {
        return std::tuple(std::uint32_t{r.link_id}, r.speed_category, r.speed_limit_step,
                          r.speed_in_mph, MDB_get_route_node_link_direction(r.flags));
    };
    return b.link_id != gcNoId24 && key(a) == key(b);
}

struct Compaction_t {
    Status_t Run(Record_t* first);

    RTE_wa_type& wa;
    MDB_rte_type& route;
    bool is_backward_half;
    shape_point_match_counts_type& matches;
    std::optional<Mdb::RouteNodeIterator> old_route;  // at its first node
    MDB_route_join_info_type* join;
    // Whether the last link looked at ended on the old route. LookForJoin() needs it to tell a new
    // shared part from one that goes on.
    bool follows_old_route = false;

private:
    Status_t Describe(Record_t& record, const Record_t* previous);
    Status_t DescribeLink(Record_t& record, const Map_t& map, Way_t& way);
    Status_t DescribeLast(Record_t& record, const Map_t& map);
    Status_t PassStartLink(Record_t& record, const Map_t& map);
    Status_t PassVias(Record_t& record, const Map_t& map, const Stretch_t& stretch);
    Status_t PositionOf(const Map_t& map, std::uint32_t node, scposn_type& position);
    Status_t LookForJoin(const Record_t& record, const Map_t& map, const Way_t& way);
    bool CanMerge(const Record_t& previous, const Record_t& record) const;
    void Merge(Record_t& previous, Record_t& record);

    bool SeeksJoin() const { return old_route && join != nullptr && !join->join_found; }
    bool IsJoin(const Record_t& record) const {
        return join != nullptr && join->leg_index != 0 && IsSamePlace(record, join->join_entry);
    }
};

// A merged record is freed, so the loop goes on from `previous`, whose `next` Merge() has moved
// on. Records of 100, 50 and 30 units that go on alike end up as one of 180.
Status_t Compaction_t::Run(Record_t* first) {
    Record_t* previous = nullptr;
    for (Record_t* record = first; record != nullptr; record = previous->next) {
        UNT_TRY(Describe(*record, previous));
        if (SeeksJoin() && IsJoin(*record)) {
            // The entry was copied before this record was described, so it is taken again, now
            // with its distance and speeds.
            join->join_entry = *record;
            join->join_found = true;
        }
        if (previous != nullptr && CanMerge(*previous, *record)) {
            Merge(*previous, *record);
        } else {
            previous = record;
        }
    }
    return Status_t::Ok;
}

Status_t Compaction_t::Describe(Record_t& record, const Record_t* previous) {
    // The other flags are ORed in from here on, so old ones must go. The one kept tells
    // AddTollsOfLink() at which end to ask first.
    record.flags &= route_node_flag::gcFromBackwardSearch;
    // The forward half's last record has no next node to measure to. If it is also the only one,
    // PassStartLink() hasn't run yet, and the backward half's first record takes the start's link
    // instead.
    if (record.next == nullptr && !is_backward_half) {
        return Status_t::Ok;
    }
    const Map_t* const map = rte_get_map_by_id(wa.map_cache, record.map_id, true, wa.stats);
    if (map == nullptr) {
        return Status_t::Failure;
    }
    UNT_TRY(PassStartLink(record, *map));
    if (record.next == nullptr) {
        return DescribeLast(record, *map);
    }
    if (record.link_id == gcNoId24) {
        // Without a link there is nothing to read from the map, so the record counts as restricted
        // if the one before it does. Its distance and speeds stay as they came.
        record.flags |= previous != nullptr ? previous->flags & route_node_flag::gcRestricted : 0;
        return Status_t::Ok;
    }
    Way_t way;
    const std::uint32_t next = record.next->node_id;
    const Status_t status = ReadWay(wa, *map, record.node_id, next, record.link_id, way);
    // The route took this link, so if neither end lists it, that is an error.
    UNT_TRY(status == Status_t::NotFound ? Status_t::Failure : status);
    UNT_TRY(DescribeLink(record, *map, way));
    if (wa.shaped != nullptr) {
        Stretch_t stretch{.from_node = record.node_id, .to_node = next, .link_id = record.link_id};
        UNT_TRY(PositionOf(*map, stretch.from_node, stretch.from_posn));
        UNT_TRY(PositionOf(*map, stretch.to_node, stretch.to_posn));
        UNT_TRY(PassVias(record, *map, stretch));
    }
    // This comes last because it leaves `map` stale. The join itself needs no search, as Run()
    // recognizes it.
    return SeeksJoin() && !IsJoin(record) ? LookForJoin(record, *map, way) : Status_t::Ok;
}

Status_t Compaction_t::DescribeLink(Record_t& record, const Map_t& map, Way_t& way) {
    UNT_TRY(rte_find_speed_restr_ex(map, &wa, *wa.cfg, way.site,
                                    {.windowed = true, .apply_advised = true, .apply_admin = true},
                                    way.adj));
    const SpeedPair_t pair = way.adj.SpeedPair();
    record.distance = way.adj.length_units;
    record.speed_category = pair.speed_class;
    record.speed_limit_step = pair.step;
    record.speed_in_mph = pair.mph;
    // ORed, since PassStartLink() may already have marked a via here.
    record.flags |= StretchFlags(*wa.cfg, map, way.adj, way.Direction());
    if (wa.cfg->alt_factors && record.speed == 0) {
        record.speed = way.adj.speed;
    }
    return Status_t::Ok;
}

// The route leaves its last node by the destination's link.
Status_t Compaction_t::DescribeLast(Record_t& record, const Map_t& map) {
    const MDB_rte_goal_type& goal = *wa.fwd.target_goal;
    if (record.map_id != goal.map_id) {
        return Status_t::Ok;
    }
    // The stretch runs to the destination's own position. Its `to_node` is the end of the link
    // that the route hasn't reached: from `node_a` it is `node_b`, otherwise `node_a`.
    Stretch_t stretch{.to_posn = goal.posn,
                      .from_node = record.node_id,
                      .to_node = record.node_id == goal.node_a ? goal.node_b : goal.node_a,
                      .link_id = goal.net_ofs};
    if (stretch.to_node == gcNone) {
        return Status_t::Ok;
    }
    Way_t way;
    const Status_t status = ReadWay(wa, map, stretch.from_node, stretch.to_node, goal.net_ofs, way);
    UNT_TRY(status == Status_t::Ok ? DescribeLink(record, map, way) : OkIfNotFound(status));
    if (wa.shaped == nullptr) {
        return Status_t::Ok;
    }
    UNT_TRY(PositionOf(map, stretch.from_node, stretch.from_posn));
    return PassVias(record, map, stretch);
}

// Vias between the start and the first node count for that node.
Status_t Compaction_t::PassStartLink(Record_t& record, const Map_t& map) {
    if (wa.shaped == nullptr || matches.next_stage != 0) {
        return Status_t::Ok;
    }
    // Set before anything below can return, so that the start's link is handled once for both
    // halves.
    matches.next_stage = 1;
    const MDB_rte_goal_type& start = *wa.bwd.target_goal;
    Stretch_t stretch{.from_posn = start.posn,
                      .from_node = record.node_id == start.node_a ? start.node_b : start.node_a,
                      .to_node = record.node_id,
                      .link_id = start.net_ofs};
    if (stretch.from_node == gcNone) {
        return Status_t::Ok;
    }
    UNT_TRY(PositionOf(map, stretch.to_node, stretch.to_posn));
    return PassVias(record, map, stretch);
}

// The growth of the stage is the number of vias passed. The flag tells whether the record already
// has its entry, which is then the last one. If the start's link takes the stage from 1 to 2 and
// the first link from 2 to 4, the same entry grows by 1 and then by 2.
Status_t Compaction_t::PassVias(Record_t& record, const Map_t& map, const Stretch_t& stretch) {
    const std::uint8_t before = matches.next_stage;
    UNT_TRY(RTE_calc_shaped_routing_destination(wa, map, stretch, SearchDirection_t::Forward,
                                                matches.next_stage));
    if (matches.next_stage == before) {
        return Status_t::Ok;
    }
    if ((record.flags & route_node_flag::gcPassesVia) == 0) {
        if (matches.count == matches.increments.size()) {
            return Status_t::Failure;
        }
        record.flags |= route_node_flag::gcPassesVia;
        ++matches.count;
    }
    matches.increments[matches.count - 1] += matches.next_stage - before;
    return Status_t::Ok;
}

Status_t Compaction_t::PositionOf(const Map_t& map, std::uint32_t node, scposn_type& position) {
    MDB_rte_node_block_type block;
    MDB_rte_node_info_type info{.node_id = node};
    UNT_TRY(rte_get_node_info_ex(map, block, info, &wa));
    position = info.posn;
    return Status_t::Ok;
}

// A record may stand for several steps of the graph. If the last of them lies on the old route,
// this goes back along both to where they part. `map` is stale afterwards.
Status_t Compaction_t::LookForJoin(const Record_t& record, const Map_t& map, const Way_t& way) {
    MDB_adjacency_segs_type segs;
    UNT_TRY(rte_get_segs_for_adjacency(&wa, map, way.site.node, way.adj, segs));
    const auto stepAt = [&](std::size_t i) {
        // Steps count in the direction of travel. Seen from the later node the list runs
        // backwards, so of three segments the last one, with its ends swapped, is step 0.
        const auto& seg = segs.segs[way.is_reversed ? segs.count - 1 - i : i];
        return way.is_reversed ? std::pair(seg.to, seg.from) : std::pair(seg.from, seg.to);
    };
    std::size_t first = segs.count - 1;
    const auto [from, to] = stepAt(first);
    auto onOld =
        Mdb::FindSegmentOnRoute(*old_route, Rte::GetMapFromRouteWorkAreaById, &wa,
                                {from, to, record.link_id, 0, record.map_id, record.map_id});
    // Stored even when nothing was found, so that the next shared link notes a new start.
    const bool followed = std::exchange(follows_old_route, onOld.has_value());
    if (!onOld) {
        return Status_t::Ok;
    }
    if (onOld->IsEndOfLeg() && to == record.next->node_id) {
        // The old leg ends at the next record, which becomes the join. Its index is one past that
        // leg's, because IsJoin() reads 0 as no join yet.
        join->join_entry = *record.next;
        join->leg_index = onOld->GetRouteLegIndex() + 1;
    }
    // If the old route shares the last two of four steps, `first` goes from 3 to 2 and stops
    // there, since the old route reached that node from elsewhere.
    while (first > 0 && onOld->StepBackward() == Status_t::Ok &&
           onOld->GetExpandedSegment()->from_node == stepAt(first - 1).first) {
        --first;
    }
    // The start noted earlier stands only if the link before ended on the old route and this one
    // is shared whole. Otherwise the shared part begins at step `first`, perhaps at a node inside
    // the record.
    if (!followed || first > 0) {
        join->start_entry = record;
        join->start_entry.node_id = stepAt(first).first;
    }
    return Status_t::Ok;
}

// The last record must stay to end the list, the join because its entry refers to it, and a record
// with vias because its mark belongs to an entry in the counts.
bool Compaction_t::CanMerge(const Record_t& previous, const Record_t& record) const {
    return !wa.cfg->KeepsAllNodes() && record.next != nullptr && GoesOnAlike(previous, record) &&
           !IsJoin(record) && (record.flags & route_node_flag::gcPassesVia) == 0;
}

void Compaction_t::Merge(Record_t& previous, Record_t& record) {
    // The average needs the distance of `previous` as it was, so it is worked out before the other
    // is added. That sum is formed in 64 bits so that it can't wrap before it is limited.
    previous.speed = rte_get_average_hist_speed(previous.speed, previous.distance, record.speed,
                                                record.distance);
    previous.distance = LimitedCost(std::uint64_t{previous.distance} + record.distance);
    previous.next = record.next;
    mdb_blk_heap_free(wa.list_mem.heap, &record);
    --route.node_count;
}

// A toll is noted at the nodes between which it is due, so one of the two is enough to ask.
Status_t AddTollsOfLink(RTE_wa_type& wa, const Record_t& record) {
    const Map_t* const map = rte_get_map_by_id(wa.map_cache, record.map_id, true, wa.stats);
    if (map == nullptr) {
        return Status_t::Failure;
    }
    const bool fromBackward = (record.flags & route_node_flag::gcFromBackwardSearch) != 0;
    // Starts at the end from which the search came. The first end with restrictions settles it, so
    // a toll noted at both nodes isn't asked for twice.
    for (const bool reversed : {fromBackward, !fromBackward}) {
        Way_t way;
        const Status_t status =
            ReadWay(wa, *map, record.node_id, record.next->node_id, record.link_id, reversed, way);
        UNT_TRY(OkIfNotFound(status));
        if (status == Status_t::Ok && way.site.node.HasRestrictions()) {
            return OkIfNotFound(RTE_get_money_restrs(*map, wa, way.site, way.adj, reversed));
        }
    }
    return Status_t::Ok;
}

// The forward half also asks about the goal at its first node, the other half at its last, where
// the loop leaves `record`. The list must not be empty.
Status_t AddTollsOfHalf(RTE_wa_type& wa, const Record_t* record, bool forwardHalf) {
    if (forwardHalf && !wa.money_ids->failed) {
        UNT_TRY(OkIfNotFound(RTE_get_goal_money_restrs(wa, record->node_id, true)));
    }
    for (; record->next != nullptr; record = record->next) {
        if (record->link_id != gcNoId24) {
            UNT_TRY(AddTollsOfLink(wa, *record));
        }
    }
    return forwardHalf ? Status_t::Ok
                       : OkIfNotFound(RTE_get_goal_money_restrs(wa, record->node_id, false));
}

}  // namespace

std::uint32_t StretchFlags(const MDB_rte_cfg_type& cfg, const Map_t& map,
                           const MDB_adj_node_info_type& adj, bool direction) {
    const auto when = [](bool condition, std::uint32_t flag) { return condition ? flag : 0; };
    const std::uint8_t type = adj.LinkType();
    return when(direction, route_node_flag::gcAlongLink) |
           when(adj.Has(adj_access::gcControlledAccess), route_node_flag::gcControlledAccess) |
           when(type == link_type::gcFerry || type == link_type::gcCableCar,
                route_node_flag::gcFerry) |
           when(adj.HasLaneGuidance(), route_node_flag::gcLaneGuidance) |
           when(!IsOpenTo(cfg, adj.AccessClasses(), map.nod_wa), route_node_flag::gcRestricted);
}

Status_t compact_route(RTE_wa_type& wa, MDB_rte_type& route, Record_t* first, bool backwardHalf,
                       shape_point_match_counts_type& matches,
                       const Mdb::RouteNodeIterator* goalRoute, MDB_route_join_info_type* join) {
    const auto oldRoute = goalRoute != nullptr ? Mdb::FindFirstRouteNode(*goalRoute) : std::nullopt;
    // A start entry with a map counts as noted by the forward half. The backward half then takes
    // itself to be on the old route already and doesn't replace that start at a link shared whole.
    const bool follows = join != nullptr && backwardHalf && join->start_entry.map_id != 0;
    return Compaction_t{wa, route, backwardHalf, matches, oldRoute, join, follows}.Run(first);
}

Status_t get_route_money_costs(RTE_wa_type& wa, const MDB_rte_type& route, const Record_t* first,
                               bool forwardHalf) {
    if (wa.money_ids == nullptr || route.node_count == 0 || first == nullptr) {
        return Status_t::Ok;
    }
    const Status_t status = AddTollsOfHalf(wa, first, forwardHalf);
    // A full list costs the tolls their completeness, not the caller its route: `failed` records
    // it and the result is Ok.
    if (status == Status_t::Full) {
        wa.money_ids->failed = true;
        return Status_t::Ok;
    }
    return status;
}

}  // namespace unt
