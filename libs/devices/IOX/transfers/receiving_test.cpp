/*
 * Checks what a channel stores in the database when a scripted unit sends it waypoints, routes,
 * tracks, category names or a list of maps. The helpers at the top build the records, a
 * ScriptedUnit_t plays them back by command, and the channel reads them into the fixture's mDb.
 * The tests then compare names, positions and points there with what was sent, and often the
 * commands that the unit heard. Within a test mDb and mProgress live on from one transfer to the
 * next, so later expectations build on earlier ones unless fast_clear comes between.
 */
#include <set>

#include "IOA/exception.h"
#include "IOX/exception.h"
#include "IOX/testing.h"
#include "UDB/waypoints/category_names.h"
#include "WIN/error.h"
#include "support/damaged_input.h"

using namespace iox;
using namespace iox::testing;

namespace {

using Frames_t = std::vector<iol::Frame_t>;

// Longitudes are raw numbers of the record. The tests use small ones like 1 and 2 just to tell
// places apart.
iol::Frame_t Via(const std::string& name, std::int32_t longitude,
                 const std::string& wireClass = "00") {
    return D108(30, name, longitude, wireClass);
}
iol::Frame_t Feature(const std::string& name, std::int32_t longitude) {
    return Via(name, longitude, "80");
}
iol::Frame_t Node(std::int32_t longitude) {
    return D108(30, "", longitude, "84", "1f");
}
// The number is the value of the byte, not a digit, so callers pass 1 and not '1'. The name is
// filled up with blanks to 20 characters, and a longer one would be cut.
iol::Frame_t Numbered(char number, std::string name) {
    name.resize(20, ' ');
    return Frame(29, number + name);
}
iol::Frame_t Link() {
    return Record(98, "0100 01 05 07000000 08000000 ffffffffffffffff 'Elm'");
}
iol::Frame_t Header(const std::string& name) {
    return Record(99, "01 09 '" + name + "'");
}
iol::Frame_t Point(bool isNewSegment, std::int32_t latitude = 1000) {
    return FrameOf(34, latitude, 2000, 800'000'000u, isNewSegment);
}

// The largest std::int32_t, which stands in the latitude of a point that has no position.
constexpr std::int32_t cNoLatitude = 0x7FFFFFFF;

// The system fails it once.
class StumblingObserver_t : public udb::StdObserver_t {
    void start_transaction() override {
        // The exchange clears the flag before the throw, so the next attempt at the same work gets
        // through.
        if (std::exchange(isDue, false)) {
            throw win::Error_t(__FILE__, __LINE__);
        }
    }

public:
    // Tests set it again to make one more transaction fail.
    bool isDue = true;
};

class Receiving : public DatabaseFixture_t {
protected:
    // Each call plays a unit and a transfer of its own but stores into the same mDb, so a second
    // call shows how new routes get along with those already there. Hearing just 10=4 also proves
    // that the transfer was not aborted.
    void Routes(const std::string& protocols, const Frames_t& records) {
        ScriptedUnit_t unit(protocols);
        unit.Has(4, records);
        unit.Channel().GetRoutes(mDb, mProgress);
        EXPECT_EQ(unit.Heard(), "10=4");
        EXPECT_EQ(mProgress.Completed(), records.size());
    }

    // Names and numbers of points: "Walk:2,Walk 001:1".
    std::string Tracks(const std::string& protocols, const Frames_t& records) {
        ScriptedUnit_t unit(protocols);
        unit.Has(6, records);
        unit.Channel().GetTracks(mDb, mProgress);
        std::string list;
        // Lists the whole table, with the tracks of earlier calls too.
        for (const auto& [key, track] : mDb.Tracks()) {
            list += (list.empty() ? "" : ",") + Narrow(key.Name().Str()) + ":" +
                    std::to_string(track.size());
        }
        return list;
    }

    WatchedProgress_t mProgress;
};

// Turns the exception into a pair that EXPECT_EQ can compare. The type -1 means that nothing was
// thrown; other exceptions pass through.
template <typename Function>
std::pair<int, std::string> InvalidDataOf(Function function) {
    try {
        function();
    } catch (const InvalidUserData_t& error) {
        return {static_cast<int>(error.DataType()), error.Name()};
    }
    return {-1, ""};
}

}  // namespace

TEST_F(Receiving, WaypointsWithAnAlarmComeFirstAndStay) {
    ScriptedUnit_t unit("A100 D108 A101 D120 A400 D108");
    unit.Has(3, {D108(19, "Reef", 1)});
    // Five records give three waypoints. REEF differs from the stored Reef only in case, and two
    // of the others both read as Café, of which the first, at longitude 2, stays.
    unit.Has(7, {D108(35, "Caf\xe9", 2), D108(35, "REEF", 3), D108(35, "Caf\xe8", 4),
                 D108(35, "Café", 5)});
    unit.Has(121, Frames_t(18, Record(152, "00")));
    unit.Channel().GetAllWaypoints(mDb, mProgress);

    EXPECT_EQ(unit.Heard(), "10=3 10=7 10=121");
    EXPECT_EQ(unit.cancel.pauses, 2);
    EXPECT_EQ(NamesIn(mDb.Waypoints()), "Cafè,Café,Reef");
    EXPECT_TRUE(WaypointOf(L"Reef").Proximity().Equal(100));
    // This record has a radius as well, but a unit with A400 tells its alarms in that transfer, so
    // the radius of an ordinary waypoint doesn't count.
    EXPECT_FALSE(WaypointOf(L"Café").Proximity().IsKnown());
    EXPECT_EQ(WaypointOf(L"Café").Position().Lon(), 2);
    // 18 category records came, but the total ends at the 16 categories that there are.
    EXPECT_EQ(mProgress.Total(), 16u);
}

TEST_F(Receiving, CategoriesAreRenamedOnRequestAndNeverToTheStandardNames) {
    const auto names = [] {
        const std::vector<std::wstring> all = udb::WaypointCategoryNames().CategoryNames();
        return all[0] + L"," + all[1] + L"," + all[2] + L"," + all[15];
    };
    // The index counts from 0, so this is the third category, the one that would be "Category 3".
    udb::WaypointCategoryNames().SetCategoryName(2, L"Friends");
    Frames_t records(18, Record(152, "00"));
    // Comes out as "Harbours and anc", cut after 16 characters.
    records[1] = Record(152, "'Harbours and anchorages'");
    // The standard name of the third category, though in upper case. It must not replace
    // "Friends".
    records[2] = Record(152, "'CATEGORY 3'");
    records[17] = Record(152, "'One too many'");
    ScriptedUnit_t unit("A101 D120");
    unit.Has(121, records);
    Channel_t& channel = unit.Channel();
    channel.GetAllWaypoints(mDb, mProgress);
    // Receiving the waypoints reads the names but leaves the user's own alone until
    // SaveWaypointCategoryNames is called.
    EXPECT_EQ(names(), L"Category 1,Category 2,Friends,Category 16");
    channel.SaveWaypointCategoryNames();
    EXPECT_EQ(names(), L"Category 1,Harbours and anc,Friends,Category 16");

    records[0] = Record(152, "'Huts'");
    unit.Has(121, records);
    // Asked for by itself, the transfer stores the names at once, without a separate call to save
    // them.
    unit.Channel().GetWaypointCategoryNames(mProgress);
    EXPECT_EQ(names(), L"Huts,Harbours and anc,Friends,Category 16");
}

// A protocol counts only if all its layouts are known. A200 names D999, so the routes come by
// A201, and neither alarms, categories nor tracks are asked for.
TEST_F(Receiving, LayoutsThatNobodyKnowsAreLeftOut) {
    ScriptedUnit_t unit("A100 D103 A101 D121 A400 D450 A200 D201 D999 A201 D202 D108 D210 A300 D9");
    unit.Has(7, {});
    unit.Has(4, {Record(29, "'Trip'"), Via("A", 1)});
    Channel_t& channel = unit.Channel();
    channel.GetAllWaypoints(mDb, mProgress);
    channel.GetRoutes(mDb, mProgress);
    channel.GetTracks(mDb, mProgress);
    EXPECT_EQ(unit.Heard(), "10=7 10=4");
    EXPECT_EQ(ViasOf(L"Trip"), "A");
}

TEST_F(Receiving, AUnitMaySendMoreThanItAnnounced) {
    ScriptedUnit_t unit("A100 D108 A201 D202 D108 D210 A301 D310 D300");
    // Writes out a transfer by hand, so that the announced count can differ from the records. The
    // count has its low byte first: "0100" is 1.
    const auto has = [&](unsigned short command, const char* announced, const Frames_t& records) {
        unit.Says(Record(27, announced));
        std::ranges::for_each(records, [&](const auto& record) { unit.Says(record); });
        unit.Says(FrameOf(12, command));
    };
    has(7, "0100", {D108(35, "Camp", 1), D108(35, "Lake", 2), D108(35, "Reef", 3)});
    // Announces no record at all, yet the route must arrive: the closing frame 12 ends a transfer,
    // not the count.
    has(4, "0000", {Record(29, "'Trip'"), Via("Camp", 1), Link(), Via("Lake", 2)});
    has(6, "0200", {Header("Walk"), Point(true), Point(false), Header("Ride"), Point(true)});
    Channel_t& channel = unit.Channel();
    channel.GetAllWaypoints(mDb, mProgress);
    // The total grows with what arrives, from the announced 1 to 3.
    EXPECT_EQ(mProgress.Total(), 3u);
    channel.GetRoutes(mDb, mProgress);
    channel.GetTracks(mDb, mProgress);
    EXPECT_EQ(NamesIn(mDb.Waypoints()), "Camp,Lake,Reef");
    EXPECT_EQ(ViasOf(L"Trip"), "Camp,Lake");
    EXPECT_EQ(mDb.trk_find(Trk(L"Walk"))->second.size(), 2u);
    EXPECT_EQ(mDb.trk_find(Trk(L"Ride"))->second.size(), 1u);

    // Far more records than announced, so that the user must still be able to cancel while the
    // surplus runs in.
    has(7, "0100", Frames_t(100, D108(35, "Camp", 1)));
    mProgress.watchedStep = mProgress.steps + 5;
    mProgress.atThatStep = [&] { unit.cancel.Set(); };
    EXPECT_THROW(unit.Channel().GetAllWaypoints(mDb, mProgress), glo::Terminate_t)
        << "it might never end";
    // The 10=0 aborts the transfer. The commands of the first channel are no longer in this list.
    EXPECT_EQ(unit.Heard(), "10=7 10=0");
}

TEST_F(Receiving, WhatIsCompleteStaysIfTheUnitNeverClosesTheTransfer) {
    // In the first three cases as many records come as were announced, so the last track or route
    // counts as complete. "Half" waits for a third record that never comes, and is dropped.
    const std::tuple<const char*, unsigned short, Frames_t> cases[] = {
        {"A300 D300", 2, {Point(true), Point(false)}},
        {"A301 D310 D300", 2, {Header("Walk"), Point(true)}},
        {"A201 D202 D108 D210", 2, {Record(29, "'Trip'"), Via("Camp", 1)}},
        {"A200 D202 D108", 3, {Record(29, "'Half'"), Via("Camp", 1)}},
    };
    for (const auto& [protocols, announced, records] : cases) {
        ScriptedUnit_t unit(protocols);
        unit.Says(FrameOf(27, announced));
        std::ranges::for_each(records, [&](const auto& record) { unit.Says(record); });
        Channel_t& channel = unit.Channel();
        // One of the two calls has nothing to do in each case, as these units offer either routes
        // or tracks.
        EXPECT_THROW((channel.GetRoutes(mDb, mProgress), channel.GetTracks(mDb, mProgress)),
                     glo::Timeout_t);
    }
    EXPECT_EQ(NamesIn(mDb.Tracks()), "Track Log 001,Walk");
    EXPECT_EQ(NamesIn(mDb.Routes()), "Trip");
}

// The class is at the end of these records.
TEST_F(Receiving, LockedWaypointsStayOnTheUnit) {
    // Fills the space behind the name with zeros, so that the class lies at offset 123 whatever
    // the length of the name. The spare bytes behind it must not hide it.
    const auto record = [](unsigned short id, const std::string& name, char wireClass,
                           const std::string& spare = "") {
        return Frame(id, name + std::string(123 - name.size(), '\0') + wireClass + spare);
    };
    ScriptedUnit_t unit("A100 D152 A201 D202 D152 D210");
    unit.Has(7, {record(35, "HOME  ", 4), record(35, "SECRET", 5), record(35, "VAULT ", 5, "spare"),
                 record(35, "CAMP  ", 4)});
    // The route loses its locked point and joins HOME directly to CAMP.
    unit.Has(4, {Record(29, "'Trip'"), record(30, "HOME  ", 4), Link(),
                 record(30, "SECRET", 5, "x"), Link(), record(30, "CAMP  ", 4)});
    Channel_t& channel = unit.Channel();
    channel.GetAllWaypoints(mDb, mProgress);
    channel.GetRoutes(mDb, mProgress);
    EXPECT_EQ(NamesIn(mDb.Waypoints()), "CAMP,HOME");
    EXPECT_EQ(ViasOf(L"Trip"), "HOME,CAMP");
    // SECRET came in both transfers but is listed once.
    EXPECT_THAT(channel.LockedWaypoints(), ::testing::ElementsAre("SECRET", "VAULT"));
}

// Their radius is 100 m in each of these records, and 0 in those of the class after it.
TEST_F(Receiving, AlarmsOfAUnitThatHasNoTransferForThem) {
    // Overwrites the four bytes of the radius at offset 40 with zeros, which means no alarm.
    const auto without = [](const iol::Frame_t& record) {
        return Frame(record.Id(), BytesOf(record).replace(40, 4, 4, '\0'));
    };
    const struct {
        std::string protocols;
        bool hasAlarm;
    } cases[] = {
        {"A100 D108 A200 D201 D108", true},
        {"A100 D108 A201 D201 D108 D210", true},
        {"A100 D108 A400 D400 A200 D201 D108", false},
        {"A100 D108 A400 D450 A200 D201 D108", false},
    };
    for (const auto& [protocols, hasAlarm] : cases) {
        SCOPED_TRACE(protocols);
        mDb.fast_clear();
        ScriptedUnit_t unit(protocols);
        // With D450 the channel knows no layout for the alarms and never asks for them, so there
        // is nothing to prepare. The mere mention of A400 still makes the radius in ordinary
        // records meaningless.
        if (protocols.find("D400") != std::string::npos) {
            unit.Has(3, {});
        }
        unit.Has(7, {D108(35, "Reef", 1, "80"), without(D108(35, "Camp", 2, "80"))});
        // The feature in the route has the name, place and radius of the waypoint before it. It
        // must be recognised as the same one even where the stored waypoint has lost its radius.
        unit.Has(4, {Numbered(1, "TRIP"), Feature("Reef", 1)});
        Channel_t& channel = unit.Channel();
        channel.GetAllWaypoints(mDb, mProgress);
        channel.GetRoutes(mDb, mProgress);
        EXPECT_EQ(NamesIn(mDb.Waypoints()), "Camp,Reef") << "one place became two";
        EXPECT_EQ(WaypointOf(L"Reef").Proximity().IsKnown(), hasAlarm);
        EXPECT_FALSE(WaypointOf(L"Camp").Proximity().IsKnown());
    }
}

TEST_F(Receiving, WhatGoesWrongEndsIt) {
    const iol::Frame_t two = Record(27, "0200");
    const iol::Frame_t camp = D108(35, "Camp", 1);
    // In order: no layout for the waypoints, a unit that stays silent, an end after one of two
    // records, a record too short for its layout, and an end that names command 3 instead of 7.
    const std::tuple<std::string, Frames_t, std::string> cases[] = {
        {"A100", {}, "ioa::Exception_t"},
        {"A100 A400 D400", {}, "glo::Timeout_t"},
        {"A100 D108", {two, camp, Record(12, "0700")}, "glo::Timeout_t"},
        {"A100 D108", {two, camp, Record(35, "00")}, "iol::BadFrame_t"},
        {"A100 D108", {two, camp, camp, Record(12, "0300")}, "ioa::Exception_t"},
    };
    for (const auto& [protocols, frames, expected] : cases) {
        SCOPED_TRACE(protocols);
        mDb.fast_clear();
        ScriptedUnit_t unit(protocols);
        std::ranges::for_each(frames, [&](const auto& frame) { unit.Says(frame); });
        try {
            unit.Channel().GetAllWaypoints(mDb, mProgress);
            ADD_FAILURE();
        } catch (const glo::Exception_t& error) {
            EXPECT_EQ(error.ExceptionName(), expected);
        }
        // Camp came before the failure and stays. In the last case it came twice and is still one
        // waypoint.
        EXPECT_EQ(mDb.Waypoints().size(), frames.empty() ? 0u : 1u);
        // The transfer has failed already, so no abort is sent after it.
        EXPECT_THAT(unit.Heard(), ::testing::Not(::testing::HasSubstr("10=0")));
    }
}

TEST_F(Receiving, OnlyACancelInsideATransferAbortsIt) {
    ScriptedUnit_t unit("A100 D108 A400 D108 A301 D310 D300");
    // With no atThatStep set, reaching the step itself ends the transfer, in the middle of its
    // work, and 10=0 follows.
    mProgress.watchedStep = 1;
    unit.Has(3, {D108(19, "Reef", 1)});
    EXPECT_THROW(unit.Channel().GetAllWaypoints(mDb, mProgress), glo::Terminate_t);
    EXPECT_EQ(unit.Heard(), "10=3 10=0");

    // Steps count on over the transfers: the only record here is step 2. The cancel is noticed
    // when this transfer is through and the next has not begun, so there is nothing to abort.
    mProgress.watchedStep = 2;
    mProgress.atThatStep = [&] { unit.cancel.Set(); };
    unit.Has(3, {D108(19, "Reef", 1)});
    EXPECT_THROW(unit.Channel().GetAllWaypoints(mDb, mProgress), glo::Terminate_t);
    EXPECT_EQ(unit.Heard(), "10=3");

    unit.cancel.Clear();
    // The four records are steps 3 to 6, so the cancel falls on the header of B. A is complete by
    // then and is kept.
    mProgress.watchedStep = 5;
    unit.Has(6, {Header("A"), Point(true), Header("B"), Point(true)});
    EXPECT_THROW(unit.Channel().GetTracks(mDb, mProgress), glo::Terminate_t);
    EXPECT_EQ(unit.Heard(), "10=6 10=0");
    EXPECT_EQ(NamesIn(mDb.Tracks()), "A");
    // The abort has used up the cancel, or it would end the next transfer too.
    EXPECT_FALSE(unit.cancel());
}

TEST_F(Receiving, TheActiveRouteIsStoredOnceIfItHasATwin) {
    const std::string a200 = "A200 D201 D108";
    Routes(a200, {});
    // Headers without points store nothing, not even an active route.
    Routes(a200, {Numbered(0, "TRIP"), Numbered(1, "EMPTY")});
    EXPECT_TRUE(mDb.empty() && !mDb.Route0());

    // Number 0 is the active route and number 2 its twin, so one TRIP is stored. The route without
    // a name is called after its ends.
    Routes(a200, {Numbered(0, "TRIP"), Via("A", 1), Via("B", 2), Numbered(1, ""), Via("B", 2),
                  Via("A", 1), Numbered(2, "TRIP"), Via("A", 1), Via("B", 2)});
    EXPECT_EQ(NamesIn(mDb.Routes()), "B to A,TRIP");
    EXPECT_TRUE(mDb.Route0()->hasStoredTwin);

    // TRIP is in the table from the call before. The active route is saved first although it came
    // last, so it gets "TRIP 1" with B, and the other "TRIP 2" with A. Their points differ, so
    // there is no twin.
    Routes(a200, {Numbered(1, "TRIP"), Via("A", 1), Numbered(0, "TRIP"), Via("B", 2)});
    EXPECT_EQ(ViasOf(L"TRIP 1") + ViasOf(L"TRIP 2"), "BA");
    EXPECT_EQ(mDb.Route0()->key, Rte(L"TRIP 1"));
    EXPECT_FALSE(mDb.Route0()->hasStoredTwin);
}

// Such a unit holds a route and the copy that came back from it, and can't tell them apart.
TEST_F(Receiving, EqualRoutesWithoutNamesAreOne) {
    // The header of this layout is the number alone, with no name.
    const auto header = [](char number) { return Frame(29, std::string(1, number)); };
    const auto route = [&](char number, const Frames_t& between = {}) {
        Frames_t records{header(number), Via("A", 1)};
        records.insert(records.end(), between.begin(), between.end());
        records.push_back(Via("B", 2));
        return records;
    };
    const auto ofAll = [](const std::vector<Frames_t>& routes) {
        Frames_t records;
        for (const Frames_t& each : routes) {
            records.insert(records.end(), each.begin(), each.end());
        }
        return records;
    };
    const std::string a200 = "A200 D200 D108";
    // Route 3 repeats route 1, and route 5 repeats route 2 with its node at 5. Routes 1, 2, 4 and
    // 6 remain and are numbered in that order.
    Routes(a200, ofAll({route(1), route(2, {Node(5)}), route(3), route(4, {Node(6)}),
                        route(5, {Node(5)}), route(6, {Via("C", 3)})}));
    EXPECT_EQ(NamesIn(mDb.Routes()), "A to B,A to B 1,A to B 2,A to B 3");
    EXPECT_EQ(ViasOf(L"A to B 3"), "A,C,B");

    mDb.fast_clear();
    // One of the two copies is dropped as the twin of the active route, the other as a copy of
    // what is then stored.
    Routes(a200, ofAll({route(1), route(0), route(2)}));
    EXPECT_EQ(NamesIn(mDb.Routes()), "A to B");
    EXPECT_TRUE(mDb.Route0()->hasStoredTwin);
    Routes(a200, route(1));
    EXPECT_EQ(NamesIn(mDb.Routes()), "A to B,A to B 1") << "an earlier transfer is another matter";

    mDb.fast_clear();
    // The copy is found although another route lies between it and the first.
    Routes("A201 D200 D108 D210",
           {header(0), Via("A", 1), header(1), Via("B", 2), header(2), Via("A", 1)});
    EXPECT_EQ(mDb.Routes().size(), 2u);
}

TEST_F(Receiving, RoutesWithLinksGetDirectLegs) {
    // The node at 5 comes before the first waypoint and is left out, as a route begins with a
    // waypoint. Points at 10, 20 and 30 remain.
    Routes("A201 D202 D108 D210",
           {Record(29, "00"), Node(5), Link(), Via("A", 10), Link(), Node(20), Link(), Via("B", 30),
            Record(29, "'Empty'"), Record(29, "00"), Via("A", 10)});

    const udb::Route_t& route = mDb.rte_find(udb::RouteId_t({}, false))->second;
    EXPECT_EQ(NamesIn(route.Vias()), "A,B");
    ASSERT_EQ(route.total_size(), 3u);
    // A point holds the leg to the next one, so that of the node leads from 20 to 30.
    const udb::Path_t& leg = std::next(route.begin())->Path();
    EXPECT_EQ(leg.type, udb::Path_t::Type_t::Direct);
    EXPECT_EQ(std::pair(leg.Polyline().front().Lon(), leg.Polyline().back().Lon()),
              std::pair(20, 30));
    // With the dropped node in it the box would begin at 5.
    EXPECT_EQ(route.BoundingBox().SW().Lon(), 10);
    // "Empty" has no points and is not stored; the route with A alone is.
    EXPECT_EQ(mDb.Routes().size(), 2u);
    EXPECT_TRUE(WaypointOf(L"A").Proximity().IsKnown());
}

TEST_F(Receiving, WaitingRoutesFollowAFeatureThatGivesUpItsName) {
    AddWaypoint(L"Home", {0, 9});
    // The features at 1 and 2 first become Inn and Inn1. The waypoint Inn at 3 has a better claim
    // to the name, so the feature at 1 moves to Inn2, in both routes, while they still wait to be
    // saved. Home keeps the place that it had in the table.
    Routes("A200 D201 D108",
           {Numbered(1, "FIRST"), Feature("Inn", 1), Feature("Inn", 2), Feature("Inn", 1),
            Numbered(2, "SECOND"), Feature("Inn", 1), Via("Inn", 3), Via("Home", 4)});
    EXPECT_EQ(ViasOf(L"FIRST"), "Inn2,Inn1,Inn2");
    EXPECT_EQ(ViasOf(L"SECOND"), "Inn2,Inn,Home");
    EXPECT_EQ(WaypointOf(L"Inn").Position().Lon(), 3);
    EXPECT_EQ(WaypointOf(L"Home").Position().Lon(), 9);
}

// A unit that knows no nodes keeps them as waypoints without a name.
TEST_F(Receiving, NamelessPointsAreDifferentPlaces) {
    Routes("A200 D201 D108",
           {Numbered(1, "TRIP"), Via("A", 1), Via("", 2), Via("", 3), Via("", 4)});
    std::set<std::int32_t> longitudes;
    // The names are up to the database, so the places are compared: A at 1 and the three others at
    // 2, 3 and 4.
    for (const udb::RouteWaypoint_t& via : mDb.rte_begin()->second.Vias()) {
        longitudes.insert(mDb.wpt_find(via.key)->second.Position().Lon());
    }
    EXPECT_EQ(longitudes.size(), 4u);
}

TEST_F(Receiving, AviationPointsMayBeLockedOrShareAName) {
    // The longitude differs in one byte only, and the class is at offset 123, as in the records of
    // the test with the locked waypoints.
    const auto point = [](char wireClass, char longitude) {
        std::string bytes = "VOR   " + std::string(120, '\0');
        bytes[10] = longitude;
        bytes[123] = wireClass;
        return Frame(30, bytes);
    };
    Routes("A200 D201 D154",
           {Numbered(1, "FLIGHT"), point(4, 1), point(9, 2), point(4, 3), point(5, 4)});
    // The point of class 5 is locked and left out. The other three stay in the route, two of them
    // on the same waypoint.
    EXPECT_EQ(ViasOf(L"FLIGHT"), "VOR,VOR,VOR1");

    std::string beyondPole = BytesOf(Via("A", 1));
    // The longitude starts at offset 28, so this is the highest byte of the latitude, which it
    // lifts far beyond the pole. The error must name the route, since the user can find that on
    // the unit.
    beyondPole[27] = 0x7F;
    EXPECT_EQ(InvalidDataOf([&] {
                  Routes("A200 D201 D108", {Numbered(1, "BAD"), Frame(30, beyondPole)});
              }),
              std::pair(1, std::string("BAD")));
}

// With work that grows with the square of its length this would take minutes.
TEST_F(Receiving, ALongRouteAlongOneRoad) {
    // Without the record and the observer the time goes into the transfer itself.
    mDb.record_to(nullptr);
    mDb.Broadcaster().Detach(&mObserver);
    Frames_t records{Numbered(0, "LONG")};
    const std::string point = BytesOf(Feature("Main St", 0));
    for (std::int32_t i = 1; i <= 20'000; ++i) {
        // Copies one finished record and replaces just its longitude; FrameOf serves to turn the
        // number into four bytes. All points share the name "Main St" but lie apart, so each
        // becomes a waypoint.
        records.push_back(
            Frame(30, std::string(point).replace(28, 4, BytesOf(FrameOf(0, i * 100)))));
    }
    Routes("A200 D201 D108", records);
    EXPECT_EQ(mDb.rte_begin()->second.via_size(), 20'000u);
    EXPECT_EQ(mDb.Waypoints().size(), 20'000u);
}

// The same holds for their names.
TEST_F(Receiving, ManyRoutesOfOneName) {
    mDb.record_to(nullptr);
    mDb.Broadcaster().Detach(&mObserver);
    AddWaypoint(L"Home");
    // Takes a number out of the row. The first route becomes "Trip", the other 9,999 get 2 to
    // 10000, as upper and lower case count as one name.
    AddRoute(L"Trip 1", {L"Home"});
    Frames_t records;
    for (int i = 0; i < 10'000; ++i) {
        records.insert(records.end(), {Record(29, i % 2 == 0 ? "'Trip'" : "'TRIP'"), Via("A", 1)});
    }
    Routes("A201 D202 D108 D210", records);
    EXPECT_EQ(mDb.Routes().size(), 10'001u);
    EXPECT_TRUE(mDb.Routes().contains(Rte(L"Trip 10000")));

    records.clear();
    for (int i = 0; i < 10'000; ++i) {
        // Two routes without names each time, one to a waypoint and one to a node. None is a copy
        // of another, as their ends differ, so 20,000 are added.
        records.insert(records.end(), {Record(29, "00"), Via("A", 1), Via(std::to_string(i), i)});
        records.insert(records.end(), {Record(29, "00"), Via("A", 1), Node(i)});
    }
    Routes("A200 D202 D108", records);
    EXPECT_EQ(mDb.Routes().size(), 30'001u);
}

TEST_F(Receiving, EachSegmentBecomesATrack) {
    const Frames_t log{Point(true), Point(false), Point(true), Point(true)};
    EXPECT_EQ(Tracks("A300 D300", log), "Track Log 001:2,Track Log 002:1,Track Log 003:1");
    Tracks("A300 D300", log);
    // The second log is added to the first, and its numbers go on at 004.
    EXPECT_EQ(mDb.Tracks().size(), 6u);
    EXPECT_EQ(mDb.trk_find(Trk(L"Track Log 004"))->second.size(), 2u);

    // Walk has two segments, of one and two points. Empty has no points and gives no track, and
    // Ride gets one although its only point doesn't start a segment.
    const Frames_t named{Header("Walk"),  Point(true),    Point(true), Point(false),
                         Header("Empty"), Header("Ride"), Point(false)};
    mDb.fast_clear();
    EXPECT_EQ(Tracks("A302 D310 D300", named), "Ride:1,Walk:1,Walk 001:2");
    // The colour comes with the header and holds for the later segments too.
    EXPECT_EQ(mDb.trk_find(Trk(L"Walk 001"))->second.Color(), udb::Color_t::Red);
    EXPECT_EQ(Tracks("A301 D310 D300", named),
              "Ride:1,Ride 001:1,Walk:1,Walk 001:2,Walk 002:1,Walk 003:2");
}

// Searching each number from the start would take minutes.
TEST_F(Receiving, ManyTracksOfOneName) {
    mDb.record_to(nullptr);
    mDb.Broadcaster().Detach(&mObserver);
    Frames_t records;
    for (int i = 0; i < 10'000; ++i) {
        // The first track keeps "Log" and the rest get 1 to 9999, whatever the case of the name.
        records.insert(records.end(), {Header(i % 2 == 0 ? "Log" : "LOG"), Point(true)});
    }
    Tracks("A301 D310 D300", records);
    EXPECT_EQ(mDb.Tracks().size(), 10'000u);
    EXPECT_TRUE(mDb.Tracks().contains(Trk(L"Log 9999")));

    Tracks("A302 D310 D300", records);
    EXPECT_EQ(mDb.Tracks().size(), 20'000u);
}

TEST_F(Receiving, OnlyFitnessUnitsMayHavePointsWithoutAPosition) {
    const auto fitness = [](std::int32_t latitude) {
        return FrameOf(34, latitude, 0, 0, 1.0f, '\x50');
    };
    // The track is called 7 after the number in its header. The point without a position is
    // skipped and doesn't split the track, so two points remain.
    EXPECT_EQ(Tracks("A302 D311 D303",
                     {Record(99, "0700"), fitness(1), fitness(cNoLatitude), fitness(2)}),
              "7:2");
    EXPECT_EQ(InvalidDataOf([&] {
                  Tracks("A301 D310 D300", {Header("Walk"), Point(true, cNoLatitude)});
              }),
              std::pair(2, std::string("Walk")));
    // This unit sends no headers, so there is no name to tell, and the type of the data is
    // another.
    EXPECT_EQ(InvalidDataOf([&] { Tracks("A300 D300", {Point(true, cNoLatitude)}); }),
              std::pair(3, std::string()));
}

TEST_F(Receiving, WhatTheSystemFailsToStoreGetsASecondTry) {
    StumblingObserver_t observer;
    mDb.Broadcaster().Attach(&observer);
    ScriptedUnit_t unit("A100 D108 A201 D202 D108 D210 A302 D310 D300");
    // Two places of one name, of which the first fails to be stored once. The second try must not
    // use up a number, so Camp and Camp1 are expected.
    unit.Has(7, {D108(35, "Camp", 1), D108(35, "Camp", 2)});
    unit.Has(4, {Record(29, "'Trip'"), Via("Lake", 3)});
    unit.Has(6, {Header("Walk"), Point(true), Header("Walk"), Point(true)});
    Channel_t& channel = unit.Channel();
    channel.GetAllWaypoints(mDb, mProgress);
    observer.isDue = true;  // for the via point, and after that for its route
    // The two waypoints were steps 1 and 2 and the route's header 3, so the via point is step 4.
    // Its own failure has cleared the flag by then, and now the insertion of the route fails too.
    mProgress.watchedStep = 4;
    mProgress.atThatStep = [&] { observer.isDue = true; };
    channel.GetRoutes(mDb, mProgress);
    observer.isDue = true;
    channel.GetTracks(mDb, mProgress);
    // The observer ends with this function but mDb does not.
    mDb.Broadcaster().Detach(&observer);

    EXPECT_EQ(NamesIn(mDb.Waypoints()), "Camp,Camp1,Lake");
    EXPECT_EQ(ViasOf(L"Trip"), "Lake");
    EXPECT_EQ(NamesIn(mDb.Tracks()), "Walk,Walk 001");
}

TEST_F(Receiving, TheListOfMaps) {
    ScriptedUnit_t unit("");
    mProgress.Phase(thr::TransferPhase_t::Data, 2);
    unit.Says(Record(92, "0200 00"));
    unit.Channel().GetMaps(mFolder + L"list", mProgress);
    // The request holds the name of the file that is read.
    EXPECT_EQ(BytesOf(unit.Received().at(0)), Bytes("0000 0000 0a00 'KORVENDA.KVX'"));
    EXPECT_EQ(Content(L"list"), "");
    // Even an empty list brings the progress to the total of 2 that was set for the phase.
    EXPECT_EQ(mProgress.Completed(), 2u);

    unit.Says(Record(92, "0100 00"));
    EXPECT_THROW(unit.Channel().GetMaps(mFolder + L"list", mProgress), ioa::QftpTransferError_t);
    // An abort by the unit must reach the caller as it is, not as a timeout or a failed transfer.
    unit.whenSilent = [] {
        throw iol::Abort_t(__FILE__, __LINE__, iol::Abort_t::Cause_t::ByDevice);
    };
    EXPECT_THROW(unit.Channel().GetMaps(mFolder + L"list", mProgress), iol::Abort_t);
    EXPECT_EQ(unit.Heard(), "89 92");
}

// Such a list has no last packet that is not full, and the unit says nothing after it.
TEST_F(Receiving, AListOfMapsThatEndsInSilence) {
    // The two bytes after the L are a length with its low byte first: 251, which the x's fill
    // exactly. In the other list it is 252, so one byte is missing. The explicit size of 2 keeps
    // the zero in the string.
    const std::string whole = "L" + std::string("\xfb\0", 2) + std::string(251, 'x');
    const std::string half = "L" + std::string("\xfc\0", 2) + std::string(251, 'x');
    // The silence alone doesn't prove that the list is complete. The unit must also answer when it
    // is asked to introduce itself.
    const auto receive = [&](const std::string& list, const Frames_t& afterwards) {
        ScriptedUnit_t unit("");
        unit.Says(Record(91, "e8030000"));
        if (!list.empty()) {
            unit.Says(Frame(90, '\0' + list));
        }
        Channel_t& channel = unit.Channel();
        unit.Introduces(afterwards);
        channel.GetMaps(mFolder + L"list", mProgress);
    };
    const iol::Frame_t answer = Record(255, "6d09 3101 'Model X'");
    receive(whole, {answer});
    EXPECT_EQ(Content(L"list"), whole);
    receive("", {answer});
    EXPECT_EQ(Content(L"list"), "");

    EXPECT_THROW(receive(half, {answer}), glo::Timeout_t);
    EXPECT_THROW(receive(whole, {}), glo::Timeout_t) << "the plug was pulled";
    // More of the list comes instead of the introduction, so the unit was not finished.
    EXPECT_THROW(receive(whole, {Frame(90, "\1more"), answer}), glo::Timeout_t) << "only slow";
    ScriptedUnit_t mute("");
    EXPECT_THROW(mute.Channel().GetMaps(mFolder + L"list", mProgress), glo::Timeout_t);
}

// What each kind of unit is sent, comes back with its bytes damaged: also the ids and lengths.
TEST_F(Receiving, NoDamageStopsTheProcess) {
    AddWaypoint(L"Camp", At(47, 8));
    AddWaypoint(L"Inn", At(-47, -172), Type_t::MapPoint);
    udb::Waypoint_t reef(At(1, 2));
    reef.Proximity(50.0);
    mDb.wpt_insert(Wpt(L"Reef"), reef);
    AddRoute(L"Trip", {L"Camp", L"Inn", L"Reef"});
    AddRoute(L"Back", {L"Reef", L"Camp"});
    mDb.rt0_insert({Rte(L"Trip"), true});
    mDb.trk_insert(Trk(L"Walk"), TrackThrough({At(1, 1), At(2, 2), At(3, 3)}));

    for (const std::string protocols :
         {"A100 D110 A400 D109 A101 D120 A201 D202 D110 D210 A301 D312 D302 A904",
          "A100 D107 A400 D403 A200 D201 D108 A300 D300",
          "A100 D155 A400 D150 A200 D200 D154 A301 D311 D304",
          "A100 D106 A400 D101 A201 D201 D105 D210 A301 D310 D301",
          "A100 D104 A400 D400 A200 D201 D152 A302 D311 D303"}) {
        SCOPED_TRACE(protocols);
        // The sender only produces the bytes, so it may offer another track protocol than the unit
        // that is imitated later.
        ScriptedUnit_t sender(protocols + " A301 D311 D303");  // nothing is sent under A302
        Channel_t& sending = sender.Channel();
        sending.SendAllWaypoints(mDb, mProgress);
        sending.SendRoutes(mDb, mProgress);
        sending.SendTracks(mDb, mProgress);
        std::string sound;
        for (const iol::Frame_t& frame : sender.Received()) {
            // Stores each frame as id, length and data. The braces make a string of two
            // characters; parentheses would take the first as a count.
            sound += std::string{static_cast<char>(frame.Id()),
                                 static_cast<char>(frame.Bytes().size())} +
                     BytesOf(frame);
        }
        const auto receive = [&](const std::string& bytes) {
            ScriptedUnit_t unit(protocols);
            // A damaged length shifts all frames behind it. One that reaches past the end is cut
            // short by substr, and a single byte left at the end is ignored.
            for (std::size_t at = 0; at + 2 <= bytes.size();) {
                const std::string data =
                    bytes.substr(at + 2, static_cast<unsigned char>(bytes[at + 1]));
                unit.Says(Frame(static_cast<unsigned char>(bytes[at]), data));
                at += 2 + data.size();
            }
            // A database of its own for each run, as mDb is still the source for the next unit.
            udb::Database_t database(udb::Name_t(), 8);
            // Damage may lead to these two kinds of exception or to none. Any other leaves the
            // function and fails the test.
            try {
                Channel_t& channel = unit.Channel();
                channel.GetAllWaypoints(database, mProgress);
                channel.GetRoutes(database, mProgress);
                channel.GetTracks(database, mProgress);
            } catch (const glo::CommunicationsError_t&) {
            } catch (const InvalidUserData_t&) {
            }
            return database.Tracks().size();
        };
        // Tracks come last, so one track shows that the undamaged bytes get through all the
        // transfers.
        ASSERT_EQ(receive(sound), 1u);
        ForEachDamaged(sound, receive, {.cuts = 20, .mutations = 300, .places = {}});
    }
}
