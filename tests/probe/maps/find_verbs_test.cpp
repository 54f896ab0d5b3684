// The search index, seen through `probe`.
#include <gtest/gtest.h>

#include <algorithm>

#include "support/map_writer/map_writer.h"
#include "support/probe.h"
#include "support/test_folder.h"

namespace {

class FindVerbs : public TestFolder_t {
protected:
    // A "%" stands for the test's folder. The answer has blanks between its fields.
    std::string Ask(std::string command) const {
        // Each command needs a "%", or `replace` throws. Only the first is replaced, and the name
        // of the tile or index follows it directly.
        std::string answer = ProbeAnswers({command.replace(command.find('%'), 1, Narrow(mFolder))});
        std::ranges::replace(answer, '\t', ' ');
        return answer;
    }
};

TEST_F(FindVerbs, WalkNames) {
    // An index with and without the extra words has to give the same answers; the second round
    // writes its files over the first.
    for (const std::string form : {"", "accelerator=2 groups"}) {
        map_writer::WriteFiles(R"(tile A id=1
            point 4 0,0
            nation LAND
            state SHIRE nation=1
            town ALBA
            town BEDFORD
            town BERN state=1
            feature CAFÉ group=2 subtype=3 state=1
            feature DELI group=3
            code N1
            finder A code=1 0,0
            street MAIN town=3
            prefecture KEN
            district SHI
            quarter MACHI
            tile B id=2
            town BEDFORD
            town BOSTON
            tile C id=3
            town BEDFORD
            town ZUG
            index I )" + form,
                               Narrow(mFolder));
        // Records count the towns of all tiles by name: ALBA is 1, the three BEDFORD are 2 to 4
        // and share one line with 3 duplicates, so BERN is 5, BOSTON 6 and ZUG 7. Inside tile A
        // BERN is the third town, so `town=3` in the recipe and `city=5` here mean the same.
        const std::pair<const char*, const char*> cases[] = {
            {"name %I city BE steps=nnp", "2 BEDFORD 3\n5 BERN 1\n6 BOSTON 1\n5 BERN 1\n"},
            {"name %I city BE flags=3 steps=nn", "2 BEDFORD 3\n5 BERN 1\nnone\n"},
            {"name %I city BE flags=1", "6 BOSTON 1\n"},
            {"name %I city ZZ", "7 ZUG 1\n"},
            {"name %I city ZZ flags=3", "none\n"},
            {"name %I street A city=5", "1 MAIN 1\n"},
            {"name %I feature A class=3:0 class=2:0x8 steps=n", "1 CAFÉ 1\n2 DELI 1\n"},
            {"name %I feature Z state=1", "1 CAFÉ 1\n"},
            {"name %I code N", "1 N1 1\n"},
            {"name %I merged C steps=n", "1 N1A 1\n7 ZUG 1\n"},
            {"name %I state '' country=1", "1 SHIRE 1\n"},
            {"local %A city BER steps=p", "3 BERN 1\n2 BEDFORD 1\n"},
            {"local %A housing-area:1 M", "1 MACHI 1\n"},
            {"shape %I SW1A1AA", "SW1A 1AA\n"},
            {"shape %I 12345", "123 45\n"},
            {"shape %I ABC12", "ABC12\n"},
            {"shape %I AB-12", "none\n"},
        };
        for (const auto& [command, expected] : cases) {
            EXPECT_EQ(expected, Ask(std::string("find ") + command)) << command << " " << form;
        }
    }
}

// 1000 units of the recipe are 0.02145767 degrees. 70 % of that, cut to a semicircle below, is
// 0.01502029.
TEST_F(FindVerbs, PlaceAddressesAndCrossings) {
    map_writer::WriteFiles(R"(tile A id=11
        road 6 label=MAIN numbers=1-21/none 0,0 1000,0
        tile B id=12 format=2
        road 6 label=HIGH label2=ROUTE 0,0 1000,0 2000,0
        road 6 label=SIDE 1000,0 1000,1000
        house 7 suffix=BIS B along=50
        tile C id=13
        road 6 label=HIGH 0,0 1000,0
        road 6 label=SIDE 0,500 1000,500
        index I)",
                           Narrow(mFolder));
    // The numbers run from 1 to 21, so 15 lies at 14/20 of the road, the 70 % above.
    EXPECT_EQ("11 15 0.00000000,0.01502029 0 1879048192\n", Ask("find address %I 15 MAIN"));
    // There is no 16 to be found; its neighbour 15 answers, at the same spot but with a higher
    // key.
    EXPECT_EQ("11 15 0.00000000,0.01502029 0 2013265921\n", Ask("find address %I 16 MAIN"));
    // The house is halfway along SIDE: 0.01072884 is half of 0.02145767. The first number of a
    // position comes from the second one in the recipe.
    EXPECT_EQ("12 7BIS 0.01072884,0.02145767 1 872415232\n", Ask("find address %I 7 SIDE maps=2"));
    // Only map 12 answers, as in map 13 the two roads run side by side and do not meet.
    EXPECT_EQ("12 0.00000000,0.02145767 4\n", Ask("find crossing %I HIGH SIDE"));
    // Both names belong to one road, which is no crossing.
    EXPECT_EQ("", Ask("find crossing %I HIGH ROUTE"));
}

}  // namespace
