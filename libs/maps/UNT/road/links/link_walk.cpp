/*
 * Follows one format 2 link through the graph from node to node. The walk starts at the link's
 * first node, and each step loads the next node and finds where the link goes on from there.
 * Drawing uses these steps directly. The node walk at the end puts a count of segment points on
 * top, and takes a step in the graph when the count reaches a node.
 */
#include "UNT/road/links/link_walk.h"

#include <algorithm>
#include <limits>

#include "UNT/road/graph/adjacencies.h"
#include "UNT/road/graph/blocks.h"
#include "UNT/road/graph/nodes.h"
#include "UNT/road/links/link_lines.h"
#include "UNT/road/links/link_records.h"
#include "UNT/road/links/shape_records.h"

namespace unt {
namespace {

// Loads a node and looks up the one after it. `walk.block` must already be the node's block. The
// node comes by value, so clearing `next_node` cannot change it, and the node's flags must be read
// before they can choose the kind of list.
Status_t StandOn(std::uint32_t node, mdb_lnk_draw_wa_type& walk) {
    walk.node.node_id = node;
    UNT_TRY(mdb_rte_get_node_info_frmt2(*walk.nod, walk.block, walk.node, walk.round_bits));
    walk.next_node = gcNone;
    walk.next_in_other_block = false;
    return walk.node.Has(node_flag::gcCompactList) ? mdb_rte_get_abs_draw_adj(walk)
                                                   : mdb_rte_get_rel_draw_adj(walk);
}

// A link without a trailer does not say where its last node lies, so its marks are counted.
Status_t FindNodePoints(MDB_work_area_type& wa, mdb_lnk_node_walk_frmt2_type& walk) {
    ShapeRecords_t records;
    UNT_TRY(records.Open(wa, walk.nodes.link));
    const LinkTrailer_t& trailer = records.Trailer();
    walk.node_points.clear();
    if (trailer.count != 1) {
        for (std::size_t stretch = 0; stretch < trailer.Stretches(); ++stretch) {
            walk.node_points.push_back(trailer.SegmentPoint(stretch));
        }
        return trailer.count != 0 ? Status_t::Ok : Status_t::NotFound;
    }
    std::vector<scposn_type> points;
    UNT_TRY(records.NextStretch(wa, walk.nodes.round_bits, {}, points));
    // The position is left empty because just the marks matter. Two marked points between the ends
    // make the last node segment point 3.
    walk.node_points.push_back(std::ranges::count_if(points, IsSegmentPoint) + 1);
    return Status_t::Ok;
}

}  // namespace

Status_t mdb_init_lnk_draw_frmt2(const MDB_work_area_type& wa, std::uint32_t blockIndex,
                                 std::uint8_t linkIndex, mdb_lnk_draw_wa_type& walk) {
    walk = {};
    walk.nod = &wa.nod_wa;
    walk.round_bits = wa.lvl_bits[wa.cur_lvl] + wa.ExtraResolutionBits();
    walk.lnk_ndx = walk.link.lnk_ndx = linkIndex;
    LinkTypeRun_t run;
    UNT_TRY(mdb_get_blk_from_ndx_frmt2(wa.nod_wa, blockIndex, walk.block));
    UNT_TRY(mdb_find_link_type_frmt2(wa.nod_wa, walk.block, linkIndex, run));
    walk.lnk_type = run.type;
    // The type is known from its run, so a rejected link costs no decoding of its record.
    if (wa.fltr_ptr != nullptr && !wa.fltr_ptr->has(run.type, 0)) {
        return Status_t::NotFound;
    }
    UNT_TRY(mdb_get_link_info_frmt2(wa.nod_wa, walk.block, walk.link, true, true));
    // The first node is looked up in this same block, so the link has to start here.
    if ((walk.link.lnk_attrs & lnk_attr::gcStartsInBlock) == 0) {
        return Status_t::Failure;
    }
    return StandOn(walk.link.lnk_other_node, walk);
}

Status_t mdb_get_next_lnk_node_frmt2(mdb_lnk_draw_wa_type& walk) {
    // The limit of 255 steps ends a walk even if the graph leads in a circle.
    if (walk.next_node == gcNone || walk.steps == std::numeric_limits<std::uint8_t>::max()) {
        return Status_t::NotFound;
    }
    ++walk.steps;
    if (walk.next_in_other_block) {
        const FilePos_t offset = NodeOffset(*walk.nod, walk.next_node);
        walk.block.blk_id = mdb_get_offset_blk_id_frmt2(*walk.nod, offset);
        UNT_TRY(mdb_get_node_block_header_cached_frmt2(*walk.nod, walk.block));
        // The index counts the records of the block just left and means nothing in the new one.
        walk.lnk_ndx = gcNoLinkIndex;
    }
    return StandOn(walk.next_node, walk);
}

Status_t mdb_rte_get_1st_node_frmt2(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link,
                                    mdb_lnk_node_walk_frmt2_type& walk, std::uint32_t& node) {
    node = gcNone;
    walk.nodes_passed = walk.pnt_ndx = 0;
    // This has to come first, as the next call takes the block and record index from `link`.
    UNT_TRY(LocateLinkInGraph(wa, link));
    UNT_TRY(mdb_init_lnk_draw_frmt2(wa, link.nod_blk_ndx, link.nod_lnk_info, walk.nodes));
    UNT_TRY(FindNodePoints(wa, walk));
    node = walk.nodes.node.node_id;
    return Status_t::Ok;
}

// Moves on by one segment point. Ok with gcNone in `node` means that this point is not a node.
// With nodes at 2 and 3, the first call gives gcNone, the next two give nodes and the fourth gives
// NotFound.
Status_t mdb_rte_get_nxt_node_frmt2(mdb_lnk_node_walk_frmt2_type& walk, std::uint32_t& node) {
    node = gcNone;
    if (walk.nodes_passed >= walk.node_points.size() || walk.nodes.next_node == gcNone) {
        return Status_t::NotFound;
    }
    if (++walk.pnt_ndx >= walk.node_points[walk.nodes_passed]) {
        ++walk.nodes_passed;
        UNT_TRY(mdb_get_next_lnk_node_frmt2(walk.nodes));
        node = walk.nodes.node.node_id;
    }
    return Status_t::Ok;
}

}  // namespace unt
