/*
 * Finds the routing nodes at a link's segment points, and the point of a given node. The base is a
 * stepwise walk, mdb_get_1st_lnk_node() and then mdb_get_nxt_lnk_node(): it hands over to the
 * format 2 walk where that applies, and otherwise reads a bit per point from the NOD file and
 * follows the graph from node to node. Points_t adds the point's index, and the queries by point,
 * range or node each run a fresh walk on it. MDB_get_node_segpoint() then goes on to the lines and
 * counts their marks up to the point that the walk has found.
 */
#include "UNT/road/graph/link_nodes.h"

#include <array>
#include <vector>

#include "UNT/core/bits/byte_reader.h"
#include "UNT/core/math/geometry.h"
#include "UNT/road/addresses/address_header.h"
#include "UNT/road/graph/adjacencies.h"
#include "UNT/road/graph/link_attributes.h"
#include "UNT/road/graph/link_nodes_record.h"
#include "UNT/road/graph/nodes.h"
#include "UNT/road/links/link_lines.h"
#include "UNT/tile/features/records.h"

namespace unt {
namespace {

// A link without routing data goes the format 1 way even in a format 2 map; there
// mdb_get_lnk_nodes_offset() refuses it with NotFound.
bool WalksFormat2(const MDB_work_area_type& wa, const mdb_lnk_node_ws_type& walk) {
    return wa.nod_wa.IsFormat2() && walk.lnk_hdr->has_nod;
}

// The node that follows `prev_node` on the link.
Status_t FindNextNode(const mdb_lnk_node_ws_type& walk, std::uint32_t& next) {
    MDB_rte_node_block_type block;
    MDB_rte_node_info_type node{.node_id = walk.prev_node};
    UNT_TRY(MDB_get_node_info(walk.rte_wa, block, node));
    // The NOD record names the first node alone, so each further one comes from the adjacencies
    // that the previous node has along this link. If there are none, the node bits and the graph
    // disagree, which is a Failure and not the walk's end.
    std::array<MDB_adj_node_info_type, 2> adjs;
    std::uint8_t count = 0;
    UNT_TRY(RTE_get_node_adj_list(walk.rte_wa, node, block, adjs, count, nullptr,
                                  {.link_id = walk.lnk_hdr->lnk_id, .direction = true}));
    if (count == 0) {
        return Status_t::Failure;
    }
    next = adjs[count - 1].node;
    return Status_t::Ok;
}

// A walk that knows at which point it stands.
class Points_t {
public:
    Points_t(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link) : mWa(wa), mWalk{.lnk_hdr = &link} {}

    Status_t First() { return mdb_get_1st_lnk_node(mWa, mWalk, node); }
    Status_t Next() {
        // The index moves even if the step fails, and First() does not reset it, so an object is
        // good for one walk.
        ++index;
        return mdb_get_nxt_lnk_node(mWa, mWalk, node);
    }
    bool IsNode() const { return node != gcNone; }

    std::uint32_t index = 0;
    std::uint32_t node = gcNone;

private:
    MDB_work_area_type& mWa;
    mdb_lnk_node_ws_type mWalk;
};

Status_t FindSurroundingNodes(Points_t& points, std::uint16_t start, std::uint16_t end,
                              std::uint32_t& before, std::uint32_t& after) {
    UNT_TRY(points.First());
    before = points.node;
    // Runs on past `end` until a node turns up. For 3 to 8 on a link with nodes at 0, 4, 7 and 9,
    // `before` stays at point 0, since 4 is behind `start`, and `after` is the node at 9. If the
    // link ends first, `after` is left as it was.
    while (points.index < end || !points.IsNode()) {
        if (points.index <= start && points.IsNode()) {
            before = points.node;
        }
        UNT_TRY(points.Next());
    }
    after = points.node;
    return Status_t::Ok;
}

Status_t FindNode(Points_t points, std::uint32_t node, std::uint16_t leastNodeIndex,
                  std::uint16_t& point, std::uint16_t& nodeIndex) {
    point = nodeIndex = 0;
    UNT_TRY(points.First());
    // The walk's first point is not counted in `nodeIndex`. On a closed link a `leastNodeIndex` of
    // 1 therefore passes over the node at point 0 and finds it again further on.
    while (points.node != node || nodeIndex < leastNodeIndex) {
        UNT_TRY(points.Next());
        ++point;
        nodeIndex += points.IsNode() ? 1 : 0;
    }
    return Status_t::Ok;
}

// Goes along a line until it has come to the segment point `info.seg_ndx`, and tells whether it
// has. It takes the marks off the points that it passes.
bool SeekSegmentPoint(std::vector<scposn_type>& points, std::uint32_t& passed,
                      MDB_rte_aseg_info_tag_type& info) {
    if (points.empty()) {
        return false;
    }
    // Halving before adding keeps the sum within the range of a single coordinate. One cosine
    // serves the whole line.
    const std::int32_t cosLat = CosOfLatitude((points.front().lat >> 1) + (points.back().lat >> 1));
    for (std::size_t i = 0; i < points.size(); ++i) {
        // The mark is counted before it is taken off, and taken off before the distance is
        // measured; the previous point lost its own in the round before.
        passed += IsSegmentPoint(points[i]) ? 1 : 0;
        points[i] = Unmarked(points[i]);
        if (i > 0) {
            info.len += mdb_seglen(points[i].lon - points[i - 1].lon,
                                   points[i].lat - points[i - 1].lat, cosLat);
        }
        // `passed` and `info.len` carry over from line to line. Point 0 needs no mark: the count
        // is still 0 at the first point.
        if (passed == info.seg_ndx) {
            info.posn = points[i];
            info.pnt_ndx = static_cast<std::uint16_t>(i);
            return true;
        }
    }
    return false;
}

// The link's last point bears no mark.
Status_t TakeLastPoint(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link, MDB_uline_type& line,
                       std::uint16_t mode, MDB_rte_aseg_info_tag_type& info) {
    // The caller has counted one past the last line, hence the step back. `info.len` already
    // covers all the lines.
    UNT_TRY(MDB_get_line_from_lnk_feat_ndx(wa, link, --info.line_ndx, line,
                                           shape_mode::PointsWanted(mode)));
    if (line.shape.points.empty()) {
        return Status_t::NotFound;
    }
    info.posn = line.shape.points.back();
    info.pnt_ndx = static_cast<std::uint16_t>(line.shape.points.size() - 1);
    return Status_t::Ok;
}

Status_t CollectNodes(Points_t& points, std::uint16_t from, std::uint16_t to,
                      std::span<std::uint32_t> nodes, std::uint32_t& count, bool widen) {
    UNT_TRY(points.First());
    nodes[0] = points.node;
    std::uint32_t filled = 1;
    // Up to `from`, slot 0 is overwritten at each step, or with `widen` only by a node, so that it
    // ends as the nearest one before. Behind `from` each point gets its own slot. The loop stops
    // one short of `to`, because the last slot may have to search further.
    while (points.index + 1 < to && filled < nodes.size()) {
        UNT_TRY(points.Next());
        if (points.index > from) {
            nodes[filled++] = points.node;
        } else if (points.IsNode() || !widen) {
            nodes[0] = points.node;
        }
    }
    Status_t status = Status_t::Ok;
    if (filled < nodes.size()) {
        // With `widen` this goes on to the next node. If the link ends first, the slot holds
        // gcNone and the status tells of it.
        do {
            status = points.Next();
        } while (status == Status_t::Ok && widen && !points.IsNode());
        nodes[filled++] = points.node;
    }
    count = filled;
    return status;
}

}  // namespace

Status_t ReadLinkNodesRecord(const MDB_nod_wa_type& nod, FilePos_t pos, LinkNodesRecord_t& record) {
    mdb_fbuf_type in;
    std::uint8_t head = 0;
    UNT_TRY(mdb_fbuf_init(in, nod.nod_file, pos));
    UNT_TRY(mdb_fbuf_fetch(in, head));
    // A head of 0x35 gives road class 3, speed class 2, nodes and no guidance.
    record = {.road_class = static_cast<std::uint8_t>(Bits(head, 4, 3)),
              .speed_class = static_cast<std::uint8_t>(Bits(head, 1, 3)),
              .has_nodes = Bit(head, 0),
              .has_guidance = Bit(head, 7)};
    // Without nodes the count stays 0 and the position is right behind the head, which is where
    // GuidancePos() then has to point.
    UNT_TRY(FetchIf(record.has_nodes, in, record.first_node, 3));
    UNT_TRY(FetchIf(record.has_nodes, in, record.point_count));
    record.node_bits_pos = in.fbuf_pos;
    return Status_t::Ok;
}

// Behind the address data lies a byte whose low two bits are the size of the pointer, less one.
Status_t mdb_get_lnk_nodes_offset(MDB_work_area_type& wa, const MDB_ulnk_hdr_type& link,
                                  FilePos_t& pos, std::uint8_t* pointerByte) {
    if (pointerByte != nullptr) {
        *pointerByte = 0;
    }
    if (!link.has_nod || !wa.HasRoutingGraph()) {
        return Status_t::NotFound;
    }
    // `adr_pos` is the start of the address data, or of the pointer byte itself when the link has
    // none.
    FilePos_t at = link.adr_pos;
    if (link.has_adr) {
        mdb_uadr_hdr_type addresses;
        UNT_TRY(mdb_get_adr_hdr(wa, link, addresses));
        at += addresses.hdr_len;
    }
    std::uint8_t head = 0;
    std::uint32_t pointer = 0;
    UNT_TRY(mdb_fread_number(wa.net_file, at, head));
    UNT_TRY(mdb_fread_number(wa.net_file, at + 1, pointer, Bits(head, 0, 2) + 1));
    // A pointer of one byte is not accepted. 0x15 has the low bits 1 and so a pointer of two
    // bytes.
    if (Bits(head, 0, 2) == 0 || pointer >= wa.nod_wa.lnk_nodes_len) {
        return Status_t::Failure;
    }
    if (pointerByte != nullptr) {
        *pointerByte = head;
    }
    pos = FilePos_t{wa.nod_wa.lnk_nodes_ofs} + pointer;
    return Status_t::Ok;
}

Status_t mdb_get_1st_lnk_node(MDB_work_area_type& wa, mdb_lnk_node_ws_type& walk,
                              std::uint32_t& node) {
    node = gcNone;
    if (WalksFormat2(wa, walk)) {
        return mdb_rte_get_1st_node_frmt2(wa, *walk.lnk_hdr, walk.frmt2, node);
    }
    // Cleared before anything can fail, so that a step after a failed start ends with NotFound.
    walk.first_node = walk.prev_node = gcNone;
    walk.pnt_ndx = walk.pnt_cnt = 0;
    UNT_TRY(MDB_open_rte_nod_work_area(wa, walk.rte_wa));
    FilePos_t pos = 0;
    LinkNodesRecord_t record;
    UNT_TRY(mdb_get_lnk_nodes_offset(wa, *walk.lnk_hdr, pos));
    UNT_TRY(ReadLinkNodesRecord(wa.nod_wa, pos, record));
    walk.first_node = record.first_node;
    walk.pnt_cnt = record.point_count;
    walk.pos = record.node_bits_pos;
    return mdb_get_nxt_lnk_node(wa, walk, node);
}

Status_t mdb_get_nxt_lnk_node(MDB_work_area_type& wa, mdb_lnk_node_ws_type& walk,
                              std::uint32_t& node) {
    node = gcNone;
    if (WalksFormat2(wa, walk)) {
        return mdb_rte_get_nxt_node_frmt2(walk.frmt2, node);
    }
    if (walk.pnt_ndx >= walk.pnt_cnt) {
        return Status_t::NotFound;
    }
    // One byte serves eight points: point 9 is bit 1 of the second byte, which is fetched at point
    // 8.
    if (walk.pnt_ndx % 8 == 0) {
        UNT_TRY(mdb_fread_number(wa.nod_wa.nod_file, walk.pos + walk.pnt_ndx / 8, walk.node_bits));
    }
    if (Bit(walk.node_bits, walk.pnt_ndx % 8)) {
        if (walk.prev_node == gcNone) {
            node = walk.first_node;
        } else {
            UNT_TRY(FindNextNode(walk, node));
        }
        walk.prev_node = node;
    }
    ++walk.pnt_ndx;
    return Status_t::Ok;
}

Status_t FindFirstLinkNode(MDB_work_area_type& wa, mdb_lnk_node_ws_type& walk,
                           std::uint32_t& node) {
    UNT_TRY(mdb_get_1st_lnk_node(wa, walk, node));
    // Ends for certain, as the walk returns NotFound behind the last point.
    while (node == gcNone) {
        UNT_TRY(mdb_get_nxt_lnk_node(wa, walk, node));
    }
    return Status_t::Ok;
}

Status_t MDB_get_lnk_seg_nodes(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link, std::uint16_t start,
                               std::uint16_t end, std::uint32_t& before, std::uint32_t& after) {
    before = after = gcNone;
    Points_t points(wa, link);
    const bool hasBoth = end >= start &&
                         FindSurroundingNodes(points, start, end, before, after) == Status_t::Ok &&
                         before != gcNone;
    return hasBoth ? Status_t::Ok : Status_t::Failure;
}

Status_t MDB_get_aseg_node(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link, std::uint16_t point,
                           std::uint32_t& node) {
    node = gcNone;
    Points_t points(wa, link);
    UNT_TRY(points.First());
    while (points.index < point) {
        UNT_TRY(points.Next());
    }
    node = points.node;
    return points.IsNode() ? Status_t::Ok : Status_t::NotFound;
}

Status_t MDB_get_node_segpoint_idx(MDB_work_area_type& wa, std::uint32_t node,
                                   MDB_ulnk_hdr_type& link, std::uint16_t& point,
                                   std::uint16_t* nodesBefore) {
    std::uint16_t unwanted = 0;
    return FindNode({wa, link}, node, 0, point, nodesBefore != nullptr ? *nodesBefore : unwanted);
}

Status_t MDB_get_node_segpoint(MDB_work_area_type& wa, MDB_uline_type& line, std::uint16_t mode,
                               MDB_rte_aseg_info_tag_type& info, std::uint16_t leastNodeIndex) {
    if (info.lnk_id == gcNone || info.node_id == gcNone) {
        return Status_t::Failure;
    }
    const DetailedLevel_t detailed(wa);
    // Keeps the question and clears the rest, since the line index and the length are added up
    // from 0.
    info = {.lnk_id = info.lnk_id, .node_id = info.node_id};
    MDB_ulnk_hdr_type link;
    UNT_TRY(ReadLink(wa, info.lnk_id, link));
    UNT_TRY(MDB_get_lnk_rte_info(wa, link, nullptr, &info.spd_class));
    UNT_TRY(FindNode({wa, link}, info.node_id, leastNodeIndex, info.seg_ndx, info.node_ndx));

    const std::uint16_t withMarks = mode | shape_mode::gcKeepExtraBits;
    std::uint32_t passed = 0;
    Status_t status = MDB_get_lnk_1st_line(wa, link, line, withMarks);
    for (; status == Status_t::Ok; status = MDB_get_lnk_next_line(wa, link, line, withMarks)) {
        if (SeekSegmentPoint(line.shape.points, passed, info)) {
            return Status_t::Ok;
        }
        ++info.line_ndx;
    }
    // With eight marks on the lines, the unmarked end of the link is point 9. Any other point that
    // was not met returns the status that ended the loop.
    const bool isLast = status == Status_t::NotFound && passed + 1 == info.seg_ndx;
    return isLast && info.line_ndx > 0 ? TakeLastPoint(wa, link, line, mode, info) : status;
}

Status_t MDB_lnk_all_seg_nodes(MDB_work_area_type& wa, std::uint32_t link, std::uint16_t from,
                               std::uint16_t to, std::span<std::uint32_t> nodes,
                               std::uint32_t& count, bool widen) {
    count = 0;
    MDB_ulnk_hdr_type header;
    if (wa.map_id == 0 || !wa.IsOpen() || to < from || nodes.empty() ||
        ReadLink(wa, link, header) != Status_t::Ok) {
        return Status_t::Failure;
    }
    Points_t points(wa, header);
    UNT_TRY(CollectNodes(points, from, to, nodes, count, widen));
    // Reached only if the walk succeeded: a range that runs past the link's end gives NotFound
    // instead, with the nodes and `count` set.
    return std::size_t{to} - from >= nodes.size() ? Status_t::Full : Status_t::Ok;
}

}  // namespace unt
