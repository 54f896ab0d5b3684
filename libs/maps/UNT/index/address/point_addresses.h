#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>

#include "UNT/nearest/address/house_numbers.h"
#include "UNT/nearest/address/nearest_address.h"
#include "UNT/nearest/address/node_addresses.h"

// Beside its ranges a link may list single addresses, each with a position of its own. Their
// numbers are stored as ranges too, in which every number is a point, first those of side A. The
// points count from 0 along the link, and their labels and positions follow each other in that
// order.
//
// A point of the form 12/3 has its second number, the trail, in a later range that counts no
// points.
namespace unt {

std::uint32_t mdb_get_point_addr_rng_cnt(const NumberRange_t& range);

// The number of a range's point `position`, from 0.
std::int32_t NumberOfPoint(const NumberRange_t& range, std::uint32_t position);
// The point that has the number, from 0.
std::uint32_t mdb_get_point_adr_match_idx(const NumberRange_t& range, std::int32_t number);

// Of the ways to read a typed number, the first that suits points of this format: one of that very
// format, or a plain number. 0 is no number.
std::optional<std::int32_t> mdb_get_best_adr_num_to_match_with_point_adr(
    std::uint8_t format, std::span<const mdb_adr_fmt_nmbr_type> ways);

bool HasTrails(const NumberRange_t& range);

// The points on one side of a range.
struct SidePoints_t : NumberRange_t {
    std::uint32_t first = 0, count = 0;
};

// Reads on to the next range of points, or to the end of the node, where both counts may be 0.
Status_t mdb_get_next_point_addr(const MDB_work_area_type& wa, mdb_uadr_hdr_type& header,
                                 std::array<SidePoints_t, 2>& sides);

// The trail of the next point that has one; empty after the last.
Status_t mdb_get_next_point_addr_trail(const MDB_work_area_type& wa, mdb_uadr_hdr_type& header,
                                       NumberRange_t& trail);

// The labels of a link's points.
class PointLabels_t {
public:
    explicit PointLabels_t(const mdb_uadr_hdr_type& header)
        : mState(header.pnt_lbl), mReader(header.pnt_lbl_reader) {}

    // The point's label in the language, or else its first; gcNone when the link has none. Points
    // are asked for in rising order.
    Status_t mdb_get_point_addr_lbl_ex(std::uint32_t point, std::uint8_t language,
                                       std::uint32_t& label);

private:
    Status_t mdb_get_point_addr_lbl(std::uint8_t language, std::uint32_t& label);

    mdb_addr_pnt_lbl_state_type mState;
    mdb_fbitbuf_tag_type mReader;
    std::uint32_t mNext = 0;
};

// Fills in the side of the point `request.pnt_ndx`. Without one, each side gets the point of the
// node `address.node_ndx` that is nearest to `address.line_posn`. `line` is room to work in.
Status_t mdb_extract_point_addr(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link,
                                const mdb_uadr_hdr_type& header, MDB_uline_type& line,
                                std::uint16_t mode, const mdb_extract_adr_type& request,
                                MDB_nrst_adrs_type& address);

}  // namespace unt
