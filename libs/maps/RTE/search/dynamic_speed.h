#pragma once

#include <cstdint>

#include "RTE/costs/places.h"

namespace unt {

// Asks the caller's hook about a step whose adjacency has its `speed`. That may get another speed,
// or `cost` may become the configuration's `dyn_cost_default`. Answers whether either has happened;
// a speed that had to be lowered to the vehicle's highest is not the caller's. A forbidden step is
// not asked about.
bool rte_apply_dynamic_speed_to_adj(RTE_wa_type& wa, const MDB_rte_nod_wa_type& map,
                                    const LinkStep_t& step, std::uint16_t& speed,
                                    std::uint32_t& cost);

}  // namespace unt
