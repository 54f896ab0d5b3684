#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "RTE/restrictions/node_site.h"
#include "RTE/restrictions/vehicle.h"
#include "RTE/travel/speeds.h"

// The speeds that restrictions set: by a sign, for a kind of vehicle, or by law for all roads of a
// kind. The last are the administrative ones.
namespace unt {

// Comes behind every pair that a restriction can state.
inline constexpr SpeedPair_t gcNoRestrictedSpeed{gcTopSpeedClass, gcClassSpeedStep};

// By class, and then by step, whatever the units.
constexpr bool IsLowerPair(SpeedPair_t a, SpeedPair_t b) {
    return a.speed_class != b.speed_class ? a.speed_class < b.speed_class : a.step < b.step;
}

// The speed of a sign or a transport limit, unless the vehicle is exempt. Signs of the classes that
// hold only at times count if they say when, or with `allowTimed`.
std::optional<SpeedPair_t> cnvrt_speed(const MDB_rte_restriction_type& restriction,
                                       const RestrictionDetails_t& details,
                                       const MDB_rte_cfg_type& cfg, const MDB_rte_nod_wa_type& map,
                                       bool allowTimed = false);

// A speed that is only advised is taken, on a fast road, half-way to the road's own class.
SpeedPair_t SpeedAsDriven(const MDB_rte_restriction_type& restriction, SpeedPair_t speed,
                          std::uint8_t linkClass);

// Gives the adjacency the pair, and the speed that goes with it: 0 when that is the speed of a
// class and there is no search.
void SetAdjacencySpeed(const RTE_wa_type* search, const MDB_rte_cfg_type& cfg, SpeedPair_t pair,
                       MDB_adj_node_info_type& adj);

// Administrative speeds

struct AdminSpeed_t {
    std::uint8_t speed = gcUnknownSpeedLimit;  // or gcUnlimitedSpeed
    bool mph = false;
    bool flag = false;

    bool IsSet() const { return speed != gcUnknownSpeedLimit; }
};

// The lowest that was met for each AdminSlot_t.
struct admin_speeds_type {
    std::array<AdminSpeed_t, 3> slots;

    // The speed of the most special slot, unless the one for all is lower.
    AdminSpeed_t Effective() const;
};

void fetch_and_update_admin_speeds(const MDB_rte_restriction_type& restriction,
                                   admin_speeds_type& speeds, AdminSlot_t slot);

// Neither speed may be gcUnknownSpeedLimit.
bool is_speed_less_than(std::uint8_t a, bool aMph, std::uint8_t b, bool bMph);
// `speed` may be gcUnknownSpeedLimit.
bool is_admin_speed_less_than_adj_speed(std::uint8_t speed, bool mph, SpeedPair_t adjSpeed);
SpeedPair_t convert_admin_speed_to_speed_cat_lmt(std::uint8_t speed, bool mph);

// The speeds on one link

struct SpeedSearch_t {
    bool windowed = false;
    bool apply_advised = false;  // the adjacency takes advised speeds too
    bool apply_admin = false;    // and a lower administrative one
};

// Each is gcNoRestrictedSpeed, in any unit, where there is none.
struct RestrictedSpeeds_t {
    SpeedPair_t advised = gcNoRestrictedSpeed;  // the lowest, as the sign has it
    SpeedPair_t admin = gcNoRestrictedSpeed;
    bool admin_flag = false;
};

// Gives an adjacency of the node the lowest speed that its restrictions set. `found` may be null.
Status_t rte_find_speed_restr_ex(const MDB_rte_nod_wa_type& map, RTE_wa_type* search,
                                 const MDB_rte_cfg_type& cfg, const NodeSite_t& site,
                                 SpeedSearch_t how, MDB_adj_node_info_type& adj,
                                 RestrictedSpeeds_t* found = nullptr);
inline Status_t RTE_find_speed_restr(const MDB_rte_nod_wa_type& map, const MDB_rte_cfg_type& cfg,
                                     const NodeSite_t& site, SpeedSearch_t how,
                                     MDB_adj_node_info_type& adj,
                                     RestrictedSpeeds_t* found = nullptr) {
    return rte_find_speed_restr_ex(map, nullptr, cfg, site, how, adj, found);
}

// A speed sign, for guidance.
struct SpeedSign_t {
    std::uint8_t sign_class = 0;
    std::uint8_t limit = 0;  // or gcUnlimitedSpeed
    bool mph = false;
    bool timed = false;
};

// NotFound unless the restriction is a sign for this vehicle on the way from the node along the
// adjacency, and in force at the departure. One that is not timed counts only with `withUntimed`.
Status_t RTE_get_speed_restr_typ_lmt_ex(const MDB_rte_nod_wa_type& map,
                                        const MDB_rte_node_info_type& node,
                                        const MDB_rte_restriction_type& restriction,
                                        const MDB_adj_node_info_type& adj,
                                        const MDB_rte_cfg_type& cfg, bool withUntimed,
                                        SpeedSign_t& sign);
inline Status_t RTE_get_speed_restr_typ_lmt(const MDB_rte_nod_wa_type& map,
                                            const MDB_rte_node_info_type& node,
                                            const MDB_rte_restriction_type& restriction,
                                            const MDB_adj_node_info_type& adj,
                                            const MDB_rte_cfg_type& cfg, SpeedSign_t& sign) {
    return RTE_get_speed_restr_typ_lmt_ex(map, node, restriction, adj, cfg, false, sign);
}

}  // namespace unt
