#pragma once

#include "UNT/tile/extended/class_fields.h"

// The decoders of marine class fields, for mdb_get_class_flds(). Each puts its values into `aux`,
// and answers NotFound for a field of a size that its kind does not allow.
namespace unt {

// A range changes the kind of `aux` too.
Status_t mdb_get_depth_height_data(const MDB_work_area_type& wa, const ClassField_t& field,
                                   MDB_aux_info_type& aux);
Status_t mdb_get_color_linestyle_data(const MDB_work_area_type& wa, const ClassField_t& field,
                                      MDB_aux_info_type& aux);
Status_t mdb_get_isolated_danger_data(const MDB_work_area_type& wa, const ClassField_t& field,
                                      MDB_aux_info_type& aux);
Status_t mdb_get_chart_id_data(const MDB_work_area_type& wa, const ClassField_t& field,
                               MDB_aux_info_type& aux);
Status_t mdb_get_marine_route_data(const MDB_work_area_type& wa, const ClassField_t& field,
                                   MDB_aux_info_type& aux);
// Failure when the field is too short for what it announces.
Status_t mdb_get_rcmnd_route_data(const MDB_work_area_type& wa, const ClassField_t& field,
                                  MDB_aux_info_type& aux);
Status_t mdb_get_marine_buoy_data(const MDB_work_area_type& wa, const ClassField_t& field,
                                  MDB_aux_info_type& aux);
Status_t mdb_get_marine_light_data(const MDB_work_area_type& wa, const ClassField_t& field,
                                   MDB_aux_info_type& aux);

}  // namespace unt
