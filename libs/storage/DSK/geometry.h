#pragma once

#include <cstdint>

namespace dsk {

// The nominal size of an image, in the terms of a hard disk. A sector has 512 bytes.
struct Geometry_t {
    std::uint8_t sectorsPerTrack = 1;
    std::uint16_t heads = 1;
    std::uint16_t cylinders = 1;

    std::uint32_t Capacity() const;  // in sectors

    // One cylinder more or less. Beyond 1 to 1,024 cylinders, the sectors per track (1 to 32) and
    // then the heads (1 to 256) double or halve. Beyond those: base::except::OutOfRange_t.
    Geometry_t& operator++();
    Geometry_t& operator--();

    bool operator==(const Geometry_t&) const = default;
};

// The smallest of the standard geometries, from 512 KiB to 4 GiB, that has so many sectors. Throws
// base::except::OutOfRange_t when none has.
Geometry_t BestGeometry(std::uint32_t sectors);

// The largest geometry that stepping up from one sector reaches within so many bytes. Throws
// base::except::OutOfRange_t for less than a sector.
Geometry_t LargestGeometryFittingIn(std::uint32_t bytes);

// The size of a partition.
struct PartitionParams_t {
    PartitionParams_t(std::uint16_t blocks, std::uint8_t exponent)
        : blockCount(blocks), blockExponent(exponent) {}
    // A partition with the smallest blocks that can cover so many sectors. What fills no block is
    // left over.
    explicit PartitionParams_t(std::uint32_t sectors);

    std::uint16_t blockCount = 0;
    std::uint8_t blockExponent = 0;  // a block has 2 to the power of this many sectors
};

}  // namespace dsk
