#pragma once

#include <cstdint>

#include "RTE/calculation/request.h"

namespace unt {

struct MDB_rte_trk_2_arte_opts_type {
    // Every probe counts, a road is taken as soon as it is near, and one-way roads either way.
    bool exact_track = false;
};

inline void MDB_trk_2_arte_init_opts(MDB_rte_trk_2_arte_opts_type& options) {
    options = {};
}

// May be added to the count of points: the progress then runs to 25 percent.
inline constexpr std::uint32_t gcQuarterProgress = 1U << 31;

// Makes a route of a recorded track. It runs on roads wherever the track stays within the request's
// `max_dist` of them, and in straight lines elsewhere; those have no length. Its entries have their
// kind (tracks/entries.h) as their `maneuver`, and the low bits of each point's latitude tell its
// own (tracks/points.h). Of the configuration only the vehicle and `custom_speeds` count.
//
// The route lies in the buffer as after MDB_calc_route(). Full when that is too small. Failure for
// fewer than two points, and when the caller has cancelled. Without a progress callback, a track
// that leaves the maps is NotFound, and a damaged map fails it.
RouteCode_t MDB_trk_2_arte_opt(MDB_rte_srch_wa_type& request, const scposn_type* points,
                               std::uint32_t count,
                               const MDB_rte_trk_2_arte_opts_type* options = nullptr);

}  // namespace unt
