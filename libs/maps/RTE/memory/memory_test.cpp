#include <gtest/gtest.h>

#include <map>
#include <random>
#include <set>
#include <vector>

#include "RTE/records/work_area.h"

namespace unt {
namespace {

using Closed_t = RTE_clist_entry_type;

TEST(BlockHeap, HandsOutBlocksUpwardsAndTheLastFreedFirst) {
    std::vector<std::byte> memory(1440000, std::byte{7});
    mdb_blk_heap_wa_type heap;
    EXPECT_EQ(Status_t::Full, mdb_create_blk_heap(heap, memory.data(), 287, 144));
    EXPECT_EQ(Status_t::Failure, mdb_create_blk_heap(heap, nullptr, 288, 144));
    ASSERT_EQ(Status_t::Ok, mdb_create_blk_heap(heap, memory.data(), memory.size(), 144));
    EXPECT_EQ(9991 * 144, std::count(memory.begin(), memory.end(), std::byte{7}));
    const auto block = [&](int index) -> void* { return &memory[index * 144]; };
    for (int i = 9; i < 10000; ++i) {
        ASSERT_EQ(block(i), mdb_blk_heap_alloc(heap));
    }
    EXPECT_EQ(nullptr, mdb_blk_heap_alloc(heap));

    for (const int index : {20, 9999, 30, 9998}) {
        mdb_blk_heap_free(heap, block(index));
    }
    EXPECT_EQ(Status_t::Failure, mdb_resize_heap(heap, memory.size() + 1));
    EXPECT_EQ(Status_t::Full, mdb_resize_heap(heap, 9997 * 144));
    EXPECT_EQ(Status_t::Ok, mdb_resize_heap(heap, 9998 * 144));
    EXPECT_EQ(block(30), mdb_blk_heap_alloc(heap));
    EXPECT_EQ(block(20), mdb_blk_heap_alloc(heap));
    EXPECT_EQ(nullptr, mdb_blk_heap_alloc(heap));
}

struct Node_t {
    Node_t *left, *right;
    std::int8_t balance;
};

int CheckedHeight(const Node_t* node) {
    if (node == nullptr) {
        return 0;
    }
    const int left = CheckedHeight(node->left), right = CheckedHeight(node->right);
    EXPECT_TRUE(node->balance == right - left && std::abs(right - left) <= 1);
    return std::max(left, right) + 1;
}

TEST(AvlTree, StaysBalancedAndAgreesWithASet) {
    Node_t nodes[100];
    Node_t* root = nullptr;
    std::set<Node_t*> model;
    const auto self = [](Node_t* node) { return node; };
    std::mt19937 random(1);
    for (int i = 0; i < 5000 && !HasFailure(); ++i) {
        Node_t* const node = &nodes[random() % std::size(nodes)];
        if (random() % 2 == 0) {
            model.insert(node);
            EXPECT_EQ(node, avl::Insert(root, node, self));
        } else {
            EXPECT_EQ(model.erase(node) ? node : nullptr, avl::Remove(root, node, self));
        }
        CheckedHeight(root);
        const auto above = model.upper_bound(node), notBelow = model.lower_bound(node);
        EXPECT_EQ(above == model.end() ? nullptr : *above,
                  avl::Search(root, node, gcSearchAbove, self));
        EXPECT_EQ(notBelow == model.begin() ? nullptr : *std::prev(notBelow),
                  avl::Search(root, node, gcSearchBelow | gcSearchAbove, self));
    }
}

// Entries are numbered by `cost`. Each hangs in the tree of paths, and in one of eight search
// trees.
class ListMemory : public ::testing::Test {
protected:
    ListMemory() {
        wa.fwd.clists = &lists[0];
        wa.bwd.clists = &lists[2];
        wa.fwd.prev_clists = &lists[4];
        wa.bwd.prev_clists = &lists[6];
        wa.fwd.clist_hash_mask = wa.bwd.clist_hash_mask = 1;
    }

    void Add() {
        Closed_t* const entry = rte_alloc_closed_entry(wa.list_mem);
        if (entry == nullptr) {
            return;
        }
        entry->cost = ++made;
        entry->node_id = random();
        if (Closed_t* const parent = AnyEntry()) {
            entry->parent = parent;
            entry->next_sibling = std::exchange(parent->first_child, entry);
        }
        Closed_t** link = &lists[entry->node_id % 8].root;
        for (; *link != nullptr; link = random() % 2 ? &(*link)->trp_left : &(*link)->trp_right) {
            entry->trp_parent = *link;
        }
        *link = entry;
        parents[made] = entry->parent ? entry->parent->cost : 0;
    }

    void FreeIfLeaf(Closed_t* entry) {
        if (!entry || entry->first_child || entry->trp_left || entry->trp_right) {
            return;
        }
        for (auto* link = entry->parent ? &entry->parent->first_child : nullptr; link && *link;) {
            *link == entry ? void(*link = entry->next_sibling)
                           : void(link = &(*link)->next_sibling);
        }
        Closed_t* const above = entry->trp_parent;
        (!above                     ? lists[entry->node_id % 8].root
         : above->trp_left == entry ? above->trp_left
                                    : above->trp_right) = nullptr;
        parents.erase(entry->cost);
        rte_free_clist_entry_without_validation(wa.list_mem, entry);
    }

    void MoveBlockOf(Closed_t* entry) {
        if (void* const block = entry ? mdb_blk_heap_alloc(wa.list_mem.heap) : nullptr) {
            swap_blocks(wa, entry, block);
            mdb_blk_heap_free(wa.list_mem.heap, entry);
        }
    }

    void Collect(Closed_t* entry, Closed_t* above) {
        if (entry != nullptr) {
            ASSERT_EQ(above, entry->trp_parent);
            entries.push_back(entry);
            Collect(entry->trp_left, entry);
            Collect(entry->trp_right, entry);
        }
    }

    void Check() {
        entries.clear();
        for (const RTE_closed_list_trp& list : lists) {
            Collect(list.root, nullptr);
        }
        std::map<std::uint32_t, std::uint32_t> found;
        std::set<std::uint64_t> blocks;
        for (Closed_t* const entry : entries) {
            blocks.insert(wa.list_mem.heap.IndexOf(entry));
            found.emplace(entry->cost, 0);
            for (auto* child = entry->first_child; child; child = child->next_sibling) {
                ASSERT_EQ(entry, child->parent);
                found[child->cost] = entry->cost;
            }
        }
        ASSERT_EQ(parents, found);
        const mdb_blk_heap_wa_type& heap = wa.list_mem.heap;
        ASSERT_EQ(heap.block_count - heap.bitmap_blocks - blocks.size(), heap.free_count);
    }

    Closed_t* AnyEntry() { return entries.empty() ? nullptr : entries[random() % entries.size()]; }

    RTE_wa_type wa;
    RTE_closed_list_trp lists[8];
    std::vector<Closed_t*> entries;
    std::map<std::uint32_t, std::uint32_t> parents;
    std::uint32_t made = 0;
    std::mt19937 random{1};
};

TEST_F(ListMemory, KeepsEveryLinkThroughRandomMoves) {
    for (const int perBlock : {2, 3}) {
        std::vector<Closed_t> memory(60);
        wa.list_mem.clist_entries_per_block = perBlock;
        ASSERT_EQ(Status_t::Ok, rte_create_list_mem(wa.list_mem, memory.data(), 60 * 72));
        int compacted = 0;
        for (int i = 0; (i < 5000 || !entries.empty()) && !HasFailure(); ++i) {
            const unsigned choice = random() % 16;
            if (choice < 4 && i < 5000) {
                Add();
            } else if (choice == 4) {
                compacted += rte_clist_defrag_block(wa) == Status_t::Ok;
            } else if (choice == 5) {
                MoveBlockOf(AnyEntry());
            } else {
                FreeIfLeaf(AnyEntry());
            }
            Check();
        }
        EXPECT_GT(compacted, 10);
        EXPECT_TRUE(RTE_free_entry_is_empty(wa.list_mem.free_entries));
    }
}

}  // namespace
}  // namespace unt
