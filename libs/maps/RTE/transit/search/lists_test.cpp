/*
 * Drives the open and closed lists of a transit search with hand-made entries. The fixture owns a
 * workspace and the blocks of its heap, and its helpers make an entry, open it on the current side
 * and close it, in that order. One test compares the lists with plain maps over thousands of
 * random entries. The others build small trees of entries and check which way to a place survives,
 * which closed entries can be pruned, and what happens when no block is free.
 */
#include "RTE/transit/search/lists.h"

#include <gtest/gtest.h>

#include <map>
#include <memory>
#include <random>
#include <ranges>
#include <vector>

namespace unt::testing {
namespace {

using Entry_t = _rte_multi_entry_type;

// A search without maps. Its entries are made by hand.
class TransitLists : public ::testing::Test {
protected:
    TransitLists() { MakeHeap(2000); }

    // Replaces the memory, so entries made earlier are gone and lists that held them must be
    // reset. It is a void function of its own because a fatal GoogleTest assertion leaves by a
    // plain return, which a constructor does not allow.
    void MakeHeap(std::size_t blocks) {
        memory.assign(blocks, {});
        ASSERT_EQ(Status_t::Ok, mdb_create_blk_heap(ws.heap, memory.data(),
                                                    blocks * sizeof(Entry_t), sizeof(Entry_t)));
    }

    // The entry is in no list yet and its parent does not count it; both come with the insertion.
    Entry_t* New(Entry_t* parent, std::uint32_t node, std::uint32_t via, std::uint16_t cost = 0) {
        Entry_t* const entry = AllocateEntry(ws);
        if (entry != nullptr) {
            entry->parent = parent;
            entry->node_key = node;
            entry->via_key = via;
            entry->cost = cost;
        }
        return entry;
    }
    // Null when it was refused.
    Entry_t* Open(Entry_t* parent, std::uint32_t node, std::uint32_t via, std::uint16_t cost = 0) {
        Entry_t* const entry = New(parent, node, via, cost);
        return rte_multimodal_insert_open_entry(ws, entry) ? entry : nullptr;
    }
    // Hands the pointer back so that calls can be nested. If memory was short, a childless entry
    // is freed by then and only its address is still of use.
    Entry_t* Close(Entry_t* entry) {
        CloseEntry(ws, entry);
        return entry;
    }

    std::unique_ptr<_rte_multimodal_ws_type> owner = std::make_unique<_rte_multimodal_ws_type>();
    // Bound to what `owner` points to, so it has to be declared after it.
    _rte_multimodal_ws_type& ws = *owner;
    std::vector<Entry_t> memory;
};

TEST_F(TransitLists, AgreeWithPlainMapsOfTheirKeys) {
    // Entries can tie on this pair, so the test compares the pairs and not the entries.
    const auto urgency = [](const Entry_t& entry) {
        return std::pair(entry.cost + entry.heuristic, entry.cost);
    };
    std::mt19937 random(1);
    // AllocateEntry copies this flag into each entry. With false, entries with the same node, link
    // and kind are rivals whatever their parents are.
    for (const bool compareParent : {true, false}) {
        // Twice as many blocks as entries made, so CloseEntry never finds memory short, and the
        // parents that the copies point to stay allocated.
        MakeHeap(20000);
        // The roots of the round before point into memory that has just been replaced.
        ws.sides = {};
        ws.sides[0].open_list.compare_parent = compareParent;
        std::vector<Entry_t*> parents{nullptr};
        std::map<Entry_t::Key_t, Entry_t> open, closed;
        for (int i = 0; i < 10000; ++i) {
            Entry_t* const entry =
                New(parents[random() % parents.size()], random() % 50, random() % 3, random() % 40);
            entry->SetKind(static_cast<TransitPlace_t>(random() % 4));
            entry->elapsed = random() % 3;
            entry->heuristic = random() % 40;
            // A refused entry is freed by the insertion, and closing one puts the balance where
            // the heuristic was, so the maps hold copies.
            const Entry_t made = *entry;
            const auto rival = open.find(made.Key());
            const bool isWanted =
                !closed.contains(made.Key()) &&
                (rival == open.end() || std::pair(made.cost, made.elapsed) <
                                            std::pair(rival->second.cost, rival->second.elapsed));
            ASSERT_EQ(isWanted, rte_multimodal_insert_open_entry(ws, entry));
            if (isWanted) {
                open.insert_or_assign(made.Key(), made);
            }
            if (Entry_t* const root = ws.sides[0].open_list.root; root != nullptr && i % 3 == 0) {
                ASSERT_EQ(
                    std::ranges::min(open | std::views::values | std::views::transform(urgency)),
                    urgency(*root));
                closed.insert(open.extract(root->Key()));
                CloseEntry(ws, root);
                parents.push_back(root);
            }
        }

        std::vector<Entry_t::Key_t> openKeys, closedKeys;
        RTE_multi_open_list_iter inOpen;
        RTE_multi_open_list_start_iter_least(inOpen, ws.sides[0].open_list);
        for (; const Entry_t* const entry = RTE_multi_open_list_get_iter(inOpen);
             RTE_multi_open_list_incr_iter(inOpen)) {
            openKeys.push_back(entry->Key());
        }
        EXPECT_TRUE(std::ranges::equal(open | std::views::keys, openKeys));
        RTE_multi_closed_list_iter inClosed;
        // The empty key is the least there can be. A seed at node 0 may have exactly this key,
        // hence the exact match as well.
        RTE_multi_closed_list_start_iter(inClosed, ws.sides[0].closed_list, {},
                                         gcSearchExact | gcSearchAbove);
        for (; const Entry_t* const entry = RTE_multi_closed_list_get_iter(inClosed);
             RTE_multi_closed_list_incr_iter(inClosed)) {
            closedKeys.push_back(entry->Key());
        }
        EXPECT_TRUE(std::ranges::equal(closed | std::views::keys, closedKeys));

        auto expected = closed.begin();
        // The node comes first in the key, so going through the nodes upwards must give the same
        // order as the whole map.
        for (std::uint32_t node = 0; node < 50; ++node) {
            const Entry_t* entry = nullptr;
            while ((entry = rte_multimodal_clist_find_next_node(ws.sides[0].closed_list, node,
                                                                entry)) != nullptr) {
                ASSERT_NE(closed.end(), expected);
                ASSERT_EQ((expected++)->first, entry->Key());
            }
        }
        EXPECT_EQ(closed.end(), expected);
    }
}

TEST_F(TransitLists, KeepTheBetterOfTwoWaysToAPlace) {
    Entry_t* const seed = Close(Open(nullptr, 1, 0));
    Entry_t* const first = Open(seed, 2, 7, 50);
    EXPECT_EQ(nullptr, Open(seed, 2, 7, 50));
    EXPECT_EQ(nullptr, Open(seed, 2, 7, 51));
    Entry_t* const better = Open(seed, 2, 7, 49);
    EXPECT_NE(nullptr, better);
    EXPECT_FALSE(ws.heap.IsAllocated(first));
    // The first entry was counted, then forgotten when it was replaced, and the better one
    // counted: 1 - 1 + 1.
    EXPECT_EQ(1U, seed->child_count);
    Close(better);
    // A closed key is not opened again, however low the cost.
    EXPECT_EQ(nullptr, Open(seed, 2, 7, 1));
    EXPECT_NE(nullptr, Open(better, 2, 7, 60));  // by way of another node
}

TEST_F(TransitLists, PruneDeadEndsAlone) {
    Entry_t* const seed = Close(Open(nullptr, 1, 0));
    Entry_t* const parent = Close(Open(seed, 2, 1));
    Entry_t* const deadEnd = Close(Open(parent, 3, 1));
    Entry_t* const meeting = Close(Open(seed, 4, 1));
    Entry_t* const open = Open(seed, 5, 1);
    // The meeting is closed and childless, so only being named here keeps it from being pruned.
    ws.best_meeting = {open, meeting};

    // The other side's entry with the same key stays in its list.
    ws.current_side = gcWalkingSide;
    // At node 2, like the parent of the dead end, so that the twin gets the same key. The child at
    // node 6 keeps the twin itself from being a dead end.
    Entry_t* const otherSeed = Close(Open(nullptr, 2, 9));
    Entry_t* const twin = Close(Open(otherSeed, 3, 1));
    Open(twin, 6, 1);
    ASSERT_EQ(deadEnd->Key(), twin->Key());

    // The order matters: the parent becomes a dead end only when its one child has been pruned.
    for (Entry_t* const pruned : {deadEnd, parent}) {
        EXPECT_TRUE(ws.heap.IsAllocated(pruned));
        EXPECT_EQ(Status_t::Ok, rte_multi_prune_dead_end(ws));
        EXPECT_FALSE(ws.heap.IsAllocated(pruned));
    }
    EXPECT_EQ(Status_t::Full, rte_multi_prune_dead_end(ws));
    EXPECT_EQ(twin, rte_multimodal_clist_find_first_node(ws.sides[1].closed_list, 3));
    EXPECT_EQ(nullptr, rte_multimodal_clist_find_first_node(ws.sides[0].closed_list, 3));
}

TEST_F(TransitLists, AParentOfManyIsNeverPruned) {
    Entry_t* const parent = Close(Open(Close(Open(nullptr, 1, 0)), 2, 0));
    std::vector<Entry_t*> children;
    // Nodes 10 to 40 are 31 children, just where the count sticks. With 30 it would fall back to
    // 0, and the parent could be pruned.
    for (std::uint32_t node = 10; node < 41; ++node) {
        children.push_back(Close(Open(parent, node, 0)));
    }
    for (std::size_t i = 0; i < children.size(); ++i) {
        EXPECT_EQ(Status_t::Ok, rte_multi_prune_dead_end(ws));
    }
    EXPECT_EQ(Status_t::Full, rte_multi_prune_dead_end(ws));
    EXPECT_TRUE(ws.heap.IsAllocated(parent));
}

TEST_F(TransitLists, MakeRoomWhenMemoryIsShort) {
    // A sixteenth of 33 is 2 in whole numbers, so CloseEntry frees a childless entry once fewer
    // than 2 blocks are free.
    MakeHeap(33);
    Entry_t* const seed = Close(Open(nullptr, 1, 0));
    Entry_t* const deadEnd = Close(Open(seed, 2, 0));
    Entry_t* last = seed;
    for (std::uint32_t node = 3; ws.heap.free_count > 0; ++node) {
        last = Open(seed, node, 0);
    }
    // The only closed entry without children is pruned and its block used again, so the new entry
    // has the old address. From here on `deadEnd` is the entry at node 100.
    EXPECT_EQ(deadEnd, Open(seed, 100, 0));
    EXPECT_EQ(nullptr, AllocateEntry(ws));

    Close(last);
    EXPECT_FALSE(ws.heap.IsAllocated(last));
    // Takes the block that `last` gave up. Having a child, the entry at node 100 is then kept when
    // it is closed, though no block is free.
    Open(deadEnd, 101, 0);
    Close(deadEnd);
    EXPECT_EQ(deadEnd, rte_multimodal_clist_find_first_node(ws.sides[0].closed_list, 100));
}

}  // namespace
}  // namespace unt::testing
