/*
 * Feeds data folders to the path functions through XDG_DATA_HOME and checks which of them are
 * moved out of a container.
 */
#include "base/files/folders.h"

#include <gtest/gtest.h>
#include <stdlib.h>

namespace {

// What the user has lies outside the container that a sandboxed program is given.
TEST(Folders, OfTheUserLieOutsideTheSandbox) {
    // The first case fits in spite of its letter case. The second lacks a part behind the
    // identifier, the third has none before it.
    const struct {
        const char* given;
        const wchar_t* used;
    } cases[] = {
        {"/home/u/Containers/Example.Brelko.firmwalder/Data/Library/Support", L"/home/u/Support"},
        {"/home/u/Containers/example.brelko.Firmwalder/Data/Support",
         L"/home/u/Containers/example.brelko.Firmwalder/Data/Support"},
        {"/example.brelko.Firmwalder/Data/Library/Support",
         L"/example.brelko.Firmwalder/Data/Library/Support"},
        {"/home/u/.local/share", L"/home/u/.local/share"},
    };
    for (const auto& c : cases) {
        setenv("XDG_DATA_HOME", c.given, 1);
        EXPECT_EQ(c.used, base::system::UserAppSupportPath());
    }
    // The variable still holds the last case of the loop.
    EXPECT_EQ(L"/home/u/.local/share/Brelko/Firmwalder/", base::system::AppDataPath());
}

}  // namespace
