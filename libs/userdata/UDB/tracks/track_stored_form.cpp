#include "UDB/data_folders.h"
#include "UDB/doc_info.h"
#include "UDB/impl/stored_form.h"
#include "UDB/tracks/track.h"
#include "base/files/file_error.h"

namespace udb {

namespace {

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
    if (count > positions.size()) {
        in.Fail();
    }
    ChunkedPoints_t points;
    for (unsigned int index = 0; index < count && !in.Failed(); ++index) {
        Trackpoint_t point(positions[index]);
        in >> point;
        points.AppendAcrossGaps(point);
    }
    return points;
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
    if (!in.Failed()) {
        read.SettleWhatWasRead(in);
        *this = std::move(read);
    }
}

void Track_t::Write(doc::Output_t& out) const {
    base::Assert(out.DataVersion() >= gcFirstVersionWithTrackSegments);
    const bool wasLoaded = mArePointsLoaded;
    // Loading may find the side file damaged, and change all that follows. So it comes first.
    const auto isFileCurrent = [&] {
        return !out.Folder().empty() && mFile.IsCurrentIn(out.Folder());
    };
    if (!isFileCurrent() || !mIsMetaDataCurrent) {
        LazyLoadSegments();
    }
    const Summary_t& summary = Summary();
    const TrackLine_t& line = TrackLine();

    UseUtf8(out);
    out << mIsDisplayed << mColor << mLinks << mDescription;
    out << summary.area << summary.averageSpeed << summary.box << summary.totalTime;
    out << summary.distance << summary.startTime << line << bin::impl::StoredCount(size());
    const bool canDropPoints = !wasLoaded && isFileCurrent();
    WritePoints(out);
    WriteLaterFields(out);
    if (canDropPoints) {
        mPoints = {};
        mArePointsLoaded = false;
    }
}

void Track_t::LazyLoadSegments() const {
    if (mArePointsLoaded) {
        return;
    }
    const bool isSound = mFile.Load([this](doc::Input_t& in) {
        mPoints = ReadSegments(in, mLine);
        return !in.Failed() && mPoints.size() == mSummary.pointCount;
    });
    mArePointsLoaded = true;
    if (!isSound) {
        RecreateSegments();
    }
}

void Track_t::Duplicate() {
    LazyLoadSegments();
    mFile.Renew();
}

void Track_t::Cleanup() {
    mFile.Remove();
}

bool Track_t::CleanupSonarFile() {
    return !mSonarFileName.IsKnown() || RemoveOwnFile(mSonarFileName.GetValue());
}

// The last resort: points with nothing but the positions of the line.
void Track_t::RecreateSegments() const {
    mPoints = {};
    for (const geo::Position_t& position : mLine.Positions()) {
        mPoints.AppendAcrossGaps(Trackpoint_t(position));
    }
    PointsChanged();
    RecalcMetaData();
    RecalcStats();
}

void Track_t::ReadPoints(doc::Input_t& in) {
    if (in.Folder().empty()) {
        mPoints = ReadSegments(in, mLine);
    } else {
        mFile.ReadIdentity(in);
        mArePointsLoaded = mSummary.pointCount == 0 && mLine.Positions().empty();
    }
}

void Track_t::SettleWhatWasRead(const doc::Input_t& in) {
    mIsSummaryCurrent = true;
    mIsMetaDataCurrent = in.DataVersion() >= cFirstVersionWithAllMetaData && !in.DistrustsMarks();
    if (mArePointsLoaded && mPoints.size() != mSummary.pointCount) {
        RecreateSegments();
    }
    if (in.DataVersion() < cFirstVersionWithAscent) {
        RecalcAscentDescent();
    }
}

void Track_t::WritePoints(doc::Output_t& out) const {
    if (out.Folder().empty()) {
        WriteSegments(out, mPoints);
        return;
    }
    mFile.WriteIdentity(out, !empty());
    if (mFile.IsCurrentIn(out.Folder())) {
        return;
    }
    if (empty()) {
        mFile.Save(out, nullptr);
    } else {
        mFile.Save(out, [this](doc::Output_t& file) { WriteSegments(file, Points()); });
    }
}

void Track_t::ReadLaterFields(doc::Input_t& in) {
    const unsigned short version = in.DataVersion();
    if (version >= cFirstVersionWithDevice) {
        in >> mDeviceName >> mDevicePartNumber;
    }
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
        out << Contains(static_cast<Info_t>(info));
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
