#pragma once

#include <array>
#include <cstdint>

#include "GEO/position.h"
#include "UNT/core/box.h"
#include "UNT/core/bytes.h"
#include "UNT/core/math/dates.h"
#include "UNT/road/config/fuel_tables.h"
#include "UNT/road/config/speed_classes.h"

// What a route is wanted for: the vehicle, what to minimise, what to avoid, and the constants of
// every cost and limit of the search.
//
// Distances are metres, times seconds and speeds tenths of a metre a second, unless a member says
// otherwise. A member marked "carried" is kept for callers and read by nothing in the engine.
namespace unt {

// A cost that bars the move, or a limit that is none.
inline constexpr std::uint32_t gcForbidden = 0xFFFFFFFF;
inline constexpr std::int32_t gcForbiddenSigned = -1;

// A sum that is too large stays the dearest cost: it neither wraps nor forbids.
constexpr std::uint32_t LimitedCost(std::uint64_t cost) {
    return cost < gcForbidden ? static_cast<std::uint32_t>(cost) : gcForbidden - 1;
}

// What the search minimises. Costs are metres, seconds or fuel units accordingly.
enum class CostType_t : std::uint8_t { Distance = 0, Time = 1, Fuel = 2 };

// Values of `vehicle_type`, and the numbers of their access classes. The others name road vehicles.
namespace vehicle {
inline constexpr std::uint8_t gcCar = 0;
inline constexpr std::uint8_t gcCarpool = 3;
inline constexpr std::uint8_t gcPedestrian = 4;
inline constexpr std::uint8_t gcBicycle = 5;
inline constexpr std::uint8_t gcTruck = 6;
inline constexpr std::uint8_t gcLocalAccess = 8;  // traffic that is bound for a place on the road
inline constexpr std::uint8_t gcOffRoad = 11;
inline constexpr std::uint8_t gcMotorHome = 12;
inline constexpr std::uint8_t gcNoSubtype = 255;
}  // namespace vehicle

// Indexes of `link_type_levels`.
namespace link_type {
inline constexpr std::uint8_t gcInterstate = 1;
inline constexpr std::uint8_t gcMajorHighway = 2;
inline constexpr std::uint8_t gcStateHighway = 3;
inline constexpr std::uint8_t gcResidential = 6;
inline constexpr std::uint8_t gcRamp = 8;
inline constexpr std::uint8_t gcUnpaved = 9;
inline constexpr std::uint8_t gcClimbingPath = 10;
inline constexpr std::uint8_t gcCableCar = 11;
inline constexpr std::uint8_t gcRoundabout = 12;
inline constexpr std::uint8_t gcFerry = 13;
inline constexpr std::uint8_t gcTrail = 14;
inline constexpr std::uint8_t gcCount = 16;
}  // namespace link_type

// Indexes of `road_class_levels`.
namespace road_category {
inline constexpr std::uint8_t gcResidential = 0;
inline constexpr std::uint8_t gcStateHighway = 1;
inline constexpr std::uint8_t gcMajorHighway = 2;
inline constexpr std::uint8_t gcInterstate = 3;
inline constexpr std::uint8_t gcCount = 4;
}  // namespace road_category

// An avoidance level makes a link dearer: up to 128 by level / 64 of its cost, above that by its
// cost and (level - 127) / 16 of it. So 128 triples the cost, and 255 makes it tenfold.
namespace avoidance {
inline constexpr std::uint8_t gcOff = 0;
inline constexpr std::uint8_t gcMild = 127;
inline constexpr std::uint8_t gcTriple = 128;
inline constexpr std::uint8_t gcAvoid = 254;
inline constexpr std::uint8_t gcAvoidStrongly = 255;
}  // namespace avoidance

inline constexpr std::uint16_t gcNoPopularityActivity = 0xFFFF;

// A stretch of a link that the user wants to keep off.
struct MDB_rte_avoid_seg_type {
    static constexpr std::uint16_t cUnresolved = 0xFFFF;

    std::uint32_t map_id = 0;
    std::uint32_t link_id = 0;
    std::uint32_t node_a = 0, node_b = 0;
    std::int32_t cost = 0;  // or gcForbiddenSigned
    std::uint32_t length = 0;
    // The places of the two nodes among the points of the link's shape.
    std::uint16_t point_a = cUnresolved, point_b = cUnresolved;
};

// A toll sticker. With avoidance::gcAvoidStrongly the roads that need it are avoided.
struct Vignette_t {
    std::uint32_t id = 0;
    std::uint8_t level = 0;
};

// A plain value that starts with the defaults for a car. What its pointers lead to stays the
// caller's, and must last as long as the calculation, which also changes the record in place.
struct MDB_rte_cfg_type {
    // The basic choices.
    bool avoid_carpool = true;
    bool forbid_ferries = false;     // and cable cars
    bool drv_flag = true;            // no-through zones start out barred
    bool avoid_restr20 = false;      // restrictions of type 20 forbid
    std::uint8_t toll_level = 1;     // a toll link costs that many times as much
    std::uint8_t unpaved_level = 1;  // an unpaved link costs that many times as much
    bool allow_u_turns = false;
    CostType_t cost_type = CostType_t::Time;
    bool use_levels = true;            // far from both ends, keep to the higher routing levels
    bool undated_restrictions = true;  // timed restrictions are judged without a date
    std::uint8_t maneuver_flag = 0;    // with `spare_flag`: lanes are shown only at maneuvers
    bool spare_flag = true;            // guidance looks for lanes
    std::uint8_t vehicle_type = vehicle::gcCar;
    std::uint8_t vehicle_subtype = vehicle::gcNoSubtype;

    // What restrictions cost.
    std::uint32_t restr_time_a = 30;           // a timed direction of travel
    std::uint32_t restr_time_b = 600;          // other timed restrictions
    std::uint32_t restr_time_c = gcForbidden;  // untimed closures, and avoided carpool lanes
    std::uint32_t class_change_cost = 2;       // a change of road category or routing level
    // By access class: a link that does not admit the class.
    std::array<std::uint32_t, 14> limit_table = {
        gcForbidden, gcForbidden, gcForbidden, gcForbidden, gcForbidden, gcForbidden, gcForbidden,
        gcForbidden, gcForbidden, gcForbidden, gcForbidden, gcForbidden, gcForbidden, gcForbidden};
    std::uint32_t local_access_cost = 300;
    std::uint32_t local_access_dist = 0;  // local access is free this near to the destination
    std::uint32_t attr_link_level = 3;    // a link with attributes costs that many times as much

    // When the trip takes place. Each may be missing.
    const date_type* depart_date = nullptr;
    const time_type* depart_time = nullptr;
    const time_type* window_date = nullptr;  // the two events that a timed rule may name in place
    const time_type* window_time = nullptr;  // of clock times; both are times of day
    const date_type* pref_date = nullptr;    // for preferred links, in place of the departure
    const time_type* pref_time = nullptr;

    // Speeds.
    ClassSpeeds_t speeds = gcDefaultClassSpeeds;         // for the search; 0 takes the default
    ClassSpeeds_t custom_speeds = gcDefaultClassSpeeds;  // to time the route; 0 takes `speeds`
    std::uint16_t max_speed = 0;                         // 0: none

    // How the search goes about it.
    std::uint16_t search_quota = 4000;  // expansions after the first solution
    std::uint8_t hierarchy_level = 4;   // at most 5
    std::uint8_t batch_count = 20;      // expansions before the other direction has its turn
    std::uint8_t heur_speed = 0;        // whole metres a second; with 0 the search chooses
    std::uint8_t max_solutions = 12;

    // Jumps from the edge of a detailed map into the base map. They are held back until the search
    // stalls, nears its end or runs short of memory.
    std::uint8_t edge_level = 2;  // the lowest routing level that may jump
    std::uint8_t jump_capacity = 15;
    std::uint8_t jump_stall_limit = 250;
    std::uint16_t jump_expansion_limit = 1024;
    std::uint32_t edge_radius = 1000;
    std::uint8_t fallback_cost_scale = 10;  // of links in the base map, in eighths
    std::uint8_t jump_progress_a = 50;      // percent from which the two limits apply
    std::uint8_t jump_progress_b = 75;      // percent from which jumps are always added
    std::uint8_t jump_memory_percent = 75;  // percent of list memory in use that adds jumps too

    // The search's memory.
    std::uint8_t spare_level = 15;                        // modulus of an entry's `depth_mod`
    std::array<std::uint8_t, 3> drv_bits = {32, 32, 32};  // entries of the three graph caches
    std::uint32_t trail_memory = 5120;
    std::uint32_t drv_memory_b = 1162144;  // most bytes for historical speeds
    std::uint8_t clist_hash_bits = 6;      // at most 8
    std::uint8_t node_id_bits = 24;        // the bits above them hold the map's cache index
    std::uint8_t map_slot_count = 4;       // candidates for the next map at a map's edge
    std::uint16_t map_cache_max = 48;      // maps in one search
    std::uint16_t map_cache_trim = 16;     // maps open at once; not 0

    std::array<std::uint8_t, road_category::gcCount> road_class_levels = {
        avoidance::gcTriple, avoidance::gcTriple, avoidance::gcTriple, avoidance::gcTriple};

    std::uint32_t trail_id = 0;    // a named trail to follow; 0: none
    std::uint8_t trail_shift = 3;  // the cost of a move off that trail is shifted left by this
    bool mixed_series = false;     // the maps in use differ in family or series
    bool detour_search = true;
    std::uint16_t walk_limit = 50;  // base of the cost of a drop in speed
    bool ped_flag = false;          // the driver is adapting a search on foot or by bicycle
    bool dyn_cost_ped = true;       // false on foot

    // Junctions.
    std::uint8_t traversal_min_class = 2;  // slower crossing streets cost nothing
    std::uint32_t traversal_factor = 4;
    std::uint32_t turn_factor = 3;

    const std::uint8_t* start_side_ref = nullptr;  // carried
    std::uint32_t straight_distance = 0;           // to go straight on at the start

    // Places to keep off.
    MDB_rte_avoid_seg_type* avoid_segs = nullptr;  // the search resolves their points
    std::uint16_t avoid_seg_count = 0;
    std::uint16_t avoid_area_count = 0;
    std::int32_t avoid_area_cost = gcForbiddenSigned;
    const MDB_bbox_type* avoid_areas = nullptr;
    const MDB_bbox_type* forbid_areas = nullptr;
    std::uint16_t forbid_area_count = 0;

    std::uint8_t spare_map_level = 2;  // carried
    std::uint8_t rush_hour = 0;        // 1 takes a link's first rush-hour speed, more its second

    // A track to follow.
    std::uint32_t trk_max_distance = 0;
    const scposn_type* trk_begin = nullptr;
    const scposn_type* trk_end = nullptr;

    std::uint8_t percent_base = 100;  // carried
    bool plain_class_speed = false;   // speed limits are disregarded
    std::array<bool, 2> ped_flags{};  // restrictions of type 8, and of type 9, are disregarded
    bool ped_restrictions = false;
    bool seasonal_allowed = false;  // seasonal closures are not avoided
    bool uturn_exempt = false;      // links marked for it may be turned into sharply
    bool cfg_snap_relax = false;    // a via or destination may lie on a road that is closed
    bool compact_flag = false;      // nodes where the route just goes on stay in it
    bool spare_flag_b = true;       // preferred links and speeds go by stable segment ids

    // The lengths that a route may have when distance is minimised.
    std::uint32_t min_distance = 0;
    std::uint32_t max_distance = gcForbidden;

    bool list_flag_a = false;       // a roundabout route is not tried again
    bool list_flag_b = false;       // the closed lists are validated at every step
    bool prune_when_full = true;    // rather than give up when the list memory runs out
    std::uint8_t spare_flag_c = 0;  // carried
    std::uint32_t spare_word = 0;   // unless its low byte is 0, guidance announces toll roads

    // Fuel. Neither table may be missing.
    const MDB_rte_fuel_consumption_rates_table_type* fuel_rates =
        &MDB_rte_fuel_default_consumptions_table;
    const MDB_rte_fuel_accelerations_table_type* fuel_accels =
        &MDB_rte_fuel_default_accelerations_table;
    std::uint32_t fuel_per_distance = 4;  // for a metre of a cost that is a distance

    // A large or loaded vehicle.
    bool has_dimensions = false;
    bool dimension_flag = false;  // several kinds of restriction are disregarded
    std::uint8_t trailers = 0;
    std::uint16_t height_cm = 0;
    std::uint16_t weight = 0;
    std::uint16_t weight_tenths = 0;  // with 0, `weight` counts
    std::uint16_t axle_weight = 0;
    std::uint8_t restr_aux_a = 0;  // axles
    std::uint16_t length_cm = 0;
    std::uint16_t width_cm = 0;
    std::uint8_t hazmat_class = 0;
    std::uint16_t restr_aux_b = 0;  // unless 0, the mask of hazards in place of the class's
    std::uint8_t restr_aux_c = 0;   // with 1, limits for loads of kinds 12 to 15 do not hold
    std::uint32_t restr_aux_d = 0;  // cost of a transport restriction of kind 10
    std::array<std::uint32_t, 2> dimension_costs = {gcForbidden, gcForbidden};  // weight, size
    std::uint8_t tunnel_code = 0;
    std::uint8_t tunnel_qual_a = 0;
    std::uint8_t tunnel_qual_b = 0;
    bool kind11_weight_check = false;  // weight limits for loads of kind 11 hold

    // Kinds of historical speeds to ask for.
    bool hist_speed_both = false;
    bool hist_speed_a = false;
    bool hist_speed_b = false;

    // Other bases for the junction costs, where their caller asks for them.
    bool alt_factors = false;
    std::uint32_t alt_traversal_factor = 1;
    std::uint32_t alt_turn_factor = 2;

    // Elevation. The modes: 0 none, 1 a walker's climbing time, 2 by grade, 3 by climb, 4 hilly.
    std::uint8_t elevation_mode = 0;
    std::uint8_t elevation_source = 0;  // which of a map's three sets
    std::uint16_t elev_compare = 20;    // for guidance
    std::uint32_t climb_cost_per_m = 20;
    std::uint8_t grade_factor_flat = 0;
    std::uint8_t grade_factor_mid = 1;
    std::uint8_t grade_factor_steep = 3;
    std::uint8_t hilly_grade = 4;  // an angle in 1/1024 of a turn: 4 is 1.4°
    std::uint8_t hilly_factor = 255;
    std::uint16_t hilly_ramp = 5000;

    // The log of the calculation. Every switch needs `log_detail`.
    bool log_detail = false;
    std::array<bool, 4> log_switches{};
    bool drv_switch = false;

    bool drv_switch_b = true;  // speed corrections are asked for

    // Links that were driven before.
    bool pref_links_on = true;
    std::uint8_t pref_min_count = 3;
    const std::uint32_t* pref_min_traveled = nullptr;

    // Guidance. The indexes of `attr_enable` are in RTE/guide/maneuver.h.
    std::array<bool, 4> attr_enable = {true, true, true, true};
    std::uint8_t lane_flavour = 0;  // which of a map's two kinds of lane data counts
    bool plain_forced = false;      // a maneuver that a map forces counts without a subtype too
    bool natural_guidance = false;  // landmarks and other cues are collected
    bool toll_positions = false;    // the places where tolls begin are listed

    // Avoidance levels.
    std::uint8_t narrow_level = avoidance::gcAvoidStrongly;
    std::array<std::uint8_t, link_type::gcCount> link_type_levels{};
    // By grade, of which 1 and 2 are unpaved. The last is that of tunnels: gcAvoidStrongly forbids
    // them, and a lower level does nothing.
    std::array<std::uint8_t, 4> surface_levels{};

    // Files of costs between partitions, as a lower bound for long trips.
    bool use_ppd = true;
    std::uint16_t ppd_cache_size = 368;
    std::uint16_t ppd_region_cache_size = 256;
    std::uint32_t ppd_min_distance = 20000;

    std::uint8_t level_penalty = 0;  // in 1/256 of the cost, for each level below `hierarchy_level`
    std::uint8_t spare_c = 7;        // carried
    std::uint8_t level_drop_penalty = 0;  // for going down to a level up to `level_drop_top`
    std::uint8_t level_drop_top = 1;

    // The caller's costs for links.
    bool dyn_cost_on = true;
    std::int32_t dyn_cost_default = gcForbiddenSigned;  // when the caller answers -1
    bool traffic_flag = false;                          // traffic lights and signs cost time

    // Traffic lights and signs. A lane factor is in 1/256 of the cost, for each speed class that
    // the crossing road has more.
    std::uint8_t light_cost = 30;
    std::uint16_t light_lane_factor = 64;
    std::uint8_t sign_cost_2 = 40;
    std::uint16_t sign_lane_factor_2 = 32;
    std::uint8_t sign_cost_3 = 10;
    std::uint16_t sign_lane_factor_3 = 64;

    // Restrictions of type 2, by their flag; the last is for any other flag.
    std::array<std::uint32_t, 4> window_secs = {1200, 600, 2400, 600};

    // Tolls.
    bool toll_paid = false;  // vignettes are priced, in place of their roads' tolls
    const Vignette_t* vignettes = nullptr;
    std::uint32_t vignette_count = 0;

    // Detours that leave a fast road only to come back to it.
    bool detour_enabled = true;
    // By link type, the mph from which a road is fast; 255: never.
    std::array<std::uint8_t, link_type::gcCount> detour_levels = {
        255, 0, 49, 55, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255};
    bool detour_use_limit = false;  // `detour_limit` holds for all types
    std::uint16_t detour_limit = 55;
    std::uint8_t detour_max_km = 6;

    // Penalties that are charged when the two searches meet.
    bool sol_flag = false;  // `sol_time`, for a goal in an environmental zone
    std::uint32_t sol_time = 1800;
    bool sol_penalty_on = true;
    std::array<std::uint32_t, 2> sol_penalty = {1800, 1800};
    // How far a route must go to have left a restriction group, and an access group.
    std::array<std::uint16_t, 2> group_distances = {2500, 2500};

    // Curvy roads.
    bool curvy_flag = true;  // guidance heeds maneuvers that a map spans over several nodes
    bool curvy_roads = false;
    bool curvy_strict = false;
    std::uint8_t curvy_factor = 255;
    std::uint16_t curvy_ramp = 5000;

    std::uint32_t activity_extra = 72;  // in 1/128 of the cost, for links that a restriction flags
    std::array<std::uint32_t, 3> activity_values = {5000, 1000, 2000};  // carried
    std::uint8_t activity_count = 10;                                   // carried
    std::uint32_t ext_cost_scale = 1800;  // of the caller's cost by position
    std::uint16_t ext_cost_weight = 16;
    std::uint16_t activity_limit = 200;  // carried

    // Files of radii for the routing levels.
    std::uint16_t rlr_cache_size = 32;
    bool use_rlr = false;  // also without vias

    // A link that is barred to an access class of the mask costs the factor more, in 1/128.
    std::uint16_t access_avoid_mask = 0;
    std::uint32_t access_avoid_factor = 0;

    bool propane_flag = false;
    std::uint8_t propane_tank_count = 0;
    const std::uint32_t* propane_data = nullptr;  // the grams in each tank
    std::int32_t propane_cost = gcForbiddenSigned;

    float speed_tolerance = 0.1F;      // carried
    std::uint8_t dyn_dist_scale = 20;  // of the caller's cost by distance, in eighths
    std::uint16_t dyn_dist_weight = 16;
    bool flagged_link_on = false;
    std::uint8_t flagged_link_factor = 12;
    std::uint16_t curve_threshold = 170;  // straighter links cost more on a strictly curvy route
    std::uint8_t curve_weight = 3;

    bool popularity_on = false;          // needs an activity
    std::uint8_t popularity_weight = 4;  // in quarters
    std::uint16_t popularity_activity = gcNoPopularityActivity;

    std::uint32_t goal_area_cost = 60;  // for ramps near the search's reference point
    std::uint32_t goal_area_radius = 2000;
    std::uint32_t approvals = 0;  // a bit for each kind

    bool log_route_nodes() const { return log_switches[0]; }

    // For members whose names don't tell what they mean.
    bool BarsNoThroughZones() const { return drv_flag; }
    bool LooksForLanes() const { return spare_flag; }
    bool ShowsLanesOnlyAtManeuvers() const { return spare_flag && maneuver_flag != 0; }
    bool AnnouncesTollRoads() const { return Bits(spare_word, 0, 8) != 0; }
    bool HeedsManeuverSpans() const { return curvy_flag; }
    bool KeepsAllNodes() const { return compact_flag; }
    bool GoesByStableIds() const { return spare_flag_b; }
    bool AcceptsRoundaboutRoutes() const { return list_flag_a; }
    bool ValidatesLists() const { return list_flag_b; }
    bool ChargesZones() const { return sol_flag; }
    unsigned DepthModulus() const { return spare_level != 0 ? spare_level : 1; }

    std::uint32_t TimedDirectionCost() const { return restr_time_a; }
    std::uint32_t TimedRuleCost() const { return restr_time_b; }
    std::uint32_t ClosureCost() const { return restr_time_c; }
    std::uint32_t WarningCost() const { return restr_aux_d; }
    std::uint32_t StopSignCost() const { return sign_cost_2; }
    std::uint32_t YieldSignCost() const { return sign_cost_3; }
    std::uint32_t StopSignLaneFactor() const { return sign_lane_factor_2; }
    std::uint32_t YieldSignLaneFactor() const { return sign_lane_factor_3; }

    unsigned AxleCount() const { return restr_aux_a; }
    bool IgnoresSpeedLimits() const { return ped_flags[0]; }
    bool IgnoresVehicleNotices() const { return ped_flags[1]; }
    bool IgnoresTunnelLimits() const { return restr_aux_c == 1; }
};

void MDB_init_route_config(MDB_rte_cfg_type& cfg);

// For the shortest route, if it is no longer than `maxDistance`.
void MDB_init_route_config_max_distance(MDB_rte_cfg_type& cfg, std::uint32_t maxDistance);

void MDB_init_route_config_ped(MDB_rte_cfg_type& cfg);

// On foot. The smaller b / a, the sooner the search climbs to higher routing levels and the harder
// it heads for the goal. Answers how many such steps it was tightened by, 0 to 5.
unsigned MDB_init_route_config_ped_dist(MDB_rte_cfg_type& cfg, std::uint32_t a, std::uint32_t b);

// `activity` becomes the vehicle type.
void MDB_init_route_config_activity(MDB_rte_cfg_type& cfg, std::uint8_t activity,
                                    std::uint8_t subtype);

// Switches whether unpaved roads are avoided. Either way the levels that a bicycle had for surfaces
// are gone.
void MDB_rte_cfg_set_is_avoiding_unpaved(MDB_rte_cfg_type& cfg, bool on);
bool MDB_rte_cfg_get_is_avoiding_unpaved(const MDB_rte_cfg_type& cfg);

// The vehicle's weight, in tenths of a tonne.
constexpr std::uint32_t WeightInTenths(const MDB_rte_cfg_type& cfg) {
    return cfg.weight_tenths != 0 ? cfg.weight_tenths : cfg.weight * 10U;
}

// Whether any vignette is avoided.
bool mdb_is_vignette_avoided(const MDB_rte_cfg_type& cfg);

// Kinds count modulo 32.
bool MDB_rte_cfg_is_approval_set(const MDB_rte_cfg_type& cfg, unsigned kind);
void MDB_rte_cfg_set_approval(MDB_rte_cfg_type& cfg, unsigned kind, bool on);

// The category, 12 to 15, from which tunnels are closed to the load; 0 without a tunnel code.
std::uint8_t MDB_get_transport_tunnel_category_restriction_level(const MDB_rte_cfg_type& cfg);

}  // namespace unt
