// The restrictions of roads, seen through `probe`.
#include <gmock/gmock.h>

#include "support/map_writer/map_writer.h"
#include "support/probe.h"
#include "support/test_folder.h"

namespace {

using RuleVerbs = TestFolder_t;

// Asks for the rules at one node for several vehicles, then at a node that does not exist. The
// columns before the true/false field stay the same between the answers; what changes is that
// field and whether the row of rule 28 appears.
TEST_F(RuleVerbs, ListEveryLevelAndWhatApplies) {
    map_writer::Ids_t ids;
    map_writer::WriteFiles(R"(
        tile T format=2 container
        level 0
        node A 0,0
        node B 100,0
        node C 100,100 new-block
        road 6 A B
        road 6 B C
        rule 5 A B C
        rule 17 B C limit=0,400
        rule 28 block=B subtype=16 exempt=1
        rule 19 subtype=0x7e0 speed=80 if=1:7)",
                           Narrow(mFolder), &ids);
    const auto id = [&](const char* node) { return std::to_string(ids["T"].nodes[node]); };
    const std::string rules = "road rules " + Narrow(mFolder + L"T") + " ";
    // Both rules that name nodes end in B and C, so this tail closes the ban row as well as the
    // row of rule 17.
    const std::string bc = "\t" + id("B") + "\t" + id("C") + "\n";
    const std::string ban = "0\t5\t0\ttrue\t" + id("A") + bc;

    // A height of 401 lies above the limit=0,400 of rule 17, so its row says true. The next query
    // uses exactly 400 and expects false, which makes the limit inclusive.
    EXPECT_EQ(ban + "0\t17\t256\ttrue" + bc + "1\t28\t16\ttrue\n2\t19\t2032\ttrue\n",
              ProbeAnswers(
                  {rules + id("B") + " has_dimensions=1 height_cm=401 vehicle_type=6 weight=8"}));
    EXPECT_EQ(ban + "0\t17\t256\tfalse" + bc + "1\t28\t16\tfalse\n2\t19\t2032\tfalse\n",
              ProbeAnswers({rules + id("B") + " has_dimensions=1 height_cm=400"}));
    // C starts a new block while rule 28 names block=B, so that row is absent here.
    EXPECT_EQ(ban + "0\t17\t256\tfalse" + bc + "2\t19\t2032\tfalse\n",
              ProbeAnswers({rules + id("C")}));
    EXPECT_THAT(ProbeAnswers({rules + "99999"}), testing::StartsWith("error"));
}

}  // namespace
