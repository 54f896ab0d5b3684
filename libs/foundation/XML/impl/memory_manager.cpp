/*
 * Gives Xerces its memory and counts the bytes in use against a limit. Blocks of up to 256 bytes
 * come from sixteen pools, bigger ones from malloc. A header before each block holds the size, by
 * which deallocate finds the way back; one mutex guards the pools and counters.
 */
#include "XML/impl/memory_manager.h"

#include <algorithm>
#include <cstdlib>
#include <xercesc/util/OutOfMemoryException.hpp>
#include <xercesc/util/PlatformUtils.hpp>

namespace xml {

namespace {

constexpr std::uint64_t cLimit = 1'000'000'000;
constexpr std::uint64_t cAllowance = 1'000'000;
constexpr std::size_t cStep = 16;  // between the sizes of the pools
constexpr std::size_t cPoolCount = 16;
constexpr std::size_t cBiggestChunk = cStep * cPoolCount;
constexpr std::size_t cChunksAtOnce = 4096;

// Stands before each block, so that giving it back needs no search.
struct alignas(std::max_align_t) Header_t {
    // The size after rounding, without the header. It must be the number added to mCurrent, as
    // deallocate subtracts it and picks the pool by it.
    std::size_t size;
};

std::size_t PoolOf(std::size_t size) {
    return size / cStep - 1;
}

}  // namespace

MemoryManager_t::MemoryManager_t() {
    for (std::size_t size = cStep; size <= cBiggestChunk; size += cStep) {
        mPools.emplace_back(sizeof(Header_t) + size, cChunksAtOnce);
    }
}

xercesc::MemoryManager* MemoryManager_t::getExceptionMemoryManager() {
    return xercesc::XMLPlatformUtils::fgMemoryManager;
}

void* MemoryManager_t::allocate(XMLSize_t size) {
    const std::scoped_lock lock(mMutex);
    if (mCurrent < cLimit - cAllowance) {
        // The allowance granted by a refusal ends only once use has dropped well below the limit.
        mAllowance = 0;
    }
    if (size <= cBiggestChunk) {
        // Rounds up to a multiple of 16: 20 becomes 32, which is pool 1. Zero becomes 16, as
        // PoolOf(0) would wrap around.
        size = std::max(cStep, (size + cStep - 1) / cStep * cStep);
    }
    void* block = nullptr;
    if (size <= cLimit && mCurrent <= cLimit + mAllowance) {
        block = size <= cBiggestChunk ? mPools[PoolOf(size)].malloc()
                                      : std::malloc(sizeof(Header_t) + size);
    }
    if (block == nullptr) {
        mAllowance = cAllowance;
        throw xercesc::OutOfMemoryException();
    }
    mCurrent += size;
    mPeak = std::max(mPeak, mCurrent);
    return new (block) Header_t{size} + 1;
}

void MemoryManager_t::deallocate(void* memory) {
    if (memory == nullptr) {
        return;
    }
    const std::scoped_lock lock(mMutex);
    Header_t* block = static_cast<Header_t*>(memory) - 1;
    mCurrent -= block->size;
    if (block->size <= cBiggestChunk) {
        mPools[PoolOf(block->size)].free(block);
    } else {
        std::free(block);
    }
}

std::uint64_t MemoryManager_t::Peak() const {
    const std::scoped_lock lock(mMutex);
    return mPeak;
}

}  // namespace xml
