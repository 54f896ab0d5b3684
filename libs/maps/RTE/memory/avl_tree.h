#pragma once

#include <compare>
#include <cstdint>
#include <cstdlib>

namespace unt {

// What a search in an ordered tree accepts; the values may be joined. `Below` goes before `Above`.
enum UTL_avl_search_type : std::uint8_t {
    gcSearchExact = 1,
    gcSearchBelow = 2,  // the greatest below the key
    gcSearchAbove = 4,  // the least above it
};

constexpr UTL_avl_search_type operator|(UTL_avl_search_type a, UTL_avl_search_type b) {
    return static_cast<UTL_avl_search_type>(unsigned{a} | unsigned{b});
}

}  // namespace unt

// An AVL tree of nodes that lie in their owner's memory. A node has the pointers `left` and
// `right`, and a signed `balance`: the height on the right less that on the left. `keyOf(node)`
// gives its key, and no two nodes of a tree have the same.
namespace unt::avl {

enum Side_t { Left = -1, Right = 1 };

namespace impl {

constexpr Side_t Opposite(Side_t side) {
    return side == Left ? Right : Left;
}

template <typename Node>
Node*& Child(Node* node, Side_t side) {
    return side == Left ? node->left : node->right;
}

// Lifts the child on that side above the node.
template <typename Node>
Node* Lift(Node* node, Side_t side) {
    Node* const child = Child(node, side);
    Child(node, side) = Child(child, Opposite(side));
    Child(child, Opposite(side)) = node;
    return child;
}

}  // namespace impl

// Evens out a node that is two higher on the side that its balance leans to. Answers what takes its
// place.
template <typename Node>
Node* Balance(Node* node) {
    const Side_t heavy = node->balance > 0 ? Right : Left;
    const Side_t light = impl::Opposite(heavy);
    Node* const child = impl::Child(node, heavy);
    if (child->balance != light) {
        node->balance = child->balance == 0 ? heavy : 0;
        child->balance = child->balance == 0 ? light : 0;
        return impl::Lift(node, heavy);
    }
    Node* const grandchild = impl::Child(child, light);
    node->balance = grandchild->balance == heavy ? light : 0;
    child->balance = grandchild->balance == light ? heavy : 0;
    grandchild->balance = 0;
    impl::Child(node, heavy) = impl::Lift(child, light);
    return impl::Lift(node, heavy);
}

// Each of these works on the subtree at `link`, and answers whether its height has changed.
namespace impl {

template <typename Node>
void Lean(Node*& link, Side_t side) {
    link->balance += side;
    if (std::abs(link->balance) > 1) {
        link = Balance(link);
    }
}

template <typename Node>
bool AfterGrowing(Node*& link, Side_t side) {
    Lean(link, side);
    return link->balance != 0;
}

template <typename Node>
bool AfterShrinking(Node*& link, Side_t side) {
    Lean(link, Opposite(side));
    return link->balance == 0;
}

template <typename Node>
bool Insert(Node*& link, Node* node, const auto& keyOf, Node*& holder) {
    if (link == nullptr) {
        node->left = node->right = nullptr;
        node->balance = 0;
        holder = link = node;
        return true;
    }
    const auto order = keyOf(node) <=> keyOf(link);
    if (order == 0) {
        holder = link;
        return false;
    }
    const Side_t side = order < 0 ? Left : Right;
    return Insert(Child(link, side), node, keyOf, holder) && AfterGrowing(link, side);
}

template <typename Node>
bool RemoveOutermost(Node*& link, Side_t side, Node*& removed) {
    if (Child(link, side) == nullptr) {
        removed = link;
        link = Child(link, Opposite(side));
        return true;
    }
    return RemoveOutermost(Child(link, side), side, removed) && AfterShrinking(link, side);
}

// A node with two children leaves its place to its neighbour on the higher side.
template <typename Node>
bool RemoveTop(Node*& link) {
    Node* const top = link;
    if (top->left == nullptr || top->right == nullptr) {
        link = top->left != nullptr ? top->left : top->right;
        return true;
    }
    const Side_t side = top->balance < 0 ? Left : Right;
    const bool shrunk = RemoveOutermost(Child(top, side), Opposite(side), link);
    link->left = top->left;
    link->right = top->right;
    link->balance = top->balance;
    return shrunk && AfterShrinking(link, side);
}

template <typename Node>
bool Remove(Node*& link, const auto& key, const auto& keyOf, Node*& removed) {
    if (link == nullptr) {
        return false;
    }
    if (key == keyOf(link)) {
        removed = link;
        return RemoveTop(link);
    }
    const Side_t side = key < keyOf(link) ? Left : Right;
    return Remove(Child(link, side), key, keyOf, removed) && AfterShrinking(link, side);
}

}  // namespace impl

// Answers `node`, or the one that has its key already; then nothing changes.
template <typename Node>
Node* Insert(Node*& root, Node* node, const auto& keyOf) {
    Node* holder = nullptr;
    impl::Insert(root, node, keyOf, holder);
    return holder;
}

// Answers the node that had the key, or null.
template <typename Node>
Node* Remove(Node*& root, const auto& key, const auto& keyOf) {
    Node* removed = nullptr;
    impl::Remove(root, key, keyOf, removed);
    return removed;
}

template <typename Node>
Node* Search(Node* root, const auto& key, UTL_avl_search_type mode, const auto& keyOf) {
    const bool wantsBelow = (mode & gcSearchBelow) != 0;
    const bool wantsAbove = !wantsBelow && (mode & gcSearchAbove) != 0;
    Node* nearest = nullptr;
    for (Node* node = root; node != nullptr;) {
        const auto order = keyOf(node) <=> key;
        const bool isExact = order == 0, isBelow = order < 0;
        if (isExact && (mode & gcSearchExact) != 0) {
            return node;
        }
        if (!isExact && (isBelow ? wantsBelow : wantsAbove)) {
            nearest = node;
        }
        node = isBelow || (isExact && wantsAbove) ? node->right : node->left;
    }
    return nearest;
}

// The least or the greatest node; null in an empty tree.
template <typename Node>
Node* Outermost(Node* root, Side_t side) {
    while (root != nullptr && impl::Child(root, side) != nullptr) {
        root = impl::Child(root, side);
    }
    return root;
}

}  // namespace unt::avl
