// A damaged file is refused, or gives a database that can be worked with like any other.
#include <ctime>

#include "DOC/exception.h"
#include "UDB/database/database_file.h"
#include "UDB/database/merge.h"
#include "UDB/database/route_profiles.h"
#include "UDB/database/route_queries.h"
#include "UDB/database/testing.h"
#include "UDB/extensions/route_trail.h"
#include "UDB/overlays/testing.h"
#include "UDB/routes/profiles.h"
#include "UDB/testing.h"
#include "UDB/vehicles/boat.h"
#include "support/damaged_input.h"

using namespace udb;
using namespace udb::testing;

namespace {

// Gives copies of the keys, because bulk_erase empties the very tables they come from.
template <typename Table>
auto KeysOf(const Table& table) {
    std::set<std::remove_const_t<typename Table::value_type::first_type>> keys;
    for (const auto& [key, record] : table) {
        keys.insert(key);
    }
    return keys;
}

// The results don't matter. Each call has to come back whatever the records hold, and the places
// lie around those of the fixture, so that its damaged records are looked at too.
void SearchEverywhere(const Database_t& database) {
    const Filter_t all;
    const geo::Circle_t circle = Circle(At(47, 8), 200'000);
    database.Extents();
    database.wpt_findprox(Around(47, 8, 40), all);
    database.wpt_search_for(L"oak", circle, {});
    database.rte_find(Around(47, 8, 40), all);
    database.rte_find(circle, all);
    database.trk_find(circle, all);
    database.trk_search_for(L"", {});
    database.jovl_search_for(L"", {});
    database.kovl_search_for(L"", {});
    CalculateRouteStats(database.rte_begin(), database.rte_end(), database);
}

class DamagedFile : public DatabaseFixture_t {
protected:
    // With every kind of record.
    DamagedFile() {
        // The records lean on one another: routes on waypoints, the active route on "R", the visit
        // on "A". Damage can thus break a link as well as a record.
        Waypoint_t cache(At(47, 8));
        GeocacheData_t listing;
        listing.name = L"Old Oak";
        listing.AddLog({});
        cache.GeocacheData(listing);
        cache.Proximity(50.0);
        mDb.wpt_insert(Wpt(L"A", Type_t::Geocache), cache);
        AddWaypoint(L"B", At(47.1, 8), Type_t::Photo);
        AddWaypoint(L"C", At(47, 8.1), Type_t::MapPoint);
        AddRoute(L"", {L"A", L"C", L"B"});
        AddRoute(L"R", {L"C", L"B"});
        mDb.rt0_insert({Rte(L"R")});
        mDb.trk_insert(Trk(L"T"), TrackThrough({At(47, 8), At(47.1, 8.1), At(47.2, 8)}));
        const KmlGroundOverlays_t pictures{{KmlGroundOverlayId_t("g"), GroundOverlay()}};
        mDb.kovl_insert(KmlOverlayDataId_t(Name_t(L"K")), KmlOverlay(pictures, mFolder), pictures);
        mDb.jovl_insert(JnxOverlayDataId_t(Name_t(L"J")), RasterOverlay(mFolder + L"j"));
        mDb.visit_insert(
            1, {L"A", GeocacheVisit_t::VisitType_t::Found, {}, L"", {}, {}, {}, false, {}});
        mDb.vehicle_insert(1, Boat_t(L"Skiff").Clone());
        mDb.map_insert({1, L"North", 7, L"", L""});
        mDb.Extensions().AddOrReplaceExtension(std::make_shared<RouteTrail_t>(L"Way", 1, 2), 0);
    }

    // Null when it is refused.
    std::unique_ptr<Database_t> Open(const std::string& bytes) const {
        Put(L"data", bytes);
        try {
            // Just these three exceptions count as a refusal. Any other leaves this method and
            // fails the test.
            return OpenDatabase(mFolder + L"data");
        } catch (const BadStream_t&) {
        } catch (const doc::InvalidRecordTypeException_t&) {
        } catch (const doc::InvalidVersionException_t&) {
        }
        return nullptr;
    }

    // Takes an opened database through searching, saving, merging, erasing and undoing. Most steps
    // expect no particular result, only that they come to an end without an exception.
    void WorkWith(Database_t& database) const {
        SearchEverywhere(database);
        database.WptStackDist(1'000'000);
        SaveDatabase(database, mFolder + L"out/data");
        // What was accepted once must be accepted again after saving, with no route lost.
        EXPECT_EQ(OpenDatabase(mFolder + L"out/data")->Routes().size(), database.Routes().size());

        // A copy, so that each damaged database is merged into the same sound one.
        Database_t sound(mDb);
        MergeDatabase(database, sound, true);

        jnl::Journal_t journal;
        database.record_to(&journal);
        // The photos go first, while routes may still lead through them. The second call reads the
        // keys afresh, and so takes whatever copies the first one left.
        database.bulk_erase(database.WaypointsOfType(Type_t::Photo), {}, {}, {}, {});
        database.bulk_erase(KeysOf(database.Waypoints()), KeysOf(database.Routes()),
                            KeysOf(database.Tracks()), KeysOf(database.KmlOverlays()),
                            KeysOf(database.RasterOverlays()));
        // Recording must stop before playback, or the undoing would write into the journal it is
        // reading. It also leaves the database no pointer to a local journal.
        database.record_to(nullptr);
        database.playback_from(journal);
    }
};

}  // namespace

TEST_F(DamagedFile, IsRefusedOrSafeToUse) {
    Put(L"out/data");
    SaveDatabase(mDb, mFolder + L"data");
    int opened = 0;
    // The bytes are read once at the start, as Open overwrites the file with each damaged version.
    ForEachDamaged(Content(L"data"),
                   [&](const std::string& bytes) {
                       if (const auto database = Open(bytes)) {
                           ++opened;
                           WorkWith(*database);
                       }
                   },
                   {.cuts = 50, .mutations = 200, .places = {}});
    // Without this the test would also pass if every file were refused and none worked with.
    EXPECT_GT(opened, 20);
}

// Nobody can make one, but a file may have it.
TEST_F(DamagedFile, ARouteWithoutViaPointsStandsInNobodysWay) {
    Route_t route;
    // No vehicle 1 is in the file, so the key leads nowhere.
    route.VehicleKey(1);
    const RouteId_t key(Name_t(L"Home to Lake"), true);
    const auto database = Open(FileWith('R', key, route));
    ASSERT_NE(database, nullptr);
    EXPECT_TRUE(UpdateLegacyRoutes(*database, gcDrivingProfile));
    EXPECT_EQ(database->rte_begin()->second.ProfileId(), gcDrivingProfile);
    database->UpdateInvalidVehicleIdsInRoutes(1);
    // Setting the profile and the vehicle must not rename the route after via points that it does
    // not have.
    EXPECT_EQ(NamesIn(database->Routes()), "Home to Lake");
    database->rte_change_key_noAutoname(key, Rte(L"Old way"));
    EXPECT_EQ(NamesIn(database->Routes()), "Old way");
    // The key of the missing vehicle has been taken out.
    EXPECT_FALSE(database->rte_begin()->second.VehicleKey().IsKnown());
    // Gives the copy and the merge something to carry over, so that an empty result can't pass for
    // a correct one.
    database->wpt_insert(Wpt(L"Camp"), {});
    Database_t copied, merged;
    CopyDbIntoDestination(*database, copied, true);
    MergeDatabase(*database, merged, true);
    for (const Database_t& destination : {copied, merged}) {
        EXPECT_EQ(NamesIn(destination.Waypoints()), "Camp");
        // Both ways leave the route without via points behind.
        EXPECT_TRUE(destination.Routes().empty());
    }
}

// Each waypoint needs a free number for its name. Trying them from 1 for each would take about 200
// million attempts for 20,000 waypoints.
TEST_F(DamagedFile, ManyWaypointsOfOneNameLoadInSeconds) {
    const std::string payload = Written(Wpt(L"Camp")) + Written(Waypoint_t());
    std::string bytes = HeaderBytes();
    for (int i = 0; i < 20'000; ++i) {
        // A record is the length of its payload, a letter for its type and the payload. The length
        // does not count the letter.
        bytes += Written(static_cast<int>(payload.size())) + "W" + payload;
    }
    const std::clock_t start = std::clock();
    const auto database = Open(bytes + Bytes("0a000000 58 'EndOfFile'"));
    EXPECT_LT((std::clock() - start) / CLOCKS_PER_SEC, 20);  // also under the sanitizers
    ASSERT_NE(database, nullptr);
    EXPECT_EQ(database->Waypoints().size(), 20'000u);
    // The first keeps the name "Camp" and the second becomes "Camp1", so the last is "Camp19999".
    EXPECT_TRUE(database->Waypoints().contains(Wpt(L"Camp19999")));
}
