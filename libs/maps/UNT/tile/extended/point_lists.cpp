// The body of a list:
//
//     u8         bits 5-7 set; bit 1: the road takes two bytes; bit 2: a byte of options follows
//     var_fld    the size of the rest
//     u8 or u16  the road, less one
//     u8         the count less one, if the record's subtype can't hold that
//     u8         the options
//                a name segment for each item, then a byte for each with its type
//                the steps from each position to the next, Huffman coded, highest bit first
#include "UNT/tile/extended/point_lists.h"

#include "UNT/core/bits/bit_reader.h"
#include "UNT/core/bits/byte_reader.h"
#include "UNT/tile/details/declared_fields.h"
#include "UNT/tile/huffman_shapes.h"
#include "UNT/tile/labels.h"

namespace unt {
namespace {

constexpr std::uint8_t cCountFollows = 31;
constexpr std::uint16_t cFirstItemType = 0x10B;
constexpr std::uint32_t cLabelInRgn = 0x80000000;
constexpr unsigned cStoredLabelBits = 24;

Status_t ReadHeader(const File_t& file, const PointList_t& list, PointListWalk_t& walk) {
    mdb_fbuf_type in{file, list.body};
    std::uint8_t lead = 0, options = 0, lastItem = list.subtype;
    std::uint32_t size = 0, road = 0;
    UNT_TRY(list.body != 0 ? mdb_fbuf_fetch(in, lead) : Status_t::Failure);
    UNT_TRY(Bits(lead, 5, 3) == 0b111 ? mdb_fbuf_get_var_fld_size(in, size) : Status_t::Failure);
    walk.lpl_end = in.fbuf_pos + size;
    UNT_TRY(mdb_fbuf_fetch(in, road, Bit(lead, 1) ? 2 : 1));
    UNT_TRY(FetchIf(list.subtype == cCountFollows, in, lastItem));
    UNT_TRY(FetchIf(Bit(lead, 2), in, options));
    walk.state = (road + 1) | options << 17;
    walk.count = lastItem + 1;
    walk.name_pos = in.fbuf_pos;
    return Status_t::Ok;
}

Status_t FindTypesAndSteps(const File_t& file, PointListWalk_t& walk) {
    walk.types_pos = walk.name_pos;
    for (std::uint32_t i = 0; i < walk.count; ++i) {
        sm_var_sz_type header;
        UNT_TRY(mdb_get_sm_var_sz_fld(file, walk.types_pos, header));
        walk.types_pos += header.size;
    }
    const FilePos_t steps = walk.types_pos + walk.count;
    if (steps > walk.lpl_end) {
        return Status_t::Failure;
    }
    if (walk.count > 1) {
        mdb_fbitbuf_tag_type in;
        UNT_TRY(mdb_fbitbuf_init(file, steps, 0, in));
        const auto nextBits = [&](std::uint32_t& value, unsigned width) {
            return mdb_fbitbuf_fetch_rev(in, value, width);
        };
        DifferenceSigns_t signs;
        UNT_TRY(ReadSigns(nextBits, signs));
        walk.lat_signs = signs.lon;  // unlike a shape, a list has the latitude's first
        walk.lon_signs = signs.lat;
        walk.step_bit = mdb_fbitbuf_tell_bit_pos(in);
    }
    return Status_t::Ok;
}

Status_t BeginWalk(const File_t& file, const PointList_t& list, PointListWalk_t& walk) {
    walk = {.posn = list.first};
    UNT_TRY(ReadHeader(file, list, walk));
    UNT_TRY(FindTypesAndSteps(file, walk));
    walk.body = list.body;
    return Status_t::Ok;
}

Status_t TakeStep(MDB_work_area_type& wa, PointListWalk_t& walk) {
    const FilePos_t pos = walk.step_bit / 8;
    MDB_huffman_tbl_type table;
    mdb_fbitbuf_tag_type bits;
    UNT_TRY(GetAuxHuffmanTable(wa, table));
    UNT_TRY(pos < walk.lpl_end ? mdb_fbitbuf_init(wa.rgn_file, pos, 0, bits) : Status_t::Failure);
    HuffmanReader_t in(table, bits, walk.lpl_end - pos);
    std::uint32_t readBefore = 0;
    UNT_TRY(in.NextBits(readBefore, walk.step_bit % 8));
    UNT_TRY(mdb_fetch_aux_pnt_huff_frmt2(wa, in, {walk.lon_signs, walk.lat_signs}, walk.posn));
    walk.step_bit = pos * 8 + in.ConsumedBits();
    return Status_t::Ok;
}

Status_t mdb_get_nxt_lpl_pnt(MDB_work_area_type& wa, PointListWalk_t& walk, MDB_upnt_type& point) {
    NameSegment_t name;
    std::uint8_t type = 0;
    UNT_TRY(get_aseg_lbl_and_skip(wa, walk.name_pos, {walk.state}, name));
    UNT_TRY(mdb_fread_number(wa.rgn_file, walk.types_pos + walk.next_item, type));
    if (walk.next_item > 0 && TakeStep(wa, walk) != Status_t::Ok) {
        return Status_t::Failure;
    }
    point.type = cFirstItemType + Bits(type, 5, 3);
    point.subtype = Bits(type, 0, 5);
    point.posn = walk.posn;
    point.label_ref = name.label;
    point.poi_ref = walk.name_pos;
    point.ext_val = walk.state;
    point.ext_type_alt = name.value;
    walk.name_pos = name.end;
    ++walk.next_item;
    return Status_t::Ok;
}

}  // namespace

// A segment has a small size in front, with two flags: the name is a text, and there is a value.
// The bits that the size and the label leave over are not wasted: behind the name the value and
// then the details begin with them.
Status_t get_aseg_lbl_and_skip(MDB_work_area_type& wa, FilePos_t pos, ListState_t state,
                               NameSegment_t& segment) {
    constexpr unsigned cFlagBits = 2;
    mdb_fbuf_type in{wa.rgn_file, pos};
    sm_var_sz_type header;
    UNT_TRY(mdb_fbuf_get_sm_var_sz_fld(in, header));
    segment = {.spare = std::uint32_t{header.id} >> cFlagBits,
               .spare_bits = header.id_bits - cFlagBits,
               .end = in.fbuf_pos + header.size};
    const auto addSpare = [&](std::uint32_t bits, unsigned width) {
        segment.spare |= bits << segment.spare_bits;
        segment.spare_bits += width;
    };
    if (Bit(header.id, 0)) {
        segment.label = cLabelInRgn | in.fbuf_pos;
        FilePos_t behind = 0;
        if (FindEndOfLabel(wa, segment.label, behind) != Status_t::Ok) {
            return Status_t::Ok;
        }
        mdb_fbuf_seek(in, behind);
    } else {
        UNT_TRY(mdb_fbuf_fetch(in, segment.label, cStoredLabelBits / 8));
        addSpare(segment.label >> gcLabelBits, cStoredLabelBits - gcLabelBits);
        segment.label = Bits(segment.label, 0, gcLabelBits);
    }
    if (Bit(header.id, 1)) {
        for (std::uint8_t byte = 0; segment.spare_bits < state.ValueWidth(); addSpare(byte, 8)) {
            UNT_TRY(mdb_fbuf_fetch(in, byte));
        }
        segment.value = Bits(segment.spare, 0, state.ValueWidth());
        segment.spare >>= state.ValueWidth();
        segment.spare_bits -= state.ValueWidth();
    }
    segment.rest = in.fbuf_pos;
    return Status_t::Ok;
}

Status_t mdb_init_or_skip_lpl_traversal(MDB_work_area_type& wa, const PointList_t& list,
                                        std::uint32_t item, MDB_upnt_type& point,
                                        std::uint32_t& count) {
    PointListWalk_t walk;
    walk.count = list.subtype + 1;
    if (list.subtype == cCountFollows) {
        UNT_TRY(ReadHeader(wa.rgn_file, list, walk));
    }
    count = walk.count;
    if (item >= count) {
        return Status_t::Ok;
    }
    // The work area's walk changes only when all went well.
    walk = wa.lpl_walk;
    if (walk.body == 0 || walk.body != list.body || walk.next_item > item) {
        UNT_TRY(BeginWalk(wa.rgn_file, list, walk));
    }
    while (walk.next_item <= item) {
        UNT_TRY(mdb_get_nxt_lpl_pnt(wa, walk, point));
    }
    wa.lpl_walk = walk;
    return Status_t::Ok;
}

}  // namespace unt
