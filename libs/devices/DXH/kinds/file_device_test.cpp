// Waypoints, routes and tracks to and from volumes, plain ones and those that describe themselves.
#include "DXH/kinds/file_device.h"

#include <filesystem>
#include <fstream>
#include <functional>
#include <regex>

#include "DSK/error.h"
#include "DXH/description/identifiers.h"
#include "DXH/exception.h"
#include "DXH/files/adm_image.h"
#include "DXH/files/gpx_file.h"
#include "DXH/kinds/testing.h"
#include "FITEX/writer.h"
#include "LBF/database.h"
#include "WIN/files/folders.h"

using namespace udb::testing;

namespace {

using dxh::testing::CancelAt_t;
using dxh::testing::Card_t;
using dxh::testing::Replaced;
using dxh::testing::Unit_t;

// These paths start at the root of the volume, as the calls on mFiles take them. Put, Names and
// Content want "volume/" in front, which OnVolume adds.
constexpr wchar_t cAdm[] = L"Brelko/userdata/userdata.adm";
constexpr wchar_t cGpx[] = L"Brelko/GPX/userdata.gpx";
constexpr wchar_t cSentAdm[] = L"Brelko/Sent/Data.adm";
constexpr wchar_t cSentGpx[] = L"Brelko/Sent/Data.gpx";
// The Own files are the ones a Unit declares as its output, the Sent files the ones it declares as
// input. Separate folders let a test tell from the path which entry of the description was used.
constexpr wchar_t cOwnAdm[] = L"Brelko/Own/Current.adm";
constexpr wchar_t cOwnGpx[] = L"Brelko/Own/Current.gpx";

const dxh::XferTypes_t cAll{true};
// Going by the tests below, the second flag asks for waypoints and the fourth for routes. Both are
// off here, so a send must not even create a file.
const dxh::XferTypes_t cNone{true, false, true, false, false};  // none that travels here
// Names as Held joins them: waypoints, routes and tracks with a slash between the kinds, and the
// names of a kind in sorted order rather than in order of insertion.
const std::string cEverything = "Alone,End,Start/Trip/Walk";

// Builds the text of one GPSData entry for a device description. The direction is seen from the
// unit, so InputToUnit marks a file that the host writes. Several results can be concatenated, and
// their order is the order of the entries.
std::string Format(const std::wstring& format, const char* folder, const char* name,
                   const char* extension, const char* direction) {
    return dxh::testing::DataType("GPSData", plat::ReadableUtf8(format), folder, name, extension,
                                  direction);
}

const std::string cAdmTo = Format(dxh::gcADM, "Brelko/Sent", "Data", "adm", "InputToUnit");
const std::string cGpxTo = Format(dxh::gcGPX, "Brelko/Sent", "Data", "gpx", "InputToUnit");
const std::string cAdmFrom = Format(dxh::gcADM, "Brelko/Own", "Current", "adm", "OutputFromUnit");
const std::string cGpxFrom = Format(dxh::gcGPX, "Brelko/Own", "Current", "gpx", "OutputFromUnit");

class FileDevice : public dxh::testing::VolumeFixture_t {
protected:
    // Trip runs through Start and End, while Alone belongs to no route. A transfer of routes alone
    // therefore has to bring Start and End but not Alone, and replaced waypoints can only vanish
    // where no remaining route needs them.
    FileDevice() {
        AddWaypoint(L"Alone", At(1, 1));
        AddWaypoint(L"Start", At(2, 2));
        AddWaypoint(L"End", At(3, 3));
        AddRoute(L"Trip", {L"Start", L"End"});
        mDb.trk_insert(Trk(L"Walk"), TrackThrough({At(4, 4), At(5, 5)}));
    }

    Card_t Card() { return Card_t(mFiles); }
    // The description has to be on the volume before Unit_t is built over it. Another call
    // overwrites the same file, so a later Unit replaces the description an earlier one was made
    // with.
    Unit_t Unit(const std::string& dataTypes) {
        Put(L"volume/Brelko/BrelkoDevice.xml", dxh::testing::DescriptionFile(dataTypes));
        return Unit_t(mFiles);
    }

    // An empty database gives "//", and one that holds a route with its two ends gives
    // "End,Start/Trip/".
    static std::string Held(const udb::Database_t& database) {
        return NamesIn(database.Waypoints()) + "/" + NamesIn(database.Routes()) + "/" +
               NamesIn(database.Tracks());
    }
    // Reads into a new database on each call, so the result shows what the device gave and nothing
    // left from an earlier receive. It asks for all kinds, hence a name that is absent was not in
    // the file.
    std::string Received(const dxh::Device_t& device) {
        udb::Database_t database;
        device.ReceiveDatabase(database, cAll, mContext);
        return Held(database);
    }
    std::string OnVolume(const std::wstring& path) const { return Content(L"volume/" + path); }

    // A file with one waypoint, whose date of change is so many seconds after 1970.
    void PutData(const std::wstring& path, const std::wstring& name, int seconds,
                 const std::wstring& description = {}) {
        udb::Database_t database;
        database.wpt_insert(Wpt(name), {{}, description, {}, {}, udb::Symbol_t::BlueFlag});
        const std::wstring whole = mFiles->AbsolutePath(path);
        mFiles->CreateDirectory(path);
        // The ending of the path alone picks the format: whatever does not end in gpx is written
        // as an ADM image.
        if (path.ends_with(L"gpx")) {
            dxh::WriteGpxFile(database, cAll, gpxex::WriteExtensionMode_t::Both, whole);
        } else {
            dxh::WriteAdmFile(mBox, mCancel, database, cAll, {}, {}, whole);
        }
        // The date comes last, because writing the file would set it to the present again.
        mFiles->ModificationDate(path, glo::Time_t(seconds));
    }
};

}  // namespace

TEST_F(FileDevice, APlainVolumeGetsBothFilesAndGivesBackEither) {
    // A file of no interest that makes the volume's folder exist, so that the card has a place to
    // work on.
    Put(L"volume/.keep");
    const Card_t card = Card();
    card.SendDatabase(mDb, cAll, mContext);
    EXPECT_EQ(mProgress.Phase(), thr::TransferPhase_t::End);
    EXPECT_EQ(Held(mDb), cEverything);
    // Each pass takes away one of the two files, so the other has to supply everything by itself.
    // The removed file is then put back, which leaves the second pass with the format that the
    // first one did without.
    for (const std::wstring removed : {cAdm, cGpx}) {
        const std::string kept = OnVolume(removed);
        mFiles->RemoveFile(removed);
        EXPECT_EQ(Received(card), cEverything);
        Put(L"volume/" + removed, kept);
    }
    EXPECT_EQ(mBox.text, L"");
}

TEST_F(FileDevice, WhatIsNotAskedForDoesNotTravel) {
    Put(L"volume/.keep");
    const Card_t card = Card();
    const Unit_t unit = Unit(cGpxTo + cGpxFrom);
    for (const dxh::Device_t* device : std::initializer_list<const dxh::Device_t*>{&card, &unit}) {
        device->SendDatabase(mDb, cNone, mContext);
        device->ReceiveDatabase(mDb, cNone, mContext);
    }
    // Only the description put there by Unit remains: neither file nor folder was made. The phase
    // below is still Start, so a transfer of nothing doesn't report an end either.
    EXPECT_EQ(Names(L"volume/Brelko/"), std::vector<std::string>{"BrelkoDevice.xml"});
    EXPECT_EQ(mProgress.Phase(), thr::TransferPhase_t::Start);

    // Routes only. Start and End travel along because Trip needs them, whereas Alone and Walk stay
    // behind. Received asks for all kinds, so the gap comes from the sending side.
    card.SendDatabase(mDb, {false, false, false, true, false}, mContext);
    EXPECT_EQ(Received(card), "End,Start/Trip/");
}

// Both devices go through the same steps and differ in one of them: with the image from second
// 2000 and the GPX file from second 1000, the card gives the image and the unit still gives the
// GPX file.
TEST_F(FileDevice, ACardGivesTheNewerFileAndAUnitItsGpxFile) {
    Put(L"volume/.keep");
    const Card_t card = Card();
    const Unit_t unit = Unit(cGpxFrom + cAdmFrom);
    const struct {
        const dxh::Device_t& device;
        std::wstring adm;
        std::wstring gpx;
        const char* withNewerAdm;
    } kinds[] = {{card, cAdm, cGpx, "Image//"}, {unit, cOwnAdm, cOwnGpx, "Gpx//"}};
    for (const auto& kind : kinds) {
        // Neither file exists yet, which counts as an empty result and not as an error.
        EXPECT_EQ(Received(kind.device), "//");
        PutData(kind.adm, L"Image", 2000);
        EXPECT_EQ(Received(kind.device), "Image//");
        PutData(kind.gpx, L"Gpx", 1000);
        EXPECT_EQ(Received(kind.device), kind.withNewerAdm);
        // Now both files date from second 2000. On a tie the GPX file wins for the card as well.
        PutData(kind.gpx, L"Gpx", 2000);
        EXPECT_EQ(Received(kind.device), "Gpx//");
        mFiles->RemoveFile(kind.adm);
        EXPECT_EQ(Received(kind.device), "Gpx//");
    }
}

TEST_F(FileDevice, ADescriptionDecidesTheFormat) {
    // The folder leads out of the volume, so this entry can't be used. In the last case below the
    // send passes over it and takes the ADM entry that follows.
    const std::string noPlace = Format(dxh::gcGPX, "../Sent", "Data", "gpx", "InputToUnit");
    const struct {
        std::string formats;
        // In the first case the ADM entry stands first and GPX is still chosen, so the order of
        // the entries doesn't decide between two usable formats.
        const char* sent;
    } cases[] = {{cAdmTo + cGpxTo, "Data.gpx"},
                 {cGpxTo, "Data.gpx"},
                 {cAdmTo, "Data.adm"},
                 {noPlace + cAdmTo, "Data.adm"}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.formats);
        Unit(c.formats).SendDatabase(mDb, cAll, mContext);
        EXPECT_EQ(Names(L"volume/Brelko/Sent/"), std::vector<std::string>{c.sent});
        // Takes the file away so that the next case finds only what it has sent itself.
        mFiles->RemoveFile(L"Brelko/Sent/" + plat::ReadableWide(c.sent));
    }
    // A description without any data type: sending and receiving by description must both fail,
    // with the same reason.
    const Unit_t other = Unit("");
    for (const auto& transfer : std::initializer_list<std::function<void()>>{
             [&] { other.SendDatabase(mDb, cAll, mContext); },
             [&] { other.ReceiveDatabase(mDb, cAll, mContext); }}) {
        try {
            transfer();
            FAIL();
        } catch (const glo::CommunicationsError_t& error) {
            EXPECT_EQ(error.Reason(), L"Device does not support any known file formats");
        }
    }
    // With an explicit path the ending decides, and the description needn't name the format. The
    // unit refuses a.txt but writes a.fit although it declares nothing, while the card refuses
    // a.fit.
    EXPECT_THROW(other.SendDatabaseFile(mDb, cAll, L"a.txt", mContext), dxh::Exception_t);
    EXPECT_THROW(Card().SendDatabaseFile(mDb, cAll, L"a.fit", mContext), dxh::Exception_t);
    other.SendDatabaseFile(mDb, cAll, L"a.fit", mContext);
    // A FIT header carries the signature ".FIT" from byte 8 on, after its size, two versions and
    // the length of the data.
    EXPECT_EQ(OnVolume(L"a.fit").substr(8, 4), ".FIT");
}

// Here one file serves both directions, so a send of waypoints alone has to merge with what the
// file holds. The same steps run for both formats.
TEST_F(FileDevice, KindsThatAreNotSentStayInTheDevicesOwnFile) {
    const dxh::XferTypes_t waypoints(false, true, false, false, false);
    udb::Database_t fresh;
    fresh.wpt_insert(Wpt(L"Fresh"), udb::Waypoint_t(At(8, 8)));
    // The present is read once and captured, so the distances between the dates below stay exact
    // however long the test runs.
    const auto secondsAgo = [now = glo::Time_t().Seconds()](long seconds) {
        return glo::Time_t(now - seconds);
    };
    // Makes two states of Start. The database keeps the one without notes, stamped 90 seconds ago;
    // the local copy then gets the notes and a stamp of 30 seconds ago. The order matters, as
    // wpt_update has to run before the notes are added.
    udb::Waypoint_t start = mDb.wpt_find(Wpt(L"Start"))->second;
    start.TimeStamp(secondsAgo(90));
    mDb.wpt_update(Wpt(L"Start"), start, false);
    start.Description(L"New notes");
    start.TimeStamp(secondsAgo(30));
    for (const auto& [format, extension] : {std::pair{dxh::gcADM, "adm"}, {dxh::gcGPX, "gpx"}}) {
        SCOPED_TRACE(extension);
        const Unit_t unit = Unit(Format(format, "Brelko/Data", "Data", extension, "InputOutput"));
        const std::wstring path = L"Brelko/Data/Data." + plat::ReadableWide(extension);
        unit.SendDatabase(mDb, cAll, mContext);
        unit.SendDatabase(fresh, waypoints, mContext);
        // Fresh replaces the waypoints, so Alone is gone. End and Start survive because Trip,
        // which was not sent, still runs through them.
        EXPECT_EQ(Received(unit), "End,Fresh,Start/Trip/Walk");

        udb::Database_t noted;  // of a route that stays
        noted.wpt_insert(Wpt(L"Start"), start);
        // Moves the dates written inside the file back to 2015, so that they can't pass for newer
        // than the notes. Old and new text are both 11 characters long, which keeps every other
        // byte of an ADM image in its place.
        const std::regex day("20[0-9]{2}-[0-9]{2}-[0-9]{2}T");
        Put(L"volume/" + path, std::regex_replace(OnVolume(path), day, "2015-01-01T"));
        // Has to follow Put, which changes the date. At 60 seconds ago the file lies between the
        // two states of Start: newer than the one it holds, older than the one with notes that is
        // sent next.
        mFiles->ModificationDate(path, secondsAgo(60));
        unit.SendDatabase(noted, waypoints, mContext);
        udb::Database_t received;
        unit.ReceiveDatabase(received, cAll, mContext);
        EXPECT_EQ(received.wpt_find(Wpt(L"Start"))->second.Description(), L"New notes");

        // This time all kinds are sent from a database that has only a waypoint. Trip and Walk go
        // from the file, and with Trip the reason to keep End and Start.
        unit.SendDatabase(fresh, cAll, mContext);
        EXPECT_EQ(Received(unit), "Fresh//");
    }
    EXPECT_EQ(mBox.text, L"");
}

// After a full send, a second one brings waypoints only. Walk survives just where the file written
// is also one that the unit gives back; otherwise the file is made anew without tracks.
TEST_F(FileDevice, AnyFileThatIsReceivedIsTheDevicesOwn) {
    const std::string both = Format(dxh::gcGPX, "Brelko/Sent", "Data", "gpx", "InputOutput");
    const std::string noName = "<BaseName></BaseName>";
    std::string unnamed = Format(dxh::gcGPX, "Brelko/Sent", "", "gpx", "OutputFromUnit");
    // Removes the whole element, so the entry names a folder and an extension but no file. If
    // Format's text no longer held this exact element, find would give npos and erase would throw
    // std::out_of_range.
    unnamed.erase(unnamed.find(noName), noName.size());
    const struct {
        std::string formats;
        bool keepsTracks;
    } cases[] = {{both, true},
                 {cGpxFrom + both, true},
                 {cGpxTo + cGpxFrom, false},
                 {cGpxTo + unnamed, false}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.formats);
        const Unit_t unit = Unit(c.formats);
        unit.SendDatabase(mDb, cAll, mContext);
        unit.SendDatabase(mDb, {false, true, false, false, false}, mContext);
        EXPECT_EQ(OnVolume(cSentGpx).find("<name>Walk<") != std::string::npos, c.keepsTracks);
    }
}

TEST_F(FileDevice, ADamagedFileIsKeptBeforeItIsReplaced) {
    const std::string sound =
        "<gpx xmlns='http://www.topografix.com/GPX/1/1' version='1.1' creator='Unit'><trk>"
        "<name>Old</name><trkseg><trkpt lat='1' lon='2'><ele>3</ele><time>2020-01-01T00:00:00Z"
        "</time></trkpt></trkseg></trk></gpx>";
    // Each GPX case spoils the sound file in one spot: an elevation that is no number, an empty
    // time, a longitude beyond 180, a byte that is not valid UTF-8, and a missing end.
    const struct {
        const char* format;
        std::string content;
    } cases[] = {
        {"gpx", Replaced(sound, "<ele>3", "<ele>nan")},
        {"gpx", Replaced(sound, "2020-01-01T00:00:00Z", "")},
        {"gpx", Replaced(sound, "lon='2'", "lon='181'")},
        {"gpx", Replaced(sound, "Old", "H\xfctte")},
        {"gpx", Replaced(sound, "</trkseg></trk></gpx>", "")},
        {"adm", "no image"},
    };
    const dxh::XferTypes_t waypoints(false, true, false, false, false);
    const std::filesystem::path recovered =
        std::filesystem::path(Narrow(win::AppDataPath(L"Recovered"))).parent_path();
    std::filesystem::create_directories(recovered.parent_path());
    const std::string told = "The user data on the device is damaged";
    for (const auto& c : cases) {
        SCOPED_TRACE(c.content);
        const Unit_t unit = Unit(Format(c.format == std::string("gpx") ? dxh::gcGPX : dxh::gcADM,
                                        "Brelko/Data", "Data", c.format, "InputOutput"));
        const std::wstring path = L"volume/Brelko/Data/Data." + plat::ReadableWide(c.format);
        Put(path, c.content);

        std::filesystem::remove_all(recovered);
        // A plain file takes the place of the folder for copies, so no copy can be made. The send
        // must then stop and leave the damaged file as it was, since that is the last one there
        // is.
        std::ofstream(recovered) << "no folder";
        EXPECT_THROW(unit.SendDatabase(mDb, waypoints, mContext), glo::ExitThread_t);
        // The exchange also empties the box, so that the next check sees only the message of the
        // next send.
        EXPECT_EQ(Narrow(std::exchange(mBox.text, {})).find(told + ", and"), 0u);
        EXPECT_TRUE(Content(path) == c.content);

        // With the obstacle gone the same send succeeds: it first puts a copy, equal byte for
        // byte, in the folder and tells the user its path, then replaces the file.
        std::filesystem::remove(recovered);
        unit.SendDatabase(mDb, waypoints, mContext);
        const std::string copy = recovered / ("Data." + std::string(c.format));
        EXPECT_EQ(Narrow(std::exchange(mBox.text, {})),
                  told + ". A copy of it is kept here: " + copy);
        std::string kept;
        plat::fs::ReadFile(copy, kept);
        EXPECT_TRUE(kept == c.content);
        // Nothing is merged from a damaged file, so the track Old is missing even where only a
        // single value was spoilt.
        EXPECT_EQ(Received(unit), "Alone,End,Start//");
    }
    // The counterpart with the undamaged file: Old stays beside the new waypoints and no message
    // appears.
    const Unit_t unit = Unit(Format(dxh::gcGPX, "Brelko/Data", "Data", "gpx", "InputOutput"));
    Put(L"volume/Brelko/Data/Data.gpx", sound);
    unit.SendDatabase(mDb, waypoints, mContext);
    EXPECT_EQ(Received(unit), "Alone,End,Start//Old");
    EXPECT_EQ(mBox.text, L"");
}

TEST_F(FileDevice, APlaceThatIsRefusedIsNoSuccess) {
    // The only entry leads out of the volume and there is no other to turn to, so both directions
    // have to throw instead of ending quietly.
    const Unit_t unit = Unit(Format(dxh::gcGPX, "../Data", "Data", "gpx", "InputOutput"));
    EXPECT_THROW(unit.SendDatabase(mDb, cAll, mContext), dxh::CommunicationsError_t);
    EXPECT_THROW(unit.ReceiveDatabase(mDb, cAll, mContext), dxh::CommunicationsError_t);
}

TEST_F(FileDevice, ANewNameKeepsWhatTheDeviceHasWrittenMeanwhile) {
    const std::wstring description = L"volume/Brelko/BrelkoDevice.xml";
    const Unit_t unit = Unit(cGpxTo);
    // The file changes after the unit was built, as if the device had written it. Rename must work
    // on this newer text: "Current", the base name of the added entry, has to be there afterwards.
    Put(description, dxh::testing::DescriptionFile(cGpxTo + cAdmFrom));
    unit.Rename(L"Mine");
    EXPECT_NE(Content(description).find("Current"), std::string::npos);
    EXPECT_NE(Content(description).find("<DisplayName>Mine"), std::string::npos);

    std::string other = dxh::testing::DescriptionFile(cGpxTo);
    // Changes the part number, so the description now belongs to another model. Rename has to
    // refuse and leave the file untouched.
    other.replace(other.find("B0412"), 5, "B0413");
    Put(description, other);
    EXPECT_THROW(unit.Rename(L"Yours"), dxh::CommunicationsError_t);
    EXPECT_EQ(Content(description), other);
}

TEST_F(FileDevice, ASentFileIsNewToTheDevice) {
    const Unit_t unit = Unit(cGpxTo + cGpxFrom);
    // Two thousand million seconds after 1970 is in the year 2033, so the device's own file looks
    // newer than one written now.
    PutData(cOwnGpx, L"Own", 2'000'000'000);
    unit.SendDatabase(mDb, cAll, mContext);
    const auto age = [&] {
        // Measures only the distance between the two dates. A result of 1 means the sent file is
        // one second newer than the device's own.
        return (mFiles->ModificationDate(cSentGpx) - mFiles->ModificationDate(cOwnGpx)).Seconds();
    };
    EXPECT_EQ(age(), 1);
    // Now the own file is far older than anything just sent, and the second send must leave its
    // date alone.
    mFiles->ModificationDate(cOwnGpx, glo::Time_t(1000));
    unit.SendDatabase(mDb, cAll, mContext);
    EXPECT_EQ(mFiles->ModificationDate(cOwnGpx), glo::Time_t(1000)) << "it was unread already";
}

TEST_F(FileDevice, AFullDeviceIsToldOnceAndKeepsItsFiles) {
    Put(L"volume/.keep");
    PutData(cAdm, L"Old", 1000);
    PutData(cGpx, L"Old", 1000);
    PutData(cSentGpx, L"Old", 1000);
    const std::string adm = OnVolume(cAdm);
    const std::string gpx = OnVolume(cGpx);
    const Card_t card = Card();
    const Unit_t unit = Unit(cGpxTo);
    // With the second the new file would fit into the room of the old one alone.
    for (const std::uint64_t room : {0, 100}) {
        mFiles->room = room;
        EXPECT_THROW(card.SendDatabase(mDb, cAll, mContext), glo::ExitThread_t);
        // Compares the whole text, so a second message for the same failure would be noticed.
        // Emptying the box prepares it for the next send.
        EXPECT_EQ(std::exchange(mBox.text, {}), L"There isn't enough room on Card.");
        EXPECT_THROW(card.SendDatabaseFile(mDb, cAll, cGpx, mContext), glo::ExitThread_t);
        EXPECT_EQ(std::exchange(mBox.text, {}), L"There isn't enough room on Card.");
        EXPECT_THROW(unit.SendDatabase(mDb, cAll, mContext), glo::ExitThread_t);
        EXPECT_EQ(std::exchange(mBox.text, {}),
                  L"There isn't enough room on Model X (Europe) (Unit ID 77).");
    }
    EXPECT_TRUE(OnVolume(cAdm) == adm);
    EXPECT_TRUE(OnVolume(cGpx) == gpx);
    // Comparing with the content of cGpx works because PutData wrote both files from the same
    // data.
    EXPECT_TRUE(OnVolume(cSentGpx) == gpx);
}

TEST_F(FileDevice, APlainVolumeGetsBothFilesOrNone) {
    Put(L"volume/.keep");
    // The extra waypoints make the files large enough for the steps of 20'000 below to end at
    // different points of the transfer.
    for (int i = 0; i < 300; ++i) {
        AddWaypoint(L"Post " + std::to_wstring(i), At(5, 5));
    }
    const Card_t card = Card();
    bool isSent = false;
    for (std::uint64_t room = 20'000; !isSent; room += 20'000) {
        SCOPED_TRACE(room);
        mFiles->room = room;
        try {
            card.SendDatabase(mDb, cAll, mContext);
            isSent = true;
        } catch (const glo::ExitThread_t&) {
            EXPECT_EQ(std::exchange(mBox.text, {}), L"There isn't enough room on Card.");
        }
        // Either both files are there or neither: a first file that did fit must not remain when
        // the second one fails.
        EXPECT_EQ(mFiles->FileExists(cAdm), isSent);
        EXPECT_EQ(mFiles->FileExists(cGpx), isSent);
        // Ends the test if the send never succeeds. It has to succeed with a room of 980'000 at
        // the latest.
        ASSERT_LT(room, 1'000'000u);
    }
}

// Repeats each send with a cancel that comes one question later every time, until a send runs
// through without one. So every point where the code asks about a cancel gets its turn, with and
// without an older file in place.
TEST_F(FileDevice, ACancelAtAnyPointLeavesWholeFiles) {
    Put(L"volume/.keep");
    const Card_t card = Card();
    const Unit_t unit = Unit(cGpxTo + cGpxFrom);
    const dxh::FileDevice_t* const devices[] = {&card, &unit};
    for (const dxh::FileDevice_t* device : devices) {
        for (const std::wstring path : {cSentAdm, cSentGpx}) {
            for (const bool hasOld : {true, false}) {
                bool isWhole = false;
                for (int question = 0; !isWhole; ++question) {
                    SCOPED_TRACE(question);
                    // Each pass starts from the same state, as the pass before may have replaced
                    // the file.
                    mFiles->RemoveFile(path);
                    if (hasOld) {
                        PutData(path, L"Old", 1000);
                    }
                    const std::string old = OnVolume(path);
                    CancelAt_t cancel;
                    cancel.questions = question;
                    try {
                        device->SendDatabaseFile(mDb, cAll, path, {cancel, mProgress, mBox});
                    } catch (const glo::Terminate_t&) {
                    }
                    isWhole = cancel.questions >= 0;  // no request came
                    // A cancel can also come after the file was replaced, so changed content
                    // doesn't mean that the send ran to its end. It does have to be a complete
                    // file. Unchanged content is right only after a cancel.
                    if (OnVolume(path) != old) {
                        udb::Database_t sent;
                        device->ReceiveDatabaseFile(sent, cAll, path, mContext);
                        EXPECT_EQ(Held(sent), cEverything);
                    } else {
                        EXPECT_FALSE(isWhole);
                    }
                    ASSERT_LT(question, 1000);
                }
            }
        }
    }
    // The last pass for each path is a complete send, so exactly these two files remain and no
    // partial file beside them.
    EXPECT_EQ(Names(L"volume/Brelko/Sent/").size(), 2u) << "nothing is left over";
    EXPECT_EQ(mBox.text, L"");
}

TEST_F(FileDevice, ACancelledReceiveBringsAllOrNothing) {
    Put(L"volume/.keep");
    const Card_t card = Card();
    // No data types are declared, which doesn't matter below because each receive names its file.
    const Unit_t unit = Unit("");
    card.SendDatabase(mDb, cAll, mContext);
    const dxh::FileDevice_t* const devices[] = {&card, &unit};
    for (const dxh::FileDevice_t* device : devices) {
        for (const std::wstring path : {cAdm, cGpx}) {
            bool isWhole = false;
            for (int question = 0; !isWhole; ++question) {
                SCOPED_TRACE(question);
                udb::Database_t database;
                // A waypoint of the user's own shows whether the receive merges: afterwards there
                // is either Mine alone or Mine with everything from the file.
                database.wpt_insert(Wpt(L"Mine"), udb::Waypoint_t(At(9, 9)));
                CancelAt_t cancel;
                cancel.questions = question;
                // The send above, and later the complete passes, leave the phase at End. Without
                // this reset a cancelled receive would seem to have finished.
                mProgress.Phase(thr::TransferPhase_t::Start, 0);
                // Unlike a send, a cancelled receive doesn't throw here; it shows only in the
                // phase, which then doesn't reach End.
                device->ReceiveDatabaseFile(database, cAll, path, {cancel, mProgress, mBox});
                isWhole = cancel.questions >= 0;
                EXPECT_EQ(mProgress.Phase() == thr::TransferPhase_t::End, isWhole);
                // A cancel may come too late to stop the merge. If the database has changed at
                // all, it must have everything.
                if (isWhole || Held(database) != "Mine//") {
                    EXPECT_EQ(Held(database), "Alone,End,Mine,Start/Trip/Walk");
                }
                ASSERT_LT(question, 1000);
            }
        }
    }
    EXPECT_EQ(mBox.text, L"");
}

TEST_F(FileDevice, NewerNotesOutliveTheFileOnTheDevice) {
    Put(L"volume/.keep");
    const Card_t card = Card();
    udb::Waypoint_t noted;
    noted.Description(L"Mine");
    for (const auto& [written, description] :
         {std::pair{-3600, L"Mine"}, {0, L"Theirs"}}) {  // seconds from the notes
        udb::Database_t database;
        // The notes are always 60 seconds old. With -3600 the file dates from an hour ago and the
        // notes win; with 0 it dates from now, is newer than the notes, and its text replaces
        // them.
        noted.TimeStamp(glo::Time_t(glo::Time_t().Seconds() - 60));
        database.wpt_insert(Wpt(L"Hut"), noted);
        PutData(cGpx, L"Hut", 0, L"Theirs");
        // Replaces the date that PutData has just set, so the 0 given there has no effect.
        mFiles->ModificationDate(cGpx, glo::Time_t(glo::Time_t().Seconds() + written));
        card.ReceiveDatabaseFile(database, cAll, cGpx, mContext);
        EXPECT_EQ(database.wpt_find(Wpt(L"Hut"))->second.Description(), description);
    }
}

// The card and the unit answer the same damage differently, so each call checks both the exception
// and the message. The database must come through all of them unchanged.
TEST_F(FileDevice, ADamagedFileChangesNothing) {
    Put(L"volume/.keep");
    const Card_t card = Card();
    const Unit_t unit = Unit("");
    Put(L"volume/a.gpx", "<gpx><wpt lat='95'/>");
    Put(L"volume/a.adm", "no image");
    const std::wstring damaged = L"The user data on the device is damaged.";

    EXPECT_THROW(card.ReceiveDatabaseFile(mDb, cAll, L"a.gpx", mContext), gpxex::InvalidGpxFile_t);
    EXPECT_EQ(mBox.text, L"");
    // For an ADM image the card tells the user and then ends normally, without an exception and
    // with the phase at End.
    card.ReceiveDatabaseFile(mDb, cAll, L"a.adm", mContext);
    EXPECT_EQ(std::exchange(mBox.text, {}), damaged);
    EXPECT_EQ(mProgress.Phase(), thr::TransferPhase_t::End);

    // The unit tells the user in both formats and throws as well, though with a different type for
    // each.
    EXPECT_THROW(unit.ReceiveDatabaseFile(mDb, cAll, L"a.gpx", mContext), glo::ExitThread_t);
    EXPECT_EQ(std::exchange(mBox.text, {}), damaged);
    EXPECT_THROW(unit.ReceiveDatabaseFile(mDb, cAll, L"a.adm", mContext), dsk::BadStream_t);
    EXPECT_EQ(std::exchange(mBox.text, {}), damaged);
    EXPECT_EQ(Held(mDb), cEverything);

    // A plain volume that is there only logs it.
    EXPECT_THROW(card.ReceiveDatabaseFile(mDb, cAll, L"missing.gpx", mContext), glo::ExitThread_t);
    EXPECT_EQ(mBox.text, L"");
    EXPECT_THROW(unit.ReceiveDatabaseFile(mDb, cAll, L"missing.gpx", mContext), glo::ExitThread_t);
    EXPECT_EQ(std::exchange(mBox.text, {}).find(L"The connection to the device was lost. "), 0u);
    // Now the volume itself is gone, not just a file, and the card does tell the user.
    std::filesystem::remove_all(Narrow(mFolder + L"volume"));
    EXPECT_THROW(card.ReceiveDatabaseFile(mDb, cAll, L"a.gpx", mContext), glo::ExitThread_t);
    EXPECT_EQ(mBox.text.find(L"The transfer failed. "), 0u);
}

TEST_F(FileDevice, ALibraryGetsItsPhotosAsMapPoints) {
    Put(L"volume/.keep");
    mDb.wpt_insert(Wpt(L"View", udb::WaypointType_t::Photo), udb::Waypoint_t(At(6, 6)));
    Card_t card = Card();
    const Unit_t unit = Unit("");
    // Gives the card the unit's description as its parent. The tracks it receives can then name
    // the model and part number checked below, which a plain volume has no description for.
    card.ParentDeviceFile(glo::SmartPtr_t<const dxh::BrelkoDeviceFileIntf_t>(&unit.Description()));
    card.SendDatabase(mDb, cAll, mContext);
    const dxh::Device_t* const devices[] = {&card, &unit};
    for (const dxh::Device_t* device : devices) {
        lbf::Database_t library;
        device->ReceiveDatabase(library, cAll, cGpx, mContext);
        const udb::Database_t& received = library.UserData();
        // View was sent as a photo and has to arrive in the library as a map point.
        EXPECT_EQ(received.wpt_find(Wpt(L"View"))->first.Type(), udb::WaypointType_t::MapPoint);
        EXPECT_EQ(received.trk_begin()->second.DeviceName().GetValue(), L"Model X");
        EXPECT_EQ(received.trk_begin()->second.DevicePartNumber().GetValue(), L"006-B0412-00");
        device->SendDatabase(library, cAll, cSentGpx, mContext);
        EXPECT_NE(OnVolume(cSentGpx).find("<name>Walk<"), std::string::npos);
    }
    // For a library a missing file is no error: no exception and no message, unlike
    // ReceiveDatabaseFile in the test above.
    lbf::Database_t empty;
    card.ReceiveDatabase(empty, cAll, L"missing.gpx", mContext);
    EXPECT_EQ(mBox.text, L"");
}

TEST_F(FileDevice, FitnessDataTellsItsFiles) {
    Put(L"volume/Id.txt", "my id");
    const Card_t card = Card();
    udb::Database_t places;
    places.wpt_insert(Wpt(L"Hut"), udb::Waypoint_t(At(6, 6)));
    // Makes the folder first, since the writer below gets a full path and bypasses mFiles.
    Put(L"volume/Brelko/Locations/.keep");
    fitex::UdbFitWriter_t().Write(places, mFolder + L"volume/Brelko/Locations/Locations.fit", true);
    // Both files have the same useless content, so only their names can make the factory treat
    // them differently.
    for (const wchar_t* name : {L"a.fit", L"unusable.fit"}) {
        Put(L"volume/Brelko/Activities/" + std::wstring(name), "damaged");
    }

    udb::Database_t received;
    std::map<udb::TrackId_t, std::wstring> files;
    card.ReceiveFitnessDatabase(received, files, cAll, mContext);
    // The waypoint comes from Locations.fit. The damaged activities neither stop the receive nor
    // add an entry to the list of files.
    EXPECT_EQ(Held(received), "Hut//");
    EXPECT_TRUE(files.empty());
    EXPECT_EQ(mProgress.Phase(), thr::TransferPhase_t::End);
    const dxh::testing::TelemetryFactory_t factory(L"my id");
    const auto activities = card.ReceiveFitnessActivities(factory, mContext);
    ASSERT_EQ(activities.size(), 1u);
    EXPECT_EQ(activities.front().path, mFolder + L"volume/Brelko/Activities/a.fit");

    // Comes last because the cancel stays set. The database receive then throws, while the list of
    // activities just comes back empty.
    mCancel.Set();
    EXPECT_THROW(card.ReceiveFitnessDatabase(received, files, cAll, mContext), glo::Terminate_t);
    EXPECT_TRUE(card.ReceiveFitnessActivities(factory, mContext).empty());
}
