#pragma once

#include "RTE/tracks/work_area.h"

namespace unt::trk {

// Follows the track on the roads from the point behind `first`, for as long as it stays on them,
// and appends the best path to the entries. A run that is not plausible leaves its points as
// off-road entries instead. `last` gets the last point that was dealt with, `first` at least.
//
// `roads` are the alternatives that it begins on. At each probe it keeps, for every road near, the
// cheapest way there from the roads of the probe before.
Status_t FollowRoads(trk_wa_t& wa, Index_t first, const Alternatives_t& roads, Index_t& last);

}  // namespace unt::trk
