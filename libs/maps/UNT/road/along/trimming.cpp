/*
 * Cuts a line of points to the two ends of a way, and keeps the splits on it in step with each
 * change to the points. A split lies on a point or part of the way to the next, and its value
 * belongs to the way that leads up to it from the split before. TakeSplits starts the list anew
 * from positions, and the editing methods then shift, drop or mirror its entries. EncodeSplits
 * comes last, since it overwrites the low bits of the coordinates and adds the splits as points.
 */
#include "UNT/road/along/trimming.h"

#include <algorithm>
#include <utility>

#include "UNT/core/bytes.h"
#include "UNT/core/math/geometry.h"

namespace unt {
namespace {

// Points that are nearer to each other count as one.
constexpr std::uint32_t cSamePoint = 257;

// An eight-bit value is halved between the low bits of latitude and longitude.
constexpr unsigned cValueBits = 4;

bool IsSet(const scposn_type& position) {
    return position.lat != gcUnsetLat;
}

MDB_2d_split_type SplitAtPoint(std::size_t index, std::uint8_t value) {
    return {static_cast<std::uint16_t>(index), 0, value};
}

// At the place of the line that is nearest to `position`.
MDB_2d_split_type SplitNear(const std::vector<scposn_type>& points, const scposn_type& position,
                            std::uint8_t value) {
    // Stays at the first point when the line has no segment. Of segments equally near, the first
    // wins.
    MDB_2d_split_type split = SplitAtPoint(0, value);
    std::uint32_t best = gcNone;
    for (std::size_t i = 0; i + 1 < points.size(); ++i) {
        const scposn_type &from = points[i], &to = points[i + 1];
        scposn_type nearest;
        const std::uint32_t distance =
            mdb_nearest_segpnt(from, to, position, nearest, CosOfLatitude(position.lat));
        if (distance < best) {
            best = distance;
            // Near a segment's end the split moves onto the next point with no fraction, so close
            // to point 4 in segment 3 it becomes 4 and not 3 with a large fraction.
            const bool isAtEnd = MDB_flat_dist(nearest, to) < cSamePoint;
            const bool isAtPoint = isAtEnd || MDB_flat_dist(from, nearest) < cSamePoint;
            split = SplitAtPoint(isAtEnd ? i + 1 : i, value);
            split.frac = isAtPoint ? 0 : get_splits_ratio(from, nearest, to);
        }
    }
    return split;
}

}  // namespace

// Going backwards, the way with a split's value ends where the split before it lies.
void SplitLine_t::Reverse() {
    std::ranges::reverse(points);
    const std::size_t last = points.size() - 1;
    MDB_2d_split_type before;
    for (MDB_2d_split_type& split : splits) {
        // Each value moves to the mirrored place of the split before it, and the first to the
        // line's new end. On the points 0 to 5, splits at 2 with value 7 and at 5 with value 9
        // become 3 with 9 and 5 with 7.
        MDB_2d_split_type mirrored =
            SplitAtPoint(last - std::min<std::size_t>(before.seg, last), split.val);
        // A place between the old points 1 and 2 of 0 to 5 lies between the new points 3 and 4, so
        // it counts from 3 with the rest of the fraction.
        if (before.frac != 0 && mirrored.seg > 0) {
            --mirrored.seg;
            mirrored.frac = gcWholeSegment - before.frac;
        }
        before = std::exchange(split, mirrored);
    }
    // Puts them back in ascending order, which EndAt and EncodeSplits rely on.
    std::ranges::reverse(splits);
}

void SplitLine_t::EndAt(std::size_t last, const scposn_type& onLink, const scposn_type& end) {
    split_edge_type edge;
    if (last + 1 < points.size()) {
        const auto closing =
            std::ranges::find_if(splits, [=](auto split) { return split.seg >= last; });
        if (closing != splits.end()) {
            // The split's place and the value behind it are noted before the cut, as both the
            // split and the points that it lies between are about to change.
            if (closing->seg == last) {
                const auto next = closing + 1 != splits.end() ? closing + 1 : closing;
                edge = {true, PlaceOfSplit(points, *closing), next->val};
            }
            *closing = SplitAtPoint(last, closing->val);
            splits.erase(closing + 1, splits.end());
        }
        points.resize(last + 1);
    }
    if (IsSet(onLink)) {
        lbuf_pushback(points, onLink, splits, edge);
    }
    lbuf_pushback(points, end, splits, edge);
}

void SplitLine_t::StartAt(const scposn_type& start, const scposn_type& onLink, std::size_t first) {
    if (first >= 1 && first < points.size()) {
        // Keeps one point before `first`, so with 3 the old point 2 comes to the front and a split
        // at 5 moves to 3.
        const std::size_t dropped = first - 1;
        points.erase(points.begin(), points.begin() + dropped);
        // Has to come before the subtraction, which would wrap around for these.
        std::erase_if(splits, [=](auto split) { return split.seg < dropped; });
        for (MDB_2d_split_type& split : splits) {
            split.seg -= dropped;
        }
        lbuf_front(points, start, splits);
    } else if (points.empty() || points.front() != start) {
        lbuf_pushinsert(points, 0, start, splits);
    }
    if (IsSet(onLink)) {
        lbuf_pushinsert(points, 1, onLink, splits);
    }
}

// One that lies before the line is left out, and one behind it ends the line.
void SplitLine_t::TakeSplits(const split_spec_type& spec) {
    splits.clear();
    for (const auto& [position, value] :
         {std::pair(spec.pos1, spec.val1), {spec.pos2, spec.val2}}) {
        // An unset position gives a split at the very beginning, which the test below drops too.
        // The two are not sorted, so `pos1` has to come first along the line.
        const MDB_2d_split_type split =
            IsSet(position) ? SplitNear(points, position, value) : MDB_2d_split_type();
        if (split.seg != 0 || split.frac != 0) {
            splits.push_back(split);
        }
    }
    // Only whether `vtx_pos` is set counts, not where it lies: its value goes to the end of the
    // line.
    if (IsSet(spec.vtx_pos)) {
        splits.push_back(SplitAtPoint(points.size() - 1, spec.vtx_val));
    }
}

void SplitLine_t::EncodeSplits(std::size_t limit) {
    // Counts each split as a point of its own, though one without a fraction adds none.
    if (points.size() + splits.size() >= limit) {
        splits.clear();
    }
    std::vector<scposn_type> coded;
    const auto add = [&](const scposn_type& at, std::int32_t value) {
        constexpr std::int32_t cLow = (1 << cValueBits) - 1;
        // The value 90 is 5 * 16 + 10, so the latitude gets 5 and the longitude 10.
        coded.push_back(
            {(at.lat & ~cLow) | value >> cValueBits, (at.lon & ~cLow) | (value & cLow)});
    };
    std::size_t next = 0;
    for (const MDB_2d_split_type& split : splits) {
        for (; next <= split.seg && next < points.size(); ++next) {
            add(points[next], split.val);
        }
        // Also holds for a second split in the same segment, where the loop above adds nothing.
        if (split.frac != 0 && split.seg + 1u == next && next < points.size()) {
            add(PlaceOfSplit(points, split), split.val);
        }
    }
    for (; next < points.size(); ++next) {
        add(points[next], 0);
    }
    points.assign(coded.begin(), coded.end());
}

}  // namespace unt
