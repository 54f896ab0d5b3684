/*
 * Builds small routes from strings and checks what editing, time planning, statistics, geometry,
 * logging and conversion from the old format make of them. In such a string a capital is a via
 * point and a small letter a node. RouteOf turns the string into a route along the equator and
 * Sketch turns a route back into a string, so results can be compared as text. Times are checked
 * both against hours worked out by hand and against a plain model, Stop_t with Update and
 * WalkBack, which gets the same random changes as the route.
 */
#include "UDB/routes/route.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <optional>
#include <random>

#include "UDB/exception.h"
#include "UDB/legacy/route_100to143.h"
#include "UDB/routes/route_geometry.h"
#include "UDB/routes/route_stats.h"
#include "WIN/debug_server.h"
#include "base/files/path.h"
#include "plat/fs.h"

using namespace udb;

namespace {

constexpr double cDegree = 111319.49;  // metres along the equator

// A lies at 0° on the equator, B at 1° and so on; the node a lies half a degree behind A.
geo::Position_t PlaceOf(wchar_t name) {
    // Letters are taken as numbers: L'C' - L'A' puts C at 2°, and L'b' - L'a' + 0.5 puts b at
    // 1.5°, midway between B and C.
    return geo::Position_t::FromDegrees(0, name < L'a' ? name - L'A' : name - L'a' + 0.5);
}

RouteWaypoint_t Via(wchar_t name) {
    return {WaypointId_t(Name_t({name}), WaypointType_t::User), {}};
}

RouteNode_t Node(wchar_t name) {
    RouteNode_t node;
    node.position = PlaceOf(name);
    node.turnDirections = {name};
    // The travel time sits on the nodes, so a stretch such as AaB takes one hour and AabC two,
    // while AB without a node has no time at all.
    node.travelTime = glo::TimeSpan_t(3600);
    return node;
}

Route_t RouteOf(const std::wstring& names) {
    Route_t route;
    route.DefaultStartTime(glo::Time_t(8 * 3600));
    for (std::size_t i = 0; i < names.size(); ++i) {
        // The leg runs from the letter before to this one, and the route keeps it with the earlier
        // point: AaB is sketched as A-a-B, its last point having none. The first letter has no
        // predecessor, so its leg starts and ends at its own place.
        const Path_t leg(PlaceOf(names[i == 0 ? 0 : i - 1]), PlaceOf(names[i]));
        names[i] < L'a' ? route.push_back(Via(names[i]), leg, true)
                        : route.push_back(Node(names[i]), leg);
    }
    return route;
}

// A dash follows a point that has a leg.
std::wstring Sketch(const Route_t& route) {
    std::wstring text;
    for (const RoutePointIntf_t& point : route) {
        text +=
            point.IsRouteNode() ? point.TurnDirections() : point.RouteWaypoint().key.Name().Str();
        text += point.Path().Polyline().empty() ? L"" : L"-";
    }
    return text;
}

// Arrival and departure of each via point, in hours.
std::vector<double> Hours(Route_t& route) {
    // Tests change via points directly, which leaves the calculated times stale until this call.
    route.UpdateAllViaPointTimes();
    std::vector<double> hours;
    for (auto via = route.via_begin(); via != route.via_end(); ++via) {
        hours.push_back(via->ArrivalTimeForDisplay().GetValue().Seconds() / 3600.0);
        hours.push_back(via->DepartureTimeForDisplay().GetValue().Seconds() / 3600.0);
    }
    return hours;
}

// The rules for the times of a route, said plainly: each stop that decides about those before it
// walks back to the start. The legs take an hour, and the first stop is left at eight.
struct Stop_t {
    bool IsFixed() const { return arrival || departure; }
    // The counterpart of RouteWaypoint_t::PlannedStay. A fixed time without a layover makes the
    // rest count for nothing: rest 600 alone gives 600, but with an arrival as well it gives 0.
    long Stay() const { return layover ? *layover : IsFixed() ? 0 : rest; }

    std::optional<long> arrival;
    std::optional<long> departure;
    std::optional<long> layover;
    long rest = 0;
    long reached = 8 * 3600;
    long left = 8 * 3600;
};
using Plan_t = std::vector<Stop_t>;

// Works from a deciding stop to the start, so that each earlier stop is left exactly one leg
// before the next is reached. Stops after it are not touched.
void WalkBack(Plan_t& plan, std::size_t from) {
    for (std::size_t at = from; at > 0; --at) {
        Stop_t& stop = plan[at];
        if (!stop.arrival) {
            // Only a layover is taken off, not a rest. This overwrites what the previous turn put
            // into reached, so a rest at a stop in the middle is given up when the plan is walked
            // back.
            stop.reached = stop.departure.value_or(stop.left) - stop.layover.value_or(0);
        }
        plan[at - 1].left = stop.arrival.value_or(stop.reached) - 3600;
        plan[at - 1].reached = plan[at - 1].left - plan[at - 1].Stay();
    }
}

// Plans from the changed stop to the end and relies on the stops before it being up to date.
// Unlike UpdateViaTimesToEnd, which notes the deciding via point and walks back once, it walks
// back at each deciding stop; both must end in the same times.
void Update(Plan_t& plan, std::size_t first) {
    bool isFixed = std::any_of(plan.begin(), plan.begin() + first, std::mem_fn(&Stop_t::IsFixed));
    for (std::size_t at = first; at < plan.size(); ++at) {
        Stop_t& stop = plan[at];
        if (at == 0) {
            // The first stop has no leg before it: it is reached and left at the same moment, and
            // a rest there is forgotten.
            stop.reached = stop.left = stop.departure.value_or(8 * 3600);
            stop.rest = 0;
        } else {
            Stop_t& before = plan[at - 1];
            stop.reached = before.departure.value_or(before.left) + 3600;
            stop.left = stop.arrival.value_or(stop.reached) + stop.Stay();
            // Waiting happens at the stop before. With a fixed arrival at 12:00 and a leg of an
            // hour, that stop is left at 11:00, unless it has a layover, which settles how long it
            // lasts.
            if (stop.arrival && !before.layover) {
                before.left = *stop.arrival - 3600;
            }
        }
        if (!isFixed && (stop.IsFixed() || stop.layover)) {
            WalkBack(plan, at);
            // A layover alone leaves the plan open to a later stop. Once a time is fixed, later
            // stops no longer move those before them.
            isFixed = stop.IsFixed();
        }
    }
}

// Makes one random change to the via point and to its stop in the model alike; the two stay
// comparable only while each case sets the same thing in both.
void Change(std::mt19937& random, RouteWaypoint_t& via, Stop_t& stop) {
    // Fixed times lie between 1,000,000 and 1,099,999 seconds, far more than a leg of 3600, so an
    // arrival can always be met by leaving the stop before in time. The model therefore needs no
    // check for that.
    const long seconds = 1'000'000 + random() % 100'000;
    const long stay = random() % 5000;
    switch (random() % 8) {
        case 0:
            via.arrivalTime = glo::Time_t(seconds);
            stop.arrival = seconds;
            break;
        case 1:
            via.departureTime = glo::Time_t(seconds);
            stop.departure = seconds;
            break;
        case 2:
            via.stopDuration = glo::TimeSpan_t(stay);
            stop.rest = stay;
            break;
        case 3:
            via.arrivalTime = via.departureTime = {};
            via.layover = {};
            stop.arrival = stop.departure = stop.layover = {};
            break;
        // Four of the eight outcomes end here, so layovers are set far more often than anything
        // else.
        default:
            via.layover = glo::TimeSpan_t(stay);
            stop.layover = stay;
    }
}

// Knows A to C, at altitudes of 0, 100 and 200 metres.
struct Waypoints_t : WaypointSourceIntf_t {
    Waypoints_t() {
        for (const wchar_t name : {L'A', L'B', L'C'}) {
            all[Via(name).key] = Waypoint_t(PlaceOf(name));
            all[Via(name).key].Altitude(100.0 * (name - L'A'));
        }
    }
    const Waypoint_t* FindWaypoint(const WaypointId_t& key) const override {
        // A letter beyond C has no waypoint. Tests use D to see what happens when a key is not
        // found.
        return all.contains(key) ? &all.at(key) : nullptr;
    }
    std::map<WaypointId_t, Waypoint_t> all;
};

}  // namespace

TEST(Route, EditsChangeTheirPointsAndDropTheLines) {
    const Path_t leg(PlaceOf('A'), PlaceOf('Z'));
    const std::vector<RouteWaypoint_t> two = {Via('X'), Via('Y')};
    // Each case starts from A-a-b-C-c-D, where r.Via(1) is C and std::next(r.begin(), 2) is b.
    // Inserting a point takes the leg away from the point before it unless a new one is given.
    // Erasing C takes its node c along. A copy that starts at C, to which a leg led, gives D a
    // leg; one that starts at A does not.
    const std::pair<const wchar_t*, std::function<void(Route_t&)>> cases[] = {
        {L"XA-a-b-C-c-D", [&](Route_t& r) { r.push_front(Via('X'), true); }},
        {L"A-a-bXYC-c-D",
         [&](Route_t& r) { r.insert(r.Via(1), two.begin(), two.end(), {}, true); }},
        {L"A-axb-C-c-D", [&](Route_t& r) { r.insert(std::next(r.begin(), 2), Node('x'), {}); }},
        {L"A-a-bxC-c-D", [&](Route_t& r) { r.insert(r.Via(1), Node('x'), {}); }},
        {L"A-a-b-C-c-D-x", [&](Route_t& r) { r.push_back(Node('x'), leg); }},
        {L"A-a-bD", [&](Route_t& r) { r.erase(r.Via(1)); }},
        {L"A-a-D", [&](Route_t& r) { r.erase(std::next(r.begin(), 2), r.Via(2), leg); }},
        {L"A-a-b-CD", [&](Route_t& r) { r.erase_nodes(r.Via(1)); }},
        {L"ACD", [&](Route_t& r) { r.ClearAutoRoute(); }},
        {L"DCA", [&](Route_t& r) { r.reverse(); }},
        {L"A-a-b-C-c-D-C-c-D",
         [&](Route_t& r) { r.copy(r, std::next(r.begin(), 3), r.end(), true); }},
        {L"A-a-b-C-c-DA-a-b",
         [&](Route_t& r) { r.copy(r, r.begin(), std::next(r.begin(), 3), true); }},
        {L"", [&](Route_t& r) { r.clear(); }},
    };
    for (const auto& [expected, edit] : cases) {
        Route_t route = RouteOf(L"AabCcD");
        // Asks for the lines before the edit, so that lines kept from the old shape would show up
        // in the comparison below.
        route.RouteLine();
        edit(route);
        EXPECT_EQ(Sketch(route), expected);
        ASSERT_EQ(route.RouteLine().size(), route.total_size());
        auto drawn = route.RouteLine().rbegin();
        // Both are walked from the end, which also tries the route's iterator backwards. The point
        // is decremented inside the body, since end() itself can't be read.
        for (auto point = route.end(); point != route.begin(); ++drawn) {
            EXPECT_TRUE(drawn->polyline.Equal((--point)->Path().Polyline()));
        }
    }
}

TEST(Route, ReversingHandsLegsAndProfilesToTheOtherEnd) {
    Route_t route = RouteOf(L"ABC");
    route.Via(0)->profileId = 4;
    route.Via(1)->layover = glo::TimeSpan_t(60);
    // The leg from A to B, with its profile 4, becomes the leg from B to A and so moves from A to
    // B. The new last point A has neither. B stays in the middle but loses its layover.
    route.reverse();
    EXPECT_EQ(Sketch(route), L"C-B-A");
    EXPECT_EQ(route.Via(0)->path.Polyline().back(), PlaceOf('B'));
    EXPECT_TRUE(route.Via(1)->profileId.Equal(4));
    EXPECT_FALSE(route.Via(1)->layover.IsKnown() || route.Via(2)->profileId.IsKnown());
}

TEST(Route, FindsViaPointsAndWhetherRoadsAreNeeded) {
    Route_t route = RouteOf(L"AabCcD");
    const auto at = [&](int index) { return std::next(route.begin(), index); };
    // The points are A, a, b, C, c and D. From a up to but not including c only C is a via point,
    // so the range runs from C to D; between a and b there is none, and both ends are via_end().
    EXPECT_EQ(route.ViaRange(at(1), at(4)), std::pair(route.Via(1), route.Via(2)));
    EXPECT_EQ(route.ViaRange(at(1), at(2)), std::pair(route.via_end(), route.via_end()));
    // Three steps too many must still stop at end().
    EXPECT_EQ(at(9), route.end());
    EXPECT_EQ(route.ViasContainingWaypoint(Via('C').key), std::vector{route.Via(1)});

    EXPECT_TRUE(route.RequiresAutoRouting());
    route.ProfileId(gcDirectProfile);
    EXPECT_FALSE(route.RequiresAutoRouting());
    // A profile of its own outweighs the route's for the leg that leaves C. The range asked about
    // includes its second via point, so it matters from A to C but not for A alone.
    route.Via(1)->profileId = gcCyclingProfile;
    EXPECT_TRUE(route.RequiresAutoRouting(route.Via(0), route.Via(1)));
    EXPECT_FALSE(route.RequiresAutoRouting(route.Via(0), route.Via(0)));
}

TEST(Route, PlansTimesAroundWhatIsFixed) {
    Route_t route = RouteOf(L"AaBbC");
    EXPECT_EQ(Hours(route), (std::vector<double>{8, 8, 9, 9, 10, 10}));
    route.Via(1)->stopDuration = glo::TimeSpan_t(1800);
    EXPECT_EQ(Hours(route), (std::vector<double>{8, 8, 9, 9.5, 10.5, 10.5}));
    route.Via(2)->arrivalTime = glo::Time_t(12 * 3600);
    // The arrival at C decides for those before it: B is left at 11 and A at 10. The half hour of
    // rest at B gives way.
    EXPECT_EQ(Hours(route), (std::vector<double>{10, 10, 11, 11, 12, 12}));
    route.Via(0)->departureTime = glo::Time_t(6 * 3600);  // so the traveller waits at B
    // The departure from A is fixed first, so nothing is walked back. B is reached at 7 and left
    // only at 11, an hour before C.
    EXPECT_EQ(Hours(route), (std::vector<double>{6, 6, 7, 11, 12, 12}));

    // Spans that no calendar can hold. B is reached at 7: a hugely negative layover stops at time
    // 0, an infinite one at the upper bound, and one that is not a number counts as no time. Index
    // 3 is the departure from B.
    for (const double seconds : {-1e300, std::nan(""), HUGE_VAL}) {
        route.Via(1)->layover = glo::TimeSpan_t(seconds);
        const double departure = Hours(route)[3];
        EXPECT_TRUE(seconds < 0 ? departure == 0 : seconds > 0 ? departure > 1e9 : departure == 7);
    }
}

TEST(Route, PlansLikeSomebodyWhoGoesThroughItStopByStop) {
    for (unsigned int seed = 1; seed <= 300; ++seed) {
        // The seed fixes the whole sequence of changes, so the number in a failure message is
        // enough to repeat it.
        SCOPED_TRACE(seed);
        std::mt19937 random(seed);
        Route_t route = RouteOf(L"AaBbCcDdEeFfG");
        Plan_t plan(route.via_size());
        route.UpdateAllViaPointTimes();
        Update(plan, 0);
        for (int round = 0; round < 6; ++round) {
            const std::size_t changed = random() % plan.size();
            Change(random, *route.Via(changed), plan[changed]);
            // Changes pile up over six rounds, and each update starts at the changed via point.
            // This checks that the times before it are still good enough to go on from.
            route.UpdateViaTimesToEnd(route.Via(changed));
            Update(plan, changed);
            for (std::size_t at = 0; at < plan.size(); ++at) {
                EXPECT_EQ(route.Via(at)->calculatedArrival.GetValue().Seconds(), plan[at].reached)
                    << "via point " << at << ", round " << round;
                EXPECT_EQ(route.Via(at)->calculatedDeparture.GetValue().Seconds(), plan[at].left)
                    << "via point " << at << ", round " << round;
            }
        }
    }
}

TEST(RouteWaypoint, ShowsHowLongTheTravellerStays) {
    RouteWaypoint_t via = Via('A');
    EXPECT_EQ(via.LayoverTimeForDisplay(), 0);
    via.calculatedDeparture = glo::Time_t(5000);
    via.stopDuration = glo::TimeSpan_t(600);
    // The stop duration counts although no arrival is known. Once the arrival is fixed at 4000 it
    // no longer does, and the stay becomes 5000 - 4000 = 1000, until a layover overrules both.
    EXPECT_EQ(via.LayoverTimeForDisplay(), 600);
    via.arrivalTime = glo::Time_t(4000);
    EXPECT_EQ(via.LayoverTimeForDisplay(), 1000);
    via.layover = glo::TimeSpan_t(90);
    EXPECT_EQ(via.LayoverTimeForDisplay(), 90);
}

TEST(Path, IsAsLongAsItsLineUnlessItIsDirect) {
    geo::Polyline_t detour;
    detour.push_back(PlaceOf('B'));
    // From A to B and back to A is two degrees along the line, but nothing as a direct path, which
    // counts only its ends.
    Path_t path(PlaceOf('A'), PlaceOf('A'), detour);
    EXPECT_NEAR(path.Length(), 2 * cDegree, 0.1);
    path.type = Path_t::Type_t::Direct;
    EXPECT_EQ(path.Length(), 0);
    EXPECT_FALSE(Path_t().Vector().IsKnown());
}

TEST(Route, SmallScalesGetFewerPositions) {
    Route_t route;
    geo::Polyline_t shape;
    for (int step = 1; step < 1000; ++step) {
        shape.push_back(geo::Position_t::FromDegrees(0, step / 1000.0));
    }
    // 999 positions between the two ends make 1001, about 111 metres apart. The coarser line keeps
    // roughly one for every 2000 metres, 111319 / 2000 or about 56.
    route.push_back({Via('A').key, Path_t(PlaceOf('A'), PlaceOf('B'), shape)}, {}, true);
    EXPECT_EQ(route.RouteLine(800).front().polyline.size(), 1001u);
    EXPECT_NEAR(route.RouteLine(20001).front().polyline.size(), cDegree / 2000, 4);
}

TEST(RouteStats, OfOneRouteAndOfSeveral) {
    const Waypoints_t waypoints;
    Route_t route = RouteOf(L"AaBbC");
    EXPECT_NEAR(GetDistanceBetweenRouteWaypoints(route.Via(0), route.Via(2), route), 2 * cDegree,
                0.1);
    EXPECT_THROW(GetDistanceBetweenRouteWaypoints(route.Via(1), route.Via(0), route),
                 base::except::OutOfRange_t);
    route.Via(1)->layover = glo::TimeSpan_t(600);
    route.Via(1)->path.ascent = 30.0;
    const RouteStats_t stats = CalculateRouteStats(route.begin(), route.end(), waypoints);
    EXPECT_EQ(stats.DirectionsCount, 5);
    // Two legs of 3600 and the layover of 600 make 7800. TravelTime leaves the layover out and
    // gives 7200.
    EXPECT_EQ(stats.TotalTime.GetValue().Seconds(), 7800);
    EXPECT_EQ(stats.AverageAltitude.GetValue(), 100);
    EXPECT_NEAR(stats.StartToEnd.GetValue().bearing, 90, 1e-6);
    EXPECT_EQ(TravelTime(route).GetValue().Seconds(), 7200);

    const Route_t direct = RouteOf(L"CD");
    // Without nodes there is no travel time to add up, so the result is unknown and not 0.
    EXPECT_FALSE(TravelTime(direct).IsKnown());
    const RouteStats_t both = CalculateRouteStats({&route, &direct}, waypoints);
    EXPECT_EQ(both.WaypointCount, 4);
    EXPECT_NEAR(both.Distance.GetValue(), 3 * cDegree, 0.1);
    // C counts in both routes and D has no known altitude: (0 + 100 + 200 + 200) / 4 = 125.
    EXPECT_EQ(both.AverageAltitude.GetValue(), 125);
    // The order of the routes matters: the ascent is unknown with the direct route last, and 30
    // with it first.
    EXPECT_FALSE(both.Ascent.IsKnown());
    EXPECT_EQ(CalculateRouteStats({&direct, &route}, waypoints).Ascent.GetValue(), 30);
}

TEST(RouteGeometry, FindsWhatIsNearest) {
    const Waypoints_t waypoints;
    Route_t route = RouteOf(L"AaBbC");
    const auto circle = [](double lat, double lon) {
        return geo::Circle_t{geo::Position_t::FromDegrees(lat, lon), 1'000'000};  // 9 km
    };
    EXPECT_EQ(ClosestLeg(circle(0.01, 1.6).centre, waypoints, route), route.Via(1));
    EXPECT_NEAR(DistanceToClosestLeg(PlaceOf('D'), waypoints, route), cDegree, 0.1);
    // The leg that leaves b is what lies within the circle. The node itself is 0.1° away, about 11
    // km, and so outside.
    EXPECT_EQ(ClosestPoint(circle(0.01, 1.6), waypoints, route)->TurnDirections(), L"b");
    // C is chosen at 0.4° over B at 0.6°, although both are well beyond the radius.
    EXPECT_EQ(ClosestViaPoint(circle(0.01, 1.6), waypoints, route), route.Via(2));
    EXPECT_EQ(ClosestPoint(circle(0, 2.01), waypoints, route), std::prev(route.end()));
    EXPECT_EQ(ClosestPoint(circle(1, 1), waypoints, route), route.end());
    // Straight across the leg, 0.08° is about 8.9 km and still inside; 0.09° is about 10 km and
    // outside.
    EXPECT_EQ(ClosestPoint(circle(0.08, 1.6), waypoints, route)->TurnDirections(), L"b");
    EXPECT_EQ(ClosestPoint(circle(0.09, 1.6), waypoints, route), route.end());
    EXPECT_EQ(ClosestPoint(circle(0.07, -0.07), waypoints, route), route.end());  // its box has it

    geo::Position_t foot;
    Route_t::via_iterator via;
    geo::Polyline_t::const_iterator next;
    // 1.2° lies on the leg that leaves B itself, and the foot is 0.2° from B. 1.7° lies past b, on
    // the leg of a node, and gives no result.
    ASSERT_TRUE(ProjectedViaPosition(circle(0.01, 1.2), waypoints, route, foot, via, next));
    EXPECT_EQ(via, route.Via(1));
    EXPECT_NEAR(geo::Distance(PlaceOf('B'), foot), 0.2 * cDegree, 1);
    EXPECT_FALSE(ProjectedViaPosition(circle(0.01, 1.7), waypoints, route, foot, via, next));
    EXPECT_THROW(StraightLine(waypoints, RouteOf(L"AD")), KeyNotFound_t);
}

TEST(Route, PrintsItselfToTheDebugLog) {
    Route_t route = RouteOf(L"AaB");
    route.Via(1)->arrivalTime = glo::Time_t(12 * 3600);
    win::DebugServer().Enable(true);
    route.DebugPrint();
    win::DebugServer().Enable(false);
    std::string log;
    plat::fs::ReadFile(base::file::SystemPath(win::DebugServer().Path()), log);
    // The tab before the label keeps the fixed arrival apart from the calculated one, whose line
    // has a word in between. The longitude is that of a: half a degree at 2^32 units to the full
    // circle is 5965232.
    for (const char* text : {"Name: B\n", "\tArivalTime: ", "\tLat: 0\tLon: 5965232\n"}) {
        EXPECT_NE(log.find(text), log.npos) << text;
    }
}

TEST(Route, FromAnOldOne) {
    Route100to143_t old;
    WaypointTable100to143_t table;
    const std::pair<wchar_t, std::uint8_t> points[] = {
        {'?', 255}, {'a', 31}, {'B', 13}, {'b', 33}, {'C', 31}};
    for (const auto& [name, kind] : points) {
        WaypointId100to143_t& key = old.points.emplace_back().key;
        key.name = Name_t({name});
        key.extFeatureId = ExtFeatureId_t(ExtFeatureId_t::Bytes_t{kind});
        // The point left out of the table must not turn up in the new route.
        if (name != '?') {
            table[key].turnDirections = {name};
        }
    }
    old.isDirect = true;
    const Route_t route(old, table);
    EXPECT_EQ(Sketch(route), L"BbC");
    EXPECT_EQ(route.Via(0)->type, RouteWaypoint_t::Type_t::Shaping);
    EXPECT_EQ(route.ProfileId(), gcDirectProfile);
    // The conversion changes the table it is given: its last key is no longer a route node
    // afterwards. Converting again with the changed table must still give the same route.
    EXPECT_FALSE(table.rbegin()->first.IsRouteNode());
    EXPECT_EQ(Sketch(Route_t(old, table)), L"BbC");  // another route with the same end
}
