/*
 * Runs the manager with made-up builders and checks what a display hears and what becomes of the
 * routes and waypoints. Typically a test asks while gIsHeld holds the work up, edits or aborts
 * something, and then lets the jobs finish with Reports. Routes are spelt in letters: in "A AB B",
 * AB is the point that the calculation put between A and B.
 */
#include "ART/background/manager.h"

#include <gmock/gmock.h>

#include <stdexcept>

#include "ART/background/testing.h"
#include "ART/exception.h"
#include "FIL/error.h"
#include "plat/run_loop.h"

namespace {

using namespace art::testing;
using ::testing::ElementsAre;

constexpr std::uint32_t cProduct = 7;

struct Traveller_t : LetteredTrip_t, art::RouteCompletionIntf_t {
    using LetteredTrip_t::LetteredTrip_t;
    udb::Route_t& CompletionRoute() override { return route; }
    udb::Database_t& CompletionDB() override { return database; }

    const udb::Waypoint_t& Waypoint(wchar_t letter) const {
        return database.wpt_find(KeyOf(letter))->second;
    }
};

class Manager : public ::testing::Test {
protected:
    Manager() { mManager.Display(glo::AutoPtr<art::RouteDisplayIntf_t>(new Log_t(mHeard))); }
    // The flag is global, and a test may end with it set, as EndsWithTheProgram does. The next one
    // must not start that way.
    ~Manager() override { gIsHeld = false; }

    // `first` and `last` count the via points from 0; `last` may be their number, which is the
    // route's end.
    void Ask(Traveller_t& traveller, std::size_t first, std::size_t last) {
        udb::Route_t& route = traveller.route;
        mManager.CalculateRoute(traveller, route, traveller.database, route.Via(first),
                                route.Via(last), cProduct);
    }
    // Lets held work go on and runs all jobs to their end. The log is emptied, so the next call
    // returns only what came later.
    std::vector<std::string> Reports() {
        gIsHeld = false;
        FinishAll(mHeard);
        gHasBegun = false;
        return FinalReports(std::exchange(mHeard, {}));
    }

    // Declared before the manager, so that it outlives it: the manager's shutdown can still report
    // to the log.
    std::vector<std::string> mHeard;
    art::AutoRouteManager_t mManager{MadeUpBuilder};
};

TEST_F(Manager, GivesEachRouteItsOwnLegs) {
    Traveller_t one(L"ABC"), two(L"XYZ");
    gIsHeld = true;
    Ask(one, 0, 2);
    Ask(two, 1, 3);  // up to the end
    EXPECT_THAT(mHeard, ElementsAre("started", "started"));
    EXPECT_THAT(Reports(), ElementsAre("completed", "completed"));
    EXPECT_EQ(L"A AB B BC C", Shown(one.route));
    EXPECT_EQ(L"X Y YZ Z", Shown(two.route));
    EXPECT_EQ(udb::gcDrivingProfile, one.route.ProfileId());
}

TEST_F(Manager, ALaterCalculationOfTheRouteTakesOverTheLegsOfTheEarlierOnes) {
    Traveller_t traveller(L"ABCDEF"), other(L"XY");
    gIsHeld = true;
    Ask(traveller, 3, 4);
    Ask(other, 0, 1);
    // With B gone the route is A C D E F. The pending leg from D to E was counted with 3 vias
    // before it and 2 from its end on; the new one from A to C has 0 and 4. The smaller counts, 0
    // and 2, give A to E, so E to F stays uncalculated.
    traveller.route.erase(traveller.route.Via(1));
    Ask(traveller, 0, 1);
    // The first job keeps its place and is dropped only when its result arrives, since the other
    // route still needs the worker.
    EXPECT_THAT(Reports(), ElementsAre("cancelled", "completed", "completed"));
    EXPECT_EQ(L"A AC C CD D DE E F", Shown(traveller.route));
    EXPECT_EQ(L"X XY Y", Shown(other.route));
}

TEST_F(Manager, AbortEndsWhatWasAskedForBefore) {
    // In the first round the registration still waits for the message loop, so the router drops
    // the unsent jobs and reports them itself. In the second the worker is told to cancel, and the
    // reports come from there.
    for (const bool hasBegun : {false, true}) {  // before the worker has registered, and after
        Traveller_t one(L"AB"), two(L"CD"), three(L"EF");
        gIsHeld = true;
        Ask(one, 0, 1);
        Ask(two, 0, 1);
        if (hasBegun) {
            LetTheWorkerBegin();
        }
        mManager.AbortRouting();
        mManager.AbortRouting();
        Ask(three, 0, 1);
        EXPECT_THAT(Reports(), ElementsAre("cancelled", "cancelled", "completed"));
        EXPECT_EQ(L"A B", Shown(one.route));
        EXPECT_EQ(L"E EF F", Shown(three.route));
    }
    mManager.AbortRouting();  // when idle it does not reach the next
    Traveller_t next(L"GH");
    Ask(next, 0, 1);
    EXPECT_THAT(Reports(), ElementsAre("completed"));
}

TEST_F(Manager, DropsResultsThatNobodyWaitsFor) {
    Traveller_t staying(L"AB");
    gIsHeld = true;
    {
        Traveller_t leaving(L"CD");
        Ask(leaving, 0, 1);
        Ask(staying, 0, 1);
        // Has to come before `leaving` goes out of scope, since the router keeps a pointer to it.
        mManager.Forget(leaving);
    }
    EXPECT_THAT(Reports(), ElementsAre("cancelled", "completed"));
}

TEST_F(Manager, EndsEachFailureWithOneReport) {
    const struct {
        std::function<void()> fail;
        const char* report;
    } cases[] = {
        {[] { throw glo::Terminate_t(__FILE__, __LINE__); }, "cancelled"},
        {[] { throw art::RouteAborted_t(__FILE__, __LINE__, L"no product"); }, "cancelled"},
        {[] { throw fil::MediaUnavailable_t(__FILE__, __LINE__, L"card"); }, "cancelled"},
        {[] { throw thr::Exception_t(__FILE__, __LINE__, L"bad map"); }, "failed: bad map"},
        {[] { throw std::runtime_error("foreign"); }, "failed: Unhandled Exception"},
    };
    for (const auto& c : cases) {
        gOnLeg = c.fail;
        Traveller_t traveller(L"ABC");
        Ask(traveller, 0, 2);
        // Two legs were asked for, yet the first failure ends the whole job, with one report and
        // no leg in the route.
        EXPECT_THAT(Reports(), ElementsAre(c.report));
        EXPECT_EQ(L"A B C", Shown(traveller.route));
    }
    // Global as well, so it must not go on throwing in the next test.
    gOnLeg = [] {};
}

TEST_F(Manager, KeepsWhatTheUserChangedMeanwhile) {
    Traveller_t traveller(L"ABCD");
    udb::Database_t& database = traveller.database;
    gIsHeld = true;
    Ask(traveller, 0, 3);
    traveller.route.Description(L"mine");
    traveller.route.ProfileId(udb::gcDirectProfile);
    // The user moves A, so its calculated place is dropped. B only gets a photo, which must not
    // count as a change: it takes the new position and keeps the photo. C is erased and must not
    // come back. D is untouched and moves.
    database.wpt_update(KeyOf(L'A'), udb::Waypoint_t({1, 2}), true);
    udb::Waypoint_t photo = traveller.Waypoint(L'B');
    photo.PhotoPath(L"/photo");
    database.wpt_update(KeyOf(L'B'), photo, true);
    database.wpt_erase(KeyOf(L'C'));
    EXPECT_THAT(Reports(), ElementsAre("completed"));

    EXPECT_EQ(L"A AB B BC C CD D", Shown(traveller.route));
    EXPECT_EQ(L"mine", traveller.route.Description());
    EXPECT_EQ(udb::gcDirectProfile, traveller.route.ProfileId());
    EXPECT_EQ(geo::Position_t(1, 2), traveller.Waypoint(L'A').Position());
    EXPECT_EQ(gcRoad, traveller.Waypoint(L'B').Position().Lat());
    EXPECT_EQ(L"/photo", traveller.Waypoint(L'B').PhotoPath());
    EXPECT_EQ(database.wpt_end(), database.wpt_find(KeyOf(L'C')));
    EXPECT_EQ(gcRoad, traveller.Waypoint(L'D').Position().Lat());

    gIsHeld = true;
    Ask(traveller, 0, 1);
    // The result still runs from A to D and the route only from B to D, so it is dropped. The legs
    // of the first calculation stay.
    traveller.route.erase(traveller.route.Via(0));
    EXPECT_THAT(Reports(), ElementsAre("cancelled"));
    EXPECT_EQ(L"B BC C CD D", Shown(traveller.route));
}

TEST_F(Manager, EndsWithTheProgram) {
    for (const bool listens : {true, false}) {
        art::AutoRouteManager_t manager(listens ? MadeUpBuilder : DeafBuilder);
        manager.Display(glo::AutoPtr<art::RouteDisplayIntf_t>(new Log_t(mHeard)));
        Traveller_t one(L"AB"), two(L"CD");
        const auto ask = [&](Traveller_t& traveller) {
            manager.CalculateRoute(traveller, traveller.route, traveller.database,
                                   traveller.route.Via(0), traveller.route.Via(1), cProduct);
        };
        gIsHeld = true;
        ask(one);
        LetTheWorkerBegin();
        ask(two);
        const auto begin = std::chrono::steady_clock::now();
        // A builder that listens has to stop long before its 30 seconds are over; the deaf one is
        // given up after 100 ms.
        manager.Shutdown(std::chrono::milliseconds(listens ? 30'000 : 100));
        EXPECT_GT(std::chrono::seconds(10), std::chrono::steady_clock::now() - begin);
        // There is no router any more, so no third "started" is heard.
        ask(one);
        manager.AbortRouting();
        EXPECT_THAT(std::exchange(mHeard, {}),
                    ElementsAre("started", "started", "cancelled", "cancelled"));
        EXPECT_EQ(L"A B", Shown(one.route));
    }
}

// The display that a manager begins with.
class WaitingManager : public Manager {
protected:
    // The task runs only once this thread's message loop does, which here is inside a waiting
    // CalculateRoute.
    void Later(std::function<void()> task) { plat::RunLoop::Current().Post(std::move(task)); }

    art::AutoRouteManager_t mWaiting{MadeUpBuilder};
    void AskAndWait(Traveller_t& traveller) {
        mWaiting.CalculateRoute(traveller, traveller.route, traveller.database,
                                traveller.route.via_begin(), traveller.route.via_end(), cProduct);
    }
};

TEST_F(WaitingManager, ReturnsWithTheResult) {
    Traveller_t one(L"AB"), two(L"CD");
    // The inner call has to return before the outer one can, so both routes are done when
    // AskAndWait(one) is back.
    Later([&] { AskAndWait(two); });  // while the first is waited for
    AskAndWait(one);
    EXPECT_EQ(L"A AB B", Shown(one.route));
    EXPECT_EQ(L"C CD D", Shown(two.route));
}

TEST_F(WaitingManager, ThrowsWhatKeptItFromTheResult) {
    Traveller_t traveller(L"AB");
    gIsHeld = true;
    Later([&] { mWaiting.AbortRouting(); });
    EXPECT_THROW(AskAndWait(traveller), art::RouteAborted_t);
    gIsHeld = false;
    gOnLeg = [] { throw thr::Exception_t(__FILE__, __LINE__, L"bad map"); };
    try {
        AskAndWait(traveller);
        ADD_FAILURE();
    } catch (const glo::Exception_t& error) {
        EXPECT_EQ(L"bad map", error.Reason());
    }
    gOnLeg = [] {};

    gIsHeld = true;
    // Ends the router while its own CalculateRoute is still on the stack, waiting.
    Later([&] { mWaiting.Shutdown(); });
    EXPECT_THROW(AskAndWait(traveller), art::RouteAborted_t);
}

}  // namespace
