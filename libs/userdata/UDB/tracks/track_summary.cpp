// What a track derives from its points: summary, statistics, ascent and descent, and its lines.
#include <cmath>
#include <span>

#include "GEO/savitsky_golay_filter.h"
#include "UDB/tracks/track.h"
#include "UDB/values/zoom.h"

namespace udb {

namespace {

void Override(double& value, const glo::Optional_t<double>& reported) {
    value = reported.IsKnown() ? reported.GetValue() : value;
}

void Override(glo::Optional_t<double>& value, const glo::Optional_t<double>& reported) {
    value = reported.IsKnown() ? reported : value;
}

void Override(StretchStats_t::Span_t& value, const glo::Optional_t<unsigned int>& reported) {
    if (reported.IsKnown()) {
        value = glo::TimeSpan_t(reported.GetValue());
    }
}

// A chunk that goes on with a segment begins with a copy of the last point of the chunk before, so
// that the leg between them lies inside one chunk. Distances and times simply add up, but that
// point would count twice: two such chunks of 100 points hold 199.
void AddChunk(StretchStats_t& sum, const StretchStats_t& part, const TrackChunk_t& chunk) {
    sum.add_back(part);
    sum.pointCount -= chunk.hasRepeat;
}

bool ReportsAscentAndDescent(const glo::Optional_t<DeviceTrackStats_t>& device) {
    return device.IsKnown() && device.GetValue().Ascent.IsKnown() &&
           device.GetValue().Descent.IsKnown();
}

// Altitudes that are not finite are interpolated by distance, and at the ends held level.
void FillGaps(std::span<geo::Profile_t::value_type> profile) {
    const auto isKnown = [](const auto& sample) { return std::isfinite(sample.second); };
    // Each pass fills one run of unknown samples, from `gap` up to `behind`. At an end the one
    // known neighbour serves as both `from` and `to`, and with no known sample at all the heights
    // become 0. Example: 10 and 20 at 0 and 100 metres, with a gap at 25 metres, give a share of
    // 0.25 and a height of 12.5.
    for (auto gap = profile.begin();
         (gap = std::find_if_not(gap, profile.end(), isKnown)) != profile.end();) {
        const auto behind = std::find_if(gap, profile.end(), isKnown);
        auto to = behind != profile.end() ? *behind : std::pair(0.0, 0.0);
        const auto from = gap != profile.begin() ? gap[-1] : to;
        to = behind != profile.end() ? to : from;
        const double run = to.first - from.first;
        for (; gap != behind; ++gap) {
            const double share = run > 0 ? (gap->first - from.first) / run : 0;
            gap->second = std::lerp(from.second, to.second, share);
        }
    }
}

// Completes the segment that begins with that sample. It is moved up or down to where the one
// before ends, since nobody knows what lies between them.
void JoinSegment(geo::Profile_t& profile, std::size_t first) {
    FillGaps(std::span(profile).subspan(first));
    if (first == 0) {
        return;
    }
    // Read before the loop, which overwrites the first sample. Example: if the segment before ends
    // at 50, then 80 and 85 give a step of 30 and become 50 and 55, so the jump counts neither as
    // ascent nor as descent.
    const double step = profile[first].second - profile[first - 1].second;
    for (; first < profile.size(); ++first) {
        profile[first].second -= step;
    }
}

// Leaves `point` at the last of them.
geo::Profile_t ProfileOf(Track_t::const_iterator& point, std::ptrdiff_t count) {
    geo::Profile_t profile;
    std::size_t segment = 0;
    for (double meters = 0;; ++point) {
        profile.emplace_back(meters, point->Altitude.IsKnown() ? point->Altitude.GetValue() : NAN);
        if (std::ssize(profile) == count) {
            break;
        }
        // Nothing is added to `meters` across a gap, so the next segment begins at the distance
        // where this one ends. `segment` passes the start of the finished one to JoinSegment and
        // takes the index that the next sample will get.
        if (const auto next = std::next(point); !next->NewSegment) {
            meters += geo::Distance(point->Position, next->Position);
        } else {
            JoinSegment(profile, std::exchange(segment, profile.size()));
        }
    }
    JoinSegment(profile, segment);
    return profile;
}

// What all steps from a position to the next add up to, but for those between segments.
double LengthOf(const TrackLine_t& line) {
    double meters = 0;
    for (const TrackLineSegment_t& segment : line) {
        for (const TrackLinePointBlock_t& block : segment) {
            // Legs within blocks are all there is, because neighbouring blocks of a segment share
            // their border point. Blocks with no point or one add nothing.
            for (std::size_t at = 1; at < block.points.size(); ++at) {
                meters += geo::Distance(block.points[at - 1], block.points[at]);
            }
        }
    }
    return meters;
}

}  // namespace

const Track_t::Stats_t& Track_t::Stats() const {
    if (!mIsSummaryCurrent || !mAreStatsCurrent) {
        RecalcStats();
    }
    return StatsNoRecalc();
}

const Track_t::Stats_t& Track_t::StatsNoRecalc() const {
    // Lays the device's figures over mStats itself. RecalcStats begins with empty statistics and
    // fills mSummary before this happens, so what it copies there comes from the points. Doing it
    // again changes nothing.
    if (mDeviceStats.IsKnown()) {
        const DeviceTrackStats_t& device = mDeviceStats.GetValue();
        Override(mStats.distance, device.Distance);
        Override(mStats.totalTime, device.TotalElapsedTime);
        Override(mStats.movingTime, device.MovingTime);
        Override(mStats.stoppedTime, device.StoppedTime);
        Override(mStats.maxSpeed, device.MaxSpeed);
        Override(mStats.maxAltitude, device.MaxElevation);
        Override(mStats.minAltitude, device.MinElevation);
    }
    return mStats;
}

Track_t::Stats_t Track_t::Stats(const_iterator first, const_iterator last) const {
    Stats_t sum;
    if (first.IsEnd() || first == last || last == begin()) {
        return sum;
    }
    const const_iterator final = std::prev(last);
    const bool isGap = final->NewSegment && std::next(first) == final;
    // Without a leg there is nothing to measure, so only the number of points and empty time spans
    // are set. Two neighbours on either side of a gap are such a case, since the way between
    // segments doesn't count.
    if (first == final || isGap) {
        sum.pointCount = isGap ? 2 : 1;
        sum.totalTime = sum.movingTime = sum.stoppedTime = glo::TimeSpan_t();
        return sum;
    }
    // The whole track is answered with the device's figures included; a part of it is worked out
    // from its points alone.
    if (first == begin() && last.IsEnd()) {
        return Stats();
    }
    auto chunk = first.Chunk();
    const auto behindFinal = std::next(final.Point());
    if (chunk == final.Chunk()) {
        return chunk->Stats(first.Point(), behindFinal);
    }
    sum = chunk->Stats(first.Point(), chunk->points.end());
    while (++chunk != final.Chunk()) {
        AddChunk(sum, chunk->stats, *chunk);
    }
    // Chunks wholly inside the range give their kept statistics, the first and last are worked out
    // as far as the range goes. The last is taken from its very first point, which includes the
    // repeat, so that the leg leading into it counts.
    AddChunk(sum, chunk->Stats(chunk->points.begin(), behindFinal), *chunk);
    return sum;
}

Track_t::Stats_t Track_t::Stats(const_iterator point) const {
    return Stats(point, std::next(point, 2));
}

bool Track_t::AscentDescent(const_iterator first, const_iterator last, double& ascent,
                            double& descent) const {
    if (last == begin()) {
        return false;
    }
    if (first == begin() && last.IsEnd() && Ascent().IsKnown() && Descent().IsKnown()) {
        const bool isReported = ReportsAscentAndDescent(mDeviceStats);
        ascent = (isReported ? mDeviceStats.GetValue().Ascent : Ascent()).GetValue();
        descent = (isReported ? mDeviceStats.GetValue().Descent : Descent()).GetValue();
        return true;
    }
    return AscentDescentImpl(first, last, ascent, descent);
}

glo::Optional_t<glo::Time_t> Track_t::EndTime() const {
    return Points().empty() ? std::nullopt : std::prev(end())->Time;
}

void Track_t::RecalcStats() const {
    // Has to come first: it settles mHasOnlyPositions, and with that whether the stored summary
    // may be replaced.
    LazyLoadSegments();
    mStats = {};
    for (const TrackChunk_t& chunk : mPoints.Chunks()) {
        AddChunk(mStats, chunk.stats, chunk);
    }
    if (mHasOnlyPositions) {  // the stored summary knows more
        mIsSummaryCurrent = mAreStatsCurrent = true;
        return;
    }
    mMayCountGaps = false;
    mSummary.area = mStats.Area();
    mSummary.averageSpeed = mStats.AverageSpeed();
    mSummary.box = mStats.box;
    WidenBoxByStartingLine();
    mSummary.totalTime = mStats.totalTime;
    mSummary.distance = mStats.distance;
    mSummary.pointCount = mStats.pointCount;
    mSummary.startTime = mPoints.empty() ? std::nullopt : mPoints.begin()->Time;
    RecalcAscentDescent();
    mIsSummaryCurrent = mAreStatsCurrent = true;
}

void Track_t::RecalcAscentDescent() const {
    double ascent = 0;
    double descent = 0;
    if (LazyLoadSegments(); mHasOnlyPositions) {
        return;
    }
    if (mPoints.empty()) {
        mSummary.ascent = mSummary.descent = {};
    } else if (ReportsAscentAndDescent(mDeviceStats)) {
        mSummary.ascent = mDeviceStats.GetValue().Ascent;
        mSummary.descent = mDeviceStats.GetValue().Descent;
    } else if (AscentDescentImpl(begin(), end(), ascent, descent)) {
        mSummary.ascent = ascent;
        mSummary.descent = descent;
    }
}

void Track_t::RecalcMetaData() const {
    if (LazyLoadSegments(); mHasOnlyPositions) {
        return;
    }
    mMetaData.reset();
    UpdateMetaData(begin(), end());
    mIsMetaDataCurrent = true;
}

void Track_t::UpdateMetaData(const Trackpoint_t& point) const {
    const auto note = [this](Info_t info, const auto& value) {
        if (value.IsKnown()) {
            mMetaData[info] = true;
        }
    };
    note(Depth, point.Depth);
    note(Altitude, point.Altitude);
    note(Time, point.Time);
    note(Temperature, point.DisplayTemperature());
    note(HeartRate, point.HeartRate);
    note(Cadence, point.Cadence);
    note(AmbientPressure, point.APressure);
    note(BarometricPressure, point.BPressure);
}

void Track_t::UpdateMetaData(const_iterator first, const_iterator last) const {
    std::for_each(first, last, [this](const Trackpoint_t& point) { UpdateMetaData(point); });
}

const TrackLine_t& Track_t::TrackLine() const {
    // An empty line stands for one that has to be built, so clearing it is all it takes to
    // invalidate it.
    if (mLine.empty()) {
        UpdateTrackLine();
    }
    return mLine;
}

const TrackLine_t& Track_t::TrackLine(double scale) const {
    const std::size_t steps = ZoomStepsOf(scale);
    if (steps == 0) {
        return TrackLine();
    }
    if (mZoomLines[steps - 1].empty()) {
        UpdateZoomLine(static_cast<TrackZoomLevel_t>(steps - 1));
    }
    return mZoomLines[steps - 1];
}

void Track_t::UpdateTrackLine() const {
    TrackLine_t line;
    geo::Polyline_t segment;
    for (const Trackpoint_t& point : *this) {
        // The mark closes what was collected so far, and the marked point begins the next segment.
        // The track's first point has no mark, so no empty segment comes first.
        if (point.NewSegment) {
            line.push_back(TrackLineSegment_t::InBlocks(std::exchange(segment, {})));
        }
        segment.push_back(point.Position);
    }
    if (!segment.empty()) {
        line.push_back(TrackLineSegment_t::InBlocks(segment));
    }
    mLine = std::move(line);
}

void Track_t::UpdateZoomLine(TrackZoomLevel_t level) const {
    const auto index = static_cast<std::size_t>(level);
    base::Assert(index < mZoomLines.size());
    TrackLine_t line;
    // Thinned one segment at a time, so that a zoomed line keeps the gaps of the full one.
    for (const TrackLineSegment_t& segment : TrackLine()) {
        geo::FilteredPolyline_t thinned(gcZoomSteps[index].spacing);
        thinned += segment.Positions();
        line.push_back(TrackLineSegment_t::InBlocks(thinned));
    }
    mZoomLines[index] = std::move(line);
}

void Track_t::InvalidateTrackLines() const {
    LazyLoadSegments();  // until then the line has the only positions
    if (!mHasOnlyPositions) {
        mLine.clear();
    }
    for (TrackLine_t& line : mZoomLines) {
        line.clear();
    }
}

const geo::Box_t& Track_t::BoundingBox() const {
    return (mIsSummaryCurrent ? mSummary : Summary()).box;  // gaps don't change it
}

const Track_t::Summary_t& Track_t::Summary() const {
    if (!mIsSummaryCurrent || CountsGaps()) {
        const PassingUse_t use(*this);
        RecalcStats();
    }
    return mSummary;
}

// Tracks were once stored with the way and the time between their segments. Their line tells it
// without the points, unless each segment begins where the one before ends. Once the points are
// there, everything is worked out from them.
bool Track_t::CountsGaps() const {
    constexpr double cRounding = 1e-9;
    constexpr double cLeastGap = 0.001;  // metres; the nearest two positions are 9 mm apart
    if (!mMayCountGaps) {
        return false;
    }
    // With the points there, the answer is yes until RecalcStats has replaced the stored summary
    // and cleared mMayCountGaps. With positions only it is no, as a new calculation could not
    // improve anything.
    if (mArePointsLoaded) {
        return !mHasOnlyPositions;
    }
    // The line is measured once, as the exchange sets the flag. Example: 10'000 metres stored
    // against a line of 9'990 leave 9'999.99999 after the allowance for rounding, which is more
    // than 9'990.001, so gaps were counted.
    return !std::exchange(mIsLineMeasured, true) &&
           mSummary.distance * (1 - cRounding) > LengthOf(mLine) + cLeastGap;
}

bool Track_t::Contains(Info_t info) const {
    if (!mIsMetaDataCurrent) {
        RecalcMetaData();
    }
    // If only positions could be loaded, RecalcMetaData returned early and the flags may be old,
    // so the answer is no.
    return mMetaData[info] && !mHasOnlyPositions;
}

void Track_t::WidenBoxByStartingLine() const {
    if (mStartingLine.IsKnown()) {
        geo::Box_t box(mStartingLine.GetValue().first, mStartingLine.GetValue().second);
        box.Minimize();
        mSummary.box = mSummary.box.Union(box);
    }
}

// In windows that share their boundary point, so that the profile stays small. The last window
// takes in a rest that would be too short to smooth.
bool Track_t::AscentDescentImpl(const_iterator first, const_iterator last, double& ascent,
                                double& descent) const {
    constexpr std::ptrdiff_t cWindow = 1000;
    constexpr std::ptrdiff_t cLongestWindow = 1050;
    ascent = descent = 0;
    if (!ContainsAnyAltitudeInfo()) {
        return false;
    }
    bool hasResult = false;
    for (std::ptrdiff_t rest = distance(first, last); rest > 1;) {
        // Example: 2050 points give a window of 1000, which leaves 1051, then another of 1000,
        // which leaves 52. With 1050 or fewer the rest is taken whole, so a split never leaves
        // fewer than 52 for the end.
        const std::ptrdiff_t count = rest <= cLongestWindow ? rest : cWindow;
        double up = 0;
        double down = 0;
        if (geo::AscentDescent(ProfileOf(first, count), up, down, ContainsAnyTimeInfo())) {
            ascent += up;
            descent += down;
            hasResult = true;
        }
        // One less than the window, as its last point, where ProfileOf has left `first`, is also
        // the next window's first. After the last window the rest is 1 and the loop ends.
        rest -= count - 1;
    }
    return hasResult;
}

}  // namespace udb
