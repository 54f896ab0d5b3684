/*
 * Turns the totals of a path and the details of a move into an entry of a transit search.
 * Distances become seconds through a speed, and seconds become cost through the weight of a mode.
 * The totals are checked against the limits of the search and against the 16 bits an entry has for
 * each. MakeEntry fills in the totals and SetMove the move; node and parent are left to the
 * caller, who must set them before the entry goes into a list, since they belong to its key.
 */
#include "RTE/transit/search/new_entry.h"

#include <algorithm>
#include <limits>

#include "RTE/transit/search/lists.h"

namespace unt {
namespace {

using Entry_t = _rte_multi_entry_type;
using Workspace_t = _rte_multimodal_ws_type;

// 65535 still fits; 65536 would be stored as 0 and make a long way look free.
bool FitsEntry(const PathTotals_t& totals) {
    constexpr std::uint16_t cMost = std::numeric_limits<std::uint16_t>::max();
    return totals.cost <= cMost && totals.elapsed <= cMost && totals.walk_distance <= cMost &&
           totals.heuristic <= cMost;
}

// Rides of the day after the start, or arriving by a time those of the day before, may be near.
bool IsNearMidnight(const Workspace_t& ws, const Entry_t& entry) {
    constexpr std::uint32_t cMargin = 60;  // minutes
    const std::uint32_t minutes = (entry.heuristic + entry.elapsed) / 60;
    // Adding on both sides avoids an unsigned difference that would wrap below 0. Arriving by
    // minute 90 with 30 minutes on the path, 30 + 60 >= 90 holds.
    return ws.arrive_by ? minutes + cMargin >= ws.start_minute
                        : ws.start_minute + minutes + cMargin >= gcMinutesPerDay;
}

}  // namespace

// MakeEntry repeats only the test for 16 bits, so the other limits hold only if they are asked for
// here.
bool IsWithinLimits(const Workspace_t& ws, const PathTotals_t& totals) {
    return FitsEntry(totals) && totals.walk_distance <= ws.config->max_walk_distance &&
           totals.heuristic <= ws.heuristic_bound &&
           !(ws.arrive_by && IsTooLate(*ws.config, totals.elapsed));
}

Status_t MakeEntry(Workspace_t& ws, const PathTotals_t& totals, Entry_t*& entry) {
    if (!FitsEntry(totals)) {
        return Status_t::NotFound;
    }
    entry = AllocateEntry(ws);
    if (entry == nullptr) {
        return Status_t::Full;
    }
    entry->cost = totals.cost;
    entry->elapsed = totals.elapsed;
    entry->walk_distance = totals.walk_distance;
    entry->heuristic = totals.heuristic;
    // Reads the heuristic and the elapsed time from the entry, so it comes after them.
    entry->near_day_boundary = IsNearMidnight(ws, *entry);
    return Status_t::Ok;
}

std::uint32_t EstimatedSeconds(const Workspace_t& ws, const scposn_type& from,
                               const scposn_type& to, std::uint32_t speed) {
    const std::uint32_t distance = MDB_estimate_distance_sc(from, to, ws.pos_factor.cos_lat);
    return ModeSpeed_t{speed}.SecondsFor(MetresOf(distance));
}

std::uint32_t SecondsToTarget(const Workspace_t& ws, const scposn_type& from, std::uint32_t speed) {
    return EstimatedSeconds(ws, from, ws.CurrentSide().target_goal->posn, speed);
}

std::uint32_t CarriedSeconds(const Workspace_t& ws, std::uint32_t metres, std::uint8_t speedClass) {
    // A speed of 0 in the configuration means the default of that class.
    const std::uint16_t speed = ws.route_config->speeds[speedClass];
    constexpr std::uint32_t cPerMetre = 10;
    return ModeSpeed_t{speed != 0 ? speed : gcDefaultClassSpeeds[speedClass], cPerMetre}.SecondsFor(
        metres);
}

std::uint64_t WeightedCost(const Workspace_t& ws, std::uint8_t mode, std::uint64_t seconds) {
    constexpr unsigned cUnitWeight = 128;
    // A weight of 128 leaves the seconds as they are; 192 makes 900 of 600. Dividing first would
    // lose the remainder.
    return seconds * ws.config->mode_weight[mode] / cUnitWeight;
}

// Someone who goes backwards from the destination comes in where they will leave.
MoveTime_t TimeOf(const Workspace_t& ws, const _RTE_multimodal_adj_type& adj,
                  std::uint32_t travelSeconds) {
    const _MDB_rte_multi_config_type& cfg = *ws.config;
    std::uint64_t extra = 0, travel = travelSeconds;
    switch (adj.kind) {
        case TransitPlace_t::WayIn:
            extra = ws.arrive_by ? cfg.access_out_time : cfg.access_in_time;
            break;
        case TransitPlace_t::WayOut:
            extra = ws.arrive_by ? cfg.access_in_time : cfg.access_out_time;
            break;
        case TransitPlace_t::Stop:
            extra = adj.wait;
            // The minimum applies to the ride without the wait: 20 seconds with a minimum of 60
            // and a wait of 300 make 360.
            travel = std::max<std::uint64_t>(travel, cfg.min_leg_time);
            break;
        case TransitPlace_t::Road:
            break;
    }
    return {travel + extra, cfg.prefer_transit ? extra / 2 : 0};
}

void LeaveClosedRoads(Workspace_t& ws) {
    MultimodalSide_t& side = ws.CurrentSide();
    if (!side.target_goal->Has(goal_flag::gcControlledAccess)) {
        // Only ever switched off here, and for the current side alone.
        side.restricted_allowed = false;
    }
}

void SetMove(Entry_t& entry, const _RTE_multimodal_adj_type& adj) {
    entry.via_key = adj.link;
    entry.SetKind(adj.kind);
    entry.via_transit = true;
    entry.direction = adj.Direction();
    // One bit cannot also say that there is no side, so this one does, and the next line depends
    // on it.
    entry.access_side_known = adj.AccessSide() != gcNoAccessSide;
    entry.access_side = entry.access_side_known ? adj.AccessSide() & 1 : 0;
    entry.mode_index = adj.mode;
    entry.waited = adj.wait != 0;
    entry.last_departure = adj.next_departure == gcNone;
}

}  // namespace unt
