#pragma once

#include <array>
#include <cstdint>

#include "UNT/core/bits/bit_reader.h"
#include "UNT/road/addresses/lists.h"
#include "UNT/road/addresses/number_stream.h"
#include "UNT/road/links/link_header.h"

namespace unt {

struct mdb_apt_adr_srch_wa_type;
struct mdb_lnk_loc_type;

// Indexes of `strm`. All but the first have the extended form.
namespace adr_stream {
inline constexpr std::size_t gcBasic = 0, gcExtended = 1, gcPoints = 2, gcPointTrails = 3;
}

// Where the labels of a link's point addresses lie.
struct mdb_addr_pnt_lbl_state_type {
    FilePos_t ofs = 0;
    std::uint8_t bit_pos = 0;
    std::uint8_t lbl_bits = 0;  // 0: there are none
    std::uint8_t lang_bits = 0;
    FilePos_t end_ofs = 0;
};

// The address data of a link. Its lists and streams stand before the first numbered node, and
// those that the link lacks are empty. They lie in NET, except for the point addresses.
struct mdb_uadr_hdr_type : mdb_lbl_mask_state_type {
    // Further countries, states or cities.
    struct ExtraList_t {
        std::uint8_t kind = 0;
        bool tagged = false;  // each value has its own kind, in its two low bits
        mdb_list_state_type list;
    };

    std::int16_t node_cnt = 0;  // format 2 does not tell it
    std::uint8_t xlist_cnt = 0;
    mdb_list_state_type pcode_list, city_list;
    std::array<mdb_strm_state_type, 4> strm{};
    std::array<ExtraList_t, 7> xlists{};
    std::uint32_t hdr_len = 0;        // format 1: the pointer into NOD lies so far behind `adr_pos`
    std::uint32_t adr_id24 = gcNone;  // the next link of the road's chain

    File_t pnt_file;             // NET, or the address point table
    FilePos_t pnt_next_ofs = 0;  // of the size of the points' positions; 0: none
    mdb_addr_pnt_lbl_state_type pnt_lbl;
    mdb_fbitbuf_tag_type pnt_lbl_reader;  // stands on the first label
};

// `entry` is the link's entry in the street index; format 2 looks it up if it is not given. Without
// a `table` the point addresses that lie there are missing.
Status_t mdb_get_adr_hdr(MDB_work_area_type& wa, const MDB_ulnk_hdr_type& link,
                         mdb_uadr_hdr_type& header, const mdb_lnk_loc_type* entry = nullptr,
                         const mdb_apt_adr_srch_wa_type* table = nullptr);

}  // namespace unt
