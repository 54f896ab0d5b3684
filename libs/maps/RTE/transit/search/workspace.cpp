/*
 * Prepares a transit search: it divides one block of memory among the search's tables, derives the
 * workspace's settings from the trip's, registers the maps at both ends and opens the transit
 * file. SetUp() runs these steps in a fixed order, since each reads workspace fields that were
 * filled before it. A search has a timed side and a walking side, and whether the trip departs or
 * arrives by a time decides which end each of them starts from.
 */
#include "RTE/transit/search/workspace.h"

#include <algorithm>
#include <numeric>

#include "RTE/maps/map_cache.h"
#include "RTE/memory/carver.h"
#include "RTE/transit/search/new_entry.h"
#include "UNT/core/ok_if.h"

namespace unt {
namespace {

using Config_t = _MDB_rte_multi_config_type;
using Entry_t = _rte_multi_entry_type;
using Map_t = MDB_rte_nod_wa_type;
using WorkArea_t = _RTE_multimodal_wa_type;
using Workspace_t = _rte_multimodal_ws_type;

// Both the length of the candidate buffer and the limit that the map cache is told, so the two
// stay equal.
constexpr std::size_t gcMostCandidateMaps = 8;
constexpr std::uint8_t gcExcluded = 255;  // as the weight of a mode

// What the solution needs comes first: the maps. The cache's own work areas are at the end.
Status_t rte_multimodal_allocate_workspace(Workspace_t& ws, std::span<std::byte> memory) {
    constexpr std::size_t cFewestEntries = 4;
    constexpr std::size_t cShareOfKnownNodes = 4;
    const Config_t& cfg = *ws.config;
    Carver_t carver(memory);
    carver.Give(ws.map_cache.maps, cfg.max_maps);
    carver.Give(ws.map_infos, cfg.max_maps);
    ws.memory = carver.Rest();

    carver.Count(ws);
    ws.candidate_maps.resize(gcMostCandidateMaps);
    carver.Bytes(std::span(ws.candidate_maps).size_bytes());
    carver.Give(ws.link_cache.links.records, cfg.link_cache_links);
    carver.Give(ws.link_cache.blocks.records, cfg.link_cache_blocks);
    // A quarter of what is still free, in whole records. The heap and the map copies share what is
    // left.
    carver.Give(ws.known_nodes.records,
                carver.Rest().size() / cShareOfKnownNodes / sizeof(KnownNode_t));

    const std::span<std::byte> rest = carver.Rest();
    const std::size_t copies = cfg.map_work_areas * sizeof(Map_t);
    // Keeps the subtraction in the heap's size below from wrapping round, and leaves the heap room
    // for at least four entries.
    if (rest.size() < copies + cFewestEntries * sizeof(Entry_t)) {
        return Status_t::Full;
    }
    // The copies take the tail of the block and the heap what lies before it: of 100000 bytes with
    // 30000 for copies, the heap gets the first 70000. The pointer is to the end of the block, not
    // to the first copy.
    ws.map_cache.copy_top = reinterpret_cast<Map_t*>(rest.data() + rest.size());
    ws.map_cache.copy_space = copies;
    return mdb_create_blk_heap(ws.heap, rest.data(), rest.size() - copies, sizeof(Entry_t));
}

Status_t rte_multimodal_init_map_cache(Workspace_t& ws, const WorkArea_t& wa,
                                       std::int16_t& originSlot, std::int16_t& destinationSlot) {
    // The limits must be in place before the first rte_multimodal_add_map(), which compares the
    // number of maps with max_maps.
    ws.map_cache.max_maps = ws.config->max_maps;
    ws.map_cache.max_open = ws.config->map_work_areas;
    ws.map_cache.map_buffer = ws.candidate_maps;
    ws.map_cache.buffer_limit = gcMostCandidateMaps;
    UNT_TRY(rte_multimodal_add_map(ws, *wa.origin.map, false, originSlot));
    // When both ends lie on one map, it is already registered here and needs no second record.
    return rte_multimodal_add_map(ws, *wa.destination.map, false, destinationSlot);
}

// Sets a mode's bit by the weight of the mode that AllowedMode() gives for it. If mode 6 is not
// allowed but 8 is, bit 6 is set when the weight of 8 is not 255. The mask has room for modes 0 to
// 15.
std::uint16_t UsableModes(const Config_t& cfg) {
    std::uint16_t mask = 0;
    for (std::size_t mode = 0; mode < gcTransitModeCount; ++mode) {
        mask |= (cfg.mode_weight[AllowedMode(cfg, mode)] != gcExcluded) << mode;
    }
    return mask;
}

bool IsTransitWanted(const Config_t& cfg) {
    return std::ranges::any_of(std::span(cfg.mode_weight).subspan(gcWalkingMode + 1),
                               [](std::uint8_t weight) { return weight != gcExcluded; });
}

void rte_multimodal_init_workspace(Workspace_t& ws, const WorkArea_t& wa) {
    const Config_t& cfg = *ws.config;
    MDB_rte_goal_type &origin = *wa.origin.goal, &destination = *wa.destination.goal;
    ws.arrive_by = IsArriveBy(cfg);
    ws.transit_allowed = IsTransitWanted(cfg);
    ws.mode_mask = UsableModes(cfg);
    ws.node_bits = NodeBitsOf(cfg);
    // A null list becomes an empty span, whatever its count says.
    ws.avoid_segments = {cfg.avoid_segments,
                         cfg.avoid_segments != nullptr ? cfg.avoid_segment_count : 0U};
    ws.match_map = wa.match_map;
    ws.match_map_data = wa.match_map_data;

    ws.start_minute = MinuteOfDay(ws.arrive_by ? cfg.arrive_time : cfg.depart_time);
    ws.start_day = mdb_get_day_of_week(ws.arrive_by ? cfg.arrive_date : cfg.depart_date);
    // The timed side starts at the end whose time is given and heads for the other: for the
    // destination when departing, for the origin when arriving. SetUp() chooses the start slots by
    // the same rule, and the two must agree.
    ws.sides[gcTimedSide].target_goal = ws.arrive_by ? &origin : &destination;
    ws.sides[gcWalkingSide].target_goal = ws.arrive_by ? &destination : &origin;
    for (MultimodalSide_t& side : ws.sides) {
        side.open_list.compare_parent = side.closed_list.compare_parent = cfg.list_mode != 1;
    }

    ws.speeds = SpeedsOf(cfg);
    ws.walk_heuristic_speed = SpeedFromMph(cfg.walk_heuristic_speed);
    ws.transit_heuristic_speed = SpeedFromMph(cfg.transit_heuristic_speed);
    ws.pos_factor = PositionFactorAt(std::midpoint(origin.posn.lat, destination.posn.lat));
    ws.initial_estimate =
        EstimatedSeconds(ws, origin.posn, destination.posn, ws.walk_heuristic_speed);
    // Scales with the walking estimate of the whole trip: a factor of 3 and 600 seconds give 1800.
    ws.heuristic_bound = cfg.heuristic_bound_factor * ws.initial_estimate;
}

// The file must serve both ends.
Status_t OpenTransitFile(Workspace_t& ws, const WorkArea_t& wa) {
    const std::uint32_t originMap = wa.origin.map->map_id,
                        destinationMap = wa.destination.map->map_id;
    bool covers = false;
    Status_t status = OpenTransitTables(wa.open_multimodal, wa.origin.goal, originMap, ws.multi_wa);
    // The file was opened for the origin's map, so it has to be asked about the destination only
    // when that lies on another map.
    if (status == Status_t::Ok) {
        covers = originMap == destinationMap;
        status = covers ? status : MDB_is_multi_rte_map(ws.multi_wa, destinationMap, covers);
    }
    // A missing file is no error yet, as the trip may still be walked. Other failures end the
    // set-up here.
    UNT_TRY(OkIfNotFound(status));
    // Arriving by a time also needs reverse segments. A file without them counts as not serving,
    // which gives NotFound if a transit mode is wanted and Ok if none is.
    const bool serves = covers && (!ws.arrive_by || ws.multi_wa.HasReverseSegments());
    return serves || !ws.transit_allowed ? Status_t::Ok : Status_t::NotFound;
}

}  // namespace

Status_t SetUp(Workspace_t& ws, const WorkArea_t& wa) {
    ws.config = wa.config;
    ws.route_config = wa.route_config;
    // The workspace keeps the address of a member of `wa`, so `wa` has to outlive the search.
    ws.progress = &wa.progress;
    UNT_TRY(rte_multimodal_allocate_workspace(ws, wa.memory));
    // Has to come before the maps are registered, because rte_multimodal_add_map() passes on the
    // node_bits set here.
    rte_multimodal_init_workspace(ws, wa);
    std::int16_t originSlot = gcNoMapIndex, destinationSlot = gcNoMapIndex;
    UNT_TRY(rte_multimodal_init_map_cache(ws, wa, originSlot, destinationSlot));
    ws.sides[gcTimedSide].start_slot = ws.arrive_by ? destinationSlot : originSlot;
    ws.sides[gcWalkingSide].start_slot = ws.arrive_by ? originSlot : destinationSlot;
    return OpenTransitFile(ws, wa);
}

Status_t rte_multimodal_add_map(Workspace_t& ws, Map_t& map, bool copy, std::int16_t& slot) {
    RTE_map_cache_type& cache = ws.map_cache;
    void* record = nullptr;
    // Only a map that the cache doesn't know takes a record and counts against the limit. With
    // max_maps 4 and four maps registered, a fifth gives Full, while one of the four can still be
    // added again. The check also keeps the index inside map_infos, which is laid out for max_maps
    // records.
    if (rte_get_map_cache_info(cache, map.map_id) == nullptr) {
        UNT_TRY(cache.map_count < cache.max_maps ? Status_t::Ok : Status_t::Full);
        record = &ws.map_infos[cache.map_count];
    }
    return rte_add_map_with_mem(cache, map, &slot, copy, ws.heap, ws.node_bits, record);
}

// The network is null when no transit file is open, which SetUp() lets pass for a trip without
// transit.
MultimodalMaps_t MapsOf(Workspace_t& ws) {
    return {.cache = ws.map_cache,
            .factor = ws.pos_factor,
            .cfg = ws.route_config,
            .provider = ws.match_map,
            .provider_data = ws.match_map_data,
            .network = ws.multi_wa.IsOpen() ? &ws.multi_wa : nullptr};
}

// An allowed mode stands for itself. Otherwise the first row that lists the mode and has an
// allowed substitute wins: for mode 6 that is 8, or 4 when 8 is not allowed either. Without such a
// row the default mode comes back, and whether that one is allowed is not asked.
std::uint8_t AllowedMode(const Config_t& cfg, std::uint8_t mode) {
    // In the order in which they are tried.
    static constexpr struct {
        std::uint8_t substitute;
        // Each row has two places, so the row for mode 10 alone names it twice.
        std::array<std::uint8_t, 2> for_modes;
    } cSubstitutes[] = {{8, {6, 9}}, {4, {6, 8}}, {7, {10, 10}}};
    if (cfg.mode_allowed[mode]) {
        return mode;
    }
    for (const auto& [substitute, modes] : cSubstitutes) {
        if (cfg.mode_allowed[substitute] && std::ranges::count(modes, mode) != 0) {
            return substitute;
        }
    }
    return gcDefaultTransitMode;
}

}  // namespace unt
