#pragma once

#include <cstdint>
#include <map>
#include <span>
#include <vector>

#include "DSK/impl/storage.h"
#include "GLO/mru_cache.h"

namespace dsk {

// A block of a partition in memory, without the key.
struct Block_t {
    std::uint16_t number = 0;
    std::vector<std::uint8_t> bytes;
};

// The bytes of one partition, which go to and from the storage in whole blocks. The blocks used
// last stay in memory. A changed one is written back when it has to leave, so a read too may throw
// what a write throws. Long runs of whole blocks move at once, past the cache.
//
// Positions count from the partition's first byte. The caller stays within the partition.
class Cache_t : public glo::NonCopyable_t {
public:
    // Keeps `capacity` blocks, but at least one.
    Cache_t(Storage_t& storage, std::uint64_t firstSector, std::uint64_t blockSize,
            std::uint64_t capacity);
    ~Cache_t();  // writes back what it can

    void Read(std::uint64_t position, std::span<std::uint8_t> bytes);
    void Write(std::uint64_t position, std::span<const std::uint8_t> bytes);

    // Writes the sector to the storage at once, and sees to it that no older copy of block 0
    // follows.
    void WriteFirstSector(const Sector_t& sector);

    void WriteBack();  // all changed blocks
    void ForgetChangesFrom(std::uint16_t firstBlock);

    // Whether the storage goes as far as this position.
    bool IsStored(std::uint64_t position) const;

private:
    // How many bytes of a transfer go past the cache now; 0 when the next ones go through it.
    std::uint64_t DirectLength(std::uint64_t position, std::uint64_t count) const;
    void ReadDirectly(std::uint64_t position, std::span<std::uint8_t> bytes);
    void WriteDirectly(std::uint64_t position, std::span<const std::uint8_t> bytes);

    // The block is valid until the next call. If it is not cached, it is read from the storage,
    // unless the caller is about to replace it whole and gives these bytes.
    Block_t& GetBlock(std::uint16_t number, const std::uint8_t* replacement = nullptr);
    Block_t& Load(std::uint16_t number, const std::uint8_t* replacement);
    void WriteBack(const Block_t& block);  // if it is changed

    std::uint16_t BlockAt(std::uint64_t position) const {
        return static_cast<std::uint16_t>(position / mBlockSize);
    }

    Storage_t& mStorage;
    std::uint64_t mStart;  // of the partition in the storage
    std::uint64_t mBlockSize;
    glo::PointerMRUCache_t<std::uint16_t, Block_t> mBlocks;
    std::map<std::uint16_t, const Block_t*> mChanged;
    Block_t* mLast = nullptr;  // the block handed out last
};

}  // namespace dsk
