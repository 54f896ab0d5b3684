// The records of the user's data, seen through probe.
#include <gmock/gmock.h>

#include "GDI/images/image.h"
#include "UDB/testing.h"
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
    // The segment goes in at offset 2, right behind the two-byte marker that opens a JPEG. Its
    // length 0022 is 34 and counts itself, so it has to change along with the bytes after it.
    return jpeg.str().insert(2, Bytes("ffe1 0022 'Exif' 00 49492a00 08000000 0100"
                                      "1201 0300 01000000 06000000 00000000"));
}

class RecordVerbs : public TestFolder_t {
protected:
    // "~/" stands for the test's folder.
    std::string Ask(std::string command) const {
        // Each pass replaces the first one left, so a command may hold several, also behind an @.
        // The folder brings its own slash at the end; it must not contain ~/ itself, or the loop
        // would not end.
        for (std::size_t at; (at = command.find("~/")) != command.npos;) {
            command.replace(at, 2, Narrow(mFolder));
        }
        return ProbeAnswers({command});
    }
};

}  // namespace

TEST_F(RecordVerbs, RewriteAWaypointInOtherVersions) {
    const std::string body = Written(udb::Waypoint_t());
    // 10000000 is 16 with the lowest byte first, and comes back as the second field of the answer.
    Put(L"w", HeaderBytes() + Bytes("'Film' 10000000") + body);
    EXPECT_EQ(Ask("data waypoint ~/w"),
              "Film\t16\t0.00000000,0.00000000\t141\t\\e\tnone\tnone\tnone\tnone\n");

    // Version 150 loses the 16 and gives 0, version 160 keeps it: the two lie on either side of a
    // change in the format.
    EXPECT_EQ(Ask("data rewrite waypoint ~/w ~/150 150"), "ok\n");
    EXPECT_THAT(Ask("data waypoint ~/150"), StartsWith("Film\t0\t"));
    EXPECT_EQ(Ask("data rewrite waypoint ~/w ~/160 160"), "ok\n");
    EXPECT_THAT(Ask("data waypoint @~/160"), StartsWith("Film\t16\t"));

    Put(L"cut", Content(L"w").substr(0, Content(L"w").size() - 1));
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
    for (const auto& [kind, bytes] : records) {
        Put(L"from", HeaderBytes() + bytes);
        EXPECT_EQ(Ask("data rewrite " + kind + " ~/from ~/to"), "ok\n");
        // The header is compared too, so a rewrite without a version has to write the one that
        // HeaderBytes() gives.
        EXPECT_EQ(Content(L"to"), Content(L"from")) << kind;
    }
}

TEST_F(RecordVerbs, MakeAnUprightThumbnailAndSaveItOnce) {
    Put(L"photo.jpg", JpegOnItsSide());
    EXPECT_EQ(Ask("data photo ~/photo.jpg ~/db/w"), "ok\n");
    // Turned, the 400 by 300 pixels are 300 by 400, which scales to 96x128, both 3 to 4. Without
    // the turn the thumbnail would be wider than high.
    EXPECT_THAT(Ask("data waypoint ~/db/w"),
                AllOf(StartsWith("Photo\t14\t"), EndsWith("\t96x128\n")));

    const auto names = Names(L"db/Thumbnails");
    ASSERT_EQ(names.size(), 1u);
    const std::wstring file = L"db/Thumbnails/" + plat::ReadableWide(names[0]);
    EXPECT_THAT(Content(file), StartsWith("\x89PNG"));

    // Writing the thumbnail again would set the present time, so a time still at 1000 tells that
    // the rewrite left the file alone.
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

    EXPECT_EQ(Ask("data rewrite waypoint @~/inline ~/a/w"), "ok\n");
    EXPECT_EQ(Ask("data rewrite waypoint ~/a/w ~/b/w"), "ok\n");
    // With the first folder gone, the two logs can only come from what the second rewrite carried
    // into b.
    plat::fs::RemoveAll(Narrow(mFolder + L"a"));
    EXPECT_THAT(Ask("data waypoint ~/b/w"), EndsWith("\t2\tnone\n"));
    // A - as the target puts the record into the answer in hexadecimal, and the logs are inside it
    // again as at the start.
    EXPECT_EQ(Bytes(Ask("data rewrite waypoint ~/b/w -")), Content(L"inline"));
    EXPECT_THAT(Bytes(Ask("data rewrite waypoint ~/b/w - 145")), HasSubstr(Bytes("'3.5' '0'")));
}

TEST_F(RecordVerbs, KeepACategoryNameUntilTheNextStart) {
    EXPECT_THAT(Ask("data categories 15 Fishing"), EndsWith("\tCategory 15\tFishing\n"));
    // Gives no name and relies on the command before. Fishing ends the list, so 15 is the last
    // category and 16 is out of range.
    EXPECT_THAT(Ask("data categories"), EndsWith("\tFishing\n"));
    EXPECT_THAT(Ask("data categories 16 Diving"), StartsWith("error\tstd::out_of_range"));
}
