// Installed map products from outside, each run with a directory of its own.

#include <gmock/gmock.h>

#include "support/probe.h"
#include "support/test_folder.h"

namespace {

using testing::HasSubstr;

// 46603 units are a degree.
constexpr char cThreeRegions[] = R"(
    family 7
    product 1 heights
    base
    tile WORLD id=1 sort=3
    level 0 bits=12
    area 0x4A -4096,-4096 4096,-4096 4096,4096
    sort WORLD id=3 order="aA bB"

    leaf 11
    tile TOWN id=101 sort=3
    copyright "BRELKO"
    copyright "© OTHERS"
    area 0x3C label="LAKE OF THE WOODS" 0,0 900,0 900,900 0,900
    area 0x83.2 class=8078 1000,1000 1100,1000 1100,1100
    line 32 label=120 0,2000 2000,2000
    line 0x1F 1500,0 1500,300
    road 6 label="MAIN ST" 100,500 300,520 500,500
    point 0x2A label="MCDONALD'S" 300,300
    point 0x62 label=10 1900,100
    elevation 0 0,1000 step=1000
    samples 40 40
    samples 40 40

    leaf 12
    tile HILLS id=102 container
    level 1 bits=18
    region
    level 0
    point 0x63 label=100 46000,46000
    point 0x63 47000,47000

    leaf 13
    tile PACIFIC id=103
    level 0 bits=20
    line 0x15 8342000,-16000 8435216,16000
)";

// Gives each test a folder that serves the probe as both data home and resources. A test first
// makes products there from a recipe, then asks for them in further runs, so nothing but the files
// carries over.
class MapVerbs : public TestFolder_t {
protected:
    // The folder path is joined to the names without a separator, so it has to end in one. The
    // result is the probe's answer, the ids of the products.
    std::string Make(const std::string& recipe, const std::string& folder = "Brelko/Maps") const {
        Put(L"recipe", recipe);
        return Ask({"map make " + mPath + "recipe " + mPath + folder});
    }
    // The extra variables, such as a language or a time zone, stand before the two that each run
    // gets.
    std::string Ask(const std::vector<std::string>& commands, const std::string& more = {}) const {
        return ProbeAnswers(commands,
                            more + " XDG_DATA_HOME=" + mPath + " PLAT_RESOURCES=" + mPath);
    }
    // Cuts the answer at the first tab, which leaves the map id. Errors are returned whole, so
    // that a failed comparison shows them. The usual product 458753 is 7 * 65536 + 1, for family 7
    // and product 1 of the recipe.
    std::string IdOf(const std::string& place, const std::string& product = "458753") const {
        const std::string answer = Ask({"map open " + product + " " + place});
        return answer.starts_with("error") ? answer : answer.substr(0, answer.find('\t'));
    }

    const std::string mPath = Narrow(mFolder);
};

TEST_F(MapVerbs, OpensByRegionIdAndPlace) {
    EXPECT_EQ("458753\n", Make(cThreeRegions));
    // Each map is reached in every way that fits it. The last one runs from 179 to 181 degrees,
    // across the date line, so both 179.5 and -179.5 must find it.
    const std::pair<const char*, std::vector<const char*>> cases[] = {
        {"1", {"base"}},
        {"101", {"11", "id:101", "0.01,0.01"}},
        {"102", {"12", "id:102", "1,1"}},
        {"103", {"13", "id:103", "0,179.5", "0,-179.5"}},
    };
    for (const auto& [id, places] : cases) {
        for (const char* place : places) {
            EXPECT_EQ(id, IdOf(place)) << place;
        }
    }
    EXPECT_EQ(
        "101\tTOWN\t0.04293680,0.04293680,0.00000000,0.00000000\t24\t24\ttrue\n"
        "© BRELKO\n© OTHERS\n",
        Ask({"map open 458753 11"}));
    // The level with 18 bits gives the least resolution; the level that names none has 24.
    EXPECT_THAT(Ask({"map open 458753 12"}), HasSubstr("\t18\t24\tfalse\n"));
    // No region covers this position, so the answer is the library's error with an empty list of
    // regions.
    EXPECT_EQ(
        "error\tmpl::MapException_t\tRegions (0):\\nOpening map at (lat,lon): 50.5, -60\\n"
        "Resolution: 24\\n\n",
        IdOf("50.5,-60"));
}

TEST_F(MapVerbs, ListsFeaturesWithLabelsHeightsAndDepths) {
    Make(cThreeRegions);
    // Labels in feet come back as metres: 120 becomes 36.576, 10 becomes 3.048 and 100 becomes
    // 30.48. Whether that is a height or a depth depends on the type. The features without a label
    // show their generic names, and the map at the date line is missing because the box ends at 2
    // degrees.
    EXPECT_EQ(
        "101\tarea\t60\t0\tLake of the Woods\tnan\tnan\n"
        "101\tarea\t131\t2\tArea\tnan\t36.576\n"
        "101\tline\t32\t0\t120\t36.576\tnan\n"
        "101\tline\t31\t0\tRiver\tnan\tnan\n"
        "101\tline\t6\t0\tMain St\tnan\tnan\n"
        "101\tpoint\t42\t0\tMcDonald's\tnan\tnan\n"
        "101\tpoint\t98\t0\t10\tnan\t3.048\n"
        "102\tpoint\t99\t0\t100\t30.48\tnan\n"
        "102\tpoint\t99\t0\tUnknown\tnan\tnan\n",
        Ask({"map features 458753 2,2,-1,-1 24"}));
}

TEST_F(MapVerbs, TellsWhatIsNear) {
    Make(cThreeRegions);
    // The position is about 466 units north and 280 east, inside the lake and some 50 units from
    // the road. The 3 is the number of points of that road, while its link id may be any number.
    // There is no address row, as the road has no house numbers.
    EXPECT_THAT(Ask({"map near 458753 0.01,0.006"}),
                testing::MatchesRegex("line\tMain St\t[0-9]+\t3\narea\tLake of the Woods\n"
                                      "point\tMcDonald's\nelevation\t40\n"));
}

TEST_F(MapVerbs, MakesTextsWithoutAnyProduct) {
    // Runs without any product and in a German locale, yet the decimal point is both read and
    // written as a point.
    EXPECT_EQ("Lake of the Woods\nMcDonald's\nO'brien\n3.81\nnan\n\\e\n",
              Ask({"map text title 'LAKE OF THE WOODS'", "map text title \"MCDONALD'S\"",
                   "map text title \"O'BRIEN\"", "map text depth '  12.5 FT'",
                   "map text depth INFO", "map text line 73 2"},
                  "LANG=de_DE.UTF-8"));

    // Texts that spell out their keys show which row of a table answers.
    std::string table;
    // Every key is its own text, so an answer of 21 means that the row IDS_MPL_21 was used.
    for (const std::string key : {"2", "21", "35", "43", "88", "90", "145", "FML_BLOCK"}) {
        table += "\"IDS_MPL_" + key + "\" = \"" + key + "\";\n";
    }
    Put(L"en.lproj/mpl.strings", table);
    // Shows that several types can share a row, as area 137 with subtype 1 and area 4 both give 2,
    // and that the subtype can matter, as area 137 with subtype 0 gives 43.
    EXPECT_EQ("21\n88\n2\n2\n43\n90\n145\n35\nFML_BLOCK\n",
              Ask({"map text area 139 5", "map text point 22 9", "map text area 137 1",
                   "map text area 4 0", "map text area 137 0", "map text point 27 23",
                   "map text point 258 24", "map text line 75 0", "map text line 70 20"}));
}

TEST_F(MapVerbs, FollowsALiteralMapIndex) {
    // The index is given byte by byte instead of being made from the tiles, so it can differ from
    // them. The product id is 44 * 65536 + 1.
    EXPECT_EQ("2883585\n", Make(R"(
        family 44 version=2
        file IDX Old.mdx 4d69647864000c000000010000000500000000002c0009000000
        product 1
        base
        tile BASE
        point 1 0,0
        leaf 9
        tile A id=4
        point 1 0,0
        tile B id=5
        point 1 0,0)"));
    // Both tiles exist, but only map 5 is found through the index. Map 4 fails, which shows that
    // the lookup by id relies on the index alone.
    EXPECT_EQ("5", IdOf("id:5", "2883585"));
    EXPECT_THAT(IdOf("id:4", "2883585"),
                HasSubstr("Error finding map in index file.\\nFindMapInFamily\\nFamily id: 44\\n"
                          "Map id: 4\\n"));
}

TEST_F(MapVerbs, TimeZonesComeFromTheMapOrElseFromTheSystem) {
    const std::string inSummer = "map zone 0.01,0.01 2024-07-01T12:00:00Z";
    // Must run before the zones are made, so that only the system's zone can answer. In July the
    // offset of 3600 and the saving of 3600 add up to 7200; in January the saving is 0.
    EXPECT_EQ("3600\t3600\tnone\tnone\t7200\n3600\t0\tnone\tnone\t3600\n",
              Ask({inSummer, "map zone 0,0 2024-01-01T12:00:00Z"}, "TZ=Europe/Berlin"));

    // The first zone ended with the year 2010; the second lies five hours west.
    Make(R"(image qmaptz.img
            tile ZONES
            timezone 02089f15 0,0 900,0 900,900 0,900
            timezone 10041190080305821f891f 0,0 900,0 900,900 0,900
            timezone 0814 1000,0 2000,0 2000,900)",
         ".");
    // The same place answers by the first zone in 2005 and by the second in 2024. At the very
    // second when summer time ends, the offset is already 3600. The last two rows, a place outside
    // all zones and a time centuries ahead, fall back to the system's zone, nine hours east or
    // 32400 seconds.
    EXPECT_EQ(
        "7200\t0\tnone\tnone\t7200\n"
        "3600\t3600\t2024-03-31T01:00:00Z\t2024-10-27T01:00:00Z\t7200\n"
        "3600\t3600\t2024-03-31T01:00:00Z\t2024-10-27T01:00:00Z\t3600\n"
        "-18000\t0\tnone\tnone\t-18000\n"
        "32400\t0\tnone\tnone\t32400\n"
        "32400\t0\tnone\tnone\t32400\n",
        Ask({"map zone 0.01,0.01 2005-07-01T12:00:00Z", inSummer,
             "map zone 0.01,0.01 2024-10-27T01:00:00Z", "map zone 0.001,0.04 2024-07-01T12:00:00Z",
             "map zone 0.018,0.023 2024-07-01T12:00:00Z", "map zone 0.01,0.01 9000000000"},
            "TZ=Asia/Tokyo"));
}

}  // namespace
