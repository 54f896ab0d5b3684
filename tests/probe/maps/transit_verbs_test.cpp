// Public transport, seen through `probe`.
#include <algorithm>

#include "support/map_writer/map_writer.h"
#include "support/probe.h"
#include "support/test_folder.h"

namespace {

// Writes a small transit town into the test folder and checks what the probe's transit verbs tell
// of its strands, stops, rides and lines. The helper joins verb, folder, file name and arguments
// into one command; an empty file name leaves the folder itself as the argument.
class TransitVerbs : public TestFolder_t {
protected:
    // The answer has blanks between its fields.
    std::string Ask(const std::string& verb, const std::string& arguments = {},
                    const std::string& file = "CITY.MMR") const {
        std::string answer = ProbeAnswers({verb + " " + Narrow(mFolder) + file + " " + arguments});
        std::ranges::replace(answer, '\t', ' ');
        return answer;
    }
};

TEST_F(TransitVerbs, ReadATransitFile) {
    map_writer::WriteFiles(R"(
        tile T id=7
        road 6 0,0 1000,0
        stop X 0,10
        stop Y 1000,10
        transit CITY.MMR mask=0x55
        service 12 type=3 label="LINE 12"
        service 13
        strand 12 X Y minutes=7 from=06:00 every=10 count=5
        strand 13 Y X minutes=7)",
                           Narrow(mFolder));
    EXPECT_EQ("0 3 LINE 12 1 2\n5 0 none 2 1\n", Ask("transit strands"));
    EXPECT_EQ("7 " + RecipePos(1000, 10) + " 65538\n", Ask("transit stop", "2"));
    EXPECT_EQ("error mpl::MdbException_t Error code: 1\\n\n", Ask("transit stop", "3"));

    // A Monday.
    EXPECT_EQ("2 0 06:10 300 420\n", Ask("transit rides", "1 depart 2026-12-28T06:05:00Z"));
    EXPECT_EQ("", Ask("transit rides", "1 depart 2026-12-28T06:41:00Z"));
    // The 06:20 ride ends at 06:27, 300 seconds before the limit; the 06:30 one would end at
    // 06:37.
    EXPECT_EQ("1 0 06:20 300 420\n", Ask("transit rides", "2 arrive 2026-12-28T06:32:00Z"));

    EXPECT_EQ("line 0 LINE 12\ndeparture 2 0 2026-12-28T06:10:00Z\n",
              Ask("transit lines", "7 65537 2026-12-28T06:05:00Z", ""));
    EXPECT_EQ("line 5 none\ndeparture 1 5 none\n", Ask("transit lines", "7 65538", ""));
    EXPECT_EQ("", Ask("transit lines", "7 65539", ""));
}

}  // namespace
