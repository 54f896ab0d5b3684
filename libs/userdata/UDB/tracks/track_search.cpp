// Finding the points of a track by place, time and distance.
#include <limits>
#include <optional>

#include "UDB/impl/projection.h"
#include "UDB/impl/spans.h"
#include "UDB/tracks/track.h"

namespace udb {

namespace {

using Iterator_t = Track_t::const_iterator;

// The nearest of the points offered; of equals the first.
struct Nearest_t {
    // Tells whether the candidate was taken, so that callers change what goes with it, such as a
    // position, only then.
    bool Offer(Iterator_t candidate, double distance) {
        const bool isNearer = distance < meters;
        if (isNearer) {
            point = candidate;
            meters = distance;
        }
        return isNearer;
    }

    Iterator_t point;
    double meters = std::numeric_limits<double>::max();
};

// Visits each point from `first` through `last` whose chunk meets the box, with the next point of
// that chunk or the end. A point that is repeated comes once for each of its chunks.
template <typename Visitor>
void ForEachNear(const ChunkedPoints_t& points, const geo::Box_t& box, Iterator_t first,
                 Iterator_t last, Visitor visit) {
    // When `last` is the end, no chunk is the last one and the walk goes through them all.
    for (auto chunk = first.Chunk(); chunk != points.Chunks().end(); ++chunk) {
        const bool isLast = chunk == last.Chunk();
        if (chunk->stats.box.Overlaps(box)) {
            // One past `last`, which is visited too, but without a next point.
            const auto stop = isLast ? std::next(last.Point()) : chunk->points.end();
            // Later chunks start at their repeat. If one chunk ends at point 100, the next one
            // visits 100 with 101, a leg for which the first has no next point.
            for (auto point = chunk == first.Chunk() ? first.Point() : chunk->points.begin();
                 point != stop; ++point) {
                const auto next = std::next(point);
                visit(points.At(chunk, point),
                      next == stop ? points.end() : points.At(chunk, next));
            }
        }
        if (isLast) {
            return;
        }
    }
}

struct TimedPoint_t {
    Iterator_t point;
    double offset;  // seconds
};

// The points with times of the first chunk that lasts until the offset, its repeat included.
std::vector<TimedPoint_t> TimedPointsAround(const ChunkedPoints_t& points, double offset) {
    double before = 0;
    auto chunk = points.Chunks().begin();
    for (; chunk != points.Chunks().end(); ++chunk) {
        // With chunks of 60 and 90 seconds and an offset of 100, the first ends at 60 and the
        // second at 150, so the second is chosen with `before` at 60. A chunk without a known time
        // is passed over.
        if (chunk->stats.totalTime && offset <= before + chunk->stats.totalTime->Seconds()) {
            break;
        }
        before += SecondsOf(chunk->stats.totalTime);
    }
    std::vector<TimedPoint_t> timed;
    if (chunk == points.Chunks().end()) {
        return timed;
    }
    for (auto point = chunk->points.begin(); point != chunk->points.end(); ++point) {
        // Counts from the first timed point of the chunk, which itself gets exactly `before`.
        const auto& base = timed.empty() ? point->Time : timed.front().point->Time;
        if (const std::optional<double> seconds = SecondsBetween(base, point->Time)) {
            timed.push_back({points.At(chunk, point), before + *seconds});
        }
    }
    return timed;
}

bool PassesThrough(const geo::Polyline_t& line, const geo::Circle_t& circle) {
    const double radius = circle.radius.Meters();
    // Positions are tested as well as legs, because a circle just past the end of a leg has no
    // foot on it. This also covers a line of one position.
    for (std::size_t at = 0; at < line.size(); ++at) {
        if (geo::Distance(line[at], circle.centre) < radius ||
            (at > 0 &&
             Projection_t(circle.centre, {line[at - 1], line[at]}).IsOnLineWithin(radius))) {
            return true;
        }
    }
    return false;
}

}  // namespace

// Finds chunks, not points, in track order. The extent is the full width of the box, so half of it
// lies to either side of the position.
std::vector<Iterator_t::Chunk_t> Track_t::ClosestPoints(const geo::Position_t& position,
                                                        const geo::Semidiff_t& extent) const {
    const geo::Box_t box = BoxAround({position, extent.Semicircles() / 2});
    std::vector<Iterator_t::Chunk_t> found;
    for (auto chunk = Points().Chunks().begin(); chunk != mPoints.Chunks().end(); ++chunk) {
        if (chunk->stats.box.Overlaps(box)) {
            found.push_back(chunk);
        }
    }
    return found;
}

// Takes the first leg along the track that fits the time, and compares distances only to choose
// between its two ends. An end with exactly that time wins whatever the distance.
Iterator_t Track_t::ClosestPoint(const geo::Position_t& position, const glo::Time_t& time) const {
    constexpr geo::Semidiff_t cExtent = 2679;  // 25 metres
    for (const auto chunk : ClosestPoints(position, cExtent)) {
        for (auto a = chunk->points.begin(), b = std::next(a); b != chunk->points.end(); a = b++) {
            if (!a->Time.IsKnown() || !b->Time.IsKnown()) {
                continue;
            }
            if (a->Time.Equal(time) || b->Time.Equal(time)) {
                return mPoints.At(chunk, a->Time.Equal(time) ? a : b);
            }
            if (a->Time.LessThan(time) && b->Time.GreaterThan(time)) {
                const bool isSecondNearer =
                    geo::Distance(position, b->Position) < geo::Distance(position, a->Position);
                return mPoints.At(chunk, isSecondNearer ? b : a);
            }
        }
    }
    return end();
}

// Points within the circle count by themselves. Where a leg passes through but starts outside,
// both its ends are offered, however far they lie: with a radius of 10 metres, a leg that passes
// at 5 with ends at 50 and 70 gives the end at 50, unless a nearer point was offered.
Iterator_t Track_t::ClosestPoint(const geo::Circle_t& circle, TrackSelection* selection) const {
    const double radius = circle.radius.Meters();
    Nearest_t nearest{end()};
    const auto offer = [&](Iterator_t point, TrackSelection kind) {
        // `selection` may be null, and keeps its value when nothing is found.
        if (nearest.Offer(point, geo::Distance(point->Position, circle.centre)) && selection) {
            *selection = kind;
        }
    };
    ForEachNear(mPoints, BoxAround(circle), begin(), end(), [&](Iterator_t point, Iterator_t next) {
        if (geo::Distance(point->Position, circle.centre) < radius) {
            offer(point, TrackSelection::Point);
        } else if (!next.IsEnd() && Projection_t(circle.centre, {point->Position, next->Position})
                                        .IsOnLineWithin(radius)) {
            offer(point, TrackSelection::LineStart);
            offer(next, TrackSelection::LineEnd);
        }
    });
    return nearest.point;
}

Track_t::iterator Track_t::ClosestPoint(const geo::Circle_t& circle, TrackSelection* selection) {
    // std::as_const picks the const overload; without it this would call itself.
    return mPoints.Mutable(std::as_const(*this).ClosestPoint(circle, selection));
}

// The point returned begins the nearest leg. With none in reach it is the end, and the distance is
// the largest double.
std::pair<Iterator_t, double> Track_t::ClosestLine(const geo::Circle_t& circle) const {
    Nearest_t nearest{end()};
    ForEachNear(mPoints, BoxAround(circle), begin(), end(), [&](Iterator_t point, Iterator_t next) {
        if (next.IsEnd()) {
            return;
        }
        const double meters = DistanceToLine(circle.centre, {point->Position, next->Position});
        if (meters <= circle.radius.Meters()) {
            nearest.Offer(point, meters);
        }
    });
    return {nearest.point, nearest.meters};
}

std::pair<Track_t::iterator, double> Track_t::ClosestLine(const geo::Circle_t& circle) {
    const auto [point, meters] = std::as_const(*this).ClosestLine(circle);
    return {mPoints.Mutable(point), meters};
}

bool Track_t::ClosestPosition(const geo::Circle_t& circle, geo::Position_t& position,
                              Iterator_t& point, double& fraction) const {
    return ClosestPosition(circle, begin(), end(), position, point, fraction);
}

// Finds the nearest place on the legs from `first` through `last`. `point` is the start of its
// leg, or the leg's end when the place is there, and `fraction` is how far the place lies from
// `point` towards the next one. On failure `position` is untouched, `point` is the end and
// `fraction` is 0.
bool Track_t::ClosestPosition(const geo::Circle_t& circle, Iterator_t first, Iterator_t last,
                              geo::Position_t& position, Iterator_t& point,
                              double& fraction) const {
    Nearest_t nearest{end()};
    const auto offer = [&](Iterator_t candidate, const geo::Position_t& place, double meters) {
        if (meters <= circle.radius.Meters() && nearest.Offer(candidate, meters)) {
            position = place;
        }
    };
    ForEachNear(mPoints, BoxAround(circle), first, last, [&](Iterator_t from, Iterator_t to) {
        if (to.IsEnd()) {  // perhaps the only point of its segment
            offer(from, from->Position, geo::Distance(circle.centre, from->Position));
            return;
        }
        const Projection_t projection(circle.centre, {from->Position, to->Position});
        if (projection.IsOnLine()) {
            offer(from, projection.foot, projection.across);
        } else {
            // The foot lies outside the leg, so one of the ends is its nearest place.
            const Iterator_t end = projection.relation == geo::Line_t::BeyondEnd ? to : from;
            offer(end, end->Position, geo::Distance(circle.centre, end->Position));
        }
    });
    point = nearest.point;
    fraction = 0;
    if (point.IsEnd()) {
        return false;
    }
    // A foot 30 metres into a leg of 120 gives 0.25. A leg without length keeps 0, which avoids a
    // division by zero.
    if (const auto leg = LegVector(point); leg && leg->distance > 0) {
        fraction = geo::Distance(point->Position, position) / leg->distance;
    }
    return true;
}

bool Track_t::IntersectsWith(const geo::Circle_t& circle) const {
    const geo::Box_t box = BoxAround(circle);
    for (const TrackLineSegment_t& segment : TrackLine()) {
        for (const TrackLinePointBlock_t& block : segment) {
            if (block.box.Overlaps(box) && PassesThrough(block.points, circle)) {
                return true;
            }
        }
    }
    return false;
}

Iterator_t Track_t::PointAtOrGreaterThanTimeOffset(const glo::TimeSpan_t& offset) const {
    glo::TimeSpan_t found;
    return PointAtOrGreaterThanTimeOffset(offset, found);
}

Iterator_t Track_t::PointAtOrGreaterThanTimeOffset(const glo::TimeSpan_t& offset,
                                                   glo::TimeSpan_t& found) const {
    // With points at 60, 90 and 120 seconds, an offset of 100 gives the one at 120. Past the
    // track's total time the list is empty, and `found` stays as it was.
    for (const TimedPoint_t& timed : TimedPointsAround(Points(), offset.Seconds())) {
        if (timed.offset >= offset.Seconds()) {
            found = glo::TimeSpan_t(timed.offset);
            return timed.point;
        }
    }
    return end();
}

Iterator_t Track_t::PointAtOrLessThanTimeOffset(const glo::TimeSpan_t& offset) const {
    glo::TimeSpan_t found;
    return PointAtOrLessThanTimeOffset(offset, found);
}

Iterator_t Track_t::PointAtOrLessThanTimeOffset(const glo::TimeSpan_t& offset,
                                                glo::TimeSpan_t& found) const {
    const double seconds = offset.Seconds();
    // Searches slightly early, so that an offset just beyond the last point still finds it.
    const std::vector<TimedPoint_t> timed = TimedPointsAround(Points(), seconds - gcSameMoment);
    auto hit = std::ranges::find_if(
        timed, [&](const TimedPoint_t& point) { return point.offset >= seconds - gcSameMoment; });
    if (seconds < 0 || hit == timed.end()) {
        return end();
    }
    // The hit is the first point that is not before the offset, give or take the tolerance. If it
    // is clearly later, the one before is wanted: for 100 between points at 90 and 120, the hit is
    // 120 and the answer 90.
    if (hit->offset > seconds + gcSameMoment && hit != timed.begin()) {
        --hit;
    }
    found = glo::TimeSpan_t(hit->offset);
    return hit->point;
}

void Track_t::PointsSurroundingTimeOffset(const glo::TimeSpan_t& offset, Iterator_t& before,
                                          Iterator_t& after, float& fraction) const {
    glo::TimeSpan_t from;
    glo::TimeSpan_t to;
    before = PointAtOrLessThanTimeOffset(offset, from);
    after = PointAtOrGreaterThanTimeOffset(offset, to);
    fraction = 0;
    if (before.IsEnd() || after.IsEnd() || size() < 2) {
        before = after = end();
    } else if (before == after) {
        // The offset hits a point. The leg ahead serves with 0, but at the end of the track or of
        // a segment it is the leg behind with 1. A point that begins a segment keeps the leg ahead
        // while there is one, since the leg behind would cross a gap as well.
        const bool beginsSegment = before == begin() || before->NewSegment;
        if ((++after).IsEnd() || (after->NewSegment && !beginsSegment)) {
            // Postfix: `after` becomes the point itself and `before` moves back one, which the
            // size test above makes possible.
            after = before--;
            fraction = 1;
        }
    } else if (to > from) {
        // An offset of 12.5 seconds between points at 10 and 20 gives 0.25.
        fraction = static_cast<float>((offset.Seconds() - from.Seconds()) /
                                      (to.Seconds() - from.Seconds()));
    }
}

glo::Optional_t<glo::TimeSpan_t> Track_t::FindTimeIntoTrackByDistance(double meters) const {
    // Written so that NaN ends here too, and like a negative distance has no result.
    if (!(meters > 0)) {
        return meters == 0 ? glo::TimeSpan_t() : glo::Optional_t<glo::TimeSpan_t>();
    }
    double walked = 0;
    auto chunk = Points().Chunks().begin();
    // For 800 metres and chunks of 500 and 700, the first is passed whole and `walked` is 500 on
    // entering the second.
    for (; chunk != mPoints.Chunks().end() && walked + chunk->stats.distance < meters; ++chunk) {
        walked += chunk->stats.distance;
    }
    if (chunk == mPoints.Chunks().end()) {
        return {};
    }
    // It has a length, so it has a leg.
    auto to = std::next(chunk->points.begin());
    const auto legLength = [&to] {
        return geo::Semidiff_t(std::prev(to)->Position, to->Position).Meters();
    };
    // With legs of 200 metres, the 800 falls in the second one, from 700 to 900. The last leg is
    // kept even when rounding leaves the sum short, so `to` stays on a point.
    for (; walked + legLength() < meters && std::next(to) != chunk->points.end(); ++to) {
        walked += legLength();
    }
    const Iterator_t legEnd = mPoints.At(chunk, to);
    // This range stops before the leg's end and so gives the time at its start; the next one takes
    // the end in.
    const Stats_t::Span_t start = Stats(begin(), legEnd).totalTime;
    const Stats_t::Span_t finish = Stats(begin(), std::next(legEnd)).totalTime;
    if (!start || !finish) {
        return {};
    }
    // Here (800 - 700) / 200 is 0.5, so times of 300 and 340 seconds give 320.
    const double share = legLength() > 0 ? (meters - walked) / legLength() : 0;
    return glo::TimeSpan_t(std::lerp(start->Seconds(), finish->Seconds(), share));
}

}  // namespace udb
