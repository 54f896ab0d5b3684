/*
 * Checks byte by byte the MD2 file that builder_t writes for small made-up indexes. Build() turns
 * a recipe's files into an index, lets the builder write I.MD2 into the test folder and reads the
 * result into mFile. Word() and Stored() look tables up there through the header, so a test must
 * build before it asks for one. The last test instead feeds damaged indexes to the builder and
 * looks at no output.
 */
#include "MIC/MD2/builder.h"

#include <gtest/gtest.h>

#include "MIC/MDR/testing.h"

namespace md2 {
namespace {

using unt::testing::Hex;
using unt::testing::MadeIndex_t;
using unt::testing::Stored;

// Where the header tells of the tables.
enum Table_t : std::size_t {
    // Each value is the byte where a table's header entry begins: first the table's offset in the
    // file, then its size, four bytes each. The enumeration is unscoped so that a test can add to
    // a value: Cities + 8 is byte 83, where the record size stands, with the flags four bytes
    // later.
    Maps = 11,
    CitySteps = 39,
    StateSteps = 51,
    CountrySteps = 63,
    Cities = 75,
    CityStreetPrefixes = 108,
    States = 124,
    Countries = 140,
    StateStreetPrefixes = 156,
    CountryStreetPrefixes = 172,
    CityPrefixes = 188,
    FeatureNames = 204,
    Features = 220,
};

class CityIndex : public mdr::testing::TrimTest_t {
protected:
    // Replaces mFile each time, so a test may build several indexes in a loop and look at each in
    // turn.
    void Build(const Files_t& files) {
        MadeIndex_t index(files);
        builder_t(index).build(mFolder + L"I.MD2");
        mFile = Content(L"I.MD2");
    }

    std::uint32_t Word(std::size_t at) const {
        return unt::U32At(unt::testing::BytesOf(mFile), at);
    }
    // A table of size 0 gives an empty string. An offset behind the end of the file makes substr
    // throw, which fails the test.
    std::string Stored(Table_t table) const { return mFile.substr(Word(table), Word(table + 4)); }

    std::string mFile;
};

// In the order of their names: AARAU has ASH and ELM, NOWHERE has none, and St. Louis has O-ak
// Hill, OAK and Oak.
constexpr char cTowns[] = R"(
    tile A id=7
    nation LAND
    state NORTH nation=1
    state SOUTH nation=1
    town "St. Louis" state=1
    town AARAU state=2
    street OAK town=1
    street Oak town=1
    tile B id=300
    nation LAND
    state SOUTH nation=1
    state NORTH nation=1
    town NOWHERE state=1
    town "St. Louis" state=2
    town AARAU state=1
    street "O-ak Hill" town=2
    street ASH town=3
    street ELM town=3
    feature "O'Hara" point=0x10001
    feature "O'Hara" point=0x20001
    feature Zoo point=0x30001
)";

TEST_F(CityIndex, TellsWhereNamesBegin) {
    Build(map_writer::MakeFiles(unt::testing::cSortRecipe + cTowns + "index I version=1"));
    EXPECT_EQ(Hex("ec000000"), mFile.substr(0, 4));
    EXPECT_EQ(Hex("04000000 00000000"), mFile.substr(19, 8));
    EXPECT_EQ("000-00000-00", mFile.substr(91, 12));
    EXPECT_EQ(Hex("00 02000000"), mFile.substr(103, 5));
    // Record sizes and flags.
    EXPECT_EQ(Hex("08000000 03000000"), mFile.substr(Cities + 8, 8));
    EXPECT_EQ(Hex("04000000 02000000"), mFile.substr(States + 8, 8));
    // Three letters and a record number of four bytes make 7.
    EXPECT_EQ(Hex("07000000 03000000"), mFile.substr(CityPrefixes + 8, 8));
    EXPECT_EQ(Hex("08000000 00000000"), mFile.substr(Features + 8, 8));

    const std::string none = Hex("ffffffff");
    // Bits fill a byte from the lowest up, so 1 1 0 1 1 is 0x1b. O-ak Hill and OAK are two names
    // but share the letters OAK, so NORTH has one prefix and SOUTH begins at prefix 1, with ASH at
    // record 3 counted from 0. OHARA fills the first five letters of the feature names, so ZOO is
    // at 5; its feature is number 3 because O'Hara has two.
    const struct {
        Table_t table;
        std::string bytes;
    } cases[] = {
        {Maps, Hex("07000000 2c010000")},
        {CitySteps, Hex("0f")},  // 1 1, 1 1 0
        // Two records of each city with streets, one for each of its maps.
        {Cities, Hex("00000000") + none + Hex("00000000") + none + none + none + Hex("02000000") +
                     none + Hex("02000000") + none},
        {CityStreetPrefixes, ""},
        {CityPrefixes, "AAR" + Hex("00000000") + "NOW" + Hex("02000000") + "STL" + Hex("03000000")},
        {StateSteps, Hex("1b")},  // NORTH: 1 1 0, SOUTH: 1 1
        {States, Hex("00000000 01000000")},
        {StateStreetPrefixes,
         "OAK" + Hex("00000000") + "ASH" + Hex("03000000") + "ELM" + Hex("04000000")},
        {CountrySteps, Hex("0f")},
        {Countries, Hex("00000000")},
        {CountryStreetPrefixes,
         "ASH" + Hex("00000000") + "ELM" + Hex("01000000") + "OAK" + Hex("02000000")},
        {FeatureNames, "OHARAZOO"},
        {Features, Hex("00000000 01000000  05000000 03000000")},
    };
    for (const auto& [table, bytes] : cases) {
        EXPECT_EQ(bytes, Stored(table)) << table;
    }
}

// A trimmed index has no labels of its own.
TEST_F(CityIndex, IsShorterWithoutLabels) {
    const struct {
        const char* version;
        const char* stateSteps;
        const char* countrySteps;
    } cases[] = {{"1", "1b", "0f"}, {"2", "1b", ""}};
    for (const auto& [version, stateSteps, countrySteps] : cases) {
        SCOPED_TRACE(version);
        // Trimming to both maps keeps all streets, so the steps must equal those of the whole
        // index. Only an index of the second version gets no steps for countries.
        Build(Trimmed(map_writer::MakeFiles(unt::testing::cSortRecipe + cTowns +
                                            "index I version=" + version),
                      {mic::TileId_t{7}, mic::TileId_t{300}}));
        EXPECT_EQ(1, mFile[23]);
        EXPECT_EQ(Hex("0f"), Stored(CitySteps));
        EXPECT_EQ(Hex(stateSteps), Stored(StateSteps));
        EXPECT_EQ(Hex(countrySteps), Stored(CountrySteps));
        // Cities keep their five records of eight bytes, since these also tell where the steps
        // begin.
        EXPECT_EQ(40u, Word(Cities + 4));
        for (const Table_t table : {States, Countries, CityPrefixes, StateStreetPrefixes,
                                    CountryStreetPrefixes, FeatureNames, Features}) {
            // Offset and size are both zero for a table that is left out.
            EXPECT_EQ(std::string(8, '\0'), mFile.substr(table, 8)) << table;
        }
    }
}

// The first city never has them.
TEST_F(CityIndex, HasPrefixesForLargeCities) {
    const std::string none = Hex("ffffffff");
    // The second city gets the first `count` streets, one too few for prefixes and then just
    // enough. The first city has all 2500 each time, so the steps of the second begin at bit 2500,
    // which is 0x9c4.
    for (const auto& [count, prefix] : {std::pair(2499, none), {2500, Hex("c4030000")}}) {
        std::string recipe = unt::testing::cSortRecipe + "tile A id=7\ntown A\ntown B\n";
        for (int i = 0; i < 2500; ++i) {
            // The names run from AA0 to DS3. A pair of letters with all numbers from 0 to 25 has
            // ten different first digits. The 96 full pairs give 960 prefixes and the last pair,
            // with 0 to 3, gives 4. The prefixes of the second city therefore begin at 964, or
            // 0x3c4.
            const std::string name{static_cast<char>('A' + i / 676),
                                   static_cast<char>('A' + i / 26 % 26)};
            recipe += "street " + name + std::to_string(i % 26) + " town=1" +
                      (i < count ? ",2" : "") + "\n";
        }
        Build(map_writer::MakeFiles(recipe + "index I version=1"));
        EXPECT_EQ(Hex("00000000") + none + Hex("c4090000") + prefix, Stored(Cities));
    }
}

TEST_F(CityIndex, SurvivesDamage) {
    for (const char* options : {"version=1", "version=2", "lists=blocks groups"}) {
        const Files_t sound =
            map_writer::MakeFiles(unt::testing::cSortRecipe + cTowns + "index I " + options);
        // Only an index that still opens reaches the builder. It may then finish or throw
        // Exception_t; an exception of another type leaves the lambda.
        const auto build = [&](const std::string& bytes) {
            Files_t files = sound;
            files["I.MDR"] = bytes;
            // Declared before the index, so that it outlives the index that was opened through it.
            FolderHost_t host(files);
            unt::MDB_mdr_work_area_type index;
            if (MDB_mdr_open(index, "I", "I", host) == unt::Status_t::Ok) {
                try {
                    builder_t(index).build(mFolder + L"I.MD2");
                } catch (const mdr::Exception_t&) {
                }
            }
        };
        ForEachDamaged(sound.at("I.MDR"), build, {.cuts = 50, .mutations = 500, .places = {}});
    }
}

}  // namespace
}  // namespace md2
