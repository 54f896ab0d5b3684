/*
 * Takes user data images through whole round trips: the fixture fills a database, Written() makes
 * an image of it, and Read() merges an image into an empty database and lists the names that
 * arrive. plain_image takes images apart and builds odd ones, so that the tests can look at
 * partitions and files directly. Written() and ReadInto() share the one file at mPath, so a test
 * keeps an image as a string and not as a file. mBox and mPhases gather text over several calls; a
 * test that expects an exact message empties the box first.
 */
#include "DXH/files/adm_image.h"

#include "ADM/exception.h"
#include "DSK/disk.h"
#include "DXH/testing.h"
#include "DXH/transfer/xfer_types.h"
#include "FIL/error.h"
#include "GLO/exception.h"
#include "THR/cancel.h"
#include "THR/progress.h"
#include "UDB/database/testing.h"
#include "support/damaged_input.h"
#include "support/full_disk.h"
#include "support/memory_media.h"
#include "support/plain_image.h"

using namespace udb::testing;

namespace {

constexpr std::size_t cVersionHigh = 1;  // its place in an .adm file

const dxh::XferTypes_t cAll{true};

class KeptPhases_t : public dxh::AdmImagePhaseChangeIntf_t {
public:
    void TransferringWaypoints() override { text += "waypoints "; }
    void TransferringProximityWaypoints() override { text += "alarms "; }
    void TransferringRoutes() override { text += "routes "; }
    void TransferringTracks() override { text += "tracks "; }

    std::string text;
};

class AdmImage : public DatabaseFixture_t {
protected:
    // None of these waypoints has a proximity distance, so images of this data hold no
    // USERDATA.PRX until a test adds such a waypoint.
    AdmImage() {
        AddWaypoint(L"Start", At(1, 1));
        AddWaypoint(L"End", At(2, 2));
        AddRoute(L"Trip", {L"Start", L"End"});
        mDb.trk_insert(Trk(L"Walk"), TrackThrough({At(4, 4), At(5, 5)}));
    }

    // The default limit is 4 << 20 = 4,194,304 bytes, which leaves room for the fixture's data. An
    // exception from the writer passes through before the file is looked at.
    std::string Written(const dxh::XferTypes_t& types, std::uint64_t largestSize = 4 << 20) {
        dxh::WriteAdmFile(mBox, mCancel, mDb, types, L"Model X", largestSize, mPath);
        return Content(L"a.adm");
    }
    // Overwrites the file that Written() left. The caller owns the database, so it can still look
    // into it after an exception.
    void ReadInto(udb::Database_t& database, const std::string& image,
                  const dxh::XferTypes_t& types = cAll) {
        Put(L"a.adm", image);
        dxh::ReadAdmFile(mBox, mProgress, mCancel, mPath, types, database);
    }
    // Names are split by kind as waypoints/routes/tracks, and a kind without data leaves its part
    // empty: "//Walk" is one track alone, "//" is nothing at all.
    std::string Read(const std::string& image, const dxh::XferTypes_t& types = cAll) {
        udb::Database_t database;
        ReadInto(database, image, types);
        return NamesIn(database.Waypoints()) + "/" + NamesIn(database.Routes()) + "/" +
               NamesIn(database.Tracks());
    }

    // Puts the database into an image that is there.
    std::string Added(const std::string& image) {
        const auto media = MemoryMedia_t::Writable(image);
        dsk::Disk_t disk(media, 4);
        dxh::WriteAdmImage(mProgress, mPhases, mDb, cAll, disk);
        // WriteAdmImage() leaves the commit to its caller, so it must come before the bytes are
        // taken.
        disk.Commit();
        return media->bytes;
    }

    // Must name the same file as the literals in Written() and ReadInto().
    const std::wstring mPath = mFolder + L"a.adm";
    thr::Progress_t mProgress;
    thr::CancelRequestedFunctor_t mCancel;
    dxh::testing::KeptMessages_t mBox;
    KeptPhases_t mPhases;
};

std::string FilesOf(const plain_image::Partition_t& partition) {
    std::string names = partition.label + ":";
    for (const auto& [name, content] : partition.files) {
        names += " " + name;
    }
    return names;
}

}  // namespace

TEST_F(AdmImage, HoldsAFileForEachKind) {
    // The second flag selects waypoints and the fifth tracks, as the results below show.
    const dxh::XferTypes_t waypoints(false, true, false, false, false);
    const dxh::XferTypes_t tracks(false, false, false, false, true);
    const std::string image = Written(cAll);
    const auto partitions = plain_image::Read(image);
    ASSERT_EQ(partitions.size(), 1u);
    EXPECT_EQ(FilesOf(partitions[0]), "USERDATA: USERDATA.RTE USERDATA.TRK USERDATA.WPT");
    // With a total of 9 set beforehand, reading three kinds of data must still leave the count of
    // completed steps at 1.
    mProgress.Total(9);
    EXPECT_EQ(Read(image), "End,Start/Trip/Walk");
    EXPECT_EQ(mProgress.Completed(), 1u);
    EXPECT_EQ(Read(image, tracks), "//Walk");
    EXPECT_EQ(Read(Written(waypoints)), "End,Start//");

    // One waypoint with a proximity is enough for a USERDATA.PRX beside the USERDATA.WPT, though
    // only waypoints are asked for.
    udb::Waypoint_t rock(At(3, 3));
    rock.Proximity(50.F);
    mDb.wpt_insert(Wpt(L"Rock"), rock);
    const std::string warning = Written(waypoints);
    EXPECT_EQ(FilesOf(plain_image::Read(warning)[0]), "USERDATA: USERDATA.PRX USERDATA.WPT");
    EXPECT_EQ(Read(warning), "End,Rock,Start//");
    EXPECT_EQ(mBox.text, L"");
}

TEST_F(AdmImage, MapsStayAndAreNotTakenForUserData) {
    // The USERDATA.WPT in the first case holds no waypoints. Taken for user data it would be
    // refused as damaged, so "//" without an exception shows that the partition was passed over.
    const struct {
        const char* what;
        plain_image::Files_t files;
    } cases[] = {
        {"a list of maps", {{"KORVENDA.KVX", "maps"}, {"USERDATA.WPT", "no waypoints"}}},
        {"a map without a list", {{"12345678.RGN", "a"}, {"12345678.TRE", "b"}}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        const std::string maps = plain_image::Write({{.files = c.files}});
        EXPECT_EQ(Read(maps), "//");
        const std::string both = Added(maps);
        const auto partitions = plain_image::Read(both);
        ASSERT_EQ(partitions.size(), 2u);
        EXPECT_EQ(partitions[0].files, c.files);
        EXPECT_EQ(FilesOf(partitions[1]), "USERDATA: USERDATA.RTE USERDATA.TRK USERDATA.WPT");
        EXPECT_EQ(Read(both), "End,Start/Trip/Walk");
        EXPECT_EQ(Read(Added(both)), "End,Start/Trip/Walk") << "replaced";
    }
    // The text has grown over all calls of Added(), so only the first is compared: "waypoints "
    // has 10 characters, "routes " and "tracks " have 7 each, together 24. No proximity waypoints
    // are announced, since there are none.
    EXPECT_EQ(mPhases.text.substr(0, 24), "waypoints routes tracks ");
}

TEST_F(AdmImage, AFullDeviceIsToldOnce) {
    for (const std::uint64_t room : {0, 511, 512, 20000}) {
        SCOPED_TRACE(room);
        EXPECT_THROW(Written(cAll, room), glo::ExitThread_t);
        // Emptying the box in each round makes the exact comparison prove that the message came
        // once.
        EXPECT_EQ(std::exchange(mBox.text, {}), L"There isn't enough room on Model X.");
    }
    // This limit is above 4,294,967,295, the most that 32 bits can hold.
    EXPECT_EQ(Read(Written(cAll, 5'000'000'000)), "End,Start/Trip/Walk");
}

TEST_F(AdmImage, OneThatCouldNotBeWrittenIsNotTakenForGood) {
    // The limit for the image stays at its default, so the failure comes from the disk. That is a
    // file error, not the end of the thread that a full device brings.
    const FullDisk_t full(100'000);
    EXPECT_THROW(Written(cAll), base::file::Exception_t);
}

TEST_F(AdmImage, DamageIsToldOnceAndChangesNothing) {
    const std::string sound = Written(cAll);
    const plain_image::Files_t files = plain_image::Read(sound)[0].files;
    // Only the tracks are exchanged. The waypoints and routes stay readable, so a reader that kept
    // them despite the bad tracks would fail the last two expectations.
    const auto withTracks = [&](const std::string& tracks) {
        plain_image::Files_t changed = files;
        changed["USERDATA.TRK"] = tracks;
        return plain_image::Write({{.files = changed, .label = "USERDATA"}});
    };
    std::string newer = files.at("USERDATA.TRK");
    // A 1 in this byte makes the format newer than the reader knows, while the rest of the file
    // stays as it was.
    newer[cVersionHigh] = 1;
    const std::wstring damaged = L"The user data on the device is damaged.";

    // The same database goes through all three failures, and its one waypoint must be all that it
    // holds afterwards.
    udb::Database_t database;
    database.wpt_insert(Wpt(L"Mine"), {});
    EXPECT_THROW(ReadInto(database, "no image"), dsk::BadStream_t);
    EXPECT_EQ(std::exchange(mBox.text, {}), damaged);
    EXPECT_THROW(ReadInto(database, withTracks("no tracks")), adm::InvalidFileFormat_t);
    EXPECT_EQ(std::exchange(mBox.text, {}), damaged);
    EXPECT_THROW(ReadInto(database, withTracks(newer)), adm::VersionMismatch_t);
    EXPECT_EQ(mBox.text.find(L"The user data on the device needs a newer version of "), 0u);
    EXPECT_EQ(NamesIn(database.Waypoints()), "Mine");
    EXPECT_TRUE(database.Routes().empty());
}

// Every damage is one of the errors that callers know.
TEST_F(AdmImage, MutatedImagesAreReadOrRefused) {
    const plain_image::Files_t files = plain_image::Read(Written(cAll))[0].files;
    // The fixed layout keeps the places below valid: the third range ends at 4096 + 5 * 512 =
    // 6656, which is 13 * 512, where the fourth begins. Change these numbers together.
    const std::string sound =
        plain_image::Write({{.files = files, .label = "USERDATA", .blocks = 40, .rootBlocks = 13}});
    // A damaged image may still be readable, so no exception is fine too. After a refusal the
    // database must be empty; an exception of another kind is not caught here.
    const auto read = [&](const std::string& image) {
        mBox.text.clear();
        udb::Database_t database;
        try {
            ReadInto(database, image);
        } catch (const dsk::BadStream_t&) {
            EXPECT_TRUE(database.empty());
        } catch (const fil::BadFilePosition_t&) {
            EXPECT_TRUE(database.empty());
        } catch (const adm::Exception_t&) {
            EXPECT_TRUE(database.empty());
        }
    };
    ForEachDamaged(sound, read, {.cuts = 100, .mutations = 500, .places = {}});
    // The header, the root directory's records, and the beginning of each file.
    ForEachDamaged(
        sound, read,
        {.seed = 2,
         .cuts = 0,
         .mutations = 1500,
         .places = {{0, 131}, {446, 512}, {4096, 4096 + 5 * 512}, {13 * 512, 20 * 512}}});
}
