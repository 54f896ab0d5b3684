#pragma once

#include <string>
#include <utility>

#include "XIF/image.h"

namespace udb {
class Database_t;
class Track_t;
}  // namespace udb

// Finds out where photos were taken, and writes it into them.
namespace xif {

using PositionAndAltitude_t = std::pair<glo::Optional_t<geo::Position_t>, glo::Optional_t<double>>;

// Where the track was at that time, or else when the photo was taken: between the first two
// neighbouring points whose times enclose it. The last point's own time matches nothing.
PositionAndAltitude_t TrackMatch(const Image_t& photo, const udb::Track_t& track,
                                 const glo::Optional_t<glo::Time_t>& time = {});
// The photo's own values, and from the track those that it lacks.
PositionAndAltitude_t GetPhotoPosition(const Image_t& photo, const udb::Track_t& track,
                                       const glo::Optional_t<glo::Time_t>& time = {});

// An unknown altitude and an empty description leave those of the photo. False on any failure.
bool UpdatePhotoExifData(const geo::Position_t& position, const glo::Optional_t<double>& altitude,
                         const std::wstring& description, const std::wstring& path);
bool UpdatePhotoExifData(const udb::Waypoint_t& waypoint, const std::wstring& path);

// Tags the photo if it can, and in any case inserts a waypoint that is named after it. The caller
// completes the transaction.
udb::WaypointId_t CreateGeotaggedPhoto(const geo::Position_t& position,
                                       const glo::Optional_t<double>& altitude,
                                       const std::wstring& description, const std::wstring& path,
                                       udb::Database_t& database);

glo::Optional_t<glo::Time_t> GetPhotoCreationTime(const std::wstring& path);  // none on any failure

}  // namespace xif
