/*
 * Finds the place of a photo from a track by its time, and writes places into photos and
 * waypoints. TrackMatch settles the time and PlaceAt searches the track, with Between
 * interpolating inside the pair that encloses the time. The functions that write tags go through
 * Image_t and turn its exceptions into a result, so that a damaged photo doesn't stop the caller.
 */
#include "XIF/geotagging.h"

#include <cstdint>
#include <iterator>

#include "UDB/database/database.h"
#include "base/files/path.h"

namespace xif {

namespace {

// The shorter way round the earth.
PositionAndAltitude_t Between(const udb::Trackpoint_t& from, const udb::Trackpoint_t& to,
                              double fraction) {
    // Subtracts as floating point, so the difference can't overflow an integer.
    const double northward = static_cast<double>(to.Position.Lat()) - from.Position.Lat();
    // The cast makes an eastward distance of more than half a circle negative, and so westward:
    // from 170 degrees west to 170 degrees east it is 340 degrees, which becomes -20.
    const auto eastward =
        static_cast<std::int32_t>(geo::EastwardDistance(from.Position.Lon(), to.Position.Lon()));
    const auto along = [&](geo::Semicircle_t start, double distance) {
        // Past the 180th meridian the sum leaves the range of a longitude. Going through 64 bits
        // lets the narrowing wrap it round to the other side.
        return static_cast<geo::Semicircle_t>(
            static_cast<std::int64_t>(start + distance * fraction));
    };
    PositionAndAltitude_t place;
    place.first = geo::Position_t(along(from.Position.Lat(), northward),
                                  along(from.Position.Lon(), eastward));
    // One known altitude is not enough, and leaves the result unknown. From 100 to 200 a fraction
    // of 0.25 gives 125.
    if (from.Altitude.IsKnown() && to.Altitude.IsKnown()) {
        const double start = from.Altitude.GetValue();
        place.second = fraction * (to.Altitude.GetValue() - start) + start;
    }
    return place;
}

// The track must have a point, as std::next steps past the first one at once; TrackMatch sees to
// that. A track with a single point gives nothing.
PositionAndAltitude_t PlaceAt(const udb::Track_t& track, long time) {
    for (auto from = track.begin(), to = std::next(from); to != track.end(); from = to++) {
        // A point without a time rules out the pairs on both its sides, so nothing is interpolated
        // across it.
        if (!from->Time.IsKnown() || !to->Time.IsKnown()) {
            continue;
        }
        const long start = from->Time.GetValue().Seconds();
        const long end = to->Time.GetValue().Seconds();
        if (time == start) {
            return {from->Position, from->Altitude};
        }
        // With times 100 and 200, a time of 150 gives the fraction 0.5. The strict comparison also
        // means that the end is later than the start, so the division is never by zero.
        if (start < time && time < end) {
            return Between(*from, *to, static_cast<double>(time - start) / (end - start));
        }
    }
    return {};
}

}  // namespace

PositionAndAltitude_t TrackMatch(const Image_t& photo, const udb::Track_t& track,
                                 const glo::Optional_t<glo::Time_t>& time) {
    const glo::Optional_t<glo::Time_t> when = time.IsKnown() ? time : photo.TimeCreated();
    if (!when.IsKnown() || track.begin() == track.end()) {
        return {};
    }
    return PlaceAt(track, when.GetValue().Seconds());
}

PositionAndAltitude_t GetPhotoPosition(const Image_t& photo, const udb::Track_t& track,
                                       const glo::Optional_t<glo::Time_t>& time) {
    if (photo.Position().IsKnown() && photo.Altitude().IsKnown()) {
        return {photo.Position(), photo.Altitude()};
    }
    // Position and altitude are filled in separately, so a photo with only a position of its own
    // takes its altitude from the track.
    const auto [position, altitude] = TrackMatch(photo, track, time);
    return {photo.Position().IsKnown() ? photo.Position() : position,
            photo.Altitude().IsKnown() ? photo.Altitude() : altitude};
}

bool UpdatePhotoExifData(const geo::Position_t& position, const glo::Optional_t<double>& altitude,
                         const std::wstring& description, const std::wstring& path) {
    try {
        Image_t photo(path);
        photo.Position(position);
        if (altitude.IsKnown()) {
            photo.Altitude(altitude);
        }
        // An empty text would be written over the photo's own by SaveExifData.
        if (!description.empty()) {
            photo.Description(description);
        }
        photo.SaveExifData();
        return true;
    } catch (const std::exception&) {
        return false;
    }
}

bool UpdatePhotoExifData(const udb::Waypoint_t& waypoint, const std::wstring& path) {
    return UpdatePhotoExifData(waypoint.Position(), waypoint.Altitude(), waypoint.Description(),
                               path);
}

udb::WaypointId_t CreateGeotaggedPhoto(const geo::Position_t& position,
                                       const glo::Optional_t<double>& altitude,
                                       const std::wstring& description, const std::wstring& path,
                                       udb::Database_t& database) {
    udb::Waypoint_t waypoint = PhotoWaypoint(position, GetPhotoCreationTime(path));
    waypoint.Altitude(altitude);
    waypoint.Description(description);
    // The result is ignored on purpose: the waypoint is inserted even if the photo can't be
    // written.
    UpdatePhotoExifData(position, altitude, description, path);
    waypoint.ResetPhotoImage(path);

    udb::WaypointId_t key(udb::Name_t(base::file::PathComponents_t(path).base),
                          udb::WaypointType_t::Photo);
    // Must come before the insertion, as it can change the key. Callers should use the returned
    // key and not derive one from the file name.
    database.wpt_unique_key(key);
    database.wpt_insert(key, waypoint);
    return key;
}

glo::Optional_t<glo::Time_t> GetPhotoCreationTime(const std::wstring& path) {
    try {
        return Image_t(path).TimeCreated();
    } catch (const std::exception&) {
        return {};
    }
}

}  // namespace xif
