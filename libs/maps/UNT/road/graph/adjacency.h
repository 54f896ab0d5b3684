#pragma once

#include <cstddef>
#include <cstdint>

#include "UNT/core/bytes.h"
#include "UNT/road/config/speed_classes.h"

namespace unt {

// The most that a node may have.
inline constexpr std::size_t gcMaxAdjacencies = 30;

// In `flags`: single bits as masks, fields by their first bit.
namespace adj_flag {
inline constexpr std::uint32_t gcClosedBackward = 1 << 0;  // one-way, for the backward search
inline constexpr std::uint32_t gcClosedForward = 1 << 1;
inline constexpr std::uint32_t gcDirection = 1 << 2;     // which way along its link it runs
inline constexpr std::uint32_t gcContinuation = 1 << 5;  // of the link of the record before
inline constexpr std::uint32_t gcTruckRoute = 1 << 6;
inline constexpr std::uint32_t gcToll = 1 << 27;
inline constexpr std::uint32_t gcCurved = 1U << 31;  // `end_heading` and `curve` are known

inline constexpr unsigned gcSurfaceAt = 3;
inline constexpr unsigned gcSurfaceBits = 2;
inline constexpr unsigned gcRecordLevelAt = 11;
inline constexpr unsigned gcSpeedClassAt = 14;
inline constexpr unsigned gcLinkLevelAt = 28;
inline constexpr unsigned gcFieldBits = 3;  // of the two levels and the speed class
inline constexpr unsigned gcAccessClassesAt = 17;
inline constexpr unsigned gcAccessClassesBits = 10;
}  // namespace adj_flag

// In `access`: single bits as masks, fields by their first bit.
namespace adj_access {
inline constexpr std::uint16_t gcMph = 1 << 3;
inline constexpr std::uint16_t gcTunnel = 1 << 4;
inline constexpr std::uint16_t gcControlledAccess = 1 << 5;
inline constexpr std::uint16_t gcNoThroughZone = 1 << 7;  // in a map that marks such zones
inline constexpr std::uint16_t gcSharpTurnAllowed = 1 << 8;
inline constexpr std::uint16_t gcUrban = 1 << 9;
inline constexpr std::uint16_t gcClosedToActivity = 1 << 15;  // that of the configuration

inline constexpr unsigned gcSpeedStepAt = 0;
inline constexpr unsigned gcSpeedStepBits = 3;
inline constexpr unsigned gcLinkTypeAt = 10;
inline constexpr unsigned gcLinkTypeBits = 5;
}  // namespace adj_access

// A stretch of road from a node to a neighbour in the same map. Headings are in 1/256 of a turn,
// clockwise from north.
struct MDB_adj_node_info_type {
    std::uint32_t node = 0;     // the neighbour
    std::uint32_t link_id = 0;  // gcNone for a step into another map
    std::uint32_t length_m = 0;
    std::uint32_t length_units = 0;  // semicircles
    std::uint32_t flags = 0;
    std::uint32_t first_node = 0;  // of a continuation the link's first neighbour, else `node`
    std::uint32_t adj_prfrd_mask = 0;
    std::uint8_t link_idx = 0;  // in the node's block; 255: none
    std::uint8_t heading = 0;
    std::uint8_t end_heading = 0;
    std::uint8_t curve = 0;  // the straight line's share of the length, in 1/256
    std::uint16_t access = 0;
    std::uint8_t format_bits = 0;    // what the reader of format 2 notes for itself
    std::uint8_t adj_lnk_byte2 = 0;  // bits 0 and 1 are not known; bit 2: a footpath
    std::uint16_t level_ext = 0;     // bits 0 to 5 go on with the access classes of `flags`
    std::uint8_t adj_lnk_byte = 0;   // not known
    std::uint16_t speed = 0;         // tenths of a metre a second; 0 until the search assigns it
    std::uint8_t list_pos = 0;       // among the node's records
    std::uint8_t link_pos = 0;       // among the node's links
    std::int16_t adj_flags3 = 0;     // bit 0: in an access group
    std::int16_t adj_lnk_extra = 0;  // not known
    std::uint32_t adj_popularity_no = 0;

    // The search has rules for these, but no reader sets them: where maps keep them is not known.
    bool is_narrow = false;
    bool destination_access = false;  // lifts the bans of the configuration
    bool fits_vehicle = false;        // is known to suit the size and the load of a truck
    bool is_flagged = false;
    std::uint8_t curve_value = 0;  // of a flagged link

    constexpr bool HasLink() const { return link_id != gcNone; }
    constexpr bool Direction() const { return (flags & adj_flag::gcDirection) != 0; }
    constexpr bool IsContinuation() const { return (flags & adj_flag::gcContinuation) != 0; }
    constexpr bool IsUrban() const { return (access & adj_access::gcUrban) != 0; }
    constexpr bool IsToll() const { return (flags & adj_flag::gcToll) != 0; }
    // From the node to the neighbour as the crow flies.
    constexpr std::uint32_t StraightMetres() const {
        return (flags & adj_flag::gcCurved) != 0
                   ? static_cast<std::uint32_t>(std::uint64_t{length_m} * curve / 256)
                   : length_m;
    }
    constexpr bool Has(std::uint16_t accessBit) const { return (access & accessBit) != 0; }
    constexpr bool IsInAccessGroup() const { return Bit(adj_flags3, 0); }
    constexpr bool HasLaneGuidance() const { return Bit(level_ext, 7); }
    // What the mark means is not known. The rules that heed it would suit a carriageway of a
    // divided road.
    constexpr bool IsMarked() const { return Bit(level_ext, 15); }
    // Nobody knows what for. Such roads cost a walker more where there is public transport.
    constexpr bool IsFlaggedForWalkers() const { return Bits(adj_lnk_byte2, 0, 3) == 1; }
    constexpr std::uint8_t SurfaceClass() const {
        return Bits(flags, adj_flag::gcSurfaceAt, adj_flag::gcSurfaceBits);
    }

    // Routing levels: that of the node's record, and that of the link itself.
    constexpr std::uint8_t RecordLevel() const { return FlagField(adj_flag::gcRecordLevelAt); }
    constexpr std::uint8_t LinkLevel() const { return FlagField(adj_flag::gcLinkLevelAt); }

    // A set bit shuts that kind of vehicle out.
    constexpr std::uint16_t AccessClasses() const {
        return Bits(flags, adj_flag::gcAccessClassesAt, adj_flag::gcAccessClassesBits) |
               level_ext << adj_flag::gcAccessClassesBits;
    }

    constexpr std::uint8_t LinkType() const {
        return Bits(access, adj_access::gcLinkTypeAt, adj_access::gcLinkTypeBits);
    }
    constexpr SpeedPair_t SpeedPair() const {
        const std::uint8_t step =
            Bits(access, adj_access::gcSpeedStepAt, adj_access::gcSpeedStepBits);
        return {FlagField(adj_flag::gcSpeedClassAt), step, (access & adj_access::gcMph) != 0};
    }
    constexpr void SetSpeedPair(SpeedPair_t pair) {
        flags = WithBits(flags, adj_flag::gcSpeedClassAt, adj_flag::gcFieldBits, pair.speed_class);
        access =
            WithBits(access, adj_access::gcSpeedStepAt, adj_access::gcSpeedStepBits, pair.step);
        access = pair.mph ? access | adj_access::gcMph : access & ~adj_access::gcMph;
    }

private:
    constexpr std::uint8_t FlagField(unsigned at) const {
        return Bits(flags, at, adj_flag::gcFieldBits);
    }
};

}  // namespace unt
