/*
 * Tests whole images: reading, creating, partitioning, shrinking and committing. The format is
 * checked from both sides, since plain_image writes images for Disk_t to read and reads those that
 * Disk_t has written. MemoryMedia_t stands for the storage; it counts reads and written bytes, and
 * its hooks make single transfers fail. Where a test closes a scope before its last checks, the
 * destructor of the disk has to run first, because it may write too.
 */
#include "DSK/disk.h"

#include "DSK/impl/preprogrammed.h"
#include "DSK/impl/test_disk.h"

namespace dsk::test {
namespace {

const Files_t gcMaps = {{"A.TRE", Noise(130'000)}, {"SUB/B.TXT", "bee"}, {"SUB/DEEP/C", "sea"}};
const Files_t gcUserData = {{"USERDATA.WPT", Noise(3000, 2)}};

std::string TwoPartitions() {
    return plain_image::Write({{.files = gcMaps, .blocks = 300, .backwards = true},
                               {.files = gcUserData, .label = "USERDATA", .blockExponent = 2}});
}

Directory_t Root(const Disk_t& disk, std::uint64_t partition) {
    return disk.GetPartition(partition).RootDirectory();
}

// When formatting throws, the new partition is left unformatted, and the destructor of the disk
// has to take it out.
Directory_t AddUserData(Disk_t& disk, const PartitionParams_t& params) {
    Partition_t& partition = disk.CreatePartition(L"USERDATA", params, true);
    partition.FormatForUserData();
    return partition.RootDirectory();
}

TEST(Disk, ReadsAnotherWritersImageWithAnyKeyAndWritesNothing) {
    for (const unsigned char key : {0x00, 0x5A, 0xFF}) {
        const auto media = MemoryMedia_t::Writable(plain_image::WithKey(TwoPartitions(), key));
        {
            Disk_t disk(media, 2);
            EXPECT_EQ(L"1.05 3/5/26 9:7:30 000-00000-00 Maps",
                      disk.Version() + L" " + disk.Date() + L" " + disk.Time() + L" " +
                          disk.PartNumber() + L" " + disk.Label());
            EXPECT_EQ(8192u, disk.Size());
            // The second partition's 800 sectors are 200 blocks of 2048 bytes.
            EXPECT_EQ(8192u - 300 - 800, disk.UnpartitionedSectors());
            EXPECT_FALSE(disk.IsDemo() || disk.IsPreprogrammed());
            // The second partition is read before the first, so neither may depend on the other
            // having been loaded.
            EXPECT_EQ(gcUserData, FilesIn(Root(disk, 1)));
            EXPECT_EQ(gcMaps, FilesIn(Root(disk, 0)));
            EXPECT_EQ(L"USERDATA", disk.GetPartition(1).Label());
            // The 3000 bytes of the file take 2 of the 22 blocks; the other 20 belong to the root,
            // a tenth of the partition.
            EXPECT_EQ(22u * 2048, disk.GetPartition(1).UsedSpace());
            EXPECT_THROW(disk.GetPartition(2), BadStream_t);
            // With nothing changed, neither this nor Commit() nor the destructor may write a byte.
            Root(disk, 0).Flush();
            disk.Commit();
        }
        EXPECT_EQ(0u, media->bytesWritten);
    }
}

TEST(Disk, WritesTheSameBytesAsTheOtherWriter) {
    const Files_t files = {{"A.TRE", Noise(130'000)}, {"B", "bee"}};
    const std::string expected =
        plain_image::Write({{.files = files, .blocks = 400, .rootBlocks = 40},
                            {.files = gcUserData, .label = "USERDATA", .blockExponent = 2}});
    // With a large cache, block 0 leaves it last, and is older than the first sector.
    for (const std::uint64_t cacheSize : {0, 1, 1000}) {
        const auto media = MemoryMedia_t::Writable();
        {
            Disk_t disk(media, cacheSize, {16, 16, 32}, false);
            // FormatForUserData() gives the root a tenth of the 400 blocks, which are the 40 that
            // the expected image was written with.
            disk.CreatePartition(L"Maps", {400, 0}, true).FormatForUserData();
            Put(Root(disk, 0), L"A.TRE", files.at("A.TRE"));
            Put(Root(disk, 0), L"B", files.at("B"));
            Put(AddUserData(disk, {200, 2}), L"USERDATA.WPT", gcUserData.at("USERDATA.WPT"));
            disk.Version(105);
        }
        EXPECT_EQ(media->bytes[10], media->bytes[59]);  // the month
        // The creation time comes from the clock and is stored in two places. These bytes are
        // taken from the expected image, so that all others can be compared exactly.
        media->bytes.replace(10, 2, expected, 10, 2).replace(57, 7, expected, 57, 7);
        EXPECT_TRUE(expected == media->bytes) << cacheSize;
    }
}

TEST(Disk, KeepsTheKeyButFillsAGapWithoutIt) {
    const auto media =
        MemoryMedia_t::Writable(plain_image::WithKey(plain_image::Write({{}}), 0x5A));
    Disk_t disk(media, 1);
    Put(Root(disk, 0), L"B", "bee");
    Put(AddUserData(disk, {1000, 0}), L"A", Noise(300'000));
    disk.Commit();

    // The first partition's content ends with sector 20 and the second partition starts at sector
    // 200. The 179 sectors between them hold 0xff as stored, without the key.
    EXPECT_EQ(std::string(179 * 512, '\xff'), media->bytes.substr(21 * 512, 179 * 512));
    const auto stored = plain_image::Read(plain_image::WithKey(media->bytes, 0x5A));
    EXPECT_EQ((Files_t{{"B", "bee"}}), stored.at(0).files);
    EXPECT_EQ((Files_t{{"A", Noise(300'000)}}), stored.at(1).files);
}

TEST(Disk, StoresOfPartNumberAndLabelWhatTheirFieldsHold) {
    const auto media = MemoryMedia_t::Writable();
    Disk_t disk(media, 1, {4, 16, 16}, /*isDemo=*/true);
    disk.Commit();
    EXPECT_EQ("DSDIMG", media->bytes.substr(16, 6));
    EXPECT_TRUE(Disk_t(media, 1).IsDemo());
    EXPECT_FALSE(Disk_t(media, 1).IsPreprogrammed());

    // In UTF-8 the last letter takes two bytes, 51 in all. Only 50 fit, so the letter is dropped
    // whole and not cut in half.
    disk.CreatePartition(std::wstring(49, L'x') + L"é", {100, 0}, true).Format(9);
    // The first is cut from 13 characters to 12 and gets a capital D. In the second, the three
    // characters outside the range from " " to "_" become blanks, and seven more fill it up.
    const std::pair<std::wstring, std::wstring> cases[] = {{L"006-d1234-00x", L"006-D1234-00"},
                                                           {L"_é{\n!", L"_   !       "}};
    for (const auto& [given, stored] : cases) {
        disk.PartNumber(given);
        disk.Commit();
        EXPECT_EQ(stored, Disk_t(media, 1).PartNumber());
    }
    EXPECT_EQ(std::wstring(49, L'x'), Disk_t(media, 1).Label());
}

TEST(Disk, WritesBackAForeignLabelAndForeignFlagsAsTheyWere) {
    const auto media = MemoryMedia_t::Writable(plain_image::Write({{.label = "Z\xfcrich"}}));
    media->bytes[14] = '\x81';
    media->bytes.replace(57, 7, 7, '\xff');  // no date
    Disk_t disk(media, 1);
    // The byte is not valid UTF-8 and is shown as a replacement character, but the stored label
    // must keep it.
    EXPECT_EQ(L"Z\uFFFDrich", disk.Label());
    disk.CreatePartition(L"More", {100, 0}, false).Format(9);
    disk.Commit();
    EXPECT_EQ("Z\xfcrich", plain_image::Read(media->bytes).at(0).label);
    // Passing false for isNotPreprogrammed clears the lowest bit, and the highest, which means
    // nothing to this library, stays: 0x81 becomes 0x80.
    EXPECT_EQ('\x80', media->bytes[14]);
}

TEST(Disk, RefusesAPartitionWithoutAChange) {
    // A partition entry can express sectors up to 63, heads up to 255 and cylinders up to 1023.
    // With 100 sectors per track, 20 + 44 sectors end on sector 64; with one sector per track, 257
    // sectors reach head 256. The first case asks for 1005 of the 1024 - 20 = 1004 sectors left.
    // The last would fit easily and fails only because of its block size.
    const struct {
        const char* what;
        Geometry_t geometry;
        std::uint64_t partitionsBefore;
        PartitionParams_t params;
    } cases[] = {
        {"larger than what is left", {4, 16, 16}, 1, {1005, 0}},
        {"a fifth", {4, 16, 16}, 4, {20, 0}},
        {"no blocks", {4, 16, 16}, 0, {0, 3}},
        {"one sector", {4, 16, 16}, 0, {1, 0}},
        {"sector 64 of a track", {100, 1, 16}, 1, {44, 0}},
        {"head 256", {1, 300, 16}, 0, {257, 0}},
        {"cylinder 1024", {1, 1, 2000}, 0, {1025, 0}},
        {"blocks that no reader takes", {32, 256, 1024}, 0, {2, 16}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        const auto media = MemoryMedia_t::Writable();
        Disk_t disk(media, 1, c.geometry, false);
        while (disk.PartitionCount() < c.partitionsBefore) {
            disk.CreatePartition(L"", {20, 0}, true).Format(9);
        }
        // Success would also clear the flag that IsPreprogrammed() tests below, so the flag shows
        // whether the refusal came before any change.
        EXPECT_THROW(disk.CreatePartition(L"", c.params, false), DiskFull_t);
        disk.Commit();
        EXPECT_EQ(c.partitionsBefore, plain_image::Read(media->bytes).size());
        EXPECT_FALSE(disk.IsPreprogrammed());
    }
}

TEST(Disk, KeepsNoPartitionThatCouldNotBeFormatted) {
    const auto media = MemoryMedia_t::Writable(TwoPartitions());
    {
        Disk_t disk(media, 1);
        // A tenth of 80 blocks is 8, one too few for 8 sectors and the root's own record. The
        // partition has been created by then, and only the destructor restores the old bytes.
        EXPECT_THROW(AddUserData(disk, {80, 0}), DiskFull_t);
    }
    EXPECT_TRUE(TwoPartitions() == media->bytes);
}

TEST(Partition, GetsARootDirectoryThatHoldsItsOwnRecordsOrStaysAsItIs) {
    const struct {
        std::uint16_t blocks;
        std::uint8_t exponent;
        // The root gets a tenth of the blocks, but at most 240 sectors: 5000 blocks give 240 and
        // not 500, and 2000 blocks of 8 sectors give 30. Nine blocks give none and 89 give 8
        // sectors, so both are refused and the root keeps its 9 blocks.
        std::uint64_t rootBlocks;
    } cases[] = {{1000, 0, 100}, {5000, 0, 240}, {2000, 3, 30}, {10, 4, 1}, {9, 4, 0}, {89, 0, 0}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.blocks);
        NewImage_t image(c.blocks, 9, c.exponent);
        if (c.rootBlocks == 0) {
            EXPECT_THROW(image.partition.FormatForUserData(), DiskFull_t);
        } else {
            image.partition.FormatForUserData();
        }
        image.disk.Commit();
        EXPECT_EQ(c.rootBlocks == 0 ? 9 : c.rootBlocks,
                  plain_image::Read(image.media->bytes).at(0).rootBlocks);
    }

    NewImage_t image(100);
    Put(image.root, L"A", "a");
    // None at all, no room for the root's own record, and more than the partition has.
    for (const std::uint16_t rootBlocks : {0, 8, 101}) {
        EXPECT_THROW(image.partition.Format(rootBlocks), DiskFull_t);
    }
    File_t reader(L"A", image.root, File_t::ReadMode);
    // Formatting would take the blocks away from under the open file. After Close() it succeeds
    // and empties the directory.
    EXPECT_THROW(image.partition.Format(20), fil::FileIsOpen_t);
    reader.Close();
    EXPECT_EQ(1u, image.Stored().size());
    image.partition.Format(20);
    EXPECT_EQ(0u, image.Stored().size());
    EXPECT_EQ(80u * 512, image.partition.AvailableSpace());
}

TEST(Disk, ShrinksTheLastPartitionBehindItsHighestUsedBlock) {
    const auto media = MemoryMedia_t::Writable();
    Disk_t disk(media, 1000, {4, 16, 16}, false);
    for (const std::uint64_t number : {0, 1}) {
        Directory_t root = AddUserData(disk, {200, 0});
        for (const wchar_t* name : {L"GAP", L"KEPT", L"TAIL"}) {
            Put(root, name, Noise(10 * 512));
        }
        // The root has blocks 0 to 19, GAP 20 to 29, KEPT 30 to 39 and TAIL 40 to 49. Without TAIL
        // the partition can end behind block 39, while the hole left by GAP stays inside.
        root.RemoveFile(L"GAP");
        root.RemoveFile(L"TAIL");  // its erased blocks wait in the cache
        disk.PartitionMagic();
        EXPECT_EQ(1024 - 40 * (number + 1), disk.UnpartitionedSectors());
        EXPECT_THROW(disk.PartitionMagic(), DiskFull_t);
        // Only the 10 blocks of GAP are free now, so 11 must fail and not run into the next
        // partition.
        EXPECT_THROW(Put(root, L"MORE", Noise(11 * 512)), DiskFull_t);
    }
    Put(AddUserData(disk, {200, 0}), L"KEPT", Noise(10 * 512));
    disk.Commit();
    // The first partition must remain writable after others have been placed right behind its new
    // end.
    Root(disk, 0).SetReadOnly(L"KEPT");
    disk.Commit();

    const auto stored = plain_image::Read(media->bytes);
    ASSERT_EQ(3u, stored.size());
    for (const plain_image::Partition_t& partition : stored) {
        EXPECT_EQ((Files_t{{"KEPT", Noise(10 * 512)}}), partition.files);
    }
}

TEST(Disk, ASecondObjectTakesOverWhatTheFirstHasRead) {
    const std::string image = plain_image::WithKey(TwoPartitions(), 0x5A);
    auto first = std::make_unique<Disk_t>(MemoryMedia_t::ReadOnly(image), 4);
    const std::uint64_t usedSpace = first->GetPartition(0).UsedSpace();
    const auto media = MemoryMedia_t::Writable(image);
    Disk_t second(*first, media);
    // The second disk must not refer to anything that the first one owned.
    first.reset();

    EXPECT_EQ(3u, media->reads);  // the blocks of the two sub-directories
    EXPECT_EQ(usedSpace, second.GetPartition(0).UsedSpace());
    EXPECT_EQ(gcUserData, FilesIn(Root(second, 1)));
    Put(Root(second, 0), L"NEW", "new");
    second.Commit();
    Files_t expected = gcMaps;
    expected["NEW"] = "new";
    EXPECT_EQ(expected, plain_image::Read(plain_image::WithKey(media->bytes, 0x5A)).at(0).files);
}

TEST(Disk, IsPreprogrammedByItsFlagItsNameOrTheList) {
    const auto media = MemoryMedia_t::ReadOnly(
        plain_image::Write({{.files = {{"00001234.MDR", "a"}, {"00005678.MDR", "b"}}}}));
    const Disk_t disk(media, 1);
    // Only the last part of the path counts, and capitals make no difference. In the third name
    // the known one is just a directory.
    for (const auto& [name, expected] : {std::pair{L"/card/qmapprom.img", true},
                                         {L"QMAPPROM1.IMG", true},
                                         {L"/QMAPPROM.IMG/QMAPPROM2.IMG", false}}) {
        // Changing the name under the open disk works because Pathname() asks the storage each
        // time.
        media->name = name;
        EXPECT_EQ(expected, disk.IsPreprogrammed());
    }
    media->bytes[14] = 2;
    EXPECT_TRUE(Disk_t(media, 1).IsPreprogrammed());

    // The number behind the product counts the root's own entry as well, so two files need a 3.
    // Leading blanks, "\r" and comments are ignored, and 5678 does not match although its file is
    // there.
    for (const auto& [list, expected] : {std::pair{"1234 2\r\n 1234 3  # with its own\r\n", true},
                                         {"1234 2\n#1234 3\n", false},
                                         {"5678 3", false}}) {
        EXPECT_EQ(expected, PreprogrammedProducts_t(list).HasRootDirectory(Root(disk, 0))) << list;
    }
    const PreprogrammedProducts_t products("\n006-D1234-00 # a map\nSHORT\n");
    EXPECT_TRUE(products.HasPartNumber(L"006-D1234-00") && products.HasPartNumber(L"SHORT       "));
    // The empty first line of the list must not become a part number of twelve blanks.
    EXPECT_FALSE(products.HasPartNumber(L"            "));
}

// Leaves closing and flushing to destructors, which can't throw.
void FillCarelessly(Disk_t& disk) {
    Directory_t root = AddUserData(disk, {200, 1});
    {
        // Declared before the file and so destroyed after it: the file closes first, and then the
        // root is flushed with its final size.
        const SuspendedFlush_t suspended(root);
        File_t file(L"A.TRE", root, File_t::WriteMode);
        Write(file, gcMaps.at("A.TRE"));
    }
    Directory_t sub = root.CreateDirectory(L"SUB");
    Put(sub.CreateDirectory(L"DEEP"), L"C", "sea");
    File_t file(L"B.TXT", sub, File_t::WriteMode);
    Write(file, "bee");
}

TEST(Commit, ThrowsOrHasStoredEverythingWhicheverTransferFails) {
    for (const auto hook : {&MemoryMedia_t::beforeWrite, &MemoryMedia_t::beforeRead}) {
        int transfers = 0;
        // Each round lets one later transfer fail. A failure in round k leaves `transfers` at k or
        // more, so another round follows; the loop ends after the first round that needs fewer
        // transfers than `failing`.
        for (int failing = 1; failing <= transfers + 1; ++failing) {
            SCOPED_TRACE(failing);
            transfers = 0;
            const auto media = MemoryMedia_t::Writable();
            (*media).*hook = [&] {
                // Only this one transfer fails. If that happens inside a destructor, the error is
                // lost there and later transfers succeed, so Commit() has to remember it.
                if (++transfers == failing) {
                    throw glo::Terminate_t(__FILE__, __LINE__);
                }
            };
            Disk_t disk(media, 2, {4, 16, 16}, false);
            try {
                FillCarelessly(disk);
                disk.Commit();
            } catch (const glo::Terminate_t&) {
                if (hook == &MemoryMedia_t::beforeWrite) {
                    // A failed write may have left a hole in the image, so trying again must not
                    // report success.
                    EXPECT_THROW(disk.Commit(), glo::Terminate_t);
                }
                continue;
            }
            ASSERT_TRUE(media->isSynced);
            ASSERT_EQ(gcMaps, plain_image::Read(media->bytes).at(0).files);
        }
        // Makes sure that the loop really went through many transfers and did not end early.
        EXPECT_GT(transfers, 50);
    }
}

TEST(Commit, IncludesOpenFilesAndSuspendedDirectories) {
    NewImage_t image;
    Directory_t sub = image.root.CreateDirectory(L"SUB");
    // Neither directory is resumed and the file is not closed before the image is read back.
    const SuspendedFlush_t suspendedRoot(image.root), suspendedSub(sub);
    File_t file(L"A", sub, File_t::WriteMode);
    Write(file, "still open");
    EXPECT_EQ((Files_t{{"SUB/A", "still open"}}), image.Stored());
}

TEST(Disk, OnAReadOnlyStorageRefusesEveryChange) {
    Disk_t disk(MemoryMedia_t::ReadOnly(TwoPartitions()), 1);
    Directory_t root = Root(disk, 0);
    EXPECT_THROW(Put(root, L"NEW", "x"), fil::BadFile_t);
    EXPECT_THROW(Put(root, L"A.TRE", "x"), fil::BadFile_t);
    EXPECT_THROW(File_t(L"A.TRE", root, File_t::WriteMode).Truncate(), fil::BadFile_t);
    EXPECT_THROW(root.RemoveFile(L"A.TRE"), fil::BadFile_t);
    EXPECT_THROW(root.SetReadOnly(L"A.TRE"), fil::BadFile_t);
    EXPECT_THROW(disk.GetPartition(0).FormatForUserData(), fil::BadFile_t);
    EXPECT_THROW(disk.CreatePartition(L"", {100, 0}, true), fil::BadFile_t);
    EXPECT_THROW(disk.PartitionMagic(), fil::BadFile_t);
    // The refused calls must not have changed the directory in memory either.
    EXPECT_EQ(gcMaps, FilesIn(root));
    // With nothing to write, Commit() succeeds even on a storage that can't be written.
    EXPECT_NO_THROW(disk.Commit());
}

}  // namespace
}  // namespace dsk::test
