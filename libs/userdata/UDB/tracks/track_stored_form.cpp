/*
 * Reads and writes a track, whose points go into the document itself when it has no folder, and
 * into a file of their own when it has one. In the second case Read() takes note of the file only,
 * and LazyLoadSegments() fetches the points later, falling back on the positions of the line.
 * Positions are stored with the line alone, so the line has to be read before any points. The
 * later fields follow at the end, each under the version that brought it in, in an order that
 * reading and writing share.
 */
#include "BIN/stringstream.h"
#include "DOC/exception.h"
#include "UDB/data_folders.h"
#include "UDB/doc_info.h"
#include "UDB/files/side_folders.h"
#include "UDB/impl/stored_form.h"
#include "UDB/tracks/track.h"

namespace udb {

namespace {

// Stored documents depend on these numbers. Reading and writing test the same ones, so changing
// one would misread what is already stored.
constexpr unsigned short cFirstVersionWithDevice = 156;
constexpr unsigned short cFirstVersionWithMetaData = 158;
constexpr unsigned short cFirstVersionWithAllMetaData = 159;
constexpr unsigned short cFirstVersionWithAuxText = 163;
constexpr unsigned short cFirstVersionWithDeviceStats = 164;
constexpr unsigned short cFirstVersionWithSonar = 165;
constexpr unsigned short cFirstVersionWithStartingLine = 168;
constexpr unsigned short cFirstVersionWithAscent = 169;

// How many of the flags for the kinds of values a document holds. The two pressures came last.
std::size_t MetaDataCount(unsigned short version) {
    constexpr std::size_t cAllKinds = 8;
    constexpr std::size_t cKindsBeforePressures = cAllKinds - 2;
    // Version 157 has none, 158 has 6 and 159 has all 8.
    if (version < cFirstVersionWithMetaData) {
        return 0;
    }
    return version < cFirstVersionWithAllMetaData ? cKindsBeforePressures : cAllKinds;
}

struct StoredLine_t : Track_t::StartingLine_t {
    void Read(doc::Input_t& in) { in >> first >> second; }
    void Write(doc::Output_t& out) const { out << first << second; }
};

// A count, then the points without their positions. Those come from the line, and the stream fails
// when it has too few.
ChunkedPoints_t ReadSegments(doc::Input_t& in, const TrackLine_t& line) {
    const geo::Polyline_t positions = line.Positions();
    const auto count = ReadValue<unsigned int>(in);
    // The count comes from the stream, and this test keeps the index below within the positions.
    // Fewer points than positions pass here; the callers' side compares with the summary's count.
    if (count > positions.size()) {
        in.Fail();
    }
    ChunkedPoints_t points;
    for (unsigned int index = 0; index < count && !in.Failed(); ++index) {
        Trackpoint_t point(positions[index]);
        in >> point;
        points.Append(point);
    }
    return points;
}

bool HasKnownHeader(const doc::Input_t& in) {
    // A version newer than the program's own is refused, as its layout can't be known here.
    return !in.Failed() && in.Info().magic == DatabaseInfo().magic &&
           in.Info().dataVersion <= DatabaseInfo().dataVersion;
}

void WriteSegments(doc::Output_t& out, const ChunkedPoints_t& points) {
    out << bin::impl::StoredCount(points.size());
    for (const Trackpoint_t& point : points) {
        out << point;
    }
}

}  // namespace

void Track_t::Read(doc::Input_t& in) {
    base::Assert(in.DataVersion() >= gcOldestRecordVersion);
    UseUtf8(in);
    Track_t read;
    Summary_t& summary = read.mSummary;
    in >> read.mIsDisplayed >> read.mColor >> read.mLinks >> read.mDescription;
    in >> summary.area >> summary.averageSpeed >> summary.box >> summary.totalTime;
    in >> summary.distance >> summary.startTime >> read.mLine;
    summary.pointCount = ReadValue<unsigned int>(in);
    read.ReadPoints(in);
    read.ReadLaterFields(in);
    // Everything so far went into `read`, so a failed read leaves this track as it was.
    if (!in.Failed()) {
        read.SettleWhatWasRead(in);
        *this = std::move(read);
    }
}

void Track_t::Write(doc::Output_t& out) const {
    base::Assert(out.DataVersion() >= gcFirstVersionWithTrackSegments);
    const PassingUse_t use(*this);
    const bool isInMemory = out.Folder().empty();
    // The points are needed to store them in the document, or when the flags for the kinds of
    // values are out of date; otherwise they are not loaded here.
    if (isInMemory || !mIsMetaDataCurrent) {
        LazyLoadSegments();
    }
    const Summary_t& summary = Summary();
    const TrackLine_t& line = TrackLine();

    UseUtf8(out);
    out << mIsDisplayed << mColor << mLinks << mDescription;
    out << summary.area << summary.averageSpeed << summary.box << summary.totalTime;
    out << summary.distance << summary.startTime << line;
    out << bin::impl::StoredCount(isInMemory ? size() : summary.pointCount);
    if (isInMemory) {
        // This writes a count of its own after the summary's, and ReadSegments() expects it there.
        WriteSegments(out, mPoints);
    } else {
        mFile.Write(out, SegmentsFolder(out.Folder()), [this] { return PointsForFile(); });
    }
    WriteLaterFields(out);
}

void Track_t::LazyLoadSegments() const {
    if (!mArePointsLoaded) {
        std::optional<ChunkedPoints_t> found = PointsInFile();
        mHasOnlyPositions = !found;
        mPoints = found ? std::move(*found) : PointsOfLine();
        mArePointsLoaded = true;
    }
}

void Track_t::UnloadPoints() const {
    // Reads the flag that is reset below, so it has to come first. Statistics made from bare
    // positions don't outlive them.
    mAreStatsCurrent &= !mHasOnlyPositions;  // the file may be there the next time
    mPoints = {};
    mArePointsLoaded = mHasOnlyPositions = false;
}

void Track_t::Duplicate() {
    // Loading settles whether only positions are there, so it precedes the test.
    Points();
    if (!mHasOnlyPositions) {
        mFile.Renew();
    }
}

bool Track_t::CleanupSonarFile() {
    // Having no known file counts as success.
    return !mSonarFileName.IsKnown() || RemoveOwnFile(mSonarFileName.GetValue());
}

std::optional<ChunkedPoints_t> Track_t::PointsInFile() const {
    ChunkedPoints_t points;
    const auto read = [&](const std::wstring& path) {
        try {
            doc::Input_t in(path, false);
            // An unknown header gives no points, which the count below then refuses unless the
            // summary expects none.
            points = HasKnownHeader(in) ? ReadSegments(in, mLine) : ChunkedPoints_t();
            return !in.Failed() && points.size() == mSummary.pointCount;
        } catch (const doc::InvalidRecordTypeException_t&) {  // it doesn't begin with a header
            return false;
        }
    };
    if (!mFile.Load(L"A track has only its positions, without times and heights.", read)) {
        return std::nullopt;
    }
    return points;
}

// None that would say less than a file which is missing now.
std::optional<std::string> Track_t::PointsForFile() const {
    if (!mArePointsLoaded || mHasOnlyPositions || mPoints.empty()) {
        return std::nullopt;
    }
    bin::stringstream stream;
    // Begins with the header that HasKnownHeader() tests on loading.
    doc::Output_t file(DatabaseInfo(), stream);
    WriteSegments(file, mPoints);
    return stream.str();
}

// The last resort: points with nothing but their positions and marks.
ChunkedPoints_t Track_t::PointsOfLine() const {
    ChunkedPoints_t points;
    for (const TrackLineSegment_t& segment : mLine) {
        bool isFirst = true;
        for (const geo::Position_t& position : segment.Positions()) {
            Trackpoint_t point(position);
            // True once per segment: segments of 3 and 2 positions get marks on the first and
            // fourth point.
            point.NewSegment = std::exchange(isFirst, false);
            points.Append(point);
        }
    }
    return points;
}

void Track_t::ReadPoints(doc::Input_t& in) {
    if (in.Folder().empty()) {
        mPoints = ReadSegments(in, mLine);
    } else {
        mFile.Read(in, SegmentsFolder(in.Folder()));
        // Loading waits until the points are asked for, but a track with a count of 0 and no
        // positions has nothing to wait for.
        mArePointsLoaded = mSummary.pointCount == 0 && mLine.Positions().empty();
    }
}

void Track_t::SettleWhatWasRead(const doc::Input_t& in) {
    mIsSummaryCurrent = true;
    mMayCountGaps = mLine.size() > 1;
    // When this is false, Write() loads the points before it stores the flags.
    mIsMetaDataCurrent = in.DataVersion() >= cFirstVersionWithAllMetaData && !in.DistrustsMarks();
    // Points that don't match the summary are replaced by those of the line, and what was stored
    // about them is recalculated to fit.
    if (mArePointsLoaded && mPoints.size() != mSummary.pointCount) {
        mPoints = PointsOfLine();
        RecalcMetaData();
        RecalcStats();
    }
    // Older documents hold neither figure, so both are worked out here.
    if (in.DataVersion() < cFirstVersionWithAscent) {
        RecalcAscentDescent();
    }
}

void Track_t::ReadLaterFields(doc::Input_t& in) {
    const unsigned short version = in.DataVersion();
    if (version >= cFirstVersionWithDevice) {
        in >> mDeviceName >> mDevicePartNumber;
    }
    // Flags beyond the version's count keep their initial value.
    for (std::size_t info = 0; info < MetaDataCount(version); ++info) {
        mMetaData[info] = ReadValue<bool>(in);
    }
    if (version >= cFirstVersionWithAuxText) {
        in >> mAuxText;
    }
    if (version >= cFirstVersionWithDeviceStats) {
        in >> mDeviceStats;
    }
    if (version >= cFirstVersionWithSonar) {
        in >> mSonarFileName;
    }
    if (version >= cFirstVersionWithStartingLine) {
        if (const auto line = ReadValue<glo::Optional_t<StoredLine_t>>(in); line.IsKnown()) {
            mStartingLine.SetValue(line.GetValue());
        }
    }
    if (version >= cFirstVersionWithAscent) {
        in >> mSummary.ascent >> mSummary.descent;
    }
    if (version >= gcFirstVersionWithExtensions) {
        in >> mExtensions;
    }
}

void Track_t::WriteLaterFields(doc::Output_t& out) const {
    const unsigned short version = out.DataVersion();
    if (version >= cFirstVersionWithDevice) {
        out << mDeviceName << mDevicePartNumber;
    }
    for (std::size_t info = 0; info < MetaDataCount(version); ++info) {
        // With only positions loaded, the flags that were read say more than the points do, so
        // they are written back unchanged.
        out << (mHasOnlyPositions ? mMetaData[info] : Contains(static_cast<Info_t>(info)));
    }
    if (version >= cFirstVersionWithAuxText) {
        out << mAuxText;
    }
    if (version >= cFirstVersionWithDeviceStats) {
        out << mDeviceStats;
    }
    if (version >= cFirstVersionWithSonar) {
        out << mSonarFileName;
    }
    if (version >= cFirstVersionWithStartingLine) {
        out << (mStartingLine.IsKnown() ? StoredLine_t{mStartingLine.GetValue()}
                                        : glo::Optional_t<StoredLine_t>());
    }
    if (version >= cFirstVersionWithAscent) {
        out << mSummary.ascent << mSummary.descent;
    }
    if (version >= gcFirstVersionWithExtensions) {
        out << mExtensions;
    }
}

}  // namespace udb
