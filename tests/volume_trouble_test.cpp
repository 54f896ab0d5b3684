// Cards that are changed, pulled out or go bad in the middle of a transfer.
#include <algorithm>
#include <filesystem>
#include <fstream>
#include <functional>
#include <map>

#include "BIN/stringstream.h"
#include "DXH/kinds/testing.h"
#include "FITEX/testing.h"
#include "GDI/images/image.h"
#include "WIN/files/temp_file.h"
#include "XIF/geotagging.h"
#include "support/troubled_volume.h"

using namespace udb::testing;

namespace {

namespace fs = std::filesystem;

using Files_t = std::map<std::string, std::string>;  // contents by path

// Keys are paths relative to the folder, so volumes that lie in different places can be compared
// with each other. Folders are not listed, so an empty one that a transfer leaves behind goes
// unnoticed.
Files_t FilesIn(const std::string& folder) {
    Files_t files;
    for (const auto& entry : fs::recursive_directory_iterator(folder)) {
        if (entry.is_regular_file()) {
            std::ifstream in(entry.path(), std::ios::binary);
            files[fs::relative(entry.path(), folder)] = {std::istreambuf_iterator<char>(in), {}};
        }
    }
    return files;
}

// Dates excepted, which two runs write differently.
bool AreAlike(const std::string& a, const std::string& b) {
    // Bytes are compared place by place, so a byte put in or left out changes the size and fails
    // whatever this limit says.
    constexpr int cBytesOfDates = 80;
    int differences = 0;
    for (std::size_t i = 0; i < std::min(a.size(), b.size()); ++i) {
        differences += a[i] != b[i];
    }
    return a.size() == b.size() && differences <= cBytesOfDates;
}

// A second of the year 2021, and one point.
std::string Activity(const std::string& second) {
    // The argument is a pair of hex digits spliced into the record, so 00, 01 and 02 in Fill give
    // three records that differ in this one byte.
    return FitFileWith(
        FromHex("40 0000 1400 03 fd0486 000485 010485  00" + second + "ca9a3b 00000020 00000040"));
}

// Run fills a fresh volume and does one transfer with one trouble at a given call. Try repeats
// that with the trouble one call later each time, until the transfer ends before the trouble
// comes, and Compare holds each outcome against a run without trouble.
class VolumeTrouble : public DatabaseFixture_t {
protected:
    VolumeTrouble() {
        AddWaypoint(L"New", At(1, 1));
        mDb.trk_insert(Trk(L"Walk"), TrackThrough({At(4, 4), At(5, 5)}));
    }
    // mkdtemp has put the real name into mMedia, so this removes the volume together with its
    // siblings ".other" and ".gone".
    ~VolumeTrouble() override { fs::remove_all(mMedia); }

    // Call it before TryBoth, since Fill writes mPhoto to each volume. The content is read back
    // after the Exif update, so that mPhoto holds the position and the name too.
    void PutPhoto() {
        bin::stringstream jpeg;
        gdi::BlankImage()->ImageToJpgStream(jpeg, false);
        Put(L"photo.jpg", jpeg.str());
        xif::UpdatePhotoExifData(At(1, 1), {}, L"Lake", mFolder + L"photo.jpg");
        mPhoto = Content(L"photo.jpg");
    }

    // Card or unit, as the user finds them before the trouble.
    glo::SmartPtr_t<dxh::FileDevice_t> Find(bool isUnit) const {
        const std::wstring root = plat::ReadableWide(mVolume + "/");
        if (isUnit) {
            return new dxh::BrelkoMassStorage_t(root, root + L"Brelko/BrelkoDevice.xml",
                                                dxh::BrelkoDeviceFileFactory_t());
        }
        return new dxh::RemovableMedia_t(root, L"Card");
    }
    // Both volumes of a run get the same files, apart from the id that tells one from the other.
    // What an earlier run left is removed first.
    void Fill(const std::string& volume, const std::string& id, bool isUnit) const {
        fs::remove_all(volume);
        const auto put = [&](const std::string& name, const std::string& content) {
            fs::create_directories(fs::path(volume + "/" + name).parent_path());
            std::ofstream(volume + "/" + name, std::ios::binary) << content;
        };
        if (isUnit) {
            std::string description = dxh::testing::DescriptionFile(
                dxh::testing::DataType("GPSData", "http://www.topografix.com/GPX/1/1", "Brelko/GPX",
                                       "userdata", "gpx", "InputOutput") +
                dxh::testing::DataType("FIT_TYPE_4", "FIT", "Brelko/Activities", "*", "fit",
                                       "OutputFromUnit"));
            // Just the start of the number is replaced, and the digits after 77 stay. The
            // description must contain this text: if find fails, replace throws std::out_of_range.
            description.replace(description.find("<Id>77"), 6, "<Id>" + id);
            put("Brelko/BrelkoDevice.xml", description);
        } else {
            put("Id.txt", id);
        }
        put("Brelko/GPX/userdata.gpx",
            "<gpx xmlns='http://www.topografix.com/GPX/1/1' version='1.1' creator='x'>"
            "<wpt lat='3' lon='4'><name>Old</name></wpt></gpx>");
        put("Brelko/qmapsupp.img", "old maps");
        put("photo.jpg", mPhoto);
        for (const std::string second : {"00", "01", "02"}) {
            put("Brelko/Activities/" + second + ".fit", Activity(second));
        }
    }

    using Transfer_t = std::function<void(const dxh::FileDevice_t&, udb::Database_t& received,
                                          const dxh::TransferContext_t&)>;
    struct Result_t {
        bool isOk = false;  // no error, and nothing told to the user
        // Waypoint names, a slash and the number of tracks: one waypoint Old and no track give
        // "Old/0".
        std::string received;
        Files_t volume;
    };
    Result_t Run(const Transfer_t& transfer, bool isUnit, VolumeTrouble_t::Kind_t kind, int call,
                 bool& hasHappened) {
        // A ".gone" folder from the run before would be taken below for a volume that was pulled
        // out in this one. The cache goes too, so that no run starts with a photo that another
        // received.
        fs::remove_all(mVolume + ".gone");
        fs::remove_all(Narrow(mFolder + L"cache"));
        Fill(mVolume, "1", isUnit);
        Fill(mVolume + ".other", "2", isUnit);
        // Compare reads mBefore after this run, so it must be called before the next Run
        // overwrites it.
        mBefore = FilesIn(mVolume);
        // Read in advance, because the other volume may be in the place of the first by the end.
        const Files_t other = FilesIn(mVolume + ".other");
        const auto device = Find(isUnit);

        Result_t result;
        udb::Database_t received;
        thr::CancelRequestedFunctor_t nobodyCancels;
        dxh::TransferProgress_t progress;
        dxh::testing::KeptMessages_t box;
        {
            // The trouble lasts for this block. HasHappened must be asked inside it, and the files
            // are read back after it, when the trouble object is gone.
            const VolumeTrouble_t trouble(kind, call, mVolume, mVolume + ".other");
            try {
                transfer(*device, received, {nobodyCancels, progress, box});
                // An exception skips this line and leaves isOk false. A transfer that returns but
                // has told the user something is not ok either.
                result.isOk = box.text.empty();
            } catch (const base::except::Exception_t&) {
            } catch (const glo::ExitThread_t&) {
            }
            hasHappened = trouble.HasHappened();
        }
        result.received =
            NamesIn(received.Waypoints()) + "/" + std::to_string(received.Tracks().size());
        // The volume that was filled is now under ".gone", so that is where its files are judged.
        // What stands in its place must be the untouched other volume after an exchange, and
        // otherwise hold no files: nothing may be written to the wrong place.
        const bool isGone = fs::exists(mVolume + ".gone");
        result.volume = FilesIn(isGone ? mVolume + ".gone" : mVolume);
        if (isGone) {
            const Files_t expected = kind == VolumeTrouble_t::Exchanged ? other : Files_t();
            EXPECT_EQ(FilesIn(mVolume), expected) << "what is in its place";
        }
        return result;
    }

    // After a failure on the card the unit gets just its run without trouble and one with a bad
    // sector, as HasFailure then ends both loops in Try.
    void TryBoth(const Transfer_t& transfer) {
        Try(false, transfer);
        Try(true, transfer);
    }
    // Makes trouble at each call that touches the volume: each kind in turn, or all of them when
    // TROUBLE is set.
    void Try(bool isUnit, const Transfer_t& transfer) {
        SCOPED_TRACE(isUnit ? "unit" : "card");
        const VolumeTrouble_t::Kind_t kinds[] = {VolumeTrouble_t::Dead, VolumeTrouble_t::Pulled,
                                                 VolumeTrouble_t::Exchanged};
        bool hasHappened = false;
        // With the largest int as the call the trouble is out of reach, so the kind does not
        // matter. This run shows what the transfer does when left alone.
        const Result_t expected = Run(transfer, isUnit, VolumeTrouble_t::Dead,
                                      std::numeric_limits<int>::max(), hasHappened);
        ASSERT_TRUE(expected.isOk);
        const auto compare = [&](VolumeTrouble_t::Kind_t kind, int call) {
            SCOPED_TRACE("trouble " + std::to_string(kind) + " at " + std::to_string(call));
            Compare(Run(transfer, isUnit, kind, call, hasHappened), expected);
            return hasHappened && !HasFailure();
        };
        // Bad sectors are counted by file, not by call. The loop ends with the first number for
        // which no trouble came, and that last run is compared as well.
        for (int file = 1; compare(VolumeTrouble_t::BadSector, file);) {
            ++file;
        }
        // The loop above ends with false here, which would keep the next one from starting.
        hasHappened = true;
        for (std::size_t call = 1; hasHappened && !HasFailure(); ++call) {
            for (const auto kind : kinds) {
                // Call 1 gets Pulled, call 2 Exchanged, call 3 Dead, and so on in turn.
                if (kind == kinds[call % std::size(kinds)] || getenv("TROUBLE") != nullptr) {
                    compare(kind, static_cast<int>(call));
                }
            }
        }
    }
    void Compare(const Result_t& result, const Result_t& expected) const {
        // After an error the received data may be incomplete. Without one it must be the same as
        // in the undisturbed run.
        if (result.isOk) {
            EXPECT_EQ(result.received, expected.received);
        }
        for (const auto& [path, content] : result.volume) {
            const auto after = expected.volume.find(path);
            const bool isNew = after != expected.volume.end() && AreAlike(content, after->second);
            const bool isOld = mBefore.contains(path) && content == mBefore.at(path);
            const bool isLeftover = path.ends_with("_tmp");
            // A file the transfer does not touch is in the expected volume as well and counts as
            // new. Old content that should have been replaced is accepted just when the user
            // learned of the trouble.
            EXPECT_TRUE(isNew || isLeftover || (isOld && !result.isOk)) << path;
        }
        // Even a failed transfer may not lose a file: a leftover under a temporary name does not
        // make up for it.
        for (const auto& [path, content] : mBefore) {
            EXPECT_TRUE(result.volume.contains(path)) << path;
        }
    }

    // Must stay declared before mVolume, whose initializer lets mkdtemp replace the X's in this
    // string.
    std::string mMedia =  // in memory if possible: this writes thousands of volumes
        (fs::exists("/dev/shm") ? "/dev/shm/" : testing::TempDir()) + "trouble-XXXXXX";
    const std::string mVolume = mkdtemp(mMedia.data()) + std::string("/volume");
    std::string mPhoto;
    Files_t mBefore;
};

}  // namespace

// Each ends with an error or with the truth, and leaves whole files.

TEST_F(VolumeTrouble, SendingData) {
    // Nothing goes to received, so here the files on the volume decide.
    TryBoth([&](const auto& device, auto&, const auto& context) {
        device.SendDatabase(mDb, {false, true, false, false, false}, context);
    });
}

TEST_F(VolumeTrouble, ReceivingData) {
    TryBoth([&](const auto& device, auto& received, const auto& context) {
        device.ReceiveDatabase(received, dxh::XferTypes_t(true), context);
    });
}

TEST_F(VolumeTrouble, ReceivingActivities) {
    TryBoth([&](const auto& device, auto& received, const auto& context) {
        device.ReceiveFitnessDatabase(received, dxh::XferTypes_t(true), context);
    });
}

TEST_F(VolumeTrouble, SendingAPhoto) {
    PutPhoto();
    TryBoth([&](const auto& device, auto&, const auto& context) {
        // Made anew in each run, so that no run sees what another did to the database.
        udb::Database_t photo;
        udb::Waypoint_t waypoint(At(1, 1));
        waypoint.ResetPhotoImage(mFolder + L"photo.jpg");
        photo.wpt_insert(Wpt(L"Lake", udb::WaypointType_t::Photo), waypoint);
        device.SendGeotaggedPhoto(photo, L"New/b.jpg", context);
    });
}

TEST_F(VolumeTrouble, ReceivingAPhoto) {
    PutPhoto();
    TryBoth([&](const auto& device, auto& received, const auto& context) {
        device.ReceiveGeotaggedPhoto(received, L"photo.jpg", mFolder + L"cache/", context);
    });
}

TEST_F(VolumeTrouble, SendingMaps) {
    const win::SmartTempFile_t image(L"image", 0);
    // The temporary stream closes at the end of this statement, so the content is on disk before
    // the first transfer.
    std::ofstream(Narrow(image.Path())) << "new maps";
    Try(false, [&](const auto& device, auto&, const auto& context) {
        device.SendMapImage(image, {}, L"Maps", context);
    });
}

TEST_F(VolumeTrouble, ANewName) {
    // The context is not passed on, so the message box stays empty and just an exception can make
    // isOk false.
    Try(true, [](const auto& device, auto&, const auto&) { device.Rename(L"Mine"); });
}
