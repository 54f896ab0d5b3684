/*
 * Prices the passage through a node from one link to another, as a turn, as a crossing of other
 * streets, or as a wait at a light or sign. A turn gets a small base from its angle, which is
 * multiplied by the configured factor and then goes through a chain of corrections; a crossing
 * gets a weight from the greatest of the streets it meets. Both are worked out in seconds, or in
 * metres where distance counts, and fuel is derived from the seconds at the end. The last function
 * reads a node itself and combines these steps.
 */
#include "RTE/costs/junctions.h"

#include <algorithm>
#include <array>
#include <cstdlib>

#include "RTE/maps/map_cache.h"
#include "RTE/travel/fuel.h"
#include "UNT/nearest/road_rules.h"

namespace unt {
namespace {

using Adjacency_t = MDB_adj_node_info_type;

// Angles, in 1/256 of a turn.
constexpr int gcStraightOn = 32;  // and anything less
// 48 is 67.5°; the limits below stand for 90°, 112.5°, 135° and 157.5°.
constexpr int gcSlightTurn = 48;
constexpr int gcRightAngle = 64;
constexpr int gcPlainTurn = 80;
constexpr int gcTightTurn = 96;
constexpr int gcUTurn = 112;  // and anything more
// 22.5° either way, so headings that are 48 to 80 apart still cross.
constexpr int gcCrossingTolerance = 16;

constexpr std::uint64_t gcUTurnBase = 20;
constexpr unsigned gcFastClassSum = 6;   // of the two links of a turn
constexpr std::uint8_t gcMinorRoad = 2;  // as a class or a level, and anything less

std::uint8_t ClassOf(const Adjacency_t& adj) {
    return adj.SpeedPair().speed_class;
}
bool IsOneWay(const Adjacency_t& adj) {
    return (adj.flags & (adj_flag::gcClosedForward | adj_flag::gcClosedBackward)) != 0;
}
bool IsMarked(const Adjacency_t& adj) {
    return adj.IsMarked();
}

// How many of the two links have a property.
int CountOf(const Junction_t& junction, bool has(const Adjacency_t&)) {
    return has(junction.back) + has(junction.onward);
}

unsigned ClassSum(const Junction_t& junction) {
    return ClassOf(junction.back) + ClassOf(junction.onward);
}

std::uint8_t HigherLevel(const Junction_t& junction) {
    return std::max(junction.back.LinkLevel(), junction.onward.LinkLevel());
}

// Whether the turn crosses the oncoming traffic.
bool TurnsToFarSide(const Junction_t& junction) {
    // Positive is to the right. A full turn back is always -128, as 128 doesn't fit into the
    // int8_t, so it needs a test of its own where traffic keeps left.
    const int angle = junction.Angle();
    const bool keepsLeft = junction.map.nod_wa.HasFlag(graph_flag::gcDrivesOnLeft);
    return angle == -gcHalfTurn || (keepsLeft ? angle > 0 : angle < 0);
}

// `seconds` must be a hold-up in time, so callers in Fuel mode calculate as they do for time and
// convert only here, as the last step.
std::uint32_t FuelForHoldUp(const RTE_wa_type& wa, const Junction_t& junction,
                            std::uint32_t seconds) {
    return rte_fuel_get_cost_to_decelerate_accelerate(
        wa, junction.back.SpeedPair(), junction.onward.SpeedPair(), junction.direction, seconds);
}

// Turns

std::uint64_t BaseOfTurn(const MDB_rte_cfg_type& cfg, const Junction_t& junction) {
    const int angle = std::abs(junction.Angle());
    const bool isFar = TurnsToFarSide(junction);
    const bool isHeavy = ClassSum(junction) >= gcFastClassSum || HigherLevel(junction) != 0;
    if (angle <= gcStraightOn) {
        return CountOf(junction, IsRoundabout) == 1 ? 1 : 0;
    }
    if (angle <= gcSlightTurn) {
        return isFar ? 2 : 1;
    }
    const std::uint64_t forSide = isFar ? 2 : 0;
    // From 49 to 80 a heavy junction makes no difference; from 81 to 96 it gives 4 for 2. Angle 64
    // to the far side gives 2 + 2 = 4, angle 90 to that side at a heavy junction 2 + 4 = 6.
    if (angle <= gcTightTurn) {
        return forSide + (isHeavy && angle > gcPlainTurn ? 4 : 2);
    }
    if (angle >= gcUTurn) {
        return gcUTurnBase;
    }
    // Angles 97 to 111 are left. The sides change places here: 18 on the near side against 12, or
    // 30 against 24 at a heavy junction.
    if (cfg.has_dimensions) {  // a long vehicle has less room on the near side
        return (isFar ? 12 : 18) + (isHeavy ? 12 : 0);
    }
    return forSide + (isHeavy ? 8 : 4);
}

// Onto the other carriageway, or any turn back when the route is to have a least length.
bool AmountsToUTurn(const MDB_rte_cfg_type& cfg, const Junction_t& junction) {
    if (cfg.vehicle_type == vehicle::gcPedestrian && (cfg.min_distance == 0 || cfg.allow_u_turns)) {
        return false;
    }
    return std::abs(junction.Angle()) >= gcUTurn && CountOf(junction, IsRoundabout) == 0 &&
           junction.adjs.size() >= 3 && (CountOf(junction, IsOneWay) == 2 || cfg.min_distance != 0);
}

// Each of the members below is a correction of the cost so far.
struct Turn_t {
    const RTE_wa_type& wa;
    const Junction_t& junction;
    CostType_t mode;
    bool isTruck = PaysAccessPenalty(*wa.cfg, junction.map);

    std::uint64_t ForSpeed(std::uint64_t cost) const {
        // Rounded down: classes 3 and 4 give 3, and a sum below 2 gives 0, which makes the cost 0
        // for all but bicycles.
        const unsigned meanClass = ClassSum(junction) / 2;
        cost *= wa.cfg->vehicle_type == vehicle::gcBicycle ? 1 : meanClass;
        // Seconds times the speed of the mean class in metres per second give metres. Fuel stays
        // in seconds here.
        return mode == CostType_t::Distance ? cost * wa.class_speeds.mps[meanClass] : cost;
    }

    std::uint64_t ForVehicle(std::uint64_t cost) const {
        if (!isTruck) {
            return cost;
        }
        // BaseOfTurn() has already charged a vehicle with dimensions more for angles 97 to 111, so
        // its factor is smaller: 10 becomes 15 instead of 40.
        return wa.cfg->has_dimensions ? cost * 3 / 2 : cost * 4;
    }

    // There is less oncoming traffic to wait for.
    std::uint64_t ForOneWays(std::uint64_t cost) const {
        if (!TurnsToFarSide(junction)) {
            return cost;
        }
        // Two one-way links halve the cost, but each marked one gives back an eighth: with one
        // marked, 16 becomes 16 * 5 / 8 = 10.
        constexpr std::array<unsigned, 3> cEighthsByOneWays = {8, 6, 4};
        const int oneWays = CountOf(junction, IsOneWay);
        const unsigned eighths =
            cEighthsByOneWays[oneWays] + (oneWays == 2 ? CountOf(junction, IsMarked) : 0);
        return std::max<std::uint64_t>(cost * eighths / 8, 1);
    }

    std::uint64_t ForRoundabouts(std::uint64_t cost) const {
        const int count = CountOf(junction, IsRoundabout);
        // A truck with dimensions pays half within a roundabout, as others do on entering or
        // leaving one.
        const bool isFree = count == 2 && !(isTruck && wa.cfg->has_dimensions);
        return isFree ? 0 : count != 0 ? cost / 2 : cost;
    }

    // Its angles say little about the real roads.
    std::uint64_t ForFallbackMap(std::uint64_t cost) const {
        if (wa.fallback_map_wa == nullptr ||
            RTE_get_map_cache_idx(wa.map_cache, junction.map.map_id) != wa.fallback_map_index) {
            return cost;
        }
        const std::uint8_t lower = std::min(junction.back.LinkLevel(), junction.onward.LinkLevel());
        // Adding 3 rounds up, so a cost above 0 stays above 0. At 10, small roads give 33 / 4 = 8
        // and greater ones 13 / 4 = 3.
        return ((HigherLevel(junction) < 4 && lower < 3 ? cost * 3 : cost) + 3) / 4;
    }

    std::uint64_t ForFastLocalRoads(std::uint64_t cost) const {
        if (HigherLevel(junction) != 0 || ClassSum(junction) < gcFastClassSum) {
            return cost;
        }
        return mode == CostType_t::Distance ? cost / 4 : cost * 3 / 4;
    }

    std::uint32_t Corrected(std::uint64_t cost) const {
        // The order matters, because divisions drop the remainder and ForOneWays() has a floor of
        // 1: the halving for roundabouts comes later and can still bring that 1 down to 0.
        for (const auto correct :
             {&Turn_t::ForSpeed, &Turn_t::ForVehicle, &Turn_t::ForOneWays, &Turn_t::ForRoundabouts,
              &Turn_t::ForFallbackMap, &Turn_t::ForFastLocalRoads}) {
            cost = (this->*correct)(cost);
        }
        return LimitedCost(cost);
    }
};

// Crossings

bool IsOffTheWay(const Junction_t& junction, const Adjacency_t& street) {
    // Compares headings, not links, so a street that leaves in the same direction as one of the
    // way's two links is left out as well.
    return street.heading != junction.back.heading && street.heading != junction.onward.heading;
}

// The two flags start as true and mean something only if `count` isn't 0, so that has to be
// checked first.
struct CrossingStreets_t {
    unsigned count = 0;
    std::uint8_t speed_class = 0, level = 0;  // the highest
    bool all_one_way = true, all_marked = true;
};

CrossingStreets_t CrossingStreetsOf(const MDB_rte_cfg_type& cfg, const Junction_t& junction) {
    CrossingStreets_t streets;
    for (const Adjacency_t& street : junction.adjs) {
        const auto crosses = [&](const Adjacency_t& way) {
            return std::abs(AngleBetween(street.heading, way.heading) - gcRightAngle) <=
                   gcCrossingTolerance;
        };
        // A right angle to one of the two links is enough, since the way may bend at the node.
        if (ClassOf(street) >= cfg.traversal_min_class && IsOffTheWay(junction, street) &&
            (crosses(junction.back) || crosses(junction.onward))) {
            ++streets.count;
            streets.speed_class = std::max(streets.speed_class, ClassOf(street));
            streets.level = std::max(streets.level, street.LinkLevel());
            streets.all_one_way &= IsOneWay(street);
            streets.all_marked &= IsMarked(street);
        }
    }
    return streets;
}

// In multiples of the traversal factor: the greater road has the right of way.
std::uint64_t WeightOfCrossing(const Junction_t& junction, const CrossingStreets_t& streets) {
    const int ownClass = ClassOf(junction.Out()), ownLevel = junction.In().LinkLevel();
    // The street's class, one more if it beats the way's own and one less if it is beaten. Own
    // class 3 against 4 gives 5; with own level 1 against 2, the result is 5 + 2 - 1 + 1 = 7.
    const int byClass = std::max(
        streets.speed_class + (ownClass < streets.speed_class) - (ownClass > streets.speed_class),
        0);
    // Cut off at 0 while still signed; as an unsigned number a negative weight would be huge.
    return std::max(byClass + streets.level - ownLevel + (ownLevel < streets.level), 0);
}

std::uint64_t EasedForSmallCrossing(const Junction_t& junction, const CrossingStreets_t& streets,
                                    std::uint64_t cost) {
    const auto half = [](std::uint64_t value) { return (value + 1) / 2; };
    // The reductions build on each other. A cost of 40 among minor roads becomes 20, with a single
    // street 10, and if that is one-way 5, or 7 if it is marked too.
    if (std::max({ClassOf(junction.Out()), junction.In().LinkLevel(), streets.level,
                  streets.speed_class}) <= gcMinorRoad) {
        cost = half(cost);
    }
    if (streets.count == 1) {
        cost = half(cost);
    }
    if (streets.all_one_way) {
        cost = streets.all_marked ? cost * 3 / 4 : half(cost);
    }
    return cost;
}

// Lights and signs

bool HeedsTrafficControls(const RTE_wa_type& wa) {
    return wa.ext_info_on && wa.cfg->vehicle_type != vehicle::gcPedestrian;
}

// One waits longer for a road that is faster than one's own.
std::uint32_t WithLaneFactor(const Junction_t& junction, std::uint32_t cost, std::uint32_t factor) {
    int faster = 0;
    for (const Adjacency_t& street : junction.adjs) {
        if (IsOffTheWay(junction, street)) {
            faster = std::max(faster, ClassOf(street) - ClassOf(junction.In()));
        }
    }
    // `factor` is in 1/256 of the cost for each class of difference: 20 with factor 64 and two
    // classes gives 20 + 2 * 64 * 20 / 256 = 30.
    return cost + faster * factor * cost / 256;
}

// A turn across the oncoming traffic, or one that is nearly a U-turn.
bool WaitsForArrow(const Junction_t& junction) {
    const int angle = junction.Angle();
    return std::abs(angle) > gcStraightOn &&
           (TurnsToFarSide(junction) || angle > gcUTurn || angle <= -gcUTurn);
}

}  // namespace

bool PaysAccessPenalty(const MDB_rte_cfg_type& cfg, const MDB_rte_nod_wa_type& map) {
    constexpr auto cAllButTrucks = static_cast<std::uint16_t>(~(1U << vehicle::gcTruck));
    // Asked the other way round: the vehicle pays if it is found in none of the classes besides
    // trucks.
    return !IsVehicleAmong(cfg, cAllButTrucks, map.nod_wa.access_mask);
}

std::uint32_t RTE_get_turn_cost(const RTE_wa_type& wa, const Junction_t& junction, CostType_t mode,
                                bool* isUTurn) {
    const MDB_rte_cfg_type& cfg = *wa.cfg;
    // Settled before the early return below, so it is valid for walkers and for turns that cost
    // nothing too.
    if (isUTurn != nullptr) {
        *isUTurn = AmountsToUTurn(cfg, junction);
    }
    const std::uint64_t base =
        cfg.vehicle_type != vehicle::gcPedestrian ? BaseOfTurn(cfg, junction) : 0;
    const std::uint32_t factor = junction.alt_factors ? cfg.alt_turn_factor : cfg.turn_factor;
    // With a factor of 0 the bare base is the answer, at most 30, without corrections or a change
    // of unit.
    if (base == 0 || factor == 0) {
        return LimitedCost(base);
    }
    const std::uint32_t cost = Turn_t{wa, junction, mode}.Corrected(base * factor);
    return mode == CostType_t::Fuel ? FuelForHoldUp(wa, junction, cost) : cost;
}

std::uint32_t rte_get_node_traversal_cost(const RTE_wa_type& wa, const Junction_t& junction,
                                          CostType_t mode) {
    const MDB_rte_cfg_type& cfg = *wa.cfg;
    const CrossingStreets_t streets = CrossingStreetsOf(cfg, junction);
    if (streets.count == 0) {
        // Even with nothing to cross, fuel goes into the change of speed between the two links.
        return mode != CostType_t::Fuel ? 0
                                        : rte_fuel_get_cost_to_accelerate(
                                              wa, junction.back.SpeedPair(),
                                              junction.onward.SpeedPair(), junction.direction);
    }
    std::uint64_t weighted =
        WeightOfCrossing(junction, streets) *
        (junction.alt_factors ? cfg.alt_traversal_factor : cfg.traversal_factor);
    if (mode == CostType_t::Distance) {
        weighted *= wa.class_speeds.mps[streets.speed_class];
    }
    const std::uint32_t cost = LimitedCost(EasedForSmallCrossing(junction, streets, weighted));
    return mode == CostType_t::Fuel ? FuelForHoldUp(wa, junction, cost) : cost;
}

std::uint32_t rte_get_traffic_light_cost(const RTE_wa_type& wa, const Junction_t& junction,
                                         TrafficControl_t control) {
    const MDB_rte_cfg_type& cfg = *wa.cfg;
    if (control != TrafficControl_t::Light || !HeedsTrafficControls(wa)) {
        return 0;
    }
    // A wait for an arrow is half as long again: 30 becomes 45.
    const std::uint32_t wait = WaitsForArrow(junction) ? cfg.light_cost * 3 / 2 : cfg.light_cost;
    return WithLaneFactor(junction, wait, cfg.light_lane_factor) *
           (PaysAccessPenalty(cfg, junction.map) ? 2 : 1);
}

std::uint32_t rte_get_traffic_sign_cost(const RTE_wa_type& wa, const Junction_t& junction,
                                        TrafficControl_t control) {
    const MDB_rte_cfg_type& cfg = *wa.cfg;
    const bool isStop = control == TrafficControl_t::StopSign;
    if ((!isStop && control != TrafficControl_t::YieldSign) || !HeedsTrafficControls(wa)) {
        return 0;
    }
    const std::uint32_t wait =
        isStop ? WithLaneFactor(junction, cfg.StopSignCost(), cfg.StopSignLaneFactor())
               : WithLaneFactor(junction, cfg.YieldSignCost(), cfg.YieldSignLaneFactor());
    return wait * (PaysAccessPenalty(cfg, junction.map) ? 3 : 1);
}

std::uint32_t rte_get_ped_turn_cost(const Adjacency_t& back, const Adjacency_t& onward,
                                    std::uint32_t cost) {
    // Both headings lead away from the node, so going straight on means that they are nearly
    // opposite, at least 96 apart.
    const bool goesStraight =
        AngleBetween(onward.heading, back.heading) >= gcHalfTurn - gcStraightOn;
    return back.link_id == onward.link_id || goesStraight ? 0 : cost;
}

Status_t rte_fuel_get_turn_traversal_costs(RTE_wa_type& wa, const MDB_rte_nod_wa_type& map,
                                           std::uint32_t node, LinkEnd_t back, LinkEnd_t onward,
                                           std::uint32_t& cost, bool altFactors) {
    cost = 0;
    NodeSite_t site;
    std::array<Adjacency_t, gcMaxAdjacencies> room;
    std::uint8_t count = 0;
    UNT_TRY(ReadNodeSite(map, &wa, node, {}, site, room, count));
    const Adjacencies_t adjs = std::span(room).first(count);
    const auto read = [&](LinkEnd_t end, Adjacency_t& adj) {
        // The direction must match too, because a link that begins and ends at this node leaves it
        // in two ways.
        const auto found = std::ranges::find_if(adjs, [&](const Adjacency_t& each) {
            return each.link_id == end.link_id && each.Direction() == end.direction;
        });
        if (found == adjs.end()) {
            return Status_t::NotFound;
        }
        // A copy, so the speed restrictions don't change the list in `room`.
        adj = *found;
        return rte_find_speed_restr_ex(map, &wa, *wa.cfg, site,
                                       {.apply_advised = true, .apply_admin = true}, adj);
    };
    Adjacency_t in, out;
    UNT_TRY(read(back, in));
    UNT_TRY(read(onward, out));

    const Junction_t junction{map, adjs, in, out, SearchDirection_t::Forward, altFactors};
    cost = RTE_get_turn_cost(wa, junction, CostType_t::Fuel);
    // The fuel of a turn already takes in the speeds of both links, so the crossing is asked for
    // only when the turn is free.
    if (cost == 0) {
        cost = rte_get_node_traversal_cost(wa, junction, CostType_t::Fuel);
    }
    return Status_t::Ok;
}

}  // namespace unt
