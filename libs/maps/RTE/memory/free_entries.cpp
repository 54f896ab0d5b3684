#include "RTE/memory/free_entries.h"

#include "UNT/core/bytes.h"

namespace unt {
namespace {

auto BlockIndexIn(const RTE_free_entry_avl& tree) {
    return [&heap = *tree.heap](const void* place) { return heap.IndexOf(place); };
}

}  // namespace

_RTE_free_entry_t* RTE_free_entry_insert(RTE_free_entry_avl& tree, _RTE_free_entry_t* node) {
    return avl::Insert(tree.root, node, BlockIndexIn(tree));
}

_RTE_free_entry_t* RTE_free_entry_remove(RTE_free_entry_avl& tree, const void* place) {
    return avl::Remove(tree.root, tree.heap->IndexOf(place), BlockIndexIn(tree));
}

_RTE_free_entry_t* RTE_free_entry_search(const RTE_free_entry_avl& tree, const void* place,
                                         UTL_avl_search_type mode) {
    return avl::Search(tree.root, tree.heap->IndexOf(place), mode, BlockIndexIn(tree));
}

void* rte_get_first_free_entry(RTE_free_entry_avl& tree, const mdb_blk_heap_wa_type& heap,
                               std::uint16_t slotSize, std::uint8_t slotsPerBlock) {
    _RTE_free_entry_t* const node = RTE_free_entry_search_least(tree);
    if (node == nullptr) {
        return nullptr;
    }
    std::byte* const block = heap.BlockAt(heap.IndexOf(node));
    for (unsigned slot = slotsPerBlock; slot-- > 0;) {
        void* const place = block + slot * slotSize;
        if (!Bit(node->used_mask, slot) && place != node) {
            node->used_mask |= 1 << slot;
            return place;
        }
    }
    return RTE_free_entry_remove(tree, node);
}

}  // namespace unt
