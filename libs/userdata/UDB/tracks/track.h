#pragma once

#include <array>
#include <bitset>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "GEO/line.h"
#include "GLO/smart_ptr.h"
#include "UDB/extensions/extensions.h"
#include "UDB/files/side_file.h"
#include "UDB/tracks/chunked_points.h"
#include "UDB/tracks/device_track_stats.h"
#include "UDB/tracks/track_filter.h"
#include "UDB/tracks/track_line.h"
#include "UDB/values/color.h"
#include "UDB/values/filing_box.h"
#include "UDB/values/links.h"

namespace thr {
class CancelRequested_t;
class Progress_t;
}  // namespace thr

namespace udb {

struct Track100to143_t;

// The heights of a map, in metres.
class HeightIntf_t {
public:
    virtual ~HeightIntf_t() = default;
    virtual glo::Optional_t<double> Elevation(const Trackpoint_t& point) const = 0;
    virtual glo::Optional_t<double> Depth(const geo::Position_t& position) const = 0;
};

// A recorded way. Its name and type are in its key (TrackId_t). Lengths are in metres.
//
// Seen through its iterators it is a plain list of points. A marked point (NewSegment) begins a new
// segment; the first point never has the mark. The way, the climb and the time between two segments
// count nowhere. Appending, inserting and updating leave iterators valid, but for those behind a
// point that gets a mark; other edits don't.
//
// Summary, statistics and lines are computed when they are asked for. A track from a document with
// a folder has its summary and line at once, and reads its points from a side file at first need.
// So only one thread may use it at a time, also through const members. While that file is missing
// or damaged, the points have only their positions; summary and line stay as they were stored, and
// so does the whole record when it is written, until somebody edits the points.
class Track_t : public glo::RefCounter_t {
public:
    using iterator = ChunkedPoints_t::iterator;
    using const_iterator = ChunkedPoints_t::const_iterator;
    using Stats_t = TrackSegment_t::Stats_t;
    using Number_t = glo::Optional_t<double>;
    using Text_t = glo::Optional_t<std::wstring>;
    using StartingLine_t = std::pair<geo::Position_t, geo::Position_t>;

    enum class TrackZoomLevel_t { From10m, From100m, From800m, From2000m };
    // What a circle hit: a point inside it, or an end of a line that passes through it.
    enum class TrackSelection : std::uint32_t { Point = 0, LineStart = 1, LineEnd = 2 };

    // Ties a moment of the movie to one of the track.
    struct MovieTimeIndex_t {
        bool operator==(const MovieTimeIndex_t&) const = default;

        unsigned int movieTime = 0;
        glo::Optional_t<unsigned int> trackTime;
        unsigned int trackSegmentIndex = 0;
    };

    Track_t() = default;
    explicit Track_t(const Track100to143_t& old);

    // ----- Plain fields.

    bool IsDisplayed() const { return mIsDisplayed; }
    void IsDisplayed(bool isDisplayed) { mIsDisplayed = isDisplayed; }
    Color_t Color() const { return mColor; }
    void Color(Color_t color) { mColor = color; }
    const std::wstring& Description() const { return mDescription; }
    void Description(const std::wstring& description) { mDescription = description; }
    const Text_t& DeviceName() const { return mDeviceName; }
    void DeviceName(const Text_t& name) { mDeviceName = name; }
    const Text_t& DevicePartNumber() const { return mDevicePartNumber; }
    void DevicePartNumber(const Text_t& number) { mDevicePartNumber = number; }
    const Text_t& AuxText() const { return mAuxText; }  // only carried along
    void AuxText(const Text_t& text) { mAuxText = text; }
    const Text_t& SonarFileName() const { return mSonarFileName; }
    void SonarFileName(const std::wstring& path) { mSonarFileName = path; }
    const Extensions_t& Extensions() const { return mExtensions; }
    Extensions_t& Extensions() { return mExtensions; }

    const Links_t& Links() const { return mLinks; }
    void Links(const Links_t& links) { mLinks = links; }
    void AddLinks(const Links_t& links);
    void RemoveLinks(const Links_t& links);  // the first that equals each
    void ReplaceLink(const std::wstring& oldLink, const std::wstring& newLink);  // likewise

    const glo::Optional_t<StartingLine_t>& StartingLine() const { return mStartingLine; }
    void StartingLine(const StartingLine_t& line);  // the track's box takes it in
    // The device's values override what is computed, until points are inserted, changed or erased.
    // Those of climbs go when the track is reversed, and those of heights when it gets the map's.
    const glo::Optional_t<DeviceTrackStats_t>& DeviceStats() const { return mDeviceStats; }
    void DeviceStats(const glo::Optional_t<DeviceTrackStats_t>& stats);

    // The movie's path and its time indexes are not stored.
    const std::wstring& MoviePath() const { return mMoviePath; }
    void MoviePath(const std::wstring& path) { mMoviePath = path; }
    const std::vector<MovieTimeIndex_t>& MovieTimeIndexes() const { return mMovieTimeIndexes; }
    void AddMovieTimeIndex(unsigned int movieTime, const glo::Optional_t<unsigned int>& trackTime,
                           unsigned int trackSegmentIndex);  // unless it is there

    // ----- The points. After changing one through an iterator, call PositionDataChanged().

    iterator begin() { return Points().begin(); }
    iterator end() { return Points().end(); }
    const_iterator begin() const { return Points().begin(); }
    const_iterator end() const { return Points().end(); }
    bool empty() const;
    std::size_t size() const;
    const Trackpoint_t& operator[](std::size_t index) const;  // throws base::except::OutOfRange_t
    // Whether both are different points of one track, and `a` is the earlier.
    static bool InOrder(const_iterator a, const_iterator b);
    std::unique_ptr<geo::Vector_t> LegVector(const_iterator point) const;  // null at the last one

    // ----- Edits. Without `recalc` the statistics wait until somebody asks for them.

    void push_back(const Trackpoint_t& point, bool = false);
    iterator insert(iterator where, const Trackpoint_t& point, bool recalc);
    void update(iterator where, const Trackpoint_t& point, bool recalc);
    iterator erase(iterator first, iterator last, bool recalc);
    void clear();
    void splice(iterator where, Track_t& other, iterator first, iterator last);
    void reverse();  // the segments stay the same ones
    void PositionDataChanged();
    // Each point gets the map's depth or else its elevation, and loses the other.
    void SetTrackToMapElevation(const HeightIntf_t& heights);
    // Turns the accelerations about the y axis. Call PositionDataChanged() to have it saved.
    void RotateAccelerationValues180();

    void FilteredAppend(const Trackpoint_t& point, bool recalc);
    void InitFilter() { ChangeFilter(NullFilter_t()); }
    void ChangeFilter(const TrackFilterIntf_t& filter) { mFilter.object = filter.Clone(); }

    // ----- Thinning the points between `first` and `last`, which both stay and must not be the end
    // (see simplifier.h). The progress grows by the points removed. A cancel throws
    // glo::Terminate_t and leaves a sound track without the points removed so far.

    void DouglasFilter(iterator first, iterator last, double distanceTolerance,
                       double altitudeTolerance, double speedTolerance, thr::Progress_t& progress,
                       const thr::CancelRequested_t& cancelled);
    // Thins with growing tolerances, until at most `limit` points are left. A limit below 2 does
    // nothing.
    void DouglasFilter(iterator first, iterator last, std::size_t limit, thr::Progress_t& progress,
                       const thr::CancelRequested_t& cancelled, double distanceTolerance);

    // ----- The chunks that hold the points (see chunked_points.h).

    std::size_t PerformanceSegmentsCount() const;  // those that don't begin with a marked point
    bool DeFragNeeded() const;
    void DeFrag();  // not when the user wants segments kept

    // ----- The summary, which is stored with the track.

    double Area() const { return Summary().area; }
    const Number_t& AverageSpeed() const { return Summary().averageSpeed; }
    const geo::Box_t& BoundingBox() const;
    const glo::Optional_t<glo::TimeSpan_t>& TotalTime() const { return Summary().totalTime; }
    double Distance() const { return Summary().distance; }
    const glo::Optional_t<glo::Time_t>& StartTime() const { return Summary().startTime; }
    const Number_t& Ascent() const { return Summary().ascent; }
    const Number_t& Descent() const { return Summary().descent; }

    bool ContainsAnyDepthInfo() const { return Contains(Depth); }
    bool ContainsAnyAltitudeInfo() const { return Contains(Altitude); }
    bool ContainsAnyTimeInfo() const { return Contains(Time); }
    bool ContainsAnyTempInfo() const { return Contains(Temperature); }
    bool ContainsAnyHeartRateInfo() const { return Contains(HeartRate); }
    bool ContainsAnyCadenceInfo() const { return Contains(Cadence); }
    bool ContainsAnyAmibentPressureInfo() const { return Contains(AmbientPressure); }
    bool ContainsAnyBarometricPressureInfo() const { return Contains(BarometricPressure); }

    // ----- Statistics.

    const Stats_t& Stats() const;
    const Stats_t& StatsNoRecalc() const;                            // as last computed
    Stats_t Stats(const_iterator first, const_iterator last) const;  // without `last`
    Stats_t Stats(const_iterator point) const;                       // of the leg that leaves it
    // False without altitudes.
    bool AscentDescent(const_iterator first, const_iterator last, double& ascent,
                       double& descent) const;
    glo::Optional_t<glo::Time_t> EndTime() const;

    void RecalcStats() const;
    void UpdateTrackStats() const { RecalcStats(); }
    void RecalcAscentDescent() const;  // without altitudes they stay as they were
    void RecalcMetaData() const;       // what the ContainsAny… members answer
    void UpdateMetaData(const Trackpoint_t& point) const;
    void UpdateMetaData(const_iterator first, const_iterator last) const;

    // ----- Searching by place. What is not found is the end.

    // The chunks that meet a square of that side.
    std::vector<const_iterator::Chunk_t> ClosestPoints(const geo::Position_t& position,
                                                       const geo::Semidiff_t& extent) const;
    // Among the points near the position: the one with that time, or the nearer of the two around
    // it.
    const_iterator ClosestPoint(const geo::Position_t& position, const glo::Time_t& time) const;
    // The point may lie outside the circle, when only its line passes through.
    const_iterator ClosestPoint(const geo::Circle_t& circle,
                                TrackSelection* selection = nullptr) const;
    iterator ClosestPoint(const geo::Circle_t& circle, TrackSelection* selection = nullptr);
    // The start of the nearest line, and how far that line is from the centre.
    std::pair<const_iterator, double> ClosestLine(const geo::Circle_t& circle) const;
    std::pair<iterator, double> ClosestLine(const geo::Circle_t& circle);
    // The nearest place, the point before it, and how far along that point's leg it lies.
    bool ClosestPosition(const geo::Circle_t& circle, geo::Position_t& position,
                         const_iterator& point, double& fraction) const;
    bool ClosestPosition(const geo::Circle_t& circle, const_iterator first, const_iterator last,
                         geo::Position_t& position, const_iterator& point, double& fraction) const;
    bool IntersectsWith(const geo::Circle_t& circle) const;  // needs no side file

    // ----- Searching by the time since the start. `found` is that of the point.

    const_iterator PointAtOrGreaterThanTimeOffset(const glo::TimeSpan_t& offset) const;
    const_iterator PointAtOrGreaterThanTimeOffset(const glo::TimeSpan_t& offset,
                                                  glo::TimeSpan_t& found) const;
    const_iterator PointAtOrLessThanTimeOffset(const glo::TimeSpan_t& offset) const;
    const_iterator PointAtOrLessThanTimeOffset(const glo::TimeSpan_t& offset,
                                               glo::TimeSpan_t& found) const;
    // Two different points, or both the end.
    void PointsSurroundingTimeOffset(const glo::TimeSpan_t& offset, const_iterator& before,
                                     const_iterator& after, float& fraction) const;
    glo::Optional_t<glo::TimeSpan_t> FindTimeIntoTrackByDistance(double meters) const;

    // ----- The lines that the track is drawn with. They are built when asked for; every edit drops
    // them.

    const TrackLine_t& TrackLine() const;
    const TrackLine_t& TrackLine(double scale) const;
    void UpdateTrackLine() const;
    void UpdateZoomLine(TrackZoomLevel_t level) const;
    void InvalidateTrackLines() const;

    // ----- The track as a whole.

    // Appends the texts that a search looks at, with nothing between them.
    void SearchStr(std::wstring& text) const;
    // Compares the points with their marks, whether it is displayed, colour and links.
    bool equal(const Track_t& other) const;
    bool FuzzyEquals(const Track_t& other) const;
    // Whether the other is this track, displayed or not, or what is left of it in a GPX file (see
    // Trackpoint_t), or in a document without its folder: then all its points have only their
    // positions.
    bool Covers(const Track_t& other) const;

    // For documents from gcOldestRecordVersion on.
    void Read(doc::Input_t& in);
    // For documents from gcFirstVersionWithTrackSegments on. Throws base::file::Exception_t when
    // the side file can't be written.
    void Write(doc::Output_t& out) const;
    void LazyLoadSegments() const;
    // Points that were loaded stay in memory. A walk through many tracks keeps one of these for
    // each, which lets its points go again at the end unless they were there before.
    class PassingUse_t : public glo::NonCopyable_t {
    public:
        explicit PassingUse_t(const Track_t& track)
            : mTrack(track), mWasLoaded(track.mArePointsLoaded) {}
        ~PassingUse_t() {
            if (!mWasLoaded) {
                mTrack.UnloadPoints();
            }
        }

    private:
        const Track_t& mTrack;
        bool mWasLoaded;
    };
    // Makes the track independent of its side file, which may lie on a volume that goes away.
    void Duplicate();
    std::string SideFileName() const { return mFile.Name(); }  // empty without one
    // For a track that is gone for good. False when the recording can't be deleted, or is not the
    // workspace's own (IsOwnFile).
    bool CleanupSonarFile();

private:
    enum Info_t {
        Depth,
        Altitude,
        Time,
        Temperature,
        HeartRate,
        Cadence,
        AmbientPressure,
        BarometricPressure,
        InfoCount
    };

    struct Summary_t {
        double area = 0;
        Number_t averageSpeed;
        geo::Box_t box;
        glo::Optional_t<glo::TimeSpan_t> totalTime;
        double distance = 0;
        std::uint64_t pointCount = 0;
        glo::Optional_t<glo::Time_t> startTime;
        Number_t ascent;
        Number_t descent;
    };

    // A filter may have a state, so each copy of a track gets its own.
    struct OwnedFilter_t {
        OwnedFilter_t() = default;
        OwnedFilter_t(const OwnedFilter_t& other) : object(other.object->Clone()) {}
        OwnedFilter_t& operator=(const OwnedFilter_t& other) {
            object = other.object->Clone();
            return *this;
        }

        std::unique_ptr<TrackFilterIntf_t> object = std::make_unique<NullFilter_t>();
    };

    void DropDeviceStats();
    void DropClimbs();

    ChunkedPoints_t& Points();  // loaded; for edits, so it looks again for a missing side file
    const ChunkedPoints_t& Points() const;
    void UnloadPoints() const;         // when they are those of the side file, and nobody uses them
    const Summary_t& Summary() const;  // current
    bool CountsGaps() const;
    bool Contains(Info_t info) const;
    void PointsChanged() const;
    void FinishEdit(bool recalc);
    void WidenBoxByStartingLine() const;
    bool AscentDescentImpl(const_iterator first, const_iterator last, double& ascent,
                           double& descent) const;
    std::optional<ChunkedPoints_t> PointsInFile() const;
    std::optional<std::string> PointsForFile() const;
    ChunkedPoints_t PointsOfLine() const;
    void ReadPoints(doc::Input_t& in);
    void SettleWhatWasRead(const doc::Input_t& in);
    void ReadLaterFields(doc::Input_t& in);
    void WriteLaterFields(doc::Output_t& out) const;

    bool mIsDisplayed = true;
    Color_t mColor = Color_t::DarkGrey;
    std::wstring mDescription;
    Links_t mLinks;
    Text_t mDeviceName;
    Text_t mDevicePartNumber;
    Text_t mAuxText;
    glo::Optional_t<StartingLine_t> mStartingLine;
    glo::Optional_t<DeviceTrackStats_t> mDeviceStats;
    Text_t mSonarFileName;
    std::wstring mMoviePath;
    std::vector<MovieTimeIndex_t> mMovieTimeIndexes;
    Extensions_t mExtensions;
    OwnedFilter_t mFilter;

    mutable ChunkedPoints_t mPoints;
    mutable bool mArePointsLoaded = true;
    mutable bool mHasOnlyPositions = false;  // its side file is missing or damaged
    mutable SideFile_t mFile;

    // What is derived from the points, and whether it is current. A line is, unless it is empty.
    mutable Summary_t mSummary;
    mutable bool mIsSummaryCurrent = false;
    mutable bool mMayCountGaps = false;    // the summary was read, and not worked out since
    mutable bool mIsLineMeasured = false;  // for that
    mutable Stats_t mStats;
    mutable bool mAreStatsCurrent = false;
    mutable std::bitset<InfoCount> mMetaData;
    mutable bool mIsMetaDataCurrent = false;
    mutable TrackLine_t mLine;
    mutable std::array<TrackLine_t, 4> mZoomLines;  // by TrackZoomLevel_t
};

template <>
struct BoundingBoxAccessorFunctor_t<Track_t> {
    geo::BoundingBox_t operator()(const Track_t& track) const {
        return FilingBox(track.BoundingBox());
    }
};

}  // namespace udb
