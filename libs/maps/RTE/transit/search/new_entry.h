#pragma once

#include <cstdint>

#include "RTE/transit/search/records.h"

// The way from a step of a transit search to an entry of its lists.
namespace unt {

// What the whole path to a place would come to. It may be more than an entry can hold.
struct PathTotals_t {
    std::uint64_t cost = 0;
    std::uint64_t elapsed = 0;        // seconds
    std::uint64_t walk_distance = 0;  // metres
    std::uint32_t heuristic = 0;      // seconds from there to the target
};

// Whether a path may come to so much. Arriving by a time, one must not have to leave too early.
bool IsWithinLimits(const _rte_multimodal_ws_type& ws, const PathTotals_t& totals);

// Makes an entry for the current side, whose other members the caller sets. Full when there is no
// memory, and NotFound when it can't hold the totals.
Status_t MakeEntry(_rte_multimodal_ws_type& ws, const PathTotals_t& totals,
                   _rte_multi_entry_type*& entry);

// The time as the crow flies. The speed is in centimetres a second; with 0 it takes no time.
std::uint32_t EstimatedSeconds(const _rte_multimodal_ws_type& ws, const scposn_type& from,
                               const scposn_type& to, std::uint32_t speed);

// The time from a place to the current side's target.
std::uint32_t SecondsToTarget(const _rte_multimodal_ws_type& ws, const scposn_type& from,
                              std::uint32_t speed);
// The time on a ferry or a cable car, whose road is of that speed class.
std::uint32_t CarriedSeconds(const _rte_multimodal_ws_type& ws, std::uint32_t metres,
                             std::uint8_t speedClass);

// What travelling in a mode costs beyond its time.
std::uint64_t WeightedCost(const _rte_multimodal_ws_type& ws, std::uint8_t mode,
                           std::uint64_t seconds);

// What a move to a place takes with all that comes with it: getting into a station or out of it, or
// waiting there.
struct MoveTime_t {
    std::uint64_t seconds = 0;
    std::uint64_t discount = 0;  // from the cost, for those who prefer public transport
};
MoveTime_t TimeOf(const _rte_multimodal_ws_type& ws, const _RTE_multimodal_adj_type& adj,
                  std::uint32_t travelSeconds);

// For an ordinary road or a stop that the side has reached: from then on it keeps off roads that
// are closed to walkers, unless its target may lie on such a one.
void LeaveClosedRoads(_rte_multimodal_ws_type& ws);

// Sets the members that say how the move leads to its target.
void SetMove(_rte_multi_entry_type& entry, const _RTE_multimodal_adj_type& adj);

}  // namespace unt
