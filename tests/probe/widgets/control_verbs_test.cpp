/*
 * Sends whole command lines to the probe and compares its answers word for word.
 */
#include <gtest/gtest.h>

#include "support/probe.h"

// German writes a decimal comma, so a point in the answer shows that the locale has no say.
TEST(ControlVerbs, FieldsHaveADecimalPointInEveryLocale) {
    ProbeAnswers({"unit system metric"});
    EXPECT_EQ(
        "W122.5000\tw8.25\t-8.25\n500.00 m\t123\t123\n",
        ProbeAnswers({"control field longitude -122.5 w8.25", "control field distance 500 12a3"},
                     "LC_ALL=de_DE.UTF-8"));
}

TEST(ControlVerbs, AResultListIsWorkedByKeys) {
    // Two steps down from row 0 reach row 2; a third goes past the last result.
    EXPECT_EQ(
        "76\nrowSelected\t2\n76\nmoreSelected\n",
        ProbeAnswers({"control list 3 down down return", "control list 3 down down down return"}));
}

TEST(ControlVerbs, AGridIsWorkedByClicksAndKeys) {
    // Down from b in the first row of letters lands on d, item 4. The range from 1 to 6 leaves out
    // header 5.
    EXPECT_EQ("5\t4\n5\t1\t2\t3\t4\t6\n",
              ProbeAnswers({"control grid 3 HabcdHe click:2 down",
                            "control grid 3 HabcdHe click:1 shift+click:6"}));
}

TEST(ControlVerbs, TheSheetIsWritten) {
    const std::string path = std::string(getenv("HOME")) + "/sheet.png";
    EXPECT_EQ("ok\n", ProbeAnswers({"control sheet " + path}));
    EXPECT_TRUE(std::filesystem::exists(path));
}
