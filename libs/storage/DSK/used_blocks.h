#pragma once

#include <cstdint>
#include <vector>

namespace dsk {

// The partition that a set of files needs, worked out from their sizes in bytes before it is made.
//
// The constructors throw DiskFull_t when that takes more blocks than a partition can have (65,535),
// or than one file can have (61,200).
class UsedBlocks_t {
public:
    // Chooses the block size that needs the fewest sectors. Throws ExceededMaxDiskSize_t when those
    // are more than 4 GiB.
    explicit UsedBlocks_t(const std::vector<std::uint64_t>& fileSizes);
    // Takes a given block size. The type of the number tells whether it is an exponent or in bytes.
    UsedBlocks_t(const std::vector<std::uint64_t>& fileSizes, std::uint8_t blockExponent);
    UsedBlocks_t(const std::vector<std::uint64_t>& fileSizes, std::uint64_t blockSizeInBytes);

    std::uint16_t TotalBlocks() const { return mTotalBlocks; }  // the root directory's included
    std::uint16_t RootDirectoryBlocks() const { return mRootDirectoryBlocks; }
    // A block has 2 to the power of this many sectors.
    std::uint8_t BlockExponent() const { return mBlockExponent; }
    std::uint64_t Sectors() const { return std::uint64_t{mTotalBlocks} << mBlockExponent; }

private:
    // False, and no change, when the files don't fit into a partition of such blocks.
    bool Fit(const std::vector<std::uint64_t>& fileSizes, std::uint8_t blockExponent);

    std::uint16_t mTotalBlocks = 0;
    std::uint16_t mRootDirectoryBlocks = 0;
    std::uint8_t mBlockExponent = 0;
};

}  // namespace dsk
