#pragma once

#include <algorithm>
#include <compare>
#include <cstdint>
#include <type_traits>

#include "RTE/records/route.h"
#include "UNT/core/bytes.h"
#include "UNT/road/config/speed_classes.h"

// The entries of the search's lists. They live in the list memory, which moves them as bytes, so
// they own nothing.
namespace unt {

struct RTE_wa_type;

// The forward search grows from the start, the backward one from the destination.
enum class SearchDirection_t : std::uint8_t { Backward = 0, Forward = 1 };

// A node's id is its index in its map, in the low `nodeIdBits` bits (1 to 31), below the map's
// index in the map cache. gcNone is no node.
constexpr std::uint32_t NodeId(std::int16_t mapIndex, std::uint32_t nodeIndex,
                               unsigned nodeIdBits) {
    return static_cast<std::uint32_t>(mapIndex) << nodeIdBits | nodeIndex;
}
constexpr std::int16_t MapIndexOf(std::uint32_t nodeId, unsigned nodeIdBits) {
    return static_cast<std::int16_t>(nodeId >> nodeIdBits);
}
constexpr std::uint32_t NodeIndexOf(std::uint32_t nodeId, unsigned nodeIdBits) {
    return Bits(nodeId, 0, nodeIdBits);
}

// A state of the search: a node, reached from another over a link, with some vias passed. The lists
// are ordered by it.
struct RTE_seg_id_type {
    std::uint32_t node_id = 0;
    std::uint32_t from_node_id = gcNone;
    std::uint32_t link_id = gcNoId24;
    std::uint8_t shape_stage = 0;

    friend auto operator<=>(const RTE_seg_id_type&, const RTE_seg_id_type&) = default;
};

namespace Rte {

// Measures a window of `limit` metres that follows each hilly or curvy link along the route. The
// forward search counts down what is left of it; the backward search counts up how far it has come
// since such a link.
class EntryPropagationDistance {
public:
    constexpr EntryPropagationDistance() = default;
    constexpr EntryPropagationDistance(bool /*forward*/, std::uint16_t value) : dist(value) {}

    // After one more link of that length.
    constexpr EntryPropagationDistance(std::uint16_t limit, std::uint32_t length, bool forward,
                                       bool hasAttribute, EntryPropagationDistance previous) {
        if (hasAttribute) {
            dist = forward ? limit : 0;
        } else if (forward) {
            dist = previous.dist - std::min<std::uint32_t>(length, previous.dist);
        } else {
            const int room = std::max(limit - previous.dist, 0);
            dist = previous.dist + std::min<std::uint32_t>(length, room);
        }
    }

    std::uint16_t dist = 0;
};

}  // namespace Rte

enum class EntryState_t : std::uint16_t {
    Open = 0,
    Closed = 1,
    Anchor = 2,      // closed with `depth_mod` 0; pruning the frontier keeps it
    OnSolution = 3,  // closed
    Origin = 4,      // the closed entry that stands for a goal
};

struct EntryLink_t {
    std::uint32_t link_id : 24 = 0;  // gcNoId24 for a goal, and after a step into another map
    // Steps since the path left a link that a detour could be avoided on. In a goal entry made from
    // a closed one: the first usable record of `prev_adjs`, from 1.
    std::uint32_t detour_depth : 8 = 0;
};

struct EntryFlags_t {
    static constexpr unsigned cManyChildren = 7;

    std::uint16_t child_cnt : 3 = 0;  // stops at cManyChildren
    EntryState_t state : 3 = EntryState_t::Open;
    std::uint16_t backward : 1 = 0;
    std::uint16_t frontier : 1 = 0;         // marked by pruning
    std::uint16_t from_clist_goal : 1 = 0;  // made from a closed entry of an earlier search
    std::uint16_t route_level : 3 = 0;
    std::uint16_t depth_mod : 4 = 0;  // its depth, modulo the configuration's `spare_level`
};

struct EntryStage_t {
    std::uint8_t shape_stage : 6 = 0;  // the via to pass next
    std::uint8_t stage_advanced : 1 = 0;
    std::uint8_t touched_shape_point : 1 = 0;  // its link crosses the circle of that via
};

// An entry's cost ends here, which leaves room for any sensible estimate.
inline constexpr std::uint32_t gcMostEntryCost = 0x7FFFFFFF;
constexpr std::uint32_t EntryCost(std::int64_t sum) {
    return std::clamp<std::int64_t>(sum, 0, gcMostEntryCost);
}

// What open and closed entries share: their place in the tree of paths from the origin.
struct RTE_list_entry_base_type {
    std::uint32_t node_id = 0;
    EntryLink_t link_word;
    std::uint32_t cost = 0;  // from the origin
    RTE_list_entry_base_type* parent = nullptr;
    RTE_list_entry_base_type* first_child = nullptr;
    RTE_list_entry_base_type* next_sibling = nullptr;
    EntryFlags_t entry_flags;
    EntryStage_t stage_byte;
    // Only while the frontier is pruned: how many entries from here upwards an open one needs.
    std::uint8_t reach = 0;
    bool is_kept = false;
    std::uint8_t spare[3]{};  // so that assigning a head touches nothing that follows it

    constexpr RTE_seg_id_type Key() const {
        return {node_id, parent ? parent->node_id : gcNone, link_word.link_id,
                stage_byte.shape_stage};
    }
    // As Key() would, but mostly without touching the parent.
    constexpr std::strong_ordering CompareTo(const RTE_seg_id_type& key) const {
        return node_id != key.node_id ? node_id <=> key.node_id : Key() <=> key;
    }
    constexpr bool HasLink() const { return link_word.link_id != gcNoId24; }
    // An origin, or where pruning has cut the path.
    constexpr bool IsBeginningOfPath() const { return parent == nullptr || entry_flags.frontier; }
    constexpr bool Is(EntryState_t state) const { return entry_flags.state == state; }
    constexpr void CountChild() {
        if (entry_flags.child_cnt < EntryFlags_t::cManyChildren) {
            ++entry_flags.child_cnt;
        }
    }
};

// The link over which an open entry was reached.
struct LinkAttrs_t {
    std::uint32_t level : 3 = 0;
    std::uint32_t forward : 1 = 0;  // the entry belongs to the forward search
    std::uint32_t spare : 1 = 0;
    std::uint32_t speed_class : 3 = 0;
    std::uint32_t direction : 1 = 0;  // of travel along the link
    std::uint32_t is_short : 1 = 0;
    std::uint32_t is_goal : 1 = 0;
    std::uint32_t controlled_access : 1 = 0;
    std::uint32_t speed_step : 3 = 0;
    std::uint32_t mph : 1 = 0;
    std::uint32_t ramp : 1 = 0;
    std::uint32_t no_through : 1 = 0;  // never on foot or by bicycle
    std::uint32_t preferred : 1 = 0;
    std::uint32_t highest_level : 3 = 0;  // that was met on the way here
    std::uint32_t avoidable_detour : 1 = 0;
    std::uint32_t environmental_zone : 1 = 0;
    std::uint32_t restriction_group : 1 = 0;
    std::uint32_t access_group : 1 = 0;

    constexpr SpeedPair_t SpeedPair() const {
        return {static_cast<std::uint8_t>(speed_class), static_cast<std::uint8_t>(speed_step),
                mph != 0};
    }
    constexpr void SetSpeedPair(SpeedPair_t pair) {
        speed_class = pair.speed_class;
        speed_step = pair.step;
        mph = pair.mph;
    }
};

// A state that was found and not yet expanded.
struct RTE_olist_entry_type : RTE_list_entry_base_type {
    std::int16_t elevation = 0;  // or gcUnknownElevation
    LinkAttrs_t link_attrs;
    std::uint32_t h_cost = 0;  // the estimate to the target; the least cost + h_cost goes first
    RTE_olist_entry_type* trp_parent = nullptr;
    RTE_olist_entry_type* trp_left = nullptr;
    RTE_olist_entry_type* trp_right = nullptr;
    std::int8_t turn_angle = 0;  // at the parent, in 1/256 of a turn; negated when going backward
    std::uint8_t node_route_level = 0;

    // Since the origin or the last via: the radius file's partition there, and the metres.
    std::uint32_t stage_anchor = gcNone;
    std::uint32_t stage_distance = 0;

    // Metres still to go until the group of links counts as left.
    std::uint16_t access_group_dist = 0;
    std::uint16_t restr_group_dist = 0;

    Rte::EntryPropagationDistance elev_prop, curvy_prop;
};

// A state that was expanded.
struct RTE_clist_entry_type : RTE_list_entry_base_type {
    RTE_clist_entry_type* trp_left = nullptr;
    RTE_clist_entry_type* trp_right = nullptr;
    RTE_clist_entry_type* trp_parent = nullptr;
};

static_assert(sizeof(RTE_olist_entry_type) == 112 && sizeof(RTE_clist_entry_type) == 72);
static_assert(std::is_trivially_copyable_v<RTE_olist_entry_type> &&
              std::is_trivially_copyable_v<RTE_clist_entry_type>);

// The lists are treaps. An iterator is at the end when it has no `current`.

struct RTE_open_list_trp {
    RTE_olist_entry_type* root = nullptr;
};

struct RTE_open_list_iter {
    RTE_open_list_trp* list = nullptr;
    RTE_olist_entry_type* current = nullptr;
};

struct RTE_closed_list_trp {
    RTE_wa_type* owner = nullptr;
    RTE_clist_entry_type* root = nullptr;
};

struct RTE_closed_list_iter {
    RTE_closed_list_trp* list = nullptr;
    RTE_clist_entry_type* current = nullptr;
};

// The entry on its path that comes right after the origin; the origin itself for the origin.
constexpr RTE_list_entry_base_type& RTE_get_earliest_ancestor(RTE_list_entry_base_type& entry) {
    RTE_list_entry_base_type* ancestor = &entry;
    while (ancestor->parent != nullptr && ancestor->parent->parent != nullptr) {
        ancestor = ancestor->parent;
    }
    return *ancestor;
}

}  // namespace unt
