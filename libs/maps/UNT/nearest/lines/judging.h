#pragma once

#include <cstdint>

#include "UNT/core/work_area.h"
#include "UNT/nearest/lines/options.h"
#include "UNT/road/links/nearest_line.h"
#include "UNT/tile/features/records.h"

namespace unt {

// Values of `access_match`.
namespace access_match {
inline constexpr std::uint8_t gcOpen = 0, gcOpenToOthers = 1, gcClosed = 2;
}

// Fills in `avoided`, `access_match` and `name_mismatch`, as far as the options ask for them.
// NotFound for a line that is no candidate: one that they need a link of and that has none, and a
// spur of the network whose only node leads nowhere else.
Status_t JudgeLine(MDB_work_area_type& wa, const MDB_uline_type& line, std::uint16_t mode,
                   const mdb_get_nrst_lines_options_type& options, MDB_nrst_linfo_type& info);

}  // namespace unt
