#pragma once

#include <cstdint>

#include "UNT/road/graph/records.h"
#include "UNT/road/rte_work_area.h"

// The node blocks of the routing graph. A block's header lies behind its nodes. A place outside
// its section, or an index beyond its table, is a Failure. Every `cache` may be null.
namespace unt {

// Fills the block whose `blk_id` is set, in both formats.
Status_t MDB_rte_get_node_block_header(const MDB_rte_nod_wa_type& map,
                                       MDB_rte_node_block_type& block,
                                       MDB_rte_adj_link_cache_type* cache);

// `firstByte` is the node's `frmt1_n1`, which format 2 does without. gcNoBlock when there is none.
std::int32_t MDB_rte_get_node_blk_id(const MDB_rte_nod_wa_type& map, std::uint32_t node,
                                     std::uint8_t firstByte);

// Adjacencies and restrictions name the nodes of other blocks by their index in a table. The block
// needs only its `blk_id`, and is filled.
Status_t MDB_rte_get_external_node_id(const MDB_rte_nod_wa_type& map,
                                      MDB_rte_node_block_type& block, std::uint8_t index,
                                      std::uint32_t& node, MDB_rte_adj_link_cache_type* cache);
// The node of another block by its index in the table of a block that has been read, in both
// formats. A failure gives gcNone.
Status_t mdb_get_extern_node_id_frmt2(const MDB_nod_wa_type& nod,
                                      const MDB_rte_node_block_type& block, std::uint8_t index,
                                      std::uint32_t& node);

// The two speed classes that a link has in the rush hours, in a map with graph_flag::gcRushHours.
Status_t mdb_get_rushhour_cats(const MDB_nod_wa_type& nod, const MDB_rte_node_block_type& block,
                               std::uint8_t linkIndex, std::uint8_t& first, std::uint8_t& second);

// Bytes of a reference from one of the block's nodes to a restriction. Its highest bit marks the
// node's last.
constexpr unsigned RestrictionRefSize(const MDB_rte_node_block_type& block) {
    return block.restr_area_len < 128 ? 1 : block.restr_area_len <= 32766 ? 2 : 3;
}

// Format 2: finding a block. `offset` is a node's place in bytes from the start of the section.

Status_t mdb_get_blk_lctn_type_frmt2(const MDB_nod_wa_type& nod, BlockLocation_t& location,
                                     std::uint32_t index);
// The block of a place, with gcNoBlock as its `blk_id` where no block covers it.
Status_t mdb_find_blk_lctn_type_frmt2(const MDB_nod_wa_type& nod, FilePos_t offset,
                                      BlockLocation_t& location);
std::int32_t mdb_get_offset_blk_id_frmt2(const MDB_nod_wa_type& nod, FilePos_t offset);

// Format 2: headers. mdb_get_node_block_header_frmt2() and its cached form fill the block whose
// `blk_id` is set; that form and mdb_get_blk_from_ndx_frmt2() go through the work area's cache.
// None of them knows the `map_id`.

Status_t mdb_get_node_block_header_frmt2(const MDB_nod_wa_type& nod,
                                         MDB_rte_node_block_type& block);
Status_t mdb_get_node_block_header_cached_frmt2(const MDB_nod_wa_type& nod,
                                                MDB_rte_node_block_type& block);
Status_t mdb_get_blk_from_ndx_frmt2(const MDB_nod_wa_type& nod, std::uint32_t index,
                                    MDB_rte_node_block_type& block);

// Format 2: the tables of a block. Their entries count from 1.

// 0 for entry 0, and for what cannot be read.
std::uint32_t mdb_get_node_block_prfrd_mask_from_ndx_frmt2(const MDB_nod_wa_type& nod,
                                                           const MDB_rte_node_block_type& block,
                                                           std::uint32_t entry);

// A slot that the table does not store leaves `value` as it is.
Status_t mdb_get_node_block_veh_mod_frmt2(const MDB_nod_wa_type& nod,
                                          const MDB_rte_node_block_type& block, std::uint8_t entry,
                                          std::uint8_t slot, std::uint32_t& value);
Status_t mdb_get_node_block_act_marker_frmt2(const MDB_nod_wa_type& nod,
                                             const MDB_rte_node_block_type& block,
                                             std::uint8_t entry, std::uint8_t slot,
                                             std::uint32_t& value);

// Where the restrictions of the whole block lie. Failure for a block that has no place for any.
Status_t mdb_rte_get_blk_block_restr_offset_frmt2(const MDB_nod_wa_type& nod,
                                                  const MDB_rte_node_block_type& block,
                                                  FilePos_t& pos);

}  // namespace unt
