/*
 * Keeps the splits of a line, places where its value changes, in step with the line while points
 * are appended, inserted or moved. A split is a segment number and a fraction of that segment, and
 * its value holds on the way up to it. The last split therefore travels with the end of the line.
 * Each change to the points adjusts the splits first, because the new fractions are measured
 * against the old neighbours. splits_special then reads the values around one point, in the
 * direction of travel.
 */
#include "UNT/core/math/splits.h"

#include <algorithm>

#include "UNT/core/math/geometry.h"

namespace unt {

namespace {

using Line_t = std::span<const scposn_type>;

std::uint8_t Fraction(float part, float whole) {
    // The half added before the cast rounds to the nearest. A segment without length gives 0.
    return whole == 0 ? 0 : static_cast<std::uint8_t>(part / whole * gcWholeSegment + 0.5f);
}

// The place `frac` on a segment, seen on what is left of it from `cut` on.
std::uint8_t FractionBehind(std::uint8_t cut, std::uint8_t frac) {
    return Fraction(frac - cut, gcWholeSegment - cut);
}

void SettleEdge(const scposn_type& last, const scposn_type& next, const split_edge_type& edge,
                Splits_t& splits) {
    MDB_2d_split_type& split = splits.back();
    const auto nextSegment = static_cast<std::uint16_t>(split.seg + 1);
    // An edge at or past the new point does not divide this segment: the split moves on to the
    // point and keeps its value.
    if (MDB_flat_dist(last, edge.edge_pos) >= MDB_flat_dist(last, next)) {
        split = {nextSegment, 0, split.val};
        return;
    }
    // The old value now ends at the edge, and a new split at the new point carries the edge's
    // value on. When the list is full the new split is left out, and the old one stays at the
    // edge.
    split.frac = get_splits_ratio(last, edge.edge_pos, next);
    if (splits.size() < gcMaxSplits) {
        splits.push_back({nextSegment, 0, edge.edge_val});
    }
}

void DivideSegment(std::uint8_t cut, MDB_2d_split_type& split) {
    // With the cut at half, a split at a quarter moves to half of the first part. A split exactly
    // at the cut becomes the start of the second.
    if (split.frac < cut) {
        split.frac = Fraction(split.frac, cut);
    } else {
        split.frac = FractionBehind(cut, split.frac);
        ++split.seg;
    }
}

void MoveFirstSplit(Line_t line, const scposn_type& newStart, Splits_t& splits) {
    MDB_2d_split_type& split = splits.front();
    // The first segment gets longer. A split at 0 stays at the start, while any other keeps its
    // place on the ground and gets a new fraction.
    if (MDB_flat_dist(newStart, line[1]) > MDB_flat_dist(line[0], line[1])) {
        if (split.frac > 0) {
            split.frac = get_splits_ratio(newStart, PlaceOfSplit(line, split), line[1]);
        }
        return;
    }
    const std::uint8_t cut = get_splits_ratio(line[0], newStart, line[1]);
    // The new start has passed this split, so its value no longer occurs on the line. `cut` is at
    // least 1, so a split at 0 goes too.
    if (split.frac < cut) {
        splits.erase(splits.begin());
    } else {
        split.frac = FractionBehind(cut, split.frac);
    }
}

// Of the two that meet at the point.
std::size_t NearerSegment(Line_t line, std::size_t index, const scposn_type& position,
                          std::int32_t cosLat) {
    // The first and last point have a single segment, so there is nothing to compare.
    if (index == 0 || index + 1 == line.size()) {
        return index == 0 ? 0 : index - 1;
    }
    const auto distance = [&](std::size_t segment) {
        scposn_type nearest;
        return mdb_nearest_segpnt(line[segment], line[segment + 1], position, nearest, cosLat);
    };
    // On a tie the earlier segment is taken.
    return distance(index) < distance(index - 1) ? index : index - 1;
}

bool TravelsBackward(Line_t line, std::size_t index, const scposn_type& from,
                     const scposn_type& to) {
    const std::int32_t cosLat = mdb_fxd_cos_s32(from.lat);
    const std::size_t fromSegment = NearerSegment(line, index, from, cosLat);
    const std::size_t toSegment = NearerSegment(line, index, to, cosLat);
    if (fromSegment != toSegment) {
        return fromSegment > toSegment;
    }
    return MDB_flat_dist(from, line[index]) < MDB_flat_dist(to, line[index]);
}

void FindValueAtPoint(Line_t line, std::size_t index, const Splits_t& splits, bool isBackward,
                      split_spec_type& spec) {
    const std::size_t firstBeyond = isBackward ? index : index + 1;
    const auto beyond = std::ranges::find_if(
        splits, [=](const MDB_2d_split_type& split) { return split.seg >= firstBeyond; });
    // Leaves the vertex fields as they were created.
    if (splits.empty() || (isBackward && beyond == splits.end())) {
        return;
    }
    // Backwards this picks the split just before the first one beyond, or that one itself when
    // none comes before it. Forwards it picks the first one beyond, or the last split when there
    // is none.
    const bool takesPrevious = isBackward ? beyond != splits.begin() : beyond == splits.end();
    spec.vtx_pos = line[index];
    spec.vtx_val = (takesPrevious ? beyond - 1 : beyond)->val;
}

}  // namespace

scposn_type PlaceOfSplit(Line_t line, const MDB_2d_split_type& split) {
    // Needs a segment that begins at `split.seg`. A split at the very end of the line has none.
    const scposn_type& start = line[split.seg];
    const scposn_type& end = line[split.seg + 1];
    return {start.lat + MDB_scale_s32(end.lat - start.lat, split.frac, gcWholeSegment),
            start.lon + MDB_scale_s32(end.lon - start.lon, split.frac, gcWholeSegment)};
}

std::uint8_t get_splits_ratio(const scposn_type& a, const scposn_type& b, const scposn_type& c) {
    // At least 1 on both sides, so the sum is never 0. The two distances are added up, so `b` need
    // not lie exactly between `a` and `c`.
    const auto before = static_cast<float>(std::max(MDB_flat_dist(a, b), 1u));
    const auto after = static_cast<float>(std::max(MDB_flat_dist(b, c), 1u));
    // Never 0, since a fraction of 0 stands for the start of a segment and, at the last point, for
    // a split that still moves with the end.
    return std::max<std::uint8_t>(Fraction(before, before + after), 1);
}

void lbuf_pushback(std::vector<scposn_type>& line, const scposn_type& point, Splits_t& splits,
                   split_edge_type& edge) {
    // An empty line only takes the point, and a pending edge stays pending until there is a
    // segment to place it on.
    if (!line.empty() && !splits.empty()) {
        if (edge.pending) {
            SettleEdge(line.back(), point, edge, splits);
            edge.pending = false;
        } else if (splits.back().seg == line.size() - 1 && splits.back().frac == 0) {
            // The last split sits on the old end and goes along to the new one.
            ++splits.back().seg;
        }
    }
    line.push_back(point);
}

void lbuf_pushinsert(std::vector<scposn_type>& line, std::size_t index, const scposn_type& point,
                     Splits_t& splits) {
    index = std::min(index, line.size());
    // Has to run before the insertion, while `line[split.seg]` and `line[index]` are still the
    // ends of the segment being divided.
    for (MDB_2d_split_type& split : splits) {
        if (split.seg >= index) {
            // Segments from the insertion on move up by one. Only the segment just before it is
            // divided, and appending at the end divides none.
            ++split.seg;
        } else if (split.seg + 1u == index && index < line.size()) {
            DivideSegment(get_splits_ratio(line[split.seg], point, line[index]), split);
        }
    }
    line.insert(line.begin() + index, point);
}

void lbuf_front(std::vector<scposn_type>& line, const scposn_type& point, Splits_t& splits) {
    // The split is moved while `line.front()` is still the old start, which MoveFirstSplit
    // compares with the new one.
    if (line.size() >= 2 && !splits.empty() && splits.front().seg == 0) {
        MoveFirstSplit(line, point, splits);
    }
    if (!line.empty()) {
        line.front() = point;
    }
}

split_spec_type splits_special(Line_t line, std::size_t index, const Splits_t& splits,
                               const scposn_type& from, const scposn_type& to) {
    split_spec_type spec;
    if (index >= line.size()) {
        return spec;
    }
    const bool isBackward = TravelsBackward(line, index, from, to);
    for (std::size_t i = 0; i < splits.size(); ++i) {
        const bool endsAtPoint = splits[i].seg + 1u == index;
        // A split on the last point begins no segment, and PlaceOfSplit would read past the end of
        // the line.
        const bool beginsAtPoint = splits[i].seg == index && index + 1 < line.size();
        if (!endsAtPoint && !beginsAtPoint) {
            continue;
        }
        // Backwards the value is that of the next split. The last has only its own.
        const std::uint8_t value = splits[isBackward ? std::min(i + 1, splits.size() - 1) : i].val;
        // Forwards the segment before the point is met first, backwards the one after it. When a
        // segment holds several splits, the last one in the list remains.
        const bool comesFirst = endsAtPoint != isBackward;
        (comesFirst ? spec.pos1 : spec.pos2) = PlaceOfSplit(line, splits[i]);
        (comesFirst ? spec.val1 : spec.val2) = value;
    }
    FindValueAtPoint(line, index, splits, isBackward, spec);
    return spec;
}

}  // namespace unt
