#pragma once

#include <compare>
#include <utility>

#include "RTE/memory/avl_tree.h"

namespace unt {

// A search tree by the entries' Key() that is also a heap: nothing stands below an entry that it
// `goesBefore`. Priorities are not random, so the tree may be a chain, and nothing here recurses.
template <typename Entry, bool goesBefore(const Entry&, const Entry&)>
struct Treap_t {
    // Answers `entry`, or the one that has its key already. Of equals the older stays above.
    static Entry* Insert(Entry*& root, Entry* entry) {
        entry->trp_left = entry->trp_right = entry->trp_parent = nullptr;
        const auto key = entry->Key();
        Entry* above = nullptr;
        Entry** link = &root;
        while (*link != nullptr) {
            above = *link;
            const auto order = above->CompareTo(key);
            if (order == 0) {
                return above;
            }
            link = order > 0 ? &above->trp_left : &above->trp_right;
        }
        *link = entry;
        entry->trp_parent = above;
        Raise(root, entry);
        return entry;
    }

    // Joins what is below the entry, in its place.
    static void Remove(Entry*& root, Entry* entry) {
        Entry** link = &LinkTo(root, entry);
        Entry* above = std::exchange(entry->trp_parent, nullptr);
        Entry* left = std::exchange(entry->trp_left, nullptr);
        Entry* right = std::exchange(entry->trp_right, nullptr);
        while (left != nullptr && right != nullptr) {
            const bool isLeft = goesBefore(*left, *right);
            Entry* const next = isLeft ? left : right;
            *link = next;
            next->trp_parent = std::exchange(above, next);
            link = isLeft ? &next->trp_right : &next->trp_left;
            (isLeft ? left : right) = *link;
        }
        *link = left != nullptr ? left : right;
        if (*link != nullptr) {
            (*link)->trp_parent = above;
        }
    }

    // Call it after the entry has become more urgent.
    static void Raise(Entry*& root, Entry* entry) {
        while (entry->trp_parent != nullptr && goesBefore(*entry, *entry->trp_parent)) {
            RotateUp(root, entry);
        }
    }

    // Call it after any change of the entry's priority.
    static void Restore(Entry*& root, Entry* entry) {
        Raise(root, entry);
        for (Entry* below; (below = FirstChild(*entry)) && goesBefore(*below, *entry);) {
            RotateUp(root, below);
        }
    }

    static bool IsInOrder(const Entry& entry) {
        const Entry* const below = FirstChild(entry);
        return !(below && goesBefore(*below, entry)) &&
               !(entry.trp_parent && goesBefore(entry, *entry.trp_parent));
    }

    static Entry* Search(Entry* root, const auto& key, UTL_avl_search_type mode) {
        const bool wantsBelow = (mode & gcSearchBelow) != 0;
        const bool wantsAbove = !wantsBelow && (mode & gcSearchAbove) != 0;
        Entry* nearest = nullptr;
        for (Entry* entry = root; entry != nullptr;) {
            const auto order = entry->CompareTo(key);
            if (order == 0 && (mode & gcSearchExact) != 0) {
                return entry;
            }
            if (order < 0 ? wantsBelow : order > 0 && wantsAbove) {
                nearest = entry;
            }
            entry = order < 0 || (order == 0 && wantsAbove) ? entry->trp_right : entry->trp_left;
        }
        return nearest;
    }

    // The entry with the least key; null in an empty tree.
    static Entry* Least(Entry* root) {
        while (root != nullptr && root->trp_left != nullptr) {
            root = root->trp_left;
        }
        return root;
    }
    // The entry with the next key; null at the end.
    static Entry* Next(const Entry* entry) {
        if (entry->trp_right != nullptr) {
            return Least(entry->trp_right);
        }
        while (entry->trp_parent != nullptr && entry->trp_parent->trp_right == entry) {
            entry = entry->trp_parent;
        }
        return entry->trp_parent;
    }

    // Empties the tree without looking at a key. `take` gets each entry, and may destroy it.
    static void Drain(Entry*& root, const auto& take) {
        for (Entry* entry = root; entry != nullptr;) {
            if (Entry* const below = entry->trp_left ? entry->trp_left : entry->trp_right) {
                entry = below;
            } else {
                LinkTo(root, entry) = nullptr;
                Entry* const above = std::exchange(entry->trp_parent, nullptr);
                take(std::exchange(entry, above));
            }
        }
    }

private:
    // The child that goes before the other; of two equals the right one.
    static Entry* FirstChild(const Entry& entry) {
        Entry* const left = entry.trp_left;
        Entry* const right = entry.trp_right;
        return right == nullptr || (left != nullptr && goesBefore(*left, *right)) ? left : right;
    }

    static Entry*& LinkTo(Entry*& root, const Entry* entry) {
        Entry* const above = entry->trp_parent;
        if (above == nullptr) {
            return root;
        }
        return above->trp_left == entry ? above->trp_left : above->trp_right;
    }

    static void RotateUp(Entry*& root, Entry* entry) {
        Entry* const above = entry->trp_parent;
        const bool isLeft = above->trp_left == entry;
        Entry*& inner = isLeft ? entry->trp_right : entry->trp_left;
        LinkTo(root, above) = entry;
        entry->trp_parent = std::exchange(above->trp_parent, entry);
        (isLeft ? above->trp_left : above->trp_right) = inner;
        if (inner != nullptr) {
            inner->trp_parent = above;
        }
        inner = above;
    }
};

}  // namespace unt
