#pragma once

#include <cstdint>

#include "UNT/core/work_area.h"
#include "UNT/tile/aux_info.h"
#include "UNT/tile/features/records.h"

// The records of a region's extended sections. Not read yet: see UNT/unbuilt.h.
namespace unt {

Status_t mdb_aux_get_common(MDB_work_area_type& wa, MDB_finfo_type& section,
                            mdb_ual_type_tag& shape, std::uint16_t mode, MDB_aux_info_type* aux,
                            MDB_finfo_type& refinements, bool isArea);
Status_t mdb_aux_get_pnt(MDB_work_area_type& wa, MDB_upnt_type& point, MDB_aux_info_type* aux);
bool mdb_map_func_is_pnt_enabled(const MDB_work_area_type& wa, std::uint16_t type);

}  // namespace unt
