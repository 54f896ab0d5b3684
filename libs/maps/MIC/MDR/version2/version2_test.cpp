/*
 * Tests trimming mostly by what can be looked up in the result; only the companion file is
 * compared byte for byte. MakeFiles() turns recipes written as text into files, and Trimmed() cuts
 * these down to the tiles asked for. For random maps, the expected answers come from an index
 * built of the kept tiles alone, while the smaller tests state theirs. Damaged input goes through
 * TrimDamaged().
 */
#include "MIC/MDR/version2/version2.h"

#include <gtest/gtest.h>

#include <random>

#include "MIC/MDR/answers.h"
#include "MIC/MDR/testing.h"
#include "UNT/core/lookup/name_filter.h"

namespace mdr {
namespace {

using map_writer::Files_t;
using map_writer::MakeFiles;
using testing::Answers_t;
using unt::testing::Hex;
using unt::testing::MadeIndex_t;

class Version2 : public testing::TrimTest_t {};

// Of up to four letters, so that many begin alike.
std::string AnyName(std::mt19937& random) {
    // Three letters in lengths of 1 to 4 give 3 + 9 + 27 + 81 = 120 names, few enough for the same
    // name to turn up within a tile and across tiles.
    std::string name(1 + random() % 4, ' ');
    std::ranges::generate(name, [&] { return "ABY"[random() % 3]; });
    return name;
}

// The towns EAST and WEST lie in every map, the others in one or two by chance.
std::string RandomTile(int id, std::mt19937& random) {
    // Gives a number from 1 to `end`, since references in a recipe count from 1. Aliases count
    // too: state=3 below is SOUTH, after NORTH and its alias NORD.
    const auto number = [&](int end) { return std::to_string(1 + random() % end); };
    std::string tile = "tile T" + std::to_string(id) + " id=" + std::to_string(id) + R"(
        point 4 0,0
        nation "LAND\x1dLND"
        nation PAYS alias language=1
        nation REICH
        nation UNION
        state NORTH nation=1
        state NORD alias nation=1 language=2
        state SOUTH nation=3
        town EAST state=1
        town WEST state=3
        town OUEST alias state=3 language=1
)";
    for (int i = 0; i < 12; ++i) {
        tile += "town " + AnyName(random) + " state=" + (random() % 2 == 0 ? "1" : "3") + "\n";
        tile += "code " + AnyName(random) + "\n";
    }
    for (int i = 0; i < 40; ++i) {
        // The first town is EAST or WEST, the second one of the first 14 of the tile's 15 towns,
        // so a street may name the same town twice.
        tile += "street " + AnyName(random) + " town=" + number(2) + "," + number(14) + "\n";
    }
    for (int i = 0; i < 20; ++i) {
        tile += "feature " + AnyName(random) + " group=1 subtype=" + number(3) +
                " town=" + number(14) + "\n";
    }
    tile += "finder 1A 2B code=1 state=1 10,10 12,7\nfinder ZZ code=2 state=3 10,10\n";
    return tile;
}

// Without those from the table of all streets, which only the whole index has.
Answers_t AnswersOf(MadeIndex_t& index) {
    Answers_t answers(index);
    // Lines that begin with "streets " stay only if they also contain " of "; the others would
    // differ between a trimmed index and one made of fewer maps.
    std::erase_if(answers.lines, [](const std::string& line) {
        return line.starts_with("streets ") && line.find(" of ") == std::string::npos;
    });
    return answers;
}

class SameAnswers : public Version2, public ::testing::WithParamInterface<const char*> {};

// As an index has that was made of the kept maps alone.
TEST_P(SameAnswers, AsForTheKeptMapsAlone) {
    // A fixed seed makes the tiles the same in each run. They are made once and the same texts go
    // into both recipes, so that both sides describe equal maps.
    std::mt19937 random(5);
    std::vector<std::string> tiles;
    std::string all = unt::testing::cSortRecipe;
    for (int id = 1; id <= 4; ++id) {
        tiles.push_back(RandomTile(id, random));
        all += tiles.back() + "feature HOTEL group=2\n";  // only the first group stays
    }
    const std::string index = std::string("index I version=2 ") + GetParam();
    const Files_t whole = MakeFiles(all + index);
    // Each bit keeps one tile, the lowest standing for id 1: 0b1010 keeps the tiles 2 and 4. The
    // last choice keeps all four, so that only the HOTEL features have to go.
    for (const unsigned choice : {0b0001, 0b1010, 0b1110, 0b1111}) {
        SCOPED_TRACE(choice);
        std::string kept = unt::testing::cSortRecipe;
        std::vector<mic::TileId_t> ids;
        for (unsigned map = 0; map < tiles.size(); ++map) {
            if (unt::Bit(choice, map)) {
                kept += tiles[map];
                ids.push_back(mic::TileId_t{map + 1});
            }
        }
        // The expected index has the same sort recipe and the same index line as the whole one, so
        // the two sides can differ only through the trimming.
        MadeIndex_t expected(MakeFiles(kept + index));
        MadeIndex_t trimmed(Trimmed(whole, ids));
        const Answers_t answers = AnswersOf(expected);
        // A floor on the number of answers keeps the comparison from passing just because both
        // sides are nearly empty.
        EXPECT_LT(500u, answers.lines.size());
        EXPECT_EQ("", Differences(answers, AnswersOf(trimmed)));
    }
}

// Each value is appended to the index line, and what follows a line break in it becomes a recipe
// line of its own. Together they cover lists by state and by country, with and without
// accelerators, two address formats, and a zone with two members.
INSTANTIATE_TEST_SUITE_P(InEveryForm, SameAnswers,
                         ::testing::Values("", "by-country accelerator=2",
                                           "accelerator=3 blocked\nformat 7\nformat 8",
                                           "by-country\nzone UNION PAYS REICH"));

// The only format of an index takes no bytes, but is still that of each place.
TEST_F(Version2, KeepsAddressFormats) {
    const std::string tile = R"(
        tile A id=1
        nation LAND
        state NORTH nation=1 format=2
        town ALBA state=1 format=2
        index I version=2
    )";
    // The places ask for format 2 in each case. Without formats they read as 0; with a single one
    // they read as 1, though AddressFormatBits() gives it no bits; with two, the stored 2 comes
    // back.
    for (const auto& [formats, expected] :
         {std::pair{"", 0u}, {"format 7", 1}, {"format 7\nformat 8", 2}}) {
        const MadeIndex_t index(Trimmed(MakeFiles(tile + formats), {mic::TileId_t{1}}));
        unt::MDB_mdr_ucity_type city;
        unt::MDB_mdr_ustate_alpha_spl_type state;
        ASSERT_EQ(unt::Status_t::Ok, MDB_mdr_get_city(index, city, 1));
        ASSERT_EQ(unt::Status_t::Ok, MDB_mdr_get_state_alpha_spl(index, state, 1));
        EXPECT_EQ(std::pair(expected, expected), std::pair(city.addr_frmt, state.addr_frmt));
    }
}

// What the engine finds for the hashes of words.
TEST_F(Version2, HasFiltersOfNames) {
    const std::string tile = R"(
        tile A id=1
        nation "UNITED STATES\x1dUSA"
        state "NEW YORK\x1dNY" nation=1
        town ALBANY state=1
        index I version=2 )";
    const auto hash = unt::MDB_blm_get_hash_code;
    // The hash of a name of several words is the XOR of the hashes of its words, so their order
    // does not matter. A country is added to a name in the same way below.
    const std::uint32_t usa = hash("USA"), newYork = hash("NEW") ^ hash("YORK");
    for (const bool byCountry : {false, true}) {
        const MadeIndex_t index(
            Trimmed(MakeFiles(tile + (byCountry ? "by-country" : "")), {mic::TileId_t{1}}));
        EXPECT_EQ(", -'/.&\\\"", index.hdr_text);
        // Asks a single filter and keeps the low four bits of the answer: here 3 stands for a
        // name, 4 for a name combined with its country's abbreviation, and 0 for no match.
        const auto found = [&](const unt::Table_t& filter, std::uint32_t wanted) {
            const unt::MDB_blm_filters_type filters{
                {{filter.ofs, filter.sz, static_cast<std::uint8_t>(filter.flags), nullptr}}};
            return MDB_blm_lookup_hash_code(filters, index.mdr_file, wanted, 0) & 0xF;
        };
        EXPECT_EQ(3, found(index.bloom1, hash("ALBANY")));
        EXPECT_EQ(4, found(index.bloom1, hash("ALBANY") ^ usa));
        EXPECT_EQ(0, found(index.bloom1, hash("BOSTON")));
        // An index has just one filter of regions, bloom3 by country or bloom2 by state. By
        // country, the state's name must therefore be absent, while "USA" is found as a name
        // itself.
        const unt::Table_t& regions = byCountry ? index.bloom3 : index.bloom2;
        EXPECT_EQ(byCountry ? 0 : 3, found(regions, newYork));
        EXPECT_EQ(byCountry ? 0 : 4, found(regions, newYork ^ usa));
        EXPECT_EQ(byCountry ? 3 : 0, found(regions, usa));
    }
}

TEST_F(Version2, MayBeDamaged) {
    std::mt19937 random(3);
    // Two tiles of which the second is kept, so that records have to be dropped and renumbered.
    // The forms below bring in accelerators and address formats by state, then zones by country.
    const std::string maps =
        unt::testing::cSortRecipe + RandomTile(1, random) + RandomTile(2, random) + "index I ";
    for (const char* form : {"version=2 accelerator=2\nformat 7\nformat 8",
                             "version=2 by-country feature-flags=0xC17\nzone UNION PAYS REICH"}) {
        SCOPED_TRACE(form);
        TrimDamaged(MakeFiles(maps + form), {mic::TileId_t{2}});
    }
}

// The tiles' labels follow each other: 1 ALBA, 6 INN, 10 BAR, and 1 BERN, 6 ZOO.
TEST_F(Version2, CompanionFileHasTheFeaturesOfAllGroups) {
    // The features lie in the groups 1 and 2, and both groups must reach the companion file,
    // although a trimmed index keeps only the first.
    const Files_t files = MakeFiles(R"(
        tile A id=5
        town ALBA
        feature INN group=2 subtype=3 town=1 point=0x20001
        feature BAR group=1 subtype=7 point=0x30002
        tile B id=9
        town BERN
        feature ZOO group=2 subtype=1 town=1 point=0x10004
        index I version=2 by-country
        listed 2 2a0003 2a0001 2b0000 070000)");
    MadeIndex_t index(files);
    Trimmer_t trimmer(index);
    trimmer.SetTrimOptions(TrimmerOptions_t::CompanionFile);
    trimmer.TrimMdr(mFolder + L"I.Mdr", {{mic::TileId_t{5}, mic::TileId_t{9}}});

    // The date is read from the index just written, as the companion file must carry the same one.
    // This also keeps the expected bytes independent of the clock.
    const std::string date = Content(L"I.Mdr").substr(14, 7);
    const std::string header = Hex("b1000000") + date + "000-00000-00" + Hex("02 000000") +
                               Hex("b1000000 08000000 0400 02000000"  // maps
                                   "da000000 04000000 0200 00000000"  // groups
                                   "de000000 06000000 00000000"       // their members
                                   "b9000000 21000000 0b00 35040000"  // features
                                   "da000000 00000000 0000 00000000"  // their labels
                                   "e4000000 00000000 0000 00000000"  // lists of types: others
                                   "e4000000 00000000 0000 00000000"  // areas
                                   "e4000000 09000000 0300 00000000"  // points
                                   "ed000000 00000000 0000 00000000"  // extended points
                                   "ed000000 00000000 0000 00000000"  // extended areas
                                   "ed000000 12000000 00000000");     // accelerators
    const std::string tables =
        Hex("05000000 09000000"
            "01 020300 0a0000 000000 80"
            "01 010200 060000 010080 80"
            "02 040100 060000 020080 80"
            "0101 0202   0781 0382 0183"
            "2a0003 2a0001 070000"
            "23 1903 42415200 01 494e4e00 02 5a4f4f00 03");
    EXPECT_EQ(header + tables, Content(L"I.fbn"));

    EXPECT_THROW(trimmer.TrimMdr(mFolder + L"I.new", {{mic::TileId_t{5}}}), Exception_t);
}

}  // namespace
}  // namespace mdr
