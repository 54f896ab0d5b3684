#pragma once

#include <cstdint>
#include <optional>

#include "RTE/tracks/work_area.h"

// Where on the track a run on the roads probes next. `resolution` is that of the run's map.
namespace unt::trk {

struct Step_t {
    Probe_t probe;
    std::uint32_t length = 0;      // of the segment whose midpoint is probed, in semicircles
    std::optional<Index_t> via{};  // the point that its legs are to leave the road for
    Index_t passed_over = 0;       // further points that it deals with
    bool is_at_segment_end = false;
    bool allows_lookahead = true;
};

// Probes between point `at` and the next, or at the point itself if it is a via, a segment's end or
// the last. Failure when the points that a segment's end passes over have no end.
Status_t PlanStep(const trk_wa_t& wa, Index_t at, std::uint8_t resolution, Step_t& step);

// The last point from `from` on that needs no probe, because the track goes straight on along the
// link of the goal.
Index_t LookAhead(trk_wa_t& wa, Index_t from, const MDB_rte_goal_type& goal,
                  std::uint8_t resolution);

}  // namespace unt::trk
