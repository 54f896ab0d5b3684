/*
 * Gets a request ready for the search: gathers the maps near its points, snaps the ends and the
 * via points to roads, and keeps a base map open if there is one. mdb_init_route_search() runs the
 * steps of Preparing_t in a fixed order, as each builds on what the former left in the request and
 * in `maps`. One work area serves all the snapping and then holds the base map. TakeRoom() merely
 * counts bytes against the caller's buffer, while the vectors take their memory from the heap.
 */
#include "RTE/calculation/preparation.h"

#include <algorithm>
#include <limits>
#include <optional>

#include "RTE/snapping/fuzzy_regions.h"
#include "RTE/snapping/snapping.h"
#include "UNT/nearest/areas.h"
#include "UNT/nearest/road_rules.h"
#include "UNT/tile/regions/walk.h"

namespace unt {
namespace {

using Request_t = MDB_rte_srch_wa_type;
using MapInfo_t = MDB_rte_map_info_type;

// By so much must a road be nearer to win over one of a better map: 300 m in a base map, and 500 m
// in another series.
constexpr std::uint64_t gcBaseMapMargin = 32100;
// Both margins reckon with 107 semicircles a metre. They have 64 bits, so that adding one to a
// 32-bit distance can't overflow.
constexpr std::uint64_t gcOtherSeriesMargin = 53500;

MDB_bbox_type BoxAround(const scposn_type& centre, std::uint64_t semicircles) {
    // Keeps the radius within what a signed 32-bit number holds, however large the caller's
    // distance is.
    constexpr std::uint64_t cLargest = std::numeric_limits<std::int32_t>::max();
    return MDB_calc_bbox_around_position(centre, std::min(semicircles, cLargest));
}

MDB_bbox_type SearchBoxOf(const Request_t& request, const scposn_type& position) {
    return BoxAround(position, std::uint64_t{request.start_info.max_dist} * gcSemicirclesPerMetre);
}

MDB_bbox_type SearchBoxOf(const Request_t& request, const Via_t& via) {
    // A region's radius is in semicircles already, and a negative one counts as 0. Any other via
    // point gets the search distance of the start, which is in metres.
    return via.IsRegion() ? BoxAround(via.posn, std::max(via.radius, 0))
                          : SearchBoxOf(request, via.posn);
}

// How each kind of point is snapped

MDB_rte_start_info_type ForVehicle(const Request_t& request, MDB_rte_start_info_type point) {
    point.rte_cfg = request.cfg;
    point.road_only = request.cfg->vehicle_type != vehicle::gcPedestrian;
    point.check_access = HasMotor(request.cfg->vehicle_type);
    return point;
}

// The hints in `start_info` aren't copied, as they concern the start alone. `trip_start` points
// into the request, which therefore has to outlive the point.
MDB_rte_start_info_type LaterPoint(const Request_t& request, const scposn_type& position) {
    return ForVehicle(request, {.posn = position,
                                .max_dist = request.start_info.max_dist,
                                .side_value = request.start_info.side_value,
                                .trip_start = &request.start_info.posn});
}

MDB_rte_start_info_type Destination(const Request_t& request) {
    MDB_rte_start_info_type point = LaterPoint(request, request.goal_posn);
    point.pref_label = request.goal_param;
    point.heading = request.goal_side_set ? request.goal_side : 0;
    point.use_heading = request.goal_side_set;
    point.node_ref = request.goal_snap_data.node_ref;
    point.street_name = request.goal_snap_data.street_name;
    point.dest_type = request.goal_snap_flag;
    point.link_ref = request.goal_node_hint;
    return point;
}

// Finds the best road for one point among several maps.
class Snapping_t {
public:
    // `startFamily` is that of the start's map, and none for the start itself.
    Snapping_t(const Request_t& request, MDB_work_area_type& tile, MDB_rte_start_info_type point,
               std::optional<std::uint16_t> startFamily)
        : mRequest(request),
          mTile(tile),
          mPoint(std::move(point)),
          mStartFamily(startFamily),
          mBox(SearchBoxOf(request, mPoint.posn)) {}

    // Sorts the maps. `routingMap`, which may be null, is opened on the one that is chosen.
    std::optional<SnappedPoint_t> Run(std::span<MapInfo_t> maps, MDB_rte_nod_wa_type* routingMap);

private:
    struct Best_t : SnappedPoint_t {
        MDB_map_info_tag_type map;
        bool is_inside = false;  // the point lies in that map
    };

    void Sort(std::span<MapInfo_t> maps) const;
    bool IsWorthTrying(const MapInfo_t& map) const;
    MDB_rte_start_info_type PointWithHintsFor(const MapInfo_t& map) const;
    bool IsBetter(const MapInfo_t& map, std::uint32_t distance) const;
    void Accept(const MapInfo_t& map, const SnappedPoint_t& snapped);

    const Request_t& mRequest;
    MDB_work_area_type& mTile;
    // A working copy: Run() widens its `max_dist` and Accept() narrows it.
    MDB_rte_start_info_type mPoint;
    std::optional<std::uint16_t> mStartFamily;
    // Has to be declared after `mPoint`, from whose position the constructor works it out.
    MDB_bbox_type mBox;
    MDB_uline_type mLine;
    std::optional<Best_t> mBest;
    // Stays true when a nearer road of another map replaces the best one, unlike `is_inside`,
    // which describes the current best alone.
    bool mWasInDetailedMap = false;
};

// Takes the maps in order of preference and keeps the best road so far. An accepted road narrows
// the search for the maps after it, and IsBetter() may ask a later map for more than a slightly
// nearer road, so the order of the maps influences the choice.
std::optional<SnappedPoint_t> Snapping_t::Run(std::span<MapInfo_t> maps,
                                              MDB_rte_nod_wa_type* routingMap) {
    Sort(maps);
    for (const MapInfo_t& map : maps) {
        if (!IsWorthTrying(map)) {
            continue;
        }
        // Its few roads lie far apart.
        if (!mBest && map.is_base_map) {
            // Happens again at each further base map while nothing is found: 100 m become 200 and
            // then 400. `mBox` keeps its size, so this brings in no further maps.
            mPoint.max_dist = LimitedCost(std::uint64_t{mPoint.max_dist} * 2);
        }
        const MDB_rte_start_info_type point = PointWithHintsFor(map);
        MDB_nrst_linfo_type nearest;
        MDB_rte_goal_type goal;
        if (OpenRoadsOf(map, mTile) != Status_t::Ok ||
            MDB_get_nrst_nodes(mTile, point, mLine, shape_mode::gcAllPoints, nearest, goal) !=
                Status_t::Ok) {
            // A map that can't be opened or has no road in reach doesn't end the search.
            continue;
        }
        // A hint that survived PointWithHintsFor() belongs to this very map. Its road is taken
        // without comparing distances, and the loop ends below so that no later map can replace
        // it.
        const bool wasHinted = point.given_linfo != nullptr || point.link_ref != nullptr;
        if (!wasHinted && !IsBetter(map, nearest.dist)) {
            continue;
        }
        Accept(map, {goal, nearest.dist});
        // Opened again at each better road, so that at the end it shows the map of the best one.
        // If that fails, there is no result, even though a road was found.
        if (routingMap != nullptr) {
            if (MDB_open_rte_nod_work_area(mTile, *routingMap, true) != Status_t::Ok) {
                return std::nullopt;
            }
            routingMap->series_id = map.info.map_kind;
        }
        if (wasHinted) {
            break;
        }
    }
    // Converts to the base type, which leaves out the map and `is_inside`.
    return mBest;
}

// Lends the maps pointers to this object's position and family for the time of the sort. They are
// taken back afterwards, because the maps outlive this object.
void Snapping_t::Sort(std::span<MapInfo_t> maps) const {
    const auto pointAll = [&](const scposn_type* point, const std::uint16_t* family) {
        for (MapInfo_t& map : maps) {
            map.sort_point = point;
            map.preferred_family = family;
        }
    };
    pointAll(&mPoint.posn, mStartFamily ? &*mStartFamily : nullptr);
    // Stable, so that maps which cmp_maps() doesn't tell apart stay as they were offered.
    std::ranges::stable_sort(maps, cmp_maps);
    pointAll(nullptr, nullptr);
}

bool Snapping_t::IsWorthTrying(const MapInfo_t& map) const {
    if (!MDB_bbxs_ovrlp(map.info.bbox, mBox)) {
        return false;
    }
    // Without a result any map that meets the box is worth a try.
    if (!mBest) {
        return true;
    }
    // No road is nearer than 0, so a best distance within the margin can't be beaten by it. At
    // 32100 or less no base map is opened, which saves work without changing what IsBetter() would
    // decide.
    const bool isOtherSeries = mBest->is_inside && !AreOfOneSeries(map.info, mBest->map);
    return !(map.is_base_map && mBest->distance <= gcBaseMapMargin) &&
           !(isOtherSeries && mBest->distance <= gcOtherSeriesMargin);
}

// A hint names a line or a link of one map, and means nothing in any other.
MDB_rte_start_info_type Snapping_t::PointWithHintsFor(const MapInfo_t& map) const {
    MDB_rte_start_info_type point = mPoint;
    // Looks at `given_linfo` before it may be cleared below, so a given line rules out the link in
    // each map. With both hints and a line of map 5, map 5 gets the line and map 6 gets neither.
    if (point.given_linfo != nullptr ||
        (point.link_ref != nullptr && point.link_ref->map_id != map.info.map_id)) {
        point.link_ref = nullptr;
    }
    if (mRequest.start_hint_map_id != map.info.map_id) {
        point.given_linfo = nullptr;
    }
    return point;
}

bool Snapping_t::IsBetter(const MapInfo_t& map, std::uint32_t distance) const {
    if (!mBest) {
        return true;
    }
    if (map.is_base_map) {
        // With a best distance of 50000, a base map's road at 17000 wins, as 49100 is less, and
        // one at 18000 doesn't. Where the point lies inside the best map, or was inside an
        // accepted detailed one, no base map wins.
        return distance + gcBaseMapMargin < mBest->distance && !mBest->is_inside &&
               !mWasInDetailedMap;
    }
    if (mBest->is_inside && !AreOfOneSeries(map.info, mBest->map)) {
        // The map around the point also keeps its road if it is of the start's family, so that
        // both ends tend to stay in one family. For the start itself `mStartFamily` is empty and
        // unequal to any family, which leaves the margin to decide.
        return distance + gcOtherSeriesMargin < mBest->distance &&
               mStartFamily != mBest->map.map_family;
    }
    // At equal distances the earlier map stays, which is the preferred one.
    return distance < mBest->distance;
}

// From now on only nearer roads are of interest.
void Snapping_t::Accept(const MapInfo_t& map, const SnappedPoint_t& snapped) {
    // The box alone doesn't tell for a clipped tile, so its polygon is asked as well. This needs
    // `mTile` to be still open on `map`.
    const bool isInside =
        MDB_pnt_in_bbx(map.info.bbox, mPoint.posn) &&
        (!IsClipped(mTile) || MDB_get_nrst_clip_poly(mTile, mPoint.posn, mLine.shape,
                                                     shape_mode::gcAllPoints) == Status_t::Ok);
    mBest = Best_t{snapped, map.info, isInside};
    mWasInDetailedMap |= isInside && !map.is_base_map;
    mBox = BoxAround(mPoint.posn, snapped.distance);
    // The division rounds down, so 1 is added to keep the radius from falling short of the road
    // just found. At 107 semicircles a metre, 1000 gives 9 and so 10 m.
    mPoint.max_dist = snapped.distance / gcSemicirclesPerMetre + 1;
}

// The steps of mdb_init_route_search().
struct Preparing_t {
    Status_t mdb_get_routable_intersecting_maps(std::span<const Via_t> vias,
                                                const MapPreference_t& isPreferred);
    RouteCode_t SnapEnds();
    RouteCode_t PlaceVia(Via_t& via);
    RouteCode_t PlaceRegion(Via_t& via);
    RouteCode_t SnapVia(Via_t& via);
    void KeepBaseMap();
    bool AreEndsConnected();
    bool IsInBaseMap(const MDB_rte_goal_type& goal) const {
        const MapInfo_t* const map = FindMap(maps, goal.map_id);
        return map != nullptr && map->is_base_map;
    }

    // The first three are given by the caller and the others are worked out from them, so these
    // have to stay in front.
    Request_t& request;
    Preparation_t& result;
    std::span<std::byte> room;
    MDB_work_area_type& tile = result.base_map;  // serves for all maps until that is known
    MDB_bbox_type start_box = SearchBoxOf(request, request.start_info.posn);
    MDB_bbox_type goal_box = SearchBoxOf(request, request.goal_posn);
    CandidateMaps_t maps{};
};

// All maps are counted, also those that a route only passes through.
Status_t Preparing_t::mdb_get_routable_intersecting_maps(std::span<const Via_t> vias,
                                                         const MapPreference_t& isPreferred) {
    MDB_rte_cfg_type& cfg = *request.cfg;
    // Counts up from 0 while the maps are offered. ForEachRoutableMap() limits the sum once the
    // enumeration is over.
    cfg.map_cache_max = 0;
    cfg.mixed_series = false;
    std::vector<MDB_bbox_type> boxes = {start_box, goal_box};
    for (const Via_t& via : vias) {
        boxes.push_back(SearchBoxOf(request, via));
    }
    if (!TakeRoom(room, vias.size() * sizeof(MDB_bbox_type))) {
        return Status_t::Full;
    }
    std::optional<MDB_map_info_tag_type> firstDetailed;
    return ForEachRoutableMap(request, start_box, goal_box, [&](MapInfo_t& map) {
        // A map that is already kept is neither counted nor added a second time.
        if (FindMap(maps, map.info.map_id) != nullptr) {
            return Status_t::Ok;
        }
        // Stops at 65535 instead of starting again from 0.
        cfg.map_cache_max += cfg.map_cache_max < std::numeric_limits<std::uint16_t>::max();
        if (!map.is_base_map) {
            // The first detailed map is the measure for the later ones, and a single one of
            // another series sets the flag for good.
            firstDetailed = firstDetailed.value_or(map.info);
            cfg.mixed_series |= !AreOfOneSeries(map.info, *firstDetailed);
        }
        // Maps away from the points are counted but not kept, since nothing is snapped in them.
        if (std::ranges::any_of(boxes, [&](auto& b) { return MDB_bbxs_ovrlp(map.info.bbox, b); })) {
            if (!TakeRoom(room, sizeof map)) {
                return Status_t::Full;
            }
            // `isPreferred` may be empty, and then no map is preferred.
            map.caller_preferred = isPreferred && isPreferred(map);
            maps.push_back(std::move(map));
        }
        return Status_t::Ok;
    });
}

RouteCode_t Preparing_t::SnapEnds() {
    // Run() also opens the start's map in `start_nod_wa`, whose family the destination and the via
    // points then use.
    const auto start = Snapping_t(request, tile, ForVehicle(request, request.start_info), {})
                           .Run(maps, &request.start_nod_wa);
    if (!start) {
        return RouteCode_t::NoRoadAtStart;
    }
    request.start_goal = start->goal;
    request.start_snap_dist = start->distance;

    const auto goal =
        Snapping_t(request, tile, Destination(request), request.start_nod_wa.family_id)
            .Run(maps, &request.goal_nod_wa);
    if (!goal) {
        return RouteCode_t::NoRoadAtDestination;
    }
    request.goal_goal = goal->goal;
    request.goal_snap_dist = goal->distance;
    // The flag in the map of either end is enough.
    result.no_base_fallback = request.start_nod_wa.nod_wa.HasFlag(graph_flag::gcNoThroughZones) ||
                              request.goal_nod_wa.nod_wa.HasFlag(graph_flag::gcNoThroughZones);
    return RouteCode_t::Ok;
}

RouteCode_t Preparing_t::PlaceVia(Via_t& via) {
    return via.IsRegion() ? PlaceRegion(via) : SnapVia(via);
}

RouteCode_t Preparing_t::PlaceRegion(Via_t& via) {
    via.bbox = MDB_calc_bbox_around_position(via.posn, via.radius);
    MDB_uline_type line;
    bool hasRoads = false;
    const MDB_rte_cfg_type& cfg = *request.cfg;
    // Base maps count for a region only if one of the ends was snapped in one, so both ends have
    // to be snapped before this.
    const bool skipBase = !IsInBaseMap(request.start_goal) && !IsInBaseMap(request.goal_goal);
    const Status_t status =
        mdb_does_fuzzy_region_contain_roads(maps, cfg, skipBase, line, via, hasRoads);
    // A failure to read goes before the lack of roads, so that it isn't reported as NoRoadAtVia.
    if (status != Status_t::Ok || !hasRoads) {
        return status != Status_t::Ok ? CodeOf(status) : RouteCode_t::NoRoadAtVia;
    }
    return CodeOf(mdb_est_max_rte_lvl_in_fuzzy_region(maps, cfg, skipBase, line, via, via.level));
}

RouteCode_t Preparing_t::SnapVia(Via_t& via) {
    constexpr std::int32_t cJunctionRadius = 4 * gcSemicirclesPerMetre;

    via.bbox = MDB_calc_bbox_around_position(via.posn, 0);
    const auto snapped =
        Snapping_t(request, tile, LaterPoint(request, via.posn), request.start_nod_wa.family_id)
            .Run(maps, nullptr);
    // A road without a node at either end is of no use as a via point.
    if (!snapped || (snapped->goal.node_a == gcNone && snapped->goal.node_b == gcNone)) {
        return RouteCode_t::NoRoadAtVia;
    }
    const MDB_rte_goal_type& goal = snapped->goal;
    // At a junction each of its roads will do.
    if (goal.node_a == gcNone || goal.node_b == gcNone) {
        // With one node alone the point becomes a region of 4 m around the place where it was
        // snapped. PlaceRegion() then replaces the box set above.
        via.posn = goal.posn;
        via.radius = cJunctionRadius;
        return PlaceRegion(via);
    }
    via.node_a = goal.node_a;
    via.node_b = goal.node_b;
    via.map_id = goal.map_id;
    via.link_id = goal.net_ofs;
    via.level = goal.Level();
    return RouteCode_t::Ok;
}

void Preparing_t::KeepBaseMap() {
    const auto isSmaller = [](const MDB_bbox_type& a, const MDB_bbox_type& b) {
        // Subtracts in 64 bits, as the span between two signed 32-bit latitudes may not fit in 32.
        // A box is smaller only if it is so in both directions.
        return std::int64_t{a.north} - a.south < std::int64_t{b.north} - b.south &&
               a.Width() < b.Width();
    };
    const MapInfo_t* kept = nullptr;
    for (const MapInfo_t& map : maps) {
        // The first base map is kept until a later one is smaller or is the one in which the start
        // was snapped.
        if (map.is_base_map && (kept == nullptr || isSmaller(map.info.bbox, kept->info.bbox) ||
                                map.info.map_id == request.start_goal.map_id)) {
            kept = &map;
        }
    }
    if (kept != nullptr && OpenRoadsOf(*kept, tile) == Status_t::Ok) {
        result.base_map_info = *kept;
    } else {
        // The tile may still show the last map that was tried for snapping, so it is closed.
        MDB_destroy_work_area(tile);
    }
}

// Whether a chain of detailed maps, each touching the next, leads from the start's to the
// destination's.
bool Preparing_t::AreEndsConnected() {
    const MDB_rte_nod_wa_type& start = request.start_nod_wa;
    const MDB_rte_nod_wa_type& goal = request.goal_nod_wa;
    const std::uint32_t baseId = result.base_map_info.info.map_id;
    // Within one map, or with an end in the base map, no chain of detailed maps is needed.
    if (start.map_id == goal.map_id || start.map_id == baseId || goal.map_id == baseId) {
        return true;
    }
    const std::size_t most = request.cfg->map_cache_max;
    // Without room for the boxes the ends count as not connected.
    if (!TakeRoom(room, most * sizeof(MDB_bbox_type))) {
        return false;
    }
    std::vector<MDB_bbox_type> boxes = {start.bounds};
    // Asks for the maps anew, because `maps` lacks those that lie between the points. The status
    // can be ignored, as the visitor answers nothing but Ok.
    std::ignore = ForEachRoutableMap(request, start_box, goal_box, [&](const MapInfo_t& map) {
        const std::uint32_t id = map.info.map_id;
        // The start's box is already in the list, and the destination's is compared on its own
        // below.
        if (!map.is_base_map && id != start.map_id && id != goal.map_id && boxes.size() < most) {
            boxes.push_back(map.info.bbox);
        }
        return Status_t::Ok;
    });
    // Boxes before `unreached` are known to be linked to the start, and those from `box` on still
    // have to be looked at. If the start touches Q alone and Q touches P, the list S, P, Q becomes
    // S, Q, P, then Q brings in P. The vector no longer grows, so the iterators stay valid.
    auto unreached = boxes.begin() + 1;
    for (auto box = boxes.begin(); box != unreached; ++box) {
        if (MDB_bbxs_ovrlp(*box, goal.bounds)) {
            return true;
        }
        unreached = std::partition(unreached, boxes.end(),
                                   [&](const auto& other) { return MDB_bbxs_ovrlp(*box, other); });
    }
    return false;
}

}  // namespace

RouteCode_t mdb_init_route_search(Request_t& request, Preparation_t& preparation,
                                  std::span<std::byte>& room, std::span<Via_t> vias,
                                  const MapPreference_t& isPreferred) {
    // Comes before the checks, so that a refused request holds no earlier results either.
    request.ClearResults();
    preparation = {};
    if (room.data() == nullptr || request.cfg == nullptr || request.map_enum_cb == nullptr ||
        request.map_enum_user == nullptr || request.start_info.max_dist == 0) {
        return RouteCode_t::Failure;
    }
    // Gets a copy of `room`. What the steps take off it is needed during the preparation only, and
    // the caller's own span stays whole until the end.
    Preparing_t steps{request, preparation, room};
    // One Snapping_t is enough, as the steps create them one after another.
    if (!TakeRoom(steps.room, sizeof(MDB_work_area_type) + sizeof(Snapping_t))) {
        return RouteCode_t::Full;
    }
    RouteCode_t code = CodeOf(steps.mdb_get_routable_intersecting_maps(vias, isPreferred));
    if (code == RouteCode_t::Ok) {
        code = steps.SnapEnds();
    }
    for (auto via = vias.begin(); via != vias.end() && code == RouteCode_t::Ok; ++via) {
        code = steps.PlaceVia(*via);
    }
    if (code != RouteCode_t::Ok) {
        // Whichever map was tried last may still be open in it.
        MDB_destroy_work_area(preparation.base_map);
        return code;
    }
    steps.KeepBaseMap();
    if (preparation.HasBaseMap()) {
        preparation.connected = steps.AreEndsConnected();
        // Sure to fit, as the same span had room for this and more at the beginning. The caller's
        // buffer loses it because the base map stays open after the return.
        TakeRoom(room, sizeof(MDB_work_area_type));
    }
    return RouteCode_t::Ok;
}

// Snaps both ends once more, with the kept base map as the only candidate, so `preparation` has to
// hold one. Run() writes to the map's sorting fields, which is why `preparation` isn't const.
bool SnapToBaseMap(const Request_t& request, Preparation_t& preparation, BaseMapEnds_t& ends) {
    const std::span maps(&preparation.base_map_info, 1);
    MDB_work_area_type& tile = preparation.base_map;
    const auto start =
        Snapping_t(request, tile, ForVehicle(request, request.start_info), {}).Run(maps, &ends.map);
    // Has to follow the start, whose Run() opens `ends.map` and so supplies the family.
    const auto destination =
        Snapping_t(request, tile, Destination(request), ends.map.family_id).Run(maps, nullptr);
    if (!start || !destination) {
        return false;
    }
    // Both points are stored together or not at all, though `ends.map` may have been opened even
    // when the answer is false.
    ends.start = *start;
    ends.destination = *destination;
    return true;
}

}  // namespace unt
