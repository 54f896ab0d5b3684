#pragma once

#include <cstdint>

#include "UNT/core/work_area.h"
#include "UNT/tile/features/records.h"

// The records of a region's standard sections. Each reader takes an emptied record whose reference
// names a feature of the current region, with its sections loaded. NotFound when the section ends
// before that feature, or its type is not wanted.
namespace unt {

// Reads an area, or with `line` the shape of that line.
Status_t mdb_get_common(MDB_work_area_type& wa, mdb_ual_type_tag& shape, std::uint16_t mode,
                        LineAttributes_t* line);

Status_t ReadStandardPoint(MDB_work_area_type& wa, MDB_upnt_type& point);

// Reads a point whose record lies at a known offset in the region's data.
Status_t ReadStandardPointAt(MDB_work_area_type& wa, MDB_upnt_type& point, std::uint32_t offset);

// The points of fixed size. They count first in references, although they lie second.
std::uint16_t IndexedPointCount(const RegionState_t& region);

}  // namespace unt
