#pragma once

#include <cstdint>

#include "RTE/memory/block_heap.h"
#include "RTE/memory/free_entries.h"
#include "RTE/records/entries.h"

// Where the entries of a search live. An open entry takes a whole block of the heap, and closed
// ones share theirs. A block goes back to the heap with its last entry.
namespace unt {

struct _RTE_list_mem_ws_type {
    mdb_blk_heap_wa_type heap;
    RTE_free_entry_avl free_entries;  // the blocks with room for another closed entry
    std::uint8_t olist_entry_size = sizeof(RTE_olist_entry_type);
    std::uint8_t clist_entry_size = sizeof(RTE_clist_entry_type);
    std::uint8_t clist_entries_per_block = 2;  // 1 to 8; a block must also hold an open entry
};

// Makes the heap, with blocks as large as the closed entries that share one. The memory must be
// aligned for entries. Answers as mdb_create_blk_heap(). Afterwards `mem` must stay where it is.
Status_t rte_create_list_mem(_RTE_list_mem_ws_type& mem, void* memory, std::uint64_t size);

// A cleared entry, or null when the memory is used up.
RTE_clist_entry_type* rte_alloc_closed_entry(_RTE_list_mem_ws_type& mem);

// Nothing must point at the entry any more. A second free asserts, and changes nothing.
void rte_free_clist_entry_without_validation(_RTE_list_mem_ws_type& mem,
                                             RTE_clist_entry_type* entry);

// The pointer by which one of the search's treaps holds the entry; null when none does.
RTE_clist_entry_type** LinkToClosedEntry(RTE_wa_type& wa, const RTE_clist_entry_type* entry);

// rte_clist_defrag_block() and swap_blocks() move closed entries. They mend the tree of paths,
// where a moved entry becomes its parent's first child, and the closed lists of both directions,
// also the earlier ones. Any other pointer to a closed entry is stale afterwards.

// Frees the highest block that is partly used, by moving its entries into the lowest ones. Full
// when that can't be done.
Status_t rte_clist_defrag_block(RTE_wa_type& wa);

// Moves the entries of a block into a newly allocated one. The source stays allocated, and is the
// caller's to use or to free.
void swap_blocks(RTE_wa_type& wa, void* source, void* destination);

}  // namespace unt
