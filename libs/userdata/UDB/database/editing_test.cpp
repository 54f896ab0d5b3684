// Waypoints, routes and tracks: how a change of one bears on the others.
#include "UDB/database/route_queries.h"
#include "UDB/database/testing.h"

using namespace udb;
using namespace udb::testing;
using ::testing::IsEmpty;

namespace {

class Editing : public DatabaseFixture_t {
protected:
    // Trip passes two user waypoints and, between them, a MapPoint that exists for routes.
    // Completing here lets a test undo its own changes without losing this setup.
    Editing() {
        AddWaypoint(L"Camp", At(47, 8));
        AddWaypoint(L"Lake", At(47, 9));
        AddWaypoint(L"Turn", At(48, 8), Type_t::MapPoint);
        AddRoute(L"Trip", {L"Camp", L"Turn", L"Lake"});
        Complete();
    }

    std::string Waypoints() const { return NamesIn(mDb.Waypoints()); }
    std::string Routes() const { return NamesIn(mDb.Routes()); }
    // Asks the lookup from waypoint to routes, whereas ViasOf() reads the route itself. The tests
    // use both, since a change has to keep the two in step.
    std::string RoutesPassing(const std::wstring& name) const {
        return NamesIn(mDb.rte_find(Wpt(name)));
    }
};

}  // namespace

TEST_F(Editing, AnErasedWaypointLeavesACopyForEachPass) {
    // The empty name asks for an automatic one, which becomes "Camp to Camp".
    AddRoute(L"", {L"Camp", L"Lake", L"Camp"});
    Complete();
    // CAMP with type Photo still finds the user waypoint Camp, because neither case nor type
    // decides whether keys are the same.
    EXPECT_EQ(mDb.wpt_erase(Wpt(L"CAMP", Type_t::Photo)), 1u);
    // The copies must exist before the route that will name them is updated, and the original goes
    // last. That makes two copies for the first route, which passes Camp twice, and one for Trip.
    EXPECT_EQ(Heard(), "wpt_insert wpt_insert rte_update wpt_insert rte_update wpt_erase");
    EXPECT_EQ(ViasOf(L"Camp to Camp") + " " + ViasOf(L"Trip"), "Camp1,Lake,Camp2 Camp3,Turn,Lake");
    // The copies are MapPoints, so they go with their routes and do not count as the user's
    // waypoints.
    EXPECT_EQ(NamesIn(mDb.WaypointsOfType(Type_t::MapPoint)), "Camp1,Camp2,Camp3,Turn");
    EXPECT_EQ(WaypointOf(L"Camp2").Symbol(), Symbol_t::Dot);
    EXPECT_EQ(WaypointOf(L"Camp2").Position(), At(47, 8));

    Complete();
    Undo();
    EXPECT_EQ(NamesIn(mDb.WaypointsOfType(Type_t::User)), "Camp,Lake");  // by its stored key
    EXPECT_EQ(Waypoints(), "Camp,Lake,Turn");
    EXPECT_EQ(RoutesPassing(L"Camp"), "Camp to Camp,Trip");
}

// There is no name to add a number to, so the copies are named like new waypoints.
TEST_F(Editing, CopiesOfANamelessWaypointGetNewNames) {
    AddWaypoint(L"");
    AddRoute(L"Back", {L"", L"Lake", L""});
    mDb.wpt_erase(Wpt(L""));
    EXPECT_EQ(ViasOf(L"Back"), "WPT001,Lake,WPT002");
}

TEST_F(Editing, RouteOnlyWaypointsGoWithTheirLastRoute) {
    AddWaypoint(L"Loose");
    mDb.ClearNonRouteWaypoints();
    Route_t wrong = RouteThrough(mDb, {L"Turn", L"Lake", L"Turn"});
    // The route calls Lake a MapPoint while the stored waypoint is the user's. Lake must survive
    // the erasure of this route, so the stored type has to decide.
    wrong.Via(1)->key.Type(Type_t::MapPoint);
    mDb.rte_insert_noAutoname(Rte(L"Back"), wrong);
    mDb.rte_erase(Rte(L"Trip"));
    // Trip is gone, but Back still passes Turn, which therefore stays. Loose went before, as no
    // route used it.
    EXPECT_EQ(Waypoints(), "Camp,Lake,Turn");
    Complete();

    mDb.rte_erase(Rte(L"Back"));
    // Turn is passed twice and yet erased once.
    EXPECT_EQ(Heard(), "rte_erase wpt_erase");
    EXPECT_EQ(Waypoints(), "Camp,Lake");
    Complete();
    Undo();
    // A route that is updated also lets go of waypoints: Back no longer passes Turn, so Turn goes
    // as if the route had been erased.
    mDb.rte_update_noAutoname(Rte(L"Back"), RouteThrough(mDb, {L"Camp"}));
    EXPECT_EQ(Waypoints(), "Camp,Lake");
    EXPECT_EQ(RoutesPassing(L"Lake"), "");
}

TEST_F(Editing, ARouteGoesOnNamingAnErasedRouteOnlyWaypoint) {
    // Turn is a MapPoint, so no copy takes its place. Trip keeps the key although no waypoint
    // belongs to it.
    mDb.wpt_erase(Wpt(L"Turn"));
    Complete();
    EXPECT_EQ(RoutesPassing(L"Turn"), "Trip");
    // Reordering needs positions and throws for the missing waypoint, before anything is changed.
    EXPECT_THROW(OptimizeRoute(Rte(L"Trip"), mDb, true), KeyNotFound_t);
    EXPECT_EQ(Waypoints(), "Camp,Lake");

    Route_t recolored = mDb.rte_begin()->second;
    recolored.Color(Color_t::Red);
    // The route may be stored again with the missing Turn because it named it already. The edits
    // that follow must cope with that gap too.
    mDb.rte_update_noAutoname(Rte(L"Trip"), recolored);
    mDb.wpt_erase(Wpt(L"Camp"));
    RouteId_t automatic = Rte(L"");
    // The automatic name is made from the first and last points, "Camp1 to Lake", and then follows
    // the renaming of Lake.
    mDb.rte_change_key(Rte(L"Trip"), automatic);
    mDb.wpt_change_key(Wpt(L"Lake"), Wpt(L"Sea"));
    EXPECT_EQ(Waypoints() + " " + ViasOf(L"Camp1 to Sea"), "Camp1,Sea Camp1,Turn,Sea");
    mDb.rte_erase(Rte(L"Camp1 to Sea"));
    Complete();
    // The first undo takes back everything since Turn was erased, and the second brings back Turn
    // itself.
    Undo();
    Undo();
    EXPECT_EQ(Waypoints() + " " + ViasOf(L"Trip"), "Camp,Lake,Turn Camp,Turn,Lake");
}

TEST_F(Editing, UndoingARouteErasesNoWaypointThatWasThereBefore) {
    AddWaypoint(L"Old");
    Complete();
    // New becomes a MapPoint that no route uses. Short is then its first and last route, so
    // undoing Short looks like the case in which a waypoint goes with its route, but New was there
    // before and must stay.
    mDb.wpt_change_key(Wpt(L"Old"), Wpt(L"New", Type_t::MapPoint));
    Complete();
    AddRoute(L"Short", {L"New"});
    Complete();
    Undo();
    EXPECT_EQ(Waypoints(), "Camp,Lake,New,Turn");
    Undo();
    EXPECT_EQ(NamesIn(mDb.WaypointsOfType(Type_t::User)), "Camp,Lake,Old");
}

TEST_F(Editing, UndoTakesAnotherWaypointOutOfARouteWhoseOwnWasErased) {
    mDb.wpt_erase(Wpt(L"Turn"));
    Complete();
    // Two ways in which a user waypoint can take the name that Trip still holds: a new one is
    // added, or Lake is renamed and then appears in Trip twice.
    const std::function<void()> changes[] = {
        [&] { AddWaypoint(L"turn", At(1, 1)); },
        [&] { mDb.wpt_change_key(Wpt(L"Lake"), Wpt(L"turn")); },
    };
    for (const auto& change : changes) {
        change();
        Complete();
        const std::string vias = ViasOf(L"Trip");
        // The route's key takes on the type of the new waypoint.
        EXPECT_EQ(std::next(mDb.rte_begin()->second.via_begin())->key.Type(), Type_t::User);
        Undo();
        // The route must get back its old key Turn, not just lose the new waypoint.
        EXPECT_EQ(Waypoints() + " " + ViasOf(L"Trip"), "Camp,Lake Camp,Turn,Lake");
        Redo();
        EXPECT_EQ(ViasOf(L"Trip"), vias);
        // Leaves the database as it was before the loop, for the next change.
        Undo();
    }
}

TEST_F(Editing, RoutesAndTheirAutomaticNamesFollowARename) {
    AddRoute(L"", {L"Camp", L"Lake"});
    AddRoute(L"", {L"Camp", L"Lake"});
    mDb.rt0_insert({Rte(L"Camp to Lake 1")});
    Complete();

    mDb.wpt_change_key(Wpt(L"camp"), Wpt(L"Tent"));
    // Three routes pass Camp and are updated, but just the two with automatic names are renamed.
    // Trip keeps its name.
    EXPECT_EQ(Heard(),
              "wpt_change_key rte_update rte_update rte_update rte_change_key rte_change_key");
    Complete();
    // The second round checks that a redo leaves a state that can be undone again, with the lookup
    // and the active route following each time.
    for (int round = 0; round < 2; ++round) {
        EXPECT_EQ(RoutesPassing(L"Tent"), "Tent to Lake,Tent to Lake 1,Trip");
        EXPECT_EQ(mDb.Route0()->key.Name().Str(), L"Tent to Lake 1");
        Undo();
        EXPECT_EQ(RoutesPassing(L"Camp"), "Camp to Lake,Camp to Lake 1,Trip");
        // The second part has to be empty: no route may still be listed under Tent.
        EXPECT_EQ(ViasOf(L"Trip") + RoutesPassing(L"Tent"), "Camp,Turn,Lake");
        Redo();
    }

    // A change of case alone is a rename too, and the automatic names take the new spelling.
    mDb.wpt_change_key(Wpt(L"Tent"), Wpt(L"TENT"));
    EXPECT_EQ(RoutesPassing(L"Tent"), "TENT to Lake,TENT to Lake 1,Trip");
    // Changes the vias but not the name, which from here on no longer matches the last point.
    mDb.wpt_change_key_noAutoname(Wpt(L"Lake"), Wpt(L"Sea"));
    EXPECT_EQ(ViasOf(L"TENT to Lake"), "TENT,Sea");
    // A change of type reaches the keys in the routes. The name of the waypoint stays the same, so
    // the routes are not renamed and still end in Lake.
    mDb.wpt_change_key(Wpt(L"Sea"), Wpt(L"Sea", Type_t::Video));
    EXPECT_EQ(std::prev(mDb.rte_begin()->second.via_end())->key.Type(), Type_t::Video);
    EXPECT_EQ(Routes(), "TENT to Lake,TENT to Lake 1,Trip");
}

TEST_F(Editing, AutomaticNamesUseTheListingOfAGeocache) {
    Waypoint_t cache;
    GeocacheData_t listing;
    listing.name = L"Old Oak";
    cache.GeocacheData(listing);
    mDb.wpt_insert(Wpt(L"C1", Type_t::Geocache), cache);
    AddWaypoint(L"C2", {}, Type_t::Geocache);
    RouteId_t key = Rte(L"");
    const Route_t route = RouteThrough(mDb, {L"C1", L"C2"});
    mDb.rte_insert(key, route);
    // The listing's name is preferred. C2 has no listing, so its own name is used.
    EXPECT_EQ(key.Name().Str(), L"Old Oak to C2");
    // Given its own key, a route does not count its present name as taken. Without one the name is
    // in use and gets a number.
    EXPECT_EQ(mDb.MakeAutoName(route, &key).Name().Str(), L"Old Oak to C2");
    EXPECT_EQ(mDb.MakeAutoName(route, nullptr).Name().Str(), L"Old Oak to C2 1");
    Complete();

    mDb.rte_update(key, RouteThrough(mDb, {L"Lake"}));
    // With a single point, first and last are the same. The new name is written back into key, and
    // the rename comes before the update.
    EXPECT_EQ(key.Name().Str(), L"Lake to Lake");
    EXPECT_EQ(Heard(), "rte_change_key rte_update");
    Complete();
    Undo();
    EXPECT_EQ(ViasOf(L"Old Oak to C2"), "C1,C2");
}

TEST_F(Editing, AnAutomaticNameTakesTheFirstFreeNumber) {
    const Route_t route = RouteThrough(mDb, {L"Camp", L"Lake"});
    // Each call inserts the same route under a fresh empty key and reads the name that rte_insert
    // writes back.
    const auto add = [&](const std::wstring& expected) {
        RouteId_t key = Rte(L"");
        mDb.rte_insert(key, route);
        EXPECT_EQ(key.Name().Str(), L"Camp to Lake" + expected);
    };
    for (const wchar_t* number : {L"", L" 1", L" 2", L" 3", L" 4", L" 5"}) {
        add(number);
    }
    RouteId_t third(Name_t(L"Camp to Lake 3"), true);
    mDb.rte_update(third, route);
    // Numbers 0 to 5 are in use, so a search for a free name would give 6. A route that already
    // fits its name keeps it.
    EXPECT_EQ(third.Name().Str(), L"Camp to Lake 3");

    mDb.rte_erase(Rte(L"CAMP TO LAKE 2"));
    mDb.rte_erase(Rte(L"Camp to Lake 4"));
    RouteId_t named = Rte(L"Walk");
    mDb.rte_change_key(Rte(L"Camp to Lake 1"), named);
    // The erasures free 2 and 4, and the rename to Walk frees 1. Numbers 3 and 5 are still in use,
    // so the fourth new route gets 6.
    for (const wchar_t* number : {L" 1", L" 2", L" 4", L" 6"}) {
        add(number);
    }
    mDb.rte_clear();
    add(L"");
    add(L" 1");
}

TEST_F(Editing, TheActiveRouteEndsOnlyWithItsRoute) {
    EXPECT_THROW(mDb.rt0_insert({Rte(L"X")}), KeyNotFound_t);
    // Trip exists, but no route is active yet, so there is nothing to update.
    EXPECT_THROW(mDb.rt0_update({Rte(L"Trip")}), KeyNotFound_t);
    mDb.rt0_insert({Rte(L"Trip"), true});
    mDb.rte_update_noAutoname(Rte(L"Trip"), RouteThrough(mDb, {L"Camp"}));
    mDb.rte_change_key_noAutoname(Rte(L"Trip"), Rte(L"Way"));
    Complete();

    mDb.rte_erase(Rte(L"Way"));
    // The active route is cleared before its route goes, so that it never names a missing one.
    EXPECT_EQ(Heard(), "rt0_clear rte_erase");
    EXPECT_EQ(mDb.Route0(), nullptr);
    Complete();
    Undo();
    ASSERT_NE(mDb.Route0(), nullptr);
    EXPECT_EQ(mDb.Route0()->key.Name().Str(), L"Way");
    EXPECT_TRUE(mDb.Route0()->hasStoredTwin);
}

TEST_F(Editing, AnUpdateTakesTheGivenKeyOnlyWhenTheRecordMoves) {
    WaypointId_t key(Name_t(L"CAMP"), Type_t::Photo, true);
    Waypoint_t camp = WaypointOf(L"Camp");
    camp.Description(L"by the river");
    // The stored key keeps its spelling, though the given one is written CAMP.
    EXPECT_EQ(mDb.wpt_update(key, camp, false)->first.Name().Str(), L"Camp");
    Complete();
    camp.Proximity(100.0);
    const WaypointId_t& stored = mDb.wpt_update(key, camp, true)->first;
    // The given name is taken over, but not the read-only mark.
    EXPECT_TRUE(stored.Name().Equals(key.Name()) && !stored.IsReadOnly());
    Complete();
    Undo();
    Undo();
    EXPECT_EQ(NamesIn(mDb.WaypointsOfType(Type_t::User)), "Camp,Lake");
    EXPECT_EQ(WaypointOf(L"Camp").Description(), L"by the river");

    Track_t walk = TrackThrough({At(1, 1), At(2, 2)});
    mDb.trk_insert(Trk(L"Walk"), walk);
    walk.reverse();
    // Reversing a track leaves its extent the same, so the stored key stays. The track through a
    // different point takes the key as given.
    EXPECT_EQ(mDb.trk_update(Trk(L"WALK"), walk)->first.Name().Str(), L"Walk");
    EXPECT_EQ(mDb.trk_update(Trk(L"WALK"), TrackThrough({At(3, 3)}))->first.Name().Str(), L"WALK");
}

TEST_F(Editing, ReadOnlyRecordsStayAndGetCopies) {
    mDb.trk_insert(Trk(L"Walk"), TrackThrough({At(1, 1)}));
    Complete();
    mDb.SetReadOnly();
    EXPECT_EQ(
        mDb.wpt_erase(Wpt(L"Camp")) + mDb.rte_erase(Rte(L"Trip")) + mDb.trk_erase(Trk(L"Walk")),
        0u);
    // Even a change of case would alter a read-only key.
    EXPECT_THROW(mDb.wpt_change_key(Wpt(L"Camp"), Wpt(L"CAMP")), KeyExists_t);
    EXPECT_THROW(mDb.trk_change_key(Trk(L"Walk"), Trk(L"WALK")), KeyExists_t);

    mDb.wpt_update(Wpt(L"Camp"), {}, true);
    mDb.wpt_change_key(Wpt(L"Lake"), Wpt(L"Sea"));
    // The update goes to a copy under a new name, which is announced as a change of key before the
    // update. The originals Camp and Lake stay.
    EXPECT_EQ(Heard(), "wpt_change_key wpt_update wpt_change_key");
    mDb.rte_update_noAutoname(Rte(L"Trip"), RouteThrough(mDb, {L"Camp", L"Sea"}));
    mDb.rte_change_key_noAutoname(Rte(L"Trip"), Rte(L"Way"));
    EXPECT_EQ(Heard(), "rte_change_key rte_update rte_change_key");
    // Camp1 came from the update above. Trip 1 then needs Camp2 because Camp is read-only, while
    // Sea is writable and used as it is. Way copies all three of its points: Camp3, Turn1 and
    // Lake1.
    EXPECT_EQ(ViasOf(L"Trip") + " " + ViasOf(L"Trip 1") + " " + ViasOf(L"Way"),
              "Camp,Turn,Lake Camp2,Sea Camp3,Turn1,Lake1");
    mDb.trk_update(Trk(L"Walk"), {});
    mDb.trk_change_key(Trk(L"Walk"), Trk(L"Run"));
    EXPECT_EQ(Heard(), "trk_change_key trk_update trk_change_key");
    EXPECT_EQ(NamesIn(mDb.Tracks()), "Run,Walk,Walk 001");

    Complete();
    Undo();
    EXPECT_EQ(Waypoints() + " " + Routes() + " " + NamesIn(mDb.Tracks()),
              "Camp,Lake,Turn Trip Walk");
    mDb.ClearReadOnly();
    EXPECT_EQ(mDb.wpt_erase(Wpt(L"Camp")), 1u);
    EXPECT_EQ(Routes(), "Trip");
}

TEST_F(Editing, ReadOnlyWaypointsOfWritableRoutesAreMarked) {
    // Marks what is stored now, so New and Mine, added afterwards, are writable.
    mDb.SetReadOnly();
    AddWaypoint(L"New");
    AddRoute(L"Mine", {L"Camp", L"New"});
    mDb.rte_force_nonRedundant_wpt_copy();
    using Mark_t = base::containers::ValueExtension_t<bool, base::containers::cBooleanValueGuid>;
    for (const auto& [key, waypoint] : mDb.Waypoints()) {
        // Camp is the one read-only waypoint in a writable route. Lake and Turn are read-only but
        // belong to Trip alone, and New is writable.
        EXPECT_EQ(waypoint.Extensions().ContainsExtension<Mark_t>(0), key == Wpt(L"Camp"));
    }
}

TEST_F(Editing, ReorderingTakesTheNearestPointNext) {
    AddWaypoint(L"Hut", At(47, 8.5));
    const struct {
        std::vector<std::wstring> vias;
        bool keepsLast;
        const char* reordered;
    } cases[] = {
        {{L"Camp", L"Lake", L"Hut"}, false, "Camp,Hut,Lake"},
        {{L"Camp", L"Lake", L"Hut"}, true, "Camp,Lake,Hut"},
        {{L"Camp", L"Lake", L"Camp", L"Hut", L"Camp"}, true, "Camp,Hut,Lake,Camp"},
        {{L"Camp", L"Lake", L"Hut", L"Camp"}, false, "Camp,Hut,Lake"},
        {{L"Camp"}, true, "Camp"},
    };
    for (const auto& c : cases) {
        Route_t route = RouteThrough(mDb, c.vias);
        // Making all points Shaping shows that the new last one is turned into a Via.
        for (RouteWaypoint_t& via : route.Vias()) {
            via.type = RouteWaypoint_t::Type_t::Shaping;
        }
        mDb.rte_update_noAutoname(Rte(L"Trip"), route);
        OptimizeRoute(Rte(L"Trip"), mDb, c.keepsLast);
        EXPECT_EQ(ViasOf(L"Trip"), c.reordered);
        const RouteWaypoint_t& last = mDb.rte_begin()->second.Vias().back();
        EXPECT_EQ(last.type, RouteWaypoint_t::Type_t::Via);
        EXPECT_TRUE(last.path.Polyline().empty());  // it leads nowhere
    }
    Complete();
    // An unknown route is passed over without starting a transaction.
    OptimizeRoute(Rte(L"None"), mDb, true);
    EXPECT_THAT(mObserver.Take(), IsEmpty());
}

TEST_F(Editing, RoutesAreMeasuredWithItsWaypoints) {
    AddRoute(L"Direct", {L"Camp", L"Lake"});
    Route_t direct = mDb.rte_begin()->second;
    // A degree of longitude at 47° north is 76.06 km.
    const RouteStats_t stats = CalculateRouteStats({Rte(L"Direct"), Rte(L"None")}, mDb);
    // The unknown route None adds nothing, so this is the length of Direct alone.
    EXPECT_NEAR(stats.Distance.GetValue(), 76'060, 100);
    // Two points of Direct and three of Trip; Camp and Lake count once for each route.
    EXPECT_EQ(CalculateRouteStats(mDb.rte_begin(), mDb.rte_end(), mDb).WaypointCount, 5);
    EXPECT_EQ(StraightLine(mDb, direct).end, At(47, 9));
    // The centre is 0.1 degrees from Lake and 0.9 from Camp.
    EXPECT_EQ(ClosestViaPoint(Circle(At(47, 8.9), 1000), mDb, direct)->key, Wpt(L"Lake"));
    EXPECT_THROW(Path_t(Wpt(L"Camp"), Wpt(L"None"), mDb), KeyNotFound_t);
}
