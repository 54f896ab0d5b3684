#pragma once

#include <cstdint>

#include "UNT/tile/details/point_details.h"
#include "UNT/tile/extended/point_lists.h"

// The details of the item of a point list. It has its street, city and postal code from the list's
// road, and mostly its house number too: as an offset into the road's range of numbers.
namespace unt {

// Failure for a house number that is stored as an offset, on a road without addresses.
Status_t mdb_get_lpl_epnt_info(MDB_work_area_type& wa, const MDB_upnt_type& item,
                               MDB_upinfo_tag_type& info, std::uint32_t options);

// Needs no road. gcNone for an item without a brand.
Status_t mdb_get_lpl_brand_id(MDB_work_area_type& wa, const MDB_upnt_type& item,
                              std::uint32_t& brand);

}  // namespace unt
