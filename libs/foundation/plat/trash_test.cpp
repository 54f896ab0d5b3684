/*
 * Moves two files of one name to the trash and checks that the second gets a numbered name and its
 * own information file.
 */
#include "plat/trash.h"

#include <gmock/gmock.h>

#include "plat/fs.h"

namespace {

TEST(Trash, KeepsThingsOfOneNameApart) {
    const std::string home = plat::fs::Folder(plat::fs::Place::Home);
    const std::string trash = plat::fs::Folder(plat::fs::Place::Data) + "/Trash/";
    for (const char* content : {"first", "second"}) {
        plat::fs::WriteFile(home + "/a 1%.txt", content);
        EXPECT_FALSE(plat::MoveToTrash(home + "/a 1%.txt"));
        EXPECT_FALSE(plat::fs::Exists(home + "/a 1%.txt"));
    }
    std::string content;
    plat::fs::ReadFile(trash + "files/a 1%.txt.2", content);
    EXPECT_EQ("second", content);
    plat::fs::ReadFile(trash + "info/a 1%.txt.2.trashinfo", content);
    // The recorded path is percent-encoded: the blank becomes %20 and the percent sign %25.
    EXPECT_THAT(content, testing::HasSubstr("/a%201%25.txt\nDeletionDate=20"));

    // An error code is true when it holds an error.
    EXPECT_TRUE(plat::MoveToTrash(home + "/missing"));
    EXPECT_FALSE(plat::fs::Exists(trash + "info/missing.trashinfo"));
}

}  // namespace
