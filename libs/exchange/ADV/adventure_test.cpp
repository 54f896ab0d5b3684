/*
 * Tests adventures through their whole life: made from tracks, recipes or files, edited, undone,
 * written, packed, duplicated and removed. Most tests edit one adventure that the manager holds,
 * close each step with TransactionComplete, and step back and forth through the journal that all
 * adventures share. Results are compared as short texts, such as the waypoints with their metres
 * along the main track, or by reading the files that the adventure names. Manager, journal and
 * adventures folder are shared by all tests, so the fixture empties the folder before a test and
 * the manager after it. Many expected numbers follow from one simple track on the equator, where
 * 0.01° is about 1113.2 m.
 */
#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <random>
#include <regex>

#include "ADV/bundle.h"
#include "ADV/manager.h"
#include "ADV/recipe.h"
#include "ADV/route_calculator.h"
#include "BIN/stringstream.h"
#include "GDI/images/image.h"
#include "UDB/data_folders.h"
#include "UDB/database/database_file.h"
#include "UDB/database/files_in_use.h"
#include "UDB/database/testing.h"
#include "UDB/overlays/testing.h"
#include "UDB/testing.h"
#include "WIN/files/file_operations.h"
#include "WIN/files/workspace.h"
#include "XML/error.h"
#include "ZIP/archive.h"
#include "support/damaged_input.h"
#include "support/full_disk.h"
#include "support/test_folder.h"

namespace adv {
namespace {

using namespace udb::testing;
using ::testing::ElementsAre;
using ::testing::HasSubstr;
using ::testing::Not;
using Type_t = udb::WaypointType_t;

// On the equator, a point every 0.01° and every 9 seconds.
udb::Track_t Line(int legs = 10) {
    // Has one point more than legs. The usual 10 legs give 11 points, 0.1° or 11132 m, and the
    // times 1000 to 1090, which is 90 seconds.
    udb::Track_t track;
    for (int index = 0; index <= legs; ++index) {
        track.push_back(udb::Trackpoint_t(At(0, index * 0.01), glo::Time_t(1000 + index * 9)));
    }
    return track;
}

std::string Read(const std::wstring& path) {
    // Stays when the file can't be read, so a missing file differs from an empty one.
    std::string content = "(missing)";
    plat::fs::ReadFile(plat::ReadableUtf8(path), content);
    return content;
}

void Write(const std::wstring& path, const std::string& content) {
    // The path needs a slash: what stands before the last one is the folder to create.
    plat::fs::CreateFolders(plat::ReadableUtf8(path.substr(0, path.rfind(L'/'))));
    std::ofstream(plat::ReadableUtf8(path)) << content;
}

// Gives each waypoint as its name, @ and its metres, with a space behind it, in the order that the
// adventure keeps. The expected texts therefore end with a space too.
std::string Order(const Adventure_t& adventure) {
    std::string text;
    for (const WaypointOrderItem_t& item : adventure.WaypointOrder()) {
        text +=
            plat::ReadableUtf8(item.mWptId.Name().Str()) + "@" + std::to_string(item.mOrder) + " ";
    }
    return text;
}

// Lists the via points in the order of travel. The route must exist, as the result of the search
// isn't checked.
std::wstring Vias(const Adventure_t& adventure, const std::wstring& name) {
    std::wstring text;
    for (const udb::RouteWaypoint_t& via :
         adventure.Database().rte_find(Rte(name))->second.Vias()) {
        text += via.key.Name().Str() + L" ";
    }
    return text;
}

// The waypoint must exist, and the reference is into the adventure's own database, so it must not
// be used after the adventure is gone.
const udb::Waypoint_t& Waypoint(const Adventure_t& adventure, const std::wstring& name) {
    return adventure.Database().wpt_find(Wpt(name))->second;
}

udb::JnxOverlayDataId_t Raster(const std::wstring& name) {
    return udb::JnxOverlayDataId_t(udb::Name_t(name));
}

// Has the adventure "one" in the manager, and hears the codes of its changes.
class Adventure : public TestFolder_t, protected ManagerObserver_t {
protected:
    Adventure() {
        // Bundles that an earlier test left would otherwise be found under the same ids.
        plat::fs::RemoveAll(Narrow(RootAdventuresFolderPath()));
        mOne = Manager().Add("one", new Adventure_t(Trk(L"Main"), Line(), L"", "one"))->second;
        // Attached only after the adventure was added, so that what is heard doesn't begin with a
        // plus.
        Manager().Attach(*this);
    }
    ~Adventure() override {
        // Detached first, so that clearing the manager can't report to an observer that is being
        // destroyed.
        Manager().Detach(*this);
        Manager().Clear();
    }

    void MetadataUpdated(const Adventure_t&, const MetadataType_t& type) override {
        // Codes are strung together without a separator, so a test can compare a whole sequence of
        // changes at once.
        mHeard += std::to_string(type);
    }
    void AdventureAdded(const Adventure_t&) override { mHeard += "+"; }
    void AdventureDeleted(const std::string&) override { mHeard += "-"; }
    // Empties what was heard as it returns it, so each call tells only what happened since the
    // last one.
    std::string Heard() { return std::exchange(mHeard, {}); }

    // The names in its archive. Of side files, only the folder.
    std::vector<std::wstring> Packed(const Adventure_t& adventure) const {
        adventure.WriteArchive(mFolder + L"one.zip");
        const zip::Archive_t archive(mFolder + L"one.zip", 1'000'000);
        std::vector<std::wstring> names;
        for (const auto& entry : archive.Entries()) {
            // TrackSegments and Thumbnails are the folders meant here. Each file in them still
            // counts as an entry, so three thumbnails give the folder's name three times.
            const bool isSideFile = entry.name.starts_with(L"T");
            names.push_back(isSideFile ? entry.name.substr(0, entry.name.find(L'/')) : entry.name);
        }
        return names;
    }

    // The mark stands behind the picture, and tells the files apart.
    std::wstring Photo(const std::wstring& name, const std::string& mark = "") const {
        bin::stringstream jpeg;
        // All pictures are the same blank one, so without a mark two photos have equal bytes.
        gdi::BlankImage()->ImageToJpgStream(jpeg, false);
        Put(name, jpeg.str() + mark);
        return mFolder + name;
    }

    // As it is after a start of the program: with its large parts still in the side files.
    std::unique_ptr<udb::Database_t> Stored(const udb::Database_t& database) const {
        Put(L"source/data");
        udb::SaveDatabase(database, mFolder + L"source/data");
        return udb::OpenDatabase(mFolder + L"source/data");
    }

    // Stored in a folder, with a track, a photo and an overlay of each kind.
    std::unique_ptr<udb::Database_t> Outing() const {
        udb::Database_t source;
        source.trk_insert(Trk(L"Walk"), Line());
        // At 0.02° of the walk, which is where the 2226 m in ExpectWholeOuting come from.
        udb::Waypoint_t photo(At(0, 0.02));
        photo.ResetPhotoImage(Photo(L"source/a.jpg", "mine"));
        source.wpt_insert(Wpt(L"View"), photo);
        source.rte_insert_noAutoname(Rte(L"Trip"), RouteThrough(source, {L"View"}));
        Put(L"source/a.jnx", "tiles");
        source.jovl_insert(Raster(L"Sky"), RasterOverlay(mFolder + L"source/a.jnx"));
        // One file serves as tiles for both kinds of overlay. The second ground overlay has no
        // files at all, and must not hinder the copying of the first.
        const udb::KmlGroundOverlays_t ground{
            {udb::KmlGroundOverlayId_t("g"),
             GroundOverlay({1, 0, 1, 0, {}}, mFolder + L"source/a.jnx",
                           Photo(L"source/g.jpg", "ground"))},
            {udb::KmlGroundOverlayId_t("without a picture"), GroundOverlay()}};
        source.kovl_insert(udb::KmlOverlayDataId_t(udb::Name_t(L"Map")),
                           KmlOverlay(ground, mFolder + L"source/"), ground);
        return Stored(source);
    }

    static void ExpectWholeOuting(const Adventure_t& read) {
        const udb::Database_t& database = read.Database();
        // Holds for any adventure whose main track is the usual line, be it the walk itself or the
        // fixture's own track: 0.02° is 2226.4 m, cut to whole metres.
        EXPECT_EQ("View@2226 ", Order(read));
        EXPECT_EQ(Wpt(L"View"), read.CoverPhotoId().GetValue());
        EXPECT_EQ(L"View ", Vias(read, L"Trip"));
        // A track point past the first, to see that the times were read along with the positions.
        EXPECT_TRUE(database.trk_find(Trk(L"Walk"))->second[3].Time.IsKnown());
        EXPECT_THAT(Read(Waypoint(read, L"View").PhotoPath()), HasSubstr("mine"));
        EXPECT_TRUE(Waypoint(read, L"View").Thumbnail().HasImage());
        EXPECT_EQ("tiles", Read(database.jovl_begin()->second.JnxFilePath().GetValue()));
        // The ground overlay with the picture comes first, because its id sorts before that of the
        // one without.
        EXPECT_THAT(Read(database.GroundOverlays().begin()->second.ImagePath()),
                    HasSubstr("ground"));
    }

    void ForgetAllEdits() {
        for (int edit = 0; edit < 6; ++edit) {
            // Each title differs from the one before, since setting an equal title changes nothing
            // and would leave no edit to record.
            mOne->Title(std::to_wstring(edit));
            mOne->TransactionComplete();
        }
    }

    const std::wstring mBundle = RoutalisAdventureBundlePath("one");
    AdventurePtr_t mOne;
    std::string mHeard;
};

TEST_F(Adventure, MergesWhatStandsBesideARouteWithoutViaPoints) {
    // The route is written into the file directly. The waypoint is added only after opening, and
    // must arrive although the route has nothing to go through.
    Put(L"data", udb::testing::FileWith('R', Rte(L"None"), udb::Route_t()));
    const auto source = udb::OpenDatabase(mFolder + L"data");
    source->wpt_insert(Wpt(L"Camp"), {});
    mOne->Merge(*source);
    EXPECT_TRUE(mOne->Database().Waypoints().contains(Wpt(L"Camp")));
}

// Shows the rules for a place in the order. A known time counts before the position, otherwise the
// nearest track point does, and a waypoint far from the track goes to the end. Map points are left
// out.
TEST_F(Adventure, OrdersItsWaypointsByTimeOrPlace) {
    udb::Database_t source;
    source.wpt_insert(Wpt(L"Far"), udb::Waypoint_t(At(20, 0)));
    source.wpt_insert(Wpt(L"Near"), udb::Waypoint_t(At(0.001, 0.0702)));
    source.wpt_insert(Wpt(L"Feature", Type_t::MapPoint), udb::Waypoint_t(At(0, 0)));
    udb::Waypoint_t timed(At(0, 0.03));
    // 27 seconds after the start is the fourth point, at 0.03°, so 3339 m.
    timed.CreationTime(glo::Time_t(1027));
    source.wpt_insert(Wpt(L"Timed"), timed);
    mOne->Merge(source);
    // The length is rounded, while the places in the order are cut: 11131.9 m gives 11132 here and
    // 11131 for the waypoint at the end.
    EXPECT_EQ(11132u, mOne->Length());
    // Near lies at 0.0702°, which would be 7814 m, but it takes the distance of the track point at
    // 0.07°, 7792 m.
    EXPECT_EQ("Timed@3339 Near@7792 Far@11131 ", Order(*mOne));

    // Names are found without regard to case. The rename keeps the place in the order, whereas the
    // new position of Far moves it from the end to 1113 m.
    mOne->RenameAnnotation(L"near", L"Close");
    mOne->UpdateWaypoint(Wpt(L"Far"), udb::Waypoint_t(At(0, 0.01)));
    mOne->Remove({Wpt(L"Timed")}, {}, {}, {}, {});
    EXPECT_EQ("Far@1113 Close@7792 ", Order(*mOne));
    // After 10 seconds the walk is between the points of 9 and 18 seconds, and the later one
    // counts, at 0.02°. The track ends after 90 seconds, so 91 has no answer.
    EXPECT_NEAR(2226.4, mOne->FindDistanceIntoMainTrackByTime(glo::TimeSpan_t(10)).GetValue(), 0.1);
    EXPECT_FALSE(mOne->FindDistanceIntoMainTrackByTime(glo::TimeSpan_t(91)).IsKnown());
}

TEST_F(Adventure, UndoesMetadataWithAllThatFollowsFromIt) {
    // The name is taken, so this track becomes "Main 001". It is only 0.02° long, which lets the
    // later change of main track show in the length and in the order.
    mOne->AddTrack(Trk(L"Main"), Line(2));
    mOne->AddAnnotation(L"Note", At(0, 0.1), L"");
    mOne->TransactionComplete();
    // Drops the codes of the preparation.
    Heard();
    mOne->Title(L"New");
    // An equal title is no change: it is neither heard nor needs an Undo of its own.
    mOne->Title(L"New");
    mOne->TransactionComplete();
    mOne->MainTrackId(Trk(L"Main 001"));
    mOne->TransactionComplete();
    EXPECT_EQ("Note@2226 ", Order(*mOne));
    // The main track is recognized in other letter case too, and RemoveTrack refuses it.
    EXPECT_THROW(mOne->RemoveTrack(Trk(L"MAIN 001")), CannotRemoveMainTrack_t);

    jnl::Superjournal().Undo();
    jnl::Superjournal().Undo();
    EXPECT_EQ(L"New Adventure", mOne->Title());
    EXPECT_EQ(11132u, mOne->Length());
    EXPECT_EQ("Note@11131 ", Order(*mOne));
    jnl::Superjournal().Redo();
    EXPECT_EQ(L"New", mOne->Title());
    // The title has code 2 and the main track 0. They are heard once each when set, in reverse
    // when undone, and the title once more for Redo.
    EXPECT_EQ("20022", Heard());

    // A new edit ends the chance of Redo at once, before its transaction is complete. Rolling back
    // then takes away the tag itself.
    mOne->Tags({L"a"});
    EXPECT_TRUE(mOne->IsRedoEmpty());
    mOne->RollbackTransaction();
    EXPECT_THAT(mOne->Tags(), ElementsAre());
}

TEST_F(Adventure, UndoneErasuresAndRenamesLeaveAllAsItWas) {
    mOne->AddPhoto(L"A", At(0, 0.05), Photo(L"a.jpg"), L"");
    mOne->AddPhoto(L"B", At(0, 0.02), Photo(L"a.jpg"), L"");
    // Named explicitly, so that Undo has a choice of the user to bring back and not just the first
    // photo at hand.
    mOne->CoverPhotoId(Wpt(L"B"));
    mOne->AddTrack(Trk(L"Side"), Line(1));
    mOne->TransactionComplete();
    // The edits take away the cover, all photos, the main track, or both, so each makes the
    // adventure choose anew or do without. The rename must carry the main track along.
    const std::function<void()> edits[] = {
        [&] { mOne->RemovePhoto(L"B"); },
        [&] {
            mOne->Remove({Wpt(L"A"), Wpt(L"B")}, {}, {}, {}, {});
        },
        [&] {
            mOne->Remove({}, {}, {Trk(L"Main")}, {}, {});
            mOne->AddTrack(Trk(L"New"), Line(2));
        },
        [&] {
            mOne->Remove({Wpt(L"A"), Wpt(L"B")}, {}, {Trk(L"Main")}, {}, {});
        },
        [&] { mOne->RenameTrack(Trk(L"Main"), Trk(L"New")); },
    };
    for (const auto& edit : edits) {
        edit();
        mOne->TransactionComplete();
        const AdventureMetadata_t after = mOne->Metadata();
        // The second round shows that Redo leaves behind all that another Undo needs.
        for (int round = 0; round < 2; ++round) {
            jnl::Superjournal().Undo();
            EXPECT_EQ(L"B", mOne->CoverPhotoId().GetValue().Name().Str());
            EXPECT_EQ(L"Main", mOne->MainTrackId().Name().Str());
            EXPECT_EQ(11132u, mOne->Length());
            EXPECT_EQ("B@2226 A@5565 ", Order(*mOne));
            jnl::Superjournal().Redo();
            EXPECT_EQ(after, mOne->Metadata());
        }
        // Takes the edit back for good, so that each one starts from the same state.
        jnl::Superjournal().Undo();
    }
}

// On few names, so that covers and main tracks come and go.
TEST_F(Adventure, UndoAndRedoRestoreAllThatFollows) {
    std::mt19937 random(1);
    const std::wstring photo = Photo(L"a.jpg");
    const auto below = [&](std::size_t limit) { return random() % limit; };
    // Six names, but only three when case is ignored, so edits often meet an existing name or one
    // that is spelled slightly differently.
    const auto name = [&] { return std::wstring(1, L"ABCabc"[below(6)]); };
    const std::function<void()> edits[] = {
        [&] { mOne->AddPhoto(name(), At(0, 0.01 * below(9)), photo, L""); },
        [&] { mOne->RemovePhoto(name()); },
        [&] {
            mOne->Remove({Wpt(name()), Wpt(name())}, {}, {Trk(name())}, {}, {});
        },
        [&] { mOne->RenameWaypoint(Wpt(name()), Wpt(name(), Type_t::Photo)); },
        [&] { mOne->CoverPhotoId(Wpt(name(), Type_t::Photo)); },
        [&] { mOne->AddTrack(Trk(name()), Line(1 + below(4))); },
        [&] { mOne->RenameTrack(Trk(name()), Trk(name())); },
        [&] { mOne->MainTrackId(Trk(name())); },
        [&] { mOne->Title(name()); },
    };
    // Puts into one text what the user sets and what is derived from it, so one comparison also
    // catches a stale length or order.
    const auto state = [&] {
        const auto& cover = mOne->CoverPhotoId();
        std::string text = Narrow(mOne->Title() + L" " + mOne->MainTrackId().Name().Str() + L" " +
                                  (cover.IsKnown() ? cover.GetValue().Name().Str() : L"-")) +
                           " " + NamesIn(mOne->Database().Waypoints()) + " " +
                           NamesIn(mOne->Database().Tracks());
        if (mOne->HasMainTrack()) {  // else they may be those of an earlier one
            text += " " + std::to_string(mOne->Length());
            for (const auto& [key, waypoint] : mOne->Database().Waypoints()) {
                text += "@" + std::to_string(mOne->OrderForWaypoint(key));
            }
        }
        return text;
    };
    mOne->ClearUndoJournal();  // or it would go as well
    std::vector<std::string> past;
    for (int round = 0; round < 300 && !HasFailure(); ++round) {
        SCOPED_TRACE(round);
        // Holds the state before each transaction, with the latest at the back, so that it matches
        // the journal step by step.
        past.push_back(state());
        // One to three edits share a transaction, and a single Undo must take back all of them.
        for (std::size_t count = 1 + below(3); count > 0; --count) {
            edits[below(std::size(edits))]();
        }
        mOne->TransactionComplete();
        const std::string present = state();
        // Here it can't be told whether the transaction left something to undo, as the edits may
        // have done nothing or cancelled each other. Both histories start anew, or they would be
        // out of step.
        if (present == past.back()) {
            past.clear();
            mOne->ClearUndoJournal();
        } else if (below(2) == 0) {
            jnl::Superjournal().Undo();
            EXPECT_EQ(state(), past.back());
            jnl::Superjournal().Redo();
            EXPECT_EQ(state(), present);
            // Goes back further, two times in three. Each step drops the state it has reached,
            // because the next round puts the current one in again. The journal may hold fewer
            // steps than the list, so it decides when to stop.
            for (; !mOne->IsUndoEmpty() && below(3) != 0; past.pop_back()) {
                jnl::Superjournal().Undo();
                EXPECT_EQ(state(), past.back());
            }
        }
    }
}

TEST_F(Adventure, JournalsNeitherItsMakingNorABulkImport) {
    EXPECT_TRUE(Adventure_t(Trk(L"Main"), Line(), L"", "two").IsUndoEmpty());
    const Adventure_t bulk("two", mFolder + L"a/b");
    // A copy of an adventure made with just an id and a folder records no edits either. Its first
    // track still becomes the main one, hence the length.
    Adventure_t copy(bulk);
    copy.AddTrack(Trk(L"First"), Line());
    EXPECT_TRUE(copy.IsUndoEmpty());
    EXPECT_EQ(11132u, copy.Length());
    // The photos folder is reckoned from the adventure's folder, two levels up, and the path isn't
    // shortened.
    EXPECT_EQ(mFolder + L"a/b/../../photos-cache/", copy.PhotosFolderPath());
}

TEST_F(Adventure, RecordsAsBeforeAfterAnUndoThatThrows) {
    // With the manager empty, undoing the deletion can't find the adventure and throws.
    Manager().Clear();
    mOne->Title(L"First");
    mOne->IsDeleted(true);
    EXPECT_THROW(mOne->Undo(), KeyNotFound_t);
    mOne->ClearUndoJournal();
    // Had the failed Undo left the journal in the middle of its work, this edit would be lost or
    // land among those to redo.
    mOne->Title(L"Second");
    EXPECT_FALSE(mOne->IsUndoEmpty());
    EXPECT_TRUE(mOne->IsRedoEmpty());
}

TEST_F(Adventure, KeepsEveryPhoto) {
    mOne->AddPhoto(L"B", {}, Photo(L"1/a.jpg", "first"), L"");
    // Both name and file name are taken by the first photo. The second gets a number, and AddPhoto
    // returns the name that was really used.
    EXPECT_EQ(L"B1", mOne->AddPhoto(L"B", {}, Photo(L"2/a.jpg", "second"), L"").Name().Str());
    mOne->AddPhoto(L"A", {}, mFolder + L"missing.jpg", L"");
    // A file that can't be copied doesn't prevent the photo. The path stays as it was given.
    EXPECT_EQ(mFolder + L"missing.jpg", Waypoint(*mOne, L"A").PhotoPath());

    // The three files have the same name in different folders, so a copy by name alone would
    // overwrite the picture of B.
    mOne->UpdatePhoto(L"B1", Photo(L"3/a.jpg", "third"), L"");
    EXPECT_THAT(Read(Waypoint(*mOne, L"B").PhotoPath()), HasSubstr("first"));
    EXPECT_THAT(Read(Waypoint(*mOne, L"B1").PhotoPath()), HasSubstr("third"));
    mOne->UpdatePhoto(L"B", Photo(L"4/a.jpg", "fourth"), L"");
    const std::wstring fourth = Waypoint(*mOne, L"B").PhotoPath();
    EXPECT_THAT(Read(fourth), HasSubstr("fourth"));
    // Neither its own picture nor a missing file replaces the picture. The caption changes alone.
    for (const std::wstring& path : {fourth, mFolder + L"missing.jpg"}) {
        mOne->UpdatePhoto(L"B", path, L"Only this changes");
        EXPECT_EQ(fourth, Waypoint(*mOne, L"B").PhotoPath());
    }

    mOne->RemovePhoto(L"b");
    // The removed photo was the cover, so another photo takes over.
    EXPECT_EQ(Wpt(L"B1"), mOne->CoverPhotoId().GetValue());
    ForgetAllEdits();
    EXPECT_THAT(Read(fourth), HasSubstr("fourth"));
    EXPECT_THAT(Read(mBundle + L"Photos/a.jpg"), HasSubstr("first"));  // the saved one names it
}

// The camera's clock may be read in another time zone by now.
TEST_F(Adventure, APhotoKeepsTheTimeThatIsKnownOfIt) {
    udb::Waypoint_t taken(At(0, 0.05));
    taken.PhotoPath(Photo(L"a.jpg"));
    // Time and position disagree on purpose: the time gives 2226 m, the position at 0.05° gives
    // 5565 m. The order shows which was used.
    taken.CreationTime(glo::Time_t(1018));  // when the walk was at 0.02°
    mOne->AddWaypoint(Wpt(L"Photo", Type_t::Photo), taken);
    mOne->AddWaypoint(Wpt(L"Note"), taken);  // was written down then, with any picture
    EXPECT_EQ("Photo@2226 Note@5565 ", Order(*mOne));
    taken.TimeStamp(taken.CreationTime());  // that of a file which doesn't tell the photo's
    mOne->AddWaypoint(Wpt(L"Received", Type_t::Photo), taken);
    // The given time wasn't trusted, so a later one was taken in its place.
    EXPECT_LT(1018, Waypoint(*mOne, L"Received").CreationTime().GetValue().Seconds());

    // The same path means the same picture, so its time stays. Another picture, two lines on,
    // brings a time of its own.
    mOne->UpdatePhoto(L"Photo", Waypoint(*mOne, L"Photo").PhotoPath(), L"Seen");
    EXPECT_EQ(1018, Waypoint(*mOne, L"Photo").CreationTime().GetValue().Seconds());
    mOne->UpdatePhoto(L"Photo", Photo(L"b.jpg"), L"Seen");
    EXPECT_LT(1018, Waypoint(*mOne, L"Photo").CreationTime().GetValue().Seconds());
}

TEST_F(Adventure, UndoBringsAReplacedPhotoBack) {
    mOne->AddPhoto(L"Hut", {}, Photo(L"a.jpg", "first"), L"");
    mOne->TransactionComplete();
    mOne->Write();
    // The new file has the old one's name. Writing in between must neither overwrite nor remove
    // the first picture, as Undo still needs it.
    mOne->UpdatePhoto(L"Hut", Photo(L"edited/a.jpg", "second"), L"");
    mOne->TransactionComplete();
    mOne->Write();
    EXPECT_THAT(Read(Waypoint(*mOne, L"Hut").PhotoPath()), HasSubstr("second"));
    jnl::Superjournal().Undo();
    EXPECT_THAT(Read(Waypoint(*mOne, L"Hut").PhotoPath()), HasSubstr("first"));
}

// As devices name them.
TEST_F(Adventure, IsFoundWholeWhateverItsNamesHold) {
    // XML can't hold these control characters, and the two tracks differ in nothing else. Their
    // lengths, 10 and 20 legs, can still tell them apart.
    const std::wstring main = L"Tour\x01 A", other = L"Tour\x02 A", photo = L"Hut\x7\x7";
    Adventure_t made(Trk(main), Line(), L"", "odd");
    made.AddTrack(Trk(other), Line(20));
    made.AddAnnotation(L"Note\x1F", At(0, 0.05), L"");
    made.AddPhoto(L"Other", At(0, 0.01), Photo(L"b.jpg"), L"");
    made.AddPhoto(photo, At(0, 0.02), Photo(L"a.jpg"), L"");
    made.CoverPhotoId(Wpt(photo, Type_t::Photo));
    made.Write();

    const Adventure_t read(made.RootFolderPath());
    EXPECT_EQ(main, read.MainTrackId().Name().Str());
    EXPECT_EQ(photo, read.CoverPhotoId().GetValue().Name().Str());
    EXPECT_EQ(Order(made), Order(read));
    // Finding the names again by other means must not count as a change.
    EXPECT_FALSE(read.Dirty());
}

// The database takes its place before the metadata.
TEST_F(Adventure, SurvivesAKillBetweenItsTwoFiles) {
    // Writes both files, then puts the earlier metadata back beside the new database, just as if
    // the program had ended between the two. Returns the adventure as it is opened from that.
    const auto changeAndKill = [&](const std::function<void()>& change) {
        mOne->Write();
        const std::string metadata = Read(mBundle + L"metadata.adv");
        change();
        mOne->Write();
        Write(mBundle + L"metadata.adv", metadata);
        return Adventure_t(mBundle);
    };
    // A second track, so that the main one can't be found merely by being the only one.
    mOne->AddTrack(Trk(L"Longer"), Line(30));
    mOne->AddPhoto(L"A", {}, Photo(L"a.jpg"), L"");
    mOne->AddPhoto(L"B", {}, Photo(L"b.jpg"), L"");
    const Adventure_t renamed = changeAndKill([&] {
        mOne->RenameTrack(Trk(L"Main"), Trk(L"Way"));
        mOne->RemovePhoto(L"A");
        mOne->AddAnnotation(L"Note", At(0, 0.05), L"");
    });
    // The metadata still says Main, which is gone, but its 11132 m fit the renamed track. The
    // removed cover gives way to the photo that is left, and the note gets its place although the
    // metadata doesn't list it.
    EXPECT_EQ(L"Way", renamed.MainTrackId().Name().Str());
    EXPECT_EQ(L"B", renamed.CoverPhotoId().GetValue().Name().Str());
    EXPECT_EQ(Order(*mOne), Order(renamed));
    // What was found differs from the metadata on disk, so it has to be written again.
    EXPECT_TRUE(renamed.Dirty());

    Adventure_t changed = changeAndKill([&] {
        mOne->RenameTrack(Trk(L"Way"), Trk(L"Main"));
        // Now neither the name Way nor its length fits a track: Main has shrunk to 2226 m, and
        // Longer is chosen.
        mOne->UpdateTrack(Trk(L"Main"), Line(2));
    });
    EXPECT_EQ(L"Longer", changed.MainTrackId().Name().Str());
    const std::string order = Order(changed);
    // The same points again, so an order that was measured along the chosen track stays as it is.
    // One left from the old metadata would change.
    changed.UpdateTrack(Trk(L"Longer"), Line(30));  // measures anew
    EXPECT_EQ(Order(changed), order);
}

// Older versions wrote the length of a track with the gaps between its segments.
TEST_F(Adventure, KnowsItsMainTrackByALengthWithGaps) {
    udb::Track_t walks = Line(2);
    udb::Trackpoint_t start(At(0, 1));
    // The jump from 0.02° to 1° is a gap. Walked are 0.02° and 0.01°, together 0.03°, while the
    // distance with the gap is 1.01°.
    start.NewSegment = true;
    walks.push_back(start);
    walks.push_back(udb::Trackpoint_t(At(0, 1.01)));
    mOne->AddTrack(Trk(L"Walks"), walks);
    // A decoy, so that taking the longest track would fail.
    mOne->AddTrack(Trk(L"Longer"), Line(300));
    mOne->Write();
    for (const char* length : {"3340", "112433"}) {  // 0.03° and 1.01° of the equator
        std::string metadata = Read(mBundle + L"metadata.adv");
        metadata = std::regex_replace(metadata, std::regex("<Distance>[0-9]+"),
                                      std::string("<Distance>") + length);
        // Without a valid name only the length can identify the track. The second round finds the
        // name already replaced and changes just the length.
        metadata =
            std::regex_replace(metadata, std::regex("<MainTrackId>Main"), "<MainTrackId>Gone");
        Write(mBundle + L"metadata.adv", metadata);
        EXPECT_EQ(L"Walks", Adventure_t(mBundle).MainTrackId().Name().Str()) << length;
    }
}

TEST_F(Adventure, PacksOnlyWhatBelongsToIt) {
    // Each photo is named for what happens to it below. Files stay in the folder after their
    // photos are removed, so packing must decide which of them still belong.
    for (const wchar_t* name :
         {L"shown", L"removed", L"linked", L"listed", L"replaced", L"d\u00FCne"}) {
        mOne->AddPhoto(name, {}, Photo(std::wstring(name) + L".jpg"), L"");
    }
    mOne->AddTrack(Trk(L"Secret"), Line());
    mOne->Write();

    Adventure_t opened(mBundle);
    opened.RemoveTrack(Trk(L"Secret"));
    for (const wchar_t* name : {L"removed", L"linked", L"listed"}) {
        opened.RemovePhoto(name);
    }
    opened.UpdatePhoto(L"replaced", Photo(L"new.jpg"), L"");
    udb::Waypoint_t camp;
    // The link is into another folder and has an encoded letter, as %65 is e. It still claims
    // linked.jpg, although the photo of that name was removed.
    camp.Links(udb::Links_t({L"http://h/", L"file:///elsewhere/Photos/link%65d.jpg"}));
    opened.AddWaypoint(Wpt(L"Camp"), camp);
    // This entry alone keeps listed.jpg. The annotation of the same name, added next, claims no
    // file.
    opened.AddUserDataFilePath({gcDeviceDataTypeGeotaggedPhotos, L"listed.jpg"});
    opened.AddAnnotation(L"listed", {}, L"has no photo of its own");
    Write(mBundle + L"notes.txt", "mine");
    Write(mBundle + L"Photos/shown.xmp", "also mine");
    // The name now has a separate accent and capitals in its ending, but the photo must still be
    // recognized and packed under the name on disk.
    std::filesystem::rename(Narrow(mBundle + L"Photos/d\u00FCne.jpg"),
                            Narrow(mBundle + L"Photos/Du\u0308ne.JPG"));  // by another system
    // Has the name of a removed photo but stands in another folder, so it is packed.
    Write(mBundle + L"KmlOverlays/Old/removed.jpg", "an overlay's");
    Write(mBundle + L"Photos/.20-1.new", "left by a killed program");
    Write(mBundle + L".20-2.new", "being written");
    // Dated far back, unlike the other unfinished file. Neither is packed, but only the old one is
    // deleted.
    plat::fs::SetModified(Narrow(mBundle + L"Photos/.20-1.new"), 1e9);
    EXPECT_THAT(Packed(opened),
                ::testing::UnorderedElementsAre(
                    L"metadata.adv", L"data.udb", L"notes.txt", L"KmlOverlays/Old/removed.jpg",
                    L"Photos/shown.jpg", L"Photos/shown.xmp", L"Photos/Du\u0308ne.JPG",
                    L"Photos/linked.jpg", L"Photos/listed.jpg", L"Photos/new.jpg", L"TrackSegments",
                    L"Thumbnails", L"Thumbnails", L"Thumbnails"));
    EXPECT_EQ("(missing)", Read(mBundle + L"Photos/.20-1.new"));
    EXPECT_EQ("being written", Read(mBundle + L".20-2.new"));
    EXPECT_NE("(missing)", Read(mBundle + L"Photos/removed.jpg"));  // for Undo
}

TEST_F(Adventure, PacksNoOlderPhotoInPlaceOfOneThatDidNotFit) {
    mOne->AddPhoto(L"Hut", {}, Photo(L"hut.jpg"), L"");
    const std::wstring edited = Photo(L"edited/hut.jpg", std::string(200'000, ' '));
    {
        // The new picture has over 200,000 bytes and can't be copied within this limit. The limit
        // ends with the block, so that the archive can be written.
        const FullDisk_t full(100'000);
        mOne->UpdatePhoto(L"Hut", edited, L"");
    }
    // The photo then names the file where it came from, and the bundle's older hut.jpg must not
    // pass for it.
    EXPECT_EQ(edited, Waypoint(*mOne, L"Hut").PhotoPath());
    EXPECT_THAT(Packed(*mOne), Not(::testing::Contains(L"Photos/hut.jpg")));
}

TEST_F(Adventure, PacksNoOlderPhotoThatIsSpelledAlmostAlike) {
    // These names differ from later ones only in case or in how the ü is composed. Some file
    // systems take such names for the same file, so comparing them loosely would pack an older
    // picture.
    mOne->AddPhoto(L"Hut", {}, Photo(L"IMG_1.JPG"), L"");
    mOne->AddPhoto(L"Lake", {}, Photo(L"d\u00FCne.jpg"), L"");
    mOne->AddPhoto(L"Peak", {}, Photo(L"Img_1.jpg"), L"");
    mOne->TransactionComplete();
    mOne->UpdatePhoto(L"Hut", Photo(L"IMG_1.jpg"), L"");
    mOne->UpdatePhoto(L"Lake", Photo(L"du\u0308ne.jpg"), L"");
    mOne->RemovePhoto(L"Peak");
    mOne->TransactionComplete();
    const auto photos = [&] {
        std::vector<std::wstring> names = Packed(*mOne);
        std::erase_if(names, [](const auto& name) { return !name.starts_with(L"Photos/"); });
        return names;
    };
    EXPECT_THAT(photos(),
                ::testing::UnorderedElementsAre(L"Photos/IMG_1.jpg", L"Photos/du\u0308ne.jpg"));
    // One Undo takes back both updates and the removal, and the archive has the former spellings
    // again.
    jnl::Superjournal().Undo();
    EXPECT_THAT(photos(), ::testing::UnorderedElementsAre(
                              L"Photos/IMG_1.JPG", L"Photos/d\u00FCne.jpg", L"Photos/Img_1.jpg"));
}

TEST_F(Adventure, MergesRoutesThroughRenamedWaypoints) {
    mOne->AddWaypoint(Wpt(L"A"), udb::Waypoint_t(At(0, 0)));
    udb::Database_t source;
    source.wpt_insert(Wpt(L"A"), udb::Waypoint_t(At(1, 0)));
    source.wpt_insert(Wpt(L"A1"), udb::Waypoint_t(At(2, 0)));
    source.rte_insert_noAutoname(Rte(L"Trip"), RouteThrough(source, {L"A", L"A1"}));
    mOne->Merge(source);
    // A is taken by a waypoint elsewhere, and A1 by the source itself, so the newcomer becomes A2.
    // The route must follow that rename and not lead to the old A.
    EXPECT_EQ(L"A2 A1 ", Vias(*mOne, L"Trip"));
    EXPECT_EQ(At(1, 0), Waypoint(*mOne, L"A2").Position());

    udb::RouteId_t key = Rte(L"Trip");
    // The name Trip is taken as well. AddRoute writes the new name into the key, which the next
    // line needs to find the route.
    mOne->AddRoute(key, RouteThrough(mOne->Database(), {L"A", L"A1"}), mOne->Database());
    EXPECT_EQ(L"A A1 ", Vias(*mOne, key.Name().Str()));
    EXPECT_EQ(3u, mOne->Database().Waypoints().size());

    source.wpt_insert(Wpt(L"B"), {});
    source.wpt_insert(Wpt(L"C"), {});
    const udb::Route_t beyond = RouteThrough(source, {L"B", L"C"});
    // The route still leads to C, which its source no longer has.
    source.wpt_erase(Wpt(L"C"));
    EXPECT_THROW(mOne->AddRoute(Rte(L"Other"), beyond, source), udb::KeyNotFound_t);
    mOne->UpdateRoute(key, beyond, source);
    // UpdateRoute accepts the route that AddRoute refused, and neither of them leaves B or C
    // behind.
    EXPECT_EQ(3u, mOne->Database().Waypoints().size());
}

TEST_F(Adventure, TakesWhatItHasNoSecondTime) {
    udb::Waypoint_t photo(At(2, 0));
    photo.ResetPhotoImage(Photo(L"hut.jpg"));
    udb::Waypoint_t note(At(3, 0), L"Steep", {}, {}, udb::Symbol_t{10});
    note.Altitude(500);
    udb::Database_t source;
    source.wpt_insert(Wpt(L"Hut"), udb::Waypoint_t(At(1, 0)));
    source.wpt_insert(Wpt(L"Photo", udb::WaypointType_t::Photo), photo);
    source.wpt_insert(Wpt(L"Note", udb::WaypointType_t::Annotation), note);
    mOne->AddWaypoint(Wpt(L"Hut"), udb::Waypoint_t(At(0, 0)));
    // Hut stands elsewhere in the source, so the first merge makes Hut1 of it. Later merges must
    // recognize it under that name.
    for (int week = 0; week < 3; ++week) {
        mOne->Merge(source);
        EXPECT_EQ("Hut,Hut1,Note,Photo", NamesIn(mOne->Database().Waypoints()));
    }

    // The first caption fills an empty one and makes no second photo. The next contradicts what is
    // there, so both are kept, and repeating the merge adds no more.
    for (const auto& [caption, names] : {std::pair(L"Closed since May", "Hut,Hut1,Note,Photo"),
                                         {L"Open again", "Hut,Hut1,Note,Photo,Photo1"}}) {
        photo.Description(caption);
        source.wpt_update(Wpt(L"Photo"), photo, false);
        for (int week = 0; week < 2; ++week) {
            mOne->Merge(source);
            EXPECT_EQ(names, NamesIn(mOne->Database().Waypoints()));
        }
    }
    EXPECT_EQ(L"Closed since May", Waypoint(*mOne, L"Photo").Description());
    EXPECT_EQ(L"Open again", Waypoint(*mOne, L"Photo1").Description());
}

TEST_F(Adventure, TakesTheLatestListingOfAGeocache) {
    const auto source = [](const std::wstring& date) {
        udb::GeocacheData_t listing;
        udb::GeocacheData_t::Log_t log;
        log.date = date;
        listing.AddLog(log);
        udb::Waypoint_t cache(At(1, 0));
        cache.GeocacheData(listing);
        udb::Database_t database;
        database.wpt_insert(Wpt(L"GC1", udb::WaypointType_t::Geocache), cache);
        return database;
    };
    mOne->AddWaypoint(Wpt(L"GC1"), udb::Waypoint_t(At(1, 0)));  // as an old unit knows it
    // The older listing comes last, so neither the first nor the last one merged would be right by
    // chance.
    for (const wchar_t* date : {L"2019", L"2021", L"2020"}) {
        mOne->Merge(source(date));
    }
    EXPECT_EQ("GC1", NamesIn(mOne->Database().Waypoints()));
    EXPECT_EQ(L"2021", Waypoint(*mOne, L"GC1").GeocacheData().GetValue().Logs().at(0).date);
}

TEST_F(Adventure, HasTheRoutesOfAMovedWaypointCalculated) {
    struct Calculator_t : RouteCalculatorIntf_t {
        bool Recalculate(udb::Route_t& route, udb::Database_t&) override {
            route.Description(L"calculated");
            // Succeeds for the first route and fails for the second.
            return ++calls < 2;
        }
        int calls = 0;
    } calculator;
    mOne->AddWaypoint(Wpt(L"A"), {});
    for (const wchar_t* name : {L"1", L"2", L"3"}) {
        mOne->AddRoute(Rte(name), RouteThrough(mOne->Database(), {L"A"}), mOne->Database());
    }
    UseRouteCalculator(&calculator);
    // The position is unchanged, so no route is calculated. Only the move in the next line leads
    // to calls.
    mOne->UpdateWaypoint(Wpt(L"A"), {});
    mOne->UpdateWaypoint(Wpt(L"A"), udb::Waypoint_t(At(1, 1)));
    // The calculator is a local object, so the adventures must let go of it before the test ends.
    UseRouteCalculator(nullptr);

    // After the failure the third route isn't tried, and what the calculator had written into the
    // second is dropped.
    EXPECT_EQ(2, calculator.calls);
    EXPECT_EQ(L"calculated", mOne->Database().rte_find(Rte(L"1"))->second.Description());
    EXPECT_EQ(L"", mOne->Database().rte_find(Rte(L"2"))->second.Description());
}

TEST_F(Adventure, OutlivesItsSourceAndTheOneThatItWasDuplicatedFrom) {
    const auto stored = Outing();
    // The two adventures get the same content in different ways, one from a recipe and one by
    // merging, and both must have their own files before the source is removed.
    Adventure_t(AdventureRecipe_t(*stored, Trk(L"Walk")), "cooked").Write();
    mOne->Merge(*stored);
    mOne->Write();
    win::RemoveFolderAndContents(mFolder + L"source");

    for (const char* id : {"cooked", "one"}) {
        Adventure_t duplicate(RoutalisAdventureBundlePath(id));
        duplicate.Duplicate();
        // Removed before the duplicate is written, so it must have its files by then.
        win::RemoveFolderAndContents(RoutalisAdventureBundlePath(id));
        duplicate.Write();

        const Adventure_t read(duplicate.RootFolderPath());
        EXPECT_EQ(L"New Adventure1", read.Title());
        ExpectWholeOuting(read);
    }
}

TEST_F(Adventure, FindsItsFilesWhenItsBundleWasCopiedOrMoved) {
    Adventure_t(AdventureRecipe_t(*Outing(), Trk(L"Walk")), "cooked").Write();
    const std::string before = Narrow(RoutalisAdventureBundlePath("cooked"));
    // The folder has the name of one inside a bundle. Looking for that name in a path must not
    // stop at the wrong place.
    const std::string folder = Narrow(mFolder) + "Photos/";
    std::filesystem::create_directory(folder);
    std::filesystem::copy(before, folder + "copied", std::filesystem::copy_options::recursive);
    const Adventure_t copied(mFolder + L"Photos/copied");
    // The copy is opened while the original still exists, the moved one after it has gone. Both
    // must use their own files.
    std::filesystem::rename(before, folder + "moved");
    const Adventure_t moved(mFolder + L"Photos/moved");

    for (const Adventure_t* const found : {&copied, &moved}) {
        ExpectWholeOuting(*found);
        // The stored paths are those of the old place, so writing is needed once. After that
        // nothing is left to correct.
        EXPECT_TRUE(found->Dirty());
        found->Write();
        const Adventure_t settled(found->RootFolderPath());
        EXPECT_FALSE(settled.Dirty());
        for (const std::wstring& path : udb::PathsIn(settled.Database())) {
            EXPECT_TRUE(path.starts_with(found->RootFolderPath())) << Narrow(path);
        }
    }
}

TEST_F(Adventure, TakesNoPhotoForAMissingOneOfItsName) {
    mOne->AddPhoto(L"Here", {}, Photo(L"a.jpg"), L"");
    // This file doesn't exist, but the bundle has an a.jpg of another photo. Opening must keep the
    // path and not take that picture.
    mOne->AddPhoto(L"Elsewhere", {}, mFolder + L"stick/Photos/a.jpg", L"");
    mOne->Write();
    const Adventure_t read(mBundle);
    EXPECT_EQ(mFolder + L"stick/Photos/a.jpg", Waypoint(read, L"Elsewhere").PhotoPath());
}

TEST_F(Adventure, NeitherDeletesNorMixesUpTheFilesOfOverlays) {
    const auto add = [&](const std::string& content) {
        const std::wstring path = udb::JnxFilesPath() + plat::ReadableWide(content) + L".jnx";
        Write(path, content);
        mOne->AddJnxOverlayData(Raster(L"A"), RasterOverlay(path));
        mOne->TransactionComplete();
    };
    add("first");
    // Frees the name A for the second overlay. The third finds it taken and is added beside it,
    // which leaves three overlays in the order of their names.
    mOne->RenameJnxOverlayData(Raster(L"A"), Raster(L"B"));
    add("second");
    add("third");
    std::string contents;
    for (const auto& [key, overlay] : mOne->Database().RasterOverlays()) {
        EXPECT_TRUE(overlay.JnxFilePath().GetValue().starts_with(mBundle + L"JnxFiles/"));
        contents += Read(overlay.JnxFilePath().GetValue()) + " ";
    }
    EXPECT_EQ("second third first ", contents);

    jnl::Superjournal().Undo();
    ForgetAllEdits();
    // The adventure works with copies, so the file that was added stays even after the overlay was
    // undone.
    EXPECT_EQ("third", Read(udb::JnxFilesPath() + L"third.jnx"));
}

TEST_F(Adventure, UndoFindsAnOverlayAsItWasWhoeverTookItsName) {
    const udb::KmlOverlayDataId_t map(udb::Name_t(L"A"));
    const auto add = [&](const std::string& content) {
        // The same path is overwritten each time, so the contents compared below can only come
        // from the adventure's own copies.
        const std::wstring path = mFolder + L"source/file.jnx";
        Write(path, content);
        const udb::KmlGroundOverlays_t ground{
            {udb::KmlGroundOverlayId_t(content), GroundOverlay({1, 0, 1, 0, {}}, path, path)}};
        mOne->AddKmlOverlayData(map, KmlOverlay(ground, mFolder + L"source/"), ground);
        mOne->AddJnxOverlayData(Raster(L"A"), RasterOverlay(path));
        mOne->TransactionComplete();
    };
    const auto contents = [&] {
        const udb::Database_t& database = mOne->Database();
        return Read(database.jovl_begin()->second.JnxFilePath().GetValue()) + " " +
               Read(database.GroundOverlays().begin()->second.ImagePath());
    };
    add("first");
    mOne->RenameKmlOverlayData(map, udb::KmlOverlayDataId_t(udb::Name_t(L"B")));
    mOne->RenameJnxOverlayData(Raster(L"A"), Raster(L"B"));
    mOne->TransactionComplete();
    add("second");
    // Takes back the second overlays and leaves the first ones under their new name B. The next
    // Undo takes back the renames.
    jnl::Superjournal().Undo();
    EXPECT_EQ("first first", contents());

    jnl::Superjournal().Undo();
    // Isn't completed here, so it shares a transaction with the overlays added next, and one Undo
    // reverses both.
    mOne->Remove({}, {}, {}, {map}, {Raster(L"A")});
    add("third");
    EXPECT_EQ("third third", contents());
    jnl::Superjournal().Undo();
    EXPECT_EQ("first first", contents());
}

TEST_F(Adventure, IsNotDuplicatedWithoutItsOverlays) {
    Put(L"a.jnx", std::string(5000, 'x'));
    mOne->AddJnxOverlayData(Raster(L"A"), RasterOverlay(mFolder + L"a.jnx"));
    Adventure_t copy(*mOne);
    // Too little for the overlay's 5,000 bytes. Set only after the copy was made, so that the
    // limit meets the duplication alone.
    const FullDisk_t full(4000);
    EXPECT_THROW(copy.Duplicate(), FailedWrite_t);
}

TEST_F(Adventure, WritesOnlyWhatItHasAndKeepsTheOldFilesOnFailure) {
    mOne->Write();
    const std::string metadata = Read(mBundle + L"metadata.adv");
    const std::string database = Read(mBundle + L"data.udb");
    // Drops the space between tags, so that indentation doesn't matter. Tags, cover and waypoint
    // order are missing from the expected text because the adventure has none.
    const std::string squeezed = std::regex_replace(metadata, std::regex(">\\s+<"), "><");
    EXPECT_THAT(
        squeezed,
        HasSubstr(
            "/xmlschemas/BrelkoAdventure/v1\"><GlobalId>one</GlobalId><Name></Name>"
            "<Description></Description><StartPosition><Lat>0.0000000</Lat><Lon>0.0000000</Lon>"
            "</StartPosition><Activity></Activity><Distance>11132</Distance>"
            "<Duration>90.0000000</Duration><Difficulty>1</Difficulty>"
            "<MainTrackId>Main</MainTrackId></Adventure>"));

    mOne->AddAnnotation(L"Note", {}, L"");
    // Makes the first attempt fail on the metadata. With a valid difficulty, the second fails on
    // the locked database.
    mOne->Difficulty(0);
    mOne->TransactionComplete();
    EXPECT_THROW(mOne->Write(), FailedWrite_t);
    mOne->Difficulty(2);
    plat::fs::SetLocked(Narrow(mBundle + L"data.udb"), true);
    EXPECT_THROW(mOne->Write(), FailedWrite_t);
    EXPECT_TRUE(mOne->Dirty());
    // Neither failure may replace one file without the other, or the two would no longer belong
    // together.
    EXPECT_EQ(metadata + database, Read(mBundle + L"metadata.adv") + Read(mBundle + L"data.udb"));
}

class AdventureFile : public Adventure {
protected:
    std::string Foreign() const {
        // Written first, as the head of the real file is reused. It also leaves a bundle on disk
        // that the tests can copy.
        mOne->Write();
        const std::string own = Read(mBundle + L"metadata.adv");
        return own.substr(0, own.find("<GlobalId>")) + R"(
            <GlobalId>../id</GlobalId><Name><!-- why -->Düne</Name>
            <Item><DataType>GeotaggedPhotos</DataType><Location>Listed.jpg</Location></Item>
            <Description/><Activity>Hiking</Activity><Difficulty>3</Difficulty><Rating>4.5</Rating>
            <MainTrackId>Gone</MainTrackId><Tags><Tag>b</Tag><Tag>a</Tag></Tags>
            <WaypointOrder>
              <Waypoints WptType="Photo"><ID>Listed</ID><DistanceFromOrigin>7</DistanceFromOrigin></Waypoints>
              <Waypoints WptType="Photo"><ID>P1</ID><DistanceFromOrigin>5</DistanceFromOrigin></Waypoints>
              <Waypoints WptType="Odd"><ID>W</ID><DistanceFromOrigin>5</DistanceFromOrigin></Waypoints>
            </WaypointOrder>
            <DatePosted>2019-03-05T07:08:09Z</DatePosted>
            <Extensions><x xmlns="urn:other"/></Extensions></Adventure>)";
    }
};

TEST_F(AdventureFile, OpensAloneButIsNotWritten) {
    Put(L"a.adv", Foreign());
    Adventure_t loose(mFolder + L"a.adv");
    // Compared only up to the date, and the comment inside the name must not cut it short.
    EXPECT_EQ(
        L"Title: Düne\nDescription: \nMainTrackId: Gone\nType: Hiking\nDifficulty: 3\n"
        L"DeviceName: none\nTags: b, a\nDatePosted: ",
        loose.Str().substr(0, loose.Str().find(L"3/5")));
    // The file lists these in another order. They are sorted by distance, and by name where that
    // is equal. An unknown waypoint type does no harm.
    EXPECT_EQ("P1@5 W@5 Listed@7 ", Order(loose));
    // P1 stands only in the waypoint order, yet it counts as a file of the device, and it is found
    // in any case. Listed is named twice in the metadata but remains as one.
    EXPECT_TRUE(loose.RemoveUserDataFilePath(L"p1.JPG"));
    EXPECT_EQ(1u, loose.DeviceUserDataFiles().size());

    loose.AddPhoto(L"P", {}, Photo(L"a.jpg"), L"");
    // A loose file has no bundle to write to. It can still be written as metadata alone, without
    // the rating.
    EXPECT_THROW(loose.Write(), FailedWrite_t);
    loose.WriteAdvFile(mFolder + L"b.adv");
    EXPECT_THAT(Content(L"b.adv"), ::testing::AllOf(HasSubstr("2019-03-05T07:08:09Z"),
                                                    HasSubstr("<Waypoints WptType=\"Photo\">"),
                                                    Not(HasSubstr("Rating"))));
    EXPECT_THAT(Names(), ElementsAre("a.adv", "a.jpg", "b.adv"));
}

using AdventuresFolder = TestFolder_t;

TEST_F(AdventuresFolder, TakesTheFirstOneAfterTheWorkspaceChanged) {
    win::SetAppWorkspace(mFolder + L"old");
    // Called while the old workspace is set, so that a folder remembered from this call would show
    // up below.
    RootAdventuresFolderPath();
    win::UseDefaultAppWorkspace();
    Adventure_t adventure(Trk(L"Main"), Line(), L"", "first");
    adventure.Write();
    EXPECT_TRUE(win::IsDirectory(adventure.RootFolderPath()));
}

TEST_F(AdventureFile, SurvivesDamage) {
    ForEachDamaged(Foreign(),
                   [&](const std::string& bytes) {
                       Write(mFolder + L"a.adv", bytes);
                       // Damaged text may still be readable, so no exception is demanded, but only
                       // an XML one is accepted.
                       try {
                           Adventure_t(mFolder + L"a.adv").Str();
                       } catch (const xml::Exception_t&) {
                       }
                   },
                   {.cuts = 30, .mutations = 400, .places = {}});
}

TEST_F(AdventureFile, IsLoadedByTheManagerUnlessSomethingIsWrong) {
    const std::wstring& root = RootAdventuresFolderPath();
    const std::string foreign = Foreign();
    for (const wchar_t* name : {L"a", L"broken", L"foreign"}) {
        // All three copies carry the id of the bundle that they come from. The foreign one gets
        // its own id with the metadata written below.
        win::CopyDir(mBundle, root + name);
    }
    Write(root + L"broken/data.udb", "cut");
    Write(root + L"broken/server_metadata.adv", "");
    Write(root + L"foreign/metadata.adv", foreign);
    Adventure_t trackless(Trk(L"Main"), Line(), L"", "trackless");
    // Remove may take the main track, which RemoveTrack refuses.
    trackless.Remove({}, {}, {Trk(L"Main")}, {}, {});
    trackless.Write();

    Manager().Clear();
    Manager().AddFromDirectory(root);
    // Two folders have the id "one", and only the one named a is loaded.
    EXPECT_EQ(root + L"a/", AdventureFromId(std::string("one"))->RootFolderPath());
    // The metadata names a track that isn't there, so the existing one is taken, and this
    // adventure alone needs writing.
    EXPECT_EQ(Trk(L"Main"), AdventureFromId(std::string("../id"))->MainTrackId());
    EXPECT_THAT(Manager().GetDirtyAdventures(), ElementsAre("../id"));
    EXPECT_EQ(2, std::distance(Manager().begin(), Manager().end()));
    // A bundle that can't be read keeps its database as it is, while the server's metadata is
    // removed. One without a track isn't loaded, but its folder stays.
    EXPECT_EQ("cut(missing)",
              Read(root + L"broken/data.udb") + Read(root + L"broken/server_metadata.adv"));
    EXPECT_TRUE(win::IsDirectory(trackless.RootFolderPath()));
}

TEST_F(Adventure, ComesBackUntilItIsPurged) {
    Manager().WriteDirtyAdventures();
    EXPECT_THROW(Manager().Add("one", mOne), KeyExists_t);
    Manager().Remove("one");
    jnl::Superjournal().Undo();
    // Must spare the folder, since Undo has made the adventure active again.
    Manager().RemoveInactivesFromDirectory();
    EXPECT_TRUE(mOne->HasMainTrack() && win::IsDirectory(mBundle));

    jnl::Superjournal().Redo();
    // Removed, brought back and removed once more.
    EXPECT_EQ("-+-", Heard());
    // The fixture's own hold on the adventure ends here, before the manager purges it.
    mOne = nullptr;
    Manager().Shutdown();
    EXPECT_FALSE(win::IsDirectory(mBundle));
    // After the purge no way leads back: the folder is gone, and so is the journal's step.
    EXPECT_FALSE(Manager().Reactivate("one"));
    EXPECT_TRUE(jnl::Superjournal().IsUndoEmpty());
}

}  // namespace
}  // namespace adv
