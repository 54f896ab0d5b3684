#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "UNT/core/work_area.h"
#include "UNT/road/goal.h"
#include "UNT/road/graph/adjacency.h"
#include "UNT/road/graph/link_nodes.h"
#include "UNT/road/links/link_header.h"
#include "UNT/road/links/nearest_line.h"
#include "UNT/road/rte_work_area.h"
#include "UNT/tile/features/records.h"

// From the nearest point of a line to a place on a link between two routing nodes. The most
// detailed level must be the current one. `line` is room to work in.
namespace unt {

struct MDB_rte_start_info_type;

// The angle of the way from a to b, in 1/256 of a turn clockwise from north; 0 when they are the
// same.
std::uint8_t mdb_rte_calc_seg_angle(const scposn_type& a, const scposn_type& b);

// Fills in the position, the link, and the line and segment there, and reads the link's header. A
// `start` may name the node on whose segment it is to lie. NotFound for a line without a link.
Status_t mdb_fill_goal_from_linfo(MDB_work_area_type& wa, const MDB_rte_start_info_type* start,
                                  MDB_uline_type& line, std::uint16_t mode,
                                  const MDB_nrst_linfo_type& nearest, MDB_rte_goal_type& goal,
                                  MDB_ulnk_hdr_type& link);

// Fills in the nodes before and behind a goal whose link, line and segment are known, and its
// distance along the link. `segment` gets the number of the segment point at or before the goal.
Status_t mdb_fill_goal_nodes_from_address_segment(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link,
                                                  MDB_uline_type& line, std::uint16_t mode,
                                                  MDB_rte_goal_type& goal,
                                                  std::uint16_t* segment = nullptr);

// The angle in which `node_a` or `node_b` is reached from the goal, and where that lies on the
// link. On a link that closes, the two may be one node.
Status_t get_node_angle(MDB_work_area_type& wa, bool ofNodeB, MDB_ulnk_hdr_type& link,
                        const MDB_rte_goal_type& goal, MDB_uline_type& line, std::uint16_t mode,
                        std::uint8_t& angle, MDB_rte_aseg_info_tag_type& place);

// The ways on which a goal can be left in one direction: the adjacency between its nodes, or all
// of its only node, or none.
class WaysOut_t {
public:
    Status_t Read(const MDB_rte_nod_wa_type& map, const MDB_rte_goal_type& goal, bool towardsB);

    std::span<const MDB_adj_node_info_type> All() const { return std::span(mWays).first(mCount); }

private:
    std::array<MDB_adj_node_info_type, gcMaxAdjacencies> mWays;
    std::uint8_t mCount = 0;
};

// Whether an adjacency is closed to each of the kinds of vehicle.
bool IsClosedToAll(const MDB_adj_node_info_type& way, std::span<const std::uint8_t> vehicles,
                   const MDB_nod_wa_type& nod);

}  // namespace unt
