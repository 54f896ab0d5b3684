#include "DSK/geometry.h"

#include <gtest/gtest.h>

#include "base/except.h"

namespace dsk {
namespace {

TEST(Geometry, TheBestIsTheFirstStandardOneThatIsLargeEnough) {
    EXPECT_EQ((Geometry_t{4, 16, 16}), BestGeometry(1024));
    EXPECT_EQ((Geometry_t{4, 16, 32}), BestGeometry(1025));
    EXPECT_EQ((Geometry_t{16, 16, 28}), BestGeometry(7000));
    EXPECT_EQ((Geometry_t{32, 256, 1024}), BestGeometry(8'388'608));
    EXPECT_THROW(BestGeometry(8'388'609), base::except::OutOfRange_t);
}

TEST(Geometry, TheLargestThatFitsIsFoundByStepping) {
    const std::pair<std::uint32_t, Geometry_t> cases[] = {
        {512, {1, 1, 1}},
        {1023, {1, 1, 1}},
        {1024, {1, 1, 2}},
        {1'048'576, {2, 1, 1024}},
        {1'049'088, {4, 1, 512}},
        {1'050'624, {4, 1, 513}},
        {33'554'432, {32, 2, 1024}},
        {0xFFFFFFFF, {32, 256, 1023}},
    };
    for (const auto& [bytes, geometry] : cases) {
        EXPECT_EQ(geometry, LargestGeometryFittingIn(bytes)) << bytes;
    }
    EXPECT_THROW(LargestGeometryFittingIn(511), base::except::OutOfRange_t);
    EXPECT_THROW((++Geometry_t{32, 256, 1024}), base::except::OutOfRange_t);
    EXPECT_EQ((Geometry_t{2, 4, 1024}), (--Geometry_t{4, 4, 1}));
    EXPECT_EQ((Geometry_t{1, 2, 1024}), (--Geometry_t{1, 4, 1}));
}

TEST(PartitionParams, TakeTheSmallestBlocksThatCanBeCounted) {
    const struct {
        std::uint32_t sectors;
        int blocks, exponent;
    } cases[] = {
        {65'535, 65'535, 0}, {70'000, 35'000, 1}, {131'071, 65'535, 1}, {1 << 23, 32'768, 8}};
    for (const auto& c : cases) {
        const PartitionParams_t params(c.sectors);
        EXPECT_EQ(c.blocks, params.blockCount);
        EXPECT_EQ(c.exponent, params.blockExponent);
    }
}

}  // namespace
}  // namespace dsk
