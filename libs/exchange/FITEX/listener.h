#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "FITEX/fit/decode.h"
#include "UDB/tracks/track.h"

namespace udb {
class Database_t;
}

namespace fitex {

// Takes the messages of one file. A location goes into the database at once, as a waypoint; the
// others make a track. A message without a valid position is dropped.
//
// A device's clock may be wrong. Its offset is known from the first GPS metadata whose UTC time
// differs from that of the first one, and then holds for the earlier points too.
class FitListener_t : public fit::RecordMesgListener,
                      public fit::CourseMesgListener,
                      public fit::GpsMetadataMesgListener,
                      public fit::LocationMesgListener,
                      public fit::SessionMesgListener {
public:
    explicit FitListener_t(udb::Database_t& database) : mDatabase(database) {}

    void OnMesg(fit::RecordMesg& message) override;
    void OnMesg(fit::CourseMesg& message) override;
    void OnMesg(fit::GpsMetadataMesg& message) override;
    void OnMesg(fit::LocationMesg& message) override;
    // Overwrites the statistics that it has. One without any removes them all.
    void OnMesg(fit::SessionMesg& message) override;

    const udb::Track_t& Track() const { return *mTrack; }
    void Track(const udb::Track_t& track) { mTrack = std::make_unique<udb::Track_t>(track); }
    // Afterwards it takes only locations, until it is given a track.
    std::unique_ptr<udb::Track_t> ReleaseTrack() { return std::move(mTrack); }

    // The local time of the first point that has one; empty until then.
    const std::wstring& TrackName() const { return mTrackName; }
    const glo::Optional_t<std::wstring>& CourseName() const { return mCourseName; }

    // Moves the points that are there, and the name, by the clock's offset if that is known.
    void UpdateTrackTimes();

private:
    glo::Time_t TimeOf(double deviceSeconds) const;

    udb::Database_t& mDatabase;
    std::unique_ptr<udb::Track_t> mTrack = std::make_unique<udb::Track_t>();
    std::wstring mTrackName;
    glo::Optional_t<std::wstring> mCourseName;
    std::optional<double> mTimeOffset;  // from the device's seconds to those since 1970
    std::optional<std::uint32_t> mFirstUtcStamp;
};

}  // namespace fitex
