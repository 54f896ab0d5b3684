#pragma once

#include <array>
#include <bit>
#include <cstdint>

#include "GEO/position.h"
#include "UNT/core/bytes.h"

// A route that was found. It is one block of the caller's memory: the header, the jump records, the
// counts of passed vias, the nodes, and last what the maneuver pass adds. The header's pointers
// lead into that block.
namespace unt {

// Ids of links and nodes have 24 bits.
inline constexpr std::uint32_t gcNoId24 = 0xFFFFFF;

// In the `flags` of a route's node. "The link" is the one that leaves it.
namespace route_node_flag {
inline constexpr std::uint32_t gcBearingChange = 0x3F;  // in 1/64 of a turn
inline constexpr std::uint32_t gcAlongLink = 1 << 6;
inline constexpr std::uint32_t gcWholeLink = 1 << 7;
inline constexpr std::uint32_t gcControlledAccess = 1 << 8;
inline constexpr std::uint32_t gcToll = 1 << 9;
inline constexpr std::uint32_t gcLaneState = 3 << 10;
inline constexpr std::uint32_t gcJunctionView = 1 << 12;
inline constexpr std::uint32_t gcFromBackwardSearch = 1 << 13;
inline constexpr std::uint32_t gcFerry = 1 << 16;  // or cable car
inline constexpr std::uint32_t gcSharpTurnAllowed = 1 << 17;
inline constexpr std::uint32_t gcGuidanceAttribute4 = 1 << 18;  // at the link's far end
inline constexpr std::uint32_t gcLaneGuidance = 1 << 19;
inline constexpr std::uint32_t gcSpecialView = 1 << 20;
inline constexpr std::uint32_t gcGuidanceAttribute0 = 1 << 21;
inline constexpr std::uint32_t gcPassesVia = 1 << 22;
inline constexpr std::uint32_t gcRestricted = 1 << 23;  // for the vehicle
inline constexpr std::uint32_t gcInEnvironmentalZone = 1 << 24;
}  // namespace route_node_flag

// A node of a route, and the stretch from it to the next.
struct MDB_rte_node_id_type {
    std::uint32_t map_id = 0;
    std::uint32_t link_id : 24 = 0;  // gcNoId24 when the next node lies in another map
    std::uint32_t maneuver : 8 = 0;
    std::uint32_t node_id : 24 = 0;  // gcNoId24 for a jump between maps
    std::uint32_t spare_byte : 8 = 0;
    std::uint32_t flags = 0;
    std::uint32_t distance = 0;  // semicircles, until the maneuver pass makes it metres
    std::uint32_t travel_time = 0;
    std::uint32_t cost = 0;

    // The link's speed. The maneuver pass ends by putting the dynamic delay in these four.
    std::uint8_t speed_category = 0;
    std::uint8_t speed_limit_step = 0;
    std::uint8_t speed_in_mph = 0;
    std::uint8_t speed_reserve = 0;

    std::uint16_t speed = 0;  // 0: none of its own
    std::uint16_t spare = 0;
    std::int16_t elevation = 0;  // or gcUnknownElevation
    std::uint8_t junction_feature = 0;
    std::uint32_t split_value = 0;  // what historical speeds add to the time
    scposn_type position{};         // filled in by the maneuver pass

    // In seconds; gcNone when it is unknown.
    constexpr std::uint32_t dynamic_delay() const {
        return std::bit_cast<std::uint32_t>(
            std::array{speed_category, speed_limit_step, speed_in_mph, speed_reserve});
    }
    constexpr void set_dynamic_delay(std::uint32_t delay) {
        const auto bytes = std::bit_cast<std::array<std::uint8_t, 4>>(delay);
        speed_category = bytes[0];
        speed_limit_step = bytes[1];
        speed_in_mph = bytes[2];
        speed_reserve = bytes[3];
    }
};
static_assert(sizeof(MDB_rte_node_id_type) == 52);

// Where a route arrives in a map of another family or series.
struct MDB_rte_jump_type {
    static constexpr std::uint32_t cAtSecondNode = 1 << 6;

    scposn_type position{};
    std::uint32_t feature_ref = 0;
    std::uint16_t line_ndx = 0, seg_ndx = 0;
    std::uint32_t flags = 0;  // with route_node_flag::gcBearingChange
};

// A landmark or junction to tell a maneuver by.
struct GuidanceCue_t {
    std::uint32_t id = gcNone;  // of a link or a landmark
    std::uint32_t node_id = gcNone;
    std::uint32_t distance = 0;  // 0: unknown
    std::uint16_t flags = 0;
    std::uint8_t type = 0;
    bool valid = false;
};

struct MDB_rte_natural_guidance_route_info_type {
    std::array<GuidanceCue_t, 4> cues;
    std::uint16_t node_index = 0;
    std::uint8_t cue_count = 0;
};

struct MDB_rte_type {
    std::uint32_t node_count = 0;
    std::uint16_t map_change_count = 0;  // of `jump_records`
    std::uint32_t zone_count = 0;
    std::uint32_t toll_position_count = 0;
    bool start_flag = false, goal_flag = false;  // that end lies in a no-through zone

    std::uint32_t total_distance = 0;  // metres
    std::uint32_t total_time = 0;      // gcNone when a dynamic delay is unknown
    std::uint32_t total_cost = 0;
    std::uint32_t turn_cost_total = 0;
    // From the start to the first node.
    std::uint32_t base_distance = 0, base_time = 0, base_cost = 0;

    MDB_rte_jump_type* jump_records = nullptr;
    std::uint32_t* zone_ids = nullptr;
    std::uint32_t* zone_node_indexes = nullptr;
    scposn_type* toll_positions = nullptr;
    std::uint32_t* toll_node_indexes = nullptr;
    MDB_rte_node_id_type* nodes = nullptr;

    // Whether the route enters an environmental zone or meets a toll, and where it first does.
    bool env_zone_entered = false, toll_entered = false;
    std::uint32_t env_zone_node_index = gcNone, toll_node_index = gcNone;

    std::uint32_t guidance_record_count = 0;
    MDB_rte_natural_guidance_route_info_type* guidance_records = nullptr;
    std::uint32_t spare = gcNone;

    // For each node with route_node_flag::gcPassesVia, how many it passes.
    std::uint8_t* shape_match = nullptr;
    std::uint8_t shape_match_len = 0;
};
static_assert(sizeof(MDB_rte_type) == 144);

}  // namespace unt
