/*
 * Finds the sign that points off the road at the next junction and gives its texts. The start
 * position yields the road's link and the node ahead; the branches there are searched for a sign
 * on the approach, whose label codes become three strings. A sign is listed under the branch it
 * leads to, but its texts belong to the road it stands on, so matching needs both links. Only this
 * one junction is tried, and a step that finds nothing ends the call with false and empty texts.
 */
#include "RTE/guide/signs/next_sign.h"

#include <algorithm>
#include <array>

#include "RTE/graph/straight.h"
#include "RTE/guide/signs/signs.h"
#include "RTE/snapping/snapping.h"
#include "UNT/core/text/encoding.h"
#include "UNT/road/graph/adjacencies.h"
#include "UNT/road/graph/link_attributes.h"
#include "UNT/road/graph/link_nodes.h"
#include "UNT/road/links/link_header.h"
#include "UNT/road/links/nearest_line.h"
#include "UNT/road/rte_work_area.h"
#include "UNT/tile/features/records.h"

namespace unt {

namespace {

constexpr std::size_t gcMostCodes = 20, gcLongestJoiner = 149;

Status_t get_node_index(MDB_work_area_type& wa, std::uint32_t linkId, std::uint32_t node,
                        std::uint16_t& point) {
    MDB_ulnk_hdr_type link;
    return ReadLink(wa, linkId, link) == Status_t::Ok &&
                   MDB_get_node_segpoint_idx(wa, node, link, point) == Status_t::Ok
               ? Status_t::Ok
               : Status_t::Failure;
}

Status_t FindRoadAhead(MDB_rte_nxt_sign_sws_type& search, RoadAhead_t& road) {
    MDB_uline_type line;
    MDB_nrst_linfo_type nearest;
    MDB_rte_goal_type goal;
    UNT_TRY(MDB_get_nrst_nodes(search, search.start, line, shape_mode::gcAllPoints, nearest, goal));
    const bool towardsA = goal.Has(goal_flag::gcTowardsA);
    road = {goal.net_ofs, goal.NodeAt(!towardsA), goal.NodeAt(towardsA)};
    // Both direction flags set, or neither, leaves the heading unknown, so no node can be called
    // the one ahead.
    return towardsA == goal.Has(goal_flag::gcTowardsB) ? Status_t::NotFound : Status_t::Ok;
}

// The first sign on a branch that stands on the road before the junction.
Status_t FindOnBranch(MDB_work_area_type& wa, const RoadAhead_t& road,
                      const MDB_adj_node_info_type& branch, MDB_rte_sign_loc_type& sign) {
    MDB_rte_sign_sws_type signs{.link_id = branch.link_id};
    // These two point indices bound the search on the branch; either may be the larger, as
    // MDB_get_1st_road_sign sorts them.
    UNT_TRY(get_node_index(wa, branch.link_id, road.node, signs.lower));
    UNT_TRY(get_node_index(wa, branch.link_id, branch.node, signs.upper));
    for (Status_t status = MDB_get_1st_road_sign(wa, signs); status == Status_t::Ok;
         status = MDB_get_nxt_road_sign(wa, signs)) {
        if (std::uint16_t ahead = 0, behind = 0; signs.sign.text_link == road.link_id) {
            UNT_TRY(get_node_index(wa, road.link_id, road.node, ahead));
            UNT_TRY(get_node_index(wa, road.link_id, road.prev_node, behind));
            // The key must lie on the side the road comes from. With behind 2 and ahead 7, key 5
            // passes and 7 does not; with behind 7 and ahead 2, both 5 and 2 pass.
            if ((behind < ahead) == (signs.sign.text_key < ahead)) {
                sign = signs.sign;
                return Status_t::Ok;
            }
        }
    }

    return Status_t::NotFound;
}

Status_t FindSign(MDB_work_area_type& wa, const RoadAhead_t& road, MDB_rte_sign_loc_type& sign) {
    MDB_rte_nod_wa_type map;
    std::array<MDB_adj_node_info_type, gcMaxAdjacencies> room;
    std::uint8_t count = 0, straight = 0;
    UNT_TRY(MDB_open_rte_nod_work_area(wa, map));
    UNT_TRY(MDB_get_node_adj_list(map, road.node, room, count));
    const std::span adjs(room.data(), count);
    const std::uint8_t back =
        std::ranges::find_if(adjs,
                             [&](const auto& adj) {
                                 // The link alone is not enough: a road that runs on through the
                                 // junction can appear twice under one link.
                                 return adj.node == road.prev_node && adj.link_id == road.link_id;
                             }) -
        adjs.begin();
    MDB_ulnk_hdr_type link;
    // There must be a way back, a way straight on and another branch. The test of back comes
    // before the call that uses it as an index.
    if (count < 3 || back == count || !MDB_find_straight_adj(wa, adjs, link, back, straight)) {
        return Status_t::NotFound;
    }
    Status_t status = Status_t::NotFound;
    // The first branch with a fitting sign wins; a read failure also ends the loop, since only
    // NotFound goes on.
    for (std::uint8_t i = 0; i < count && status == Status_t::NotFound; ++i) {
        if (i != back && i != straight && MDB_is_link_road_sign_dest(wa, adjs[i].link_id)) {
            status = FindOnBranch(wa, road, adjs[i], sign);
        }
    }

    return status;
}

}  // namespace

bool MDB_get_nxt_road_sign_along_road(MDB_rte_nxt_sign_sws_type& search, std::span<char> first,
                                      std::span<char> second, std::span<char> third,
                                      std::wstring_view joiner, bool& isRamp) {
    for (const std::span<char> text : {first, second, third}) {
        PutSystemText(text, {});
    }
    isRamp = false;
    RoadAhead_t road;
    MDB_rte_sign_loc_type sign;
    std::array<std::uint32_t, gcMostCodes> codes;
    std::uint8_t count = 0, kind = 0;
    if (FindRoadAhead(search, road) != Status_t::Ok ||
        FindSign(search, road, sign) != Status_t::Ok ||
        MDB_get_road_sign_text(search, sign, codes, count) != Status_t::Ok || count == 0) {
        return false;
    }
    MDB_ulnk_hdr_type link;
    // The link that the sign leads to decides this; if its lookup fails, isRamp stays false and
    // the texts are still made.
    isRamp = ReadLink(search, sign.sign_link, link) == Status_t::Ok &&
             MDB_get_lnk_rte_info(search, link, nullptr, nullptr, &kind) == Status_t::Ok &&
             kind == link_kind::gcRamp;
    return mdb_get_road_sign_strs(search, std::span(codes).first(count), first, second, third,
                                  Narrowed(joiner, search.code_page, gcLongestJoiner));
}

}  // namespace unt
