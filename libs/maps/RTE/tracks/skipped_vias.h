#pragma once

#include <span>

#include "RTE/tracks/paths.h"
#include "RTE/tracks/work_area.h"

namespace unt::trk {

// A via of a run.
struct PassedVia_t {
    Index_t point;
    bool isOnPath;  // its probe was used, and all paths have its excursion
};

// Adds to a path the excursions to vias at which no probe was used. `vias` are all since the last
// call, in rising order. One whose roads the path has not passed between the vias before and behind
// it is given up. No other head may have a path.
Status_t insert_skipped_vias(trk_wa_t& wa, Paths_t& paths, trk_path_head_t& head,
                             std::span<const PassedVia_t> vias, std::uint8_t resolution);

}  // namespace unt::trk
