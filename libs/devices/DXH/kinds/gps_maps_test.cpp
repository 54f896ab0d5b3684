/*
 * Checks how maps reach a device, against a unit whose answers are scripted. A test lines up the
 * answers with Says(), calls an operation of ScriptedGps_t, and compares the packets that the unit
 * heard with the messages collected in Box_t. The answers are used up in order, so they have to be
 * scripted before the call and again for a second one. What was uploaded can be joined into a file
 * by SentImage() and read back as a list of maps.
 */
#include "BIN/stringstream.h"
#include "DSK/file_media.h"
#include "DXH/files/kvx_file.h"
#include "DXH/kinds/scripted_gps.h"
#include "DXH/transfer/xfer_types.h"
#include "MIC/image_databases.h"
#include "MPL/testing.h"
#include "TUI/message_box.h"
#include "TUI/progress_dialog.h"
#include "WIN/files/temp_file.h"

using namespace iox::testing;
using dxh::testing::ScriptedGps_t;

namespace {

// Elevation is left out of the images for such a unit; a test adds A914 to get it.
constexpr char cMapsAndWaypoints[] = "A100 D108 A900";

// The number of maps matters: a limit of 2 has to leave exactly one too many. Only the first map
// has elevation, which the test looks for under the name of its tile.
constexpr char cThreeMaps[] = R"(
    leaf 1
    tile A id=11
    line 6 0,0 50,50
    elevation 0 0,100 step=100
    samples 1 2
    samples 3 4
    leaf 2
    tile B id=12
    line 6 0,0 50,50
    leaf 3
    tile C id=13
    line 6 0,0 50,50
)";

// A unit's answer about its memory for maps.
struct MapRegion_t {
    // The defaults describe a unit that takes everything: it's ready, has 1 << 24 = 16777216 bytes
    // free and room for nine maps. A case changes just the one member that it's about.
    unsigned char state = 0;
    unsigned int space = 1 << 24;
    unsigned short limit = 9;

    iol::Frame_t Frame() const { return FrameOf(95, static_cast<short>(10), limit, space, state); }
};

// Scripted after the answer about the region, wherever an upload may begin.
const iol::Frame_t cReady = FrameOf(74, static_cast<short>(0));

struct Box_t : tui::MessageBoxIntf_t {
    int Ask(const std::wstring& message, std::uint32_t flags) override {
        // Messages are joined, so an empty text proves that none was shown, and a loop must empty
        // it between its cases.
        text += message;
        isQuestion = (flags & tui::gcButtonSetBits) == tui::gcYesNo;
        return answer;
    }

    std::wstring text;
    bool isQuestion = false;
    int answer = tui::Yes;
};

struct Dialog_t : tui::ProgressDlgIntf_t {
    void SetItemText(int, const std::wstring&) override {}
    void SetPercent(unsigned int) override {}
    void SetTitle(const std::wstring&) override {}
    void Begin() override {}
    void Mark() override {}
    void End() override { isAtEnd = true; }

    bool isAtEnd = false;
};

class GpsMaps : public DatabaseFixture_t {
protected:
    GpsMaps() { tdb::ProductDir_t::AllowMapInstallation(true); }

    dxh::TransferContext_t ContextFor(ScriptedGps_t& device) {
        // The context shares the unit's own cancel, so a test can set it, and count the pauses,
        // through the unit.
        return {device.unit.cancel, mProgress, mBox};
    }

    // What the unit was sent for its region, as a file.
    std::wstring SentImage(const ScriptedGps_t& device) {
        std::string image;
        for (const iol::Frame_t& frame : device.unit.Received()) {
            constexpr std::size_t cOffsetSize = 4;
            // Each data packet starts with four bytes of offset, which aren't part of the image.
            // Packets of other kinds add nothing, and the rest is joined in the order of arrival.
            image += frame.Id() == 36 ? BytesOf(frame).substr(cOffsetSize) : "";
        }
        Put(L"sent.img", image);
        return mFolder + L"sent.img";
    }

    dxh::TransferProgress_t mProgress;
    Box_t mBox;
};

// Each row of packets of one kind as a single one.
std::string Summary(const std::string& heard) {
    std::istringstream words(heard);
    std::string summary, last;
    for (std::string word; words >> word; last = word) {
        // Only neighbours are merged: "75 36 36 36 45" becomes "75 36 45 ". The blank after the
        // last word stays, so expected texts end with one.
        summary += word == last ? "" : word + " ";
    }
    return summary;
}

}  // namespace

TEST_F(GpsMaps, GoBeforeTheUsersData) {
    const mpl::testing::MadeFamily_t family(mpl::testing::gcProduct + cThreeMaps);
    mic::AddMapsInProductToDb(family.Product(), mDb);
    AddWaypoint(L"Camp");
    for (const bool takesElevation : {false, true}) {
        ScriptedGps_t device(std::string(cMapsAndWaypoints) + (takesElevation ? " A914" : ""));
        device.unit.Says(MapRegion_t().Frame());
        device.unit.Says(cReady);
        device.SendDatabase(mDb, dxh::XferTypes_t(true), ContextFor(device));
        // The region is filled (75, 36, 45) before the one waypoint follows (27=1, 35, 12=7). The
        // number of data packets depends on the size of the image, hence the summary.
        EXPECT_EQ(Summary(device.unit.Heard()), "10=63 75 36 45 27=1 35 12=7 ");
        EXPECT_GE(device.unit.cancel.pauses, 1);

        const std::wstring image = SentImage(device);
        // Names in the image are padded to eight characters and followed by a type of three, so
        // this is the elevation of tile A.
        EXPECT_EQ(takesElevation, Content(L"sent.img").find("A       DEM") != std::string::npos);
        udb::Database_t listed;
        dxh::ReceiveKvxFile(new mpl::FileMedia_t(image, true, {}, device.unit.cancel),
                            mFolder + L"list");
        ASSERT_TRUE(dxh::ReadKvxFile(mFolder + L"list", listed));
        // Reading the uploaded image back must give the same maps as were in the database.
        EXPECT_EQ(listed.Maps(), mDb.Maps());
    }
    EXPECT_EQ(mBox.text, L"");
}

TEST_F(GpsMaps, AreNotSentWhenTheUnitCannotTakeThem) {
    const mpl::testing::MadeFamily_t family(mpl::testing::gcProduct + cThreeMaps);
    mic::AddMapsInProductToDb(family.Product(), mDb);
    // Turns the question of state 4 into a refusal; the other cases don't depend on the answer.
    mBox.answer = tui::No;
    const struct {
        MapRegion_t region;
        std::wstring message;
    } cases[] = {
        {{.state = 1}, L"This device doesn't take maps."},
        {{.state = 2}, L"This device doesn't take maps."},
        {{.state = 3}, L"This device doesn't take maps now."},
        {{.state = 4}, L"The maps on this device came with it."},
        {{.limit = 2}, L"The device can't hold so many maps. Leave out 1 of them."},
        {{.space = 1000}, L"There isn't enough room on the device"},
    };
    for (const auto& c : cases) {
        ScriptedGps_t device(cMapsAndWaypoints);
        const auto context = ContextFor(device);
        device.unit.Says(c.region.Frame());
        EXPECT_THROW(device.SendDatabase(mDb, dxh::XferTypes_t(true), context), glo::ExitThread_t);
        // The question about the region is all that the unit hears. Nothing has been announced, so
        // it keeps its maps.
        EXPECT_EQ(device.unit.Heard(), "10=63");
        EXPECT_THAT(std::exchange(mBox.text, {}), ::testing::StartsWith(c.message));

        // The first call has used up the answer. Building an image separately must be refused with
        // the same message.
        device.unit.Says(c.region.Frame());
        win::SmartTempFile_t image(L"img", 0);
        EXPECT_THROW(device.BuildMapImage(mDb, image, context), glo::ExitThread_t);
        EXPECT_THAT(std::exchange(mBox.text, {}), ::testing::StartsWith(c.message));
        // The exceptions must not leave a link open.
        EXPECT_EQ(device.unit.openLinks, 0);
    }
}

TEST_F(GpsMaps, ThatCannotBeReadAreSkipped) {
    ScriptedGps_t device(cMapsAndWaypoints);
    device.unit.Says(MapRegion_t{.state = 3}.Frame());
    device.unit.Has(7, {D108(35, "Camp", 1)});
    device.ReceiveDatabase(mDb, dxh::XferTypes_t(true), ContextFor(device));
    // The request for places follows right after the refused one for maps, so the transfer goes
    // on.
    EXPECT_EQ(device.unit.Heard(), "10=63 10=7");
    EXPECT_THAT(mBox.text, ::testing::StartsWith(L"This device doesn't take maps now."));
    EXPECT_EQ(NamesIn(mDb.Waypoints()), "Camp");
}

// A unit that hears of its region for maps clears those that it has.
TEST_F(GpsMaps, StopWhenTheUserCancels) {
    const win::SmartTempFile_t image(L"img", 0);
    plat::fs::WriteFile(Narrow(image.Path()), std::string(500, 'x'));
    for (const bool hasBegun : {false, true}) {
        ScriptedGps_t device(cMapsAndWaypoints);
        device.unit.Says(MapRegion_t().Frame());
        device.unit.Says(cReady);
        struct Cancelling_t : dxh::TransferProgress_t {
            explicit Cancelling_t(thr::CancelRequested_t& cancel) : cancelRequested(cancel) {}
            // The first display of progress sets the cancel, which puts it in the middle of the
            // upload.
            void Update() const override { cancelRequested.Set(); }
            thr::CancelRequested_t& cancelRequested;
        } progress(device.unit.cancel);
        if (!hasBegun) {
            device.unit.cancel.Set();
        }
        const dxh::TransferContext_t context{device.unit.cancel, progress, mBox};
        EXPECT_THROW(device.SendMapImage(image, mDb, {}, context), glo::Terminate_t);
        // An image of 500 bytes takes two data packets, as the next test shows; here the upload
        // ends after one. A cancel that comes earlier stops it before the announcement, 75.
        EXPECT_EQ(device.unit.Heard(), hasBegun ? "10=63 75 36 45" : "10=63");
        EXPECT_NE(progress.Phase(), thr::TransferPhase_t::End);
    }
}

TEST_F(GpsMaps, MayComeFromElsewhere) {
    const std::vector<char> content(500, 'x');
    for (const bool fits : {true, false}) {
        ScriptedGps_t device(cMapsAndWaypoints);
        // The limit itself still fits: 500 bytes for an image of 500, then one byte less.
        device.unit.Says(MapRegion_t{.space = fits ? 500u : 499u}.Frame());
        device.unit.Says(cReady);
        bin::stringstream image(content);
        Dialog_t dialog;
        const auto send = [&] {
            device.SendSupplementalMapImage(image, 500, dialog, mBox, device.unit.cancel);
        };
        if (fits) {
            send();
            EXPECT_EQ(device.unit.Heard(), "10=63 75 36 36 45");
            EXPECT_EQ(device.unit.SendTimeouts().back(), 15000u);
            EXPECT_EQ(mBox.text, L"");
        } else {
            EXPECT_THROW(send(), glo::ExitThread_t);
            EXPECT_EQ(device.unit.Heard(), "10=63");
            // The size needed is rounded up and the free space down: 500 bytes become 1 KB and 499
            // bytes 0 KB, so the two numbers differ even when a single byte is missing.
            EXPECT_EQ(mBox.text,
                      L"There isn't enough room on the device: 1 KB are needed, 0 KB are free.");
        }
        // The dialog is brought to its end only by an upload that succeeds.
        EXPECT_EQ(dialog.isAtEnd, fits);
    }
}
