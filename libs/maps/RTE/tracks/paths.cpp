/*
 * Keeps the paths of all heads as reference-counted nodes linked from the end back to the start,
 * and turns the chosen one into route entries. create_new_path lets a head share another's path,
 * then adds a leg and, if there is an excursion, the way to the via and back. CutBack gives unused
 * nodes to a free tree, from which alloc_path_node takes before it uses new room. defrag_paths
 * changes node addresses, so it has to know each head with a path.
 */
#include "RTE/tracks/paths.h"

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

#include "RTE/assembly/route_chain.h"
#include "RTE/memory/avl_tree.h"
#include "UNT/core/math/geometry.h"
#include "UNT/core/math/headings.h"

namespace unt::trk {
namespace {

using namespace entry_kind;

constexpr auto gcAddressOf = [](const void* node) {
    return reinterpret_cast<std::uintptr_t>(node);
};

// An entry at which the route jumps into another map has its position in the jump's record.
void PlaceJumps(MDB_rte_type& route) {
    // Jump records are used up in the order of the entries. This has to precede ExitOf and
    // TurnsBack, which measure from these positions.
    std::uint16_t jump = 0;
    for (Entry_t& entry : std::span(route.nodes, route.node_count)) {
        if (entry.node_id == gcNoId24 && jump < route.map_change_count) {
            entry.position = route.jump_records[jump++].position;
        }
    }
}

// The entry behind which the leg's excursion begins; null when that is at the destination.
const Entry_t* ExitOf(const Leg_t& leg) {
    const auto distance = [&](const Entry_t& entry) {
        return MDB_flat_dist(entry.position, leg.excursion->exit);
    };
    const std::span<const Entry_t> entries(leg.route.nodes, leg.route.node_count);
    const auto nearest = std::ranges::min_element(entries, {}, distance);
    // An empty leg gives null, and at equal distance the entry wins over the destination.
    return nearest != entries.end() &&
                   distance(*nearest) <= MDB_flat_dist(leg.destination.posn, leg.excursion->exit)
               ? &*nearest
               : nullptr;
}

// Whether the leg begins by going back the way that led from `from` to its start.
bool TurnsBack(const scposn_type& from, const Leg_t& leg) {
    // In 1/256 of a turn, so 157.5 degrees: arriving on heading 0 and leaving on 120 is going
    // back, leaving on 90 is not.
    constexpr int cLeastTurn = 112;
    const scposn_type& start = leg.start.posn;
    // Without a base distance the first entry lies at the start and gives no direction, so the
    // destination stands in.
    const bool goesToEntry = leg.route.base_distance != 0 && leg.route.node_count != 0;
    const scposn_type& to = goesToEntry ? leg.route.nodes[0].position : leg.destination.posn;
    return from != start && to != start &&
           AngleBetween(HeadingOf(from, start), HeadingOf(start, to)) >= cLeastTurn;
}

}  // namespace

Status_t Paths_t::create_new_path(trk_path_head_t& head, const trk_path_head_t& from,
                                  MDB_rte_type& route,
                                  const std::optional<Leg_t::Excursion_t>& excursion) {
    constexpr std::size_t cAlignment = alignof(MDB_rte_type);
    const std::span<std::byte> whole = mMemory;
    // The route goes to the top of the memory and the span ends below it, so that alloc_path_node
    // cannot hand out its room while AppendLeg still reads it. Rounding down keeps the route
    // aligned.
    mMemory = whole.first((whole.size() - SizeOfRoute(route)) / cAlignment * cAlignment);
    MDB_rte_type& moved = *mdb_move_rte(mMemory.data() + mMemory.size(), route);
    PlaceJumps(moved);

    CutBack(head, from.tail);
    const Status_t status = AppendLeg(head.tail, {moved, from.goal, head.goal, excursion});
    if (status != Status_t::Ok) {
        delete_path(head);
    }
    mMemory = whole;
    return status;
}

Status_t Paths_t::Append(PathNode_t*& tail, const Entry_t& entry, std::uint32_t along) {
    PathNode_t* const node = alloc_path_node();
    if (node == nullptr) {
        return Status_t::Full;
    }
    // It takes over the reference that `tail` was.
    tail = std::construct_at(node, PathNode_t{entry, along, tail, 1});
    return Status_t::Ok;
}

Status_t Paths_t::create_new_path_via(PathNode_t*& tail, const scposn_type& via,
                                      const Entry_t& exit, std::uint32_t along) {
    const auto append = [&](std::uint8_t kind, const scposn_type& position, std::uint32_t at) {
        return Append(tail,
                      {.map_id = exit.map_id,
                       .link_id = exit.link_id,
                       .maneuver = kind,
                       .node_id = gcNoId24,
                       .elevation = gcUnknownElevation,
                       .position = position},
                      at);
    };
    // The first and last entry share the position of `exit`, so the way comes back to where it
    // left the road. The via is on no link, hence without a place along one.
    UNT_TRY(append(gcOffRoad, exit.position, along));
    UNT_TRY(append(gcOffRoad, via, gcNone));
    UNT_TRY(append(gcOffRoad, via, gcNone));
    return append(gcOntoRoad, exit.position, along);
}

void Paths_t::CutBack(trk_path_head_t& head, PathNode_t* node) {
    if (node != nullptr) {
        // Counted first, because `node` may be on the very path that is given up. With A, B and C
        // in a row and a cut back to A, A goes to 2, C and B are freed, and A ends at 1.
        ++node->refs;
    }
    PathNode_t* dropped = std::exchange(head.tail, node);
    while (dropped != nullptr && --dropped->refs == 0) {
        // The parent is read first, since the free node is built in the same memory.
        void* const place = std::exchange(dropped, dropped->parent);
        avl::Insert(mFreeTree, std::construct_at(static_cast<_trk_path_free_node*>(place)),
                    gcAddressOf);
        ++mFreeCount;
    }
}

void Paths_t::defrag_paths(std::span<trk_path_head_t> heads, std::span<trk_path_head_t> others) {
    std::vector<const PathNode_t*> holes;  // rising
    // The tree has to be emptied before a node moves, because its links lie inside the holes.
    while (const _trk_path_free_node* lowest = avl::Outermost(mFreeTree, avl::Left)) {
        holes.push_back(reinterpret_cast<const PathNode_t*>(lowest));
        avl::Remove(mFreeTree, gcAddressOf(lowest), gcAddressOf);
    }
    const auto moved = [&](PathNode_t* node) {
        // A node sinks by the number of holes below it: with holes at 1 and 3, node 4 goes to 2.
        return node != nullptr ? node - (std::ranges::lower_bound(holes, node) - holes.begin())
                               : nullptr;
    };
    // Going upwards, a node lands on a hole, on a place whose node has already moved, or on
    // itself.
    for (PathNode_t& node : Nodes()) {
        if (!std::ranges::binary_search(holes, &node)) {
            node.parent = moved(node.parent);
            std::construct_at(moved(&node), PathNode_t(node));
        }
    }
    for (const std::span<trk_path_head_t> list : {heads, others}) {
        for (trk_path_head_t& head : list) {
            head.tail = moved(head.tail);
        }
    }
    mUsed -= std::exchange(mFreeCount, 0);
}

// The nodes are put in the order of travel. An entry is smaller than a node, so the route never
// overtakes the one that is read.
Status_t Paths_t::update_converted_rte(trk_path_head_t& head, Entries_t& entries) {
    defrag_paths({&head, 1});
    std::uint32_t fromEnd = 0;
    for (PathNode_t* node = std::exchange(head.tail, nullptr); node; node = node->parent) {
        // The field becomes a sort key: of three nodes the start gets 2 and the tail 0, so the
        // falling order puts the start first. The parent links mean nothing after the sort.
        node->along_pos = fromEnd++;
    }
    std::ranges::sort(Nodes(), std::greater(), &PathNode_t::along_pos);
    for (Entry_t entry : Nodes()) {
        entry.set_dynamic_delay(0);
        entry.speed = 0;
        UNT_TRY(entries.Append(entry));
    }
    return Status_t::Ok;
}

PathNode_t* Paths_t::alloc_path_node() {
    if (mFreeTree != nullptr) {
        --mFreeCount;
        return reinterpret_cast<PathNode_t*>(
            avl::Remove(mFreeTree, gcAddressOf(mFreeTree), gcAddressOf));
    }
    return FreeRoom().size() >= sizeof(PathNode_t) ? Nodes().data() + mUsed++ : nullptr;
}

Status_t Paths_t::AppendLeg(PathNode_t*& tail, const Leg_t& leg) {
    // The last node before the leg may belong to other heads too, so it must not be extended
    // below.
    const PathNode_t* const shared = tail;
    const Entry_t* const exit = leg.excursion ? ExitOf(leg) : nullptr;
    UNT_TRY(AppendStartPiece(tail, leg));
    for (const Entry_t& entry : std::span(leg.route.nodes, leg.route.node_count)) {
        if (tail != shared && KindOf(entry) == gcPlain && entry.map_id == tail->map_id &&
            entry.link_id == tail->link_id) {
            Extend(*tail, entry);
            tail->elevation = gcUnknownElevation;
            tail->split_value = 0;
        } else {
            UNT_TRY(Append(tail, entry));
        }
        if (&entry == exit) {
            UNT_TRY(create_new_path_via(tail, leg.excursion->via, entry, gcNone));
        }
    }
    if (!leg.excursion || exit != nullptr) {
        return Status_t::Ok;
    }
    return create_new_path_via(tail, leg.excursion->via, EntryAt(leg.destination, gcOffRoad),
                               leg.destination.link_dist);
}

// The node that carries the way from the leg's start to its first entry.
Status_t Paths_t::AppendStartPiece(PathNode_t*& tail, const Leg_t& leg) {
    const MDB_rte_type& route = leg.route;
    // A leg that goes nowhere adds nothing to an existing path, but an empty path still gets its
    // first node.
    if (tail != nullptr && route.base_distance == 0 && route.node_count == 0) {
        return Status_t::Ok;
    }
    const PathNode_t* lastWithLength = tail;
    while (lastWithLength != nullptr && lastWithLength->distance == 0) {
        lastWithLength = lastWithLength->parent;
    }
    const bool turnsBack = lastWithLength != nullptr && TurnsBack(lastWithLength->position, leg);
    Entry_t entry = EntryAt(leg.start, !tail ? gcOntoRoad : turnsBack ? gcTurnBack : gcPlain);
    entry.distance = route.base_distance;
    entry.travel_time = route.base_time;
    entry.cost = route.base_cost;
    return Append(tail, entry, leg.start.link_dist);
}

// gcNoId24 serves both as the mask for the link in net_ofs and as the mark for no node.
Entry_t EntryAt(const MDB_rte_goal_type& goal, std::uint8_t kind) {
    return {.map_id = goal.map_id,
            .link_id = goal.net_ofs & gcNoId24,
            .maneuver = kind,
            .node_id = gcNoId24,
            .elevation = gcUnknownElevation,
            .position = goal.posn};
}

}  // namespace unt::trk
