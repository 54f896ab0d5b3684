/*
 * Gives the numbers in a route configuration names by which commands can list, read and set them,
 * and makes the configuration that a kind word stands for. One table ties each name to its member,
 * and the listing, reading and setting functions all work from it, so they accept the same names.
 * A caller first takes a configuration from `ConfigOfKind` and then lays single settings over it;
 * in the other order the kind's defaults would replace them.
 */
#include "probe/maps/route_settings.h"

#include "probe/maps/number_members.h"

namespace probe {
namespace {

using Config_t = unt::MDB_rte_cfg_type;

// Spares each row from repeating the configuration type. The macro is undefined again right after
// the table, so the short name does not reach the code below.
#define SETTING(name) NUMBER_MEMBER(Config_t, name)

// A member becomes reachable by commands through a row here, and nothing else has to change for it
// to be listed, read and set. The order of the rows is the order in which `RouteSettingNames`
// gives them. The pointers to avoided areas and to the departure date and time have no row, as
// they are not numbers; `RouteQuery_t` sets them through its own `avoid=` and `date=` words.
constexpr NumberMember_t<Config_t> cSettings[] = {
    SETTING(avoid_carpool),
    SETTING(forbid_ferries),
    SETTING(drv_flag),
    SETTING(avoid_restr20),
    SETTING(toll_level),
    SETTING(unpaved_level),
    SETTING(allow_u_turns),
    SETTING(cost_type),
    SETTING(use_levels),
    SETTING(undated_restrictions),
    SETTING(maneuver_flag),
    SETTING(spare_flag),
    SETTING(vehicle_type),
    SETTING(vehicle_subtype),
    SETTING(restr_time_a),
    SETTING(restr_time_b),
    SETTING(restr_time_c),
    SETTING(class_change_cost),
    SETTING(limit_table),
    SETTING(local_access_cost),
    SETTING(local_access_dist),
    SETTING(attr_link_level),
    SETTING(speeds),
    SETTING(custom_speeds),
    SETTING(max_speed),
    SETTING(search_quota),
    SETTING(hierarchy_level),
    SETTING(batch_count),
    SETTING(heur_speed),
    SETTING(max_solutions),
    SETTING(edge_level),
    SETTING(jump_capacity),
    SETTING(jump_stall_limit),
    SETTING(jump_expansion_limit),
    SETTING(edge_radius),
    SETTING(fallback_cost_scale),
    SETTING(jump_progress_a),
    SETTING(jump_progress_b),
    SETTING(jump_memory_percent),
    SETTING(spare_level),
    SETTING(drv_bits),
    SETTING(trail_memory),
    SETTING(drv_memory_b),
    SETTING(clist_hash_bits),
    SETTING(node_id_bits),
    SETTING(map_slot_count),
    SETTING(map_cache_max),
    SETTING(map_cache_trim),
    SETTING(road_class_levels),
    SETTING(trail_id),
    SETTING(trail_shift),
    SETTING(mixed_series),
    SETTING(detour_search),
    SETTING(walk_limit),
    SETTING(ped_flag),
    SETTING(dyn_cost_ped),
    SETTING(traversal_min_class),
    SETTING(traversal_factor),
    SETTING(turn_factor),
    SETTING(straight_distance),
    SETTING(avoid_seg_count),
    SETTING(avoid_area_count),
    SETTING(avoid_area_cost),
    SETTING(forbid_area_count),
    SETTING(spare_map_level),
    SETTING(rush_hour),
    SETTING(trk_max_distance),
    SETTING(percent_base),
    SETTING(plain_class_speed),
    SETTING(ped_flags),
    SETTING(ped_restrictions),
    SETTING(seasonal_allowed),
    SETTING(uturn_exempt),
    SETTING(cfg_snap_relax),
    SETTING(compact_flag),
    SETTING(spare_flag_b),
    SETTING(min_distance),
    SETTING(max_distance),
    SETTING(list_flag_a),
    SETTING(list_flag_b),
    SETTING(prune_when_full),
    SETTING(spare_flag_c),
    SETTING(spare_word),
    SETTING(fuel_per_distance),
    SETTING(has_dimensions),
    SETTING(dimension_flag),
    SETTING(trailers),
    SETTING(height_cm),
    SETTING(weight),
    SETTING(weight_tenths),
    SETTING(axle_weight),
    SETTING(restr_aux_a),
    SETTING(length_cm),
    SETTING(width_cm),
    SETTING(hazmat_class),
    SETTING(restr_aux_b),
    SETTING(restr_aux_c),
    SETTING(restr_aux_d),
    SETTING(dimension_costs),
    SETTING(tunnel_code),
    SETTING(tunnel_qual_a),
    SETTING(tunnel_qual_b),
    SETTING(kind11_weight_check),
    SETTING(hist_speed_both),
    SETTING(hist_speed_a),
    SETTING(hist_speed_b),
    SETTING(alt_factors),
    SETTING(alt_traversal_factor),
    SETTING(alt_turn_factor),
    SETTING(elevation_mode),
    SETTING(elevation_source),
    SETTING(elev_compare),
    SETTING(climb_cost_per_m),
    SETTING(grade_factor_flat),
    SETTING(grade_factor_mid),
    SETTING(grade_factor_steep),
    SETTING(hilly_grade),
    SETTING(hilly_factor),
    SETTING(hilly_ramp),
    SETTING(log_detail),
    SETTING(log_switches),
    SETTING(drv_switch),
    SETTING(drv_switch_b),
    SETTING(pref_links_on),
    SETTING(pref_min_count),
    SETTING(attr_enable),
    SETTING(lane_flavour),
    SETTING(plain_forced),
    SETTING(natural_guidance),
    SETTING(toll_positions),
    SETTING(narrow_level),
    SETTING(link_type_levels),
    SETTING(surface_levels),
    SETTING(use_ppd),
    SETTING(ppd_cache_size),
    SETTING(ppd_region_cache_size),
    SETTING(ppd_min_distance),
    SETTING(level_penalty),
    SETTING(spare_c),
    SETTING(level_drop_penalty),
    SETTING(level_drop_top),
    SETTING(dyn_cost_on),
    SETTING(dyn_cost_default),
    SETTING(traffic_flag),
    SETTING(light_cost),
    SETTING(light_lane_factor),
    SETTING(sign_cost_2),
    SETTING(sign_lane_factor_2),
    SETTING(sign_cost_3),
    SETTING(sign_lane_factor_3),
    SETTING(window_secs),
    SETTING(toll_paid),
    SETTING(vignette_count),
    SETTING(detour_enabled),
    SETTING(detour_levels),
    SETTING(detour_use_limit),
    SETTING(detour_limit),
    SETTING(detour_max_km),
    SETTING(sol_flag),
    SETTING(sol_time),
    SETTING(sol_penalty_on),
    SETTING(sol_penalty),
    SETTING(group_distances),
    SETTING(curvy_flag),
    SETTING(curvy_roads),
    SETTING(curvy_strict),
    SETTING(curvy_factor),
    SETTING(curvy_ramp),
    SETTING(activity_extra),
    SETTING(activity_values),
    SETTING(activity_count),
    SETTING(ext_cost_scale),
    SETTING(ext_cost_weight),
    SETTING(activity_limit),
    SETTING(rlr_cache_size),
    SETTING(use_rlr),
    SETTING(access_avoid_mask),
    SETTING(access_avoid_factor),
    SETTING(propane_flag),
    SETTING(propane_tank_count),
    SETTING(propane_cost),
    SETTING(speed_tolerance),
    SETTING(dyn_dist_scale),
    SETTING(dyn_dist_weight),
    SETTING(flagged_link_on),
    SETTING(flagged_link_factor),
    SETTING(curve_threshold),
    SETTING(curve_weight),
    SETTING(popularity_on),
    SETTING(popularity_weight),
    SETTING(popularity_activity),
    SETTING(goal_area_cost),
    SETTING(goal_area_radius),
    SETTING(approvals),
};

#undef SETTING

}  // namespace

// Goes through `PositionOf`, so places in route commands are written just like other positions,
// and only the result is converted to the engine's type.
scposn_type PlaceOf(const std::string& word) {
    return scposn_type::cvt(PositionOf(word));
}

Config_t ConfigOfKind(const std::string& word) {
    const std::vector<std::string> parts = PartsOf(word, ':');
    // Compares both the kind and the exact count of numbers after it. `walk:1:60` splits into
    // three parts, so it matches `walk` with 2 numbers and not the plain `walk`, while `walk:1`
    // matches no branch at all.
    const auto is = [&](const char* kind, std::size_t numbers) {
        return parts[0] == kind && parts.size() == numbers + 1;
    };
    Config_t cfg;
    if (is("walk", 0)) {
        MDB_init_route_config_ped(cfg);
    } else if (is("walk", 2)) {
        // The two numbers are passed on in the order they are written: `walk:1:60` calls this with
        // 1 and then 60.
        MDB_init_route_config_ped_dist(cfg, NumberOf<std::uint32_t>(parts[1]),
                                       NumberOf<std::uint32_t>(parts[2]));
    } else if (is("within", 1)) {
        MDB_init_route_config_max_distance(cfg, NumberOf<std::uint32_t>(parts[1]));
    } else if (is("activity", 2)) {
        MDB_init_route_config_activity(cfg, NumberOf<std::uint8_t>(parts[1]),
                                       NumberOf<std::uint8_t>(parts[2]));
    } else {
        // The last branch takes whatever the others left, so it has to check the word itself: only
        // a bare `car` passes, and `car:1`, `walk:1` or an unknown kind is a wrong argument
        // instead of quietly becoming a car.
        RequireArguments(is("car", 0));
        MDB_init_route_config(cfg);
    }
    return cfg;
}

std::vector<std::string> RouteSettingNames() {
    std::vector<std::string> names;
    // Walks the table itself instead of keeping a second list, so the names offered cannot drift
    // from those that the other two functions accept.
    for (const auto& setting : cSettings) {
        names.emplace_back(setting.name);
    }
    return names;
}

std::vector<std::string> RouteSettingWords(const Config_t& cfg, const std::string& name) {
    // The result is a list because a member may be an array: `speeds` yields eight words,
    // `max_distance` a single one.
    return RowOf(cSettings, name).words(cfg);
}

void ApplyRouteSetting(const std::string& word, Config_t& cfg) {
    // Changes just the member or element that is named: `road_class_levels.3=255` leaves the other
    // levels as the kind had set them. When the same member is set twice, the later call stands.
    SetNumber(cSettings, word, cfg);
}

}  // namespace probe
