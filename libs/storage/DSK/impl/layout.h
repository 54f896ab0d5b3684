#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

// The measures of the format that several parts of the library share.
namespace dsk {

inline constexpr unsigned int gcSectorExponent = 9;
inline constexpr std::uint64_t gcSectorSize = 1 << gcSectorExponent;
inline constexpr std::uint64_t gcMaxSectors = 1 << 23;  // of an image: 4 GiB
inline constexpr std::size_t gcMaxPartitions = 4;

inline constexpr unsigned int gcMaxBlockExponent = 15;
inline constexpr std::uint64_t gcMaxPartitionBlocks = 0xFFFF;

// Where the records of a new root directory begin. A record fills one sector.
inline constexpr std::uint8_t gcDirectoryStartSector = 8;
inline constexpr std::uint64_t gcRecordSize = gcSectorSize;
inline constexpr std::uint64_t gcBlocksPerRecord = 240;
inline constexpr std::uint64_t gcMaxFileBlocks = 255 * gcBlocksPerRecord;
inline constexpr std::uint64_t gcMaxFileSize = 0xFFFFFFFF;

inline constexpr std::size_t gcMaxBaseNameLength = 8;
inline constexpr std::size_t gcMaxExtensionLength = 3;

using Sector_t = std::array<std::uint8_t, gcSectorSize>;

constexpr std::uint64_t DivideRoundingUp(std::uint64_t amount, std::uint64_t unit) {
    return amount / unit + (amount % unit != 0);
}

// A file without blocks takes a record too, a blank one.
constexpr std::uint64_t RecordsForBlocks(std::uint64_t blocks) {
    return blocks == 0 ? 1 : DivideRoundingUp(blocks, gcBlocksPerRecord);
}

// The blocks of a root directory that holds `otherSectors` besides its own records. The more blocks
// it has, the more records it needs for itself.
constexpr std::uint64_t RootBlocksFor(std::uint64_t otherSectors, std::uint64_t sectorsPerBlock) {
    std::uint64_t ownRecords = 1;
    while (true) {
        const std::uint64_t blocks = DivideRoundingUp(otherSectors + ownRecords, sectorsPerBlock);
        if (RecordsForBlocks(blocks) == ownRecords) {
            return blocks;
        }
        ownRecords = RecordsForBlocks(blocks);
    }
}

}  // namespace dsk
