/*
 * Prepares an open entry for expansion by reading its node and collecting the ways out of it in
 * the work area. ReadNode has to run first, since it sets the map, the node record and the level
 * that ReadAdjacencies reads with. The latter sorts the list, finds the way back, applies
 * restrictions and speeds, and lastly appends steps into a neighbouring map. Rules and adjacencies
 * belong together by index, so the list must not be reordered once the rules are filled. The own
 * count covers the map's adjacencies, the full count the appended steps too.
 */
#include <algorithm>
#include <cstdlib>

#include "RTE/costs/detours.h"
#include "RTE/costs/units.h"
#include "RTE/graph/access.h"
#include "RTE/maps/transitions.h"
#include "RTE/rules/speed_services.h"
#include "RTE/search/dynamic_speed.h"
#include "RTE/search/entry_links.h"
#include "RTE/search/move.h"
#include "RTE/search/progress.h"
#include "RTE/search/road_changes.h"
#include "RTE/travel/speeds.h"
#include "UNT/core/math/headings.h"

namespace unt {
namespace {

using Adjacency_t = MDB_adj_node_info_type;

// One who keeps off the main roads needs the level below the highest too.
std::uint8_t CappedLevel(const MDB_rte_cfg_type& cfg, std::uint8_t level) {
    // A hierarchy level of 0 must leave here, or the subtraction below would wrap round. With a
    // hierarchy level of 4, level 2 stays 2, while 6 becomes 4, or 3 for a pedestrian.
    if (level < cfg.hierarchy_level || cfg.hierarchy_level == 0) {
        return std::min(level, cfg.hierarchy_level);
    }
    const bool avoidsMainRoads =
        cfg.vehicle_type == vehicle::gcPedestrian ||
        cfg.road_class_levels[road_category::gcMajorHighway] == avoidance::gcAvoidStrongly ||
        cfg.road_class_levels[road_category::gcInterstate] == avoidance::gcAvoidStrongly;
    return cfg.hierarchy_level - (avoidsMainRoads ? 1 : 0);
}

// How far the search went from its origin before it knew enough ways up from that level.
std::uint32_t ReachOfLevel(const rte_routing_level_controller_tag& controller, unsigned level) {
    // The last recorded connection gives the reach. Without any the reach is unlimited, which ends
    // the climb in LevelAroundVias at that level.
    const std::uint32_t count = controller.conn_count[level];
    return count != 0 ? routing_level_controller_get_connection_cost(controller, level, count - 1)
                      : gcUnlimitedRadius;
}

// Only a radius file knows how far around a via small roads are needed. Without one that is taken
// to be as far as around the origin, both on the way to the via and away from it.
std::uint8_t LevelAroundVias(const ExpandedNode_t& node) {
    const RTE_wa_type& wa = node.wa;
    const unsigned next = node.entry.stage_byte.shape_stage;
    std::uint32_t metres = gcNone;
    // The node lies between two stages, so both neighbours are looked at: from stage 3 a forward
    // search asks about 3 and 2, a backward one about 3 and 4. The nearer via decides.
    for (const unsigned stage : {next, node.IsForward() ? next - 1 : next + 1}) {
        if (wa.shaped->IsVia(stage)) {
            const Via_t& via = wa.shaped->ViaAt(stage);
            const std::uint32_t toCentre = MetresBetween(wa, node.site.node.posn, via.posn);
            // Taking off no more than the distance itself keeps the unsigned result from wrapping
            // inside the radius: 300 m from the centre of a 500 m radius gives 0, and 2000 m gives
            // 1500.
            metres = std::min(metres, toCentre - std::min(MetresOf(via.radius), toCentre));
        }
    }
    const std::uint32_t cost = rte_distance_to_time_or_fuel_cost_using_heuristic(wa, metres);
    std::uint8_t level = 0;
    // Climbs past each level whose reach falls short of the via. With reaches of 600, 2000 and
    // 9000 and a cost of 3000 it stops at level 2. The entry's own level is the upper bound, so
    // this can only lower it.
    while (level < node.entry.node_route_level &&
           ReachOfLevel(node.search.level_ctl, level) < cost) {
        ++level;
    }
    return level;
}

// Of entries that cost the same, those on a fast road are then expanded first.
void PutFastRoadsFirst(ExpandedNode_t& node) {
    // The place never overtakes the loop, so each hit is swapped to the front and hits keep their
    // order among themselves; the others may not. This has to happen before the back index is
    // stored and the rules are filled.
    auto place = node.Own().begin();
    for (Adjacency_t& adj : node.Own()) {
        if (RTE_is_adj_avoid_detour(node.wa, adj)) {
            std::swap(*place++, adj);
        }
    }
}

// The level that the node is expanded on may have hidden it, or the road comes by several times.
Status_t FindWayBack(ExpandedNode_t& node) {
    const RTE_olist_entry_type& entry = node.entry;
    if (!entry.HasLink()) {
        return Status_t::Ok;
    }
    const bool direction = !entry.link_attrs.direction;
    const auto isOnLink = [&](const Adjacency_t& adj) {
        return adj.link_id == entry.link_word.link_id && adj.Direction() == direction;
    };
    Adjacency_t back;
    // One match is certain to be the way back. With none, or with several, TurnBack has to settle
    // it from the node that the link was entered at.
    if (std::ranges::count_if(node.Own(), isOnLink) == 1) {
        back = *std::ranges::find_if(node.Own(), isOnLink);
    } else {
        const Status_t status =
            TurnBack(node.wa, *node.map, node.wa.IndexOf(entry.Key().from_node_id),
                     node.site.node.node_id, entry.link_word.link_id, direction, back);
        if (status != Status_t::Ok) {
            // Without a way back node.back stays empty: IsWayBack then answers false, and the
            // restrictions get gcNone for its first node.
            return OkIfNotFound(status);
        }
    }
    node.back = back;
    const auto listed = std::ranges::find_if(
        node.Own(), [&](const Adjacency_t& adj) { return node.IsWayBack(adj); });
    // The way back may be known and still be missing from the list, when the level hides it. The
    // index is then left as it was.
    if (listed != node.Own().end()) {
        node.back_index = listed - node.Own().begin();
    }
    return Status_t::Ok;
}

Status_t ApplyRestrictions(ExpandedNode_t& node) {
    RTE_wa_type& wa = node.wa;
    rte_assign_adj_speeds_from_speed_cat_lmt(wa, node.Own());
    // A correction cache that can't be updated only means that no corrections are applied, but a
    // failure while applying them is returned.
    if (wa.speed_corr_on && rte_update_speed_correction_cache() == Status_t::Ok) {
        UNT_TRY(rte_apply_speed_corrections());
    }
    const TurnSite_t at{node.search, node.entry, *node.map, node.site,
                        node.back ? node.back->first_node : gcNone};
    // The rules are cut to the own count, so that each belongs to the adjacency with the same
    // index. ApplyDynamicSpeeds relies on that when it changes a cost.
    UNT_TRY(rte_apply_turn_restrictions(wa, at, node.Own(),
                                        std::span(node.rules).first(node.own_count)));
    rte_assign_adj_speeds_from_speed_cat_lmt(wa, node.Own());
    return Status_t::Ok;
}

scposn_type EstimateFarEnd(const ExpandedNode_t& node, const Adjacency_t& adj) {
    // The far node is not read for this; the position is reckoned from this node by the heading
    // and the straight length.
    return RTE_estimate_position(node.wa.pos_factor, node.site.node.posn, adj.end_heading,
                                 adj.StraightMetres());
}

void ApplyDynamicSpeeds(ExpandedNode_t& node) {
    RTE_wa_type& wa = node.wa;
    if (!wa.cost_hooks.dynamic_speed || !wa.cfg->dyn_cost_on ||
        wa.cfg->cost_type == CostType_t::Distance) {
        return;
    }
    for (std::size_t i = 0; i < node.own_count; ++i) {
        Adjacency_t& adj = wa.adjs[i];
        const LinkStep_t step{node.site.node, adj, EstimateFarEnd(node, adj),
                              wa.DirectionOf(node.search)};
        if (rte_apply_dynamic_speed_to_adj(wa, *node.map, step, adj.speed, node.rules[i].cost)) {
            // Bit i stands for adjacency i: hits at 0 and 3 give 1 + 8 = 9. The indexes must stay
            // below the width of an unsigned int.
            node.dynamic_speeds |= 1U << i;
        }
    }
}

bool MayLeaveMap(const ExpandedNode_t& node) {
    const RTE_wa_type& wa = node.wa;
    const RTE_list_entry_base_type* const parent = node.entry.parent;
    // A parent in another map means that the edge was crossed by the last step; without this the
    // search could step straight back.
    const bool hasJustEntered =
        parent != nullptr && wa.MapOf(parent->node_id) != wa.MapOf(node.entry.node_id);
    return node.site.node.Has(node_flag::gcOnEdge) && !hasJustEntered && !node.IsInFallbackMap();
}

// Then there is no reason to jump into the fallback map.
bool DoesRoadGoOn(const ExpandedNode_t& node) {
    constexpr int cStraightOn = 32;
    return node.back && std::ranges::any_of(node.Own(), [&](const Adjacency_t& adj) {
               // Only the size of the turn matters, so the sign of a forward search serves both.
               // 32 of 256 parts are 45 degrees to either side. Another way to the node that the
               // way back leads to counts as well.
               const int turn = TurnBetween(node.back->heading, adj.heading, true);
               return !node.IsWayBack(adj) &&
                      (std::abs(turn) <= cStraightOn || adj.node == node.back->node);
           });
}

// A step into the next map goes straight on, and is open to whom the link before it is.
void AppendTransition(ExpandedNode_t& node, Adjacency_t adj) {
    using namespace adj_flag;
    if (node.back) {
        adj.heading = adj.end_heading = node.back->heading + gcHalfTurn;
        adj.flags = WithBits(adj.flags, gcAccessClassesAt, gcAccessClassesBits,
                             Bits(node.back->flags, gcAccessClassesAt, gcAccessClassesBits));
        adj.level_ext = node.back->level_ext;
        adj.access |= node.back->access & adj_access::gcNoThroughZone;
    }
    adj.speed = SpeedOf(node.wa, adj.SpeedPair());
    // The turn restrictions covered the own adjacencies only, so this slot is still to be filled.
    // The step takes over group and zone from the entry's link, or they would be lost at the edge.
    node.rules[node.count].in_group = node.entry.link_attrs.restriction_group;
    node.rules[node.count].zone =
        node.entry.link_attrs.environmental_zone ? Zone_t::Inside : Zone_t::None;
    // Only the full count grows, which keeps the step out of the own adjacencies. The caller must
    // have checked that there is room.
    node.wa.adjs[node.count++] = adj;
}

Status_t FindTransitions(ExpandedNode_t& node) {
    RTE_wa_type& wa = node.wa;
    EdgeCrossing_t crossing{.position = node.site.node.posn,
                            .road_level = static_cast<std::uint8_t>(node.entry.link_attrs.level),
                            .search_level = node.level};
    if (node.back) {
        crossing.heading = node.back->heading + gcHalfTurn;
    }
    std::array<Adjacency_t, 2> ways;  // to the two ends of a link
    std::uint8_t count = 0;
    const Status_t status = rte_get_multi_map_adjacency(wa, node.search, *node.map, crossing, ways,
                                                        count, node.next_map);
    UNT_TRY(OkIfNotFound(status));

    // The search ends at this edge when no map joins it, or when just the fallback map does and
    // the road continues here anyway. No step is appended then.
    if (status == Status_t::NotFound ||
        (node.next_map == wa.fallback_map_index && DoesRoadGoOn(node))) {
        return rte_update_progress(wa, progress_phase::gcMapEnds, node.entry.node_id);
    }
    // When the list is full, the remaining steps are dropped without a failure.
    for (std::size_t i = 0; i < count && node.count < gcMaxAdjacencies; ++i) {
        AppendTransition(node, ways[i]);
    }
    // The step's node is an index within the next map, so it has to be joined with that map to
    // name the node for the whole search.
    return rte_update_progress(wa, progress_phase::gcMapEntered,
                               NodeId(node.next_map, ways[0].node, wa.cfg->node_id_bits),
                               node.entry.node_id);
}

}  // namespace

bool ExpandedNode_t::IsWayBack(const Adjacency_t& adj) const {
    return back && IsSameWay(adj, *back);
}

Status_t ExpandedNode_t::FetchMap() {
    return GetMapOf(wa, entry.node_id, map);
}

Status_t ReadNode(ExpandedNode_t& node) {
    const MDB_rte_cfg_type& cfg = *node.wa.cfg;
    RTE_olist_entry_type& entry = node.entry;
    UNT_TRY(node.FetchMap());
    UNT_TRY(rte_fetch_node_info_and_route_level(node.wa, node.search, *node.map, node.site.node,
                                                node.site.block, entry.node_route_level, entry,
                                                cfg.use_levels));
    // This has to come before the cap, which starts from the entry's level. The capped value goes
    // to the node alone, while the entry keeps its own.
    if (node.wa.shaped != nullptr && node.wa.rlr_wa == nullptr) {
        entry.node_route_level = LevelAroundVias(node);
    }
    node.level = CappedLevel(cfg, entry.node_route_level);
    node.search.max_route_level = std::max(node.search.max_route_level, node.level);
    return Status_t::Ok;
}

Status_t ReadAdjacencies(ExpandedNode_t& node) {
    RTE_wa_type& wa = node.wa;
    NodeSite_t& site = node.site;
    // Full would pass for a lack of memory, but no sound map has so many.
    const Status_t status =
        rte_get_node_adj_list_ex(*node.map, &wa, site.node, site.block, wa.adjs, node.own_count,
                                 &site.restr_pos, {.min_level = node.level});
    UNT_TRY(status == Status_t::Full ? Status_t::Failure : status);
    // Steps into another map are appended from here on, behind the own adjacencies.
    node.count = node.own_count;

    UNT_TRY(ReadTrafficControl(wa, *node.map, site, node.control));
    PutFastRoadsFirst(node);
    UNT_TRY(FindWayBack(node));
    UNT_TRY(ApplyRestrictions(node));
    rte_routing_level_controller_notify_of_closing_node(node.search.level_ctl, node.entry,
                                                        site.node.posn, node.Own(), wa.rlr_wa);
    // Comes after the restrictions, because these assign the speeds again and would wipe out the
    // caller's, and because the hook is not asked about a step that a rule has forbidden.
    ApplyDynamicSpeeds(node);
    return MayLeaveMap(node) ? FindTransitions(node) : Status_t::Ok;
}

}  // namespace unt
