#pragma once

#include <cstdint>

#include "UNT/road/graph/records.h"
#include "UNT/road/rte_work_area.h"

// The nodes of the routing graph. In the file each is its position, its adjacencies, its
// references to restrictions and, in format 2, its extended information.
namespace unt {

// Fills the node whose `node_id` is set, and its block, in both formats. `cache` may be null.
Status_t MDB_get_node_info(const MDB_rte_nod_wa_type& map, MDB_rte_node_block_type& block,
                           MDB_rte_node_info_type& node,
                           MDB_rte_adj_link_cache_type* cache = nullptr);
inline Status_t RTE_get_node_info(const MDB_rte_nod_wa_type& map, MDB_rte_node_block_type& block,
                                  MDB_rte_node_info_type& node) {
    return MDB_get_node_info(map, block, node);
}

// Fills only the node's block.
Status_t RTE_get_cached_node_blk_by_node(std::uint32_t node, const MDB_rte_nod_wa_type& map,
                                         MDB_rte_node_block_type& block,
                                         MDB_rte_adj_link_cache_type* cache);

// Reads the block too.
Status_t mdb_rte_get_node_info_frmt1(const MDB_rte_nod_wa_type& map,
                                     MDB_rte_adj_link_cache_type* cache,
                                     MDB_rte_node_block_type& block, MDB_rte_node_info_type& node);
// Needs the node's block. `roundBits` is the resolution of `posn_rounded`; 0 for the full one.
Status_t mdb_rte_get_node_info_frmt2(const MDB_nod_wa_type& nod,
                                     const MDB_rte_node_block_type& block,
                                     MDB_rte_node_info_type& node, std::uint8_t roundBits);

// The node's place in bytes from the start of the section, by which its block is found.
FilePos_t NodeOffset(const MDB_nod_wa_type& nod, std::uint32_t node);

// Where the node's adjacencies begin in the file.
Status_t AdjacencyListPos(const MDB_nod_wa_type& nod, const MDB_rte_node_info_type& node,
                          FilePos_t& pos);

}  // namespace unt
