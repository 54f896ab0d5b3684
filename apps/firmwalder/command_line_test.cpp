#include "firmwalder/command_line.h"

#include <gmock/gmock.h>

#include <csignal>
#include <fstream>
#include <thread>

#include "UPD/registry.h"
#include "USG/analytics_collector.h"
#include "firmwalder/usb_device.h"
#include "plat/bundle.h"
#include "plat/fs.h"
#include "plat/utf8.h"
#include "support/emulated_unit.h"
#include "support/made_up_volumes.h"
#include "support/update_file.h"

namespace {

using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

class CommandLine : public testing::Test {
protected:
    // What the program prints.
    static std::string Run(const std::vector<std::wstring>& words) {
        std::vector<std::wstring> all{L"Firmwalder"};
        all.insert(all.end(), words.begin(), words.end());
        testing::internal::CaptureStdout();
        app::CommandLineProcessing().handleArguments(all);
        return testing::internal::GetCapturedStdout();
    }
    static std::wstring File(const std::string& name, const std::string& content) {
        const std::string path = testing::TempDir() + name;
        std::ofstream(path, std::ios::binary) << content;
        return plat::ReadableWide(path);
    }
    static std::string Content(const std::string& path) {
        std::ifstream file(path, std::ios::binary);
        return file ? std::string(std::istreambuf_iterator<char>(file), {}) : "(missing)";
    }
    static std::string UpdatePlace(const std::string& place) {
        return "<UpdateFile><PartNumber>006-B0412-00</PartNumber><Version><Major>4</Major>"
               "<Minor>20</Minor></Version>" +
               place + "</UpdateFile>";
    }

    MadeUpVolumes_t mVolumes;
};

TEST_F(CommandLine, TellsWhenThereIsNoDevice) {
    EXPECT_EQ("\nNo matching device found.\n/autorun failed.\n\n", Run({L"/autorun"}));
    EXPECT_EQ(
        "\nNo matching device found.\n\nNo Brelko-mode device selected. /upload_file failed.\n",
        Run({L"/upload_file", L"rgn=1", L"path=" + File("a.img", "map")}));
}

TEST_F(CommandLine, CanForbidUsageStatistics) {
    static struct Server_t : usg::AnalyticsPermissionIntf_t {
        bool AllowAppAnalytics() override { return true; }
    } server;
    usg::AnalyticsCollector().SetPermission(server);
    Run({L"/analytics", L"1"});
    EXPECT_TRUE(usg::AnalyticsCollector().ShouldCollectInfo());
    Run({L"/analytics", L"0"});
    EXPECT_FALSE(usg::AnalyticsCollector().ShouldCollectInfo());
}

TEST_F(CommandLine, CopiesThePayloadOntoAVolume) {
    const std::string root = mVolumes.MountModelX(UpdatePlace(""));
    for (const char* name : {"new.RGN", "new.RGN.1"}) {  // as browsers name a second download
        const std::wstring update =
            File(name, gcUpdateFileHeader + UpdateRegion(12, "boot") +
                           UpdateRecord('X', "skipped") + UpdateRegion(14, name));
        const std::string output = Run({L"/autorun", L"MassStorage", update});
        EXPECT_THAT(output, StartsWith("Device to update: Model X (Unit ID 77)\n"
                                       "Unit ID of the device: 77\n"));
        EXPECT_THAT(output, EndsWith("[100%] Complete.\n\nPlease eject, disconnect and restart the "
                                     "device to apply the update.\n\n"));
        EXPECT_EQ(name, Content(root + "/Brelko/Update.RGN"));
    }
}

TEST_F(CommandLine, LeavesTheOldUpdateWhenTheNewOneIsNoGood) {
    const std::string root = mVolumes.MountModelX(UpdatePlace(""));
    const std::string place = root + "/Brelko/Update.RGN";
    std::ofstream(place) << "old";
    const struct {
        const char* what;
        std::string file;
        const char* answer;
    } cases[] = {
        {"no update file", "MZ", "/autorun failed. The update file is corrupted.\n\n"},
        {"cut short", gcUpdateFileHeader + UpdateRegion(14, "new").substr(0, 17),
         "/autorun failed. Please make sure you are sending correct update file to the "
         "device.\n\n"},
        {"nothing for a volume", gcUpdateFileHeader + UpdateRegion(12, "boot"),
         "to the device.\n\n"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        EXPECT_THAT(Run({L"/autorun", File("bad.rgn", c.file)}), EndsWith(c.answer));
        EXPECT_EQ("old", Content(place));
    }
    EXPECT_THAT(Run({L"/autorun", File("empty.bin", "")}), EndsWith("to the device.\n\n"));
    EXPECT_EQ("old", Content(place));
}

TEST_F(CommandLine, WritesNowhereElseThanTheDeviceMay) {
    const std::string root = mVolumes.MountModelX(UpdatePlace("<Path>../../..</Path>"));
    EXPECT_THAT(Run({L"/autorun", File("new.bin", "new")}), HasSubstr("/autorun failed."));
    EXPECT_FALSE(std::filesystem::exists(root + "/Update.RGN"));
}

TEST_F(CommandLine, HealsAVolumeWithADamagedDescription) {
    const std::string root = mVolumes.Mount("BROKEN", "usb1/1-2/1-2:1.0");
    std::filesystem::create_directories(root + "/Brelko");
    std::filesystem::create_directories(root + "/.System");
    std::ofstream(root + "/Brelko/BrelkoDevice.xml")
        << "<Device><Model><PartNumber>006-B0412-00</PartNumber></Model>";
    const std::string output = Run({L"/autorun", File("new.bin", "as it is")});
    EXPECT_THAT(output, Not(HasSubstr("Unit ID")));
    EXPECT_EQ("as it is", Content(root + "/.System/QUPDATE.QCD"));
}

TEST_F(CommandLine, SendsTheRegionsToAUnit) {
    // It restarts in the instant in which it has the first region, and the next announcement.
    EmulatedUnit_t unit(
        "on 20.45 times 1\n vanish\n wait 500\n return\n"
        "on 20.75 0500\n vanish\n wait 500\n return");
    unit.Run([&] {
        const std::wstring update =  // which another program has renamed
            File("unit.rgn.1", gcUpdateFileHeader + UpdateRegion(0, "volume", 300) +
                                   UpdateRegion(14, "first") + UpdateRegion(5, "2nd"));
        EXPECT_THAT(Run({L"/autorun", L"usb", update}), EndsWith("[100%] Complete.\n\n"));
        const std::string transcript = unit.Transcript();
        const auto first = transcript.find("> 20.75 0e00");
        const auto second = transcript.find("> 20.75 0500");
        EXPECT_LT(first, second);
        EXPECT_NE(transcript.npos, second);
        EXPECT_THAT(transcript, HasSubstr("> 20.36 00000000326e64\n> 20.45 0500"));
        EXPECT_THAT(transcript, Not(HasSubstr("> 20.75 0000")));
    });
}

TEST_F(CommandLine, PutsNothingButFirmwareIntoTheFirmwaresRegion) {
    EmulatedUnit_t unit;
    unit.Run([&] {
        for (const char* name : {"Update.zip", "map.img.part", "firmware.bin.1"}) {
            EXPECT_THAT(Run({L"/autorun", L"USB", File(name, "PK")}),
                        AllOf(HasSubstr("/autorun failed."), HasSubstr("must be called .bin")));
            EXPECT_THAT(unit.Transcript(), Not(HasSubstr("> 20.75")));
        }
        // A package is known under any name.
        const std::string package = gcUpdateFileHeader + UpdateRegion(14, "new");
        for (const char* name : {"Update.zip", "Update.bin"}) {
            EXPECT_THAT(Run({L"/autorun", File(name, package)}), EndsWith("Complete.\n\n"));
        }
        EXPECT_THAT(unit.Transcript(), Not(HasSubstr("> 20.75 0400")));
        for (const char* name : {"firmware.BIN", "firmware.img", "firmware"}) {
            EXPECT_THAT(Run({L"/autorun", File(name, name)}), EndsWith("Complete.\n\n"));
        }
        EXPECT_THAT(unit.Transcript(), HasSubstr("> 20.45 0400"));
    });
}

TEST_F(CommandLine, RemembersAUnitThatGotOnlyAPart) {
    const std::wstring update =
        File("two.rgn", gcUpdateFileHeader + UpdateRegion(14, "first") + UpdateRegion(5, "second"));
    EmulatedUnit_t unit("on 20.75 0500 times 1\n send 20.74 u16:3");
    unit.Run([&] {
        for (const std::wstring& refused : {File("bad.rgn", "MZ"), File("empty.bin", "")}) {
            EXPECT_THAT(Run({L"/autorun", L"usb", refused}), HasSubstr("/autorun failed."));
            EXPECT_FALSE(upd::HasUnfinishedUpdate(3890123456u));
        }
        EXPECT_THAT(Run({L"/autorun", L"usb", update}), HasSubstr("keep it connected"));
        EXPECT_TRUE(upd::HasUnfinishedUpdate(3890123456u));
        // The mark is on the disk, whatever ends the program now.
        EXPECT_THAT(Content(plat::fs::Folder(plat::fs::Place::Configuration) + "/" +
                            plat::Bundle::Main().Identifier() + ".plist"),
                    HasSubstr("HasUnfinishedUpdate"));
        EXPECT_THAT(
            Run({L"/autorun", L"usb", update}),
            AllOf(HasSubstr("The last update did not finish."), EndsWith("[100%] Complete.\n\n")));
        EXPECT_FALSE(upd::HasUnfinishedUpdate(3890123456u));
    });
}

TEST_F(CommandLine, AUnitThatStaysAwayBetweenTwoRegionsHasHalfAnUpdate) {
    EmulatedUnit_t unit("on 20.45 0e00\n vanish");
    unit.Run([&] {
        const std::wstring update = File(
            "two.rgn", gcUpdateFileHeader + UpdateRegion(14, "first") + UpdateRegion(5, "second"));
        EXPECT_THAT(Run({L"/autorun", L"usb", update}),
                    AllOf(HasSubstr("/autorun failed."), HasSubstr("keep it connected")));
        EXPECT_TRUE(upd::HasUnfinishedUpdate(3890123456u));
        EXPECT_THAT(unit.Transcript(), Not(HasSubstr("> 20.75 0500")));
    });
}

// Region 0 is not for it.
TEST_F(CommandLine, AUnitThatStaysAwayAfterItsLastRegionHasAllOfIt) {
    EmulatedUnit_t unit("on 20.45 0500\n vanish");
    unit.Run([&] {
        const std::wstring update =
            File("unit.rgn", gcUpdateFileHeader + UpdateRegion(14, "first") +
                                 UpdateRegion(5, "second") + UpdateRegion(0, "volume"));
        EXPECT_THAT(Run({L"/autorun", L"usb", update}),
                    AllOf(HasSubstr("All of the software was sent"), Not(HasSubstr("failed")),
                          Not(HasSubstr("Complete"))));
        EXPECT_FALSE(upd::HasUnfinishedUpdate(3890123456u));
    });
}

TEST_F(CommandLine, SendsNothingOfAFileThatAsksForAnEndlessPause) {
    EmulatedUnit_t unit;
    unit.Run([&] {
        const std::string regions = UpdateRegion(14, "first", 0xFFFFFFFF) + UpdateRegion(5, "2nd");
        EXPECT_THAT(Run({L"/autorun", File("pause.rgn", gcUpdateFileHeader + regions)}),
                    EndsWith("The update file is corrupted.\n\n"));
        EXPECT_THAT(unit.Transcript(), Not(HasSubstr("> 20.75")));
    });
}

TEST_F(CommandLine, KeepsOutOfAnUpdateThatAnotherRunHasBegun) {
    EmulatedUnit_t unit;
    unit.Run([&] {
        const std::wstring update = File("unit.rgn", gcUpdateFileHeader + UpdateRegion(14, "new"));
        {
            const plat::ProcessLock otherRun(app::UpdateLockOf(3890123456u));
            upd::SetUnfinishedUpdate(3890123456u, true);  // until it is over
            EXPECT_THAT(Run({L"/autorun", update}), AllOf(HasSubstr("is already being updated"),
                                                          Not(HasSubstr("did not finish"))));
            EXPECT_THAT(unit.Transcript(), Not(HasSubstr("> 20.75")));
        }
        EXPECT_THAT(Run({L"/autorun", update}), EndsWith("[100%] Complete.\n\n"));
    });
}

TEST_F(CommandLine, UploadsAMapToItsRegion) {
    EmulatedUnit_t unit;
    unit.Run([&] {
        const std::wstring map = L"path=" + File("map.IMG", "map");
        EXPECT_THAT(Run({L"/upload_file", L"rgn=3x", map}), HasSubstr("/upload_file failed."));
        EXPECT_THAT(unit.Transcript(), Not(HasSubstr("> 20.75")));
        const struct {
            const char* name;
            const wchar_t* region;
            const char* lastPacket;
        } cases[] = {{"map.IMG", L"rgn=3", "> 20.45 0300"},
                     {"qmapprom", L"rgn=10", "> 20.45 0a00"},
                     {"voices.bin", L"rgn=5", "> 20.45 0500"}};
        for (const auto& c : cases) {
            SCOPED_TRACE(c.name);
            EXPECT_THAT(Run({L"/upload_file", c.region, L"path=" + File(c.name, "map")}),
                        EndsWith("[100%] Complete.\n\n"));
            EXPECT_THAT(unit.Transcript(), HasSubstr(c.lastPacket));
        }
        // A package knows its own regions, whatever it is called.
        const std::string package = gcUpdateFileHeader + UpdateRegion(14, "new");
        EXPECT_THAT(Run({L"/upload_file", L"rgn=6", L"path=" + File("u.bin", package)}),
                    EndsWith("[100%] Complete.\n\n"));
        EXPECT_THAT(unit.Transcript(),
                    AllOf(HasSubstr("> 20.45 0e00"), Not(HasSubstr("> 20.75 0600"))));
    });
}

class InterruptedCommandLine : public CommandLine {
protected:
    // Installs two regions and then a map, and presses Ctrl+C so often once the unit has heard of
    // the first region.
    static void Interrupt(const EmulatedUnit_t& unit, int count) {
        std::thread([&unit, count] {
            while (unit.Transcript().find("> 20.75") == std::string::npos) {
                std::this_thread::sleep_for(std::chrono::milliseconds(10));
            }
            for (int i = 0; i < count; ++i) {
                std::raise(SIGINT);
                std::this_thread::sleep_for(std::chrono::milliseconds(600));
            }
        }).detach();
        std::signal(SIGINT, SIG_DFL);  // tests that run in the background ignore it
        const std::string regions = UpdateRegion(14, "first") + UpdateRegion(5, "second");
        app::CommandLineProcessing().handleArguments(
            {L"Firmwalder", L"/autorun", File("two.rgn", gcUpdateFileHeader + regions),
             L"/upload_file", L"rgn=3", L"path=" + File("map.img", "map")});
    }
};

TEST_F(InterruptedCommandLine, FinishesTheUpdateInHandAndBeginsNoOther) {
    EmulatedUnit_t unit("on 20.75 0e00\n wait 1500\n send 20.74 u16:0");
    unit.Run([&] {
        EXPECT_EXIT(Interrupt(unit, 1), testing::KilledBySignal(SIGINT),
                    "ends when this update is over");
        EXPECT_THAT(unit.Transcript(),
                    AllOf(HasSubstr("> 20.45 0500"), Not(HasSubstr("> 20.75 0300"))));
    });
}

TEST_F(InterruptedCommandLine, GivesUpASilentUnitTheSecondTime) {
    EmulatedUnit_t unit("on 20.75");
    unit.Run([&] {
        EXPECT_EXIT(Interrupt(unit, 2), testing::KilledBySignal(SIGINT), "Giving up");
        EXPECT_THAT(unit.Transcript(), EndsWith("> 20.75 0e00\n> 20.45 0e00\nreleased\n"));
    });
}

TEST_F(CommandLine, NamesAMissingPermission) {
    EmulatedUnit_t unit;
    unit.Run([&] {
        unit.Forbid();
        EXPECT_THAT(Run({L"/autorun"}),
                    AllOf(HasSubstr("no permission"), HasSubstr("70-brelko.rules")));
    });
}

}  // namespace
