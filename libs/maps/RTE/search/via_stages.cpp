/*
 * Keeps track of how far a route has come through its list of vias. For a stretch of road, the
 * stage moves past each via in turn until one is not passed. A via without a region must be that
 * very link, while a region is passed when the road touches its circle. The circle test goes from
 * cheap to costly: the ends, then a rough box, and only then the link's shape read from the map.
 */
#include "RTE/search/via_stages.h"

#include <algorithm>

#include "RTE/maps/transitions.h"
#include "UNT/core/math/geometry.h"
#include "UNT/road/along/net_lines.h"

namespace unt {
namespace {

bool IsRoadOf(const Via_t& via, const MDB_rte_nod_wa_type& map, const Stretch_t& stretch) {
    // Sorting both pairs makes the driving direction irrelevant: a via between nodes 7 and 12
    // matches a stretch from 12 to 7.
    return via.link_id == stretch.link_id && via.map_id == map.map_id &&
           std::minmax(via.node_a, via.node_b) == std::minmax(stretch.from_node, stretch.to_node);
}

// A link may stray that far from the line between its ends.
bool MayReach(const Stretch_t& stretch, const Via_t& via) {
    // The margin is the distance between the ends, but at least 1 km. A loop whose ends coincide
    // is thus still looked at within 1 km, and a link with ends 3 km apart within 3 km.
    constexpr std::uint32_t cLeastMargin = 1000 * gcSemicirclesPerMetre;
    MDB_bbox_type box = MDB_calc_rough_bbox(stretch.from_posn, stretch.to_posn, 0);
    MDB_expand_bbox(std::max(MDB_flat_dist(stretch.from_posn, stretch.to_posn), cLeastMargin), box);
    return MDB_bbxs_ovrlp(box, via.bbox);
}

bool Meets(const std::vector<scposn_type>& points, const Via_t& via) {
    return std::ranges::adjacent_find(points, [&](const scposn_type& p, const scposn_type& q) {
               return MDB_do_circle_and_line_intersect(p, q, via.posn, via.radius);
           }) != points.end();
}

}  // namespace

Status_t RTE_calc_shaped_routing_destination(RTE_wa_type& wa, const MDB_rte_nod_wa_type& map,
                                             const Stretch_t& stretch, SearchDirection_t direction,
                                             std::uint8_t& stage) {
    const bool hasLink = stretch.link_id != gcNoId24 && stretch.link_id != gcNone;
    // Stopping at the first via not passed keeps them in order: a later one on the same stretch
    // doesn't count before its turn.
    while (hasLink && wa.shaped->IsVia(stage)) {
        const Via_t& via = wa.shaped->ViaAt(stage);
        bool isPassed = !via.IsRegion() && IsRoadOf(via, map, stretch);
        if (via.IsRegion()) {
            UNT_TRY(do_link_seg_and_shape_point_intersect(wa, map, stretch, via, isPassed));
        }
        if (!isPassed) {
            break;
        }
        // `stage` has eight bits, so going backward from 0 gives 255, which is the value that
        // `IsVia` is then asked about.
        stage += direction == SearchDirection_t::Forward ? 1 : -1;
    }
    return Status_t::Ok;
}

Status_t do_link_seg_and_shape_point_intersect(RTE_wa_type& wa, const MDB_rte_nod_wa_type& map,
                                               const Stretch_t& stretch, const Via_t& via,
                                               bool& hit) {
    constexpr std::uint16_t cMode = shape_mode::gcAllPoints;

    hit = MDB_is_pos_in_circle(stretch.from_posn, via.posn, via.radius) ||
          MDB_is_pos_in_circle(stretch.to_posn, via.posn, via.radius);
    if (hit || !MayReach(stretch, via)) {
        return Status_t::Ok;
    }
    MDB_work_area_type& tile = *wa.shaped->map_wa;
    MDB_uline_type line;
    MDB_sublink_type sublink;
    UNT_TRY(RTE_open_series_map(map, tile));
    UNT_TRY(MDB_get_sublink(tile, line, cMode, stretch.link_id,
                            {stretch.from_posn, stretch.to_posn}, 0, sublink));

    const MDB_lnk_dscrptr_type way{.start_posn = stretch.from_posn,
                                   .end_posn = stretch.to_posn,
                                   .lnk_id = stretch.link_id,
                                   .sublink = &sublink};
    MDB_netline_ws_type walk;
    Status_t status = MDB_get_1st_net_line(tile, line, cMode, way, walk);
    // The shape comes in pieces, and `hit` is set by the condition itself, so the walk ends at the
    // first piece that meets the circle.
    while (status == Status_t::Ok && !(hit = Meets(line.shape.points, via))) {
        status = MDB_get_nxt_net_line(tile, line, cMode, way, walk);
    }
    // NotFound only says that the pieces have run out. `hit` is then false, which is a valid
    // answer, while other errors are passed on.
    return status == Status_t::NotFound ? Status_t::Ok : status;
}

}  // namespace unt
