#pragma once

#include <cstddef>
#include <span>

#include "UNT/core/status.h"

namespace unt {

struct MDB_rte_cfg_type;
struct MDB_rte_goal_type;
struct RTE_map_cache_type;
struct _MDB_multi_nod_wa_type;
struct _MDB_rte_multi_config_type;
struct _MDB_rte_multi_sol_type;

// Gives a solution its maneuvers, on the streets and in the stations, and takes out the nodes that
// then have nothing to tell.
//
// `buffer` is room to work in. When it is too small the answer is Full, and the solution stays as
// it is. After any other failure the stretches behind it have no maneuvers.
Status_t RTE_get_multimodal_guidance(RTE_map_cache_type& maps, const _MDB_multi_nod_wa_type& tables,
                                     _MDB_rte_multi_sol_type& solution,
                                     const MDB_rte_goal_type& origin,
                                     const MDB_rte_goal_type& destination, MDB_rte_cfg_type& cfg,
                                     const _MDB_rte_multi_config_type& multiCfg,
                                     std::span<std::byte> buffer);

}  // namespace unt
