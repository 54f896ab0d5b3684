/*
 * Turns decoded FIT messages into a track and waypoints. Points are appended to mTrack in the
 * order of the file, while the course name, statistics and clock offset are gathered beside them.
 * The offset may become known after points have been stored, so UpdateTrackTimes then moves those,
 * and TimeOf applies it to the points that follow. The handlers for points and sessions
 * dereference mTrack and so need a track; the one for locations does without it and writes
 * straight to the database.
 */
#include "FITEX/listener.h"

#include <algorithm>
#include <utility>

#include "FITEX/symbols.h"
#include "GLO/gps_time.h"
#include "UDB/database/database.h"
#include "base/chrono.h"

namespace fitex {

namespace {

constexpr double cMillisecondsPerSecond = 1000;

// Longitude needs no range check, because 32 bits of semicircles span the full circle. Latitude
// does: 2^30 is 90 degrees, so 0x40000001 already lies beyond the pole.
std::optional<geo::Position_t> PositionIn(const fit::Mesg& message, fit::FieldNum_t latitudeField,
                                          fit::FieldNum_t longitudeField) {
    const auto latitude = message.GetFieldSINT32Value(latitudeField);
    const auto longitude = message.GetFieldSINT32Value(longitudeField);
    if (!latitude || !longitude || *latitude < geo::gcMinLat || *latitude > geo::gcMaxLat) {
        return std::nullopt;
    }
    return geo::Position_t(*latitude, *longitude);
}

// Without no-break spaces, since the name goes to devices.
std::wstring NameFor(const glo::Time_t& time) {
    std::wstring name = time.ToStringLocal(glo::Time_t::ShortDate, glo::Time_t::MediumTime);
    std::ranges::replace_if(
        name, [](wchar_t letter) { return letter == L'\u202F' || letter == L'\u00A0'; }, L' ');
    return name;
}

}  // namespace

void FitListener_t::OnMesg(fit::RecordMesg& message) {
    namespace record = fit::record;
    const auto position = PositionIn(message, record::PositionLat, record::PositionLong);
    if (!position) {
        return;
    }
    udb::Trackpoint_t point(*position);
    if (const auto stamp = message.GetFieldUINT32Value(fit::Timestamp)) {
        point.Time = TimeOf(*stamp);
        if (mTrackName.empty()) {
            mTrackName = NameFor(point.Time.GetValue());
        }
    }
    // The enhanced altitude wins where a record has both; the plain one fills in when it is
    // missing.
    const auto enhancedAltitude = message.GetFieldFLOAT32Value(record::EnhancedAltitude);
    point.Altitude =
        enhancedAltitude ? enhancedAltitude : message.GetFieldFLOAT32Value(record::Altitude);
    point.Temperature = std::optional<double>(message.GetFieldSINT8Value(record::Temperature));
    point.HeartRate = message.GetFieldUINT8Value(record::HeartRate);
    point.Cadence = message.GetFieldUINT8Value(record::Cadence);
    point.Power = message.GetFieldUINT16Value(record::Power);
    point.Speed = message.GetFieldFLOAT32Value(record::Speed);
    mTrack->push_back(point);
}

void FitListener_t::OnMesg(fit::CourseMesg& message) {
    // An empty name does not erase one that came earlier.
    if (const std::wstring name = message.GetFieldSTRINGValue(fit::course::Name); !name.empty()) {
        mCourseName = name;
    }
}

void FitListener_t::OnMesg(fit::GpsMetadataMesg& message) {
    const auto stamp = message.GetFieldUINT32Value(fit::Timestamp);
    const auto utcStamp = message.GetFieldUINT32Value(fit::gps_metadata::UtcTimestamp);
    if (!stamp || !utcStamp || mTimeOffset) {
        return;
    }
    if (!mFirstUtcStamp) {
        mFirstUtcStamp = utcStamp;
    }
    if (utcStamp == mFirstUtcStamp) {
        return;
    }
    const auto milliseconds = message.GetFieldUINT16Value(fit::gps_metadata::TimestampMs);
    const double deviceSeconds = *stamp + milliseconds.value_or(0) / cMillisecondsPerSecond;
    // With the device at 1,000,000,000 s and UTC at 1,000,000,060 the difference is 60. Adding the
    // epoch here gives one number that leads from device seconds straight to seconds since 1970.
    mTimeOffset = base::chrono::GpsToStandardEpoch(*utcStamp - deviceSeconds);
    UpdateTrackTimes();
}

void FitListener_t::OnMesg(fit::LocationMesg& message) {
    namespace location = fit::location;
    const auto position = PositionIn(message, location::PositionLat, location::PositionLong);
    if (!position) {
        return;
    }
    udb::Waypoint_t waypoint(*position);
    if (const auto stamp = message.GetFieldUINT32Value(fit::Timestamp)) {
        waypoint.CreationTime(glo::GpsTime_t(*stamp));
    }
    waypoint.Description(message.GetFieldSTRINGValue(location::Description));
    if (const auto symbol = message.GetFieldUINT16Value(location::Symbol)) {
        waypoint.Symbol(SymbolForNumber(*symbol));
    }
    waypoint.Altitude(message.GetFieldFLOAT32Value(location::Altitude));

    udb::WaypointId_t key(udb::Name_t(message.GetFieldSTRINGValue(location::Name)),
                          udb::WaypointType_t::User);
    if (key.Name().Str().empty() || mDatabase.Waypoints().contains(key)) {
        mDatabase.wpt_unique_key(key);  // which cuts a long name, also one that is free
    }
    mDatabase.wpt_insert_new(key, waypoint);  // one without a time was made now
}

void FitListener_t::OnMesg(fit::SessionMesg& message) {
    namespace session = fit::session;
    udb::DeviceTrackStats_t stats = mTrack->DeviceStats().IsKnown()
                                        ? mTrack->DeviceStats().GetValue()
                                        : udb::DeviceTrackStats_t();
    bool hasValue = false;
    // Copies a value that is present and notes that there was one; a missing one leaves what an
    // earlier session set. hasValue thus speaks of this message, not of what stats held before.
    const auto take = [&]<typename Value>(glo::Optional_t<Value>& statistic, const auto& value) {
        if (value) {
            statistic = static_cast<Value>(*value);
            hasValue = true;
        }
    };
    // Whole seconds are kept and the rest is cut off: a stored 12900 is 12.9 s and becomes 12.
    const auto seconds = [&](fit::FieldNum_t field) {
        return fit::Truncated<unsigned int>(message.GetFieldFLOAT32Value(field));
    };
    take(stats.Distance, message.GetFieldFLOAT32Value(session::TotalDistance));
    take(stats.TimerTime, seconds(session::TotalTimerTime));
    take(stats.TotalElapsedTime, seconds(session::TotalElapsedTime));
    take(stats.MovingTime, seconds(session::TotalMovingTime));
    take(stats.MaxSpeed, message.GetFieldFLOAT32Value(session::MaxSpeed));
    take(stats.MaxElevation, message.GetFieldFLOAT32Value(session::MaxAltitude));
    take(stats.MinElevation, message.GetFieldFLOAT32Value(session::MinAltitude));
    take(stats.Ascent, message.GetFieldUINT16Value(session::TotalAscent));
    take(stats.Descent, message.GetFieldUINT16Value(session::TotalDescent));
    take(stats.Calories, message.GetFieldUINT16Value(session::TotalCalories));
    take(stats.AvgHeartRate, message.GetFieldUINT8Value(session::AvgHeartRate));
    take(stats.AvgCadence, message.GetFieldUINT8Value(session::AvgCadence));
    mTrack->DeviceStats(hasValue ? std::optional(stats) : std::nullopt);
}

// Takes the stored times to be without the offset: it goes back to device seconds by the epoch
// alone, then lets TimeOf add the whole offset. A second run over the same points would move them
// twice, which OnMesg avoids by setting the offset just once.
void FitListener_t::UpdateTrackTimes() {
    if (!mTimeOffset) {
        return;
    }
    // The name came from the first point with a time, so that same point renews it; an empty name
    // stays empty.
    bool needsName = !mTrackName.empty();
    for (udb::Trackpoint_t& point : *mTrack) {
        if (!point.Time.IsKnown()) {
            continue;
        }
        const auto seconds = static_cast<double>(point.Time.GetValue().Seconds());
        point.Time = TimeOf(base::chrono::StandardToGpsEpoch(seconds));
        if (std::exchange(needsName, false)) {
            mTrackName = NameFor(point.Time.GetValue());
        }
    }
    // The points were changed in place through references, so the track has to be told.
    mTrack->PositionDataChanged();
}

glo::Time_t FitListener_t::TimeOf(double deviceSeconds) const {
    // Until the offset is known, the plain epoch serves. Rounding comes after the sum, as
    // milliseconds can give the offset a fraction: 59.75 s beyond the epoch moves a point by 60 s.
    return glo::Time_t(
        geo::Rounded<long>(deviceSeconds + mTimeOffset.value_or(base::chrono::gcGpsEpoch)));
}

}  // namespace fitex
