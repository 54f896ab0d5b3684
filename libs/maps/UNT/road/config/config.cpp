/*
 * Fills a route configuration from presets and answers a few questions about one. The presets
 * stack: the activity preset starts from the plain defaults or from the walking ones, then adjusts
 * for vehicle type and subtype. Each preset first resets the whole record, so a caller makes its
 * own changes afterwards, and a second preset discards the first. The other functions work on the
 * record as it stands.
 */
#include "UNT/road/config/config.h"

#include <algorithm>
#include <span>

#include "UNT/core/bytes.h"

namespace unt {
namespace {

constexpr std::uint16_t gcWalkingSpeed = 13;
constexpr std::uint16_t gcCyclingSpeed = 67;
// In whole metres a second, while the speeds above are in tenths: 13 there is 1.3 m/s.
constexpr std::uint8_t gcWalkingHeuristicSpeed = 15;
constexpr std::uint8_t gcOffRoadHierarchyLevel = 3;

// Walkers of a lower subtype keep off the main roads.
constexpr std::uint8_t gcWalkingSubtypes = 3;

// Cyclists keep off what is barred to cars or trucks: access classes 0 and 6.
constexpr std::uint16_t gcCyclingAccessMask = 1 << 0 | 1 << 6;
constexpr std::uint32_t gcCyclingAccessFactor = 45;

enum CyclingSubtype_t : std::uint8_t { gcRoadCycling = 0, gcTouring = 1, gcMountainBiking = 2 };
enum SurfaceGrade_t { gcPaved = 0, gcFirmUnpaved = 1, gcRoughUnpaved = 2 };
// A level below 128 adds level / 64 of the cost, so 63 nearly doubles it and touring's 15 adds
// about 23 percent.
constexpr std::uint8_t gcRoadCyclingOnFirmUnpaved = 63;
constexpr std::uint8_t gcTouringOnFirmUnpaved = 15;

constexpr unsigned gcApprovalKinds = 32;

struct WalkingStep_t {
    std::uint32_t below_ratio;
    std::uint8_t hierarchy_level;
    std::uint8_t heur_speed;
};
// The thresholds must fall from row to row, since the loop stops at the first one that the ratio
// reaches.
constexpr WalkingStep_t gcWalkingSteps[] = {
    {75, 0, 13}, {60, 1, 12}, {50, 2, 10}, {40, 2, 8}, {30, 3, 8}};

// The subtype must be set by now. gcNoSubtype is 255, so without a subtype the main roads keep
// their levels.
void AdaptToWalking(MDB_rte_cfg_type& cfg) {
    cfg.narrow_level = avoidance::gcOff;
    if (cfg.vehicle_subtype < gcWalkingSubtypes) {
        cfg.link_type_levels[link_type::gcInterstate] = avoidance::gcAvoid;
        cfg.link_type_levels[link_type::gcMajorHighway] = avoidance::gcAvoid;
    }
}

void AdaptToOffRoad(MDB_rte_cfg_type& cfg) {
    cfg.hierarchy_level = gcOffRoadHierarchyLevel;
    cfg.narrow_level = avoidance::gcAvoidStrongly;
    cfg.link_type_levels[link_type::gcClimbingPath] = avoidance::gcAvoidStrongly;
    cfg.link_type_levels[link_type::gcInterstate] = avoidance::gcAvoid;
}

void AdaptToCycling(MDB_rte_cfg_type& cfg) {
    // The slowest class is slower than a bicycle as it is.
    std::fill(cfg.speeds.begin() + 1, cfg.speeds.end(), gcCyclingSpeed);
    // Copied after the fill, or the route would be timed at car speeds.
    cfg.custom_speeds = cfg.speeds;
    cfg.narrow_level = avoidance::gcOff;
    cfg.activity_extra = 0;
    cfg.access_avoid_mask |= gcCyclingAccessMask;
    cfg.access_avoid_factor = gcCyclingAccessFactor;

    switch (cfg.vehicle_subtype) {
        case gcRoadCycling:
            cfg.surface_levels[gcFirmUnpaved] = gcRoadCyclingOnFirmUnpaved;
            cfg.surface_levels[gcRoughUnpaved] = avoidance::gcAvoid;
            break;
        case gcTouring:
            cfg.surface_levels[gcFirmUnpaved] = gcTouringOnFirmUnpaved;
            cfg.surface_levels[gcRoughUnpaved] = avoidance::gcAvoid;
            break;
        case gcMountainBiking:
            // 127 adds 127 / 64, so paved links cost nearly three times as much, while both
            // unpaved grades stay at 0.
            cfg.surface_levels[gcPaved] = avoidance::gcMild;
            cfg.link_type_levels[link_type::gcMajorHighway] = avoidance::gcMild;
            cfg.link_type_levels[link_type::gcClimbingPath] = avoidance::gcAvoidStrongly;
            break;
    }
}

}  // namespace

void MDB_init_route_config(MDB_rte_cfg_type& cfg) {
    cfg = {};
}

void MDB_init_route_config_max_distance(MDB_rte_cfg_type& cfg, std::uint32_t maxDistance) {
    MDB_init_route_config(cfg);
    cfg.max_distance = maxDistance;
    cfg.cost_type = CostType_t::Distance;
    cfg.use_levels = false;
    // Changes of class, crossings and turns would add costs that are not metres.
    cfg.class_change_cost = 0;
    cfg.traversal_factor = 0;
    cfg.turn_factor = 0;
}

void MDB_init_route_config_ped(MDB_rte_cfg_type& cfg) {
    MDB_init_route_config(cfg);
    cfg.vehicle_type = vehicle::gcPedestrian;
    cfg.road_class_levels[road_category::gcInterstate] = avoidance::gcAvoidStrongly;
    cfg.speeds.fill(gcWalkingSpeed);
    cfg.custom_speeds = cfg.speeds;
    cfg.hierarchy_level = 0;
    cfg.heur_speed = gcWalkingHeuristicSpeed;
    cfg.dyn_cost_ped = false;
    cfg.plain_class_speed = true;
    cfg.ped_flags = {true, true};
    cfg.ped_restrictions = true;
}

unsigned MDB_init_route_config_ped_dist(MDB_rte_cfg_type& cfg, std::uint32_t a, std::uint32_t b) {
    MDB_init_route_config_ped(cfg);
    // Whole division: a = 2 and b = 91 give 45, which is below 75, 60 and 50 but not 40, so the
    // answer is 3, with level 2 and speed 10. A zero `a` takes all five steps; from 75 on the
    // walking preset stays as it is.
    const std::uint32_t ratio = a == 0 ? 0 : b / a;
    unsigned steps = 0;
    for (const WalkingStep_t& step : gcWalkingSteps) {
        if (ratio >= step.below_ratio) {
            break;
        }
        cfg.hierarchy_level = step.hierarchy_level;
        cfg.heur_speed = step.heur_speed;
        ++steps;
    }
    return steps;
}

void MDB_init_route_config_activity(MDB_rte_cfg_type& cfg, std::uint8_t activity,
                                    std::uint8_t subtype) {
    if (activity == vehicle::gcPedestrian) {
        MDB_init_route_config_ped(cfg);
    } else {
        MDB_init_route_config(cfg);
    }
    // Set after the reset, which would wipe both, and before the adapters, which read the subtype.
    cfg.vehicle_type = activity;
    cfg.vehicle_subtype = subtype;

    switch (activity) {
        case vehicle::gcPedestrian:
            AdaptToWalking(cfg);
            break;
        case vehicle::gcBicycle:
            AdaptToCycling(cfg);
            break;
        case vehicle::gcOffRoad:
            AdaptToOffRoad(cfg);
            break;
    }
}

void MDB_rte_cfg_set_is_avoiding_unpaved(MDB_rte_cfg_type& cfg, bool on) {
    const std::uint8_t level = on ? avoidance::gcAvoidStrongly : avoidance::gcOff;
    cfg.link_type_levels[link_type::gcUnpaved] = level;
    cfg.surface_levels[gcFirmUnpaved] = level;
    cfg.surface_levels[gcRoughUnpaved] = level;
    // A larger multiplier left here would make the getter answer true even after switching off.
    cfg.unpaved_level = 1;
}

// One sign is enough, but only the strongest level counts: road cycling's 254 on rough ground does
// not.
bool MDB_rte_cfg_get_is_avoiding_unpaved(const MDB_rte_cfg_type& cfg) {
    return cfg.link_type_levels[link_type::gcUnpaved] == avoidance::gcAvoidStrongly ||
           cfg.surface_levels[gcFirmUnpaved] == avoidance::gcAvoidStrongly ||
           cfg.surface_levels[gcRoughUnpaved] == avoidance::gcAvoidStrongly ||
           cfg.unpaved_level > 1;
}

bool mdb_is_vignette_avoided(const MDB_rte_cfg_type& cfg) {
    const auto isAvoided = [](const Vignette_t& v) {
        return v.level == avoidance::gcAvoidStrongly;
    };
    // Without a list the answer is false, whatever the count says.
    return cfg.vignettes != nullptr &&
           std::ranges::any_of(std::span(cfg.vignettes, cfg.vignette_count), isAvoided);
}

bool MDB_rte_cfg_is_approval_set(const MDB_rte_cfg_type& cfg, unsigned kind) {
    return Bit(cfg.approvals, kind % gcApprovalKinds);
}

void MDB_rte_cfg_set_approval(MDB_rte_cfg_type& cfg, unsigned kind, bool on) {
    // The modulo is applied before the shift and keeps it below 32, as a 32-bit shift requires.
    // Kind 35 shares bit 3 with kind 3.
    const std::uint32_t bit = 1U << kind % gcApprovalKinds;
    cfg.approvals = on ? cfg.approvals | bit : cfg.approvals & ~bit;
}

// The tunnel code indexes a table whose entries depend on the qualifiers. Code 7 gives C, which is
// 13, if `tunnel_qual_a` is 1, and otherwise D, 14. Codes from 12 on answer 0.
std::uint8_t MDB_get_transport_tunnel_category_restriction_level(const MDB_rte_cfg_type& cfg) {
    // The categories B to E. Most codes name two, and a qualifier of the load decides for the
    // first.
    enum : std::uint8_t { None = 0, B = 12, C, D, E };
    const bool a = cfg.tunnel_qual_a == 1;
    const bool b = cfg.tunnel_qual_b == 1;
    const bool aOneOrTwo = a || cfg.tunnel_qual_a == 2;
    // clang-format off
    const std::uint8_t byCode[] = {
        None,
        B, b ? B : C, a ? B : D, a ? B : E,
        C, b ? C : D, a ? C : D, a ? C : E,
        D, aOneOrTwo ? D : E,
        E};
    // clang-format on
    return cfg.tunnel_code < std::size(byCode) ? byCode[cfg.tunnel_code] : std::uint8_t{None};
}

}  // namespace unt
