#pragma once

#include <cstdint>
#include <string>

#include "UNT/core/bits/byte_reader.h"

// The frame of a product's traffic-location file (TRF): for each country, where its tables of
// locations, roads and areas lie. The records in them are read by whoever trims the file.
namespace unt {

class HostIntf_t;

struct TRF_wa_type {
    File_t file;
    std::uint16_t version = 0;
    std::uint32_t loc_ofs = 0, loc_sz = 0;  // the tables of all countries
    std::uint32_t trf_lbl_ofs = 0, trf_lbl_sz = 0;
    std::uint32_t info_ofs = 0, info_sz = 0;
    std::uint32_t cntry_ofs = 0;
    std::uint16_t cntry_rec_sz = 0, cntry_cnt = 0;
    std::uint32_t map_info_ofs = 0;
    std::uint16_t map_info_rec_sz = 0, map_info_cnt = 0;
    std::uint16_t trf_h39 = 0;
    std::uint8_t cntry_val_bits = 0, trf_lbl_bits = 0;
    std::uint32_t trf_flags = 0;
    SharedBytes_t map_info;  // records that end with a map id (u32); null when they have no size
};

struct trf_cntry_tbl_rec_type {
    std::uint16_t cntry_idx = 0;                            // set by the caller; from 0
    std::uint8_t cntry_b2 = 0, cntry_b3 = 0, cntry_b5 = 0;  // three codes that tell it from others
    std::uint8_t posn_bits = 0;
    std::uint8_t info_widths = 0;  // two bits for each table: the bytes of a reference, less 1
    std::uint32_t cntry_v1 = 0, cntry_v2 = 0, cntry_v3 = 0,
                  cntry_v4 = 0;  // bounds, in the top bits

    // From the start of the file. With a record size of 0, the counts of locations and roads stay
    // as the caller had them.
    std::uint32_t pnt_tbl_ofs = 0, road_tbl_ofs = 0, area_tbl_ofs = 0;
    std::uint16_t pnt_rec_sz = 0, road_rec_sz = 0, area_rec_sz = 0;
    std::uint32_t pnt_cnt = 0, road_cnt = 0, area_cnt = 0;

    std::uint32_t pnt_info_ofs = 0, road_info_ofs = 0, area_info_ofs = 0;  // from `info_ofs`
};

inline void TRF_init_work_area(TRF_wa_type& wa) {
    wa = {};
}

// `name` is that of a file in the host's folder. After a Failure the file may still be open.
Status_t TRF_open(TRF_wa_type& wa, const std::string& name, HostIntf_t& host);
Status_t TRF_close(TRF_wa_type& wa);

// NotFound when there is no such country.
Status_t trf_get_cntry_rec(const TRF_wa_type& wa, trf_cntry_tbl_rec_type& country);

}  // namespace unt
