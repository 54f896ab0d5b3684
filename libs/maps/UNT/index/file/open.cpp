// The MDR header is a row of pieces, most of which say where a table lies. A piece counts only when
// the header holds all of it.
#include <limits>
#include <utility>

#include "UNT/core/subfile.h"
#include "UNT/core/text/sort_table.h"
#include "UNT/index/file/header_tables.h"
#include "UNT/index/file/records.h"
#include "UNT/index/file/work_area.h"

namespace unt {
namespace {

using Index_t = MDB_mdr_work_area_type;

// Opens an index by name: reads the header in two passes, fills the tables of a work area from it,
// works out field widths that the file does not store, and then loads the Huffman table and, if a
// sort name is given, the sort file. Tables come first, since widths and some counts are derived
// from them. It all goes into a fresh work area, which replaces the caller's only when the last
// step has succeeded.
constexpr std::size_t cLongestName = 10;
constexpr std::size_t cCommonLength = 14;
constexpr std::size_t cKnownLength = 784;

// Headers of this one length hold something else from byte 620 on.
constexpr std::size_t cOddLength = 700;
constexpr std::size_t cUsableOfOddLength = 620;

// No file holds more, and sums of record numbers stay within 32 bits.
constexpr std::uint32_t cMostRecords = std::numeric_limits<std::int32_t>::max() - 1;

class IndexHeader_t : public Header_t {
public:
    Status_t Read(const File_t& file) {
        UNT_TRY(ReadFixed(file, 0, cCommonLength));
        if (!HasSignature("MDR") || Version() != 1) {
            return Status_t::Failure;
        }
        // The length is compared as a signed number, so 0x8000 and above turn negative and give
        // 14, as does a 5. Of the rest, 300 is read as 300, 1000 as 784 and 700 as 620.
        const std::size_t length = std::max<std::int16_t>(U16(0), cCommonLength);
        return ReadFixed(
            file, 0, length == cOddLength ? cUsableOfOddLength : std::min(length, cKnownLength));
    }

    // 0 when the header ends before it.
    std::uint32_t Word(std::size_t at) const { return Reaches(at + 4) ? U32(at) : 0; }

    Table_t TableAt(const IndexTablePlace_t& place) const {
        using enum IndexTableShape_t;
        const auto [at, shape, _] = place;
        if (!Reaches(place.End())) {
            return {};
        }
        Table_t table{.ofs = U32(at), .sz = U32(at + 4)};
        if (shape == Records || shape == Tokens) {
            table = TableWithFlags(at);
        } else if (shape == WideRecords) {
            // In this shape the second word is no size: it moves to the last argument, and the
            // word at 8 takes its place.
            table = TableOf(table.ofs, U32(at + 8), table.sz);
            table.flags = U32(at + 12);
        } else if (shape != Section) {
            table.flags = shape == Coded ? U8(at + 8) : U32(at + 8);
        }
        // With at most 2^31 - 2 records, twice a count still fits in 32 bits, which DeriveWidths
        // needs, and a loop up to and including the count can end.
        table.cnt = std::min(table.cnt, cMostRecords);
        return table;
    }
};

void TakePhoneTables(Index_t& index, const IndexHeader_t& header) {
    index.phone_widths = header.Word(index_header::gcPhoneWidths);
    index.phones0_part2.rec_sz = index.phones0.rec_sz;
    index.phones1_part2.rec_sz = index.phones1.rec_sz;
    // Record sizes of these two are in bits, so 100 bytes count as 800. The product is taken in 64
    // bits because it would overflow 32 from 512 MiB on.
    for (Table_t* const packed : {&index.phones0, &index.phones0_part2}) {
        packed->cnt = RecordCount(std::uint64_t{8} * packed->sz, packed->rec_sz);
    }
    index.phones1_part2.cnt = RecordCount(index.phones1_part2.sz, index.phones1_part2.rec_sz);
}

void TakeOtherFields(Index_t& index, const IndexHeader_t& header) {
    using namespace index_header;
    if (header.Reaches(gcSortVersion + 4)) {
        index.code_page = header.U16(gcCodePage);
        index.sort_id = header.U16(gcSortId);
        index.sort_vrsn = header.U16(gcSortVersion);
    }
    if (header.Reaches(gcPrefixTokenValues + 8)) {
        header.Fill(gcPrefixTokenValues, index.prefix_token_values);
    }
    if (header.Reaches(gcSuffixTokenValues + 8)) {
        header.Fill(gcSuffixTokenValues, index.suffix_token_values);
    }
    index.delims_ofs = header.Word(gcDelimiters);
    index.zone_lloc_end = header.Word(gcZoneLlocEnd);
    // Adds to the count that the table loop of ReadHeader has set, so this has to run after it,
    // and only once.
    index.japan_levels.cnt +=
        RecordCount(header.Word(gcMoreJapanLevels), index.japan_levels.rec_sz);
    if (header.Reaches(gcJapanLanguages + 12)) {
        index.japan_langs = {.ofs = header.U32(gcJapanLanguages),
                             .rec_sz = header.U16(gcJapanLanguages + 4),
                             .cnt = header.U16(gcJapanLanguages + 6),
                             .flags = header.U32(gcJapanLanguages + 8)};
    }
    TakePhoneTables(index, header);
}

void DeriveWidths(Index_t& index) {
    index.map_rnum_sz = mdb_mdr_get_rnum_fld_sz(index.maps.cnt);
    index.lbl_ofs_sz = std::max(BytesFor(index.labels.sz), 3u);
    // Each feature has a group record: a subtype, and its number with room for a mark.
    index.feat_grps.cnt = index.features.cnt;
    // With 200 features the width is asked for 400, which leaves the top bit of the number free.
    // MDB_mdr_get_grp_stype_for_feat_id masks that bit off by way of this record size.
    index.feat_grps.rec_sz = 1 + mdb_mdr_get_rnum_fld_sz(2 * index.features.cnt);

    const std::uint32_t llocFlags =
        index.city_lloc.flags | index.state_lloc.flags | index.cntry_lloc.flags;
    // The three flag words are merged, so only the test against 0 means something: one table with
    // codes is enough to clear the bit. The flags in memory can then differ from those in the
    // file.
    if (LlocLayout(llocFlags).code_bytes != 0) {
        index.streets.flags &= ~street_flag::gcNoPartLists;
    }
}

// Behind its own length, the block has an offset, a count, a record size (u16) and flags for each
// of its five tables. What a short one lacks is 0. A length too small for itself wraps here, and
// so stands for a whole block.
Status_t ReadSurveyGrid(Index_t& index, const Table_t& block) {
    constexpr std::size_t cKnown = 80;
    constexpr std::size_t cTableLength = 14;
    std::uint16_t length = 0;
    UNT_TRY(mdb_fread_number(index.mdr_file, block.ofs, length));
    std::array<std::uint8_t, cKnown> bytes{};
    // A length of 30 leaves 28 bytes, which is two tables of 14; from 72 on the five are complete.
    const std::size_t stored = std::min(length - sizeof length, cKnown);
    UNT_TRY(mdb_fread_on(index.mdr_file, std::span(bytes).first(stored)));
    std::size_t at = 0;
    for (Table_t* const table : {&index.pls_states, &index.pls_townships, &index.pls_ranges,
                                 &index.pls_sections, &index.pls_objs}) {
        *table = {.ofs = U32At(bytes, at),
                  .rec_sz = U16At(bytes, at + 8),
                  .cnt = std::min(U32At(bytes, at + 4), cMostRecords),
                  .flags = U32At(bytes, at + 10)};
        at += cTableLength;
    }
    return Status_t::Ok;
}

// The byte is added in the loop's step, after the test, so the closing 0 stays out. Text without
// one runs on until a read fails.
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
    for (const IndexTablePlace_t& place : gcIndexTablePlaces) {
        index.*place.table = header.TableAt(place);
    }
    TakeOtherFields(index, header);
    DeriveWidths(index);
    // Size 0 stands both for a header that ends too soon and for a block that is not there.
    if (const Table_t grid =
            header.TableAt({index_header::gcSurveyGrid, IndexTableShape_t::Section, nullptr});
        grid.sz != 0) {
        UNT_TRY(ReadSurveyGrid(index, grid));
    }
    const std::uint32_t textPos = header.Word(index_header::gcText);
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
    // Closing comes after the names are copied, as they may be views into this very index. From
    // here on a failed open leaves the caller with a closed index, not the old one.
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
    // Unlike a failed read, a table that does not parse is no error here: the index still opens,
    // and `huff_tbl` stays as it was.
    if (MDB_huffman_tbl_type table; ParseHuffmanTable(*record, table) == Status_t::Ok) {
        table.rec = record;
        index.huff_tbl = table;
    }
    return Status_t::Ok;
}

}  // namespace unt
