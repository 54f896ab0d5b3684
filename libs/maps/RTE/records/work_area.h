#pragma once

#include <array>
#include <cstdint>

#include "RTE/memory/list_memory.h"
#include "RTE/partitions/cost_file.h"
#include "RTE/records/cached_maps.h"
#include "RTE/records/entries.h"
#include "RTE/records/hooks.h"
#include "RTE/records/stats.h"
#include "RTE/records/vias.h"
#include "RTE/tuning/level_controller.h"
#include "UNT/road/config/config.h"
#include "UNT/road/estimates.h"
#include "UNT/road/goal.h"
#include "UNT/road/graph/adjacency.h"
#include "UNT/road/graph/records.h"
#include "UNT/side/stable_ids.h"

// The state of one route search, which grows best first from both ends at once. It belongs to one
// thread. What its pointers lead to is the caller's, or carved from the caller's buffer.
namespace unt {

struct MDB_pref_link_wa_type;
struct MDB_rlr_wa_type;
struct MDB_rte_monetary_cost_wa_type;
struct MDB_uline_type;
struct MDB_ulnk_hdr_type;
struct MDB_work_area_type;
struct RTE_ptrail_wa_tag;

// A link by which an earlier search came to the place where this one begins.
struct PreviousAdjacency_t {
    // In `flags`.
    static constexpr std::uint32_t cAvoidableDetour = 1 << 0;  // a fast road
    static constexpr std::uint32_t cDirection = 1 << 1;        // away from this search's origin
    static constexpr unsigned cLevelAt = 2;                    // three bits
    static constexpr std::uint32_t cRamp = 1 << 5;

    std::uint32_t node_id = gcNone;         // in the first record: the table is empty
    std::uint32_t link_id : 24 = gcNoId24;  // from that node towards this search
    std::uint32_t flags : 8 = 0;
    std::uint32_t map_id = 0;
};

// Metres of an earlier search's path that lie between this search's origin and the last link of
// each kind.
struct PreviousDistances_t {
    std::uint16_t access_group = 0, restr_group = 0, hilly = 0, curvy = 0, urban = 0;
};

// One direction of the search. Its origin is the other one's target.
struct RTE_srch_wa_type {
    RTE_open_list_trp open_list;
    RTE_closed_list_trp* clists = nullptr;       // an entry's is at node_id & clist_hash_mask
    RTE_closed_list_trp* prev_clists = nullptr;  // of an earlier search, if that is used again
    std::uint32_t clist_hash_mask = 0;
    std::int32_t open_count = 0;

    MDB_rte_goal_type* target_goal = nullptr;
    std::int16_t target_map_index = 0;
    rte_routing_level_controller_tag level_ctl;
    std::array<PreviousAdjacency_t, gcMaxAdjacencies - 1> prev_adjs;
    PreviousDistances_t prev_dists;

    std::uint32_t best_remaining = 0;  // the least estimate of a node that was expanded
    std::uint8_t max_route_level = 0;  // of the nodes that were expanded
    // Once the search has had to cross a link with limited access, no dearer path may leave such.
    std::uint32_t cost_ceiling = 0;
    bool zone_barred = false;  // links in no-through zones are barred

    // Entries beyond a jump into the fallback map, which are held back.
    RTE_olist_entry_type** pending_jumps = nullptr;
    std::uint16_t expansions_while_pending = 0;
    std::uint8_t stall_count = 0;  // expansions in a row that did not lower `best_remaining`
    bool jumps_added = false;
    bool origin_in_fallback_map = false;
    std::uint8_t pending_jump_count = 0;

    std::uint8_t transition_count = 0;  // into maps of other series, on the lowest level
    bool frontier_pruned = false;
};

// Where the two directions meet.
struct Solution_t {
    RTE_seg_id_type fwd, bwd;  // both have the same node
    std::uint32_t best_cost = 0;
};

// The speed of each class, as the configuration has it, in all the forms that costs need.
struct SpeedTables_t {
    ClassSpeeds_t dmps{};                  // tenths of a metre a second
    PerSpeedClass_t<std::uint16_t> mps{};  // makes metres of seconds when distance is minimised
    PerSpeedClass_t<std::uint16_t> mph{}, kph{};
    PerSpeedClass_t<std::uint16_t> pace{};  // 1/1024 seconds a metre
    // When distance is minimised: the default speed over the configured one, in 1/128; 0 for 1.
    PerSpeedClass_t<std::uint16_t> ratio{};
};

// Fuel a second for each class, where a link has no step.
using AverageFuelRates_t = PerSpeedClass_t<std::uint32_t>;

// Cancels the search by answering false.
using RouteProgress_t = bool (*)(std::uint8_t phase, const MDB_rte_node_id_type* node,
                                 const MDB_rte_node_id_type* previous, std::uint8_t percent,
                                 void* user);
using RouteProgressEx_t = bool (*)(std::uint8_t phase, const MDB_rte_node_id_type* node,
                                   const MDB_rte_node_id_type* previous, std::uint8_t percent,
                                   void* user, void* extra);

// The caller's estimate of the metres from a position to the destination.
using CustomHeuristic_t = std::uint32_t (*)(const scposn_type& position, void* user);

// Its parts point at each other, so it stays where it was set up.
struct RTE_wa_type {
    _RTE_list_mem_ws_type list_mem;
    std::uint64_t level_ctl_arg = 0;  // the size of the caller's buffer
    RTE_map_cache_type map_cache;
    RTE_srch_wa_type fwd, bwd;

    // Crossing into other maps. Each may be missing.
    MapProvider_t map_open_cb = nullptr;
    void* map_caching = nullptr;              // the provider's
    MDB_work_area_type* series_wa = nullptr;  // for tiles of other series, with `mixed_series`
    MDB_uline_type* line_buffer = nullptr;    // to snap into other series and the fallback map

    // Going straight on at the start. The backward search may not meet it at the nodes passed.
    MDB_work_area_type* straight_wa = nullptr;
    MDB_ulnk_hdr_type* straight_link_hdr = nullptr;
    std::uint32_t straight_dist_left = 0;
    std::uint16_t straight_node_count = 0;
    std::array<std::uint32_t, 12> straight_nodes{};

    RouteProgress_t progress_cb = nullptr;
    void* progress_user = nullptr;
    RouteProgressEx_t progress_cb_ex = nullptr;  // is preferred

    Solution_t best_solution;
    std::uint8_t solution_count = 0;
    std::uint8_t fallback_solution_count = 0;  // those that meet in the fallback map
    SearchDirection_t next_to_prune = SearchDirection_t::Backward;
    // While a gap of an earlier result is searched: the direction whose `prev_clists` hold that.
    RTE_srch_wa_type* gap_srch = nullptr;

    // What was pruned can be found again, so a search in little memory might never end. All
    // searches in this work area together may close so many entries, which grows with each map.
    std::uint64_t closing_count = 0, closing_limit = 0;
    std::uint32_t most_closings = gcNone;  // the caller's own limit
    std::int16_t maps_in_limit = 0;

    scposn_type start_pos{}, goal_pos{};

    // The base map, which the search enters only by held-back jumps.
    bool fallback_map_closed = false;  // its nodes are no longer expanded
    std::int16_t fallback_map_index = -1;
    MDB_work_area_type* fallback_map_wa = nullptr;

    // Costs. The two factors are paces: of the highest speed, 0 without one, and of the heuristic.
    MDB_rte_cfg_type* cfg = nullptr;
    SpeedTables_t class_speeds;
    std::uint16_t min_time_factor = 0;
    std::uint32_t heur_time_factor = 0;
    AverageFuelRates_t average_rates_mph{}, average_rates_kph{};
    std::uint8_t mean_class_level = 0;  // of the configuration's `road_class_levels`
    CostHooks_t cost_hooks;
    // For the shapes of links, with `line_buffer`. Only with places to keep off, or with hooks.
    MDB_work_area_type* shapes_wa = nullptr;

    // Progress, in percent.
    std::uint32_t goal_distance = 0;  // the estimate for the whole trip, as a cost
    std::uint32_t post_solution_steps = 0;
    std::uint8_t progress = 0, progress_span = 100, progress_cap = 80;
    bool long_route = false;

    MDB_rte_stats_type* stats = nullptr;                 // may be missing
    MDB_rte_monetary_cost_wa_type* money_ids = nullptr;  // may be missing
    const RTE_trace_hook_type* trace = nullptr;          // may be missing
    RTE_position_factor_type pos_factor;
    MDB_rte_adj_link_cache_type link_cache;

    std::array<MDB_adj_node_info_type, gcMaxAdjacencies> adjs;  // of the node being expanded

    MDB_g2s_wa_type g2s_wa;  // stable segment ids
    G2sProvider_t g2s_params;

    // Only when links that were driven before are known. The first cache is the forward search's.
    MDB_pref_link_wa_type* pref_wa = nullptr;
    RTE_ptrail_wa_tag* ptrail_wa = nullptr;  // only with a trail to follow

    bool speed_corr_on = false;
    bool ppd_on = false;  // `ppd_wa` bounds the heuristic from below
    MDB_ppd_wa_type ppd_wa;

    std::uint8_t truck_shift = 0;  // of the surcharge for trucks; grows with the trip
    bool elev_on = false;          // elevations of nodes are read
    bool ext_info_on = false;      // signs and lights of nodes are read

    ShapedRoute_t* shaped = nullptr;    // only with vias
    MDB_rlr_wa_type* rlr_wa = nullptr;  // only with a radius file
    CustomHeuristic_t custom_h_cb = nullptr;
    void* custom_h_user = nullptr;
    JunctionViewFiles_t jcv_cb;

    bool IsForward(const RTE_srch_wa_type& search) const { return &search == &fwd; }
    SearchDirection_t DirectionOf(const RTE_srch_wa_type& search) const {
        return IsForward(search) ? SearchDirection_t::Forward : SearchDirection_t::Backward;
    }
    RTE_srch_wa_type& Opposite(const RTE_srch_wa_type& search) {
        return IsForward(search) ? bwd : fwd;
    }

    // The map's part of a node's id; IndexOf() gives the node's index there.
    std::int16_t MapOf(std::uint32_t nodeId) const { return MapIndexOf(nodeId, cfg->node_id_bits); }
    std::uint32_t IndexOf(std::uint32_t nodeId) const {
        return NodeIndexOf(nodeId, cfg->node_id_bits);
    }
};

}  // namespace unt
