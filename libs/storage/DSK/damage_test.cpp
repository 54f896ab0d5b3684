// Images that are cut short, damaged or hostile.
#include "DSK/impl/test_disk.h"

namespace dsk::test {
namespace {

using namespace std::string_literals;

// A lies on blocks 20 to 260, B on 261, SUB/C on 262, and the records of SUB on 263.
const Files_t gcFiles = {{"A", Noise(241 * 512)}, {"B", "bee"}, {"SUB/C", "sea"}};
// Byte offsets in the image that Patched() builds. Directory records are 512 bytes long and follow
// each other from gcRoot on; block n begins at byte n * 512, so the record of C, on block 263, is
// at 263 * 512.
constexpr std::size_t gcRoot = 4096, gcA = 4608, gcSecondOfA = 5120, gcB = 5632, gcSub = 6144,
                      gcBlank = 6656, gcC = 263 * 512;
// Offsets within a record. Block numbers take two bytes each, low byte first, from 32 to the end:
// (512 - 32) / 2 = 240 of them. A has 241 blocks and therefore needs a second record.
constexpr std::size_t gcName = 1, gcSize = 12, gcFlags = 16, gcSequence = 17, gcBlocks = 32;

struct Patch_t {
    std::size_t offset;
    std::string bytes;
};

// Builds a sound image and overwrites bytes in it. Each patch replaces as many bytes as it brings,
// so the image keeps its length and the other offsets stay right.
std::string Patched(const std::vector<Patch_t>& patches) {
    std::string image = plain_image::Write({{.files = gcFiles, .blocks = 400}, {}});
    for (const Patch_t& patch : patches) {
        image.replace(patch.offset, patch.bytes.size(), patch.bytes);
    }
    return image;
}

// The temporary disk lives until the end of the return statement, by which time the files have
// been copied out of it.
Files_t ReadFirstPartition(const glo::SmartPtr_t<MemoryMedia_t>& media) {
    return FilesIn(Disk_t(media, 1).GetPartition(0).RootDirectory());
}

// Covers opening the disk as well as reading the files, so a case need not say at which of the two
// the damage is noticed.
std::string ErrorOf(const glo::SmartPtr_t<MemoryMedia_t>& media) {
    try {
        ReadFirstPartition(media);
    } catch (const base::except::Exception_t& error) {
        return error.ExceptionName();
    }
    return "none";
}

TEST(DamagedImage, IsRefusedWithTheRightError) {
    // Patches that contain a zero byte need the s suffix, because a plain literal would end at it.
    // Some values worked out: "\7\1" is block 7 + 256 = 263, which holds the records of SUB;
    // "\x90\1" is 400, the first block behind a partition of 400; the size "\1\2" is 513, one byte
    // more than the single block of B holds.
    const struct {
        const char* what;
        std::vector<Patch_t> patches;
        const char* error = "dsk::BadStream_t";
    } cases[] = {
        {"signature", {{18, "X"}}},
        {"signature with another first letter", {{16, "E"}}},
        {"sector size", {{23, "\4"}}},
        {"256 sectors a track", {{24, "\0\1"s}, {95, "\0\1"s}}},
        {"no cylinders", {{28, "\0"s}}},
        {"boot signature", {{70, "X"}}},
        {"other heads in the boot record", {{93, "\17"}}},
        {"sector exponent", {{97, "\10"}}},
        {"block exponent", {{98, "\20"}}},
        {"no blocks", {{99, "\0\0"s}}},
        {"boot indicator", {{446, "\x80"}}},
        {"first position", {{448, "\2"}}},
        {"partition type", {{450, "\1"}}},
        {"last position", {{453, "\7"}}},
        {"no partition at sector 0", {{458, "\0\0"s}}},
        {"end mark", {{511, "\0"s}}},
        {"root without its record", {{gcRoot, "\0"s}}},
        {"root that ends before its record", {{gcRoot + gcSize, "\0\x10"s}}},
        {"root that begins with its second record", {{gcRoot + gcSequence, "\1"}}},
        {"root on other blocks", {{gcRoot + gcBlocks + 2, "\x80\1"}}},
        {"file without a first record", {{gcB + gcSequence, "\2"}}},
        {"first file without a first record", {{gcC + gcSequence, "\1"}}},
        {"gap in the records", {{gcSecondOfA + gcSequence, "\2"}}},
        {"file without a name", {{gcC + gcName, " "}}},
        {"file on a block of the root", {{gcB + gcBlocks, "\3\0"s}}},
        {"file on the block of a later directory", {{gcB + gcBlocks, "\7\1"}}},
        {"directory within itself",
         {{gcC + gcSize, "\0\2"s}, {gcC + gcFlags, "\1"}, {gcC + gcBlocks, "\7\1"}}},
        {"block beyond the partition", {{gcB + gcBlocks, "\x90\1"}}, "dsk::BadImageHeader_t"},
        {"name that is not ASCII", {{gcB + gcName, "\xc4"}}, "fil::BadFileName_t"},
        {"name with a long extension", {{gcB + gcName, "B.LONG"}}, "fil::BadFileName_t"},
        {"directory of part of a record", {{gcSub + gcSize, "\1"}}, "fil::BadFile_t"},
        {"directory beyond its blocks", {{gcSub + gcSize, "\0\4"s}}, "fil::BadFilePosition_t"},
        {"file beyond its blocks", {{gcB + gcSize, "\1\2"}}, "fil::BadFilePosition_t"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.error, ErrorOf(MemoryMedia_t::ReadOnly(Patched(c.patches)))) << c.what;
    }
    // One byte short of a full first sector.
    EXPECT_EQ("dsk::BadStream_t", ErrorOf(MemoryMedia_t::ReadOnly(Patched({}).substr(0, 511))));

    // Puts A into 101 nested directories, one more than the 100 that are allowed.
    std::string deep = "A";
    for (int depth = 1; depth <= 101; ++depth) {
        deep = "D/" + deep;
    }
    EXPECT_EQ("dsk::BadStream_t",
              ErrorOf(MemoryMedia_t::ReadOnly(plain_image::Write({{.files = {{deep, "a"}}}}))));
}

TEST(DamagedImage, IsReadWhereOnlyWritingWouldDoHarm) {
    // "\5\1" is block 261, the one of B, so C shows the content of B. Reading that does no harm,
    // but writing one file would change the other, so writable media refuse the image.
    const std::string sharedBlock = Patched({{gcC + gcBlocks, "\5\1"}});
    EXPECT_EQ("bee", ReadFirstPartition(MemoryMedia_t::ReadOnly(sharedBlock)).at("SUB/C"));
    EXPECT_EQ("dsk::BadStream_t", ErrorOf(MemoryMedia_t::Writable(sharedBlock)));

    // Raises the block count from 400 (0x190) to 401 (0x191), so that the partition overlaps the
    // next one by a block.
    const std::string reachingIntoTheNext = Patched({{99, "\x91"}});
    EXPECT_EQ("none", ErrorOf(MemoryMedia_t::ReadOnly(reachingIntoTheNext)));
    EXPECT_EQ("dsk::BadStream_t", ErrorOf(MemoryMedia_t::Writable(reachingIntoTheNext)));
}

TEST(DamagedImage, StoresTheBlocksThatAFileLackedWhenItIsWrittenAgain) {
    // B now claims 1024 bytes but has one block of 512. Writing the full size has to add the
    // second block, or the end of the new content would be lost.
    const auto media = MemoryMedia_t::Writable(Patched({{gcB + gcSize, "\0\4"s}}));
    Disk_t disk(media, 1);
    Put(disk.GetPartition(0).RootDirectory(), L"B", Noise(1024));  // the size that it claims
    disk.Commit();
    EXPECT_TRUE(Noise(1024) == plain_image::Read(media->bytes).at(0).files.at("B"));
}

TEST(OddImage, IsReadAllTheSame) {
    const std::string sound = Patched({});
    const auto record = [&](std::size_t offset) { return sound.substr(offset, 512); };
    // In the first case the second partition's entry moves from 462 to 478. The doubled record of
    // B claims a size of 1, so taking it for the real one would show as a shorter file. In the
    // last case the five records, 5 * 512 = 2560 bytes, move to byte 1024, which is sector 2.
    const std::pair<const char*, std::vector<Patch_t>> cases[] = {
        {"an unused entry between two partitions",
         {{462, std::string(12, 'x') + "\0\0\0\0"s}, {478, sound.substr(462, 16)}}},
        {"records out of order", {{gcA, record(gcSecondOfA)}, {gcSecondOfA, record(gcA)}}},
        {"a record twice", {{gcBlank, record(gcB)}, {gcBlank + gcSize, "\1"}}},
        {"a used record without blocks", {{gcBlank, "\1"}}},
        {"blocks behind the end mark", {{gcB + gcBlocks + 4, "\0\0"s}}},
        {"records that begin at sector 2",
         {{64, "\2"}, {1024, sound.substr(gcRoot, 2560)}, {gcRoot, std::string(2560, '\0')}}},
    };
    for (const auto& [what, patches] : cases) {
        SCOPED_TRACE(what);
        const auto media = MemoryMedia_t::Writable(Patched(patches));
        Disk_t disk(media, 1);
        EXPECT_EQ(L"Maps", disk.GetPartition(1).Label());
        // A change to the directory, so that its records are stored again and the files have to
        // survive that too.
        disk.GetPartition(0).RootDirectory().SetReadOnly(L"B");
        disk.Commit();
        EXPECT_TRUE(gcFiles == ReadFirstPartition(media));
    }
}

TEST(CutImage, ReadsAsNoDataWithoutTheKey) {
    // Keeps two bytes of block 261, where B lies. Its third byte is gone and must read as a plain
    // 0xff, without the key applied. The record of C on block 263 is gone as well, so C is not
    // listed.
    const std::string image = plain_image::WithKey(Patched({}), 0x5A).substr(0, 261 * 512 + 2);
    const Files_t files = ReadFirstPartition(MemoryMedia_t::ReadOnly(image));
    EXPECT_EQ("be\xff", files.at("B"));
    EXPECT_FALSE(files.contains("SUB/C"));
}

}  // namespace
}  // namespace dsk::test
