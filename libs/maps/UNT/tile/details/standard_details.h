#pragma once

#include <cstdint>

#include "UNT/tile/details/point_details.h"

namespace unt {

// Reads the record of LBL that `pinfo_ref` names; `poi_class` must be set too. NotFound for one
// beyond the table.
Status_t ReadStandardDetails(MDB_work_area_type& wa, MDB_upinfo_tag_type& info,
                             std::uint32_t options);

}  // namespace unt
