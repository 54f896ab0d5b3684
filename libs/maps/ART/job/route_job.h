#pragma once

#include <cstdint>
#include <map>
#include <vector>

#include "ART/job/route_waypoints.h"
#include "GLO/auto_ptr.h"
#include "UDB/routes/route.h"
#include "UDB/routes/route_preferences.h"

namespace udb {
class Database_t;
}

namespace art {

// Route preferences that no longer change with the profile that they came from.
class PreferencesCopy_t : public udb::RoutePreferences_t {
public:
    explicit PreferencesCopy_t(const udb::RoutePreferencesIntf_t& source)
        : RoutePreferences_t(source), mAreas(source.AvoidAreaBoundingBoxes()) {}

    std::vector<geo::Box_t> AvoidAreaBoundingBoxes() const override { return mAreas; }

private:
    std::vector<geo::Box_t> mAreas;
};

// The legs of a route that are to be calculated, with copies of all that this takes. So the user
// can go on editing while another thread has the job.
struct RouteJob_t {
    // The legs from `first` up to `last`, which may be the route's end. Call it on the thread of
    // the database and of the profile manager. Throws udb::KeyNotFound_t for a waypoint that is
    // missing.
    //
    // A route without a profile and without preferences of its own gets the driving profile.
    RouteJob_t(const udb::Route_t& source, const udb::Database_t& database,
               udb::Route_t::const_via_iterator first, udb::Route_t::const_via_iterator last,
               std::uint32_t productId);

    bool FollowsRoads() const;  // on any of the legs
    const PreferencesCopy_t& PreferencesFor(const udb::RouteWaypoint_t& via) const;  // on its leg

    glo::AutoPtr<udb::Route_t> route;
    glo::AutoPtr<RouteWaypoints_t> waypoints;  // of the via points in the range
    std::uint64_t firstVia;                    // counted from 0
    std::uint64_t lastVia;                     // as many as there are, for the route's end
    std::uint32_t productId;
    PreferencesCopy_t preferences;                    // of the route
    std::map<int, PreferencesCopy_t> viaPreferences;  // by profile, for legs that have their own
};

}  // namespace art
