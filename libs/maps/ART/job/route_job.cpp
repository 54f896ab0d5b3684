/*
 * Gathers copies of what a calculation reads, so that a job needs neither the database nor the
 * profile manager later. The constructor copies the route, settles its profile on that copy, then
 * stores the waypoints and the profiles' preferences of the via points. FollowsRoads() and
 * PreferencesFor() read those copies alone.
 */
#include "ART/job/route_job.h"

#include <algorithm>
#include <iterator>

#include "PRO/profile_manager.h"
#include "UDB/database/database.h"
#include "UDB/exception.h"

namespace art {

namespace {

// May change the profile of the route it is given, so it gets the job's copy. The route's own
// preferences count only while it has no profile; a profile that doesn't exist becomes the driving
// profile.
const udb::RoutePreferencesIntf_t& ChoosePreferences(udb::Route_t& route) {
    if (route.ProfileId() == udb::gcNoProfile && route.Preferences().IsKnown()) {
        return route.Preferences().GetValue();
    }
    if (!pro::ProfileManager().ProfileExists(route.ProfileId())) {
        route.ProfileId(udb::gcDrivingProfile);
    }
    return pro::ProfileManager().Preferences(route.ProfileId());
}

}  // namespace

RouteJob_t::RouteJob_t(const udb::Route_t& source, const udb::Database_t& database,
                       udb::Route_t::const_via_iterator first,
                       udb::Route_t::const_via_iterator last, std::uint32_t productId)
    : route(new udb::Route_t(source)),
      waypoints(new RouteWaypoints_t),
      firstVia(std::distance(source.via_begin(), first)),
      lastVia(firstVia + std::distance(first, last)),
      productId(productId),
      preferences(ChoosePreferences(*route)) {
    const auto behindLast = std::next(last);  // which is the end, if that is the last
    for (auto via = first; via != behindLast; ++via) {
        const auto waypoint = database.wpt_find(via->key);
        if (waypoint == database.wpt_end()) {
            throw udb::KeyNotFound_t(via->key.String(), __FILE__, __LINE__);
        }
        // A waypoint that the route passes twice is kept once.
        waypoints->waypoints.try_emplace(via->key, waypoint->second);

        const int profile = via->profileId.IsKnown() ? via->profileId.GetValue() : udb::gcNoProfile;
        if (profile != udb::gcNoProfile && pro::ProfileManager().ProfileExists(profile)) {
            viaPreferences.try_emplace(profile, pro::ProfileManager().Preferences(profile));
        }
    }
}

bool RouteJob_t::FollowsRoads() const {
    return preferences.UseAutoroute() || std::ranges::any_of(viaPreferences, [](const auto& entry) {
               return entry.second.UseAutoroute();
           });
}

const PreferencesCopy_t& RouteJob_t::PreferencesFor(const udb::RouteWaypoint_t& via) const {
    // No entry is made for gcNoProfile or for a missing profile, so such a leg gets the route's
    // preferences.
    const auto own =
        viaPreferences.find(via.profileId.IsKnown() ? via.profileId.GetValue() : udb::gcNoProfile);
    return own == viaPreferences.end() ? preferences : own->second;
}

}  // namespace art
