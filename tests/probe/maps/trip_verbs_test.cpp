// Trips on foot and by public transport, seen through `probe`.
#include <algorithm>

#include "support/map_writer/map_writer.h"
#include "support/probe.h"
#include "support/test_folder.h"
#include "support/transit_towns.h"

namespace {

// Plans trips through made-up towns and compares the printed lines: a ride, a walk, a change
// between stops, and the effect of timetables and options. The helper writes the town's files into
// the test folder and then asks for a route from the town's start to its goal, so a test can ask
// about several towns in turn. The options string begins with the departure, which the verb
// requires, and may go on with an arrival and settings.
class TripVerbs : public TestFolder_t {
protected:
    // The answer has blanks between its fields.
    std::string Ask(const TransitTown_t& town, const std::string& options) const {
        map_writer::WriteFiles(town.recipe, Narrow(mFolder));
        std::string answer =
            ProbeAnswers({"transit route " + Narrow(mFolder) + " " +
                          RecipePos(town.start.east, town.start.north) + " " +
                          RecipePos(town.goal.east, town.goal.north) + " " + options});
        std::ranges::replace(answer, '\t', ' ');
        return answer;
    }
};

// The time at a boarding stop includes the wait: 240 seconds of getting in and 420 of riding make
// the 660. At the next stop, 120 seconds of getting out and 17 on foot make 137.
TEST_F(TripVerbs, TellWhatToDoAtEachPlace) {
    // Getting in takes 4 minutes, and out 2.
    EXPECT_EQ(
        "total 1202 248 0 2026-12-28T08:20:00Z\n"
        "access 1 2 31 1 17 0 24 none\n"
        "stop 1 4 31 4 660 240 0 2026-12-28T08:10:00Z\n"
        "stop 2 5 31 1 137 0 24 none\n"
        "access 2 3 31 1 65 0 88 2026-12-28T08:18:00Z\n",
        Ask(TwoStations(), "2026-12-28T08:00:00Z"));

    std::string excluded;
    // The weight of 255 keeps modes 2 to 10 out of the trip, which leaves mode 1, the one shown on
    // the walking lines above.
    for (int mode = 2; mode <= 10; ++mode) {
        excluded += " mode_weight." + std::to_string(mode) + "=255";
    }
    const TransitTown_t street = SixTilesInARow();
    const std::string onFoot = Ask(street, "2026-12-28T08:00:00Z" + excluded);
    int seconds = 0, metres = 0;
    ASSERT_EQ(2,
              std::sscanf(onFoot.c_str(), "total %d %d 0 2026-12-28T09:19:00Z", &seconds, &metres));
    // The distance may be off by one percent of the street, and the time has to fit a pace of 1.34
    // metres a second within 10 seconds. The 79 minutes from 08:00 to 09:19 are about 6350 metres
    // at that pace.
    EXPECT_NEAR(street.metres, metres, street.metres / 100);
    EXPECT_NEAR(metres / 1.34, seconds, 10);
}

// Two lines, whose nearest stops M and N lie 300 m apart.
TEST_F(TripVerbs, ChangeToAnotherStopOnFoot) {
    const TransitTown_t town{R"(
        tile 1 id=1 format=2
        road 6 label="LONG STREET" -200,0 60,0 4000,0 4300,0
        road 6 60,0 60,-100
        road 6 4000,0 4000,-100
        stop WEST 0,15
        stop M 2000,600
        stop N 2126,600
        stop EAST 4100,15
        entrance WEST 0,5
        entrance EAST 4100,5
        transit CITY.MMR
        service ONE type=3
        strand ONE WEST M minutes=4 from=05:00 every=10 until=24:00
        service TWO type=3
        strand TWO N EAST minutes=4 from=05:00 every=10 until=24:00
        walk M N metres=300
        )",
                             {-42, 0},
                             {4142, 0}};
    // The walk from M to N takes 300 / 1.34, or 223 seconds, and adds its 300 metres to the total
    // on foot. The second ride has only 120 seconds of wait, so its leg is 120 + 240 = 360.
    EXPECT_EQ(
        "total 1605 548 1 2026-12-28T08:26:00Z\n"
        "access 1 2 31 1 17 0 24 none\n"
        "stop 1 4 31 4 480 240 0 2026-12-28T08:10:00Z\n"
        "stop 2 5 31 1 223 0 300 none\n"
        "stop 3 4 31 4 360 120 0 2026-12-28T08:20:00Z\n"
        "stop 4 5 31 1 137 0 24 none\n"
        "access 2 3 31 1 65 0 88 2026-12-28T08:24:00Z\n",
        Ask(town, "2026-12-28T08:00:00Z"));
}

TEST_F(TripVerbs, HeedTimetablesAndOptions) {
    TransitTown_t nowhere = TwoStations();
    nowhere.goal = nowhere.start;
    // The second text starts with a blank, so that it can be joined to the first as a further
    // word.
    const std::string cAtEight = "2026-12-28T08:00:00Z", cUntilTen = " 2026-12-28T10:00:00Z";
    // The first case waits across midnight: 1200 seconds until 00:10 on the next day and 420 of
    // riding make 1620. In the second, the limit of 10:00 moves the ride from 08:10 to 09:40, with
    // no wait left.
    const struct {
        const char* what;
        TransitTown_t town;
        std::string options, part;
    } cases[] = {
        {"reaching the platform at 23:50", TwoStations("at=00:10"), "2026-12-28T23:44:00Z",
         "stop 1 4 31 4 1620 1200 0 2026-12-29T00:10:00Z\n"},
        {"arriving by a time", TwoStations(), cAtEight + cUntilTen,
         "stop 1 4 31 4 420 0 0 2026-12-28T09:40:00Z\n"},
        {"without the rides to a stop",
         TwoStations("from=05:00 every=10 until=24:00", "header=150"), cAtEight + cUntilTen,
         "none\n"},
        {"to where it begins", nowhere, cAtEight, "error mpl::MdbException_t Error code: 1\\n\n"},
        {"in no memory", TwoStations(), cAtEight + " memory=1000",
         "error mpl::MdbException_t Error code: 2\\n\n"},
        {"with a member that is not there", TwoStations(), cAtEight + " speed=1", "error usage"},
    };
    // Only the telling part of an answer is compared; the whole of it is printed when the part is
    // missing.
    for (const auto& c : cases) {
        const std::string answer = Ask(c.town, c.options);
        EXPECT_NE(answer.npos, answer.find(c.part)) << c.what << ":\n" << answer;
    }
}

}  // namespace
