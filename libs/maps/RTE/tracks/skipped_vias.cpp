/*
 * Adds excursions to a path by walking its nodes from the tail towards the start. The vias are
 * taken in falling order, and `latest` marks the place before which the next one must lie. For a
 * via without an excursion the roads near it are looked up, the path is searched for one of them,
 * and the values of the node found there are divided between both sides of the new excursion.
 */
#include "RTE/tracks/skipped_vias.h"

#include <algorithm>
#include <ranges>

#include "RTE/restrictions/node_site.h"
#include "UNT/core/math/headings.h"
#include "UNT/road/along/link_points.h"

namespace unt::trk {
namespace {

// Between two nodes of a path.
struct Place_t {
    const PathNode_t* after;  // stands for the head's goal behind the tail
    // Points into the head or the node behind, so that an insertion here changes the chain itself.
    PathNode_t** link;        // what points at the node before

    Place_t Previous() const { return {*link, &(*link)->parent}; }
};

// How far along the link of `node` a position lies.
Status_t Measure(trk_wa_t& wa, const PathNode_t& node, const scposn_type& position,
                 std::uint32_t& along) {
    MDB_work_area_type* tile = nullptr;
    MDB_uline_type line;
    mdb_link_pnt_info_tag_type found;
    UNT_TRY(wa.roads.OpenTile(node.map_id, tile));
    UNT_TRY(mdb_get_link_points(*tile, line, shape_mode::gcAllPoints, node.link_id,
                                {.positions = {&position, 1}}, {&found, 1}));
    along = found.along;
    return Status_t::Ok;
}

// Whether the goal lies on the stretch from `node` to `next`.
Status_t LiesBetween(trk_wa_t& wa, const MDB_rte_goal_type& goal, PathNode_t& node,
                     const PathNode_t& next, bool& lies) {
    lies = false;
    if (goal.map_id != node.map_id || goal.net_ofs != node.link_id || next.map_id != node.map_id ||
        KindOf(node) == entry_kind::gcOffRoad) {
        return Status_t::Ok;
    }
    // Kept in the node, as Split() needs it too.
    if (node.along_pos == gcNone) {
        UNT_TRY(Measure(wa, node, node.position, node.along_pos));
    }
    const bool leavesLink = next.link_id != node.link_id;
    std::uint32_t end = leavesLink ? gcNone : next.along_pos;
    // A path that leaves the link over node_a ends at 0, and over node_b at gcNone, which stands
    // for the far end. Otherwise gcNone means not known, and the position is measured.
    if (leavesLink && (next.node_id == goal.node_a || next.node_id == goal.node_b)) {
        end = next.node_id == goal.node_a ? 0 : gcNone;
    } else if (end == gcNone) {
        UNT_TRY(Measure(wa, node, next.position, end));
    }
    // The link may be travelled either way: from 900 to 200, a goal at 500 lies between as well.
    lies = std::min(node.along_pos, end) <= goal.link_dist &&
           goal.link_dist <= std::max(node.along_pos, end);
    return Status_t::Ok;
}

// Goes back from `place` until the goal lies there. NotFound where the path came onto the road.
Status_t FindPlace(trk_wa_t& wa, const MDB_rte_goal_type& goal, Place_t& place) {
    for (; *place.link != nullptr; place = place.Previous()) {
        bool lies = false;
        UNT_TRY(LiesBetween(wa, goal, **place.link, *place.after, lies));
        if (lies) {
            return Status_t::Ok;
        }
        // The stretch behind this node has been tested by now. Going further back would cross
        // another excursion and put the vias out of order.
        if (KindOf(**place.link) == entry_kind::gcOntoRoad) {
            break;
        }
    }
    return Status_t::NotFound;
}

// Goes back over the last excursion before `place`.
void PassExcursion(Place_t& place) {
    // The start of the path is not tested for, so an excursion must lie before `place`.
    while (KindOf(**place.link) != entry_kind::gcOntoRoad) {
        place = place.Previous();
    }
    place = place.Previous();
}

// The node keeps what lies before the goal, and `rest` gets what lies behind.
void Split(PathNode_t& node, const MDB_rte_goal_type& goal, PathNode_t& rest) {
    const std::int64_t metres =
        std::abs(std::int64_t{node.along_pos} - goal.link_dist) / gcSemicirclesPerMetre;
    // With 100 metres in the node and the goal 30 metres on, `rest` gets 0.7 of each value. A
    // distance of 0 does not reach the division.
    const float share = metres < node.distance ? 1 - static_cast<float>(metres) / node.distance : 0;
    for (const auto member :
         {&Entry_t::distance, &Entry_t::travel_time, &Entry_t::cost, &Entry_t::split_value}) {
        // The cap keeps the subtraction from wrapping when float rounding yields more than the
        // node has.
        rest.*member = std::min<std::uint64_t>(share * node.*member + 0.5F, node.*member);
        node.*member -= rest.*member;
    }
}

// `place` then lies before the excursion.
Status_t Insert(Paths_t& paths, const scposn_type& via, const MDB_rte_goal_type& goal,
                Place_t& place) {
    PathNode_t* const node = *place.link;
    UNT_TRY(paths.create_new_path_via(*place.link, via, EntryAt(goal, entry_kind::gcOffRoad),
                                      goal.link_dist));
    Split(*node, goal, **place.link);
    while (*place.link != node) {
        place = place.Previous();
    }
    return Status_t::Ok;
}

}  // namespace

Status_t insert_skipped_vias(trk_wa_t& wa, Paths_t& paths, trk_path_head_t& head,
                             std::span<const PassedVia_t> vias, std::uint8_t resolution) {
    const PathNode_t end{EntryAt(head.goal, entry_kind::gcPlain), head.goal.link_dist};
    Place_t latest{&end, &head.tail};
    Alternatives_t roads;
    for (const auto& [via, isOnPath] : std::views::reverse(vias)) {
        if (isOnPath) {
            PassExcursion(latest);
            continue;
        }
        // Behind a segment's end, the heading is taken from the point before that end.
        const Index_t before = via - (wa.Is(via - 1, PointKind_t::SegmentEnd) ? 2 : 1);
        const std::uint8_t heading = calc_back_angle(wa.points, via, before) + gcHalfTurn;
        UNT_TRY(OkIfNotFound(wa.roads.find_alternatives(
            {Masked(wa.points[via], resolution), heading}, paths.FreeRoom().size(), roads)));
        // The first road that the path has passed wins. `latest` moves only on success, so a via
        // that is given up does not narrow the search for earlier ones.
        for (const Alternative_t& road : roads) {
            Place_t place = latest;
            const Status_t status = FindPlace(wa, road.goal, place);
            UNT_TRY(OkIfNotFound(status));
            if (status == Status_t::Ok) {
                UNT_TRY(Insert(paths, wa.points[via], road.goal, place));
                latest = place;
                break;
            }
        }
    }
    return Status_t::Ok;
}

}  // namespace unt::trk
