/*
 * Tests the routers from straight legs up to calculated ones. The first tests record which range
 * each edit hands to BuildRoute() and check that the legs still join. The AutoRouter tests let a
 * manager calculate in the background while the route is edited, and read its reports from a list
 * of strings; FinishAll() comes before results are compared. Two of them run long random series of
 * edits and then check that a simple route still comes out right. The last test goes through an
 * adventure and the shared manager.
 */
#include <gmock/gmock.h>

#include <random>

#include "ADV/adventure.h"
#include "ART/background/testing.h"
#include "ART/routers/adventure_routes.h"
#include "ART/routers/auto_router.h"
#include "ART/testing.h"
#include "MPL/testing.h"
#include "PRO/profile_manager.h"

namespace {

using namespace art::testing;
using ::testing::ElementsAre;
using Via_t = art::DirectRouter_t::Via_t;

// Notes the ranges that are rebuilt, by the numbers of their via points.
class Recorder_t : public art::DirectRouter_t {
public:
    using DirectRouter_t::DirectRouter_t;

    std::string Index(Via_t via) const {
        return std::to_string(std::distance(mRoute.via_begin(), via));
    }
    void BuildRoute(Via_t first, Via_t last) override {
        // Noted before the base class works, and without a separator, so an edit that rebuilt two
        // ranges would show up as something like "0-12-3" and fail the comparison.
        rebuilt += Index(first) + "-" + Index(last);
        DirectRouter_t::BuildRoute(first, last);
    }

    std::string rebuilt;
};

// Whether each leg leads from its waypoint to the next.
bool IsJoined(const LetteredTrip_t& trip) {
    const auto at = [&](const auto& via) {
        return trip.database.wpt_find(via->key)->second.Position();
    };
    for (auto via = trip.route.via_begin(); via != trip.route.via_end(); ++via) {
        const geo::Polyline_t& leg = via->path.Polyline();
        const auto next = std::next(via);
        // The last via point must hold no leg. Any other leg must have points and begin and end
        // exactly at its two waypoints.
        if (next == trip.route.via_end()
                ? !leg.empty()
                : leg.empty() || leg.front() != at(via) || leg.back() != at(next)) {
            return false;
        }
    }
    // Joined legs could also follow roads, so the route itself must say that it is direct.
    return trip.route.IsDirectRoute();
}

TEST(DirectRouter, RebuildsTheLegsThatAnEditTouched) {
    const auto x = KeyOf(L'X');
    // Wraps edits that return nothing. They give the end instead, whose number is the count of via
    // points: "4" after a push and "3" after the reversal.
    const auto none = [](auto edit) {
        return [edit](Recorder_t& router, udb::Route_t& route) {
            edit(router);
            return route.via_end();
        };
    };
    // Each edit works on a new route A B C. The ranges and results are numbered as in the route
    // after the edit: erasing B leaves A C, rebuilds 0-1 and returns C, which is now 1.
    const struct {
        const char* what;
        std::function<Via_t(Recorder_t&, udb::Route_t&)> edit;
        const wchar_t* vias;
        const char* rebuilt;
        const char* result;
    } cases[] = {
        {"push_front", none([&](auto& r) { r.push_front(x); }), L"X A B C", "0-1", "4"},
        {"push_back", none([&](auto& r) { r.push_back(x); }), L"A B C X", "2-3", "4"},
        {"insert first", [&](auto& r, auto& v) { return r.insert(v.Via(0), x); }, L"X A B C", "0-1",
         "0"},
        {"insert", [&](auto& r, auto& v) { return r.insert(v.Via(1), x); }, L"A X B C", "0-2", "1"},
        {"insert last", [&](auto& r, auto& v) { return r.insert(v.Via(3), x); }, L"A B C X", "2-3",
         "3"},
        {"replace first", [&](auto& r, auto& v) { return r.replace(v.Via(0), x); }, L"X B C", "0-1",
         "0"},
        {"replace", [&](auto& r, auto& v) { return r.replace(v.Via(1), x); }, L"A X C", "0-2", "1"},
        {"replace last", [&](auto& r, auto& v) { return r.replace(v.Via(2), x); }, L"A B X", "1-2",
         "2"},
        {"erase first", [](auto& r, auto& v) { return r.erase(v.Via(0)); }, L"B C", "0-0", "0"},
        {"erase", [](auto& r, auto& v) { return r.erase(v.Via(1)); }, L"A C", "0-1", "1"},
        {"erase last", [](auto& r, auto& v) { return r.erase(v.Via(2)); }, L"A B", "1-2", "2"},
        {"erase end", [](auto& r, auto& v) { return r.erase(v.Via(3)); }, L"A B C", "", "3"},
        {"erase two", [](auto& r, auto& v) { return r.erase(v.Via(1), v.Via(3)); }, L"A", "0-1",
         "1"},
        {"erase all", [](auto& r, auto& v) { return r.erase(v.Via(0), v.Via(3)); }, L"", "0-0",
         "0"},
        {"reverse", none([](auto& r) { r.reverse(); }), L"C B A", "0-3", "3"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        LetteredTrip_t trip(L"ABC");
        // X is not on the route yet, but the edits need its position for their legs.
        trip.database.wpt_insert(x, udb::Waypoint_t({5, 5}));
        Recorder_t router(trip.route, trip.database);
        router.regenerate();
        // Forgets the range of the first build, so that only the edit's own remains.
        router.rebuilt.clear();
        const Via_t result = c.edit(router, trip.route);
        EXPECT_EQ(c.vias, Shown(trip.route));
        EXPECT_EQ(c.rebuilt, router.rebuilt);
        EXPECT_EQ(c.result, router.Index(result));
        EXPECT_TRUE(IsJoined(trip));
    }
}

TEST(DirectRouter, NewViasTravelAsTheOneBeforeThem) {
    constexpr int cWalking = 4;
    LetteredTrip_t trip(L"AB");
    art::DirectRouter_t router(trip.route, trip.database);
    trip.route.Via(0)->profileId = cWalking;
    // The new point goes between A and B and takes the profile of A, not that of B, which has none
    // set.
    EXPECT_EQ(cWalking, router.insert(trip.route.Via(1), KeyOf(L'A'))->profileId.GetValue());
    router.push_back(KeyOf(L'B'));
    // The route is now A A B B. The last B follows one without a known profile and so has none
    // either, until it is set below and handed on to the fifth point.
    EXPECT_FALSE(trip.route.Via(3)->profileId.IsKnown());
    trip.route.Via(3)->profileId = cWalking;
    router.push_back(KeyOf(L'A'));
    EXPECT_EQ(cWalking, trip.route.Via(4)->profileId.GetValue());
}

class AutoRouter : public ::testing::Test {
protected:
    // The display writes into mHeard, which is declared before the manager and therefore outlives
    // it.
    AutoRouter() { mManager.Display(glo::AutoPtr<art::RouteDisplayIntf_t>(new Log_t(mHeard))); }

    // There are no roads in this recipe. The open base map and the heights are what make the
    // router ask for a calculation.
    const mpl::testing::MadeFamily_t mFamily{"product 1 heights\nbase\ntile BASE\npoint 1 0,0\n"};
    std::vector<std::string> mHeard;
    art::AutoRouteManager_t mManager{MadeUpBuilder};
    LetteredTrip_t mTrip{L"ABC"};
};

TEST_F(AutoRouter, HasTheLegsOfQuickEditsCalculated) {
    art::AutoRouter_t router(mTrip.route, mFamily.Factory(), mTrip.database, mManager);
    // Holds the calculation, so that the next edits find it unfinished.
    gIsHeld = true;
    router.regenerate();
    // Until a result comes the legs are straight but complete.
    EXPECT_TRUE(IsJoined(mTrip));
    router.push_back(KeyOf(L'A'));
    router.erase(mTrip.route.Via(0));  // which touches no leg
    gIsHeld = false;
    FinishAll(mHeard);
    // Pushing A and erasing the first one left B C A. Both remaining legs were calculated,
    // although the last edit itself touched none: the manager handed over what was still open.
    EXPECT_EQ(L"B BC C CA A", Shown(mTrip.route));

    router.erase(mTrip.route.Via(0));
    router.erase(mTrip.route.Via(1));
    FinishAll(mHeard);
    EXPECT_EQ(L"C", Shown(mTrip.route));
    // The push and the first erasure each cancelled the job before them, and the third job was
    // completed. The last two edits began none: one gave an empty range, and the other left a
    // single via point.
    EXPECT_THAT(FinalReports(mHeard), ElementsAre("cancelled", "cancelled", "completed"));
}

// Edits, cancels and removals in any order, while routes are calculated.
void LetAnythingHappen(int times, art::AutoRouter_t& router, art::AutoRouteManager_t& manager,
                       udb::Route_t& route, const mpl::testing::MadeFamily_t& family,
                       const std::vector<std::string>& heard) {
    pro::ProfileManager_t& profiles = pro::ProfileManager();
    // Seeded by default, so the sequence of random numbers is the same in each run, and only the
    // timing of the threads differs.
    std::minstd_rand random;
    // Picks from one number more than there are via points, so the end is chosen, too. The added
    // one also avoids a division by zero when the route is empty.
    const auto any = [&] { return route.Via(random() % (route.via_size() + 1)); };
    const std::function<void()> happenings[] = {
        [&] { router.push_back(KeyOf(L'A')); },
        [&] { router.insert(any(), KeyOf(L'B')); },
        [&] { router.replace(any(), KeyOf(L'C')); },
        [&] { router.erase(any()); },
        [&] { router.reverse(); },
        [&] { manager.AbortRouting(); },
        [&] {
            const int id =
                profiles.CreateProfile(L"Own", L"Walking", pro::ProfileVehicleType_t::Walking);
            route.ProfileId(id);
            router.regenerate();
            // The profile goes right after the calculation was asked for, which may then still be
            // using it.
            profiles.RemoveProfile(id);
        },
        [&] {
            // Takes the product away and puts it back while a calculation may have its maps open.
            family.Remove();
            family.Install();
        },
        [&] { thr::ProcessMessageWithNoWait(); },
        [&] { FinishAll(heard); },
    };
    for (int i = 0; i < times; ++i) {
        happenings[random() % std::size(happenings)]();
    }
}

// Run this and the next under a thread checker, too.
TEST_F(AutoRouter, SurvivesWhateverHappensDuringACalculation) {
    art::AutoRouter_t router(mTrip.route, mFamily.Factory(), mTrip.database, mManager);
    LetAnythingHappen(500, router, mManager, mTrip.route, mFamily, mHeard);
    // Whatever the random edits left behind is dropped. A new route must then be calculated as if
    // nothing had happened.
    mTrip.route.clear();
    for (const wchar_t letter : {L'A', L'B', L'C'}) {
        router.push_back(KeyOf(letter));
    }
    FinishAll(mHeard);
    EXPECT_EQ(L"A AB B BC C", Shown(mTrip.route));
    router.regenerate();  // and the program ends
}

TEST(AutoRouterOnRoads, SurvivesWhateverHappensDuringACalculation) {
    const mpl::testing::MadeFamily_t family(art::testing::gcProduct + R"(leaf 1
tile TOWN id=101 kind=20
road 6 0,0 250,0 500,0 label="FIRST ST"
)");
    std::vector<std::string> heard;
    // Uses the real builder here, not the made-up one, so that maps are read on the way.
    art::AutoRouteManager_t manager(art::BuildRoute);
    manager.Display(glo::AutoPtr<art::RouteDisplayIntf_t>(new Log_t(heard)));
    LetteredTrip_t trip(L"ABC");
    int metres = 50;
    for (const wchar_t letter : {L'A', L'B', L'C'}) {
        // Puts A at 150, B at 250 and C at 350, all on the road, which runs from 0 to 500.
        trip.database.wpt_update(KeyOf(letter), udb::Waypoint_t(mpl::testing::At(metres += 100, 0)),
                                 true);
    }
    art::AutoRouter_t router(trip.route, family.Factory(), trip.database, manager);
    LetAnythingHappen(200, router, manager, trip.route, family, heard);
    trip.route.clear();
    router.push_back(KeyOf(L'A'));
    router.push_back(KeyOf(L'B'));
    FinishAll(heard);
    EXPECT_EQ(L"A Drive east on First St  B", Shown(trip.route));
    // May leave a calculation under way at the end of the test. The router is destroyed first and
    // has the manager forget it, before the trip and the manager go.
    router.regenerate();
}

TEST_F(AutoRouter, LeavesLegsStraightThatItCannotCalculate) {
    art::AutoRouter_t(mTrip.route, mFamily.Factory(), mTrip.database, mManager).regenerate();
    FinishAll(mHeard);  // the router has gone before its result came

    // The factory is made while the product is installed. The product is then removed before the
    // legs are rebuilt.
    const mpl::MapFactory_t factory = mFamily.Factory();
    art::AutoRouter_t router(mTrip.route, factory, mTrip.database, mManager);
    mFamily.Remove();
    router.regenerate();
    mFamily.Install();
    // Both reports come from the first router. The second one began no job.
    EXPECT_THAT(mHeard, ElementsAre("started", "cancelled"));

    mManager.Shutdown();
    // The product is back, but a manager that was shut down begins nothing, so there are still two
    // reports and the legs stay straight.
    router.regenerate();
    EXPECT_EQ(2u, mHeard.size());
    EXPECT_TRUE(IsJoined(mTrip));
}

TEST(AdventureRoutes, FollowTheRoadsToAMovedWaypoint) {
    const mpl::testing::MadeFamily_t family(art::testing::gcProduct + R"(leaf 1
tile TOWN id=101 kind=20
road 6 0,0 250,0 label="FIRST ST"
)");
    const mpl::MapFactory_t factory = family.Factory();
    LetteredTrip_t trip(L"AB");
    trip.database.wpt_update(KeyOf(L'A'), udb::Waypoint_t(mpl::testing::At(50, 0)), true);
    adv::Adventure_t adventure("one", L"");
    udb::RouteId_t key(udb::Name_t(L"Trip"), false);
    adventure.AddRoute(key, trip.route, trip.database);

    // Must come before the waypoint is moved, since that is what asks the calculator for a new
    // route.
    art::CalculateRoutesOfAdventures();
    // Moves B to 200, on the same road as A at 50, so the new leg can follow it.
    adventure.UpdateWaypoint(KeyOf(L'B'), udb::Waypoint_t(mpl::testing::At(200, 0)));
    EXPECT_EQ(L"A Drive east on First St  B", Shown(adventure.Database().rte_find(key)->second));
    // The calculator's router used the shared manager, which belongs to no test and has to be
    // stopped by hand.
    art::AutoRouteManager().Shutdown();
}

}  // namespace
