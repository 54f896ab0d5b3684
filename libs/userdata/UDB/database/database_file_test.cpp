/*
 * Tests reading and saving, both through files on disk and through records put together byte by
 * byte in memory. The fixture writes records in the form that mForm gives, so that a test can play
 * an older version by changing its number. Whole files go through SaveDatabase() and
 * OpenDatabase(); ReadRecords() and RecordsOf() call the database's own read and write, without
 * the version checks and the end of the transaction that ReadDatabase() adds.
 */
#include "UDB/database/database_file.h"

#include <gmock/gmock.h>

#include <fstream>

#include "BIN/record.h"
#include "DOC/exception.h"
#include "UDB/database/testing.h"
#include "UDB/overlays/testing.h"
#include "UDB/testing.h"
#include "UDB/vehicles/boat.h"
#include "base/files/file_error.h"
#include "base/files/file_operations.h"

using namespace udb;
using namespace udb::testing;

namespace {

// The length is little-endian, so 0a000000 is 10: nine letters and the zero that ends the text.
const std::string cEnd = Bytes("0a000000 58 'EndOfFile'");

// The length counts the content but not the type, so a record takes five bytes more than its
// content.
std::string Framed(char type, const std::string& content) {
    return Written(static_cast<std::uint32_t>(content.size())) + type + content;
}

class DatabaseFile : public DatabaseFixture_t {
protected:
    template <typename... Parts>
    std::string Record(char type, const Parts&... parts) const {
        // Joins the parts from left to right, so a key has to be passed before its value.
        return Framed(type, (Written(parts, mForm) + ...));
    }
    std::string WaypointAt(const std::wstring& name, double latitude) const {
        return Record('W', Wpt(name), Waypoint_t(At(latitude, 0)));
    }

    static Route_t RouteOf(const std::vector<std::wstring>& names) {
        Route_t route;
        for (const std::wstring& name : names) {
            route.push_back({Wpt(name), {}}, {}, false);
        }
        return route;
    }

    void ReadRecords(const std::string& records) {
        const std::string bytes = HeaderBytes(mForm) + records;
        bin::stringstream stream({bytes.begin(), bytes.end()});
        doc::Input_t in(stream, false);
        mDb.read(in);
    }

    // Gives the records without a header, which is why TypesOf() can read the result from its
    // first byte.
    std::string RecordsOf(const Database_t& database) const {
        bin::stringstream stream;
        doc::Output_t out(stream, mForm.Header(), {});
        database.write(out);
        return stream.str();
    }

    // Gives one letter for each record that can be read, and stops at the first that can't, such
    // as one cut short.
    static std::string TypesOf(const std::string& records) {
        bin::stringstream stream({records.begin(), records.end()});
        std::string types;
        for (bin::record_t record('\0'); !(stream >> record).fail();) {
            types += record.type;
        }
        return types;
    }

    // The order matters: the route needs its waypoint, and the active route needs the route.
    void AddOneOfEachKind() {
        AddWaypoint(L"Camp", At(47, 8));
        // Reading gives a route a profile.
        mDb.rte_insert_noAutoname(Rte(L"Trip"), Read<Route_t>(Written(RouteOf({L"Camp"}))));
        mDb.rt0_insert({Rte(L"Trip"), true});
        mDb.trk_insert(Trk(L"Walk"), TrackThrough({At(1, 1), At(2, 2)}));
        mDb.jovl_insert(Raster(L"Air"), RasterOverlay(L"/a.jnx"));
        mDb.kovl_insert(Kml(L"Plan"), KmlOverlay(mParts, L"/plan/"), mParts);
        mDb.visit_insert(7, {});
        mDb.vehicle_insert(8, Database_t::VehiclePtr_t(new Boat_t));
        mDb.map_insert({1, L"Alps", 2, L"Topo", {}});
    }

    // A new one stands for the current version, as in the calls of HeaderBytes() without an
    // argument.
    Form_t mForm;
    const KmlGroundOverlays_t mParts{{KmlGroundOverlayId_t("g"), GroundOverlay()}};
    const std::wstring mPath = mFolder + L"data";
};

}  // namespace

TEST_F(DatabaseFile, ANewDatabaseHasAVolumeAndAnEnd) {
    SaveDatabase(mDb, mPath);
    EXPECT_EQ(Content(L"data"),
              HeaderBytes() + Bytes("02000000 56 0001  08000000 45 0000000000000000") + cEnd);
    EXPECT_TRUE(OpenDatabase(mPath)->empty());
    // The version before has no E record.
    mForm.version = 187;
    EXPECT_EQ(TypesOf(RecordsOf(mDb)), "VX");
}

TEST_F(DatabaseFile, EveryKindComesBackWithItsIndexes) {
    AddOneOfEachKind();
    SaveDatabase(mDb, mPath);
    // Parts (k) come before the overlay (K) that names them, and the route (R) before the record
    // that makes it active (0), because reading refuses them without what they refer to.
    EXPECT_EQ(TypesOf(Content(L"data").substr(HeaderBytes().size())), "WRTJkKCB0LVEX");
    EXPECT_EQ(Names(L"TrackSegments").size(), 1u);

    const auto opened = OpenDatabase(mPath);
    // Comparing the written bytes covers all fields at once, without a comparison for each kind.
    EXPECT_EQ(RecordsOf(*opened), RecordsOf(mDb));
    EXPECT_TRUE(opened->ChangedTables().none());
    // These searches go by something other than the record's own key, so they find nothing if
    // reading doesn't build the indexes again.
    EXPECT_EQ(NamesIn(opened->rte_find(Wpt(L"Camp"))), "Trip");
    // One slash more than the overlay was inserted with, and it must still be found.
    EXPECT_EQ(NamesIn(opened->kovl_find(L"/plan//")), "Plan");
    EXPECT_EQ(NamesIn(opened->kovl_find(KmlGroundOverlayId_t("g"))), "Plan");
    EXPECT_EQ(NamesIn(opened->jovl_find(Around(46.5, 7.5))), "Air");
}

TEST_F(DatabaseFile, OnlyAWholeFileOfAKnownVersionOpens) {
    AddOneOfEachKind();
    SaveDatabase(mDb, mPath);
    const std::string sound = Content(L"data");
    // Tries each length from 0 to one byte less than the whole, so a cut exactly between two
    // records must be noticed too.
    for (std::size_t length = 0; length < sound.size(); ++length) {
        std::ofstream(Narrow(mPath)).write(sound.data(), length);
        EXPECT_THROW(OpenDatabase(mPath), BadStream_t) << "cut at " << length;
    }
    Put(L"data", "Another kind of file, which is long enough for a header");
    EXPECT_THROW(OpenDatabase(mPath), BadStream_t);
    EXPECT_THROW(OpenDatabase(mFolder), BadStream_t);

    for (const auto& [form, message] : {std::pair{Form_t{189}, FutureVersionMessage()},
                                        {Form_t{188, 103}, FutureVersionMessage()},
                                        {Form_t{143}, PreviousVersionMessage()}}) {
        // Only the header is exchanged. The records are sound, so the exception can come from
        // nothing but the version.
        Put(L"data", HeaderBytes(form) + sound.substr(HeaderBytes().size()));
        EXPECT_THAT([&] { OpenDatabase(mPath); },
                    ::testing::ThrowsMessage<doc::InvalidVersionException_t>(
                        ::testing::HasSubstr(Narrow(message))));
    }
    // Writing has a limit of its own: it refuses 154 as well as 143.
    for (const unsigned short tooOld : {143, 154}) {
        mForm.version = tooOld;
        EXPECT_THROW(RecordsOf(mDb), doc::InvalidVersionException_t);
    }
}

TEST_F(DatabaseFile, RefusesRecordsThatDoNotFitTogether) {
    const std::string volume = Record('V', Volume_t());
    const std::string part = Record('k', mParts.begin()->first, GroundOverlay());
    const std::string visit = Record('C', std::int64_t{1}, GeocacheVisit_t());
    const std::string boat = Record('B', std::int64_t{1}, Boat_t());
    const std::string map = Record('L', Map_t());
    const std::string route = Record('R', Rte(L"R"), RouteOf({L"A"}));
    const std::string active = Record('0', Route0_t{Rte(L"R")});
    // In this order: an end with nothing before it; no end; a second X with another text; a part,
    // visit, boat or map given twice; an active route that isn't there; two active ones; an
    // overlay without its part; a waypoint that stops after its name; and, after the end, a record
    // that claims 0x80000000 bytes and has one.
    for (const std::string& records :
         {cEnd, volume, volume + cEnd + Framed('X', Bytes("'Other'")), part + part + cEnd,
          visit + visit + cEnd, boat + boat + cEnd, map + map + cEnd, active + cEnd,
          route + active + active + cEnd, Record('K', Kml(L"K"), KmlOverlay(mParts)) + cEnd,
          Framed('W', Bytes("'A'")) + cEnd, volume + cEnd + Bytes("00000080 57 00")}) {
        // What was read before a failure stays in the database. Without clearing, a case could
        // fail because of the one before it.
        mDb.fast_clear();
        mDb.vehicle_clear();
        EXPECT_THROW(ReadRecords(records), BadStream_t) << TypesOf(records);
    }
    mDb.fast_clear();
    // There is no end record, so this throws, but by then B has been read, although a record of
    // the unknown type Q stands before it.
    EXPECT_THROW(ReadRecords(WaypointAt(L"A", 1) + Framed('Q', "?") + WaypointAt(L"B", 1)),
                 BadStream_t);
    EXPECT_EQ(NamesIn(mDb.Waypoints()), "A,B");
}

TEST_F(DatabaseFile, WritesNothingThatItCouldNotRead) {
    AddOneOfEachKind();
    Waypoint_t odd;
    odd.Symbol(Symbol_t{300});
    mDb.wpt_insert(Wpt(L"Odd"), odd);
    // Makes a route active that doesn't exist. Reading would refuse such a record, so the save has
    // to leave it out.
    mDb.rt0_update({Rte(L"Gone")});
    // The overlay names part x, but no parts are passed along. It must be saved without that name,
    // or the file couldn't be opened again.
    mDb.kovl_insert(Kml(L"Bare"), KmlOverlay({{KmlGroundOverlayId_t("x"), GroundOverlay()}}), {});
    SaveDatabase(mDb, mPath);

    const auto opened = OpenDatabase(mPath);
    // A symbol out of range comes back as 141 and doesn't make the file unreadable.
    EXPECT_EQ(opened->wpt_find(Wpt(L"Odd"))->second.Symbol(), Symbol_t{141});
    EXPECT_EQ(opened->Route0(), nullptr);
    EXPECT_TRUE(opened->kovl_find(Kml(L"Bare"))->second.GroundOverlayIds().empty());
}

TEST_F(DatabaseFile, ASaveThatFailsLeavesTheOldFile) {
    Put(L"data", "old");
    // A plain file has the name of the folder that the track's side file needs, so the save fails
    // before it can replace the old document.
    Put(L"TrackSegments", "in the way of the folder");
    AddOneOfEachKind();
    EXPECT_THROW(SaveDatabase(mDb, mPath), base::file::Exception_t);
    EXPECT_EQ(Content(L"data"), "old");
}

TEST_F(DatabaseFile, AMissingOneIsToldFromADamagedOne) {
    using ::testing::AllOf, ::testing::HasSubstr, ::testing::ThrowsMessage;
    // Three bytes are too few for a document, but they can be read, so the message must speak of
    // damage and not of a missing file.
    Put(L"damaged", "kvx");
    for (const auto& [name, cause] : {std::pair("missing", "No such file or directory"),
                                      {"damaged", "No database, or a damaged one"}}) {
        const std::string path = Narrow(mFolder) + name;
        EXPECT_THAT([&] { OpenDatabase(plat::ReadableWide(path)); },
                    ThrowsMessage<BadStream_t>(AllOf(HasSubstr(cause), HasSubstr(path))));
    }
}

TEST_F(DatabaseFile, MakesNoFolderThatIsGone) {
    AddOneOfEachKind();
    const std::wstring stick = mFolder + L"stick/";
    // A second attempt shows that the first left nothing behind that would let a save succeed.
    for (int attempt = 1; attempt <= 2; ++attempt) {
        try {
            SaveDatabase(mDb, stick + L"data");
            ADD_FAILURE() << "saved at attempt " << attempt;
        } catch (const base::file::Exception_t& error) {
            EXPECT_NE(error.Reason().find(L"No such file or directory"), std::wstring::npos);
        }
        EXPECT_FALSE(base::file::DirectoryExists(stick));
    }
}

TEST_F(DatabaseFile, RoutesFollowTheFirstRecordOfAName) {
    AddWaypoint(L"A", At(9, 0));
    AddRoute(L"R", {L"A"});
    // Ends the transaction, so the checks below see only what reading does.
    Complete();
    // A is taken in the database, B by the file itself, and B1 by then too.
    ReadRecords(WaypointAt(L"A", 1) + WaypointAt(L"A", 2) + WaypointAt(L"B", 3) +
                WaypointAt(L"B", 4) + WaypointAt(L"B1", 5) +
                Record('R', Rte(L"R"), RouteOf({L"A", L"b", L"B1"})) +
                Record('R', Rte(L"R"), RouteOf({L"B"})) + Record('0', Route0_t{Rte(L"R")}) + cEnd);
    // The file's two A become A1 and A2, because A is taken. Its first B keeps the name, the
    // second becomes B1, and so the record that was called B1 has to become B11.
    EXPECT_EQ(NamesIn(mDb.Waypoints()), "A,A1,A2,B,B1,B11");
    // The route that was there before still goes through the old A.
    EXPECT_EQ(ViasOf(L"R"), "A");
    // Names are looked up as the file spells them, not as they are after renaming: A leads to A1,
    // b to B whatever its case, and B1 to B11, not to the B1 that was once a second B.
    EXPECT_EQ(ViasOf(L"R 1"), "A1,B,B11");
    // The file has two routes R, and the active one is the first of them.
    EXPECT_EQ(mDb.Route0()->key.Name().Str(), L"R 1");
    EXPECT_EQ(Heard(), "");
    // Three bits are set, for the three kinds of record that were read: waypoints, routes and the
    // active route.
    EXPECT_EQ(mDb.ChangedTables().to_ulong(), 0b1011u);
}

TEST_F(DatabaseFile, MakesUpTheWaypointsThatRoutesMiss) {
    AddWaypoint(L"Lost", At(5, 5));
    AddWaypoint(L"Kept", At(6, 6));
    AddWaypoint(L"Last", At(7, 7));
    // The route keeps the positions of its waypoints, so it can still supply them after the
    // database has been cleared.
    const Route_t route = RouteThrough(mDb, {L"Lost", L"Kept", L"Last"});
    mDb.clear();
    Complete();
    ReadRecords(WaypointAt(L"Kept", 6) + Record('R', Rte(L"R"), route) + cEnd);
    // Two calls, for Lost and Last. Kept comes from the file, and waypoints that are read are not
    // announced.
    EXPECT_EQ(Heard(), "wpt_insert wpt_insert");
    EXPECT_EQ(WaypointOf(L"Lost").Position(), At(5, 5));
    EXPECT_EQ(WaypointOf(L"Lost").Symbol(), Symbol_t::Dot);
    EXPECT_EQ(WaypointOf(L"Last").Position(), At(7, 7));
}

TEST_F(DatabaseFile, BringsOldRecordsUpToDate) {
    Waypoint_t shown;
    shown.DisplayMode(DisplayMode_t::ThumbnailAndName);
    Waypoint_t cache;
    cache.GeocacheData({});
    KmlGroundOverlays_t parts{{KmlGroundOverlayId_t("a"), GroundOverlay()},
                              {KmlGroundOverlayId_t("b"), GroundOverlay()}};
    // Only part b gets a draw order, to show below whether the overlay takes it over.
    parts.rbegin()->second.DrawOrder(5);
    for (const unsigned short version : {146, 159, 160}) {
        SCOPED_TRACE(version);
        mForm.version = version;
        mDb.fast_clear();
        // These keys are written by hand to set their types: 0e000000 is 14 and 11000000 is 17.
        ReadRecords(Framed('W', Bytes("'Shown' 0e000000") + Written(shown, mForm)) +
                    Framed('W', Bytes("'Empty' 11000000") + Written(Waypoint_t(), mForm)) +
                    Record('W', Wpt(L"Cache"), cache) +
                    Record('k', parts.begin()->first, parts.begin()->second) +
                    Record('k', parts.rbegin()->first, parts.rbegin()->second) +
                    Record('K', Kml(L"K"), KmlOverlay(parts)) + cEnd);
        // Versions 146 and 159 lie on one side of the change and 160 on the other.
        const bool isOld = version < 160;
        EXPECT_EQ(mDb.wpt_find(Wpt(L"Shown"))->first.Type().Type(), isOld ? 0 : 14);
        EXPECT_EQ(static_cast<int>(WaypointOf(L"Shown").DisplayMode()), isOld ? 1 : 4);
        EXPECT_EQ(WaypointOf(L"Shown").TimeStamp().IsKnown(), isOld);
        // An old record with geocache data gets type 17, whatever its key says. The reverse holds
        // in all three versions: 17 without such data, as in Empty, becomes 0.
        EXPECT_EQ(mDb.wpt_find(Wpt(L"Cache"))->first.Type().Type(), isOld ? 17 : 0);
        EXPECT_EQ(mDb.wpt_find(Wpt(L"Empty"))->first.Type().Type(), 0);
        // Only in version 146 does the overlay get the 5 of its part b; later ones give 20.
        EXPECT_EQ(mDb.kovl_begin()->second.DrawOrder(), version == 146 ? 5 : 20);
    }
}
