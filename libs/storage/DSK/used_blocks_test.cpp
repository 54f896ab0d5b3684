/*
 * Checks the computed partition sizes against known numbers, against the limits of an image, and
 * against real partitions that are filled with the very files the size was worked out for.
 */
#include "DSK/used_blocks.h"

#include <array>

#include "DSK/impl/test_disk.h"

namespace dsk::test {
namespace {

using Sizes_t = std::vector<std::uint64_t>;
using Numbers_t = std::array<int, 3>;

Numbers_t Numbers(const UsedBlocks_t& used) {
    return {used.TotalBlocks(), used.RootDirectoryBlocks(), used.BlockExponent()};
}

TEST(UsedBlocks, ChoosesTheBlockSizeThatNeedsTheFewestSectors) {
    // 1,000,000 bytes are 1954 sectors. In blocks of two sectors that is 977, and 7 for the root
    // directory: 984 blocks, or 1968 sectors. Blocks of one sector would take 1954 + 18 = 1972.
    const std::pair<Sizes_t, Numbers_t> cases[] = {
        {{}, {9, 9, 0}},
        {{0}, {10, 10, 0}},  // an empty file takes a record
        {{1'000'000}, {984, 7, 1}},
        {Sizes_t(3, 100'000'000), {9157, 1, 6}},
        {{2'048'032'768}, {31'253, 2, 7}},  // smaller blocks would be more than a file can list
    };
    for (const auto& [sizes, numbers] : cases) {
        EXPECT_EQ(numbers, Numbers(UsedBlocks_t(sizes)));
    }
    EXPECT_EQ((Numbers_t{1972, 18, 0}), Numbers(UsedBlocks_t({1'000'000}, std::uint8_t{0})));
    EXPECT_EQ((Numbers_t{984, 7, 1}), Numbers(UsedBlocks_t({1'000'000}, std::uint64_t{1024})));
}

TEST(UsedBlocks, RefusesWhatNoImageHolds) {
    EXPECT_THROW(UsedBlocks_t(Sizes_t(70'000, 512)), DiskFull_t);
    EXPECT_NO_THROW(UsedBlocks_t({61'200 * 512}, std::uint8_t{0}));
    EXPECT_THROW(UsedBlocks_t({61'200 * 512 + 1}, std::uint8_t{0}), DiskFull_t);
    // The two files alone fill 4 GiB, so the root directory is what goes beyond it.
    EXPECT_THROW(UsedBlocks_t(Sizes_t(2, 2'147'483'648)), ExceededMaxDiskSize_t);
    // Its sectors come to 0 in 32 bits.
    EXPECT_THROW(UsedBlocks_t(Sizes_t{std::uint64_t{1023} << 31}), ExceededMaxDiskSize_t);
    // Even the largest useful block leaves more blocks than one file can have, so this fails
    // before the disk size is compared.
    EXPECT_THROW(UsedBlocks_t(Sizes_t{~std::uint64_t{0}}), DiskFull_t);
}

TEST(UsedBlocks, IsExactlyWhatTheFilesTake) {
    // From 230 small files on, the root directory needs a second record for itself.
    for (const std::size_t smallFiles : {0, 229, 230, 231}) {
        Sizes_t sizes(smallFiles, 1);
        // Takes 241 blocks, one more than a record lists, and so two records.
        sizes.push_back(240 * 512 + 1);
        const UsedBlocks_t used(sizes, std::uint8_t{0});
        NewImage_t image(used.TotalBlocks());
        image.partition.Format(sizes);
        {
            const Directory_t root = image.partition.RootDirectory();
            const SuspendedFlush_t suspended(root);
            for (std::size_t i = 0; i < sizes.size(); ++i) {
                Put(root, std::to_wstring(i), Noise(sizes[i]));
            }
        }
        EXPECT_EQ(sizes.size(), image.Stored().size());
        // The files went in, so the blocks were enough; no space is left, so there was none too
        // many.
        EXPECT_EQ(0u, image.partition.AvailableSpace());
    }
}

}  // namespace
}  // namespace dsk::test
