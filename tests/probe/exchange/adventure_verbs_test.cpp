// Adventures from outside: each run of `probe` is a start of the program.
#include <gmock/gmock.h>

#include "JNX/testing.h"
#include "UDB/database/database_file.h"
#include "UDB/database/testing.h"
#include "support/probe.h"
#include "support/test_folder.h"

namespace {

using namespace udb::testing;
using ::testing::MatchesRegex;

using AdventureVerbs = TestFolder_t;

TEST_F(AdventureVerbs, MakeEditAndPackOne) {
    // The commands name their files relative to the folder, and the probe process inherits it as
    // its working folder.
    std::filesystem::current_path(mFolder);
    udb::Database_t source;
    source.trk_insert(Trk(L"Walk"), TrackThrough({At(0, 0), At(0, 0.07), At(0, 0.1)}));
    udb::SaveDatabase(source, L"source");
    Put(L"Düne.jpg", jnx::testing::Jpeg(8, 8));

    // Five times ok: for the photo, the two titles, the undo and the pack.
    EXPECT_THAT(ProbeAnswers({"adventure propose source", "adventure make source Walk one",
                              "adventure edit one photo Dune 0.001,0.0702 Düne.jpg",
                              "adventure edit one title Old", "adventure edit one title New",
                              "adventure undo", "adventure pack one one.zip"}),
                MatchesRegex("0\tWalk\tDistance [^\n]*\n/[^\n]*/Adventures/one.adb/\n(ok\n){5}"));
    // A new process, so title and photo come from disk although no save was asked for. The length
    // of 11132 m is 0.1 degree along the equator. The waypoint lies at 7792 m, which is the track
    // point at 0.07; the photo's own 0.0702 would give about 7815.
    EXPECT_THAT(
        ProbeAnswers({"adventure show one"}),
        MatchesRegex(
            "title\tOld\nmain\tWalk\nlength\t11132\nscore\t10\ncover\tDune\ntrack\tWalk\t3\t0\n"
            "waypoint\tDune\t14\t7792\t[^\n]*/one.adb/Photos/Düne.jpg\n"));
    ASSERT_EQ(
        0, system("unzip -qt one.zip >/dev/null && python3 -X utf8 -m zipfile -l one.zip >list"));
    EXPECT_THAT(Content(L"list"),
                MatchesRegex(".*Photos/Düne.jpg.*Segments/.*data.udb.*metadata.adv.*"));

    ProbeAnswers({"adventure edit one duplicate", "adventure edit one delete", "adventure save"});
    // Just the duplicate is left after the save, with a new ID of 36 characters and a 1 added to
    // the title.
    EXPECT_THAT(ProbeAnswers({"adventure show"}), MatchesRegex("[-0-9A-Fa-f]{36}\tOld1\n"));
}

}  // namespace
