/*
 * Takes File_t through writing, seeking, reading, moving and closing, and checks which errors it
 * throws. The fixture makes the home folder the current one, so that relative names such as "file"
 * lie there. The last test compares what an error shows with what reaches the log.
 */
#include "base/files/file.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include "WIN/debug_server.h"
#include "WIN/registry.h"
#include "base/files/file_error.h"
#include "base/string.h"
#include "plat/fs.h"

namespace {

using namespace base::file;

class BaseFile : public testing::Test {
protected:
    BaseFile() { EXPECT_EQ(0, chdir(plat::fs::Folder(plat::fs::Place::Home).c_str())); }
};

TEST_F(BaseFile, WritesAndReads) {
    File_t file(L"file", ModeWriteUpdate);
    file.Write("abcdef", 6);
    file.AbsoluteSeek(2);
    file.Write("X", 1);
    EXPECT_EQ(6u, file.Size());
    char bytes[8] = {};
    // Only five of the eight bytes asked for exist behind position 1. The position is then 6, the
    // end, so the next read gives 0 and going back by 2 gives 4.
    EXPECT_EQ(5u, file.ReadAt(1, bytes, sizeof bytes));
    EXPECT_STREQ("bXdef", bytes);
    EXPECT_EQ(0u, file.Read(bytes, 1));
    EXPECT_EQ(4u, file.RelativeSeek(-2));
    // Position 4 less 5 would lie before the start. The failed seek leaves the position at 4,
    // which the moved file still has below.
    EXPECT_THROW(file.RelativeSeek(-5), BadFilePosition_t);

    File_t other(L"file", ModeAppendUpdate);
    EXPECT_EQ(6u, other.CurrentPosition());
    other = std::move(file);
    EXPECT_EQ(4u, other.CurrentPosition());
    other.Close();
    other.Close();
    EXPECT_EQ(0u, other.Size());
    EXPECT_THROW(other.Write("x", 1), Exception_t);
}

TEST_F(BaseFile, RefusesWhatIsNoFile) {
    EXPECT_THROW(File_t(L"."), FileNotFoundError_t);
    EXPECT_THROW(File_t(L"missing"), FileNotFoundError_t);
}

TEST_F(BaseFile, TellsWhenTheLastBytesAreLost) {
    // On Linux this device refuses all data for want of space. The write itself passes, and
    // closing brings the error.
    File_t file(L"/dev/full", ModeWrite);
    file.Write("x", 1);
    EXPECT_THROW(file.Close(), Exception_t);
    EXPECT_NO_THROW(file.Open(L"file", ModeWrite));
}

// Logs travel, and paths tell much about a person.
TEST_F(BaseFile, ShowsThePathButDoesNotLogIt) {
    win::RegKey_t settings = win::SettingsKey();
    win::stored::Write(settings, L"ShowDebug", true);
    const FileNotFoundError_t error("f.cpp", 12, L"why. ", L"secret");
    EXPECT_STREQ("base::file::FileNotFoundError_t File: f.cpp Line: 12, why. Path: secret\n",
                 error.what());
    std::string log;
    plat::fs::ReadFile(base::string::WStrToStr(win::DebugServer().Path()), log);
    EXPECT_NE(log.npos, log.find("why. "));
    EXPECT_EQ(log.npos, log.find("secret"));
}

}  // namespace
