#pragma once

#include <cstddef>
#include <cstdint>

#include "UNT/core/status.h"

namespace unt {

// Hands out blocks of one size from the caller's memory, in constant time.
//
// The first blocks hold a bitmap of those in use, so index 0 can stand for none. Freed blocks form
// a list through their own bytes, and the last one freed is the next one taken. When there is none,
// the lowest block that was never used is: memory is not touched before it is needed.
struct mdb_blk_heap_wa_type {
    std::byte* base = nullptr;
    std::uint64_t size = 0;
    std::uint32_t block_size = 0;
    std::uint64_t free_count = 0;
    std::uint64_t block_count = 0;
    std::uint64_t bitmap_blocks = 0;
    std::uint64_t min_free_count = 0;  // the lowest that `free_count` has been
    std::uint64_t free_head = 0;
    std::uint64_t first_unused = 0;

    std::byte* BlockAt(std::uint64_t index) const { return base + index * block_size; }
    // The index of the block that `place` lies in. It is no block's when `place` lies outside the
    // heap.
    std::uint64_t IndexOf(const void* place) const {
        const auto address = [](const void* p) { return reinterpret_cast<std::uintptr_t>(p); };
        return (address(place) - address(base)) / block_size;
    }
    // Whether `place` lies in a block that was handed out.
    bool IsAllocated(const void* place) const;
};

// Blocks have 16 bytes at least, and are aligned as the memory and their size make them. Full when
// two don't fit, else Failure without memory; the heap is then empty.
Status_t mdb_create_blk_heap(mdb_blk_heap_wa_type& heap, void* memory, std::uint64_t size,
                             std::uint32_t blockSize);

// Null when none is free. Its bytes are as they were left.
void* mdb_blk_heap_alloc(mdb_blk_heap_wa_type& heap);

// Takes any place in the block. Freeing what is not allocated asserts, and changes nothing.
void mdb_blk_heap_free(mdb_blk_heap_wa_type& heap, void* place);

// Gives back the top of the memory. Failure for a larger size; Full when a block there is in use.
Status_t mdb_resize_heap(mdb_blk_heap_wa_type& heap, std::uint64_t size);

}  // namespace unt
