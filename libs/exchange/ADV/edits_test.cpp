// Edits of single records, and what an adventure tells about itself.
#include <gmock/gmock.h>

#include <filesystem>

#include "ADV/bundle.h"
#include "ADV/manager.h"
#include "BIN/stringstream.h"
#include "GDI/images/image.h"
#include "UDB/database/testing.h"
#include "UDB/overlays/testing.h"
#include "XIF/geotagging.h"

namespace adv {
namespace {

using namespace udb::testing;
using udb::KmlOverlayDataId_t;

// On the equator, a point every 0.01° and every 10 seconds.
udb::Track_t Line(int legs) {
    // The legs are the gaps, so there is one point more: Line(10) runs from 0° to 0.1° and from
    // second 1000 to 1100, while Line(0) is a single point. One leg is about 1113.2 m, from which
    // the distances in the tests follow.
    udb::Track_t track;
    for (int index = 0; index <= legs; ++index) {
        track.push_back(udb::Trackpoint_t(At(0, index * 0.01), glo::Time_t(1000 + index * 10)));
    }
    return track;
}

// Each test gets a fresh adventure and observes it. Changes of metadata are kept as digits, so one
// string shows both which kinds were sent and in what order.
class AdventureEdits : public TestFolder_t, protected Observer_t {
protected:
    AdventureEdits() { mAdventure.Attach(*this); }

    void MetadataUpdated(const Adventure_t&, const MetadataType_t& type) override {
        mHeard += std::to_string(type);
    }
    // Emptied by each call, so that a test sees only what came since the last one.
    std::string Heard() { return std::exchange(mHeard, {}); }

    const udb::Database_t& Database() const { return mAdventure.Database(); }
    const udb::Waypoint_t& Waypoint(const std::wstring& name) const {
        return Database().wpt_find(Wpt(name))->second;
    }

    Adventure_t mAdventure{Trk(L"Main"), Line(10), L"", "edited"};
    std::string mHeard;
};

TEST_F(AdventureEdits, VideosAndNotesGoByTheirNames) {
    mAdventure.AddVideo(L"Fall", At(0, 0.02), L"fall.mp4", L"");
    mAdventure.AddAnnotation(L"Note", At(0, 0.05), L"first");
    // Names match whatever their case: "fall" and "NOTE" reach the records added as "Fall" and
    // "Note".
    mAdventure.UpdateVideo(L"fall", L"louder.mp4", L"Water");
    mAdventure.UpdateAnnotation(L"NOTE", L"second");
    mAdventure.RenameVideo(L"Fall", L"Cascade");
    // Note is taken. Through RenameWaypoint the clash is silent and changes nothing, while
    // RenameVideo throws.
    mAdventure.RenameWaypoint(Wpt(L"Cascade"), Wpt(L"Note"));
    EXPECT_THROW(mAdventure.RenameVideo(L"Cascade", L"Note"), udb::KeyExists_t);

    EXPECT_EQ("Cascade,Note", NamesIn(Database().Waypoints()));
    EXPECT_EQ(L"louder.mp4", Waypoint(L"Cascade").VideoPath());
    EXPECT_EQ(L"Water", Waypoint(L"Cascade").Description());
    EXPECT_EQ(L"second", Waypoint(L"Note").Description());
    // Two legs of 1113.2 m, since the video is at 0.02°. It keeps its place in the order under its
    // new name.
    EXPECT_EQ(2226, mAdventure.OrderForWaypoint(Wpt(L"Cascade")));

    // Nothing is called Fall any more, so these three edits must neither throw nor create a
    // record.
    mAdventure.UpdateVideo(L"Fall", L"", L"");
    mAdventure.RenameAnnotation(L"Fall", L"Other");
    mAdventure.RemoveVideo(L"Fall");
    mAdventure.RemoveVideo(L"Cascade");
    EXPECT_EQ("Note", NamesIn(Database().Waypoints()));
    mAdventure.RemoveAnnotation(L"Note");
    EXPECT_TRUE(mAdventure.WaypointOrder().empty());
}

TEST_F(AdventureEdits, TheMainTrackIsFollowed) {
    mAdventure.AddTrack(Trk(L"Side"), Line(1));
    mAdventure.RenameTrack(Trk(L"MAIN"), Trk(L"Way"));
    // Way is taken, so the side track keeps its name and sends nothing: the single 0 comes from
    // the first rename.
    mAdventure.RenameTrack(Trk(L"Side"), Trk(L"Way"));
    EXPECT_EQ("0", Heard());
    EXPECT_EQ(L"Way", mAdventure.MainTrackId().Name().Str());

    mAdventure.UpdateTrack(Trk(L"Way"), Line(5));
    EXPECT_EQ("8", Heard());
    // Five legs of 1113.2 m make 5566 m, and 2226 m is two of them, hence 20 seconds at 10 a leg.
    EXPECT_EQ(5566, mAdventure.Length());
    EXPECT_NEAR(20, mAdventure.FindTimeIntoMainTrackByDistance(2226).GetValue().Seconds(), 0.1);

    mAdventure.RemoveTrack(Trk(L"Side"));
    mAdventure.RemoveTrack(Trk(L"Side"));
    mAdventure.UpdateTrack(Trk(L"Side"), Line(1));
    EXPECT_EQ("Way", NamesIn(Database().Tracks()));

    mAdventure.MainTrackId(Trk(L"Gone"));
    EXPECT_TRUE(mAdventure.EnsureHasMainTrack());
    EXPECT_EQ(L"Way", mAdventure.MainTrackId().Name().Str());
}

TEST_F(AdventureEdits, RoutesAndOverlaysAreRenamedChangedAndRemoved) {
    mAdventure.AddWaypoint(Wpt(L"Camp"), {});
    for (const wchar_t* name : {L"A", L"B"}) {
        mAdventure.AddRoute(Rte(name), RouteThrough(Database(), {L"Camp"}), Database());
        mAdventure.AddKmlOverlayData(Kml(name), KmlOverlay({}), {});
        mAdventure.AddJnxOverlayData(Raster(name), RasterOverlay({}));
    }
    udb::RouteId_t free = Rte(L"C");
    udb::RouteId_t taken = Rte(L"B");
    mAdventure.RenameRoute(Rte(L"A"), free);
    // Refused because B exists, so the route stays C. Removing A then meets nothing, and removing
    // B leaves C alone.
    mAdventure.RenameRoute(free, taken);
    mAdventure.RemoveRoute(Rte(L"A"));
    mAdventure.RemoveRoute(Rte(L"B"));
    EXPECT_EQ("C", NamesIn(Database().Routes()));

    udb::KmlOverlayData_t kml = Database().KmlOverlays().begin()->second;
    kml.DrawOrder(7);
    mAdventure.RenameKmlOverlayData(Kml(L"A"), Kml(L"C"));
    mAdventure.UpdateKmlOverlayData(Kml(L"C"), kml);
    mAdventure.RemoveKmlOverlayData(Kml(L"B"));
    EXPECT_EQ("C", NamesIn(Database().KmlOverlays()));
    EXPECT_EQ(7, Database().KmlOverlays().begin()->second.DrawOrder());

    udb::JnxOverlayData_t raster = RasterOverlay({});
    raster.DrawOrder(7);
    mAdventure.RenameJnxOverlayData(Raster(L"A"), Raster(L"C"));
    mAdventure.UpdateJnxOverlayData(Raster(L"C"), raster);
    mAdventure.RemoveJnxOverlayData(Raster(L"B"));
    EXPECT_EQ("C", NamesIn(Database().RasterOverlays()));
    EXPECT_EQ(7, Database().RasterOverlays().begin()->second.DrawOrder());
}

TEST_F(AdventureEdits, ItPlaysWhenItIsDescribed) {
    mAdventure.Title(L"Walk");
    mAdventure.Description(L"Along the line");
    EXPECT_FALSE(mAdventure.CanPlay());
    mAdventure.SetTypeForLocalizedString(L"hiking");
    EXPECT_EQ(L"Hiking", mAdventure.Type());
    EXPECT_TRUE(mAdventure.CanPlay());
    // A single point leaves the description complete but gives nothing to play, so IsComplete and
    // CanPlay differ here.
    mAdventure.UpdateTrack(Trk(L"Main"), Line(0));
    EXPECT_TRUE(mAdventure.IsComplete());
    EXPECT_FALSE(mAdventure.CanPlay());
    // In order: 2 for the title, 1 for the description, 3 for the type and 8 for the track.
    EXPECT_EQ("2138", Heard());

    mAdventure.TransactionComplete();
    mAdventure.Dirty(false);
    mAdventure.DeviceName(L"Watch");
    mAdventure.DeviceName(L"Watch");
    mAdventure.BrandedIconUrl(L"http://h/icon");
    mAdventure.BrandedLinkUrl(L"http://h/");
    // The repeated device name is heard once, as 6, and the two URLs give a 9 each. None of them
    // makes the adventure dirty.
    EXPECT_EQ("699", Heard());
    EXPECT_FALSE(mAdventure.Dirty());
}

// Both a bundle and the records that go into it may come from a stranger.
TEST_F(AdventureEdits, NothingIsTakenInOrGivenAwayButPhotosAndOverlays) {
    for (const wchar_t* name : {L"id_rsa", L"docs/notes.txt", L"docs/b.jpg"}) {
        Put(name, "s3cret");
    }
    Put(L"bundle/metadata.adv");
    const std::string bundle = Narrow(mFolder) + "bundle/";
    // A relative target is resolved from the folder that holds the link, so both links lead out of
    // the bundle to the files put beside it.
    std::filesystem::create_symlink("../id_rsa", bundle + "a.jpg");
    std::filesystem::create_directory_symlink("../docs", bundle + "Photos");
    // The link a.jpg is judged by the file it leads to and not by its own name, while b.jpg in the
    // linked folder passes as a photo.
    EXPECT_THAT(OtherFilesBehindLinks(mFolder + L"bundle/"),
                testing::UnorderedElementsAre(mFolder + L"bundle/a.jpg",
                                              mFolder + L"bundle/Photos/notes.txt"));

    const std::wstring link = mFolder + L"bundle/a.jpg";
    mAdventure.AddPhoto(L"View", {}, link, L"");
    EXPECT_EQ(link, Waypoint(L"View").PhotoPath());
}

TEST_F(AdventureEdits, APhotoTellsItsOwnPlace) {
    bin::stringstream jpeg;
    gdi::BlankImage()->ImageToJpgStream(jpeg, false);
    Put(L"a.jpg", jpeg.str());
    ASSERT_TRUE(xif::UpdatePhotoExifData(At(45, 11.25), 120.0, {}, mFolder + L"a.jpg"));
    glo::Optional_t<geo::Position_t> position;
    glo::Optional_t<double> altitude;
    // The same file gives no position for this adventure and a known one for mAdventure, so the
    // answer depends on the adventure as well as the photo.
    GetPhotoPosition(mFolder + L"a.jpg", Adventure_t("bulk", mFolder), position, altitude);
    EXPECT_FALSE(position.IsKnown());
    GetPhotoPosition(mFolder + L"a.jpg", mAdventure, position, altitude);
    EXPECT_NEAR(11.25, position.GetValue().LonDegrees(), 1e-5);
    EXPECT_EQ(120, altitude);
}

TEST(AdventureCount, IsOfThoseThatAreDescribedAndNotDeleted) {
    for (const char* id : {"whole", "deleted", "untitled"}) {
        const AdventurePtr_t adventure = new Adventure_t(Trk(L"Main"), Line(1), L"", id);
        adventure->Description(L"Text");
        adventure->Type(L"Hiking");
        adventure->Title(id == std::string("untitled") ? L"" : L"Title");
        Manager().Add(id, adventure);
    }
    // The entry stays in the manager, marked as deleted, so the count has to pass over it.
    Manager().Remove("deleted");
    std::int64_t complete = 0;
    // Starts at 5 to show that the call sets it to 0 instead of leaving it alone.
    std::int64_t second = 5;
    AdventureCounts(complete, second);
    EXPECT_EQ(1, complete);
    EXPECT_EQ(0, second);
    // The manager lives as long as the process, so anything left in it would reach other tests.
    Manager().Clear();
}

}  // namespace
}  // namespace adv
