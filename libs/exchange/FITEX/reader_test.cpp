/*
 * Checks the reader from end to end, on files spelled out in hex. The constants define message
 * layouts and hold sample messages for them; a test joins them as text, and the helpers make bytes
 * and then a file of it. The fixture reads that file into mDatabase and looks at the tracks and
 * waypoints there. A data message depends on an earlier definition of its local number, so the
 * order of the pieces matters.
 */
#include "FITEX/reader.h"

#include <gmock/gmock.h>

#include <sstream>

#include "FITEX/fit/decode.h"
#include "FITEX/testing.h"
#include "UDB/database/database.h"
#include "support/damaged_input.h"
#include "support/test_folder.h"

namespace {

using testing::ElementsAre;

constexpr long cBillion = 1631065600;  // the device's second 1,000,000,000, which is 00ca9a3b

// Definitions of the local numbers 0 to 2, and messages for them.
const std::string cRecord = "40 0000 1400 03 fd0486 000485 010485";
// 41 defines local number 1. Then follow a reserved byte, the byte order (0 is little-endian), the
// message number (1400 is 20, a record) and the count of fields. Each field has three bytes:
// 000485 is number 0 with 4 bytes of type 85, Sint32.
const std::string cUntimedRecord = "41 0000 1400 02 000485 010485";
const std::string cMetadata = "42 0000 a000 03 fd0486 000284 060486";
const std::string cPlace = "00000020 00000040";
const std::string cPoint = "00 00ca9a3b" + cPlace;
const std::string cLocation = "43 0000 1d00 07 000407 010485 020485 030284 040284 060207 fd0486";
// Its twelve fields take 30 bytes: four of 4, six of 2 and two of 1. A message for it must be just
// as long.
const std::string cSession =
    "44 0000 1200 0c 070486 080486 3b0486 090486 0f0284 320284 470284 0b0284 160284 170284 100102 "
    "120102";
const std::string cFullSession =
    "04 204e0000 64320000 e8030000 15cd5b07 3930 1c0c c009 6400 0a00 0b00 8c 50";
const std::string cCourse = "45 0000 1f00 01 050407";

class FitReader : public TestFolder_t {
protected:
    using Read_t = void (fitex::ReadFitFiles_t::*)(const std::wstring&, udb::Database_t&) const;

    void ReadFile(const std::string& file, Read_t read) {
        Put(L"in.fit", file);
        (fitex::ReadFitFiles_t().*read)(mFolder + L"in.fit", mDatabase);
    }
    void ReadLocations(const std::string& records) {
        ReadFile(FitFileWith(FromHex(records)), &fitex::ReadFitFiles_t::ReadLocationFitFile);
    }
    // The track lives in mDatabase, so the reference holds until the next call clears it; without
    // a track it is an empty static one.
    const udb::Track_t& ReadTrack(const std::string& records,
                                  Read_t read = &fitex::ReadFitFiles_t::ReadRecordFitFile) {
        static const udb::Track_t none;
        mDatabase.clear();
        ReadFile(FitFileWith(FromHex(records)), read);
        return mDatabase.Tracks().empty() ? none : mDatabase.trk_begin()->second;
    }
    std::wstring TrackName() const { return mDatabase.trk_begin()->first.Name().Str(); }

    // In seconds after the billionth; -1 for none.
    static std::vector<long> TimesOf(const udb::Track_t& track) {
        std::vector<long> times;
        for (const udb::Trackpoint_t& point : track) {
            times.push_back(point.Time.IsKnown() ? point.Time.GetValue().Seconds() - cBillion : -1);
        }
        return times;
    }

    udb::Database_t mDatabase;
};

TEST(FitIntegrity, TakesOnlyWholeFiles) {
    EXPECT_EQ(0xBB3D, fit::Checksum("123456789"));
    const std::string sound = FitFileWith(FromHex(cRecord + cPoint));
    // The start is the header's size and protocol version. With the rest it makes 12 bytes, or 14
    // with the header's own checksum. WithChecksum adds the one of the file, so that a case fails
    // for its header alone.
    const auto header = [](const std::string& start, const std::string& sum) {
        return WithChecksum(FromHex(start + "6400 00000000 2e464954" + sum));
    };
    // A header checksum of 0 means that none was given, so 0000 passes and 0100 fails. The high
    // four bits of the version byte are the major version: 30 is version 3, 0f is version 0.
    const struct {
        const char* what;
        std::string file;
        bool isWhole;
    } cases[] = {
        {"sound", sound, true},
        {"two files", sound + sound, true},
        {"no records, no checksum of the header", header("0e10", "0000"), true},
        {"wrong checksum of the header", header("0e10", "0100"), false},
        {"header of 13", header("0d10", "00"), false},
        {"version 3", header("0c30", ""), false},
        {"version 0", header("0c0f", ""), false},
        {"empty", "", false},
        {"a byte more", sound + '\0', false},
        {"a byte less", sound.substr(0, sound.size() - 1), false},
        {"a changed byte", std::string(sound).replace(20, 1, "x"), false},
        {"length beyond the file", WithChecksum(FromHex("0c10 6400 ffffffff 2e464954")), false},
    };
    for (const auto& c : cases) {
        std::istringstream in(c.file);
        EXPECT_EQ(c.isWhole, fit::Decode().CheckIntegrity(in)) << c.what;
    }
}

TEST_F(FitReader, PointsHaveTheirValues) {
    // The first record has 3117 as its enhanced altitude, so 3117 / 5 - 500 = 123.4, and its plain
    // altitude of 0 must lose. The second has just a position and the plain altitude. The last two
    // have no usable latitude: ffffff7f is the invalid value, and 01000040 is one step beyond 90
    // degrees.
    const udb::Track_t& track = ReadTrack(
        "40 0000 1400 09 000485 010485 4e0486 020284 0d0101 030102 040102 070284 060284"
        "00 000000e0 ffffffff 2d0c0000 0000 f6 48 00 2c01 dc05"
        "00 00000000 00000000 ffffffff 1c0c 7f ff ff ffff ffff"
        "00 ffffff7f 00000000 ffffffff 1c0c 7f ff ff ffff ffff"
        "00 01000040 00000000 ffffffff 1c0c 7f ff ff ffff ffff");
    ASSERT_EQ(2, track.size());
    EXPECT_EQ(geo::Position_t(-(1 << 29), -1), track[0].Position);
    EXPECT_EQ(123.4, track[0].Altitude);
    EXPECT_EQ(-10, track[0].Temperature);
    EXPECT_EQ(72, track[0].HeartRate);
    EXPECT_EQ(0, track[0].Cadence);
    EXPECT_EQ(300, track[0].Power);
    EXPECT_EQ(1.5, track[0].Speed);
    EXPECT_EQ(udb::Trackpoint_t({}, {}, 120), track[1]);
    EXPECT_EQ(L"1", TrackName());
}

TEST_F(FitReader, ADefinitionMayChooseAnyLayout) {
    // Each case expects the same position, so a field that can't be used must still be skipped by
    // its exact size. The float 00c04145 is 3100 and is scaled like an integer, to 120.
    const struct {
        const char* what;
        std::string records;
        std::optional<double> altitude;
    } cases[] = {
        {"big-endian", "4f 0001 0014 03 000485 010485 020284  0f 20000000 40000000 0c1c", 120},
        {"added fields", "60 0000 1400 02 000485 010485 01 000300  00" + cPlace + "aabbcc", {}},
        {"several values", "40 0000 1400 03 020484 000485 010485  00 1c0c 0000" + cPlace, 120},
        {"a float", "40 0000 1400 03 020488 000485 010485  00 00c04145" + cPlace, 120},
        {"an infinite float", "40 0000 1400 03 020488 000485 010485  00 0000807f" + cPlace, {}},
        {"a size that doesn't fit", "40 0000 1400 03 020384 000485 010485  00 1c0c00" + cPlace, {}},
        {"an unknown type", "40 0000 1400 03 020277 000485 010485  00 1c0c" + cPlace, {}},
        {"a text for a number", "40 0000 1400 03 020207 000485 010485  00 4100" + cPlace, {}},
        {"replaced", "41 0000 1300 01 000485  01 00000000" + cUntimedRecord + "01" + cPlace, {}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        const udb::Track_t& track = ReadTrack(c.records);
        ASSERT_EQ(1, track.size());
        EXPECT_EQ(geo::Position_t(1 << 29, 1 << 30), track[0].Position);
        EXPECT_EQ(track[0].Altitude, c.altitude);
    }
}

TEST_F(FitReader, ShortTimeStampsGoOnFromTheLatest) {
    const std::string unknownMessageAt100 = "42 0000 e703 01 fd0486  02 64ca9a3b";
    // A header byte with the top bit set holds the local number in two bits and the low five bits
    // of the time: a5 is number 1 with 5, be has 30, a1 has 1. The first a5 precedes any time and
    // gives none. After 30, a 1 lies in the next round of 32, hence 33. After 100, whose low bits
    // are 4, a 5 gives 101.
    EXPECT_THAT(TimesOf(ReadTrack(cRecord + cUntimedRecord + "a5" + cPlace + cPoint + "be" +
                                  cPlace + "be" + cPlace + "a1" + cPlace + "01" + cPlace +
                                  unknownMessageAt100 + "a5" + cPlace)),
                ElementsAre(-1, 0, 30, 30, 33, -1, 101));
}

TEST_F(FitReader, TheClocksOffsetMovesPointsAndName) {
    ReadTrack(cRecord + "00 3cca9a3b" + cPlace);
    const std::wstring nameAt60 = TrackName();
    EXPECT_EQ(std::wstring::npos, nameAt60.find_first_of(L"\u202F\u00A0"));

    // UTC stands at +5 in both messages, and without a change of it the offset stays unknown.
    const std::string first = "02 00ca9a3b ffff 05ca9a3b";
    const std::string start = cRecord + cMetadata + first + cPoint + first;
    EXPECT_THAT(TimesOf(ReadTrack(start)), ElementsAre(0));
    // UTC at +60 against a device at 0 sets the offset to 60. The message with ff, which is 255,
    // comes too late to change it, and the last point gets the 60 as it is read.
    const udb::Track_t& track =
        ReadTrack(start + "02 00ca9a3b ffff 3cca9a3b  02 00ca9a3b ffff ffca9a3b" + cPoint);
    EXPECT_THAT(TimesOf(track), ElementsAre(60, 60));
    EXPECT_EQ(glo::Time_t(cBillion + 60), track.StartTime());
    EXPECT_EQ(nameAt60, TrackName());
}

TEST_F(FitReader, SessionsOverwriteTheStatisticsThatTheyHave) {
    const std::string start = cRecord + cSession + cPoint + cFullSession + cPoint;
    // 28 bytes of ff, to which each use adds the last two, heart rate and cadence. With ff 51 the
    // cadence alone is valid and becomes 81, while the rest must survive from the full session.
    const std::string noValue = "04" + std::string(56, 'f');
    const udb::DeviceTrackStats_t stats =
        ReadTrack(start + noValue + "ff 51").DeviceStats().GetValue();
    EXPECT_EQ(20, stats.TotalElapsedTime);
    EXPECT_EQ(12, stats.TimerTime);
    EXPECT_EQ(1, stats.MovingTime);
    EXPECT_EQ(1234567.89, stats.Distance);
    EXPECT_EQ(12.345, stats.MaxSpeed);
    EXPECT_EQ(120, stats.MaxElevation);
    EXPECT_EQ(-0.8, stats.MinElevation);
    EXPECT_EQ(100, stats.Calories);
    EXPECT_EQ(10, stats.Ascent);
    EXPECT_EQ(11, stats.Descent);
    EXPECT_EQ(140, stats.AvgHeartRate);
    EXPECT_EQ(81, stats.AvgCadence);
    EXPECT_FALSE(ReadTrack(start + noValue + "ff ff").DeviceStats().IsKnown());
}

TEST_F(FitReader, OnlyACourseTakesItsName) {
    const std::string records = cCourse + "05 416c7073  05 00000000" + cRecord + cPoint;
    ReadTrack(records);
    EXPECT_NE(L"Alps", TrackName());
    ReadTrack(records, &fitex::ReadFitFiles_t::ReadCourseFitFile);
    EXPECT_EQ(L"Alps", TrackName());
    // Reads once more without clearing, so Alps is taken and the second track needs a key of its
    // own.
    ReadFile(FitFileWith(FromHex(records)), &fitex::ReadFitFiles_t::ReadCourseFitFile);
    EXPECT_EQ(2, mDatabase.Tracks().size());
}

TEST_F(FitReader, LocationsBecomeWaypoints) {
    // The first name ends at its zero byte, so the 58 after it is ignored; its description fills
    // the field without a zero. The second repeats the name and has a time of 0, which counts as
    // none. The third has an invalid latitude and makes no waypoint.
    ReadLocations(cLocation + "03 c3a90058" + cPlace + "0000 1c0c 6869 00ca9a3b" + "03 c3a90000" +
                  cPlace + "c800 ffff 0000 00000000" +
                  "03 42000000 ffffff7f 00000000 0000 ffff 0000 ffffffff");
    ASSERT_EQ(2, mDatabase.Waypoints().size());
    const auto& [key, first] = *mDatabase.wpt_begin();
    EXPECT_EQ(L"é", key.Name().Str());
    EXPECT_EQ(udb::Symbol_t{107}, first.Symbol());
    EXPECT_EQ(120, first.Altitude());
    EXPECT_EQ(L"hi", first.Description());
    EXPECT_EQ(glo::Time_t(cBillion), first.CreationTime());
    const udb::Waypoint_t& second = std::next(mDatabase.wpt_begin())->second;
    EXPECT_EQ(udb::Symbol_t{141}, second.Symbol());
    EXPECT_FALSE(second.Altitude().IsKnown());
    EXPECT_LT(glo::Time_t(cBillion), second.CreationTime().GetValue());
}

TEST_F(FitReader, OnlyATakenNameIsCut) {
    const std::string name = "Gasthaus zur schoenen Aussicht am See";
    std::string location = FromHex("43 0000 1d00 03 002607 010485 020485");
    for (const char* place : {"00000020 00000040", "00000021 00000040"}) {
        location += FromHex("03") + name + '\0' + FromHex(place);
    }
    ReadFile(FitFileWith(location), &fitex::ReadFitFiles_t::ReadLocationFitFile);
    std::vector<std::wstring> names;
    for (const auto& [key, waypoint] : mDatabase.Waypoints()) {
        names.push_back(key.Name().Str());
    }
    // The first keeps all 37 letters, the second is cut to 32. The cut one sorts first, though it
    // was added last.
    EXPECT_THAT(names, ElementsAre(L"Gasthaus zur schoenen Aussicht a",
                                   L"Gasthaus zur schoenen Aussicht am See"));
}

TEST_F(FitReader, BadRecordsLoseTheTrackButNotTheLocationsBefore) {
    const std::string location = cLocation + "03 41000000" + cPlace + "0000 1c0c 0000 00ca9a3b";
    // In turn: data for a local number without a definition, data that ends early, a definition
    // with fewer fields than it announces, and a byte order that is neither 0 nor 1.
    for (const char* damage : {"07", "00 00ca", "46 0000 1400 02 000485", "46 0002 1400 00"}) {
        SCOPED_TRACE(damage);
        const std::string records = cRecord + cPoint + location + damage;
        ReadTrack(records);
        EXPECT_TRUE(mDatabase.empty());
        ReadLocations(records);
        EXPECT_EQ(1, mDatabase.Waypoints().size());
    }
    mDatabase.clear();
    // Definitions end with their file, so the point in the second one has none, and the points of
    // the first are lost with it.
    ReadFile(FitFileWith(FromHex(cRecord + cPoint)) + FitFileWith(FromHex(cPoint)),
             &fitex::ReadFitFiles_t::ReadRecordFitFile);
    fitex::ReadFitFiles_t().ReadRecordFitFile(mFolder + L"missing", mDatabase);
    fitex::ReadFitFiles_t().ReadRecordFitFile(mFolder, mDatabase);
    EXPECT_TRUE(mDatabase.empty());
}

TEST_F(FitReader, DamagedFilesAreOnlyLogged) {
    const std::string records =
        FromHex(cRecord + cUntimedRecord + cMetadata + cLocation + cSession + cCourse + cPoint +
                "02 00ca9a3b ffff 05ca9a3b  a5" + cPlace + "02 00ca9a3b f401 3cca9a3b" + cPoint +
                "03 41000000" + cPlace + "0000 1c0c 6869 00ca9a3b  05 416c7073" + cFullSession);
    int tracks = 0;
    const auto read = [&](const std::string& file) {
        mDatabase.clear();
        ReadFile(file, &fitex::ReadFitFiles_t::ReadLocationFitFile);
        fitex::ReadFitFiles_t().ReadCourseFitFile(mFolder + L"in.fit", mDatabase);
        for (const auto& [key, track] : mDatabase.Tracks()) {
            track.Stats();
            ++tracks;
        }
    };
    // The damage comes before the file is built, so the checksums fit and the decoder gets to see
    // it.
    ForEachDamaged(records, [&](const std::string& damaged) { read(FitFileWith(damaged)); });
    EXPECT_GT(tracks, 100);
    const std::string file = FitFileWith(records);
    // Now the header is open to damage too; the old checksum is cut off and a new one is made
    // afterwards.
    ForEachDamaged(file.substr(0, file.size() - 2),
                   [&](const std::string& damaged) { read(WithChecksum(damaged)); },
                   {.cuts = 20, .mutations = 200, .places = {{0, 12}}});
}

}  // namespace
