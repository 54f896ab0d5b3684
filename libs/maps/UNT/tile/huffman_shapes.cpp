// The stream of an extended shape, highest bit first:
//
//     2 to 4 bits   the signs
//     1             points have extra values; if so:
//         1             the first has one too
//         1             they are symbols; if not, 3 bits for their width less 1, where 7 means
//                       symbols all the same
//     2 symbols     in a refined region, the low bits of the first point
//     ...           its extra value
//     ...           for each further point a pair of differences, and its extra value
#include "UNT/tile/huffman_shapes.h"

#include "UNT/tile/huffman_tables.h"
#include "UNT/tile/shapes.h"

namespace unt {
namespace {

constexpr unsigned cCoordinateBits = 32;

Status_t ReadDifference(HuffmanReader_t& in, Signs_t signs, unsigned bits, std::int32_t& step) {
    // With 0 bits the shift below would be by the full 32, which C++ leaves undefined, and with
    // more than 32 the count would wrap.
    if (bits == 0 || bits > cCoordinateBits) {
        return Status_t::Failure;
    }
    std::uint32_t size = 0, isNegative = signs == Signs_t::Negative;
    UNT_TRY(in.NextSymbol(size));
    if (size != 0 && signs == Signs_t::Varying) {
        UNT_TRY(in.NextBits(isNegative, 1));
    }
    // The difference moves to the top of the 32 bits, so that steps of every precision share one
    // unit. With 24 bits, a negative 3 becomes 0xFFFFFFFD << 8 = 0xFFFFFD00, which is -768.
    // Negating while unsigned keeps the wrap defined.
    step = static_cast<std::int32_t>((isNegative ? -size : size) << (cCoordinateBits - bits));
    return Status_t::Ok;
}

unsigned RegionBits(const RegionState_t& region) {
    return region.cur_rgn_bits + region.xres_bits;
}

Status_t ReadCoding(HuffmanReader_t& in, AuxShapeCoding_t& coding) {
    const auto nextBits = [&](auto& value, unsigned width) { return in.NextBits(value, width); };
    UNT_TRY(ReadSigns(nextBits, coding.signs));
    std::uint32_t hasExtras = 0, firstHasOne = 0, areSymbols = 0, widthLessOne = 0;
    UNT_TRY(in.NextBits(hasExtras, 1));
    if (hasExtras) {
        UNT_TRY(in.NextBits(firstHasOne, 1));
        UNT_TRY(in.NextBits(areSymbols, 1));
        UNT_TRY(in.NextBits(widthLessOne, areSymbols ? 0 : 3));
        // Widths 1 to 7 are plain bits. A stored 7 gives 8, which equals cHuffmanCoded, so both
        // ways of asking for symbols end in the same value.
        coding.extra_bits = areSymbols ? AuxShapeCoding_t::cHuffmanCoded : widthLessOne + 1;
        coding.first_has_extra = firstHasOne;
    }
    // Set last, so a header that breaks off leaves the coding unread and the next call starts the
    // shape afresh.
    coding.is_read = true;
    return Status_t::Ok;
}

class ShapeDecoder_t {
public:
    ShapeDecoder_t(const RegionState_t& region, HuffmanReader_t& in, AuxShapeCoding_t& coding,
                   std::uint16_t mode, std::vector<scposn_type>& points)
        : mRegion(region), mIn(in), mCoding(coding), mMode(mode), mPoints(points) {}

    // NotFound when the stream ends before a point does.
    Status_t Decode(const scposn_type& first) {
        // A filled coding alone is not enough: without points there is nothing to add to, and the
        // header is read again.
        const bool goesOn = mCoding.is_read && !mPoints.empty();
        scposn_type& position = mCoding.position;
        if (!goesOn) {
            // The old coding must go first, because ReadCoding() leaves the extra fields alone
            // when the header has no extra values.
            mCoding = {.signs = {}, .position = first};
            mPoints.assign(1, first);
            UNT_TRY(ReadStart(position));
        }
        // Until then, two zeros are a point that is there twice.
        const std::size_t fewest = goesOn ? 3 : 2;
        while (shape_mode::PointsWanted(mMode) > shape_mode::gcFirstPoint) {
            scposn_type step;
            UNT_TRY(ReadDifferences(mIn, mCoding.signs, RegionBits(mRegion), step));
            // A pair of zeros ends the shape once enough points are there. In a new shape the
            // first such pair, with one point in the list, is stored as a second point at the same
            // place, and the next one stops the loop.
            if (step.lat == 0 && step.lon == 0 && mPoints.size() >= fewest) {
                break;
            }
            // Differences add up from the position without extra value. Taking mPoints.back()
            // instead would carry the extra bits of one latitude into all later ones.
            position = {position.lat + step.lat, position.lon + step.lon};
            mPoints.push_back(position);
            UNT_TRY(ReadExtraValue());
        }
        return Status_t::Ok;
    }

private:
    Status_t ReadStart(scposn_type& position) {
        UNT_TRY(ReadCoding(mIn, mCoding));
        if (mRegion.xres_bits != 0) {
            scposn_type low;
            UNT_TRY(ReadDifferences(mIn, {Signs_t::Positive, Signs_t::Positive},
                                    RegionBits(mRegion), low));
            // The low bits fill the gap below the region's own precision. With cur_rgn_bits 22 and
            // xres_bits 2, symbol 3 becomes 3 << 8 = 0x300, just under the region's unit of 1 <<
            // 10. Later differences start from this refined point.
            mPoints.back() = position = {position.lat | low.lat, position.lon | low.lon};
        }
        return mCoding.first_has_extra ? ReadExtraValue() : Status_t::Ok;
    }

    Status_t ReadExtraValue() {
        std::uint32_t value = 0;
        // The value is taken from the stream even when the mode drops it, or the next difference
        // would be read from the wrong bit. A width of 0 takes no bits.
        UNT_TRY(mCoding.extra_bits == AuxShapeCoding_t::cHuffmanCoded
                    ? mIn.NextSymbol(value)
                    : mIn.NextBits(value, mCoding.extra_bits));
        if ((mMode & shape_mode::gcKeepExtraBits) != 0) {
            mPoints.back().lat |= static_cast<std::int32_t>(value);
        }
        return Status_t::Ok;
    }

    const RegionState_t& mRegion;
    HuffmanReader_t& mIn;
    AuxShapeCoding_t& mCoding;
    const std::uint16_t mMode;
    std::vector<scposn_type>& mPoints;
};

}  // namespace

Status_t ReadDifferences(HuffmanReader_t& in, DifferenceSigns_t signs, unsigned bits,
                         scposn_type& step) {
    UNT_TRY(ReadDifference(in, signs.lon, bits, step.lon));
    return ReadDifference(in, signs.lat, bits, step.lat);
}

Status_t GetAuxHuffmanTable(MDB_work_area_type& wa, MDB_huffman_tbl_type& table) {
    // The flags count tables from 1, as 0 stands for shapes without Huffman code: a field of 3
    // means record 2. A missing table becomes Failure, since NotFound is how these readers report
    // the end of a stream.
    const Status_t status = mdb_get_huffman_tbl(wa, Bits(wa.rgn_flags, 1, 4) - 1, table);
    return status == Status_t::NotFound ? Status_t::Failure : status;
}

Status_t mdb_fetch_aux_huff_geo_frmt2(MDB_work_area_type& wa, const scposn_type& first,
                                      const Stream_t& differences, std::uint16_t mode,
                                      mdb_ual_type_tag& shape, AuxShapeCoding_t* coding) {
    if (!wa.rgn_file.Holds(differences.pos, differences.size)) {
        return Status_t::Failure;
    }
    MDB_huffman_tbl_type table;
    UNT_TRY(GetAuxHuffmanTable(wa, table));
    HuffmanReader_t in(table, {.file = wa.rgn_file, .memory = {}, .file_pos = differences.pos},
                       differences.size);
    // Without a coding from the caller this one starts unread, so the stream must have a header.
    AuxShapeCoding_t ownCoding;
    AuxShapeCoding_t& used = coding != nullptr ? *coding : ownCoding;
    const Status_t status = ShapeDecoder_t(wa, in, used, mode, shape.points).Decode(first);
    shape.bbox = BoxAround(shape.points);
    shape.extra_bits = used.extra_bits != 0;
    // Running out of stream is a normal end here. The points read so far stay in the shape, and
    // the box above already covers them, with those of earlier calls.
    return status == Status_t::NotFound ? Status_t::Ok : status;
}

Status_t mdb_fetch_aux_pnt_huff_frmt2(const MDB_work_area_type& wa, HuffmanReader_t& in,
                                      DifferenceSigns_t signs, scposn_type& position) {
    scposn_type step;
    // The step is read whole before the position changes, so at the end of the list, which comes
    // back as NotFound, the last point is still in place.
    UNT_TRY(ReadDifferences(in, signs, RegionBits(wa), step));
    position = {position.lat + step.lat, position.lon + step.lon};
    return Status_t::Ok;
}

}  // namespace unt
