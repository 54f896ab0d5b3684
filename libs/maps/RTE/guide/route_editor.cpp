/*
 * Puts nodes into a route's array and takes them out through a gap that is first brought to the
 * place of the change. Both changes begin with MoveGap, which carries nodes and marks across, and
 * then shift the gap's edge and the node count. Room, counted in bytes, decides whether one more
 * node fits.
 */
#include "RTE/guide/route_editor.h"

#include <algorithm>

namespace unt::guide {

RouteEditor_t::RouteEditor_t(MDB_rte_type& route, std::byte* roomEnd)
    : mRoute(route),
      mBytes(roomEnd - reinterpret_cast<std::byte*>(route.nodes)),
      mCapacity(mBytes / sizeof(Node_t)),
      mGapAt(route.node_count) {}

std::size_t RouteEditor_t::Room() const {
    return mBytes - mSetAside - size() * sizeof(Node_t);
}

Status_t RouteEditor_t::Insert(std::size_t index, Node_t node) {
    // Checked before anything moves, so Full leaves the route as it was.
    if (Room() < sizeof node) {
        return Status_t::Full;
    }
    MoveGap(index);
    mRoute.nodes[mGapAt++] = node;
    ++mRoute.node_count;
    return Status_t::Ok;
}

void RouteEditor_t::Erase(std::size_t index) {
    MoveGap(index + 1);
    // After MoveGap the marks of this node are the last ones before the gap, so the scan ends at
    // the first other index.
    for (std::size_t i = mMarksBeforeGap; i > 0 && mMarks[i - 1].index == index; --i) {
        mMarks[i - 1] = {static_cast<std::uint32_t>(index - 1), true};
    }
    --mGapAt;
    --mRoute.node_count;
}

RouteEditor_t::Mark_t RouteEditor_t::Mark(std::size_t index) {
    MoveGap(index + 1);
    mMarks.push_back({static_cast<std::uint32_t>(index), false});
    return mMarksBeforeGap++;
}

std::uint32_t RouteEditor_t::IndexOf(Mark_t mark) const {
    return mark < mMarksBeforeGap ? mMarks[mark].index : size() - mMarks[mark].index;
}

void RouteEditor_t::MoveGap(std::size_t index) {
    const std::size_t gap = mCapacity - size();
    for (; mGapAt < index; ++mGapAt) {
        mRoute.nodes[mGapAt] = mRoute.nodes[mGapAt + gap];
    }
    for (; mGapAt > index; --mGapAt) {
        mRoute.nodes[mGapAt - 1 + gap] = mRoute.nodes[mGapAt - 1];
    }
    // The step is its own inverse: with 5 nodes, index 3 becomes 2 from the end, and 2 becomes 3
    // again.
    const auto turnRound = [&](Place_t& place) { place.index = size() - place.index; };
    while (mMarksBeforeGap < mMarks.size() && IndexOf(mMarksBeforeGap) < index) {
        turnRound(mMarks[mMarksBeforeGap++]);
    }
    while (mMarksBeforeGap > 0 && IndexOf(mMarksBeforeGap - 1) >= index) {
        turnRound(mMarks[--mMarksBeforeGap]);
    }
}

}  // namespace unt::guide
