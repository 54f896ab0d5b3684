#pragma once

#include <bit>
#include <cstddef>
#include <vector>

#include "RTE/guide/maneuver.h"
#include "UNT/core/status.h"

namespace unt::guide {

// The nodes of a route while some are put in and taken out. The free room of the route's buffer is
// a gap at the place of the last change, so a change costs only its distance from that one. The
// destructor closes the gap.
//
// A reference to a node holds until the next change.
class RouteEditor_t {
public:
    using Mark_t = std::size_t;

    RouteEditor_t(MDB_rte_type& route, std::byte* roomEnd);
    ~RouteEditor_t() { CloseGap(); }
    RouteEditor_t(const RouteEditor_t&) = delete;
    RouteEditor_t& operator=(const RouteEditor_t&) = delete;

    std::size_t size() const { return mRoute.node_count; }
    bool IsLast(std::size_t index) const { return index + 1 == size(); }
    Node_t& operator[](std::size_t index) const {
        return mRoute.nodes[index < mGapAt ? index : index + mCapacity - size()];
    }

    // Bytes that neither nodes take, nor what has been set aside for other records.
    std::size_t Room() const;
    void SetAside(std::size_t bytes) { mSetAside = bytes; }

    Status_t Insert(std::size_t index, Node_t node);
    // Takes the node out. Its marks go to the node before it.
    void Erase(std::size_t index);

    // Until the next change the route's own array is whole.
    void CloseGap() { MoveGap(size()); }

    // A mark stays with its node through all changes. They are made in the order of the nodes.
    Mark_t Mark(std::size_t index);
    std::uint32_t IndexOf(Mark_t mark) const;
    bool WasErased(Mark_t mark) const { return mMarks[mark].was_erased; }

private:
    struct Place_t {
        std::uint32_t index;  // behind the gap it counts from the end, and so needs no change
        bool was_erased;
    };

    void MoveGap(std::size_t index);

    MDB_rte_type& mRoute;
    std::size_t mBytes, mCapacity, mSetAside = 0;
    std::size_t mGapAt;
    std::vector<Place_t> mMarks;
    std::size_t mMarksBeforeGap = 0;
};

// Notices that a walk over the map, in which each node decides the next, goes round in a circle.
class LoopGuard_t {
public:
    bool HasLooped(std::uint32_t node) {
        const bool isBack = node == mRemembered;
        if (std::has_single_bit(++mSteps)) {
            mRemembered = node;
        }
        return isBack;
    }

private:
    std::uint32_t mRemembered = gcNone, mSteps = 0;
};

}  // namespace unt::guide
