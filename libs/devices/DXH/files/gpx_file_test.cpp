/*
 * Writes a small database to a GPX file and reads it back, to see which kinds of records get
 * through. The fixture fills mDb, Write and ReadInto share the file at mPath, and Content turns a
 * database into one string of names for comparison. The last test uses no file: it checks which
 * kinds are derived from the records of a database.
 */
#include "DXH/files/gpx_file.h"

#include "DXH/transfer/xfer_types.h"
#include "LBF/database.h"
#include "THR/cancel.h"
#include "THR/progress.h"
#include "UDB/database/testing.h"

using namespace udb::testing;

namespace {

// The second flag stands for waypoints, the fourth for routes and the fifth for tracks.
const dxh::XferTypes_t cWaypoints{false, true, false, false, false};
const dxh::XferTypes_t cRoutes{false, false, false, true, false};
const dxh::XferTypes_t cTracks{false, false, false, false, true};

class DeviceGpxFile : public DatabaseFixture_t {
protected:
    DeviceGpxFile() {
        // "Alone" belongs to no route, which tells chosen waypoints from those that a route brings
        // along.
        AddWaypoint(L"Alone", At(1, 1));
        AddWaypoint(L"Start", At(2, 2));
        AddWaypoint(L"End", At(3, 3));
        AddRoute(L"Trip", {L"Start", L"End"});
        mDb.trk_insert(Trk(L"Walk"), TrackThrough({At(4, 4), At(5, 5)}));
    }

    // Its waypoints, routes and tracks.
    static std::string Content(const udb::Database_t& database) {
        // A kind without records leaves its place empty: a lone track gives "//Walk".
        return NamesIn(database.Waypoints()) + "/" + NamesIn(database.Routes()) + "/" +
               NamesIn(database.Tracks());
    }

    void Write(const dxh::XferTypes_t& types) const {
        dxh::WriteGpxFile(mDb, types, gpxex::WriteExtensionMode_t::Both, mPath);
    }
    void ReadInto(udb::Database_t& database, const dxh::XferTypes_t& types) {
        dxh::ReadGpxFile(mProgress, mPath, types, database, thr::CancelRequestedFunctor_t());
    }

    const std::wstring mPath = mFolder + L"a.gpx";
    thr::Progress_t mProgress;
};

}  // namespace

TEST_F(DeviceGpxFile, HoldsTheChosenKindsAndTheWaypointsOfRoutes) {
    const std::string everything = Content(mDb);
    const struct {
        dxh::XferTypes_t types;
        const char* content;
    } cases[] = {
        {dxh::XferTypes_t(true), "Alone,End,Start/Trip/Walk"},
        {cWaypoints, "Alone,End,Start//"},
        {cRoutes, "End,Start/Trip/"},
        {cTracks, "//Walk"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.content);
        Write(c.types);
        // A fresh database that takes every kind shows what is in the file, with nothing hidden by
        // the filter of reading.
        udb::Database_t read;
        ReadInto(read, dxh::XferTypes_t(true));
        EXPECT_EQ(Content(read), c.content);
        // Writing must have filtered a copy, not mDb.
        EXPECT_EQ(Content(mDb), everything);
    }
}

TEST_F(DeviceGpxFile, ReadingDropsTheOtherKindsFromTheWholeDatabase) {
    Write(cTracks);
    // Now "Walk" can come only from the file, while the waypoints and the route are still in mDb
    // and have to go.
    mDb.trk_clear();
    mProgress.Total(9);
    ReadInto(mDb, cTracks);
    EXPECT_EQ(Content(mDb), "//Walk");
    EXPECT_FALSE(mDb.ChangedTables().any()) << "the transaction is complete";
    EXPECT_EQ(mProgress.Completed(), 2);
}

TEST_F(DeviceGpxFile, OfALibraryTellsTheTravelDays) {
    lbf::Database_t library;
    Write(dxh::XferTypes_t(true));
    // The library needs the route "Trip" before a travel day can refer to it.
    dxh::ReadGpxFile(mProgress, mPath, dxh::XferTypes_t(true), library,
                     thr::CancelRequestedFunctor_t());
    library.TravelDays()[1] = {L"Alps", 3, {}, {Rte(L"Trip")}};
    // This replaces the file just read, which came from mDb and had no travel days.
    dxh::WriteGpxFile(library, gpxex::WriteExtensionMode_t::Both, mPath,
                      thr::CancelRequestedFunctor_t());
    EXPECT_THAT(TestFolder_t::Content(L"a.gpx"),
                testing::HasSubstr("<tmd:TripName>Alps</tmd:TripName>"));
}

TEST_F(DeviceGpxFile, KindsOfADatabaseAreThoseItHas) {
    EXPECT_EQ(dxh::XferTypes_t(mDb), dxh::XferTypes_t(false, true, false, true, true));

    udb::Database_t other;
    // A map point counts as no kind, though it is stored as a waypoint.
    other.wpt_insert(Wpt(L"Junction", udb::WaypointType_t::MapPoint), {});
    EXPECT_TRUE(dxh::XferTypes_t(other).None());
    udb::Waypoint_t warned;
    // A proximity distance adds the third flag to that of waypoints.
    warned.Proximity(100.F);
    other.wpt_insert(Wpt(L"Rock"), warned);
    EXPECT_EQ(dxh::XferTypes_t(other), dxh::XferTypes_t(false, true, true, false, false));
}
