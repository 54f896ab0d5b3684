#pragma once

#include <cstdint>
#include <span>

#include "UNT/road/links/nearest_line.h"
#include "UNT/tile/exits.h"
#include "UNT/tile/features/records.h"
#include "UNT/tile/labels.h"

// What a thing is called. Each form finds the thing's label, reading the feature, its link or its
// details if need be, and gives the text as the form for a bare label in labels.h does. The thing's
// type adds options of its own.
//
// A label that is gcNone in the record is filled in. With an empty `text` that is all that is done.
namespace unt {

Status_t MDB_get_lbl_id_ex(MDB_work_area_type& wa, mdb_ual_type_tag& area, std::span<char> text,
                           std::uint32_t options,
                           MDB_lbl_extra_data_list_type* extraData = nullptr);
Status_t MDB_get_lbl_id_ex(MDB_work_area_type& wa, MDB_uline_type& line, std::span<char> text,
                           std::uint32_t options,
                           MDB_lbl_extra_data_list_type* extraData = nullptr);
Status_t MDB_get_lbl_id_ex(MDB_work_area_type& wa, MDB_nrst_linfo_type& line, std::span<char> text,
                           std::uint32_t options,
                           MDB_lbl_extra_data_list_type* extraData = nullptr);
Status_t MDB_get_lbl_id_ex(MDB_work_area_type& wa, MDB_upnt_type& point, std::span<char> text,
                           std::uint32_t options,
                           MDB_lbl_extra_data_list_type* extraData = nullptr);
Status_t MDB_get_lbl_id_ex(MDB_work_area_type& wa, MDB_ex_rd_type& highway, std::span<char> text,
                           std::uint32_t options,
                           MDB_lbl_extra_data_list_type* extraData = nullptr);

struct PostalCodeName_t {
    std::uint32_t index = 0;  // from 1
};
Status_t MDB_get_lbl_id_ex(MDB_work_area_type& wa, PostalCodeName_t code, std::span<char> text,
                           std::uint32_t options,
                           MDB_lbl_extra_data_list_type* extraData = nullptr);

// A road by its record in the table of network lines.
struct NetLineName_t {
    std::uint32_t net_line = gcNone;  // set by the caller
    std::uint32_t lnk_id = gcNone;
    std::uint32_t label_ref = gcNone;
};
Status_t MDB_get_lbl_id_ex(MDB_work_area_type& wa, NetLineName_t& road, std::span<char> text,
                           std::uint32_t options,
                           MDB_lbl_extra_data_list_type* extraData = nullptr);

}  // namespace unt
