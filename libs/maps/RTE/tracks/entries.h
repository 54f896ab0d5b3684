#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "RTE/records/route.h"
#include "RTE/tracks/points.h"
#include "UNT/core/status.h"

namespace unt::trk {

using Entry_t = MDB_rte_node_id_type;

// What the conversion puts into an entry's `maneuver`. Other kinds come from the legs.
namespace entry_kind {
inline constexpr std::uint8_t gcPlain = 0;
inline constexpr std::uint8_t gcTurnBack = 4;
inline constexpr std::uint8_t gcOntoRoad = 22;
inline constexpr std::uint8_t gcOffRoad = 23;  // a straight line leads to the next entry
inline constexpr std::uint8_t gcBits = 0x1F;
}  // namespace entry_kind

constexpr std::uint8_t KindOf(const Entry_t& entry) {
    return entry.maneuver & entry_kind::gcBits;
}

// Adds the length, time and fuel of `next` to those of `entry`.
void Extend(Entry_t& entry, const Entry_t& next);

// The route that a track becomes. It grows from the start of a buffer, and whatever adds to it
// answers Full when that has no more room.
class Entries_t {
public:
    // `memory` is aligned to 16, and holds the header at least.
    explicit Entries_t(std::span<std::byte> memory);

    std::size_t size() const { return mRoute.node_count; }
    std::span<std::byte> FreeRoom() const;  // aligned to 16

    Status_t Append(const Entry_t& entry);
    Status_t build_off_road_segment(const scposn_type& position);

    // Appends as many of the points from `first` to `last` as keep their shape, and each via twice.
    Status_t save_off_road_segments(Points_t points, Index_t first, Index_t last);

    // IsPlausibleRun(), DiscardRun() and TidyRun() are about a run on the roads: the entries from
    // `first` on.

    // Not if it turns back again and again, or is short beside the way across country before it: a
    // track that only touches a road has not used it.
    bool IsPlausibleRun(std::size_t first, bool beganAtSegmentStart) const;
    void DiscardRun(std::size_t first) { mRoute.node_count = first; }
    // Takes out the turns back that come of a receiver's jitter, and merges what stays on a link.
    void TidyRun(std::size_t first);

    // Sums the totals.
    MDB_rte_type* Finish();

private:
    std::span<Entry_t> All() const { return {mRoute.nodes, size()}; }
    std::uint64_t MetresOffRoadBefore(std::size_t entry, std::uint64_t enough) const;

    MDB_rte_type& mRoute;
    std::byte* mEnd;
};

}  // namespace unt::trk
