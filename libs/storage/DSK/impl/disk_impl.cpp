#include "DSK/impl/disk_impl.h"

#include <algorithm>
#include <utility>

#include "DSK/error.h"

namespace dsk {

namespace {

// One for the boot record and one for a directory record.
constexpr std::uint32_t gcMinPartitionSectors = 2;

template <typename Step>
void IgnoringErrors(Step step) {
    try {
        step();
    } catch (...) {  // whoever must know has called Commit()
    }
}

}  // namespace

DiskImpl_t::DiskImpl_t(const glo::SmartPtr_t<Media_t>& media, std::uint64_t cacheSize,
                       const Geometry_t& geometry, bool isDemo)
    : mStorage(media, Enigma_t()), mCacheSize(cacheSize), mIsFirstSectorStored(false) {
    mFirstSector.header.geometry = geometry;
    mFirstSector.header.isDemo = isDemo;
    // An image without partitions is only readable with some boot record.
    mFirstSector.bootRecord = BootRecord_t::Make({}, geometry, PartitionParams_t(0, 0));
}

DiskImpl_t::DiskImpl_t(const glo::SmartPtr_t<Media_t>& media, std::uint64_t cacheSize)
    : mStorage(media, FirstImageSector_t::FindKey(*media)),
      mCacheSize(cacheSize),
      mFirstSector(FirstImageSector_t::FromSector(mStorage.ReadSector(0))) {}

DiskImpl_t::DiskImpl_t(const DiskImpl_t& other, const glo::SmartPtr_t<Media_t>& media)
    : mStorage(media, other.mStorage.Key()),
      mCacheSize(other.mCacheSize),
      mFirstSector(other.mFirstSector) {
    if (other.mPartitions[0]) {
        mPartitions[0] = std::make_unique<PrivPartition_t>(
            mStorage, mCacheSize, mFirstSector.partitions[0], *other.mPartitions[0]);
    }
}

// The caches write their blocks when the partitions go.
DiskImpl_t::~DiskImpl_t() {
    DropUnformattedPartitions();
    for (const auto& partition : mPartitions) {
        if (partition) {
            IgnoringErrors([&] { partition->FlushDirectories(); });
        }
    }
    // A new image that never got a partition is not worth the first sector of what was there.
    if (mIsFirstSectorStored || !mFirstSector.partitions.empty()) {
        IgnoringErrors([&] { WriteFirstSectorIfChanged(); });
    }
}

ImageHeader_t& DiskImpl_t::ChangeHeader() {
    mIsFirstSectorChanged = true;
    return mFirstSector.header;
}

std::uint32_t DiskImpl_t::UnpartitionedSectors() const {
    const std::uint64_t capacity = Header().geometry.Capacity();
    return static_cast<std::uint32_t>(capacity - std::min(capacity, PartitionedSectors()));
}

PrivPartition_t& DiskImpl_t::CreatePartition(const std::wstring& label,
                                             const PartitionParams_t& params,
                                             bool isNotPreprogrammed) {
    const std::size_t number = mFirstSector.partitions.size();
    const BootRecord_t boot = BootRecord_t::Make(label, Header().geometry, params);
    if (number == gcMaxPartitions || boot.blockExponent > gcMaxBlockExponent ||
        boot.Sectors() < gcMinPartitionSectors || boot.Sectors() > UnpartitionedSectors()) {
        throw DiskFull_t(__FILE__, __LINE__, L"no room for such a partition");
    }
    FirstImageSector_t changed = mFirstSector;
    const PartitionDescriptor_t& place = changed.partitions.emplace_back(
        PartitionDescriptor_t::Make(PartitionedSectors(), boot.Sectors(), Header().geometry));
    changed.header.flags &= ~ImageHeader_t::gcNotPreprogrammed;
    changed.header.flags |= isNotPreprogrammed ? ImageHeader_t::gcNotPreprogrammed : 0;
    if (number == 0) {
        changed.bootRecord = boot;
    }
    mPartitions[number] = std::make_unique<PrivPartition_t>(
        mStorage, mCacheSize, place, boot, number == 0 ? changed.ToSector() : boot.ToSector());
    mFirstSector = std::move(changed);
    mIsFirstSectorChanged = true;
    return *mPartitions[number];
}

PrivPartition_t& DiskImpl_t::GetPartition(std::uint64_t number) {
    if (number >= mFirstSector.partitions.size()) {
        throw BadStream_t(__FILE__, __LINE__, L"no such partition");
    }
    if (!mPartitions[number]) {
        mPartitions[number] = std::make_unique<PrivPartition_t>(mStorage, mCacheSize,
                                                                mFirstSector.partitions[number]);
    }
    return *mPartitions[number];
}

void DiskImpl_t::ShrinkLastPartition() {
    if (mFirstSector.partitions.empty()) {
        throw DiskFull_t(__FILE__, __LINE__, L"no partition to shrink");
    }
    const std::size_t number = mFirstSector.partitions.size() - 1;
    PrivPartition_t& partition = GetPartition(number);
    partition.FlushDirectories();  // they may need blocks, or still list released ones
    BootRecord_t boot = partition.BootRecord();
    boot.blockCount = partition.BlocksUpToLastUsed();
    if (boot.blockCount == partition.BootRecord().blockCount) {
        throw DiskFull_t(__FILE__, __LINE__, L"the last block of the partition is in use");
    }
    mStorage.CheckWritable();

    PartitionDescriptor_t& place = mFirstSector.partitions.back();
    place = PartitionDescriptor_t::Make(place.firstSector, boot.Sectors(), Header().geometry);
    partition.Shrink(boot.blockCount);
    mIsFirstSectorChanged = true;
    if (number == 0) {
        mFirstSector.bootRecord = boot;
    } else {
        partition.Cache().WriteFirstSector(boot.ToSector());
    }
    WriteFirstSectorIfChanged();
}

void DiskImpl_t::Commit() {
    for (const auto& partition : mPartitions) {
        if (partition) {
            partition->FlushDirectories();
            partition->Cache().WriteBack();
        }
    }
    WriteFirstSectorIfChanged();
    mStorage.Sync();
}

std::uint64_t DiskImpl_t::PartitionedSectors() const {
    return mFirstSector.partitions.empty() ? 0 : mFirstSector.partitions.back().EndSector();
}

// Nobody could open such a partition, not even to format it. It is what remains when the caller
// added one and then found it too small.
void DiskImpl_t::DropUnformattedPartitions() {
    for (PartitionRecord_t& table = mFirstSector.partitions; !table.empty(); table.pop_back()) {
        std::unique_ptr<PrivPartition_t>& last = mPartitions[table.size() - 1];
        if (!last || last->IsFormatted()) {
            return;
        }
        last->Cache().ForgetChangesFrom(0);
        last.reset();
        mIsFirstSectorChanged = true;
    }
}

void DiskImpl_t::WriteFirstSectorIfChanged() {
    if (mIsFirstSectorStored && !mIsFirstSectorChanged) {
        return;
    }
    if (mPartitions[0]) {
        mPartitions[0]->Cache().WriteFirstSector(mFirstSector.ToSector());
    } else {
        mStorage.Write(0, mFirstSector.ToSector());
    }
    mIsFirstSectorStored = true;
    mIsFirstSectorChanged = false;
}

}  // namespace dsk
