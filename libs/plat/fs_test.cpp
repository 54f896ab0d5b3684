/*
 * Tries the file functions on real files, in a folder below the home folder that the fixture
 * creates. The functions return an error code, which is false after a success: EXPECT_FALSE
 * therefore means that a call worked.
 */
#include "plat/fs.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>

namespace {

using namespace plat::fs;

class FileSystem : public testing::Test {
protected:
    FileSystem() : mFolder(Folder(Place::Home) + "/files") { CreateFolders(mFolder); }
    std::string At(const std::string& name) const { return mFolder + "/" + name; }
    // A failed assertion leaves this helper only; the test is marked as failed but runs on.
    void Put(const std::string& name, const std::string& content) {
        ASSERT_FALSE(WriteFile(At(name), content));
    }
    // ReadFile leaves its argument alone when it fails, so a missing file shows up as this text.
    std::string Content(const std::string& name) const {
        std::string content = "(missing)";
        ReadFile(At(name), content);
        return content;
    }
    const std::string mFolder;
};

TEST_F(FileSystem, CopyAndMoveReplaceNothing) {
    Put("a", "new");
    Put("b", "old");
    EXPECT_EQ(std::errc::file_exists, Copy(At("a"), At("b")));
    EXPECT_EQ(std::errc::file_exists, Move(At("a"), At("b")));
    EXPECT_EQ("old", Content("b"));
    EXPECT_EQ("new", Content("a"));
    EXPECT_FALSE(Replace(At("a"), At("b")));
    EXPECT_EQ("new", Content("b"));
    EXPECT_FALSE(Exists(At("a")));
}

TEST_F(FileSystem, CopiesFoldersWithLinksAndOddNames) {
    ASSERT_FALSE(CreateFolders(At("from/below")));
    // This byte is not valid UTF-8, and names must come through as plain bytes.
    const std::string noText = "from/below/\xFF";
    Put(noText, "x");
    ASSERT_EQ(0, symlink("/etc", At("from/link").c_str()));
    EXPECT_FALSE(Copy(At("from"), At("to")));
    EXPECT_EQ("x", Content("to/below/\xFF"));
    Status link;
    // Without following, or the kind would be that of the folder behind the link.
    EXPECT_FALSE(GetStatus(At("to/link"), link, false));
    EXPECT_EQ(Kind::Link, link.kind);
    // The target lies inside the source, so the copy would never end.
    EXPECT_EQ(std::errc::invalid_argument, Copy(At("from"), At("from/below/again")));
}

TEST_F(FileSystem, RemovesLinksAndNotWhatTheyPointTo) {
    ASSERT_FALSE(CreateFolders(At("kept")));
    Put("kept/file", "x");
    ASSERT_FALSE(CreateFolders(At("gone")));
    ASSERT_EQ(0, symlink(At("kept").c_str(), At("gone/link").c_str()));
    EXPECT_FALSE(RemoveAll(At("gone")));
    EXPECT_EQ("x", Content("kept/file"));
    EXPECT_FALSE(Exists(At("gone")));
    EXPECT_EQ(std::errc::no_such_file_or_directory, RemoveAll(At("gone")));
}

TEST_F(FileSystem, MovesAcrossFileSystems) {
    // The process number keeps runs at the same time apart.
    const std::string other = "/dev/shm/suite-test-" + std::to_string(getpid());
    Status here, there;
    GetStatus(mFolder, here);
    // On one file system a plain rename would do, and the copying would go untested.
    if (GetStatus("/dev/shm", there) || here.device == there.device) {
        GTEST_SKIP() << "one file system only";
    }
    Put("a", "x");
    EXPECT_FALSE(Move(At("a"), other));
    EXPECT_FALSE(Exists(At("a")));
    EXPECT_FALSE(Move(other, At("b")));
    EXPECT_EQ("x", Content("b"));
    EXPECT_FALSE(Exists(other));
}

TEST_F(FileSystem, AFailedWriteKeepsTheOldFile) {
    Put("a", "old");
    EXPECT_TRUE(WriteFile(At("missing/a"), "new"));
    ASSERT_FALSE(CreateFolder(At("folder")));
    // A file cannot be renamed over a folder, so this fails at the last step, after the new
    // content has been written beside it.
    EXPECT_TRUE(WriteFile(At("folder"), "new"));
    std::vector<std::string> names;
    ASSERT_FALSE(List(mFolder, names));
    std::sort(names.begin(), names.end());
    EXPECT_EQ((std::vector<std::string>{"a", "folder"}), names);  // nothing half-written stays
    std::string content = "untouched";
    // The file has three bytes, one more than the limit.
    EXPECT_EQ(std::errc::file_too_large, ReadFile(At("a"), content, 2));
    EXPECT_EQ("untouched", content);
}

TEST_F(FileSystem, TheTemporaryFolderIsPrivate) {
    Status status;
    ASSERT_FALSE(GetStatus(Folder(Place::Temporary), status, false));
    EXPECT_EQ(0700u, status.mode);
}

}  // namespace
