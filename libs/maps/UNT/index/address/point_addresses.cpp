/*
 * Reads the numbered points stored along a link and works out where they stand.
 * mdb_get_next_point_addr hands out ranges of points with their running index, while
 * mdb_get_next_point_addr_trail and PointLabels_t deliver the trails and labels that go with them.
 * mdb_extract_point_addr runs a PointExtraction_t, which pairs the points with their positions
 * from PointPositions_t and places the chosen one beside the road. These sources are sequential
 * and tied together just by counting, so points that are not wanted have to be read past as well.
 */
#include "UNT/index/address/point_addresses.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <utility>
#include <vector>

#include "UNT/core/math/geometry.h"
#include "UNT/nearest/address/house_numbers.h"
#include "UNT/nearest/link_segments.h"
#include "UNT/tile/huffman_tables.h"

namespace unt {
namespace {

// An even range from 20 down to 10 has a step of -2. The result has 64 bits so that the product in
// NumberOfPoint does not overflow.
std::int64_t StepOf(const NumberRange_t& range) {
    return (range.scheme == Parity_t::All ? 1 : 2) * (range.end < range.start ? -1 : 1);
}

bool IsTrail(const NumberRange_t& range) {
    const std::uint8_t variant = VariantOfNumber(range.format);
    return !range.IsEmpty() && KindOfNumber(range.format) == NumberKind_t::Point &&
           variant >= point_number::gcTrail && variant <= point_number::gcTrailWithLetter;
}

// From the road, or from where the offset before it led.
struct Offset_t {
    std::int32_t ahead = 0, left = 0;
    std::optional<std::int32_t> direction;  // otherwise that of the road
};

struct mdb_addr_pnt_geo_info_type {
    // A fraction, not a length: 2^19 is halfway along the link.
    std::int64_t along = 0;  // the whole link is 2^cAlongBits
    std::array<std::optional<Offset_t>, 2> offsets;
};

constexpr unsigned cAlongBits = 20;

// For each point, highest bit first:
//
//     1 bit, perhaps 3    a new width for this and the next points
//     that many bits      the step along the link
//     twice an offset     1 bit it is there, 1 backwards, 1 a direction of 8 bits follows; a
//                         symbol of the first table; 1 bit a symbol of the second table follows
class PointPositions_t {
public:
    // Must succeed before Get, which uses the reader made here. Two fields of 4 bits in the link
    // flags choose the tables for the parts ahead and to the left.
    Status_t Open(MDB_work_area_type& wa, const mdb_uadr_hdr_type& header) {
        UNT_TRY(mdb_get_huffman_tbl(wa, Bits(wa.net_lnk_flags, 6, 4), mAheadTable));
        UNT_TRY(mdb_get_huffman_tbl(wa, Bits(wa.net_lnk_flags, 10, 4), mLeftTable));
        // Scales offsets from the tile's resolution up to 32 bits. With 20 bits, the negation
        // modulo 32 gives a shift of 12; with 32 bits it gives 0.
        mShift = -(unsigned{wa.lvl_bits[wa.cur_lvl]} + wa.ExtraResolutionBits()) % 32;
        FilePos_t pos = header.pnt_next_ofs;
        std::uint32_t size = 0;
        mdb_fbitbuf_tag_type bits;
        UNT_TRY(mdb_get_var_fld_size(header.pnt_file, pos, size));
        UNT_TRY(mdb_fbitbuf_init(header.pnt_file, pos, 0, bits));
        mIn.emplace(mAheadTable, bits, size);
        return Status_t::Ok;
    }

    // Points are asked for in rising order.
    Status_t Get(std::uint32_t point, mdb_addr_pnt_geo_info_type& info) {
        // Steps add up from point to point, so the points in between are decoded too. Asking for
        // the same point again gives the same answer, but an earlier one can no longer be had.
        for (; mNext <= point; ++mNext) {
            UNT_TRY(mdb_get_nxt_point_address_geo());
        }
        info = mInfo;
        return Status_t::Ok;
    }

private:
    Status_t mdb_get_nxt_point_address_geo() {
        std::uint32_t hasWidth = 0, widthCode = 0, step = 0;
        UNT_TRY(mIn->NextBits(hasWidth, 1));
        if (hasWidth) {
            UNT_TRY(mIn->NextBits(widthCode, 3));
            // Codes 1 to 7 give widths of 7, 9 and so on up to 19. Code 0 gives no bits at all, so
            // the points stay at the same spot along the link. A width holds until another one is
            // stored.
            mStepBits = widthCode != 0 ? 2 * widthCode + 5 : 0;
        }
        UNT_TRY(mIn->NextBits(step, mStepBits));
        // The shift brings the top bit of the step to bit 20, which is the sign. With 7 bits, a
        // step of 1 becomes 1 << 14, a 64th of the link, and 127 becomes the same distance
        // backwards.
        mInfo.along += SignExtended(step << (cAlongBits + 1 - mStepBits), cAlongBits + 1);
        UNT_TRY(read_coordinate(mInfo.offsets[0]));
        return read_coordinate(mInfo.offsets[1]);
    }

    Status_t read_coordinate(std::optional<Offset_t>& offset) {
        constexpr unsigned cDirectionShift = 23;  // 128 is a quarter turn
        std::uint32_t isThere = 0, isBackwards = 0, hasDirection = 0, direction = 0;
        std::uint32_t ahead = 0, hasLeft = 0, left = 0;
        // mInfo lives on from point to point, so without this a point that has no offset would
        // inherit the one before.
        offset.reset();
        UNT_TRY(mIn->NextBits(isThere, 1));
        if (!isThere) {
            return Status_t::Ok;
        }
        UNT_TRY(mIn->NextBits(isBackwards, 1));
        UNT_TRY(mIn->NextBits(hasDirection, 1));
        UNT_TRY(mIn->NextBits(direction, hasDirection ? 8 : 0));
        UNT_TRY(mIn->NextSymbol(ahead));
        UNT_TRY(mIn->NextBits(hasLeft, 1));
        UNT_TRY(hasLeft ? mIn->NextSymbol(mLeftTable, left) : Status_t::Ok);
        offset.emplace();
        // The negation wraps around as unsigned arithmetic, and the result is the right negative
        // number once it is stored as signed.
        offset->ahead = (isBackwards ? -ahead : ahead) << mShift;
        offset->left = left << mShift;
        if (hasDirection) {
            // A full turn is 2^32, so 8 bits at this shift cover half a turn. The backwards bit
            // serves for the opposite sense.
            offset->direction = direction << cDirectionShift;
        }
        return Status_t::Ok;
    }

    MDB_huffman_tbl_type mAheadTable, mLeftTable;
    std::optional<HuffmanReader_t> mIn;
    unsigned mShift = 0, mStepBits = 0;
    // The next point to decode; mInfo is that of the point before it.
    std::uint64_t mNext = 0;
    mdb_addr_pnt_geo_info_type mInfo;
};

// `segments` is not empty.
void mdb_convert_point_address_geo_pnt(const std::vector<LinkSegment_t>& segments,
                                       const mdb_addr_pnt_geo_info_type& info,
                                       MDB_nrst_adr_tag_type& side) {
    std::uint64_t distance = 0;
    for (const LinkSegment_t& segment : segments) {
        distance += segment.Length();
    }
    // The sum of signed steps may fall outside the link, hence the clamp. On a link of length
    // 5000, an along of 2^19 gives a distance of 2500.
    distance = distance * std::clamp<std::int64_t>(info.along, 0, 1 << cAlongBits) >> cAlongBits;
    auto segment = segments.begin();
    // With segments of 1000 and 4000, a distance of 2500 ends 1500 into the second. The last
    // segment takes whatever remains, so rounding cannot lead past the end of the list.
    for (; segment + 1 != segments.end() && distance > segment->Length(); ++segment) {
        distance -= segment->Length();
    }
    side.road_posn = side.pnt_posn =
        MDB_find_point_along_segment(segment->from, segment->to, distance);
    side.has_offset = info.offsets[0] || info.offsets[1];
    // A degree of longitude gets shorter away from the equator, so the difference is scaled by
    // cos_lat; unscaled, the angle would be skewed.
    const std::int32_t ofRoad =
        mdb_fxd_atan2_s32(mdb_fxd_mul_s32(segment->to.lon - segment->from.lon, segment->cos_lat),
                          segment->to.lat - segment->from.lat);
    for (const std::optional<Offset_t>& offset : info.offsets) {
        if (offset) {
            const std::int32_t angle = offset->direction.value_or(ofRoad);
            // The second offset starts where the first one led, while road_posn stays on the line.
            side.pnt_posn = mdb_fxd_rot_to_latlon(side.pnt_posn, offset->ahead, offset->left,
                                                  mdb_fxd_cos_s32(angle), mdb_fxd_sin_s32(angle),
                                                  gcQ31One, segment->cos_lat);
        }
    }
}

// Goes through all points of a link, so that trails and positions stay in step with them.
class PointExtraction_t {
public:
    PointExtraction_t(MDB_work_area_type& wa, const mdb_uadr_hdr_type& header, std::uint32_t wanted,
                      MDB_nrst_adrs_type& address)
        : mTile(wa), mHeader(header), mWanted(wanted), mAddress(address) {}

    // With mWanted set, this looks for that one point. With gcNone, it finds for each side of node
    // mAddress.node_ndx the point nearest to line_posn. When nothing fits, the address stays as it
    // was.
    Status_t Run(MDB_ulnk_hdr_type& link, MDB_uline_type& line, std::uint16_t mode) {
        UNT_TRY(ReadLinkSegments(mTile, link, line, mode, mSegments));
        // Placing a point needs at least one segment, so an empty list has to fail before any
        // point is read.
        UNT_TRY(mSegments.empty() ? Status_t::Failure : mPositions.Open(mTile, mHeader));
        const mdb_strm_state_type& stream = mHeader.strm[adr_stream::gcPoints];
        const auto isPassed = [&](std::uint32_t node) {
            // The counts are those of the range read last, so this becomes true once that range
            // reaches the wanted point.
            return mWanted != gcNone
                       ? stream.pnt_first + stream.pnt_cnt_a + stream.pnt_cnt_b > mWanted
                       : node > mAddress.node_ndx;
        };
        // A node may have several ranges, so the node number rises only with node_done.
        for (std::uint32_t node = 0; !stream.ended && !isPassed(node); node += stream.node_done) {
            std::array<SidePoints_t, 2> sides;
            UNT_TRY(mdb_get_next_point_addr(mTile, mHeader, sides));
            // Side A goes first because its points have the lower indexes, and positions can be
            // asked for only in rising order.
            UNT_TRY(Visit(sides[0], 0, node));
            UNT_TRY(Visit(sides[1], 1, node));
        }
        return Status_t::Ok;
    }

private:
    Status_t Visit(const SidePoints_t& range, std::size_t side, std::uint32_t node) {
        for (std::uint32_t position = 0;
             position < range.count && range.first + position <= mWanted; ++position) {
            const std::uint32_t point = range.first + position;
            NumberRange_t trail;
            mdb_addr_pnt_geo_info_type info;
            // The trail and the position are read before the test for whether the point is wanted.
            // Skipping either would give the later points the data of their neighbours.
            UNT_TRY(HasTrails(range) ? mdb_get_next_point_addr_trail(mTile, mHeader, trail)
                                     : Status_t::Ok);
            UNT_TRY(mPositions.Get(point, info));
            if (mWanted != gcNone ? point != mWanted : node != mAddress.node_ndx) {
                continue;
            }
            // Starting from a copy keeps the fields that are not set here, and the side itself
            // changes only for a nearer point. Of points equally near, the first stays.
            MDB_nrst_adr_tag_type found = mAddress.side[side];
            mdb_convert_point_address_geo_pnt(mSegments, info, found);
            const std::uint32_t distance = MDB_flat_dist(found.pnt_posn, mAddress.line_posn);
            if (distance < mNearest[side]) {
                found.number = NumberOfPoint(range, position);
                found.nmbr_fmt = range.format;
                found.trail_number = trail.start;
                found.trail_fmt = trail.format;
                found.pnt_lbl_ndx =
                    VariantOfNumber(range.format) == point_number::gcWithSuffix ? point : gcNone;
                mAddress.side[side] = found;
                mNearest[side] = distance;
            }
        }
        return Status_t::Ok;
    }

    MDB_work_area_type& mTile;
    // A copy, as reading moves its streams on and the caller's header has to stay put.
    mdb_uadr_hdr_type mHeader;
    std::uint32_t mWanted;
    MDB_nrst_adrs_type& mAddress;
    std::vector<LinkSegment_t> mSegments;
    PointPositions_t mPositions;
    std::array<std::uint32_t, 2> mNearest{gcNone, gcNone};
};

}  // namespace

std::uint32_t mdb_get_point_addr_rng_cnt(const NumberRange_t& range) {
    // In an even range from 10 to 20 the end is at position 5, which makes 6 points.
    return range.IsEmpty() ? 0 : mdb_get_point_adr_match_idx(range, range.end) + 1;
}

std::int32_t NumberOfPoint(const NumberRange_t& range, std::uint32_t position) {
    // In an even range from 20 down to 10, position 3 is 20 - 2 * 3 = 14.
    return static_cast<std::int32_t>(range.start + StepOf(range) * position);
}

std::uint32_t mdb_get_point_adr_match_idx(const NumberRange_t& range, std::int32_t number) {
    // The inverse of NumberOfPoint for numbers that the range holds. Others give a position too:
    // in an even range from 10 to 20, both 13 and 8 give 1, so callers have to make sure that the
    // number fits.
    return std::abs((std::int64_t{number} - range.start) / StepOf(range));
}

std::optional<std::int32_t> mdb_get_best_adr_num_to_match_with_point_adr(
    std::uint8_t format, std::span<const mdb_adr_fmt_nmbr_type> ways) {
    const bool takesPlain = KindOfNumber(format) == NumberKind_t::Point &&
                            VariantOfNumber(format) <= point_number::gcWithSuffix;
    // The first reading that fits wins, so the order of the ways counts. A number of 0 is passed
    // over as if it were no reading.
    for (const mdb_adr_fmt_nmbr_type& way : ways) {
        if (way.number != 0 &&
            (way.code == format || (takesPlain && KindOfNumber(way.code) == NumberKind_t::Plain))) {
            return way.number;
        }
    }
    return std::nullopt;
}

bool HasTrails(const NumberRange_t& range) {
    return range.format == NumberCode(NumberKind_t::Point, point_number::gcWithTrail);
}

Status_t mdb_get_next_point_addr(const MDB_work_area_type& wa, mdb_uadr_hdr_type& header,
                                 std::array<SidePoints_t, 2>& sides) {
    mdb_strm_state_type& stream = header.strm[adr_stream::gcPoints];
    mdb_fbuf_type in{header.pnt_file};
    // Moves the index past the points of the last call. Taking the counts away at the same time
    // keeps them from being added again if this call finds nothing but trails.
    stream.pnt_first += std::exchange(stream.pnt_cnt_a, 0) + std::exchange(stream.pnt_cnt_b, 0);
    sides = {};
    do {
        UNT_TRY(mdb_get_nxt_anum_rng(wa, stream, in, true));
        // A record with a trail on either side is left to the trail stream. If the node ends
        // before another kind turns up, both sides stay empty with a count of 0.
        if (const auto [a, b] = RangesOf(stream); !IsTrail(a) && !IsTrail(b)) {
            stream.pnt_cnt_a = mdb_get_point_addr_rng_cnt(a);
            stream.pnt_cnt_b = mdb_get_point_addr_rng_cnt(b);
            sides = {{{a, stream.pnt_first, stream.pnt_cnt_a},
                      {b, stream.pnt_first + stream.pnt_cnt_a, stream.pnt_cnt_b}}};
            break;
        }
    } while (!stream.node_done);
    return Status_t::Ok;
}

Status_t mdb_get_next_point_addr_trail(const MDB_work_area_type& wa, mdb_uadr_hdr_type& header,
                                       NumberRange_t& trail) {
    // This stream has a state of its own, so reading trails does not move the ranges on.
    mdb_strm_state_type& stream = header.strm[adr_stream::gcPointTrails];
    mdb_fbuf_type in{header.pnt_file};
    while (!stream.ended) {
        UNT_TRY(mdb_get_nxt_anum_rng(wa, stream, in, true));
        for (const NumberRange_t& range : RangesOf(stream)) {
            if (IsTrail(range)) {
                trail = range;
                return Status_t::Ok;
            }
        }
    }
    trail = {};
    return Status_t::Ok;
}

Status_t PointLabels_t::mdb_get_point_addr_lbl_ex(std::uint32_t point, std::uint8_t language,
                                                  std::uint32_t& label) {
    label = gcNone;
    // The labels of earlier points are read past on the way. A point already passed gives gcNone,
    // even when the same one is asked for twice, and so does a link whose labels have 0 bits.
    for (; mState.lbl_bits != 0 && mNext <= point; ++mNext) {
        UNT_TRY(mdb_get_point_addr_lbl(language, label));
    }
    return Status_t::Ok;
}

// Each entry is a bit for "another follows", the language, and the label.
Status_t PointLabels_t::mdb_get_point_addr_lbl(std::uint8_t language, std::uint32_t& label) {
    label = gcNone;
    bool isInLanguage = false;
    for (std::uint32_t goesOn = 1; goesOn;) {
        std::uint32_t itsLanguage = 0, itsLabel = 0;
        UNT_TRY(mdb_fbitbuf_fetch(mReader, goesOn, 1));
        UNT_TRY(mdb_fbitbuf_fetch(mReader, itsLanguage, mState.lang_bits));
        UNT_TRY(mdb_fbitbuf_fetch(mReader, itsLabel, mState.lbl_bits));
        // Tested after each entry, so bits that keep announcing another one cannot lead the loop
        // on beyond the end of the labels.
        if (mdb_fbitbuf_tell_bit_pos(mReader) > 8 * mState.end_ofs) {
            return Status_t::Failure;
        }
        // The first label serves as a fallback until one in the wanted language turns up, and
        // later ones no longer replace that. For entries in languages 1, 2 and 2 with 2 wanted,
        // the second is taken.
        if (label == gcNone || (!isInLanguage && itsLanguage == language)) {
            label = itsLabel;
            isInLanguage = itsLanguage == language;
        }
    }
    return Status_t::Ok;
}

Status_t mdb_extract_point_addr(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link,
                                const mdb_uadr_hdr_type& header, MDB_uline_type& line,
                                std::uint16_t mode, const mdb_extract_adr_type& request,
                                MDB_nrst_adrs_type& address) {
    // A stream that ends before its points do is damaged.
    const Status_t status =
        PointExtraction_t(wa, header, request.pnt_ndx, address).Run(link, line, mode);
    return status == Status_t::NotFound ? Status_t::Failure : status;
}

}  // namespace unt
