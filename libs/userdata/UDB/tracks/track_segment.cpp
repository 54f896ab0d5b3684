/*
 * Edits a list of trackpoints and keeps their statistics in step. Adding at an end only adds a leg
 * to the sum, while inserting, erasing and splicing go through RecalcStats(), which walks the
 * whole list with CalcStats(). Stats() answers for a part of the list, and returns the kept sum
 * when that part is everything.
 */
#include "UDB/tracks/track_segment.h"

#include <algorithm>

namespace udb {

// A first point comes with a leg to itself, so that there are as many legs as points.
void TrackSegment_t::push_back(const Trackpoint_t& point) {
    // Comes before the point is stored, while back() is still the one before it.
    stats.AddLeg(points.empty() ? point : points.back(), point);
    points.push_back(point);
}

void TrackSegment_t::push_front(const Trackpoint_t& point) {
    stats.add_front(Stats_t(point, points.empty() ? point : points.front()));
    points.push_front(point);
}

TrackSegment_t::iterator TrackSegment_t::insert(const_iterator where, const Trackpoint_t& point) {
    const iterator inserted = points.insert(where, point);
    RecalcStats();
    return inserted;
}

TrackSegment_t::iterator TrackSegment_t::erase(iterator first, iterator last) {
    if (first != last) {
        points.erase(first, last);
        RecalcStats();
    }
    return last;
}

void TrackSegment_t::splice(const_iterator where, TrackSegment_t& other, const_iterator first,
                            const_iterator last) {
    points.splice(where, other.points, first, last);
    RecalcStats();
    other.RecalcStats();
}

StretchStats_t TrackSegment_t::CalcStats(const_iterator first, const_iterator last) const {
    Stats_t sum;
    for (; first != last; ++first) {
        const auto next = std::next(first);
        sum.AddLeg(*first, next == points.end() ? *first : *next);
    }
    // From A to C of four points, the legs AB and BC count A and B; C is added here.
    if (last != points.end()) {
        ++sum.pointCount;
    }
    return sum;
}

StretchStats_t TrackSegment_t::Stats(const_iterator first, const_iterator last) const {
    if (first == points.begin() && last == points.end()) {
        return stats;
    }
    // CalcStats() includes its last point, so it gets the one before `last`.
    return first == last ? Stats_t() : CalcStats(first, std::prev(last));
}

bool TrackSegment_t::FuzzyEquals(const TrackSegment_t& other) const {
    return std::ranges::equal(points, other.points, &Trackpoint_t::FuzzyEquals);
}

}  // namespace udb
