// The LBL header is a row of pieces, most of which say where a table lies. A piece counts only when
// the header holds all of it.
#include "UNT/tile/opening/headers.h"

namespace unt {
namespace {

// The last field taken is the word at 677, which ends here.
constexpr std::size_t cKnownLength = 681;

// All shapes begin with two 32-bit words and differ only in what follows, so a Section uses 8
// bytes of its piece, Flagged 12 and Records 14.
enum class Shape_t {
    Section,  // offset, size
    Flagged,  // offset, size, flags
    Records,  // offset, size, record size (u16), flags
};

struct Piece_t {
    std::size_t at;
    // The whole length of the piece, which decides whether the header holds it. It can exceed what
    // the shape uses: `photo` has 22 bytes, 14 for the table and 8 for the two words at 402 and
    // 406.
    std::size_t size;  // what the shape leaves over is taken by TakeOtherFields()
    Shape_t shape;
    // A pointer to the member lets one loop fill all the tables.
    Table_t LblFields_t::*table;
};

// The pieces follow each other without a gap, except that bytes 170 to 195 hold no table;
// TakeTextFields() reads the code page, sort ids and languages from there.
constexpr Piece_t cTables[] = {
    {21, 10, Shape_t::Section, &LblFields_t::lbl_data},
    {31, 14, Shape_t::Records, &LblFields_t::cntry},
    {45, 14, Shape_t::Records, &LblFields_t::region},
    {59, 14, Shape_t::Records, &LblFields_t::city},
    {73, 14, Shape_t::Records, &LblFields_t::poi_ndx},
    {87, 13, Shape_t::Section, &LblFields_t::poi_props},
    {100, 14, Shape_t::Records, &LblFields_t::poi_types},
    {114, 14, Shape_t::Records, &LblFields_t::zip},
    {128, 14, Shape_t::Records, &LblFields_t::hwy},
    {142, 14, Shape_t::Records, &LblFields_t::exit},
    {156, 14, Shape_t::Records, &LblFields_t::hwy_data},
    {196, 12, Shape_t::Flagged, &LblFields_t::tide_ref},
    {208, 14, Shape_t::Records, &LblFields_t::chart_meta},
    {222, 14, Shape_t::Section, &LblFields_t::txt_tbl},
    {236, 14, Shape_t::Records, &LblFields_t::prefecture},
    {250, 14, Shape_t::Records, &LblFields_t::pref_city},
    {264, 14, Shape_t::Records, &LblFields_t::housing_area},
    {278, 14, Shape_t::Records, &LblFields_t::lbl_tbl278},
    {292, 14, Shape_t::Records, &LblFields_t::lbl_tbl292},
    {306, 14, Shape_t::Records, &LblFields_t::phone1},
    {320, 14, Shape_t::Records, &LblFields_t::phone2},
    {334, 12, Shape_t::Flagged, &LblFields_t::pcode_fndr},
    {346, 14, Shape_t::Records, &LblFields_t::pref_city_skey},
    {360, 14, Shape_t::Records, &LblFields_t::housing_area_skey},
    {374, 14, Shape_t::Records, &LblFields_t::intsct_info},
    {388, 22, Shape_t::Records, &LblFields_t::photo},
    {410, 12, Shape_t::Flagged, &LblFields_t::cntry_info},
    {422, 12, Shape_t::Flagged, &LblFields_t::lbl_tbl422},
    {434, 12, Shape_t::Flagged, &LblFields_t::lbl_tbl434},
    {446, 12, Shape_t::Flagged, &LblFields_t::lcl_flds},
    {458, 14, Shape_t::Records, &LblFields_t::phone_fmt},
    {472, 14, Shape_t::Records, &LblFields_t::lbl_tbl472},
    {486, 12, Shape_t::Flagged, &LblFields_t::lbl_tbl486},
    {498, 14, Shape_t::Records, &LblFields_t::lbl_tbl498},
    {512, 16, Shape_t::Section, &LblFields_t::metrics3d},
    {528, 14, Shape_t::Records, &LblFields_t::region_iso},
    {542, 14, Shape_t::Records, &LblFields_t::jcv_path1},
    {556, 14, Shape_t::Records, &LblFields_t::jcv_path2},
    {570, 12, Shape_t::Flagged, &LblFields_t::lbl_tbl570},
    {582, 14, Shape_t::Records, &LblFields_t::lbl_tbl582},
    {596, 22, Shape_t::Records, &LblFields_t::lbl_tbl596},
    {618, 14, Shape_t::Records, &LblFields_t::lbl_tbl618},
    {632, 16, Shape_t::Section, &LblFields_t::toll_cntry},
    {648, 12, Shape_t::Flagged, &LblFields_t::lbl_grp},
};

Table_t TableOf(const Header_t& header, const Piece_t& piece) {
    if (piece.shape == Shape_t::Records) {
        return header.TableWithFlags(piece.at);
    }
    // Record size and count are not set for these shapes. For `metrics3d` TakeOtherFields() adds
    // them.
    return {.ofs = header.U32(piece.at),
            .sz = header.U32(piece.at + 4),
            .flags = piece.shape == Shape_t::Flagged ? header.U32(piece.at + 8) : 0};
}

// Gathers bits from the flags of three tables, so those tables must have been read before.
std::uint8_t PlaceFlags(const LblFields_t& lbl, const Header_t& header) {
    // The city piece ends at 73. In a shorter header bit 31 is not stated, and that must not pass
    // for a cleared bit, which map_info.cpp needs to see before it reports a city index.
    const bool hasCities = header.Reaches(73);
    return (Bit(lbl.city.flags, 0) ? csc_flag::gcCityBit0 : 0) |
           (Bit(lbl.city.flags, 1) ? csc_flag::gcCityBit1 : 0) |
           (hasCities && !Bit(lbl.city.flags, 31) ? csc_flag::gcCityBit31Clear : 0) |
           (Bit(lbl.region.flags, 0) ? csc_flag::gcRegionBit0 : 0) |
           (Bit(lbl.cntry.flags, 0) ? csc_flag::gcCountryBit0 : 0) |
           (Bit(lbl.cntry.flags, 1) ? csc_flag::gcCountryBit1 : 0);
}

void TakeTextFields(LblFields_t& lbl, const Header_t& header) {
    if (header.Reaches(31)) {
        lbl.lbl_ofs_shift = header.U8(29);
        lbl.lbl_coding = header.U8(30);
    }
    if (header.Reaches(192)) {
        // A header may state 0 for the code page, and then the default applies. In a header
        // shorter than 192 bytes the field is not touched at all.
        lbl.code_page = header.U16(170) != 0 ? header.U16(170) : gcDefaultCodePage;
        lbl.sort_id1 = header.U16(172);
        lbl.sort_id2 = header.U16(174);
        header.Fill(176, lbl.lang_codes);
    }
    if (header.Reaches(196)) {
        lbl.lbl_ex_flags = header.U32(192);
    }
    if (header.Reaches(236)) {
        lbl.txt_ofs_shift = header.U8(232);
        lbl.txt_default_tbl = header.U8(233);
    }
    lbl.lbl_case_flags = header.U8(660);
}

// Takes the fields that lie between the tables or at the end of a piece. Each group has its own
// length test, so a short header leaves the later groups as they were.
void TakeOtherFields(LblFields_t& lbl, const Header_t& header) {
    TakeTextFields(lbl, header);
    lbl.csc_flags = PlaceFlags(lbl, header);
    if (header.Reaches(100)) {
        lbl.poi_ofs_shift = header.U8(95);
        lbl.poi_glbl_mask = header.U32(96);
    }
    if (header.Reaches(410)) {
        lbl.photo_w14 = header.U32(402);
        lbl.photo_w18 = header.U32(406);
    }
    if (header.Reaches(528)) {
        // The record size is a 32-bit word here, where the Records shape has 16 bits, so the table
        // is listed as a Section and completed by hand. The count needs the size that the loop
        // over the tables has stored.
        lbl.metrics3d.rec_sz = header.U32(520);
        lbl.metrics3d.cnt = RecordCount(lbl.metrics3d.sz, lbl.metrics3d.rec_sz);
        lbl.metrics3d.flags = header.U32(524);
    }
    if (header.Reaches(618)) {
        lbl.lbl_tbl596_w14 = header.U32(610);
        lbl.lbl_tbl596_w18 = header.U32(614);
    }
    if (header.Reaches(648)) {
        lbl.toll_cntry_h8 = header.U16(640);
        lbl.toll_cntry_h10 = header.U16(642);
        // Two 16-bit fields stand between the size and the flags, so the flags are not where the
        // Flagged shape would look for them.
        lbl.toll_cntry.flags = header.U32(644);
    }
    if (header.Reaches(681)) {
        header.Fill(661, lbl.lbl_b661);
        lbl.biz_width_c = header.U32(677);
    }
}

}  // namespace

// `lbl_file` and `lbl_base` must be set before the call. When the signature or version is wrong,
// no field has been changed yet.
Status_t ReadLblFields(LblFields_t& lbl) {
    Header_t header;
    UNT_TRY(header.Read(lbl.lbl_file, lbl.lbl_base, cKnownLength));
    if (!header.HasSignature("LBL") || header.Version() != 1) {
        return Status_t::Failure;
    }
    for (const Piece_t& piece : cTables) {
        // A header of 170 bytes still gives `hwy_data`, which ends at 156 + 14 = 170, but not
        // `tide_ref`, which needs 208. A table that is left out keeps its former value.
        if (header.Reaches(piece.at + piece.size)) {
            lbl.*piece.table = TableOf(header, piece);
        }
    }
    // This has to follow the loop: it reads the city, region and country flags, and the loop
    // stores whole tables, which would wipe the flags and counts added here.
    TakeOtherFields(lbl, header);
    return Status_t::Ok;
}

}  // namespace unt
