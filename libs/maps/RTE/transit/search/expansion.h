#pragma once

#include "RTE/transit/search/records.h"

// Where one can get to from an entry of a transit search.
namespace unt {

// Opens an entry for each place that can be reached from the current side's open entry, and closes
// that. From a road the timed side also goes into stations; at the first one the other side ends.
//
// Full when memory is short and nothing more can be pruned. Failure also when the caller wants the
// search to end.
Status_t rte_expand_multi_open_root(_rte_multimodal_ws_type& ws, _rte_multi_entry_type& entry);

// The part of an expansion that leads into stations, through them and out again, and along the
// lines. `map` is needed unless the entry is at a stop, and what else `places` has only at a road.
Status_t expand_multi_adjs(_rte_multimodal_ws_type& ws, _rte_multi_entry_type& entry,
                           const _RTE_multi_adj_wa_type& places);

}  // namespace unt
