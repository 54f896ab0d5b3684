#pragma once

#include <array>
#include <cstdint>

#include "UNT/core/work_area.h"
#include "UNT/road/links/nearest_line.h"
#include "UNT/tile/features/records.h"

// The addresses on both sides of a road at one place. A link's numbers are stated for each of its
// numbered nodes: the stretch from one segment point to the next.
namespace unt {

// One side of the road.
struct MDB_nrst_adr_tag_type {
    std::int32_t number = 0;  // 0: none
    std::uint32_t city_idx = gcNone, pcode_idx = gcNone;
    std::uint32_t lbl_id = gcNone;  // the street
    std::uint8_t nmbr_fmt = 0;      // the number's code; see house_numbers.h
    std::uint8_t lbl_slot = 0;      // of the street among the link's labels

    // Only of a point address.
    std::uint32_t trail_number = 0;
    std::uint8_t trail_fmt = 0;
    std::uint32_t pnt_lbl_ndx = gcNone;  // the point whose label is the number's suffix
    scposn_type road_posn{}, pnt_posn{};
    bool has_offset = false;
};

struct MDB_nrst_adrs_type {
    std::int32_t node_dist = 0;  // of the place from the node's first point
    scposn_type line_posn{};
    std::int32_t heading = 0;  // of the road there, clockwise from north; 2^32 is a full turn
    std::uint16_t node_ndx = 0;
    std::array<MDB_nrst_adr_tag_type, 2> side{};  // A and B
    std::int32_t seg_len = 0;                     // of the node's stretch
};

enum class AddressMode_t : std::uint8_t {
    Match = 0,    // what an address search found
    Nearest = 1,  // a point on one of the link's lines
};

struct mdb_extract_adr_type {
    std::uint32_t lnk_ndx = gcNone;

    // Of a match.
    std::uint32_t along = 0;  // from the node's first point
    std::uint16_t node_ndx = 0;
    std::uint8_t lbl_slot = 0;
    std::uint8_t rng_ndx = 0;        // as MDB_ainfo_type has it
    std::uint32_t pnt_ndx = gcNone;  // of a point address, which has no `along`

    // Of a nearest point.
    std::uint16_t line_ndx = 0, seg_ndx = 0;
    scposn_type posn{};

    std::uint32_t xlist_ndx = gcNone;  // the extra list that gives the cities, if any does
};

// `line` is room to work in, and `mode` a shape_mode that asks for all points. A link without
// addresses gives Ok, with its place and its street.
Status_t mdb_extract_adr(MDB_work_area_type& wa, MDB_uline_type& line, std::uint16_t mode,
                         AddressMode_t how, const mdb_extract_adr_type& request,
                         MDB_nrst_adrs_type& address);

// The addresses at the point that a search for the nearest lines found. NotFound for a line without
// a link. Any status but Ok leaves `address` empty.
Status_t MDB_get_nrst_adr(MDB_work_area_type& wa, MDB_uline_type& line, std::uint16_t mode,
                          MDB_nrst_linfo_type nearest, MDB_nrst_adrs_type& address);

// Fills in both sides, at the place that `node_ndx`, `node_dist` and `seg_len` tell already. A link
// without addresses leaves them as they are.
Status_t MDB_extract_nrst_adr(MDB_work_area_type& wa, std::uint32_t linkId,
                              MDB_nrst_adrs_type& address);

}  // namespace unt
