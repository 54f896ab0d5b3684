#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <vector>

#include "RTE/calculation/candidate_maps.h"
#include "RTE/tracks/points.h"
#include "UNT/road/links/nearest_line.h"
#include "UNT/tile/features/records.h"

namespace unt::trk {

inline constexpr std::size_t gcMostAlternatives = 6;

// A road that the track may be on.
struct Alternative_t {
    MDB_rte_goal_type goal;
    std::optional<Index_t> start_index;  // from which on the track has run beside it
    std::uint16_t family_id = 0, series_id = 0;
    bool inside = false;  // the probe lies in the area of its map
    bool is_base = false;
};
using Alternatives_t = std::vector<Alternative_t>;  // the best first

// A place on the track, at which the roads are looked for.
struct Probe_t {
    scposn_type position{};
    std::uint8_t heading = 0;
};

bool IsRamp(const MDB_rte_goal_type& goal);

// Finds the roads near a track, in the maps that the request offers.
//
// A track that crosses a road, or comes up to it, is not on it. So while a road is sought, the
// first one that runs the track's way is only latched. It becomes an alternative, from where it was
// latched, when the track has come close to it or has stopped getting closer.
class RoadFinder_t {
public:
    // `exact` does without the latch, and takes one-way roads in either direction.
    RoadFinder_t(const MDB_rte_srch_wa_type& request, bool exact)
        : mRequest(request), mIsExact(exact) {}

    // find_nrst_road_alternatives() and find_alternatives() fill `found`, and answer NotFound far
    // from all maps, and Full when the records of those that are near need more than `room` bytes.

    // Asks all maps. With the index of the probe's point a road is sought, and the latch counts.
    Status_t find_nrst_road_alternatives(const Probe_t& probe, std::optional<Index_t> soughtAt,
                                         std::size_t room, Alternatives_t& found);
    // Asks the other maps only when the one that held the last probe has nothing.
    Status_t find_alternatives(const Probe_t& probe, std::size_t room, Alternatives_t& found);

    std::optional<Index_t> LatchStart() const;
    void SwitchLatchOff();
    // Forgets the current map, and switches the latch on.
    void StartAfresh();

    // Of the current map.
    std::uint8_t Resolution() const;

    // For a map that has given an alternative. `tile` holds until the next call.
    Status_t OpenTile(std::uint32_t mapId, MDB_work_area_type*& tile);
    Status_t OpenRoutingMap(std::uint32_t mapId, MDB_rte_nod_wa_type& map);

private:
    using Line_t = MDB_nrst_linfo_type;
    struct Search_t;

    struct Latch_t {
        std::uint32_t map_id = 0;
        MDB_bbox_type map_box;
        Index_t start = 0;
        Line_t first_seen, last_seen;
        std::uint32_t count = 0;  // of the probes that have found it since
    };
    struct CurrentMap_t {
        MDB_rte_map_info_type map;
        std::optional<mdb_ual_type_tag> clip_polygon;

        bool Contains(const scposn_type& position) const;
    };

    Status_t find_nrst_node_segs(const MDB_rte_map_info_type& map, Search_t& search);
    bool Enter(const MDB_rte_map_info_type& map, const scposn_type& position, bool& inside);
    bool FollowLatch(const MDB_rte_map_info_type& map, const Search_t& search,
                     std::span<const Line_t> lines);
    Status_t Add(const Line_t& line, Alternative_t alternative, Search_t& search);

    const MDB_rte_srch_wa_type& mRequest;
    const bool mIsExact;
    MDB_work_area_type mTile;
    MDB_uline_type mLine;
    CandidateMaps_t mUsedMaps;
    std::optional<CurrentMap_t> mCurrent;
    std::optional<Latch_t> mLatch;
    bool mIsLatchOff = false;
};

// In semicircles.
std::uint32_t SnapRadiusOf(const MDB_rte_srch_wa_type& request);

}  // namespace unt::trk
