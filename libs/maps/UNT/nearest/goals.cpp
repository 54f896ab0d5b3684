/*
 * Turns the nearest point of a line into a goal: a place on a link, with its line, segment,
 * distance along the link and the nodes on both sides. The goal is filled in two steps, first from
 * the nearest point and then by a walk along the link, and the second step needs the line and
 * segment that the first one found. Only then can an angle at a node or the ways out be asked for,
 * as both go by the goal's nodes. Angles come from the graph where it has them, otherwise from the
 * shape.
 */
#include "UNT/nearest/goals.h"

#include <algorithm>

#include "UNT/core/math/geometry.h"
#include "UNT/core/math/headings.h"
#include "UNT/nearest/link_segments.h"
#include "UNT/road/along/cross_references.h"
#include "UNT/road/graph/adjacencies.h"
#include "UNT/road/graph/nodes.h"
#include "UNT/road/links/link_lines.h"
#include "UNT/road/start_info.h"

namespace unt {
namespace {

constexpr std::uint8_t cEast = 64;

Status_t PlaceAtNode(MDB_work_area_type& wa, std::uint32_t node, MDB_uline_type& line,
                     std::uint16_t mode, MDB_rte_goal_type& goal) {
    MDB_rte_aseg_info_tag_type place{.lnk_id = goal.net_ofs, .node_id = node};
    UNT_TRY(MDB_get_node_segpoint(wa, line, mode, place));
    goal.line_ndx = place.line_ndx;
    // The goal lies on the segment that ends at the node: point 4 gives segment 3. The first point
    // ends none, so there segment 0 is taken, which starts at the node itself.
    goal.seg_ndx = place.pnt_ndx > 0 ? place.pnt_ndx - 1 : 0;
    goal.seg_start = place.pnt_ndx > 0 ? line.shape.points[goal.seg_ndx] : place.posn;
    return Status_t::Ok;
}

// The line that was found may be one of another level.
Status_t PlaceAtPosition(MDB_work_area_type& wa, MDB_nrst_linfo_type onLink, MDB_uline_type& line,
                         std::uint16_t mode, MDB_rte_goal_type& goal) {
    // `onLink` is a copy because this call rewrites it: afterwards its feature_ref serves as the
    // line's index in the link, while the caller's `nearest` is unchanged.
    UNT_TRY(MDB_get_lnk_xref(wa, goal.posn, line, mode, onLink));
    goal.line_ndx = onLink.feature_ref;
    goal.seg_ndx = onLink.seg_ndx;
    goal.seg_start = onLink.seg_start;
    return Status_t::Ok;
}

// NotFound when the link ends before a node behind the segment.
Status_t FindNodesAround(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link, std::uint32_t segment,
                         MDB_rte_goal_type& goal) {
    mdb_lnk_node_ws_type walk{.lnk_hdr = &link};
    UNT_TRY(mdb_get_1st_lnk_node(wa, walk, goal.node_a));
    // Steps over the link's points, of which many have no node. With nodes at points 0, 2 and 5
    // and segment 2, node_a moves on to the one at 2, nodes_before becomes 1, and points 3 and 4
    // leave node_b at gcNone until 5 fills it. The goal must come in with node_b unset, or the
    // loop never runs.
    for (std::uint32_t point = 1, node = gcNone; goal.node_b == gcNone; ++point) {
        UNT_TRY(mdb_get_nxt_lnk_node(wa, walk, node));
        if (point > segment) {
            goal.node_b = node;
        } else if (node != gcNone) {
            goal.node_a = node;
            ++goal.nodes_before;
        }
    }
    return Status_t::Ok;
}

// Between two nodes the graph has the heading in which each is left. NotFound when it hasn't.
Status_t AngleFromGraph(const MDB_work_area_type& wa, bool ofNodeB, const MDB_rte_goal_type& goal,
                        std::uint8_t& angle) {
    if (goal.node_a == gcNone || goal.node_b == gcNone) {
        return Status_t::NotFound;
    }
    MDB_rte_nod_wa_type map;
    MDB_adj_node_info_type towardsGoal;
    UNT_TRY(MDB_open_rte_nod_work_area(wa, map));
    UNT_TRY(RTE_get_node_adjacency_along_link(map, ofNodeB ? goal.node_b : goal.node_a,
                                              goal.net_ofs, !ofNodeB, towardsGoal));
    // The graph tells how the node is left towards the goal; arriving from the goal is the
    // opposite way, half a turn round.
    angle = towardsGoal.heading - gcHalfTurn;
    return Status_t::Ok;
}

// The shape's point next to the node, on the goal's side. `line` has the node.
Status_t FindNeighbour(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link,
                       const MDB_rte_goal_type& goal, const MDB_rte_aseg_info_tag_type& node,
                       MDB_uline_type& line, std::uint16_t mode, scposn_type& neighbour) {
    // The goal's segment is numbered by its first point. For a node at point 3 of the same line,
    // segment 2 lies before it and segment 3 behind it.
    const bool isGoalBefore = goal.line_ndx != node.line_ndx ? goal.line_ndx < node.line_ndx
                                                             : goal.seg_ndx < node.pnt_ndx;
    const bool isOnOtherLine =
        isGoalBefore ? node.pnt_ndx == 0 : node.pnt_ndx + 1u >= line.shape.points.size();
    const int step = isGoalBefore ? -1 : 1;
    UNT_TRY(MDB_get_line_from_lnk_feat_ndx(wa, link, node.line_ndx + (isOnOtherLine ? step : 0),
                                           line, mode & ~shape_mode::gcKeepExtraBits));
    const std::vector<scposn_type>& points = line.shape.points;
    // Adjoining lines share the point at the node, so the neighbour is the last but one of the
    // line before, or point 1 of the line after. For a line of fewer than two points the
    // subtraction wraps to a huge index, which the check below turns into Failure.
    std::size_t index = !isOnOtherLine ? node.pnt_ndx + step : isGoalBefore ? points.size() - 2 : 1;
    if (index >= points.size()) {
        return Status_t::Failure;
    }
    while (index > 0 && points[index] == node.posn) {
        --index;
    }
    neighbour = points[index];
    return Status_t::Ok;
}

}  // namespace

std::uint8_t mdb_rte_calc_seg_angle(const scposn_type& a, const scposn_type& b) {
    const std::int32_t east = mdb_fxd_mul_s32(b.lon - a.lon, CosOfLatitude((a.lat + b.lat) >> 1));
    const std::int32_t north = b.lat - a.lat;
    // The top byte of the angle counts 256 to the turn. Taking it from a quarter turn swaps
    // counting anticlockwise from east for clockwise from north: 0 becomes 64, 64 becomes 0, and
    // 128 wraps to 192.
    return east == 0 && north == 0 ? 0 : cEast - (mdb_fxd_atan2_s32(east, north) >> 24);
}

Status_t mdb_fill_goal_from_linfo(MDB_work_area_type& wa, const MDB_rte_start_info_type* start,
                                  MDB_uline_type& line, std::uint16_t mode,
                                  const MDB_nrst_linfo_type& nearest, MDB_rte_goal_type& goal,
                                  MDB_ulnk_hdr_type& link) {
    goal.posn = nearest.nrst_pnt;
    goal.dist = nearest.dist;
    goal.feature_ref = nearest.feature_ref;
    goal.net_ofs = nearest.net_ofs;
    // Must come before the goal is placed, since a line without a link ends here. The header stays
    // in `link` for the caller's next steps.
    UNT_TRY(ReadLink(wa, goal.net_ofs, link));
    goal.label_ref = link.lbl[0].lbl_ref;
    return start && start->node_ref ? PlaceAtNode(wa, *start->node_ref, line, mode, goal)
                                    : PlaceAtPosition(wa, nearest, line, mode, goal);
}

Status_t mdb_fill_goal_nodes_from_address_segment(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link,
                                                  MDB_uline_type& line, std::uint16_t mode,
                                                  MDB_rte_goal_type& goal, std::uint16_t* segment) {
    std::uint32_t marks = 0;
    // Adds whole segments up to the goal's own, then only the part up to the goal, and stops
    // there: 100 and 50 before it and 20 within it make 170. The sum starts from what link_dist
    // holds, so the goal must be a fresh one.
    UNT_TRY(ForEachLinkSegment(wa, link, line, mode, [&](const LinkSegment_t& s) {
        const bool isBefore = s.line_ndx != goal.line_ndx || s.seg_ndx != goal.seg_ndx;
        goal.line_type = goal.line_type != 0 ? goal.line_type : line.shape.type;
        goal.link_dist += isBefore ? s.Length() : s.LengthTo(goal.posn);
        marks = s.marks;
        return isBefore;
    }));
    const Status_t status = FindNodesAround(wa, link, marks, goal);
    goal.node_b_ndx = goal.nodes_before + 1;
    if (segment) {
        *segment = marks;
    }
    // A link that ends without a node behind the goal is no error; node_b just stays gcNone.
    return status == Status_t::NotFound ? Status_t::Ok : status;
}

Status_t get_node_angle(MDB_work_area_type& wa, bool ofNodeB, MDB_ulnk_hdr_type& link,
                        const MDB_rte_goal_type& goal, MDB_uline_type& line, std::uint16_t mode,
                        std::uint8_t& angle, MDB_rte_aseg_info_tag_type& place) {
    angle = 0;
    place = {.lnk_id = goal.net_ofs, .node_id = ofNodeB ? goal.node_b : goal.node_a};
    // The node's number along the link goes with its id, because on a link that closes one id
    // stands at two places.
    UNT_TRY(MDB_get_node_segpoint(wa, line, mode, place,
                                  ofNodeB ? goal.node_b_ndx : goal.nodes_before));
    if (const Status_t status = AngleFromGraph(wa, ofNodeB, goal, angle);
        status != Status_t::NotFound) {
        return status;
    }
    // A goal that lies on the node has no way to it, so the angle stays 0.
    if (scposn_type neighbour{}; place.posn != goal.posn) {
        UNT_TRY(FindNeighbour(wa, link, goal, place, line, mode, neighbour));
        angle = mdb_rte_calc_seg_angle(neighbour, place.posn);
    }
    return Status_t::Ok;
}

Status_t WaysOut_t::Read(const MDB_rte_nod_wa_type& map, const MDB_rte_goal_type& goal,
                         bool towardsB) {
    // Reset first, so that All() is empty after a failed read and not left with the ways of an
    // earlier one.
    mCount = 0;
    if (goal.node_a != gcNone && goal.node_b != gcNone) {
        UNT_TRY(RTE_get_node_adjacency(map, towardsB ? goal.node_a : goal.node_b,
                                       towardsB ? goal.node_b : goal.node_a, goal.net_ofs, false,
                                       mWays[0]));
        mCount = 1;
        return Status_t::Ok;
    }
    // With a single node the direction makes no difference: both calls get the same list.
    const std::uint32_t only = goal.node_a != gcNone ? goal.node_a : goal.node_b;
    return only != gcNone ? MDB_get_node_adj_list(map, only, mWays, mCount) : Status_t::Ok;
}

bool IsClosedToAll(const MDB_adj_node_info_type& way, std::span<const std::uint8_t> vehicles,
                   const MDB_nod_wa_type& nod) {
    // A set flag means closed. An empty list of vehicles also answers true, as all_of does for
    // nothing.
    return std::ranges::all_of(vehicles, [&](std::uint8_t vehicle) {
        return mdb_is_access_flag_set_with_weight(vehicle, 0, way.AccessClasses(), nod.access_mask);
    });
}

}  // namespace unt
