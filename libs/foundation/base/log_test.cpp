/*
 * Captures the standard error output to see which messages pass the console's level and whether
 * long ones arrive whole; a counter in the message function shows whether a text was made at all.
 */
#include "base/log.h"

#include <gtest/gtest.h>

#include "base/settings.h"

namespace base::system {

namespace {

// What the console shows of one message of each level.
std::string Shown() {
    testing::internal::CaptureStderr();
    for (int level = 0; level <= 4; ++level) {
        LogFormat(static_cast<LogLevel>(level), "%d%%", level);
    }
    return testing::internal::GetCapturedStderr();
}

TEST(Log, ShowsWhatIsSevereEnough) {
    // The default level is Debug (2), so 3 and 4 are missing.
    EXPECT_EQ("0%\n1%\n2%\n", Shown());
    ConsoleLogLevel(LogLevel::Verbose);
    EXPECT_EQ("0%\n1%\n2%\n3%\n4%\n", Shown());
    EXPECT_EQ(4, settings::GetInt32("ConsoleLogLevel", 0));
    // Lies below Error (0), so no message passes.
    ConsoleLogLevel(static_cast<LogLevel>(-1));
    EXPECT_EQ("", Shown());
}

TEST(Log, MakesOnlyMessagesThatSomebodyTakes) {
    int count = 0;
    const auto message = [&count] {
        ++count;
        return std::string("made");
    };
    LogFunction(LogLevel::Verbose, message);
    EXPECT_EQ(0, count);
    // Info (3) is beyond the console's default of 2 but within the file's 3, and one sink is
    // enough.
    LogFunction(LogLevel::Info, message);  // for the file alone
    EXPECT_EQ(1, count);
}

TEST(Log, TakesLongMessagesWhole) {
    // Longer than the 512 characters the buffer starts with, so it has to grow.
    const std::string text(3000, 'x');
    testing::internal::CaptureStderr();
    LogFormat(LogLevel::Error, "%s", text.c_str());
    EXPECT_EQ(text + "\n", testing::internal::GetCapturedStderr());
}

}  // namespace

}  // namespace base::system
