// Tiles of literal bytes in real files, seen through `probe`.
#include <gmock/gmock.h>

#include <algorithm>

#include "UNT/core/text/testing.h"
#include "UNT/tile/testing.h"
#include "support/probe.h"
#include "support/test_folder.h"

namespace {

using ::testing::HasSubstr;
using ::testing::StartsWith;
using unt::testing::ExtendedTile;
using unt::testing::Hex;
using unt::testing::Tile_t;

// Each test writes its files into the test folder and then runs a verb as a user would type it, so
// parsing, engine and output are checked together. Calling Save again replaces files of the same
// name.
class TileVerbs : public TestFolder_t {
protected:
    void Save(const Tile_t& tile) const {
        for (const auto& [name, bytes] : tile.Files()) {
            Put(plat::ReadableWide(name), bytes);
        }
    }

    // What `tile VERB FILE REST` answers, with blanks between the fields.
    std::string Tile(const std::string& verb, const std::string& rest = {},
                     const std::string& file = "T") const {
        // Folder and file are joined without a separator, so mFolder has to end in one. The first
        // word after the verb is the file; for "make" that is the recipe, and the output folder
        // goes into rest.
        std::string answer =
            ProbeAnswers({"tile " + verb + " " + Narrow(mFolder) + file + " " + rest});
        std::ranges::replace(answer, '\t', ' ');
        return answer;
    }
};

TEST_F(TileVerbs, ShowAVillage) {
    Save(Tile_t());
    const std::string line =
        "line 65537 6 0 none 1 -0.00214577,-0.00429153 -0.00128746,-0.00107288 "
        "0.00000000,0.00214577 -0.00064373,0.00429153\n";
    EXPECT_EQ(
        "area 65537 80 0 27 none 0.00214577,0.00858307 0.00214577,0.01502037 "
        "0.00858307,0.01502037 0.00858307,0.00858307\n" +
            line +
            "point 65537 4 0 9 none 0.00000000,0.00000000\n"
            "point 65538 42 0 17 none -0.00128746,-0.00193119\n",
        Tile("features", "24"));
    // Type 42 matches the second point and 43 matches nothing, while the first point, of type 4,
    // is filtered out.
    EXPECT_THAT(Tile("features", "24 1,1,-1,-1 point 42 43"), StartsWith("point 65538"));
    // This box lies wholly north-east of the tile, whose edge is at about 0.088 degrees, so the
    // answer is empty and not an error.
    EXPECT_EQ("", Tile("features", "24 2,2,1,1"));
    EXPECT_EQ(line, Tile("feature", "line 65537"));
    EXPECT_EQ("none\n", Tile("feature", "line 65538"));
    // Reference 65538 above is merely absent, but reference 1 is an error, and its text carries
    // the map's id.
    EXPECT_EQ("error mpl::MdbException_t Map: 4711\\nError code: 1\\n\n",
              Tile("feature", "line 1"));
    EXPECT_EQ(
        "id 4711\nbox 0.08789062,0.08789062,-0.08789062,-0.08789062\nresolutions 24\n"
        "code page 1252\nfamily 0\ndate 1907\nflags 0\n",
        Tile("info"));
}

TEST_F(TileVerbs, ShowTheFieldsOfAnExtendedFeature) {
    Save(ExtendedTile());
    // The expected text stops after the name of the last field, which leaves its value open.
    EXPECT_THAT(Tile("feature", "area 98305"),
                HasSubstr("\ncls_kind 12\nvalue 2612\nhgt_depth_pos "));
}

TEST_F(TileVerbs, MakeATileFromARecipe) {
    // The remark after the hash must not disturb the feature before it.
    Put(L"recipe", "tile T container id=7\npoint 4 label=Town 0,0  # the only feature\n");
    EXPECT_EQ("T.QMP\n", Tile("make", Narrow(mFolder), "recipe"));
    EXPECT_EQ("point 65537 4 0 1 none 0.00000000,0.00000000\n", Tile("features", "24"));
    EXPECT_EQ("Town\n", Tile("label", "1"));
}

TEST_F(TileVerbs, ShowTheSameAcrossTheDateLineFromFilesAndFromAContainer) {
    for (const std::string form : {"", "container"}) {  // a container takes over in its folder
        SCOPED_TRACE(form);
        Put(L"recipe", "tile T " + form +
                           "\nline 6 8388600,0 8388620,4\npoint 4 8388608,2\npoint 5 8388700,2\n");
        Tile("make", Narrow(mFolder), "recipe");
        // One unit is 360 / 2^24 degrees, so 8388600 lies 8 units short of 180 and 8388620 lies 12
        // beyond, at -179.99974251. The point at 8388700 is 92 units beyond, outside the box, and
        // must be missing.
        EXPECT_EQ(
            "line 65537 6 0 0 none 0.00000000,179.99982834 0.00008583,-179.99974251\n"
            "point 65537 4 0 0 none 0.00004292,-180.00000000\n",
            Tile("features", "24 1,-179.9999,-1,179.9999"));
    }
}

TEST_F(TileVerbs, ShowNoMorePointsOfARegionThanReferencesCanName) {
    std::string recipe = "tile T\n";
    for (int east = 0; east < 5000; ++east) {
        recipe += "point 4 " + std::to_string(east) + ",0\n";
    }
    Put(L"recipe", recipe);
    Tile("make", Narrow(mFolder), "recipe");
    // Each feature is one line, so counting line ends counts features: 5000 go in and 4095 come
    // out.
    EXPECT_EQ(4095, std::ranges::count(Tile("features", "24"), '\n'));
}

TEST_F(TileVerbs, DecodeLabels) {
    Tile_t tile;
    tile.lbl.Table(21, Hex("00 34124e01353f"), Hex("00 06"));
    Save(tile);
    EXPECT_EQ("MAIN ST\n", Tile("label", "1"));
    // The label data is seven bytes long, so offset 7 is just past its end.
    EXPECT_EQ("none\n", Tile("label", "7"));
    tile.lbl.Table(21, Hex("00 41c2"), Hex("00 07"));
    Save(tile);
    EXPECT_EQ("AB\n", Tile("label", "1 8388608"));
}

TEST_F(TileVerbs, CompareByASortFile) {
    Put(L"S.SRT", unt::testing::SortFile({unt::testing::LatinTable()}));
    // At level 0 accent and case make no difference; at level 1 the same pair is told apart.
    // Different letters are already ordered at level 0.
    EXPECT_EQ("equal\n", Tile("compare", "7 0 é E", "S.SRT"));
    EXPECT_EQ("greater\n", Tile("compare", "7 1 é E", "S.SRT"));
    EXPECT_EQ("less\n", Tile("compare", "7 0 a B", "S.SRT"));
}

}  // namespace
