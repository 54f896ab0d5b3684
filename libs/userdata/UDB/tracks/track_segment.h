#pragma once

#include <list>

#include "UDB/tracks/stretch_stats.h"

namespace udb {

// Trackpoints, and always the statistics of all of them. Adding at either end costs one leg; every
// other edit recalculates.
class TrackSegment_t {
public:
    using Stats_t = StretchStats_t;
    using iterator = std::list<Trackpoint_t>::iterator;
    using const_iterator = std::list<Trackpoint_t>::const_iterator;

    TrackSegment_t() = default;
    explicit TrackSegment_t(const Trackpoint_t& point) { push_back(point); }

    void push_back(const Trackpoint_t& point);
    void push_front(const Trackpoint_t& point);
    iterator insert(const_iterator where, const Trackpoint_t& point);
    iterator erase(iterator point) { return erase(point, std::next(point)); }
    iterator erase(iterator first, iterator last);
    void splice(const_iterator where, TrackSegment_t& other, const_iterator first,
                const_iterator last);

    void RecalcStats() { stats = CalcStats(points.begin(), points.end()); }
    Stats_t CalcStats(const_iterator first, const_iterator last) const;  // with the point at `last`
    Stats_t Stats(const_iterator first, const_iterator last) const;      // without it

    bool equal(const TrackSegment_t& other) const { return points == other.points; }
    bool FuzzyEquals(const TrackSegment_t& other) const;

    std::list<Trackpoint_t> points;  // whoever changes them directly calls RecalcStats()
    Stats_t stats;
};

}  // namespace udb
