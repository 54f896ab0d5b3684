#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "DSK/impl/cache.h"
#include "DSK/impl/first_sector.h"
#include "DSK/partition.h"

namespace dsk {

class DirectoryImpl_t;

// A partition as its disk, files and directories see it. An image stores no map of its blocks: a
// block is in use when a directory lists it.
class PrivPartition_t : public Partition_t, public glo::NonCopyable_t {
public:
    // A new partition, whose block 0 begins with that sector.
    PrivPartition_t(Storage_t& storage, std::uint64_t cacheSize, const PartitionDescriptor_t& place,
                    const BootRecord_t& bootRecord, const Sector_t& firstSector);
    // Reads a stored partition, with all its directories.
    PrivPartition_t(Storage_t& storage, std::uint64_t cacheSize,
                    const PartitionDescriptor_t& place);
    // The partition `other` through another storage. Reads only the sub-directories.
    PrivPartition_t(Storage_t& storage, std::uint64_t cacheSize, const PartitionDescriptor_t& place,
                    const PrivPartition_t& other);
    ~PrivPartition_t() override;

    void Format(std::uint16_t rootDirectoryBlocks) override;
    void Format(const std::vector<std::uint64_t>& fileSizes) override;
    void FormatForUserData() override;
    Directory_t RootDirectory() const override;
    std::uint64_t AvailableSpace() const override;
    std::uint64_t UsedSpace() const override;
    std::wstring Label() const override { return mBootRecord.Label(); }

    bool IsFormatted() const { return mRoot != nullptr; }
    const BootRecord_t& BootRecord() const { return mBootRecord; }
    const Storage_t& Storage() const { return mStorage; }
    Cache_t& Cache() { return mCache; }

    // The lowest free block. The caller has looked at FreeBlockCount().
    std::uint16_t AllocateBlock(bool isForDirectory);
    // A block that a stored directory lists. Throws BadImageHeader_t for one beyond the partition,
    // and BadStream_t for one that was listed before, unless that can do no harm.
    void AllocateBlock(std::uint16_t block, bool isForDirectory);
    void FreeBlock(std::uint16_t block);  // leaves its bytes alone
    void EraseBlock(std::uint16_t block);
    bool BlockIsAllocated(std::uint16_t block) const { return mUses[block] != Use_t::Free; }
    std::uint64_t FreeBlockCount() const { return mUses.size() - mUsedBlockCount; }

    std::uint16_t BlocksUpToLastUsed() const;
    void Shrink(std::uint16_t blockCount);  // the blocks beyond must be free

    // Writes the directories that have changed, suspended or not, to the cache.
    void FlushDirectories();

private:
    enum class Use_t : std::uint8_t { Free, File, Directory };

    PrivPartition_t(Storage_t& storage, std::uint64_t cacheSize, const PartitionDescriptor_t& place,
                    const BootRecord_t& bootRecord);

    void Format(std::uint64_t rootDirectoryBlocks, bool isReadOnly);
    void MarkUsed(std::uint16_t block, bool isForDirectory);

    Storage_t& mStorage;
    BootRecord_t mBootRecord;
    Cache_t mCache;
    std::vector<Use_t> mUses;  // of each block
    std::uint64_t mUsedBlockCount = 0;
    std::uint16_t mNextFree = 0;  // no block below it is free
    std::unique_ptr<DirectoryImpl_t> mRoot;
};

}  // namespace dsk
