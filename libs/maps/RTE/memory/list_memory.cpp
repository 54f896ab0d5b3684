#include "RTE/memory/list_memory.h"

#include <cstring>
#include <new>

#include "RTE/lists/validation.h"
#include "RTE/records/work_area.h"
#include "UNT/core/math/fixed_point.h"

namespace unt {
namespace {

using Memory_t = _RTE_list_mem_ws_type;
using Closed_t = RTE_clist_entry_type;
using Entry_t = RTE_list_entry_base_type;

static_assert(sizeof(_RTE_free_entry_t) <= sizeof(Closed_t));

// Makes the use of a freed entry show.
constexpr int gcFreedByte = 0xFF;

std::byte* BlockOf(const Memory_t& mem, const void* place) {
    return mem.heap.BlockAt(mem.heap.IndexOf(place));
}

Closed_t* SlotOf(const Memory_t& mem, const void* block, unsigned slot) {
    return reinterpret_cast<Closed_t*>(BlockOf(mem, block) + slot * mem.clist_entry_size);
}

unsigned SlotNumber(const Memory_t& mem, const void* entry) {
    return (static_cast<const std::byte*>(entry) - BlockOf(mem, entry)) / mem.clist_entry_size;
}

// For a block of closed entries and its node; a full one has none.
unsigned UsedSlots(const Memory_t& mem, const _RTE_free_entry_t* node) {
    return node != nullptr ? node->used_mask : (1U << mem.clist_entries_per_block) - 1;
}

void EnterPartlyUsed(Memory_t& mem, void* freeSlot, unsigned usedSlots) {
    auto* const node = new (freeSlot) _RTE_free_entry_t{static_cast<std::uint8_t>(usedSlots)};
    MDB_utl_assert_impl(RTE_free_entry_insert(mem.free_entries, node) == node);
}

void* TakeFreeSlot(Memory_t& mem) {
    return rte_get_first_free_entry(mem.free_entries, mem.heap, mem.clist_entry_size,
                                    mem.clist_entries_per_block);
}

// Answers its first slot.
void* TakeBlock(Memory_t& mem) {
    void* const block = mdb_blk_heap_alloc(mem.heap);
    if (block != nullptr && mem.clist_entries_per_block > 1) {
        EnterPartlyUsed(mem, SlotOf(mem, block, 1), 1 << 0);
    }
    return block;
}

void RepointPaths(const Closed_t* old, Closed_t* moved) {
    if (Entry_t* const parent = moved->parent; parent != nullptr && parent != moved) {
        Entry_t** link = &parent->first_child;
        while (*link != nullptr && *link != old) {
            link = &(*link)->next_sibling;
        }
        if (*link != nullptr) {
            *link = old->next_sibling;
        }
        moved->next_sibling = parent->first_child;
        parent->first_child = moved;
    }
    for (Entry_t* child = moved->first_child; child != nullptr; child = child->next_sibling) {
        child->parent = moved;
    }
}

void RepointTreap(RTE_wa_type& wa, const Closed_t* old, Closed_t* moved) {
    if (Closed_t** const link = LinkToClosedEntry(wa, old)) {
        *link = moved;
    }
    for (Closed_t* const below : {moved->trp_left, moved->trp_right}) {
        if (below != nullptr) {
            below->trp_parent = moved;
        }
    }
}

void Move(RTE_wa_type& wa, const Closed_t* old, void* slot) {
    auto* const moved = new (slot) Closed_t(*old);
    RepointPaths(old, moved);
    RepointTreap(wa, old, moved);
}

}  // namespace

Status_t rte_create_list_mem(Memory_t& mem, void* memory, std::uint64_t size) {
    mem.free_entries.heap = &mem.heap;
    RTE_free_entry_init(mem.free_entries);
    return mdb_create_blk_heap(mem.heap, memory, size,
                               mem.clist_entry_size * mem.clist_entries_per_block);
}

Closed_t* rte_alloc_closed_entry(Memory_t& mem) {
    void* const slot =
        RTE_free_entry_is_empty(mem.free_entries) ? TakeBlock(mem) : TakeFreeSlot(mem);
    return slot != nullptr ? new (slot) Closed_t() : nullptr;
}

void rte_free_clist_entry_without_validation(Memory_t& mem, Closed_t* entry) {
    if (!mem.heap.IsAllocated(entry)) {
        return MDB_utl_assert_impl(false);
    }
    _RTE_free_entry_t* const node = RTE_free_entry_search(mem.free_entries, entry, gcSearchExact);
    const unsigned slot = SlotNumber(mem, entry);
    if (!Bit(UsedSlots(mem, node), slot)) {
        return MDB_utl_assert_impl(false);
    }
    std::memset(static_cast<void*>(entry), gcFreedByte, mem.clist_entry_size);

    const unsigned stillUsed = UsedSlots(mem, node) & ~(1U << slot);
    if (stillUsed == 0) {
        RTE_free_entry_remove(mem.free_entries, entry);
        mdb_blk_heap_free(mem.heap, entry);
    } else if (node == nullptr) {
        EnterPartlyUsed(mem, entry, stillUsed);
    } else {
        node->used_mask = static_cast<std::uint8_t>(stillUsed);
    }
}

Closed_t** LinkToClosedEntry(RTE_wa_type& wa, const Closed_t* entry) {
    if (Closed_t* const above = entry->trp_parent) {
        return above->trp_left == entry ? &above->trp_left : &above->trp_right;
    }
    for (const auto lists : {&RTE_srch_wa_type::clists, &RTE_srch_wa_type::prev_clists}) {
        for (const RTE_srch_wa_type* search : {&wa.fwd, &wa.bwd}) {
            RTE_closed_list_trp* const roots = search->*lists;
            const std::uint32_t index = entry->node_id & search->clist_hash_mask;
            if (roots != nullptr && roots[index].root == entry) {
                return &roots[index].root;
            }
        }
    }
    return nullptr;
}

Status_t rte_clist_defrag_block(RTE_wa_type& wa) {
    Memory_t& mem = wa.list_mem;
    if (wa.stats != nullptr) {
        ++wa.stats->defragmentations;
    }
    _RTE_free_entry_t* const node = RTE_free_entry_search_greatest(mem.free_entries);
    if (node == nullptr) {
        return Status_t::Full;
    }
    RTE_free_entry_remove(mem.free_entries, node);
    for (unsigned used = node->used_mask; used != 0; used &= used - 1) {
        void* const slot = TakeFreeSlot(mem);
        if (slot == nullptr) {
            EnterPartlyUsed(mem, node, used);
            return Status_t::Full;
        }
        Move(wa, SlotOf(mem, node, mdb_bsf(used)), slot);
    }
    mdb_blk_heap_free(mem.heap, node);
    return Status_t::Ok;
}

// One entry at a time, because two of a block may point at each other.
void swap_blocks(RTE_wa_type& wa, void* source, void* destination) {
    Memory_t& mem = wa.list_mem;
    const unsigned used = UsedSlots(mem, RTE_free_entry_remove(mem.free_entries, source));
    for (unsigned slot = 0; slot < mem.clist_entries_per_block; ++slot) {
        if (Bit(used, slot)) {
            Move(wa, SlotOf(mem, source, slot), SlotOf(mem, destination, slot));
        } else {
            rte_free_clist_entry_without_validation(mem, SlotOf(mem, destination, slot));
        }
    }
    AssertListsIfAsked(wa);
}

}  // namespace unt
