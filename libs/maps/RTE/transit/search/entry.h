#pragma once

#include <compare>
#include <cstdint>
#include <type_traits>

#include "RTE/transit/moves/adjacency.h"

namespace unt {

// A place that one side of a transit search has reached, and how. It lives in a block of the
// search's heap.
struct _rte_multi_entry_type {
    static constexpr unsigned cManyChildren = 31;

    std::uint32_t node_key = 0;      // the place's id, below the index of its map in the map cache
    std::uint32_t via_key = gcNone;  // the link or strand that led here; of a seed the goal's link

    std::uint32_t closed : 1 = 0;
    std::uint32_t key_has_parent : 1 = 0;  // as its lists want it
    std::uint32_t kind_bits : 2 = 0;
    std::uint32_t via_transit : 1 = 0;  // the path here uses more than roads
    std::uint32_t direction : 1 = 0;    // of the link; of a seed: it is the goal's second node
    std::uint32_t child_count : 5 = 0;  // stays at cManyChildren
    std::uint32_t access_side : 1 = 0;
    std::uint32_t access_side_known : 1 = 0;
    std::uint32_t speed_class : 3 = 0;  // of the road
    std::uint32_t mode_index : 5 = 0;
    std::uint32_t waited : 1 = 0;
    std::uint32_t transfers : 8 = 0;          // on the path
    std::uint32_t last_departure : 1 = 0;     // of its strand that day
    std::uint32_t near_day_boundary : 1 = 0;  // another day's rides matter too

    // From the origin of its side. What would not fit is never made an entry.
    std::uint16_t cost = 0;
    std::uint16_t elapsed = 0;        // seconds
    std::uint16_t walk_distance = 0;  // metres

    // These share their memory: the first names are for an open entry, the others for a closed one.
    union {
        std::uint16_t heuristic = 0;  // seconds to the target
        std::int16_t balance;
    };
    union {
        _rte_multi_entry_type* trp_left = nullptr;
        _rte_multi_entry_type* left;
    };
    union {
        _rte_multi_entry_type* trp_right = nullptr;
        _rte_multi_entry_type* right;
    };
    _rte_multi_entry_type* trp_parent = nullptr;

    _rte_multi_entry_type* parent = nullptr;  // on the path; null for a seed

    constexpr TransitPlace_t Kind() const { return static_cast<TransitPlace_t>(kind_bits); }
    constexpr void SetKind(TransitPlace_t kind) { kind_bits = static_cast<std::uint32_t>(kind); }

    // In the lists there is one entry for a key. Seeds come before those with a parent.
    struct Key_t {
        std::uint32_t node_key = 0;
        std::uint32_t via_key = 0;
        std::uint32_t kind = 0;
        bool has_parent = false;
        std::uint32_t parent_node_key = 0;

        friend auto operator<=>(const Key_t&, const Key_t&) = default;
    };
    constexpr Key_t Key() const {
        const bool hasParent = key_has_parent != 0 && parent != nullptr;
        return {node_key, via_key, kind_bits, hasParent, hasParent ? parent->node_key : 0};
    }
    // As Key() would, but mostly without touching the parent.
    constexpr std::strong_ordering CompareTo(const Key_t& key) const {
        return node_key != key.node_key ? node_key <=> key.node_key : Key() <=> key;
    }

    constexpr void CountChild() { child_count += child_count < cManyChildren ? 1 : 0; }
    constexpr void ForgetChild() {
        child_count -= child_count != 0 && child_count < cManyChildren ? 1 : 0;
    }
};
static_assert(sizeof(_rte_multi_entry_type) == 56 &&
              std::is_trivially_copyable_v<_rte_multi_entry_type>);

// A treap by the keys, whose root is the entry to expand next.
struct RTE_multi_open_list_trp {
    bool compare_parent = true;  // an entry's key has its parent's node
    _rte_multi_entry_type* root = nullptr;
};

// An AVL tree by the keys.
struct RTE_multi_closed_list_avl {
    bool compare_parent = true;
    _rte_multi_entry_type* root = nullptr;
};

}  // namespace unt
