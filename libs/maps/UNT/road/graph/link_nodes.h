#pragma once

#include <cstdint>
#include <span>

#include "UNT/road/links/link_walk.h"
#include "UNT/road/rte_work_area.h"

// The routing nodes along a link.
//
// A link's segment points are its first point, the marked points of its lines, and its last point.
// Only these can be nodes.
namespace unt {

struct MDB_uline_type;

// Format 1: where the link's record of classes and nodes lies in the NOD file. NotFound for a link
// without routing data. `pointerByte` may be null.
Status_t mdb_get_lnk_nodes_offset(MDB_work_area_type& wa, const MDB_ulnk_hdr_type& link,
                                  FilePos_t& pos, std::uint8_t* pointerByte = nullptr);

// A walk over the segment points of the link that the caller sets.
struct mdb_lnk_node_ws_type {
    MDB_ulnk_hdr_type* lnk_hdr = nullptr;
    MDB_rte_nod_wa_type rte_wa{};

    // Format 1.
    std::uint32_t first_node = gcNone, prev_node = gcNone;
    std::uint16_t pnt_ndx = 0, pnt_cnt = 0;
    std::uint8_t node_bits = 0;  // for the eight points that `pnt_ndx` is among
    FilePos_t pos = 0;           // of the node bits of all points

    mdb_lnk_node_walk_frmt2_type frmt2{};
};

// Gives the node at the next segment point, gcNone where there is none, and NotFound behind the
// last.
Status_t mdb_get_1st_lnk_node(MDB_work_area_type& wa, mdb_lnk_node_ws_type& walk,
                              std::uint32_t& node);
Status_t mdb_get_nxt_lnk_node(MDB_work_area_type& wa, mdb_lnk_node_ws_type& walk,
                              std::uint32_t& node);

// The link's first node, wherever it lies. NotFound when there is none.
Status_t FindFirstLinkNode(MDB_work_area_type& wa, mdb_lnk_node_ws_type& walk, std::uint32_t& node);

// The last node at or before the point `start`, and the first at or behind `end`. Failure unless
// there are both; one that was found is given all the same.
Status_t MDB_get_lnk_seg_nodes(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link, std::uint16_t start,
                               std::uint16_t end, std::uint32_t& before, std::uint32_t& after);

// NotFound when the point is no node.
Status_t MDB_get_aseg_node(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link, std::uint16_t point,
                           std::uint32_t& node);

// The node's segment point, and how many of the points from 1 up to that are nodes. NotFound for a
// node that is not on the link.
Status_t MDB_get_node_segpoint_idx(MDB_work_area_type& wa, std::uint32_t node,
                                   MDB_ulnk_hdr_type& link, std::uint16_t& point,
                                   std::uint16_t* nodesBefore = nullptr);

// Where a node lies on the most detailed lines of a link.
struct MDB_rte_aseg_info_tag_type {
    std::uint32_t lnk_id = gcNone, node_id = gcNone;  // the caller's question
    std::uint32_t aux = gcNone;
    std::uint32_t line_ndx = 0;
    scposn_type posn{};
    std::uint16_t pnt_ndx = 0;                // in that line
    std::uint16_t seg_ndx = 0, node_ndx = 0;  // as MDB_get_node_segpoint_idx() gives them
    std::uint8_t spd_class = 0;
    std::uint32_t len = 0;  // from the link's start, in semicircles
};

// `line` is left holding the line with the node, read in that mode. A link that closes passes a
// node twice: the first pass counts whose `node_ndx` is at least `leastNodeIndex`.
Status_t MDB_get_node_segpoint(MDB_work_area_type& wa, MDB_uline_type& line, std::uint16_t mode,
                               MDB_rte_aseg_info_tag_type& info, std::uint16_t leastNodeIndex = 0);

// The nodes at the points `from` to `to`, gcNone where there is none. With `widen` the first and
// the last are the nearest nodes outside the range instead. Full when the range has more points
// than there is room for; the room is filled then.
Status_t MDB_lnk_all_seg_nodes(MDB_work_area_type& wa, std::uint32_t link, std::uint16_t from,
                               std::uint16_t to, std::span<std::uint32_t> nodes,
                               std::uint32_t& count, bool widen);

}  // namespace unt
