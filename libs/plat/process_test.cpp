/*
 * Runs small system programs to check how arguments arrive, which status comes back and what a
 * time limit does.
 */
#include "plat/process.h"

#include <gtest/gtest.h>

namespace {

using std::chrono::milliseconds;

TEST(Process, ArgumentsArriveAsTheyAre) {
    int status = -1;
    // "test" compares the two strings, so 0 also shows that no shell has split or expanded them.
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

TEST(Process, ASlowOneGoesOnByItself) {
    int status = -1;
    EXPECT_FALSE(plat::RunProgram({"sleep", "1"}, status, milliseconds(20)));
    // The 20 ms pass long before the second does, and giving up the wait reads as 0.
    EXPECT_EQ(0, status);
}

}  // namespace
