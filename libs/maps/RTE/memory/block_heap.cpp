#include "RTE/memory/block_heap.h"

#include <algorithm>
#include <cstring>

namespace unt {
namespace {

using Heap_t = mdb_blk_heap_wa_type;

// What a freed block begins with. It is copied in and out, since a block need not be aligned.
struct FreeLinks_t {
    std::uint64_t prev_free = 0;
    std::uint64_t next_free = 0;
};

// Makes the use of a freed block show.
constexpr int gcFreedByte = 0xFE;

FreeLinks_t LinksOf(const Heap_t& heap, std::uint64_t index) {
    FreeLinks_t links;
    std::memcpy(&links, heap.BlockAt(index), sizeof links);
    return links;
}

void SetLinks(const Heap_t& heap, std::uint64_t index, const FreeLinks_t& links) {
    std::memcpy(heap.BlockAt(index), &links, sizeof links);
}

// Makes the two neighbours in the free list. Either may be 0, for its end.
void Join(Heap_t& heap, std::uint64_t first, std::uint64_t second) {
    if (first == 0) {
        heap.free_head = second;
    } else {
        SetLinks(heap, first, {LinksOf(heap, first).prev_free, second});
    }
    if (second != 0) {
        SetLinks(heap, second, {first, LinksOf(heap, second).next_free});
    }
}

std::byte BitOf(std::uint64_t index) {
    return std::byte{1} << index % 8;
}

bool IsMarked(const Heap_t& heap, std::uint64_t index) {
    return (heap.base[index / 8] & BitOf(index)) != std::byte{0};
}

void Mark(const Heap_t& heap, std::uint64_t index) {
    heap.base[index / 8] |= BitOf(index);
}

void Unmark(const Heap_t& heap, std::uint64_t index) {
    heap.base[index / 8] &= ~BitOf(index);
}

void SetFreeCount(Heap_t& heap, std::uint64_t count) {
    heap.free_count = count;
    heap.min_free_count = std::min(heap.min_free_count, count);
}

std::uint64_t DivideUp(std::uint64_t value, std::uint64_t divisor) {
    return (value + divisor - 1) / divisor;
}

}  // namespace

bool mdb_blk_heap_wa_type::IsAllocated(const void* place) const {
    if (base == nullptr) {
        return false;
    }
    const std::uint64_t index = IndexOf(place);
    return index >= bitmap_blocks && index < block_count && IsMarked(*this, index);
}

Status_t mdb_create_blk_heap(Heap_t& heap, void* memory, std::uint64_t size,
                             std::uint32_t blockSize) {
    heap = {};
    blockSize = std::max<std::uint32_t>(blockSize, sizeof(FreeLinks_t));
    if (size / blockSize < 2) {
        return Status_t::Full;
    }
    if (memory == nullptr) {
        return Status_t::Failure;
    }
    heap.base = static_cast<std::byte*>(memory);
    heap.size = size;
    heap.block_size = blockSize;
    heap.block_count = size / blockSize;
    heap.bitmap_blocks = DivideUp(DivideUp(heap.block_count, 8), blockSize);
    heap.free_count = heap.min_free_count = heap.block_count - heap.bitmap_blocks;

    std::memset(memory, 0, heap.bitmap_blocks * blockSize);
    while (heap.first_unused < heap.bitmap_blocks) {
        Mark(heap, heap.first_unused++);
    }
    return Status_t::Ok;
}

void* mdb_blk_heap_alloc(Heap_t& heap) {
    if (heap.free_count == 0) {
        return nullptr;
    }
    std::uint64_t index = heap.free_head;
    if (index != 0) {
        Join(heap, 0, LinksOf(heap, index).next_free);
    } else {
        index = heap.first_unused++;
    }
    Mark(heap, index);
    SetFreeCount(heap, heap.free_count - 1);
    return heap.BlockAt(index);
}

void mdb_blk_heap_free(Heap_t& heap, void* place) {
    if (!heap.IsAllocated(place)) {
        return MDB_utl_assert_impl(false);
    }
    const std::uint64_t index = heap.IndexOf(place);
    std::memset(heap.BlockAt(index), gcFreedByte, heap.block_size);
    Join(heap, index, heap.free_head);
    Join(heap, 0, index);
    Unmark(heap, index);
    ++heap.free_count;
}

Status_t mdb_resize_heap(Heap_t& heap, std::uint64_t size) {
    if (size > heap.size || heap.base == nullptr) {
        return Status_t::Failure;
    }
    const std::uint64_t count = size / heap.block_size;
    for (std::uint64_t index = count; index < heap.first_unused; ++index) {
        if (IsMarked(heap, index)) {
            return Status_t::Full;
        }
    }
    for (std::uint64_t index = heap.free_head; index != 0;) {
        const FreeLinks_t links = LinksOf(heap, index);
        if (index >= count) {
            Join(heap, links.prev_free, links.next_free);
        }
        index = links.next_free;
    }
    SetFreeCount(heap, heap.free_count - (heap.block_count - count));
    heap.size = size;
    heap.block_count = count;
    heap.first_unused = std::min(heap.first_unused, count);
    return Status_t::Ok;
}

}  // namespace unt
