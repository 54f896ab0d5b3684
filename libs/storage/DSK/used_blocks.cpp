/*
 * Works out how many blocks a set of files and their root directory take. Fit does the sum for one
 * block size and stores the result only if it is within the limits. The constructors differ in the
 * block sizes they try: one that is given, or all useful ones.
 */
#include "DSK/used_blocks.h"

#include <algorithm>
#include <bit>
#include <limits>

#include "DSK/error.h"
#include "DSK/impl/layout.h"

namespace dsk {

namespace {

// Of the largest block that is no longer than so many sectors, or else of the smallest block.
std::uint8_t ExponentWithin(std::uint64_t sectors) {
    // For 5 sectors the bit width is 3, which gives exponent 2, a block of 4 sectors. The maximum
    // turns 0 into 1, and so into exponent 0.
    return static_cast<std::uint8_t>(std::bit_width(std::max<std::uint64_t>(sectors, 1)) - 1);
}

// With larger blocks, one for each file and one for the root directory would be more than an image.
std::uint8_t LargestUsefulExponent(std::uint64_t fileCount) {
    return ExponentWithin(gcMaxSectors / (fileCount + 1));
}

}  // namespace

UsedBlocks_t::UsedBlocks_t(const std::vector<std::uint64_t>& fileSizes)
    : UsedBlocks_t(fileSizes, LargestUsefulExponent(fileSizes.size())) {
    const std::uint8_t largest = mBlockExponent;
    // The largest blocks are the fewest, so they were tried first: if they are too many, so are
    // smaller ones. A smaller size wins only with fewer sectors, not with as many.
    for (std::uint8_t exponent = 0; exponent < largest; ++exponent) {
        UsedBlocks_t candidate = *this;
        if (candidate.Fit(fileSizes, exponent) && candidate.Sectors() < Sectors()) {
            *this = candidate;
        }
    }
    if (Sectors() > gcMaxSectors) {
        throw ExceededMaxDiskSize_t(__FILE__, __LINE__);
    }
}

UsedBlocks_t::UsedBlocks_t(const std::vector<std::uint64_t>& fileSizes,
                           std::uint8_t blockExponent) {
    // Fit shifts a 64-bit 1 by the exponent, which is undefined from 64 on.
    base::Assert(blockExponent < std::numeric_limits<std::uint64_t>::digits);
    if (!Fit(fileSizes, blockExponent)) {
        throw DiskFull_t(__FILE__, __LINE__, L"the files need too many blocks");
    }
}

UsedBlocks_t::UsedBlocks_t(const std::vector<std::uint64_t>& fileSizes,
                           std::uint64_t blockSizeInBytes)
    : UsedBlocks_t(fileSizes, ExponentWithin(blockSizeInBytes / gcSectorSize)) {}

bool UsedBlocks_t::Fit(const std::vector<std::uint64_t>& fileSizes, std::uint8_t blockExponent) {
    const std::uint64_t sectorsPerBlock = std::uint64_t{1} << blockExponent;
    std::uint64_t fileBlocks = 0;
    std::uint64_t records = 0;
    for (const std::uint64_t size : fileSizes) {
        // Rounding in two steps avoids the block size in bytes, which would overflow 64 bits from
        // exponent 55 on.
        const std::uint64_t blocks =
            DivideRoundingUp(DivideRoundingUp(size, gcSectorSize), sectorsPerBlock);
        if (blocks > gcMaxFileBlocks) {
            return false;
        }
        fileBlocks += blocks;
        records += RecordsForBlocks(blocks);
    }
    const std::uint64_t rootBlocks =
        RootBlocksFor(gcDirectoryStartSector + records, sectorsPerBlock);
    if (rootBlocks > gcMaxFileBlocks || fileBlocks + rootBlocks > gcMaxPartitionBlocks) {
        return false;
    }
    // Both numbers fit into 16 bits only because of the checks above.
    mTotalBlocks = static_cast<std::uint16_t>(fileBlocks + rootBlocks);
    mRootDirectoryBlocks = static_cast<std::uint16_t>(rootBlocks);
    mBlockExponent = blockExponent;
    return true;
}

}  // namespace dsk
