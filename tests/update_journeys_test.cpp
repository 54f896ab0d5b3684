// Updates on their whole way through the built program: its window stands on a display, somebody
// presses keys, and the device tells what it got in the end.
#include <gmock/gmock.h>

#include <filesystem>
#include <future>
#include <sstream>

#include "SQL/database.h"
#include "SQL/query.h"
#include "plat/utf8.h"
#include "support/display.h"
#include "support/emulated_unit.h"
#include "support/made_up_volumes.h"
#include "support/update_file.h"
#include "support/update_server.h"

namespace {

namespace fs = std::filesystem;
using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::UnorderedElementsAre;

constexpr char cHost[] = "updates.example";
constexpr char cPartNumber[] = "006-B0412-00";

// Each test gets a server with one offer, a home without files and settings that lead to the
// server. Run() starts the built program on them and waits for its end; Update() does so while it
// presses keys. What happened is then read from the program's database, its files and the server's
// log.
class UpdateJourneys : public testing::Test {
protected:
    UpdateJourneys() {
        // LeftBehind() lists whatever lies here, so files of an earlier test would be taken for
        // this one's.
        fs::remove_all(mHome);
        fs::create_directories(mSettings);
        std::ofstream(mSettings + "/brelko.conf") << "UpdateWebServer = " << cHost << "\n";
        mServer.AddFile("unit.rgn", gcUpdateFileHeader + UpdateRegion(14, "new"));
        mServer.AddFile("licence.html", "<p>Be kind</p>");
        // 4.50 is above the 4.20 that the units in these tests report, so there is something to
        // install.
        mServer.Offer(std::string(R"({"host": ")") + cHost +
                      R"(", "licence": "licence.html", "units": {")" + cPartNumber +
                      R"(": [{"version": "4.50", "file": "unit.rgn"}]}})");
    }

    // Runs the program for a user who has no files yet, and gives its exit status.
    int Run(const std::string& arguments = {}) const {
        // The program lies one folder above the test's: from /build/tests/journeys the two steps
        // lead to /build.
        const fs::path programs = fs::read_symlink("/proc/self/exe").parent_path().parent_path();
        const std::string user =
            "HOME=" + mHome + " XDG_CONFIG_HOME=" + mHome + "/config XDG_CACHE_HOME=" + mHome +
            "/cache XDG_DATA_HOME=" + mHome + "/data XDG_CONFIG_DIRS=" + mSettings;
        // The variables stand before the command, so they hold for it alone and this process keeps
        // its own HOME. The result has the form that waitpid() gives: 0 is success, but an exit
        // status of 1 must be taken out with WEXITSTATUS.
        return system((user + " " + (programs / "Firmwalder").string() + " " + arguments).c_str());
    }

    // Takes the next step in the window until the program has noted the update's outcome, which it
    // gives. The window is closed then.
    std::string Update() const {
        Display_t::StartOnce();
        // Run() blocks until the program has ended, so it needs a thread of its own while this one
        // presses the keys.
        auto program = std::async(std::launch::async, [this] { return Run(); });
        PressUntil("Return", [this] { return !NotedEvent().empty(); });
        PressUntil("alt+F4", [&] {
            return program.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
        });
        EXPECT_EQ(0, program.get());
        return NotedEvent();
    }

    // Files and empty folders that the program has left.
    std::vector<std::string> LeftBehind() const {
        std::vector<std::string> paths;
        for (const auto& entry : fs::recursive_directory_iterator(mHome)) {
            // A folder with something in it shows through its content. An empty one would be
            // missed, so it is listed itself.
            if (!entry.is_directory() || fs::is_empty(entry)) {
                paths.push_back(entry.path().lexically_relative(mHome).string());
            }
        }
        return paths;
    }

    // What the server was asked for, apart from what concerns the program itself.
    std::vector<std::string> Requests() const {
        std::vector<std::string> paths;
        for (const std::string& request : mServer.Requests()) {
            // It is nine characters from the opening quote of the key to the value: "path":
            // "/files/unit.rgn" gives /files/unit.rgn.
            const std::size_t start = request.find(R"("path": ")") + 9;
            paths.push_back(request.substr(start, request.find('"', start) - start));
        }
        std::erase(paths, "/support/PCSoftwareUpdate.jsp");
        return paths;
    }

    // Again and again: a key does nothing before there is something that it is for.
    template <typename Condition>
    static void PressUntil(const std::string& key, Condition isDone) {
        // Limits the wait when the condition does not come true. ASSERT_LT leaves by a plain
        // return, so this function has to be void.
        const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(2);
        while (!isDone()) {
            ASSERT_LT(std::chrono::steady_clock::now(), end) << key;
            Display_t::Run("xdotool key " + key);
            std::this_thread::sleep_for(std::chrono::milliseconds(200));
        }
    }

    // Its constructor sets variables by which the host is found and trusted, and the program
    // inherits them from this process.
    const UpdateServer_t mServer{cHost};

private:
    std::string NotedEvent() const {
        const std::string path = mHome + "/cache/example.brelko.Firmwalder/Analytics/Usage.db";
        sql::Database_t database(plat::ReadableWide(path));
        // Until the program has made the file, its table and a first row, the answer is empty,
        // which Update() takes as not yet done.
        if (!fs::exists(path) || !database.IsTablePresent("usage_history")) {
            return {};
        }
        const auto events = database.MakeQuery("select event_name from usage_history");
        return events->GotoNextRow() ? events->GetNarrowString("event_name") : std::string();
    }

    const std::string mHome = testing::TempDir() + "user";
    const std::string mSettings = testing::TempDir() + "settings";
};

TEST_F(UpdateJourneys, ToAVolume) {
    MadeUpVolumes_t volumes;
    const std::string root =
        volumes.MountModelX(std::string("<UpdateFile><PartNumber>") + cPartNumber +
                            "</PartNumber><Version><Major>4</Major><Minor>20</Minor></Version>"
                            "<FileName>New.RGN</FileName></UpdateFile>");
    EXPECT_EQ("fw_sys_update_success", Update());
    std::string update;
    std::getline(std::ifstream(root + "/Brelko/New.RGN"), update);
    // Only the data of the region is written, without the header and the records around it in
    // unit.rgn.
    EXPECT_EQ("new", update);
    EXPECT_THAT(Requests(), ElementsAre("/support/FWSoftwareUpdate.jsp", "/files/licence.html",
                                        "/files/unit.rgn"));
    // Nothing of maps, nor of waypoints, routes and tracks, which the program links too.
    EXPECT_THAT(LeftBehind(),
                UnorderedElementsAre("config/example.brelko.Firmwalder.plist",
                                     "config/example.brelko.Firmwalder.plist.lock", "cache/Brelko",
                                     "cache/example.brelko.Firmwalder/Analytics/Usage.db",
                                     "cache/example.brelko.Firmwalder/Locks/77",
                                     "data/Brelko/CrashReports", "data/Brelko/Firmwalder"));
}

TEST_F(UpdateJourneys, ToAUnitThatRestarts) {
    EmulatedUnit_t unit(
        "on 20.254\n send 20.255 u16:412 u16:420 \"Model X Software Version 4.20\"\n"
        " send 20.253 list:L001,A010,A100,D110\n"
        "on 20.45 times 1\n wait 200\n vanish\n wait 1500\n return");
    unit.Run([&] {
        const MadeUpVolumes_t none;
        EXPECT_EQ("fw_sys_update_success", Update());
        // The data follows an offset of four bytes: 00000000, then 6e6577 for "new". 0e00 is
        // region 14 with the low byte first.
        EXPECT_THAT(unit.Transcript(), AllOf(HasSubstr("> 20.36 000000006e6577\n> 20.45 0e00"),
                                             HasSubstr("plugged 3")));
    });
}

// The pause between the regions is 2 seconds long.
TEST_F(UpdateJourneys, OutlastsAWaylandDesktop) {
    mServer.AddFile("unit.rgn",
                    gcUpdateFileHeader + UpdateRegion(14, "new", 2000) + UpdateRegion(5, "boot"));
    EmulatedUnit_t unit(
        "on 20.254\n send 20.255 u16:412 u16:420 \"Model X Software Version 4.20\"\n"
        " send 20.253 list:L001,A010,A100,D110");
    unit.Run([&] {
        const MadeUpVolumes_t none;
        WaylandDesktop_t desktop;
        auto program = std::async(std::launch::async, [this] { return Run(); });
        // The end of region 14 shows in the transcript before the pause, so the desktop goes away
        // while region 5 is still to come.
        PressUntil("Return",
                   [&] { return unit.Transcript().find("> 20.45 0e00") != std::string::npos; });
        desktop.End();
        // The program ends with a failure once its desktop is gone, yet region 5 must have arrived
        // by then: 626f6f74 is "boot".
        EXPECT_EQ(1, WEXITSTATUS(program.get()));
        EXPECT_THAT(unit.Transcript(), HasSubstr("> 20.36 00000000626f6f74\n> 20.45 0500"));
    });
}

// Nobody wants to report that as a crash at the next start.
TEST_F(UpdateJourneys, SaysThatItReachesNoDisplay) {
    setenv("DISPLAY", ":4711", true);
    setenv("QT_QPA_PLATFORM", "xcb", true);
    const std::string output = testing::TempDir() + "output";
    EXPECT_EQ(1, WEXITSTATUS(Run("2>" + output)));
    std::ostringstream text;
    text << std::ifstream(output).rdbuf();
    EXPECT_THAT(text.str(), AllOf(HasSubstr(":4711"), HasSubstr("\nThere is no display")));
    // A folder is listed only when it is empty, so its name here proves that no crash report lies
    // in it.
    EXPECT_THAT(LeftBehind(), Contains("data/Brelko/CrashReports"));
}

TEST_F(UpdateJourneys, HelpSetsNothingUp) {
    EXPECT_EQ(0, Run("/h >/dev/null"));
    // Exactly this one: no settings, cache or lock, and no crash report in the folder either.
    EXPECT_THAT(LeftBehind(), ElementsAre("data/Brelko/CrashReports"));
}

}  // namespace
