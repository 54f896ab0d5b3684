#pragma once

#include "RTE/transit/search/closed_list.h"
#include "RTE/transit/search/open_list.h"
#include "RTE/transit/search/records.h"

// How entries come into the lists of a transit search, and leave them again.
namespace unt {

// Null when no block is free and no dead end can be pruned.
_rte_multi_entry_type* AllocateEntry(_rte_multimodal_ws_type& ws);

// Opens a new entry on the current side, and counts it among its parent's children. False, and the
// entry is freed, when the side has expanded its key already, or has an open one that is as good.
bool rte_multimodal_insert_open_entry(_rte_multimodal_ws_type& ws, _rte_multi_entry_type* entry);

// For an open entry of the current side that has been expanded. A dead end is freed when memory is
// short.
void CloseEntry(_rte_multimodal_ws_type& ws, _rte_multi_entry_type* entry);

// Frees an open entry of that side.
void DropOpenEntry(_rte_multimodal_ws_type& ws, MultimodalSide_t& side,
                   _rte_multi_entry_type* entry);

// Frees a closed entry from which no other was reached. Full when there is none.
Status_t rte_multi_prune_dead_end(_rte_multimodal_ws_type& ws);

}  // namespace unt
