/*
 * Checks directories on images held in memory: entries are put in, looked up, marked and removed,
 * and the outcome is compared with what can be read back. NewImage_t supplies the disk, its
 * partition and the root of each test. Results come from the library's own objects or from
 * plain_image, which reads the stored bytes by itself. Block counts in the expectations follow
 * from one record of 512 bytes per entry, with a further record for each 240 blocks that an entry
 * outgrows.
 */
#include "DSK/directory.h"

#include <vector>

#include "DSK/impl/test_disk.h"

namespace dsk::test {
namespace {

using Names_t = std::vector<std::wstring>;

Names_t NamesIn(const Directory_t& directory) {
    Names_t names;
    for (const File_t& entry : directory) {
        names.push_back(entry.Name());
    }
    return names;
}

TEST(Directory, TakesOnlyNamesThatReadBackTheSame) {
    NewImage_t image;
    // Nine characters without a dot, four behind one, blanks, control characters and letters
    // outside ASCII are refused, for files and directories alike.
    for (const wchar_t* name :
         {L"", L".", L"123456789", L"A.1234", L"A B", L"A\t", L"A\x7F", L"É"}) {
        EXPECT_THROW(Put(image.root, name, "x"), fil::BadFileName_t);
        EXPECT_THROW(image.root.CreateDirectory(name), fil::BadFileName_t);
    }
    for (const wchar_t* name : {L"a", L"A.", L"A.B.C", L"12345678.123", L".TXT"}) {
        Put(image.root, name, "x");
    }
    Put(image.root, L"EMPTY", "");
    image.root.CreateDirectory(L"HOLLOW");
    image.disk.Commit();
    // The root's own entry has the empty name and comes first. "A." reads back as "A" and stays
    // distinct from "a". EMPTY and HOLLOW are gone, because neither a file without content nor a
    // directory without entries survives in the stored image.
    EXPECT_EQ((Names_t{L"", L".TXT", L"12345678.123", L"A", L"A.B.C", L"a"}),
              NamesIn(Disk_t(image.media, 1).GetPartition(0).RootDirectory()));
}

TEST(Directory, TellsFilesFromSubDirectories) {
    NewImage_t image;
    Directory_t root = image.root;
    // An untouched root counts one entry, its own; with SUB and FILE the count becomes 3.
    EXPECT_EQ(1u, root.NumFiles());
    Directory_t sub = root.CreateDirectory(L"SUB");
    Put(root, L"FILE", "x");
    Put(sub, L"INNER", "y");

    EXPECT_TRUE(root.FileExists(L"FILE.") && root.SubDirectoryExists(L"SUB"));
    EXPECT_FALSE(root.FileExists(L"SUB") || root.SubDirectoryExists(L"FILE"));
    EXPECT_EQ(512u, root.FindSubDirectory(L"SUB")->Size());
    EXPECT_FALSE(root.FindFile(L"FILE")->IsOpen());
    EXPECT_EQ(3u, sub.ParentDirectory().NumFiles());
    EXPECT_FALSE(root.ParentDirectory());
    struct : DirectoryFindPredicateIntf_t {
        bool operator()(const std::wstring&, bool isFile) const override { return isFile; }
    } isFile;
    EXPECT_EQ(L"FILE", root.FindIf(root.begin(), root.end(), isFile)->Name());
    // The end of the range is exclusive, so FILE itself is not examined, and the root's own entry
    // does not pass for a file.
    EXPECT_TRUE(root.end() == root.FindIf(root.begin(), root.FindFile(L"FILE"), isFile));

    EXPECT_THROW(root.SubDirectory(L"FILE"), fil::FileNotFound_t);
    EXPECT_THROW(root.CreateDirectory(L"FILE"), fil::BadFile_t);
    EXPECT_THROW(Put(root, L"SUB", "x"), fil::BadFile_t);
    EXPECT_THROW(root.RemoveFile(L"SUB"), fil::BadFile_t);
    // SUB still holds INNER here. The same call succeeds below, once INNER has been removed.
    EXPECT_THROW(root.RemoveDirectory(L"SUB"), fil::BadFile_t);
    // Neither this wrong kind of name nor the missing one below is an error, and FILE is still
    // there at the end.
    root.RemoveDirectory(L"FILE");
    root.RemoveFile(L"MISSING");

    sub.RemoveFile(L"INNER");
    EXPECT_TRUE(sub.empty());
    root.RemoveDirectory(L"SUB");
    EXPECT_EQ((Files_t{{"FILE", "x"}}), image.Stored());
    EXPECT_EQ(17u * 512, image.partition.UsedSpace());
}

// The mark on SUB covers everything below it, so C in DEEP can't be removed although DEEP has no
// mark of its own.
TEST(Directory, ReadOnlyEntriesRefuseChangesBeforeAnyHarm) {
    NewImage_t image;
    Directory_t sub = image.root.CreateDirectory(L"SUB");
    Directory_t deep = sub.CreateDirectory(L"DEEP");
    Put(deep, L"C", "c");
    Put(sub, L"B", "b");
    Put(image.root, L"A", "a");
    image.root.SetReadOnly(L"A");
    image.root.SetReadOnly(L"SUB");
    EXPECT_THROW(image.root.SetReadOnly(L"MISSING"), fil::FileNotFound_t);

    EXPECT_THROW(Put(image.root, L"A", "x"), fil::BadFile_t);
    EXPECT_THROW(Put(sub, L"NEW", "x"), fil::BadFile_t);
    EXPECT_THROW(Put(sub, L"B", "longer"), fil::BadFile_t);
    EXPECT_THROW(sub.RemoveFile(L"B"), fil::BadFile_t);
    EXPECT_THROW(deep.RemoveFile(L"C"), fil::BadFile_t);
    EXPECT_EQ((Files_t{{"A", "a"}, {"SUB/B", "b"}, {"SUB/DEEP/C", "c"}}), image.Stored());
    EXPECT_TRUE(
        Disk_t(image.media, 1).GetPartition(0).RootDirectory().FindFile(L"A")->IsReadOnly());

    // The mark on a file guards its content but not its removal. B could not be removed because of
    // the mark on its directory, which has to be cleared first.
    image.root.RemoveFile(L"A");
    image.root.ClearReadOnly(L"SUB");
    sub.RemoveFile(L"B");
    EXPECT_EQ((Files_t{{"SUB/DEEP/C", "c"}}), image.Stored());
}

TEST(Directory, AGrownRootListsItsNewBlocks) {
    // With blocks of 512 bytes the root comes to 8 + 251 + 2 = 261 blocks; being more than 240,
    // they need two records. With blocks of 2048 bytes, 8 + 251 + 1 = 260 sectors make 65 blocks,
    // for which one record is enough.
    for (const std::uint8_t exponent : {0, 2}) {
        NewImage_t image(1000, 9, exponent);
        image.root.SuspendFlush();
        for (int i = 0; i < 250; ++i) {
            Put(image.root, std::to_wstring(i), "");
        }
        image.root.ResumeFlush();
        Put(image.root, L"LAST", "z");
        EXPECT_EQ((Files_t{{"LAST", "z"}}), image.Stored());
        // 8 sectors and 251 records, and two or one for itself.
        EXPECT_EQ(exponent == 0 ? 261u : 65u, plain_image::Read(image.media->bytes)[0].rootBlocks);
        EXPECT_EQ("z", Get(Disk_t(image.media, 1).GetPartition(0).RootDirectory(), L"LAST"));
    }
}

TEST(Directory, AFullRootStaysAsItWas) {
    // Eleven blocks are 8 sectors, the root's own record and those of Y and Z, which leaves no
    // room for A.
    NewImage_t image(1000, 11);
    Put(image.root, L"Y", "y");
    Put(image.root, L"Z", "z");
    const Files_t before = {{"Y", "y"}, {"Z", "z"}};

    EXPECT_THROW(Put(image.root, L"A", "a"), RootDirFull_t);
    EXPECT_EQ(before, image.Stored());

    // Where nobody can be told, Commit() tells.
    {
        const SuspendedFlush_t suspended(image.root);
        Put(image.root, L"A", "a");
    }
    EXPECT_THROW(image.disk.Commit(), RootDirFull_t);
    image.root.RemoveFile(L"A");
    EXPECT_EQ(before, image.Stored());
    {
        // Y already has one byte, so 240 * 512 more need 241 blocks, one more than a record can
        // list.
        File_t file(L"Y", image.root, File_t::AppendMode);
        Write(file, Noise(240 * 512));  // needs a second record
    }
    EXPECT_THROW(image.disk.Commit(), RootDirFull_t);
    EXPECT_EQ("z", plain_image::Read(image.media->bytes)[0].files["Z"]);
}

TEST(Directory, ASubDirectoryWithoutRoomStaysAsItWas) {
    // In the first case the root's 10 blocks, three of content and three of records in SUB use up
    // all 16. In the second, 240 records fill the one record that SUB has in the root; the next
    // entry would need another there, but the 10 blocks are 8 sectors, the root's own record and
    // this one.
    const struct {
        const char* what;
        std::uint16_t blocks;
        int files;
    } cases[] = {{"no free block", 10 + 2 * 3, 3}, {"no second record in the root", 1000, 240}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        NewImage_t image(c.blocks, 10);
        Directory_t sub = image.root.CreateDirectory(L"SUB");
        sub.SuspendFlush();
        for (int i = 0; i < c.files; ++i) {
            Put(sub, L"F" + std::to_wstring(i), "f");
        }
        sub.ResumeFlush();
        const Files_t before = image.Stored();
        const std::uint64_t usedBefore = image.partition.UsedSpace();
        EXPECT_THROW(Put(sub, L"A", ""), glo::Exception_t);
        EXPECT_EQ(before, image.Stored());
        EXPECT_EQ(usedBefore, image.partition.UsedSpace());
    }
}

TEST(Directory, ASuspendedOneIsWrittenOnce) {
    NewImage_t image(1000, 100);
    // What the new image itself has to write is stored first, so that the count below covers only
    // the ten files and their records.
    image.disk.Commit();
    image.media->bytesWritten = 0;
    {
        const SuspendedFlush_t suspended(image.root);
        for (int i = 0; i < 10; ++i) {
            Put(image.root, std::to_wstring(i), "x");
        }
    }
    EXPECT_EQ(10u, plain_image::Read(image.media->bytes)[0].files.size());
    // Ten blocks of content, and the root's 100 blocks without the first 8 sectors, written once.
    // Writing the root after each file would go far beyond this.
    EXPECT_LE(image.media->bytesWritten, (10u + 92) * 512);
}

TEST(Directory, CopiesATreeOverFilesButNotOverSubDirectories) {
    const Files_t files = {{"A", "short"}, {"NEW/DEEP/B", Noise(70'000)}, {"OLD/C", "c"}};
    const Disk_t source(MemoryMedia_t::ReadOnly(plain_image::Write({{.files = files}})), 1);
    NewImage_t image(1000, 16, 1);
    // The old content is longer than the new, so a copy that failed to shorten A would show.
    Put(image.root, L"A", Noise(5000));
    Put(image.root.CreateDirectory(L"OLD"), L"D", "d");

    // OLD exists on both sides and is left alone as a whole: its C is not added and its D stays.
    image.root.CopyFrom(source.GetPartition(0).RootDirectory());
    EXPECT_EQ((Files_t{{"A", "short"}, {"NEW/DEEP/B", Noise(70'000)}, {"OLD/D", "d"}}),
              image.Stored());
}

TEST(Directory, IsNestedNoDeeperThanCanBeRead) {
    NewImage_t image;
    Directory_t deepest = image.root;
    for (int depth = 1; depth <= 100; ++depth) {
        deepest = deepest.CreateDirectory(L"D");
    }
    // The root doesn't count as a level: a hundred directories below it are accepted and the next
    // is refused. The file put into the deepest one must still be found by both readers.
    EXPECT_THROW(deepest.CreateDirectory(L"D"), fil::BadFile_t);
    Put(deepest, L"A", "a");
    const Files_t stored = image.Stored();
    EXPECT_EQ(stored, FilesIn(Disk_t(image.media, 1).GetPartition(0).RootDirectory()));
}

}  // namespace
}  // namespace dsk::test
