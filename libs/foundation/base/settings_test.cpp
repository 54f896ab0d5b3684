/*
 * Checks that a default stands in only for a missing entry, that entries of another kind are
 * converted, and that lists keep their order and their empty texts.
 */
#include "base/settings.h"

#include <gtest/gtest.h>

namespace {

using namespace base::settings;

TEST(Settings, GiveTheDefaultOnlyForWhatIsMissing) {
    EXPECT_EQ(7, GetInt32("number", 7));
    SetString("number", "many");
    EXPECT_EQ(0, GetInt32("number", 7));
    SetInt32("number", 5);
    EXPECT_EQ("5", GetString("number", "none"));
    EXPECT_EQ(5.0, GetDouble("number", 7));
    EXPECT_TRUE(GetBool("number", false));
    RemoveSetting("number");
    EXPECT_EQ("none", GetString("number", "none"));
}

TEST(Settings, KeepListsInOrder) {
    SetStrings("list", {"b", "", "a"});
    EXPECT_EQ((std::vector<std::string>{"b", "", "a"}), GetStrings("list"));
    // A single text is not taken for a list of one.
    SetString("list", "b");
    EXPECT_TRUE(GetStrings("list").empty());
}

}  // namespace
