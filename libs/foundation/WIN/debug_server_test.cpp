/*
 * Prints to logs and reads the files back to check stamps, banners, appending and the switch.
 * Tests with logs of their own use a different name each, while the last goes through the
 * program's log, to which exceptions write themselves. Since logs append, the exact match and the
 * counts hold only when no file is left from an earlier run.
 */
#include "WIN/debug_server.h"

#include <gtest/gtest.h>

#include <regex>
#include <thread>

#include "GLO/exception.h"
#include "WIN/registry.h"
#include "base/string.h"
#include "plat/fs.h"

namespace {

std::string Content(const std::wstring& path) {
    std::string content;
    plat::fs::ReadFile(base::string::WStrToStr(path), content);
    return content;
}

// Goes on behind each match, so overlapping ones count once. The part must not be empty, or the
// search would never move on.
std::size_t Count(const std::string& text, const std::string& part) {
    std::size_t count = 0;
    for (auto i = text.find(part); i != text.npos; i = text.find(part, i + part.size())) {
        ++count;
    }
    return count;
}

const std::string cBanner = " ***************** New Run ****************************\n";

TEST(DebugServer, StampsEachLineOnce) {
    win::DebugServer_t log(L"Lines.txt", true);
    // This print and the next two form one line with one stamp, since only the third brings a line
    // feed.
    log.PrintStr("abc");
    log.PrintData(1234567);
    log.PrintStr(L"\u00e4\n");
    log.PrintStr("next\nand more\n");
    EXPECT_TRUE(log.Path().ends_with(L"/Brelko/Lines.txt.log"));
    EXPECT_TRUE(std::regex_match(
        Content(log.Path()),
        std::regex("[^\\n]+\\*{17} New Run \\*{28}\nApplication Version: 1.0.0.0 Release\n"
                   "[0-9:]+\u202f[AP]M: abc1234567\u00e4\n[0-9:]+\u202f[AP]M: next\nand more\n")))
        << Content(log.Path());
}

TEST(DebugServer, TellsTheTimeEvenBeforeTheText) {
    win::DebugServer_t log(L"Times", true);
    log.PrintStr("before\n");
    // Lets the clock move on, so that the two stamps differ.
    std::this_thread::sleep_for(std::chrono::seconds(1));
    log.PrintTime();
    // Finds the line already begun by PrintTime and adds no second stamp.
    log.PrintStr("after\n");
    const std::string content = Content(log.Path());
    const std::size_t before = content.find(": before\n"), after = content.find(": after\n");
    const std::size_t line = content.find('\n', before) + 1;
    ASSERT_NE(after, content.npos);
    // The text from the start of the second line up to ": after" is its stamp. If the first line
    // ended its stamp with the same text, the time would have been reused.
    const std::string time = content.substr(line, after - line);
    EXPECT_FALSE(content.substr(0, before).ends_with(time)) << content;
}

TEST(DebugServer, AppendsRunsUntilItIsReset) {
    for (int run = 0; run < 2; ++run) {
        // Each object begins a run of its own, so two banners stand in the file before the reset.
        win::DebugServer_t(L"Runs", true).PrintStr("x\n");
    }
    win::DebugServer_t log(L"Runs", true);
    log.Reset();
    EXPECT_EQ(2u, Count(Content(log.Path() + L".previous"), cBanner));
    log.PrintStr("y\n");
    EXPECT_EQ(1u, Count(Content(log.Path()), cBanner));
}

TEST(DebugServer, WritesNothingWhenOff) {
    win::DebugServer_t log(L"Off", false);
    log.PrintStr("x\n");
    // The constructor makes the folder, but without a print no file appears in it.
    EXPECT_FALSE(plat::fs::Exists(base::string::WStrToStr(log.Path())));
    EXPECT_TRUE(plat::fs::IsFolder(base::string::WStrToStr(win::DebugFileDirectory())));
}

// The settings are read while the log is made: what is wrong with them must not reach for the log.
TEST(DebugServer, RecordsEveryExceptionOfEveryThread) {
    win::RegKey_t settings = win::SettingsKey();
    win::stored::Write(settings, L"ShowUsbDebug", std::wstring(L"no truth value"));
    // Has to be written before the program's log is first used, because the setting is read once,
    // when that log is made.
    win::stored::Write(settings, L"ShowDebug", true);
    std::vector<std::thread> threads;
    for (int i = 0; i < 8; ++i) {
        threads.emplace_back([] {
            for (int n = 0; n < 200; ++n) {
                // Making the exception is enough to log it; nothing is thrown.
                const glo::Exception_t error("f.cpp", 12, std::string("x"), "S");
            }
        });
    }
    for (auto& thread : threads) {
        thread.join();
    }
    // 8 threads with 200 exceptions each give 1600. The pattern starts with the end of a stamp and
    // runs to the line feed, so a line broken up by another thread would be missing from the
    // count.
    EXPECT_EQ(1600u, Count(Content(win::DebugServer().Path()), ": Error: f.cpp 12 SubId: S x\n"));
}

}  // namespace
