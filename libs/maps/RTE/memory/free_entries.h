#pragma once

#include <cstdint>

#include "RTE/memory/avl_tree.h"
#include "RTE/memory/block_heap.h"

// The blocks of a heap that are cut into slots, of which some are in use and some are not.
namespace unt {

// Stands for a block that has free slots, and lies in one of them.
struct _RTE_free_entry_t {
    std::uint8_t used_mask = 0;  // a bit for each slot
    _RTE_free_entry_t* left = nullptr;
    _RTE_free_entry_t* right = nullptr;
    std::int32_t balance = 0;
};

// Ordered by the blocks' addresses.
struct RTE_free_entry_avl {
    const mdb_blk_heap_wa_type* heap = nullptr;
    _RTE_free_entry_t* root = nullptr;
};

inline void RTE_free_entry_init(RTE_free_entry_avl& tree) {
    tree.root = nullptr;
}
inline bool RTE_free_entry_is_empty(const RTE_free_entry_avl& tree) {
    return tree.root == nullptr;
}

// Answers `node`, or the one that its block has already.
_RTE_free_entry_t* RTE_free_entry_insert(RTE_free_entry_avl& tree, _RTE_free_entry_t* node);

// Takes out the node of the block that `place` lies in; null when there is none.
_RTE_free_entry_t* RTE_free_entry_remove(RTE_free_entry_avl& tree, const void* place);
// Searches by the block that `place` lies in; null when there is no such node.
_RTE_free_entry_t* RTE_free_entry_search(const RTE_free_entry_avl& tree, const void* place,
                                         UTL_avl_search_type mode);

inline _RTE_free_entry_t* RTE_free_entry_search_least(const RTE_free_entry_avl& tree) {
    return avl::Outermost(tree.root, avl::Left);
}
inline _RTE_free_entry_t* RTE_free_entry_search_greatest(const RTE_free_entry_avl& tree) {
    return avl::Outermost(tree.root, avl::Right);
}

inline constexpr auto& RTE_free_entry_balance = avl::Balance<_RTE_free_entry_t>;

// Takes a slot of the lowest block, or answers null. The node's own slot is the last to go.
void* rte_get_first_free_entry(RTE_free_entry_avl& tree, const mdb_blk_heap_wa_type& heap,
                               std::uint16_t slotSize, std::uint8_t slotsPerBlock);

}  // namespace unt
