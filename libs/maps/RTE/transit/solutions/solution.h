#pragma once

#include <cstdint>
#include <span>

#include "RTE/transit/moment.h"
#include "UNT/core/bytes.h"

namespace unt {

// In `transit_code`.
namespace transit_code {
enum Maneuver_t : std::uint8_t {
    StayOnBoard = 0,
    EnterStation = 2,
    LeaveStation = 3,
    Board = 4,
    Alight = 5,
    Transfer = 6,
    StartAtStop = 8,
};
inline constexpr std::uint8_t gcManeuver = 0x0F;
inline constexpr std::uint8_t gcSideKnown = 1 << 4;  // of the road, on which the access lies
inline constexpr std::uint8_t gcSide = 1 << 5;
}  // namespace transit_code

// In `node_flags`.
namespace transit_node_flag {
inline constexpr std::uint32_t gcTurnAngle = 0x3F;  // in 1/64 of a turn
inline constexpr std::uint32_t gcDirection = 1 << 6;
inline constexpr std::uint32_t gcOriginHalf = 1 << 13;  // of a trip that arrives by a time
inline constexpr std::uint32_t gcLastDeparture = 1 << 14;
inline constexpr std::uint32_t gcIsAccess = 1 << 15;
}  // namespace transit_node_flag

// A place on the way, and the leg that leaves it.
struct _MDB_rte_multi_sol_node_type {
    static constexpr std::uint8_t cNoManeuver = 31;  // of a transit place

    // Either this or `transit_place` is gcNone.
    std::uint32_t road_node = gcNone;
    std::uint32_t transit_place = gcNone;  // a stop's or an access's number

    std::uint32_t leg_link = gcNone;  // its link or strand
    std::uint32_t leg_map = 0;        // the place's
    std::uint32_t node_flags = 0;
    std::uint32_t leg_time = 0, leg_wait = 0;  // seconds
    std::uint32_t leg_walk = 0;                // metres
    date_type node_date{};                     // at the place; where one boards, of the departure
    time_type node_time{};
    date_type next_date{};  // of the departure after that
    time_type next_time{};
    std::uint8_t maneuver = 0;  // of a road, in the low five bits
    std::uint8_t transit_code = 0;
    std::uint8_t leg_mode = 0;
    std::uint8_t leg_speed_class = 0;

    constexpr bool Has(std::uint32_t flag) const { return (node_flags & flag) != 0; }
    constexpr bool IsRoad() const { return transit_place == gcNone; }
    constexpr bool IsAccess() const { return !IsRoad() && Has(transit_node_flag::gcIsAccess); }
    constexpr bool IsStop() const { return !IsRoad() && !Has(transit_node_flag::gcIsAccess); }

    constexpr void FlipAccessSide() {
        const bool isKnown = (transit_code & transit_code::gcSideKnown) != 0;
        transit_code ^= isKnown ? transit_code::gcSide : 0;
    }

    constexpr Moment_t Moment() const { return {node_date, node_time}; }
    constexpr void SetMoment(const Moment_t& moment) {
        node_date = moment.date;
        node_time = moment.time;
    }
};

// A way from the origin to the destination. It lies in the caller's memory.
struct _MDB_rte_multi_sol_type {
    date_type sol_date{};  // of the arrival
    time_type sol_time{};
    std::uint32_t total_time = 0;  // seconds
    std::uint32_t total_walk = 0;  // metres
    std::uint32_t start_walk = 0;  // from where the timed side starts to its first node
    std::uint32_t start_time = 0;
    bool no_schedules = false;  // the transit file has none
    std::uint8_t sol_transfers = 0;
    std::uint32_t node_count = 0;
    _MDB_rte_multi_sol_node_type* nodes = nullptr;

    constexpr Moment_t Arrival() const { return {sol_date, sol_time}; }
    constexpr void SetArrival(const Moment_t& arrival) {
        sol_date = arrival.date;
        sol_time = arrival.time;
    }
    std::span<_MDB_rte_multi_sol_node_type> Nodes() const { return {nodes, node_count}; }
};

}  // namespace unt
