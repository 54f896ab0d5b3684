/*
 * Checks how texts are weighed, compared, searched and reduced to base characters with sort tables
 * that the tests build in memory. The helpers at the top describe small tables as hex records;
 * Open() turns them into a sort file and selects table 7 in it. ExpectOrders() and WeightsOf()
 * then run the code under test on the opened work area. The same cases go through different ways
 * of reading, from pages of several sizes, from an image, and with or without preloaded weights. A
 * last collation test damages the files, and the wide functions are checked without a table.
 */
#include "UNT/core/text/collation.h"

#include <gtest/gtest.h>

#include "UNT/core/text/characters.h"
#include "UNT/core/text/encoding.h"
#include "UNT/core/text/sort_table.h"
#include "UNT/core/text/testing.h"
#include "UNT/core/text/wide_collation.h"
#include "UNT/core/work_area.h"
#include "support/damaged_input.h"
#include "support/folder_host.h"

namespace unt {
namespace {

using namespace testing;
using enum Status_t;
using Weights_t = std::vector<std::uint16_t>;

// "ch" and "chs" are letters between H and I, the second of two elements.
SortTable_t LatinWithContractions() {
    SortTable_t table = LatinTable();
    // Between the flags and the weights stands an offset into the contractions, here 00. It takes
    // one byte because the contraction table is shorter than 256 bytes.
    table.characters['c'] = Hex("04 00 860101");
    table.characters['h'] = Hex("08 900101");
    table.contractions = Hex("09") + "chs" + Hex("910101 a60101 00") + "ch" + Hex("910101");
    return table;
}

// Lead byte 0x82 picks a table in which 82A0 and 82A2 sort against their codes, and 82A0 82A2
// together come last.
std::vector<SortTable_t> Japanese() {
    // The main table keeps the id that Open() asks for; the table for the second bytes gets its
    // own, 8.
    SortTable_t main = LatinTable(), kana;
    main.codePage = kana.codePage = 932;
    main.flags |= 2 << 10;
    main.characters[0x82] = Hex("80 00");
    kana.id = 8;
    kana.characters[0xA0] = Hex("04 00 f20101");
    kana.characters[0xA2] = Hex("08 f10101");
    kana.contractions = Hex("10 82a082a2 f90101");
    return {main, kana};
}

// Wide weights. Of the Cyrillic page only я, with the weights 0x1234, 0x2C5, 0x2B, 0x9876.
SortTable_t Unicode() {
    // 0x4000 selects the wide layout of 16, 10, 6, 16 and 16 bits, and 3 << 10 the UTF-8 mode.
    SortTable_t table;
    table.codePage = 65001;
    table.flags = 0x4000 | 3 << 10 | 3;
    table.characters['a'] = Hex("00 0001 0104");
    table.characters[0xE9] = Hex("00 0002 0204");
    // я is U+044F, so it lies on page 4 at place 0x4F.
    table.page = 4;
    // Numbers have their low byte first. 3412 is 0x1234; c5ae is 0xAEC5, whose low ten bits are
    // 0x2C5 and whose high six are 0x2B; 7698 is 0x9876.
    table.pageCharacters[0x4F] = Hex("00 3412 c5ae 7698");
    return table;
}

// The default page size of 3 is smaller than a four-byte number, so that fields don't fit in one
// page.
MDB_srt_wa_tag_type Open(const std::vector<SortTable_t>& tables, unsigned pageSize = 3) {
    MDB_srt_wa_tag_type srt;
    srt.srt_file = FileOf(SortFile(tables), pageSize);
    EXPECT_EQ(Ok, MDB_open_srt_work_area(srt, 7, 1));
    return srt;
}

Weights_t WeightsOf(const MDB_srt_wa_tag_type& srt, std::string_view text, unsigned level) {
    MDB_chr_weights_str_type weights;
    EXPECT_EQ(Ok, MDB_chr_weights_fetch(srt, text, level, weights));
    return weights.weights;
}

// `order` is the exact result expected, -1, 0 or 1, and `level` the highest level that is
// compared.
struct Comparison_t {
    const char* left;
    const char* right;
    unsigned level;
    int order;
    std::size_t length = gcWholeTexts;
};

// Swapping the two texts must flip the sign, so each case is checked in both directions.
void ExpectOrders(const MDB_srt_wa_tag_type& srt, std::initializer_list<Comparison_t> cases) {
    for (const Comparison_t& c : cases) {
        SCOPED_TRACE(std::string(c.left) + " : " + c.right);
        EXPECT_EQ(c.order, mdb_chr_strncmp_lvls(srt, c.left, c.right, c.length, c.level));
        EXPECT_EQ(-c.order, mdb_chr_strncmp_lvls(srt, c.right, c.left, c.length, c.level));
    }
}

TEST(SortFile, OpensTheTableThatTheTileNames) {
    const std::string bytes = SortFile(Japanese());
    // Byte 12 begins the version of the file format. B.SRT says 2 there and must be refused.
    FolderHost_t host({{"A.SRT", bytes}, {"B.SRT", std::string(bytes).replace(12, 1, "\2")}});
    MDB_work_area_type wa;
    wa.user_hndl = &host;
    // The top bit of the version is ignored, so 0x8002 asks for 2, which the table has. Version 3
    // is too new, and id 8 is found behind the first table. A successful case comes before a
    // failing one, so the failure must also close what was open.
    const struct {
        const char* name;
        std::uint16_t id, version;
        Status_t status;
    } cases[] = {{"A.SRT", 7, 0x8002, Ok},  {"A.SRT", 7, 3, NotFound}, {"A.SRT", 8, 0, Ok},
                 {"A.SRT", 9, 0, NotFound}, {"B.SRT", 7, 2, Failure},  {"C.SRT", 7, 2, Failure}};
    for (const auto& c : cases) {
        wa.sort_id1 = c.id;
        wa.sort_id2 = c.version;
        EXPECT_EQ(c.status, mdb_open_srt_file(wa, c.name));
        EXPECT_EQ(c.status == Ok, wa.srt_wa.IsOpen());
    }
    std::vector<mdb_srt_info_type> tables;
    EXPECT_EQ(Ok, mdb_get_srt_file_info(FileOf(bytes), 5, tables));
    EXPECT_EQ((std::vector<mdb_srt_info_type>{{7, 2}, {8, 2}}), tables);
    // With room for one table the search ends at the first, which is no error.
    EXPECT_EQ(Ok, mdb_get_srt_file_info(FileOf(bytes), 1, tables));
    EXPECT_EQ(1u, tables.size());
}

TEST(Collation, ComparesLevelByLevelFromFileAndImage) {
    std::vector<MDB_srt_wa_tag_type> ways;
    for (const unsigned pageSize : FickleFile_t::cPageSizes) {
        ways.push_back(Open({LatinWithContractions()}, pageSize));
    }
    const std::string bytes = SortFile({LatinWithContractions()});
    // The first way reads from the image. Its file is replaced by junk, so a read that went there
    // would spoil the results.
    ways[0].srt_image = std::make_shared<std::vector<std::uint8_t>>(bytes.begin(), bytes.end());
    ways[0].srt_file = FileOf("not to be read");
    // Without plain weights the comparison has to read the records of the file or image, and it
    // must come to the same orders as with them.
    ways[0].plain = ways[1].plain = nullptr;

    for (const MDB_srt_wa_tag_type& srt : ways) {
        // ß weighs as two s on level 0 and differs from them on level 1. "ch" weighs 0x91, just
        // above the 0x90 of h, so "cha" comes after "hz" but before "ia". In "cza" no contraction
        // follows, and c keeps its own 0x86.
        ExpectOrders(srt, {{"apple", "Berry", 0, -1},
                           {"main", "MAIN", 1, 0},
                           {"main", "MAIN", 2, -1},
                           {"r\xE9", "RE", 0, 0},
                           {"r\xE9", "RE", 2, 1},  // the accent counts before the case
                           {"a-b", "ab", 2, 0},
                           {"a-b", "ab", 3, -1},  // by bytes
                           {"main", "main st", 2, 0, 4},
                           {"main", "main st", 0, -1, 5},
                           {"main", "main--", 0, -1},
                           {"a-", "a-b", 0, 0, 2},
                           {"-b", "x", 0, -1, 1},
                           {"ma\xDF", "mass", 0, 0},
                           {"ma\xDF", "mass", 1, 1},
                           {"ma\xDF", "mas", 0, 1},
                           {"cha", "hz", 0, 1},
                           {"cha", "ia", 0, -1},
                           {"chs", "chS", 1, 0},
                           {"cza", "da", 0, -1}});
    }
    // A work area without a table compares bytes as unsigned numbers: B is 0x42 and a is 0x61,
    // while 0xE9 comes after z.
    ExpectOrders({}, {{"Berry", "apple", 0, -1}, {"abc", "abd", 0, 0, 2}, {"\xE9", "z", 0, 1}});
}

TEST(Collation, ABackwardLevelIsDecidedByTheAccentNearestToTheEnd) {
    SortTable_t french = LatinWithContractions();
    // Read forwards, the first difference is ô against o, so "côte" is greater. With the flag set
    // below, the é at the end of "coté" is met first and the order turns round.
    ExpectOrders(Open({french}), {{"c\xF4te", "cot\xE9", 1, 1}});
    french.flags |= 1 << 4;
    const MDB_srt_wa_tag_type srt = Open({french});
    ExpectOrders(srt, {{"c\xF4te", "cot\xE9", 1, -1},
                       {"\xE9"
                        "che",
                        "ech\xE9", 1, -1},
                       {"cotee", "cote\xE9", 1, 0, 4}});
    EXPECT_EQ((Weights_t{2, 5, 1}), WeightsOf(srt, "\xE9\xDF", 1));
}

TEST(Collation, DoubleByteTablesWeighDirectlyOrBySubTables) {
    std::vector<SortTable_t> tables = Japanese();
    const MDB_srt_wa_tag_type srt = Open(tables);
    // The first 82A2 weighs 0xF1, the pair 82A0 82A2 together 0xF9, and the 82A0 that is left
    // 0xF2. The closing 0x82 is the weight of "a", not a lead byte.
    EXPECT_EQ((Weights_t{0xF1, 0xF9, 0xF2, 0x82}), WeightsOf(srt,
                                                             "\x82\xA2\x82\xA0\x82\xA2\x82\xA0"
                                                             "a",
                                                             0));
    ExpectOrders(srt, {{"\x82\xA0", "\x82\xA2", 0, 1},
                       {"\x83\xA0", "\x83\xA2", 0, -1}});  // no sub-table, so by bytes
    EXPECT_EQ(2u, mdb_move_prev_char(srt, "\x82\xA2\x82\xA0\x82\xA2", 6));
    // A lead byte at the end lacks its second byte, so the text can't be measured.
    EXPECT_EQ(TextLength_t{}, mdb_chr_strlen(srt, "a\x82"));

    // Turns mode 2 into mode 1, in which a character of two bytes weighs as its own code, 82A0 as
    // 0x82A0, even on level 1.
    tables[0].flags ^= 3 << 10;
    EXPECT_EQ((Weights_t{0x82A0, 1, 0x8340}), WeightsOf(Open(tables),
                                                        "\x82\xA0"
                                                        "a\x83\x40",
                                                        1));
}

TEST(Collation, Utf8HasPagesOfCodePointsAndImplicitWeights) {
    const MDB_srt_wa_tag_type srt = Open({Unicode()});
    // Ideographs have no record and weigh two numbers. U+4E00 gives 0xFB40 and 0x4E00 | 0x8000 =
    // 0xCE00. U+20000 gives 0xFB80 + 4 and its low 15 bits, 0, with 0x8000 added.
    EXPECT_EQ((Weights_t{0x100, 0x200, 0x1234, 0xFB40, 0xCE00, 0xFB84, 0x8000}),
              WeightsOf(srt, "aéя一\U00020000", 0));
    EXPECT_EQ((Weights_t{0x2C5, 32}), WeightsOf(srt, "я一", 1));
    EXPECT_EQ((Weights_t{0x2B, 2}), WeightsOf(srt, "я一", 2));
    EXPECT_EQ((Weights_t{0x9876}), WeightsOf(srt, "я", 3));
    // Three characters but four weights, because 一 has two.
    EXPECT_EQ((TextLength_t{3, 4}), mdb_chr_strlen(srt, "aя一"));
    // A character cut short, a stray continuation byte, a lead byte before a letter, and a valid €
    // whose page the table lacks. The readable beginning "aя" still counts, with its 3 bytes.
    for (const char* unreadable : {"aя\xD1", "aя\x8F", "aя\xD1z", "aя€"}) {
        EXPECT_EQ(TextLength_t{}, mdb_chr_strlen(srt, unreadable));
        EXPECT_EQ(3u, mdb_chr_strbytes(srt, unreadable, 9));
    }
    char text[] = "aéя一";
    // Places and counts are in characters: the two from place 2 move to place 1, over é.
    mdb_move_chrs(srt, text, 1, 2, 2, 65001);
    EXPECT_STREQ("aя一", text);
}

TEST(Collation, SearchesAndReducesToBaseCharacters) {
    const MDB_srt_wa_tag_type srt = Open({LatinWithContractions()});
    // The match lies at byte 5 but at character 4, because "ch" counts as one, and "Fuß" is 3
    // bytes long.
    EXPECT_EQ((TextMatch_t{5, 4, 3}), mdb_chr_strstr(srt,
                                                     "Bach Fu\xDF"
                                                     "weg",
                                                     "FUSS"));
    // On level 1 ß is no longer equal to "ss".
    EXPECT_EQ(std::nullopt, srt_strstr(srt,
                                       "Bach Fu\xDF"
                                       "weg",
                                       "Fuss", 1));
    EXPECT_EQ(std::nullopt, mdb_chr_strstr(srt, "a-b-", "x"));
    EXPECT_EQ(std::nullopt, mdb_chr_strstr(srt, "ab", "abc"));
    EXPECT_EQ((TextMatch_t{4, 4, 2}), mdb_chr_strstr({}, "AB  ab", "ab"));

    EXPECT_EQ('E', MDB_chr_get_base_char(srt, '\xE9'));
    // ß has two elements and so no single base character; it comes back unchanged. In a string it
    // becomes "SS", as below.
    EXPECT_EQ('\xDF', MDB_chr_get_base_char(srt, '\xDF'));
    EXPECT_EQ('a', MDB_chr_get_base_char(Open(Japanese()), 'a'));
    // Holds eight characters and the closing zero, so " 12" is cut off.
    char base[9];
    MDB_chr_get_base_str(srt, "S\xFC\xDF-weg 12", base);
    EXPECT_STREQ("SUSS-WEG", base);
}

TEST(Collation, SurvivesDamagedSortFiles) {
    const auto use = [](const std::string& bytes) {
        MDB_srt_wa_tag_type srt;
        srt.srt_file = FileOf(bytes, 4096);
        // A damaged file may fail to open. If it opens, the calls must come to an end, and a text
        // must still equal itself.
        if (MDB_open_srt_work_area(srt, 7, 1) != Ok) {
            return;
        }
        for (const std::string text : {"chs\xDF"
                                       "ch",
                                       "\x82\xA0\x82\xA2\x82", "aéя一"}) {
            char base[8];
            MDB_chr_get_base_str(srt, text, base);
            // Level 7 lies beyond the five levels that have weights.
            EXPECT_EQ(0, mdb_chr_strncmp_lvls(srt, text, text, gcWholeTexts, 7));
            (void)mdb_chr_strstr(srt, "a" + text, text);
        }
    };
    for (const auto& tables : {{LatinWithContractions()}, Japanese(), {Unicode()}}) {
        const std::string bytes = SortFile(tables);
        DamageRun_t run;
        run.mutations = 400;
        // Aims the damage at the headers in front and at the last 30 bytes.
        run.places = {{0, 170}, {bytes.size() - 30, bytes.size()}};
        ForEachDamaged(bytes, use, run);
    }
}

TEST(WideCollation, ComparesAndSearchesByLevel) {
    // With a limit of 4 the last "e" of "Émile" plays no part. The accent counts from level 1 on.
    EXPECT_EQ(0, MDB_chr_utf16_strncmp(L"Émile", L"emil", 4, 0));
    EXPECT_EQ(1, MDB_chr_utf16_strncmp(L"Émile", L"emil", 4, 1));
    // Control characters have no weight up to level 3; level 4 tells them apart.
    EXPECT_EQ(0, MDB_chr_utf16_strncmp(L"a\x01", L"a\x02", 2, 3));
    EXPECT_EQ(-1, MDB_chr_utf16_strncmp(L"a\x01", L"a\x02", 2, 4));
    EXPECT_EQ(0, MDB_chr_utf16_search_strncmp(L"Fußweg", L"fuss", 4, 0));
    EXPECT_EQ(1, MDB_chr_utf16_search_strncmp(L"Weg", L"fuss", 4, 0));
    // The bicycle is one wchar_t of four bytes, so "Café" begins at 2.
    EXPECT_EQ(2u, MDB_chr_utf16_strstr(L"\U0001F6B2 Café", L"CAFE", 0));
    EXPECT_EQ(std::wstring::npos, MDB_chr_utf16_strstr(L"Café", L"CAFE", 1));
}

}  // namespace
}  // namespace unt
