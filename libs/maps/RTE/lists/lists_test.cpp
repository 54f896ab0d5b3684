/*
 * Checks the open and closed lists of a search, their pruning and their validation on small trees
 * of made-up nodes. The fixture owns the heap memory, the treap roots and one closed origin; Add()
 * opens an entry, Close() closes it, and Chain() repeats the two to build a path. Most checks go
 * by node numbers, because entries may be released, merged or moved.
 */
#include <gtest/gtest.h>

#include <map>
#include <random>
#include <ranges>
#include <set>
#include <vector>

#include "RTE/lists/closed_list.h"
#include "RTE/lists/open_list.h"
#include "RTE/lists/pruning.h"
#include "RTE/lists/validation.h"
#include "RTE/search/closing.h"

namespace unt {
namespace {

using enum EntryState_t;
using Entry_t = RTE_list_entry_base_type;
using Open_t = RTE_olist_entry_type;

// A forward search without a map. The link to a node has that node's number.
class Lists : public ::testing::Test {
protected:
    Lists() {
        cfg.list_flag_b = true;
        wa.cfg = &cfg;
        // The vector counts 8-byte words, so its 20000 elements are passed as 160000 bytes.
        EXPECT_EQ(Status_t::Ok, rte_create_list_mem(wa.list_mem, memory.data(), memory.size() * 8));
        wa.fwd.clists = roots[0].data();
        wa.bwd.clists = roots[1].data();
        // A mask of 3 picks one of four roots, so it has to change together with the size of
        // `roots`.
        wa.fwd.clist_hash_mask = wa.bwd.clist_hash_mask = 3;
        origin = rte_alloc_closed_entry(wa.list_mem);
        origin->entry_flags.state = Origin;
        rte_clist_add_entry(wa.fwd, origin);
    }

    // Answers the entry that stays. That is an older one if it is as cheap over the same link, and
    // then the new one is already released. A `link` of 0 stands for the node's own number.
    Open_t* Add(Entry_t* parent, std::uint32_t node, std::uint32_t cost, std::uint32_t link = 0) {
        Open_t* const entry = rte_alloc_olist_entry(wa, wa.fwd);
        entry->node_id = node;
        entry->link_word.link_id = link != 0 ? link : node;
        entry->cost = cost;
        entry->parent = parent;
        return RTE_olist_add_entry(wa, wa.fwd, entry);
    }

    Entry_t* Close(Open_t* entry, EntryState_t state = Closed) {
        // Taken first, because the open entry may be gone after closing.
        const RTE_seg_id_type key = entry->Key();
        EXPECT_EQ(Status_t::Ok, rte_clist_close_root(wa, wa.fwd, *entry, state));
        return RTE_clist_find_seg(wa, wa.fwd, key);
    }

    // Of the nodes `first` to `last`, with an anchor at every tenth.
    Entry_t* Chain(Entry_t* from, std::uint32_t first, std::uint32_t last) {
        for (std::uint32_t node = first; node <= last; ++node) {
            from = Close(Add(from, node, from->cost + 1), node % 10 == 0 ? Anchor : Closed);
        }
        return from;
    }

    std::set<std::uint32_t> ClosedBelow(std::uint32_t limit) {
        std::set<std::uint32_t> nodes;
        for (std::uint32_t node = 1; node < limit; ++node) {
            if (rte_clist_find_first_node(wa, wa.fwd, node) != nullptr) {
                nodes.insert(node);
            }
        }
        return nodes;
    }

    MDB_rte_cfg_type cfg;
    RTE_wa_type wa;
    std::vector<std::uint64_t> memory = std::vector<std::uint64_t>(20000);
    std::array<std::array<RTE_closed_list_trp, 4>, 2> roots;
    RTE_clist_entry_type* origin = nullptr;
};

TEST_F(Lists, TheOpenListGivesTheCheapestAndKeepsOneEntryALink) {
    std::mt19937 random(1);
    // Two parents give entries for one node different keys over the same link, so rivals can't be
    // found by the key alone.
    const std::array parents{Chain(origin, 1001, 1001), Chain(origin, 1002, 1002)};
    std::map<std::uint32_t, std::uint32_t> model;
    for (int i = 0; i < 2000; ++i) {
        const std::uint32_t node = 1 + random() % 300, cost = random() % 500;
        // try_emplace() keeps a cost that is already there, so `least` is the lowest since the
        // node was last released.
        auto& least = model.try_emplace(node, cost).first->second;
        least = std::min(least, cost);
        ASSERT_EQ(least, Add(parents[random() % 2], node, cost)->cost);
        if (i % 3 == 0) {
            Open_t* const root = wa.fwd.open_list.root;
            ASSERT_EQ(std::ranges::min(model | std::views::values), root->cost);
            model.erase(root->node_id);
            rte_release_olist_entry(wa, wa.fwd, root);
        }
    }
    // Entries are counted from their allocation, so a loser that was not released would show here.
    EXPECT_EQ(std::ssize(model), wa.fwd.open_count);
    EXPECT_TRUE(rte_validate_clists(wa));
}

TEST_F(Lists, AStateWhoseKeyIsAllZeroIsFound) {
    Open_t* const entry = Add(origin, 5, 1);
    // Add() reads 0 as the node's number, so the link is set afterwards. The entry is alone in its
    // treap, so the changed key can't spoil the order.
    entry->link_word.link_id = 0;
    Entry_t* const closed = Close(entry);
    EXPECT_EQ(closed, rte_clist_find_first_node(wa, wa.fwd, 5));
    EXPECT_EQ(nullptr, rte_clist_find_first_node(wa, wa.fwd, 1));

    Entry_t* const other = Close(Add(origin, 5, 2, 9));
    EXPECT_EQ(other, rte_clist_find_next_node(wa, wa.fwd, 5, AsClosed(closed)));
    EXPECT_EQ(nullptr, rte_clist_find_next_node(wa, wa.fwd, 5, AsClosed(other)));
}

// The old way costs 50 and the new one 30, so the descendant drops by 20, from 60 to 40. The entry
// at 45 was reached over the new way and must stay as it is.
TEST_F(Lists, ACheaperWayToAClosedStateLowersOnlyWhatCameOfTheOldOne) {
    Entry_t* const old = Close(Add(origin, 1, 50));
    Open_t* const descendant = Add(Chain(old, 2, 3), 4, 60);
    Open_t* const cheaper = Add(origin, 1, 30);
    Open_t* const own = Add(cheaper, 5, 45);

    const Entry_t* const closed = Close(cheaper);
    EXPECT_EQ(std::tuple(30U, 40U, 45U), std::tuple(closed->cost, descendant->cost, own->cost));
    EXPECT_EQ(closed, own->parent);
    EXPECT_EQ(2U, rte_count_list_entry_children(*closed));
    // At 60 it stood behind the 45, so lowering its cost must also raise it in the open treap.
    EXPECT_EQ(descendant, wa.fwd.open_list.root);

    // At 31 against 30 this way loses and its child goes with it, which leaves the two earlier
    // open entries.
    Open_t* const dearer = Add(origin, 1, 31);
    Add(dearer, 6, 32);
    EXPECT_EQ(closed, Close(dearer));
    EXPECT_EQ(2, wa.fwd.open_count);
}

// The chains make nine entries, and a call without `all` takes one. With `all`, 5, 4 and 3 go up
// to the fork at 2, and 12 and 11 up to the anchor at 10.
TEST_F(Lists, DeadEndsGoUpToTheNextBranchOrAnchor) {
    Entry_t* const fork = Chain(origin, 1, 2);
    Chain(fork, 3, 5);
    Chain(fork, 9, 12);
    EXPECT_TRUE(rte_clist_prune_deadends(wa, wa.fwd, false));
    EXPECT_EQ(8U, ClosedBelow(20).size());
    EXPECT_TRUE(rte_clist_prune_deadends(wa, wa.fwd, true));
    EXPECT_EQ((std::set{1U, 2U, 9U, 10U}), ClosedBelow(20));
    EXPECT_FALSE(rte_clist_prune_deadends(wa, wa.fwd, true));
}

// The 31 nearest ancestors of node 56 are 25 to 55. Behind them only the anchors 10 and 20 stay,
// each with its parent, until anchors may go too.
TEST_F(Lists, PruningTheFrontierKeepsTheNearestAncestorsAndFirstTheAnchors) {
    Add(Chain(origin, 1, 55), 56, 56);
    EXPECT_TRUE(rte_clist_prune_frontier(wa, wa.fwd, PruningMode_t::KeepAnchors));
    EXPECT_EQ((std::set{9U, 10U, 19U, 20U, 25U}), ClosedBelow(26));
    EXPECT_FALSE(rte_clist_prune_frontier(wa, wa.fwd, PruningMode_t::KeepAnchors));
    EXPECT_TRUE(rte_clist_prune_frontier(wa, wa.fwd, PruningMode_t::DropAnchors));
    EXPECT_EQ(31U, ClosedBelow(60).size());
    EXPECT_TRUE(wa.fwd.frontier_pruned);
    EXPECT_EQ(nullptr, rte_clist_find_first_node(wa, wa.fwd, 25)->parent);
}

TEST_F(Lists, StayRightWhenTheBlocksOfTheirEntriesMove) {
    Entry_t* const fork = Chain(origin, 1, 4);
    Add(Chain(fork, 5, 11), 30, 99);
    Add(Chain(fork, 12, 20), 31, 99);
    const std::set<std::uint32_t> all = ClosedBelow(25);
    for (const std::uint32_t node : all) {
        // Looked up anew for each node, since a move makes older pointers to the entry stale.
        void* const from = rte_clist_find_first_node(wa, wa.fwd, node);
        swap_blocks(wa, from, mdb_blk_heap_alloc(wa.list_mem.heap));
        mdb_blk_heap_free(wa.list_mem.heap, from);
    }
    EXPECT_EQ(all, ClosedBelow(25));
    EXPECT_TRUE(rte_validate_clists(wa));
}

TEST_F(Lists, ValidationSeesAnEntryThatGotAnotherParentInItsTreap) {
    Entry_t* const first = Chain(origin, 1, 1);
    Entry_t* const entry = Chain(first, 4, 4);
    // Gives the first entry for node 4 a neighbour. When its parent changes from 1 to 3, its key
    // passes this one's, but its place in the treap stays.
    Chain(Chain(origin, 2, 2), 4, 4);
    Entry_t* const other = Chain(origin, 3, 3);
    DetachFromParent(wa, *entry);
    entry->parent = other;
    AttachToParent(wa, *entry);
    EXPECT_FALSE(rte_validate_clists(wa));
}

}  // namespace
}  // namespace unt
