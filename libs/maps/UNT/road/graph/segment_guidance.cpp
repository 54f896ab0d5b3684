// The guidance attributes of a link's segments, in three forms:
//
//     1   u8: a segment in the low four bits, and four of its attributes
//     2   u8 a segment, and u8 its attributes
//     3   a table, behind its size:
//         u16  bits 0-2: bits of a segment, less 3; 3-4: bytes of an entry, less 1; 5: a count
//              follows; 6-13: the attributes that the entries hold
//              the count, in the upper bits of one byte or, if its lowest is set, of two
//          u8  where an entry would have four bytes: how many it has
//              the entries, by rising segment
#include <algorithm>

#include "UNT/core/bits/byte_reader.h"
#include "UNT/road/graph/link_attributes.h"
#include "UNT/road/graph/link_nodes.h"
#include "UNT/road/graph/link_nodes_record.h"
#include "UNT/road/graph/packing.h"

namespace unt {
namespace {

constexpr std::uint8_t cByteForm = 1, cWordForm = 2, cTableForm = 3;

// All forms are tables, the first two of a single entry.
struct GuidanceTable_t {
    FilePos_t pos = 0;
    std::uint32_t count = 1;
    std::uint8_t entry_size = 0;
    unsigned segment_bits = 0;
    std::uint8_t attributes = 0;
};

Status_t ReadTableHead(const File_t& file, FilePos_t pos, GuidanceTable_t& table) {
    constexpr unsigned cHasCountBit = 5;
    constexpr std::uint8_t cSizeFollows = 4;

    mdb_fbuf_type in;
    std::uint32_t size = 0;
    std::uint16_t flags = 0;
    UNT_TRY(mdb_fbuf_init(in, file, pos));
    UNT_TRY(mdb_fbuf_get_var_fld_size(in, size));
    const FilePos_t end = in.fbuf_pos + size;
    UNT_TRY(mdb_fbuf_fetch(in, flags));
    std::uint8_t countLow = 0, countHigh = 0;
    UNT_TRY(FetchIf(Bit(flags, cHasCountBit), in, countLow));
    UNT_TRY(FetchIf(Bit(countLow, 0), in, countHigh));
    table.entry_size = Bits(flags, 3, 2) + 1;
    UNT_TRY(FetchIf(table.entry_size == cSizeFollows, in, table.entry_size));
    if (table.entry_size == 0 || in.fbuf_pos > end) {
        return Status_t::Failure;
    }
    table.pos = in.fbuf_pos;
    table.count = Bit(flags, cHasCountBit) ? (countHigh << 8 | countLow) >> 1
                                           : (end - table.pos) / table.entry_size;
    table.segment_bits = Bits(flags, 0, 3) + 3;
    table.attributes = Bits(flags, 6, 8);
    return Status_t::Ok;
}

Status_t LookUp(const File_t& file, const GuidanceTable_t& table, std::uint16_t segment,
                std::uint8_t& attributes) {
    for (std::uint32_t i = 0; i < table.count; ++i) {
        std::uint32_t entry = 0;
        UNT_TRY(mdb_fread_number(file, table.pos + FilePos_t{i} * table.entry_size, entry,
                                 std::min<std::size_t>(table.entry_size, sizeof entry)));
        const std::uint32_t key = Bits(entry, 0, table.segment_bits);
        if (key == segment) {
            attributes = SpreadBits(entry >> table.segment_bits, table.attributes);
        }
        if (key >= segment) {
            break;
        }
    }
    return Status_t::Ok;
}

// In format 1 a byte tells of signs (bit 0) and of a further block (bit 1), each behind its size,
// and in bits 2 and 3 the form of the attributes that follow those.
Status_t FindInFormat1(MDB_work_area_type& wa, const MDB_ulnk_hdr_type& link, FilePos_t& pos,
                       std::uint8_t& kind, bool& hasSigns) {
    FilePos_t at = 0;
    LinkNodesRecord_t record;
    UNT_TRY(mdb_get_lnk_nodes_offset(wa, link, at));
    UNT_TRY(ReadLinkNodesRecord(wa.nod_wa, at, record));
    if (!record.has_guidance) {
        return Status_t::Ok;
    }
    std::uint8_t head = 0;
    at = record.GuidancePos();
    UNT_TRY(mdb_fread_number(wa.nod_wa.nod_file, at++, head));
    hasSigns = Bit(head, 0);
    if (Bits(head, 2, 2) == 0) {
        return Status_t::Ok;
    }
    for (const bool hasBlock : {Bit(head, 0), Bit(head, 1)}) {
        if (std::uint32_t size = 0; hasBlock) {
            UNT_TRY(mdb_get_var_fld_size(wa.nod_wa.nod_file, at, size));
            at += size;
        }
    }
    kind = Bits(head, 2, 2);
    pos = at;
    return Status_t::Ok;
}

}  // namespace

Status_t MDB_get_seg_guidance_offset(MDB_work_area_type& wa, const MDB_ulnk_hdr_type& link,
                                     FilePos_t& pos, std::uint8_t& kind, bool* hasSigns) {
    const bool isFormat2 = wa.nod_wa.IsFormat2();
    pos = isFormat2 ? link.guid_pos : 0;
    kind = isFormat2 ? link.guid_kind : 0;
    bool signs = isFormat2 && link.sign_pos != 0;
    const Status_t status = isFormat2 ? Status_t::Ok : FindInFormat1(wa, link, pos, kind, signs);
    if (hasSigns != nullptr) {
        *hasSigns = signs;
    }
    return status == Status_t::NotFound ? Status_t::Ok : status;
}

Status_t MDB_get_seg_guidance_attrs(const MDB_work_area_type& wa, FilePos_t pos, std::uint8_t kind,
                                    std::uint16_t segment, std::uint8_t& attributes) {
    attributes = 0;
    const File_t& file = wa.nod_wa.IsFormat2() ? wa.net_file : wa.nod_wa.nod_file;
    GuidanceTable_t table;
    switch (kind) {
        case cByteForm:
            table = {.pos = pos, .entry_size = 1, .segment_bits = 4, .attributes = 0b111001};
            break;
        case cWordForm:
            table = {.pos = pos, .entry_size = 2, .segment_bits = 8, .attributes = 0xFF};
            break;
        case cTableForm:
            UNT_TRY(ReadTableHead(file, pos, table));
            break;
        default:
            return Status_t::Failure;
    }
    return LookUp(file, table, segment, attributes);
}

}  // namespace unt
