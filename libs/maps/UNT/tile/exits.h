#pragma once

#include <cstdint>

#include "UNT/core/work_area.h"

// The exits of highways, and the services at each. Records count from 1; a number outside its
// table answers NotFound.
namespace unt {

struct MDB_ex_rd_type {
    std::int32_t hwy_ndx = 0;  // set by the caller
    std::uint32_t hwy_lbl = gcNone;
    std::uint32_t hwy_data_1st = gcNone;  // its exits, as records of the table `hwy_data`
    std::uint16_t hwy_data_cnt = 0;
};

// The values are delivered as they are stored.
struct MDB_ex_srvc_type {
    std::int32_t srvc_ndx = 0;  // set by the caller
    std::uint32_t srvc_ref = gcNone;
    std::uint8_t srvc_cls = 0;
    std::uint8_t srvc_sub = 0;
    std::uint16_t srvc_extra = 0;
};

Status_t MDB_get_road_exit_list(const MDB_work_area_type& wa, MDB_ex_rd_type& road);
Status_t MDB_get_exit_srvc(const MDB_work_area_type& wa, MDB_ex_srvc_type& service);

// The services of an exit follow each other. Counts those from record `first` on; 1 with NotFound.
Status_t MDB_get_n_exit_srvcs(const MDB_work_area_type& wa, std::uint32_t first,
                              std::uint16_t& count);

}  // namespace unt
