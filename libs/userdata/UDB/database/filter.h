#pragma once

namespace udb {

// Answers, for one record at a time, whether a search may find it: a map is asked for by itself,
// the other kinds by key. The two overlay kinds share one method name and are told apart by the
// type of the key alone.
class JnxOverlayDataId_t;
class KmlOverlayDataId_t;
class Map_t;
class RouteId_t;
class TrackId_t;
class WaypointId_t;

// Narrows a search: only the records that it has are found.
class FilterIntf_t {
public:
    // Virtual, so that a filter deleted through a pointer to this interface runs its own
    // destructor.
    virtual ~FilterIntf_t() = default;

    virtual bool HasMap(const Map_t& map) const = 0;
    virtual bool HasRoute(const RouteId_t& key) const = 0;
    virtual bool HasTrack(const TrackId_t& key) const = 0;
    virtual bool HasWaypoint(const WaypointId_t& key) const = 0;
    virtual bool HasOverlay(const KmlOverlayDataId_t& key) const = 0;
    virtual bool HasOverlay(const JnxOverlayDataId_t& key) const = 0;
};

// Has all records.
class Filter_t : public FilterIntf_t {
public:
    bool HasMap(const Map_t&) const override { return true; }
    bool HasRoute(const RouteId_t&) const override { return true; }
    bool HasTrack(const TrackId_t&) const override { return true; }
    bool HasWaypoint(const WaypointId_t&) const override { return true; }
    bool HasOverlay(const KmlOverlayDataId_t&) const override { return true; }
    bool HasOverlay(const JnxOverlayDataId_t&) const override { return true; }
};

}  // namespace udb
