/*
 * Tests the import, export and compaction of JNX overlays against real files in a test folder and
 * a database in memory. JnxOverlays imports small files and compares the counts, paths and names
 * that result, also for files that are cut short, missing or of another kind. JnxCompaction builds
 * overlays of an older version, with one picture file per tile, compacts them and reads the new
 * files back as strings of letters, one letter per tile, so that a lost or misplaced picture shows
 * at once.
 */
#include "JNX/overlays.h"

#include <gmock/gmock.h>

#include "JNX/testing.h"
#include "UDB/database/database.h"
#include "UDB/legacy/overlay_100to143.h"
#include "WIN/files/workspace.h"
#include "support/test_folder.h"

namespace jnx {
namespace {

using namespace jnx::testing;
using ::testing::ElementsAre;

udb::JnxOverlayDataId_t Key(const std::wstring& name) {
    return udb::JnxOverlayDataId_t(udb::Name_t(name));
}

class JnxOverlays : public TestFolder_t {
protected:
    // The name must be in the database, as the result of the search is used unchecked.
    const udb::JnxOverlayData_t& Overlay(const std::wstring& name) const {
        return mDatabase.jovl_find(Key(name))->second;
    }

    udb::Database_t mDatabase;
};

TEST_F(JnxOverlays, AreImportedWithTheirCounts) {
    File_t file = EmptyFile();
    for (std::uint32_t id = 0; id < 4; ++id) {
        AddPendingTile(file, id, 1);
    }
    const std::wstring source = mFolder + L"Trip.jnx";
    file.WriteSkeleton(source);
    Put(L"image", "\xff\xd8x");
    // Leaves two tiles complete, one failed and tile 3 pending.
    file.DownloadCompleted(0, mFolder + L"image");
    file.DownloadCompleted(1, mFolder + L"image");
    file.DownloadFailed(2);

    // The path comes from the name inside the file, North, but the overlay's key from the source's
    // file name, Trip.
    const std::wstring destination = ImportJnxFilePath(source, mFolder + L"own/");
    EXPECT_EQ(Key(L"Trip"), ImportJnxFile(source, mDatabase, destination).GetValue());
    const auto counts = [](const udb::JnxOverlayData_t& of) {
        return std::vector<int>{of.TileCount(), of.CompletedTileCount(), of.FailedTileCount(),
                                static_cast<int>(of.DrawOrder())};
    };
    EXPECT_THAT(counts(Overlay(L"Trip")), ElementsAre(0, 2, 1, 30));
    EXPECT_THAT(Names(L"own"), ElementsAre("North.jnx"));
    EXPECT_TRUE(HasFailedDownloads(Overlay(L"Trip")));
    // Together these two pin the version to 4.
    EXPECT_FALSE(HasUnsupportedFileVersion(Overlay(L"Trip"), {3, 4}));
    EXPECT_TRUE(HasUnsupportedFileVersion(Overlay(L"Trip"), {3}));

    // Without a given name a taken key makes the import fail. With one, the name is made unique,
    // and as the source is gone, the file at the destination serves.
    EXPECT_FALSE(ImportJnxFile(source, mDatabase, destination).IsKnown());
    EXPECT_NE(Key(L"Trip"),
              ImportJnxFile(L"gone", mDatabase, destination, std::wstring(L"Trip")).GetValue());

    ReadMapJnxFile(source, mDatabase, L"Map");
    // All four tiles count as complete here, although the file says otherwise, and the draw order
    // is 0 instead of the file's 30.
    EXPECT_THAT(counts(Overlay(L"Map")), ElementsAre(4, 4, 0, 0));
    EXPECT_EQ(source, Overlay(L"Map").JnxFilePath().GetValue());
}

TEST_F(JnxOverlays, DoNotTakeTheFileOfAnother) {
    for (const auto& [name, id] : {std::pair(L"a.jnx", 1), {L"b.jnx", 2}}) {
        File_t file = EmptyFile();  // both call themselves North
        AddPendingTile(file, static_cast<std::uint32_t>(id), 1);
        file.WriteSkeleton(mFolder + name);
    }
    const std::wstring destination = mFolder + L"own/North.jnx";
    udb::Database_t other;
    // This takes North.jnx for the other database. The next import must not share it, although its
    // source is the same, and gets North1.jnx; b.jnx then gets North2.jnx.
    ImportJnxFile(mFolder + L"a.jnx", other, destination);
    ImportJnxFile(mFolder + L"a.jnx", mDatabase, destination);
    ImportJnxFile(mFolder + L"b.jnx", mDatabase, destination);
    EXPECT_THAT(Names(L"own"), ElementsAre("North.jnx", "North1.jnx", "North2.jnx"));
    EXPECT_EQ(mFolder + L"own/North1.jnx", Overlay(L"a").JnxFilePath().GetValue());
    EXPECT_EQ(Content(L"b.jnx"), Content(L"own/North2.jnx"));
}

TEST_F(JnxOverlays, DistrustTheirFiles) {
    // A name that would lead out of the folder, and the lowest provider id that is not user data.
    Put(L"a.jnx", SmallFile("../out", 10000));
    EXPECT_EQ(L"own/..%2Fout.jnx", ImportJnxFilePath(mFolder + L"a.jnx", L"own/"));
    std::uint32_t number = 0;
    EXPECT_TRUE(JnxProviderId(mFolder + L"a.jnx", number));
    EXPECT_FALSE(IsUserDataJnxFile(number));

    // Too short to be read in full. The import has to fail before it inserts anything, so the
    // database stays empty.
    Put(L"cut.jnx", SmallFile().substr(0, 300));
    EXPECT_EQ(L"", ImportJnxFilePath(mFolder + L"cut.jnx", L"own/"));
    ReadMapJnxFile(mFolder + L"cut.jnx", mDatabase, L"Map");
    EXPECT_TRUE(mDatabase.empty());
    EXPECT_FALSE(JnxFileVersion({}, number));
    EXPECT_TRUE(HasFailedDownloads({}));
    Put(L"id_rsa", "s3cret");
    // One file that is missing and one that is no JNX file. Neither may leave anything at the
    // destination.
    for (const wchar_t* name : {L"gone", L"id_rsa"}) {
        EXPECT_THROW(WriteJnxFile(udb::testing::RasterOverlay(mFolder + name), mFolder + L"b.jnx"),
                     FileWriteException_t);
    }
    EXPECT_FALSE(plat::fs::Exists(Narrow(mFolder + L"b.jnx")));
}

// The workspace is the same for all tests of a process.
class JnxCompaction : public JnxOverlays {
protected:
    // Members are initialized before the body runs, so mOwn can be used here although it is
    // declared further down.
    JnxCompaction() { plat::fs::RemoveAll(Narrow(mOwn)); }

    // Each tile is a letter: its id, the name of its file, and what that holds behind a marker.
    void AddOld(const std::wstring& name, const std::wstring& letters, const std::wstring& folder) {
        udb::OldOverlayData_t old;
        old.rasterMetadata.emplace();
        old.rasterMetadata->texts[0] = L"Imagery";
        old.rasterMetadata->box = geo::BoxWithAlt_t(Box(1000, 1000, 0, 0));
        for (const wchar_t letter : letters) {
            old.groundOverlayIds.push_back({{letter}});
        }
        // The overlay goes in before its tiles, which are added under its key.
        mDatabase.jovl_insert(Key(name), udb::JnxOverlayData_t(old));
        for (const udb::OldGroundOverlayId_t& id : old.groundOverlayIds) {
            udb::OldGroundOverlay_t tile;
            tile.imagePath = folder + id.text;
            tile.downloadState = DownloadState_t::Complete;
            // Reaches beyond the clip box on all sides, so TilesOf can tell whether the clip box
            // is what the new file shows as the tile's place.
            tile.tileBox = geo::BoxWithAlt_t(Box(900, 900, -100, -100));
            tile.clipBox = geo::BoxWithAlt_t(Box(500, 500, 0, 0));
            // In the new file the scale is in millimetres per metre without its fraction: 2.3886 *
            // 1000 = 2388.6, stored as 2388.
            tile.tileMetadata = {
                .layerScale = 2.3886, .layerNumber = 3, .source = {}, .box = tile.tileBox};
            plat::fs::CreateFolders(Narrow(win::AppWorkspace() + folder));
            // The leading FF is what makes it pass for a picture; the letter behind it is the last
            // byte, which TilesOf looks at.
            plat::fs::WriteFile(Narrow(win::AppWorkspace() + tile.imagePath),
                                "\xFF" + Narrow(id.text));
            mDatabase.AddJnxTile(udb::JnxTileId_t(id), udb::JnxTile_t(tile), Key(name));
        }
    }

    bool Compact() { return CompactJnxData(mDatabase, mFolder, mTiles, mOverlays); }

    std::string TilesOf(const std::wstring& name) const {
        File_t file;
        file.Read(Overlay(name).JnxFilePath().GetValue());
        std::string letters;
        for (const TilePtr_t& tile : file.AllTiles()) {
            // The dash is still there after the call if the tile has no data, and so stands for a
            // missing picture in the result.
            std::vector<char> jpeg{'-'};
            file.ReadImageData(*tile, jpeg);
            letters += jpeg.back();
            EXPECT_TRUE(tile->MapBox().Equals(Box(500, 500, 0, 0)));
            EXPECT_EQ(2388u, file.Layers().at(tile->levelKey).scale);
        }
        return letters;
    }

    static bool Exists(const std::wstring& path) {
        return plat::fs::Exists(Narrow(win::AppWorkspace() + path));
    }

    const std::wstring mOwn = win::AppWorkspace() + L"JnxFiles/";
    thr::PhasedProgressBase_t<std::wstring> mTiles;
    thr::Progress_t mOverlays;
};

TEST_F(JnxCompaction, GivesEachOverlayItsOwnFileAndDeletesOnlyOwnTiles) {
    // Unreadable, so it can't be adopted and must not be overwritten; the new files are numbered
    // from 1.
    Put(L"Imagery.jnx", SmallFile().substr(0, 100));  // left by a run that was cut off
    // A and B share a folder and the tile x. Compacting one must not take x from the other, yet in
    // the end the folder has to be gone.
    AddOld(L"A", L"bax", L"JnxFiles/shared/");
    AddOld(L"B", L"cdx", L"JnxFiles/shared/");
    // Lies outside JnxFiles, so its picture is copied into the new file, but the old one has to
    // stay.
    AddOld(L"C", L"e", L"");
    // Has no tiles. It is why Compact returns false and legacy files are still found afterwards,
    // though it counts among the four overlays done.
    AddOld(L"D", L"", L"");
    plat::fs::Remove(Narrow(mOwn + L"shared/d"));

    EXPECT_FALSE(Compact());
    EXPECT_EQ("bax c-x e", TilesOf(L"A") + " " + TilesOf(L"B") + " " + TilesOf(L"C"));
    EXPECT_THAT(Names(),
                ElementsAre("Imagery.jnx", "Imagery1.jnx", "Imagery2.jnx", "Imagery3.jnx"));
    EXPECT_FALSE(Exists(L"JnxFiles/shared"));
    EXPECT_TRUE(Exists(L"e"));
    EXPECT_TRUE(LegacyFilesFound(mDatabase));
    EXPECT_EQ(4u, mOverlays.Completed());
}

TEST_F(JnxCompaction, TakesNothingButPictures) {
    AddOld(L"A", L"ab", L"JnxFiles/a/");
    // Does not begin with FF, so its content must not get into the new file. The tile remains,
    // without data.
    plat::fs::WriteFile(Narrow(mOwn + L"a/b"), "s3cret");
    EXPECT_TRUE(Compact());
    EXPECT_EQ("a-", TilesOf(L"A"));
}

TEST_F(JnxCompaction, AdoptsTheFileOfARunWhoseDatabaseWasNotSaved) {
    AddOld(L"A", L"ab", L"JnxFiles/a/");
    // Compacting this copy deletes the tile files, while mDatabase still refers to them, as after
    // a run that ended before saving.
    udb::Database_t unsaved(mDatabase);
    CompactJnxData(unsaved, mFolder, mTiles, mOverlays);
    ASSERT_FALSE(Exists(L"JnxFiles/a"));

    // The pictures can now come only from the Imagery.jnx of the first run. It has to be taken
    // over as it is, with no second file beside it.
    EXPECT_TRUE(Compact());
    EXPECT_EQ("ab", TilesOf(L"A"));
    EXPECT_THAT(Names(), ElementsAre("Imagery.jnx"));
    // Both runs were given the same progress, yet it stands at the number of tiles, not at twice
    // that.
    EXPECT_EQ(2u, mTiles.Completed());
    EXPECT_FALSE(LegacyFilesFound(mDatabase));
}

}  // namespace
}  // namespace jnx
