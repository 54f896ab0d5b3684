#pragma once

#include "UNT/core/status.h"

// Makes the solution of the way that a search has found.
namespace unt {

struct FoundWay_t;
struct _RTE_multimodal_wa_type;

// For a trip that departs at a time. rte_multimodal_process_reverse_solution() is for one that
// arrives by a time.
//
// `wa` already has its map cache and its transit file, with which the way's keys are read (see
// NodeBitsOf()). The solution and its nodes go to the beginning of `free_memory`, which is aligned
// for them and then begins behind them. Failure, and no solution, when they don't fit.
Status_t rte_multimodal_process_forward_solution(_RTE_multimodal_wa_type& wa,
                                                 const FoundWay_t& way);
Status_t rte_multimodal_process_reverse_solution(_RTE_multimodal_wa_type& wa,
                                                 const FoundWay_t& way);

}  // namespace unt
