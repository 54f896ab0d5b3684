#pragma once

#include <cstdint>
#include <vector>

#include "UNT/core/work_area.h"
#include "UNT/road/graph/records.h"
#include "UNT/road/links/link_header.h"

// A format-2 link stores only its first node. The others are found by following the link through
// the adjacency lists.
namespace unt {

// The walk from node to node.
struct mdb_lnk_draw_wa_type {
    const MDB_nod_wa_type* nod = nullptr;
    std::uint8_t round_bits = 0;
    std::uint8_t lnk_type = 0;
    MDB_rte_link_info_frmt2_type link;  // as the block of its first node has it

    // Where the walk stands.
    MDB_rte_node_block_type block;
    MDB_rte_node_info_type node;
    std::uint8_t lnk_ndx = 0xFF;  // of the link in `block`; 0xFF: known only by `link.lnk_id`

    // What the adjacency readers for drawing find; they may also set `lnk_ndx`.
    std::uint32_t next_node = gcNone;  // gcNone: the link ends here
    bool next_in_other_block = false;

    std::uint8_t steps = 0;  // ends a ring
};

// Stands on the first node of record `linkIndex` of the block at `blockIndex`. NotFound when the
// filter in force rejects the link's type.
Status_t mdb_init_lnk_draw_frmt2(const MDB_work_area_type& wa, std::uint32_t blockIndex,
                                 std::uint8_t linkIndex, mdb_lnk_draw_wa_type& walk);
// NotFound on the last node.
Status_t mdb_get_next_lnk_node_frmt2(mdb_lnk_draw_wa_type& walk);

// The walk over a link's segment points.
struct mdb_lnk_node_walk_frmt2_type {
    mdb_lnk_draw_wa_type nodes;
    std::vector<std::uint16_t> node_points;  // the segment point of each node behind the first
    std::size_t nodes_passed = 0;
    std::uint32_t pnt_ndx = 0;  // of the segment point that was delivered last
};

// Each call gives the routing node at one segment point, or gcNone where there is none. NotFound
// behind the last.
Status_t mdb_rte_get_1st_node_frmt2(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link,
                                    mdb_lnk_node_walk_frmt2_type& walk, std::uint32_t& node);
Status_t mdb_rte_get_nxt_node_frmt2(mdb_lnk_node_walk_frmt2_type& walk, std::uint32_t& node);

}  // namespace unt
