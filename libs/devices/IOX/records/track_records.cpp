/*
 * Carries track points and track headers between the database and the records of a unit. For
 * sending, an Accept method fills the fields and Write puts them in a frame; for receiving, Read
 * fills them and a Produce method hands them out. The point layouts share both conversions in
 * D300Base_t and differ in the fields they read and write, whose order is the layout itself.
 */
#include "IOX/records/track_records.h"

#include "IOX/impl/text.h"
#include "IOX/records/texts.h"

namespace iox {

// ----- Points.

void D300Base_t::AcceptUdbTrackPoint(const udb::Trackpoint_t& point, bool isNewSegment) {
    constexpr unsigned int cNoTime = 0;
    mPosition = point.Position;
    mTime = TimeForUnit(point.Time, cNoTime);
    mAltitude = point.Altitude;
    mDepth = point.Depth;
    mTemperature = point.DisplayTemperature();
    mIsNewSegment = isNewSegment;
}

void D300Base_t::ProduceUdbTrackPoint(udb::Trackpoint_t& point, bool& isNewSegment) const {
    // Both results are reset before the position is tested, so a caller that catches either
    // exception holds an empty point and no new segment.
    point = {};
    isNewSegment = false;
    const auto position = mPosition.Value();
    // A missing position gets its exception by layout: D303 and D304 override KnowsSegments() to
    // return false and so reach the second throw.
    if (!position && KnowsSegments()) {
        throw InvalidUserData_t(__FILE__, __LINE__, InvalidUserData_t::DataType_t::Track);
    }
    if (!position) {
        throw TrackPositionUnknown_t(__FILE__, __LINE__, false);
    }
    point = udb::Trackpoint_t(*position, mTime, mAltitude.Value(), mDepth.Value(),
                              mTemperature.Value());
    isNewSegment = mIsNewSegment;
}

void D300TrkPt_t::Read(iol::FrameStream_t& in) {
    ReadFields(in, mPosition, mTime, mIsNewSegment);
}

void D300TrkPt_t::Write(iol::FrameStream_t& out) const {
    WriteFields(out, mPosition, mTime, mIsNewSegment);
}

void D301TrkPt_t::Read(iol::FrameStream_t& in) {
    ReadFields(in, mPosition, mTime, mAltitude, mDepth, mIsNewSegment);
}

void D301TrkPt_t::Write(iol::FrameStream_t& out) const {
    WriteFields(out, mPosition, mTime, mAltitude, mDepth, mIsNewSegment);
}

void D302TrkPt_t::Read(iol::FrameStream_t& in) {
    ReadFields(in, mPosition, mTime, mAltitude, mDepth, mTemperature, mIsNewSegment);
}

void D302TrkPt_t::Write(iol::FrameStream_t& out) const {
    WriteFields(out, mPosition, mTime, mAltitude, mDepth, mTemperature, mIsNewSegment);
}

// Depth, temperature and the segment flag are not in this layout. In an object that has only been
// read into, the flag keeps its initial false, so no point starts a segment.
void D303TrkPt_t::Read(iol::FrameStream_t& in) {
    ReadFields(in, mPosition, mTime, mAltitude, mHeartRate);
}

void D303TrkPt_t::Write(iol::FrameStream_t& out) const {
    WriteFields(out, mPosition, mTime, mAltitude, mHeartRate);
}

// Distance, heart rate, cadence and sensor flag have to be read to keep to the field order, though
// ProduceUdbTrackPoint passes none of them on.
void D304TrkPt_t::Read(iol::FrameStream_t& in) {
    ReadFields(in, mPosition, mTime, mAltitude, mDistance, mHeartRate, mCadence, mHasSensor);
}

void D304TrkPt_t::Write(iol::FrameStream_t& out) const {
    WriteFields(out, mPosition, mTime, mAltitude, mDistance, mHeartRate, mCadence, mHasSensor);
}

// ----- Headers.

const std::string& TrackHeader_t::DefaultTrackName() {
    // Looked up once, at the first call, and kept for the life of the process. The string is never
    // destroyed, so the reference stays valid even while other statics are being torn down.
    static const auto& name = *new std::string(TextForUnit(Text("IDS_UDB_477")));
    return name;
}

// Derived headers call this first and then fill in what they know, so nothing from an earlier
// track stays in the results.
void TrackHeader_t::ProduceUdbTrack(std::string& ident, udb::TrackId_t& key,
                                    udb::Track_t& track) const {
    ident.clear();
    key = {};
    track = {};
}

template <typename Color>
void NamedTrackHeader_t<Color>::AcceptUdbTrack(const udb::TrackId_t& key,
                                               const udb::Track_t& track) {
    mIsDisplayed = track.IsDisplayed();
    mColor = Color(track.Color());
    mIdent = TextForUnit(key.Name().Str());
}

template <typename Color>
void NamedTrackHeader_t<Color>::ProduceUdbTrack(std::string& ident, udb::TrackId_t& key,
                                                udb::Track_t& track) const {
    TrackHeader_t::ProduceUdbTrack(ident, key, track);
    ident = mIdent.empty() ? DefaultTrackName() : mIdent;
    track.IsDisplayed(mIsDisplayed);
    // A track without a colour comes out dark grey; other colours pass unchanged.
    track.Color(mColor.Value() == udb::Color_t::None ? udb::Color_t::DarkGrey : mColor.Value());
}

// The member templates are defined in this source file, so other sources can link only the colour
// types instantiated here. A header with another colour type needs its own line.
template class NamedTrackHeader_t<Color108_t>;
template class NamedTrackHeader_t<Color110_t>;

void D311TrkHdr_t::ProduceUdbTrack(std::string& ident, udb::TrackId_t& key,
                                   udb::Track_t& track) const {
    TrackHeader_t::ProduceUdbTrack(ident, key, track);
    // An index of 7 gives the name "7".
    ident = std::to_string(mIndex);
}

}  // namespace iox
