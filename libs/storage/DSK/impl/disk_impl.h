#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>

#include "DSK/impl/first_sector.h"
#include "DSK/impl/priv_partition.h"
#include "DSK/impl/storage.h"

namespace dsk {

// What a Disk_t holds: its storage, its first sector, and the partitions that were asked for.
// DSK/disk.h tells the rules and errors.
class DiskImpl_t : public glo::NonCopyable_t {
public:
    DiskImpl_t(const glo::SmartPtr_t<Media_t>& media, std::uint64_t cacheSize,
               const Geometry_t& geometry, bool isDemo);
    DiskImpl_t(const glo::SmartPtr_t<Media_t>& media, std::uint64_t cacheSize);
    DiskImpl_t(const DiskImpl_t& other, const glo::SmartPtr_t<Media_t>& media);
    ~DiskImpl_t();

    const glo::SmartPtr_t<Media_t>& Media() const { return mStorage.Media(); }
    const FirstImageSector_t& FirstSector() const { return mFirstSector; }
    const ImageHeader_t& Header() const { return mFirstSector.header; }
    ImageHeader_t& ChangeHeader();

    std::uint32_t UnpartitionedSectors() const;
    PrivPartition_t& CreatePartition(const std::wstring& label, const PartitionParams_t& params,
                                     bool isNotPreprogrammed);
    PrivPartition_t& GetPartition(std::uint64_t number);
    void ShrinkLastPartition();
    void Commit();

private:
    std::uint64_t PartitionedSectors() const;
    void DropUnformattedPartitions();
    void WriteFirstSectorIfChanged();

    Storage_t mStorage;
    std::uint64_t mCacheSize;
    FirstImageSector_t mFirstSector;
    bool mIsFirstSectorChanged = false;
    bool mIsFirstSectorStored = true;
    std::array<std::unique_ptr<PrivPartition_t>, gcMaxPartitions> mPartitions;
};

}  // namespace dsk
