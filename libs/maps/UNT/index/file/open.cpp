// The MDR header is a row of pieces, most of which say where a table lies. A piece counts only when
// the header holds all of it.
#include <limits>
#include <utility>

#include "UNT/core/subfile.h"
#include "UNT/core/text/sort_table.h"
#include "UNT/index/file/records.h"
#include "UNT/index/file/work_area.h"

namespace unt {
namespace {

using Index_t = MDB_mdr_work_area_type;

constexpr std::size_t cLongestName = 10;
constexpr std::size_t cCommonLength = 14;
constexpr std::size_t cKnownLength = 784;

// Headers of this one length hold something else from byte 620 on.
constexpr std::size_t cOddLength = 700;
constexpr std::size_t cUsableOfOddLength = 620;

// No file holds more, and sums of record numbers stay within 32 bits.
constexpr std::uint32_t cMostRecords = std::numeric_limits<std::int32_t>::max() - 1;

// Each begins with an offset and a size. The value is its length in the header.
enum Shape_t : std::size_t {
    Section = 8,
    Coded = 9,         // flags (u8)
    Flagged = 12,      // flags
    Records = 14,      // record size (u16), flags
    WideRecords = 16,  // record size, flags
    Tokens = 22,       // as Records, and two values
};

constexpr struct Piece_t {
    std::size_t at;
    Shape_t shape;
    Table_t IndexTables_t::*table;
} cPieces[] = {
    {29, Records, &IndexTables_t::maps},
    {43, Records, &IndexTables_t::other_types},
    {57, Records, &IndexTables_t::area_types},
    {71, Records, &IndexTables_t::pnt_types},
    {85, Records, &IndexTables_t::cities},
    {99, Records, &IndexTables_t::pcodes},
    {113, Records, &IndexTables_t::streets},
    {127, Records, &IndexTables_t::street_ndx},
    {141, Records, &IndexTables_t::feat_hdrs},
    {155, Flagged, &IndexTables_t::feat_grps},
    {167, Records, &IndexTables_t::features},
    {181, Records, &IndexTables_t::feat_ndx},
    {195, Records, &IndexTables_t::states},
    {209, Records, &IndexTables_t::countries},
    {223, Coded, &IndexTables_t::labels},
    {232, Records, &IndexTables_t::huffman},
    {246, Flagged, &IndexTables_t::accelerators},
    {258, Records, &IndexTables_t::feat_type_ndx},
    {272, Records, &IndexTables_t::feat_rec_list},
    {286, Records, &IndexTables_t::city_lloc},
    {300, Records, &IndexTables_t::state_lloc},
    {314, Records, &IndexTables_t::cntry_lloc},
    {328, Records, &IndexTables_t::state_alpha},
    {342, Records, &IndexTables_t::cntry_alpha},
    {356, Records, &IndexTables_t::cntry_cities},
    {370, Records, &IndexTables_t::cntry_states},
    {384, Records, &IndexTables_t::state_cities},
    {398, Records, &IndexTables_t::state_spl},
    {412, Records, &IndexTables_t::cntry_spl},
    {426, Tokens, &IndexTables_t::prefix_tokens},
    {448, Tokens, &IndexTables_t::suffix_tokens},
    {470, Records, &IndexTables_t::ext_pnt_types},
    {484, Records, &IndexTables_t::ext_area_types},
    {498, Records, &IndexTables_t::feat_ext},
    {512, Records, &IndexTables_t::pcode_fndrs},
    {526, Records, &IndexTables_t::pcode_fndr_blks},
    {540, Records, &IndexTables_t::state_fndrs},
    {554, Records, &IndexTables_t::cntry_fndrs},
    {568, WideRecords, &IndexTables_t::phones0},
    {584, WideRecords, &IndexTables_t::phones1},
    {600, WideRecords, &IndexTables_t::japan_levels},
    {624, WideRecords, &IndexTables_t::addr_formats},
    {644, WideRecords, &IndexTables_t::cntry_zones},
    {668, Flagged, &IndexTables_t::bloom1},
    {680, Flagged, &IndexTables_t::bloom2},
    {692, Flagged, &IndexTables_t::bloom3},
    {732, Section, &IndexTables_t::phones0_part2},
    {740, Section, &IndexTables_t::phones1_part2},
    {748, WideRecords, &IndexTables_t::phone_area_codes},
    {764, Section, &IndexTables_t::japan_pois},
};

class IndexHeader_t : public Header_t {
public:
    Status_t Read(const File_t& file) {
        UNT_TRY(ReadFixed(file, 0, cCommonLength));
        if (!HasSignature("MDR") || Version() != 1) {
            return Status_t::Failure;
        }
        const std::size_t length = std::max<std::int16_t>(U16(0), cCommonLength);
        return ReadFixed(
            file, 0, length == cOddLength ? cUsableOfOddLength : std::min(length, cKnownLength));
    }

    // 0 when the header ends before it.
    std::uint32_t Word(std::size_t at) const { return Reaches(at + 4) ? U32(at) : 0; }

    Table_t TableAt(std::size_t at, Shape_t shape) const {
        if (!Reaches(at + shape)) {
            return {};
        }
        Table_t table{.ofs = U32(at), .sz = U32(at + 4)};
        if (shape == Records || shape == Tokens) {
            table = TableWithFlags(at);
        } else if (shape == WideRecords) {
            table = TableOf(table.ofs, U32(at + 8), table.sz);
            table.flags = U32(at + 12);
        } else if (shape != Section) {
            table.flags = shape == Coded ? U8(at + 8) : U32(at + 8);
        }
        table.cnt = std::min(table.cnt, cMostRecords);
        return table;
    }
};

void TakePhoneTables(Index_t& index, const IndexHeader_t& header) {
    index.phone_widths = header.Word(616);
    index.phones0_part2.rec_sz = index.phones0.rec_sz;
    index.phones1_part2.rec_sz = index.phones1.rec_sz;
    for (Table_t* const packed : {&index.phones0, &index.phones0_part2}) {
        packed->cnt = RecordCount(std::uint64_t{8} * packed->sz, packed->rec_sz);
    }
    index.phones1_part2.cnt = RecordCount(index.phones1_part2.sz, index.phones1_part2.rec_sz);
}

void TakeOtherFields(Index_t& index, const IndexHeader_t& header) {
    if (header.Reaches(29)) {
        index.code_page = header.U16(21);
        index.sort_id = header.U16(23);
        index.sort_vrsn = header.U16(25);
    }
    if (header.Reaches(448)) {
        header.Fill(440, index.prefix_token_values);
    }
    if (header.Reaches(470)) {
        header.Fill(462, index.suffix_token_values);
    }
    index.delims_ofs = header.Word(620);
    index.zone_lloc_end = header.Word(640);
    index.japan_levels.cnt += RecordCount(header.Word(728), index.japan_levels.rec_sz);
    if (header.Reaches(784)) {
        index.japan_langs = {.ofs = header.U32(772),
                             .rec_sz = header.U16(776),
                             .cnt = header.U16(778),
                             .flags = header.U32(780)};
    }
    TakePhoneTables(index, header);
}

void DeriveWidths(Index_t& index) {
    index.map_rnum_sz = mdb_mdr_get_rnum_fld_sz(index.maps.cnt);
    index.lbl_ofs_sz = std::max(BytesFor(index.labels.sz), 3u);
    // Each feature has a group record: a subtype, and its number with room for a mark.
    index.feat_grps.cnt = index.features.cnt;
    index.feat_grps.rec_sz = 1 + mdb_mdr_get_rnum_fld_sz(2 * index.features.cnt);

    const std::uint32_t llocFlags =
        index.city_lloc.flags | index.state_lloc.flags | index.cntry_lloc.flags;
    if (LlocLayout(llocFlags).code_bytes != 0) {
        index.streets.flags &= ~street_flag::gcNoPartLists;
    }
}

// Behind its own length, the block has an offset, a count, a record size (u16) and flags for each
// of its five tables. What a short one lacks is 0.
Status_t ReadSurveyGrid(Index_t& index, const Table_t& block) {
    constexpr std::size_t cKnown = 80;
    std::uint16_t length = 0;
    UNT_TRY(mdb_fread_number(index.mdr_file, block.ofs, length));
    std::array<std::uint8_t, cKnown> bytes{};
    const std::size_t stored = std::min(length - sizeof length, cKnown);
    UNT_TRY(mdb_fread_on(index.mdr_file, std::span(bytes).first(stored)));
    std::size_t at = 0;
    for (Table_t* const table : {&index.pls_states, &index.pls_townships, &index.pls_ranges,
                                 &index.pls_sections, &index.pls_objs}) {
        *table = {.ofs = U32At(bytes, at),
                  .rec_sz = U16At(bytes, at + 8),
                  .cnt = std::min(U32At(bytes, at + 4), cMostRecords),
                  .flags = U32At(bytes, at + 10)};
        at += Records;
    }
    return Status_t::Ok;
}

Status_t ReadText(const File_t& file, FilePos_t pos, std::string& text) {
    for (std::uint8_t byte = 0;; text += static_cast<char>(byte)) {
        UNT_TRY(mdb_fread_number(file, pos++, byte));
        if (byte == 0) {
            return Status_t::Ok;
        }
    }
}

Status_t ReadHeader(Index_t& index) {
    IndexHeader_t header;
    UNT_TRY(header.Read(index.mdr_file));
    for (const Piece_t& piece : cPieces) {
        index.*piece.table = header.TableAt(piece.at, piece.shape);
    }
    TakeOtherFields(index, header);
    DeriveWidths(index);
    if (const Table_t grid = header.TableAt(660, Section); grid.sz != 0) {
        UNT_TRY(ReadSurveyGrid(index, grid));
    }
    const std::uint32_t textPos = header.Word(704);
    return textPos != 0 ? ReadText(index.mdr_file, textPos, index.hdr_text) : Status_t::Ok;
}

Status_t OpenSortFile(Index_t& index) {
    UNT_TRY(mdb_fopen(*index.usr_hndl, index.srt_wa.srt_file, index.srt_name + ".SRT"));
    return MDB_open_srt_work_area(index.srt_wa, index.sort_id, Bits(index.sort_vrsn, 0, 15));
}

}  // namespace

Status_t MDB_mdr_open(Index_t& index, std::string_view name, std::string_view sortName,
                      HostIntf_t& host) {
    Index_t opened;
    opened.mdr_name = name.substr(0, cLongestName);
    opened.srt_name = sortName.substr(0, cLongestName);
    opened.usr_hndl = &host;
    MDB_mdr_close(index);
    UNT_TRY(mdb_fopen(host, opened.mdr_file, opened.mdr_name + ".MDR"));
    UNT_TRY(ReadHeader(opened));
    UNT_TRY(MDB_mdr_init_huff_tbl(opened));
    UNT_TRY(opened.srt_name.empty() ? Status_t::Ok : OpenSortFile(opened));
    index = std::move(opened);
    return Status_t::Ok;
}

Status_t MDB_mdr_init_huff_tbl(Index_t& index) {
    const Table_t& stored = index.huffman;
    if (stored.cnt == 0) {
        return Status_t::Ok;
    }
    SharedBytes_t record;
    UNT_TRY(LoadShared(index.mdr_file, stored.ofs, stored.cnt * stored.rec_sz, record));
    if (MDB_huffman_tbl_type table; ParseHuffmanTable(*record, table) == Status_t::Ok) {
        table.rec = record;
        index.huff_tbl = table;
    }
    return Status_t::Ok;
}

}  // namespace unt
