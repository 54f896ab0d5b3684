/*
 * Checks packing and unpacking against each other in a test folder, and packing against the
 * system's unzip as well. Unpacked turns an archive into a map of names and contents, so
 * comparisons don't depend on the order of entries. SmallArchive supplies the valid bytes that the
 * tests for false sizes and damage then alter.
 */
#include <gmock/gmock.h>

#include <fstream>
#include <map>

#include "ZIP/archive.h"
#include "ZIP/zip_file.h"
#include "support/damaged_input.h"
#include "support/test_folder.h"

namespace zip {
namespace {

using Files_t = std::map<std::wstring, std::string>;

class Zip : public TestFolder_t {
protected:
    Files_t Unpacked(const std::wstring& name, std::uint64_t limit = 1 << 20) const {
        Archive_t archive(mFolder + name, limit);
        Files_t files;
        for (const Archive_t::Entry_t& entry : archive.Entries()) {
            files[entry.name] = archive.Read(entry);
        }
        return files;
    }

    // The files "a" of 1000 bytes and "b" of 500.
    std::string SmallArchive() const {
        Put(L"small/a", std::string(1000, 'a'));
        Put(L"small/b", std::string(500, 'b'));
        ZipFile_t zip(mFolder + L"small.zip");
        zip.AddDirectory(mFolder + L"small", L"", L"*");
        zip.Zip();
        return Content(L"small.zip");
    }
};

TEST_F(Zip, PacksATreeThatAnotherToolReads) {
    const std::string large(200'000, 'x');
    Put(L"tree/Grüße.txt", large);
    Put(L"tree/deep/er/.empty.txt");
    Put(L"tree/other.jpg");
    Put(L"tree/deep/unwanted.txt");
    Put(L"tree/deep/.20-1.new/half.txt");  // what a killed copy leaves
    // Time 0 lies before 1980, so this file takes the fallback date when packed.
    plat::fs::SetModified(Narrow(mFolder + L"tree/deep/er/.empty.txt"), 0);
    ZipFile_t zip(mFolder + L"a.zip");
    zip.AddDirectory(mFolder + L"tree", L"in", L"*.txt");
    zip.LeaveOut({mFolder + L"tree/deep/unwanted.txt"});
    zip.Zip();

    // Of the others, "other.jpg" misses the pattern, "unwanted.txt" was left out by path, and
    // "half.txt" lies in a half-written folder.
    EXPECT_EQ((Files_t{{L"in/Grüße.txt", large}, {L"in/deep/er/.empty.txt", ""}}),
              Unpacked(L"a.zip"));
    EXPECT_EQ(0x08, Content(L"a.zip")[7]);  // the flag for UTF-8
    ASSERT_EQ(0, system(("cd " + Narrow(mFolder) + " && LC_ALL=C.UTF-8 unzip -q a.zip").c_str()));
    EXPECT_EQ(large, Content(L"in/Grüße.txt"));
}

TEST_F(Zip, ReplacesOnlyWhenAskedAndWholeAndNeverHoldsItself) {
    Put(L"a.zip", "old");
    Put(L"kept", "1");
    Put(L"gone", "2");
    ZipFile_t zip(mFolder + L"a.zip");
    // The folder is listed while "gone" still exists, so its name stays in the map after the
    // removal below. "a.zip" is listed too, which tests that Zip passes over the archive itself.
    zip.AddDirectory(mFolder, L"", L"*");
    plat::fs::Remove(Narrow(mFolder + L"gone"));

    EXPECT_THROW(zip.Zip(), FileAlreadyExistsException_t);
    zip.ReplaceExisting(true);
    EXPECT_THROW(zip.Zip(), InvalidFileException_t);
    EXPECT_EQ("old", Content(L"a.zip"));
    zip.SkipMissingFiles(true);
    zip.Zip();
    EXPECT_EQ((Files_t{{L"kept", "1"}}), Unpacked(L"a.zip"));
    // Also shows that neither the failed run nor the good one left a temporary file behind.
    EXPECT_THAT(Names(), testing::ElementsAre("a.zip", "kept"));
}

TEST_F(Zip, ReportsAFullDisk) {
    Put(L"a", "1");
    ZipFile_t zip(L"/dev/full");
    // The device exists, so without this Zip would throw FileAlreadyExistsException_t before it
    // wrote a byte.
    zip.ReplaceExisting(true);
    zip.AddFile(mFolder + L"a", L"a");
    EXPECT_THROW(zip.Zip(), WriteException_t);
}

TEST_F(Zip, UnpacksNoMoreThanIsAllowedOrStated) {
    std::string bytes = SmallArchive();
    // The entries need 1000 + 500 bytes, which 1500 just covers. With 1499, "a" leaves 499 and "b"
    // is refused.
    EXPECT_NO_THROW(Unpacked(L"small.zip", 1500));
    EXPECT_THROW(Unpacked(L"small.zip", 1499), InvalidArchiveException_t);

    // 1000 is 0x03E8, and clearing its second byte leaves 0xE8, or 232. The size starts at byte 22
    // of the local header and at byte 24 of the directory's, low byte first.
    bytes[23] = bytes[bytes.find("PK\1\2") + 25] = 0;  // both sizes of "a": 232 for 1000
    Put(L"liar.zip", bytes);
    EXPECT_THROW(Unpacked(L"liar.zip"), InvalidArchiveException_t);
}

TEST_F(Zip, SurvivesDamage) {
    // Unpacking may succeed, as not every byte matters to the result. Any other exception leaves
    // the lambda and fails the test.
    ForEachDamaged(SmallArchive(), [&](const std::string& bytes) {
        std::ofstream(Narrow(mFolder + L"damaged.zip")) << bytes;
        try {
            Unpacked(L"damaged.zip");
        } catch (const InvalidArchiveException_t&) {
        }
    });
}

}  // namespace
}  // namespace zip
