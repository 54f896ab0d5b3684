/*
 * Fills a database, sends it through a Channel_t to a scripted unit and compares what the unit
 * received with what was expected. The string given to the unit decides which protocols and
 * layouts the channel uses, so one database is often sent to several units. Heard() sums a
 * transfer up as packet ids: 27=6 announces six records, the ids of the records follow, and 12=4
 * ends a transfer of routes. BytesAt() and NamesOf() look inside the records instead. Some tests
 * play the received frames back with Says() and read them into a database, and SimpleUnit_t keeps
 * names and places across transfers.
 */
#include <cstring>
#include <map>
#include <random>
#include <set>
#include <string_view>

#include "GLO/gps_time.h"
#include "IOX/exception.h"
#include "IOX/testing.h"

using namespace iox;
using namespace iox::testing;

namespace {

class Sending : public DatabaseFixture_t {
protected:
    // "Trip" has two nodes between its waypoints, of which the second tells of a turn.
    void AddRoutes() {
        AddWaypoint(L"A", {0, 10});
        // Its extended id is the same as that of the nodes below, so a test can tell whether a
        // waypoint along a route is sent without it.
        udb::Waypoint_t feature({0, 40});
        feature.DestinationMapIds({1, 0, 7, 8, 9, cOfNode});
        mDb.wpt_insert(Wpt(L"B", Type_t::MapPoint), feature);
        udb::Route_t route = RouteThrough(mDb, {L"A", L"B"});
        // The text is what makes a node a turn: the one with L"" is left out for a unit that can't
        // calculate routes, the one with L"Left" is not.
        for (const wchar_t* directions : {L"", L"Left"}) {
            udb::RouteNode_t node({0, 20}, {}, Type_t::MapLine, 7, 8, 1, cOfNode, 1, {}, directions,
                                  {});
            node.path.type = udb::Path_t::Type_t::Calculated;
            // Each node goes in just before B, so the order becomes A, the silent node, the turn,
            // B.
            const udb::Route_t::iterator last = std::prev(route.via_end());
            route.insert(last, node, std::prev(last)->Path());
        }
        mDb.rte_insert_noAutoname(Rte(L"Trip"), route);
        // One point only, so under A201 it has no link. It comes after "Trip" in the database,
        // which settles the numbers that the tests expect.
        AddRoute(L"Zero", {L"A"});
    }

    // One byte of each record with that id, as a number.
    static std::vector<int> BytesAt(const ScriptedUnit_t& unit, unsigned short id,
                                    std::size_t offset) {
        std::vector<int> bytes;
        for (const iol::Frame_t& frame : unit.Received()) {
            if (frame.Id() == id) {
                // Without the cast an extended id of 0xFF could come out as -1 where char is
                // signed. A record too short for the offset makes at() throw.
                bytes.push_back(static_cast<unsigned char>(frame.Bytes().at(offset)));
            }
        }
        return bytes;
    }

    // The first byte, 0x1F, differs from the 0xFF that is expected where the id was cleared.
    const udb::ExtFeatureId_t cOfNode{{0x1F, 0, 0, 0, 0, 0, 0, 0}};
    WatchedProgress_t mProgress;
};

using ::testing::ElementsAre;

// What stands in the first six bytes of each record.
std::vector<std::string> NamesOf(const ScriptedUnit_t& unit, unsigned short id) {
    std::vector<std::string> names;
    for (const iol::Frame_t& frame : unit.Received()) {
        if (frame.Id() == id) {
            // Shorter names keep the spaces that fill the field, so "LEFT" is expected as "LEFT
            // ".
            names.push_back(BytesOf(frame).substr(0, 6));
        }
    }
    return names;
}

}  // namespace

TEST_F(Sending, WaypointsOfTheUserAndTheCategories) {
    ScriptedUnit_t unit("A100 D108 A400 D400 A201 D202 D108 D210 A301 D310 D301");
    // A map point is no waypoint of the user: alone in the database it causes no transfer at all,
    // not even one with a count of zero.
    AddWaypoint(L"Bend", {}, Type_t::MapPoint);
    Channel_t& channel = unit.Channel();
    channel.SendAllWaypoints(mDb, mProgress);
    channel.SendRoutes(mDb, mProgress);
    channel.SendTracks(mDb, mProgress);
    EXPECT_EQ(unit.Heard(), "");

    AddWaypoint(L"Camp");
    udb::Waypoint_t reef;
    // The distance gives the geocache a record 19 in a transfer of its own, ended by 12=3, before
    // both waypoints go out as 35. "Bend" is still missing from the count.
    reef.Proximity(50.0);
    mDb.wpt_insert(Wpt(L"Reef", Type_t::Geocache), reef);
    channel.SendAllWaypoints(mDb, mProgress);
    EXPECT_EQ(unit.Heard(), "27=1 19 12=3 27=2 35 35 12=7");

    // Stops the second of the two transfers after its count was announced: 10=0 is heard where two
    // records 35 and 12=7 would have been.
    mProgress.watchedStep = mProgress.steps + 2;
    EXPECT_THROW(unit.Channel().SendAllWaypoints(mDb, mProgress), glo::Terminate_t);
    EXPECT_EQ(unit.Heard(), "27=1 19 12=3 27=2 10=0");

    ScriptedUnit_t categories("A101 D120");
    categories.Channel().SendAllWaypoints(mDb, mProgress);
    // The count, sixteen categories and the end make 18 frames, so index 16 is the last category.
    ASSERT_EQ(categories.Received().size(), 18u);
    EXPECT_EQ(BytesOf(categories.Received()[16]), Bytes("'Category 16'"));
    EXPECT_THAT(categories.Heard(), ::testing::MatchesRegex("27=16( 152)+ 12=121"));
}

TEST_F(Sending, NamesThatAreCutAlikeGetNumbers) {
    // A number takes the place of the last letters, as many as it needs: "Campsite 12" becomes
    // CAMP12 and "Campsite 250" CAM250, each with the number it already ended in. Names that fit
    // come first, so "Camp1" stays CAMP1 and "Camp 1" has to become CAMP11. Letters outside ASCII
    // are cut whole: Ä and Ö take two bytes each, so with the digit and one space the six bytes
    // are full, and 灯 takes three.
    const struct {
        const char* protocols;
        std::vector<std::wstring> names;  // in the order of the database
        std::vector<std::string> sent;
    } cases[] = {
        {"A100 D103",
         {L"Lighthouse East", L"Lighthouse North", L"Lighthouse South"},
         {"LIGHT1", "LIGHT2", "LIGHT3"}},
        {"A100 D103",  // what fits stays, and nothing else gets its name
         {L"Camps1", L"Camps3rd", L"Campsi", L"Campsite by the lake", L"Campsite in the wood"},
         {"CAMPS1", "CAMPS3", "CAMPSI", "CAMPS2", "CAMPS4"}},
        {"A100 D103",
         {L"Campsite 1", L"Campsite 12", L"Campsite 2", L"Campsite 250"},
         {"CAMPS1", "CAMP12", "CAMPS2", "CAM250"}},
        {"A100 D103",
         {L"Camp 1", L"Camp 1_", L"Camp1", L"Camp_1"},
         {"CAMP11", "CAMP12", "CAMP1 ", "CAMP_1"}},
        {"A100 D155", {L"Ab cde 1", L"Ab cde 2"}, {"AB CD1", "AB CD2"}},
        {"A100 D103", {L"ÄÖÜ am See", L"ÄÖÜ im Wald"}, {"ÄÖ1 ", "ÄÖ2 "}},
        {"A100 D103", {L"灯台の北", L"灯台の南"}, {"灯1  ", "灯2  "}},
    };
    for (const auto& c : cases) {
        // Names left from the case before would compete for the same short names.
        mDb.fast_clear();
        for (const std::wstring& name : c.names) {
            // The longitude is the count so far, so no two waypoints of a case share a place.
            AddWaypoint(name, {0, static_cast<int>(mDb.Waypoints().size())});
        }
        ScriptedUnit_t unit(c.protocols);
        unit.Channel().SendAllWaypoints(mDb, mProgress);
        EXPECT_THAT(NamesOf(unit, 35), ::testing::ElementsAreArray(c.sent));
    }
}

// What comes back is told apart by a database, which ignores case.
TEST_F(Sending, AnyNamesStayApartInEachLayout) {
    mDb.record_to(nullptr);
    // The standard fixes what this generator yields for a seed, and the remainder below, unlike a
    // standard distribution, does not depend on the library. So a failure comes back with the same
    // names.
    std::mt19937 random(1);
    const auto below = [&](unsigned int limit) { return random() % limit; };
    constexpr std::wstring_view cLetters = L"aAbB1290 _-é灯";
    for (int i = 0; i < 2'000; ++i) {
        // About a quarter of the names start with 45 to 74 times the same letter and differ only
        // in the one to nine letters after it, so that long names are cut alike too.
        std::wstring name(below(4) == 0 ? 45 + below(30) : 0, L'x');
        for (unsigned int length = 1 + below(9); length > 0; --length) {
            name += cLetters[below(cLetters.size())];
        }
        if (const udb::WaypointId_t key = Wpt(name); !mDb.Waypoints().contains(key)) {
            mDb.wpt_insert(key, udb::Waypoint_t({0, i}));
        }
    }
    for (const char* const layout : {"D100", "D104", "D105", "D108", "D150", "D155"}) {
        SCOPED_TRACE(layout);
        ScriptedUnit_t unit(std::string("A100 ") + layout);
        unit.Channel().SendAllWaypoints(mDb, mProgress);
        // Plays the whole transfer back, count and end included, as if the unit were sending its
        // waypoints.
        for (const iol::Frame_t& frame : unit.Received()) {
            unit.Says(frame);
        }
        // Starts empty, so two names that had become equal on the way would leave it with fewer
        // waypoints than were sent.
        udb::Database_t received(udb::Name_t(), 8);
        unit.Channel().GetAllWaypoints(received, mProgress);
        EXPECT_EQ(received.Waypoints().size(), mDb.Waypoints().size());
    }
}

// Also when they are sent without the waypoints, and when another one is active.
TEST_F(Sending, ThePointsOfRoutesHaveTheNamesOfTheirWaypoints) {
    AddRoutes();
    for (const wchar_t* name : {L"Lighthouse East", L"Lighthouse North", L"Lighthouse South"}) {
        AddWaypoint(name);
    }
    AddRoute(L"Coast", {L"Lighthouse South", L"Lighthouse East"});
    ScriptedUnit_t unit("A100 D103 A400 D400 A200 D201 D103");
    // This layout has no records for nodes, so the turn goes out as a waypoint named after its
    // directions. The node without directions is dropped, as the unit lacks A904.
    const std::vector<std::string> trip{"A     ", "LEFT  ", "B     "};
    // "Lighthouse North" is on no route, yet it keeps LIGHT2 for itself; numbering only the points
    // of the route would give other names.
    const std::vector<std::string> coast{"LIGHT3", "LIGHT1"};
    std::vector<std::string> expected = coast;
    expected.insert(expected.end(), trip.begin(), trip.end());
    // The only point of "Zero", the last route in the order of the database.
    expected.push_back("A     ");
    unit.Channel().SendRoutes(mDb, mProgress);
    EXPECT_EQ(NamesOf(unit, 30), expected);
    // With a stored twin the route is sent twice, first as number 0 and again in its usual place,
    // so its three points are expected in front of an otherwise unchanged list.
    mDb.rt0_insert({Rte(L"Trip"), true});
    expected.insert(expected.begin(), trip.begin(), trip.end());
    unit.Channel().SendRoutes(mDb, mProgress);
    EXPECT_EQ(NamesOf(unit, 30), expected);
}

// A unit that goes by names alone: each record replaces what it has under that one.
class SimpleUnit_t {
public:
    using Places_t = std::vector<std::int32_t>;  // longitudes

    // Keeps what earlier calls brought. A point of a route (30) needs a header (29) before it in
    // the same call, as no route is chosen until then.
    void Take(const std::vector<iol::Frame_t>& frames) {
        Route_t* route = nullptr;
        for (const iol::Frame_t& frame : frames) {
            const std::string bytes = BytesOf(frame);
            if (frame.Id() == 29) {
                // The first byte is the route's number; the name after it is the key, so a route
                // sent again replaces its old points.
                route = &mRoutes[bytes.substr(1)];
                route->clear();
            } else if (frame.Id() == 30 || frame.Id() == 35) {
                // The longitude follows six bytes of name and four of latitude. Waypoints and
                // points of routes write to the same map, so a name given to another waypoint
                // moves every route that uses it.
                std::memcpy(&mPlaces[bytes.substr(0, 6)], bytes.data() + 10, 4);
                if (frame.Id() == 30) {
                    route->push_back(bytes.substr(0, 6));
                }
            }
        }
    }

    Places_t PlacesOf(std::string route) const {
        // The header's name field is filled up with spaces to 20 bytes, and these are part of the
        // key.
        route.resize(20, ' ');
        Places_t places;
        for (const std::string& name : mRoutes.at(route)) {
            places.push_back(mPlaces.at(name));
        }
        return places;
    }
    std::size_t Count() const { return mPlaces.size(); }

private:
    using Route_t = std::vector<std::string>;

    std::map<std::string, std::int32_t> mPlaces;
    std::map<std::string, Route_t> mRoutes;
};

TEST_F(Sending, RoutesOnTheUnitKeepTheirPlacesWhenWaypointsAreAdded) {
    const auto add = [&](const wchar_t* name, int place) {
        udb::Waypoint_t waypoint({0, place});
        // Makes the age of the waypoints differ from their order by name: "Lighthouse South" is
        // the oldest but sorts after East and North.
        waypoint.CreationTime(glo::GpsTime_t(1000 + place));
        mDb.wpt_insert(Wpt(name), waypoint);
    };
    add(L"Lighthouse South", 1);
    add(L"Lighthouse East", 2);
    add(L"Lighthouse North", 3);
    add(L"Lightning tree", 4);
    // Fits as it is and so claims LIGHT2, which none of the lighthouses may then have.
    add(L"Light2", 5);
    AddRoute(L"Coast", {L"Lighthouse North", L"Lighthouse South", L"Lighthouse East", L"Light2"});
    SimpleUnit_t simple;
    ScriptedUnit_t unit("A100 D103 A200 D201 D103");
    // Looks at the route after each transfer, also after one of waypoints alone, which can spoil
    // it by overwriting a place.
    const auto send = [&](auto transfer) {
        (unit.Channel().*transfer)(mDb, mProgress);
        simple.Take(unit.Received());
        return simple.PlacesOf("COAST");
    };
    const std::vector<std::int32_t> places{3, 1, 2, 5};
    EXPECT_EQ(send(&Channel_t::SendRoutes), places);
    EXPECT_EQ(send(&Channel_t::SendAllWaypoints), places);
    // Both sort before names that are already on the unit, so numbers given simply in the order of
    // the database would shift, and the stored route would lead elsewhere.
    add(L"Lighthouse Bay", 6);
    add(L"Lightning rod", 7);
    EXPECT_EQ(send(&Channel_t::SendAllWaypoints), places);
    EXPECT_EQ(send(&Channel_t::SendRoutes), places);
    // The route is not sent again and still holds the old short name, so the renamed waypoint has
    // to go out under that same one.
    mDb.wpt_change_key(Wpt(L"Lighthouse South"), Wpt(L"Lighthouse at the old harbour"));
    EXPECT_EQ(send(&Channel_t::SendAllWaypoints), places);
}

// The copies that come back under the names of the unit lie beside the waypoints that were sent.
TEST_F(Sending, NoExchangeBringsMoreCopiesThanTheFirst) {
    AddWaypoint(L"Campsite by the lake", {0, 1});
    AddWaypoint(L"Lighthouse South", {0, 2});
    AddWaypoint(L"Lighthouse North", {0, 3});
    udb::Route_t route = RouteThrough(mDb, {L"Lighthouse South", L"Lighthouse North"});
    const udb::RouteNode_t turn({0, 4}, {}, Type_t::MapLine, 7, 8, 1, cOfNode, 1, {}, L"Left", {});
    // Becomes a waypoint LEFT on the unit, and so comes back as one more waypoint.
    route.insert(std::prev(route.via_end()), turn, {});
    mDb.rte_insert_noAutoname(Rte(L"Coast"), route);
    ScriptedUnit_t unit("A100 D103 A200 D201 D103");
    const auto exchange = [&] {
        // Each transfer is read back into the database it came from before the next one starts, so
        // the routes are already sent with the copies of the waypoints beside them.
        for (const auto transfer : {&Channel_t::SendAllWaypoints, &Channel_t::SendRoutes}) {
            (unit.Channel().*transfer)(mDb, mProgress);
            for (const iol::Frame_t& frame : unit.Received()) {
                unit.Says(frame);
            }
            if (transfer == &Channel_t::SendAllWaypoints) {
                unit.Channel().GetAllWaypoints(mDb, mProgress);
            } else {
                unit.Channel().GetRoutes(mDb, mProgress);
            }
        }
        return NamesIn(mDb.Waypoints());
    };
    const std::string names = exchange();
    // Three waypoints, their three copies and the turn.
    EXPECT_EQ(names,
              "CAMPSI,Campsite by the lake,LEFT,LIGHT1,LIGHT2,Lighthouse North,Lighthouse South");
    // Now originals and copies are sent together. Had an original received a fresh number because
    // its copy holds the old one, a name such as LIGHT3 would appear here.
    EXPECT_EQ(exchange(), names);
}

// A copy that came back from the unit has the name that the unit had cut.
TEST_F(Sending, ARouteAndItsCopyAreOneOnTheUnit) {
    AddWaypoint(L"A", {0, 1});
    AddWaypoint(L"B", {0, 2});
    AddRoute(L"From the harbour to the hut", {L"A", L"B"});
    AddRoute(L"FROM THE HARBOUR TO", {L"A", L"B"});
    AddRoute(L"Over the mountains and back", {L"A", L"B"});
    // Has the name to which the route above is cut at 20 letters, but runs the other way. So it is
    // no copy: both are sent, and the longer name gets a number.
    AddRoute(L"OVER THE MOUNTAINS A", {L"B", L"A"});
    // The two harbour routes share name and places, so one of them is sent; three numbers remain
    // for four routes.
    const std::string stored = "1FROM THE HARBOUR TO,2OVER THE MOUNTAINS A,3OVER THE MOUNTAINS1";
    // The same with or without a stored twin: if the active route is skipped among the others, its
    // copy still goes out as number 1.
    const std::string followed = "0FROM THE HARBOUR TO," + stored;
    const struct {
        const char* protocols;
        std::optional<bool> hasStoredTwin;  // of the first, when the unit follows it
        std::string sent;                   // numbers and names
    } cases[] = {
        {"A200 D201 D108", {}, stored},
        {"A200 D200 D108", {}, "1,2,3,4"},
        {"A200 D201 D108", false, followed},
        {"A200 D201 D108", true, followed},
    };
    for (const auto& c : cases) {
        if (c.hasStoredTwin) {
            const udb::Route0_t active{Rte(L"From the harbour to the hut"), *c.hasStoredTwin};
            // Route 0 stays in the database from one case to the next, so only the first case that
            // has one inserts it.
            mDb.Route0() ? mDb.rt0_update(active) : mDb.rt0_insert(active);
        }
        ScriptedUnit_t unit(c.protocols);
        unit.Channel().SendRoutes(mDb, mProgress);
        std::string sent;
        for (const iol::Frame_t& frame : unit.Received()) {
            if (frame.Id() == 29) {
                const std::string name = BytesOf(frame).substr(1);
                sent += (sent.empty() ? "" : ",") + std::to_string(frame.Bytes().at(0)) +
                        name.substr(0, name.find_last_not_of(' ') + 1);
            }
        }
        EXPECT_EQ(sent, c.sent);
        EXPECT_EQ(mProgress.Completed(), mProgress.Total());
    }
}

TEST_F(Sending, RoundTripsWithoutNamesComeBackUnderTheirNumbers) {
    AddWaypoint(L"Home", {0, 0});
    // More than nine, so that a plain sort by name, with 10 before 2, would bring routes back
    // under wrong numbers.
    for (int i = 0; i < 12; ++i) {
        const std::wstring goal = L"Hut " + std::to_wstring(i);
        AddWaypoint(goal, {0, 1 + i});
        AddRoute(L"", {L"Home", goal, L"Home"});
    }
    // Has a name of its own, so it is sent after the twelve automatic ones and comes back as the
    // thirteenth.
    AddRoute(L"A", {L"Home", L"Hut 2", L"Hut 1", L"Home"});
    ScriptedUnit_t unit("A200 D200 D108");
    unit.Channel().SendRoutes(mDb, mProgress);
    for (const iol::Frame_t& frame : unit.Received()) {
        unit.Says(frame);
    }
    udb::Database_t received(udb::Name_t(), 8);
    unit.Channel().GetRoutes(received, mProgress);
    ASSERT_EQ(received.Routes().size(), 13u);
    for (const auto& [key, route] : received.Routes()) {
        const udb::rte_iterator sent = mDb.rte_find(key);
        // The key of the thirteenth is unknown to the sending database; it must be the route "A",
        // the only one through two huts.
        EXPECT_EQ(NamesIn(route.Vias()),
                  sent == mDb.rte_end() ? "Home,Hut 2,Hut 1,Home" : NamesIn(sent->second.Vias()));
    }
}

// With work that grows with the square of their number this would take minutes.
TEST_F(Sending, ThousandsOfNamesThatAreCutAlike) {
    mDb.record_to(nullptr);
    mDb.Broadcaster().Detach(&mObserver);
    for (int i = 0; i < 40'000; ++i) {
        // Spreads the names over 676 beginnings of six letters, about 59 names to each; 27 gives
        // "TreeBB27 (old)". The ending keeps the number from being the last thing in the name.
        const wchar_t letters[] = {static_cast<wchar_t>(L'A' + i % 26),
                                   static_cast<wchar_t>(L'A' + i / 26 % 26), 0};
        AddWaypoint(L"Tree" + std::wstring(letters) + std::to_wstring(i) + L" (old)");
    }
    ScriptedUnit_t unit("A100 D103");
    unit.Channel().SendAllWaypoints(mDb, mProgress);
    const std::vector<std::string> names = NamesOf(unit, 35);
    EXPECT_EQ(std::set(names.begin(), names.end()).size(), 40'000u);
}

TEST_F(Sending, TheActiveRouteIsNumberZero) {
    AddRoutes();
    ScriptedUnit_t unit("A200 D201 D108");
    // "ZERO" finds the route "Zero", as keys ignore case. Without a stored twin it is sent once,
    // as 0; with one it goes out again as 2, and the count rises from 6 to 8. A key that leads to
    // no route changes nothing.
    const std::tuple<std::optional<udb::Route0_t>, std::string, std::vector<int>> cases[] = {
        {std::nullopt, "27=6 29 30 30 30 29 30 12=4", {1, 2}},
        {{{Rte(L"ZERO"), false}}, "27=6 29 30 29 30 30 30 12=4", {0, 1}},
        {{{Rte(L"ZERO"), true}}, "27=8 29 30 29 30 30 30 29 30 12=4", {0, 1, 2}},
        {{{Rte(L"Gone"), true}}, "27=6 29 30 30 30 29 30 12=4", {1, 2}},
    };
    for (const auto& [active, heard, numbers] : cases) {
        if (active) {
            mDb.Route0() ? mDb.rt0_update(*active) : mDb.rt0_insert(*active);
        }
        unit.Channel().SendRoutes(mDb, mProgress);
        EXPECT_EQ(unit.Heard(), heard);
        EXPECT_EQ(BytesAt(unit, 29, 0), numbers);
        // The announced count is worked out before sending, so this fails if it differs from the
        // steps made for headers and points.
        EXPECT_EQ(mProgress.Completed(), mProgress.Total());
    }
}

TEST_F(Sending, OnlyAUnitThatCalculatesRoutesGetsAllNodesAndTheirRoads) {
    AddRoutes();
    // A201 has no number for a route to follow, so this must not show in what is sent: "Zero" goes
    // out once, and numbers start at 0.
    mDb.rt0_insert({Rte(L"Zero"), true});
    constexpr std::size_t cExtendedId = 16;
    ScriptedUnit_t plain("A201 D200 D108 D210");
    plain.Channel().SendRoutes(mDb, mProgress);
    // "Trip" takes a header, three points and two links, "Zero" a header and one point: eight
    // records.
    EXPECT_EQ(plain.Heard(), "27=8 29 30 98 30 98 30 29 30 12=4");
    EXPECT_THAT(BytesAt(plain, 29, 0), ElementsAre(0, 1));
    EXPECT_THAT(BytesAt(plain, 30, cExtendedId), ::testing::Each(0xFF));
    EXPECT_THAT(BytesAt(plain, 98, 0), ElementsAre(3, 3));
    // The last four packets are the point B, the header of "Zero", its point and the end; of these
    // the header alone has the shorter timeout.
    EXPECT_THAT(std::vector(plain.SendTimeouts().end() - 4, plain.SendTimeouts().end()),
                ElementsAre(15000, 3000, 15000, 15000));

    ScriptedUnit_t routing("A201 D200 D108 D210 A904");
    routing.Channel().SendRoutes(mDb, mProgress);
    EXPECT_EQ(routing.Heard(), "27=10 29 30 98 30 98 30 98 30 29 30 12=4");
    // Only the two nodes keep their extended id. B has the same one in the database but goes out
    // without it, as does each waypoint on a route.
    EXPECT_THAT(BytesAt(routing, 30, cExtendedId), ElementsAre(0xFF, 0x1F, 0x1F, 0xFF, 0xFF));
    // A link tells of the path only when it starts at a node, so the one after A has the default 3
    // and the two after the nodes have 1.
    EXPECT_THAT(BytesAt(routing, 98, 0), ElementsAre(3, 1, 1));

    mDb.wpt_erase(Wpt(L"B"));
    EXPECT_THROW(plain.Channel().SendRoutes(mDb, mProgress), udb::KeyNotFound_t);
    // The missing waypoint is noticed only when its turn comes: the count of 8 and everything up
    // to the link before B have gone out, and no end follows.
    EXPECT_EQ(plain.Heard(), "27=8 29 30 98 30 98");
}

TEST_F(Sending, ATrackIsOneSegment) {
    udb::Track_t walk = TrackThrough({At(1, 1)});
    udb::Trackpoint_t afterBreak(At(2, 2));
    // A break inside the track. It is not sent: the flags below are set for the first point of a
    // track only, hence 1, 0 for this one.
    afterBreak.NewSegment = true;
    walk.push_back(afterBreak);
    mDb.trk_insert(Trk(L"A"), walk);
    // An empty track leaves no trace under A300; under A301 it still costs one header, so the
    // count is 6 instead of 3.
    mDb.trk_insert(Trk(L"B"), {});
    mDb.trk_insert(Trk(L"C"), TrackThrough({At(3, 3)}));
    const std::tuple<std::string, std::string, std::vector<int>> cases[] = {
        {"A300 D300", "27=3 34 34 34 12=6", {1, 0, 1}},
        {"A301 D310 D300", "27=6 99 34 34 99 99 34 12=6", {1, 0, 1}},
        {"A302 D310 D300", "", {}},
    };
    for (const auto& [protocols, heard, flags] : cases) {
        ScriptedUnit_t unit(protocols);
        unit.Channel().SendTracks(mDb, mProgress);
        EXPECT_EQ(unit.Heard(), heard);
        EXPECT_EQ(BytesAt(unit, 34, 12), flags);
    }
}

// Their headers have one byte for the number, and under A200 it counts from 1.
TEST_F(Sending, NoMoreRoutesThanTheirHeadersCanNumber) {
    mDb.record_to(nullptr);
    AddWaypoint(L"A");
    for (int i = 0; i < 256; ++i) {
        AddRoute(std::to_wstring(i), {L"A"});
    }
    ScriptedUnit_t counting("A200 D201 D108");
    EXPECT_THROW(counting.Channel().SendRoutes(mDb, mProgress), SendLimitExceeded_t);
    // The last number would be 256. The check comes before the count is announced, so the unit
    // hears nothing.
    EXPECT_EQ(counting.Heard(), "");
    // Under A201 numbers run from 0 to 255 and just fit; D202 headers carry a name and no number,
    // so the limit does not apply.
    for (const char* const protocols : {"A201 D201 D108 D210", "A200 D202 D108"}) {
        ScriptedUnit_t unit(protocols);
        unit.Channel().SendRoutes(mDb, mProgress);
        EXPECT_EQ(BytesAt(unit, 29, 0).size(), 256u);
    }
}

TEST_F(Sending, NoMoreThanACountCanTell) {
    mDb.record_to(nullptr);
    // The count has 16 bits. The header makes it 65,536 records, one too many, while the same
    // points without a header are exactly ffff.
    mDb.trk_insert(Trk(L"Long"), TrackThrough(std::vector<geo::Position_t>(65'535)));
    ScriptedUnit_t headed("A301 D310 D300");
    try {
        headed.Channel().SendTracks(mDb, mProgress);
        ADD_FAILURE();
    } catch (const SendLimitExceeded_t& error) {
        EXPECT_EQ(error.Message(), L"The tracks have too many points to be sent at once.");
    }
    EXPECT_EQ(headed.Heard(), "");
    ScriptedUnit_t log("A300 D300");
    log.Channel().SendTracks(mDb, mProgress);
    EXPECT_EQ(BytesOf(log.Received().front()), Bytes("ffff"));
}
