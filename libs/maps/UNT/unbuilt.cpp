/*
 * Answers NotFound with a count of zero, so that a caller's loop over the moves ends at once.
 */
#include "UNT/unbuilt.h"

namespace unt {

Status_t RTE_get_multimodal_adjs(const _RTE_multi_adj_wa_type&, std::uint32_t,
                                 const _RTE_multi_adj_filter*, const _RTE_multi_adj_cost_type*,
                                 std::span<_RTE_multimodal_adj_type>, std::uint8_t& count) {
    count = 0;
    return Status_t::NotFound;
}

}  // namespace unt
