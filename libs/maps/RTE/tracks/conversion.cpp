/*
 * Turns a recorded track into a route by seeking along its points for roads, and handing over to
 * FollowRoads() once some are near. Conversion_t keeps two places on the track: the point to probe
 * next, and the first point that has no entry yet. What was passed over in between is saved as
 * straight lines just before a run begins, or at the end, so the entries come in the track's
 * order. MDB_trk_2_arte_opt() checks the request, divides its buffer and translates the outcome.
 */
#include "RTE/tracks/conversion.h"

#include <algorithm>
#include <memory>

#include "RTE/assembly/route_chain.h"
#include "RTE/tracks/run.h"
#include "UNT/tile/regions/walk.h"

namespace unt {
namespace {

using namespace trk;

// Goes along the track until a road is near, and leaves it to a run from there.
class Conversion_t {
public:
    explicit Conversion_t(trk_wa_t& wa) : mWa(wa) {}

    // Needs at least two points, which the caller checks. The last point gets its own entry here,
    // so the route ends where the track does, even when a run has covered everything before it.
    Status_t Run() {
        const Index_t last = mWa.Count() - 1;
        while (mAt < last) {
            UNT_TRY(Seek());
        }
        UNT_TRY(mWa.entries.save_off_road_segments(mWa.points, mCovered, last - 1));
        return mWa.entries.build_off_road_segment(mWa.points[last]);
    }

private:
    // Probes once, and moves on.
    Status_t Seek() {
        const std::optional<Index_t> segmentStart = MoveToProbe();
        if (mAt + 1 == mWa.Count()) {
            return Status_t::Ok;
        }
        const scposn_type &point = mWa.points[mAt], &next = mWa.points[mAt + 1];
        // At a segment's start the probe is that point itself, elsewhere the middle of the step to
        // the next point. MoveToProbe() has made sure that the two points differ, so there is a
        // heading.
        const Probe_t probe{
            segmentStart ? mWa.points[*segmentStart] : Midpoint(point, next, gcFullResolution),
            HeadingOf(point, next)};
        const Status_t status = mWa.roads.find_nrst_road_alternatives(
            probe, mAt, mWa.entries.FreeRoom().size(), mRoads);
        if (status == Status_t::Ok && !mRoads.empty()) {
            // With a segment's start at point 0 this is -1, and then nothing is saved as off the
            // roads.
            return FollowRoadsFrom(segmentStart ? *segmentStart - 1 : FirstPointOfRun());
        }
        return status == Status_t::Full ? status : mWa.ReportProgress(mAt++, status);
    }

    // Passes over repeated points, and jumps to a segment's start that is about to come: the track
    // is known to be on the road there. Answers that start.
    std::optional<Index_t> MoveToProbe() {
        std::optional<Index_t> segmentStart;
        for (;; ++mAt) {
            if (const std::optional<Index_t> start = ScanForSegmentStart()) {
                segmentStart = mAt = *start;
                mWa.roads.SwitchLatchOff();
            }
            if (mAt + 1 == mWa.Count() || Masked(mWa.points[mAt], gcFullResolution) !=
                                              Masked(mWa.points[mAt + 1], gcFullResolution)) {
                return segmentStart;
            }
        }
    }

    // Each point is looked at once, so a start from which no run came does not hold the seeking up.
    std::optional<Index_t> ScanForSegmentStart() {
        constexpr Index_t cPointsAhead = 3;
        // With mAt at 10 and nothing looked at yet, this tries points 10 to 13; the next call,
        // with mAt at 11, tries only 14.
        for (mUnscanned = std::max(mUnscanned, mAt); mUnscanned <= mAt + cPointsAhead;) {
            if (mWa.Is(mUnscanned++, PointKind_t::SegmentStart)) {
                return mUnscanned - 1;
            }
        }
        return std::nullopt;
    }

    // The run starts where the earliest of its roads did. With mAt at 12, the latch from 9 and a
    // road from 7 it is 7; a road without a start changes nothing.
    Index_t FirstPointOfRun() const {
        Index_t first = mWa.roads.LatchStart().value_or(mAt);
        for (const Alternative_t& road : mRoads) {
            first = std::min(first, road.start_index.value_or(first));
        }
        return first;
    }

    // The points up to `first` must be stored before the run appends its entries. FollowRoads()
    // tells in `last` how far it came, and the seeking resumes behind that.
    Status_t FollowRoadsFrom(Index_t first) {
        UNT_TRY(mWa.entries.save_off_road_segments(mWa.points, mCovered, first));
        mWa.roads.SwitchLatchOff();
        mWa.req.ClearResults();
        Index_t last = first;
        UNT_TRY(FollowRoads(mWa, first, mRoads, last));
        mWa.roads.StartAfresh();
        mAt = mCovered = last + 1;
        return Status_t::Ok;
    }

    trk_wa_t& mWa;
    Index_t mAt = 0;
    Index_t mCovered = 0;  // the first point that the route does not stand for yet
    Index_t mUnscanned = 0;
    Alternatives_t mRoads;
};

}  // namespace

RouteCode_t MDB_trk_2_arte_opt(MDB_rte_srch_wa_type& request, const scposn_type* points,
                               std::uint32_t count, const MDB_rte_trk_2_arte_opts_type* options) {
    constexpr std::size_t cAlignment = 16;
    constexpr std::uint8_t cWholeProgress = 100, cQuarterOfIt = 25;

    request.ClearResults();
    // The top bit is only a flag: 500 | gcQuarterProgress means 500 points and progress up to 25.
    const std::uint32_t pointCount = count & ~gcQuarterProgress;
    if (pointCount < 2 || points == nullptr || request.cfg == nullptr ||
        request.map_enum_cb == nullptr) {
        return RouteCode_t::Failure;
    }
    void* place = request.buffer.data();
    std::size_t size = request.buffer.size();
    // Asks for room for both types at once, so the subtraction below cannot go under zero and
    // still leaves space for the MDB_rte_type that Entries_t puts first.
    if (!std::align(cAlignment, sizeof(MDB_rte_type) + sizeof(trk_wa_t), place, size)) {
        return RouteCode_t::Full;
    }
    const bool isExact = options != nullptr && options->exact_track;
    trk_wa_t wa{request,
                {points, pointCount},
                isExact,
                count == pointCount ? cWholeProgress : cQuarterOfIt,
                RoadFinder_t(request, isExact),
                Entries_t({static_cast<std::byte*>(place), size - sizeof(trk_wa_t)})};
    if (const Status_t status = Conversion_t(wa).Run(); status != Status_t::Ok) {
        return status == Status_t::Cancelled ? RouteCode_t::Failure : CodeOf(status);
    }
    request.route = wa.entries.Finish();
    request.route_size = SizeOfRoute(*request.route);
    return RouteCode_t::Ok;
}

}  // namespace unt
