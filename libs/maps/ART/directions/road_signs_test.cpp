/*
 * Checks the wording of road signs on a small map made for each case, where a ramp forks off to
 * the right of a main road. The route starts on the main road before the fork and ends halfway up
 * the ramp.
 */
#include <gmock/gmock.h>

#include "ART/testing.h"

namespace art::testing {
namespace {

using mpl::testing::At;
using mpl::testing::MadeFamily_t;
using ::testing::ElementsAre;

TEST(RoadSigns, TellWhatStandsOnThem) {
    const struct {
        const char* sign;
        const char* text;
    } cases[] = {
        {"exit=12A route=M1 towards=OLATHE,SALINA",
         "8a Take exit 12A on the right to M1 towards Olathe/Salina"},
        {"exit=12A towards=OLATHE", "8a Take exit 12A on the right towards Olathe"},
        {"route=M1", "8a Take the ramp on the right to M1"},
        {"towards=OLATHE", "8a Take the ramp on the right towards Olathe"},
        {"towards=\"BALTIMORE WASHINGTON INTERNATIONAL AIRPORT\"",
         "8a Take the ramp on the right towards Baltimore Washington International Airport"},
    };
    for (const auto& c : cases) {
        // The case's sign text completes the line of the road named main, to which the ramp refers
        // with sign=main,0,0.
        const MadeFamily_t family(gcProduct + R"(leaf 1
tile EXIT id=101 kind=20 format=2
level 0
region
node A 0,0
node B 0,400
road 1 A B 0,800 name=main speed=6 class=4 )" +
                                  c.sign + R"(
road 9 B 60,800 name=ramp sign=main,0,0
)");
        const RouteJob_t job = Trip_t({At(0, 186), At(30, 600)}).Calculate(family.ProductId());
        const std::vector<std::string> points = PointsOf(*job.route);
        ASSERT_EQ(5, points.size());
        // The third of the five points is the fork, where the sign's text replaces the plain
        // direction.
        EXPECT_EQ(c.text, points[2]);
    }
}

}  // namespace
}  // namespace art::testing
