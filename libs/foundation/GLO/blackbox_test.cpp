#include "GLO/blackbox.h"

#include <gtest/gtest.h>

namespace {

TEST(Blackbox, ForgetsTheOldestFirst) {
    glo::Blackbox_t box;
    box.Add("first");
    box.Add(std::string(9999 - 5, 'x'));
    EXPECT_EQ("first" + std::string(9994, 'x'), box.CurrentText());
    box.Add("end");
    EXPECT_EQ("st" + std::string(9994, 'x') + "end", box.CurrentText());
    box.Add(std::string(20000, 'y'));
    EXPECT_EQ(std::string(9999, 'y'), box.CurrentText());
}

TEST(Blackbox, KeepsTheSnapshotLast) {
    glo::Blackbox_t box;
    box.Snapshot("one");
    box.Add("a");
    box.Add("b");
    EXPECT_EQ("ab\nSnapshot: one", box.CurrentText());
    box.Snapshot("two");
    box.Update("c");
    EXPECT_EQ("c\nSnapshot: two", box.CurrentText());
    box.Snapshot("");
    EXPECT_EQ("c", box.CurrentText());
}

}  // namespace
