// The tables of places and streets, as the engine's searches see them.
#include <gtest/gtest.h>

#include <random>

#include "MIC/MDR/answers.h"
#include "MIC/MDR/trimmer.h"
#include "support/test_folder.h"

namespace mdr {
namespace {

using testing::Answers_t;
using testing::Files_t;
using testing::MakeProduct;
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
    index I )";

class Addresses : public TestFolder_t, public ::testing::WithParamInterface<const char*> {
protected:
    // Trims to the maps, given by their records, and compares.
    void Compare(const Files_t& files, const unt::MapList_t& maps) {
        SCOPED_TRACE(::testing::PrintToString(maps));
        MadeIndex_t whole(files);
        std::vector<mic::TileId_t> ids;
        for (const std::uint32_t map : maps) {
            std::uint32_t id = 0;
            ASSERT_EQ(unt::Status_t::Ok, MDB_mdr_map_rnum_to_id(whole, map, id));
            ids.push_back(mic::TileId_t{id});
        }
        Trimmer_t(whole).TrimMdr(mFolder + L"I.MDR", ids);
        Files_t trimmedFiles = files;
        trimmedFiles["I.MDR"] = Content(L"I.MDR");
        MadeIndex_t trimmed(trimmedFiles);
        EXPECT_EQ("", Differences(Answers_t(whole, maps), Answers_t(trimmed)));
    }
};

INSTANTIATE_TEST_SUITE_P(
    InEveryForm, Addresses,
    ::testing::Values("city-flags=0x10D", "city-flags=0x11D groups parts accelerator=3",
                      "city-flags=0x10D labels=huffman lists=streets sparse=2",
                      "city-flags=0x10D groups parts lists=streets",
                      "city-flags=0x109 lists=regions parts omit=state-streets",
                      "city-flags=0x10D omit=state-streets,country-streets",
                      "city-flags=0x10D omit=state-names,country-names"));

TEST_P(Addresses, AreFoundAsInTheWholeIndex) {
    const Files_t files = MakeProduct(cMaps + GetParam());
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
            recipe += "tile T" + std::to_string(map) + " id=" + std::to_string(3 * map + 1) + "\n";
            AddMap(recipe);
        }
        return recipe;
    }

    unt::MapList_t Choice(std::uint32_t maps) {
        unt::MapList_t chosen;
        for (std::uint32_t map = 1; map <= maps; ++map) {
            if (mRandom() % 3 == 0) {
                chosen.push_back(map);
            }
        }
        return chosen;
    }

private:
    std::string OneOf(std::initializer_list<const char*> names) {
        return names.begin()[mRandom() % names.size()];
    }
    std::string UpTo(int highest) { return std::to_string(1 + mRandom() % highest); }

    void AddMap(std::string& recipe) {
        recipe += "nation LAND\nnation " + OneOf({"MARK", "Ruhr", "LANDE"}) + "\n";
        for (int state = 0; state < 3; ++state) {
            recipe += "state " + OneOf({"NORTH", "SOUTH", "EAST", "WEST"}) + std::to_string(state) +
                      " nation=" + UpTo(2) + "\n";
        }
        for (int town = 0; town < 6; ++town) {
            recipe += "town " + OneOf({"ALBA", "ALBANY", "BERN", "CORK", "DOVER"}) +
                      (mRandom() % 4 == 0 ? " nation=" + UpTo(2) : " state=" + UpTo(3)) + "\n";
        }
        for (int code = 0; code < 3; ++code) {
            recipe += "code 10" + UpTo(30) + "\n";
        }
        for (int street = 0; street < 15; ++street) {
            recipe += "street \"" + OneOf({"", "", "N\x1e", "S\x1e"}) +
                      OneOf({"Main", "MAIN", "MILL", "ELM", "OAK", "OAKWOOD", "ASH"}) +
                      OneOf({"", "", "\x1fST",
                             "\x1f"
                             "AVE"}) +
                      "\" town=" + UpTo(6) + "\n";
        }
    }

    std::mt19937 mRandom{45};
};

TEST_P(Addresses, AreFoundInAnyChoiceOfMaps) {
    constexpr int cMapCount = 12;
    MadeUpMaps_t product;
    const Files_t files = MakeProduct(product.Recipe(cMapCount) + "index I " + GetParam());
    for (int i = 0; i < 8; ++i) {
        Compare(files, product.Choice(cMapCount));
    }
}

}  // namespace
}  // namespace mdr
