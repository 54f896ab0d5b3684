// What a map view shows and finds, from outside.

#include <gmock/gmock.h>

#include "support/probe.h"
#include "support/test_folder.h"

namespace {

using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

// The crossing lies at 0,0 and the park around 300,300. 46603 units are a degree.
constexpr char cTown[] = R"(
    family 7
    product 1
    base
    tile WORLD id=1
    level 0 bits=16
    area 0x4A -8192,-8192 8192,-8192 8192,8192
    area 1 label=LYON -4096,-4096 4096,-4096 4096,4096 -4096,4096
    point 5 label=NIMES 8000,8000

    leaf 11
    tile TOWN id=101
    road 1 label=A7 -900,-500 900,-500
    road 6 label="ELM ST" numbers=1-99/2-98 -900,0 0,0 900,0
    road 6 label="OAK ST" 0,-900 0,0 0,900
    line 0x18 label=BROOK -900,20 900,20
    area 3 label=LYON -900,-900 900,-900 900,900 -900,900
    area 0x17 label="CITY PARK" 200,200 400,200 400,400 200,400
    point 0x2A label=INN 5,5
)";

// Makes a tiny map of a town and checks layers, lookups and searches by running commands on it.
// The constructor writes the recipe and builds the map before each test. Later commands get the
// same folder as their data home, which is how they come to the map and to settings changed by an
// earlier command.
class ViewVerbs : public TestFolder_t {
protected:
    ViewVerbs() {
        Put(L"recipe", cTown);
        // The product number is 7 * 65536 + 1 = 458753, from family 7 and product 1 of the recipe.
        EXPECT_EQ("458753\n", Ask({"map make " + mPath + "recipe " + mPath + "Brelko/Maps"}));
    }
    std::string Ask(const std::vector<std::string>& commands) const {
        return ProbeAnswers(commands, "XDG_DATA_HOME=" + mPath);
    }

    // Set before the constructor's body runs, which already builds its paths from it.
    const std::string mPath = Narrow(mFolder);
};

// Steps from one line start to the next and compares only there, so a kind inside a line does not
// count. The answer has to be empty or end in a line break: the last step then lands on its size
// and ends the loop.
int LinesWith(const std::string& kind, const std::string& answer) {
    int count = 0;
    for (std::size_t at = 0; at < answer.size(); at = answer.find('\n', at) + 1) {
        count += answer.compare(at, kind.size(), kind) == 0;
    }
    return count;
}

TEST_F(ViewVerbs, HiddenFeaturesLeaveTheLayers) {
    const std::string all = Ask({"draw layers 0 458753"});
    EXPECT_EQ(16, LinesWith("area\t", all));
    EXPECT_EQ(6, LinesWith("line\t", all));
    EXPECT_THAT(all, StartsWith("area\tinclusive\t129:00000010\n"));
    EXPECT_THAT(all, HasSubstr("\nline\tinclusive\t1:ffffffff\t72:00000001\n"));
    EXPECT_THAT(all, EndsWith("\npoint\texclusive\t263:00010000\t315:00000003\n"));

    EXPECT_NE("", Ask({"draw feature 1 239 389 false"}));
    // Three of the six line layers go, which shows that the hiding outlasts the call that asked
    // for it.
    EXPECT_EQ(3, LinesWith("line\t", Ask({"draw layers 0 458753"})));
    EXPECT_EQ(1, LinesWith("line\t", Ask({"draw layers 2"})));
}

TEST_F(ViewVerbs, LookUpTypesAndResolutions) {
    EXPECT_EQ("24\t26\t25\n", Ask({"draw lookup kind 73 3"}));
    EXPECT_THAT(
        Ask({"draw lookup filter RoadFilter"}),
        AllOf(StartsWith("inclusive\t1:ffffffff\t2:ffffffff\t"), EndsWith("\t72:00000fff\n")));
    EXPECT_EQ("25\n", Ask({"draw lookup resolution 100"}));
    // The higher detail moves the same lookup from 25 to 27; both commands share a call, so one
    // answer holds both results.
    EXPECT_EQ("ok\n27\n", Ask({"settings set Detail i32:4", "draw lookup resolution 100"}));
}

TEST_F(ViewVerbs, TellsWhatLiesAtAPlace) {
    const std::string crossing = Ask({"draw near 458753 0,0 5120"});
    EXPECT_THAT(crossing, StartsWith("point\tInn\t"));
    EXPECT_THAT(crossing,
                HasSubstr("\ncrossing\tElm St & Oak St\t0.00000000,0.00000000\nline\tBrook\t"));
    EXPECT_THAT(crossing, EndsWith("\narea\tLyon\t0.00000000,0.00000000\n"));
    EXPECT_THAT(crossing, Not(HasSubstr("address")));

    // 0.01 degrees are 466 units, so this is on Elm St, west of the crossing. It is the road with
    // house numbers.
    EXPECT_THAT(Ask({"draw near 458753 0,-0.01 5120"}), StartsWith("address\t"));
    // 0.00644 degrees are 300 units, the middle of the park. The two areas are the park and the
    // city around it.
    const std::string park = Ask({"draw near 458753 0.00644,0.00644 512"});
    EXPECT_THAT(park, StartsWith("area\tCity Park\t"));
    EXPECT_EQ(2, LinesWith("area\t", park));

    EXPECT_EQ("Lyon\n", Ask({"draw city 458753 0,0 5120"}));
    // 0.1717 degrees are about 8000 units, next to the point NIMES and outside the area of LYON.
    // With the first sign turned, the place is some 16000 units away from that point and no city
    // is found.
    EXPECT_EQ("Nimes\n", Ask({"draw city 458753 0.1717,0.1717 50000"}));
    EXPECT_EQ("\\e\n", Ask({"draw city 458753 -0.1717,0.1717 5120"}));
}

}  // namespace
