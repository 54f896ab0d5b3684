/*
 * Finds the roads that a track may be on at one position and keeps them in order of preference,
 * each with its snapped goal. The maps around the position are gathered and asked in turn; the
 * lines found in each are snapped and sorted into one short list. The finder remembers between
 * calls which detailed map holds the position, which road the track seems to follow (the latch)
 * and which maps it has opened. A latched road is offered alone, and only once the track has come
 * close to it or stopped getting nearer. One tile and one line serve as shared working room.
 */
#include "RTE/tracks/alternatives.h"

#include <algorithm>
#include <array>
#include <limits>

#include "RTE/restrictions/node_site.h"
#include "RTE/snapping/snapping.h"
#include "UNT/core/math/geometry.h"
#include "UNT/core/math/headings.h"
#include "UNT/nearest/areas.h"
#include "UNT/nearest/lines/lines.h"
#include "UNT/nearest/road_types.h"
#include "UNT/tile/regions/walk.h"

namespace unt::trk {
namespace {

using MapInfo_t = MDB_rte_map_info_type;

constexpr std::uint16_t gcMode = shape_mode::gcAllPoints;

// Between the track and the line, whichever way that runs: 0 to 64.
int AngleTo(const MDB_nrst_linfo_type& line, std::uint8_t heading) {
    // Heading 200 against a line running 64 is 120 off, and so 8 off the same line taken
    // backwards.
    const int angle = AngleBetween(heading, HeadingOf(line.seg_start, line.seg_end));
    return std::min(angle, gcHalfTurn - angle);
}

// Whether a road at that distance goes before one that is kept. In the area of both, another series
// must be nearer by a quarter.
bool GoesBefore(const Alternative_t& road, std::uint32_t distance, const Alternative_t& kept) {
    // 64 bits, as three times the distance may not fit in 32.
    const std::uint64_t keptDistance = kept.goal.snap_dist;
    if ((road.is_base && !kept.is_base) || (!road.inside && kept.inside)) {
        return false;
    }
    if (road.family_id == kept.family_id && road.series_id == kept.series_id) {
        return distance < keptDistance;
    }
    // With a kept road at 1000, another series goes first from 750 down when both are inside.
    // Otherwise a tie is enough, while within one series a tie changes nothing.
    return distance <= (road.inside && kept.inside ? keptDistance * 3 / 4 : keptDistance);
}

// A one-way line is drawn in its direction, from node a to node b.
bool RunsAgainst(const MDB_nrst_linfo_type& line, const MDB_rte_goal_type& goal,
                 std::uint8_t heading) {
    return line.one_way >= gcOneWayUndetermined && line.one_way < gcTwoWay &&
           AngleBetween(heading, goal.angle_a) < AngleBetween(heading, goal.angle_b);
}

}  // namespace

struct RoadFinder_t::Search_t {
    // Holds references, so it must not outlive the call that made it.
    const Probe_t& probe;
    std::optional<Index_t> latch_at;  // none: without the latch
    Alternatives_t& found;
};

bool IsRamp(const MDB_rte_goal_type& goal) {
    return line_type::IsRamp(goal.line_type);
}

Status_t RoadFinder_t::find_nrst_road_alternatives(const Probe_t& probe,
                                                   std::optional<Index_t> soughtAt,
                                                   std::size_t room, Alternatives_t& found) {
    found.clear();
    const MDB_bbox_type box = MDB_calc_srch_bbox(probe.position, SnapRadiusOf(mRequest),
                                                 CosOfLatitude(probe.position.lat));
    CandidateMaps_t maps;
    UNT_TRY(ForEachRoutableMap(mRequest, box, box, [&](const MapInfo_t& map) {
        // A map that turns up more than once is asked only once.
        if (MDB_bbxs_ovrlp(map.info.bbox, box) && FindMap(maps, map.info.map_id) == nullptr) {
            maps.push_back(map);
        }
        // `room` is a limit in bytes for the list of maps. Passing it ends the whole search with
        // Full.
        return maps.size() * sizeof map <= room ? Status_t::Ok : Status_t::Full;
    }));
    // While a road is latched no other map is asked, so the latch must not outlive its own.
    if (mLatch && !MDB_pnt_in_bbx(mLatch->map_box, probe.position)) {
        mLatch.reset();
    }
    std::ranges::stable_sort(maps, cmp_maps);
    Search_t search{probe, mIsExact ? std::nullopt : soughtAt, found};
    for (const MapInfo_t& map : maps) {
        // A base map is asked only while nothing has been found, so the order of the sorted maps
        // matters.
        if (found.empty() || !map.is_base_map) {
            UNT_TRY(find_nrst_node_segs(map, search));
        }
    }
    // It would be taken before the latched one, to which no way may lead from another map.
    if (search.latch_at && mLatch) {
        std::erase_if(found, [](const Alternative_t& road) { return !road.inside; });
    }
    // NotFound means that no map covers the place. Maps without a fitting road give Ok and an
    // empty list.
    return maps.empty() ? Status_t::NotFound : Status_t::Ok;
}

Status_t RoadFinder_t::find_alternatives(const Probe_t& probe, std::size_t room,
                                         Alternatives_t& found) {
    found.clear();
    if (mCurrent && mCurrent->Contains(probe.position)) {
        Search_t search{probe, std::nullopt, found};
        // The map is copied because Enter assigns `mCurrent` during the search, and a reference
        // would point into what is being replaced.
        UNT_TRY(find_nrst_node_segs(MapInfo_t(mCurrent->map), search));
    }
    return found.empty() ? find_nrst_road_alternatives(probe, std::nullopt, room, found)
                         : Status_t::Ok;
}

std::optional<Index_t> RoadFinder_t::LatchStart() const {
    return mLatch ? std::optional(mLatch->start) : std::nullopt;
}

void RoadFinder_t::SwitchLatchOff() {
    mLatch.reset();
    // Stays off until StartAfresh, so later searches list all roads again.
    mIsLatchOff = true;
}

void RoadFinder_t::StartAfresh() {
    // The used maps are kept, so tiles of earlier roads can still be opened by their id.
    mCurrent.reset();
    mLatch.reset();
    mIsLatchOff = false;
}

std::uint8_t RoadFinder_t::Resolution() const {
    return mCurrent && mCurrent->map.info.rsltn_cnt != 0 ? mCurrent->map.info.rsltn.front()
                                                         : gcFullResolution;
}

Status_t RoadFinder_t::OpenTile(std::uint32_t mapId, MDB_work_area_type*& tile) {
    // Only maps that a search has opened before are known here.
    const MapInfo_t* const map = FindMap(mUsedMaps, mapId);
    UNT_TRY(map != nullptr ? OpenRoadsOf(*map, mTile) : Status_t::NotFound);
    MDB_set_rsltn(mTile, gcFullResolution, 0);
    // This is the tile the searches use too, so the pointer shows another map after the next
    // search or OpenTile.
    tile = &mTile;
    return Status_t::Ok;
}

Status_t RoadFinder_t::OpenRoutingMap(std::uint32_t mapId, MDB_rte_nod_wa_type& map) {
    // A routing map that is already open for this id is used again as it is.
    if (MDB_fopen_chk(map.nod_wa.nod_file) && map.map_id == mapId) {
        return Status_t::Ok;
    }
    MDB_work_area_type* tile = nullptr;
    UNT_TRY(OpenTile(mapId, tile));
    UNT_TRY(MDB_open_rte_nod_work_area(*tile, map, true));
    // FindMap can't return null here, since OpenTile has just succeeded with the same id.
    map.series_id = FindMap(mUsedMaps, mapId)->info.map_kind;
    return Status_t::Ok;
}

bool RoadFinder_t::CurrentMap_t::Contains(const scposn_type& position) const {
    return clip_polygon ? MDB_pnt_in_polygon(clip_polygon->points, clip_polygon->bbox, position)
                        : MDB_pnt_in_bbx(map.info.bbox, position);
}

// Adds the alternatives of one map. One that can't be opened has none.
Status_t RoadFinder_t::find_nrst_node_segs(const MapInfo_t& map, Search_t& search) {
    const scposn_type& position = search.probe.position;
    // With a road latched, other maps have no say, and neither has a base map once a detailed map
    // is current.
    if ((search.latch_at && mLatch && mLatch->map_id != map.info.map_id) ||
        (map.is_base_map && mCurrent) || OpenRoadsOf(map, mTile) != Status_t::Ok) {
        return Status_t::Ok;
    }
    if (FindMap(mUsedMaps, map.info.map_id) == nullptr) {
        mUsedMaps.push_back(map);
    }
    const std::uint32_t radius = SnapRadiusOf(mRequest);
    MDB_set_rsltn(mTile, gcFullResolution, 0);
    MDB_set_srch_bbox(mTile, position, radius, 0);
    Alternative_t road{{}, {}, map.info.map_family, map.info.map_kind, false, map.is_base_map};
    const bool isCurrent = Enter(map, position, road.inside);

    std::array<Line_t, gcMostAlternatives> all;
    UNT_TRY(OkIfNotFound(mdb_get_nrst_lines(mTile, position, mLine, gcMode, all, nullptr)));
    // The list ends at the first unused slot or the first line beyond the radius. The search box
    // has corners that reach farther than the circle.
    const std::span<const Line_t> lines(all.begin(), std::ranges::find_if(all, [&](auto& line) {
                                            return line.feature_ref == gcNone || line.dist > radius;
                                        }));
    // With no road in reach on the current map, the track has left the latched one.
    if (isCurrent && lines.empty()) {
        mLatch.reset();
    } else if (isCurrent && search.latch_at && !mIsLatchOff) {
        // Until the latch is confirmed this map adds nothing, so an empty result here can mean
        // that it is too early to tell.
        if (!FollowLatch(map, search, lines)) {
            return Status_t::Ok;
        }
        // The road counts from the index where the latch began and uses the line seen then, not
        // the one at this probe.
        road.start_index = mLatch->start;
        return Add(mLatch->first_seen, road, search);
    }
    for (const Line_t& line : lines) {
        // The list is full and this line would not get in. The lines after it are no nearer, so
        // they can be left out too.
        if (search.found.size() == gcMostAlternatives &&
            !GoesBefore(road, line.dist, search.found.back())) {
            break;
        }
        UNT_TRY(Add(line, road, search));
    }
    return Status_t::Ok;
}

// Makes the open map the current one, if it is a detailed one whose area holds the position.
bool RoadFinder_t::Enter(const MapInfo_t& map, const scposn_type& position, bool& inside) {
    const bool isClipped = IsClipped(mTile);
    // `inside` is set for base maps as well, although they never become current.
    inside = isClipped
                 ? MDB_get_nrst_clip_poly(mTile, position, mLine.shape, gcMode) == Status_t::Ok
                 : MDB_pnt_in_bbx(map.info.bbox, position);
    if (map.is_base_map || !inside) {
        return false;
    }
    // The polygon is copied, since `mLine` is overwritten by the line search that follows.
    mCurrent = CurrentMap_t{map, isClipped ? std::optional(mLine.shape) : std::nullopt};
    return true;
}

// Answers whether the track is now taken to be on the latched road. `lines` is not empty.
bool RoadFinder_t::FollowLatch(const MapInfo_t& map, const Search_t& search,
                               std::span<const Line_t> lines) {
    constexpr int cWidestToLatch = 31, cWidestToTake = 25;
    constexpr std::uint32_t cClose = 535;  // 5 m
    constexpr std::uint32_t cMostProbes = 32766;

    const std::uint8_t heading = search.probe.heading;
    // The latch starts at the index sought now, so `latch_at` must be set, which the caller has
    // checked.
    const auto latch = [&](const Line_t& line) {
        mLatch = Latch_t{map.info.map_id, map.info.bbox, *search.latch_at, line, line};
    };
    // The first line that fits the heading and is less than 5 m farther than the nearest is
    // latched. It is never taken at the same probe.
    if (!mLatch) {
        const auto along = std::ranges::find_if(lines, [&](const Line_t& line) {
            return line.dist < lines.front().dist + cClose &&
                   AngleTo(line, heading) <= cWidestToLatch;
        });
        if (along != lines.end()) {
            latch(*along);
        }
        return false;
    }
    const auto same = std::ranges::find(lines, mLatch->last_seen.net_ofs, &Line_t::net_ofs);
    if (same == lines.end()) {
        // The road is out of reach, so the latch starts anew on the nearest line, here without a
        // look at the heading.
        latch(lines.front());
        return false;
    }
    ++mLatch->count;
    // Still getting closer, so wait. Distances of 2000, 1500 and 1600 wait at 1500 and go on to
    // the test of the angle at 1600. At 535 or less that test comes at once.
    if (cClose < same->dist && same->dist <= mLatch->last_seen.dist) {
        mLatch->last_seen = *same;
        return false;
    }
    return mLatch->count <= cMostProbes && AngleTo(*same, heading) <= cWidestToTake;
}

// Snaps to the line, and puts `alternative` with that goal in its place among the others.
Status_t RoadFinder_t::Add(const Line_t& line, Alternative_t alternative, Search_t& search) {
    // The line is given, so the snap looks at this road alone. The goal keeps its place between
    // the nodes, and the heading counts only when a latch is sought.
    const MDB_rte_start_info_type snap{.posn = search.probe.position,
                                       .max_dist = mRequest.start_info.max_dist,
                                       .given_linfo = &line,
                                       .pref_label = gcNone,
                                       .no_node_snap = true,
                                       .heading = search.probe.heading,
                                       .use_heading = search.latch_at.has_value()};
    Line_t taken;
    const Status_t status = MDB_get_nrst_nodes(mTile, snap, mLine, gcMode, taken, alternative.goal);
    if (status != Status_t::Ok) {
        // A line without a usable direction is just no alternative.
        return OkIfNotFound(status);
    }
    // Ramps, walkers and exact searches may go against a one-way road.
    const bool mindsOneWay = !mIsExact && !IsRamp(alternative.goal) &&
                             mRequest.cfg->vehicle_type != vehicle::gcPedestrian;
    if (mindsOneWay && RunsAgainst(line, alternative.goal, search.probe.heading)) {
        return Status_t::Ok;
    }
    Alternatives_t& found = search.found;
    const auto isWorse = [&](const auto& kept) { return GoesBefore(alternative, line.dist, kept); };
    // Goes before the first road it beats, or to the end if it beats none. Cutting the list
    // afterwards drops the last one, which may be the new road itself.
    found.insert(std::ranges::find_if(found, isWorse), alternative);
    found.resize(std::min(found.size(), gcMostAlternatives));
    return Status_t::Ok;
}

std::uint32_t SnapRadiusOf(const MDB_rte_srch_wa_type& request) {
    // The radius is capped in metres before the multiplication, so the product fits a signed
    // 32-bit number even for a `max_dist` of 0xFFFFFFFF.
    constexpr std::uint32_t cLongest =
        std::numeric_limits<std::int32_t>::max() / gcSemicirclesPerMetre;
    return std::min(request.start_info.max_dist, cLongest) * gcSemicirclesPerMetre;
}

}  // namespace unt::trk
