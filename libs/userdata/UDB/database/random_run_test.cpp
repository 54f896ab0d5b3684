// All operations in a seeded random order, on so few names that they keep running into each other.
#include <random>

#include "UDB/database/merge.h"
#include "UDB/database/route_queries.h"
#include "UDB/database/testing.h"
#include "UDB/overlays/testing.h"
#include "UDB/testing.h"
#include "UDB/vehicles/boat.h"

using namespace udb;
using namespace udb::testing;

namespace {

// Makes up changes, of which the database refuses many.
class Player_t {
public:
    Player_t(Database_t& database, unsigned int seed) : mDb(database), mRandom(seed) {}

    // The limit must not be 0, which would divide by zero. What the player makes up comes from
    // this one generator, so an added or dropped call changes the rest of a seed's run.
    std::size_t Below(std::size_t limit) { return mRandom() % limit; }
    bool OneIn(std::size_t count) { return Below(count) == 0; }

    // Around the 180° meridian.
    geo::Position_t Position() { return At(Below(8) * 0.01, 179.96 + Below(8) * 0.01); }
    // Position() draws its second coordinate from 179.96 to 180.03, so that positions fall on both
    // sides of the meridian and boxes can span it.
    geo::Box_t Box() { return {Position(), Extent(), Extent()}; }

    void Change() {
        using Change_t = void (Player_t::*)();
        // An entry listed twice is drawn twice as often: ChangeWaypoint and ChangeRoute have 2
        // chances in 10, the others 1.
        static constexpr Change_t cChanges[] = {
            &Player_t::AddWaypoint,  &Player_t::ChangeWaypoint,    &Player_t::ChangeWaypoint,
            &Player_t::AddRoute,     &Player_t::ChangeRoute,       &Player_t::ChangeRoute,
            &Player_t::ChangeTracks, &Player_t::ChangeSmallTables, &Player_t::ChangeOverlays,
            &Player_t::ChangeMany};
        // A refusal is a normal outcome, after which the run goes on. An exception of another kind
        // gets through and fails the test.
        try {
            (this->*cChanges[Below(std::size(cChanges))])();
        } catch (const KeyExists_t&) {
        } catch (const KeyNotFound_t&) {
        } catch (const InvalidRoute_t&) {
        }
    }

    // None of these is journalled.
    void ChangeForGood() {
        // ClearReadOnly has 2 chances in 8 against 1 for SetReadOnly, so read-only phases tend to
        // be short. The last entry sets 100'000, 200'000 or 400'000.
        OneOf({[&] { mDb.SetReadOnly(); }, [&] { mDb.ClearReadOnly(); },
               [&] { mDb.ClearReadOnly(); }, [&] { mDb.rte_clear(); }, [&] { mDb.trk_clear(); },
               [&] { mDb.clear(); }, [&] { mDb.fast_clear(); },
               [&] { mDb.WptStackDist(100'000 << Below(3)); }});
    }

private:
    // Runs one of the changes before it returns, so the lambdas may capture the caller's locals by
    // reference. What a lambda draws itself is drawn only if it is chosen; what the caller
    // prepares is drawn each time.
    void OneOf(std::initializer_list<std::function<void()>> changes) {
        changes.begin()[Below(changes.size())]();
    }

    geo::Semidiff_t Extent() { return static_cast<std::uint32_t>(Below(300'000)); }

    Name_t Name() {
        static const wchar_t* const cNames[] = {L"A", L"a", L"B", L"C", L"D", L"A1", L"A to B"};
        return Name_t(cNames[Below(std::size(cNames))]);
    }

    // A stored one, at times in another case.
    template <typename Table>
    auto KeyIn(const Table& table) {
        // Change() catches this like a refusal by the database. Without it, Below(0) would divide
        // by zero.
        if (table.empty()) {
            throw KeyNotFound_t(L"Any", __FILE__, __LINE__);
        }
        // A copy, so that changing the case below leaves the stored key alone: a stored "a" may be
        // asked for as "A".
        auto key = std::next(table.begin(), Below(table.size()))->first;
        if (OneIn(4)) {
            key.Name(Name_t(key.Name().UpperStr()));
        }
        return key;
    }

    Type_t UserType() { return OneIn(2) ? Type_t::User : Type_t::Photo; }

    Waypoint_t Waypoint() {
        Waypoint_t waypoint(Position());
        waypoint.Altitude(Below(1000) * 1.0);
        // Three in four waypoints keep the proximity they were constructed with; the others get 0
        // to 2999.
        if (OneIn(4)) {
            waypoint.Proximity(Below(3000) * 1.0);
        }
        return waypoint;
    }

    Route_t Route() {
        // From 0 to 4 names, in which a waypoint may come up repeatedly. While there are no
        // waypoints, any count but 0 ends in KeyIn's exception.
        std::vector<std::wstring> names(Below(5));
        std::ranges::generate(names, [&] { return KeyIn(mDb.Waypoints()).Name().Str(); });
        Route_t route = RouteThrough(mDb, names);
        // The same range of keys as in ChangeSmallTables, so the vehicle a route refers to may be
        // missing, or be erased later.
        route.VehicleKey(static_cast<std::int64_t>(Below(3)));
        return route;
    }

    Track_t Track() {
        std::vector<geo::Position_t> positions(Below(4));
        std::ranges::generate(positions, [&] { return Position(); });
        return TrackThrough(positions);
    }

    void AddWaypoint() {
        // The three types are equally likely: MapPoint has one third, and UserType() halves the
        // rest between User and Photo.
        const WaypointId_t key{Name(), OneIn(3) ? Type_t::MapPoint : UserType()};
        mDb.wpt_insert(key, Waypoint());
    }

    void ChangeWaypoint() {
        const WaypointId_t key = KeyIn(mDb.Waypoints());
        const WaypointType_t type = OneIn(4) ? Type_t::MapPoint : UserType();
        // The update combines a stored name with a newly drawn type, so its key need not exist.
        // Clearing all non-route waypoints comes up in 1 of 32 calls, as 1 in 8 of the last entry;
        // the cast gives both arms of the conditional the type void.
        OneOf({[&] {
                   mDb.wpt_update({key.Name(), type}, Waypoint(), true);
               },
               [&] {
                   mDb.wpt_change_key(key, {Name(), type});
               },
               [&] {
                   mDb.wpt_change_key_noAutoname(key, {Name(), type});
               },
               [&] { OneIn(8) ? mDb.ClearNonRouteWaypoints() : void(mDb.wpt_erase(key)); }});
    }

    void AddRoute() {
        RouteId_t key{Name(), OneIn(2)};
        mDb.rte_insert(key, Route());
    }

    void ChangeRoute() {
        RouteId_t key = KeyIn(mDb.Routes());
        // Takes the key as the table spells it, since `key` may have come back from KeyIn in
        // another case.
        const Route0_t active{mDb.rte_find(key)->first, OneIn(2)};
        RouteId_t newKey{Name(), OneIn(3)};
        // Erasing is listed twice, to counter the routes that AddRoute puts in. For the active
        // route, the choice between update and insert depends on whether there is one already.
        OneOf({[&] { mDb.rte_update(key, Route()); },
               [&] {
                   mDb.rte_update_noAutoname({key.Name(), OneIn(2)}, Route());
               },
               [&] { mDb.rte_change_key(key, newKey); },
               [&] { mDb.rte_change_key_noAutoname(key, newKey); }, [&] { mDb.rte_erase(key); },
               [&] { mDb.rte_erase(key); }, [&] { OptimizeRoute(key, mDb, OneIn(2)); },
               [&] { mDb.Route0() ? mDb.rt0_update(active) : mDb.rt0_insert(active); },
               [&] { OneIn(2) ? mDb.rt0_erase() : mDb.UpdateInvalidVehicleIdsInRoutes(1); }});
    }

    void ChangeTracks() {
        const TrackId_t key{Name(), OneIn(2) ? TrackType_t::User : TrackType_t::Other};
        // Insert and update use the drawn key whether or not it exists, while renaming and erasing
        // start from a stored track, so that they mostly find something to do.
        OneOf({[&] { mDb.trk_insert(key, Track()); }, [&] { mDb.trk_update(key, Track()); },
               [&] { mDb.trk_change_key(KeyIn(mDb.Tracks()), key); },
               [&] { mDb.trk_erase(KeyIn(mDb.Tracks())); }});
    }

    void ChangeSmallTables() {
        // With just three keys, inserts often meet a taken key, and updates and erasures a missing
        // one.
        const auto key = static_cast<std::uint32_t>(Below(3));
        const std::wstring text = Name().Str();
        GeocacheVisit_t visit;
        visit.comment = text;
        const auto boat = Boat_t(text).Clone();
        const Map_t map(key, text, 1, L"", L"");
        OneOf({[&] { mDb.visit_insert(key, visit); }, [&] { mDb.visit_update(key, visit); },
               [&] { mDb.visit_erase(key); }, [&] { mDb.vehicle_insert(key, boat); },
               [&] { mDb.vehicle_update(key, boat); }, [&] { mDb.vehicle_erase(key); },
               [&] { mDb.map_insert(map); }, [&] { mDb.map_erase(map); },
               [&] { mDb.vol_update(OneIn(2) ? Volume_t() : Volume_t(text)); }});
    }

    KmlGroundOverlays_t GroundOverlays() {
        KmlGroundOverlays_t groundOverlays;
        // Up to two overlays out of four possible ids. When the same number is drawn twice,
        // emplace keeps the first, so the result may hold one fewer than `count` began with.
        for (std::size_t count = Below(3); count > 0; --count) {
            const std::size_t number = Below(4);
            // The bounds follow from the number alone, for example 0.07 and 0.06 for number 3, and
            // lie across the 180° meridian. The same id thus has the same place in whichever
            // overlay holds it, though its draw order may differ.
            KmlGroundOverlay_t groundOverlay =
                GroundOverlay({0.02 * number + 0.01, 0.02 * number, -179.99, 179.98, {}});
            groundOverlay.DrawOrder(static_cast<std::int32_t>(Below(5)));
            groundOverlays.emplace(std::to_string(number), groundOverlay);
        }
        return groundOverlays;
    }

    void ChangeOverlays() {
        const KmlOverlayDataId_t kml(Name());
        const JnxOverlayDataId_t raster(Name());
        const std::wstring folder = L"/" + Name().Str() + L"/";
        const KmlGroundOverlays_t held = GroundOverlays();
        // Works on a copy of the stored record that differs in folder and draw order, and leaves
        // it to kovl_update to put that in the table.
        const auto moveKml = [&](const KmlOverlayDataId_t& key) {
            KmlOverlayData_t overlay(mDb.kovl_find(key)->second, folder);
            overlay.DrawOrder(static_cast<std::int32_t>(Below(5)));
            mDb.kovl_update(key, overlay, true);
        };
        OneOf({[&] { mDb.kovl_insert(kml, KmlOverlay(held, folder), held); },
               [&] { moveKml(KeyIn(mDb.KmlOverlays())); },
               [&] { mDb.kovl_change_key(KeyIn(mDb.KmlOverlays()), kml); },
               [&] { mDb.kovl_erase(kml); },
               [&] { mDb.jovl_insert(raster, RasterOverlay(folder, folder, Box())); },
               [&] { mDb.jovl_update(raster, RasterOverlay(folder, folder, Box()), true); },
               [&] { mDb.jovl_change_key(KeyIn(mDb.RasterOverlays()), raster); },
               [&] { mDb.jovl_erase(raster, true); }});
    }

    template <typename Table>
    auto SomeKeysIn(const Table& table) {
        // KeyIn is named only for its return type and isn't run, so an empty table gives an empty
        // set instead of an exception. The keys are copies and stay valid while the tables they
        // came from are changed.
        std::set<decltype(KeyIn(table))> keys;
        for (const auto& [key, record] : table) {
            if (OneIn(3)) {
                keys.insert(key);
            }
        }
        return keys;
    }

    void EraseMany() {
        mDb.bulk_erase(SomeKeysIn(mDb.Waypoints()), SomeKeysIn(mDb.Routes()),
                       SomeKeysIn(mDb.Tracks()), SomeKeysIn(mDb.KmlOverlays()),
                       SomeKeysIn(mDb.RasterOverlays()));
    }

    void DuplicateMany() {
        std::set<WaypointId_t> waypoints;
        std::set<RouteId_t> routes;
        std::set<TrackId_t> tracks;
        mDb.bulk_duplicate(SomeKeysIn(mDb.Waypoints()), SomeKeysIn(mDb.Routes()),
                           SomeKeysIn(mDb.Tracks()), waypoints, routes, tracks, OneIn(2));
    }

    // The other one is changed too, and gets its own back.
    void TakeFromAnother() {
        Database_t other(Name_t(), 8);
        // Seeded from this player's generator, so that the nested run can be repeated from the
        // same test seed.
        Player_t player(other, mRandom());
        for (int i = 0; i < 25; ++i) {
            player.Change();
        }
        const std::string before = BytesOf(other);
        // Set up after the 25 changes, so that the rollback takes back only what the merge does to
        // its source.
        jnl::UndoJournal_t journal(other);
        // Change() would swallow some exceptions as refusals. Here they count as failures, since a
        // merge has to cope with any content.
        EXPECT_NO_THROW(OneIn(4) ? CopyDbIntoDestination(other, mDb, false)
                                 : MergeDatabase(other, mDb, false));
        journal.rollback();
        EXPECT_EQ(BytesOf(other), before) << "in the source of a merge";
    }

    void ChangeMany() {
        // Keeps the database small, so that names go on colliding: above 12 waypoints something is
        // always erased, about a third of each table. From 13 waypoints some 4 go on average.
        if (mDb.Waypoints().size() > 12) {
            EraseMany();
        } else if (mDb.RecordJournal()) {  // not in the other one, or that would never end
            OneOf({[&] { EraseMany(); }, [&] { DuplicateMany(); }, [&] { TakeFromAnother(); }});
        }
    }

    Database_t& mDb;
    std::mt19937 mRandom;
};

template <typename Table, typename BoxOf>
void ExpectIndexAgrees(const Table& table, const geo::Box_t& box, BoxOf boxOf) {
    // Compares addresses of entries, not keys, so the index has to lead to the very entries that
    // the table holds. An entry that the index finds twice counts once.
    std::set<const void*> indexed;
    for (const auto& entry : table.find(box)) {
        indexed.insert(&*entry);
    }
    std::set<const void*> walked;
    for (const auto& entry : table) {
        // std::invoke lets boxOf be a plain function such as AreaOf or a pointer to a member
        // function such as &Route_t::BoundingBox.
        if (std::invoke(boxOf, entry.second).Overlaps(box)) {
            walked.insert(&entry);
        }
    }
    EXPECT_EQ(indexed, walked);
}

// The area includes the proximity, so a waypoint has to be found by a box that touches this area
// even when its position lies outside.
geo::Box_t AreaOf(const Waypoint_t& waypoint) {
    const geo::BoundingBox_t box = WaypointProximityBoundingBoxFunctor_t()(waypoint);
    return {{box.north, box.east}, {box.south, box.west}};
}

// Works out anew from the vias which routes pass each waypoint, and compares that with what
// rte_find answers. A waypoint without routes gets an empty set from passing[key], so the answer
// for it must be empty too.
void ExpectRoutesAgreeWithWaypoints(const Database_t& database) {
    std::map<WaypointId_t, std::set<RouteId_t>> passing;
    for (const auto& [key, route] : database.Routes()) {
        for (const RouteWaypoint_t& via : route.Vias()) {
            const wpt_iterator waypoint = database.wpt_find(via.key);  // or it was erased
            EXPECT_TRUE(waypoint == database.wpt_end() ||
                        (waypoint->first.Name().Equals(via.key.Name()) &&
                         waypoint->first.Type() == via.key.Type()));
            passing[via.key].insert(key);
        }
    }
    for (const auto& [key, waypoint] : database.Waypoints()) {
        EXPECT_EQ(NamesIn(database.rte_find(key)), NamesIn(passing[key]));
    }
    EXPECT_TRUE(!database.Route0() || database.Routes().contains(database.Route0()->key));
}

void ExpectOverlaysAgreeWithOwners(const Database_t& database) {
    std::map<KmlGroundOverlayId_t, std::set<KmlOverlayDataId_t>> owners;
    std::map<std::wstring, std::set<KmlOverlayDataId_t>> inFolder;
    for (const auto& [key, overlay] : database.KmlOverlays()) {
        inFolder[overlay.FolderPath()].insert(key);
        for (const KmlGroundOverlayId_t& id : overlay.GroundOverlayIds()) {
            owners[id].insert(key);
        }
    }
    // Finds ground overlays left behind without an owner, which the loop below can't see. If one
    // overlay holds "1" and "2" and another holds "1", there must be 2 stored, not 3.
    EXPECT_EQ(database.GroundOverlays().size(), owners.size());
    for (const auto& [id, keys] : owners) {
        EXPECT_EQ(NamesIn(database.kovl_find(id)), NamesIn(keys));
    }
    for (const auto& [folder, keys] : inFolder) {
        EXPECT_EQ(NamesIn(database.kovl_find(folder)), NamesIn(keys));
    }
}

class RandomRun : public DatabaseFixture_t, public ::testing::WithParamInterface<unsigned int> {
protected:
    void ExpectConsistent() {
        // The box is drawn from the player's generator, so each check also moves the run along.
        const geo::Box_t box = mPlayer.Box();
        ExpectIndexAgrees(mDb.Waypoints(), box, AreaOf);
        ExpectIndexAgrees(mDb.Routes(), box, &Route_t::BoundingBox);
        ExpectIndexAgrees(mDb.Tracks(), box, &Track_t::BoundingBox);
        ExpectIndexAgrees(mDb.Stacks(), box, &WaypointStack_t::Box);
        ExpectIndexAgrees(mDb.KmlOverlays(), box, &KmlOverlayData_t::BoundingBox);
        ExpectIndexAgrees(mDb.RasterOverlays(), box, &JnxOverlayData_t::BoundingBox);
        ExpectRoutesAgreeWithWaypoints(mDb);
        ExpectOverlaysAgreeWithOwners(mDb);
    }

    void MakeTransaction() {
        const std::string before = BytesOf(mDb);
        for (std::size_t count = 1 + mPlayer.Below(3); count > 0; --count) {
            mPlayer.Change();
            ExpectConsistent();
        }
        // mPast must get one entry for each transaction that can be undone. With none open, the
        // changes were refused or had no effect, and the bytes must be the same as before.
        if (mUndo.HasOpenTransaction()) {
            mPast.push_back(before);
        } else {
            EXPECT_EQ(BytesOf(mDb), before) << "a change was not journalled";
        }
        Complete();
    }

    // Some steps back, and some of them forward again.
    void TravelInTime() {
        std::vector<std::string> future;
        for (std::size_t steps = mPlayer.Below(mUndo.TransactionCount() + 1); steps > 0; --steps) {
            const std::string present = BytesOf(mDb);
            Undo();
            ExpectConsistent();
            ASSERT_EQ(BytesOf(mDb), mPast.back()) << "after Undo";
            mPast.pop_back();
            // Keeps `future` as long as the redo journal, so that each Redo below has its expected
            // content. This relies on mRedo being empty at the start, hence the clear() at the
            // end.
            if (mRedo.TransactionCount() > future.size()) {  // else nothing had been changed
                future.push_back(present);
            }
        }
        for (; !future.empty() && !mPlayer.OneIn(8); future.pop_back()) {
            // Redo makes the step undoable again, so mPast needs its entry back.
            mPast.push_back(BytesOf(mDb));
            Redo();
            ExpectConsistent();
            ASSERT_EQ(BytesOf(mDb), future.back()) << "after Redo";
        }
        mRedo.clear();
    }

    // Keeps a reference to mDb, which belongs to a base class and so is constructed earlier.
    Player_t mPlayer{mDb, GetParam()};
    std::vector<std::string> mPast;  // the content before each transaction
};

}  // namespace

TEST_P(RandomRun, TablesAgreeAndUndoAndRedoRestoreTheBytes) {
    // Stops at the first failing round, since mPast and the journals may no longer match after it.
    // This also ends the run when an ASSERT has left TravelInTime early.
    for (int round = 0; round < 1000 && !HasFailure(); ++round) {
        SCOPED_TRACE(round);
        MakeTransaction();
        if (mPlayer.OneIn(3)) {
            TravelInTime();
        }
        if (mPlayer.OneIn(40)) {
            mPlayer.ChangeForGood();
            Complete();
            // The recorded steps don't fit the content any more. mPast keeps its old entries, but
            // TravelInTime reads it from the back and takes no more steps than mUndo counts.
            mUndo.clear();
            ExpectConsistent();
        }
    }
}

// The end of the range is excluded, so the seeds are 1, 2 and 3.
INSTANTIATE_TEST_SUITE_P(Seeds, RandomRun, ::testing::Range(1u, 4u));
