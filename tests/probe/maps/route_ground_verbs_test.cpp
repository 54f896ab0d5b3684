// What the route search stands on, seen through `probe`.
#include <gmock/gmock.h>

#include <algorithm>

#include "UNT/core/testing.h"
#include "support/map_writer/map_writer.h"
#include "support/probe.h"
#include "support/test_folder.h"

namespace {

// A fixture for commands that need no map tiles: a table of commands and expected lines goes
// through `Expect`, and the few files that are needed come from `Saved`.
class RouteVerbs : public TestFolder_t {
protected:
    struct Case_t {
        std::string command, answer;
    };

    // Each answer is a line, and may be cut short where it is an error.
    static void Expect(const std::vector<Case_t>& cases) {
        // All commands go to the probe in one call, and the answers are matched by position. Each
        // command must therefore answer with exactly one line, or every later case would be
        // compared with the wrong answer.
        std::vector<std::string> commands;
        for (const Case_t& c : cases) {
            commands.push_back("route " + c.command);
        }
        std::istringstream answers(ProbeAnswers(commands));
        for (const Case_t& c : cases) {
            std::string line;
            std::getline(answers, line);
            // The probe separates fields with tabs; turning them into spaces lets the tables below
            // be written plainly.
            std::ranges::replace(line, '\t', ' ');
            // An answer that starts with `error` is cut to that word, so the cases do not depend
            // on the message behind it.
            EXPECT_EQ(c.answer, line.starts_with("error") ? "error" : line) << c.command;
        }
    }

    std::string Saved(const std::wstring& name, const std::string& bytes) const {
        Put(name, bytes);
        // The leading space lets a command take the path by plain appending, as in `"bound 47,11
        // 49,11" + costs`.
        return " " + Narrow(mFolder + name);
    }
};

// The `when` cases ask one rule on both sides of its limit: 09:30 still holds and 09:31 does not,
// so the last minute is included. In the estimates, `heur_speed=9` comes back as the last number
// of the answer.
TEST_F(RouteVerbs, TellDefaultsRulesSpeedsAndEstimates) {
    Expect({{"defaults car speeds", "speeds 22 58 111 156 201 259 299 357"},
            {"defaults walk:1:60 heur_speed", "heur_speed 13"},
            {"defaults within:900 max_distance", "max_distance 900"},
            {"defaults activity:5:2 surface_levels", "surface_levels 127 0 0 0"},
            {"defaults walk ped_flags", "ped_flags 1 1"},
            {"when 00830305 2026-04-15", "true"},
            {"when 00830305 2026-01-15", "false"},
            {"when 408d3e07891e 2026-04-15 09:30", "true"},
            {"when 408d3e07891e 2026-04-15 09:31", "false"},
            {"when 408d3e07 2026-04-15", "error"},
            {"speed 5 2 kph", "278 100 131"},
            {"speed 7 6 kph", "361 254 292"},
            {"speed 0 7 mph", "22 none 24"},
            {"estimate 48,11 48.1,11.1 2097152", "13465 1 26"},
            {"estimate 48,11 48.1,11.1 8388608", "13465 1 27"},
            {"estimate 48,11 48.1,11.1 1 toll_level=255", "13465 1 17"},
            {"estimate 48,11 48.1,11.1 1 heur_speed=9", "13465 1 9"},
            {"estimate 52,10 57.4,10 2097152 road_class_levels.3=255", "601149 1 11"},
            {"estimate 52,10 57.4,10 2097152 road_class_levels.4=255", "error"}});
}

TEST_F(RouteVerbs, ReadPartitionFiles) {
    std::string bytes = unt::testing::Hex(
        "4252454c4b4f20534944 1c000000 0400 00000000 00000000 0000 01 00000000 00000000000000 "
        "2a000000 3c000000 e4388e23 89888808 610bb620 c7711c07 02000000 02000000 12000000 46000000 "
        "00000000 07000000 04000000 03000000 40000000 00000000 0000 0000 594444440000 0064 "
        "0014f03f00");
    // Saved before the byte below is changed, since both files are made from the same buffer.
    const std::string costs = Saved(L"costs", bytes);
    // Clears the first byte of the second `02000000`; the otherwise equal file must then be
    // refused.
    bytes[66] = 0;
    const std::string noSide = Saved(L"side", bytes);
    // The four pairs are two for each index, first the one asked for with 1, then with 0. Index 0
    // with 1 gives `10 20`, index 1 with `false` gives `70 80`, and the zero in `30 0` reads back
    // as `none`. Index 2 has no pairs and is an error.
    const std::string radii = Saved(L"radii", map_writer::MakeFiles(R"(
        radii R 0,0 90000,90000 first=1
        partition 10 20  30 0  50 60  70 80)")
                                                  .at("R.SID"));
    Expect({{"bound 47,11 49,11" + costs, "1 0 1 105"},
            {"bound 49,11 47,11" + radii + costs + costs, "2 1 0 none"},
            {"bound 47,11 51,11" + costs, "none"},
            {"bound 47,11 49,11" + noSide, "error"},
            {"radii" + radii + " 1,1 0 1", "0 10 20 none none"},
            {"radii" + radii + " 1,1 0 0", "0 30 none none none"},
            {"radii" + radii + " 1,1 1 false", "0 70 80 none none"},
            {"radii" + radii + " 9,9 0 1", "none none none none none"},
            {"radii" + radii + " 1,1 2 1", "error"},
            {"radii" + costs + " 47,11 0 1", "error"}});
}

}  // namespace
