#pragma once

#include <cstdint>

#include "UNT/core/work_area.h"
#include "UNT/tile/extended/class_fields.h"
#include "UNT/tile/features/records.h"

// The areas, lines and points of a tile. `mode` is a shape_mode; `aux`, when given, receives the
// class fields of an extended feature.
namespace unt {

// Direct reads of the feature that the record's `feature_ref` names, wherever it lies and whatever
// the filters say. NotFound when its region has no such record, or the tile hides its type.
Status_t MDB_get_area(MDB_work_area_type& wa, mdb_ual_type_tag& area, std::uint16_t mode,
                      MDB_aux_info_type* aux = nullptr);
Status_t MDB_get_line(MDB_work_area_type& wa, MDB_uline_type& line, std::uint16_t mode,
                      MDB_aux_info_type* aux = nullptr);
Status_t MDB_get_line_ex(MDB_work_area_type& wa, MDB_uline_type& line, std::uint16_t mode,
                         MDB_aux_info_type* aux, MDB_uline_optional_info_type* info);
Status_t MDB_get_pnt(MDB_work_area_type& wa, MDB_upnt_type& point,
                     MDB_aux_info_type* aux = nullptr);

// Spares the walk through the section. `offset` counts from the start of the region's data, or of
// its extended points.
Status_t MDB_get_pnt_at_offset(MDB_work_area_type& wa, MDB_upnt_type& point, MDB_aux_info_type* aux,
                               std::uint32_t offset);

// Iterations over the features of the current level that meet the search box and pass the filter
// of their kind; NotFound at the end. The box is judged by the points that `mode` asks for.
//
// A work area runs one iteration at a time. Between two steps the caller may read features
// directly, and may shrink the search box.
Status_t MDB_get_1st_area(MDB_work_area_type& wa, mdb_ual_type_tag& area, std::uint16_t mode,
                          MDB_aux_info_type* aux = nullptr);
Status_t MDB_get_nxt_area(MDB_work_area_type& wa, mdb_ual_type_tag& area, std::uint16_t mode,
                          MDB_aux_info_type* aux = nullptr);

Status_t MDB_get_1st_line(MDB_work_area_type& wa, MDB_uline_type& line, std::uint16_t mode,
                          MDB_aux_info_type* aux = nullptr);
Status_t MDB_get_nxt_line(MDB_work_area_type& wa, MDB_uline_type& line, std::uint16_t mode,
                          MDB_aux_info_type* aux = nullptr);
Status_t MDB_get_1st_line_ex(MDB_work_area_type& wa, MDB_uline_type& line, std::uint16_t mode,
                             MDB_aux_info_type* aux, MDB_uline_optional_info_type* info);
Status_t MDB_get_nxt_line_ex(MDB_work_area_type& wa, MDB_uline_type& line, std::uint16_t mode,
                             MDB_aux_info_type* aux, MDB_uline_optional_info_type* info);

Status_t MDB_get_1st_pnt(MDB_work_area_type& wa, MDB_upnt_type& point,
                         MDB_aux_info_type* aux = nullptr);
Status_t MDB_get_nxt_pnt(MDB_work_area_type& wa, MDB_upnt_type& point,
                         MDB_aux_info_type* aux = nullptr);

}  // namespace unt
