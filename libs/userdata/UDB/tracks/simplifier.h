#pragma once

#include <cstddef>
#include <vector>

#include "GLO/solid.h"
#include "UDB/tracks/track_iterator.h"

namespace thr {
class CancelRequested_t;
class Progress_t;
}  // namespace thr

namespace udb {

// How far the points of a stretch stray from the straight way between its ends.
struct Deviation_t {
    double distance = 0;  // metres to either side, or beyond an end
    double altitude = 0;  // metres above the straight slope; dips don't count
    double speed = 0;     // metres a second, of a leg against the whole stretch
};

// Finds the points that a track can do without, by the Douglas-Peucker method: a stretch that
// strays too far is split in two, and one that doesn't keeps only its ends.
//
// Each segment is thinned by itself and keeps both its ends.
//
// It works on a flat copy of what it needs and leaves the track alone.
class Simplifier_t {
public:
    struct Measure_t {
        Deviation_t deviation;
        std::size_t split;  // the last point that raised any of the three
    };

    Simplifier_t(TrackIterator_t<true> first, TrackIterator_t<true> last);  // both included

    // One pass over what is left. Gives the least deviations that still forced a split: the largest
    // double for a kind that forced none. A negative tolerance counts as 0.
    Deviation_t DouglasFilterRec(const Deviation_t& tolerance, thr::Progress_t& progress,
                                 const thr::CancelRequested_t& cancelled);
    // Passes with growing tolerances, until at most `limit` points are left; that is 2 or more.
    // When the segments have more ends than that, they are thinned as one.
    void ReduceTo(std::size_t limit, double distanceTolerance, thr::Progress_t& progress,
                  const thr::CancelRequested_t& cancelled);
    // Measures the stretch between two of the points that are left, by their numbers among those.
    Measure_t CalcMaxDistanceFromLine(std::size_t first, std::size_t last) const;

    const std::vector<bool>& Removed() const { return mIsRemoved; }  // for each point given

private:
    struct Sample_t {
        geo::Position_t position;
        glo::Vector3_t cartesian;
        double altitude;      // NaN when it can't be used
        double legSpeed = 0;  // to the next one; NaN when unknown
    };
    // What is only needed at the ends of a stretch, and between passes.
    struct Origin_t {
        std::size_t index;
        double time;  // NaN when unknown
        bool followsGap;
        bool beginsSegment;
        double metersSoFar = 0;
        double secondsSoFar = 0;
    };

    std::vector<std::size_t> SegmentStarts() const;  // also behind the last
    void DropRemoved();
    void MeasureLegs();

    std::vector<Sample_t> mSamples;
    std::vector<Origin_t> mOrigins;
    std::vector<bool> mIsRemoved;
    bool mKeepsSegments = true;
};

}  // namespace udb
