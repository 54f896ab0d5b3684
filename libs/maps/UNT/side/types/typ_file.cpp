/*
 * Decodes the header of a TYP file into a work area and reads drawing orders, type names and
 * indexed records through it. MDB_typ_open() comes first, since the other readers depend on the
 * file handle and table places that it stores. mdb_typ_find_feature() turns a key into a record
 * number, and ReadTypIndex() turns that number into a reader placed on the record's data. The area
 * layers are walked with a cursor that the caller keeps between calls.
 */
#include "UNT/side/types/typ_file.h"

#include <algorithm>
#include <vector>

#include "UNT/core/feature_ref.h"
#include "UNT/core/host.h"
#include "UNT/core/lookup/record_search.h"
#include "UNT/core/subfile.h"
#include "UNT/core/text/encoding.h"

namespace unt {
namespace {

// The header must reach past the index at 81, which takes ten bytes: 4 for the offset, 2 for the
// record size and 4 for the size. The fields from 91 on are beyond what MDB_typ_open() requires.
constexpr std::size_t cShortestHeader = 91;
constexpr std::size_t cHeaderSize = 174;
constexpr std::uint8_t cNeutralLanguage = 0;
constexpr std::uint8_t cEndOfLayer = 0;

//     data         u32 offset, u32 size
//     index        u32 offset, u16 record size, u32 size
//     brand table  u32 record size, u32 flags, u32 offset, u32 size
void TakeHeader(const Header_t& header, MDB_typ_wa_type& wa) {
    const auto data = [&](std::size_t at) { return Table_t{header.U32(at), header.U32(at + 4)}; };
    const auto index = [&](std::size_t at) {
        return TableOf(header.U32(at), header.U16(at + 4), header.U32(at + 6));
    };
    // The record size and flags lie apart from the offset and size, so that one description can be
    // joined with either of two places, as `bid` needs.
    const auto brandTable = [&](std::size_t at, std::size_t placeAt) {
        Table_t table = TableOf(header.U32(placeAt), header.U32(at), header.U32(placeAt + 4));
        table.flags = header.U32(at + 4);
        return table;
    };
    wa.typ_cp = header.U16(21);
    wa.typ_fid = header.U16(47);
    wa.typ_pid = header.U8(49);
    wa.pnt = {index(51), data(23)};
    wa.line = {index(61), data(31)};
    // Shares its data with `line`, but has an index of its own with keys of four bytes.
    wa.xline = {index(164), data(31), 4};
    wa.area = {index(71), data(39)};
    wa.draw_ord = index(81);
    // The key's size in bytes comes from the low five bits: 15 gives 15 / 8 + 1 = 2, and 16 gives
    // 3.
    wa.brand = {index(91), data(102), Bits(header.U8(101), 0, 5) / 8 + 1};
    wa.lbl = data(114);
    wa.lbl.flags = header.U32(110);
    wa.bname = brandTable(122, 130);
    wa.bid_absent = header.U32(150) == 0;
    wa.bid = brandTable(138, wa.bid_absent ? 156 : 146);
    wa.rsrv_154 = header.U16(154);
}

// A type (u8) and a mask (u32). Only extended types have a mask.
Status_t ReadDrawOrder(const MDB_typ_wa_type& wa, FilePos_t pos, std::uint16_t& type,
                       std::uint32_t& mask) {
    UNT_TRY(mdb_fread_number(wa.file, pos, type, 1));
    UNT_TRY(mdb_fread_number(wa.file, pos + 1, mask, std::min(wa.draw_ord.rec_sz - 1, 4u)));
    // The end marker must stay 0 whatever its mask, because the walk over the layers tests for it
    // afterwards.
    type += type != cEndOfLayer && mask != 0 ? gcFirstExtAreaType : 0;
    // Has to follow the adjustment of the type, which takes a mask other than 0 as the sign of an
    // extended type.
    mask = mask != 0 ? mask : gcNone;
    return Status_t::Ok;
}

Status_t ReadTextBlock(const File_t& file, FilePos_t pos, std::vector<char>& block) {
    std::uint32_t size = 0;
    SharedBytes_t bytes;
    UNT_TRY(mdb_get_var_fld_size(file, pos, size));
    if (size == 0) {
        return Status_t::NotFound;
    }
    UNT_TRY(LoadShared(file, pos, size, bytes));
    block.assign(bytes->begin(), bytes->end());
    return Status_t::Ok;
}

}  // namespace

Status_t MDB_typ_open(MDB_typ_wa_type& wa, const std::string& name, HostIntf_t& host) {
    wa = {};
    File_t file;
    Header_t header;
    UNT_TRY(standard_fopen(host, file, name));
    UNT_TRY(header.Read(file, 0, cHeaderSize));
    if (!header.Reaches(cShortestHeader) || !header.HasSignature("TYP") || header.Version() != 1) {
        return Status_t::Failure;
    }
    // The work area is filled only after all checks, so a failure leaves it as cleared above. That
    // clearing also drops `srt`, which the caller therefore attaches after opening.
    wa.file = file;
    wa.user_hndl = &host;
    TakeHeader(header, wa);
    return Status_t::Ok;
}

Status_t MDB_typ_close(MDB_typ_wa_type& wa) {
    wa = {};
    return Status_t::Ok;
}

Status_t MDB_typ_read_area_lyrs(const MDB_typ_wa_type& wa, FilePos_t& cursor,
                                std::span<std::uint16_t> types, std::span<std::uint32_t> masks,
                                std::size_t& count, bool reverse) {
    const Table_t& table = wa.draw_ord;
    const FilePos_t end = table.RecordPos(table.cnt);
    const std::size_t room = std::min(types.size(), masks.size());
    count = 0;
    if (table.cnt == 0 || table.ofs == 0) {
        return Status_t::NotFound;
    }
    // Only 0 starts a walk; after the last record the cursor rests at `end`, in either direction.
    if (cursor == 0) {
        cursor = table.RecordPos(reverse ? table.cnt - 1 : 0);
    }
    while (cursor < end && count < room) {
        UNT_TRY(ReadDrawOrder(wa, cursor, types[count], masks[count]));
        if (reverse) {
            // Going back from the first record jumps to `end`. Three records of 5 bytes at 100 are
            // read at 110, 105 and 100, and then the cursor becomes 115.
            cursor = cursor >= table.RecordPos(1) ? cursor - table.rec_sz : end;
        } else {
            cursor += table.rec_sz;
        }
        // A marker is not counted, so the next entry overwrites it. Markers before the first type
        // are passed over, and so an empty layer is never returned.
        if (types[count] != cEndOfLayer) {
            ++count;
        } else if (count > 0) {
            break;
        }
    }
    // Nothing counted while records remain means that the arrays have no room at all.
    return count > 0 ? Status_t::Ok : cursor < end ? Status_t::Full : Status_t::NotFound;
}

// The block has its length in front. Each name is a byte for its language and a text with a zero.
Status_t MDB_typ_get_desc(const MDB_typ_wa_type& wa, std::uint32_t pos, std::uint8_t language,
                          std::span<char> text) {
    PutText(text, {});
    std::vector<char> block;
    UNT_TRY(pos != gcNone ? ReadTextBlock(wa.file, pos, block) : Status_t::NotFound);
    for (std::size_t at = 0; at < block.size();) {
        const std::uint8_t its = block[at];
        const std::string_view name = TextIn(std::span(block).subspan(at + 1));
        // The first name is a fallback that a neutral one replaces, and the wanted language
        // replaces both and ends the search.
        if (at == 0 || its == language || its == cNeutralLanguage) {
            PutText(text, name);
        }
        if (its == language) {
            break;
        }
        // Crosses the language byte, the text and its zero: a name of 4 bytes moves on by 6.
        at += name.size() + 2;
    }
    return Status_t::Ok;
}

Status_t mdb_typ_find_feature(const MDB_typ_wa_type& wa, const TypSection_t& section,
                              std::uint32_t key, mdb_fbuf_type& record) {
    RecordRange_t found;
    UNT_TRY(FindRecordsByKey(wa.file, section.index, section.key_size, key, found));
    return ReadTypIndex(wa, section, found.first, key, record);
}

Status_t ReadTypIndex(const MDB_typ_wa_type& wa, const TypSection_t& section, std::uint32_t number,
                      std::uint32_t& key, mdb_fbuf_type& record) {
    if (number >= section.index.cnt) {
        return Status_t::NotFound;
    }
    record = {wa.file, section.index.RecordPos(number)};
    std::uint32_t offset = 0;
    UNT_TRY(mdb_fbuf_fetch(record, key, section.key_size));
    // The offset's width follows from the size of the data section, not from the index's record
    // size.
    UNT_TRY(mdb_fbuf_fetch(record, offset, BytesFor(section.data.sz)));
    return PlaceInSection(section.data.ofs, section.data.sz, offset, 0, record.fbuf_pos);
}

}  // namespace unt
