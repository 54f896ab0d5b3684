// The records of the user's data, seen through probe.
#include <gmock/gmock.h>

#include "GDI/images/image.h"
#include "UDB/routes/route.h"
#include "UDB/testing.h"
#include "UDB/tracks/testing.h"
#include "UDB/vehicles/boat.h"
#include "UDB/waypoints/waypoint.h"
#include "support/probe.h"
#include "support/test_folder.h"

using namespace udb::testing;
using ::testing::EndsWith;
using ::testing::HasSubstr;
using ::testing::StartsWith;

namespace {

// 400 by 300 pixels, with a note that it is to be turned a quarter to the right.
std::string JpegOnItsSide() {
    bin::stringstream jpeg;
    gdi::CoreGraphicsImage_t(gdi::CGImage::Adopt({400, 300})).ImageToJpgStream(jpeg, false);
    // The note goes in after the first two bytes, the marker that starts a JPEG, and before the
    // other segments. The pixels themselves stay 400 by 300.
    return jpeg.str().insert(2, Bytes("ffe1 0022 'Exif' 00 49492a00 08000000 0100"
                                      "1201 0300 01000000 06000000 00000000"));
}

class RecordVerbs : public TestFolder_t {
protected:
    // "~/" stands for the test's folder.
    std::string Ask(std::string command) const {
        for (std::size_t at; (at = command.find("~/")) != command.npos;) {
            command.replace(at, 2, Narrow(mFolder));
        }
        // Each command gets a run of its own, so only files and settings carry over from one to
        // the next.
        return ProbeAnswers({command});
    }
};

}  // namespace

TEST_F(RecordVerbs, RewriteAWaypointInOtherVersions) {
    const std::string body = Written(udb::Waypoint_t());
    Put(L"w", HeaderBytes() + Bytes("'Film' 10000000") + body);
    EXPECT_EQ(Ask("data waypoint ~/w"),
              "Film\t16\t0.00000000,0.00000000\t141\t\\e\tnone\tnone\tnone\tnone\n");

    // Version 150 doesn't keep type 16, and the waypoint comes back with type 0. Version 160 keeps
    // it, also when read with "@".
    EXPECT_EQ(Ask("data rewrite waypoint ~/w ~/150 150"), "ok\n");
    EXPECT_THAT(Ask("data waypoint ~/150"), StartsWith("Film\t0\t"));
    EXPECT_EQ(Ask("data rewrite waypoint ~/w ~/160 160"), "ok\n");
    EXPECT_THAT(Ask("data waypoint @~/160"), StartsWith("Film\t16\t"));

    // One byte short is enough: the header and version are fine, and the check after reading finds
    // the fault.
    Put(L"cut", Content(L"w").substr(0, Content(L"w").size() - 1));
    // There is a header and no record, so the version error shows that the version is judged
    // before the record is read.
    Put(L"old", HeaderBytes({143}));
    EXPECT_THAT(Ask("data waypoint ~/cut"), StartsWith("error\tudb::BadStream_t"));
    EXPECT_THAT(Ask("data waypoint ~/missing"), StartsWith("error\tudb::BadStream_t"));
    EXPECT_THAT(Ask("data waypoint ~/old"), StartsWith("error\tdoc::InvalidVersionException_t"));
    EXPECT_THAT(Ask("data rewrite waypoint ~/w - 189"),
                StartsWith("error\tdoc::InvalidVersionException_t"));
}

TEST_F(RecordVerbs, RewriteTheSmallRecordsAsTheyWere) {
    const std::pair<std::string, std::string> records[] = {
        {"visit", Bytes("'OX1' 01000000 05000000 'fine' 00 00 00 01 00")},
        {"boat", Written(udb::Boat_t())},
        {"map", Bytes("01000000 02000000 'Atlas' 'North' '' 07000000 00000000")},
        {"volume", Bytes("'Card' 01")}};
    // Read and written in the same version, each record must give the same bytes, so no field is
    // lost or put in another place.
    for (const auto& [kind, bytes] : records) {
        Put(L"from", HeaderBytes() + bytes);
        EXPECT_EQ(Ask("data rewrite " + kind + " ~/from ~/to"), "ok\n");
        EXPECT_EQ(Content(L"to"), Content(L"from")) << kind;
    }
}

TEST_F(RecordVerbs, MakeAnUprightThumbnailAndSaveItOnce) {
    Put(L"photo.jpg", JpegOnItsSide());
    // The folder db doesn't exist yet, and writing makes it along with its side folders.
    EXPECT_EQ(Ask("data photo ~/photo.jpg ~/db/w"), "ok\n");
    // Turned upright, 400 by 300 becomes 300 by 400, which is scaled to 96 by 128. If the note
    // were ignored, the size would be 128x96.
    EXPECT_THAT(Ask("data waypoint ~/db/w"),
                AllOf(StartsWith("Photo\t14\t"), EndsWith("\t96x128\n")));

    const auto names = Names(L"db/Thumbnails");
    ASSERT_EQ(names.size(), 1u);
    const std::wstring file = L"db/Thumbnails/" + plat::ReadableWide(names[0]);
    EXPECT_THAT(Content(file), StartsWith("\x89PNG"));

    // An old time is set by hand, so that any new writing of the thumbnail would show in it. After
    // the rewrite the time is still 1000 and no second file has appeared.
    plat::fs::SetModified(Narrow(mFolder + file), 1000);
    EXPECT_EQ(Ask("data rewrite waypoint ~/db/w ~/db/w"), "ok\n");
    plat::fs::Status status;
    plat::fs::GetStatus(Narrow(mFolder + file), status);
    EXPECT_EQ(status.modified, 1000);
    EXPECT_EQ(Names(L"db/Thumbnails"), names);
}

TEST_F(RecordVerbs, CarryLogsFromFolderToFolderAndIntoMemory) {
    udb::GeocacheData_t cache;
    cache.difficulty = 3.4f;
    cache.AddLog({});
    cache.AddLog({});
    udb::Waypoint_t waypoint;
    waypoint.GeocacheData(cache);
    Put(L"inline", HeaderBytes() + Bytes("'OX1' 11000000") + Written(waypoint));

    // Read with "@", the logs come from the document itself. Writing to a path puts them into a
    // side folder.
    EXPECT_EQ(Ask("data rewrite waypoint @~/inline ~/a/w"), "ok\n");
    EXPECT_EQ(Ask("data rewrite waypoint ~/a/w ~/b/w"), "ok\n");
    // With folder a gone, the two logs can be found only if the second rewrite carried them into
    // folder b.
    plat::fs::RemoveAll(Narrow(mFolder + L"a"));
    EXPECT_THAT(Ask("data waypoint ~/b/w"), EndsWith("\t2\tnone\n"));
    // Back in a document without a folder, the logs are inside it again, and the bytes equal those
    // at the start.
    EXPECT_EQ(Bytes(Ask("data rewrite waypoint ~/b/w -")), Content(L"inline"));
    // Version 145 has the difficulty as text in half steps, so 3.4 becomes 3.5.
    EXPECT_THAT(Bytes(Ask("data rewrite waypoint ~/b/w - 145")), HasSubstr(Bytes("'3.5' '0'")));
}

TEST_F(RecordVerbs, KeepACategoryNameUntilTheNextStart) {
    // The index counts from 0 and the standard names from 1: index 15 is the last of the 16 names,
    // right after "Category 15". Index 16 is therefore out of range.
    EXPECT_THAT(Ask("data categories 15 Fishing"), EndsWith("\tCategory 15\tFishing\n"));
    EXPECT_THAT(Ask("data categories"), EndsWith("\tFishing\n"));
    EXPECT_THAT(Ask("data categories 16 Diving"), StartsWith("error\tstd::out_of_range"));
}

TEST_F(RecordVerbs, PlanARoute) {
    udb::Route_t route;
    // The arrival set at C below wins over this start at 8:00, which is why no answer shows that
    // time.
    route.DefaultStartTime(glo::Time_t(8 * 3600));
    for (const wchar_t* name : {L"A", L"B", L"C"}) {
        route.push_back({{udb::Name_t(name), udb::WaypointType_t::User}, {}}, {}, false);
    }
    route.Via(1)->layover = glo::TimeSpan_t(1800);
    route.Via(2)->arrivalTime = glo::Time_t(12 * 3600);
    Put(L"r", HeaderBytes() + Bytes("'Trip' 00") + Written(route));
    EXPECT_EQ(Ask("data rewrite route ~/r ~/old 144"), "ok\n");
    // The times are worked out backwards from C at 12:00. The legs take no time here, so B is left
    // at 12:00 and, with a stop of 30 minutes, reached at 11:30, as is A.
    EXPECT_EQ(Ask("data route ~/old"),
              "Trip\t0\t3\t0.00\n"
              "A\t1970-01-01T11:30:00Z\t1970-01-01T11:30:00Z\t0\n"
              "B\t1970-01-01T11:30:00Z\t1970-01-01T12:00:00Z\t0\n"
              "C\t1970-01-01T12:00:00Z\t1970-01-01T12:00:00Z\t0\n");
}

TEST_F(RecordVerbs, MeasureAndEditATrack) {
    const auto put = [&](const wchar_t* name, const Points_t& points) {
        Put(name, HeaderBytes() + Bytes("'Run' 00000000") + Written(TrackOf(points)));
    };
    put(L"hour", {udb::Trackpoint_t({}, glo::Time_t(0)),
                  udb::Trackpoint_t(geo::Position_t::FromDegrees(0, 1), glo::Time_t(3600))});
    // One degree along the equator is 111319.49 metres, done in 3600 seconds.
    EXPECT_EQ(Ask("data track @~/hour"), "Run\t2\t1\t111319.49\t3600\t3600\tnone\tnone\n");
    // Tracks need a newer version than other records do: 154 is refused here, though a waypoint
    // can be written in 150.
    EXPECT_THAT(Ask("data rewrite track @~/hour - 154"),
                StartsWith("error\tdoc::InvalidVersionException_t"));

    // The end of a range isn't included, so erase:0:2 removes both points. Before reverse the
    // second segment starts at 0,90. Reversed, that segment comes first and the other one begins
    // at 0,45, so the mark moves to that point.
    EXPECT_EQ(Ask("data edit @~/hour ~/t erase:0:2 append:0,0 append:0,45 segment:0,90 "
                  "append:45,90 append:45,0 reverse"),
              "ok\n");
    EXPECT_EQ(
        Ask("data points ~/t"),
        "45.00000000,0.00000000\tnone\tnone\tfalse\n45.00000000,90.00000000\tnone\tnone\tfalse\n"
        "0.00000000,90.00000000\tnone\tnone\tfalse\n0.00000000,45.00000000\tnone\tnone\ttrue\n"
        "0.00000000,0.00000000\tnone\tnone\tfalse\n");

    Points_t points = RandomWalk(250);
    // A second segment starts inside the walk, so the rewrites and edits below must keep the mark
    // as well as the points.
    points[119].NewSegment = true;
    put(L"walk", points);
    EXPECT_EQ(Ask("data rewrite track @~/walk ~/a/t"), "ok\n");
    const std::string side = Narrow(mFolder) + "a/TrackSegments/" + Names(L"a/TrackSegments").at(0);
    // The time of the side file must stay the same when the track is rewritten in place, which
    // shows that its points aren't written again.
    const auto written = std::filesystem::last_write_time(side);
    EXPECT_EQ(Ask("data rewrite track ~/a/t ~/a/t"), "ok\n");
    EXPECT_TRUE(std::filesystem::last_write_time(side) == written);
    EXPECT_EQ(Ask("data points ~/a/t"), Ask("data points @~/walk"));

    EXPECT_EQ(Ask("data edit ~/a/t ~/a/t insert:100:1,1"), "ok\n");
    EXPECT_THAT(Ask("data track ~/a/t"), StartsWith("Run\t251\t2\t"));
    // These edits cancel the insert. Of the 251 points, number 100 is the added one and is
    // changed. Splice puts two points of ~/t before it, which makes 253, and erase takes out 100
    // to 102, leaving the 250 of the walk.
    EXPECT_EQ(Ask("data edit ~/a/t ~/b/t update:100:2,2 splice:100:0:2:~/t erase:100:103"), "ok\n");
    EXPECT_EQ(Ask("data points ~/b/t"), Ask("data points @~/walk"));
    // The limit counts for the whole track: two points are left, and both segments are still
    // there.
    EXPECT_EQ(Ask("data edit ~/b/t ~/b/t simplify:2"), "ok\n");
    EXPECT_THAT(Ask("data track ~/b/t"), StartsWith("Run\t2\t2\t"));
}
