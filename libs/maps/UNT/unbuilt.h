#pragma once

#include <cstdint>
#include <span>

#include "UNT/core/file.h"
#include "UNT/core/status.h"
#include "UNT/transit/moves/adjacency.h"

// What the engine calls but does not have yet. Each answers NotFound or false, as it would for a
// tile without such data. Whoever builds one moves it to its topic.
namespace unt {

// Transit routes.

Status_t RTE_get_multimodal_adjs(const _RTE_multi_adj_wa_type& wa, std::uint32_t node,
                                 const _RTE_multi_adj_filter* filter,
                                 const _RTE_multi_adj_cost_type* costs,
                                 std::span<_RTE_multimodal_adj_type> adjs, std::uint8_t& count);

}  // namespace unt
