#pragma once

#include <span>

#include "RTE/records/hooks.h"
#include "RTE/transit/search/opener.h"
#include "RTE/transit/solutions/solution.h"
#include "UNT/road/config/multimodal.h"

namespace unt {

struct MDB_rte_nod_wa_type;

struct MDB_rte_validate_wa_type {
    // Opens the routing map with that id. May be missing.
    Hook_t<Status_t(std::uint32_t mapId, MDB_rte_nod_wa_type& map, void* user)> open_map{};
    TransitOpener_t open_multimodal{};
    _MDB_rte_multi_config_type config;
};

// Takes the trip once more, at the configuration's departure, and answers when it arrives. The
// nodes from which a ride leaves get the new departure.
//
// `extraSeconds` pass before the first node. NotFound when a ride no longer runs; date and time
// are then those at which one waits for it.
Status_t RTE_multimodal_validate(const MDB_rte_validate_wa_type& wa,
                                 std::span<_MDB_rte_multi_sol_node_type> nodes,
                                 std::uint32_t extraSeconds, time_type& time, date_type& date);

inline Status_t MDB_multimodal_validate(const MDB_rte_validate_wa_type& wa,
                                        std::span<_MDB_rte_multi_sol_node_type> nodes,
                                        std::uint32_t extraSeconds, time_type& time,
                                        date_type& date) {
    return RTE_multimodal_validate(wa, nodes, extraSeconds, time, date);
}

}  // namespace unt
