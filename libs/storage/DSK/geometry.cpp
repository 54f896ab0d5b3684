#include "DSK/geometry.h"

#include "DSK/impl/layout.h"
#include "base/except.h"

namespace dsk {

namespace {

// What the three bytes of a position in the partition table can count.
constexpr unsigned int gcMaxSectorsPerTrack = 32;
constexpr unsigned int gcMaxHeads = 256;
constexpr unsigned int gcMaxCylinders = 1024;

constexpr Geometry_t gcStandardGeometries[] = {
    {4, 16, 16},   {4, 16, 32},    {8, 16, 24},    {8, 16, 32},    {16, 16, 20},    {16, 16, 24},
    {16, 16, 28},  {16, 16, 32},   {32, 16, 32},   {32, 16, 64},   {32, 16, 128},   {32, 16, 256},
    {32, 16, 512}, {32, 16, 1024}, {32, 32, 1024}, {32, 64, 1024}, {32, 128, 1024}, {32, 256, 1024},
};

}  // namespace

std::uint32_t Geometry_t::Capacity() const {
    const auto sectorsPerCylinder = static_cast<std::uint16_t>(sectorsPerTrack * heads);
    return std::uint32_t{sectorsPerCylinder} * cylinders;
}

Geometry_t& Geometry_t::operator++() {
    if (cylinders < gcMaxCylinders) {
        ++cylinders;
        return *this;
    }
    if (sectorsPerTrack < gcMaxSectorsPerTrack) {
        sectorsPerTrack *= 2;
    } else if (heads < gcMaxHeads) {
        heads *= 2;
    } else {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, L"no larger geometry");
    }
    cylinders = gcMaxCylinders / 2 + 1;  // the fewest that hold more than before
    return *this;
}

Geometry_t& Geometry_t::operator--() {
    if (cylinders > 1) {
        --cylinders;
        return *this;
    }
    if (sectorsPerTrack > 1) {
        sectorsPerTrack /= 2;
    } else if (heads > 1) {
        heads /= 2;
    } else {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, L"no smaller geometry");
    }
    cylinders = gcMaxCylinders;
    return *this;
}

Geometry_t BestGeometry(std::uint32_t sectors) {
    for (const Geometry_t& geometry : gcStandardGeometries) {
        if (geometry.Capacity() >= sectors) {
            return geometry;
        }
    }
    throw base::except::OutOfRange_t(__FILE__, __LINE__, L"no geometry is so large");
}

Geometry_t LargestGeometryFittingIn(std::uint32_t bytes) {
    const std::uint64_t sectors = bytes / gcSectorSize;
    Geometry_t geometry;
    while (geometry.Capacity() < sectors) {
        ++geometry;
    }
    if (geometry.Capacity() > sectors) {
        --geometry;
    }
    return geometry;
}

PartitionParams_t::PartitionParams_t(std::uint32_t sectors) {
    while (sectors >> blockExponent > gcMaxPartitionBlocks) {
        ++blockExponent;
    }
    blockCount = static_cast<std::uint16_t>(sectors >> blockExponent);
}

}  // namespace dsk
