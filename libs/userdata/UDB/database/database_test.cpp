// What holds for all tables, and the small ones.
#include "UDB/database/testing.h"
#include "UDB/vehicles/boat.h"

using namespace udb;
using namespace udb::testing;
using ::testing::ElementsAre;
using ::testing::IsEmpty;
using ::testing::Pair;

namespace {

using VisitType_t = GeocacheVisit_t::VisitType_t;

// Builds a visit that differs from others in code, type and time alone, the three values the
// lookups below go by. The type comes in as a plain number and is cast, so a test can use types
// without naming them.
GeocacheVisit_t Visit(const std::wstring& code, int type, long time) {
    return {code, static_cast<VisitType_t>(type), glo::Time_t(time), L"", {}, {}, {}, false, {}};
}

// The local boat ends with this function, so a clone is handed out instead.
Database_t::VehiclePtr_t Boat(const std::wstring& name, bool isDefault = false) {
    Boat_t boat(name);
    boat.IsDefault(isDefault);
    return boat.Clone();
}

// Runs the change and turns its outcome into text: the reason of a glo::Exception_t, or "(none)"
// if nothing was thrown. Exceptions of other kinds pass through and fail the test.
template <typename Function>
std::wstring Refusal(Function change) {
    try {
        change();
    } catch (const glo::Exception_t& exception) {
        return exception.Reason();
    }
    return L"(none)";
}

class Database : public DatabaseFixture_t {
protected:
    // Puts records into each table the tests here look at. The order matters: the waypoints must
    // be there before the route that names them, and the route before rt0_insert, which refuses an
    // unknown one. Complete() closes the transaction, so a later Undo() takes back what the test
    // did and not this content.
    void Fill() {
        AddWaypoint(L"Camp", At(47, 8));
        AddWaypoint(L"Turn", At(48, 9), WaypointType_t::MapPoint);
        AddRoute(L"Trip", {L"Camp", L"Turn"});
        mDb.rt0_insert({Rte(L"Trip")});
        mDb.trk_insert(Trk(L"Walk"), TrackThrough({At(40, 7), At(41, 7)}));
        mDb.visit_insert(3, Visit(L"C", 1, 10));
        mDb.vehicle_insert(5, Boat(L"Skiff"));
        mDb.map_insert(mNorth);
        Complete();
    }

    const Map_t mNorth{1, L"North", 7, L"", L""};
};

}  // namespace

TEST_F(Database, ChangesUpToTheCompletionAreOneTransaction) {
    AddWaypoint(L"b");
    mDb.trk_insert(Trk(L"Walk"), {});
    // The string shows the highest table first, so the two ones are bits 0 and 2, for waypoints
    // and tracks. There are twelve bits, which is why table 12 is out of range at the end of this
    // test.
    EXPECT_EQ(mDb.ChangedTables().to_string(), "000000000101");
    mDb.transaction_complete();
    // Each change announces start_transaction, yet both land in one journal entry, because what
    // closes a transaction is the completion.
    EXPECT_THAT(mObserver.Take(),
                ElementsAre("start_transaction", "wpt_insert", "start_transaction", "trk_insert",
                            "transaction_complete"));
    EXPECT_TRUE(mDb.ChangedTables().none());
    // Nothing has changed since the last completion, so this one must not add an empty transaction
    // to the journal.
    mDb.transaction_complete();
    EXPECT_EQ(mUndo.TransactionCount(), 1u);

    // A copy of the journal does as well as the journal.
    jnl::Journal_t copy;
    copy.copy(mUndo);
    mUndo.clear();
    mUndo.move(copy);
    Heard();
    Undo();
    // Undo runs the changes backwards, the track before the waypoint. Redo runs them forwards
    // again.
    EXPECT_EQ(Heard(), "trk_erase wpt_erase transaction_complete");
    EXPECT_TRUE(mDb.empty());
    Redo();
    EXPECT_EQ(Heard(), "wpt_insert trk_insert transaction_complete");
    EXPECT_THROW(mDb.TableChanges(static_cast<tables>(12)), std::out_of_range);
}

TEST_F(Database, AChangeThatIsRefusedNamesItsKeyAndBeginsNothing) {
    Fill();
    AddRoute(L"Back", {L"Camp"});
    Complete();
    // The route is made through an existing waypoint and its key is replaced afterwards, which
    // gives a route naming a waypoint the database does not have.
    Route_t lost = RouteThrough(mDb, {L"Camp"});
    lost.via_begin()->key = Wpt(L"Lost");
    // rte_insert takes the key by reference, since it writes the automatic name into it, so the
    // key must be a variable that lives as long as the cases.
    RouteId_t automatic = Rte(L"");
    // The reasons also fix the order of the checks. Renaming X to Camp complains of Camp although
    // X is missing too, and updating route X with the lost waypoint complains of the route. Two
    // cases are not refused but do nothing: updating a missing MapPoint, and renaming a route to
    // its own name. A second active route is refused with the name of the one already active, Trip
    // and not Back.
    const struct {
        std::function<void()> change;
        const wchar_t* reason;
    } cases[] = {
        {[&] { AddWaypoint(L"camp", {}, Type_t::Photo); }, L"Waypoint: camp already exists."},
        {[&] { mDb.wpt_update(Wpt(L"X"), {}, true); }, L"Waypoint: X does not exist."},
        {[&] { mDb.wpt_update(Wpt(L"X", Type_t::MapPoint), {}, true); }, L"(none)"},
        {[&] { mDb.wpt_change_key(Wpt(L"X"), Wpt(L"Camp")); }, L"Waypoint: Camp already exists."},
        {[&] { mDb.wpt_change_key(Wpt(L"X"), Wpt(L"Y")); }, L"Waypoint: X does not exist."},
        {[&] { AddRoute(L"TRIP", {L"Camp"}); }, L"Route: TRIP already exists."},
        {[&] { mDb.rte_insert(automatic, {}); }, L"Route: Empty route is invalid"},
        {[&] { mDb.rte_update_noAutoname(Rte(L"Trip"), {}); }, L"Route: Trip is invalid"},
        {[&] { mDb.rte_update_noAutoname(Rte(L"Trip"), lost); }, L"Waypoint: Lost does not exist."},
        {[&] { mDb.rte_update_noAutoname(Rte(L"X"), lost); }, L"Route: X does not exist."},
        {[&] { mDb.rte_change_key_noAutoname(Rte(L"Trip"), Rte(L"Back")); },
         L"Route: Back already exists."},
        {[&] { mDb.rte_change_key_noAutoname(Rte(L"Trip"), Rte(L"Trip")); }, L"(none)"},
        {[&] { mDb.rt0_insert({Rte(L"Back")}); }, L"Route: Trip already exists."},
        {[&] { mDb.trk_insert(Trk(L"walk"), {}); }, L"Track: walk already exists."},
        {[&] { mDb.trk_update(Trk(L"X"), {}); }, L"Track: X does not exist."},
        {[&] { mDb.visit_insert(3, {}); }, L"key already exists."},
        {[&] { mDb.visit_update(-4, {}); }, L"VititId -4 does not exist."},
        {[&] { mDb.vehicle_update(6, Boat(L"")); }, L"VehicleId 6 does not exist."},
        {[&] { mDb.map_insert(mNorth); }, L"Map: North already exists."},
        {[&] { mDb.stk_update(1, WaypointStack_t(1)); }, L"Waypoint stack does not exist."},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(Refusal(c.change), c.reason);
        // Take() also lists start_transaction, so an empty list shows that the check came before
        // the transaction began.
        EXPECT_THAT(mObserver.Take(), IsEmpty()) << c.reason;
    }
    EXPECT_EQ(ViasOf(L"Trip"), "Camp,Turn");
}

TEST_F(Database, AnErasureCanBeUndoneAlthoughAnObserverThrew) {
    Fill();
    // The name is the notification at which the observer throws, which need not be that of the
    // erased table. Erasing the last map also updates the volume, and erasing the active route
    // also clears the active route, so these are tried as well.
    const struct {
        const char* refused;
        std::function<void()> erase;
    } cases[] = {
        {"wpt_erase", [&] { mDb.wpt_erase(Wpt(L"Camp")); }},
        {"rte_erase", [&] { mDb.rte_erase(Rte(L"Trip")); }},
        {"trk_erase", [&] { mDb.trk_erase(Trk(L"Walk")); }},
        {"visit_erase", [&] { mDb.visit_erase(3); }},
        {"vehicle_erase", [&] { mDb.vehicle_erase(5); }},
        {"map_erase", [&] { mDb.map_erase(mNorth); }},
        {"vol_update", [&] { mDb.map_erase(mNorth); }},
        {"rt0_clear", [&] { mDb.rte_erase(Rte(L"Trip")); }},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.refused);
        mObserver.mRefused = c.refused;
        EXPECT_THROW(c.erase(), std::runtime_error);
        // The observer must accept notifications again before the undo, which sends its own.
        mObserver.mRefused.clear();
        Complete();
        Undo();
        // The loop uses one database for all cases, so each undo must restore it fully. Trip has
        // to pass Camp again and not a copy such as Camp1, which erasing Camp puts in its place.
        EXPECT_EQ(NamesIn(mDb.Waypoints()) + " " + ViasOf(L"Trip") + " " + NamesIn(mDb.Tracks()),
                  "Camp,Turn Camp,Turn Walk");
        EXPECT_EQ(mDb.Visits().size() + mDb.Vehicles().size() + mDb.Maps().size(), 3u);
        EXPECT_NE(mDb.Route0(), nullptr);
    }
}

TEST_F(Database, AnObserverMustNotChangeIt) {
    // Answers the insertion of a track by erasing it, which is a change made from inside a
    // notification.
    struct : StdObserver_t {
        void trk_insert(const TrackId_t& key, const Track_t&) override { database->trk_erase(key); }
        Database_t* database;
    } meddler;
    meddler.database = &mDb;
    mDb.Broadcaster().Attach(&meddler);
    // The statement runs in a child process that is expected to die, so the track is never
    // inserted in this one.
    EXPECT_DEATH(mDb.trk_insert(Trk(L"Walk"), {}), "");
}

TEST_F(Database, ClearsTellOnlyOfTablesThatHeldSomething) {
    mDb.clear();
    EXPECT_THAT(mObserver.Take(), IsEmpty());
    Fill();
    mDb.clear();
    // Routes go first. Turn is a MapPoint and goes with its last route, hence the single
    // wpt_erase, and wpt_clear then takes Camp. The active route goes without a notification of
    // its own. Vehicles are not part of clear() and have to be cleared separately.
    EXPECT_EQ(Heard(), "rte_clear wpt_erase wpt_clear trk_clear map_clear vol_clear visit_clear");
    EXPECT_TRUE(mDb.empty() && mDb.Extents().empty() && !mDb.Route0() && mUndo.IsEmpty());
    EXPECT_EQ(mDb.Vehicles().size(), 1u);
    mDb.vehicle_clear();
    // The second call finds the table empty and stays silent.
    mDb.vehicle_clear();
    EXPECT_EQ(Heard(), "vehicle_clear");

    Fill();
    mDb.fast_clear();
    // fast_clear() empties the tables without telling of each. The two searches below check that
    // the lookups by waypoint and by area were emptied along with the records.
    EXPECT_EQ(Heard(), "vol_clear");
    EXPECT_TRUE(mDb.empty() && mDb.Visits().empty() && !mDb.Route0() && mUndo.IsEmpty());
    EXPECT_THAT(mDb.rte_find(Wpt(L"Camp")), IsEmpty());
    EXPECT_THAT(mDb.wpt_find(Around(47, 8), Filter_t()), IsEmpty());
}

TEST_F(Database, ACopyHasTheRecordsAndNothingElse) {
    Fill();
    WaypointId_t key;
    // Uses up a number in the source. The copy still begins with WPT001 below, so the count is not
    // copied.
    mDb.wpt_new_key(key);
    Database_t copy(mDb);
    // Emptying the source first shows that the copy holds records of its own.
    mDb.fast_clear();
    Heard();

    // The corners combine waypoints and track: the highest latitude 48 and longitude 9 come from
    // Turn, the lowest, 40 and 7, from Walk.
    EXPECT_TRUE(copy.Extents().Equals({At(48, 9), At(40, 7)}));
    EXPECT_EQ(NamesIn(copy.trk_find(Around(40.5, 7), Filter_t())), "Walk");
    EXPECT_EQ(NamesIn(copy.rte_find(Wpt(L"Turn"))), "Trip");
    EXPECT_EQ(copy.Volume().Label(), L"North");
    copy.wpt_new_key(key);
    EXPECT_EQ(key.Name().Str(), L"WPT001");
    copy.rte_erase(Rte(L"Trip"));
    // Erasing in the copy reaches neither the observer nor the journal of the source.
    EXPECT_EQ(Heard(), "");
    EXPECT_TRUE(mUndo.IsEmpty());
}

TEST_F(Database, IteratorsWalkInTheOrderOfKeysAndOutliveOtherChanges) {
    EXPECT_TRUE(mDb.wpt_begin().Equals(mDb.wpt_end()));
    for (const wchar_t* name : {L"b", L"A", L"C"}) {
        AddWaypoint(name);
    }
    // Case does not count in the order. By character codes, b would come after C.
    EXPECT_EQ(NamesIn(std::ranges::subrange(mDb.wpt_begin(), mDb.wpt_end())), "A,b,C");
    wpt_iterator entry = mDb.wpt_begin();
    // The postfix step returns the old position, so entry now stands on b. Erasing A and updating
    // b must leave it valid, and it must show the new position.
    EXPECT_EQ(entry++->first.Name().Str(), L"A");
    mDb.wpt_erase(mDb.wpt_begin()->first);
    mDb.wpt_update(entry->first, Waypoint_t(At(1, 2)), true);
    EXPECT_EQ(entry->second.Position(), At(1, 2));
    EXPECT_EQ(entry, mDb.wpt_begin());
}

TEST_F(Database, NamesAreMadeFreeInAllThatAreGiven) {
    // This database has another name prefix and a length of 5. Its records are chosen so that the
    // next name free in mDb is taken here.
    Database_t other(Name_t(L"Point"), 5);
    other.wpt_insert(Wpt(L"A1"), {});
    other.wpt_insert(Wpt(L"Camps"), {});
    other.rte_insert_noAutoname(Rte(L"Trip 1"), RouteThrough(other, {L"A1"}));
    other.trk_insert(Trk(L"Walk 001"), {});
    other.visit_insert(4, {});
    Fill();
    AddWaypoint(L"A");
    AddWaypoint(L"WPT001");
    AddRoute(L"1", {L"A"});

    // The key is taken by value and changed in place by makeUnique, so each call starts from the
    // key as written.
    const auto unique = [&](auto key, auto makeUnique) {
        makeUnique(key, {&mDb, &other});
        return key.Name().Str();
    };
    // A is taken in mDb and A1 in the other, which leaves A2. Campsite is too long for 5
    // characters, its start Camps is taken, and so the number replaces the last letter: Camp1.
    EXPECT_EQ(unique(Wpt(L"A"), Database_t::GloballyUniqueWptKey), L"A2");
    EXPECT_EQ(unique(Wpt(L"Campsite"), Database_t::GloballyUniqueWptKey), L"Camp1");
    EXPECT_EQ(unique(Wpt(L""), Database_t::GloballyUniqueWptKey), L"WPT00");
    EXPECT_EQ(unique(Rte(L"Trip"), Database_t::GloballyUniqueRteKey), L"Trip 2");
    EXPECT_EQ(unique(RouteId_t({}, false), Database_t::GloballyUniqueRteKey), L"2");
    EXPECT_EQ(unique(Trk(L"Walk"), Database_t::GloballyUniqueTrkKey), L"Walk 002");
    EXPECT_EQ(unique(Trk(L""), Database_t::GloballyUniqueTrkKey), L"1");

    WaypointId_t key;
    mDb.wpt_new_autoroutenode_key(4, key);
    // The first argument is the length of the name, here 4. Both kinds of new key draw on one
    // count, so WPT004 follows W003.
    EXPECT_EQ(key.Name().Str(), L"W003");
    mDb.wpt_new_key(key);
    EXPECT_EQ(key.Name().Str(), L"WPT004");

    std::int64_t number = 3;
    Database_t::GloballyUniqueGeocacheVisitKey(number, {&mDb, &other});
    // 3 is taken in mDb and 4 in the other, so 5 is the first number free in both.
    EXPECT_EQ(number, 5);
    EXPECT_EQ(other.visit_new_key(), 5);
    other.visit_insert(INT64_MAX, {});
    // There is no number above the largest one, so the search goes back to a free low number
    // instead of overflowing.
    EXPECT_EQ(other.visit_new_key(), 0);
}

// MapPoint waypoints do not count as the user's, whether a route uses them or not, while a Photo
// does. An unknown route gives false instead of an exception.
TEST_F(Database, TellsTheUsersWaypointsFromThoseOfRoutes) {
    AddWaypoint(L"Turn", {}, WaypointType_t::MapPoint);
    AddRoute(L"Detour", {L"Turn"});
    EXPECT_TRUE(mDb.wpt_UserEmpty());
    EXPECT_FALSE(mDb.HasGeoTaggedPhotos());
    AddWaypoint(L"View", {}, WaypointType_t::Photo);
    AddRoute(L"Trip", {L"Turn", L"View"});
    EXPECT_FALSE(mDb.wpt_UserEmpty());
    EXPECT_TRUE(mDb.HasGeoTaggedPhotos());
    EXPECT_TRUE(mDb.RouteContainsUserWaypoints(Rte(L"Trip")));
    EXPECT_FALSE(mDb.RouteContainsUserWaypoints(Rte(L"Detour")));
    EXPECT_FALSE(mDb.RouteContainsUserWaypoints(Rte(L"Nowhere")));
}

TEST_F(Database, VisitsAreFoundByCacheTypeAndTime) {
    std::int64_t key = 0;
    for (const auto& visit : {Visit(L"C", 1, 20), Visit(L"C", 1, 10), Visit(L"C", 2, 20),
                              Visit(L"C", 3, 30), Visit(L"c", 1, 40), Visit(L"D", 3, 1)}) {
        mDb.visit_insert(key++, visit);
    }
    // Visit 3 is later but its type does not count here, and visit 4 belongs to "c", a different
    // code. Visits 0 and 2 tie at time 20, and the first one wins. D has nothing but a visit of
    // type 3, so nothing is found.
    EXPECT_EQ(mDb.visit_find_latest_for_geocache(Wpt(L"C"))->first, 0);
    EXPECT_EQ(mDb.visit_find_latest_for_geocache(L"D"), mDb.Visits().end());
    // Of the two found visits of C, the one at time 10 is taken, although its key is higher.
    EXPECT_EQ(mDb.visit_find_for_status(Wpt(L"C"), VisitType_t::Found)->first, 1);
    EXPECT_EQ(mDb.visit_find_for_status(Wpt(L"D"), VisitType_t::Found), mDb.Visits().end());
    // An equal time counts as newer: 20 meets visit 0, while 21 is later than both visits of this
    // type to C.
    EXPECT_TRUE(mDb.newer_visit_of_same_type_exists(Visit(L"C", 1, 20)));
    EXPECT_FALSE(mDb.newer_visit_of_same_type_exists(Visit(L"C", 1, 21)));
    // Looks for a stored visit of the same type that is older than the given one. For time 20 that
    // is visit 1 at time 10, and for time 10 there is none.
    EXPECT_EQ(mDb.visit_needs_update(Visit(L"C", 1, 20))->first, 1);
    EXPECT_EQ(mDb.visit_needs_update(Visit(L"C", 1, 10)), mDb.Visits().end());

    mDb.wpt_insert(Wpt(L"C", Type_t::Geocache), {{}, L"", {}, {}, Symbol_t::Geocache});
    AddWaypoint(L"D");
    // Returns whether the symbol changed. Repeating type 1 gives false, type 2 takes the symbol
    // back, and D is left alone because it is not a geocache.
    EXPECT_TRUE(mDb.update_geocache_symbol(Visit(L"C", 1, 0)));
    EXPECT_EQ(WaypointOf(L"C").Symbol(), Symbol_t::GeocacheFound);
    EXPECT_FALSE(mDb.update_geocache_symbol(Visit(L"C", 1, 0)));
    EXPECT_TRUE(mDb.update_geocache_symbol(Visit(L"C", 2, 0)));
    EXPECT_EQ(WaypointOf(L"C").Symbol(), Symbol_t::Geocache);
    EXPECT_FALSE(mDb.update_geocache_symbol(Visit(L"D", 1, 0)));
}

TEST_F(Database, RoutesGetAnotherVehicleWhenTheirsGoes) {
    AddWaypoint(L"A");
    Route_t route = RouteThrough(mDb, {L"A"});
    route.VehicleKey(std::int64_t{1});
    // Refers to the key inside the stored route, so it shows each reassignment below without
    // another lookup.
    const auto& vehicle = mDb.rte_insert_noAutoname(Rte(L"Trip"), route)->second.VehicleKey();
    mDb.vehicle_insert(5, Boat(L"Skiff"));
    mDb.vehicle_insert(9, Boat(L"Yacht"));
    // No vehicle is marked as default, so the first one stands in.
    EXPECT_EQ(mDb.DefaultVehicle()->first, 5);
    mDb.vehicle_update(9, Boat(L"Yacht", true));

    // The route starts with vehicle 1, which is not in the table, and moves to the default, 9.
    // When 9 itself is named as invalid it must not be chosen again, although it is still stored,
    // and 5 is next. With no vehicles left the key becomes unknown.
    mDb.UpdateInvalidVehicleIdsInRoutes(1);
    EXPECT_EQ(vehicle.GetValue(), 9);
    mDb.UpdateInvalidVehicleIdsInRoutes(9);
    EXPECT_EQ(vehicle.GetValue(), 5);
    mDb.vehicle_clear();
    mDb.UpdateInvalidVehicleIdsInRoutes(5);
    EXPECT_FALSE(vehicle.IsKnown());
}

TEST_F(Database, TheVolumeFollowsTheMapsUntilItIsLabelled) {
    mDb.map_insert({2, L"South", 7, L"", L""});
    Complete();
    mDb.map_insert(mNorth);
    // The label is built from the names of the maps, so inserting a map first updates the volume.
    EXPECT_EQ(Heard(), "vol_update map_insert");
    EXPECT_EQ(mDb.Volume().Label(), L"North, South");
    mDb.vol_update(mDb.Volume());
    EXPECT_EQ(Heard(), "");

    // A label set by hand stops the following, so Sea does not change it. Sea shares its first
    // number with North but differs in the third value, by which map_counts() groups: two maps
    // under 7, one under 8.
    mDb.vol_update(Volume_t(L"Mine"));
    mDb.map_insert({1, L"Sea", 8, L"", L""});
    EXPECT_EQ(mDb.Volume().Label(), L"Mine");
    EXPECT_THAT(mDb.map_counts(), ElementsAre(Pair(7, 2), Pair(8, 1)));
    Complete();
    Undo();
    // The transaction holds everything since South was completed, so one undo removes both later
    // maps and the label set by hand.
    EXPECT_EQ(mDb.Volume().Label(), L"South");
}
