/*
 * Prices one move of a search, from an expanded entry over one adjacency to the next entry.
 * PriceMove first stores the speed, link cost and avoidance cost in the Move_t, and stops there if
 * the avoidance forbids the move. It then weighs popularity, turn, terrain, trail and preferred
 * links, each step leaving its result in the same Move_t. Two tables of terms turn those results
 * into a sum, first for the way itself and then for the surcharges. The terms only read the move,
 * so they mean something only after those steps, and some work on the running sum, so the order of
 * a table is part of the price.
 */
#include <algorithm>
#include <cstdlib>
#include <span>

#include "RTE/costs/avoidance.h"
#include "RTE/costs/preferred.h"
#include "RTE/costs/terrain.h"
#include "RTE/costs/units.h"
#include "RTE/rules/popularity.h"
#include "RTE/search/entry_links.h"
#include "RTE/search/explain.h"
#include "RTE/search/move.h"
#include "RTE/search/road_changes.h"
#include "RTE/travel/fuel.h"
#include "RTE/travel/speeds.h"
#include "RTE/travel/trail_cache.h"

// What a move costs. Every division truncates where it stands.
namespace unt {
namespace {

using Cost_t = std::int64_t;

bool IsDistanceMode(const Move_t& move) {
    return move.cfg.cost_type == CostType_t::Distance;
}

std::uint8_t SpeedClassOf(const Move_t& move) {
    return move.adj.SpeedPair().speed_class;
}

bool GoesStraightOn(const Move_t& move) {
    // A full turn is 256 units, so 32 is 45 degrees. The limit itself still counts as straight on,
    // to either side.
    constexpr int cEighthOfTurn = 32;
    return std::abs(move.next.turn_angle) <= cEighthOfTurn;
}

// 0 beyond the table.
Cost_t FactorFor(std::span<const std::uint16_t> table, std::size_t index) {
    return index < table.size() ? table[index] : 0;
}

// What is worked out first

// A ferry is no slower for those on foot.
std::uint16_t TravelSpeed(const Move_t& move) {
    return IsOnFootOrBicycle(move.cfg) && IsFerry(move.adj)
               ? gcDefaultClassSpeeds[SpeedClassOf(move)]
               : move.adj.speed;
}

// Both penalties are in 256ths, and the second is taken on seconds already raised by the first.
// With 100 seconds, hierarchy_level 3, a link of level 1 and level_penalty 64, the first adds 2 *
// 100 * 64 / 256 = 50. Coming from level 3 with level_drop_penalty 32, the second adds 150 * 2 *
// 32 / 256 = 37, which makes 187.
Cost_t WithLevelPenalties(const Move_t& move, Cost_t seconds) {
    const MDB_rte_cfg_type& cfg = move.cfg;
    const int level = move.adj.LinkLevel();
    seconds += std::max(cfg.hierarchy_level - level, 0) * seconds * cfg.level_penalty / 256;
    // Without a link behind there is no drop to measure. Going up to a higher level gives a drop
    // of 0, never a rebate.
    if (move.from.back && level <= cfg.level_drop_top) {
        const int drop = std::max(move.from.back->LinkLevel() - level, 0);
        seconds += seconds * drop * cfg.level_drop_penalty / 256;
    }
    return seconds;
}

Cost_t PlainLinkCost(const Move_t& move) {
    const RTE_wa_type& wa = move.from.wa;
    const MDB_adj_node_info_type& adj = move.adj;
    switch (move.cfg.cost_type) {
        case CostType_t::Time:
            return WithLevelPenalties(move, SecondsFor(wa, adj.length_m, move.speed));
        case CostType_t::Fuel:
            // Fuel is reckoned from the adjacency's own speed, not from move.speed, so the ferry
            // rule in TravelSpeed has no effect here. A ferry pays half.
            return RTE_spd_dist_to_fuel_cost(wa, adj.length_m, adj.SpeedPair(), adj.speed) /
                   (IsFerry(adj) ? 2 : 1);
        default:
            return adj.length_m;
    }
}

// The fallback map's roads are drawn straighter than they are.
std::uint32_t LinkCost(const Move_t& move) {
    // The scale is in eighths and applies only while more than one map is in the cache. With a
    // scale of 9, a plain cost of 1000 becomes 1125.
    const bool isScaled = move.from.IsInFallbackMap() && move.from.wa.map_cache.map_count > 1;
    const Cost_t plain = PlainLinkCost(move);
    return EntryCost(isScaled ? plain * move.cfg.fallback_cost_scale / 8 : plain);
}

// Needs link_cost to be set already. The result may be gcForbidden, which is a verdict and not an
// amount, so it must be tested before anything is added up.
std::uint32_t AvoidanceCost(const Move_t& move) {
    const MDB_rte_nod_wa_type& map = *move.from.map;
    const LinkAttrs_t before = move.from.entry.link_attrs;
    return rte_get_avoidance_cost(
        move.from.wa, move.is_transition ? nullptr : &map, move.Step(),
        {.cost = move.link_cost,
         .category = RoadCategoryOf(map, move.adj),
         .has_vignette = move.rules.has_vignette,
         .previous_category = RoadCategoryOf(map, before.level, before.controlled_access),
         .after_ramp = before.ramp != 0,
         .after_controlled_access = before.controlled_access != 0});
}

Cost_t LightOrSignCost(const Move_t& move, const Junction_t& junction) {
    const RTE_wa_type& wa = move.from.wa;
    // A control that comes with the rules of this move takes precedence over the one known for the
    // node.
    const TrafficControl_t control =
        move.rules.control != TrafficControl_t::None ? move.rules.control : move.from.control;
    if (control == TrafficControl_t::None) {
        return 0;
    }
    return Cost_t{rte_get_traffic_light_cost(wa, junction, control)} +
           rte_get_traffic_sign_cost(wa, junction, control);
}

// Sets node_cost and the two reversal flags. At the start of a path, or when the turn factor in
// force is 0, it leaves all three as they were, so the rules that look at those flags get nothing
// new from here.
void WeighTurn(Move_t& move) {
    const ExpandedNode_t& node = move.from;
    const MDB_rte_cfg_type& cfg = move.cfg;
    const bool hasOtherFactors = cfg.alt_factors && move.has_dynamic_speed;
    if (!node.back || (hasOtherFactors ? cfg.alt_turn_factor : cfg.turn_factor) == 0) {
        return;
    }
    const Junction_t junction{
        *node.map,      node.Own(), *node.back, move.adj, node.wa.DirectionOf(node.search),
        hasOtherFactors};
    // The call also fills is_u_turn, which the rules in refusals.cpp read after pricing.
    Cost_t cost = RTE_get_turn_cost(node.wa, junction, cfg.cost_type, &move.is_u_turn);
    // A turn that costs something, or that isn't straight on, also pays for lights and signs.
    // Going straight on for nothing pays for crossing the node instead, but only by time or fuel
    // and outside the fallback map; otherwise it stays free.
    if (cost != 0 || !GoesStraightOn(move)) {
        cost += LightOrSignCost(move, junction);
    } else if (!IsDistanceMode(move) && !node.IsInFallbackMap()) {
        cost = rte_get_node_traversal_cost(node.wa, junction, cfg.cost_type) +
               LightOrSignCost(move, junction);
    }
    move.node_cost = EntryCost(cost);
    // Two turns in quick succession can amount to turning round. That is why the link just
    // travelled must be short and its own turn angle is compared together with this one. A
    // roundabout is exempt, and so is a turn without cost.
    move.is_near_reversal =
        cost != 0 && node.entry.link_attrs.is_short && !IsRoundabout(move.adj) &&
        IsNearReversal(cfg, *node.map, move.next.turn_angle, node.entry.turn_angle);
}

// Fills is_curvy, elevation_cost and is_hilly, each only when its feature is on. The curve test
// failing ends the pricing, unlike a failure in LookForPreference.
Status_t WeighTerrain(Move_t& move) {
    const ExpandedNode_t& node = move.from;
    if (move.cfg.curvy_roads) {
        UNT_TRY(rte_is_entry_curvy(node.wa, move.next, move.adj, move.is_curvy));
    }
    // A link without length has no gradient, so it is left out and elevation_cost stays untouched.
    if (node.wa.elev_on && move.adj.length_m != 0) {
        const Slope_t slope{node.entry.elevation, move.next.elevation,
                            move.adj.length_m,    move.adj.SpeedPair(),
                            move.speed,           node.wa.DirectionOf(node.search),
                            node.entry.elev_prop};
        move.elevation_cost = RTE_get_elevation_cost(node.wa, slope, &move.is_hilly);
    }
    return Status_t::Ok;
}

// A trail's links are filed where they begin, which may be at either end.
Status_t LookForTrail(Move_t& move) {
    const ExpandedNode_t& node = move.from;
    // With a shift of 0 OffTrailTerm would add nothing, so the lookup is spared.
    if (node.wa.ptrail_wa == nullptr || move.cfg.trail_shift == 0 || move.is_transition) {
        return Status_t::Ok;
    }
    const MDB_trail_adj_type link{node.map->map_id, move.adj.link_id, node.site.node.node_id,
                                  move.adj.node};
    bool isOnTrail = false;
    UNT_TRY(RTE_ptrail_adj_is_ptrail(*node.wa.ptrail_wa, link, node.site.node.posn, isOnTrail));
    // The far end is asked only if the near one doesn't know the link, so one hit at either end is
    // enough to be on the trail.
    if (!isOnTrail) {
        UNT_TRY(RTE_ptrail_adj_is_ptrail(*node.wa.ptrail_wa, link, move.far_end, isOnTrail));
    }
    move.is_off_trail = !isOnTrail;
    return Status_t::Ok;
}

// A failure only leaves the link at its full price.
void LookForPreference(Move_t& move) {
    RTE_wa_type& wa = move.from.wa;
    if (wa.pref_wa == nullptr || move.is_transition) {
        return;
    }
    MDB_pref_link_wa_type& links = *wa.pref_wa;
    // Unless everything is cached, each direction has a cache of its own. One shared box would
    // have to be refilled whenever the search changed ends.
    auto& cache =
        links.all_cached || move.from.IsForward() ? links.first_cache : links.second_cache;
    if (!links.all_cached && !cache.cvrd_box.Contains(move.far_end)) {
        (void)rte_update_preferred_link_cache(wa, move.far_end, cache);
    }
    // This starts at the full price, so it needs no result from the call to be valid. The saving
    // is clamped because the costs are unsigned: 100 lowered to 70 saves 30, while 120 would save
    // 0 instead of wrapping round.
    std::uint32_t lowered = move.link_cost;
    (void)rte_apply_preferred_link_cost(wa, *move.from.map, cache, move.Step(), lowered,
                                        move.is_preferred);
    move.preference_saving = move.link_cost - std::min(lowered, move.link_cost);
}

// The terms of the way itself. `sum` is that of the terms before.

Cost_t TurnTerm(const Move_t& move, Cost_t) {
    return WeightedTurnCost(move.cfg, move.node_cost);
}

Cost_t RestrictionTerm(const Move_t& move, Cost_t) {
    return move.rules.cost;
}

Cost_t LinkTerm(const Move_t& move, Cost_t) {
    return move.link_cost;
}

// The saving is widened before it is negated, since negating an unsigned number would give a huge
// positive one.
Cost_t PreferenceTerm(const Move_t& move, Cost_t) {
    return -Cost_t{move.preference_saving};
}

Cost_t ElevationTerm(const Move_t& move, Cost_t) {
    return move.elevation_cost;
}

// Multiplies what has been summed so far by a power of two and returns only the increase. A sum of
// 100 with a shift of 2 gives 400 - 100 = 300. Terms further down the table, such as the junction,
// are not multiplied. The cap of 31 lets a 32-bit sum still fit in a Cost_t after the shift.
Cost_t OffTrailTerm(const Move_t& move, Cost_t sum) {
    constexpr std::uint8_t cWidestShift = 31;
    const unsigned shift = move.is_off_trail ? std::min(move.cfg.trail_shift, cWidestShift) : 0;
    return (Cost_t{EntryCost(sum)} << shift) - EntryCost(sum);
}

Cost_t SharedRoadTerm(const Move_t& move, Cost_t sum) {
    return rte_get_vehicle_access_avoidance_cost(move.cfg, *move.from.map, move.adj,
                                                 EntryCost(sum));
}

// In traffic every junction holds up, in eighths of a stop sign.
Cost_t JunctionTerm(const Move_t& move, Cost_t) {
    const ExpandedNode_t& node = move.from;
    // With two links or fewer there is no choice of way, so the node is no junction.
    if (!node.wa.ext_info_on || node.own_count <= 2 || !node.back) {
        return 0;
    }
    // Going straight on is tested first, so it pays 6 eighths however many links meet. With a stop
    // sign cost of 80 that is 60; a turn pays 70 where three links meet and 80 where there are
    // more.
    const unsigned eighths = GoesStraightOn(move) ? 6 : node.own_count == 3 ? 7 : 8;
    return move.cfg.StopSignCost() * eighths / 8;
}

// The surcharges, which don't count towards `max_distance`.

Cost_t AvoidanceTerm(const Move_t& move, Cost_t) {
    return move.avoidance_cost;
}

// Reads is_curvy, which WeighTerrain sets under the same curvy_roads setting. Both must keep the
// same condition.
Cost_t CurvyTerm(const Move_t& move, Cost_t) {
    const ExpandedNode_t& node = move.from;
    if (!move.cfg.curvy_roads) {
        return 0;
    }
    const RampedLink_t link{move.adj.length_m, move.is_curvy, move.adj.IsUrban(),
                            node.wa.DirectionOf(node.search), node.entry.curvy_prop};
    return rte_distance_to_time_or_fuel_cost_using_heuristic(node.wa,
                                                             rte_get_curvy_cost(move.cfg, link));
}

Cost_t MarkedLinkTerm(const Move_t& move, Cost_t) {
    // The extra is in 128ths of the link's cost: 64 on a link of 200 adds 100.
    return move.rules.is_marked ? Cost_t{move.cfg.activity_extra} * move.link_cost / 128 : 0;
}

Cost_t PopularityTerm(const Move_t& move, Cost_t) {
    return move.popularity_cost;
}

// The two parts add up. Local access adds four times the link's cost on top of the one that
// LinkTerm counts, so such a link weighs five times in all.
Cost_t AccessTerm(const Move_t& move, Cost_t) {
    constexpr Cost_t cLocalAccessFactor = 4;
    const AccessLimit_t& access = move.access;
    const bool hasPrice = access.IsOpen() && access.seconds != 0;
    return (hasPrice ? CostOfSecondsOn(move.from.wa, move.adj.SpeedPair(), access.seconds) : 0) +
           (access.is_local_access ? cLocalAccessFactor * move.link_cost : 0);
}

Cost_t ClassChangeTerm(const Move_t& move, Cost_t) {
    return move.is_transition ? 0 : ClassChangeCost(move.from.wa, move.from.entry, move.adj);
}

// Charges the turn again, multiplied by the factor. A vehicle with dimensions pays nothing here,
// because ReversesTruck refuses the move outright unless U-turns are allowed.
Cost_t NearReversalTerm(const Move_t& move, Cost_t) {
    const bool isExempt = move.cfg.uturn_exempt && move.adj.Has(adj_access::gcSharpTurnAllowed);
    return move.is_near_reversal && !move.cfg.has_dimensions && !isExempt
               ? Cost_t{NearReversalFactor(move.cfg)} * move.node_cost
               : 0;
}

// The next four keep a short route, or one without highways, out of back streets.

Cost_t SpeedDropTerm(const Move_t& move, Cost_t) {
    constexpr int cDrop = 2, cFastClass = 4, cTimeFactor = 12;
    const MDB_rte_cfg_type& cfg = move.cfg;
    const int before = move.from.back ? move.from.back->SpeedPair().speed_class : 0;
    // The class must fall by at least two: from 4 to 3 is free, from 4 to 2 is not. At the start
    // of a path `before` is 0, which can't pass this test.
    if (before < SpeedClassOf(move) + cDrop || IsOnFootOrBicycle(cfg) || move.is_transition) {
        return 0;
    }
    if (IsDistanceMode(move)) {
        return cfg.walk_limit;
    }
    const bool avoidsHighways =
        cfg.road_class_levels[road_category::gcMajorHighway] == avoidance::gcAvoidStrongly &&
        cfg.road_class_levels[road_category::gcInterstate] == avoidance::gcAvoidStrongly;
    // By time the charge is twelve times what walk_limit takes at the speed of this move, and only
    // when both highway categories are strongly avoided. By fuel nothing is charged.
    return cfg.cost_type == CostType_t::Time && avoidsHighways && before >= cFastClass
               ? Cost_t{cTimeFactor} * SecondsFor(move.from.wa, cfg.walk_limit, move.speed)
               : 0;
}

bool IsShortCutOnBackStreet(const Move_t& move) {
    return IsDistanceMode(move) && move.cfg.use_levels && !IsOnFootOrBicycle(move.cfg) &&
           move.adj.LinkLevel() == 0;
}

// Entering level 0 from a higher level charges the turn a second time, here without the weighting
// that TurnTerm applies.
Cost_t LevelDropTerm(const Move_t& move, Cost_t) {
    const auto& back = move.from.back;
    return IsShortCutOnBackStreet(move) && back && back->LinkLevel() != 0 ? move.node_cost : 0;
}

Cost_t SlowStreetTerm(const Move_t& move, Cost_t) {
    // In 256ths by speed class, and nothing from class 3 up. A link of 1000 costs 199 more in
    // class 0 and 46 more in class 2.
    constexpr std::uint16_t s_shortest_rte_cost_factors[] = {51, 51, 12};
    return IsShortCutOnBackStreet(move)
               ? move.link_cost * FactorFor(s_shortest_rte_cost_factors, SpeedClassOf(move)) / 256
               : 0;
}

// Less than 0 for a class that the configuration makes faster.
Cost_t SpeedRatioTerm(const Move_t& move, Cost_t) {
    // The ratio is in 128ths, and 0 stands for no ratio. On a link of 400, a ratio of 160 adds 100
    // and one of 96 takes off 100.
    const Cost_t ratio = move.from.wa.class_speeds.ratio[SpeedClassOf(move)];
    return IsDistanceMode(move) && !IsOnFootOrBicycle(move.cfg) && ratio != 0
               ? ratio * move.link_cost / 128 - move.link_cost
               : 0;
}

Cost_t AccessClassTerm(const Move_t& move, Cost_t) {
    constexpr std::uint16_t s_truck_rte_lvl_cost_factors[] = {460, 281, 51};
    constexpr std::uint16_t s_truck_spd_cat_cost_factors[] = {1024, 768, 102, 76, 64};
    if (!PaysAccessPenalty(move.cfg, *move.from.map) || IsFerry(move.adj) ||
        move.adj.fits_vehicle) {
        return 0;
    }
    // Both factors are in 256ths and are truncated separately. A link of 256 at level 0 and class
    // 0 pays 460 + 1024 = 1484 more; at level 1 and class 3 it is 281 + 76 = 357.
    return move.link_cost * FactorFor(s_truck_rte_lvl_cost_factors, move.adj.LinkLevel()) / 256 +
           move.link_cost * FactorFor(s_truck_spd_cat_cost_factors, SpeedClassOf(move)) / 256;
}

// A large vehicle keeps to the roads that are meant for it, or known to fit it, and to the routing
// levels whose limits the map knows.
Cost_t TruckTerm(const Move_t& move, Cost_t sum) {
    constexpr MDB_bbox_type cNarrowLanes{709266954, 27287699, 596530426, -132465094};  // Britain
    const ExpandedNode_t& node = move.from;
    if (!move.cfg.has_dimensions || move.is_transition) {
        return 0;
    }
    const int mapLevel = node.map->min_safe_truck_lvl;
    const bool hasNarrowLanes = mapLevel == 0 && cNarrowLanes.Contains(node.site.node.posn);
    // A map that names a level stores it one higher, so that 0 can mean none: 3 asks for level 2.
    // Without one, level 2 is wanted inside the box and level 1 elsewhere.
    const int wantedLevel = mapLevel != 0 ? mapLevel - 1 : hasNarrowLanes ? 2 : 1;
    const int missingLevels = wantedLevel - move.adj.LinkLevel();

    sum = EntryCost(sum);
    const bool isTruckRoute = (move.adj.flags & adj_flag::gcTruckRoute) != 0;
    // The minimum of 1 keeps a small sum from truncating to a free ride. The same goes for the 2
    // below.
    const Cost_t offRoute = isTruckRoute ? 0 : std::max<Cost_t>(sum / 32, 1);
    const Cost_t unproven =
        move.adj.fits_vehicle ? 0 : std::max<Cost_t>(sum >> node.wa.truck_shift, 2);
    // Grows fourfold with each missing level: one costs 32 times the link, two cost 128 times. The
    // test must stay, as a negative count is no valid shift here.
    const Cost_t tooLow = missingLevels > 0 ? Cost_t{move.link_cost} << (2 * missingLevels + 3) : 0;
    return offRoute * (hasNarrowLanes ? 4 : 1) + unproven + tooLow;
}

// A term returns the amount to add, which may be negative, and gets the running sum without
// itself.
struct Term_t {
    std::string_view name;
    Cost_t (*cost)(const Move_t& move, Cost_t sum);
};

// OffTrailTerm and SharedRoadTerm take their share of everything above them, so moving a row
// changes prices.
constexpr Term_t gcWayTerms[] = {
    {"turn", TurnTerm},
    {"restriction", RestrictionTerm},
    {"link", LinkTerm},
    {"preferred", PreferenceTerm},
    {"elevation", ElevationTerm},
    {"off-trail", OffTrailTerm},
    {"shared-road", SharedRoadTerm},
    {"junction", JunctionTerm},
};

// TruckTerm works on the running sum, which here includes the way. Standing last, it takes its
// share of the other surcharges too.
constexpr Term_t gcSurcharges[] = {
    {"avoidance", AvoidanceTerm},
    {"not-curvy", CurvyTerm},
    {"marked", MarkedLinkTerm},
    {"popularity", PopularityTerm},
    {"access", AccessTerm},
    {"class-change", ClassChangeTerm},
    {"near-reversal", NearReversalTerm},
    {"speed-drop", SpeedDropTerm},
    {"level-drop", LevelDropTerm},
    {"slow-street", SlowStreetTerm},
    {"speed-ratio", SpeedRatioTerm},
    {"access-class", AccessClassTerm},
    {"truck", TruckTerm},
};

// Returns the total including the `sum` it was given. Terms of 0 are left out of the report but
// are still evaluated.
Cost_t AddTerms(std::span<const Term_t> terms, const Move_t& move, Cost_t sum,
                MoveReport_t* report) {
    for (const Term_t& term : terms) {
        const Cost_t cost = term.cost(move, sum);
        sum += cost;
        if (report != nullptr && cost != 0) {
            report->terms.push_back({term.name, cost});
        }
    }
    return sum;
}

}  // namespace

// Expects the rules, the access limit and the next entry's turn angle and elevation to be filled
// in. Ok doesn't mean that the move is allowed: ask FindRefusalOfPriced afterwards.
Status_t PriceMove(Move_t& move, MoveReport_t* report) {
    ExpandedNode_t& node = move.from;
    move.speed = TravelSpeed(move);
    move.link_cost = LinkCost(move);
    move.avoidance_cost = AvoidanceCost(move);
    // From here next.cost has not been worked out, and only avoidance_cost says why.
    if (move.avoidance_cost == gcForbidden) {
        return Status_t::Ok;
    }
    if (move.cfg.popularity_on) {
        UNT_TRY(rte_get_popularity_metric_cost(&node.map->nod_wa, move.link_cost, move.cfg,
                                               move.adj.adj_popularity_no, move.popularity_cost));
    }
    WeighTurn(move);
    UNT_TRY(WeighTerrain(move));
    UNT_TRY(LookForTrail(move));
    LookForPreference(move);

    const Cost_t way = AddTerms(gcWayTerms, move, 0, report);
    // Leaves out the surcharges of this move alone; entry.cost is taken as it stands. With an
    // entry at 1000, a way of 200 and surcharges of 50, this is 1200 and next.cost is 1250.
    move.cost_without_surcharges = node.entry.cost + way;
    // `way` goes in as the starting sum and comes back inside the total, so it must not be added
    // again.
    move.next.cost = EntryCost(node.entry.cost + AddTerms(gcSurcharges, move, way, report));
    return Status_t::Ok;
}

}  // namespace unt
