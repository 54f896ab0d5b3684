// The files of records that were erased or replaced.
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>

#include "GDI/images/image.h"
#include "UDB/data_folders.h"
#include "UDB/database/database_file.h"
#include "UDB/database/merge.h"
#include "UDB/database/testing.h"
#include "UDB/overlays/testing.h"
#include "UDB/testing.h"
#include "UDB/tracks/testing.h"
#include "WIN/files/file_operations.h"
#include "WIN/files/workspace.h"

using namespace udb;
using namespace udb::testing;

namespace {

// Gives the tests files in the workspace, records that name them, and a way to make Undo forget.
// Most tests erase a record, drop what could bring it back, and then look whether its file is
// still there.
class FilesInUse : public DatabaseFixture_t {
protected:
    FilesInUse() {
        for (const wchar_t* side : {L"Thumbnails", L"GeocacheLogs", L"TrackSegments"}) {
            plat::fs::CreateFolders(Narrow(mFolder + side));
        }
    }

    // As it comes from a document, with nothing loaded.
    template <typename Record>
    Record Saved(const Record& record) const {
        // Writing makes the side files, and reading gives a record that refers to them.
        return Read<Record>(Written(record, mDocument), mDocument);
    }

    static std::wstring NewFile(const std::wstring& folder, const std::wstring& name) {
        bin::stringstream png;
        gdi::CoreGraphicsImage_t(gdi::CGImage::Adopt({8, 8})).ImageToPngStream(png, false);
        plat::fs::CreateFolders(Narrow(folder));
        // WriteFile() gives an error, so false means that it worked. The folder needs its slash at
        // the end, as the name is simply appended.
        EXPECT_FALSE(plat::fs::WriteFile(Narrow(folder + name), png.str()));
        return folder + name;
    }

    // Has a photo and one log, so that saving it leaves two side files: a thumbnail and a log. The
    // tests count on that number.
    Waypoint_t CacheWithPhoto(const std::wstring& photo) const {
        Waypoint_t waypoint;
        waypoint.ResetPhotoImage(photo);
        GeocacheData_t cache;
        cache.AddLog({});
        waypoint.GeocacheData(cache);
        return Saved(waypoint);
    }

    // Each reception makes new files in the workspace. Gives the archive.
    std::wstring ReceiveMap(Database_t& database) {
        // The number goes into both the folder and the id of the part, so a second map named
        // "Alps" shares neither files nor ids with the first.
        const std::wstring folder = KmlFilesPath() + std::to_wstring(++mReceivedMaps) + L"/";
        const std::wstring archive = NewFile(folder, L"Alps.kmz");
        const KmlGroundOverlays_t parts{
            {KmlGroundOverlayId_t(std::to_string(mReceivedMaps)),
             GroundOverlay({47, 46, 8, 7, {}}, archive, NewFile(folder, L"map.png"))}};
        database.kovl_insert(Kml(L"Alps"), KmlOverlay(parts, folder), parts);
        return archive;
    }

    // A waypoint "View" with a photo of the workspace. Gives its path.
    std::wstring AddView(const std::wstring& photo) {
        const std::wstring path = NewFile(GeoTaggedPhotosFilePath(), photo);
        Waypoint_t waypoint;
        waypoint.PhotoPath(path);
        mDb.wpt_insert(Wpt(L"View"), waypoint);
        Complete();
        return path;
    }

    void Forget() {
        // A change that is still open must become a step of Undo first, or clearing the steps
        // would miss it. Redo is left as it is; tests that have undone something clear it
        // themselves.
        Complete();
        mUndo.clear();
    }
    std::size_t SideFiles() const {
        return Names(L"Thumbnails").size() + Names(L"GeocacheLogs").size() +
               Names(L"TrackSegments").size();
    }

    const Form_t mDocument{.folder = mFolder};
    int mReceivedMaps = 0;
};

// Plays sticks being plugged in and out: a plain folder stands for the stick, renaming it takes it
// away, and a made-up mount table says which device is there.
class FilesInUseOnSticks : public FilesInUse {
protected:
    FilesInUseOnSticks() {
        setenv("PLAT_MOUNTINFO", Narrow(mFolder + L"mounts").c_str(), 1);
        // The folder must exist before Mount(), which asks for its canonical path.
        std::filesystem::create_directory(mStick);
        Mount("/dev/stick");
    }
    // The variable belongs to the whole process, and later tests need the real table again.
    ~FilesInUseOnSticks() override { unsetenv("PLAT_MOUNTINFO"); }

    void Mount(const std::string& device) const {
        // Two lines in the form of Linux's mountinfo: the root, and the stick as a file system of
        // its own. Only the device name changes between calls, so two sticks differ in nothing
        // else.
        Put(L"mounts", "1 0 8:1 / / rw - ext4 /dev/home rw\n2 1 8:2 / " +
                           std::filesystem::canonical(mStick).string() + " rw - vfat " + device +
                           " rw\n");
    }

    const std::filesystem::path mStick = Narrow(mFolder + L"stick");
};

}  // namespace

TEST_F(FilesInUse, ThoseOfAWaypointGoWithTheLastThatNamesThem) {
    const std::wstring photo = NewFile(GeoTaggedPhotosFilePath(), L"shared.png");
    mDb.wpt_insert(Wpt(L"View", Type_t::Photo), CacheWithPhoto(photo));
    // The same file by a detour. It has to count as the same when files are deleted, though
    // GeoTaggedPhotoIsUsed() compares the text and asks only waypoints of the type Photo. That is
    // why it says no below while the file is still needed.
    mDb.wpt_insert(Wpt(L"Other"),
                   CacheWithPhoto(GeoTaggedPhotosFilePath() + L"../GeotaggedPhotos/./shared.png"));
    AddRoute(L"Trip", {L"View"});
    EXPECT_TRUE(mDb.GeoTaggedPhotoIsUsed(photo));

    mDb.wpt_erase(Wpt(L"View"));  // its copy in the route names all its files
    Forget();
    EXPECT_FALSE(mDb.GeoTaggedPhotoIsUsed(photo));

    mDb.rte_erase(Rte(L"Trip"));
    // View and its copy in the route are gone now, so only the detour of "Other" holds the photo.
    Forget();
    EXPECT_TRUE(win::FileExists(photo));

    mDb.wpt_erase(Wpt(L"Other"));
    Forget();
    EXPECT_EQ(SideFiles(), 4u);  // a copy of the document may name them
    EXPECT_FALSE(win::FileExists(photo));
}

TEST_F(FilesInUse, TheyStayWhileAnyRecordThatNamesThemCanComeBack) {
    const std::wstring photo = NewFile(GeoTaggedPhotosFilePath(), L"twice.png");
    mDb.wpt_insert(Wpt(L"View", Type_t::Photo), CacheWithPhoto(photo));
    AddRoute(L"Trip", {L"View"});
    mDb.wpt_erase(Wpt(L"View"));
    Complete();
    mDb.rte_erase(Rte(L"Trip"));  // and with it the copy
    Complete();
    // Undo keeps a limited number of steps. When the erasure of the waypoint drops out, its claim
    // ends, but the later erasure of the route still holds a copy that names the photo.
    for (const wchar_t* name : {L"A", L"B", L"C", L"D"}) {  // push the first erasure out
        AddWaypoint(name);
        Complete();
    }
    EXPECT_TRUE(win::FileExists(photo));
    Forget();
    EXPECT_FALSE(win::FileExists(photo));
}

TEST_F(FilesInUse, TheyStayWhileAnEarlierStateOfARecordNamesThem) {
    const std::wstring photo = NewFile(GeoTaggedPhotosFilePath(), L"before.png");
    Waypoint_t waypoint;
    waypoint.PhotoPath(photo);
    mDb.wpt_insert(Wpt(L"Erased"), waypoint);
    mDb.wpt_insert(Wpt(L"Changed"), waypoint);
    Complete();
    mUndo.clear();
    mDb.wpt_erase(Wpt(L"Erased"));
    Complete();
    // Now no stored record names the photo: one was erased, and the other lost its path. Only the
    // steps of Undo know of it.
    waypoint.PhotoPath({});
    mDb.wpt_update(Wpt(L"Changed"), waypoint, true);
    Complete();
    for (const wchar_t* name : {L"A", L"B", L"C", L"D"}) {
        AddWaypoint(name);
        Complete();
    }
    // Takes back D, C, B, A and then the change. The erasure before them has dropped out, and the
    // file must have outlived that.
    for (int step = 0; step < 5; ++step) {
        Undo();
    }
    EXPECT_EQ(WaypointOf(L"Changed").PhotoPath(), photo);
    EXPECT_TRUE(win::FileExists(photo));
}

TEST_F(FilesInUse, AMergedOneStaysWhileItsSourceLivesAndWhenTheMergeIsUndone) {
    // Each case has a file name, whether the merge is undone, and whether the source lives on.
    // Either of the two keeps the photo; in the last case neither holds, and it goes.
    const std::tuple<const wchar_t*, bool, bool> cases[] = {
        {L"undone.png", true, false}, {L"shared.png", false, true}, {L"erased.png", false, false}};
    for (const auto& [name, isUndone, sourceLives] : cases) {
        const std::wstring photo = NewFile(GeoTaggedPhotosFilePath(), name);
        auto source = std::make_unique<Database_t>(Name_t(), 8);
        source->wpt_insert(Wpt(L"View", Type_t::Photo), CacheWithPhoto(photo));
        MergeDatabase(*source, mDb, true);
        if (!sourceLives) {
            source.reset();
        }
        // The cast gives both branches the type void, which the conditional operator needs here.
        isUndone ? Undo() : void(mDb.wpt_erase(Wpt(L"View")));
        // Otherwise Redo could bring the merged waypoint back, and its claim alone would keep the
        // file.
        mRedo.clear();
        Forget();
        EXPECT_EQ(win::FileExists(photo), isUndone || sourceLives);
    }
}

TEST_F(FilesInUse, ThoseOfAMapThatIsReceivedAgainGo) {
    const std::wstring ours = ReceiveMap(mDb);
    Complete();
    Database_t other;
    for (const bool isNeededElsewhere : {false, true}) {
        SCOPED_TRACE(isNeededElsewhere);
        std::wstring theirs;
        {
            // Lives only in this block, so that afterwards just "other" can still need the files.
            // In the first round it got nothing, and the received map has no user left.
            Database_t received;
            theirs = ReceiveMap(received);
            if (isNeededElsewhere) {
                MergeDatabase(received, other, true);
            }
            // The database already has a map of this name, so this is the second reception. Its
            // first archive has to survive both rounds.
            MergeDatabase(std::move(received), mDb, true);
        }
        Forget();
        SaveDatabase(mDb, mFolder + L"mine");
        EXPECT_EQ(win::FileExists(theirs), isNeededElsewhere);
        EXPECT_TRUE(win::FileExists(ours));
    }
}

TEST_F(FilesInUse, ThoseOfAMapStayForTheOriginalWhenACopyIsMerged) {
    ReceiveMap(mDb);
    Complete();
    Database_t received;
    const std::wstring theirs = ReceiveMap(received);
    // The copy is gone right after the merge, while the original goes on naming the same files.
    MergeDatabase(Database_t(received), mDb, true);
    auto copy = std::make_unique<Database_t>(received);
    // A copy of a copy, whose forerunner ends with this assignment. What the first shared with the
    // original has to reach the second, or the merge would take the files for its own.
    copy = std::make_unique<Database_t>(*copy);
    MergeDatabase(std::move(*copy), mDb, true);
    copy.reset();
    Forget();
    SaveDatabase(mDb, mFolder + L"mine");
    EXPECT_TRUE(win::FileExists(theirs));
}

TEST_F(FilesInUse, AMergedOneStaysForItsSourceWhenTheMergeIsCutShortAndUndone) {
    const std::wstring photo = NewFile(GeoTaggedPhotosFilePath(), L"cut.png");
    Database_t source(Name_t(), 8);
    source.wpt_insert(Wpt(L"View", Type_t::Photo), CacheWithPhoto(photo));
    RudeObserver_t rude;
    // The observer throws when it is told of the inserted waypoint, in the middle of the merge. By
    // then the files must already be claimed for both databases.
    rude.mRefused = "wpt_insert";
    mDb.Broadcaster().Attach(&rude);
    EXPECT_THROW(MergeDatabase(source, mDb, true), std::runtime_error);
    // Has to go before the next steps, which would otherwise run into it too.
    mDb.Broadcaster().Detach(&rude);
    Complete();
    Undo();
    mRedo.clear();
    Forget();
    EXPECT_TRUE(win::FileExists(photo));
}

TEST_F(FilesInUse, ThoseOfTheWorkspaceStayUntilNoDocumentNamesThem) {
    const std::wstring photo = NewFile(GeoTaggedPhotosFilePath(), L"Düne.png");
    const std::wstring sonar = NewFile(SonarRecordingsFolderPath(), L"echo");
    const std::wstring raster = NewFile(JnxFilesPath(), L"air.jnx");
    const std::wstring picture = NewFile(KmlFilesPath() + L"Trip/", L"a.png");
    // One file for each kind of record: waypoint, track, raster overlay and map. They should come
    // and go together, so the count is 4 or 0.
    const std::wstring files[] = {photo, sonar, raster, picture};
    const auto areThere = [&] {
        return std::ranges::count_if(files, [](const auto& file) { return win::FileExists(file); });
    };
    Waypoint_t waypoint;
    waypoint.PhotoPath(photo);
    Track_t track = TrackOf(RandomWalk(2));
    track.SonarFileName(sonar);
    // The archive is left empty, as a part may name no file it came from.
    const KmlGroundOverlays_t parts = {{KmlGroundOverlayId_t("0"), GroundOverlay({}, {}, picture)}};
    mDb.wpt_insert(Wpt(L"View"), waypoint);
    mDb.trk_insert(Trk(L"Walk"), track);
    mDb.jovl_insert(Raster(L"Air"), RasterOverlay(raster));
    mDb.kovl_insert(Kml(L"Trip"), KmlOverlay(parts, KmlFilesPath() + L"Trip/"), parts);
    AddWaypoint(L"Camp");
    Complete();
    SaveDatabase(mDb, mFolder + L"data");
    // A plain copy of the document, which the program didn't save itself. It has to be found
    // beside the other.
    Put(L"backup", Content(L"data"));

    // A second database made from the document. mDb still has the records, but shares no claims
    // with this one, so from here on only documents and Undo can keep the files.
    const auto opened = OpenDatabase(mFolder + L"data");
    opened->record_to(&mUndo);
    opened->bulk_erase({Wpt(L"View")}, {}, {Trk(L"Walk")}, {Kml(L"Trip")}, {Raster(L"Air")});
    opened->transaction_complete();
    mUndo.clear();
    EXPECT_EQ(areThere(), 4) << "quitting now brings all back";
    SaveDatabase(*opened, mFolder + L"data");
    EXPECT_EQ(areThere(), 4) << "the copy names them";
    plat::fs::Remove(Narrow(mFolder + L"backup"));
    // Nothing has changed in the database since the last save. The files go because those that had
    // to stay were kept in the set and are looked at again.
    SaveDatabase(*opened, mFolder + L"data");
    EXPECT_EQ(areThere(), 0);
    // The emptied folder of the map goes too, but not the one around it that holds all maps.
    EXPECT_FALSE(win::DirectoryExists(KmlFilesPath() + L"Trip"));
    EXPECT_TRUE(win::DirectoryExists(KmlFilesPath()));
}

TEST_F(FilesInUse, ThoseOfTheWorkspaceStayForDocumentsOfAnEarlierRun) {
    const std::wstring photo = NewFile(GeoTaggedPhotosFilePath(), L"earlier.png");
    Waypoint_t waypoint;
    waypoint.PhotoPath(photo);
    mDb.wpt_insert(Wpt(L"View"), waypoint);
    Complete();
    SaveDatabase(mDb, mFolder + L"data");
    const std::string list = Narrow(win::AppWorkspace() + L"DocumentFolders");
    std::string folders;
    plat::fs::ReadFile(list, folders);
    // A line break is put in front of the list so that the first line can match as well, and only
    // a whole line does.
    EXPECT_NE(('\n' + folders).find("\n" + Narrow(mFolder) + "\n"), folders.npos);

    // Written on another system, where a "\\" parts the folders.
    std::string document = Content(L"data");
    // "GeotaggedPhotos" has 15 letters, so this is the slash after it. The name must be recognized
    // with the other separator too.
    document.replace(document.find("GeotaggedPhotos/") + 15, 1, "\\");
    Put(L"earlier/data", document);
    // Adds the folder to the list by hand, as if another run had saved there.
    plat::fs::WriteFile(list, folders + Narrow(mFolder) + "earlier/\n");
    mDb.wpt_erase(Wpt(L"View"));
    Forget();
    SaveDatabase(mDb, mFolder + L"data");
    EXPECT_TRUE(win::FileExists(photo));
    plat::fs::Remove(Narrow(mFolder + L"earlier/data"));
    SaveDatabase(mDb, mFolder + L"data");
    EXPECT_FALSE(win::FileExists(photo));
}

TEST_F(FilesInUse, TheyStayWhileAStickWithADocumentIsUnplugged) {
    // Outside the folder of the test, as it needs another file system. The process number keeps
    // tests that run at the same time apart.
    const std::filesystem::path stick = "/dev/shm/suite-test-" + std::to_string(getpid());
    plat::fs::Status here;
    plat::fs::Status there;
    plat::fs::GetStatus(Narrow(mFolder), here);
    // GetStatus() gives an error if the place is missing. With equal device numbers it would be
    // the same file system, and the test would show nothing.
    if (plat::fs::GetStatus("/dev/shm", there) || here.device == there.device) {
        GTEST_SKIP() << "there is no second file system";
    }
    std::filesystem::create_directory(stick);
    std::filesystem::create_symlink(stick, Narrow(mFolder + L"stick"));
    const std::wstring photo = NewFile(GeoTaggedPhotosFilePath(), L"stick.png");
    Waypoint_t waypoint;
    waypoint.PhotoPath(photo);
    mDb.wpt_insert(Wpt(L"View"), waypoint);
    Complete();
    SaveDatabase(mDb, mFolder + L"stick/data");
    // The link now leads nowhere, as with a stick that was pulled out. Its document can't be read,
    // so the photo must stay.
    std::filesystem::rename(stick, stick.string() + "~");
    mDb.wpt_erase(Wpt(L"View"));
    Forget();
    EXPECT_TRUE(win::FileExists(photo));

    // Where it is mounted, the folder stays. Nobody knows what its documents name.
    plat::fs::Remove(Narrow(win::AppWorkspace() + L"DocumentFolders"));
    // Removes the link, not what it led to. An empty folder takes its place, as an unused mount
    // point would look, and without the list nothing tells what was there.
    std::filesystem::remove(Narrow(mFolder + L"stick"));
    std::filesystem::create_directory(Narrow(mFolder + L"stick"));
    SaveDatabase(mDb, mFolder + L"data");
    EXPECT_TRUE(win::FileExists(photo));
    // The fixture's own folder doesn't contain this one, so it is removed here.
    std::filesystem::remove_all(stick.string() + "~");
}

TEST_F(FilesInUse, TheyStayForABackupThatIsAway) {
    // A line break in the name is a trial for the list of files, which has one entry per line.
    const std::wstring photo = NewFile(GeoTaggedPhotosFilePath(), L"two\nlines.png");
    const std::filesystem::path stick = Narrow(mFolder + L"stick");
    const std::filesystem::path away = Narrow(mFolder + L"away");
    std::filesystem::create_directory(stick);
    Waypoint_t waypoint;
    waypoint.PhotoPath(photo);
    mDb.wpt_insert(Wpt(L"View"), waypoint);
    AddWaypoint(L"Camp");
    Complete();
    SaveDatabase(mDb, mFolder + L"stick/Backup");

    std::filesystem::rename(stick, away);
    mDb.wpt_erase(Wpt(L"View"));
    Forget();
    SaveDatabase(mDb, mFolder + L"data");
    EXPECT_TRUE(win::FileExists(photo));
    // An empty folder must not be taken for one whose backup was deleted.
    std::filesystem::create_directory(stick);
    SaveDatabase(mDb, mFolder + L"data");
    EXPECT_TRUE(win::FileExists(photo)) << "the folder where it is mounted is there, and empty";

    // On POSIX systems a folder can be renamed onto an empty one, so the backup is back in its
    // place.
    std::filesystem::rename(away, stick);
    // Renews the backup after the erasure. When it goes away again, what it named last is what
    // counts, and the photo isn't among that.
    SaveDatabase(mDb, mFolder + L"stick/Backup");
    std::filesystem::remove_all(stick);
    SaveDatabase(mDb, mFolder + L"data");
    EXPECT_FALSE(win::FileExists(photo)) << "the last backup didn't name it";
}

// Both are mounted at one place, and hold a backup under one name.
TEST_F(FilesInUseOnSticks, TheyStayForTheOtherOfTwoSticksThatTakeTurns) {
    const std::wstring photo = AddView(L"/turns.png");  // some callers write two slashes
    const std::wstring map = ReceiveMap(mDb);
    Complete();
    for (const char* device : {"/dev/monday", "/dev/friday"}) {
        // The stick of the round before was renamed away, so the next needs a new folder, and that
        // before Mount() asks for its path.
        std::filesystem::create_directory(mStick);
        Mount(device);
        SaveDatabase(mDb, mFolder + L"stick/Backup");
        // Skips the five characters of "/dev/", so the sticks wait in folders named "monday" and
        // "friday".
        std::filesystem::rename(mStick, Narrow(mFolder) + (device + 5));
    }
    // The mount table needs no change, as "friday" was the last to be entered.
    std::filesystem::rename(Narrow(mFolder + L"friday"), mStick);
    mDb.wpt_erase(Wpt(L"View"));
    mDb.kovl_erase(Kml(L"Alps"));
    Forget();
    // Renews only Friday's backup. Path and name are those of Monday's, but that one still names
    // both files and must not count as replaced.
    SaveDatabase(mDb, mFolder + L"stick/Backup");
    EXPECT_TRUE(win::FileExists(photo));
    EXPECT_TRUE(win::FileExists(map));

    std::filesystem::rename(mStick, Narrow(mFolder + L"friday"));
    std::filesystem::rename(Narrow(mFolder + L"monday"), mStick);
    Mount("/dev/monday");
    // Now Monday's backup is renewed as well, and with it the last mention of the files is gone.
    SaveDatabase(mDb, mFolder + L"stick/Backup");
    EXPECT_FALSE(win::FileExists(photo)) << "neither names it now";
    EXPECT_FALSE(win::FileExists(map));
}

// Beside one that the program renews.
TEST_F(FilesInUseOnSticks, TheyStayForABackupThatTheUserCopiedThere) {
    const std::wstring photo = AddView(L"copied.png");
    SaveDatabase(mDb, mFolder + L"data");
    Put(L"stick/Copy", Content(L"data"));
    // Earlier versions had no list.
    plat::fs::Remove(Narrow(win::AppWorkspace() + L"DocumentFolders"));
    // Saves an empty database beside the copy. The list starts anew with this save, so it must
    // take in what the copy names, although that was never saved by the program.
    SaveDatabase(Database_t(), mFolder + L"stick/Backup");

    std::filesystem::rename(mStick, Narrow(mFolder + L"away"));
    mDb.wpt_erase(Wpt(L"View"));
    Forget();
    // The copy can't be read now, and only what was noted at the save before tells that it needs
    // the photo.
    SaveDatabase(mDb, mFolder + L"data");
    EXPECT_TRUE(win::FileExists(photo));
    std::filesystem::rename(Narrow(mFolder + L"away"), mStick);
    // With the stick back, its folder can be looked at again, and the copy is really gone rather
    // than away.
    plat::fs::Remove(Narrow(mFolder + L"stick/Copy"));
    SaveDatabase(mDb, mFolder + L"data");
    EXPECT_FALSE(win::FileExists(photo));
}

TEST_F(FilesInUse, TheyStayForAFolderThatWasRenamedAndOpenedSince) {
    const std::wstring photo = AddView(L"renamed.png");
    std::filesystem::create_directory(Narrow(mFolder + L"Tours"));
    SaveDatabase(mDb, mFolder + L"Tours/data");
    std::filesystem::rename(Narrow(mFolder + L"Tours"), Narrow(mFolder + L"Tours-2025"));
    // A process of its own, so that nothing it learns stays in memory here. It only opens the
    // document; that alone has to make the new folder known. Leaving by _exit() skips the rest of
    // the test and the clean-up of the fixture.
    if (fork() == 0) {  // an earlier run
        OpenDatabase(mFolder + L"Tours-2025/data");
        _exit(0);
    }
    wait(nullptr);
    std::filesystem::create_directory(Narrow(mFolder + L"Tours"));
    mDb.wpt_erase(Wpt(L"View"));
    Forget();
    // A document under the old path no longer names the photo. The renamed one does, and must not
    // be mistaken for the one just replaced.
    SaveDatabase(mDb, mFolder + L"Tours/data");
    EXPECT_TRUE(win::FileExists(photo));
}

TEST_F(FilesInUse, ProgramsThatSaveAtOnceListAllTheirFolders) {
    Waypoint_t waypoint;
    waypoint.PhotoPath(NewFile(GeoTaggedPhotosFilePath(), L"many.png"));
    mDb.wpt_insert(Wpt(L"View"), waypoint);
    constexpr int cPrograms = 8;
    const auto folder = [this](int program) { return mFolder + std::to_wstring(program) + L"/"; };
    for (int program = 0; program < cPrograms; ++program) {
        std::filesystem::create_directory(Narrow(folder(program)));
        // The children start with the same database and save at the same time, each in its own
        // folder, so they compete for the one list in the workspace.
        if (fork() == 0) {
            SaveDatabase(mDb, folder(program) + L"data");
            _exit(0);
        }
    }
    // Ends when no child is left, as wait() then gives -1. Before that the list may be incomplete.
    while (wait(nullptr) > 0) {
    }
    std::string list;
    plat::fs::ReadFile(Narrow(win::AppWorkspace() + L"DocumentFolders"), list);
    for (int program = 0; program < cPrograms; ++program) {
        // The folder ends with a slash and the path of the file begins with one, so two slashes
        // show where one ends and the other starts. A missing line means that one program
        // overwrote what another had added.
        const std::string line = Narrow(folder(program)) + "/GeotaggedPhotos/many.png\n";
        EXPECT_NE(list.find(line), list.npos) << line;
    }
}

TEST_F(FilesInUse, AFileGoesWhenUndoForgetsAnErasureThatWasSaved) {
    const std::wstring photo = NewFile(GeoTaggedPhotosFilePath(), L"saved.png");
    Waypoint_t waypoint;
    waypoint.PhotoPath(photo);
    mDb.wpt_insert(Wpt(L"View"), waypoint);
    AddWaypoint(L"Camp");
    Complete();
    SaveDatabase(mDb, mFolder + L"data");
    mDb.wpt_erase(Wpt(L"View"));
    Complete();
    // Here the erasure is saved before Undo forgets it, so no further save follows. Clearing Undo
    // has to delete the file by itself.
    SaveDatabase(mDb, mFolder + L"data");
    EXPECT_TRUE(win::FileExists(photo)) << "Undo can bring it back";
    Forget();
    EXPECT_FALSE(win::FileExists(photo));
}

TEST_F(FilesInUse, OnlyADatabaseWithAJournalCleansUpAndOnlyItsOwn) {
    const std::wstring own = NewFile(GeoTaggedPhotosFilePath(), L"own.png");
    const std::wstring foreign = NewFile(mFolder, L"foreign.png");
    mDb.wpt_insert(Wpt(L"Own"), CacheWithPhoto(own));
    mDb.wpt_insert(Wpt(L"Foreign"), CacheWithPhoto(foreign));
    // A copy has no journal, so its Cleanup() returns at once, even though it names the same
    // files.
    Database_t(mDb).Cleanup();
    EXPECT_TRUE(win::FileExists(own));
    mDb.Cleanup();
    EXPECT_EQ(SideFiles(), 4u);
    // The record is still stored, which doesn't protect its file in a clean-up. The foreign photo
    // stays because it lies outside the workspace.
    EXPECT_FALSE(win::FileExists(own));
    EXPECT_TRUE(win::FileExists(foreign));
}

TEST_F(FilesInUse, ARecordingGoesWithTheLastTrackThatNamesIt) {
    const std::wstring sonar = NewFile(SonarRecordingsFolderPath(), L"echo");
    Track_t track = TrackOf(RandomWalk(20));
    track.SonarFileName(sonar);
    const Track_t saved = Saved(track);
    mDb.trk_insert(Trk(L"First"), saved);
    mDb.trk_insert(Trk(L"Twin"), saved);
    // The checks come before each erasure, so the second round shows that the recording outlived
    // the first track.
    for (const wchar_t* erased : {L"First", L"Twin"}) {
        EXPECT_TRUE(win::FileExists(sonar));
        EXPECT_TRUE(mDb.SonarFileIsUsed(sonar));
        mDb.trk_erase(Trk(erased));
        Forget();
    }
    EXPECT_FALSE(win::FileExists(sonar));
    EXPECT_FALSE(mDb.SonarFileIsUsed(sonar));
    // The track was written once and stored twice, so there is one file of points, and it stays
    // like other side files.
    EXPECT_EQ(SideFiles(), 1u);
}

TEST_F(FilesInUse, ASaveCostsNoOtherVersionOfATrackItsPoints) {
    const Track_t original = TrackOf(RandomWalk(250));
    // A reference to the stored entry, so it shows the track as it is after each update and Undo.
    const Track_t& stored = mDb.trk_insert(Trk(L"Walk"), Saved(original))->second;
    const auto shortened = [&] {
        Track_t track = stored;
        // Takes away the first 100 of 250 points, which leaves the 150 expected below.
        track.erase(track.begin(), track.begin() + 100, false);
        return track;
    };
    Complete();

    mDb.trk_update(Trk(L"Walk"), shortened());
    Complete();
    EXPECT_EQ(Saved(stored).size(), 150u);
    Undo();
    // The shorter version was saved in between. Had that replaced the file of the longer one, its
    // points would be lost after this Undo.
    EXPECT_TRUE(Saved(stored).equal(original));

    mDb.SetReadOnly();
    // Read back with nothing loaded, and compared only after the shortened track is saved. Its
    // points are therefore fetched when the other version is already on disk.
    const Track_t onDisk = Saved(stored);
    Saved(mDb.trk_update(Trk(L"Walk"), shortened())->second);
    EXPECT_TRUE(onDisk.equal(original));
}

TEST_F(FilesInUse, OpeningAndSavingInPlaceLeaveTheSideFilesAlone) {
    mDb.wpt_insert(Wpt(L"View"), CacheWithPhoto(NewFile(mFolder, L"view.png")));
    const Track_t track = TrackOf(RandomWalk(20));
    mDb.trk_insert(Trk(L"Walk"), track);
    SaveDatabase(mDb, mFolder + L"data");

    // While it opens and saves they hold nonsense, which would be noticed or replaced.
    std::map<std::wstring, std::string> sound;
    for (const wchar_t* folder : {L"Thumbnails/", L"GeocacheLogs/", L"TrackSegments/"}) {
        // There is one waypoint with a log and one track, so each folder holds a single file.
        const std::wstring name = folder + plat::ReadableWide(Names(folder).at(0));
        sound[name] = Content(name);
        Put(name, "nonsense");
    }
    const auto database = OpenDatabase(mFolder + L"data");
    SaveDatabase(*database, mFolder + L"data");
    // A save that wrote the side files anew could have added some; the loop below shows that it
    // didn't overwrite any either.
    EXPECT_EQ(SideFiles(), 3u);
    for (const auto& [name, content] : sound) {
        EXPECT_EQ(Content(name), "nonsense");
        Put(name, content);
    }
    // The sound contents are back by now. Had opening or saving loaded the nonsense, the points
    // and the thumbnail would be wrong here.
    EXPECT_TRUE(database->trk_begin()->second.equal(track));
    EXPECT_TRUE(database->wpt_begin()->second.Thumbnail().HasImage());
}
