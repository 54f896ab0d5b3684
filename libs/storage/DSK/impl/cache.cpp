#include "DSK/impl/cache.h"

#include <algorithm>

namespace dsk {

namespace {

// Shorter transfers are those of someone who looks around in a file and may well come back.
constexpr std::uint64_t gcShortestDirectTransfer = 64 * 1024;

}  // namespace

Cache_t::Cache_t(Storage_t& storage, std::uint64_t firstSector, std::uint64_t blockSize,
                 std::uint64_t capacity)
    : mStorage(storage),
      mStart(firstSector * gcSectorSize),
      mBlockSize(blockSize),
      mBlocks(std::max<std::uint64_t>(capacity, 1)) {}

Cache_t::~Cache_t() {
    while (!mChanged.empty()) {
        try {
            WriteBack();
        } catch (...) {  // go on with the next block; whoever must know has called Commit()
        }
    }
}

void Cache_t::Read(std::uint64_t position, std::span<std::uint8_t> bytes) {
    while (!bytes.empty()) {
        std::uint64_t count = DirectLength(position, bytes.size());
        if (count > 0) {
            ReadDirectly(position, bytes.first(count));
        } else {
            const std::uint64_t offset = position % mBlockSize;
            count = std::min<std::uint64_t>(bytes.size(), mBlockSize - offset);
            std::copy_n(GetBlock(BlockAt(position)).bytes.data() + offset, count, bytes.data());
        }
        position += count;
        bytes = bytes.subspan(count);
    }
}

void Cache_t::Write(std::uint64_t position, std::span<const std::uint8_t> bytes) {
    mStorage.CheckWritable();
    while (!bytes.empty()) {
        std::uint64_t count = DirectLength(position, bytes.size());
        if (count > 0) {
            WriteDirectly(position, bytes.first(count));
        } else {
            const std::uint64_t offset = position % mBlockSize;
            count = std::min<std::uint64_t>(bytes.size(), mBlockSize - offset);
            Block_t& block =
                GetBlock(BlockAt(position), count == mBlockSize ? bytes.data() : nullptr);
            std::copy_n(bytes.data(), count, block.bytes.data() + offset);
            mChanged.try_emplace(block.number, &block);
        }
        position += count;
        bytes = bytes.subspan(count);
    }
}

void Cache_t::WriteFirstSector(const Sector_t& sector) {
    if (Block_t* block = mBlocks.Find(0)) {
        std::ranges::copy(sector, block->bytes.begin());
    }
    mStorage.Write(mStart, sector);
}

void Cache_t::WriteBack() {
    while (!mChanged.empty()) {
        WriteBack(*mChanged.begin()->second);
    }
}

void Cache_t::ForgetChangesFrom(std::uint16_t firstBlock) {
    mChanged.erase(mChanged.lower_bound(firstBlock), mChanged.end());
}

bool Cache_t::IsStored(std::uint64_t position) const {
    return mStart + position < mStorage.Media()->Size();
}

std::uint64_t Cache_t::DirectLength(std::uint64_t position, std::uint64_t count) const {
    if (count < gcShortestDirectTransfer || position % mBlockSize != 0) {
        return 0;
    }
    return count - count % mBlockSize;
}

void Cache_t::ReadDirectly(std::uint64_t position, std::span<std::uint8_t> bytes) {
    mStorage.Read(mStart + position, bytes);
    for (const auto& [number, block] : mChanged) {
        if (const std::uint64_t start = number * mBlockSize;
            start >= position && start < position + bytes.size()) {
            std::ranges::copy(block->bytes, bytes.data() + (start - position));
        }
    }
}

void Cache_t::WriteDirectly(std::uint64_t position, std::span<const std::uint8_t> bytes) {
    for (std::uint64_t done = 0; done < bytes.size(); done += mBlockSize) {
        if (Block_t* block = mBlocks.Find(BlockAt(position + done))) {
            std::copy_n(bytes.data() + done, mBlockSize, block->bytes.data());
            mChanged.erase(block->number);
        }
    }
    mStorage.Write(mStart + position, bytes);
}

Block_t& Cache_t::GetBlock(std::uint16_t number, const std::uint8_t* replacement) {
    if (mLast == nullptr || mLast->number != number) {
        mLast = mBlocks.Find(number);
    }
    if (mLast == nullptr) {
        mLast = &Load(number, replacement);
    }
    return *mLast;
}

Block_t& Cache_t::Load(std::uint16_t number, const std::uint8_t* replacement) {
    glo::AutoPtr<Block_t> block(new Block_t{number, {}});
    if (replacement != nullptr) {
        block->bytes.assign(replacement, replacement + mBlockSize);
    } else {
        block->bytes.resize(mBlockSize);
        mStorage.Read(mStart + number * mBlockSize, block->bytes);
    }
    Block_t& loaded = mBlocks.Insert(number, block.Release());
    if (const glo::AutoPtr<Block_t> leaving = mBlocks.TakeParked()) {
        WriteBack(*leaving);
    }
    return loaded;
}

// A block gets one attempt. The storage remembers if that fails.
void Cache_t::WriteBack(const Block_t& block) {
    if (mChanged.erase(block.number) > 0) {
        mStorage.Write(mStart + block.number * mBlockSize, block.bytes);
    }
}

}  // namespace dsk
