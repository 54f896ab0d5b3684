#pragma once

#include <cstdint>

#include "RTE/records/route.h"
#include "UNT/road/goal.h"

// The maneuver byte of a route's node, and the angles that decide it. Angles are in 1/256 of a
// turn, clockwise; a turn is the bearing on leaving less that on arriving.
namespace unt::guide {

using Node_t = MDB_rte_node_id_type;

// The low five bits of a maneuver byte. udb::Maneuver_t keeps them in the user's routes under names
// of its own (UDB/maps/maneuver.h), where 22 and 23 are the ends of a leg.
enum Code_t : std::uint8_t {
    NoManeuver = 0,
    SlightRight,
    Right,
    SharpRight,
    UTurn,
    SharpLeft,
    Left,
    SlightLeft,
    Straight,
    ViewOnly,
    TakeRamp,
    LeaveRamp,
    EnterFerry,
    LeaveFerry,
    EnterRoundabout,
    ExitRight,  // of a roundabout; bits 6 and 7 count the exits before it
    ExitLeft,
    FastRoadTurn,   // in the base map
    LateExitRight,  // as ExitRight, with four more exits
    LateExitLeft,
    BeforeBorder,  // of a map; bits 5 to 7 are a JumpKind_t
    BehindBorder,
    KeepLeft = 24,
    KeepRight,
    RoadChange,
    TollBooth,
};

// The upper three bits of a maneuver byte. What they mean depends on the code.
inline constexpr std::uint8_t gcCodeBits = 0x1F, gcUpperBits = 0xE0, gcTopBits = 0xC0;
inline constexpr std::uint8_t gcSkipName = 1 << 5;
inline constexpr std::uint8_t gcInSpan = 1 << 6, gcRampOnLeft = 1 << 6, gcAttributeEnds = 1 << 6,
                              gcFromVeryFastRoad = 1 << 6;
inline constexpr std::uint8_t gcStayOnRamp = 1 << 7, gcRampIsExit = 1 << 7,
                              gcFoundByHeading = 1 << 7;
inline constexpr unsigned gcJumpKindAt = 5, gcExitIndexAt = 6;

enum class JumpKind_t : std::uint8_t {
    Plain,
    IntoBaseMap,
    OutOfBaseMap,
    SeriesForward,
    SeriesBackward
};

// Indexes of the configuration's `attr_enable`.
enum Option_t { NoKeepAfterRamp, NoChoiceNoManeuver, SilentForced, NoViewOnly };

// Values of route_node_flag::gcLaneState.
enum class Lanes_t : std::uint8_t { None, Start, Run, Boundary };
inline constexpr unsigned gcLaneStateAt = 10;

constexpr bool IsAnyOf(auto value, auto... choices) {
    return ((value == choices) || ...);
}
constexpr bool Within(int value, int first, int last) {
    return first <= value && value <= last;
}
constexpr std::uint8_t Reversed(std::uint8_t bearing) {
    return bearing + 128;
}
// How far from straight ahead, to either side: 0 to 128.
constexpr int Deviation(std::uint8_t turn) {
    return turn <= 128 ? turn : 256 - turn;
}
constexpr std::uint8_t AngleAt(const MDB_rte_goal_type& goal, bool a) {
    return a ? goal.angle_a : goal.angle_b;
}
constexpr Code_t rte_get_turn_maneuver(std::uint8_t turn) {
    const int off = Deviation(turn);
    const bool isRight = turn < 128;
    if (off < 16 || off == 128) {
        return off == 128 ? UTurn : NoManeuver;
    }
    if (off < 32) {
        return isRight ? SlightRight : SlightLeft;
    }
    if (off <= 96) {
        return isRight ? Right : Left;
    }
    return isRight ? SharpRight : SharpLeft;
}

constexpr bool IsKeep(Code_t code) {
    return IsAnyOf(code, KeepLeft, KeepRight);
}
constexpr Code_t CodeOf(const Node_t& node) {
    return static_cast<Code_t>(node.maneuver & gcCodeBits);
}
// Of the bits that were there, only `kept` stay.
constexpr void SetCode(Node_t& node, std::uint8_t code, std::uint8_t kept = gcUpperBits) {
    node.maneuver = (node.maneuver & kept) | code;
}
// The maneuver stands for that of the next node too.
constexpr void SetJointCode(Node_t& node, Code_t code) {
    SetCode(node, code | gcSkipName, gcTopBits);
}
constexpr bool IsJump(const Node_t& node) {
    return IsAnyOf(CodeOf(node), BeforeBorder, BehindBorder);
}
constexpr JumpKind_t JumpKindOf(const Node_t& node) {
    return static_cast<JumpKind_t>(IsJump(node) ? node.maneuver >> gcJumpKindAt : 0);
}
// Whether the road goes on at the node in the next map of its series as if there were no border.
constexpr bool IsSeam(const Node_t& node) {
    return node.maneuver == BeforeBorder;
}
// Whether the road of the jump lies in the map behind the border.
constexpr bool SnapsAhead(JumpKind_t kind) {
    return IsAnyOf(kind, JumpKind_t::IntoBaseMap, JumpKind_t::SeriesForward);
}
constexpr std::uint32_t MapOfLink(const Node_t& node, const Node_t& next) {
    return CodeOf(node) == BeforeBorder && SnapsAhead(JumpKindOf(node)) ? next.map_id : node.map_id;
}
// A span is one maneuver over several nodes, as the map has worked it out.
constexpr bool IsInSpan(const Node_t& node) {
    const Code_t code = CodeOf(node);
    return (node.maneuver & gcInSpan) != 0 &&
           (code <= ViewOnly || code == LeaveRamp || IsKeep(code));
}

constexpr bool Has(const Node_t& node, std::uint32_t anyOf) {
    return (node.flags & anyOf) != 0;
}
constexpr void SetFlag(Node_t& node, std::uint32_t flag, bool on) {
    node.flags = on ? node.flags | flag : node.flags & ~flag;
}
constexpr bool HasLink(const Node_t& node) {
    return node.link_id != gcNoId24;
}
// The direction of the adjacency by which the node is left.
constexpr bool DirectionOf(const Node_t& node) {
    return Has(node, route_node_flag::gcAlongLink);
}
constexpr std::uint8_t TurnIn(std::uint32_t flags) {
    return (flags & route_node_flag::gcBearingChange) * 4;
}
constexpr void SetTurn(Node_t& node, std::uint8_t turn) {
    node.flags = (node.flags & ~route_node_flag::gcBearingChange) | turn / 4;
}
constexpr Lanes_t LanesOf(const Node_t& node) {
    return static_cast<Lanes_t>(Bits(node.flags, gcLaneStateAt, 2));
}
constexpr void SetLanes(Node_t& node, Lanes_t lanes) {
    node.flags = WithBits(node.flags, gcLaneStateAt, 2, static_cast<std::uint32_t>(lanes));
}
constexpr bool HasLanes(const Node_t& node) {
    return IsAnyOf(LanesOf(node), Lanes_t::Start, Lanes_t::Run);
}

}  // namespace unt::guide
