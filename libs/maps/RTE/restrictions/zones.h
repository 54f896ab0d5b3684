#pragma once

#include <cstdint>
#include <optional>

#include "RTE/restrictions/speed_limits.h"

// Environmental zones, and the rules that hold for a whole block or map. What a link says goes
// before what its block says, and that before the map. Every pointer may be null; without a
// configuration every rule counts.
namespace unt {

enum class Zone_t : std::uint8_t { None = 0, Inside = 1, Outside = 2 };

// What the restriction of an environmental zone says. That of a whole map can only say "inside".
Zone_t ZoneOf(const MDB_rte_restriction_type& restriction);

// What the levels that were asked so far have said.
struct AreaRules_t {
    admin_speeds_type admin_speeds{};
    bool has_admin_speed = false;
    Zone_t zone = Zone_t::None;

    void AddAdminSpeed(const MDB_rte_restriction_type& restriction, AdminSlot_t slot) {
        fetch_and_update_admin_speeds(restriction, admin_speeds, slot);
        has_admin_speed = true;
    }
};

// As if the speeds were known, so that they are not looked for.
inline constexpr AreaRules_t gcOnlyZoneWanted{.has_admin_speed = true};

// Adds the speeds and the zone that the block states, unless `rules` has such already. A block
// without any restrictions is no failure.
Status_t find_block_restrictions(const MDB_rte_nod_wa_type& map, const RTE_wa_type* search,
                                 const MDB_rte_cfg_type* cfg, const NodeSite_t& site, bool windowed,
                                 const MDB_adj_node_info_type* adj, AreaRules_t& rules);
// Adds what the map states, as find_block_restrictions() does for the block.
Status_t find_nod_restrictions(const MDB_rte_nod_wa_type& map, const RTE_wa_type* search,
                               const MDB_rte_cfg_type* cfg, const NodeSite_t& site, bool windowed,
                               const MDB_adj_node_info_type* adj, AreaRules_t& rules);
// Adds what the block states, and then what the map does.
Status_t FindAreaRules(const MDB_rte_nod_wa_type& map, const RTE_wa_type* search,
                       const MDB_rte_cfg_type* cfg, const NodeSite_t& site, bool windowed,
                       const MDB_adj_node_info_type* adj, AreaRules_t& rules);

Status_t rte_find_block_level_env_zone_restr(const RTE_wa_type* search, const MDB_rte_cfg_type* cfg,
                                             const MDB_rte_nod_wa_type& map, const NodeSite_t& site,
                                             const MDB_adj_node_info_type* adj, Zone_t& zone);
Status_t rte_find_nod_level_env_zone_restr(const RTE_wa_type* search, const MDB_rte_cfg_type* cfg,
                                           const MDB_rte_nod_wa_type& map, const NodeSite_t& site,
                                           const MDB_adj_node_info_type* adj, Zone_t& zone);

// The environmental zone on the stretch of a link from a node to `farNode`, or else in that
// direction. None when the node has no such stretch, and a Failure when it has none at all.
Status_t rte_find_env_zone_restr(RTE_wa_type* search, const MDB_rte_nod_wa_type& map,
                                 const MDB_rte_cfg_type* cfg, std::uint32_t node,
                                 std::uint32_t farNode, std::uint32_t link,
                                 std::optional<bool> direction, Zone_t& zone);
inline Status_t RTE_find_env_zone_restr(const MDB_rte_nod_wa_type& map, const MDB_rte_cfg_type* cfg,
                                        std::uint32_t node, std::uint32_t farNode,
                                        std::uint32_t link, Zone_t& zone) {
    return rte_find_env_zone_restr(nullptr, map, cfg, node, farNode, link, std::nullopt, zone);
}

}  // namespace unt
