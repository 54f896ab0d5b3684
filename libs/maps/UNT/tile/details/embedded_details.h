#pragma once

#include <cstdint>

#include "UNT/tile/details/point_details.h"

// The details that an extended point has in its class field, which lies at `pos` in RGN. Failure
// for a field of another form.
namespace unt {

// The point's name.
Status_t ReadEmbeddedLabel(const MDB_work_area_type& wa, std::uint32_t pos, std::uint32_t& label);

// `label` is the point's, or gcNone for that of the field.
Status_t mdb_get_embedded_business_info(MDB_work_area_type& wa, std::uint32_t pos,
                                        std::uint32_t label, MDB_upinfo_tag_type& info,
                                        std::uint32_t options);

}  // namespace unt
