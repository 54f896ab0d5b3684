/*
 * Runs UsbGps_t against an emulated unit whose script says what it sends in answer to a packet,
 * and checks both the results and the transcript of what the unit heard. The update tests write
 * region files to the temporary directory and judge by the order of the packets for each region.
 * The last two tests need no unit: they check how capabilities are found from a protocol list and
 * how a transfer is shown in a dialog.
 */
#include "DXH/kinds/usb_gps.h"

#include <gmock/gmock.h>

#include <fstream>

#include "DXH/files/rgn_file.h"
#include "DXH/kinds/testing.h"
#include "DXH/transfer/ioa_progress_adapter.h"
#include "IOA/protocols.h"
#include "IOU/exception.h"
#include "TUI/message_box.h"
#include "support/emulated_unit.h"
#include "support/update_file.h"

namespace {

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;

constexpr char cLinkName[] = "1-2.3";

// Each call overwrites the same file, so a path from an earlier call then leads to the new
// contents. The stream is a temporary and closes at the end of its statement, so the file is
// complete before its path is returned.
std::wstring UpdateFile(const std::string& regions) {
    const std::string path = testing::TempDir() + "Update.RGN";
    std::ofstream(path) << gcUpdateFileHeader << regions;
    return {path.begin(), path.end()};
}

// What the unit was told of its regions.
std::string RegionPackets(const std::string& transcript) {
    std::istringstream lines(transcript);
    std::string packets;
    for (std::string line; std::getline(lines, line);) {
        // A line counts only if it begins with the arrow of a packet to the unit. Link messages
        // such as "released" drop out, which lets the cancel test compare whole runs exactly.
        const bool isOfRegion = line.starts_with("> 20.75 ") || line.starts_with("> 20.36 ") ||
                                line.starts_with("> 20.45 ");
        packets += isOfRegion ? line + "\n" : "";
    }
    return packets;
}

TEST(UsbGps, TellsWhoItIs) {
    // The product number 7 comes back padded in the part number 006-B0007-00. The unit id
    // 3900000000 is above 2147483647, so it would come out wrong if it passed through a signed
    // 32-bit number on the way.
    EmulatedUnit_t unit(
        "on 20.254\n send 20.255 u16:7 u16:420 \"Model X Software Version 4.20\"\n"
        " send 20.253 list:L001,A010,A100,D110,A201,D202,D110,D210\n"
        "on 0.5\n send 0.6 u32:3900000000");
    unit.Run([] {
        const dxh::UsbGps_t device(cLinkName);
        EXPECT_EQ(L"Model X (Unit ID 3900000000)", device.DisplayName());
        EXPECT_EQ(L"006-B0007-00", device.PartNumber());
        EXPECT_EQ(420, device.ModelVersion());
        EXPECT_EQ(3900000000u, device.UniqueDeviceId().unitId.GetValue());
        EXPECT_EQ((dxh::Capabilities_t{7, 8, 9, 10, 32}), device.Capabilities());
        EXPECT_FALSE(device.SupportsMapXfer(tui::DummyMessageBox()));
    });
}

TEST(UsbGps, IsAskedOverALinkOfItsOwnEachTime) {
    // The rule for 20.980 with 03 answers for region 3, and the one without data after it answers
    // for region 4. In the time, the bytes 0c 1f are month 12 and day 31, and 3b 3a are 59 minutes
    // and 58 seconds.
    EmulatedUnit_t unit(
        "on 20.254\n send 20.255 u16:7 u16:420 \"Model X\"\n send 20.253 list:L001,A010,A900,A908\n"
        "on 20.10 u16:5\n send 20.14 0c1f u16:2015 u16:23 3b3a\n"
        "on 20.10 u16:63\n send 20.95 u16:10 u16:2025 u32:1000 00\n"
        "on 20.10 u16:644\n send 20.1501 ff\n"
        "on 20.10 u16:685\n send 20.1523 u32:88\n"
        "on 20.980 03\n send 20.981 u64:8589934592 03\n"
        "on 20.980\n send 20.981 u64:0 04");
    unit.Run([&] {
        const dxh::UsbGps_t device(cLinkName);
        EXPECT_EQ(glo::Time_t(2015, 12, 31, 23, 59, 58), device.ReceiveTime());
        EXPECT_EQ(1000u, device.ReceiveMapSpace());
        EXPECT_EQ(88u, device.ReceiveDeviceDisconnectTimeout());
        // The unit sends a single byte, and the call still returns instead of throwing.
        EXPECT_EQ(0xFFFF, device.ReceiveInitFixData().third) << "its answer is cut short";
        thr::CancelRequestedFunctor_t nobodyCancels;
        // 1 << 33 is the 8589934592 of the script, which does not fit into 32 bits. Region 4 is
        // answered with size 0 and has to come out as unknown, not as a known size of 0.
        EXPECT_EQ(1ull << 33, device.ReceiveRegionSize(3, nobodyCancels).GetValue());
        EXPECT_FALSE(device.ReceiveRegionSize(4, nobodyCancels).IsKnown());
        device.Rename(L"Trail");
        // The name travels as its five characters and a closing zero byte. That "released" comes
        // last shows that the link was given up after the operation.
        EXPECT_THAT(unit.Transcript(), EndsWith("> 20.525 547261696c00\nreleased\n"));
    });
}

TEST(UsbGps, TakesTheRegionsOfUpdateFiles) {
    EmulatedUnit_t unit("on 20.36 times 1\n freeze 3500");  // while it writes its memory
    unit.Run([&] {
        const dxh::UsbGps_t device(cLinkName);
        dxh::TransferProgress_t progress;
        thr::CancelRequestedFunctor_t cancelRequested;
        const std::wstring path =
            UpdateFile(UpdateRegion(0, "all") + UpdateRegion(14, "system", 50));
        // The test makes no notes.txt, yet the transfer reaches its end: a name that is not that
        // of an update file is passed over. The missing file with the ending .rgn below makes the
        // call throw.
        device.SendUpdates({L"notes.txt", path}, cancelRequested, progress);
        EXPECT_EQ(thr::TransferPhase_t::End, progress.Phase());
        EXPECT_THAT(unit.Transcript(),
                    EndsWith("> 20.36 0000000073797374656d\n> 20.45 0e00\nreleased\n"));
        // Region 0 is in the file, but the unit must not hear of it.
        EXPECT_THAT(unit.Transcript(), testing::Not(HasSubstr("> 20.75 0000")));
        EXPECT_THROW(device.SendUpdates({path + L".missing.rgn"}, cancelRequested, progress),
                     dxh::BadRegionFile_t);

        const std::string before = unit.Transcript();
        const std::string whole = UpdateRegion(14, "system") + UpdateRegion(5, "maps");
        // Without its last byte the file breaks off in region 5. Region 14 before it is whole, but
        // it must not be sent either: the file has to be checked to its end before the first
        // packet goes out.
        EXPECT_THROW(device.SendUpdates({UpdateFile(whole.substr(0, whole.size() - 1))},
                                        cancelRequested, progress),
                     dxh::BadRegionFile_t);
        EXPECT_EQ(before, unit.Transcript()) << "the device heard of a file that is cut short";
        // The same cut, but now it falls into region 0, which is not sent. The file is therefore
        // accepted, and the last packet is the one that closes region 5.
        const std::string cutAtRegion0 = whole + UpdateRegion(0, "all");
        device.SendUpdates({UpdateFile(cutAtRegion0.substr(0, cutAtRegion0.size() - 1))},
                           cancelRequested, progress);
        EXPECT_THAT(unit.Transcript(), EndsWith("> 20.45 0500\nreleased\n"));
    });
}

TEST(UsbGps, ADelayCanBeCancelled) {
    EmulatedUnit_t unit;
    unit.Run([&] {
        const dxh::UsbGps_t device(cLinkName);
        // Cancels from within the progress report, as soon as the delay phase is announced.
        // Update() is const, so the cancel object has to be mutable.
        struct Cancelling_t : dxh::TransferProgress_t {
            void Update() const override {
                if (Phase() == thr::TransferPhase_t::Delay) {
                    cancelRequested.Set();
                }
            }
            mutable thr::CancelRequestedFunctor_t cancelRequested;
        } progress;
        // Region 5 follows region 14 in the file, so a cancel during the delay has to come through
        // before region 5 is announced with 20.75.
        EXPECT_THROW(
            device.SendUpdates({UpdateFile(UpdateRegion(14, "system", 100) + UpdateRegion(5, "x"))},
                               progress.cancelRequested, progress),
            glo::Terminate_t);
        EXPECT_THAT(unit.Transcript(), testing::Not(HasSubstr("> 20.75 0500")));
    });
}

// A cancel at each moment at which it is asked for. The unit may clear a region that it hears of.
TEST(UsbGps, ACancelledUpdateLeavesWholeRegions) {
    EmulatedUnit_t unit;
    unit.Run([&] {
        // What a region sent in full looks like: announced with 20.75, its data in 20.36, closed
        // with 20.45. The region number has its low byte first, so 0e00 is region 14 and 0500 is
        // region 5.
        const std::string first = "> 20.75 0e00\n> 20.36 0000000073797374656d\n> 20.45 0e00\n";
        const std::string second = "> 20.75 0500\n> 20.36 000000006d617073\n> 20.45 0500\n";
        const dxh::UsbGps_t device(cLinkName);
        const std::wstring path =
            UpdateFile(UpdateRegion(14, "system", 1) + UpdateRegion(5, "maps"));
        std::vector<std::string> heard;
        bool isCancelled = true;
        // Each run lets the cancel come one question later than the run before. The loop ends with
        // the first run that gets through without being cancelled, so it needs SendUpdates() to
        // ask a finite number of times.
        for (int question = 0; isCancelled; ++question) {
            // The transcript grows over all runs, so the packets of this run are those after its
            // present length.
            const std::size_t before = unit.Transcript().size();
            dxh::TransferProgress_t progress;
            dxh::testing::CancelAt_t cancel;
            cancel.questions = question;
            try {
                device.SendUpdates({path}, cancel, progress);
                isCancelled = false;
            } catch (const glo::Terminate_t&) {
            }
            heard.push_back(RegionPackets(unit.Transcript().substr(before)));
        }
        // Four runs: cancelled at question 0 nothing is sent, at questions 1 and 2 region 14 is
        // sent in full and region 5 not at all, and the fourth run is not cancelled. No entry ends
        // inside a region.
        EXPECT_THAT(heard, ElementsAre("", first, first, first + second));
    });
}

TEST(UsbGps, CompressedMapsAloneMeanNothing) {
    const auto capabilities = [](const ioa::Protocols_t::Entries_t& entries) {
        ioa::Protocols_t protocols;
        protocols.entries = entries;
        // The set starts with a 5 that appears in none of the expected results, which shows that
        // FindCapabilities() replaces what it is given instead of adding to it.
        dxh::Capabilities_t found{5};
        dxh::FindCapabilities(dxh::GetAllCapabilitiesFinders(), protocols, found);
        return found;
    };
    EXPECT_EQ((dxh::Capabilities_t{0, 2, 3}), capabilities({{'A', 900}}));
    // A916 adds capability 1 only beside A900; alone, as in the next line, it yields nothing.
    EXPECT_EQ((dxh::Capabilities_t{0, 1, 2, 3}), capabilities({{'A', 900}, {'A', 916}}));
    EXPECT_EQ((dxh::Capabilities_t{}), capabilities({{'A', 916}}));
}

// Keeps the last value set for each part of the dialog, with the texts under their line numbers,
// so that the test can read them back.
class Dialog_t : public tui::ProgressDlgIntf_t {
public:
    void SetItemText(int line, const std::wstring& text) override { lines[line] = text; }
    void SetPercent(unsigned int value) override { percent = value; }
    void SetTitle(const std::wstring& text) override { title = text; }
    void Begin() override {}
    void Mark() override {}
    void End() override { isAtEnd = true; }

    std::map<int, std::wstring> lines;
    std::wstring title;
    unsigned int percent = 0;
    bool isAtEnd = false;
};

TEST(ProgressAdapter, ShowsATransferInADialog) {
    Dialog_t dialog;
    dxh::IOAProgressAdapter_t progress(dialog, dxh::XferDirection_t::FromDevice, L"Model X");
    EXPECT_EQ(L"Receiving from Model X", dialog.title);
    // Reading a line that was never set creates it empty, so this holds whether the adapter
    // cleared the line or left it alone.
    EXPECT_EQ(L"", dialog.lines[5881]);
    progress.Phase(thr::TransferPhase_t::Routes, 0);
    EXPECT_EQ(L"Receiving routes…", dialog.lines[5881]);
    progress.Phase(thr::TransferPhase_t::WaitForDevice, 0);
    EXPECT_EQ(L"Waiting for the device…", dialog.lines[5883]);
    // Phase() sets the total to 8, and 3 of 8 is 37.5 percent, which is cut to 37 and not rounded
    // up.
    progress.Phase(thr::TransferPhase_t::Data, 8);
    progress.Increment(3);
    EXPECT_EQ(37u, dialog.percent);
    EXPECT_EQ(L"37% done", dialog.lines[5883]);
    progress.Phase(thr::TransferPhase_t::End, 0);
    EXPECT_EQ(L"Transfer Complete", dialog.title);
    EXPECT_EQ(L"", dialog.lines[5881]);
    EXPECT_EQ(L"Receiving from the device has ended.", dialog.lines[5882]);
    EXPECT_TRUE(dialog.isAtEnd);
}

}  // namespace
