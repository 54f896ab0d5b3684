#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "JNL/database.h"
#include "UDB/database/file_claims.h"
#include "UDB/database/filter.h"
#include "UDB/database/free_numbers.h"
#include "UDB/database/observer.h"
#include "UDB/database/owners.h"
#include "UDB/database/table.h"
#include "UDB/exception.h"
#include "UDB/geocaches/geocache_visit.h"
#include "UDB/maps/volume.h"
#include "UDB/overlays/jnx_overlay_data.h"
#include "UDB/overlays/jnx_tile.h"
#include "UDB/overlays/kml_overlay_data.h"
#include "UDB/routes/route.h"
#include "UDB/routes/route_id.h"
#include "UDB/tracks/track.h"
#include "UDB/tracks/track_id.h"
#include "UDB/vehicles/vehicle_intf.h"
#include "UDB/waypoints/waypoint.h"
#include "UDB/waypoints/waypoint_stack.h"

namespace udb {

// A waypoint is filed under its position, grown by its proximity distance.
struct WaypointProximityBoundingBoxFunctor_t {
    geo::BoundingBox_t operator()(const Waypoint_t& waypoint) const;
};

using wpt_iterator = TableIterator_t<WaypointId_t, Waypoint_t>;
using rte_iterator = TableIterator_t<RouteId_t, Route_t>;
using trk_iterator = TableIterator_t<TrackId_t, Track_t>;
using kovl_iterator = TableIterator_t<KmlOverlayDataId_t, KmlOverlayData_t>;
using govl_iterator = KmlGroundOverlays_t::const_iterator;
using jovl_iterator = TableIterator_t<JnxOverlayDataId_t, JnxOverlayData_t>;

// During a merge: from a key in the source to the key that its record has in the destination. None
// marks a map feature whose name is taken there, and which has no place yet.
using WaypointRenames_t = std::map<WaypointId_t, glo::Optional_t<WaypointId_t>>;
using RouteRenames_t = std::map<RouteId_t, RouteId_t>;

// All of the user's data, in tables whose operations have a prefix each: wpt_, rte_, trk_ and so
// on.
//
// Changes. Each one checks its keys first (KeyExists_t, KeyNotFound_t), joins the open transaction
// or opens one, leaves an action in the record journal (actions.h) and tells the observers. The
// caller ends the transaction:
//
//     database.wpt_insert(key, waypoint);
//     database.rte_erase(routeKey);
//     database.transaction_complete();  // one step for Undo
//
// An erasure gives the number of records that went, 0 or 1. Clears can't be undone.
//
// Keys. They go by their names alone, whatever the case. A record whose stored key is read-only is
// not erased, and updating or renaming it stores a writable copy beside it.
//
// Searches by area throw base::except::OutOfRange_t for an empty box.
//
// Files. Once Undo has forgotten an erased record, its photo or map goes from the workspace too,
// unless a saved document names it or another database is known to share it. MergeDatabase() and
// CopyDbIntoDestination() (merge.h) make that known, for as long as both live. So does copying one,
// but for its photos. Until it is saved, a copy can lose these, and a database that got its records
// by wpt_insert() or DatabaseForBox() all of their files.
//
// One thread uses a database at a time, with its journals and observers.
class Database_t : public jnl::Database_t, public glo::RefCounter_t {
public:
    using Databases_t = std::vector<const Database_t*>;  // at least one
    using Area_t = glo::Optional_t<geo::Box_t>;          // unknown: the whole world
    using VehiclePtr_t = glo::SmartPtr_t<VehicleIntf_t>;

    using Waypoints_t = Table_t<WaypointId_t, Waypoint_t, WaypointProximityBoundingBoxFunctor_t>;
    using Routes_t = Table_t<RouteId_t, Route_t>;
    using Tracks_t = Table_t<TrackId_t, Track_t>;
    using KmlOverlays_t = Table_t<KmlOverlayDataId_t, KmlOverlayData_t>;
    using RasterOverlays_t = Table_t<JnxOverlayDataId_t, JnxOverlayData_t>;
    using Stacks_t = Table_t<std::uint32_t, WaypointStack_t>;
    using Visits_t = std::map<std::int64_t, GeocacheVisit_t>;
    using Vehicles_t = std::map<std::int64_t, VehiclePtr_t>;
    using Maps_t = std::set<Map_t>;

    // The waypoint names that it makes up begin with `name`, and keep within a length of at
    // least 3.
    Database_t(const Name_t& name, unsigned int maxNameLength);
    Database_t();  // both as the user's preferences say
    // The copy has no journal, observers or stacks, and makes up names from 1 again.
    Database_t(const Database_t& other);
    Database_t& operator=(const Database_t&) = delete;

    // ----- The database as a whole (database.cpp).

    const Name_t& Name() const { return mName; }
    unsigned int MaxNameLength() const { return mMaxNameLength; }
    const Extensions_t& Extensions() const { return mExtensions; }
    Extensions_t& Extensions() { return mExtensions; }
    Broadcaster_t& Broadcaster() const { return mBroadcaster; }  // to attach observers

    bool empty() const;  // visits and vehicles don't count
    geo::Box_t Extents() const;

    // Applies to all waypoints, routes and tracks that are there now.
    void SetReadOnly() { MarkReadOnly(true); }
    void ClearReadOnly() { MarkReadOnly(false); }

    // Clears the record journal too, and leaves the vehicles and extensions.
    void clear();
    // Like clear(), but tells only of a changed volume, and goes on counting the names that it
    // makes up.
    void fast_clear();
    void ClearRoutesAndWaypoints();

    void StartTransaction();
    void transaction_complete();
    void TableChanges(tables table) { mChangedTables.set(static_cast<std::size_t>(table)); }
    const ChangedTables_t& ChangedTables() const { return mChangedTables; }  // in the open one

    // ----- Waypoints (waypoint_table.cpp). Those of a type that IsRouteOnly() go with their last
    // route.

    const Waypoints_t& Waypoints() const { return mWaypoints; }
    wpt_iterator wpt_begin() const { return mWaypoints.begin(); }
    wpt_iterator wpt_end() const { return mWaypoints.end(); }
    wpt_iterator wpt_find(const WaypointId_t& key) const { return mWaypoints.find(key); }

    virtual wpt_iterator wpt_insert(const WaypointId_t& key, Waypoint_t waypoint);
    wpt_iterator wpt_insert_new(const WaypointId_t& key, Waypoint_t& waypoint);  // stamps it first
    // The stored key takes the type and case of the given one only when position or proximity
    // change. A route-only waypoint may be missing: the result is then the end.
    virtual wpt_iterator wpt_update(const WaypointId_t& key, const Waypoint_t& waypoint,
                                    bool isJournalled);
    // The waypoint's routes get a copy of it for each time they pass it, unless it is route-only:
    // then they go on naming it.
    virtual std::size_t wpt_erase(const WaypointId_t& key);
    void ClearNonRouteWaypoints();

    // The via points follow the new key, and so do the automatic names of their routes.
    virtual void wpt_change_key(WaypointId_t oldKey, const WaypointId_t& newKey);
    // The via points follow the new key, but no route is renamed.
    void wpt_change_key_noAutoname(WaypointId_t oldKey, const WaypointId_t& newKey);
    void wpt_change_key_helper(const WaypointId_t& oldKey, const WaypointId_t& newKey,
                               bool renamesRoutes);
    // Does only the routes' part of a change of key.
    void UpdateRouteWaypointName(WaypointId_t oldKey, const WaypointId_t& newKey);

    // Gives the key a free name: a new one like "WPT007", or its own, numbered if need be.
    void wpt_new_key(WaypointId_t& key) const;
    void wpt_new_autoroutenode_key(unsigned int maxNameLength, WaypointId_t& key);
    virtual void wpt_unique_key(WaypointId_t& key) const;
    static void GloballyUniqueWptKey(WaypointId_t& key, const Databases_t& databases);

    // A step in changing waypoints. Tells no observer of the waypoint.
    wpt_iterator WaypointInsert(const WaypointId_t& key, Waypoint_t waypoint);
    void RemoveWptFromRtes(wpt_iterator& waypoint);
    // A step in changing waypoints. Journals nothing, and tells no observer of the waypoint.
    std::size_t PerformWaypointErase(const WaypointId_t& key);

    // Marks a read-only waypoint that an export is to write only as part of its routes. This is
    // neither journalled nor told.
    void wpt_block_redundant_copy(const WaypointId_t& key);
    // Marks all read-only waypoints that writable routes pass, as wpt_block_redundant_copy() does.
    void rte_force_nonRedundant_wpt_copy();

    // ----- Finding waypoints (waypoint_search.cpp).

    std::set<WaypointId_t> wpt_find(const geo::Box_t& box, const FilterIntf_t& filter) const;
    // The waypoints whose proximity area meets the box.
    std::set<WaypointId_t> wpt_findprox(const geo::Box_t& box, const FilterIntf_t& filter) const;
    // The waypoints in the circle and outside `inner`, which must not be the larger one
    // (base::except::OutOfRange_t).
    std::set<WaypointId_t> wpt_find(const geo::Circle_t& circle,
                                    const glo::Optional_t<geo::Circle_t>& inner,
                                    const FilterIntf_t& filter) const;
    // The user's waypoints that hold the text, in whatever case.
    std::set<WaypointId_t> wpt_search_for(const std::wstring& text, const geo::Circle_t& circle,
                                          const glo::Optional_t<geo::Circle_t>& inner) const;

    // When there are more than `maxCount`, one stands for each cluster and `isThinned` is set.
    std::set<WaypointId_t> wpt_find_distfiltered(const geo::Box_t& box,
                                                 geo::Semicircle_t minDistance,
                                                 unsigned int maxCount, bool& isThinned) const;
    // The clusters are those of the user's waypoints, without the filter. Besides them stay the
    // first `preferredCount` + 1 of the preferred ones.
    std::set<WaypointId_t> wpt_find_distfiltered(const geo::Box_t& box,
                                                 geo::Semicircle_t minDistance,
                                                 unsigned int maxCount,
                                                 const std::set<WaypointId_t>& preferred,
                                                 unsigned int preferredCount, bool& isThinned,
                                                 const FilterIntf_t& filter) const;

    std::set<WaypointId_t> WaypointsOfType(const WaypointType_t::Type_t& type) const;
    bool wpt_UserEmpty() const;
    bool prx_empty() const;  // none has a proximity distance
    bool HasGeoTaggedPhotos() const;

    // ----- Routes (route_table.cpp). One that is stored needs via points (InvalidRoute_t) whose
    // waypoints are there (KeyNotFound_t). A key that IsAutoNamed() is given the name "First to
    // Last" and written back, except by the noAutoname forms.

    const Routes_t& Routes() const { return mRoutes; }
    rte_iterator rte_begin() const { return mRoutes.begin(); }
    rte_iterator rte_end() const { return mRoutes.end(); }
    rte_iterator rte_find(const RouteId_t& key) const { return mRoutes.find(key); }

    rte_iterator rte_insert(RouteId_t& key, const Route_t& route);
    rte_iterator rte_insert_noAutoname(const RouteId_t& key, const Route_t& route);
    rte_iterator rte_update(RouteId_t& key, const Route_t& route);
    rte_iterator rte_update_noAutoname(const RouteId_t& key, const Route_t& route);
    rte_iterator rte_update_helper(RouteId_t& key, const Route_t& route, bool isNaming);
    // The two keys must be two objects.
    void rte_change_key(const RouteId_t& oldKey, RouteId_t& newKey);
    void rte_change_key_noAutoname(const RouteId_t& oldKey, const RouteId_t& newKey);
    void rte_change_key_helper(const RouteId_t& oldKey, RouteId_t& newKey, bool isNaming);
    // Lets the route's via points name these waypoints, one each, even if it is read-only.
    void rte_redirect(const RouteId_t& key, const std::vector<WaypointId_t>& waypoints);
    std::size_t rte_erase(const RouteId_t& key);
    void rte_clear();
    // Makes up the waypoints that a route, or any, names but that are missing: from a file, or as
    // route-only ones that were erased.
    void RestoreWaypointsOf(Route_t& route);
    void RestoreRouteWaypoints();

    void rte_new_key(RouteId_t& key) const;
    void rte_unique_key(RouteId_t& key) const;
    static void GloballyUniqueRteKey(RouteId_t& key, const Databases_t& databases);
    // A free automatic key, or the unnumbered one if `current` has that name. It may be null.
    RouteId_t MakeAutoName(const Route_t& route, const RouteId_t* current) const;
    static RouteId_t MakeGloballyUniqueAutoName(const Route_t& route, const Databases_t& databases,
                                                const RouteId_t* current);

    // A step in changing routes. Neither journals the route nor tells of it.
    void ValidateRoute(const RouteId_t& key, const Route_t& route) const;
    rte_iterator RouteInsert(RouteId_t& key, const Route_t& route);
    rte_iterator RouteInsertNoAutoname(const RouteId_t& key, const Route_t& route);
    void InsertIntoWptToRouteTable(const WaypointId_t& waypoint, const RouteId_t& route);
    std::size_t RouteErase(const RouteId_t& key);
    // A step in erasing routes. Adds the route-only waypoints that no route is left to pass.
    std::size_t PerformRouteErase(const RouteId_t& key, const Route_t& route,
                                  std::set<WaypointId_t>& leftOver);

    // Route 0 follows its route to a new key, and goes when that is erased.
    const Route0_t* Route0() const { return mRoute0 ? &*mRoute0 : nullptr; }
    const Route0_t* rt0_insert(const Route0_t& entry);
    const Route0_t* rt0_update(const Route0_t& entry);  // does not look for its route
    void rt0_erase();
    void rt0_clear();
    void ValidateRoute0();

    // ----- Finding routes (route_search.cpp). Searches by area go by the shapes of the legs.

    std::set<RouteId_t> rte_find(const WaypointId_t& passed) const;
    // The automatically named route that takes the same way. Its description may say more.
    rte_iterator rte_find_autonamed(const Route_t& route) const;
    std::set<RouteId_t> rte_find(const geo::Box_t& box, const FilterIntf_t& filter) const;
    // Misses a route that reaches into the circle only with a corner.
    std::set<RouteId_t> rte_find(const geo::Circle_t& circle, const FilterIntf_t& filter) const;
    bool RouteContainsUserWaypoints(const RouteId_t& key) const;

    // ----- Tracks (track_table.cpp, track_search.cpp).

    const Tracks_t& Tracks() const { return mTracks; }
    trk_iterator trk_begin() const { return mTracks.begin(); }
    trk_iterator trk_end() const { return mTracks.end(); }
    trk_iterator trk_find(const TrackId_t& key) const { return mTracks.find(key); }

    trk_iterator trk_insert(const TrackId_t& key, Track_t track);
    // The stored key takes the type and case of the given one only when the box changes.
    trk_iterator trk_update(const TrackId_t& key, const Track_t& track);
    void trk_change_key(const TrackId_t& oldKey, const TrackId_t& newKey);
    std::size_t trk_erase(const TrackId_t& key);
    std::size_t PerformTrackErase(const TrackId_t& key);  // also read-only; not journalled or told
    void trk_clear();

    void trk_new_key(TrackId_t& key) const;
    void trk_unique_key(TrackId_t& key) const;
    static void GloballyUniqueTrkKey(TrackId_t& key, const Databases_t& databases);

    // Reads no side file. The starting line counts for boxes only.
    std::set<TrackId_t> trk_find(const geo::Box_t& box, const FilterIntf_t& filter) const;
    std::set<TrackId_t> trk_find(const geo::Circle_t& circle, const FilterIntf_t& filter) const;
    std::set<TrackId_t> trk_search_for(const std::wstring& text, const Area_t& area) const;

    // ----- KML overlays (kml_overlay_table.cpp). Overlays are never read-only. Where a flag is
    // false, the change opens no transaction either.

    const KmlOverlays_t& KmlOverlays() const { return mKmlOverlays; }
    kovl_iterator kovl_begin() const { return mKmlOverlays.begin(); }
    kovl_iterator kovl_end() const { return mKmlOverlays.end(); }
    kovl_iterator kovl_find(const KmlOverlayDataId_t& key) const { return mKmlOverlays.find(key); }

    // A ground overlay that is stored already stays as it is, and has one more owner. It goes with
    // the last of them.
    virtual kovl_iterator kovl_insert(const KmlOverlayDataId_t& key,
                                      const KmlOverlayData_t& overlay,
                                      const KmlGroundOverlays_t& groundOverlays);
    kovl_iterator kovl_insert_new(const KmlOverlayDataId_t& key, KmlOverlayData_t& overlay,
                                  const KmlGroundOverlays_t& groundOverlays);  // stamps it first
    // A new draw order is handed down to the ground overlays.
    virtual kovl_iterator kovl_update(const KmlOverlayDataId_t& key,
                                      const KmlOverlayData_t& overlay, bool isJournalled);
    kovl_iterator kovl_update_path(const KmlOverlayDataId_t& key, const std::wstring& folderPath,
                                   bool isInTransaction);  // never journalled
    virtual void kovl_change_key(const KmlOverlayDataId_t& oldKey,
                                 const KmlOverlayDataId_t& newKey);
    std::size_t kovl_erase(const KmlOverlayDataId_t& key);
    void kovl_clear();

    void kovl_new_key(KmlOverlayDataId_t& key) const;
    virtual void kovl_unique_key(KmlOverlayDataId_t& key) const;
    static void GloballyUniqueKovlKey(KmlOverlayDataId_t& key, const Databases_t& databases);

    // Goes by the boxes of the ground overlays. An overlay that has none is passed over.
    std::set<KmlOverlayDataId_t> kovl_find(const geo::Box_t& box) const;
    std::set<KmlOverlayDataId_t> kovl_find(const KmlGroundOverlayId_t& held) const;
    std::set<KmlOverlayDataId_t> kovl_find(const std::wstring& folderPath) const;
    // Searches the names of overlays, and the keys of their ground overlays.
    std::set<KmlOverlayDataId_t> kovl_search_for(const std::wstring& text,
                                                 const Area_t& area) const;

    // A step in erasing overlays. Adds the ground overlays that this one held, and those that went
    // with it.
    std::size_t PerformKovlErase(const KmlOverlayDataId_t& key, const KmlOverlayData_t& overlay,
                                 KmlGroundOverlays_t& held, std::set<KmlGroundOverlayId_t>& gone);
    void PerformPathKovlInsert(const std::wstring& path, const KmlOverlayDataId_t& key);
    void RemovePathKovlEntry(const std::wstring& path, const KmlOverlayDataId_t& key);

    // Ground overlays. Of their updates only that of the draw order can be journalled, and
    // govl_update() refuses to take a bounding box away (base::except::OutOfRange_t).
    const KmlGroundOverlays_t& GroundOverlays() const { return mGroundOverlays; }
    void GovlsFromKovl(const KmlOverlayData_t& overlay, KmlGroundOverlays_t& found) const;
    govl_iterator govl_update(const KmlGroundOverlayId_t& id,
                              const KmlGroundOverlay_t& groundOverlay, bool isInTransaction);
    govl_iterator govl_update_draw_order(const KmlGroundOverlayId_t& id,
                                         const glo::Optional_t<std::int32_t>& order,
                                         bool isJournalled);
    govl_iterator govl_update_file_path(const KmlGroundOverlayId_t& id, const std::wstring& path,
                                        bool isInTransaction);
    govl_iterator govl_update_image_path(const KmlGroundOverlayId_t& id, const std::wstring& path,
                                         bool isRelative, bool isInTransaction);

    // ----- Raster overlays (raster_overlay_table.cpp), by the rules of KML overlays.

    const RasterOverlays_t& RasterOverlays() const { return mRasterOverlays; }
    jovl_iterator jovl_begin() const { return mRasterOverlays.begin(); }
    jovl_iterator jovl_end() const { return mRasterOverlays.end(); }
    jovl_iterator jovl_find(const JnxOverlayDataId_t& key) const {
        return mRasterOverlays.find(key);
    }

    virtual jovl_iterator jovl_insert(const JnxOverlayDataId_t& key,
                                      const JnxOverlayData_t& overlay);
    virtual jovl_iterator jovl_update(const JnxOverlayDataId_t& key,
                                      const JnxOverlayData_t& overlay, bool isJournalled);
    // Tells of the change, but doesn't journal it. Lets go of the old version's tiles.
    jovl_iterator jovl_update_with_compact_version(const JnxOverlayDataId_t& key,
                                                   const JnxOverlayData_t& overlay);
    // Tells of the change, but doesn't journal it.
    jovl_iterator jovl_update_path(const JnxOverlayDataId_t& key, const std::wstring& jnxFilePath);
    virtual void jovl_change_key(const JnxOverlayDataId_t& oldKey,
                                 const JnxOverlayDataId_t& newKey);
    // Without the flag the overlay's file is discarded at once. Its tiles stay either way.
    std::size_t jovl_erase(const JnxOverlayDataId_t& key, bool isJournalled);
    void jovl_clear();

    void jovl_new_key(JnxOverlayDataId_t& key) const;
    virtual void jovl_unique_key(JnxOverlayDataId_t& key) const;
    static void GloballyUniqueJovlKey(JnxOverlayDataId_t& key, const Databases_t& databases);

    std::set<JnxOverlayDataId_t> jovl_find(const geo::Box_t& box) const;
    std::set<JnxOverlayDataId_t> jovl_find(const JnxTileId_t& held) const;
    std::set<JnxOverlayDataId_t> jovl_search_for(const std::wstring& text,
                                                 const Area_t& area) const;

    // A step in erasing raster overlays.
    std::size_t PerformJovlErase(const JnxOverlayDataId_t& key, JnxOverlayData_t overlay,
                                 bool isJournalled);

    // Tiles. Only overlays from old documents have any. They are not stored, journalled or told.
    const JnxTiles_t& Tiles() const { return mTiles; }
    void AddJnxTile(const JnxTileId_t& id, const JnxTile_t& tile, const JnxOverlayDataId_t& owner);
    void RemoveJnxTiles(const JnxOverlayDataId_t& key, const JnxOverlayData_t& overlay,
                        bool clearsImages);  // those that have no other owner
    void JdtsFromJovl(const JnxOverlayData_t& overlay, JnxTiles_t& found) const;

    // ----- Visits of geocaches (small_tables.cpp). What is not found is Visits().end().

    const Visits_t& Visits() const { return mVisits; }
    Visits_t::const_iterator visit_insert(std::int64_t key, const GeocacheVisit_t& visit);
    Visits_t::const_iterator visit_update(std::int64_t key, const GeocacheVisit_t& visit);
    std::size_t visit_erase(std::int64_t key);
    void visit_clear();

    std::int64_t visit_new_key() const;
    void visit_unique_key(std::int64_t& key) const;
    static void GloballyUniqueGeocacheVisitKey(std::int64_t& key, const Databases_t& databases);

    // Whether a visit of the same cache and type is at least as new.
    bool newer_visit_of_same_type_exists(const GeocacheVisit_t& visit) const;
    // The first visit of the same cache and type that is older.
    Visits_t::const_iterator visit_needs_update(const GeocacheVisit_t& visit) const;
    // Undecided visits don't count.
    Visits_t::const_iterator visit_find_latest_for_geocache(const std::wstring& cacheCode) const;
    Visits_t::const_iterator visit_find_latest_for_geocache(const WaypointId_t& cache) const;
    Visits_t::const_iterator visit_find_for_status(const WaypointId_t& cache,
                                                   GeocacheVisit_t::VisitType_t type) const;
    // Switches between the symbols of a found and an unfound cache. True when it did.
    bool update_geocache_symbol(const GeocacheVisit_t& visit);

    // ----- Vehicles (small_tables.cpp). The database stores clones of them.

    const Vehicles_t& Vehicles() const { return mVehicles; }
    Vehicles_t::const_iterator vehicle_insert(std::int64_t key, const VehiclePtr_t& vehicle);
    Vehicles_t::const_iterator vehicle_update(std::int64_t key, const VehiclePtr_t& vehicle);
    std::size_t vehicle_erase(std::int64_t key);
    void vehicle_clear();

    void vehicle_unique_key(std::int64_t& key) const;
    static void GloballyUniqueVehicleKey(std::int64_t& key, const Databases_t& databases);

    Vehicles_t::const_iterator DefaultVehicle() const;  // else the first, else the end
    void UpdateInvalidVehicleIdsInRoutes(std::int64_t goneKey);

    // ----- Maps, and the volume whose label follows them (small_tables.cpp).

    const Maps_t& Maps() const { return mMaps; }
    Maps_t::const_iterator map_insert(const Map_t& map);
    std::size_t map_erase(const Map_t& map);
    std::size_t PerformMapErase(const Map_t& map);  // the map is not journalled or told
    void map_clear();
    std::map<std::uint32_t, std::size_t> map_counts() const;  // by product

    const Volume_t& Volume() const { return mVolume; }
    const Volume_t& vol_update(const Volume_t& volume);
    void vol_clear();

    // ----- Stacks of waypoints that lie close together (stacks.cpp). They are an index: not
    // stored, journalled or told. Distances are in semicircles.

    // Builds the stacks for that distance, or goes back to them. While in use they follow the
    // changes of waypoints, but not their renames. At other times they only lose waypoints.
    void WptStackDist(const geo::Semicircle_t& distance);
    bool HasWptStacksForStackDist(geo::Semicircle_t distance) const;
    bool WptIsStackedType(const WaypointId_t& key, const Waypoint_t& waypoint) const;

    const Stacks_t& Stacks() const { return mStacks; }  // of all distances so far
    Stacks_t::const_iterator stk_find(std::uint32_t id) const { return mStacks.find(id); }
    // The stacks whose centre is in the circle.
    std::set<std::uint32_t> stk_find(const geo::Circle_t& circle, geo::Semicircle_t distance) const;
    Stacks_t::const_iterator stk_insert(std::uint32_t id, const WaypointStack_t& stack);
    Stacks_t::const_iterator stk_update(std::uint32_t id, const WaypointStack_t& stack);
    std::size_t stk_erase(std::uint32_t id) { return mStacks.erase(id); }
    void stk_clear();  // and ends the stacking
    std::uint32_t NextWptStackId() const;

    // Steps in stacking waypoints.
    void UpdateWptsForBuiltStackDist(geo::Semicircle_t distance);
    void RunQueuedWptStackChecks(geo::Semicircle_t distance);
    void CombineWptStacks(geo::Semicircle_t distance);
    void StackUnstackedWpts(geo::Semicircle_t distance);
    glo::Optional_t<std::uint32_t> StackForWaypoint(wpt_iterator entry, geo::Semicircle_t distance);
    void RemoveWaypointFromStacks(const WaypointId_t& key);

    // ----- Many records at once (bulk.cpp). Keys that name nothing are skipped.

    // Tells of all erasures in one notification; false when nothing went. Unlike the single
    // erasures it also takes read-only waypoints and tracks, and leaves the stacks alone.
    bool bulk_erase(const std::set<WaypointId_t>& waypoints, const std::set<RouteId_t>& routes,
                    const std::set<TrackId_t>& tracks,
                    const std::set<KmlOverlayDataId_t>& kmlOverlays,
                    const std::set<JnxOverlayDataId_t>& rasterOverlays);
    // Gives the keys of the copies. Geocaches are skipped, and a photo waypoint gets a photo of its
    // own. A route shares the user's waypoints with its original, unless the flag is set.
    void bulk_duplicate(const std::set<WaypointId_t>& waypoints, const std::set<RouteId_t>& routes,
                        const std::set<TrackId_t>& tracks, std::set<WaypointId_t>& newWaypoints,
                        std::set<RouteId_t>& newRoutes, std::set<TrackId_t>& newTracks,
                        bool copiesAllRouteWaypoints);

    // ----- Taking records from another database (merge_waypoints.cpp and the files beside it).
    // These are the steps of MergeDatabase(); merge.h tells what that does. They give the keys that
    // clash, which they leave to their caller.

    std::set<TrackId_t> merge_trks(const Database_t& source);
    std::set<TrackId_t> merge_trks(Database_t&& source);  // leaves it those without points
    // Takes the user's own waypoints. The others come with their routes.
    std::set<WaypointId_t> merge_usr_wpts(const Database_t& source, WaypointRenames_t& renames);
    std::set<RouteId_t> merge_rtes(const Database_t& source, WaypointRenames_t& renames,
                                   RouteRenames_t& routeRenames);
    std::set<KmlOverlayDataId_t> merge_kovls(const Database_t& source);
    std::set<JnxOverlayDataId_t> merge_jovls(const Database_t& source);
    void merge_maps(const Database_t& source);  // MergeDatabase() does not call this one

    // Adds a waypoint of the source whose name is free here.
    void MergeUserWaypointsInsert(const Database_t& source, wpt_iterator theirs);
    // Merges a waypoint of the source whose name another one has here. Gives the key if they still
    // clash, which MergeDatabase() settles next. It is that of the source, but with the type User
    // for Other.
    std::set<WaypointId_t> MergeUserWaypointsConflict(const Database_t& source, wpt_iterator theirs,
                                                      wpt_iterator ours,
                                                      WaypointRenames_t& renames);
    // Shows a cache as found or not, as the source's latest visit of it says.
    static void geocache_merge_manage_symbol(const Database_t& source, wpt_iterator theirs,
                                             Waypoint_t& waypoint);
    // Takes the waypoints of a route of the source, and lets the route name them as they are here.
    void MergeRoutePoints(const Database_t& source, Route_t& route, WaypointRenames_t& renames,
                          bool isAutoNamed);
    static bool RouteWaypointChanged(const WaypointRenames_t& renames, const Route_t& route);

    // ----- The records of a document (reading.cpp, writing.cpp). For a whole file, with its header
    // checked, see database_file.h.

    // Adds the records of a document, under numbered keys where theirs are taken, and makes up the
    // waypoints that routes miss. Only those are journalled and told. Throws BadStream_t for a
    // damaged document, and keeps what it has stored by then.
    void read(doc::Input_t& in);
    doc::Output_t& write(doc::Output_t& out) const;

    // ----- Copying the files that records name into the workspace (gathering.cpp). A record whose
    // file can't be copied keeps its path.

    void MergeOverlayImagesFromTemp();  // completes the transaction, if it changed anything
    void MergeGeoTaggedPhotosFromTemp();

    // ----- The files that records name (files_in_use.cpp).

    // Compares paths as they are written.
    bool GeoTaggedPhotoIsUsed(const std::wstring& path) const;
    bool SonarFileIsUsed(const std::wstring& path) const;
    bool JnxFileIsUsed(const std::wstring& path) const;
    // For a record that is gone for good. Its files in the workspace are deleted by one of the next
    // DeleteDiscardedFiles(): as soon as neither a stored record names them, nor one that Undo can
    // bring back, nor a document on the disk.
    void DiscardFiles(Waypoint_t& erased) const;
    void DiscardFiles(Track_t& erased) const;
    void DiscardFiles(const KmlOverlayData_t& erased, const KmlGroundOverlays_t& held) const;
    void DiscardFiles(const JnxOverlayData_t& erased) const;
    void DeleteDiscardedFiles() const;
    void DeleteNewlyDiscardedFiles() const;  // when there are any since it last looked
    FileClaims_t& FileClaims() const { return mFileClaims; }
    // For a database that is gone for good: deletes the files of its waypoints and overlays that no
    // document names. One without a record journal does not own them, and deletes nothing.
    void Cleanup();

protected:
    // False for a database whose records only borrow files of the workspace.
    virtual bool OwnsFiles() const { return true; }

private:
    class BulkEraser_t;
    class FileReader_t;

    // ----- The steps that all changes share.

    void BeginChange(tables table);  // joins the transaction, and notes the table

    // The action that takes a change back. Null while no journal records.
    template <typename Action, typename... Kept>
    std::unique_ptr<jnl::Action_t> Prepare(const Kept&... kept) {
        return RecordJournal() ? std::make_unique<Action>(*this, kept...) : nullptr;
    }
    template <typename Action, typename... Kept>
    void Record(const Kept&... kept) {
        Push(Prepare<Action>(kept...));
    }
    void Push(std::unique_ptr<jnl::Action_t> action);
    // An erasure is told before it is journalled, and journalled even when an observer throws.
    void PushAfter(std::unique_ptr<jnl::Action_t> action, const std::function<void()>& erase);

    // False, and nothing begun, when the table is empty already.
    template <typename Table>
    bool ClearTable(Table& table, tables number) {
        if (table.empty()) {
            return false;
        }
        BeginChange(number);
        table.clear();
        return true;
    }

    // Whether one of the databases has the key in that table.
    template <typename Table>
    static auto TakenIn(const Databases_t& databases, Table Database_t::*table) {
        base::Assert(!databases.empty());
        return [&databases, table](const auto& key) {
            for (const Database_t* database : databases) {
                if ((database->*table).contains(key)) {
                    return true;
                }
            }
            return false;
        };
    }

    void MarkReadOnly(bool isReadOnly);
    void Discard(const std::wstring& path) const;
    void DeleteDiscardedFiles(bool keepsThoseOfRecords) const;

    wpt_iterator UpdateAsCopy(const WaypointId_t& readOnlyKey, const Waypoint_t& waypoint,
                              bool isJournalled);
    void RecordRoutesNaming(const WaypointId_t& key);
    std::set<RouteId_t> RedirectVias(const WaypointId_t& oldKey, const WaypointId_t& newKey);
    void FinishRedirect(const std::set<RouteId_t>& routes, const WaypointId_t& newKey,
                        bool renamesRoutes);

    // The key, or else the first free one with a number above the last, which it updates. Many
    // copies in a row so need not try each number again.
    static WaypointId_t NextFreeWaypoint(const WaypointId_t& key, const Databases_t& databases,
                                         int& lastNumber);
    // `without` names a route that is about to get the key found, so its own is free. It may be
    // null.
    static RouteId_t FirstFreeRoute(const RouteId_t& key, const Databases_t& databases,
                                    const std::function<bool(const RouteId_t&)>& isTaken,
                                    const RouteId_t* without = nullptr);
    void ValidateVias(const RouteId_t& key, const Route_t& route) const;
    RouteId_t KeyToStoreUnder(const RouteId_t& wanted, const Route_t& route, bool isNaming,
                              const RouteId_t& oldKey) const;
    rte_iterator ReplaceRoute(const RouteId_t& oldKey, const RouteId_t& newKey,
                              const Route_t& route);
    void RecordNewKey(const RouteId_t& oldKey, const RouteId_t& newKey);
    void CopyViaWaypoint(RouteWaypoint_t& via);
    void LinkVias(const RouteId_t& key, Route_t& route);
    void UnlinkVias(const RouteId_t& key, const Route_t& route);
    static std::vector<WaypointId_t> KeysAlong(const Route_t& route);
    bool IsLeftOver(const WaypointId_t& key) const;
    void EraseLeftOvers(const std::set<WaypointId_t>& candidates);

    bool MergeGeocache(const Database_t& source, wpt_iterator theirs, wpt_iterator ours);

    trk_iterator InsertWritableCopy(const TrackId_t& key, const Track_t& track);
    std::size_t RemoveMap(const Map_t& map);

    void ReplaceKmlOverlay(KmlOverlays_t::iterator entry, const KmlOverlayData_t& overlay);
    KmlOverlays_t::iterator RekeyKmlOverlay(KmlOverlays_t::iterator entry,
                                            const KmlOverlayDataId_t& newKey);
    void HandDownDrawOrder(const KmlOverlayData_t& overlay, bool isJournalled);
    govl_iterator ChangeGroundOverlay(const KmlGroundOverlayId_t& id, bool isInTransaction,
                                      const std::function<void(KmlGroundOverlay_t&)>& change);
    void ForgetKmlOverlays();

    jovl_iterator ReplaceRasterOverlay(RasterOverlays_t::iterator entry,
                                       const JnxOverlayDataId_t& key,
                                       const JnxOverlayData_t& overlay);
    RasterOverlays_t::iterator RekeyRasterOverlay(RasterOverlays_t::iterator entry,
                                                  const JnxOverlayDataId_t& newKey);
    void ForgetRasterOverlays();

    void StackCluster(const Waypoints_t::Found_t& cluster, geo::Semicircle_t distance);
    void FoundStack(const std::vector<WaypointId_t>& members, geo::Semicircle_t distance);
    void AddChild(std::uint32_t id, WaypointStack_t& stack, const WaypointId_t& key);
    void AbsorbNeighbours(std::uint32_t parentId, geo::Semicircle_t distance);
    std::optional<std::uint32_t> StackToJoin(const geo::Position_t& position,
                                             geo::Semicircle_t distance) const;
    void AssignRoles(std::uint32_t id, const WaypointStack_t& stack);
    void Restack(Waypoints_t::iterator entry, geo::Semicircle_t distance);

    // ----- What a copy takes.

    Name_t mName;
    unsigned int mMaxNameLength;
    Waypoints_t mWaypoints;
    Routes_t mRoutes;
    Tracks_t mTracks;
    KmlOverlays_t mKmlOverlays;
    KmlGroundOverlays_t mGroundOverlays;
    RasterOverlays_t mRasterOverlays;
    JnxTiles_t mTiles;
    Visits_t mVisits;
    Vehicles_t mVehicles;
    Maps_t mMaps;
    std::optional<Route0_t> mRoute0;
    Volume_t mVolume;
    Extensions_t mExtensions;
    // The routes that pass each waypoint, whether that is there or not. No set is empty.
    std::map<WaypointId_t, std::set<RouteId_t>> mRoutesByWaypoint;
    Owners_t<KmlGroundOverlayId_t, KmlOverlayDataId_t> mGroundOverlayOwners;
    Owners_t<std::wstring, KmlOverlayDataId_t> mFolderOwners;  // by normalised path
    Owners_t<JnxTileId_t, JnxOverlayDataId_t> mTileOwners;
    std::set<WaypointType_t> mStackedTypes{WaypointType_t::Photo, WaypointType_t::Video};

    // ----- What a copy starts afresh.

    ChangedTables_t mChangedTables;
    mutable Broadcaster_t mBroadcaster;
    mutable FileClaims_t mFileClaims;
    mutable std::set<std::wstring> mDiscardedFiles;
    mutable bool mHasNewDiscardedFiles = false;
    // The numbers that new names try next.
    mutable std::uint32_t mNextWaypointNumber = 1;
    mutable std::uint32_t mNextRouteNumber = 1;
    mutable FreeNumbers_t mFreeRouteNumbers;
    mutable std::uint32_t mNextTrackNumber = 1;
    mutable std::uint32_t mNextKmlOverlayNumber = 1;
    mutable std::uint32_t mNextRasterOverlayNumber = 1;
    Stacks_t mStacks;
    std::optional<geo::Semicircle_t> mStackDistance;  // none: waypoints are not stacked
    // Checks for when their distance is next in use. Nothing queues any: see
    // RunQueuedWptStackChecks().
    std::multimap<geo::Semicircle_t, WaypointId_t> mStackChecks;
};

}  // namespace udb
