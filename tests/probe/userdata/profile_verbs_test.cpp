// The profiles from outside: each run of `probe` is a start of the program.
#include <gmock/gmock.h>

#include "support/probe.h"

namespace {

using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;

class ProfileVerbs : public testing::Test {
protected:
    // Everything in the folder that XDG_CONFIG_HOME names is deleted, so it must be set, and to a
    // folder for tests. Each test then begins with the built-in profiles, while the runs within
    // one test share their settings.
    void SetUp() override { std::filesystem::remove_all(getenv("XDG_CONFIG_HOME")); }

    // Gives the answers, and keeps what the user was asked.
    std::string Run(const std::vector<std::string>& commands) {
        testing::internal::CaptureStderr();
        const std::string answers = ProbeAnswers(commands);
        mAsked = testing::internal::GetCapturedStderr();
        return answers;
    }

    std::string mAsked;
};

TEST_F(ProfileVerbs, KeepTheUsersOwnProfile) {
    const std::string list = Run({"profile list"});
    EXPECT_THAT(list, EndsWith("\n14\t14\tOff Roading\tOff Roading\tfalse\tfalse\n"));
    // The last two columns are hidden and current, so at a first start no profile is hidden and
    // none is current yet.
    EXPECT_THAT(list, Not(HasSubstr("true")));

    EXPECT_EQ("added\t1000\nLake\nLake 1\ncurrent\n",
              Run({"profile change create Dog dog 3", "profile areas 1000 add Lake 48,12,47,11",
                   "profile areas 1000 add Lake 48,12,47,11", "profile change current 1000"}));
    EXPECT_THAT(Run({"profile areas 1000"}),
                testing::MatchesRegex("Lake\t[^\n]*\nLake 1\t[^\n]*\n"));
    // Removing the current profile first makes another one current, here profile 1, and only then
    // is the removal heard.
    EXPECT_EQ("current\nremoved\t1000\n", Run({"profile change remove 1000"}));
    EXPECT_THAT(Run({"profile list"}),
                testing::AllOf(HasSubstr("1\tAutomotive\tAutomotive\tfalse\ttrue\n"),
                               Not(HasSubstr("Dog"))));
}

TEST_F(ProfileVerbs, BringOlderSettingsUpToDate) {
    // Vehicle type 10 isn't the one profile 4 comes with. Split moves it into the new profile 1000
    // and gives profile 4 its own type 5 back.
    Run({"profile set 4 VehicleType 10", "profile set 8 AvoidClimbingPaths true"});
    EXPECT_EQ("added\t1000\nmigrated\t4\t1000\n5\n",
              Run({"profile change split", "profile get 4 VehicleType"}));
    EXPECT_THAT(Run({"profile list"}), HasSubstr("1000\t2\tCustom Motorcycling\tMotorcycling\t"));
    EXPECT_EQ("ok\ntrue\nok\nfalse\n",
              Run({"profile change upgrade 4.4.0.0", "profile get 8 AvoidClimbingPaths",
                   "profile change upgrade 4.3.9.9", "profile get 8 AvoidClimbingPaths"}));
}

TEST_F(ProfileVerbs, MoveRoutesToProfilesThatCalculateAsTheyAsk) {
    // Both 4:1 routes share the one new profile 1000. 0:0 goes to profile 1, 4:0 already fits, and
    // the unknown 77 stays as it is.
    EXPECT_EQ("1000\t1\t1000\t4\t77\n", Run({"profile routes 4:1 0:0 4:1 4:0 77:1"}));
    EXPECT_THAT(mAsked,
                testing::ContainsRegex(
                    "Several routes .* Bicycling .* shortest distance.*Bicycling - Shortest"));
    EXPECT_THAT(Run({"profile list"}),
                EndsWith("1000\t4\tBicycling - Shortest\tBicycling\tfalse\ttrue\n"));

    // The profile made in the run before fits, so nothing is added and the user isn't asked.
    EXPECT_EQ("1000\n", Run({"profile routes 4:1"}));
    EXPECT_EQ("", mAsked);
    EXPECT_EQ("1001\t1002\n", Run({"profile routes 2:2 1:1"}));
    EXPECT_THAT(mAsked, HasSubstr("2 new activity profiles"));

    EXPECT_EQ("3\n", Run({"profile routes 3:0"}));  // on foot there is no choice
    EXPECT_EQ("", mAsked);
}

}  // namespace
