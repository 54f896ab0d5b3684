// Names, details and the nearest searches, seen through `probe`.
#include <gmock/gmock.h>

#include <algorithm>

#include "support/map_writer/map_writer.h"
#include "support/probe.h"
#include "support/test_folder.h"

namespace {

using ::testing::EndsWith;
using ::testing::StartsWith;

// Every test writes its own tile and then questions it. Recipes give east before north in map
// units of 360/2^24 degrees; questions give latitude before longitude in degrees.
class NearestVerbs : public TestFolder_t {
protected:
    void Make(const std::string& recipe) const {
        map_writer::WriteFiles("tile T\n" + recipe, Narrow(mFolder));
    }

    // A "%" stands for the tile. The answer has blanks between its fields.
    std::string Ask(std::string command) const {
        // The command must contain a "%", or replace throws std::out_of_range; only the first one
        // is replaced.
        std::string answer =
            ProbeAnswers({command.replace(command.find('%'), 1, Narrow(mFolder) + "T")});
        std::ranges::replace(answer, '\t', ' ');
        return answer;
    }
};

TEST_F(NearestVerbs, RoadsAndTheirNumbers) {
    Make(
        "road 6 label=ELM numbers=1-99/2-100 624285,2446577 624435,2446617 624585,2446677 "
        "624685,2446647");
    // The nearest spot is on segment 0, about a quarter of the way along the whole road, which
    // gives 27 out of 1-99 and 28 out of 2-100.
    EXPECT_EQ("65537 ELM 3127 52.49846525,13.39802111 0 0 10\naddress 27 28\n",
              Ask("nearest lines % 52.49870539,13.39784861 400 3"));
    EXPECT_EQ("", Ask("nearest lines % 52,13 400 3"));
}

TEST_F(NearestVerbs, Snapping) {
    Make("road 6 146,146 150,146\nroad 6 one-way 0,9000 100,9000");
    // 146 units are 0.00313282°, so the road's end is some 490 m from 0,0: within 2000 m but not
    // within 400.
    EXPECT_THAT(Ask("nearest snap % 0,0 2000 start"), StartsWith("0.00313282,0.00313282 0 "));
    EXPECT_EQ("none\n", Ask("nearest snap % 0,0 400 start"));
    // About 1.25 units from the western end, travel towards just one node is allowed; at about
    // 1.67 units, towards both.
    EXPECT_THAT(Ask("nearest snap % 0.00313282,0.00315973 400 goal"), EndsWith(" true false\n"));
    EXPECT_THAT(Ask("nearest snap % 0.00313282,0.00316870 400 goal"), EndsWith(" true true\n"));
    EXPECT_THAT(Ask("nearest snap % 0.1931,0.001 400 start"), EndsWith(" false true\n"));
    EXPECT_THAT(Ask("nearest snap % 0.1931,0.001 400 goal"), EndsWith(" true false\n"));
}

TEST_F(NearestVerbs, PointsAreasAndCrossings) {
    Make(R"(town A
        pattern "(3) 3"
        road 6 label=SR-9 label2=ELM 0,0 10,0 20,0
        road 5 label=OAK 10,0 10,10
        area 3 label=PARK 5,5 9,5 9,9
        point 0x2A label=BAR 0,2
        point 0x10B label=INN number=12-3B street="MAIN ST" town=1 phone=123456 format=1 brand=7 0,4)");
    EXPECT_EQ("SR-9\n", Ask("tile name % line 65537"));
    EXPECT_EQ("Elm\n", Ask("tile name % line 65537 2080"));
    EXPECT_EQ("none\n", Ask("tile name % area 65539"));
    EXPECT_EQ(
        "name INN\nstreet 12 MAIN ST DEPT B\ncity 1\nphone 123456\nformatted phone (123) 456\n"
        "brand 7\n",
        Ask("tile details % 98305"));
    // One recipe unit is 256 in these distances, so 2 and 4 units north give 512 and 1024.
    EXPECT_EQ("65537 BAR 512\n98305 INN 1024\n", Ask("nearest points % 0,0 400 5"));
    EXPECT_EQ("98305 INN 1024\n", Ask("nearest points % 0,0 400 5 NN"));
    EXPECT_EQ("65537 PARK\n", Ask("nearest areas % 0,0 400 5"));
    // The roads meet at their common point 10,0, which is 0.00021458° east.
    EXPECT_EQ("0.00000000,0.00021458 2559\n65538 OAK\n65537 SR-9\n",
              Ask("nearest crossing % 0,0 400"));
}

}  // namespace
