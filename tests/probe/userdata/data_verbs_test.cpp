// The user's database, seen through probe.
#include <gmock/gmock.h>

#include "support/probe.h"
#include "support/test_folder.h"

using ::testing::EndsWith;
using ::testing::HasSubstr;

namespace {

class DataVerbs : public TestFolder_t {
protected:
    // The commands follow those that put Camp and Lake into the route Trip. "~/" stands for the
    // test's folder.
    std::string AskAboutTrip(std::vector<std::string> commands) const {
        // The setup goes in front, so every answer begins with the answers to these three
        // commands. That is why the tests match only the end or a part of it.
        commands.insert(commands.begin(), {"data do insert Camp 45,0", "data do insert Lake 45,45",
                                           "data do route Trip Camp Lake"});
        for (std::string& command : commands) {
            // A command may name several files, so the search starts over after each replacement.
            // It would not end if the folder's path held "~/" itself. The path ends in a slash, so
            // "~/a" becomes the file a inside the folder.
            for (std::size_t at; (at = command.find("~/")) != command.npos;) {
                command.replace(at, 2, Narrow(mFolder));
            }
        }
        return ProbeAnswers(commands);
    }

    // The columns after the name are type, position and symbol. Type 0 and symbol 141 are what a
    // plain insert gives, so a change in either shows that a record was replaced.
    const std::string mCamp = "waypoint\tCamp\t0\t45.00000000,0.00000000\t141\n";
    const std::string mLake = "waypoint\tLake\t0\t45.00000000,45.00000000\t141\n";
    const std::string mVolume = "volume\t\\e\n";
};

}  // namespace

TEST_F(DataVerbs, TellWhatObserversHear) {
    // CAMP is refused because names clash whatever their case, and the refused insert leaves
    // nothing to undo: the first undo erases Camp and the second finds nothing. Forget drops the
    // insert that redo brought back, so the last undo answers none too.
    EXPECT_EQ(ProbeAnswers({"data open", "data do insert Camp 47,8", "data do insert CAMP 1,1",
                            "data do undo", "data do undo", "data do redo", "data do forget",
                            "data do undo"}),
              "ok\n"
              "start_transaction\twpt_insert\ttransaction_complete\n"
              "error\tudb::KeyExists_t\tWaypoint: CAMP already exists.\n"
              "start_transaction\twpt_erase\ttransaction_complete\n"
              "none\n"
              "start_transaction\twpt_insert\ttransaction_complete\n"
              "none\nnone\n");
}

TEST_F(DataVerbs, AnErasedWaypointStaysInItsRouteAsACopy) {
    // The route still needs the point, so it gets a copy at the same position under the free name
    // Camp1, with type 8 and symbol 18.
    EXPECT_THAT(AskAboutTrip({"data do erase waypoint Camp", "data list"}),
                EndsWith("complete\nwaypoint\tCamp1\t8\t45.00000000,0.00000000\t18\n" + mLake +
                         "route\tTrip\tCamp1\tLake\n" + mVolume));
    // One undo brings back the waypoint and the route's link to it, and the copy is gone.
    EXPECT_THAT(AskAboutTrip({"data do erase waypoint Camp", "data do undo", "data list"}),
                EndsWith("complete\n" + mCamp + mLake + "route\tTrip\tCamp\tLake\n" + mVolume));
}

TEST_F(DataVerbs, EditListAndExtractRoutes) {
    // The second route is named after its ends, so renaming Camp to Tent renames it as well, while
    // Trip keeps the name it was given. Reorder leaves both ends in place and puts Hut before
    // Lake.
    EXPECT_THAT(AskAboutTrip({"data do insert Hut 45,1", "data do route '' Camp Lake Hut Camp",
                              "data do active 'camp to camp'", "data do reorder 'Camp to Camp'",
                              "data do rename waypoint camp Tent", "data do rename route Trip Way",
                              "data list"}),
                EndsWith("route\tTent to Tent\tTent\tHut\tLake\tTent\n"
                         "route\tWay\tTent\tLake\n"
                         "active\tTent to Tent\tfalse\n" +
                         mVolume));
    // Only Camp lies in the box. Trip is listed with all its points because it touches the box,
    // but Lake has no line of its own.
    EXPECT_THAT(AskAboutTrip({"data list 46,1,44,-1"}),
                EndsWith("complete\n" + mCamp + "route\tTrip\tCamp\tLake\n"));
    EXPECT_THAT(AskAboutTrip({"data extract route trip ~/r", "data route ~/r"}),
                HasSubstr("complete\nok\nTrip\t"));
}

TEST_F(DataVerbs, SaveOpenAndRewriteADatabase) {
    // The plain open empties the database, so the list at the end can come only from ~/b, the copy
    // in version 160. The failed open between them doesn't stop the later commands.
    EXPECT_THAT(AskAboutTrip({"data save ~/a", "data rewrite database ~/a ~/b 160", "data open",
                              "data open ~/none", "data open ~/b", "data list"}),
                EndsWith("ok\nok\nok\nerror\tudb::BadStream_t\tNo such file or directory\\nPath: " +
                         Narrow(mFolder) + "none\\n\nok\n" + mCamp + mLake +
                         "route\tTrip\tCamp\tLake\n" + mVolume));
    EXPECT_THAT(AskAboutTrip({"data open", "data save ~/a", "data rewrite database ~/a -"}),
                EndsWith("020000005600010800000045"
                         "00000000000000000a00000058456e644f6646696c6500\n"));
}

TEST_F(DataVerbs, MergeCopyDuplicateAndEraseMany) {
    // The file's Camp lies elsewhere than the new one, so merge adds it as Camp1 and the route
    // from the file follows it. The copy below goes into an empty database and keeps all names.
    EXPECT_THAT(AskAboutTrip({"data save ~/a", "data open", "data do insert Camp 0,0",
                              "data do merge ~/a", "data list"}),
                EndsWith("route\tTrip\tCamp1\tLake\n" + mVolume));
    EXPECT_THAT(AskAboutTrip({"data save ~/a", "data open", "data do copy ~/a", "data list"}),
                EndsWith(mCamp + mLake + "route\tTrip\tCamp\tLake\n" + mVolume));
    // Duplicate makes Lake1 and "Trip 1", and bulk erases the old Trip and the new Lake. Bulk
    // starts two transactions but completes one, and the other completes with gather.
    EXPECT_THAT(
        AskAboutTrip({"data do duplicate waypoint:Lake route:Trip",
                      "data do bulk route:trip waypoint:Lake1", "data do gather", "data list"}),
        EndsWith("start_transaction\tstart_transaction\tbulk_erase\ttransaction_complete\n"
                 "transaction_complete\n" +
                 mCamp + mLake + "route\tTrip 1\tCamp\tLake\n" + mVolume));
}
