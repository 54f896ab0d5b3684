/*
 * Checks when lines reach the disk and which earlier logs survive the start of a new one. Each
 * test needs a process that has logged nothing yet, because the log is set up once, at its first
 * use.
 */
#include "base/run_log.h"

#include <gmock/gmock.h>

#include <algorithm>

#include "base/string.h"
#include "plat/fs.h"

namespace {

using namespace base::system;
using testing::MatchesRegex;

std::string Folder() {
    const std::string path = base::string::WStrToStr(LogFilePath());
    return path.substr(0, path.rfind('/') + 1);
}

std::string Content() {
    std::string content;
    plat::fs::ReadFile(base::string::WStrToStr(LogFilePath()), content);
    return content;
}

TEST(RunLog, WritesItsLinesInGroups) {
    LogToFileImpl(LogLevel::Info, "first");
    for (int i = 0; i < 19; ++i) {
        LogToFileImpl(LogLevel::Error, "next");
    }
    // Twenty lines are one short of a group, so the file is still empty. The next one brings out
    // 21 lines and the heading, which makes 22.
    EXPECT_EQ("", Content());
    LogToFileImpl(LogLevel::Error, "21st");
    const std::string content = Content();
    EXPECT_EQ(22, std::count(content.begin(), content.end(), '\n'));
    const std::string two_lines = content.substr(0, content.find("first") + 5);
    EXPECT_THAT(two_lines, MatchesRegex("Run starting at [^\n]*\n"
                                        "[0-9][0-9]:[0-9][0-9]:[0-9][0-9]\\.[0-9][0-9][0-9]\t"
                                        "\\(0x[0-9a-f]+\\)\tInfo \tfirst"));

    LogToFileImpl(LogLevel::Debug, "last");
    FlushLogImmediate();
    EXPECT_TRUE(Content().ends_with("\tDebug\tlast\n"));
}

TEST(RunLog, KeepsTheNewestTenOfEarlierRuns) {
    EXPECT_FALSE(PreviousLogFilePath());
    plat::fs::CreateFolders(Folder());
    for (int run = 100; run < 111; ++run) {
        plat::fs::WriteFile(Folder() + "app" + std::to_string(run) + ".log", "");
    }
    plat::fs::WriteFile(Folder() + "aaa.log", "");  // not ours
    // The first use of the log, which starts the clean-up. Of twelve logs the first two by name
    // are up for removal, "aaa.log" and "app100.log", but only the second has "app" in its name.
    FlushLogImmediate();
    EXPECT_TRUE(plat::fs::Exists(Folder() + "aaa.log"));
    EXPECT_FALSE(plat::fs::Exists(Folder() + "app100.log"));
    EXPECT_TRUE(plat::fs::Exists(Folder() + "app101.log"));
    EXPECT_EQ(base::string::StrToWStr(Folder() + "app110.log"), PreviousLogFilePath());
}

}  // namespace
