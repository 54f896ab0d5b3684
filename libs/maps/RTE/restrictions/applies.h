#pragma once

#include <cstdint>
#include <optional>

#include "RTE/restrictions/propane.h"
#include "UNT/road/config/config.h"
#include "UNT/road/graph/adjacency.h"
#include "UNT/road/restrictions/restriction.h"
#include "UNT/road/restrictions/transport.h"
#include "UNT/road/rte_work_area.h"

// Whether a restriction concerns the vehicle of a configuration at all. When it is in force is told
// by in_force.h.
//
// `destination` lets a vehicle that is bound for a place nearby off some limits. It may be null, as
// may `adj`, the adjacency that is to be travelled.
namespace unt {

// What a restriction only points at, as far as the configuration cares.
struct RestrictionDetails_t {
    std::optional<MDB_rte_transport_type> transport{};
    std::optional<MDB_propane_data_type> propane{};
};

Status_t ReadRestrictionDetails(const MDB_rte_cfg_type& cfg, const MDB_rte_nod_wa_type& map,
                                const MDB_rte_restriction_type& restriction,
                                RestrictionDetails_t& details);

// True for a rule that only guidance needs, that the configuration switches off, or whose limit
// the vehicle keeps.
bool rte_config_ignores_restriction(const MDB_rte_cfg_type& cfg,
                                    const MDB_rte_restriction_type& restriction,
                                    const RestrictionDetails_t& details,
                                    const MDB_rte_nod_wa_type& map, const scposn_type* destination);

// True when the vehicle is exempt, or the rule is for another kind of road. An exemption does not
// help on a link that is closed to the vehicle anyway.
bool rte_adj_disqualifies_restriction(const MDB_rte_cfg_type& cfg, const MDB_rte_nod_wa_type& map,
                                      const MDB_rte_restriction_type& restriction,
                                      const MDB_adj_node_info_type* adj);

// True when rte_config_ignores_restriction() or rte_adj_disqualifies_restriction() is, or for a
// rule on propane that the load keeps to.
bool rte_ignore_restriction(const MDB_rte_cfg_type& cfg,
                            const MDB_rte_restriction_type& restriction,
                            const RestrictionDetails_t& details, const MDB_adj_node_info_type* adj,
                            const MDB_rte_nod_wa_type& map, const scposn_type* destination);

// Whether a restriction concerns the vehicle, for a caller without an adjacency: that of a
// restriction with two nodes is read, and it is a Failure when there is none.
Status_t RTE_restr_applies_to_cfg(const MDB_rte_cfg_type& cfg, const MDB_rte_nod_wa_type& map,
                                  const MDB_rte_restriction_type& restriction,
                                  const RestrictionDetails_t& details,
                                  const scposn_type* destination, bool& applies);

// The access classes that an access restriction, or else its link, shuts out. `adj` may be null.
std::uint16_t ClassesShutOutBy(const MDB_rte_restriction_type& restriction,
                               const MDB_adj_node_info_type* adj);

// Whether the restriction says which way a link may be travelled. One that only may be in force has
// a cost instead.
constexpr bool IsFirmDirectionOfTravel(const MDB_rte_cfg_type& cfg,
                                       const MDB_rte_restriction_type& restriction) {
    return restriction.restr_type == restr_type::gcDirectionOfTravel &&
           !(restriction.IsTimed() && cfg.undated_restrictions);
}

constexpr bool IsCongestionCharge(const MDB_rte_restriction_type& restriction) {
    constexpr std::uint16_t cCongestionSubtype = 10;
    return restriction.restr_type == restr_type::gcReservedUse &&
           restriction.restr_subtype == cCongestionSubtype;
}

}  // namespace unt
