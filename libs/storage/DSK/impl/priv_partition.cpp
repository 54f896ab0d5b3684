#include "DSK/impl/priv_partition.h"

#include <algorithm>

#include "DSK/error.h"
#include "DSK/impl/directory_impl.h"
#include "DSK/used_blocks.h"

namespace dsk {

namespace {

constexpr std::uint64_t gcUserDataRootSectors = 240;
constexpr std::uint64_t gcUserDataBlocksPerRootBlock = 10;  // at the least

}  // namespace

PrivPartition_t::PrivPartition_t(Storage_t& storage, std::uint64_t cacheSize,
                                 const PartitionDescriptor_t& place, const BootRecord_t& bootRecord)
    : mStorage(storage),
      mBootRecord(bootRecord),
      mCache(storage, place.firstSector, bootRecord.BlockSize(), cacheSize),
      mUses(bootRecord.blockCount, Use_t::Free) {
    // Writing to its last blocks would destroy the partition behind it.
    if (bootRecord.Sectors() > place.sectors && !storage.Media()->IsReadOnly()) {
        throw BadStream_t(__FILE__, __LINE__, L"a partition is larger than its entry says");
    }
}

PrivPartition_t::PrivPartition_t(Storage_t& storage, std::uint64_t cacheSize,
                                 const PartitionDescriptor_t& place, const BootRecord_t& bootRecord,
                                 const Sector_t& firstSector)
    : PrivPartition_t(storage, cacheSize, place, bootRecord) {
    std::vector<std::uint8_t> block(firstSector.begin(), firstSector.end());
    block.resize(bootRecord.BlockSize());
    mCache.Write(0, block);
}

PrivPartition_t::PrivPartition_t(Storage_t& storage, std::uint64_t cacheSize,
                                 const PartitionDescriptor_t& place)
    : PrivPartition_t(storage, cacheSize, place,
                      BootRecord_t::FromSector(storage.ReadSector(place.firstSector))) {
    mRoot = DirectoryImpl_t::ReadRoot(*this);
}

PrivPartition_t::PrivPartition_t(Storage_t& storage, std::uint64_t cacheSize,
                                 const PartitionDescriptor_t& place, const PrivPartition_t& other)
    : PrivPartition_t(storage, cacheSize, place, other.mBootRecord) {
    if (other.IsFormatted()) {
        mRoot = DirectoryImpl_t::CopyRoot(*this, *other.mRoot);
    }
}

PrivPartition_t::~PrivPartition_t() = default;

void PrivPartition_t::Format(std::uint16_t rootDirectoryBlocks) {
    Format(rootDirectoryBlocks, /*isReadOnly=*/true);
}

void PrivPartition_t::Format(const std::vector<std::uint64_t>& fileSizes) {
    Format(UsedBlocks_t(fileSizes, mBootRecord.blockExponent).RootDirectoryBlocks());
}

void PrivPartition_t::FormatForUserData() {
    Format(std::min(DivideRoundingUp(gcUserDataRootSectors, mBootRecord.SectorsPerBlock()),
                    mBootRecord.blockCount / gcUserDataBlocksPerRootBlock),
           /*isReadOnly=*/false);
}

Directory_t PrivPartition_t::RootDirectory() const {
    base::Assert(IsFormatted());
    return Directory_t(mRoot.get());
}

std::uint64_t PrivPartition_t::AvailableSpace() const {
    base::Assert(IsFormatted());
    return FreeBlockCount() * mBootRecord.BlockSize();
}

std::uint64_t PrivPartition_t::UsedSpace() const {
    base::Assert(IsFormatted());
    return mUsedBlockCount * mBootRecord.BlockSize();
}

std::uint16_t PrivPartition_t::AllocateBlock(bool isForDirectory) {
    base::Assert(FreeBlockCount() > 0);
    while (BlockIsAllocated(mNextFree)) {
        ++mNextFree;
    }
    MarkUsed(mNextFree, isForDirectory);
    return mNextFree++;
}

void PrivPartition_t::AllocateBlock(std::uint16_t block, bool isForDirectory) {
    if (block >= mUses.size()) {
        throw BadImageHeader_t(__FILE__, __LINE__, L"a block lies beyond its partition");
    }
    if (!BlockIsAllocated(block)) {
        MarkUsed(block, isForDirectory);
        return;
    }
    // Files may share a block as long as none of them can be written. A directory may not: it could
    // contain itself.
    if (isForDirectory || mUses[block] == Use_t::Directory || !mStorage.Media()->IsReadOnly()) {
        throw BadStream_t(__FILE__, __LINE__, L"a block is listed twice");
    }
}

void PrivPartition_t::FreeBlock(std::uint16_t block) {
    base::Assert(BlockIsAllocated(block));
    mUses[block] = Use_t::Free;
    --mUsedBlockCount;
    mNextFree = std::min(mNextFree, block);
}

void PrivPartition_t::EraseBlock(std::uint16_t block) {
    const std::uint64_t size = mBootRecord.BlockSize();
    mCache.Write(block * size, std::vector(size, gcNoData));
}

std::uint16_t PrivPartition_t::BlocksUpToLastUsed() const {
    base::Assert(IsFormatted());
    std::uint16_t count = mBootRecord.blockCount;
    while (!BlockIsAllocated(count - 1)) {  // block 0 belongs to the root directory
        --count;
    }
    return count;
}

void PrivPartition_t::Shrink(std::uint16_t blockCount) {
    mBootRecord.blockCount = blockCount;
    mUses.resize(blockCount);
    mCache.ForgetChangesFrom(blockCount);
}

void PrivPartition_t::FlushDirectories() {
    if (IsFormatted()) {
        mRoot->FlushTree();
    }
}

void PrivPartition_t::Format(std::uint64_t rootDirectoryBlocks, bool isReadOnly) {
    mStorage.CheckWritable();
    const std::uint64_t fewest =
        RootBlocksFor(mBootRecord.directoryStartSector, mBootRecord.SectorsPerBlock());
    const std::uint64_t most = std::min({std::uint64_t{mBootRecord.blockCount}, gcMaxFileBlocks,
                                         gcMaxFileSize / mBootRecord.BlockSize()});
    if (rootDirectoryBlocks < fewest || rootDirectoryBlocks > most) {
        throw DiskFull_t(__FILE__, __LINE__, L"no room for the root directory");
    }
    if (IsFormatted()) {
        mRoot->CheckAllClosed();
    }
    std::ranges::fill(mUses, Use_t::Free);
    mUsedBlockCount = 0;
    mNextFree = 0;
    mRoot = DirectoryImpl_t::MakeRoot(*this, rootDirectoryBlocks, isReadOnly);

    const std::uint64_t unusedSectors = mBootRecord.directoryStartSector - 1;
    mCache.Write(gcSectorSize, std::vector<std::uint8_t>(unusedSectors * gcSectorSize));
    mRoot->Flush();
}

void PrivPartition_t::MarkUsed(std::uint16_t block, bool isForDirectory) {
    mUses[block] = isForDirectory ? Use_t::Directory : Use_t::File;
    ++mUsedBlockCount;
}

}  // namespace dsk
