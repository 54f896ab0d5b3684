#pragma once

#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <tuple>
#include <utility>
#include <variant>
#include <vector>

#include "IOX/channel.h"
#include "IOX/records/route_records.h"
#include "IOX/records/waypoint.h"
#include "IOX/transfers/utilities.h"

namespace iox {

// What a header tells. Keys are ordered by their bytes, and the active route after its namesakes.
struct RouteKey_t {
    friend bool operator<(const RouteKey_t& a, const RouteKey_t& b) {
        return std::tie(a.ident, a.isActive) < std::tie(b.ident, b.isActive);
    }

    std::string ident;
    udb::RouteId_t id;
    bool isActive = false;
};

// Makes routes of the records that arrive. Waypoints enter the database at once; routes wait until
// they are stored, with direct legs.
class RouteCollector_t {
public:
    // `tellsAlarms` is whether the points do (Channel_t::TellsAlarms).
    RouteCollector_t(const ioa::Protocol_t& transfer, bool tellsAlarms, udb::Database_t& database,
                     WaypointNames_t& names, std::set<std::string>& lockedWaypoints)
        : mTransfer(transfer),
          mTellsAlarms(tellsAlarms),
          mDatabase(database),
          mNames(names),
          mLockedWaypoints(lockedWaypoints) {}

    void Begin(const RouteHeader_t& header);
    // Adds a point to the route that was last begun. Dropped are locked waypoints, whose names are
    // noted, and a node before the first waypoint.
    void Add(const Waypoint_t& point);

    // Stores the routes that have points, under their names as they are, and forgets all. Equal
    // ones without a name are stored once.
    void SaveRoutes();
    // Stores the routes that have points, and forgets all. Nameless ones get automatic names, and
    // the active one becomes the database's route 0.
    void SaveRoutesWithActiveOne();
    // Tries again to store the routes that the system failed to store.
    void InsertBadRoutes();

private:
    // All waiting via points of one waypoint share its key, so they follow when it is moved aside.
    using SharedKey_t = std::shared_ptr<udb::WaypointId_t>;
    using Points_t = std::vector<std::variant<SharedKey_t, udb::RouteNode_t>>;
    using Routes_t = std::multimap<RouteKey_t, Points_t>;
    // The waypoints along a route, and where its nodes lie.
    using Way_t = std::pair<std::vector<udb::WaypointId_t>,
                            std::vector<std::pair<geo::Semicircle_t, geo::Semicircle_t>>>;

    void AddNode(const Waypoint_t& point);
    void AddWaypoint(const Waypoint_t& point);
    void SaveWaypoint(udb::WaypointId_t& key, const udb::Waypoint_t& waypoint, bool isNameUnique);

    udb::Route_t RouteThrough(const Points_t& points) const;
    void SaveActiveRoute();
    void SaveRoute(const RouteKey_t& key, const Points_t& points, bool mayBeAutoNamed);
    udb::RouteId_t Insert(const RouteKey_t& key, const Points_t& points, bool mayBeAutoNamed);
    udb::RouteId_t InsertNameless(const RouteKey_t& key, const udb::Route_t& route,
                                  bool mayBeAutoNamed);
    udb::RouteId_t InsertNew(const RouteKey_t& key, const udb::Route_t& route, bool mayBeAutoNamed);

    ioa::Protocol_t mTransfer;
    bool mTellsAlarms;
    udb::Database_t& mDatabase;
    WaypointNames_t& mNames;
    std::set<std::string>& mLockedWaypoints;
    udb::Numbering_t<udb::WaypointId_t> mWaypointNumbering;
    std::map<udb::WaypointId_t, SharedKey_t> mViaKeys;
    Routes_t mRoutes;
    Routes_t::iterator mCurrent;
    std::optional<RouteKey_t> mActiveKey;
    std::vector<Routes_t::value_type> mBadRoutes;
    std::multimap<Way_t, udb::RouteId_t> mNameless;  // the stored routes that came without a name
};

}  // namespace iox
