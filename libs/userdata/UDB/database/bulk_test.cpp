/*
 * Tests erasing and duplicating in bulk on a small database with one record of most kinds. The
 * tests compare names joined into strings, so one line shows which records are there. Complete
 * ends a transaction, and the Undo after it takes back just what came since the Complete before.
 */
#include "UDB/data_folders.h"
#include "UDB/database/testing.h"
#include "UDB/overlays/testing.h"
#include "WIN/files/file_operations.h"

using namespace udb;
using namespace udb::testing;

namespace {

class Bulk : public DatabaseFixture_t {
protected:
    Bulk() {
        // "A" is the user's own and outlives its route, while the map point "Bend" goes with it.
        // The waypoints must be there before the route, and the route before it is made active.
        AddWaypoint(L"A", At(1, 1));
        AddWaypoint(L"Bend", At(2, 2), Type_t::MapPoint);
        AddRoute(L"Trip", {L"A", L"Bend"});
        mDb.rt0_insert({Rte(L"Trip")});
        mDb.trk_insert(Trk(L"Walk"), TrackThrough({At(1, 1), At(2, 2)}));
        const KmlGroundOverlays_t parts{{KmlGroundOverlayId_t("g"), GroundOverlay()}};
        mDb.kovl_insert(Kml(L"Plan"), KmlOverlay(parts), parts);
        mDb.jovl_insert(Raster(L"Air"), {});
        Complete();
    }

    // At the start "A,Bend Trip=A,Bend Walk Plan Air active".
    std::string All() const {
        return NamesIn(mDb.Waypoints()) + " " + NamesIn(mDb.Routes()) + "=" + ViasOf(L"Trip") +
               " " + NamesIn(mDb.Tracks()) + " " + NamesIn(mDb.KmlOverlays()) + " " +
               NamesIn(mDb.RasterOverlays()) + (mDb.Route0() ? " active" : "");
    }

    bool EraseAll() {
        // In lower case, since keys are found whatever their case. "Bend" is left out on purpose:
        // it has to go as a leftover of the route.
        return mDb.bulk_erase({Wpt(L"a")}, {Rte(L"trip")}, {Trk(L"walk")}, {Kml(L"plan")},
                              {Raster(L"air")});
    }

    // The names of the copies.
    std::string Duplicate(const std::set<WaypointId_t>& waypoints,
                          const std::set<RouteId_t>& routes, bool copiesAllWaypoints = false) {
        // The stale key must not be among the results, which shows that the sets are emptied
        // first.
        std::set<WaypointId_t> newWaypoints{Wpt(L"stale")};
        std::set<RouteId_t> newRoutes;
        std::set<TrackId_t> newTracks;
        // The track "none" does not exist and must be skipped without harm.
        mDb.bulk_duplicate(waypoints, routes, {Trk(L"walk"), Trk(L"none")}, newWaypoints, newRoutes,
                           newTracks, copiesAllWaypoints);
        return NamesIn(newWaypoints) + " " + NamesIn(newRoutes) + " " + NamesIn(newTracks);
    }
};

// Keeps what the notification carries, where the fixture's own observer gives only its name.
struct Listener_t : StdObserver_t {
    void bulk_erase(const std::set<WaypointId_t>& waypoints, const std::set<RouteId_t>& routes,
                    const std::set<TrackId_t>& tracks, const std::set<KmlOverlayDataId_t>& kml,
                    const std::set<JnxOverlayDataId_t>& raster,
                    const std::set<KmlGroundOverlayId_t>& parts) override {
        told = NamesIn(waypoints) + " " + NamesIn(routes) + " " + NamesIn(tracks) + " " +
               NamesIn(kml) + " " + NamesIn(raster) + " " + std::to_string(parts.size());
    }

    std::string told;
};

}  // namespace

TEST_F(Bulk, ErasingIsOneNotificationAndOneUndo) {
    EXPECT_FALSE(mDb.bulk_erase({Wpt(L"none")}, {}, {}, {}, {}));
    EXPECT_TRUE(mObserver.Take().empty());

    const std::string before = All();
    Listener_t listener;
    mDb.Broadcaster().Attach(&listener);
    EXPECT_TRUE(EraseAll());
    mDb.Broadcaster().Detach(&listener);
    // Clearing the active route is told on its own, as it happens while its route is erased.
    EXPECT_EQ(Heard(), "rt0_clear bulk_erase");
    // The names are in the spelling of the request, except for "Bend", which came from the route.
    EXPECT_EQ(listener.told, "a,Bend trip walk plan air 1");
    EXPECT_TRUE(mDb.empty());
    Complete();
    Undo();
    EXPECT_EQ(All(), before);
    EXPECT_EQ(mDb.GroundOverlays().size(), 1u);
    Redo();
    EXPECT_TRUE(mDb.empty());
}

TEST_F(Bulk, ErasingCanBeUndoneAfterAnObserverHasThrown) {
    const std::string before = All();
    // The first throws in the middle of erasing the route, the second when all records have gone.
    for (const char* refused : {"rt0_clear", "bulk_erase"}) {
        mObserver.mRefused = refused;
        EXPECT_THROW(EraseAll(), std::runtime_error);
        Complete();
        Undo();
        EXPECT_EQ(All(), before) << refused;
    }
}

TEST_F(Bulk, RoutesThatStayGetCopiesOfErasedWaypoints) {
    AddWaypoint(L"Campsit1");
    AddWaypoint(L"Campsite");
    AddRoute(L"Tour", {L"Campsite"});
    Complete();
    const std::string before = All();
    // "A" gives "A1". In "Campsite" the number takes the place of the last letter, and as
    // "Campsit1" is still there, the copy becomes "Campsit2".
    mDb.bulk_erase({Wpt(L"A"), Wpt(L"Campsit1"), Wpt(L"Campsite")}, {}, {}, {}, {});
    // Not under the name of one that is told to be gone.
    EXPECT_EQ(ViasOf(L"Trip") + " " + ViasOf(L"Tour"), "A1,Bend Campsit2");
    Complete();
    Undo();
    EXPECT_EQ(All(), before);
    EXPECT_EQ(ViasOf(L"Tour"), "Campsite");
}

TEST_F(Bulk, AFeatureThatARouteLosesStopsNoErasure) {
    mDb.fast_clear();
    AddWaypoint(L"Bend", {}, Type_t::MapPoint);
    for (const wchar_t* name : {L"Alone", L"Camp", L"Lake"}) {
        AddWaypoint(name);
    }
    AddRoute(L"Trip", {L"Bend", L"Camp", L"Lake"});
    // "Camp1" names nothing yet, but the copy of "Camp" gets that name and must survive. "Bend" is
    // a map point and gets no copy.
    mDb.bulk_erase({Wpt(L"Bend"), Wpt(L"Camp"), Wpt(L"Camp1")}, {}, {}, {}, {});
    EXPECT_EQ(NamesIn(mDb.Waypoints()), "Alone,Camp1,Lake");

    mDb.bulk_erase({Wpt(L"Alone"), Wpt(L"Lake")}, {}, {}, {}, {});
    // "Bend" is still a via point of the route, though its waypoint has gone.
    EXPECT_EQ(NamesIn(mDb.Waypoints()) + " " + ViasOf(L"Trip"), "Camp1,Lake1 Bend,Camp1,Lake1");
}

TEST_F(Bulk, OfReadOnlyRecordsOnlyRoutesStay) {
    AddWaypoint(L"Loose");
    mDb.SetReadOnly();
    mDb.bulk_erase({Wpt(L"Loose")}, {Rte(L"Trip")}, {Trk(L"Walk")}, {}, {});
    // "Loose" and the track have gone. As the route stays, "Bend" is no leftover. The two spaces
    // stand around the empty list of tracks.
    EXPECT_EQ(All(), "A,Bend Trip=A,Bend  Plan Air active");
}

TEST_F(Bulk, DuplicatesAreNumbered) {
    AddWaypoint(L"Cache", {}, Type_t::Geocache);
    // The geocache gets no copy. "A1" was asked for, and "Bend1" comes from the route.
    EXPECT_EQ(Duplicate({Wpt(L"a"), Wpt(L"Cache")}, {Rte(L"trip")}), "A1,Bend1 Trip 1 Walk 001");
    EXPECT_EQ(ViasOf(L"Trip 1"), "A,Bend1");

    AddRoute({}, {L"A", L"Bend"});
    // "A1" and "Bend1" are taken by now, so both copies get a 2, and the route without a name of
    // its own is called after them.
    EXPECT_EQ(Duplicate({}, {Rte(L"A to Bend")}, true), "A2,Bend2 A2 to Bend2 Walk 002");
}

TEST_F(Bulk, APhotoWaypointGetsAPhotoOfItsOwn) {
    Put(L"shot.jpg", "picture");
    Waypoint_t photo;
    photo.PhotoPath(mFolder + L"shot.jpg");
    mDb.wpt_insert(Wpt(L"../Pic", Type_t::Photo), photo);
    photo.PhotoPath(mFolder + L"missing.jpg");
    mDb.wpt_insert(Wpt(L"Lost", Type_t::Photo), photo);

    Duplicate({Wpt(L"../Pic"), Wpt(L"Lost")}, {});
    EXPECT_EQ(WaypointOf(L"../Pic1").PhotoPath(),
              GeoTaggedPhotosFilePath() + L"5456fc54/..%2FPic1.jpg");
    // The seven bytes of "picture".
    EXPECT_EQ(win::FileSize(WaypointOf(L"../Pic1").PhotoPath()), 7u);
    // There was no file to copy, so the path is still that of the original.
    EXPECT_EQ(WaypointOf(L"Lost1").PhotoPath(), mFolder + L"missing.jpg");

    // Frees the key "../Pic1" but not the file of that name, so the next copy gets the old key and
    // a new file name.
    mDb.wpt_change_key(Wpt(L"../Pic1", Type_t::Photo), Wpt(L"First", Type_t::Photo));
    Duplicate({Wpt(L"../Pic")}, {});
    EXPECT_EQ(WaypointOf(L"../Pic1").PhotoPath(),
              GeoTaggedPhotosFilePath() + L"5456fc54/..%2FPic2.jpg");
}
