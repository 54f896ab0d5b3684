/*
 * Pins down the bytes that tracks, track keys, points and device statistics are stored as in
 * several versions, and how a track's record works together with its side file in TrackSegments.
 * The first tests compare written bytes with hex text. The tests on the fixture save a track to a
 * temporary folder and then spoil, move or remove the side file: nonsense put in its place shows
 * whether the file was needed at that moment. The last test reads damaged bytes, which may yield a
 * usable track or none, but nothing in between.
 */
#include <array>
#include <bit>
#include <fstream>
#include <map>

#include "UDB/files/side_folders.h"
#include "UDB/testing.h"
#include "UDB/tracks/testing.h"
#include "UDB/tracks/track_id.h"
#include "base/files/file_error.h"
#include "support/damaged_input.h"
#include "support/test_folder.h"

using namespace udb;
using namespace udb::testing;

namespace {

class TrackFiles : public TestFolder_t {
protected:
    // mOriginal is built before this body runs, and mSide has to wait for the save, since the name
    // is read back from the folder listing. Both segments folders must exist beforehand, because a
    // save doesn't create them.
    TrackFiles() {
        for (const wchar_t* folder : {L"", L"other/"}) {
            plat::fs::CreateFolders(Narrow(SegmentsFolder(mFolder + folder)));
        }
        Save(mOriginal);
        mSide = L"TrackSegments/" + plat::ReadableWide(Names(L"TrackSegments").at(0));
    }

    // Through a nested output, as a database does.
    void Save(const Track_t& track, const std::wstring& name = L"t", bool commits = true) const {
        doc::Output_t document(DatabaseInfo(), mFolder + name);
        doc::Output_t record(document.Stream(), document);
        record << track;
        if (commits) {
            document.Commit();
        }
    }

    Track_t Load(const std::wstring& name = L"t") const {
        doc::Input_t in(mFolder + name, false);
        Track_t track;
        in >> track;
        EXPECT_FALSE(in.Failed());
        return track;
    }

    const Track_t mOriginal = TrackOf(RandomWalk(250));
    std::wstring mSide;
};

// From each version to the next the record stays the same, or gets the listed bytes at its end.
template <typename Record>
void ExpectGrowsBy(const Record& record, unsigned short first, unsigned short last,
                   const std::map<unsigned short, std::string>& additions) {
    // The expected bytes pile up from version to version, so keys of `additions` have to lie above
    // `first`: what `first` itself adds is already in the bytes it writes. The second check reads
    // the same bytes and writes them once more, so a reader that skips or misplaces a field is
    // caught as well.
    std::string bytes = Written(record, {first});
    for (unsigned short version = first; version <= last; ++version) {
        bytes += additions.contains(version) ? Bytes(additions.at(version)) : "";
        EXPECT_EQ(Written(record, {version}), bytes) << version;
        EXPECT_EQ(Written(Read<Record>(bytes, {version}), {version}), bytes) << version;
    }
}

void WalkAndSave(const Track_t& track) {
    // Damaged bytes may still give a readable track with other content, so there is nothing to
    // compare it with. Instead the count from walking over the points has to agree with the
    // statistics and with what a round trip gives back.
    const auto count = std::distance(track.begin(), track.end());
    EXPECT_EQ(track.Stats().pointCount, count);
    track.TrackLine(5000);
    EXPECT_EQ(Read<Track_t>(Written(track)).size(), count);
}

}  // namespace

TEST(TrackForm, KeysPointsAndDeviceStatistics) {
    const TrackId_t key = NumberedTrkKey({Name_t(L"Run"), TrackType_t::Other}, 7);
    ExpectStoredAs(key, Bytes("'Run 007' 01000000"), {165});
    ExpectStoredAs(key, Bytes("'Run 007'"), {164});

    Trackpoint_t point({1, 2}, glo::Time_t(7), 2.0);
    point.Cadence = 9;
    point.NewSegment = true;
    point.Accelerations[-1] = {2, 0, 0};
    point.Power = 3;
    // Numbers are little endian and a leading 01 marks a known value: the altitude 2.0 is 01 and
    // 0000000000000040, the time 7 is 01 and 07000000, and the closing 00 is an unknown value.
    const std::string start = "010000000000000040 0107000000 00";
    const std::string middle = start + "00 0000 00 0109 01";
    ExpectStoredAs(point, Bytes("01000000 02000000" + start), {105});
    ExpectStoredAs(point, Bytes(middle), {156});
    // In this string the accelerations are a count of 1, the key -1 as ffff and three four-byte
    // floats, of which 2.0 is 00000040. The power 3 follows as 010300.
    ExpectStoredAs(point,
                   Bytes(middle + "0000 01000000 ffff 00000040 00000000 00000000 010300 00"));

    DeviceTrackStats_t device;
    device.Distance = 1.0;
    EXPECT_EQ(Written(device, {188, 101}).size(), 142u);
    EXPECT_EQ(Written(device).size(), 26u);
}

TEST(TrackForm, Tracks) {
    const Track_t track = TrackOf({Trackpoint_t({1, 2}, glo::Time_t(7))});
    const std::string box = "00 01000000 02000000 01000000 02000000";
    const std::string zero = "0000000000000000";
    const std::string summary =
        "01 09000000 00000000 ''" + zero + "00" + box + "01" + zero + zero + "0107000000";
    const std::string blocks = "01000000" + box + "01000000 01000000 02000000";
    const std::string point = "01000000 01000000 00 0107000000 00 00 00000000";
    // Version 155 puts the number of segments before the blocks and ends with the point's segment
    // mark, here 00; version 144 has neither. Below, `odd` announces two segments, gives the first
    // a single block without positions, and sets that mark to 01.
    const std::string start = summary + "01000000" + blocks + point + "00";
    ExpectStoredAs(track, Bytes(start), {155});
    ExpectStoredAs(track, Bytes(start + "0000 0000 000001000000"), {158});
    ExpectStoredAs(track, Bytes(start + "0000 0000 0000010000000000 00 00 00 00 0000"), {169});
    EXPECT_TRUE(Read<Track_t>(Bytes(summary + blocks + point), {144}).equal(track));

    // Empty blocks, and a mark on the first point.
    const std::string odd = summary + "02000000 01000000 0100000000" + blocks + point + "01";
    EXPECT_TRUE(Read<Track_t>(Bytes(odd), {155}).equal(track));
}

TEST(TrackForm, EachFieldBeginsWithItsVersion) {
    Trackpoint_t point({1, 2});
    point.Temperature = 2.0;
    point.WaterTemperature = 4.0;
    point.HeartRate = 8;
    point.BPressure = 8.0;
    point.Power = 3;
    point.Speed = 16.0;
    ExpectGrowsBy(point, 155, 188,
                  {{157, "00 010000000000002040"},
                   {181, "00000000"},
                   {182, "010300"},
                   {186, "010000000000003040"}});
    ExpectGrowsBy(point, 105, 143,
                  {{106, "010000000000000040"}, {119, "010000000000001040 00 0108 00"}});

    DeviceTrackStats_t device;
    device.Calories = 5u;
    Track_t track;
    track.DeviceName(std::wstring(L"n"));
    track.AuxText(std::wstring(L"x"));
    track.DeviceStats(device);
    track.SonarFileName(L"s");
    track.StartingLine({{1, 2}, {3, 4}});
    ExpectGrowsBy(track, 155, 187,
                  {{156, "01'n' 00"},
                   {158, "000000000000"},
                   {159, "0000"},
                   {163, "01'x'"},
                   {164, "01 000000000000000000000000000000 0105000000 0000"},
                   {165, "01's'"},
                   {168, "01 01000000 02000000 03000000 04000000"},
                   {169, "0000"}});
}

TEST_F(TrackFiles, PointsAreReadAtFirstNeed) {
    Track_t track = Load();
    const std::string side = Content(mSide);
    // With nonsense in the side file, the size and the box can only come from the record, and
    // saving to the same place must work without the points.
    Put(mSide, "not yet");
    EXPECT_EQ(track.size(), 250u);
    EXPECT_EQ(BoundingBoxAccessorFunctor_t<Track_t>()(track),
              geo::BoundingBox_t(mOriginal.BoundingBox()));
    Save(track);
    EXPECT_EQ(Content(mSide), "not yet");
    Put(mSide, side);
    track.InvalidateTrackLines();
    EXPECT_TRUE(track.equal(mOriginal));
}

TEST_F(TrackFiles, AStoredSummaryThatCountsTheGapsIsWorkedOutAnew) {
    const Points_t walk = RandomWalk(150);
    for (const geo::Position_t& start :
         {geo::Position_t(500'000'000, 101'000'000), walk.back().Position}) {
        // The second start is the very place where the walk ends, so the gap is 0 and the stored
        // distance looks right. Only the points can then show that the stored time is wrong.
        const double gap = geo::Distance(walk.back().Position, start);
        SCOPED_TRACE(gap);
        Points_t points = walk;
        for (Trackpoint_t point : RandomWalk(100, 2, start)) {
            point.NewSegment = points.size() == walk.size();
            points.push_back(point);
        }
        const Track_t track = TrackOf(points);
        const double seconds = track.TotalTime().GetValue().Seconds();
        Save(track);
        const std::wstring side = L"TrackSegments/" + plat::ReadableWide(track.SideFileName());
        const std::string content = Content(side);

        // As it was once stored.
        std::string record = Content(L"t");
        // Looks for the eight raw bytes of the number and overwrites the first place that has
        // them. A failed ASSERT leaves just the lambda, so the test goes on after reporting it.
        const auto replace = [&record](double number, double other) {
            const auto bytes = std::bit_cast<std::array<char, sizeof number>>(number);
            const auto others = std::bit_cast<std::array<char, sizeof number>>(other);
            const std::size_t at = record.find({bytes.data(), bytes.size()});
            ASSERT_NE(at, record.npos);
            record.replace(at, others.size(), others.data(), others.size());
        };
        replace(track.Distance(), track.Distance() + gap);
        replace(seconds, seconds + 1'000'000);
        Put(L"t", record);

        Put(side, "not yet");
        const Track_t early = Load();
        EXPECT_TRUE(early.BoundingBox().Equals(track.BoundingBox()));
        EXPECT_NEAR(early.Distance(), track.Distance() + gap, 1e-6);
        Put(side, content);
        const Track_t late = Load();
        EXPECT_NEAR(late.Distance(), track.Distance(), 1e-6);
        // `early` asked for its distance while the side file was nonsense and gave the stored
        // figure. That must not be its final answer: with the file back, it has to agree with
        // `late`.
        for (const Track_t* read : {&early, &late}) {
            EXPECT_TRUE(read->equal(track));
            EXPECT_NEAR(read->Distance(), track.Distance(), 1e-6);
            EXPECT_EQ(read->TotalTime().GetValue().Seconds(), seconds);
            EXPECT_EQ(read->Stats().totalTime->Seconds(), seconds);
        }

        Save(late);
        Put(side, "not needed");
        EXPECT_NEAR(Load().Distance(), track.Distance(), 1e-6);
        EXPECT_EQ(Load().TotalTime().GetValue().Seconds(), seconds);
    }
}

TEST_F(TrackFiles, EachEditGetsAFileOfItsOwn) {
    Track_t track = Load();
    const Track_t forUndo = track;
    const std::string record = Content(L"t");
    const std::string side = Content(mSide);
    track.reverse();
    Save(track, L"t", false);
    EXPECT_EQ(Names(L"TrackSegments").size(), 1u);
    Save(track);
    EXPECT_TRUE(Load().equal(track));

    // The old one is still there for a copy of the document, and for Undo.
    EXPECT_EQ(Content(mSide), side);
    Put(L"before", record);
    EXPECT_TRUE(Load(L"before").equal(mOriginal));
    // Each of the two states finds its old file again, so going back and forth adds none and the
    // count stays at 2.
    Save(forUndo);
    EXPECT_TRUE(Load().equal(mOriginal));
    Save(track);
    EXPECT_TRUE(Load().equal(track));
    EXPECT_EQ(Names(L"TrackSegments").size(), 2u);

    track.clear();
    Save(track);
    EXPECT_TRUE(Load().empty());
    EXPECT_EQ(Names(L"TrackSegments").size(), 2u);
}

TEST_F(TrackFiles, AnotherFolderGetsACopyOfTheFile) {
    const Track_t track = Load();
    const std::string side = Content(mSide);
    Put(mSide, "not even read");
    Save(track, L"other/t");
    EXPECT_EQ(Content(L"other/" + mSide), "not even read");
    Put(mSide, side);

    // A file of that name which holds something else is never replaced.
    Save(Load(), L"other/t");
    EXPECT_EQ(Content(L"other/" + mSide), "not even read");
    EXPECT_TRUE(Load(L"other/t").equal(mOriginal));

    // Both places are known from then on, whatever they are called.
    Track_t known = Load();
    Save(known, L"other/../other/t");
    // The nonsense is the first file, the save above made the second and `known` adds the third.
    // Under the other spelling it adds none, as it remembers the file it has there.
    EXPECT_EQ(Names(L"other/TrackSegments").size(), 3u);
    Save(known, L"other/t");
    EXPECT_EQ(Names(L"other/TrackSegments").size(), 3u);
    plat::fs::Remove(Narrow(mFolder + mSide));
    EXPECT_TRUE(known.equal(mOriginal));
}

TEST_F(TrackFiles, ADuplicateNeedsNoFileOfItsOriginal) {
    Track_t copy = Load();
    copy.Duplicate();
    plat::fs::Remove(Narrow(mFolder + mSide));
    Save(copy);
    EXPECT_TRUE(Load().equal(mOriginal));
}

TEST_F(TrackFiles, AFileThatCannotBeWrittenStopsTheSave) {
    Track_t track = Load();
    track.reverse();
    // First the folder is absent, then it's there without a segments folder. The second save must
    // not leave a record that refers to a side file which was never written.
    EXPECT_THROW(Save(track, L"missing/t"), base::file::Exception_t);
    plat::fs::CreateFolders(Narrow(mFolder + L"missing"));
    EXPECT_THROW(Save(track, L"missing/t"), base::file::Exception_t);
    EXPECT_TRUE(Names(L"missing").empty());
    Save(track);
    EXPECT_TRUE(Load().equal(track));
}

TEST_F(TrackFiles, WithoutASoundFileTheRecordStaysAsItWas) {
    const std::string record = Content(L"t");
    const std::string side = Content(mSide);
    for (const std::string& bytes : {std::string("no header at all"), side.substr(0, 500)}) {
        Put(mSide, bytes);
        Track_t track = Load();
        EXPECT_EQ(track[249].Position, mOriginal[249].Position);
        EXPECT_FALSE(track.ContainsAnyTimeInfo());
        EXPECT_FALSE(track.Stats().totalTime);
        // Duplicate finds no points to take over, so the track must keep its tie to the side file:
        // the record saved next is the same to the byte.
        track.Duplicate();
        Save(track);
        EXPECT_EQ(Content(L"t"), record);
        EXPECT_EQ(Content(mSide), bytes);

        // It may come later. An edit looks for it again.
        const auto point = track.begin();
        Put(mSide, side);
        track.push_back(mOriginal[0]);
        EXPECT_EQ(point->Time, mOriginal[0].Time);
        track.erase(std::prev(track.end()), track.end(), false);
        EXPECT_TRUE(track.equal(mOriginal));
    }

    Put(mSide, "damaged");
    Track_t edited = Load();
    edited.push_back(Trackpoint_t({1, 2}));
    Save(edited);
    EXPECT_EQ(Load().size(), 251u);
    EXPECT_FALSE(Load().ContainsAnyTimeInfo());
    EXPECT_EQ(Content(mSide), "damaged");
}

TEST_F(TrackFiles, StoredNamesReachNoOtherFile) {
    std::string record = Content(L"t");
    const std::string identity = Names(L"TrackSegments").at(0);
    // Seen from the segments folder this name leads to `precious` in the folder above. Neither
    // loading, saving nor the cleanup of a sonar file may touch it.
    Put(L"t", record.replace(record.find(identity), identity.size(), "../precious"));
    Put(L"precious", "mine");
    Track_t track = Load();
    Save(track);
    track.SonarFileName(mFolder + L"precious");
    EXPECT_FALSE(track.CleanupSonarFile());
    EXPECT_EQ(Content(L"precious"), "mine");
}

TEST_F(TrackFiles, BadInput) {
    Points_t points = RandomWalk(6);
    points[3].NewSegment = true;
    points[4].Accelerations[5] = {1, 2, 3};
    Track_t sound = TrackOf(points);
    sound.StartingLine({{1, 2}, {3, 4}});
    sound.DeviceStats(DeviceTrackStats_t());
    for (const Form_t& form : {Form_t{188}, Form_t{160, 101}}) {
        ForEachDamaged(Written(sound, form), [&](const std::string& bytes) {
            Track_t track;
            // Both branches of the conditional have to be void, hence the lambda that is called at
            // once. Input that is refused must leave the track empty, not half filled.
            ReadInto(track, bytes, form) ? WalkAndSave(track)
                                         : [&] { EXPECT_TRUE(track.empty()); }();
        });
    }
    Save(sound, L"other/t");
    const std::wstring side =
        L"other/TrackSegments/" + plat::ReadableWide(Names(L"other/TrackSegments").at(0));
    const NamedFiles_t files = {{"record", Content(L"other/t").substr(HeaderBytes().size())},
                                {"side", Content(side)}};
    ForEachDamagedFile(files, [&](const NamedFiles_t& damaged) {
        // The temporary stream is closed at the end of this statement, so the whole file is
        // written before the record is read.
        std::ofstream(Narrow(mFolder + side)) << damaged.at("side");
        if (Track_t track; ReadInto(track, damaged.at("record"), {.folder = mFolder + L"other/"})) {
            WalkAndSave(track);
        }
    });
}
