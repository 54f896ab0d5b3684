#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <memory>
#include <utility>
#include <vector>

#include "GEO/box.h"

namespace geo {

// The π with which a tree measures rectangles. Its digits matter: they decide between rectangles
// that are nearly as good, and so the order in which items are found.
struct VolumeFactor_t {
    static constexpr double cValue = 3.1415927410125732;
};

// An R-tree: items indexed by rectangles, so that those of a region are found without looking at
// the others.
//
// The leaves hold the items; every node knows the rectangles around what is below it. A node has at
// most 8 branches and, except for the root, at least 4. The same changes in the same order always
// give the same tree, and the lists that the tree gives follow its shape.
//
// Rectangles are plain ones: none crosses the 180° meridian (see geo::SpatialIndex_t).
template <typename Item, typename VolumeFactor = VolumeFactor_t>
class RTree {
public:
    void Insert(const BoundingBox_t& box, const Item& item) {
        InsertBranch({box, nullptr, item}, 0);
    }

    // Takes out one entry of the item: the one under this rectangle, or any. False without one.
    bool Remove(const BoundingBox_t& box, const Item& item) { return RemoveEntry(&box, item); }
    bool Remove(const Item& item) { return RemoveEntry(nullptr, item); }
    void RemoveAll() { mRoot = std::make_unique<Node>(); }

    // Calls `found` for each entry that the rectangle meets, edges included, until it returns
    // false.
    template <typename Found>
    void Search(const BoundingBox_t& box, Found&& found) const {
        SearchBelow(*mRoot, box, found);
    }

    // A thinned-out selection: where some lie within `distance` of each other, north to south or
    // west to east, only one of them.
    std::vector<Item> ValuesFilteredByMinDist(int distance) const {
        std::vector<Item> items;
        AddFiltered(*mRoot, distance, items);
        return items;
    }

    // Items that lie within `distance` of each other, in both directions. Those that have no such
    // neighbours are left out, and so are all when there are no more than 8.
    std::vector<std::vector<Item>> ValuesGroupedByMinDist(int distance) const {
        std::vector<std::vector<Item>> groups;
        AddGroups(*mRoot, distance, groups);
        return groups;
    }

private:
    static constexpr int cMost = 8;
    static constexpr int cLeast = 4;

    struct Node;
    using NodePtr_t = std::unique_ptr<Node>;

    struct Branch {
        BoundingBox_t box;
        NodePtr_t child;  // null in a leaf
        Item item{};      // in a leaf
    };

    struct Node {
        int count = 0;
        int level = 0;  // 0 for a leaf, growing towards the root
        std::array<Branch, cMost> branches;

        bool IsLeaf() const { return level == 0; }
        auto begin() { return branches.begin(); }
        auto end() { return branches.begin() + count; }
        auto begin() const { return branches.begin(); }
        auto end() const { return branches.begin() + count; }

        void Add(Branch&& branch) { branches[count++] = std::move(branch); }
        void Remove(Branch& branch) {  // the last one takes its place
            --count;
            if (&branch != &branches[count]) {
                branch = std::move(branches[count]);
            }
            branches[count] = Branch();
        }
        BoundingBox_t Cover() const {
            BoundingBox_t cover = branches[0].box;
            for (const Branch& branch : *this) {
                cover = Around(cover, branch.box);
            }
            return cover;
        }
    };

    class Split;

    static BoundingBox_t Around(const BoundingBox_t& a, const BoundingBox_t& b) {
        return {std::max(a.north, b.north), std::max(a.east, b.east), std::min(a.south, b.south),
                std::min(a.west, b.west)};
    }

    static bool Meet(const BoundingBox_t& a, const BoundingBox_t& b) {
        return a.south <= b.north && b.south <= a.north && a.west <= b.east && b.west <= a.east;
    }

    // The area of the circle around a rectangle. Unlike the rectangle's own area it tells thin ones
    // and lines apart.
    static double Volume(const BoundingBox_t& box) {
        constexpr double cQuarterPi = VolumeFactor::cValue / 4;
        const double height = static_cast<double>(box.north) - box.south;
        const double width = static_cast<double>(box.east) - box.west;
        return (height * height + width * width) * cQuarterPi;
    }

    void InsertBranch(Branch&& branch, int level) {
        NodePtr_t neighbour = InsertBelow(*mRoot, std::move(branch), level);
        if (neighbour) {
            auto root = std::make_unique<Node>();
            root->level = mRoot->level + 1;
            root->Add({mRoot->Cover(), std::move(mRoot)});
            root->Add({neighbour->Cover(), std::move(neighbour)});
            mRoot = std::move(root);
        }
    }

    // Returns the new sibling if the node had to be split.
    static NodePtr_t InsertBelow(Node& node, Branch&& branch, int level) {
        if (node.level == level) {
            return Add(node, std::move(branch));
        }
        const BoundingBox_t box = branch.box;
        Branch& chosen = PickBranch(node, box);
        NodePtr_t neighbour = InsertBelow(*chosen.child, std::move(branch), level);
        if (!neighbour) {
            chosen.box = Around(chosen.box, box);
            return nullptr;
        }
        chosen.box = chosen.child->Cover();
        return Add(node, {neighbour->Cover(), std::move(neighbour)});
    }

    static NodePtr_t Add(Node& node, Branch&& branch) {
        if (node.count < cMost) {
            node.Add(std::move(branch));
            return nullptr;
        }
        return Split(node, std::move(branch)).Share(node);
    }

    // The branch that has to grow least; of equal ones the smaller.
    static Branch& PickBranch(Node& node, const BoundingBox_t& box) {
        Branch* best = nullptr;
        double bestIncrease = 0;
        double bestVolume = 0;
        for (Branch& branch : node) {
            const double volume = Volume(branch.box);
            const double increase = Volume(Around(box, branch.box)) - volume;
            if (best == nullptr || increase < bestIncrease ||
                (increase == bestIncrease && volume < bestVolume)) {
                best = &branch;
                bestIncrease = increase;
                bestVolume = volume;
            }
        }
        return *best;
    }

    bool RemoveEntry(const BoundingBox_t* box, const Item& item) {
        std::vector<NodePtr_t> sparse;
        if (!RemoveBelow(*mRoot, box, item, sparse)) {
            return false;
        }
        for (; !sparse.empty(); sparse.pop_back()) {  // those nearest to the root first
            for (Branch& branch : *sparse.back()) {
                InsertBranch(std::move(branch), sparse.back()->level);
            }
        }
        if (!mRoot->IsLeaf() && mRoot->count == 1) {
            mRoot = std::move(mRoot->branches[0].child);
        }
        return true;
    }

    // Nodes that are left with too few branches are taken out of the tree and put into `sparse`.
    static bool RemoveBelow(Node& node, const BoundingBox_t* box, const Item& item,
                            std::vector<NodePtr_t>& sparse) {
        for (Branch& branch : node) {
            if (node.IsLeaf()) {
                if (branch.item == item && (box == nullptr || branch.box == *box)) {
                    node.Remove(branch);
                    return true;
                }
                continue;
            }
            if ((box != nullptr && !Meet(branch.box, *box)) ||
                !RemoveBelow(*branch.child, box, item, sparse)) {
                continue;
            }
            if (branch.child->count >= cLeast) {
                branch.box = branch.child->Cover();
            } else {
                sparse.push_back(std::move(branch.child));
                node.Remove(branch);
            }
            return true;
        }
        return false;
    }

    template <typename Found>
    static bool SearchBelow(const Node& node, const BoundingBox_t& box, Found& found) {
        for (const Branch& branch : node) {
            if (Meet(branch.box, box) &&
                !(node.IsLeaf() ? found(branch.item) : SearchBelow(*branch.child, box, found))) {
                return false;
            }
        }
        return true;
    }

    static bool IsHigher(const BoundingBox_t& box, int distance) {
        return std::int64_t{box.north} - box.south > distance;
    }
    static bool IsWider(const BoundingBox_t& box, int distance) {
        return std::int64_t{box.east} - box.west > distance;
    }

    static const Item& FirstItem(const Node& node) {
        return node.IsLeaf() ? node.branches[0].item : FirstItem(*node.branches[0].child);
    }

    static void AddFiltered(const Node& node, int distance, std::vector<Item>& items) {
        for (const Branch& branch : node) {
            if (node.IsLeaf()) {
                items.push_back(branch.item);
            } else if (IsHigher(branch.box, distance) && IsWider(branch.box, distance)) {
                AddFiltered(*branch.child, distance, items);
            } else {
                items.push_back(FirstItem(*branch.child));
            }
        }
    }

    static void AddGroups(const Node& node, int distance, std::vector<std::vector<Item>>& groups) {
        if (node.IsLeaf()) {
            return;
        }
        for (const Branch& branch : node) {
            if (IsHigher(branch.box, distance) || IsWider(branch.box, distance)) {
                AddGroups(*branch.child, distance, groups);
            } else {
                AddAllLeafData(*branch.child, groups.emplace_back());
            }
        }
    }

    static void AddAllLeafData(const Node& node, std::vector<Item>& items) {
        for (const Branch& branch : node) {
            if (node.IsLeaf()) {
                items.push_back(branch.item);
            } else {
                AddAllLeafData(*branch.child, items);
            }
        }
    }

    NodePtr_t mRoot = std::make_unique<Node>();
};

// Shares the branches of a full node, and one more, between it and a new neighbour.
//
// Two groups begin with the two branches that belong together least. Then comes whichever branch
// has the clearest preference, until one group has so many that the other needs all the rest.
template <typename Item, typename VolumeFactor>
class RTree<Item, VolumeFactor>::Split {
public:
    Split(Node& full, Branch&& extra) {
        std::move(full.begin(), full.end(), mBranches.begin());
        mBranches.back() = std::move(extra);
        full.count = 0;
    }

    NodePtr_t Share(Node& node) {
        PickSeeds();
        while (mLeft > 0 && mGroups[0].count < cFull && mGroups[1].count < cFull) {
            PickNext();
        }
        const int rest = mGroups[0].count >= cFull ? 1 : 0;
        auto neighbour = std::make_unique<Node>();
        neighbour->level = node.level;
        for (int index = 0; index < cTotal; ++index) {
            const int group = mGroupOf[index] == cNone ? rest : mGroupOf[index];
            (group == 0 ? node : *neighbour).Add(std::move(mBranches[index]));
        }
        return neighbour;
    }

private:
    static constexpr int cTotal = cMost + 1;
    static constexpr int cFull = cTotal - cLeast;
    static constexpr int cNone = -1;

    struct Group {
        int count = 0;
        BoundingBox_t cover;
        double volume = 0;
    };

    void PickSeeds() {
        std::array<double, cTotal> volumes;
        BoundingBox_t cover = mBranches[0].box;
        for (int index = 0; index < cTotal; ++index) {
            volumes[index] = Volume(mBranches[index].box);
            cover = Around(cover, mBranches[index].box);
        }
        double worst = -Volume(cover) - 1;
        int seeds[2] = {};
        for (int a = 0; a < cTotal - 1; ++a) {
            for (int b = a + 1; b < cTotal; ++b) {
                const double waste =
                    Volume(Around(mBranches[a].box, mBranches[b].box)) - volumes[a] - volumes[b];
                if (waste >= worst) {
                    worst = waste;
                    seeds[0] = a;
                    seeds[1] = b;
                }
            }
        }
        Classify(seeds[0], 0);
        Classify(seeds[1], 1);
    }

    void PickNext() {
        double clearest = -1;
        int next = 0;
        int nextGroup = 0;
        for (int index = 0; index < cTotal; ++index) {
            if (mGroupOf[index] != cNone) {
                continue;
            }
            const double difference = Growth(index, 1) - Growth(index, 0);
            const int group = difference >= 0 ? 0 : 1;
            const double preference = std::abs(difference);
            if (preference > clearest ||
                (preference == clearest && mGroups[group].count < mGroups[nextGroup].count)) {
                clearest = preference;
                next = index;
                nextGroup = group;
            }
        }
        Classify(next, nextGroup);
    }

    double Growth(int index, int group) const {
        return Volume(Around(mBranches[index].box, mGroups[group].cover)) - mGroups[group].volume;
    }

    void Classify(int index, int number) {
        const BoundingBox_t& box = mBranches[index].box;
        Group& group = mGroups[number];
        group.cover = group.count == 0 ? box : Around(box, group.cover);
        group.volume = Volume(group.cover);
        ++group.count;
        mGroupOf[index] = number;
        --mLeft;
    }

    std::array<Branch, cTotal> mBranches;
    std::array<int, cTotal> mGroupOf = {cNone, cNone, cNone, cNone, cNone,
                                        cNone, cNone, cNone, cNone};
    std::array<Group, 2> mGroups;
    int mLeft = cTotal;
};

}  // namespace geo
