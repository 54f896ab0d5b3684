// The tables of places and streets, as the engine's searches see them.
#include <gtest/gtest.h>

#include <optional>
#include <random>

#include "MIC/MDR/answers.h"
#include "MIC/MDR/trimmer.h"
#include "support/damaged_input.h"
#include "support/test_folder.h"

namespace mdr {
namespace {

using testing::Answers_t;
using Files_t = FolderHost_t::Files_t;
using unt::testing::MadeIndex_t;

// Three maps that share places, and names that occur in several of them.
const std::string cMaps = unt::testing::cSortRecipe + R"(
    tile A id=7
    nation LAND
    nation MARK
    state NORTH nation=1
    state SOUTH nation=1
    town ALBA state=1
    town BERN state=2
    town CORK nation=2
    code 1000
    code 1010
    street "OLD\x1eMAIN" town=1
    street "NEW\x1eMAIN" town=1
    street Main town=2
    street MILL town=3
    street ASH town=2
    tile B id=8
    nation MARK
    nation LAND
    state NORTH nation=2
    state EAST nation=1
    town BERN state=2
    town ALBA state=1
    town ALBA state=2
    code 1010
    street MAIN town=2
    street "MILL\x1fROAD" town=3
    street "MILL\x1fLANE" town=2
    street ELM town=1
    tile C id=300
    nation LAND
    nation NOWHERE
    state WEST nation=1
    state NORTH nation=1
    town DOVER state=1
    town ALBA state=2
    code 2000
    street OAK town=1
    street MAIN town=2
    street BIRCH town=1
    index I version=1 )";

// The parameter holds further options for the index, so each test runs on every stored form in the
// list below.
class Addresses : public TestFolder_t, public ::testing::WithParamInterface<const char*> {
protected:
    // Trims to the maps, given by their records, and compares.
    void Compare(const Files_t& files, const unt::MapList_t& maps) {
        SCOPED_TRACE(::testing::PrintToString(maps));
        MadeIndex_t whole(files);
        std::vector<mic::TileId_t> ids;
        for (const std::uint32_t map : maps) {
            // Tests name maps by their records in the whole index, but the trimmer takes ids:
            // record 3 of cMaps is id 300.
            std::uint32_t id = 0;
            ASSERT_EQ(unt::Status_t::Ok, MDB_mdr_map_rnum_to_id(whole, map, id));
            ids.push_back(mic::TileId_t{id});
        }
        Trimmer_t(whole).TrimMdr(mFolder + L"I.MDR", ids);
        Files_t trimmedFiles = files;
        // Only the index is replaced. The maps stay as they were, so both indexes find the same
        // map files.
        trimmedFiles["I.MDR"] = Content(L"I.MDR");
        MadeIndex_t trimmed(trimmedFiles);
        // The whole index is asked with the list of kept maps, the trimmed one without a list.
        // Differences() gives an empty text when the answers agree.
        EXPECT_EQ("", Differences(Answers_t(whole, maps), Answers_t(trimmed)));
    }
};

INSTANTIATE_TEST_SUITE_P(
    InEveryForm, Addresses,
    ::testing::Values("", "groups parts accelerator=3", "labels=huffman lists=streets sparse=2",
                      "groups parts lists=streets", "lists=regions parts omit=state-streets",
                      "omit=state-streets,country-streets", "omit=state-names,country-names"));

TEST_P(Addresses, AreFoundAsInTheWholeIndex) {
    // cMaps ends within the line of the index, so the options of the parameter can be added
    // straight to it.
    const Files_t files = map_writer::MakeFiles(cMaps + GetParam());
    // All seven choices of at least one of the three maps.
    for (const unt::MapList_t& maps :
         {unt::MapList_t{1}, {2}, {3}, {1, 2}, {1, 3}, {2, 3}, {1, 2, 3}}) {
        Compare(files, maps);
    }
}

// Many maps with the same few names.
class MadeUpMaps_t {
public:
    std::string Recipe(int maps) {
        std::string recipe = unt::testing::cSortRecipe;
        for (int map = 0; map < maps; ++map) {
            // Ids rise by three, so from the second map on they differ from the records: six maps
            // get 1, 4, 7, 10, 13 and 16. Taking one for the other would show.
            recipe += "tile T" + std::to_string(map) + " id=" + std::to_string(3 * map + 1) + "\n";
            AddMap(recipe);
        }
        return recipe;
    }

    // Takes each map with even chance, in rising order. The choice may be empty or hold all maps.
    unt::MapList_t Choice(std::uint32_t maps) {
        unt::MapList_t chosen;
        for (std::uint32_t map = 1; map <= maps; ++map) {
            if (mRandom() % 2 == 0) {
                chosen.push_back(map);
            }
        }
        return chosen;
    }

private:
    std::string OneOf(std::initializer_list<const char*> names) {
        return names.begin()[mRandom() % names.size()];
    }
    // Counts from 1, as recipes do when they refer to a nation, state or town.
    std::string UpTo(int highest) { return std::to_string(1 + mRandom() % highest); }

    void AddMap(std::string& recipe) {
        // LAND is in every map, so there is a country shared by all. LANDE begins with the whole
        // of it, as ALBANY does with ALBA and OAKWOOD with OAK, which tells equal names from equal
        // beginnings.
        recipe += "nation LAND\nnation " + OneOf({"MARK", "Ruhr", "LANDE"}) + "\n";
        for (int state = 0; state < 3; ++state) {
            // The number at the end keeps the three states of a map apart, while the same state
            // may occur in several maps.
            recipe += "state " + OneOf({"NORTH", "SOUTH", "EAST", "WEST"}) + std::to_string(state) +
                      " nation=" + UpTo(2) + "\n";
        }
        for (int town = 0; town < 6; ++town) {
            // About one town in four lies directly in a nation, without a state.
            recipe += "town " + OneOf({"ALBA", "ALBANY", "BERN", "CORK", "DOVER"}) +
                      (mRandom() % 4 == 0 ? " nation=" + UpTo(2) : " state=" + UpTo(3)) + "\n";
        }
        for (int code = 0; code < 3; ++code) {
            recipe += "code 10" + UpTo(30) + "\n";
        }
        // The empty texts stand twice to make half of the streets go without a prefix, and
        // likewise without a suffix. The suffix AVE is a literal of its own because its A would
        // otherwise be read as a further digit of \x1f.
        for (int street = 0; street < 15; ++street) {
            recipe += "street \"" + OneOf({"", "", "N\x1e", "S\x1e"}) +
                      OneOf({"Main", "MAIN", "MILL", "ELM", "OAK", "OAKWOOD", "ASH"}) +
                      OneOf({"", "", "\x1fST",
                             "\x1f"
                             "AVE"}) +
                      "\" town=" + UpTo(6) + "\n";
        }
    }

    // The fixed seed makes a failure repeatable. Maps and choices draw from the same sequence, so
    // another draw in AddMap() also changes which maps Choice() takes.
    std::mt19937 mRandom{45};
};

TEST_P(Addresses, AreFoundInAnyChoiceOfMaps) {
    constexpr int cMapCount = 6;
    MadeUpMaps_t product;
    // The generator is made anew for each parameter, so all forms of the index get the same maps
    // and the same three choices.
    const Files_t files =
        map_writer::MakeFiles(product.Recipe(cMapCount) + "index I version=1 " + GetParam());
    for (int i = 0; i < 3; ++i) {
        Compare(files, product.Choice(cMapCount));
    }
}

// The bytes of a table of the trimmed index.
class AddressTables : public TestFolder_t {
protected:
    // Opens the trimmed index again, from a host that holds nothing but the index file, so mIndex
    // tells the place and record size of each table in mBytes.
    void Trim(const std::string& recipe, std::vector<mic::TileId_t> maps) {
        MadeIndex_t whole(recipe);
        Trimmer_t(whole).TrimMdr(mFolder + L"I.MDR", maps);
        mBytes = Content(L"I.MDR");
        ASSERT_EQ(unt::Status_t::Ok,
                  MDB_mdr_open(mIndex, "I", "", mHost.emplace(Files_t{{"I.MDR", mBytes}})));
    }

    // Puts a space between records, so the table must tell its record size.
    std::string Hex(const unt::Table_t& table) const {
        std::string hex;
        for (std::uint32_t i = 0; i < table.sz; ++i) {
            constexpr char cDigits[] = "0123456789abcdef";
            const auto byte = static_cast<unsigned char>(mBytes[table.ofs + i]);
            hex += i != 0 && i % table.rec_sz == 0 ? " " : "";
            hex += cDigits[byte / 16];
            hex += cDigits[byte % 16];
        }
        return hex;
    }

    std::string mBytes;
    // Declared before mIndex and therefore destroyed after it, as the open index was given this
    // host.
    std::optional<FolderHost_t> mHost;
    unt::MDB_mdr_work_area_type mIndex;
};

TEST_F(AddressTables, CodeStreetsByTheirParts) {
    Trim(unt::testing::cSortRecipe + R"(
        tile A id=7
        street "OLD\x1eMAIN"
        street Main
        street "MAIN\x1fST"
        street MAIN
        street "NEW\x1eMAIN"
        street ELM
        index I version=1)",
         {mic::TileId_t{7}});
    // Each begins a name. MAIN has three prefixes and two suffixes, Main is another body.
    EXPECT_EQ(0x446u, mIndex.streets.flags);
    // The second to fourth bytes are the label, low byte first, with the top bit where a name
    // begins. Labels lie in the order of the recipe, so OLD MAIN is at 1, Main at 0x0a and ELM,
    // which sorts first, at 0x25. In the last byte 1 marks the first street of a body, 2 is NEW, 4
    // is OLD and 8 is ST: three prefixes, counting none, need two bits, and two suffixes one.
    EXPECT_EQ("0125008001 0117008001 010f008008 011c008002 0101008004 010a008001",
              Hex(mIndex.streets));
}

TEST_F(AddressTables, AreWrittenAsStated) {
    Trim(R"(
        tile A id=7
        nation LAND
        state EAST nation=1
        town BERN state=1
        street ASH town=1
        tile B id=8
        nation LAND
        nation MARK
        state EAST nation=1
        state WEST nation=1
        town ALBA state=2
        town BERN state=1
        town CORK nation=2
        code 10
        code 20
        street ELM town=2
        street OAK town=1
        street OAK town=2
        index I version=1)",
         {mic::TileId_t{8}});
    // Map 8 was the second record and is now the first, so every map number below is 1.
    EXPECT_EQ("08000000", Hex(mIndex.maps));
    EXPECT_EQ("010100 010200", Hex(mIndex.pcodes));
    // The last byte is the city's first record in city_lloc: ALBA has record 1, BERN 2 and 3, and
    // CORK has 0 because it has no streets.
    EXPECT_EQ("01010015008001 0102001a008002 0103001f008000", Hex(mIndex.cities));
    EXPECT_EQ("012e008001 012a008001 012e008001", Hex(mIndex.city_lloc));
    // EAST comes first with ELM and OAK from BERN, then WEST with OAK from ALBA.
    EXPECT_EQ("012a008001 012e008001 012e008001", Hex(mIndex.state_lloc));
    EXPECT_EQ("01010001000b0080 0102000100100080", Hex(mIndex.state_alpha));
    EXPECT_EQ("01010101 02030203", Hex(mIndex.state_spl));
    // City numbers by state: BERN, number 2, lies in EAST and ALBA, number 1, in WEST.
    EXPECT_EQ("02 01", Hex(mIndex.state_cities));
    // MARK has neither streets nor states, which gives zeros; its only city is number 3.
    EXPECT_EQ("0101010101 0200030000", Hex(mIndex.cntry_spl));
    EXPECT_EQ("01 02 03", Hex(mIndex.cntry_cities));
    EXPECT_EQ("01 02", Hex(mIndex.cntry_states));
    EXPECT_EQ(0x151u, mIndex.cities.flags);
    EXPECT_EQ(0xEu, mIndex.state_spl.flags);
    EXPECT_EQ(0x1Eu, mIndex.cntry_spl.flags);
}

TEST_F(AddressTables, MayComeFromADamagedIndex) {
    // Two forms that store labels and lists differently, so that damage reaches different readers.
    for (const char* form :
         {"groups parts accelerator=3 sparse=1", "labels=huffman lists=streets"}) {
        SCOPED_TRACE(form);
        const Files_t sound = map_writer::MakeFiles(cMaps + form);
        const auto trim = [&](const std::string& bytes) {
            Files_t files = sound;
            files["I.MDR"] = bytes;
            FolderHost_t host(files);
            unt::MDB_mdr_work_area_type index;
            // Damage may already keep the index from opening, which is a fair end too. Otherwise
            // trimming may finish or throw Exception_t.
            if (MDB_mdr_open(index, "I", "I", host) != unt::Status_t::Ok) {
                return;
            }
            try {
                // The first and the last map are kept, so the map with id 300 moves from record 3
                // to 2 and its references must be renumbered from damaged tables.
                Trimmer_t(index).TrimMdr(mFolder + L"I.MDR",
                                         std::array{mic::TileId_t{7}, mic::TileId_t{300}});
            } catch (const Exception_t&) {
            }
        };
        ForEachDamaged(sound.at("I.MDR"), trim, {.cuts = 50, .mutations = 500, .places = {}});
    }
}

}  // namespace
}  // namespace mdr
