#pragma once

#include <cstdint>

#include "GEO/position.h"
#include "UNT/core/bytes.h"
#include "UNT/road/config/speed_classes.h"

namespace unt {

// In `goal_flags`: single bits as masks, fields by their first bit.
namespace goal_flag {
inline constexpr std::uint32_t gcOneWay = 1 << 0;
inline constexpr std::uint32_t gcTowardsA = 1 << 1;  // travel is allowed
inline constexpr std::uint32_t gcTowardsB = 1 << 2;
inline constexpr std::uint32_t gcMovedOntoNode = 1 << 10;
inline constexpr std::uint32_t gcControlledAccess = 1 << 11;
inline constexpr std::uint32_t gcIsStop = 1 << 26;  // `node_a` is one of public transport
inline constexpr std::uint32_t gcInNoThroughZone = 1 << 27;
inline constexpr std::uint32_t gcLaneGuidance = 1 << 28;
inline constexpr std::uint32_t gcInEnvironmentalZone = 1 << 29;
inline constexpr std::uint32_t gcInRestrictionGroup = 1 << 30;
inline constexpr std::uint32_t gcInAccessGroup = 1U << 31;

inline constexpr unsigned gcLinkKindAt = 3;
inline constexpr unsigned gcLevelAt = 6;
inline constexpr unsigned gcFieldBits = 3;
// The speed towards a node: a field for the class, one for the step, and a bit for mph.
inline constexpr unsigned gcSpeedTowardsAAt = 12;
inline constexpr unsigned gcSpeedTowardsBAt = 19;
}  // namespace goal_flag

// A start, destination or via, snapped to a link between two of its nodes. Distances are in
// semicircles, angles in 1/256 of a turn clockwise from north.
struct MDB_rte_goal_type {
    scposn_type posn{};
    std::uint32_t node_a = gcNone;  // the last before the position
    std::uint32_t node_b = gcNone;  // the first after it
    std::uint16_t nodes_before = 0;
    std::uint16_t node_b_ndx = 0;
    std::uint32_t dist_a = 0, dist_b = 0;         // along the link
    std::uint8_t angle_a = 0, angle_b = 0;        // in which each node is approached
    std::uint8_t side_val_a = 0, side_val_b = 0;  // penalties for leaving towards each
    std::uint32_t goal_flags = 0;

    std::uint32_t line_type = 0;  // of the link's first line
    std::uint32_t label_ref = 0;
    std::uint32_t net_ofs = gcNone;  // the link

    // The nearest line, its place in the link, and its nearest segment.
    std::uint32_t feature_ref = 0;
    std::uint16_t line_ndx = 0, seg_ndx = 0;
    scposn_type seg_start{};

    std::uint32_t link_dist = 0;  // from the link's first point
    std::uint32_t map_id = 0;
    std::uint32_t dist = 0;       // of the given position from the road
    std::uint32_t snap_dist = 0;  // `dist`, once the snapping has succeeded
    bool access_ok = false;       // the vehicle may use the road

    constexpr std::uint8_t Level() const { return Field(goal_flag::gcLevelAt); }
    constexpr SpeedPair_t SpeedTowardsA() const { return SpeedAt(goal_flag::gcSpeedTowardsAAt); }
    constexpr SpeedPair_t SpeedTowardsB() const { return SpeedAt(goal_flag::gcSpeedTowardsBAt); }

    // Of the end at node a, or else at node b.
    constexpr std::uint32_t NodeAt(bool a) const { return a ? node_a : node_b; }
    constexpr std::uint32_t DistanceTo(bool a) const { return a ? dist_a : dist_b; }
    constexpr SpeedPair_t SpeedTowards(bool a) const {
        return a ? SpeedTowardsA() : SpeedTowardsB();
    }
    // Whether a route may leave a start by that node, or come to a destination from it.
    constexpr bool MayUse(bool a) const {
        return NodeAt(a) != gcNone && Has(a ? goal_flag::gcTowardsA : goal_flag::gcTowardsB);
    }

    constexpr bool Has(std::uint32_t flag) const { return (goal_flags & flag) != 0; }
    constexpr std::uint8_t LinkKind() const { return Field(goal_flag::gcLinkKindAt); }

    // `at` is one of the two places of a speed in `goal_flags`.
    constexpr void SetSpeedAt(unsigned at, SpeedPair_t pair) {
        constexpr unsigned cBits = goal_flag::gcFieldBits;
        goal_flags = WithBits(goal_flags, at, 2 * cBits + 1,
                              pair.speed_class | pair.step << cBits | pair.mph << 2 * cBits);
    }

private:
    constexpr std::uint8_t Field(unsigned at) const {
        return Bits(goal_flags, at, goal_flag::gcFieldBits);
    }
    constexpr SpeedPair_t SpeedAt(unsigned at) const {
        return {Field(at), Field(at + goal_flag::gcFieldBits),
                Bit(goal_flags, at + 2 * goal_flag::gcFieldBits)};
    }
};

constexpr void mdb_initialize_goal_type(MDB_rte_goal_type& goal, std::uint32_t mapId) {
    goal = {.map_id = mapId};
}

// A circle that a route is to pass through.
struct MDB_rte_shape_point_type {
    scposn_type posn{};
    std::int32_t radius = 0;  // semicircles; with 0 the route passes the nearest road

    constexpr bool IsRegion() const { return radius != 0; }
};

}  // namespace unt
