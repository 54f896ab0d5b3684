#pragma once

#include "RTE/maps/transitions.h"
#include "RTE/transit/search/records.h"

// What a transit search finds before it begins.
namespace unt {

// Lays out the caller's memory, registers the maps of both ends, opens the transit file and readies
// both sides. Full when the memory is too small. NotFound when there is no transit file for the
// trip, unless it is to be walked.
Status_t SetUp(_rte_multimodal_ws_type& ws, const _RTE_multimodal_wa_type& wa);

// Gives a map its place in the keys. With `copy` its files become the search's. Full when there are
// too many maps, and Failure for one whose nodes have too large ids.
Status_t rte_multimodal_add_map(_rte_multimodal_ws_type& ws, MDB_rte_nod_wa_type& map, bool copy,
                                std::int16_t& slot);

// What the search finds neighbouring maps with.
MultimodalMaps_t MapsOf(_rte_multimodal_ws_type& ws);

// The mode that stands in for one that is not allowed, or else the mode itself.
std::uint8_t AllowedMode(const _MDB_rte_multi_config_type& cfg, std::uint8_t mode);

}  // namespace unt
