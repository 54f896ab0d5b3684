#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "DSK/geometry.h"
#include "DSK/impl/layout.h"
#include "DSK/impl/storage.h"
#include "GLO/time.h"

// The first sector of an image and of each partition. Whatever reads one throws BadStream_t when
// it is malformed. The layouts stand over the readers in the source.
namespace dsk {

struct ImageHeader_t {
    static constexpr std::uint8_t gcNotPreprogrammed = 0x01;
    static constexpr unsigned int gcMinorVersions = 100;

    std::uint16_t version = 0;  // major * gcMinorVersions + minor
    std::uint8_t flags = gcNotPreprogrammed;
    bool isDemo = false;
    std::wstring partNumber = L"000-00000-00";  // as StorablePartNumber() gives it
    glo::Time_t created;
    Geometry_t geometry;
};

// Exactly 12 characters from " " to "_": small letters become capitals, and others blanks.
std::wstring StorablePartNumber(std::wstring partNumber);

// What a partition says about itself.
struct BootRecord_t {
    // What a new partition says. The label is cut to the characters that fit.
    static BootRecord_t Make(const std::wstring& label, const Geometry_t& geometry,
                             const PartitionParams_t& params);

    // Converts from and to the first sector of a partition. That of the first partition holds more:
    // it is written as a FirstImageSector_t.
    static BootRecord_t FromSector(const Sector_t& sector);
    Sector_t ToSector() const;

    std::wstring Label() const;
    std::uint64_t SectorsPerBlock() const { return std::uint64_t{1} << blockExponent; }
    std::uint64_t BlockSize() const { return gcSectorSize << blockExponent; }
    std::uint32_t Sectors() const { return std::uint32_t{blockCount} << blockExponent; }

    std::uint8_t directoryStartSector = gcDirectoryStartSector;
    std::string storedLabel;  // kept as bytes, since another system's may be no text here
    std::uint16_t heads = 0;
    std::uint16_t sectorsPerTrack = 0;
    std::uint8_t blockExponent = 0;
    std::uint16_t blockCount = 0;
};

// An entry of the partition table.
struct PartitionDescriptor_t {
    using Position_t = std::array<std::uint8_t, 3>;  // of a sector, by head, sector and cylinder

    // Throws DiskFull_t when the positions can't be expressed in this geometry.
    static PartitionDescriptor_t Make(std::uint64_t firstSector, std::uint32_t sectors,
                                      const Geometry_t& geometry);

    std::uint64_t EndSector() const { return std::uint64_t{firstSector} + sectors; }

    std::uint32_t firstSector = 0;
    std::uint32_t sectors = 0;
    Position_t firstPosition{};
    Position_t lastPosition{};
};

// The used entries of the partition table. Each partition begins where the one before it ends.
using PartitionRecord_t = std::vector<PartitionDescriptor_t>;

struct FirstImageSector_t {
    // Reads the stored signature to tell the key of the image on a medium.
    static Enigma_t FindKey(Media_t& media);

    static FirstImageSector_t FromSector(const Sector_t& sector);
    Sector_t ToSector() const;

    ImageHeader_t header;
    BootRecord_t bootRecord;  // of the first partition
    PartitionRecord_t partitions;
};

}  // namespace dsk
