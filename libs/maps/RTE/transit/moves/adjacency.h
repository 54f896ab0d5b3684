#pragma once

#include <cstdint>
#include <optional>

#include "GEO/position.h"
#include "RTE/transit/units.h"
#include "UNT/core/file.h"

// The moves between roads, the accesses of stations, and stops.
namespace unt {

struct _MDB_multi_nod_wa_type;
struct MDB_rte_nod_wa_type;
struct MDB_rte_node_block_type;
struct MDB_rte_node_info_type;
struct RTE_position_factor_type;

inline constexpr std::size_t gcMaxTransitAdjacencies = 128;

// What a move leads to, and what a search stands on. An access is one place for those who come from
// the street, and another for those who come from a stop.
enum class TransitPlace_t : std::uint8_t { WayIn = 0, WayOut = 1, Stop = 2, Road = 3 };

// In `adj_flags`: single bits as masks, fields by their first bit.
namespace transit_flag {
// For a move onto a road or off one: which way it runs along its link.
inline constexpr std::uint16_t gcDirection = 1 << 0;

// Only of an access.
inline constexpr std::uint16_t gcFeature1 = 1 << 1;
inline constexpr std::uint16_t gcFeature2 = 1 << 2;
inline constexpr std::uint16_t gcFeature3 = 1 << 3;
inline constexpr std::uint16_t gcAttribute2 = 1 << 6;
inline constexpr std::uint16_t gcAttribute1 = 1 << 7;

inline constexpr unsigned gcSubKindAt = 4;  // of its features; 0: they don't matter
inline constexpr unsigned gcSideAt = 8;
inline constexpr unsigned gcFieldBits = 2;  // of gcSubKindAt and gcSideAt
}  // namespace transit_flag

inline constexpr std::uint8_t gcNoAccessSide = 2;

struct _RTE_multimodal_adj_type {
    std::uint32_t target = gcNone;  // a road node, an access or a stop
    std::uint32_t link = gcNone;    // of a ride its strand; a move inside a station has none
    std::uint32_t map_id = 0;       // of the target
    std::uint32_t time = 0;         // seconds; without a cost record the metres of a walk

    // Seconds. Departures count from midnight, the next one on into the following day, or gcNone
    // when there is none. Only scheduled rides have any.
    std::uint32_t departure = gcNone, next_departure = gcNone, wait = 0;

    std::uint32_t walk_link = 0, walk_access = 0;  // metres along the road, and from there
    scposn_type position{};                        // of the target
    std::uint8_t mode = 0;
    std::uint8_t day = 0;  // the filter's
    TransitPlace_t kind = TransitPlace_t::WayIn;
    std::uint16_t adj_flags = 0;

    constexpr bool Has(std::uint16_t flag) const { return (adj_flags & flag) != 0; }
    constexpr bool Direction() const { return Has(transit_flag::gcDirection); }
    constexpr std::uint8_t SubKind() const { return Field(transit_flag::gcSubKindAt); }
    // The side of the road on which the access lies: 0 or 1, or gcNoAccessSide.
    constexpr std::uint8_t AccessSide() const { return Field(transit_flag::gcSideAt); }

private:
    constexpr std::uint8_t Field(unsigned at) const {
        return Bits(adj_flags, at, transit_flag::gcFieldBits);
    }
};

// Where the moves are read from. What the wanted readers don't need may be missing.
struct _RTE_multi_adj_wa_type {
    const _MDB_multi_nod_wa_type* multi_wa = nullptr;  // for segments and the stops of accesses
    const MDB_rte_nod_wa_type* map = nullptr;          // for accesses on roads
    const MDB_rte_node_block_type* block = nullptr;    // of a road node
    const MDB_rte_node_info_type* node = nullptr;
    const RTE_position_factor_type* pos_factor = nullptr;  // or straight lines have their own
    const FilePos_t* access_pos = nullptr;  // as rte_get_pedestrian_adjs() gives it; or it is found
};

inline constexpr std::uint16_t gcAllTransitModes = 0xFFFF;

struct _RTE_multi_adj_filter {
    std::uint16_t mode_mask = 0;    // a bit for each mode
    std::uint16_t time_of_day = 0;  // minutes; when the moves begin or, arriving by, end
    std::uint8_t day_of_week = 0;   // 1, Sunday, to 7

    // The moves from a way out, a road node, a stop and a way in.
    bool read_node_accesses = false, read_entrances = false;
    bool read_segments = false, read_access_stop = false;

    bool use_schedules = false, arrive_by = false;
    std::optional<std::uint32_t> target_filter{}, strand_filter{};
};

// What the moves cost someone who comes to a stop.
struct _RTE_multi_adj_cost_type {
    std::uint32_t entry_strand = gcNone;  // on which one has come

    // Minutes: for changing lines, for getting to the platform, more for a line of another company
    // or of another system, and for staying on a line that has no schedule.
    std::uint16_t transfer_minutes = 0, access_in_minutes = 0;
    std::uint16_t same_system_minutes = 0, other_system_minutes = 0;
    std::uint16_t stay_minutes = 0;

    ModeSpeeds_t speeds{};
};

}  // namespace unt
