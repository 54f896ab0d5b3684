#pragma once

#include <cstddef>
#include <deque>
#include <map>
#include <memory>
#include <string>
#include <tuple>
#include <vector>

#include "GPXEX/records/common.h"
#include "GPXEX/records/keys.h"

// The three kinds of records. Each has one source, which reads and writes it.
//
// A file is read part by part, in its own order, and each part is gone afterwards. The records get
// their keys when all names are known, so they are stored last: first the waypoints, since routes
// name them.
namespace gpxex {

// The waypoints of a file: its own, and those that its routes need.
class WaypointReader_t {
public:
    using Number_t = std::size_t;  // in the order of the file
    using Keys_t = std::vector<udb::WaypointId_t>;

    void ReadWaypoint(Element_t point);
    // The waypoint that an `rtept` stands on: one of its name and position, else a new one.
    Number_t WaypointFor(Element_t routePoint);
    void SetFeature(Number_t number, const udb::MapIds_t& ids);

    Keys_t Store(const Import_t& import);  // gives the key of each

private:
    using Place_t = std::tuple<std::wstring, geo::Semicircle_t, geo::Semicircle_t>;

    struct Found_t {
        udb::WaypointId_t wantedKey;
        udb::Waypoint_t waypoint;
    };

    static Place_t PlaceOf(Element_t point);
    Number_t Add(Element_t point, udb::WaypointType_t type, udb::Waypoint_t waypoint);

    std::deque<Found_t> mFound;
    std::map<Place_t, Number_t> mNumbers;  // by what the file calls them
    FreeKeys_t<udb::WaypointId_t> mKeys;
};

void WriteWaypoints(const Export_t& job, WaypointExtensions_t& further);
// Opens a `wpt` or `rtept`, and writes all but its extensions.
void OpenPoint(Output_t& out, const wchar_t* name, const udb::WaypointId_t& key,
               const udb::Waypoint_t& waypoint);

class RouteReader_t {
public:
    explicit RouteReader_t(WaypointReader_t& waypoints);
    ~RouteReader_t();

    void ReadPoint(Element_t point);
    void FinishRoute(Element_t route);

    void Store(const WaypointReader_t::Keys_t& waypoints, const Import_t& import);

private:
    class OpenRoute_t;
    struct Found_t;

    WaypointReader_t& mWaypoints;
    std::unique_ptr<OpenRoute_t> mOpen;  // the one whose points are being read
    std::deque<Found_t> mFound;
    FreeKeys_t<udb::RouteId_t> mKeys;
};

void WriteRoutes(const Export_t& job, RouteExtensions_t& further);

class TrackReader_t {
public:
    void ReadPoint(Element_t point);
    void FinishSegment() { mBeginsSegment = true; }
    void FinishTrack(Element_t track);

    void Store(const Import_t& import);

private:
    struct Found_t {
        udb::Name_t name;
        udb::Track_t track;
    };

    udb::Track_t mOpen;  // the one whose points are being read
    bool mBeginsSegment = true;
    std::deque<Found_t> mFound;
    FreeKeys_t<udb::TrackId_t> mKeys;
};

void WriteTracks(const Export_t& job, TrackExtensions_t& further);

}  // namespace gpxex
