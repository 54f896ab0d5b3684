#pragma once

#include <cstdint>

#include "RTE/memory/block_heap.h"
#include "RTE/records/cached_maps.h"
#include "RTE/records/stats.h"
#include "UNT/road/rte_work_area.h"

// Gives each map of a search an index, which is part of the ids of its nodes, and keeps only so
// many of them open.
//
// To make room the cache closes the files of the auto-close copy that was used longest ago, or
// takes its work area for another map. That map keeps its index, and is opened again when it is
// asked for. So **a pointer to a work area holds only until the next call to the cache.**
//
// Above the engine two other caches keep whole maps open: MPL/factory/map_caching.h for tasks such
// as the calculation that this search is part of, and MPL/factory/mdr_maps.h for searches by name.
//
// Every `stats` may be null.
namespace unt {

struct MDB_adj_node_info_type;
struct MDB_rte_type;
struct RTE_list_entry_base_type;
struct RTE_wa_type;

// Registers a map, unless it is registered. With `copy` the cache takes over its files; otherwise
// `map` must stay where it is. `index` may be null.
//
// Failure when there are too many maps, or the map's node ids are too wide. Full when memory can't
// be found, not even by pruning the closed lists, which moves their entries.
Status_t RTE_add_map(RTE_wa_type& search, MDB_rte_nod_wa_type& map, std::int16_t* index, bool copy);

// Registers a map outside a route search. `record` is memory for a MDB_rte_map_nod_info_type; a map
// that is known already does not use it, and for any other null is Full.
Status_t rte_add_map_with_mem(RTE_map_cache_type& cache, MDB_rte_nod_wa_type& map,
                              std::int16_t* index, bool copy, mdb_blk_heap_wa_type& heap,
                              std::uint8_t nodeIdBits, void* record);

// Makes the map the one that was used last. Null for one that is unknown or can't be opened again.
// Without `open` its files may be closed.
MDB_rte_nod_wa_type* RTE_get_map(RTE_wa_type& search, std::int16_t index, bool open = true);
MDB_rte_nod_wa_type* rte_get_map(RTE_map_cache_type& cache, std::int16_t index, bool open,
                                 MDB_rte_stats_type* stats);
MDB_rte_nod_wa_type* rte_get_map_by_id(RTE_map_cache_type& cache, std::uint32_t mapId, bool open,
                                       MDB_rte_stats_type* stats);

// Gets a map, and leaves the order of use alone.
MDB_rte_nod_wa_type* rte_open_cache_map(RTE_map_cache_type& cache, MDB_rte_map_nod_info_type& info,
                                        bool open, MDB_rte_stats_type* stats);
// Gets a map that has a work area, with its files open, and leaves the order of use alone.
MDB_rte_nod_wa_type* rte_get_auto_close_map(RTE_map_cache_type& cache, std::int16_t index,
                                            MDB_rte_stats_type* stats);

// Counts the map among the open ones, and opens its files if need be. Full when the limit is
// reached and none can be closed.
Status_t rte_add_auto_close_map(RTE_map_cache_type& cache, std::int16_t index);

// gcNoMapIndex or null for a map that is unknown.
std::int16_t RTE_get_map_cache_idx(const RTE_map_cache_type& cache, std::uint32_t mapId);
MDB_rte_map_nod_info_type* rte_get_map_cache_info(const RTE_map_cache_type& cache,
                                                  std::uint32_t mapId);
MDB_rte_map_nod_info_type* rte_get_map_cache_node(const RTE_map_cache_type& cache,
                                                  std::int16_t index);

// Closes the auto-close maps that the route does not pass. Without a route it closes them all and
// destroys the copies; every cache must end so, before its memory is used for anything else.
void RTE_cleanup_work_area(RTE_map_cache_type& cache, const MDB_rte_type* route);

// The adjacency over which an entry was reached. NotFound for one without a parent in its map.
Status_t rte_get_adjacency_for_entry(RTE_wa_type& search, const RTE_list_entry_base_type& entry,
                                     MDB_adj_node_info_type& adj);

namespace Rte {

// Copies the work area, whose files are open and shared. `search` is an RTE_wa_type.
Status_t GetMapFromRouteWorkAreaById(std::uint32_t mapId, MDB_rte_nod_wa_type& map, void* search);

}  // namespace Rte
}  // namespace unt
