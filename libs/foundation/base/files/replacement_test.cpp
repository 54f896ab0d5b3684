/*
 * Exercises both constructors of Replacement_t on real files in a test folder. Two objects alive
 * at once stand for two programs that save the same file. Several tests end by listing the folder,
 * so that a second file left behind fails them as surely as wrong content does.
 */
#include "base/files/replacement.h"

#include <filesystem>
#include <fstream>
#include <memory>

#include "base/files/file_error.h"
#include "support/test_folder.h"

namespace {

using base::file::Replacement_t;

class ReplacementTest : public TestFolder_t {
protected:
    using Names_t = std::vector<std::string>;

    // The stream is a temporary that closes at the end of the statement, so the content is in the
    // file before a Commit() that follows.
    static void Write(const Replacement_t& replacement, const char* content) {
        std::ofstream(Narrow(replacement.Path())) << content;
    }
    unsigned int Mode(const std::wstring& name) const {
        plat::fs::Status status;
        plat::fs::GetStatus(Narrow(mFolder + name), status);
        return status.mode;
    }
};

TEST_F(ReplacementTest, LeavesTheOldFileUntilCommit) {
    Put(L"a", "old");
    // Differs from the 0644 that a new file gets under the common umask, so the mode checked below
    // shows that it was taken over.
    plat::fs::SetMode(Narrow(mFolder + L"a"), 0640);
    std::filesystem::create_symlink("a", Narrow(mFolder + L"link"));
    Put(L".20-1.new", "left by a killed program");
    plat::fs::SetModified(Narrow(mFolder + L".20-1.new"), 1e9);
    // The object is a temporary too: its destructor runs at the end of this line, without
    // Commit(), and drops what was written.
    Write(Replacement_t(mFolder + L"link"), "dropped");

    Replacement_t replacement(mFolder + L"link");
    Write(replacement, "new");
    EXPECT_EQ("old", Content(L"a"));
    replacement.Commit();
    EXPECT_EQ("new", Content(L"a"));
    EXPECT_EQ(0640u, Mode(L"a"));
    // The leftover ".20-1.new" is gone as well, and "link" is still there because the rename went
    // to the file behind it.
    EXPECT_EQ((Names_t{"a", "link"}), Names());
}

TEST_F(ReplacementTest, KeepsTheTagsOfTheDesktop) {
    for (const wchar_t* suffix : {L"", L"_tmp"}) {
        Put(L"a", "old");
        // An error means that the file system keeps no such attributes, and the test can't say
        // anything there.
        if (plat::fs::SetAttribute(Narrow(mFolder + L"a"), "xdg.tags", "snow")) {
            GTEST_SKIP() << "not on this file system";
        }
        // The class can be neither copied nor moved, so the two constructors are brought to one
        // type through a pointer.
        const auto replacement = *suffix == 0
                                     ? std::make_unique<Replacement_t>(mFolder + L"a")
                                     : std::make_unique<Replacement_t>(mFolder + L"a", suffix);
        Write(*replacement, "new");
        replacement->Commit();
        std::string tags;
        plat::fs::GetAttribute(Narrow(mFolder + L"a"), "xdg.tags", tags);
        EXPECT_EQ("new snow", Content(L"a") + " " + tags);
    }
}

TEST_F(ReplacementTest, ALinkToNowhereStays) {
    std::filesystem::create_symlink("a", Narrow(mFolder + L"link"));
    std::filesystem::create_symlink("link", Narrow(mFolder + L"other"));
    // "other" leads to "link" and that to "a", which does not exist yet; the whole chain is
    // followed and "a" is created at its end.
    Replacement_t replacement(mFolder + L"other");
    Write(replacement, "new");
    replacement.Commit();
    EXPECT_EQ("new", Content(L"a"));

    std::filesystem::create_symlink("stick/a", Narrow(mFolder + L"pulled"));
    std::filesystem::create_symlink("circle", Narrow(mFolder + L"circle"));
    // The link points into "stick", a folder that doesn't exist, so no second file can be created
    // beside the target.
    EXPECT_THROW(Replacement_t{mFolder + L"pulled"}, base::file::Exception_t);
    EXPECT_EQ((Names_t{"a", "circle", "link", "other", "pulled"}), Names());
}

TEST_F(ReplacementTest, RefusesWhatMustStay) {
    Put(L"folder/a", "kept");
    Put(L"locked", "kept");
    plat::fs::SetLocked(Narrow(mFolder + L"locked"), true);
    // In turn a folder, a locked file, a file in a missing folder and an empty path.
    for (const std::wstring& path :
         {mFolder + L"folder", mFolder + L"locked", mFolder + L"missing/a", std::wstring()}) {
        EXPECT_THROW(Replacement_t{path}, base::file::Exception_t) << Narrow(path);
    }
    {
        Replacement_t replacement(mFolder + L"late");
        // Turns the target into a folder after the constructor has run, so Commit() has to look
        // again.
        Put(L"late/a", "kept");
        EXPECT_THROW(replacement.Commit(), base::file::Exception_t);
    }
    EXPECT_EQ("kept", Content(L"late/a"));
    // "late" holds no second file beside it: the destructor removed that one after Commit() had
    // thrown.
    EXPECT_EQ((Names_t{"folder", "late", "locked"}), Names());
}

TEST_F(ReplacementTest, DoesNotWriteThroughALinkLeftUnderItsSuffix) {
    Put(L"other", "kept");
    // Writing to "a_tmp" through this link would overwrite "other"; the constructor has to remove
    // the link and create a file of its own.
    std::filesystem::create_symlink("other", Narrow(mFolder + L"a_tmp"));
    Replacement_t replacement(mFolder + L"a", L"_tmp");
    Write(replacement, "new");
    replacement.Commit();
    EXPECT_EQ("new", Content(L"a"));
    EXPECT_EQ("kept", Content(L"other"));
    EXPECT_EQ((Names_t{"a", "other"}), Names());
}

// Two programs download the same file.
TEST_F(ReplacementTest, EachOfTwoWritesItsOwnFile) {
    Replacement_t first(mFolder + L"a", 0600);
    Write(first, "first, a long file");
    Replacement_t second(mFolder + L"a", 0600);
    // Goes to a second file of its own; a shared one would now hold "half" when first commits.
    Write(second, "half");
    first.Commit();
    EXPECT_EQ("first, a long file", Content(L"a"));
    Write(second, "second");
    second.Commit();
    EXPECT_EQ("second", Content(L"a"));
    EXPECT_EQ(0600u, Mode(L"a"));
    EXPECT_EQ((Names_t{"a"}), Names());
}

// Two programs send a file to the same place on a device.
TEST_F(ReplacementTest, OnADeviceItTouchesOnlyItsOwnFile) {
    // Returning works without copy or move because the object is built directly in the caller's
    // variable.
    const auto replace = [&] { return Replacement_t(mFolder + L"a", L"_tmp"); };
    Put(L"a", "old");
    Put(L"a_tmp", "left by a killed program");
    {
        Replacement_t first = replace();
        Write(first, "first");
        // The lock of `first` keeps this call from removing "a_tmp", and `first` can still commit.
        EXPECT_THROW(replace(), base::file::Exception_t);
        first.Commit();
        EXPECT_EQ("first", Content(L"a"));
    }
    {
        Replacement_t first = replace();
        std::filesystem::remove(Narrow(mFolder + L"a_tmp"));
        Put(L"a_tmp", "half of another");
        // The name is the same but the file is another, which IsOwnFile() notices. The destructor
        // at the closing brace leaves that file alone for the same reason.
        EXPECT_THROW(first.Commit(), base::file::Exception_t);
    }
    EXPECT_EQ("first", Content(L"a"));
    EXPECT_EQ("half of another", Content(L"a_tmp"));
}

TEST_F(ReplacementTest, WritesIntoADevice) {
    // A device gets no second file, so there is nothing to rename or remove.
    EXPECT_EQ(L"/dev/null", Replacement_t(L"/dev/null").Path());
}

}  // namespace
