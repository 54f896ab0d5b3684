// Map images from outside: built, sized, split and read back.

#include <gmock/gmock.h>

#include <algorithm>

#include "support/map_writer/map_writer.h"
#include "support/probe.h"
#include "support/test_folder.h"

namespace {

using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

// Two leaves with one tile each, 11 and 22, so that a test can take one map and leave the other.
// The traffic file covers both tiles, and the index and the type file give the image more than map
// data to carry.
constexpr char cFamily[] = R"(
family 123
traffic A.TRF maps=11,22
country
spot 1 on=11:1 label=EXIT
spot 2 on=22:2 label=JUNCTION
types OWN.TYP
style area 133 370100000200000d0261000462000a090000
product 1
base
tile BASE
point 1 0,0
leaf 1
tile A id=11
town ALBA
road 6 label="MAIN ST" towns=1 0,0 0,500
leaf 2
tile B id=22
town BERN
road 6 label="CROSS RD" towns=1 900,0 900,500
directory
index I version=1
sort I order="0 1 2 3 4 5 6 7 8 9 Aa Bb Cc Dd Ee Ff Gg Hh Ii Jj Kk Ll Mm Nn Oo Pp Qq Rr Ss Tt Uu Vv Ww Xx Yy Zz"
)";

// Points the program's data folder at the test's own folder, so products made under Brelko/Maps
// there are the ones it finds. File names are appended to mPath directly, which relies on its
// ending in a separator.
class ImageVerbs : public TestFolder_t {
protected:
    // With | for a tab.
    std::string Ask(const std::vector<std::string>& commands) const {
        std::string answers = ProbeAnswers(commands, "XDG_DATA_HOME=" + mPath);
        std::ranges::replace(answers, '\t', '|');
        return answers;
    }

    const std::string mPath = Narrow(mFolder);
    // Built from mPath, so it has to be declared after it.
    const std::string mImage = mPath + "maps.img";
};

TEST_F(ImageVerbs, BuildAnImageThatCanBeReadBack) {
    // Family 123 and product 1 from the recipe in one number: 123 * 65536 + 1 = 8060929.
    constexpr char cProduct[] = "8060929";
    Put(L"recipe", cFamily);
    // The product has to exist before anything can be built from it, hence an ASSERT that ends the
    // test here.
    ASSERT_EQ(std::string(cProduct) + "\n",
              Ask({"map make " + mPath + "recipe " + mPath + "Brelko/Maps"}));
    EXPECT_EQ("index\ntraffic\nimage\nok\n",
              Ask({"image build " + mImage + " none elevation 8060929"}));
    const std::string list = Ask({"disk list " + mImage});
    // The names with 00000123 come from the family's number. Each is matched with its separators,
    // so a longer name that merely contains it does not count.
    for (const char* name : {"00000123.MDR", "00000123.SRT", "00000123.MD2", "00000123.TRF",
                             "A.TRE", "B.RGN", "OWN.TYP", "KORVENDA.KVX"}) {
        EXPECT_THAT(list, HasSubstr(std::string("file|0/") + name + "|"));
    }
    // The list file is copied out of the image and read on its own, which shows that both leaves
    // and both tile ids got into it.
    EXPECT_EQ("ok\nvolume|Leaf 1, Leaf 2|true\nmap|8060929|1|Leaf 1|11\nmap|8060929|2|Leaf 2|22\n",
              Ask({"disk get " + mImage + " 0/KORVENDA.KVX " + mPath + "list",
                   "kvx list @" + mPath + "list"}));

    // With no maps the two estimates are equal.
    EXPECT_EQ("5632|5632\n", Ask({"image size none"}));
    // A size of 1000 is too small for the map, so it goes to the second memory, index 1.
    EXPECT_THAT(Ask({"image split 1000,100000000 8060929"}), EndsWith("|1\n"));
    // A limit of 9000 bytes cannot hold even region 1 alone, and the build ends in an error.
    EXPECT_THAT(Ask({"image build " + mImage + " 9000 none 8060929:1"}),
                StartsWith("error|glo::ExitThread_t"));
    // Tile 11 is in the traffic file and 9 is not, so only the first command writes its output.
    EXPECT_THAT(Ask({"image traffic " + mPath + "Brelko/Maps/123.qmap/A.TRF " + mPath + "B.TRF 11",
                     "image traffic " + mPath + "Brelko/Maps/123.qmap/A.TRF " + mPath + "C.TRF 9"}),
                AllOf(HasSubstr("|true\n"), EndsWith("|false\n")));
}

// A search index cut down to some of its maps.
class ImageIndex : public TestFolder_t {
protected:
    std::string Ask(const std::string& command) const {
        std::string answer = ProbeAnswers({command});
        std::ranges::replace(answer, '\t', ' ');
        return answer;
    }

    const std::string mPath = Narrow(mFolder);
};

// Maps 300 and 7 are kept, deliberately out of order, and map 8 is dropped, so its street and town
// must no longer be found.
TEST_F(ImageIndex, FindsWhatLiesOnItsMaps) {
    map_writer::WriteFiles(R"(
        tile A id=7
        town ALBA
        street ASH town=1
        tile B id=8
        town BERN
        street BIRCH town=1
        tile C id=300
        town CORK
        street CEDAR town=1
        index WHOLE version=1)",
                           mPath);
    const std::string estimate =
        Ask("image index " + mPath + "WHOLE.MDR " + mPath + "PART.MDR 300 7");
    // stoi stops at the line's end, and throws if the answer is an error text instead of a number.
    EXPECT_LT(772, std::stoi(estimate));
    // BIRCH lies on the dropped map, so ASH is followed directly by CEDAR.
    EXPECT_EQ("1 ASH 1\n2 CEDAR 1\n", Ask("find name " + mPath + "PART street A steps=n"));
    // BERN is gone as well, so a search from B lands on CORK.
    EXPECT_EQ("2 CORK 1\n", Ask("find name " + mPath + "PART city B"));
    EXPECT_EQ("ok\n", Ask("image cities " + mPath + "PART.MDR " + mPath + "PART.MD2"));
    EXPECT_EQ(1, Content(L"PART.MD2").at(23));  // without labels
    // No map 9 is in the whole index, and asking for it is an error even though 7 is there.
    EXPECT_THAT(Ask("image index " + mPath + "WHOLE.MDR " + mPath + "NONE.MDR 7 9"),
                HasSubstr("mdr::Assert_t"));
}

}  // namespace
