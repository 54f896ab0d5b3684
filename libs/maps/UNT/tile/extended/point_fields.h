#pragma once

#include <cstdint>
#include <vector>

#include "UNT/core/work_area.h"

// The local fields that only points have. A field of length 0 is a Failure.
namespace unt {

struct MDB_lcl_landmark_info_type {
    std::uint32_t landmark_id = 0;
};
// NotFound for gcNone.
Status_t MDB_get_lcl_landmark_info(const MDB_work_area_type& wa, std::uint32_t pos,
                                   MDB_lcl_landmark_info_type& landmark);

struct MDB_lcl_name_info_type {
    std::uint8_t flags = 0;
    std::uint32_t label = gcNone;  // of an alternative name
};
// NotFound for gcNone.
Status_t MDB_get_lcl_name_info(const MDB_work_area_type& wa, std::uint32_t pos,
                               MDB_lcl_name_info_type& name);

// External information: records of a kind and a value.

struct MDB_lcl_external_id_info_type {
    std::uint16_t rec_count = 0;
    std::uint32_t header = 0;
    std::uint32_t field_len = 0;
    FilePos_t data_pos = 0;
};
Status_t MDB_get_lcl_pnt_extrnal_info(const MDB_work_area_type& wa, std::uint32_t pos,
                                      MDB_lcl_external_id_info_type& info);

struct MDB_external_info_sws_type {
    MDB_lcl_external_id_info_type info;  // set by the caller
    std::uint32_t remaining = 0;
    std::uint64_t bit_pos = 0;
    std::uint8_t rec_kind = 0xFF;
    std::uint32_t rec_value = 0;  // 0 where the records have lengths
};
// NotFound after the last.
Status_t MDB_get_1st_external_record(const MDB_work_area_type& wa,
                                     MDB_external_info_sws_type& state);
Status_t MDB_get_nxt_external_record(const MDB_work_area_type& wa,
                                     MDB_external_info_sws_type& state);

// Yellow pages: a category, and descriptions under keys.

struct MDB_lcl_yellow_pages_wa_type {
    std::uint8_t yp_w_text = 0, yp_w_key = 0, yp_w_cat = 0;
    std::uint8_t text_count = 0;
    FilePos_t pos = 0;
    std::uint64_t text_bit_pos = 0;
};
struct MDB_lcl_yellow_pages_poi_type {
    std::uint32_t category = 0;
    std::uint32_t flag = 0;
};
struct MDB_lcl_yellow_pages_desc_text_type {
    std::uint32_t key = 0;
    std::uint32_t text_ref = 0;
};

Status_t MDB_get_lcl_pnt_yellow_pages_init(const MDB_work_area_type& wa,
                                           MDB_lcl_yellow_pages_wa_type& pages, std::uint32_t pos);
Status_t MDB_get_lcl_pnt_yellow_pages_info(const MDB_work_area_type& wa,
                                           const MDB_lcl_yellow_pages_wa_type& pages,
                                           MDB_lcl_yellow_pages_poi_type& poi);
Status_t mdb_get_lcl_pnt_yellow_pages_desc_text_list(
    const MDB_work_area_type& wa, const MDB_lcl_yellow_pages_wa_type& pages,
    std::vector<MDB_lcl_yellow_pages_desc_text_type>& texts);
inline std::uint8_t mdb_get_lcl_pnt_yellow_pages_desc_text_count(
    const MDB_lcl_yellow_pages_wa_type& pages) {
    return pages.text_count;
}
// The text with the key, or else the first; zeros when there is none.
Status_t MDB_get_lcl_pnt_yellow_text_info(const MDB_work_area_type& wa,
                                          const MDB_lcl_yellow_pages_wa_type& pages,
                                          std::uint8_t key,
                                          MDB_lcl_yellow_pages_desc_text_type& text);

// Relations between points of interest.

struct MDB_lcl_poi_to_poi_wa_type {
    std::uint8_t w0 = 0, w1 = 0, w2 = 0, w3 = 0;  // widths: unused, `rel_b`, `rel_a`, the count
    std::uint32_t count = 0;
    FilePos_t pos = gcNone;
};
struct MDB_lcl_poi_to_poi_rel_type {
    std::uint32_t rel_word = gcNone;  // values in bits 0-11, 15 and 16-31
    std::uint32_t rel_a = 0;
    std::uint32_t rel_b = 0;
};

inline void MDB_get_lcl_pnt_poi_to_poi_init_wa(MDB_lcl_poi_to_poi_wa_type& table) {
    table = {};
}
inline void MDB_lcl_poi_to_poi_rel_type_init(MDB_lcl_poi_to_poi_rel_type& relation) {
    relation = {};
}
Status_t MDB_get_lcl_pnt_poi_to_poi_open_wa(const MDB_work_area_type& wa,
                                            MDB_lcl_poi_to_poi_wa_type& table,
                                            std::uint32_t offset);
Status_t MDB_get_lcl_pnt_poi_to_poi_info(const MDB_work_area_type& wa,
                                         const MDB_lcl_poi_to_poi_wa_type& table,
                                         std::vector<MDB_lcl_poi_to_poi_rel_type>& relations);

}  // namespace unt
