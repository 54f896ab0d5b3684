/*
 * Brings newly found states into the open treap of a direction and takes them out again. An entry
 * is allocated and counted first, then either added at once or held back in `pending_jumps` until
 * that array is full or its jumps are asked for. Adding settles which of two rivals stays, and
 * every loser leaves through rte_release_olist_entry(), which keeps the parent's children and the
 * count right.
 */
#include "RTE/lists/open_list.h"

#include <algorithm>
#include <new>
#include <span>

#include "RTE/lists/closed_list.h"
#include "RTE/lists/pruning.h"
#include "RTE/search/progress.h"

namespace unt {
namespace {

using Open_t = RTE_olist_entry_type;

// Where the entries came onto the link makes no difference to what can follow.
bool AreRivals(const Open_t& a, const Open_t& b) {
    // The key also depends on the way to the link, so entries with a link are compared without it.
    // Those without one must agree in the whole key.
    return a.link_word.link_id == b.link_word.link_id &&
           a.stage_byte.shape_stage == b.stage_byte.shape_stage &&
           ((a.HasLink() && a.link_attrs.direction == b.link_attrs.direction) ||
            a.Key() == b.Key());
}

// One with the same key goes first, because the two can't both be in the list.
Open_t* FindRival(const RTE_open_list_trp& list, const Open_t& entry) {
    Open_t* rival = nullptr;
    // Zeros in the other fields start the walk at the node's least key, and it ends at the first
    // entry of another node.
    for (Open_t* other =
             RTE_open_list_search(list, {entry.node_id, 0, 0, 0}, gcSearchExact | gcSearchAbove);
         other != nullptr && other->node_id == entry.node_id; other = OpenTreap_t::Next(other)) {
        if (AreRivals(entry, *other) && (rival == nullptr || other->Key() == entry.Key())) {
            rival = other;
        }
    }
    return rival;
}

long TraceOpen(const RTE_wa_type& wa, TraceEvent_t event, const auto& data) {
    return Trace(wa.trace, &RTE_trace_hook_type::open_entries, event, data);
}

}  // namespace

Open_t* rte_alloc_olist_entry(RTE_wa_type& wa, RTE_srch_wa_type& search) {
    void* const block = AllocateBlockByPruning(wa, search, PruningMode_t::DropAnchors);
    if (block == nullptr) {
        return nullptr;
    }
    // Counted before it is in any list, so an entry that is given up early must also go through
    // rte_release_olist_entry().
    ++search.open_count;
    if (wa.stats != nullptr) {
        wa.stats->peak_open_entries = std::max<std::uint32_t>(
            wa.stats->peak_open_entries, wa.fwd.open_count + wa.bwd.open_count);
    }
    return new (block) Open_t();
}

void rte_release_olist_entry(RTE_wa_type& wa, RTE_srch_wa_type& search, Open_t* entry) {
    // Remove() would take an entry that is not in the treap for the root, and put null there,
    // which loses the whole list.
    if (IsInOpenList(search, *entry)) {
        RTE_open_list_remove(search.open_list, entry);
    }
    DetachFromParent(wa, *entry);
    --search.open_count;
    mdb_blk_heap_free(wa.list_mem.heap, entry);
}

Open_t* RTE_olist_add_entry(RTE_wa_type& wa, RTE_srch_wa_type& search, Open_t* entry) {
    // At equal cost the older one stays: against a rival at 40 a new 40 is released, but a new 39
    // replaces it.
    if (Open_t* const rival = FindRival(search.open_list, *entry)) {
        // The one that is being expanded can't make way.
        if (rival->cost <= entry->cost || rival == entry->parent || rival->first_child != nullptr) {
            TraceOpen(wa, TraceEvent_t::LostToOpenEntry, std::uint32_t{0});
            TraceOpen(wa, TraceEvent_t::OpenEntry, *rival);
            rte_release_olist_entry(wa, search, entry);
            return rival;
        }
        // It has to go before the insertion, which would otherwise answer a rival with the same
        // key instead of adding the entry.
        rte_release_olist_entry(wa, search, rival);
    }
    // An entry that was held back is already among its parent's children, and must not get there
    // twice.
    UnlinkFromParent(*entry);
    AttachToParent(wa, *entry);
    MDB_utl_assert_impl(RTE_open_list_insert(search.open_list, entry) == entry);
    TraceOpen(wa, TraceEvent_t::OpenEntry, *entry);
    return entry;
}

Status_t HoldBackJump(RTE_wa_type& wa, RTE_srch_wa_type& search, Open_t* entry) {
    if (search.pending_jumps == nullptr || search.pending_jump_count >= wa.cfg->jump_capacity) {
        rte_release_olist_entry(wa, search, entry);
        return Status_t::Failure;
    }
    // Attached while it waits, so that its parent has a child and is not pruned as a dead end.
    AttachToParent(wa, *entry);
    search.pending_jumps[search.pending_jump_count++] = entry;
    return search.pending_jump_count == wa.cfg->jump_capacity
               ? rte_add_bmap_jumps_to_open_list(wa, search)
               : Status_t::Ok;
}

Status_t rte_add_bmap_jumps_to_open_list(RTE_wa_type& wa, RTE_srch_wa_type& search) {
    search.jumps_added = true;
    // The span keeps the old count while the field is already 0.
    const std::span jumps(search.pending_jumps, std::exchange(search.pending_jump_count, 0));
    for (Open_t*& slot : jumps) {
        Open_t* const entry = std::exchange(slot, nullptr);
        // The entry may be released here, so its slot was cleared before, and progress hears only
        // of entries that stayed.
        if (RTE_olist_add_entry(wa, search, entry) == entry) {
            UNT_TRY(rte_update_progress_with_olist_entry(wa, progress_phase::gcEntryOpened, *entry,
                                                         wa.DirectionOf(search)));
        }
    }
    return Status_t::Ok;
}

void release_olist_entries(RTE_wa_type& wa, RTE_srch_wa_type& search) {
    const auto release = [&](Open_t* entry) { rte_release_olist_entry(wa, search, entry); };
    for (Open_t*& slot :
         std::span(search.pending_jumps, std::exchange(search.pending_jump_count, 0))) {
        release(std::exchange(slot, nullptr));
    }
    // Drain() has cut each entry from the treap before it calls `release`, which therefore skips
    // the removal.
    OpenTreap_t::Drain(search.open_list.root, release);
}

}  // namespace unt
