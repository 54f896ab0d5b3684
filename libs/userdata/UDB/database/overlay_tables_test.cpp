/*
 * Checks the tables of KML overlays, raster overlays, ground overlays and tiles: who owns what,
 * which searches find it, what undo brings back and when files are deleted. Tests fill the tables,
 * close the set-up with Complete(), make changes, and compare the notifications and the names that
 * searches give. Names from two searches are often joined, so that one string covers both.
 * mObserver records what it hears and can be made to throw, and mUndo holds erased records whose
 * files must stay until it is cleared.
 */
#include "UDB/data_folders.h"
#include "UDB/database/testing.h"
#include "UDB/legacy/overlay_100to143.h"
#include "UDB/overlays/testing.h"
#include "WIN/files/file_operations.h"
#include "base/files/file_operations.h"

using namespace udb;
using namespace udb::testing;

namespace {

const KmlGroundOverlayId_t cShared("shared");
const KmlGroundOverlayId_t cOwn("own");

class OverlayTables : public DatabaseFixture_t {
protected:
    // Each call is a transaction of its own, so a later Undo() does not take it back along with
    // the changes under test. If the insertion throws, Complete() is not reached.
    void AddKml(const std::wstring& name, const KmlGroundOverlays_t& parts,
                const std::wstring& folder = L"/k/") {
        mDb.kovl_insert(Kml(name), KmlOverlay(parts, folder), parts);
        Complete();
    }

    // Returns the path it was given, so that a record can be built around the new file in one
    // expression.
    static std::wstring Touched(const std::wstring& path) {
        base::file::EnsureValidPath(path);
        win::TouchFile(path);
        return path;
    }

    // Its picture is a file of the workspace.
    void AddTile(const char* id, const std::wstring& owner) {
        OldGroundOverlay_t old;
        old.imagePath = L"GcsOverlays/" + plat::ReadableWide(id);
        old.tileMetadata.emplace();
        mDb.AddJnxTile(JnxTileId_t(id), JnxTile_t(old), Raster(owner));
        // The path is read back from the table, because the stored one is where the database will
        // look for the picture. A second call with the same id adds an owner, not a tile.
        Touched(mDb.Tiles().at(JnxTileId_t(id)).ImagePath());
    }
};

}  // namespace

// Two overlays name the ground overlay "shared". The second insertion leaves the record of the
// first as it is, and only the erasure of the last owner removes it.
TEST_F(OverlayTables, AGroundOverlayLivesUntilItsLastOwnerGoes) {
    AddKml(L"A", {{cShared, GroundOverlay({47, 46, 8, 7, {}}, L"first")}, {cOwn, GroundOverlay()}});
    AddKml(L"B", {{cShared, GroundOverlay({47, 46, 8, 7, {}}, L"second")}});
    // Keys that differ only in case are the same key.
    EXPECT_THROW(AddKml(L"b", {}), KeyExists_t);
    EXPECT_EQ(mDb.GroundOverlays().at(cShared).FilePath(), L"first");
    EXPECT_EQ(NamesIn(mDb.kovl_find(cShared)), "A,B");

    // A new spelling of the same key is allowed, while the key of another overlay, as below, is
    // refused.
    mDb.kovl_change_key(Kml(L"A"), Kml(L"a"));
    // Both searches give "a,B". The second shows that folders are compared after "/./" is
    // resolved.
    EXPECT_EQ(NamesIn(mDb.kovl_find(cShared)) + NamesIn(mDb.kovl_find(L"/k/./")), "a,Ba,B");
    EXPECT_THROW(mDb.kovl_change_key(Kml(L"a"), Kml(L"B")), KeyExists_t);
    // The other overlay still owns "shared", so no ground overlay is erased and no govl_erase is
    // heard.
    EXPECT_EQ(mDb.kovl_erase(Kml(L"B")), 1u);
    EXPECT_EQ(Heard(), "kovl_change_key kovl_erase");
    // The observer now throws in the middle of the erasure, which must be completed all the same.
    mObserver.mRefused = "govl_erase";
    EXPECT_THROW(mDb.kovl_erase(Kml(L"A")), std::runtime_error);
    EXPECT_TRUE(mDb.GroundOverlays().empty());
    // Bits 6 and 8, for KmlOverlays and GroundOverlays.
    EXPECT_EQ(mDb.ChangedTables().to_ulong(), 0b1'0100'0000u);
    Complete();

    mObserver.mRefused.clear();
    Undo();
    EXPECT_EQ(NamesIn(mDb.KmlOverlays()) + NamesIn(mDb.kovl_find(cOwn)), "A,BA");
    Heard();
    Redo();
    // Ground overlays go before the overlay that owned them, hence two govl_erase before the last
    // kovl_erase.
    EXPECT_EQ(Heard(),
              "kovl_change_key kovl_erase govl_erase govl_erase kovl_erase transaction_complete");
}

TEST_F(OverlayTables, UpdatesKeepTheIndexesRight) {
    AddKml(L"A", {{cOwn, GroundOverlay()}});
    KmlOverlayData_t changed(mDb.kovl_begin()->second, L"/moved/");
    changed.DrawOrder(3);
    // The draw order of the overlay is handed down to its ground overlay, whose update is heard
    // first.
    mDb.kovl_update(Kml(L"a"), changed, true);
    EXPECT_EQ(Heard(), "govl_update kovl_update");
    EXPECT_EQ(mDb.GroundOverlays().at(cOwn).DrawOrder(), 3);
    // The name comes once from both searches, so the old folder no longer leads to the overlay.
    EXPECT_EQ(NamesIn(mDb.kovl_find(L"/moved/")) + NamesIn(mDb.kovl_find(L"/k/")), "A");
    Complete();

    // The changes that follow pass false and open no transaction, so they cannot be undone by
    // themselves, but the indexes must follow them.
    const KmlGroundOverlay_t elsewhere = GroundOverlay({2, 1, 2, 1, {}});
    mDb.govl_update(cOwn, elsewhere, false);
    mDb.kovl_update(Kml(L"a"), KmlOverlay({{cOwn, elsewhere}}), false);
    mDb.kovl_update_path(Kml(L"A"), L"/third/", false);
    EXPECT_FALSE(mUndo.HasOpenTransaction());
    EXPECT_EQ(NamesIn(mDb.kovl_find(Around(1.5, 1.5))) + NamesIn(mDb.kovl_find(L"/third/")), "aa");
    // A ground overlay without edges is refused, and so is an id that the table lacks; an update
    // never inserts.
    EXPECT_THROW(mDb.govl_update(cOwn, {}, false), base::except::OutOfRange_t);
    EXPECT_THROW(mDb.govl_update(cShared, elsewhere, false), KeyNotFound_t);

    // Takes back the completed transaction: the first folder returns, and the draw order is
    // unknown again.
    Undo();
    EXPECT_EQ(NamesIn(mDb.kovl_find(L"/k/")), "A");
    EXPECT_FALSE(mDb.GroundOverlays().at(cOwn).DrawOrder().IsKnown());
}

// The overlay's 3 replaces both 1 and 2, so undo needs the former value of each part and not just
// one for the whole overlay.
TEST_F(OverlayTables, EachGroundOverlayGetsItsOwnDrawOrderBack) {
    KmlGroundOverlays_t parts{{cOwn, GroundOverlay()}, {cShared, GroundOverlay()}};
    parts.at(cOwn).DrawOrder(1);
    parts.at(cShared).DrawOrder(2);
    AddKml(L"A", parts);
    KmlOverlayData_t changed = mDb.kovl_begin()->second;
    changed.DrawOrder(3);
    mDb.kovl_update(Kml(L"A"), changed, true);
    Complete();
    const auto orders = [&] {
        return std::pair(mDb.GroundOverlays().at(cOwn).DrawOrder().GetValue(),
                         mDb.GroundOverlays().at(cShared).DrawOrder().GetValue());
    };
    Undo();
    EXPECT_EQ(orders(), std::pair(1, 2));
    Redo();
    EXPECT_EQ(orders(), std::pair(3, 3));
}

TEST_F(OverlayTables, SearchesGoByGroundOverlaysAndTiles) {
    // The edges are north, south, east and west. A box around both parts would contain the point
    // 5, 5, but neither part does, so the search there finds nothing.
    AddKml(L"Corners", {{KmlGroundOverlayId_t("north"), GroundOverlay({9, 8, 9, 8, {}})},
                        {KmlGroundOverlayId_t("south"), GroundOverlay({2, 1, 2, 1, {}})}});
    EXPECT_EQ(NamesIn(mDb.kovl_find(Around(8.5, 8.5))), "Corners");
    EXPECT_EQ(NamesIn(mDb.kovl_find(Around(5, 5))), "");
    EXPECT_EQ(NamesIn(mDb.kovl_search_for(L"ORN", {})), "Corners");
    // The text fits "south" while the point lies in "north": text and place may be met by
    // different parts.
    EXPECT_EQ(NamesIn(mDb.kovl_search_for(L"SOU", Around(8.5, 8.5))), "Corners");
    EXPECT_EQ(NamesIn(mDb.kovl_search_for(L"west", {})), "");
    // One edge is unknown here, which must not keep the overlay from being found through its other
    // part.
    const KmlGroundOverlayId_t edgeless("edgeless");
    AddKml(L"Half", {{edgeless, GroundOverlay({9, {}, 9, 8, {}})},
                     {KmlGroundOverlayId_t("whole"), GroundOverlay({9, 8, 9, 8, {}})}});
    EXPECT_EQ(NamesIn(mDb.kovl_find(Around(8.5, 8.5))), "Corners,Half");
    mDb.govl_update(edgeless, GroundOverlay(), true);
    mDb.kovl_erase(Kml(L"Half"));

    JnxOverlayData_t tiled = RasterOverlay({});
    // Only "here" gets a tile. "gone" is a mere id in the list, so a search for it finds nothing,
    // and collecting the tiles of the overlay throws.
    tiled.TileIds({JnxTileId_t("here"), JnxTileId_t("gone")});
    mDb.jovl_insert(Raster(L"Air"), tiled);
    mDb.jovl_insert(Raster(L"Nowhere"), {});
    AddTile("here", L"Air");
    EXPECT_EQ(NamesIn(mDb.jovl_search_for(L"HERE", {})), "Air");
    EXPECT_EQ(NamesIn(mDb.jovl_search_for(L"gone", {})), "");
    EXPECT_EQ(NamesIn(mDb.jovl_search_for(L"", Around(5, 5))), "");
    // The KML parts end at 9 degrees, so reaching 47 takes the raster overlays as well.
    EXPECT_TRUE(mDb.Extents().Contains(BoxOfDegrees(47, 2, 8, 2)));
    JnxTiles_t tiles;
    EXPECT_THROW(mDb.JdtsFromJovl(tiled, tiles), KeyNotFound_t);

    // The copy must have tables and indexes of its own, which still answer after the original is
    // cleared.
    const Database_t copy(mDb);
    Complete();
    mDb.clear();
    EXPECT_EQ(Heard(), "govl_clear kovl_clear jovl_clear");
    EXPECT_TRUE(mDb.empty() && mDb.Tiles().empty() && mDb.kovl_find(L"/k/").empty());
    EXPECT_EQ(NamesIn(copy.jovl_find(JnxTileId_t("here"))) + NamesIn(copy.kovl_find(L"/k/")),
              "AirCorners");
}

TEST_F(OverlayTables, KeysAreCountedOrNumbered) {
    AddKml(L"1", {});
    mDb.jovl_insert(Raster(L"Air"), {});
    Database_t other;
    other.jovl_insert(Raster(L"Air 1"), {});
    KmlOverlayDataId_t nameless;
    // A key without a name is simply counted, and "1" is taken.
    mDb.kovl_unique_key(nameless);
    EXPECT_EQ(nameless, Kml(L"2"));
    JnxOverlayDataId_t taken = Raster(L"Air");
    // "Air" is taken in one database and "Air 1" in the other, so the first key free in both is
    // "Air 2".
    Database_t::GloballyUniqueJovlKey(taken, {&mDb, &other});
    EXPECT_EQ(taken, Raster(L"Air 2"));
}

TEST_F(OverlayTables, CompactingLetsGoOfTheTiles) {
    JnxOverlayData_t tiled;
    tiled.TileIds({JnxTileId_t("alone"), JnxTileId_t("both")});
    mDb.jovl_insert(Raster(L"A"), tiled);
    AddTile("alone", L"A");
    AddTile("both", L"A");
    AddTile("both", L"B");
    // Keeps the paths of the pictures for the checks at the end, when the table no longer has the
    // tiles.
    const JnxTiles_t tiles = mDb.Tiles();
    // The tiles must follow the new key, or compacting C would not find them.
    mDb.jovl_change_key(Raster(L"A"), Raster(L"C"));
    Complete();

    // The overlay now has one file in place of its tiles. "alone" leaves the table, while "both"
    // stays for B.
    mDb.jovl_update_with_compact_version(Raster(L"C"), RasterOverlay(L"/c.jnx"));
    mDb.jovl_update_path(Raster(L"C"), L"/d.jnx");
    EXPECT_THAT(mObserver.Take(), ::testing::ElementsAre("jovl_update", "jovl_update"));
    EXPECT_TRUE(mDb.JnxFileIsUsed(L"/d.jnx"));
    EXPECT_EQ(NamesIn(mDb.jovl_find(Around(46.5, 7.5))), "C");
    EXPECT_EQ(mDb.Tiles().size(), 1u);

    mDb.RemoveJnxTiles(Raster(L"B"), tiled, true);
    EXPECT_TRUE(mDb.Tiles().empty());
    // Compacting took this tile from the table but left its picture. The removal above deleted the
    // picture of "both" along with its last owner.
    EXPECT_TRUE(win::FileExists(tiles.at(JnxTileId_t("alone")).ImagePath()));
    EXPECT_FALSE(win::FileExists(tiles.at(JnxTileId_t("both")).ImagePath()));
}

TEST_F(OverlayTables, AJnxFileGoesWithTheLastOverlayThatCanComeBack) {
    const std::wstring path = Touched(JnxFilesPath() + L"shared.jnx");
    mDb.jovl_insert(Raster(L"A"), RasterOverlay(path));
    // Another spelling of the same path, which must count as a use of the same file.
    mDb.jovl_insert(Raster(L"B"), RasterOverlay(JnxFilesPath() + L"./shared.jnx"));
    Complete();
    // An erasure with false cannot be undone. The one with true can, so the file has to wait for B
    // until the history is cleared.
    mDb.jovl_erase(Raster(L"A"), false);
    mDb.jovl_erase(Raster(L"B"), true);
    EXPECT_TRUE(win::FileExists(path));
    mUndo.clear();
    EXPECT_FALSE(win::FileExists(path));

    mDb.jovl_insert(Raster(L"A"), RasterOverlay(Touched(path)));
    // With no other user and no way back, the file goes at once.
    mDb.jovl_erase(Raster(L"A"), false);
    EXPECT_FALSE(win::FileExists(path));
}

TEST_F(OverlayTables, TheFilesOfAKmlOverlayGoUnlessAnotherNeedsThem) {
    const std::wstring folder = KmlFilesPath() + L"Erased/";
    const std::wstring image = folder + L"a.png";
    // Each case says what a second overlay shares with the erased one, and whether the picture and
    // the folder must then survive.
    const struct {
        const char* what;
        KmlGroundOverlays_t otherParts;
        std::wstring otherFolder;
        bool keepsImage, keepsFolder;
    } cases[] = {
        {"nothing shared", {{cShared, GroundOverlay()}}, L"/other/", false, false},
        {"the ground overlay", {{cOwn, GroundOverlay()}}, L"/other/", true, true},
        {"the folder", {}, folder, true, true},
        {"the picture", {{cShared, GroundOverlay({}, {}, image)}}, L"/other/", true, true},
        {"a folder inside", {}, folder + L"sub/", false, true},
        {"nothing known, but somebody's file lies there", {}, L"/other/", false, true},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        // The file stays behind for the last case, which relies on it, so the order of these two
        // matters.
        if (c.otherFolder == folder + L"sub/") {
            Touched(folder + L"sub/b.png");
        }
        mDb.fast_clear();
        AddKml(L"Erased", {{cOwn, GroundOverlay({}, folder + L"doc.kml", Touched(image))}}, folder);
        AddKml(L"Other", c.otherParts, c.otherFolder);
        mDb.kovl_erase(Kml(L"Erased"));
        // The erasure can still be undone, so the picture has to be there until the history is
        // cleared.
        EXPECT_TRUE(win::FileExists(image));
        mUndo.clear();
        EXPECT_EQ(win::FileExists(image), c.keepsImage);
        EXPECT_EQ(win::DirectoryExists(folder), c.keepsFolder);
    }
}
