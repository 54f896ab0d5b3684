/*
 * Checks that a job holds its own copies: the waypoints of its range, and the preferences as they
 * were when it was made. Each test fills a LetteredTrip_t, whose letters name the via points in
 * order, makes jobs from it and asks them. The preference tests change the trip or the profile
 * manager between jobs, to see what a job keeps and what a new one picks up.
 */
#include "ART/job/route_job.h"

#include <gtest/gtest.h>

#include "ART/job/testing.h"
#include "PRO/profile_manager.h"
#include "UDB/exception.h"

namespace {

using art::testing::LetteredTrip_t;

std::wstring NamesIn(const art::RouteJob_t& job) {
    std::wstring names;
    for (const auto& [key, waypoint] : job.waypoints->waypoints) {
        names += key.Name().Str();
    }
    return names;
}

}  // namespace

TEST(RouteJob, TakesTheWaypointsOfItsRange) {
    const LetteredTrip_t trip(L"ABCBD");
    const struct {
        std::size_t first, last;
        const wchar_t* names;
    } cases[] = {{0, 1, L"AB"}, {1, 3, L"BC"}, {2, 2, L"C"}, {3, 5, L"BD"}};
    for (const auto& c : cases) {
        // Both ends belong to the range: from 1 to 3 in ABCBD the via points are B, C and B, and
        // the map keeps B once. The route is copied whole, with its 5 via points.
        const art::RouteJob_t job = trip.Job(c.first, c.last);
        EXPECT_EQ(c.names, NamesIn(job));
        EXPECT_EQ(c.first, job.firstVia);
        EXPECT_EQ(c.last, job.lastVia);
        EXPECT_EQ(5u, job.route->via_size());
    }
    EXPECT_THROW(trip.Job(0, 1).waypoints->Position({udb::Name_t(L"D"), udb::WaypointType_t::User}),
                 udb::KeyNotFound_t);
}

TEST(RouteJob, KeepsThePreferencesThatItBeganWith) {
    const geo::Box_t area{{2000, 2000}, {1000, 1000}};
    pro::ProfileManager_t& profiles = pro::ProfileManager();
    const int own = profiles.CreateProfile(L"Own", L"Walking", pro::ProfileVehicleType_t::Walking);
    profiles.AddAreaAvoidance(own, L"Mud", area);

    LetteredTrip_t trip(L"ABC");
    trip.route.ProfileId(udb::gcDirectProfile);
    trip.route.Via(1)->profileId = own;
    const art::RouteJob_t job = trip.Job(0, 2);
    // Removed after the job is made, so the checks up to the next job can pass on copies alone.
    profiles.RemoveProfile(own);

    EXPECT_TRUE(job.FollowsRoads());
    EXPECT_FALSE(job.PreferencesFor(*job.route->Via(0)).UseAutoroute());
    const art::PreferencesCopy_t& walk = job.PreferencesFor(*job.route->Via(1));
    EXPECT_TRUE(walk.UseAutoroute());
    ASSERT_EQ(1u, walk.AvoidAreaBoundingBoxes().size());
    EXPECT_TRUE(area.Equals(walk.AvoidAreaBoundingBoxes().front()));

    // The profile is gone, so the leg takes the route's.
    const art::RouteJob_t later = trip.Job(0, 2);
    EXPECT_FALSE(later.FollowsRoads());
    EXPECT_FALSE(later.PreferencesFor(*later.route->Via(1)).UseAutoroute());
}

TEST(RouteJob, ARouteWithoutAProfileHasItsOwnPreferencesOrDrives) {
    LetteredTrip_t trip(L"AB");
    udb::RoutePreferences_t direct;
    direct.UseAutoroute(false);
    trip.route.Preferences(direct);
    EXPECT_FALSE(trip.Job(0, 1).FollowsRoads());
    EXPECT_EQ(udb::gcNoProfile, trip.Job(0, 1).route->ProfileId());

    // Now neither a profile nor preferences are left, so the job's copy of the route gets the
    // driving profile; trip.route itself stays as it is.
    trip.route.Preferences({});
    const art::RouteJob_t job = trip.Job(0, 1);
    EXPECT_TRUE(job.FollowsRoads());
    EXPECT_EQ(udb::gcDrivingProfile, job.route->ProfileId());
    EXPECT_TRUE(job.route->IsProfileAssigned());
}
