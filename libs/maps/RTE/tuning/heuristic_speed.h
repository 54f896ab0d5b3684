#pragma once

#include <cstdint>

#include "RTE/tuning/tables.h"
#include "UNT/road/config/config.h"

// The search estimates the rest of a trip as a straight line at one speed. A lower one drives it
// harder towards its target: it needs less memory, and may miss the best route.
namespace unt {

// The tables and the radius files have two variants. The search uses this one.
inline constexpr std::uint8_t gcSearchVariant = 0;

namespace Rte {

// In metres a second.
struct HeurSpeedRange_t {
    std::uint8_t long_trip = 0;
    std::uint8_t short_trip = 0;
};

struct RegionHeurSpeedRanges {
    std::array<PerStyle_t<HeurSpeedRange_t>, 2> variants;

    const HeurSpeedRange_t& RangeForAvoidance(SwitchingStyle_t style, bool variant) const {
        return EntryFor(variants[variant], style);
    }
};

}  // namespace Rte

// Chooses `cfg.heur_speed`, unless the caller has set one.
void mdb_determine_initial_heuristic_speed(MDB_rte_cfg_type& cfg, const scposn_type& start,
                                           const scposn_type& goal, std::uint64_t bufferSize);

}  // namespace unt
