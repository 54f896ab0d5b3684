// The RGN header. A group of fields counts only in a header of the length in the second column.
//
//      21    -  standard features: offset, size
//      29  105  extended areas  } offset, size, and five words
//      57  105  extended lines  } that declare the fields
//      85  105  extended points } of their records
//     113  113  Huffman tables: offset, size
//     121  113  flags; bit 0: an extension header follows this one
#include <array>
#include <utility>

#include "UNT/tile/opening/headers.h"

namespace unt {
namespace {

constexpr std::size_t cKnownLength = 125;
constexpr std::size_t cKnownExtensionLength = 192;
constexpr std::size_t cKnownGameUnitsLength = 20;
constexpr std::uint32_t cHasExtension = 1;

constexpr std::size_t cSuppressionSize = 8;  // key, class
constexpr std::size_t cAliasSize = 12;       // key, replacement, class

MDB_aux_table_type ExtendedSection(const Header_t& header, std::size_t at) {
    return {.sect_ofs = header.U32(at),
            .sect_sz = header.U32(at + 4),
            .sect_misc = header.U32(at + 8),
            .gbl_flds = header.U32(at + 12),
            .lcl_mask = header.U32(at + 16),
            .lcl_codes = {header.U32(at + 20), header.U32(at + 24)}};
}

Status_t LoadTypeRules(const File_t& file, FilePos_t pos, std::uint32_t size,
                       std::size_t recordSize, TypeRules_t& loaded) {
    const std::size_t count = size / recordSize;
    if (count == 0) {
        return Status_t::Ok;
    }
    if (!file.Holds(pos, count * recordSize)) {
        return Status_t::Failure;
    }
    std::vector<TypeRule_t> rules(count);
    std::array<std::uint8_t, cAliasSize> record{};
    for (TypeRule_t& rule : rules) {
        UNT_TRY(mdb_fread(file, pos, std::span(record).first(recordSize)));
        rule.key = U32At(record, 0);
        rule.replacement = recordSize == cAliasSize ? U32At(record, 4) : 0;
        rule.cls = U32At(record, recordSize - 4);
        pos += recordSize;
    }
    loaded = std::make_shared<const std::vector<TypeRule_t>>(std::move(rules));
    return Status_t::Ok;
}

// Its length has 32 bits, and the units' data follow it.
Status_t ReadGameUnitsHeader(RgnFields_t& rgn, FilePos_t pos) {
    Header_t header;
    UNT_TRY(header.Read(rgn.rgn_file, pos, cKnownGameUnitsLength, 4));
    rgn.gmu_data_ofs = pos + header.Length();
    rgn.gmu_w4 = header.U32(4);
    header.Fill(8, rgn.gmu_h8);
    return Status_t::Ok;
}

void TakeExtensionFields(RgnFields_t& rgn, const Header_t& header) {
    rgn.xres_ofs = header.U32(2);
    rgn.rgnx_w6 = header.U32(6);
    rgn.xres_coding = Bits(header.U8(10), 0, 2);
    rgn.ext_info_mode = header.U8(14);
    rgn.rgnx_w18 = header.U32(18);
    rgn.pti = header.TableWithFlags(22);
    rgn.yp_widths = header.U32(36);
    rgn.yp_cat_base = header.U32(40);
    rgn.lmk_bits = Bits(header.U8(44), 0, 5) + 1;
    rgn.lmk_base = header.U32(48);
    header.Fill(52, rgn.rgnx_w52);
    rgn.rgnx_h68 = header.U16(68);
    rgn.rgnx_w70 = header.U32(70);
    header.Fill(74, rgn.rgnx_w74);
    rgn.rgnx_w122 = header.U32(122);
    rgn.rgnx_w126 = header.U32(126);
    rgn.rgnx_w146 = header.U32(146);
    header.Fill(150, rgn.rgnx_w150);
    rgn.rgnx_w158 = header.U32(158);
    rgn.rgnx_w162 = header.U32(162);
    rgn.rgnx_h166 = header.U16(166);
    rgn.rgnx_w168 = header.U32(168);
    rgn.rgn_ext_pnt.lcl_codes[3] = header.U32(180);
    rgn.rgn_ext_pnt.lcl_codes[4] = header.U32(184);
    rgn.rgn_ext_pnt.lcl_codes[5] = header.U32(188);
}

// Beside its plain fields the extension header leads to three things, each by offset and size:
//
//     130  the table of suppressed types
//     138  the table of type aliases
//     172  the header of the game management units
Status_t ReadExtension(RgnFields_t& rgn, FilePos_t pos) {
    Header_t header;
    UNT_TRY(header.Read(rgn.rgn_file, pos, cKnownExtensionLength));
    TakeExtensionFields(rgn, header);
    UNT_TRY(LoadTypeRules(rgn.rgn_file, header.U32(130), header.U32(134), cSuppressionSize,
                          rgn.suppressed_types));
    UNT_TRY(LoadTypeRules(rgn.rgn_file, header.U32(138), header.U32(142), cAliasSize,
                          rgn.type_aliases));
    return header.U32(176) != 0 ? ReadGameUnitsHeader(rgn, header.U32(172)) : Status_t::Ok;
}

}  // namespace

Status_t ReadRgnFields(RgnFields_t& rgn) {
    Header_t header;
    UNT_TRY(header.Read(rgn.rgn_file, rgn.rgn_base, cKnownLength));
    if (!header.HasSignature("RGN") || header.Version() != 1) {
        return Status_t::Failure;
    }
    rgn.rgn_data_ofs = header.U32(21);
    rgn.rgn_data_sz = header.U32(25);
    if (header.Reaches(105)) {
        rgn.rgn_ext_area = ExtendedSection(header, 29);
        rgn.rgn_ext_line = ExtendedSection(header, 57);
        rgn.rgn_ext_pnt = ExtendedSection(header, 85);
    }
    rgn.huff_tbl_ofs = header.U32(113);
    rgn.huff_tbl_sz = header.U32(117);
    rgn.rgn_flags = header.U32(121);
    if ((rgn.rgn_flags & cHasExtension) == 0) {
        return Status_t::Ok;
    }
    if (header.Length() > cKnownLength) {
        return Status_t::Failure;
    }
    return ReadExtension(rgn, FilePos_t{rgn.rgn_base} + header.Length());
}

}  // namespace unt
