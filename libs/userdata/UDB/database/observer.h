/*
 * Defines what a database tells about its changes, and the two ends that pass it on. One macro
 * list holds the name and parameters of each notification and is expanded here into the pure
 * virtual functions of the interface, the empty ones of the convenience base, and the sending
 * members of the broadcaster. A change of a waypoint thus runs from wpt_update of the broadcaster
 * through Notify to wpt_update of an observer. Because the three come from the same list, they
 * cannot drift apart, and a notification is added or changed in the list alone.
 */
#pragma once

#include <bitset>
#include <cstdint>
#include <map>
#include <set>

#include "GLO/broadcaster.h"

namespace udb {

// Declarations are enough, since the notifications take these types by reference, and naming a
// std::map or std::set of them does not yet need their definitions. An observer that looks into a
// record has to include its header itself.
class JnxOverlayData_t;
class JnxOverlayDataId_t;
class KmlGroundOverlay_t;
class KmlGroundOverlayId_t;
class KmlOverlayData_t;
class KmlOverlayDataId_t;
class Map_t;
class Route_t;
class RouteId_t;
class Track_t;
class TrackId_t;
class VehicleIntf_t;
class Volume_t;
class Waypoint_t;
class WaypointId_t;
struct GeocacheVisit_t;
struct Route0_t;

// The position of a table is its bit in ChangedTables_t: KmlOverlays is 6 and GroundOverlays is 8,
// so a change to just these two gives binary 1'0100'0000. A new value in the middle moves the bits
// behind it. The twelve values fill the bitset, so one more needs a wider one.
enum class tables {
    Waypoints,
    Routes,
    Tracks,
    Route0,
    Maps,
    Volumes,
    KmlOverlays,
    RasterOverlays,
    GroundOverlays,
    Tiles,
    Vehicles,
    Visits
};
using ChangedTables_t = std::bitset<12>;  // a bit for each of them

using KmlGroundOverlays_t = std::map<KmlGroundOverlayId_t, KmlGroundOverlay_t>;

// All that a database tells, as X(name, parameters). Each comes after the operation of that name
// has changed its table. A change of key gives the old key first. start_transaction comes before
// every change, not once for each transaction; bulk_erase stands in for the single erasures.
#define UDB_NOTIFICATIONS(X)                                                            \
    X(visit_clear, ())                                                                  \
    X(visit_insert, (const std::int64_t&, const GeocacheVisit_t&))                      \
    X(visit_update, (const std::int64_t&, const GeocacheVisit_t&))                      \
    X(visit_erase, (const std::int64_t&, const GeocacheVisit_t&))                       \
    X(vehicle_insert, (const std::int64_t&, const VehicleIntf_t&))                      \
    X(vehicle_update, (const std::int64_t&, const VehicleIntf_t&))                      \
    X(vehicle_erase, (const std::int64_t&))                                             \
    X(vehicle_clear, ())                                                                \
    X(govl_clear, ())                                                                   \
    X(govl_erase, (const KmlGroundOverlayId_t&))                                        \
    X(govl_update, (const KmlGroundOverlayId_t&, const KmlGroundOverlay_t&))            \
    X(kovl_change_key, (const KmlOverlayDataId_t&, const KmlOverlayDataId_t&))          \
    X(kovl_clear, ())                                                                   \
    X(kovl_erase, (const KmlOverlayDataId_t&))                                          \
    X(kovl_insert,                                                                      \
      (const KmlOverlayDataId_t&, const KmlOverlayData_t&, const KmlGroundOverlays_t&)) \
    X(kovl_update, (const KmlOverlayDataId_t&, const KmlOverlayData_t&))                \
    X(jovl_change_key, (const JnxOverlayDataId_t&, const JnxOverlayDataId_t&))          \
    X(jovl_clear, ())                                                                   \
    X(jovl_erase, (const JnxOverlayDataId_t&))                                          \
    X(jovl_insert, (const JnxOverlayDataId_t&, const JnxOverlayData_t&))                \
    X(jovl_update, (const JnxOverlayDataId_t&, const JnxOverlayData_t&))                \
    X(map_insert, (const Map_t&))                                                       \
    X(map_erase, (const Map_t&))                                                        \
    X(map_clear, ())                                                                    \
    X(rt0_clear, ())                                                                    \
    X(rt0_erase, ())                                                                    \
    X(rt0_insert, (const Route0_t&))                                                    \
    X(rt0_update, (const Route0_t&))                                                    \
    X(rte_change_key, (const RouteId_t&, const RouteId_t&))                             \
    X(rte_clear, ())                                                                    \
    X(rte_erase, (const RouteId_t&))                                                    \
    X(rte_insert, (const RouteId_t&, const Route_t&))                                   \
    X(rte_update, (const RouteId_t&, const Route_t&))                                   \
    X(trk_change_key, (const TrackId_t&, const TrackId_t&))                             \
    X(trk_clear, ())                                                                    \
    X(trk_erase, (const TrackId_t&))                                                    \
    X(trk_insert, (const TrackId_t&, const Track_t&))                                   \
    X(trk_update, (const TrackId_t&, const Track_t&))                                   \
    X(wpt_change_key, (const WaypointId_t&, const WaypointId_t&))                       \
    X(wpt_clear, ())                                                                    \
    X(wpt_erase, (const WaypointId_t&))                                                 \
    X(wpt_insert, (const WaypointId_t&, const Waypoint_t&))                             \
    X(wpt_update, (const WaypointId_t&, const Waypoint_t&))                             \
    X(vol_clear, ())                                                                    \
    X(vol_update, (const Volume_t&))                                                    \
    X(start_transaction, ())                                                            \
    X(transaction_complete, (const ChangedTables_t&))                                   \
    X(bulk_erase, (const std::set<WaypointId_t>&, const std::set<RouteId_t>&,           \
                   const std::set<TrackId_t>&, const std::set<KmlOverlayDataId_t>&,     \
                   const std::set<JnxOverlayDataId_t>&, const std::set<KmlGroundOverlayId_t>&))

// Hears of the changes of a database. It must not change that database while it is being told: that
// ends the process. What it throws reaches the caller of the change, which stays made.
class Observer_t {
public:
    // Lets an observer be destroyed through a pointer to this interface.
    virtual ~Observer_t() = default;

// The parameters come with their own parentheses, so that the commas between them do not split the
// macro argument. X(rte_erase, (const RouteId_t&)) becomes virtual void rte_erase(const
// RouteId_t&) = 0.
#define UDB_DECLARE(name, parameters) virtual void name parameters = 0;
    // A new entry in the list is a new pure virtual function here, so a class that derives
    // directly from this one cannot be instantiated until it handles the notification.
    UDB_NOTIFICATIONS(UDB_DECLARE)
#undef UDB_DECLARE
};

// For observers that care about a few notifications.
class StdObserver_t : public Observer_t {
public:
// The parameters have no names, so the empty bodies cause no warnings about unused ones. A derived
// class should mark its functions with override: with slightly different parameters they would
// otherwise hide the empty function without replacing it, and the notification would be lost
// silently.
#define UDB_IGNORE(name, parameters) \
    void name parameters override {}
    UDB_NOTIFICATIONS(UDB_IGNORE)
#undef UDB_IGNORE
};

// Has a member for each notification, which tells all observers.
class Broadcaster_t : public glo::Broadcaster_t<Observer_t> {
public:
// The parameters of the list are not used here. Each member takes what it is given and leaves the
// check of number and types to the call of the observer's function. A bare {} cannot be passed, as
// no type can be deduced from it. The arguments go on by reference, so the observers are given the
// caller's own objects; one that needs a conversion is converted anew for each observer.
#define UDB_SEND(name, parameters)                                          \
    template <typename... Arguments>                                        \
    void name(const Arguments&... arguments) {                              \
        Notify([&](Observer_t& observer) { observer.name(arguments...); }); \
    }
    // These are templates, so a call with wrong arguments fails to compile only where it is made,
    // not here.
    UDB_NOTIFICATIONS(UDB_SEND)
#undef UDB_SEND
};

}  // namespace udb
