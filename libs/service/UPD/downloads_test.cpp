/*
 * Checks the download folder on the file system, from making it to failing to make it, and the
 * arithmetic of the time estimates. The path functions make the folder when asked, so the first
 * test can write to the path at once.
 */
#include "UPD/downloads.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "UPD/exception.h"
#include "plat/utf8.h"

namespace {

using namespace upd;

TEST(Downloads, LieInAFolderThatIsThere) {
    const std::string path = plat::ReadableUtf8(LocalFirmwareUpdatePath());
    EXPECT_TRUE(path.ends_with("/Brelko Software Updates/Update.RGN")) << path;
    std::ofstream(path) << "update";
    EXPECT_TRUE(std::filesystem::exists(path));
    RemoveOldFirmwareUpdate();
    EXPECT_FALSE(std::filesystem::exists(path));
    RemoveOldFirmwareUpdate();

    EXPECT_TRUE(LocalFirmwareUpdateResponsePath(L"a").ends_with(L"Updates/Firmwalder/a.udr"));
    EXPECT_TRUE(std::filesystem::exists(plat::ReadableUtf8(LocalFirmwareFolder())));

    // A plain file now takes the folder's name, so no folder can be made there: asking for a path
    // throws, while removing keeps quiet.
    std::filesystem::remove_all(std::filesystem::path(path).parent_path());
    std::ofstream(std::filesystem::path(path).parent_path()) << "in the way";
    EXPECT_THROW(LocalFirmwareUpdatePath(), UpdateFailure_t);
    EXPECT_NO_THROW(RemoveOldFirmwareUpdate());
}

TEST(Downloads, TakeTheirTime) {
    // 4608 kilobytes in 1024 seconds are 4.5 a second on the slow link; 144 seconds mean 32 a
    // second on the fast one.
    EXPECT_EQ(1024, EstimatedDownloadTime(4608, false).Seconds());
    EXPECT_EQ(144, EstimatedDownloadTime(4608, true).Seconds());
    // 144 seconds are 2.4 minutes; the words round up.
    EXPECT_EQ(L"3 min", GetEstimatedDownloadTimeString(4608, true));
}

}  // namespace
