#pragma once

#include <cstdint>
#include <string>

#include "IOL/packet.h"
#include "IOX/records/codes.h"
#include "IOX/records/fields.h"
#include "UDB/tracks/track.h"
#include "UDB/tracks/track_id.h"

// The points of tracks, and their headers.
namespace iox {

class TrackPointInterface_t {
public:
    virtual ~TrackPointInterface_t() = default;

    virtual void AcceptUdbTrackPoint(const udb::Trackpoint_t& point, bool isNewSegment) = 0;
    // For a point without a position, layouts that know segments throw InvalidUserData_t, and those
    // of fitness units TrackPositionUnknown_t.
    virtual void ProduceUdbTrackPoint(udb::Trackpoint_t& point, bool& isNewSegment) const = 0;
};

class TrackPoint_t : public TrackPointInterface_t, public iol::Packet_t {
public:
    TrackPoint_t() : Packet_t(34) {}
};

// Position and time, with which all layouts begin, and the measurements that some go on with. Those
// that a layout does not read stay unknown.
class D300Base_t : public TrackPoint_t {
public:
    void AcceptUdbTrackPoint(const udb::Trackpoint_t& point, bool isNewSegment) override;
    void ProduceUdbTrackPoint(udb::Trackpoint_t& point, bool& isNewSegment) const override;

protected:
    virtual bool KnowsSegments() const { return true; }

    WirePosition_t mPosition;
    glo::GpsTime_t mTime;
    Measurement_t mAltitude;
    Measurement_t mDepth;
    Measurement_t mTemperature;
    bool mIsNewSegment = false;
};

class D300TrkPt_t : public D300Base_t {
protected:
    void Read(iol::FrameStream_t& in) override;
    void Write(iol::FrameStream_t& out) const override;
};

class D301TrkPt_t : public D300Base_t {
protected:
    void Read(iol::FrameStream_t& in) override;
    void Write(iol::FrameStream_t& out) const override;
};

class D302TrkPt_t : public D300Base_t {
protected:
    void Read(iol::FrameStream_t& in) override;
    void Write(iol::FrameStream_t& out) const override;
};

// A point of fitness units. What their sensors tell is neither taken nor sent.
class D303TrkPt_t : public D300Base_t {
protected:
    void Read(iol::FrameStream_t& in) override;
    void Write(iol::FrameStream_t& out) const override;
    bool KnowsSegments() const override { return false; }

private:
    std::uint8_t mHeartRate = 0;
};

class D304TrkPt_t : public D300Base_t {
protected:
    void Read(iol::FrameStream_t& in) override;
    void Write(iol::FrameStream_t& out) const override;
    bool KnowsSegments() const override { return false; }

private:
    Measurement_t mDistance;
    std::uint8_t mHeartRate = 0;
    std::uint8_t mCadence = 0xFF;  // unknown
    bool mHasSensor = false;
};

class TrackHeaderInterface_t {
public:
    virtual ~TrackHeaderInterface_t() = default;

    virtual void AcceptUdbTrack(const udb::TrackId_t& key, const udb::Track_t& track) = 0;
    // Gives a new key and a track without points. The name comes as `ident`, for TextFromUnit().
    virtual void ProduceUdbTrack(std::string& ident, udb::TrackId_t& key,
                                 udb::Track_t& track) const = 0;
};

class TrackHeader_t : public TrackHeaderInterface_t, public iol::Packet_t {
public:
    TrackHeader_t() : Packet_t(99) {}

    static const std::string& DefaultTrackName();  // for a track that has none

    void AcceptUdbTrack(const udb::TrackId_t&, const udb::Track_t&) override {}
    void ProduceUdbTrack(std::string& ident, udb::TrackId_t& key,
                         udb::Track_t& track) const override;
};

// A header that tells whether the track is displayed, its colour and its name.
template <typename Color>
class NamedTrackHeader_t : public TrackHeader_t {
public:
    void AcceptUdbTrack(const udb::TrackId_t& key, const udb::Track_t& track) override;
    void ProduceUdbTrack(std::string& ident, udb::TrackId_t& key,
                         udb::Track_t& track) const override;

protected:
    void Read(iol::FrameStream_t& in) override { ReadFields(in, mIsDisplayed, mColor, mIdent); }
    void Write(iol::FrameStream_t& out) const override {
        WriteFields(out, mIsDisplayed, mColor, mIdent);
    }

private:
    bool mIsDisplayed = false;
    Color mColor;
    std::string mIdent;
};

using D310TrkHdr_t = NamedTrackHeader_t<Color108_t>;
using D312TrkHdr_t = NamedTrackHeader_t<Color110_t>;

// A number, which becomes the name. Every track is sent as number 0.
class D311TrkHdr_t : public TrackHeader_t {
public:
    void ProduceUdbTrack(std::string& ident, udb::TrackId_t& key,
                         udb::Track_t& track) const override;

protected:
    void Read(iol::FrameStream_t& in) override { in >> mIndex; }
    void Write(iol::FrameStream_t& out) const override { out << mIndex; }

private:
    std::uint16_t mIndex = 0;
};

}  // namespace iox
