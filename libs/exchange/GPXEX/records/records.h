#pragma once

#include <map>
#include <string>
#include <tuple>

#include "GPXEX/records/common.h"
#include "GPXEX/records/keys.h"

// The three kinds of records. Each has one source, which reads and writes it.
namespace gpxex {

// Stores the waypoints of a file: its own, and those that its routes need.
class WaypointReader_t {
public:
    WaypointReader_t(Element_t root, Import_t import);

    void ReadWaypoints();
    // The waypoint that an `rtept` stands on: one of its name and position, else a new one.
    udb::WaypointId_t WaypointFor(Element_t routePoint);

private:
    using Place_t = std::tuple<std::wstring, geo::Semicircle_t, geo::Semicircle_t>;

    static Place_t PlaceOf(Element_t point);
    udb::WaypointId_t Store(Element_t point, udb::WaypointType_t type, udb::Waypoint_t waypoint);

    Element_t mRoot;
    Import_t mImport;
    FreeKeys_t<udb::WaypointId_t> mKeys;
    std::map<Place_t, udb::WaypointId_t> mStored;  // by what the file calls them
};

void WriteWaypoints(const Export_t& job, WaypointExtensions_t& further);
// Opens a `wpt` or `rtept`, and writes all but its extensions.
void OpenPoint(Output_t& out, const wchar_t* name, const udb::WaypointId_t& key,
               const udb::Waypoint_t& waypoint);

void ReadRoutes(Element_t root, WaypointReader_t& waypoints, Import_t import);
void WriteRoutes(const Export_t& job, RouteExtensions_t& further);

void ReadTracks(Element_t root, Import_t import);
void WriteTracks(const Export_t& job, TrackExtensions_t& further);

}  // namespace gpxex
