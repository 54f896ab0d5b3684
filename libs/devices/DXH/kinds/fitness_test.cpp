// Places and tracks from the fitness files of a device with a description file.
#include "DXH/description/identifiers.h"
#include "DXH/kinds/testing.h"
#include "FITEX/testing.h"
#include "FITEX/writer.h"

using namespace udb::testing;
using testing::ElementsAre;

namespace {

using dxh::testing::DataType;

// The flags count by position: with the fifth alone set, the tests get tracks and no waypoints,
// even where a file of places lies in the same volume.
const dxh::XferTypes_t cTracks{false, false, false, false, true};
const dxh::XferTypes_t cPlaces{false, true, false, false, false};

// A second of the year 2021, one point, and perhaps the name of a course.
std::string FitTrack(const std::string& second, const std::string& course = {}) {
    // `second` is two hex digits that become the first, lowest byte of the point's time, so "00",
    // "01" and "02" give points one second apart. `course` comes ahead of the record.
    return FitFileWith(FromHex(course + "40 0000 1400 03 fd0486 000485 010485  00" + second +
                               "ca9a3b 00000020 00000040"));
}
const std::string cCourseLoop = "45 0000 1f00 01 050507  05 4c6f6f7000";  // "Loop"

// One string serves as the identifier in the description and as the namespace of the files, so a
// file with another namespace isn't a history.
const std::string cHistory = plat::ReadableUtf8(std::wstring(dxh::gcSDX));

std::string History(const std::string& tracks) {
    return "<History xmlns='" + cHistory + "'>" + tracks + "</History>";
}
// The time is 1631065600 seconds after 1970. The latitude can be chosen so that a test can leave
// the range: 95 lies beyond the pole.
std::string HistoryTrack(const std::string& name, const std::string& latitude = "1") {
    return "<Track name='" + name + "'><Point time='2021-09-08T01:46:40Z' lat='" + latitude +
           "' lon='2' ele='3'/></Track>";
}

class Fitness : public dxh::testing::VolumeFixture_t {
protected:
    // Using `cFrom` here is fine although it's declared last: members get their initial values
    // before the body of a constructor runs.
    Fitness() {
        Describe(DataType("FitnessHistory", cHistory, "Brelko/History", "*", "sdx", cFrom) +
                 DataType("FIT_TYPE_8", "FIT", "Brelko/Locations", "*", "fit", cFrom) +
                 DataType("FIT_TYPE_8", "FIT", "Brelko/New", "Waypoints", "fit", "InputToUnit") +
                 DataType("FIT_TYPE_4", "FIT", "Brelko/Activities", "*", "fit", cFrom) +
                 DataType("FIT_TYPE_6", "FIT", "Brelko/Courses", "*", "fit", cFrom));
    }
    void Describe(const std::string& dataTypes) const {
        Put(L"volume/Brelko/BrelkoDevice.xml", dxh::testing::DescriptionFile(dataTypes));
    }
    // One place, and a date of change in seconds after 1970.
    void PutPlace(const std::wstring& path, const std::wstring& name, int seconds) const {
        udb::Database_t places;
        places.wpt_insert(Wpt(name), udb::Waypoint_t(At(6, 6)));
        Put(L"volume/" + path);
        fitex::UdbFitWriter_t().Write(places, mFolder + L"volume/" + path, true);
        // The date is set last, since writing the file would change it again. `mFiles` takes the
        // path within the volume, while the writer needs the whole path.
        mFiles->ModificationDate(path, glo::Time_t(seconds));
    }
    // A new unit and an empty database for each call, so the names reflect the files as they are
    // at that moment.
    std::string Places() {
        udb::Database_t received;
        dxh::testing::Unit_t(mFiles).ReceiveFitnessDatabase(received, cPlaces, mContext);
        return NamesIn(received.Waypoints());
    }

    const char* const cFrom = "OutputFromUnit";
};

}  // namespace

// Four files are unusable: damaged.fit, a.sdx with its unclosed tag, b.sdx with a foreign
// namespace and c.sdx with its latitude. None of them stops the reading of the others.
TEST_F(Fitness, TracksTellTheirFiles) {
    Put(L"volume/Brelko/Activities/a.fit", FitTrack("00"));
    Put(L"volume/Brelko/Activities/b.FIT", FitTrack("01"));
    Put(L"volume/Brelko/Activities/damaged.fit", "damaged");
    Put(L"volume/Brelko/Courses/c.fit", FitTrack("02", cCourseLoop));
    Put(L"volume/Brelko/History/a.sdx", History("<Track"));
    Put(L"volume/Brelko/History/b.sdx", "<History xmlns='urn:other'/>");
    Put(L"volume/Brelko/History/c.sdx", History(HistoryTrack("Far", "95")));
    Put(L"volume/Brelko/History/d.sdx", History(HistoryTrack("Run") + HistoryTrack("Ride")));
    PutPlace(L"Brelko/Locations/a.fit", L"Hut", 1000);

    const dxh::testing::Unit_t unit(mFiles);
    std::map<udb::TrackId_t, std::wstring> files;
    unit.ReceiveFitnessDatabase(mDb, files, cTracks, mContext);
    // One track each from a.fit, b.FIT and c.fit, and two from d.sdx. The extension counts in
    // either case.
    EXPECT_EQ(mDb.Tracks().size(), 5u);
    EXPECT_TRUE(mDb.Waypoints().empty());
    std::vector<std::wstring> names;
    for (const auto& [key, path] : files) {
        names.push_back(path.substr(path.rfind(L'/') + 1));
    }
    // d.sdx appears twice because it holds two tracks. The map is sorted by track and not by file,
    // hence the comparison without order.
    EXPECT_THAT(names, testing::UnorderedElementsAre(L"a.fit", L"b.FIT", L"d.sdx", L"d.sdx"));
    EXPECT_EQ(files.at(Trk(L"Run")), mFolder + L"volume/Brelko/History/d.sdx");
    const udb::Track_t& run = mDb.trk_find(Trk(L"Run"))->second;
    EXPECT_EQ(run.DeviceName().GetValue(), L"Model X");
    EXPECT_EQ(run[0], udb::Trackpoint_t(At(1, 2), glo::Time_t(1631065600), 3.0));
    // A course is received as a track, but gets no entry in `files`: five tracks, four entries.
    EXPECT_FALSE(files.contains(Trk(L"Loop")));

    mDb.trk_insert(Trk(L"Later"), TrackThrough({At(1, 1)}));
    EXPECT_EQ(files.size(), 4u) << "the database is still watched";
    const dxh::testing::TelemetryFactory_t factory(L"77");
    EXPECT_EQ(unit.ReceiveFitnessActivities(factory, mContext).size(), 3u);
}

TEST_F(Fitness, OurOwnPlacesCountUntilTheDeviceWritesSome) {
    EXPECT_EQ(Places(), "");
    PutPlace(L"Brelko/Locations/a.fit", L"A", 1000);
    PutPlace(L"Brelko/Locations/b.fit", L"B", 2000);
    EXPECT_EQ(Places(), "A,B");
    // The same date as b.fit isn't enough, though it's later than that of a.fit: our own file has
    // to be newer than the newest of the device.
    PutPlace(L"Brelko/New/Waypoints.fit", L"Own", 2000);
    EXPECT_EQ(Places(), "A,B");
    // One second more, and our own file replaces the device's places instead of joining them.
    PutPlace(L"Brelko/New/Waypoints.fit", L"Own", 2001);
    EXPECT_EQ(Places(), "Own");
}

TEST_F(Fitness, ACancelKeepsWhatWasRead) {
    for (const std::string second : {"00", "01", "02"}) {
        Put(L"volume/Brelko/Activities/" + plat::ReadableWide(second) + L".fit", FitTrack(second));
    }
    const dxh::testing::Unit_t unit(mFiles);
    std::set<std::size_t> counts;
    // The cancel moves on by one question each round. Forty rounds have to be enough to reach the
    // end of the reading, or the count of 3 below would be missing.
    for (int question = 0; question < 40; ++question) {
        udb::Database_t received;
        std::map<udb::TrackId_t, std::wstring> files;
        dxh::testing::CancelAt_t cancel;
        cancel.questions = question;
        unit.ReceiveFitnessDatabase(received, files, cTracks, {cancel, mProgress, mBox});
        // A cancel returns normally here, and must not leave a track without its file or a file
        // without its track.
        EXPECT_EQ(files.size(), received.Tracks().size());
        counts.insert(files.size());
        received.trk_insert(Trk(L"Later"), TrackThrough({At(1, 1)}));
        // The map must stop following the database after a cancelled reading too, not just after a
        // complete one.
        EXPECT_FALSE(files.contains(Trk(L"Later")));
    }
    // Each number of tracks from none to all has to occur, which shows that a cancel works between
    // any two of the files.
    EXPECT_THAT(counts, ElementsAre(0, 1, 2, 3));
}
