#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "RTE/assembly/find_route.h"
#include "RTE/memory/block_heap.h"
#include "RTE/records/cached_maps.h"
#include "RTE/records/entries.h"
#include "RTE/transit/search/entry.h"
#include "RTE/transit/search/known_nodes.h"
#include "RTE/transit/search/opener.h"
#include "RTE/transit/tables/tables.h"
#include "RTE/transit/units.h"
#include "UNT/road/config/multimodal.h"
#include "UNT/road/estimates.h"
#include "UNT/road/graph/adjacency.h"
#include "UNT/road/graph/records.h"

// What all steps of a transit search share: what it is asked, and its state.
namespace unt {

struct _MDB_rte_multi_sol_type;

namespace transit_phase {
inline constexpr std::uint8_t gcExpanded = 1;  // with the entry and its parent
inline constexpr std::uint8_t gcMeeting = 3;   // with the entry
inline constexpr std::uint8_t gcPercent = 7;
}  // namespace transit_phase

struct _RTE_multimodal_progress_type {
    RouteProgress_t callback = nullptr;
    void* user = nullptr;
    std::array<bool, 16> phases{};  // that it is called for
};

// One search. The caller owns it, and all that it points to.
struct _RTE_multimodal_wa_type {
    std::span<std::byte> memory{};
    RouteEnd_t origin{}, destination{};
    const _MDB_rte_multi_config_type* config = nullptr;
    const MDB_rte_cfg_type* route_config = nullptr;
    TransitOpener_t open_multimodal{};
    MapProvider_t match_map = nullptr;
    void* match_map_data = nullptr;
    _RTE_multimodal_progress_type progress{};

    // What comes of it; empty unless it succeeds.
    RTE_map_cache_type map_cache{};
    _MDB_multi_nod_wa_type multimodal_wa{};
    std::uint8_t solution_count = 0;
    _MDB_rte_multi_sol_type* solutions = nullptr;  // in `memory`
    std::span<std::byte> free_memory{};            // what is left of `memory`
};

// Side 0 knows the time: it starts at the origin or, to arrive by a time, at the destination and
// goes backwards. Side 1 starts at the other end, and only walks.
struct MultimodalSide_t {
    RTE_multi_open_list_trp open_list;
    RTE_multi_closed_list_avl closed_list;
    bool restricted_allowed = true;  // no ordinary road or stop has been reached yet
    MDB_rte_goal_type* target_goal = nullptr;
    std::int16_t start_slot = 0;  // the map that it starts in
};

inline constexpr std::uint8_t gcTimedSide = 0;
inline constexpr std::uint8_t gcWalkingSide = 1;

struct _rte_multimodal_ws_type {
    const _MDB_rte_multi_config_type* config = nullptr;
    const MDB_rte_cfg_type* route_config = nullptr;
    const _RTE_multimodal_progress_type* progress = nullptr;

    RTE_map_cache_type map_cache;
    std::vector<MDB_rte_nod_wa_type> candidate_maps;  // its `map_buffer`
    std::span<MDB_rte_map_nod_info_type> map_infos;   // by the maps' indexes in it
    MapProvider_t match_map = nullptr;
    void* match_map_data = nullptr;

    _MDB_multi_nod_wa_type multi_wa;  // always open with `transit_allowed`
    mdb_blk_heap_wa_type heap;        // of the entries
    std::span<std::byte> memory;      // of the heap, and all else that only the search needs
    std::array<MultimodalSide_t, 2> sides;
    // Where the best way so far crosses from one side to the other. Pruning spares these.
    std::array<const _rte_multi_entry_type*, 2> best_meeting{};
    std::uint64_t last_pruned = 0;  // the index of its block

    // Estimates, in seconds.
    std::uint32_t min_heuristic = gcNone;  // the least that was taken from a list
    std::uint32_t initial_estimate = 0;    // for the whole trip
    std::uint32_t heuristic_bound = 0;     // entries beyond it are dropped
    // In centimetres a second.
    std::uint32_t walk_heuristic_speed = 0, transit_heuristic_speed = 0;

    std::uint16_t start_minute = 0;  // of the day on which side 0 starts
    std::uint8_t start_day = 0;      // of the week, as mdb_get_day_of_week() counts
    std::uint8_t percent = 0;

    bool transit_allowed = false;
    bool arrive_by = false;
    bool one_sided = false;  // side 1 has ended
    std::uint8_t current_side = gcTimedSide;

    std::uint8_t node_bits = 0;   // of a key; see NodeBitsOf()
    std::uint16_t mode_mask = 0;  // a bit for each mode that may be taken
    std::span<const MDB_rte_avoid_seg_type> avoid_segments;

    // Of the entry that is being expanded. At night its rides come from the timetables of two days.
    std::array<MDB_adj_node_info_type, gcMaxAdjacencies> road_adjs;
    std::array<_RTE_multimodal_adj_type, 2 * gcMaxTransitAdjacencies> transit_adjs;

    ModeSpeeds_t speeds;
    RTE_position_factor_type pos_factor;
    MDB_rte_adj_link_cache_type link_cache;
    KnownNodes_t known_nodes;

    MultimodalSide_t& CurrentSide() { return sides[current_side]; }
    const MultimodalSide_t& CurrentSide() const { return sides[current_side]; }
    const MDB_rte_goal_type& StartGoal() const { return *sides[1 - current_side].target_goal; }

    bool FitsKey(std::uint32_t place) const { return place >> node_bits == 0; }
    std::uint32_t KeyOf(std::int16_t slot, std::uint32_t place) const {
        return NodeId(slot, place, node_bits);
    }
    std::int16_t SlotOf(const _rte_multi_entry_type& entry) const {
        return MapIndexOf(entry.node_key, node_bits);
    }
    std::uint32_t PlaceOf(const _rte_multi_entry_type& entry) const {
        return NodeIndexOf(entry.node_key, node_bits);
    }
};

// How many bits of a key hold the place's id: `node_shift`, or fewer where `max_maps` need more.
std::uint8_t NodeBitsOf(const _MDB_rte_multi_config_type& cfg);

// The configuration's departure lies before its arrival.
bool IsArriveBy(const _MDB_rte_multi_config_type& cfg);

// Whether someone who departs as configured and is under way for so long misses the arrival. Only
// for a trip that is to arrive by a time.
bool IsTooLate(const _MDB_rte_multi_config_type& cfg, std::uint32_t elapsedSeconds);

// For someone who has come to a stop on that strand, or with gcNone from the street.
_RTE_multi_adj_cost_type CostsOfChanging(const _MDB_rte_multi_config_type& cfg,
                                         std::uint32_t entryStrand);

}  // namespace unt
