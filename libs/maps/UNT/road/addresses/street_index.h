#pragma once

#include <array>
#include <cstdint>

#include "UNT/core/lookup/range_search.h"
#include "UNT/core/work_area.h"
#include "UNT/road/links/link_header.h"
#include "UNT/tile/labels.h"

// The street index of a tile lists the labels of its links. It is sorted by their bodies, which
// are the names without "North" or "Street", and then by the full names.
namespace unt {

struct mdb_lnk_loc_type {
    std::uint32_t lbl_ndx = 0;  // among the link's labels
    std::uint32_t lnk_id = gcNone;
    std::uint32_t city_ndx = gcNone, zip_ndx = gcNone;  // only format 2 has them
};

// `file` is either of the tile's NET handles. Failure beyond the index.
Status_t mdb_get_lnk_loc(const MDB_work_area_type& wa, const File_t& file, std::uint32_t index,
                         mdb_lnk_loc_type& entry);

// A name that is looked for with mdb_binary_search(). Its texts are in the map's code page.
struct mdb_street_srch_type {
    MDB_work_area_type& wa;
    std::array<char, gcLabelBufferSize> body{}, full{};
    Status_t status = Status_t::Ok;  // why a comparison answered Stop
};

// Fills both texts from a label.
Status_t SetStreetLabel(mdb_street_srch_type& search, std::uint32_t label);

// Compares the bodies of the wanted name and of entry `index`, without regard to case and accents;
// mdb_street_lbl_bscf() then also the full names.
mdb_bscf_rslt_type mdb_street_body_bscf(mdb_street_srch_type& search, std::int32_t index);
mdb_bscf_rslt_type mdb_street_lbl_bscf(mdb_street_srch_type& search, std::int32_t index);

// The entry of a link under its first label. NotFound when it has none.
Status_t FindStreetEntry(MDB_work_area_type& wa, const MDB_ulnk_hdr_type& link,
                         mdb_lnk_loc_type& entry);

}  // namespace unt
