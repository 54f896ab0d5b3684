/*
 * Checks labels, their options, references and groups, and text entities, against small tiles
 * built in memory. Tile() puts a zero byte before the given bytes, and places in the tests count
 * from that zero. Read() returns raw text with the number of bytes passed and the status, so one
 * table row holds a whole expectation; Pieces() does the like for entities in one string. Some
 * tests repeat their cases with several page sizes, since results must not depend on how the file
 * is paged.
 */
#include "UNT/tile/labels.h"

#include <gtest/gtest.h>

#include <numeric>

#include "UNT/core/testing.h"
#include "UNT/core/text/encoding.h"
#include "UNT/core/text/sort_table.h"
#include "UNT/core/text/testing.h"
#include "UNT/core/work_area.h"
#include "UNT/tile/huffman_tables.h"
#include "UNT/tile/text_entities.h"
#include "support/damaged_input.h"
#include "support/folder_host.h"

namespace unt {
namespace {

using namespace testing;
using namespace lbl_option;
using namespace std::string_literals;
using enum Status_t;

// In table 0 every byte is its own code, so that cases can be read. In table 1, A is 1, B is 01,
// C is 001 and the zero byte is 000.
std::string HuffmanTables() {
    std::string symbols(256, 0);
    std::iota(symbols.begin(), symbols.end(), 0);
    return Hex("2a04 00 08 01 08 0204 00080000") + symbols +
           Hex("25 00 03 03 08 09  000300 020202 040103  00434241");
}

// All tables of its LBL begin at byte 0, so label 1 is the first of `bytes`.
MDB_work_area_type Tile(std::uint8_t coding, const std::string& bytes, unsigned pageSize = 3) {
    MDB_work_area_type wa;
    wa.lbl_file = FileOf('\0' + bytes, pageSize);
    wa.lbl_data.sz = wa.txt_tbl.sz = wa.lbl_file.Size();
    wa.lbl_coding = coding;
    wa.rgn_file = FileOf(HuffmanTables(), pageSize);
    wa.huff_tbl_sz = wa.rgn_file.Size();
    return wa;
}

struct Label_t {
    std::string text;
    FilePos_t size = 0;  // of what was read
    Status_t status = Ok;

    friend bool operator==(const Label_t&, const Label_t&) = default;
    friend void PrintTo(const Label_t& label, std::ostream* out) {
        *out << ::testing::PrintToString(std::tie(label.text, label.size, label.status));
    }
};

Label_t Read(MDB_work_area_type& wa, std::uint32_t options = gcKeepMarks, std::size_t size = 40,
             std::uint32_t reference = 1) {
    // The filling makes a text without its closing zero run to the full size, which the check
    // below catches.
    std::vector<char> text(size, '#');
    // A read that does not write `after` gives size 0.
    FilePos_t after = reference;
    const Status_t status = mdb_get_lbl_offset(wa, reference, text, options | gcRaw, &after);
    EXPECT_LT(TextIn(text).size(), size);
    return {std::string(TextIn(text)), after - reference, status};
}

// A tile of coding 12, in which the bytes 1, 2 and 3 stand for words; the last two are set off.
MDB_work_area_type TileWithWords(const std::string& label, unsigned pageSize = 3) {
    std::string bytes = label + '\0';
    bytes.resize(31);
    MDB_work_area_type wa =
        Tile(12, bytes + "ING\0ST\0I\x1E\0"s + Hex("000000 200000 240080 270080"), pageSize);
    // Records count from 0 and the first is left zero, so byte 1 in a label leads to ING.
    wa.lbl_tbl292 = {.ofs = 42, .sz = 12, .rec_sz = 3};
    return wa;
}

TEST(Labels, DecodesEveryCoding) {
    // The size counts text, markers, closing zero and extra data: 41 0785 42 070304 00 has 8
    // bytes, and its markers announce 2 and 4 more. In coding 9 a third marker is too many, so
    // only the 5 bytes before it and the data of two are counted. The bytes 82 07 are one
    // character in code page 932, while in 1252 the 07 begins a marker.
    const struct {
        std::uint8_t coding;
        std::string bytes;
        Label_t label;
        std::uint16_t codePage = 1252;
        // A size of 4 leaves room for three characters. Codings 6 and 9 are Ok when they cut,
        // coding 11 is Full.
        std::size_t size = 40;
    } cases[] = {
        {6, Hex("34124e01353f"), {"MAIN ST", 6}},
        {6, Hex("07"), {"A", 1}},
        {6, Hex("7056c1 6eb720 ff"), {"%a\x1B\xB0", 7}},
        {6, Hex("34124e01353f"), {"MAI", 3}, 1252, 4},
        {6, Hex("34124e"), {"", 0, Failure}},
        {7, Hex("41c2"), {"AB", 2}},
        {7, Hex("01 07 1a 1b ff"), {"\x01  \x1B ", 5}},
        {9, "A\x09\xE9\x7F\0"s, {"A \xE9 ", 5}},
        {9, "ABC\0"s, {"ABC", 4}, 1252, 4},
        {9, "ABCD\0"s, {"ABC", 3}, 1252, 4},
        {9, "ABCD", {"", 0, Failure}},
        {9, Hex("41 0785 42 070304 00"), {"AB", 8 + 2 + 4}},
        {9, Hex("41 0741 0741 0741 00"), {"A", 5 + 2, Full}},
        {10,
         Hex("8207 41 00"),
         {"\x82\x07"
          "A",
          4},
         932},
        {10, Hex("8207 41 00"), {"\x82", 4 + 1}},
        {10, Hex("41 82a0 00"), {"A", 1}, 932, 3},
        {10, Hex("41 8200 00"), {"", 0, Failure}, 932},
        {11, Hex("41 0741 0741 0741 09 00"), {"A ", 9 + 3}},
        {11, "ABCD\0"s, {"ABC", 4, Full}, 1252, 4},
        {11, "ABCD", {"", 0, Failure}},
        {12, Hex("82a0 00"), {"\x82\xA0", 3}, 932},
        {12, Hex("8220 00"), {"", 0, Failure}, 932},
        {8, "AB\0"s, {"", 0}},
    };
    for (const auto& c : cases) {
        for (const unsigned pageSize : FickleFile_t::cPageSizes) {
            MDB_work_area_type wa = Tile(c.coding, c.bytes, pageSize);
            wa.code_page = c.codePage;
            EXPECT_EQ(c.label, Read(wa, gcKeepMarks, c.size)) << "case " << &c - cases;
        }
    }
}

TEST(Labels, HuffmanTablesAreFoundByNumberAndEndLabelsInsideAByte) {
    MDB_work_area_type wa = Tile(11, Hex("a6 3c ff"));
    MDB_huffman_tbl_type table;
    EXPECT_EQ(NotFound, mdb_get_huffman_tbl(wa, 2, table));
    --wa.huff_tbl_sz;
    EXPECT_EQ(NotFound, mdb_get_huffman_tbl(wa, 1, table));
    // Table 0 takes 12 + 256 bytes, so from 268 on the second table becomes number 0. The bits 1
    // 01 001 1 000 give A, B, C, A and the end, two bits into the second byte.
    wa.huff_tbl_ofs = 268;
    EXPECT_EQ((Label_t{"ABCA", 2}), Read(wa));
}

TEST(Labels, DictionaryWordsAreSetOffWithBlanks) {
    // ING joins the letters before it. ST gets a blank towards letters, but none beside a blank, a
    // mark or the label's edge. In the last case the 2 and 1 behind the first 7 belong to the
    // marker and are no words.
    const std::pair<std::string, std::string> cases[] = {
        {"K\1\2", "KING ST"},
        {"\2JOHN\1", "ST JOHNING"},
        {"A \2 B", "A ST B"},
        {"\x1B\2\x1C", "\x1BST\x1C"},
        {"\3"
         "5",
         "I\x1E"
         "5"},
        {"\7\2\1\2\7\x41X", "ST X"},
    };
    for (const auto& [stored, text] : cases) {
        MDB_work_area_type wa = TileWithWords(stored, 1);
        EXPECT_EQ(text, Read(wa).text);
    }
    MDB_work_area_type wa = TileWithWords("K\1\2");
    EXPECT_EQ((Label_t{"KING S", 4, Full}), Read(wa, 0, 7));
}

TEST(Labels, ReferencesLeadIntoLblOrRgnAndReportExtraData) {
    MDB_work_area_type wa = Tile(9, "...Caf\xE9\0"s);
    // With this shift reference 1 leads to byte 4, behind the zero and the three dots.
    wa.lbl_ofs_shift = 2;
    wa.rgn_file = FileOf(Hex("ff 41 0785 070304 00"));
    std::array<char, 20> text;
    MDB_lbl_extra_data_list_type list;

    EXPECT_EQ(Ok, mdb_get_lbl_offset(wa, 0x80000001, text, 0, nullptr, &list));
    ASSERT_EQ(2, list.count);
    const auto& [first, second] = list.entries;
    // The text ends at 8, where the 2 bytes of the first marker lie; the 4 of the second follow at
    // 10. The low six bits of 0x85 are the kind, 5.
    EXPECT_EQ(std::tuple(5, 2, LabelFile_t::Rgn, 8u),
              std::tuple(first.DataKind(), first.len, first.file, first.pos));
    EXPECT_EQ(std::tuple(3, 4, 10u), std::tuple(second.kind, second.len, second.pos));

    for (const auto& [reference, status] : {std::pair{0u, Ok}, {3u, NotFound}, {gcNone, Failure}}) {
        // A good label is read first each time, so that text left over from it would show after a
        // failure.
        EXPECT_EQ(Ok, mdb_get_lbl_offset(wa, 1, text, 0));
        EXPECT_EQ(L"Café", SystemTextIn(text));
        EXPECT_EQ(status, mdb_get_lbl_offset(wa, reference, text, 0));
        EXPECT_EQ(L"", SystemTextIn(text));
    }
    wa.lbl_ofs_shift = 64;
    EXPECT_EQ(Failure, mdb_get_lbl_offset(wa, 1, text, 0));
}

TEST(Labels, OptionsChooseThePartTheFormAndTheShield) {
    // Marks are written | for the second part, < > for the short form, and { } for its blank marks.
    const auto marked = [](std::string text) {
        // The place in the string is added to 0x1B, so < becomes 0x1B, | becomes 0x1D and }
        // becomes 0x1F. The order of the characters matters.
        for (char& c : text) {
            const std::size_t mark = std::string_view("<>|{}").find(c);
            c = mark == text.npos ? c : 0x1B + mark;
        }
        return text;
    };
    // Strings are split between \2 and a digit because \27 would be a single octal byte.
    const struct {
        const char* stored;
        std::uint32_t options;
        const char* shown;
        std::size_t size = 40;
    } cases[] = {
        {"A|B", 0, "A"},
        {"A|B", gcSecondPart, "B"},
        {"A", gcSecondPart, "A"},
        {"A", gcOnlySecondPart, ""},
        {"A|<B}", gcKeepMarks | gcSecondPart, "A|<B}"},
        {"{7}MAIN <ST>", 0, " 7 MAIN ST"},
        {"{7}MAIN", gcAbbreviated, "7"},
        {"MAIN}ST{X", gcAbbreviated, "MAIN"},
        {"\2RT <7", gcAbbreviated,
         "\2"
         "7"},
        {"\2"
         "7}MAIN",
         gcShieldAsIcon, "[2]7 MAIN"},
        {"\2"
         "7}MAIN",
         gcShieldAsIcon | gcAbbreviated, "7"},
        {"\2"
         "7",
         gcShieldAsIcon | gcSecondIconForm | gcMarkAfterIcon, "(2)<7"},
        {"\2<7", gcShieldAsIcon | gcMarkAfterIcon, "[2]<7"},
        {"\2"
         "7",
         gcShieldAsIcon | gcMarkAfterIcon, "[2<", 4},
        {"\2"
         "75",
         gcShieldAsIcon, "[2]7", 5},
        {"7>MAIN", gcOnlyAfterShortForm, "MAIN"},
        {"7}MAIN", gcOnlyAfterShortForm, " MAIN"},
        {"MAIN", gcOnlyAfterShortForm, ""},
        {"MT{BIG}1234", gcHasElevation, "MT BIG}1234"},
        {"<12}", gcIsDepth | gcAbbreviated, "<12}"},
    };
    FolderHost_t host{FolderHost_t::Files_t{}};
    for (const auto& c : cases) {
        MDB_work_area_type wa = Tile(9, marked(c.stored) + '\0');
        wa.user_hndl = &host;
        EXPECT_EQ(marked(c.shown), Read(wa, c.options, c.size).text) << "case " << &c - cases;
    }
}

TEST(Labels, AShownLabelIsCutOnlyAfterItsOptions) {
    FolderHost_t host{FolderHost_t::Files_t{}};
    // The first part alone is longer than the 20 characters given below, so the second would be
    // lost if the label were cut before its part is chosen.
    MDB_work_area_type wa = Tile(11,
                                 "A FIRST PART THAT IS LONG\x1D"
                                 "CAF\xE9 NOIR\0"s);
    wa.user_hndl = &host;
    wa.srt_wa.srt_file = FileOf(SortFile({LatinTable()}));
    ASSERT_EQ(Ok, MDB_open_srt_work_area(wa.srt_wa, 7, 0));
    const auto shown = [&wa](std::uint32_t options) {
        std::array<char, 20> text;
        text.fill('#');
        EXPECT_EQ(Ok, MDB_get_lbl_id_ex(wa, 1, text, gcSecondPart | options));
        return SystemTextIn(text);
    };
    EXPECT_EQ(L"Café", shown(gcTitleCase));
    EXPECT_EQ(L"CAFE", shown(gcTitleCase | gcBaseCharacters));
    EXPECT_EQ(L"", shown(gcPhonetic));
    // Says that the case is right as stored, so title case is passed over and the text keeps its
    // capitals and its small é.
    wa.lbl_case_flags = 1;
    EXPECT_EQ(L"CAFé", shown(gcTitleCase));
}

TEST(Labels, ATranscriptionLiesBehindTheLabelAndItsExtraData) {
    // Entries: the word at 1 with a blank before it, the letter x, the word again without a blank.
    const std::string words = "ab\0"s + Hex("0100c0 780000 010080");
    // The label takes 5 bytes with its extra byte ee, so size 5 means that no transcription was
    // read, and size 6 that an empty one of 1 byte was. A failure leaves size 0.
    const struct {
        std::uint32_t flags;
        const char* field;
        Label_t label;
    } cases[] = {
        {0x4301, "09 01020103", {"#abx abab", 10}},  // the tile's alphabet
        {0x0005, "07 3b 02 00", {"\x15x", 9}},       // the label's own
        {0x4303, "05 0201", {"#x ab", 8}},           // Huffman coded
        {0x0007, "03 0b 020200", {"\x05xx", 7}},     // and running on
        {0x4301, "01", {"", 6}},
        {0x4300, "05 0201", {"", 5}},
        {0x4301, "03 04", {"", 0, Failure}},
    };
    for (const auto& c : cases) {
        MDB_work_area_type wa = Tile(9, words + Hex("41 0741 00 ee") + Hex(c.field));
        // The entries start at 4, behind the zero and the 3 bytes of the word; their 9 bytes bring
        // the label to 13.
        wa.lbl_tbl278 = {.ofs = 4, .sz = 9, .rec_sz = 3, .flags = c.flags};
        // gcShieldAsIcon is set to show that alphabet 5, though in the range of the shield codes,
        // is left alone.
        EXPECT_EQ(c.label, Read(wa, gcPhonetic | gcShieldAsIcon, 40, 13)) << c.field;
    }
}

TEST(Labels, OtherReferencesAndGroups) {
    MDB_work_area_type wa = Tile(9, Hex("ff 0102c3 040506 86 fd 1e"));
    wa.net_file = wa.lbl_file;
    wa.net_line_ofs = 1;
    wa.net_line_sz = 4;
    wa.net_line_shift = wa.poi_ofs_shift = 1;
    wa.poi_props.sz = 4;
    wa.zip = {.ofs = 2, .sz = 6, .rec_sz = 3, .cnt = 2};
    const auto answer = [&wa](auto function, std::uint32_t from) {
        // No case expects 1, so an output that is not written is noticed.
        std::uint32_t to = 1;
        const Status_t status = function(wa, from, to);
        return std::pair(status, to);
    };
    EXPECT_EQ(std::pair(Ok, 0x060504u), answer(mdb_net2lnk_id, 1));
    EXPECT_EQ(std::pair(NotFound, gcNone), answer(mdb_net2lnk_id, gcNone));
    // Entry 1 lies at byte 2, where 01 02 c3 stand; the two highest bits are dropped.
    EXPECT_EQ(std::pair(Ok, 0x030201u), answer(mdb_business_info2lbl_id, 1));
    EXPECT_EQ(std::pair(NotFound, gcNone), answer(mdb_business_info2lbl_id, 2));
    EXPECT_EQ(std::pair(Ok, 0u), answer(mdb_pcode2lbl_id, 0));
    EXPECT_EQ(std::pair(Ok, 0x060504u), answer(mdb_pcode2lbl_id, 2));
    EXPECT_EQ(std::pair(NotFound, gcNone), answer(mdb_pcode2lbl_id, 3));

    wa.lbl_grp = {.ofs = 7, .sz = 4, .flags = 1 | 5 << 4 | 1 << 9 | 0 << 12};  // 2, 6, 2 and 1 bits
    mdb_label_group_type group;
    EXPECT_EQ(Failure, mdb_label_group_init(wa, group, 4));
    ASSERT_EQ(Ok, mdb_label_group_init(wa, group, 1));
    // Bits are taken from the lowest up: 0x86 holds the count 2 and label 33, 0xfd the values 1
    // and 1 and five bits of label 31, and 0x1e its last bit and the values 3 and 1.
    for (const auto& entry : {std::tuple(33u, 1, 1), std::tuple(31u, 3, 1)}) {
        EXPECT_EQ(Ok, mdb_label_group_get_next(group));
        EXPECT_EQ(entry, std::tuple(group.label, group.first_value, group.second_value));
    }
    EXPECT_EQ(NotFound, mdb_label_group_get_next(group));
}

// Three entities: stored, in the default Huffman table, and in table 1.
const std::string cEntities =
    Hex("01 0300  0f 0500") + "Hello" + Hex("11 0604 05 41428ea043") + Hex("0d 07a4 0400 01 a6");

// The pieces with a bar behind each, the type after each entity, and the status at the end.
std::string Pieces(MDB_work_area_type& wa, std::size_t size) {
    std::vector<char> buffer(size);
    MDB_txt_unpck_ws_type ws;
    ws.ref = 1;
    ws.data = buffer;
    std::string all;
    Status_t status = MDB_get_1st_txt_entity(wa, ws);
    for (; status == Ok; status = MDB_get_nxt_txt_entity(wa, ws)) {
        all += std::string(TextIn(buffer)) + "|";
        // The type is written once for an entity, behind its last piece.
        all += ws.more ? "" : std::to_string(ws.ent_type & 0xFF) + " ";
    }
    return all + std::to_string(static_cast<int>(status));
}

TEST(TextEntities, ArriveInPiecesOfWholeCharacters) {
    for (const unsigned pageSize : FickleFile_t::cPageSizes) {
        MDB_work_area_type wa = Tile(9, cEntities, pageSize);
        wa.code_page = 932;
        EXPECT_EQ(
            "Hello|5 AB\x8E\xA0"
            "C|6 ABCA|7 3",
            Pieces(wa, 20));
        // After AB one byte of room is left, too little for the two-byte character, which moves
        // whole into the next piece.
        EXPECT_EQ(
            "Hel|lo|5 AB|\x8E\xA0"
            "C|6 ABC|A|7 3",
            Pieces(wa, 4));
        // One byte of room cannot hold the two-byte character, so reading stops with status 2 and
        // the third entity is not reached.
        EXPECT_EQ("H|e|l|l|o|5 A|B|2", Pieces(wa, 2));
        // Without room each entity still gives one empty piece and its type, so the walk comes to
        // an end.
        EXPECT_EQ("|5 |6 |7 3", Pieces(wa, 0));
    }
    MDB_work_area_type claimsMore = Tile(9, Hex("00 01  0f 0064 ffffffff 41"));
    EXPECT_EQ("1", Pieces(claimsMore, 20));
}

TEST(TextEntities, AListGivesTheTextOfAKeyOrItsFirst) {
    MDB_work_area_type wa =
        Tile(9, "one\0two"s +
                    Hex("2b 02 0100  04 0000 01000000 1100  09 0300 05000000 2200  07 08 0000"));
    // Key 9 is in the list; key 5 is not and gets the first entry. The list begins at 8, behind
    // the zero and 7 bytes of text.
    for (const auto& [key, extra, expected] : {std::tuple(9, 0x22, "two"), {5, 0x11, "one"}}) {
        TextListEntry_t entry;
        std::array<char, 64> text;
        ASSERT_EQ(Ok, MDB_get_txtlist_sz(wa, 8, key, entry));
        EXPECT_EQ(extra, entry.extra);
        EXPECT_EQ(Ok, MDB_get_txtlist_text(wa, entry, text));
        EXPECT_EQ(expected, TextIn(text));
    }
    TextListEntry_t entry;
    EXPECT_EQ(Failure, MDB_get_txtlist_sz(wa, 30, 4, entry));
}

TEST(Labels, SurviveDamagedFiles) {
    FolderHost_t host{FolderHost_t::Files_t{}};
    const auto read = [&host](const NamedFiles_t& files) {
        MDB_work_area_type wa = Tile(0, files.at("LBL"), 512);
        wa.user_hndl = &host;
        wa.rgn_file = FileOf(files.at("RGN"), 512);
        wa.code_page = 932;
        // The label starts at 28, behind the zero and 27 bytes of entities. With its transcription
        // it takes 12 bytes, which puts the table at 40; words and transcriptions share its four
        // records.
        wa.lbl_tbl292 = wa.lbl_tbl278 = {.ofs = 40, .sz = 12, .rec_sz = 3, .flags = 0x07};
        Pieces(wa, 4);
        // The texts are not compared here, but Read() still checks for the closing zero. Coding 8,
        // which gives no text, is tried as well.
        for (wa.lbl_coding = 6; wa.lbl_coding <= 12; ++wa.lbl_coding) {
            for (const std::uint32_t options : {gcShieldAsIcon | gcMarkAfterIcon, gcPhonetic}) {
                Read(wa, options, 6, 28);
            }
        }
    };
    const std::string label = Hex("02 0741 82a0 01 00 ee 07 020102  000000 050080 0600c0 410000");
    DamageRun_t run;
    run.mutations = 600;
    ForEachDamagedFile({{"LBL", cEntities + label}, {"RGN", HuffmanTables()}}, read, run);
}

}  // namespace
}  // namespace unt
