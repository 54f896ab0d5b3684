#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>

#include "RTE/assembly/compaction.h"
#include "RTE/assembly/find_route.h"
#include "RTE/existing/iterators.h"
#include "RTE/snapping/map_list.h"
#include "RTE/transit/search/opener.h"
#include "UNT/road/start_info.h"

// What a caller asks of a route calculation, and what it gets back.
namespace unt {

struct _MDB_rte_multi_config_type;
struct _MDB_rte_multi_sol_type;

// The first five are the engine's statuses.
enum class [[nodiscard]] RouteCode_t : std::uint32_t{
    Ok = 0,
    Failure = 1,  // a bad request, a damaged map, or the caller has cancelled
    Full = 2,     // the buffer is too small even to begin
    NotFound = 3,    Cancelled = 4, NoRoadAtStart = 5, NoRoadAtDestination = 6, NoRoute = 7,
    OutOfMemory = 8,  // in every attempt; a larger buffer may do
    NoRoadAtVia = 9,
};

constexpr RouteCode_t CodeOf(Status_t status) {
    return static_cast<RouteCode_t>(status);
}

// In `relaxed_avoids`: what was to be kept off, and had to be allowed at a price.
namespace relaxed {
inline constexpr std::uint32_t gcAreas = 1 << 0;
inline constexpr std::uint32_t gcAccessLimits = 1 << 1;
inline constexpr std::uint32_t gcClosures = 1 << 2;
inline constexpr std::uint32_t gcFerries = 1 << 3;
inline constexpr std::uint32_t gcTolls = 1 << 4;
inline constexpr std::uint32_t gcUTurns = 1 << 5;
inline constexpr std::uint32_t gcMajorHighways = 1 << 6;
inline constexpr std::uint32_t gcStateHighways = 1 << 7;
inline constexpr std::uint32_t gcResidentialRoads = 1 << 8;
inline constexpr std::uint32_t gcInterstates = 1 << 9;
inline constexpr std::uint32_t gcWeightLimits = 1 << 10;
inline constexpr std::uint32_t gcSizeLimits = 1 << 11;
inline constexpr std::uint32_t gcCarpoolLanes = 1 << 12;
inline constexpr std::uint32_t gcLinkTypes = 1 << 13;
inline constexpr std::uint32_t gcSurfaces = 1 << 14;
inline constexpr std::uint32_t gcDynamicCosts = 1 << 15;
inline constexpr std::uint32_t gcLastSurface = 1 << 16;  // tunnels
inline constexpr std::uint32_t gcVignettes = 1 << 17;
inline constexpr std::uint32_t gcPropane = 1 << 18;
}  // namespace relaxed

// Fills `map` with the first or the next of the maps that the caller offers, and answers other than
// Ok when there is none. It may leave out those that meet neither box, and may set the
// configuration's `map_cache_max` and `map_cache_trim`.
using MapEnumerator_t = Status_t (*)(bool first, MDB_rte_map_info_type& map,
                                     const MDB_bbox_type* startBox, const MDB_bbox_type* goalBox,
                                     MDB_rte_cfg_type* cfg, void* user);

// All are cleared when a calculation begins.
struct RouteResults_t {
    MDB_rte_goal_type start_goal{}, goal_goal{};  // the two ends, on their roads
    MDB_rte_goal_type spare_goal{};               // the caller's
    MDB_rte_stats_type stats{};

    // At the first address of the buffer that is a multiple of 16; null without a route.
    MDB_rte_type* route = nullptr;
    std::uint32_t route_size = 0;

    std::uint32_t start_snap_dist = 0, goal_snap_dist = 0;  // from the road, in semicircles
    std::uint32_t relaxed_avoids = 0;
    std::uint8_t attempts = 0;
    MDB_route_join_info_type join_info{};  // with `ext_goal_route`

    // Of a trip by public transport; they lie in the buffer.
    _MDB_rte_multi_sol_type* solutions = nullptr;
    std::uint8_t solution_count = 0;
};

// What its pointers lead to stays the caller's.
struct MDB_rte_srch_wa_type : RouteServices_t, RouteResults_t {
    // Its `max_dist`, which must not be 0, and its `side_value` serve the other points too. The
    // calculation chooses `road_only`, `check_access` and `rte_cfg`.
    MDB_rte_start_info_type start_info{};
    std::uint32_t start_hint_map_id = 0;  // the map of its `given_linfo`

    // The destination, with its counterparts of the start's members.
    scposn_type goal_posn{};
    std::uint8_t goal_side = 0;  // `heading`
    bool goal_side_set = false;
    std::uint32_t goal_param = 0;               // `pref_label`
    std::uint8_t goal_snap_flag = 0;            // `dest_type`
    const MapLink_t* goal_node_hint = nullptr;  // `link_ref`
    struct {
        const std::uint32_t* node_ref = nullptr;
        std::wstring street_name{};
    } goal_snap_data{};

    std::span<const MDB_rte_shape_point_type> via_points{};  // gcMostVias at most

    std::span<std::byte> buffer{};
    MDB_rte_cfg_type* cfg = nullptr;  // is changed, and so serves only once
    MapEnumerator_t map_enum_cb = nullptr;
    void* map_enum_user = nullptr;  // must be given

    // From here on all may be missing.
    bool allow_level_memory_retry = false;  // a search that runs out of memory may get less exact
    // After OutOfMemory the caller will try again with a larger buffer. So no wish is broken for a
    // lack of memory.
    bool has_more_memory = false;
    RTE_trace_hook_type trace_hook{};

    // A route that leads to the destination already, and that the new one may join anywhere.
    struct {
        std::optional<Mdb::RouteNodeIterator> last_node{};
        CustomHeuristic_t custom_h_cb = nullptr;
        void* custom_h_user = nullptr;
    } ext_goal_route{};
    JunctionViewFiles_t jcv_cb{};
    void* ext_goal_ctx = nullptr;  // with one, neither end is moved to the base map

    // Only for MDB_multimodal_route().
    const _MDB_rte_multi_config_type* multi_cfg = nullptr;
    TransitOpener_t open_multimodal{};
    bool start_at_stop = false;                 // rather than on a road
    std::optional<std::uint32_t> start_stop{};  // in the start's map; otherwise the nearest

    // The maps of the two ends, while the calculation runs.
    MDB_rte_nod_wa_type start_nod_wa{}, goal_nod_wa{};

    void ClearResults() { static_cast<RouteResults_t&>(*this) = {}; }
};

inline void MDB_init_rte_srch_wa(MDB_rte_srch_wa_type& request) {
    request = {};
}

}  // namespace unt
