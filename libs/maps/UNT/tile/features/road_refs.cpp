// Road references lie in groups, one for each node block of the routing graph:
//
//     var_fld    the size of the rest
//     u8         three codes of two bits: the widths of the counts
//     1-3 bytes  the block; as many as the number of blocks needs
//     bits       the counts, each less 1: references of 8, of 10 and of 16 bits
//     bits       the references: those of 8 bits, then those of 16, then those of 10
#include "UNT/tile/features/road_refs.h"

#include "UNT/core/bits/bit_reader.h"
#include "UNT/core/bits/byte_reader.h"
#include "UNT/core/subfile.h"
#include "UNT/tile/regions/region.h"

namespace unt {
namespace {

constexpr unsigned cCountWidths[] = {0, 4, 8, 10};

Status_t BlockNumberWidth(const MDB_nod_wa_type& nod, unsigned& width) {
    const std::uint32_t blocks = RecordCount(nod.blk_lctn_len, nod.blk_lctn_rec_sz);
    width = blocks <= 1u << 8 ? 8 : blocks <= 1u << 16 ? 16 : 24;
    return blocks > 0 && blocks <= 1u << 24 ? Status_t::Ok : Status_t::Failure;
}

Status_t ReadCounts(mdb_fbitbuf_tag_type& reader, std::uint32_t codes, RoadRefReader_t& group) {
    for (std::uint16_t* count : {&group.rr_n8, &group.rr_n10, &group.rr_n16}) {
        const unsigned width = cCountWidths[Bits(codes, 0, 2)];
        std::uint32_t stored = 0;
        UNT_TRY(mdb_fbitbuf_fetch(reader, stored, width));
        *count = width != 0 ? stored + 1 : 0;
        codes >>= 2;
    }
    group.rr_cnt = group.rr_n8 + group.rr_n10 + group.rr_n16;
    return Status_t::Ok;
}

// Opens the group that begins where `group` ends.
Status_t OpenNextGroup(const MDB_work_area_type& wa, RoadRefReader_t& group) {
    unsigned blockWidth = 0;
    UNT_TRY(BlockNumberWidth(wa.nod_wa, blockWidth));
    if (group.rr_grp_end - group.rr_sect_start >= group.rr_sect_size) {
        return Status_t::NotFound;
    }
    const FilePos_t origin = RegionDataPos(wa, 0);
    FilePos_t pos = origin + group.rr_grp_end;
    std::uint32_t size = 0;
    UNT_TRY(mdb_get_var_fld_size(wa.rgn_file, pos, size));
    group.rr_grp_end = pos + size - origin;
    group.rr_before += group.rr_cnt;

    mdb_fbitbuf_tag_type reader;
    std::uint32_t codes = 0;
    UNT_TRY(mdb_fbitbuf_init(wa.rgn_file, pos, 0, reader));
    UNT_TRY(mdb_fbitbuf_fetch(reader, codes, 8));
    UNT_TRY(mdb_fbitbuf_fetch(reader, group.rr_base, blockWidth));
    UNT_TRY(ReadCounts(reader, codes, group));
    group.rr_data = (mdb_fbitbuf_tell_bit_pos(reader) + 7) / 8 - origin;
    return group.rr_data <= group.rr_grp_end ? Status_t::Ok : Status_t::Failure;
}

// The open group stays open, so that reading in order costs one reference each.
Status_t OpenGroupOf(MDB_work_area_type& wa, std::uint32_t number) {
    RoadRefReader_t group = wa;
    if (group.rr_cnt == 0 || number <= group.rr_before) {
        group.rr_before = group.rr_cnt = 0;
        group.rr_grp_end = group.rr_sect_start;
    }
    while (number > group.rr_before + group.rr_cnt) {
        UNT_TRY(OpenNextGroup(wa, group));
    }
    static_cast<RoadRefReader_t&>(wa) = group;
    return Status_t::Ok;
}

struct Field_t {
    std::uint32_t firstBit;
    unsigned width;
};

Field_t FieldOf(const RoadRefReader_t& group, std::uint32_t index) {
    if (index < group.rr_n8) {
        return {index * 8, 8};
    }
    index -= group.rr_n8;
    if (index < group.rr_n16) {
        return {group.rr_n8 * 8 + index * 16, 16};
    }
    index -= group.rr_n16;
    return {group.rr_n8 * 8 + group.rr_n16 * 16 + index * 10, 10};
}

}  // namespace

Status_t mdb_get_road_ref(MDB_work_area_type& wa, std::uint32_t number) {
    if (number == 0) {
        return Status_t::NotFound;
    }
    UNT_TRY(OpenGroupOf(wa, number));
    const Field_t field = FieldOf(wa, number - wa.rr_before - 1);
    if (wa.rr_data + (field.firstBit + field.width + 7) / 8 > wa.rr_grp_end) {
        return Status_t::Failure;
    }
    mdb_fbitbuf_tag_type reader;
    std::uint32_t reference = 0;
    UNT_TRY(mdb_fbitbuf_init(wa.rgn_file, RegionDataPos(wa, wa.rr_data) + field.firstBit / 8,
                             field.firstBit % 8, reader));
    UNT_TRY(mdb_fbitbuf_fetch(reader, reference, field.width));
    wa.rr_lo = Bits(reference, 0, 8);
    // Ten bits never mean the whole link, so their stretches count from 0.
    wa.rr_hi = Bits(reference, 8, 8) + (field.width == 10 ? 1 : 0);
    return Status_t::Ok;
}

}  // namespace unt
