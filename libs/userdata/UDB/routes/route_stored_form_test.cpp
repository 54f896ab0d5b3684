/*
 * Pins the bytes in which legs, points, preferences and routes are stored at several data
 * versions, and checks what reading makes of old and damaged ones. Expected bytes are written in
 * hexadecimal, with quoted text for strings and the low byte of a number first, so 07000000 is 7.
 * Most tests build them from a shared start, to which each version adds its own fields. A change
 * that breaks one of these strings also breaks documents that are already stored.
 */
#include "UDB/routes/avoidances.h"
#include "UDB/routes/route.h"
#include "UDB/routes/route_id.h"
#include "UDB/routes/route_stats.h"
#include "UDB/testing.h"
#include "support/damaged_input.h"

using namespace udb;
using namespace udb::testing;

namespace {

// What a point without a leg stores in the place of one.
const std::string cNoLeg =
    "'' 03000000 ffffffff 00000000 0000 00000000 00000000 01 ffffffffffffffff";

// Counts bytes, not digits: a count of 2 gives 0000.
std::string Zeros(std::size_t count) {
    return std::string(2 * count, '0');
}

// Fills optional fields, a name beyond ASCII and legs between both kinds of points, so that the
// round trip and the damaged input reach more than an empty route would.
Route_t RichRoute() {
    RouteWaypoint_t via(WaypointId_t(Name_t(L"Hütte"), WaypointType_t::User), {});
    via.layover = via.stopDuration = glo::TimeSpan_t(60);
    via.arrivalTime = glo::Time_t(5000);
    via.profileId = 4;
    via.suggestedPolyline = Path_t({1, 2}, {3, 4}).Polyline();
    RoutePreferences_t preferences;
    preferences.UseAutoroute(true);
    preferences.VehicleType(RoutePreferences_t::VehicleType_t::Hiking);
    Route_t route;
    route.Preferences(preferences);
    route.push_back(via, {}, true);
    route.push_back(RouteNode_t(), Path_t({1, 2}, {3, 4}));
    route.push_back(via, Path_t({3, 4}, {5, 6}), true);
    return route;
}

}  // namespace

TEST(RouteForm, Keys) {
    ExpectStoredAs(NumberedRteKey({Name_t(L"Hike"), false, true}, 2), Bytes("'Hike 2' 00"));
}

TEST(RouteForm, Legs) {
    Path_t leg({1, 2}, {3, 4}, {});
    leg.ident = L"x";
    leg.ascent = 2.0;
    const std::string start = "'x' 00000000 ffffffff 00000000";
    const std::string line =
        "02000000 01000000 02000000 03000000 04000000 00 03000000 04000000 01000000 02000000";
    // Here each of the four positions is followed by one more byte, which the newer line lacks.
    const std::string oldLine =
        "02000000 01000000 02000000 00 03000000 04000000 00"
        "00 03000000 04000000 00 01000000 02000000 00";
    const std::string noFeature = "ffffffffffffffff";
    // Of the four forms only this newest one holds the ascent: a 01 for known, then 2.0 as a
    // double.
    ExpectStoredAs(leg,
                   Bytes(start + "0000 01000000" + line + noFeature + "01 0000000000000040 00"));
    ExpectStoredAs(leg, Bytes(start + "0000 01000000" + line + noFeature), {150});
    ExpectStoredAs(leg, Bytes(start + "0000 01000000" + oldLine + noFeature + "00000000 01"),
                   {143});
    ExpectStoredAs(leg, Bytes(start + "00 01000000" + oldLine), {100});
    // Differs from the bytes of version 150 above only in a 3 instead of a 1, and that alone must
    // make the reading fail.
    EXPECT_FALSE(ReadInto(leg, Bytes(start + "0000 03000000" + line + noFeature), {150}));
}

TEST(RouteForm, Points) {
    RouteWaypoint_t via(WaypointId_t(Name_t(L"A"), WaypointType_t::User), {});
    via.departureTime = glo::Time_t(7);
    via.layover = glo::TimeSpan_t(2);
    via.type = RouteWaypoint_t::Type_t::Shaping;
    via.profileId = 4;
    const std::string start =
        "'A' 00000000" + cNoLeg + "0000 00 0107000000 010000000000000040 000000";
    // Version 152 has no room for the type and the profile id; both first appear in the longer
    // form below.
    ExpectStoredAs(via, Bytes(start), {152});
    ExpectStoredAs(via, Bytes(start + "01000000 0104000000"), {177});
    ExpectStoredAs(via, Bytes(start + "01000000 0104000000 00 00"), {183});
    // A negative id does not survive storing: it comes back as unknown.
    via.profileId = -1;
    EXPECT_FALSE(Read<RouteWaypoint_t>(Written(via)).profileId.IsKnown());

    const RouteNode_t node({1, 2}, 2.0, WaypointType_t::MapLine, 3, 4, 5, {}, 6,
                           glo::TimeSpan_t(12.5), L"ß", Maneuver_t(22));
    // The travel time of 12.5 seconds is stored in whole seconds as 0d, which is 13. The text is
    // UTF-8 with a closing zero byte.
    const std::string fields =
        "01000000 02000000 0c000000 03000000 04000000 ffffffffffffffff 0600"
        "0d000000 c39f00 16" +
        cNoLeg;
    ExpectStoredAs(node, Bytes(fields), {150});
    // The altitude of 2.0 is stored only in the newer form.
    ExpectStoredAs(node, Bytes(fields + "0000 010000000000000040"));
}

TEST(RouteForm, Preferences) {
    RoutePreferences_t preferences;
    preferences.MigrateAvoidsFromRoadPrefs(RoutePreferences_t::RoadPref_t::MajorRoadsOnly);
    preferences.VehicleType(RoutePreferences_t::VehicleType_t::Truck);
    preferences.NumberOfTrailers(2);
    const std::string start = "000100000000 00 00000000 06";
    const std::string later = Zeros(40 + 8 + 20) + "0000000100000000 00";
    // The 2 after the vehicle type is MajorRoadsOnly, worked out from the flags. It carries the
    // avoidance of residential roads, for which this version has no flag of its own.
    ExpectStoredAs(preferences, Bytes(start + "02000000" + Zeros(40 + 8)), {111});
    ExpectStoredAs(preferences, Bytes(start + later), {176});
    ExpectStoredAs(preferences, Bytes(start + later + Zeros(40) + "02 00 00"));

    // The road preference overrides the flags, and the old lists are read past.
    const std::string lists =
        "01000000 'area' 01"
        "01000000 'road'" +
        Zeros(4 + 9 + 9 + 4) + "01000000" + Zeros(16);
    // The stored flags are all 0 and the road preference is 7, above the highest named value, yet
    // the result must have the flags of MajorRoadsOnly.
    const auto old =
        Read<RoutePreferences_t>(Bytes(Zeros(11) + "06 07000000" + Zeros(40) + lists), {111});
    // The trailers make the difference: 2 here, but none in the old bytes.
    EXPECT_FALSE(old.Equals(preferences));
    preferences.NumberOfTrailers(0);
    // A speed of 1 against the stored 0 lies within the tolerance of 1.3, so the two still count
    // as equal.
    preferences.CustomSpeed(RoutePreferences_t::CustomSpeedCat_t::Last, 1);
    EXPECT_TRUE(old.Equals(preferences));
}

TEST(RouteForm, HoldsEachAvoidance) {
    const Form_t present{DatabaseInfo().dataVersion.version.number};
    // Going through the whole table catches an avoidance that was added there but forgotten in the
    // comparison, the copying or the stored form.
    for (const Avoidance_t& avoidance : gcAvoidances) {
        SCOPED_TRACE(avoidance.name);
        RoutePreferences_t preferences;
        (preferences.*avoidance.set)(true);
        // Seen through the interface, so that the copy below is built from the interface and its
        // getters.
        const RoutePreferencesIntf_t& source = preferences;
        const auto stored = Read<RoutePreferences_t>(Written(preferences, present), present);
        EXPECT_FALSE(source.Equals(RoutePreferences_t()));
        EXPECT_TRUE(source.Equals(RoutePreferences_t(source)));
        EXPECT_TRUE(source.Equals(stored));
    }
}

TEST(RouteForm, Routes) {
    Route_t route;
    route.Description(L"d");
    route.Preferences(RoutePreferences_t());
    route.ProfileId(4);
    route.DefaultStartTime(glo::Time_t(7));
    const std::string start = "00000000 01 00000000" + std::string("0e000000 00 'd'");
    const std::string middle = start + "00 00000000 01 00";
    // The route follows profile 4, so its own preferences are stored as absent, by the 00 before
    // the description.
    ExpectStoredAs(route, Bytes(middle + "04000000"), {148});
    // Version 187 adds the flag of the assigned profile, an empty trail and the start time of 7.
    ExpectStoredAs(route, Bytes(middle + "04000000 01 00 0107000000"), {187});
    // Version 146 has an id but no flag yet, so 7 still means own preferences.
    EXPECT_EQ(Read<Route_t>(Bytes(middle + "07000000"), {146}).ProfileId(), gcNoProfile);
    // Version 144 has no profile id at all; the 01 after the description marks the route as
    // direct.
    EXPECT_EQ(Read<Route_t>(Bytes(start + "01 00000000 01 00"), {144}).ProfileId(),
              gcDirectProfile);
    EXPECT_TRUE(Read<Route_t>(Written(RichRoute())).Equals(RichRoute()));
}

TEST(RouteForm, OwnPreferencesChooseAProfile) {
    // Not following roads outweighs the vehicle: a bicycle gives 6 without roads and 4 with them.
    // Vehicle 9 is one of the unnamed automobiles and gives 1, while mountaineering, 12, finds no
    // profile.
    const struct {
        bool followsRoads;
        int vehicle;
        int profile;
    } cases[] = {{false, 5, 6}, {true, 5, 4}, {true, 4, 3},
                 {true, 6, 5},  {true, 9, 1}, {true, 12, 0}};
    for (const auto& c : cases) {
        RoutePreferences_t preferences;
        preferences.UseAutoroute(c.followsRoads);
        preferences.VehicleType(RoutePreferences_t::VehicleType_t{c.vehicle});
        Route_t route;
        route.Preferences(preferences);
        route = Read<Route_t>(Written(route));
        EXPECT_EQ(route.ProfileId(), c.profile);
        // Once a profile is found, the route drops its own preferences; only the case with profile
        // 0 keeps them.
        EXPECT_EQ(route.Preferences().IsKnown(), c.profile == 0);
        EXPECT_TRUE(route.IsProfileAssigned());
    }
}

TEST(RouteForm, BadInput) {
    const std::string untouched = Written(Route_t());
    for (const Form_t& form : {Form_t{188}, Form_t{146, 101}}) {
        ForEachDamaged(Written(RichRoute(), form), [&](const std::string& bytes) {
            Route_t route;
            // Refused bytes must leave the target as the empty route it was, with nothing half
            // read.
            if (!ReadInto(route, bytes, form)) {
                EXPECT_EQ(Written(route), untouched);
                return;
            }
            // Damaged bytes that are accepted must still give a route that can be measured, drawn
            // and updated. A NaN length would fail here as well.
            EXPECT_GE(Length(route), 0);
            TotalTime(route);
            route.RouteLine(5000);
            route.UpdateRouteStats();
            // Writing the accepted route and reading it again must not lose or add points.
            EXPECT_EQ(Read<Route_t>(Written(route, form), form).total_size(), route.total_size());
        });
    }
}
