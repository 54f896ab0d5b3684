/*
 * Tests the repairs that routes get: polylines that no longer fit are removed, polylines are
 * inverted for the way back, the shaping status is set, and profiles are given. The fixture puts
 * its waypoints on one meridian at whole degrees, so that a position is a single digit and a
 * polyline a short text. Through() builds a route from such texts and Polylines() writes them
 * back, which lets a test compare whole routes as strings. The tests for profiles store their
 * routes in the database first, because the functions they call go through its table.
 */
#include <gtest/gtest.h>

#include "UDB/database/database.h"
#include "UDB/database/route_profiles.h"
#include "UDB/database/route_shaping.h"

namespace udb {
namespace {

geo::Position_t At(int latitude) {
    return {latitude, 0};
}

WaypointId_t Key(wchar_t letter, WaypointType_t type = WaypointType_t::User) {
    return {Name_t(std::wstring(1, letter)), type};
}

// The database has the waypoints A to D at the latitudes 1 to 4.
class RouteRepairsTest : public testing::Test {
protected:
    RouteRepairsTest() {
        for (int index = 0; index < 4; ++index) {
            mDatabase.wpt_insert(Key(L'A' + index), Waypoint_t(At(index + 1)));
        }
    }

    // A polyline is written as its latitudes: "152". "-" is none.
    static Route_t Through(const std::wstring& letters, std::vector<std::string> polylines = {}) {
        // Points without a text of their own get "-", so a list may be shorter than the route. An
        // empty text is something else: a polyline that is known but has no points.
        polylines.resize(letters.size(), "-");
        Route_t route;
        for (std::size_t index = 0; index < letters.size(); ++index) {
            RouteWaypoint_t via(Key(letters[index]), {});
            if (polylines[index] != "-") {
                geo::Polyline_t polyline;
                for (const char digit : polylines[index]) {
                    polyline.push_back(At(digit - '0'));
                }
                via.suggestedPolyline = polyline;
            }
            route.push_back(via, {}, false);
        }
        return route;
    }

    // The route needs at least one via point, since substr(1), which drops the leading space,
    // throws on an empty text.
    static std::string Polylines(const Route_t& route) {
        std::string text;
        for (auto via = route.via_begin(); via != route.via_end(); ++via) {
            text += via->suggestedPolyline.IsKnown() ? " " : " -";
            if (via->suggestedPolyline.IsKnown()) {
                for (const geo::Position_t& point : via->suggestedPolyline.GetValue()) {
                    text += std::to_string(point.Lat());
                }
            }
        }
        return text.substr(1);
    }

    Database_t mDatabase;
};

TEST_F(RouteRepairsTest, RemovesPolylinesThatMissTheNextPoint) {
    // The polyline from A ends at 2, where B is, and stays. The one from B ends at 9 instead of 3
    // and goes. X is not in the database, so the one that leads there can't be judged and stays,
    // while the empty one of X goes. The last A has no next point, so its polyline goes too.
    Route_t route = Through(L"ABCXDA", {"152", "259", "37", "", "-", "11"});
    EXPECT_TRUE(RouteHasPolylineConflicts(route, mDatabase));
    CleanUpPolylineConflicts(route, mDatabase);
    EXPECT_EQ("152 - 37 - - -", Polylines(route));
    EXPECT_FALSE(RouteHasPolylineConflicts(route, mDatabase));
}

TEST_F(RouteRepairsTest, InvertsThePolylineOfEveryLeg) {
    // The points keep their order, and each polyline moves, reversed, to the point where its leg
    // ended: "152" of A becomes "251" of B. What the last point has belongs to no leg and goes to
    // the first as it is, as "48" does in the second case.
    const struct {
        std::vector<std::string> polylines;
        const char* inverted;
    } cases[] = {{{"152", "263", "374"}, "- 251 362 473"},
                 {{"152", "269", "-", "48"}, "48 251 962 -"}};  // C has moved, and so has the end
    for (const auto& c : cases) {
        Route_t route = Through(L"ABCD", c.polylines);
        const std::string before = Polylines(route);
        InvertSuggestedPolylines(route);
        EXPECT_EQ(c.inverted, Polylines(route));
        // Inverting the reversed route and turning it round again must give back the start, so
        // nothing may be lost on the way, not even a polyline that misses its point.
        route.reverse();
        InvertSuggestedPolylines(route);
        route.reverse();
        EXPECT_EQ(before, Polylines(route));
    }
}

TEST_F(RouteRepairsTest, TheStartNeverShapes) {
    Route_t route;
    // An empty route has no last via point, and the call has to cope with that.
    SetShapingStatusOfLastVia(route);
    std::string kinds;
    for (const auto type :
         {WaypointType_t::MapLine, WaypointType_t::MapLine, WaypointType_t::MapAddress}) {
        route.push_back(RouteWaypoint_t(Key(L'A', type), {}), {}, false);
        SetShapingStatusOfLastVia(route);
        kinds += std::prev(route.via_end())->type == RouteWaypoint_t::Type_t::Shaping ? 's' : 'v';
    }
    // The first map line is the start and stays a via point, the second one shapes, and the
    // address does not.
    EXPECT_EQ("vsv", kinds);
}

TEST_F(RouteRepairsTest, GivesEveryOldRouteAProfileAlthoughUpdatesRenameThem) {
    mDatabase.rte_insert_noAutoname({Name_t(L"1"), true}, Through(L"CD"));
    mDatabase.rte_insert_noAutoname({Name_t(L"2"), true}, Through(L"AB"));
    EXPECT_TRUE(UpdateLegacyRoutes(mDatabase, gcCyclingProfile));
    for (const auto& [key, route] : mDatabase.Routes()) {
        EXPECT_EQ(gcCyclingProfile, route.ProfileId());
    }
    // The second call finds no route without a profile, which shows that the first one missed
    // none.
    EXPECT_FALSE(UpdateLegacyRoutes(mDatabase, gcCyclingProfile));
}

TEST_F(RouteRepairsTest, AStraightRouteStaysSoWhenMoreRoutesAreReceived) {
    using CalcType_t = RoutePreferencesIntf_t::CalcType_t;
    RoutePreferences_t curvy;
    curvy.UseAutoroute(true);
    curvy.CalcType(CalcType_t::CurvyRoads);
    Route_t route = Through(L"AB");
    route.ProfileId(gcCyclingProfile);
    route.Preferences(curvy);
    route.DesiredCalcType(CalcType_t::CurvyRoads);
    RouteId_t key(Name_t(L"Trip"), false);
    mDatabase.rte_insert_noAutoname(key, route);
    // The route is expected to keep its profile, so no variant is made for it and no question
    // comes up in the test.
    UpdateRoutesToDesiredCalculationMode(mDatabase);

    route = mDatabase.rte_find(key)->second;
    EXPECT_EQ(gcCyclingProfile, route.ProfileId());
    route.ProfileId(gcDirectProfile);  // as the user wants it now
    mDatabase.rte_update(key, route);
    // If the route's own preferences, with autorouting on, and its wish for curvy roads still
    // counted, this second run would take it off the direct profile again.
    UpdateRoutesToDesiredCalculationMode(mDatabase);
    EXPECT_EQ(gcDirectProfile, mDatabase.rte_find(key)->second.ProfileId());
}

}  // namespace
}  // namespace udb
