// The fields of a track, its points and their edits.
#include "UDB/tracks/track.h"

#include <algorithm>
#include <functional>

#include "UDB/impl/lists.h"
#include "UDB/registry.h"
#include "UDB/tracks/simplifier.h"
#include "UDB/values/tolerances.h"

namespace udb {

namespace {

bool KeepsSegments() {
    return Registry().mSegmentHandling.Get() == SegmentHandling_t::KeepSegments;
}

// The cheap comparisons come first: different sizes settle it before any point is looked at. The
// marks are compared here, so isSamePoint, a member function or a lambda, only has to judge the
// points themselves.
template <typename Comparison>
bool AreSame(const Track_t& a, const Track_t& b, Comparison isSamePoint) {
    return a.Color() == b.Color() && a.Links() == b.Links() && a.size() == b.size() &&
           std::equal(a.begin(), a.end(), b.begin(), b.end(),
                      [&](const Trackpoint_t& p, const Trackpoint_t& q) {
                          return p.NewSegment == q.NewSegment && std::invoke(isSamePoint, p, q);
                      });
}

// The points that were found dispensable go even when the work is cut short.
template <typename Work, typename Finish>
void Simplify(ChunkedPoints_t& points, Track_t::iterator first, Track_t::iterator last, Work work,
              Finish finish) {
    // Works on its own copy, so the track stays as it is until close() erases the flagged points
    // in one go.
    Simplifier_t simplifier(first, last);
    const auto close = [&] {
        points.Erase(first, simplifier.Removed());
        finish();
    };
    // A cancel arrives here as an exception too. The track is brought into order first, and then
    // the exception goes on to the caller.
    try {
        work(simplifier);
    } catch (...) {
        close();
        throw;
    }
    close();
}

}  // namespace

// Passes the point straight on; the flag has no effect.
bool NullFilter_t::Filter(Track_t& track, const Trackpoint_t& point, bool) {
    track.push_back(point);
    return false;
}

void Track_t::AddLinks(const Links_t& links) {
    Append(mLinks, links);
}

void Track_t::RemoveLinks(const Links_t& links) {
    RemoveFirstOfEach(mLinks, links);
}

void Track_t::ReplaceLink(const std::wstring& oldLink, const std::wstring& newLink) {
    ReplaceFirst(mLinks, oldLink, newLink);
}

void Track_t::StartingLine(const StartingLine_t& line) {
    mStartingLine = line;
    WidenBoxByStartingLine();
}

// Device values override computed ones, so what was computed before no longer holds, although the
// points are the same.
void Track_t::DeviceStats(const glo::Optional_t<DeviceTrackStats_t>& stats) {
    mDeviceStats = stats;
    mIsSummaryCurrent = mAreStatsCurrent = false;
}

void Track_t::AddMovieTimeIndex(unsigned int movieTime,
                                const glo::Optional_t<unsigned int>& trackTime,
                                unsigned int trackSegmentIndex) {
    const MovieTimeIndex_t index{movieTime, trackTime, trackSegmentIndex};
    // Only an entry that agrees in all three values is a duplicate; the same movie time with
    // another segment index is added.
    if (std::ranges::find(mMovieTimeIndexes, index) == mMovieTimeIndexes.end()) {
        mMovieTimeIndexes.push_back(index);
    }
}

bool Track_t::empty() const {
    return size() == 0;
}

std::size_t Track_t::size() const {
    // A current summary answers without reading the side file. When only positions could be had,
    // the summary is still the stored one and need not match the points at hand, so those are
    // counted.
    return mIsSummaryCurrent && !mHasOnlyPositions ? mSummary.pointCount : Points().size();
}

const Trackpoint_t& Track_t::operator[](std::size_t index) const {
    // Loads first, because that can change which of its two sources size() uses. The check must
    // hold for the points that begin() walks.
    if (LazyLoadSegments(); index >= size()) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
    return *(begin() + index);
}

bool Track_t::InOrder(const_iterator a, const_iterator b) {
    return !a.IsEnd() && !b.IsEnd() && a.IsOfSameTrack(b) && a.Index() < b.Index();
}

// A gap makes no difference here: the last point of a segment gets the vector to the first of the
// next.
std::unique_ptr<geo::Vector_t> Track_t::LegVector(const_iterator point) const {
    base::Assert(!point.IsEnd());
    const const_iterator next = std::next(point);
    return next.IsEnd()
               ? nullptr
               : std::make_unique<geo::Vector_t>(geo::Line_t(point->Position, next->Position));
}

// Leaves the device's values alone, unlike insert(). A further point can only add kinds of values,
// so the metadata is extended rather than dropped; that comes after PointsChanged(), which may
// declare it stale.
void Track_t::push_back(const Trackpoint_t& point, bool) {
    Points().Append(point);
    PointsChanged();
    UpdateMetaData(point);
}

Track_t::iterator Track_t::insert(iterator where, const Trackpoint_t& point, bool recalc) {
    DropDeviceStats();
    if (where.IsEnd()) {
        push_back(point);
        return std::prev(end());
    }
    const iterator inserted = Points().Insert(where, point);
    PointsChanged();
    UpdateMetaData(point);
    if (recalc) {
        RecalcStats();
    }
    return inserted;
}

void Track_t::update(iterator where, const Trackpoint_t& point, bool recalc) {
    base::Assert(!where.IsEnd());
    DropDeviceStats();
    Points().Replace(where, point);
    PointsChanged();
    // The replaced point may have been the only one with a heart rate, say, so the metadata has to
    // be gathered anew.
    mIsMetaDataCurrent = false;
    if (recalc) {
        RecalcStats();
    }
}

Track_t::iterator Track_t::erase(iterator first, iterator last, bool recalc) {
    DropDeviceStats();
    // The number outlasts the erasing and the defragmenting in FinishEdit(), which an iterator
    // need not. Erasing points 3 to 5 of ten returns number 3, which was number 6 before.
    const auto index = first.Index();
    mPoints.Erase(first, last);
    FinishEdit(recalc);
    return begin() + index;
}

void Track_t::clear() {
    DropDeviceStats();
    mPoints = {};
    // Otherwise the next access would read the old points back from the side file.
    mArePointsLoaded = true;
    mSummary = {};
    FinishEdit(false);
}

void Track_t::splice(iterator where, Track_t& other, iterator first, iterator last) {
    // Checked before anything is dropped, so that moving nothing keeps the device's values of both
    // tracks.
    if (first.IsEnd() || first == last) {
        return;
    }
    DropDeviceStats();
    other.DropDeviceStats();
    Points().Splice(where, other.Points(), first, last);
    FinishEdit(true);
    other.FinishEdit(true);
}

void Track_t::reverse() {
    // Only climbs and descents depend on the direction; the other device values stay.
    DropClimbs();
    Points().Reverse();
    PointsChanged();
    RecalcStats();
}

void Track_t::PositionDataChanged() {
    // Doesn't go through Points(), which could copy the points of a side file that has turned up
    // again over the values just changed.
    LazyLoadSegments();
    mPoints.MendAll();
    PointsChanged();
    mIsMetaDataCurrent = false;
}

void Track_t::SetTrackToMapElevation(const HeightIntf_t& heights) {
    // All are asked for first, so that a map that throws leaves the recorded altitudes.
    std::vector<std::pair<Number_t, Number_t>> found;
    for (const Trackpoint_t& point : *this) {
        const Number_t depth = heights.Depth(point.Position);
        // At most one of the two is known: over water of known depth the elevation isn't asked
        // for.
        found.emplace_back(depth, depth.IsKnown() ? Number_t() : heights.Elevation(point));
    }
    bool hasChanged = false;
    iterator point = begin();
    for (const auto& [depth, elevation] : found) {
        // Where the map knows neither, the point keeps what it had. With a depth of 5, the point
        // gets that depth and its altitude becomes unknown, which counts as a change below.
        if (depth.IsKnown() || elevation.IsKnown()) {
            hasChanged |= point->Altitude != elevation;
            point->Depth = depth;
            point->Altitude = elevation;
        }
        ++point;
    }
    // The device's heights and climbs describe the old altitudes. If no altitude changed, they
    // still hold.
    if (hasChanged) {
        DropClimbs();
        if (mDeviceStats.IsKnown()) {
            mDeviceStats.GetValue().MaxElevation = mDeviceStats.GetValue().MinElevation = {};
        }
    }
    PositionDataChanged();
    RecalcStats();
}

void Track_t::RotateAccelerationValues180() {
    Points().ForEachCopy([](Trackpoint_t& point) {
        for (auto& [offset, sample] : point.Accelerations) {
            // Half a turn about y flips the other two axes: (1, 2, 3) becomes (-1, 2, -3). A
            // second call restores the values.
            sample = {-sample.x, sample.y, -sample.z};
        }
    });
}

void Track_t::FilteredAppend(const Trackpoint_t& point, bool recalc) {
    // Done before the filter runs, since it is up to the filter what becomes of the point.
    if (!recalc) {
        mIsSummaryCurrent = mAreStatsCurrent = false;
    }
    mFilter.object->Filter(*this, point, recalc);
}

void Track_t::DouglasFilter(iterator first, iterator last, double distanceTolerance,
                            double altitudeTolerance, double speedTolerance,
                            thr::Progress_t& progress, const thr::CancelRequested_t& cancelled) {
    // The simplifier includes the last point, so it has to be a real one.
    base::Assert(!last.IsEnd());
    if (size() < 2) {
        return;
    }
    const Deviation_t tolerance{distanceTolerance, altitudeTolerance, speedTolerance};
    const auto work = [&](Simplifier_t& simplifier) {
        simplifier.DouglasFilterRec(tolerance, progress, cancelled);
    };
    Simplify(Points(), first, last, work, [this] { FinishEdit(true); });
}

void Track_t::DouglasFilter(iterator first, iterator last, std::size_t limit,
                            thr::Progress_t& progress, const thr::CancelRequested_t& cancelled,
                            double distanceTolerance) {
    base::Assert(!last.IsEnd());
    // Two points are just the ends, so no measuring is needed. When both are the same point, the
    // range from the next one on would run backwards, hence the second condition.
    if (limit == 2 && first != last) {
        erase(std::next(first), last, true);
    } else if (limit > 2) {
        const auto work = [&](Simplifier_t& simplifier) {
            simplifier.ReduceTo(limit, distanceTolerance, progress, cancelled);
        };
        Simplify(Points(), first, last, work, [this] { FinishEdit(true); });
    }
}

// The first chunk counts as well, since the first point of a track has no mark. Of three chunks,
// the second beginning with a marked point, this counts 2. No chunk may be empty.
std::size_t Track_t::PerformanceSegmentsCount() const {
    return std::ranges::count_if(Points().Chunks(), [](const TrackChunk_t& chunk) {
        return !chunk.points.front().NewSegment;
    });
}

bool Track_t::DeFragNeeded() const {
    return !KeepsSegments() && Points().IsFragmented();
}

void Track_t::DeFrag() {
    if (!KeepsSegments()) {
        Points().Defragment();
    }
}

void Track_t::SearchStr(std::wstring& text) const {
    text += mDescription;
    for (const std::wstring& link : mLinks) {
        text += link;
    }
}

bool Track_t::equal(const Track_t& other) const {
    return mIsDisplayed == other.mIsDisplayed && AreSame(*this, other, &Trackpoint_t::operator==);
}

bool Track_t::FuzzyEquals(const Track_t& other) const {
    return mIsDisplayed == other.mIsDisplayed && AreSame(*this, other, &Trackpoint_t::FuzzyEquals);
}

// Leaves out mIsDisplayed, but AreSame() still demands equal colour and links. The second way is
// for a track of bare positions: its first point is tested before the walk through all, and the
// empty check keeps that access valid.
bool Track_t::Covers(const Track_t& other) const {
    const auto isSamePlace = [](const Trackpoint_t& p, const Trackpoint_t& q) {
        return IsAboutSamePosition(p.Position, q.Position);
    };
    return size() == other.size() &&  // which it mostly tells without its points
           (AreSame(*this, other, &Trackpoint_t::Covers) ||
            (!other.empty() && other.begin()->HasOnlyPosition() &&
             AreSame(*this, other, isSamePlace) &&
             std::ranges::all_of(other, &Trackpoint_t::HasOnlyPosition)));
}

// While only positions are there, each call looks for the side file again. Its points are taken
// only if their number matches, as they are written over the present ones. Statistics made from
// bare positions are then void, but the stored summary still fits.
ChunkedPoints_t& Track_t::Points() {
    LazyLoadSegments();
    if (mHasOnlyPositions) {
        // In place, for the sake of iterators.
        if (const auto found = PointsInFile(); found && found->size() == mPoints.size()) {
            std::ranges::copy(*found, mPoints.begin());
            mPoints.MendAll();
            mHasOnlyPositions = mAreStatsCurrent = false;
        }
    }
    return mPoints;
}

const ChunkedPoints_t& Track_t::Points() const {
    LazyLoadSegments();
    return mPoints;
}

void Track_t::DropDeviceStats() {
    DropClimbs();
    mDeviceStats.MakeUnknown();
}

// Takes only the climbs from the device's values; the remaining ones survive unless
// DropDeviceStats() drops them too.
void Track_t::DropClimbs() {
    mSummary.ascent = mSummary.descent = {};  // nothing replaces them where there are no altitudes
    if (!mDeviceStats.IsKnown()) {
        return;
    }
    DeviceTrackStats_t& device = mDeviceStats.GetValue();
    device.Ascent = device.AvgAscentRate = device.MaxAscentRate = {};
    device.Descent = device.AvgDescentRate = device.MaxDescentRate = {};
}

void Track_t::PointsChanged() const {
    // Clearing the flag also stops Points() from overwriting the edited points with those of the
    // side file.
    if (std::exchange(mHasOnlyPositions, false)) {
        mIsMetaDataCurrent = false;  // from now on they are all that there is
    }
    InvalidateTrackLines();
    mFile.Renew();
    mIsSummaryCurrent = mAreStatsCurrent = false;
}

// After points were removed or moved.
void Track_t::FinishEdit(bool recalc) {
    PointsChanged();
    // A removed point may have been the last with some kind of value, so the metadata can't just
    // be kept.
    mIsMetaDataCurrent = false;
    if (DeFragNeeded()) {
        DeFrag();
    }
    // Comes last, so that the statistics are computed from the final points and chunks.
    if (recalc) {
        RecalcStats();
    }
}

}  // namespace udb
