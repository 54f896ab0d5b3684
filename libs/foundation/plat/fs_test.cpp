/*
 * Checks the functions of plat::fs, and Held, against real file systems. The fixture gives each
 * test a folder named after it, where short helpers write, read and list files. An error code
 * counts as true when it holds an error, so EXPECT_FALSE on a call means that it succeeded.
 * Several tests end by comparing the folder's whole list of names, which also shows temporary
 * files that were left behind. Tests that need a second file system, attributes or an
 * administrator's rights skip themselves where these are lacking.
 */
#include "plat/fs.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <string_view>

#include "plat/held.h"

namespace {

using namespace plat::fs;

class FileSystem : public testing::Test {
protected:
    FileSystem()
        : mFolder(Folder(Place::Home) + "/" +
                  testing::UnitTest::GetInstance()->current_test_info()->name()) {
        CreateFolders(mFolder);
    }
    std::string At(const std::string& name) const { return mFolder + "/" + name; }
    // ASSERT_FALSE leaves only this helper when the write fails; the test itself goes on.
    void Put(const std::string& name, const std::string& content) {
        ASSERT_FALSE(WriteFile(At(name), content));
    }
    // The initial text remains when nothing could be read, so a missing file is not mistaken for
    // an empty one.
    std::string Content(const std::string& name) const {
        std::string content = "(missing)";
        ReadFile(At(name), content);
        return content;
    }
    // Sorted, because a folder lists its entries in no fixed order. Hidden names are included, and
    // with them any temporary ones.
    std::vector<std::string> Names() const {
        std::vector<std::string> names;
        List(mFolder, names);
        std::sort(names.begin(), names.end());
        return names;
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

// Lets no file grow beyond that size, as on a volume that is nearly full.
class SmallFiles {
public:
    // Ignoring the signal matters: by default it ends the process, while now a write beyond the
    // limit just fails with an error. Only the soft limit is lowered. The hard one stays, so the
    // destructor may raise the limit again without special rights.
    explicit SmallFiles(rlim_t size) {
        signal(SIGXFSZ, SIG_IGN);
        getrlimit(RLIMIT_FSIZE, &mBefore);
        const rlimit limit{size, mBefore.rlim_max};
        setrlimit(RLIMIT_FSIZE, &limit);
    }
    ~SmallFiles() { setrlimit(RLIMIT_FSIZE, &mBefore); }

private:
    rlimit mBefore;
};

TEST_F(FileSystem, WhatCannotBeReplacedStays) {
    Put("large", std::string(300'000, 'x'));
    Put("file", "old");
    CreateFolders(At("folder/below"));
    Put("folder/below/file", "old");
    {
        // Of the 300,000 bytes at most 100,000 fit, so each copy breaks off. It is made beside the
        // target and put in place only when whole, so neither "file" nor "folder" has been touched
        // by then.
        const SmallFiles limit(100'000);
        EXPECT_TRUE(CopyOver(At("large"), At("file")));
        EXPECT_TRUE(CopyOver(At("large"), At("folder")));
        EXPECT_TRUE(Copy(At("large"), At("new")));
    }
    // The source lies inside the target. Replacing the folder would remove the very file that is
    // being copied, so this is refused before anything changes.
    EXPECT_TRUE(CopyOver(At("folder/below/file"), At("folder")));
    // A missing source is not among the errors for which RenameOver moves the target aside, so the
    // folder stays where it is.
    EXPECT_TRUE(Replace(At("missing"), At("folder")));
    EXPECT_EQ("old", Content("file"));
    EXPECT_EQ("old", Content("folder/below/file"));
    EXPECT_EQ((std::vector<std::string>{"file", "folder", "large"}), Names());
}

TEST_F(FileSystem, FoldersAndFilesReplaceEachOther) {
    Put("file", "x");
    CreateFolders(At("folder/below"));
    // A plain rename can't put a file over a folder. The folder gets a hidden name first, the copy
    // takes its place, and only then is the old folder removed.
    EXPECT_FALSE(CopyOver(At("file"), At("folder")));
    EXPECT_EQ("x", Content("folder"));
    CreateFolders(At("other/below"));
    // The opposite case: "folder" is a file by now, and a folder with content replaces it.
    EXPECT_FALSE(Replace(At("other"), At("folder")));
    EXPECT_TRUE(IsFolder(At("folder/below")));
    EXPECT_EQ((std::vector<std::string>{"file", "folder"}), Names());
}

TEST_F(FileSystem, CopiesFoldersWithLinksAndOddNames) {
    ASSERT_FALSE(CreateFolders(At("from/below")));
    // A name that is not valid UTF-8. Names are mere bytes to the system, so it must pass through
    // listing and copying unchanged.
    const std::string noText = "from/below/\xFF";
    Put(noText, "x");
    ASSERT_EQ(0, symlink("/etc", At("from/link").c_str()));
    EXPECT_FALSE(Copy(At("from"), At("to")));
    EXPECT_EQ("x", Content("to/below/\xFF"));
    Status link;
    EXPECT_FALSE(GetStatus(At("to/link"), link, false));
    EXPECT_EQ(Kind::Link, link.kind);
    // The target begins with the source's path and a slash, so the copy would find itself among
    // what it has to copy.
    EXPECT_EQ(std::errc::invalid_argument, Copy(At("from"), At("from/below/again")));
    ASSERT_EQ(0, symlink("from/below", At("short cut").c_str()));
    // A link that is given as the source is followed, so the result is a folder. Links found
    // inside a tree, as "from/link" above, are copied as links.
    EXPECT_FALSE(Copy(At("short cut"), At("content")));
    EXPECT_EQ("x", Content("content/\xFF"));
    EXPECT_FALSE(GetStatus(At("content"), link, false));
    EXPECT_EQ(Kind::Folder, link.kind);
}

TEST_F(FileSystem, TellsWhyNoFolderCanBeMade) {
    const auto error = CreateFolders("/sys/none");
    EXPECT_TRUE(error);
    // The parent /sys exists, so "not found" would hide the real reason why the folder was
    // refused.
    EXPECT_NE(std::errc::no_such_file_or_directory, error);
}

TEST_F(FileSystem, RemovesLinksAndNotWhatTheyPointTo) {
    ASSERT_FALSE(CreateFolders(At("kept")));
    Put("kept/file", "x");
    ASSERT_FALSE(CreateFolders(At("gone")));
    ASSERT_EQ(0, symlink(At("kept").c_str(), At("gone/link").c_str()));
    EXPECT_FALSE(RemoveAll(At("gone")));
    EXPECT_EQ("x", Content("kept/file"));
    EXPECT_FALSE(Exists(At("gone")));
    // Unlike std::filesystem::remove_all, this treats a missing path as an error.
    EXPECT_EQ(std::errc::no_such_file_or_directory, RemoveAll(At("gone")));
}

TEST_F(FileSystem, MovesAcrossFileSystems) {
    const std::string other = "/dev/shm/suite-test-" + std::to_string(getpid());
    Status here, there;
    GetStatus(mFolder, here);
    // On one and the same device a rename would do, and the way by copying and removing would not
    // be tested.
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
    EXPECT_TRUE(WriteFile(At("folder"), "new"));
    EXPECT_EQ((std::vector<std::string>{"a", "folder"}), Names());  // nothing half-written stays
    std::string content = "untouched";
    // The file has 3 bytes and the limit is 2. The caller's string must not be changed by the
    // failure.
    EXPECT_EQ(std::errc::file_too_large, ReadFile(At("a"), content, 2));
    EXPECT_EQ("untouched", content);
}

TEST_F(FileSystem, ASaveRemovesWhatKilledProgramsLeft) {
    const double now =
        std::chrono::duration<double>(std::chrono::system_clock::now().time_since_epoch()).count();
    // The ages used below, 23 and 25 hours, enclose the limit from which a leftover counts as
    // abandoned.
    constexpr double cHour = 60 * 60;
    const struct {
        const char* what;
        std::error_code (*save)(const std::string& path);
    } saves[] = {
        {"writing", [](const std::string& path) { return WriteFile(path, "x"); }},
        {"writing under a lock",
         [](const std::string& path) { return WriteFile(path, "x", 0600, ".new"); }},
        {"copying", [](const std::string& path) { return CopyOver("/proc/self/comm", path); }},
    };
    // All rounds share one folder, so each one sets up the leftovers again. Dates are set after
    // writing, as writing would renew them.
    for (const auto& [what, save] : saves) {
        SCOPED_TRACE(what);
        for (const char* name : {".20-1.new", ".20-4294967295.new", ".20-2.old", ".20.new",
                                 "20-1.new", ".20-1.new.txt", "saved.new"}) {
            Put(name, "old");
            SetModified(At(name), now - 25 * cHour);
        }
        Put(".20-3.new", "in use");
        SetModified(At(".20-3.new"), now - 23 * cHour);
        CreateFolders(At(".20-4.new"));  // perhaps the only copy of a folder
        SetModified(At(".20-4.new"), now - 25 * cHour);

        EXPECT_FALSE(save(At("saved")));
        // Of the old files, ".20-1.new" and ".20-4294967295.new" must go: a dot, two numbers with
        // a hyphen between them, and ".new". The others differ from that pattern in one point, are
        // too young, or are a folder.
        std::vector<std::string> left = {".20-2.old", ".20-3.new",     ".20-4.new", ".20.new",
                                         "20-1.new",  ".20-1.new.txt", "saved"};
        // Only the save that is given the ending ".new" works with the name "saved.new", and so
        // clears it. To the others it is a file like any other.
        if (std::string_view(what) != "writing under a lock") {
            left.push_back("saved.new");
        }
        std::sort(left.begin(), left.end());
        EXPECT_EQ(left, Names());
    }
}

TEST_F(FileSystem, WhatKilledProgramsLeftGoesFromAWholeTree) {
    ASSERT_FALSE(CreateFolders(At("tree/deep/.20-4.new")));
    ASSERT_FALSE(CreateFolders(At("elsewhere")));
    ASSERT_EQ(0, symlink(At("elsewhere").c_str(), At("tree/link").c_str()));
    for (const char* name : {"tree/.20-1.new", "tree/deep/.20-1.new", "elsewhere/.20-1.new"}) {
        Put(name, "old");
        SetModified(At(name), 1e9);
    }
    Put("tree/deep/.20-2.new", "in use");
    RemoveOldHalfWritten(At("tree"));
    EXPECT_FALSE(Exists(At("tree/.20-1.new")));
    EXPECT_FALSE(Exists(At("tree/deep/.20-1.new")));
    // These stay for three reasons: the first is too young, the second is a folder, and the third
    // can be reached from the tree only through a link.
    EXPECT_TRUE(Exists(At("tree/deep/.20-2.new")) && Exists(At("tree/deep/.20-4.new")) &&
                Exists(At("elsewhere/.20-1.new")));
}

TEST_F(FileSystem, TagsAndStarsStayWithAFile) {
    Put("a", "old");
    if (SetAttribute(At("a"), "xdg.tags", "summit,snow")) {
        GTEST_SKIP() << "not on this file system";
    }
    SetAttribute(At("a"), "baloo.rating", "8");
    EXPECT_FALSE(WriteFile(At("a"), "new"));
    EXPECT_FALSE(Copy(At("a"), At("b")));
    for (const char* name : {"a", "b"}) {
        std::string tags, rating;
        EXPECT_EQ("new", Content(name));
        EXPECT_FALSE(GetAttribute(At(name), "xdg.tags", tags));
        EXPECT_FALSE(GetAttribute(At(name), "baloo.rating", rating));
        EXPECT_EQ("summit,snow 8", tags + " " + rating);
    }
    // CopyFile ignores whether attributes could be copied, so a target without them still gets its
    // content.
    EXPECT_FALSE(CopyOver(At("a"), "/dev/shm/suite-test-" + std::to_string(getpid())));
    Remove("/dev/shm/suite-test-" + std::to_string(getpid()));  // which may take no attributes
}

TEST_F(FileSystem, ALockedFileIsNotWritten) {
    Put("a", "old");
    ASSERT_FALSE(SetLocked(At("a"), true));
    EXPECT_EQ(std::errc::permission_denied, WriteFile(At("a"), "new"));
    EXPECT_EQ("old", Content("a"));
}

TEST_F(FileSystem, WhatWasPrivateStaysPrivate) {
    Put("diary", "old");
    ASSERT_FALSE(SetMode(At("diary"), 0600));
    Put("diary", "new");
    Status status;
    ASSERT_FALSE(GetStatus(At("diary"), status));
    EXPECT_EQ(0600u, status.mode);
}

TEST_F(FileSystem, WritingLeavesAFileToItsOwner) {
    Put("a", "old");
    // Owner and group get different numbers, so that mixing them up would be noticed.
    if (chown(At("a").c_str(), 1234, 1235) != 0) {
        GTEST_SKIP() << "only an administrator writes files of others";
    }
    Put("a", "new");
    struct stat status;
    ASSERT_EQ(0, stat(At("a").c_str(), &status));
    EXPECT_EQ(1234u, status.st_uid);
    EXPECT_EQ(1235u, status.st_gid);
}

TEST_F(FileSystem, WritingReplacesNeitherLinksNorDevices) {
    Put("a", "old");
    std::filesystem::create_symlink("a", At("link"));
    EXPECT_FALSE(WriteFile(At("link"), "new"));
    EXPECT_EQ("new", Content("a"));
    // This device refuses every write for lack of space. Getting that error shows that the device
    // itself was written to, and not a new file in its place.
    EXPECT_EQ(std::errc::no_space_on_device, WriteFile("/dev/full", "new"));
}

TEST_F(FileSystem, ChangesWhatStandsBesideTheContent) {
    EXPECT_FALSE(Touch(At("a")));
    // A double holds this value exactly, so the comparison below needs no tolerance, and the half
    // second shows that fractions are kept.
    EXPECT_FALSE(SetModified(At("a"), 1e9 + 0.5));
    EXPECT_FALSE(SetLocked(At("a"), true));
    Status status;
    EXPECT_FALSE(GetStatus(At("a"), status));
    EXPECT_EQ(1e9 + 0.5, status.modified);
    EXPECT_TRUE(IsLocked(status));
    EXPECT_FALSE(SetLocked(At("a"), false));
    EXPECT_FALSE(GetStatus(At("a"), status));
    EXPECT_FALSE(IsLocked(status));

    std::string value;
    if (SetAttribute(At("a"), "origin", "x\ny") != std::errc::not_supported) {
        EXPECT_FALSE(GetAttribute(At("a"), "origin", value));
        EXPECT_EQ("x\ny", value);
    }
    EXPECT_TRUE(GetAttribute(At("a"), "missing", value));
}

TEST_F(FileSystem, KnowsVolumesByTheirMounts) {
    // In this table a space within a path is written as octal 040, which is 32. The fields before
    // the lone hyphen vary in number: the first line has none, the second has two.
    Put("mounts",
        "1 0 8:1 / / rw - ext4 /dev/none rw\n"
        "2 1 8:2 / /media/MY\\040GPS rw shared:7 master:1 - vfat /dev/other rw\n");
    setenv("PLAT_MOUNTINFO", At("mounts").c_str(), 1);
    EXPECT_EQ("MY GPS", VolumeName("/media/MY GPS/Brelko/gps.xml"));
    // The path starts with the same letters as the mount but goes on without a slash, so it
    // belongs to the root volume, which has no name.
    EXPECT_EQ("", VolumeName("/media/MY GPS 2"));
    EXPECT_EQ("/dev/other", VolumeId("/media/MY GPS/Brelko"));
    EXPECT_EQ("/dev/none", VolumeId("/media"));
    // Otherwise later tests in this process would read this table, too.
    unsetenv("PLAT_MOUNTINFO");
}

TEST_F(FileSystem, AHeldFolderStaysTheSameOneWhateverTakesItsPlace) {
    CreateFolders(At("card"));
    const Held card(At("card"));
    // Renaming keeps the folder itself, so the held one is now "elsewhere", and the next line
    // creates a different one under the old name.
    ASSERT_FALSE(Move(At("card"), At("elsewhere")));
    CreateFolders(At("card"));
    EXPECT_FALSE(card.IsAt(At("card")));
    EXPECT_TRUE(card.IsAt(At("elsewhere")));
    EXPECT_FALSE(WriteFile(card.Path() + "/a", "new"));
    EXPECT_EQ("new", Content("elsewhere/a"));
    EXPECT_EQ(std::errc::no_such_file_or_directory, Held(At("missing")).Error());
}

TEST_F(FileSystem, ALockedFileIsNotTakenForALeftover) {
    Put("a", "");
    {
        const Held file(At("a"));
        EXPECT_TRUE(file.Lock());
        // The lock belongs to the holder and not to the process, so it also stops a removal from
        // within the same program. It ends with the block, and then the removal succeeds.
        EXPECT_EQ(std::errc::device_or_resource_busy, RemoveUnlessLocked(At("a")));
    }
    EXPECT_FALSE(RemoveUnlessLocked(At("a")));
    EXPECT_TRUE(IsMissing(RemoveUnlessLocked(At("a"))));
}

TEST_F(FileSystem, TheTemporaryFolderIsPrivate) {
    Status status;
    // Without following links: a link standing in the folder's place would show its own mode and
    // fail the check.
    ASSERT_FALSE(GetStatus(Folder(Place::Temporary), status, false));
    EXPECT_EQ(0700u, status.mode);
}

}  // namespace
