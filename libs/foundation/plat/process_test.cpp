/*
 * Checks how other programs are run, and how this process deals with signals and closed streams,
 * with small Unix programs as the children. What closes streams or must die runs within
 * EXPECT_EXIT, in a process of its own, so that the test program is spared.
 */
#include "plat/process.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <unistd.h>

#include <cstdio>

namespace {

using std::chrono::milliseconds;

TEST(Process, ArgumentsArriveAsTheyAre) {
    int status = -1;
    // `test` exits with 0 only if both texts arrive equal and in one piece; a shell in between
    // would interpret the quotes, the variable and the semicolon.
    EXPECT_FALSE(plat::RunProgram({"test", "a 'b' $HOME;", "=", "a 'b' $HOME;"}, status));
    EXPECT_EQ(0, status);
    EXPECT_FALSE(plat::RunProgram({"sh", "-c", "exit 11"}, status, milliseconds(10'000)));
    EXPECT_EQ(11, status);
    EXPECT_FALSE(plat::RunProgram({"sh", "-c", "kill -9 $$"}, status));
    EXPECT_EQ(128 + 9, status);
    EXPECT_FALSE(plat::RunProgram({"cat"}, status));  // finds nothing to read
    EXPECT_EQ(0, status);
    EXPECT_TRUE(plat::RunProgram({"/no/such/program"}, status));
}

TEST(Process, TellsWhatAnotherOnePrints) {
    std::string output = "old";
    EXPECT_TRUE(plat::ReadProgram({"sh", "-c", "echo four; exit 1"}, output, 5));
    // With its line end this makes 6 bytes, one too many, while "four" makes just 5. `yes` below
    // never stops printing, so the limit has to end the reading.
    EXPECT_TRUE(plat::ReadProgram({"echo", "fives"}, output, 5));
    EXPECT_TRUE(plat::ReadProgram({"yes"}, output, 5));
    EXPECT_TRUE(plat::ReadProgram({"/no/such/program"}, output, 5));
    // None of the failures has touched the output.
    EXPECT_EQ("old", output);
    EXPECT_FALSE(plat::ReadProgram({"echo", "four"}, output, 5));
    EXPECT_EQ("four\n", output);
}

// dup takes the lowest free number, so it gives more than 2 only when 0 and 1 are in use again.
TEST(Process, ClosedStreamsTakeNoFiles) {
    EXPECT_EXIT(
        {
            close(STDIN_FILENO);
            close(STDOUT_FILENO);
            plat::ProtectStreams();
            _exit(dup(STDERR_FILENO) > STDERR_FILENO ? 0 : 1);
        },
        testing::ExitedWithCode(0), "");
}

// With the reading end closed, the write must fail and not kill. The child has the default
// behaviour and dies of the signal: 128 + 13 = 141.
TEST(Process, AClosedPipeEndsOthersOnly) {
    EXPECT_EXIT(
        {
            plat::ProtectStreams();
            int pipes[2];
            bool isRight = pipe(pipes) == 0 && close(pipes[0]) == 0 && write(pipes[1], "x", 1) < 0;
            int status = 0;
            plat::RunProgram({"sh", "-c", "kill -PIPE $$"}, status);
            isRight = isRight && status == 128 + SIGPIPE;
            _exit(isRight ? 0 : 1);
        },
        testing::ExitedWithCode(0), "");
}

// SIGHUP is the first request to end, so it is the one that takes effect when `work` goes at the
// end of the block, although SIGTERM follows. SIGTSTP must not suspend the process on the way.
TEST(Process, EndsOnlyWhenWhatMustNotStopIsDone) {
    EXPECT_EXIT(
        {
            const plat::Uninterrupted work([](plat::Uninterrupted::Request request) {
                std::fputs(request == plat::Uninterrupted::Request::End ? "end " : "gone ", stderr);
            });
            for (const int request : {SIGTSTP, SIGHUP, SIGTERM}) {
                raise(request);
            }
            int status = 0;
            plat::RunProgram({"sh", "-c", "kill -TERM $$"}, status);
            if (status != 128 + SIGTERM) {
                _exit(1);  // the others could not be stopped either
            }
        },
        testing::KilledBySignal(SIGHUP), "gone end");
}

TEST(Process, ASlowOneGoesOnByItself) {
    int status = -1;
    // The limit of 20 ms is over long before the status 3 could arrive.
    EXPECT_FALSE(plat::RunProgram({"sh", "-c", "sleep 2; exit 3"}, status, milliseconds(20)));
    EXPECT_EQ(0, status);  // it has not ended
}

}  // namespace
