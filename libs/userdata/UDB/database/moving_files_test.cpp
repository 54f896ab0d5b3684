/*
 * Checks how a database copies the files its records name into folders of its own, or into a
 * folder given to MoveJovl or MoveKovl, and how the records then name the copies. A test writes
 * small files to its own folder, inserts records that name them, runs the gathering or the move,
 * and reads paths and contents back from the records. Contents are short, distinct words, so that
 * joining two of them shows which file ended up where. Complete() closes the set-up, so that
 * Heard() reports just what the gathering did. A repeated run often follows, which has to change
 * nothing.
 */
#include <filesystem>

#include "BIN/stringstream.h"
#include "GDI/images/image.h"
#include "UDB/data_folders.h"
#include "UDB/database/files_in_use.h"
#include "UDB/database/move_overlays.h"
#include "UDB/database/testing.h"
#include "UDB/overlays/testing.h"
#include "WIN/files/file_operations.h"
#include "WIN/files/workspace.h"
#include "base/files/path.h"

using namespace udb;
using namespace udb::testing;

namespace {

// The test's folder lies outside the workspace.
class MovingFiles : public DatabaseFixture_t {
protected:
    // Writes the file and returns its full path, so that a record can be built around it in one
    // expression. The name is relative to mFolder, which ends with a separator, and may have
    // folders in it.
    std::wstring File(const std::wstring& name, const std::string& content) const {
        Put(name, content);
        return mFolder + name;
    }

    // Starts from a text that no test writes, so that a file which could not be read does not pass
    // for an empty one.
    static std::string ContentOf(const std::wstring& path) {
        std::string content = "(missing)";
        plat::fs::ReadFile(Narrow(path), content);
        return content;
    }

    // The box is the same for each part, because only the two paths matter to these tests.
    static KmlGroundOverlay_t WithFiles(const std::wstring& file, const std::wstring& image) {
        return GroundOverlay({2, 1, 2, 1, {}}, file, image);
    }
    // Gives the picture only by its href, which counts from the folder of the document: with
    // in/doc.kml, "sub/a.png" means in/sub/a.png.
    static KmlGroundOverlay_t WithIcon(const std::wstring& file, const std::wstring& href) {
        KmlGroundOverlay_t overlay = WithFiles(file, {});
        overlay.Icon(KmlGroundOverlay_t::Icon_t{href});
        return overlay;
    }

    // The ground overlays are "0", "1" and so on.
    void AddKml(const std::wstring& name, const std::wstring& folder,
                const std::vector<KmlGroundOverlay_t>& groundOverlays) {
        KmlGroundOverlays_t parts;
        for (const KmlGroundOverlay_t& part : groundOverlays) {
            // The size before the insertion is the next number, so the first part gets "0", and
            // Part(0) finds it. A second call in the same test would use these ids again and share
            // the ground overlays of the first.
            parts.emplace(std::to_string(parts.size()), part);
        }
        mDb.kovl_insert(Kml(name), KmlOverlay(parts, folder), parts);
        Complete();
    }
    const KmlGroundOverlay_t& Part(int number) const {
        return mDb.GroundOverlays().at(KmlGroundOverlayId_t(std::to_string(number)));
    }
    // The overlay must exist and have a file, as neither the result of the search nor the path is
    // checked.
    std::wstring JnxFileOf(const std::wstring& name) const {
        return mDb.jovl_find(Raster(name))->second.JnxFilePath().GetValue();
    }
};

}  // namespace

// A and B have the same first text but different contents, so B gets a number. C has the contents
// of B and shares its file. D names a file that does not exist, and F names none, so both stay as
// they are.
TEST_F(MovingFiles, JnxFilesAreGatheredUnderTheirFirstTexts) {
    // Without its first character the workspace path can follow mFolder. The result contains the
    // path of the workspace but does not begin with it, so E still counts as lying outside and is
    // gathered.
    const std::wstring lookalike = mFolder + win::AppWorkspace().substr(1) + L"e.jnx";
    Put(lookalike.substr(mFolder.size()), "e");
    mDb.jovl_insert(Raster(L"A"), RasterOverlay(File(L"a.jnx", "one"), L"../Air"));
    mDb.jovl_insert(Raster(L"B"), RasterOverlay(File(L"b.jnx", "two"), L"../Air"));
    mDb.jovl_insert(Raster(L"C"), RasterOverlay(File(L"c.jnx", "two"), L"../Air"));
    mDb.jovl_insert(Raster(L"D"), RasterOverlay(mFolder + L"missing.jnx", L"../Air"));
    mDb.jovl_insert(Raster(L"E"), RasterOverlay(lookalike, L"Sea"));
    mDb.jovl_insert(Raster(L"F"), {});
    Complete();

    mDb.MergeOverlayImagesFromTemp();
    // One update each for A, B, C and E, in a single transaction.
    EXPECT_EQ(Heard(), "jovl_update jovl_update jovl_update jovl_update transaction_complete");
    // The slash of "../Air" becomes %2F, so the text stays one file name and cannot lead out of
    // the folder.
    EXPECT_EQ(JnxFileOf(L"A"), JnxFilesPath() + L"..%2FAir.jnx");
    EXPECT_EQ(JnxFileOf(L"B"), JnxFilesPath() + L"..%2FAir1.jnx");
    EXPECT_EQ(JnxFileOf(L"C"), JnxFileOf(L"B"));
    EXPECT_EQ(ContentOf(JnxFileOf(L"A")) + ContentOf(JnxFileOf(L"B")), "onetwo");
    EXPECT_EQ(JnxFileOf(L"D"), mFolder + L"missing.jnx");
    EXPECT_EQ(JnxFileOf(L"E"), JnxFilesPath() + L"Sea.jnx");
    // The files are in place now, so a second run neither updates a record nor completes a
    // transaction.
    mDb.MergeOverlayImagesFromTemp();
    EXPECT_EQ(Heard(), "");
}

TEST_F(MovingFiles, KmlOverlaysAreGatheredIntoFoldersOfTheirOwn) {
    const std::wstring file = File(L"in/doc.kml", "kml");
    File(L"in/sub/a.png", "a");
    File(L"up/b.png", "b");
    // In order: a picture below the folder of the overlay, one beside that folder, a lone picture
    // with the same file name as the second, a picture that does not exist, and a part without
    // files.
    AddKml(L"Gathered/..", mFolder + L"in/",
           {WithIcon(file, L"sub/a.png"), WithIcon(file, L"../up/b.png"),
            WithFiles({}, File(L"other/b.png", "other")), WithIcon(file, L"missing.png"),
            WithFiles({}, {})});

    mDb.MergeOverlayImagesFromTemp();
    const std::wstring folder = KmlFilesPath() + L"f8494a69/Gathered%2F../";
    EXPECT_EQ(NamesIn(mDb.kovl_find(folder)), "Gathered/..");
    EXPECT_EQ(Part(0).ImagePath(), folder + L"sub/a.png");
    // sub/a.png keeps its subfolder because it lay below in/. This one came from up/, outside of
    // in/, so it lands directly in the new folder.
    EXPECT_EQ(Part(1).ImagePath(), folder + L"b.png");
    // Both pictures are called b.png, so one has to get another name. "b" and "other" show that
    // neither replaced the other.
    EXPECT_EQ(ContentOf(Part(1).ImagePath()) + ContentOf(Part(2).ImagePath()), "bother");
    EXPECT_EQ(Part(2).FilePath(), L"");
    // A missing picture keeps its old path even though the document it was named in has moved.
    EXPECT_EQ(Part(3).ImagePath(), mFolder + L"in/missing.png");
    EXPECT_EQ(Part(3).FilePath(), folder + L"doc.kml");
    // The name turns up once in the two searches together, so the overlay is under one of the
    // folders and not under both.
    Undo();
    EXPECT_EQ(NamesIn(mDb.kovl_find(mFolder + L"in/")) + NamesIn(mDb.kovl_find(folder)),
              "Gathered/..");
}

TEST_F(MovingFiles, EachMapHasOneCopyOfTheArchiveThatItsPiecesName) {
    const std::wstring archive = File(L"in/maps.kmz", "archive");
    for (const std::string name : {"A", "B"}) {
        // The ids are A1, A2, B1 and B2, so the maps share the archive but no ground overlay.
        const KmlGroundOverlays_t pieces = {
            {KmlGroundOverlayId_t(name + "1"), WithFiles(archive, {})},
            {KmlGroundOverlayId_t(name + "2"), WithFiles(archive, {})}};
        mDb.kovl_insert(Kml(plat::ReadableWide(name)), KmlOverlay(pieces, mFolder + L"in/"),
                        pieces);
    }
    // Each folder must have a single entry, and both pieces must name it. A copy for each piece
    // would give two entries, and one copy for both maps would leave a folder without its own.
    const auto expectCopies = [&] {
        for (const auto& [key, map] : mDb.KmlOverlays()) {
            EXPECT_EQ(
                std::distance(std::filesystem::directory_iterator(Narrow(map.FolderPath())), {}),
                1);
            for (const KmlGroundOverlayId_t& id : map.GroundOverlayIds()) {
                EXPECT_EQ(mDb.GroundOverlays().at(id).FilePath(), map.FolderPath() + L"maps.kmz");
            }
        }
    };
    mDb.MergeOverlayImagesFromTemp();
    expectCopies();
    EXPECT_TRUE(MoveKovl(mDb, mFolder + L"new"));
    expectCopies();
}

// The three photos have the same file name, the same time and the same length, so only the
// contents can tell B from A and C.
TEST_F(MovingFiles, PhotosOfOneNameAreToldApartByTheirContents) {
    for (const auto& [name, content] : {std::pair{L"A", "one"}, {L"B", "two"}, {L"C", "one"}}) {
        Waypoint_t waypoint;
        waypoint.PhotoPath(File(name + std::wstring(L"/a.jpg"), content));
        win::SetFileWriteTimeStamp(waypoint.PhotoPath(), glo::Time_t(1000));
        // The originals are read-only, but the copies must not be, as the last check shows.
        win::AddFileAttributes(waypoint.PhotoPath(), win::gcAttributeReadOnly);
        mDb.wpt_insert(Wpt(name), waypoint);
    }
    Complete();
    mDb.MergeGeoTaggedPhotosFromTemp();
    // The second run adds nothing to the three updates of the first.
    mDb.MergeGeoTaggedPhotosFromTemp();
    EXPECT_EQ(Heard(), "wpt_update wpt_update wpt_update");
    EXPECT_EQ(WaypointOf(L"A").PhotoPath(), GeoTaggedPhotosFilePath() + L"f97c5d29/a.jpg");
    EXPECT_EQ(WaypointOf(L"B").PhotoPath(), GeoTaggedPhotosFilePath() + L"b8a9f715/a.jpg");
    EXPECT_EQ(WaypointOf(L"C").PhotoPath(), WaypointOf(L"A").PhotoPath());
    EXPECT_EQ(ContentOf(WaypointOf(L"B").PhotoPath()), "two");
    EXPECT_FALSE(win::FileIsReadOnly(WaypointOf(L"B").PhotoPath()));
}

// Both databases gather the same three originals. Erasing the records of one must remove its own
// copies and leave those of the other.
TEST_F(MovingFiles, EachDatabaseGathersFilesOfItsOwn) {
    const std::wstring photo = File(L"a.jpg", "photo");
    const std::wstring raster = File(L"a.jnx", "raster");
    const std::wstring picture = File(L"in/a.png", "picture");
    const KmlGroundOverlays_t parts = {{KmlGroundOverlayId_t("0"), WithFiles({}, picture)}};
    const auto fill = [&](Database_t& database) {
        Waypoint_t waypoint;
        waypoint.PhotoPath(photo);
        database.wpt_insert(Wpt(L"View"), waypoint);
        database.jovl_insert(Raster(L"Air"), RasterOverlay(raster, L"Air"));
        database.kovl_insert(Kml(L"Trip"), KmlOverlay(parts, mFolder + L"in/"), parts);
        database.MergeGeoTaggedPhotosFromTemp();
        database.MergeOverlayImagesFromTemp();
    };
    Database_t other;
    fill(other);
    // The other database was filled first and holds the folder "Trip", so this one has to take
    // "Trip 1".
    fill(mDb);
    EXPECT_EQ(NamesIn(mDb.kovl_find(KmlFilesPath() + L"Trip 1/")), "Trip");

    const auto files = PathsIn(mDb);
    mDb.bulk_erase({Wpt(L"View")}, {}, {}, {Kml(L"Trip")}, {Raster(L"Air")});
    Complete();
    // Erased records can come back as long as the undo history holds them, so their files are
    // expected to be gone only after it is cleared.
    mUndo.clear();
    for (const std::wstring& file : files) {
        EXPECT_FALSE(plat::fs::Exists(Narrow(file))) << file;
    }
    // The count keeps the loop below from passing on an empty list.
    EXPECT_EQ(PathsIn(other).size(), 4u);
    for (const std::wstring& file : PathsIn(other)) {
        EXPECT_TRUE(plat::fs::Exists(Narrow(file))) << file;
    }
}

// The bundle lies below the folder of the current database, yet its files must be copied, because
// the bundle can be removed.
TEST_F(MovingFiles, WhatComesFromAnAdventureIsGathered) {
    const std::wstring bundle = win::CurrentDatabaseFolder() + L"Adventures/1.adb/";
    // Writes the relative name as the content, so that each copy tells which file it came from.
    const auto put = [&](const std::wstring& name) {
        plat::fs::CreateFolders(Narrow(base::file::PathComponents_t(bundle + name).directory));
        EXPECT_FALSE(plat::fs::WriteFile(Narrow(bundle + name), Narrow(name)));
        return bundle + name;
    };
    Waypoint_t view;
    view.PhotoPath(put(L"Photos/a.jpg"));
    mDb.wpt_insert(Wpt(L"View", Type_t::Photo), view);
    mDb.jovl_insert(Raster(L"Air"), RasterOverlay(put(L"JnxFiles/Air.jnx"), L"Air"));
    AddKml(L"Alm", bundle + L"KmlOverlays/Alm/",
           {WithFiles(put(L"KmlOverlays/Alm/Alm.kmz"), put(L"KmlOverlays/Alm/a.png"))});
    mDb.MergeGeoTaggedPhotosFromTemp();
    mDb.MergeOverlayImagesFromTemp();
    // From here on, only copies can supply the contents.
    plat::fs::RemoveAll(Narrow(bundle));

    EXPECT_EQ(ContentOf(WaypointOf(L"View").PhotoPath()), "Photos/a.jpg");
    EXPECT_EQ(ContentOf(JnxFileOf(L"Air")), "JnxFiles/Air.jnx");
    EXPECT_EQ(ContentOf(Part(0).FilePath()), "KmlOverlays/Alm/Alm.kmz");
    EXPECT_EQ(ContentOf(Part(0).ImagePath()), "KmlOverlays/Alm/a.png");
    const auto gathered = PathsIn(mDb);
    mDb.MergeGeoTaggedPhotosFromTemp();
    mDb.MergeOverlayImagesFromTemp();
    EXPECT_EQ(PathsIn(mDb), gathered);
}

// The new name comes from the key, so a.jnx of "Air" becomes Air.jnx. The original stays, hence
// "aa". A missing file keeps its path, and a second move has nothing left to do and returns false.
TEST_F(MovingFiles, JnxFilesMoveUnderTheirKeys) {
    mDb.jovl_insert(Raster(L"Air"), RasterOverlay(File(L"a.jnx", "a")));
    mDb.jovl_insert(Raster(L"Lost"), RasterOverlay(mFolder + L"missing.jnx"));
    EXPECT_TRUE(MoveJovl(mDb, mFolder + L"new/"));
    EXPECT_EQ(JnxFileOf(L"Air"), mFolder + L"new/Air.jnx");
    EXPECT_EQ(JnxFileOf(L"Lost"), mFolder + L"missing.jnx");
    EXPECT_EQ(Content(L"a.jnx") + Content(L"new/Air.jnx"), "aa");
    EXPECT_FALSE(MoveJovl(mDb, mFolder + L"new/"));
}

// A database may come from a stranger, and name any file of the user's.
TEST_F(MovingFiles, OnlyPartsOfOverlaysMove) {
    const std::wstring secret = File(L"id_rsa", "s3cret"), link = mFolder + L"old/a.png";
    // The file has no extension, so it needs the contents of a real picture to be taken for one.
    bin::stringstream png;
    gdi::BlankImage()->ImageToPngStream(png, false);
    const std::wstring downloaded = File(L"old/0BEB892E", png.str());
    // A relative target counts from the folder of the link, so from old/ it leads to id_rsa in
    // mFolder.
    std::filesystem::create_symlink("../id_rsa", Narrow(link));
    mDb.jovl_insert(Raster(L"Air"), RasterOverlay(secret));
    AddKml(L"Plan", mFolder + L"old", {WithFiles(secret, link), WithFiles({}, downloaded)});

    EXPECT_FALSE(MoveJovl(mDb, mFolder + L"new/"));
    // True on account of the downloaded picture alone, which is the only file in the new folder.
    EXPECT_TRUE(MoveKovl(mDb, mFolder + L"new"));
    EXPECT_THAT(Names(L"new"), ::testing::ElementsAre("Plan"));
    EXPECT_THAT(Names(L"new/Plan"), ::testing::ElementsAre("0BEB892E"));

    Waypoint_t view;
    // Gathering photos must leave the path of the link as it is, too.
    view.PhotoPath(link);
    mDb.wpt_insert(Wpt(L"View"), view);
    mDb.MergeGeoTaggedPhotosFromTemp();
    mDb.MergeOverlayImagesFromTemp();
    EXPECT_EQ(mDb.wpt_find(Wpt(L"View"))->second.PhotoPath(), link);
    EXPECT_EQ(JnxFileOf(L"Air"), secret);
}

TEST_F(MovingFiles, KmlOverlaysMoveWithTheirSubFolders) {
    const std::wstring file = File(L"old/doc.kml", "kml");
    File(L"old/sub/a.png", "a");
    KmlGroundOverlay_t awaited = WithFiles(file, {});
    // This picture is still to come, and the move must leave its download pending.
    awaited.ImagePath(mFolder + L"old/later.png", false, true);
    // older/b.png only begins like the folder "old", and old/../out/b.png leads out of it again.
    // Both count as lying outside and go directly into the new folder, as b.png and b1.png.
    AddKml(L"Plan", mFolder + L"old",
           {WithIcon(file, L"sub/a.png"), WithFiles(file, File(L"older/b.png", "b")),
            WithFiles(file, File(L"old/../out/b.png", "out")), awaited});

    EXPECT_TRUE(MoveKovl(mDb, mFolder + L"new"));
    const std::wstring folder = mFolder + L"new/Plan/";
    EXPECT_EQ(NamesIn(mDb.kovl_find(folder)), "Plan");
    EXPECT_THAT(Names(L"new/Plan"), ::testing::ElementsAre("b.png", "b1.png", "doc.kml", "sub"));
    EXPECT_EQ(Part(0).FilePath(), folder + L"doc.kml");
    EXPECT_EQ(Part(0).ImagePath(), folder + L"sub/a.png");
    EXPECT_EQ(ContentOf(Part(1).ImagePath()) + ContentOf(Part(2).ImagePath()), "bout");
    EXPECT_EQ(Part(3).DownloadState(), DownloadState_t::Pending);
    EXPECT_FALSE(MoveKovl(mDb, mFolder + L"new"));

    // Part 0 now has a document of its own in the old folder and no picture, so the next move has
    // to fetch it from there.
    mDb.govl_update(KmlGroundOverlayId_t("0"), WithFiles(File(L"old/0.kml", "0"), {}), false);
    EXPECT_TRUE(MoveKovl(mDb, mFolder + L"third"));  // also without a picture
    EXPECT_EQ(Part(0).FilePath(), mFolder + L"third/Plan/0.kml");
    EXPECT_EQ(ContentOf(Part(2).ImagePath()), "out");
    // The target is a file and cannot hold folders, so nothing moves.
    EXPECT_FALSE(MoveKovl(mDb, File(L"a file", "")));
}
