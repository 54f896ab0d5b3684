#include "RTE/transit/search/lists.h"

#include <algorithm>
#include <new>
#include <tuple>

namespace unt {
namespace {

using Entry_t = _rte_multi_entry_type;
using Workspace_t = _rte_multimodal_ws_type;

Entry_t* IfAtNode(Entry_t* entry, std::uint32_t nodeKey) {
    return entry != nullptr && entry->node_key == nodeKey ? entry : nullptr;
}

bool IsBetter(const Entry_t& a, const Entry_t& b) {
    return std::tie(a.cost, a.elapsed) < std::tie(b.cost, b.elapsed);
}

void Release(Workspace_t& ws, Entry_t* entry) {
    if (entry->parent != nullptr) {
        entry->parent->ForgetChild();
    }
    mdb_blk_heap_free(ws.heap, entry);
}

bool IsDeadEnd(const Workspace_t& ws, const Entry_t& entry) {
    return entry.closed && entry.child_count == 0 && entry.parent != nullptr &&
           std::ranges::find(ws.best_meeting, &entry) == ws.best_meeting.end();
}

// Both sides may have an entry with the same key, so the list is the one that holds this very
// entry.
void Prune(Workspace_t& ws, Entry_t* entry) {
    const Entry_t::Key_t key = entry->Key();
    for (MultimodalSide_t& side : ws.sides) {
        if (RTE_multi_closed_list_search(side.closed_list, key, gcSearchExact) == entry) {
            RTE_multi_closed_list_remove(side.closed_list, key);
        }
    }
    Release(ws, entry);
}

}  // namespace

// A seed whose other fields are 0 has just this key.
Entry_t* rte_multimodal_clist_find_first_node(const RTE_multi_closed_list_avl& list,
                                              std::uint32_t nodeKey) {
    return IfAtNode(
        RTE_multi_closed_list_search(list, {.node_key = nodeKey}, gcSearchExact | gcSearchAbove),
        nodeKey);
}

Entry_t* rte_multimodal_clist_find_next_node(const RTE_multi_closed_list_avl& list,
                                             std::uint32_t nodeKey, const Entry_t* previous) {
    return previous == nullptr
               ? rte_multimodal_clist_find_first_node(list, nodeKey)
               : IfAtNode(RTE_multi_closed_list_search(list, previous->Key(), gcSearchAbove),
                          nodeKey);
}

Entry_t* AllocateEntry(Workspace_t& ws) {
    void* block = mdb_blk_heap_alloc(ws.heap);
    if (block == nullptr && rte_multi_prune_dead_end(ws) == Status_t::Ok) {
        block = mdb_blk_heap_alloc(ws.heap);
    }
    if (block == nullptr) {
        return nullptr;
    }
    Entry_t* const entry = new (block) Entry_t();
    entry->key_has_parent = ws.CurrentSide().open_list.compare_parent;
    return entry;
}

bool rte_multimodal_insert_open_entry(Workspace_t& ws, Entry_t* entry) {
    MultimodalSide_t& side = ws.CurrentSide();
    Entry_t* rival = RTE_multi_closed_list_search(side.closed_list, entry->Key(), gcSearchExact);
    if (rival == nullptr) {
        rival = RTE_multi_open_list_insert(side.open_list, entry);
    }
    if (rival != entry) {
        if (rival->closed || !IsBetter(*entry, *rival)) {
            mdb_blk_heap_free(ws.heap, entry);
            return false;
        }
        RTE_multi_open_list_remove(side.open_list, rival);
        RTE_multi_open_list_insert(side.open_list, entry);
        Release(ws, rival);
    }
    if (entry->parent != nullptr) {
        entry->parent->CountChild();
    }
    return true;
}

// A dead end that is freed stays among its parent's children. That keeps the parent, so that the
// search does not come here by the same way again.
void CloseEntry(Workspace_t& ws, Entry_t* entry) {
    constexpr std::uint64_t cShortShare = 16;

    MultimodalSide_t& side = ws.CurrentSide();
    RTE_multi_open_list_remove(side.open_list, entry);
    if (entry->child_count == 0 && ws.heap.free_count < ws.heap.block_count / cShortShare) {
        mdb_blk_heap_free(ws.heap, entry);
        return;
    }
    entry->closed = 1;
    RTE_multi_closed_list_insert(side.closed_list, entry);
}

void DropOpenEntry(Workspace_t& ws, MultimodalSide_t& side, Entry_t* entry) {
    RTE_multi_open_list_remove(side.open_list, entry);
    Release(ws, entry);
}

// Each call goes on where the last one ended, or a search that is short of memory would look
// through most of it for every new entry.
Status_t rte_multi_prune_dead_end(Workspace_t& ws) {
    const mdb_blk_heap_wa_type& heap = ws.heap;
    for (std::uint64_t tried = 0; tried < heap.first_unused; ++tried) {
        ws.last_pruned = (ws.last_pruned + 1) % heap.first_unused;
        void* const block = heap.BlockAt(ws.last_pruned);
        if (heap.IsAllocated(block) && IsDeadEnd(ws, *static_cast<Entry_t*>(block))) {
            Prune(ws, static_cast<Entry_t*>(block));
            return Status_t::Ok;
        }
    }
    return Status_t::Full;
}

}  // namespace unt
