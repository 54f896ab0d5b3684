#pragma once

#include <array>
#include <span>

#include "UNT/index/places/places.h"
#include "UNT/index/record_run.h"
#include "UNT/road/addresses/address_header.h"
#include "UNT/road/addresses/street_index.h"

// What the searches for house numbers and for crossings share: the links of a street, and the
// places that they run through.
namespace unt {

// The entries of the street index, from 0, that have the body of the label, or with `inFull` all of
// it. NotFound when the tile has no street index.
Status_t FindStreetEntries(MDB_work_area_type& wa, std::uint32_t label, bool inFull,
                           RecordRun_t& entries);

// A link under one of its names.
struct NamedLink_t : MDB_ulnk_hdr_type {
    mdb_lnk_loc_type entry;

    std::uint32_t Label() const {
        return entry.lbl_ndx < lbl.size() ? lbl[entry.lbl_ndx].lbl_ref : gcNone;
    }
};
Status_t ReadNamedLink(MDB_work_area_type& wa, std::uint32_t entry, NamedLink_t& link);

// No more of a link's numbered nodes are looked at.
inline constexpr std::uint32_t gcMostNumberedNodes = 1024;

// Where one side of a numbered node lies, in the tile's numbers.
struct SidePlace_t {
    std::uint32_t city_idx = gcNone;
    std::uint16_t state_idx = 0, cntry_idx = 0;
    std::uint32_t pcode_idx = gcNone;
    // Further cities, each with its kind in bits 30 and 31.
    std::array<std::uint32_t, 7> xcsc{gcNone, gcNone, gcNone, gcNone, gcNone, gcNone, gcNone};
};
using NodePlaces_t = std::array<SidePlace_t, 2>;

// Moves the header's lists on to the next node. `hasData`: one of them reaches that far.
Status_t ReadNextPlaces(const MDB_work_area_type& wa, mdb_uadr_hdr_type& header,
                        NodePlaces_t& sides, bool& hasData);

// Whether the side's own city, or with `orFurther` another one, is one of the places or lies in it.
// That city becomes the side's.
Status_t is_csc_in_address(const MDB_work_area_type& wa, std::span<const MDB_csc_type> places,
                           bool orFurther, SidePlace_t& side, bool& answer);

// Whether some node of the link has the postal code and lies in one of the places. Either may be
// left out, as gcNone or empty.
Status_t mdb_is_csc_match(MDB_work_area_type& wa, std::span<const MDB_csc_type> places,
                          std::uint32_t postalCode, const NamedLink_t& link, bool& answer);

// The side of a node that lies in one of the places, side A before B, and own cities before further
// ones. It gets the postal code if either side has that. NotFound when neither lies there.
Status_t mdb_match_address(const MDB_work_area_type& wa, const NodePlaces_t& sides,
                           std::span<const MDB_csc_type> places, std::uint32_t postalCode,
                           SidePlace_t& place, bool& isSideB);

}  // namespace unt
