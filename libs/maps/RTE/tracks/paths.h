#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>

#include "RTE/tracks/entries.h"
#include "UNT/road/goal.h"

namespace unt::trk {

// An entry of a route that is not chosen yet.
struct _trk_path_node_id : Entry_t {
    std::uint32_t along_pos = gcNone;  // on its link, if that is known
    _trk_path_node_id* parent = nullptr;
    std::uint8_t refs = 0;  // the nodes and heads that point at it
};
using PathNode_t = _trk_path_node_id;

// The best way that is known along the track so far to one of a probe's alternatives.
struct trk_path_head_t {
    MDB_rte_goal_type goal;
    std::uint64_t cost = 0;      // its metres, and more for each probe that lay beside it
    PathNode_t* tail = nullptr;  // null while the path is empty
};

// A route between two goals, by which a path grows.
struct Leg_t {
    const MDB_rte_type& route;
    const MDB_rte_goal_type& start;
    const MDB_rte_goal_type& destination;

    // The path leaves the road for the via where the leg comes nearest to `exit`.
    struct Excursion_t {
        scposn_type via{}, exit{};
    };
    std::optional<Excursion_t> excursion{};
};

// The paths of all heads, as a tree in the caller's memory: they share their beginnings, and a node
// is freed with the last path that uses it. Whatever adds nodes answers Full without room.
class Paths_t {
public:
    // `memory` is aligned to 16.
    explicit Paths_t(std::span<std::byte> memory) : mMemory(memory) {}

    // What lies above the nodes. A leg may be searched there.
    std::span<std::byte> FreeRoom() const { return mMemory.subspan(mUsed * sizeof(PathNode_t)); }
    bool IsMostlyFree() const { return mUsed < 2 * mFreeCount; }

    // Gives `head`, which has none, the path of `from` and then the leg. `route` lies in the free
    // room, and is moved out of the way. After a failure the head still has no path.
    Status_t create_new_path(trk_path_head_t& head, const trk_path_head_t& from,
                             MDB_rte_type& route,
                             const std::optional<Leg_t::Excursion_t>& excursion);

    Status_t Append(PathNode_t*& tail, const Entry_t& entry, std::uint32_t along = gcNone);

    // Leads from the place of `exit` straight to the via and back onto the road. `tail` is a
    // head's, or the `parent` of a node.
    Status_t create_new_path_via(PathNode_t*& tail, const scposn_type& via, const Entry_t& exit,
                                 std::uint32_t along);

    // Makes the path end at an earlier one of its nodes.
    void CutBack(trk_path_head_t& head, PathNode_t* node);
    void delete_path(trk_path_head_t& head) { CutBack(head, nullptr); }

    // Moves the nodes together. The two lists hold all heads that have a path.
    void defrag_paths(std::span<trk_path_head_t> heads, std::span<trk_path_head_t> others = {});

    // Appends the path of the only head that has one. The route may overwrite the nodes, which
    // directly follow it, so this is the last that can be done with them.
    Status_t update_converted_rte(trk_path_head_t& head, Entries_t& entries);

private:
    struct _trk_path_free_node {
        _trk_path_free_node *left = nullptr, *right = nullptr;
        std::int8_t balance = 0;
    };

    PathNode_t* alloc_path_node();
    Status_t AppendLeg(PathNode_t*& tail, const Leg_t& leg);
    Status_t AppendStartPiece(PathNode_t*& tail, const Leg_t& leg);
    std::span<PathNode_t> Nodes() const {
        return {reinterpret_cast<PathNode_t*>(mMemory.data()), mUsed};
    }

    std::span<std::byte> mMemory;
    _trk_path_free_node* mFreeTree = nullptr;  // by address
    std::size_t mUsed = 0;                     // with the free ones
    std::size_t mFreeCount = 0;
};

// An entry at the goal, on its link and at no node.
Entry_t EntryAt(const MDB_rte_goal_type& goal, std::uint8_t kind);

}  // namespace unt::trk
