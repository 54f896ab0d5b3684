/*
 * Thins out a track by the Douglas-Peucker method, judging distance from the line, altitude and
 * speed together. The constructor copies what it needs of the points into two lists that stay in
 * step, and MeasureLegs() adds leg speeds and running totals. A pass splits stretches on its own
 * stack, flags the points inside those within tolerance, then compacts the lists and measures the
 * legs again. Flags go by a point's original index, so they outlast the compaction. ReduceTo()
 * repeats such passes with rising tolerances until few enough points are left.
 */
#include "UDB/tracks/simplifier.h"

#include <algorithm>
#include <bitset>
#include <cmath>
#include <limits>

#include "GLO/exception.h"
#include "THR/cancel.h"
#include "THR/progress.h"

namespace udb {

namespace {

// Every comparison with it is false, so what is unknown never raises a maximum.
constexpr double cUnknown = std::numeric_limits<double>::quiet_NaN();
// Serves as a tolerance that nothing exceeds and as the start of a search for a minimum.
constexpr double cLargest = std::numeric_limits<double>::max();

// A kind's place here is its bit in Kinds_t.
constexpr double Deviation_t::*cKinds[] = {&Deviation_t::distance, &Deviation_t::altitude,
                                           &Deviation_t::speed};
using Kinds_t = std::bitset<std::size(cKinds)>;

constexpr double cFirstAltitudeTolerance = 1.5;
constexpr Deviation_t cToleranceSteps{.distance = 10, .altitude = 1.5, .speed = 0};

double SpeedOf(double meters, double seconds) {
    return seconds > 0 ? meters / seconds : cUnknown;
}

// The straight way between two places on a plain chart of latitudes and longitudes. Beside it,
// offsets are measured along the axis that it crosses more steeply, and elsewhere from its nearer
// end. They are in semicircles of that axis.
class Chord_t {
public:
    Chord_t(const geo::Position_t& start, const geo::Position_t& end)
        : mStart(start), mNorth(NorthOfStart(end)), mEast(EastOfStart(end)) {
        mRunsEastWest = std::abs(mEast) >= std::abs(mNorth);
        // Dividing by the longer axis keeps the slope within 1. With no way north the slope stays
        // 0, which also covers two equal places, where both axes are 0.
        if (mNorth != 0) {
            mSlope = mRunsEastWest ? mNorth / mEast : mEast / mNorth;
        }
    }

    double OffsetOf(const geo::Position_t& position) const {
        const double north = NorthOfStart(position);
        const double east = EastOfStart(position);
        const double along = mRunsEastWest ? east : north;
        const double length = mRunsEastWest ? mEast : mNorth;
        if (along * length < 0) {
            return OffsetFromEnd(north, east, position);
        }
        if (std::abs(along) > std::abs(length)) {
            return OffsetFromEnd(north - mNorth, east - mEast, position);
        }
        // With the end 100 east and 50 north, a place 40 east and 35 north is |35 - 40 × 0.5| = 15
        // off.
        return std::abs(mRunsEastWest ? north - east * mSlope : east - north * mSlope);
    }

    double Meters(double offset, const geo::Position_t& at) const {
        return (mRunsEastWest ? offset : offset * std::cos(at.LatRadians())) *
               geo::gcMetersPerSemicircle;
    }

private:
    double OffsetFromEnd(double north, double east, const geo::Position_t& position) const {
        const double cosine = std::cos(position.LatRadians());
        // Offsets from a chord that runs north are in semicircles of longitude, so the cosine is
        // divided out here and multiplied in again by Meters(). At 60° of latitude, 30 north and
        // 80 east make hypot(30, 40) = 50, given as 100.
        return std::hypot(north, east * cosine) / (mRunsEastWest ? 1 : cosine);
    }
    double NorthOfStart(const geo::Position_t& position) const {
        return static_cast<double>(position.Lat()) - mStart.Lat();
    }
    double EastOfStart(const geo::Position_t& position) const {  // the short way round
        return static_cast<std::int32_t>(geo::EastwardDistance(mStart.Lon(), position.Lon()));
    }

    geo::Position_t mStart;
    double mNorth;
    double mEast;
    bool mRunsEastWest = true;
    double mSlope = 0;
};

// No more than the gradient times the distance between two places. It takes the straight way
// through the earth, which is much cheaper and rules out most points.
double LeastRise(double gradient, const glo::Vector3_t& a, const glo::Vector3_t& b) {
    constexpr double cFlatteningAtMost = 0.01;
    constexpr double cBulgeAtMost = 0.143;  // an arc is at most (1 + this × chord²) times its chord
    const glo::Vector3_t between{a.x - b.x, a.y - b.y, a.z - b.z};
    const double square = between.x * between.x + between.y * between.y + between.z * between.z;
    // The bound must not exceed the true product, so a climb takes a distance that is too short
    // and a descent one that is too long. Over a chord of 1000 m, a gradient of 0.1 gives 99 m and
    // one of -0.1 about -101 m. Between opposite places the chord is 2 radii, and 1 + 0.143 × 4 =
    // 1.572 still covers the arc of π / 2 = 1.571 chords.
    const double factor = gradient >= 0 ? 1 - cFlatteningAtMost
                                        : (1 + cFlatteningAtMost) * (1 + cBulgeAtMost * square);
    return gradient * geo::gcEarthRadius * std::sqrt(square) * factor;
}

Kinds_t KindsBeyond(const Deviation_t& deviation, const Deviation_t& tolerance) {
    Kinds_t kinds;
    for (std::size_t kind = 0; kind < kinds.size(); ++kind) {
        // A negative or unknown tolerance counts as 0, so a deviation of 0 never causes a split.
        kinds[kind] = deviation.*cKinds[kind] > std::fmax(tolerance.*cKinds[kind], 0);
    }
    return kinds;
}

void KeepLeast(Deviation_t& least, const Deviation_t& deviation, Kinds_t kinds) {
    for (std::size_t kind = 0; kind < kinds.size(); ++kind) {
        if (kinds[kind]) {
            least.*cKinds[kind] = std::min(least.*cKinds[kind], deviation.*cKinds[kind]);
        }
    }
}

}  // namespace

Simplifier_t::Simplifier_t(TrackIterator_t<true> first, TrackIterator_t<true> last) {
    const auto steps = distance(first, last);
    if (steps > std::numeric_limits<std::int32_t>::max()) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
    // `last` is itself a point to copy, not the place behind the points: four steps give five
    // samples.
    mIsRemoved.resize(steps + 1);
    mSamples.reserve(mIsRemoved.size());
    mOrigins.reserve(mIsRemoved.size());
    for (auto point = first; mSamples.size() < mIsRemoved.size(); ++point) {
        const bool hasAltitude =
            point->Altitude.IsKnown() && std::isfinite(point->Altitude.GetValue());
        const double time = point->Time.IsKnown() ? point->Time.GetValue().Seconds() : cUnknown;
        // The origin goes in first, while the number of samples is still its own index. A point
        // behind a repeat isn't at the start of its chunk's list, so `followsGap` marks just the
        // points that no leg leads to.
        mOrigins.push_back({mSamples.size(), time, point.Point() == point.Chunk()->points.begin(),
                            point->NewSegment || mSamples.empty()});
        mSamples.push_back({point->Position, point->Position.Cartesian(),
                            hasAltitude ? point->Altitude.GetValue() : cUnknown});
    }
    MeasureLegs();
}

Deviation_t Simplifier_t::DouglasFilterRec(const Deviation_t& tolerance, thr::Progress_t& progress,
                                           const thr::CancelRequested_t& cancelled) {
    struct Stretch_t {
        std::size_t first;
        std::size_t last;
        Kinds_t exceededAllAlong;  // by every stretch that this one is part of
    };
    Deviation_t least{cLargest, cLargest, cLargest};
    // A smooth track is split nearly as often in depth as it has points: too deep for recursion.
    std::vector<Stretch_t> open;
    const std::vector<std::size_t> starts = SegmentStarts();
    for (std::size_t segment = starts.size() - 1; segment > 0; --segment) {
        open.push_back({starts[segment - 1], starts[segment] - 1, Kinds_t().set()});
    }
    while (!open.empty()) {
        if (cancelled()) {
            // Leaves before the lists are compacted, with the flags of this pass still set.
            throw glo::Terminate_t(__FILE__, __LINE__);
        }
        const auto [first, last, exceededAllAlong] = open.back();
        open.pop_back();
        if (last - first < 2) {
            continue;
        }
        const auto [deviation, split] = CalcMaxDistanceFromLine(first, last);
        if (const Kinds_t exceeded = KindsBeyond(deviation, tolerance); exceeded.any()) {
            // A kind counts for the minimum only if all enclosing stretches exceeded it too. Where
            // one of them didn't, its split was due to another kind.
            KeepLeast(least, deviation, exceeded & exceededAllAlong);
            // The first half is pushed last and so comes off the stack first. Both halves have the
            // split point as an end, and ends are not flagged.
            open.push_back({split, last, exceeded & exceededAllAlong});
            open.push_back({first, split, exceeded & exceededAllAlong});
            continue;
        }
        for (std::size_t at = first + 1; at < last; ++at) {
            mIsRemoved[mOrigins[at].index] = true;
        }
        progress.Increment(static_cast<std::uint32_t>(last - first - 1));
    }
    DropRemoved();
    MeasureLegs();
    return least;
}

void Simplifier_t::ReduceTo(std::size_t limit, double distanceTolerance, thr::Progress_t& progress,
                            const thr::CancelRequested_t& cancelled) {
    const std::vector<std::size_t> starts = SegmentStarts();
    std::size_t ends = 0;
    for (std::size_t segment = 1; segment < starts.size(); ++segment) {
        // A segment keeps its two ends, or its one point. Segments of 1, 40 and 60 points need 5,
        // so a limit of 4 gives up the gaps and treats the track as one stretch.
        ends += std::min<std::size_t>(starts[segment] - starts[segment - 1], 2);
    }
    mKeepsSegments = ends <= limit;
    Deviation_t tolerance{std::fmax(distanceTolerance, 0), cFirstAltitudeTolerance, cLargest};
    while (mSamples.size() > limit) {
        const Deviation_t least = DouglasFilterRec(tolerance, progress, cancelled);
        for (const auto kind : cKinds) {
            if (tolerance.*kind < least.*kind) {
                // With a distance tolerance of 5 and a least deviation of 12, the next pass runs
                // with 22. Speed starts at cLargest and so decides nothing here.
                tolerance.*kind = least.*kind + cToleranceSteps.*kind;
            }
        }
    }
}

Simplifier_t::Measure_t Simplifier_t::CalcMaxDistanceFromLine(std::size_t first,
                                                              std::size_t last) const {
    const Sample_t& start = mSamples[first];
    const Sample_t& end = mSamples[last];
    const double speed = SpeedOf(mOrigins[last].metersSoFar - mOrigins[first].metersSoFar,
                                 mOrigins[last].secondsSoFar - mOrigins[first].secondsSoFar);
    const double length = geo::Distance(start.position, end.position);
    const double climb = end.altitude - start.altitude;
    // Between two equal places 0 avoids a division by 0. An unknown climb stays unknown, so
    // altitude isn't judged in this stretch.
    const double gradient = length > 0 || std::isnan(climb) ? climb / length : 0;
    const Chord_t chord(start.position, end.position);

    Deviation_t most;
    std::size_t split = first;
    for (std::size_t at = first + 1; at < last; ++at) {
        const auto offer = [&](double value, double& maximum) {
            // Infinite and unknown values raise nothing. The split is the last point that raised
            // any of the three maxima.
            if (value > maximum && value < cLargest) {
                maximum = value;
                split = at;
            }
        };
        const Sample_t& point = mSamples[at];
        if (at + 1 != last) {
            offer(std::abs(point.legSpeed - speed), most.speed);
        }
        const double rise = point.altitude - start.altitude;
        // The estimate is never below the exact value, so a point that it rules out needs no
        // costly Distance().
        if (rise - LeastRise(gradient, start.cartesian, point.cartesian) > most.altitude) {
            offer(rise - gradient * geo::Distance(start.position, point.position), most.altitude);
        }
        offer(chord.OffsetOf(point.position), most.distance);
    }
    most.distance = chord.Meters(most.distance, mSamples[split].position);
    return {most, split};
}

std::vector<std::size_t> Simplifier_t::SegmentStarts() const {
    std::vector<std::size_t> starts = {0};
    for (std::size_t at = 1; at < mOrigins.size(); ++at) {
        if (mKeepsSegments && mOrigins[at].beginsSegment) {
            starts.push_back(at);
        }
    }
    // The count closes the list: 10 samples with a second segment at 4 give 0, 4, 10, which stand
    // for 0 to 3 and 4 to 9.
    starts.push_back(mOrigins.size());
    return starts;
}

void Simplifier_t::DropRemoved() {
    std::size_t kept = 0;
    for (std::size_t at = 0; at < mSamples.size(); ++at) {
        if (!mIsRemoved[mOrigins[at].index]) {
            // `kept` never passes `at`, so nothing is overwritten before it was read.
            mSamples[kept] = mSamples[at];
            mOrigins[kept++] = mOrigins[at];
        }
    }
    mSamples.erase(mSamples.begin() + kept, mSamples.end());
    mOrigins.erase(mOrigins.begin() + kept, mOrigins.end());
}

// As the statistics of a track do.
void Simplifier_t::MeasureLegs() {
    for (std::size_t to = 1; to < mSamples.size(); ++to) {
        const Origin_t& before = mOrigins[to - 1];
        Origin_t& here = mOrigins[to];
        const double meters =
            here.followsGap ? 0 : geo::Distance(mSamples[to - 1].position, mSamples[to].position);
        // Times may run backwards, hence abs(). With an unknown time fmax() gives 0, so the totals
        // stay numbers and only the leg's speed is unknown.
        const double seconds =
            here.followsGap ? 0 : std::fmax(std::abs(here.time - before.time), 0);
        mSamples[to - 1].legSpeed = SpeedOf(meters, seconds);
        here.metersSoFar = before.metersSoFar + meters;
        here.secondsSoFar = before.secondsSoFar + seconds;
    }
}

}  // namespace udb
