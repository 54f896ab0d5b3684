/*
 * Prices the places a route should keep away from: listed segments of links, boxes on the map, and
 * what a caller's hook says of a link. For a step along a link these are added up as seconds,
 * unless one of them forbids it, and then changed into the unit of the route's cost. Boxes are
 * tested from cheap to dear: the ends of the link, its rough reach, then its real shape. At a goal
 * the same walk along the shape covers part of its link. The shape reader in `wa` is shared, so it
 * is opened for the map before each use.
 */
#include "RTE/costs/places.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <optional>

#include "RTE/costs/units.h"
#include "RTE/graph/access.h"
#include "RTE/maps/map_cache.h"
#include "RTE/maps/transitions.h"
#include "RTE/search/entry_links.h"
#include "RTE/transit/moves/adjacency.h"
#include "RTE/travel/fuel.h"
#include "RTE/travel/speeds.h"
#include "UNT/core/math/geometry.h"
#include "UNT/road/along/net_lines.h"
#include "UNT/road/graph/link_nodes.h"

namespace unt {
namespace {

using Segment_t = MDB_rte_avoid_seg_type;

constexpr std::uint16_t gcUnresolved = Segment_t::cUnresolved;
// One below gcUnresolved, so it counts as known and yet lies beyond the other points of a link.
constexpr std::uint16_t gcEndOfLink = gcUnresolved - 1;

constexpr std::uint16_t gcShapeMode = shape_mode::gcAllPoints;

// How far the shape of any link is taken to stray from the straight line, in semicircles.
constexpr std::int32_t gcShapeMargin = 16384;

// Fails without a reader for shapes. What follows from that differs: a step then counts as
// crossing an area near it, but an area at a goal counts as absent.
Status_t OpenShapes(RTE_wa_type& wa, const MDB_rte_nod_wa_type& map) {
    return wa.shapes_wa != nullptr ? RTE_open_series_map(map, *wa.shapes_wa) : Status_t::Failure;
}

// Avoided segments

// Two of a link's segment points.
struct PointRange_t {
    std::uint16_t a = gcUnresolved, b = gcUnresolved;

    // The order of a and b doesn't matter. The comparisons are strict, so ranges that only touch
    // don't overlap: 2 to 4 and 4 to 6 share a point but no segment.
    bool Overlaps(const PointRange_t& other) const {
        return std::min(a, b) < std::max(other.a, other.b) &&
               std::min(other.a, other.b) < std::max(a, b);
    }

    // When b is known to lie farther along the link. A ring's last node is found as its first.
    void MakeAscending() { b = b <= a ? gcEndOfLink : b; }
};

// When only one of the nodes is on the link, the range is the segments on both sides of that.
Status_t get_node_indices(RTE_wa_type& wa, const MDB_rte_nod_wa_type& map, std::uint32_t linkId,
                          std::uint32_t nodeA, std::uint32_t nodeB, PointRange_t& range) {
    MDB_ulnk_hdr_type link;
    UNT_TRY(OpenShapes(wa, map));
    UNT_TRY(ReadLink(*wa.shapes_wa, linkId, link));
    const auto find = [&](std::uint32_t node, std::uint16_t& point) {
        const Status_t status = node != gcNone
                                    ? MDB_get_node_segpoint_idx(*wa.shapes_wa, node, link, point)
                                    : Status_t::NotFound;
        // A node that isn't on the link is no failure yet; other errors end the search.
        point = status == Status_t::Ok ? point : gcUnresolved;
        return status == Status_t::NotFound ? Status_t::Ok : status;
    };
    UNT_TRY(find(nodeA, range.a));
    UNT_TRY(find(nodeB, range.b));
    const std::uint16_t known = std::min(range.a, range.b);
    if (known == gcUnresolved) {
        return Status_t::NotFound;
    }
    if (std::max(range.a, range.b) == gcUnresolved) {
        // A node at point 5 gives 4 to 6, and one at point 0, with nothing before it, 0 to 1.
        range.a = known - (known != 0);
        range.b = known + 1;
    }
    return Status_t::Ok;
}

// Writes the points into the configuration's own list, so a segment that was resolved isn't looked
// up again. After a failure it stays unresolved and is tried anew the next time.
Status_t Resolve(RTE_wa_type& wa, const MDB_rte_nod_wa_type& map, Segment_t& segment) {
    if (segment.point_a != gcUnresolved && segment.point_b != gcUnresolved) {
        return Status_t::Ok;
    }
    PointRange_t range;
    UNT_TRY(get_node_indices(wa, map, segment.link_id, segment.node_a, segment.node_b, range));
    MDB_adj_node_info_type next;
    // On a ring the last node is found at point 0, so a closing stretch that begins at 7 would
    // read as 7 to 0 and cover all that comes before it. If node_b proves to be the next node
    // along the link, b is moved to the end instead. Neighbouring points are left as they are.
    if (segment.length != 0 && std::abs(range.a - range.b) != 1 &&
        rte_get_node_adjacency_along_link_ex(&wa, map, segment.node_a, segment.link_id, true,
                                             next) == Status_t::Ok &&
        next.node == segment.node_b) {
        range.MakeAscending();
    }
    segment.point_a = range.a;
    segment.point_b = range.b;
    return Status_t::Ok;
}

std::optional<PointRange_t> RangeOf(RTE_wa_type& wa, const MDB_rte_nod_wa_type& map,
                                    const LinkStep_t& step) {
    const std::uint32_t here = step.node.node_id, there = step.adj.node;
    // The nodes are put in the order of the link, not of travel, which is what lets
    // MakeAscending() assume that b lies farther on.
    const bool isAlong = step.adj.Direction();
    PointRange_t range;
    if (get_node_indices(wa, map, step.adj.link_id, isAlong ? here : there, isAlong ? there : here,
                         range) != Status_t::Ok) {
        return std::nullopt;
    }
    range.MakeAscending();
    return range;
}

std::uint32_t SegmentCost(RTE_wa_type& wa, const MDB_rte_nod_wa_type& map, const LinkStep_t& step) {
    std::optional<PointRange_t> travelled;
    for (Segment_t& segment : std::span(wa.cfg->avoid_segs, wa.cfg->avoid_seg_count)) {
        if (segment.link_id != step.adj.link_id || segment.map_id != map.map_id ||
            Resolve(wa, map, segment) != Status_t::Ok) {
            continue;
        }
        // Looked up only once a segment on this very link turns up, because it reads the link's
        // data, and then kept for the segments after it.
        travelled = travelled ? travelled : RangeOf(wa, map, step);
        if (travelled && travelled->Overlaps({segment.point_a, segment.point_b})) {
            // The first segment that overlaps decides; the costs of further ones aren't added.
            return static_cast<std::uint32_t>(segment.cost);
        }
    }
    return 0;
}

// Areas

bool IsInside(const MDB_bbox_type& box, const scposn_type& position) {
    return box.south <= position.lat && position.lat <= box.north && box.SpansLon(position.lon);
}

// With both ends outside, a line that passes through the box must cut one of its four sides.
bool does_seg_cross_box(const scposn_type& a, const scposn_type& b, const MDB_bbox_type& box) {
    const scposn_type northWest{box.north, box.west}, southEast{box.south, box.east};
    return IsInside(box, a) || IsInside(box, b) ||
           mdb_line_segment_intersect(a, b, northWest, box.NE()) ||
           mdb_line_segment_intersect(a, b, box.NE(), southEast) ||
           mdb_line_segment_intersect(a, b, southEast, box.SW()) ||
           mdb_line_segment_intersect(a, b, box.SW(), northWest);
}

MDB_bbox_type WithMargin(const MDB_bbox_type& box) {
    // A box that is nearly as wide as the globe isn't widened, or its edges would pass each other
    // and leave a narrow one.
    const std::int32_t sideways = box.Width() < gcNone - 2 * gcShapeMargin ? gcShapeMargin : 0;
    return {box.north + gcShapeMargin, box.east + sideways, box.south - gcShapeMargin,
            box.west - sideways};
}

// Whether the link may pass through the box. A winding one goes far off the straight line.
bool IsNear(const LinkStep_t& step, const MDB_bbox_type& box) {
    // Both factors are raised by one, so the link is taken as longer than it is. Letting a link
    // through needlessly costs only a look at its real shape, but one that is missed here isn't
    // looked at again.
    const std::int32_t longest = (step.adj.length_m + 1) * (gcSemicirclesPerMetre + 1);
    return does_seg_cross_box(step.node.posn, step.far_end, WithMargin(box)) ||
           MDB_bbxs_ovrlp(MDB_calc_rough_bbox(step.node.posn, step.far_end, longest), box);
}

// NotFound when it does not.
Status_t FindShapeInBox(RTE_wa_type& wa, const MDB_lnk_dscrptr_type& way,
                        const MDB_bbox_type& box) {
    // Takes neighbouring points of the shape in pairs, as a segment can cross the box with none of
    // its points inside.
    const auto crosses = [&](const auto& a, const auto& b) {
        return does_seg_cross_box(a, b, box);
    };
    MDB_uline_type line;
    MDB_netline_ws_type walk;
    Status_t status = MDB_get_1st_net_line(*wa.shapes_wa, line, gcShapeMode, way, walk);
    // Stops with Ok at the first line that meets the box; otherwise the answer is how the walk
    // ended.
    while (status == Status_t::Ok &&
           std::ranges::adjacent_find(line.shape.points, crosses) == line.shape.points.end()) {
        status = MDB_get_nxt_net_line(*wa.shapes_wa, line, gcShapeMode, way, walk);
    }
    return status;
}

Status_t FindShapeInBox(RTE_wa_type& wa, const MDB_rte_nod_wa_type& map, const LinkStep_t& step,
                        const MDB_bbox_type& box) {
    MDB_uline_type line;
    MDB_sublink_type sublink;
    // An error here becomes Failure, because NotFound would say that the link misses the box.
    if (OpenShapes(wa, map) != Status_t::Ok ||
        MDB_get_sublink_nodes(*wa.shapes_wa, line, gcShapeMode, step.adj.link_id,
                              {step.node.posn, step.far_end}, {step.node.node_id, step.adj.node},
                              sublink) != Status_t::Ok) {
        return Status_t::Failure;
    }
    return FindShapeInBox(wa,
                          {.start_posn = step.node.posn,
                           .end_posn = step.far_end,
                           .lnk_id = step.adj.link_id,
                           .sublink = &sublink},
                          box);
}

bool adj_intersects_avoid_area_list(RTE_wa_type& wa, const MDB_rte_nod_wa_type& map,
                                    const LinkStep_t& step, std::span<const MDB_bbox_type> areas) {
    return std::ranges::any_of(areas, [&](const MDB_bbox_type& area) {
        // The cheap tests come first. Anything but NotFound counts as a hit, so a link near the
        // area whose shape can't be read is taken to pass through it.
        return IsInside(area, step.node.posn) || IsInside(area, step.far_end) ||
               (step.adj.HasLink() && IsNear(step, area) &&
                FindShapeInBox(wa, map, step, area) != Status_t::NotFound);
    });
}

std::uint32_t AreaCost(RTE_wa_type& wa, const MDB_rte_nod_wa_type& map, const LinkStep_t& step) {
    const MDB_rte_cfg_type& cfg = *wa.cfg;
    // Forbidden areas go first, as they outrank a mere cost. That cost counts once, however many
    // areas the link meets.
    if (adj_intersects_avoid_area_list(wa, map, step, {cfg.forbid_areas, cfg.forbid_area_count})) {
        return gcForbidden;
    }
    return adj_intersects_avoid_area_list(wa, map, step, {cfg.avoid_areas, cfg.avoid_area_count})
               ? static_cast<std::uint32_t>(cfg.avoid_area_cost)
               : 0;
}

// Such an area can't be avoided: a way round would begin or end in it too.
bool HoldsGoal(const RTE_wa_type& wa, const MDB_bbox_type& area) {
    return IsInside(area, wa.bwd.target_goal->posn) || IsInside(area, wa.fwd.target_goal->posn);
}

// On the way along a goal's link between the goal and another place on it.
bool IsAreaAtGoal(RTE_wa_type& wa, const MDB_rte_nod_wa_type& map, const MDB_rte_goal_type& goal,
                  const scposn_type& place, std::span<const MDB_bbox_type> areas) {
    const MDB_rte_node_info_type noNode{.node_id = gcNone, .posn = goal.posn};
    const MDB_adj_node_info_type way{.node = gcNone, .link_id = goal.net_ofs};
    return std::ranges::any_of(areas, [&](const MDB_bbox_type& area) {
        // Only Ok counts here, so a shape that can't be read bars nothing at a goal.
        return !HoldsGoal(wa, area) &&
               FindShapeInBox(wa, map, {noNode, way, place}, area) == Status_t::Ok;
    });
}

// All round a road that begins and ends at that place.
bool IsAreaOnLoop(RTE_wa_type& wa, const MDB_rte_nod_wa_type& map, std::uint32_t link,
                  const scposn_type& place, const MDB_bbox_type& area) {
    MDB_uline_type line;
    MDB_sublink_type whole;
    // Start and end are the same place, which could as well mean no way at all, so the flags ask
    // for the whole link.
    return OpenShapes(wa, map) == Status_t::Ok &&
           MDB_get_sublink(*wa.shapes_wa, line, gcShapeMode, link, {place, place},
                           sublink_flag::gcWholeLink | sublink_flag::gcForwards,
                           whole) == Status_t::Ok &&
           FindShapeInBox(
               wa, {.start_posn = place, .end_posn = place, .lnk_id = link, .sublink = &whole},
               area) == Status_t::Ok;
}

// The caller's cost

// Where time or fuel counts, a hook for speeds takes its place.
bool AsksForDynamicCost(const RTE_wa_type& wa) {
    return wa.cost_hooks.dynamic_cost && wa.cfg->dyn_cost_on &&
           (wa.cfg->cost_type == CostType_t::Distance || !wa.cost_hooks.dynamic_speed);
}

std::uint32_t DynamicCost(RTE_wa_type& wa, const MDB_rte_nod_wa_type& map, const LinkStep_t& step) {
    const MDB_rte_cfg_type& cfg = *wa.cfg;
    const std::uint16_t classSpeed = wa.class_speeds.dmps[step.adj.SpeedPair().speed_class];
    MDB_dyn_cost_data_type data = DescribeStep(wa, map, step, classSpeed);
    // RangeOf() answers in the link's direction and the data are in that of travel, so against the
    // link the two points change places. Without a link or a known range they stay as
    // DescribeStep() left them.
    if (const auto points = step.adj.HasLink() ? RangeOf(wa, map, step) : std::nullopt) {
        data.from_point = step.adj.Direction() ? points->a : points->b;
        data.to_point = step.adj.Direction() ? points->b : points->a;
    }
    const std::int32_t answer = wa.cost_hooks.dynamic_cost(data);
    // For gcForbiddenSigned the configured default stands in, and that may itself forbid. Such an
    // answer has to be returned before the division below, which would make an ordinary cost of
    // it.
    const auto seconds =
        static_cast<std::uint32_t>(answer == gcForbiddenSigned ? cfg.dyn_cost_default : answer);
    if (seconds == gcForbidden || cfg.cost_type != CostType_t::Distance) {
        return seconds;
    }
    // An eighth, rounded up: 1 gives 1, 9 gives 2.
    return LimitedCost((std::uint64_t{seconds} + 7) / 8);
}

// Changes seconds into the unit of the route's cost: the fuel used in that time at the rate for a
// default speed pair, or the distance covered in it at `heur_speed`.
std::uint32_t CostOfStandstill(const RTE_wa_type& wa, std::uint64_t seconds) {
    switch (wa.cfg->cost_type) {
        case CostType_t::Fuel:
            return LimitedCost(seconds * RTE_fuel_get_consumption_rate(wa, SpeedPair_t{}));
        case CostType_t::Distance:
            return LimitedCost(seconds * wa.cfg->heur_speed);
        default:
            return LimitedCost(seconds);
    }
}

}  // namespace

std::uint32_t rte_get_avoid_list_and_dynamic_cost(RTE_wa_type& wa, const MDB_rte_nod_wa_type& map,
                                                  const LinkStep_t& step) {
    // Added in 64 bits, so that two large costs can't wrap round to a small one.
    std::uint64_t seconds = std::uint64_t{SegmentCost(wa, map, step)} + AreaCost(wa, map, step);
    if (seconds >= gcForbidden) {
        return gcForbidden;
    }
    if (AsksForDynamicCost(wa)) {
        const std::uint32_t dynamic = DynamicCost(wa, map, step);
        if (dynamic == gcForbidden) {
            return gcForbidden;
        }
        seconds += dynamic;
    }
    return seconds != 0 ? CostOfStandstill(wa, LimitedCost(seconds)) : 0;
}

std::uint32_t AreaCostAtGoal(RTE_wa_type& wa, const MDB_rte_nod_wa_type& map,
                             const MDB_rte_goal_type& goal, const scposn_type& place) {
    const MDB_rte_cfg_type& cfg = *wa.cfg;
    // At a goal even a forbidden area has only a price, gcPriceOfArea, so the goal can still be
    // reached or left through it.
    if (IsAreaAtGoal(wa, map, goal, place, {cfg.forbid_areas, cfg.forbid_area_count})) {
        return CostOfStandstill(wa, gcPriceOfArea);
    }
    if (!IsAreaAtGoal(wa, map, goal, place, {cfg.avoid_areas, cfg.avoid_area_count})) {
        return 0;
    }
    // An avoided area that forbids is priced in the same way; IsBarredByArea() is what reports it
    // as a bar.
    const bool isForbidden = cfg.avoid_area_cost == gcForbiddenSigned;
    return CostOfStandstill(
        wa, isForbidden ? gcPriceOfArea : static_cast<std::uint32_t>(cfg.avoid_area_cost));
}

bool IsBarredByArea(RTE_wa_type& wa, const MDB_rte_nod_wa_type& map, const MDB_rte_goal_type& goal,
                    const scposn_type& place) {
    const MDB_rte_cfg_type& cfg = *wa.cfg;
    return cfg.avoid_area_cost == gcForbiddenSigned &&
           IsAreaAtGoal(wa, map, goal, place, {cfg.avoid_areas, cfg.avoid_area_count});
}

bool IsAreaBetweenGoals(RTE_wa_type& wa) {
    // Each search has the far end as its target, so the start is the backward one's and the
    // destination the forward one's.
    const MDB_rte_goal_type &start = *wa.bwd.target_goal, &destination = *wa.fwd.target_goal;
    if (wa.cfg->avoid_area_count == 0 || wa.fwd.target_map_index != wa.bwd.target_map_index ||
        !AreOnOnePiece(start, destination)) {
        return false;
    }
    const MDB_rte_nod_wa_type* const map = RTE_get_map(wa, wa.fwd.target_map_index);
    return map != nullptr && IsBarredByArea(wa, *map, start, destination.posn);
}

Status_t KeepOffAreaOnLoop(RTE_wa_type& wa, const RTE_srch_wa_type& search) {
    const MDB_rte_cfg_type& cfg = *wa.cfg;
    MDB_rte_goal_type& goal = *search.target_goal;
    // Concerns only a goal on a road that leaves a node and returns to it, with both directions
    // still open; otherwise there is no choice to make.
    if (cfg.avoid_area_count == 0 || cfg.avoid_area_cost != gcForbiddenSigned ||
        goal.node_a != goal.node_b || !goal.MayUse(true) || !goal.MayUse(false)) {
        return Status_t::Ok;
    }
    const std::uint32_t node =
        NodeId(search.target_map_index, wa.IndexOf(goal.node_a), cfg.node_id_bits);
    scposn_type junction;
    MDB_rte_nod_wa_type* map = nullptr;
    UNT_TRY(ReadPosition(wa, node, junction));
    UNT_TRY(GetMapOf(wa, node, map));
    bool isBarredToA = false, isBarredToB = false;
    for (const MDB_bbox_type& area : std::span(cfg.avoid_areas, cfg.avoid_area_count)) {
        // By its position, the junction is found at the road's end.
        if (IsAreaAtGoal(wa, *map, goal, junction, {&area, 1})) {
            isBarredToB = true;
        } else if (!HoldsGoal(wa, area)) {
            // The stretch from the goal to B wasn't found to meet this area, so if it is anywhere
            // on the loop, it lies towards A.
            isBarredToA |= IsAreaOnLoop(wa, *map, goal.net_ofs, junction, area);
        }
    }
    // With both ways barred the flags stay, since closing both would leave the goal with no way at
    // all; with one barred, just that one is closed.
    if (isBarredToA != isBarredToB) {
        goal.goal_flags &= ~(isBarredToA ? goal_flag::gcTowardsA : goal_flag::gcTowardsB);
    }
    return Status_t::Ok;
}

MDB_dyn_cost_data_type DescribeStep(const RTE_wa_type& wa, const MDB_rte_nod_wa_type& map,
                                    const LinkStep_t& step, std::uint16_t speed) {
    MDB_dyn_cost_data_type data{.context = wa.cost_hooks.context,
                                .map = &map,
                                .speed_class = step.adj.SpeedPair().speed_class,
                                .forward = step.IsForward(),
                                .pedestrian = !wa.cfg->dyn_cost_ped,
                                .link_id = step.adj.link_id,
                                .seconds = SecondsFor(wa, step.adj.length_m, speed),
                                .from_node = step.node.node_id,
                                .to_node = step.adj.node,
                                .from_posn = step.node.posn,
                                .to_posn = step.far_end,
                                .depart_date = wa.cfg->depart_date,
                                .depart_time = wa.cfg->depart_time,
                                .cos_lat = wa.pos_factor.cos_lat,
                                .line = wa.line_buffer,
                                .map_wa = wa.shapes_wa,
                                .length_m = step.adj.length_m,
                                .speed = speed};
    // Reads `from_posn`, so the fields above must be filled in first.
    rte_set_dyn_cost_data_adjacency_distance_eta(wa, data);
    return data;
}

void rte_set_dyn_cost_data_adjacency_distance_eta(const RTE_wa_type& wa,
                                                  MDB_dyn_cost_data_type& data) {
    const MDB_rte_cfg_type& cfg = *wa.cfg;
    // In a straight line from the start, not along the path, so the arrival time is a rough
    // estimate too.
    data.distance_m = MetresBetween(wa, wa.start_pos, data.from_posn);
    data.has_eta = cfg.depart_date != nullptr && cfg.depart_time != nullptr;
    if (data.has_eta) {
        const TimeWindow_t window =
            rte_calculate_time_estimate_window(EstimatedSeconds(wa, data.distance_m));
        // A window with lower 600 and length 300 gives the departure + 600 as `eta` and 300 as
        // `eta_window`.
        data.eta = mdb_cnvt_date_to_internal(*cfg.depart_date) +
                   utl_cnvt_time_type(*cfg.depart_time) + window.lower;
        data.eta_window = window.length;
    }
}

std::uint32_t rte_get_trk_cost(const RTE_wa_type& wa, const scposn_type& position) {
    const MDB_rte_cfg_type& cfg = *wa.cfg;
    if (cfg.trk_begin == nullptr || cfg.trk_end == nullptr || cfg.trk_end <= cfg.trk_begin) {
        return 0;
    }
    std::uint32_t least = gcNone;
    // The first round measures from the first point to itself, so a track of one point works too.
    const scposn_type* previous = cfg.trk_begin;
    for (const scposn_type& point : std::span(cfg.trk_begin, cfg.trk_end)) {
        scposn_type nearest{};
        least = std::min(
            least, mdb_nearest_segpnt(*previous, point, position, nearest, wa.pos_factor.cos_lat));
        previous = &point;
    }
    return MetresOf(least);
}

std::uint32_t rte_get_multimodal_avoid_cost(std::span<const Segment_t> avoided, std::uint32_t node,
                                            const _RTE_multimodal_adj_type& adj) {
    // The order of the nodes counts: a segment from one node to another doesn't match a move the
    // opposite way. The first match decides.
    const auto found = std::ranges::find_if(avoided, [&](const Segment_t& segment) {
        return segment.link_id == adj.link && segment.node_a == node &&
               segment.node_b == adj.target;
    });
    return found != avoided.end() ? static_cast<std::uint32_t>(found->cost) : 0;
}

}  // namespace unt
