// MTP devices that are pulled out, or busy for a moment, in the middle of a transfer.
#include <gmock/gmock.h>

#include <algorithm>
#include <filesystem>
#include <functional>

#include "ADV/adventure.h"
#include "BIN/stringstream.h"
#include "DXH/files/adventure_files.h"
#include "DXH/files/photo_files.h"
#include "DXH/mtp/mtp_device_manager.h"
#include "DXH/testing.h"
#include "GDI/images/image.h"
#include "JNX/testing.h"
#include "UDB/database/testing.h"
#include "XIF/geotagging.h"
#include "support/emulated_mtp_device.h"

using namespace udb::testing;

namespace {

namespace fs = std::filesystem;

constexpr char cUnplug[] = "unplug";
constexpr char cBusy[] = "refuse 0x2019";

// Puts files on an emulated card before each test, then runs the same transfer again and again,
// with trouble one answer later each time. Try first takes the result of a calm run as the truth.
// A troubled run may fail openly or give the same result, but a wrong result that claims success
// fails the test.
class MtpTrouble : public DatabaseFixture_t {
protected:
    MtpTrouble() {
        mDevice.Put("card/Id.txt", "x");
        mDevice.Put("card/DCIM/a.jpg", Photo(L"Lake"));
        mDevice.Put("card/DCIM/b.jpg", Photo(L"Peak"));
        mDevice.Put("card/mine.jnx", jnx::testing::SmallFile("Mine", 9999));
        mDevice.Put("card/Alps.kml",
                    "<kml xmlns='http://www.opengis.net/kml/2.2'><GroundOverlay><Icon><href>"
                    "http://maps.example/a.png</href></Icon><LatLonBox><north>47</north>"
                    "<south>46</south><east>8</east><west>7</west></LatLonBox></GroundOverlay>"
                    "</kml>");
        udb::Track_t track = TrackThrough({At(1, 1), At(2, 2)});
        for (const std::string name : {"1", "2"}) {
            adv::Adventure_t adventure(Trk(L"Walk"), track, L"Model X", name);
            adventure.Title(L"Up and down");
            adventure.Difficulty(1);
            adventure.WriteAdvFile(mFolder + L"walk.adv");
            mDevice.Put("card/Brelko/Adventures/" + name + ".adv", Content(L"walk.adv"));
        }
    }

    // Works in photo.jpg and leaves it there. After the constructor it holds the last photo made,
    // Peak, which SendingAPhoto sends.
    std::string Photo(const std::wstring& description) const {
        bin::stringstream jpeg;
        gdi::BlankImage()->ImageToJpgStream(jpeg, false);
        Put(L"photo.jpg", jpeg.str());
        xif::UpdatePhotoExifData(At(1, 1), {}, description, mFolder + L"photo.jpg");
        return Content(L"photo.jpg");
    }

    // Gives a text that tells all that has come.
    using Transfer_t = std::function<std::string(const dxh::Device_t&, udb::Database_t& received,
                                                 const dxh::TransferContext_t&)>;
    struct Result_t {
        bool isOk = false;  // no error, and nothing told to the user
        std::string received;
    };

    // The device does well for so many answers, then gets into trouble once.
    Result_t Run(const Transfer_t& transfer, int goodAnswers, const std::string& trouble) {
        // Runs must not help each other: the cache is emptied so that files of the last run can't
        // pass for received ones, and the device is plugged in again, as the last run may have
        // ended with it pulled out.
        fs::remove_all(Narrow(mCache));
        dxh::MtpDeviceManager().EraseDevices();
        mDevice.Tell("calm\nplug");
        // The device is found before the script is sent, so the trouble strikes in the transfer
        // and not in the search.
        const auto card = dxh::MtpDeviceManager().SearchDevices().at(0);
        std::string script;
        for (int i = 0; i < goodAnswers; ++i) {
            script += "on Any none\n";
        }
        mDevice.Tell(script + "on Any " + trouble);

        Result_t result;
        udb::Database_t received;
        thr::CancelRequestedFunctor_t nobodyCancels;
        dxh::TransferProgress_t progress;
        dxh::testing::KeptMessages_t box;
        try {
            result.received = transfer(*card, received, {nobodyCancels, progress, box});
            result.isOk = box.text.empty();
        } catch (const base::except::Exception_t&) {
        } catch (const glo::ExitThread_t&) {
        }
        // A busy device may be reported in the box, but an unplugged one must not be.
        EXPECT_TRUE(trouble != cUnplug || box.text.empty()) << plat::ReadableUtf8(box.text);
        return result;
    }

    // Since it was last told something.
    int AnswersOfDevice() const {
        const std::string transcript = mDevice.Transcript();
        int count = 0;
        // Starts at the last "done " and steps from response to response. The step that finds no
        // more is counted too, hence the - 1 below: two responses make three steps. Without a
        // "done " the result is -1, which Try rejects.
        for (std::size_t at = transcript.rfind("done "); at != transcript.npos; ++count) {
            at = transcript.find("< response", at + 1);
        }
        return count - 1;
    }

    // Makes the trouble at each answer in turn: the transfer ends with an error or with the truth.
    void Try(const std::vector<std::string>& troubles, const Transfer_t& transfer) {
        mDevice.Run([&] {
            const Result_t expected = Run(transfer, 0, "none");
            ASSERT_TRUE(expected.isOk);
            const int answers = AnswersOfDevice();
            // With too few answers the loops below would pass while testing hardly anything.
            ASSERT_GT(answers, 2);
            for (const std::string& trouble : troubles) {
                // A failure ends the runs for the remaining troubles too, as HasFailure stays
                // true.
                for (int i = 0; i < answers && !HasFailure(); ++i) {
                    SCOPED_TRACE(trouble + " after " + std::to_string(i));
                    const Result_t result = Run(transfer, i, trouble);
                    EXPECT_TRUE(!result.isOk || result.received == expected.received)
                        << result.received;
                }
            }
        });
    }

    const std::wstring mCache = mFolder + L"cache/";
    EmulatedMtpDevice_t mDevice{"storage 1 4 card Card"};
};

}  // namespace

TEST_F(MtpTrouble, ReceivingAPhoto) {
    Try({cUnplug, cBusy}, [&](const auto& device, auto& received, const auto& context) {
        device.ReceiveGeotaggedPhoto(received, L"DCIM/a.jpg", mCache, context);
        return NamesIn(received.Waypoints());
    });
}

TEST_F(MtpTrouble, ReceivingLinkedPhotos) {
    Try({cUnplug, cBusy}, [&](const auto& device, auto& received, const auto& context) {
        udb::Waypoint_t linked;
        linked.Links(udb::Links_t({L"DCIM/a.jpg", L"DCIM/b.jpg"}));
        received.wpt_insert(Wpt(L"Camp"), linked);
        // Run empties the cache, so the file is put back inside the transfer. The name a.jpg is
        // thus taken before the photos are asked for.
        Put(L"cache/a.jpg", mDevice.Content("card/DCIM/a.jpg"));  // from an earlier transfer
        dxh::ReceiveLinkedPhotos(device.GetFileXferIntf(), received, mCache, context);
        std::string descriptions;
        // Reads the files that the links point to after the transfer, so a link to a wrong photo
        // changes the text.
        for (const std::wstring& link : received.wpt_begin()->second.Links()) {
            descriptions += plat::ReadableUtf8(xif::Image_t(link).Description());
        }
        return descriptions;
    });
}

TEST_F(MtpTrouble, ReceivingOverlays) {
    Try({cUnplug, cBusy}, [&](const auto& device, auto& received, const auto& context) {
        device.ReceiveKmlOverlay(received, L"Alps.kml", mCache, context);
        // Both overlays come in one transfer and their names are joined, so the loss of either one
        // shows.
        device.ReceiveJnxOverlay(received, L"mine.jnx", mCache, context);
        return NamesIn(received.KmlOverlays()) + NamesIn(received.RasterOverlays());
    });
}

// One that can't be had is passed over, so only the device's end is an error.
TEST_F(MtpTrouble, FindingAdventures) {
    Try({cUnplug}, [&](const auto& device, auto&, const auto&) {
        dxh::Adventures_t adventures;
        dxh::DiscoverAdventures(device.GetFileXferIntf(), adventures);
        // The count is enough to show that an adventure was dropped without an error.
        return std::to_string(adventures.size());
    });
}

TEST_F(MtpTrouble, SendingAPhoto) {
    Try({cUnplug, cBusy}, [&](const auto& device, auto&, const auto& context) {
        udb::Waypoint_t waypoint(At(1, 1));
        waypoint.ResetPhotoImage(mFolder + L"photo.jpg");
        udb::Database_t photo;
        photo.wpt_insert(Wpt(L"Peak", udb::WaypointType_t::Photo), waypoint);
        // Set back to old content in each run; otherwise the photo left by the run before would
        // look like a successful sending.
        mDevice.Put("card/DCIM/a.jpg", "old");
        device.SendGeotaggedPhoto(photo, L"DCIM/a.jpg", context);
        return mDevice.Content("card/DCIM/a.jpg");
    });
}
