// The moves at a junction, seen through `probe`.
#include <gmock/gmock.h>

#include <algorithm>

#include "support/map_writer/map_writer.h"
#include "support/probe.h"
#include "support/test_folder.h"

namespace {

using ::testing::HasSubstr;

// A crossing at 0,0, reached from the west. 466 units are 0.01°.
class MoveVerbs : public TestFolder_t {
protected:
    std::string Moves(const std::string& arguments) const {
        map_writer::WriteFiles(R"(
            tile T id=1
            level 0
            node W -466,0
            node X 0,0
            node N 0,466
            node E 466,0
            node S 0,-466
            road 6 W X speed=4
            road 6 X E speed=4 length=1200 toll
            road 6 X N speed=2 length=1200
            road 6 S X speed=2 one-way
            rule 5 W X N when=0080
        )",
                               Narrow(mFolder));
        std::string answer = ProbeAnswers({"route moves " + Narrow(mFolder) + " " + arguments});
        std::ranges::replace(answer, '\t', ' ');
        return answer;
    }
};

TEST_F(MoveVerbs, TellEveryTermAndRefusal) {
    // 1199 m at 20.1 and 11.1 m/s. The left turn is 4 x 3 x class 3, less a quarter on local roads.
    const std::string moves = Moves("0,-0.01 0,0");
    EXPECT_THAT(moves, HasSubstr(" 63 turn=4 link=59\n"));
    EXPECT_THAT(moves, HasSubstr(" 735 turn=27 restriction=600 link=108\n"));
    EXPECT_THAT(moves, HasSubstr(" refused one-way\n"));
    EXPECT_THAT(moves, HasSubstr(" refused u-turn\n"));

    const std::string plain = Moves("0,-0.01 0,0 plain toll_level=2 undated_restrictions=0");
    EXPECT_THAT(plain, HasSubstr(" refused toll\n"));
    EXPECT_THAT(plain, HasSubstr(" 108 link=108\n"));
    EXPECT_EQ("none\n", Moves("0,-0.01 0,0.01"));
}

}  // namespace
