/*
 * Checks the plan of an image against the size that ImageSize tells for the same files. One test
 * varies the room around that size, the next compares geometries for given limits, and the last
 * goes just past the largest image. Sizes are in bytes, while geometries and partitions count
 * sectors of 512 bytes.
 */
#include "MIC/impl/image_plan.h"

#include <gtest/gtest.h>

#include "DSK/error.h"

namespace mic::impl {
namespace {

constexpr std::uint64_t cSector = 512;

TEST(ImagePlan, TakesAllRoomThatThereIs) {
    for (const std::uint64_t megabytes : {1, 7, 64, 500, 1500, 4000, 4294}) {
        SCOPED_TRACE(megabytes);
        // Ten files that together have the given megabytes: for 7 they are 700'000 bytes each.
        const FileSizes_t files(10, megabytes * 100'000);
        const std::uint64_t needed = ImageSize(files);
        ImageOptions_t options;
        for (const std::uint64_t room : {needed, needed + 100, needed + 3'000'000, 2 * needed}) {
            options.sizeLimit = room;
            const ImagePlan_t plan = PlanImage(files, options);
            // Blocks are powers of two in sectors: an exponent of 8 means 256 sectors, or 128 KiB.
            // The count is widened before the shift.
            const std::uint64_t end = std::uint64_t{plan.partition.blockCount}
                                      << plan.partition.blockExponent;
            // However much room there is, the partition takes just what the files need.
            EXPECT_EQ(needed, end * cSector);
            EXPECT_LE(end, plan.geometry.Capacity());
        }
        // The size is a whole number of sectors and the plan rounds the room down, so one byte
        // less costs a sector.
        options.sizeLimit = needed - 1;
        EXPECT_THROW(PlanImage(files, options), dsk::DiskFull_t);
    }
}

TEST(ImagePlan, ChoosesAGeometry) {
    // More than 32 bits hold. The plan must lower it to the largest image before it narrows the
    // number, or 4'115'098'112 would be left.
    constexpr std::uint64_t cMany = 17'000'000'000;
    // 8'388'608 sectors are 4 GiB, one step above the largest geometry that fits, 8'380'416. A
    // whole disk doesn't take that step, so its 4'290'772'992 bytes can't hold files of
    // 4'292'000'000. Under a limit of 6'000'000 bytes, 11'712 sectors take 5'996'544.
    const struct {
        std::uint64_t bytes;
        std::optional<std::uint64_t> limit;
        bool isWholeDisk;
        std::uint32_t sectors;  // 0 when the image is refused
    } cases[] = {
        {1'000, {}, false, 8'388'608},
        {4'292'000'000, {}, false, 8'388'608},
        {4'292'000'000, cMany, false, 8'388'608},
        {1'000, 6'000'000, false, 11'712},  // within the limit, if that will do
        {1'000, 6'000'000, true, 11'712},
        {1'000, cMany, true, 8'380'416},
        {4'292'000'000, cMany, true, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.bytes);
        ImageOptions_t options;
        options.sizeLimit = c.limit;
        options.isWholeDisk = c.isWholeDisk;
        const FileSizes_t files(10, c.bytes / 10);
        if (c.sectors == 0) {
            EXPECT_THROW(PlanImage(files, options), dsk::DiskFull_t);
        } else {
            EXPECT_EQ(c.sectors, PlanImage(files, options).geometry.Capacity());
        }
    }
}

// The file takes all blocks of 128 KiB but one, which the root directory needs. That is a byte more
// than a memory card can hold in one file.
TEST(ImagePlan, RefusesFourGibibytes) {
    const FileSizes_t files{std::uint64_t{32'767} << 17};
    EXPECT_THROW(ImageSize(files), dsk::ExceededMaxDiskSize_t);
    EXPECT_THROW(PlanImage(files, {}), dsk::DiskFull_t);
}

}  // namespace
}  // namespace mic::impl
