#pragma once

#include "UNT/index/file/work_area.h"

// The land-survey grid: states, their townships, the townships' ranges, the ranges' sections, and
// the areas of the maps that lie in a section. A caller walks down level by level. Records count
// from 1; one that does not exist is a Failure.
namespace unt {

struct MDB_mdr_pls_ustate_type {
    std::uint32_t mdr_lbl = gcNone;
    std::uint32_t pls_code = 0;
    std::uint32_t map_rnum = 0;
    std::uint32_t area_id = 0;
    std::uint32_t first_twnshp = 0;
};
struct MDB_mdr_pls_utownship_type {
    std::uint8_t dir = 0, kind = 0;
    std::uint16_t number = 0;
    std::uint32_t first_range = 0;
};
struct MDB_mdr_pls_urange_type {
    std::uint8_t dir = 0, kind = 0, half = 0;
    std::uint32_t number = 0;
    std::uint32_t first_section = 0;
};
struct MDB_mdr_pls_usection_type {
    std::uint32_t number = 0;
    std::uint32_t first_obj = 0;
};
struct MDB_mdr_pls_uobj_type {
    std::uint32_t map_rnum = 0;
    MDB_bbox_type bbox;
    std::uint32_t area_id = 0;
};

// A section, as the class field of its area names it.
struct MDB_pls_info_input_type {
    std::uint16_t state_id = 0;  // in the area's map
    std::uint8_t state_code = 0;
    std::uint8_t twnshp_dir = 0, twnshp_kind = 0;
    std::uint16_t twnshp_number = 0;
    std::uint8_t range_dir = 0, range_kind = 0;
    std::uint16_t range_number = 0;
    std::uint8_t range_half = 0;
    std::uint8_t section_number = 0;
};

Status_t MDB_mdr_get_pls_state(const MDB_mdr_work_area_type& index, std::uint32_t number,
                               MDB_mdr_pls_ustate_type& state);
Status_t MDB_mdr_get_pls_township(const MDB_mdr_work_area_type& index, std::uint32_t number,
                                  MDB_mdr_pls_utownship_type& township);
Status_t MDB_mdr_get_pls_range(const MDB_mdr_work_area_type& index, std::uint32_t number,
                               MDB_mdr_pls_urange_type& range);
Status_t MDB_mdr_get_pls_section(const MDB_mdr_work_area_type& index, std::uint32_t number,
                                 MDB_mdr_pls_usection_type& section);
Status_t MDB_mdr_get_pls_obj(const MDB_mdr_work_area_type& index, std::uint32_t number,
                             MDB_mdr_pls_uobj_type& object);

// The children of a record.
Status_t MDB_mdr_get_pls_state_range(const MDB_mdr_work_area_type& index, std::uint32_t state,
                                     RecordRun_t& townships);
Status_t MDB_mdr_get_pls_township_range(const MDB_mdr_work_area_type& index, std::uint32_t township,
                                        RecordRun_t& ranges);
Status_t MDB_mdr_get_pls_range_range(const MDB_mdr_work_area_type& index, std::uint32_t range,
                                     RecordRun_t& sections);
Status_t MDB_mdr_get_pls_section_range(const MDB_mdr_work_area_type& index, std::uint32_t section,
                                       RecordRun_t& objects);

}  // namespace unt
