// Photos, overlays and adventures to and from volumes.
#include <filesystem>

#include "ADV/adventure.h"
#include "BIN/stringstream.h"
#include "DXH/exception.h"
#include "DXH/files/adventure_files.h"
#include "DXH/files/overlay_files.h"
#include "DXH/files/photo_files.h"
#include "DXH/kinds/testing.h"
#include "GDI/images/image.h"
#include "JNX/testing.h"
#include "KML/imagery.h"
#include "UDB/database/merge.h"
#include "WIN/files/file_operations.h"
#include "XIF/geotagging.h"
#include "ZIP/archive.h"
#include "ZIP/zip_file.h"

using namespace udb::testing;
using testing::ElementsAre;

namespace {

class DeviceMedia : public dxh::testing::VolumeFixture_t {
protected:
    DeviceMedia() { Put(L"volume/.keep"); }

    // A picture of a few pixels, which also tells its place and description.
    void PutPhoto(const std::wstring& name, const std::wstring& description,
                  const geo::Position_t& position = At(1, 1)) const {
        // Each photo starts from the same blank picture, and the position and description are
        // written into the file afterwards. Photos of one position therefore differ only in their
        // description.
        bin::stringstream jpeg;
        gdi::BlankImage()->ImageToJpgStream(jpeg, false);
        Put(name, jpeg.str());
        // The assertion leaves just this helper, so a test goes on after a failure here.
        ASSERT_TRUE(xif::UpdatePhotoExifData(position, {}, description, mFolder + name));
    }
    std::wstring DescriptionIn(const std::wstring& path) const {
        return xif::Image_t(path).Description();
    }
    void Link(const std::wstring& waypoint, std::vector<std::wstring> links) {
        udb::Waypoint_t linked;
        linked.Links(udb::Links_t(std::move(links)));
        mDb.wpt_insert(Wpt(waypoint), linked);
    }
    std::vector<std::wstring> LinksOf(const std::wstring& waypoint) const {
        return WaypointOf(waypoint).Links();
    }

    // Ends in a slash, as the tests put file names straight after it. It is built from mFolder,
    // which the base class has set up by then.
    const std::wstring mCache = mFolder + L"cache/";
};

}  // namespace

TEST_F(DeviceMedia, PhotosOfOneNameStayApart) {
    PutPhoto(L"volume/DCIM/100/IMG_1.JPG", L"Lake");
    PutPhoto(L"volume/DCIM/101/IMG_1.JPG", L"Peak");
    Put(L"volume/DCIM/101/damaged.jpg", "no photo");
    // A copy of a sound photo, so that only its place outside the volume can keep it from being
    // received.
    Put(L"secret.jpg", Content(L"volume/DCIM/100/IMG_1.JPG"));
    const dxh::testing::Card_t card(mFiles);
    for (const wchar_t* path : {L"DCIM/100/IMG_1.JPG", L"DCIM/101/damaged.jpg", L"../secret.jpg",
                                L"DCIM/missing.jpg", L"DCIM/101/IMG_1.JPG"}) {
        // None of the five paths may throw. The damaged photo is copied but gets no waypoint,
        // while the path out of the volume and the missing file leave nothing in the cache.
        card.ReceiveGeotaggedPhoto(mDb, path, mCache, mContext);
        EXPECT_EQ(mProgress.Phase(), thr::TransferPhase_t::End);
    }
    std::vector<std::wstring> descriptions;
    for (const auto& [key, waypoint] : mDb.Waypoints()) {
        EXPECT_EQ(key.Type(), Type_t::Photo);
        EXPECT_EQ(DescriptionIn(waypoint.PhotoPath()), waypoint.Description());
        descriptions.push_back(waypoint.Description());
    }
    EXPECT_THAT(descriptions, ElementsAre(L"Lake", L"Peak"));
    // The second IMG_1.JPG gets a number instead of replacing the first. It is listed first
    // because a space sorts before a dot.
    EXPECT_THAT(Names(L"cache/"), ElementsAre("IMG_1 (2).JPG", "IMG_1.JPG", "damaged.jpg"));
}

TEST_F(DeviceMedia, ReceivedLinksNameTheCopies) {
    PutPhoto(L"volume/a/IMG_1.JPG", L"Lake");
    PutPhoto(L"volume/b/img_1.jpg", L"Peak");
    Put(L"own.jpg", "own");
    Link(L"A", {L"a/IMG_1.JPG", L"a/plan.png", L"http://photos.example/x.jpg"});
    // A backslash separates folders as a slash does. The link out of the volume is turned into a
    // path in the cache, but no file is copied for it, as the list of names below shows. A full
    // path on the computer stays as it is.
    Link(L"B", {L"b\\img_1.jpg", L"../own.jpg", mFolder + L"own.jpg"});
    // The same photo as in A, so both waypoints must end up with one copy.
    Link(L"C", {L"a/IMG_1.JPG"});
    PutPhoto(L"volume/a/plain.jpg", L"DIGITAL CAMERA");
    udb::Waypoint_t linked;
    linked.Links(udb::Links_t({L"a/plain.jpg"}));
    // A time in the past, which receiving must leave alone although it changes the link.
    linked.TimeStamp(glo::Time_t(1'600'000'000));
    mDb.wpt_insert(Wpt(L"D"), linked);
    for (int pass = 0; pass < 2; ++pass) {  // the second finds all done
        dxh::ReceiveLinkedPhotos(*mFiles, mDb, mCache, mContext);
        EXPECT_THAT(LinksOf(L"A"), ElementsAre(mCache + L"IMG_1.JPG", L"a/plan.png",
                                               L"http://photos.example/x.jpg"));
        // The number is given because the two names differ only in case, and such names count as
        // the same in the cache.
        EXPECT_THAT(LinksOf(L"B"), ElementsAre(mCache + L"img_1 (2).jpg", mCache + L"own.jpg",
                                               mFolder + L"own.jpg"));
        EXPECT_EQ(LinksOf(L"C").at(0), mCache + L"IMG_1.JPG");
    }
    EXPECT_EQ(WaypointOf(L"D").TimeStamp(), glo::Time_t(1'600'000'000)) << "a later note would go";
    EXPECT_EQ(DescriptionIn(LinksOf(L"B").at(0)), L"Peak");
    EXPECT_THAT(Names(L"cache/"), ElementsAre("IMG_1.JPG", "img_1 (2).jpg", "plain.jpg"));

    // This record is older than D and has a description, while D has the link and no description.
    // The merge has to keep both the text of the one and the link of the other.
    udb::Waypoint_t noted;  // before the device linked the photo to its copy
    noted.Description(L"Open from May to October");
    noted.TimeStamp(glo::Time_t(1'500'000'000));
    udb::Database_t ours;
    ours.wpt_insert(Wpt(L"D"), noted);
    udb::MergeDatabase(mDb, ours, true);
    const udb::Waypoint_t& merged = ours.wpt_find(Wpt(L"D"))->second;
    EXPECT_EQ(merged.Description(), L"Open from May to October");
    EXPECT_EQ(DescriptionIn(merged.Links().at(0)), L"DIGITAL CAMERA");
}

TEST_F(DeviceMedia, ANoteOnAPhotoOutlivesItsCaption) {
    PutPhoto(L"volume/DCIM/IMG_1.JPG", L"DIGITAL CAMERA");
    // The date is fixed and long past, so that both receives below see the same unchanged file.
    mFiles->ModificationDate(L"DCIM/IMG_1.JPG", glo::Time_t(1'600'000'000));
    // Receives into an empty database and merges that into mDb, so the second call meets the
    // record that the user has edited in between. The caption still in the file must not replace
    // the edited text, and no second waypoint may appear.
    const auto receive = [&] {
        udb::Database_t received;
        dxh::ReceiveGeotaggedPhotoFile(*mFiles, received, L"DCIM/IMG_1.JPG", mCache, mContext);
        udb::MergeDatabase(std::move(received), mDb, true);
        return mDb.wpt_begin()->second;
    };
    udb::Waypoint_t photo = receive();
    EXPECT_EQ(photo.Description(), L"DIGITAL CAMERA");
    photo.Description(L"Our tent");
    mDb.wpt_update(udb::WaypointId_t(mDb.wpt_begin()->first), photo, true);
    EXPECT_EQ(receive().Description(), L"Our tent");
    EXPECT_EQ(mDb.Waypoints().size(), 1u);
}

// A camera gives the names of deleted photos to new ones.
TEST_F(DeviceMedia, WhatARecordShowsStaysWhenTheDeviceReusesItsName) {
    const dxh::testing::Card_t card(mFiles);
    const auto date = [&](long taken) {
        for (const wchar_t* path : {L"DCIM/IMG_1.JPG", L"a.jnx"}) {
            mFiles->ModificationDate(path, glo::Time_t(taken));
        }
    };
    // Writes both files before it sets their dates, as writing would change the dates again.
    const auto put = [&](const std::wstring& description, long taken) {
        PutPhoto(L"volume/DCIM/IMG_1.JPG", description);
        Put(L"volume/a.jnx", jnx::testing::SmallFile(plat::ReadableUtf8(description)));
        date(taken);
    };
    const auto receive = [&] {
        // Starts from a copy of mDb, in which the link still names the file on the device, so each
        // call is a complete new transfer into the cache that the earlier ones filled.
        udb::Database_t database(mDb);
        dxh::ReceiveLinkedPhotos(*mFiles, database, mCache, mContext);
        const std::wstring linked = database.wpt_begin()->second.Links().at(0);
        card.ReceiveGeotaggedPhoto(database, L"DCIM/IMG_1.JPG", mCache, mContext);
        card.ReceiveJnxOverlay(database, L"a.jnx", mCache, mContext);
        // The waypoint A comes first and the received photo second. Both must show the same copy,
        // or the cache would hold the photo twice.
        EXPECT_EQ(std::next(database.wpt_begin())->second.PhotoPath(), linked);
        return std::pair(linked, database.jovl_begin()->second.JnxFilePath().GetValue());
    };
    Link(L"A", {L"DCIM/IMG_1.JPG"});
    put(L"Lake", 1'600'000'000);
    const auto lake = receive();
    // Kept now, since the next put overwrites the file on the volume.
    const std::string lakeOverlay = Content(L"volume/a.jnx");
    put(L"Peak", 1'600'000'000 + 60);
    const auto peak = receive();
    EXPECT_EQ(DescriptionIn(lake.first), L"Lake");
    // The first overlay keeps its name and content, and the new one of the same name becomes "a
    // (2).jnx". Otherwise the older record would suddenly show other imagery.
    EXPECT_EQ(Content(L"cache/a.jnx"), lakeOverlay);
    EXPECT_EQ(DescriptionIn(peak.first), L"Peak");
    EXPECT_EQ(peak.second, mCache + L"a (2).jnx");

    // Only the dates change here, not the contents. The copies have to be recognised and used
    // again, which leaves two photos and two overlays in the cache.
    date(1'600'000'000 + 3600);  // as when summer time begins
    EXPECT_EQ(receive(), peak);
    EXPECT_EQ(Names(L"cache/").size(), 4u);
}

TEST_F(DeviceMedia, ADeviceThatTellsNoSizesGivesEachPhotoOnce) {
    struct Sizeless_t : dxh::DeviceXfer_t {
        using DeviceXfer_t::DeviceXfer_t;
        // Stands for a device that can't tell sizes, so a size of 0 must not be taken for that of
        // an empty file or for a sign that two photos are the same.
        std::uint64_t FileSize(const std::wstring&) const override { return 0; }
    };
    const Sizeless_t files(mFolder + L"volume/", L"Sizeless");
    PutPhoto(L"volume/a/IMG_1.JPG", L"Lake");
    PutPhoto(L"volume/b/IMG_1.JPG", L"Peaks");
    for (int pass = 0; pass < 2; ++pass) {
        // The database is new in each pass but the cache stays, so the second pass has to find its
        // two copies there instead of adding more.
        udb::Database_t database;
        for (const wchar_t* path : {L"a/IMG_1.JPG", L"b/IMG_1.JPG"}) {
            dxh::ReceiveGeotaggedPhotoFile(files, database, path, mCache, mContext);
        }
        EXPECT_EQ(database.Waypoints().size(), 2u);
        EXPECT_EQ(Names(L"cache/").size(), 2u);
    }
}

TEST_F(DeviceMedia, SentLinksNameThePhotosOnTheDevice) {
    Put(L"x/IMG_1.JPG", "Lake");
    Put(L"y/IMG_1.JPG", "Peak");
    Put(L"notes.txt");
    const std::wstring video = L"https://vid.example/7";
    const std::wstring gone = mFolder + L"gone.jpg";
    Link(L"A", {mFolder + L"x/IMG_1.JPG", gone, mFolder + L"notes.txt"});
    Link(L"B", {video, mFolder + L"y/IMG_1.JPG"});
    Link(L"C", {gone});
    // The description has no data types, so the first send finds no folder for photos and must
    // leave the links alone.
    Put(L"volume/Brelko/BrelkoDevice.xml", dxh::testing::DescriptionFile(""));
    dxh::testing::Unit_t(mFiles).SendLinkedPhotos(mDb, mContext);
    EXPECT_EQ(LinksOf(L"A").at(0), mFolder + L"x/IMG_1.JPG") << "there is no place for photos";

    Put(L"volume/Brelko/BrelkoDevice.xml",
        dxh::testing::DescriptionFile(dxh::testing::DataType("LinkedPhotos", "JPG", "Brelko/Sent",
                                                             "*", "jpg", "InputToUnit")));
    const std::wstring photo = mFolder + L"x/IMG_1.JPG";
    // An odd second, which rounding to steps of two seconds would change.
    const glo::Time_t taken(1'600'000'001);
    win::SetFileWriteTimeStamp(photo, taken);
    dxh::testing::Unit_t(mFiles).SendLinkedPhotos(mDb, mContext);
    EXPECT_EQ(win::FileModificationDate(photo), taken) << "the user's own file is as it was";
    // The missing photo is dropped from A, where another photo was sent, while C has nothing but
    // the missing one and keeps it. Links to other files or to the web stay in their places.
    EXPECT_THAT(LinksOf(L"A"), ElementsAre(L"Brelko/Sent/IMG_1.JPG", mFolder + L"notes.txt"));
    EXPECT_THAT(LinksOf(L"B"), ElementsAre(video, L"Brelko/Sent/IMG_1 (2).JPG"));
    EXPECT_THAT(LinksOf(L"C"), ElementsAre(gone));
    EXPECT_EQ(Content(L"volume/Brelko/Sent/IMG_1.JPG"), "Lake");
    EXPECT_EQ(Content(L"volume/Brelko/Sent/IMG_1 (2).JPG"), "Peak");
    // One line for each link to the missing file, in A and in C.
    EXPECT_EQ(mBox.text, L"The file " + gone + L" is missing.\nThe file " + gone + L" is missing.");

    PutPhoto(L"mine.jpg", L"Lake");
    udb::Waypoint_t view;
    view.ResetPhotoImage(mFolder + L"mine.jpg");
    udb::Database_t views;
    views.wpt_insert(Wpt(L"View", Type_t::Photo), view);
    // Removed only after the record has taken the photo in. The record then names a file that is
    // gone, which SendGeotaggedPhoto reports as an error.
    std::filesystem::remove(Narrow(mFolder + L"mine.jpg"));
    EXPECT_THROW(dxh::testing::Card_t(mFiles).SendGeotaggedPhoto(views, L"a.jpg", mContext),
                 dxh::CommunicationsError_t);
}

TEST_F(DeviceMedia, ASentPhotoReplacesNoOther) {
    Put(L"x/IMG_1.JPG", "Lake");
    Put(L"y/IMG_1.JPG", "Peak");
    // Holds the name in other case, so the first photo sent becomes number 2 and the second number
    // 3. All three contents are four bytes long, so their size doesn't tell them apart.
    Put(L"volume/DCIM/img_1.jpg", "Mine");
    win::SetFileWriteTimeStamp(mFolder + L"volume/DCIM/img_1.jpg", glo::Time_t(1'500'000'000));
    Put(L"notes.txt");
    Link(L"A", {mFolder + L"x/IMG_1.JPG", mFolder + L"notes.txt"});
    Link(L"B", {mFolder + L"y/IMG_1.JPG"});
    for (const long taken : {1'600'000'000, 1'700'000'000}) {  // a new date is no new photo
        SCOPED_TRACE(taken);
        win::SetFileWriteTimeStamp(mFolder + L"x/IMG_1.JPG", glo::Time_t(taken));
        // Links to the computer's files again for each date, while the volume keeps what was sent
        // before. The copies must be found although the date of the original differs.
        udb::Database_t database(mDb);
        for (int pass = 0; pass < 2; ++pass) {  // as after a failure
            dxh::SendLinkedPhotos(*mFiles, database, L"DCIM/", mContext);
            EXPECT_THAT(database.wpt_find(Wpt(L"A"))->second.Links(),
                        ElementsAre(L"DCIM/IMG_1 (2).JPG", mFolder + L"notes.txt"));
            EXPECT_THAT(database.wpt_find(Wpt(L"B"))->second.Links(),
                        ElementsAre(L"DCIM/IMG_1 (3).JPG"));
        }
        EXPECT_THAT(Names(L"volume/DCIM/"),
                    ElementsAre("IMG_1 (2).JPG", "IMG_1 (3).JPG", "img_1.jpg"));
        EXPECT_EQ(Content(L"volume/DCIM/img_1.jpg"), "Mine");
        EXPECT_EQ(Content(L"volume/DCIM/IMG_1 (3).JPG"), "Peak");
    }
}

TEST_F(DeviceMedia, SentPhotosHaveNamesThatFatVolumesTake) {
    Put(L"x/2024-05-01 12:30.jpg", "Lake");
    // Becomes the same name as the one above once ":" and "?" are both replaced by "_", so one of
    // the two needs a number.
    Put(L"x/2024-05-01 12?30.jpg", "Peak");
    Put(L"x/After.jpg", "Camp");
    Link(L"A", {mFolder + L"x/2024-05-01 12:30.jpg"});
    Link(L"B", {mFolder + L"x/2024-05-01 12?30.jpg"});
    Link(L"C", {mFolder + L"x/After.jpg"});
    for (int pass = 0; pass < 2; ++pass) {  // the second copies nothing
        // The links name the originals again in each pass, so the second has to match them with
        // the changed names on the volume.
        udb::Database_t database(mDb);
        dxh::SendLinkedPhotos(*mFiles, database, L"DCIM/", mContext);
        EXPECT_THAT(database.wpt_find(Wpt(L"A"))->second.Links(),
                    ElementsAre(L"DCIM/2024-05-01 12_30.jpg"));
        EXPECT_THAT(Names(L"volume/DCIM/"),
                    ElementsAre("2024-05-01 12_30 (2).jpg", "2024-05-01 12_30.jpg", "After.jpg"));
        EXPECT_EQ(Content(L"volume/DCIM/2024-05-01 12_30 (2).jpg"), "Peak");
    }
}

TEST_F(DeviceMedia, ACancelEndsAsOneAndLeavesWholeFiles) {
    PutPhoto(L"photo.jpg", L"New");
    const std::string photo = Content(L"photo.jpg");
    Put(L"volume/a.jpg", photo);
    Link(L"Camp", {L"a.jpg"});
    Link(L"Hut", {mFolder + L"photo.jpg"});
    const dxh::testing::Card_t card(mFiles);
    const std::function<void(udb::Database_t&, const dxh::TransferContext_t&)> transfers[] = {
        [&](auto& database, const auto& context) {
            card.ReceiveGeotaggedPhoto(database, L"a.jpg", mCache, context);
            // Two waypoints come from mDb, and the received photo is the third.
            EXPECT_EQ(database.Waypoints().size(), 3u);
        },
        [&](auto& database, const auto& context) {
            dxh::ReceiveLinkedPhotos(*mFiles, database, mCache, context);
            EXPECT_EQ(database.wpt_find(Wpt(L"Camp"))->second.Links().at(0), mCache + L"a (2).jpg");
        },
        [&](auto& database, const auto& context) {
            dxh::SendLinkedPhotos(*mFiles, database, L"Sent/", context);
            EXPECT_EQ(database.wpt_find(Wpt(L"Hut"))->second.Links().at(0), L"Sent/photo (2).jpg");
        },
    };
    for (const auto& transfer : transfers) {
        bool isCancelled = true;
        for (int question = 0; isCancelled; ++question) {
            SCOPED_TRACE(question);
            std::filesystem::remove_all(Narrow(mCache));
            // Takes the name that the copy would get, as does the file in Sent below. A whole
            // transfer must therefore make "a (2).jpg" or "photo (2).jpg", and the old files must
            // outlast each cancel.
            Put(L"cache/a.jpg", "old");
            Put(L"volume/Sent/photo.jpg", "old");
            udb::Database_t database(mDb);
            dxh::testing::CancelAt_t cancel;
            cancel.questions = question;
            try {
                transfer(database, {cancel, mProgress, mBox});
                // A negative number means that the cancel was given and the transfer returned all
                // the same. That is an error, as a cancel has to end in Terminate_t.
                isCancelled = cancel.questions < 0;
                EXPECT_FALSE(isCancelled);
            } catch (const glo::Terminate_t&) {
            }
            EXPECT_EQ(Content(L"cache/a.jpg"), "old");
            EXPECT_EQ(Content(L"volume/Sent/photo.jpg"), "old");
            for (const wchar_t* copy : {L"cache/a (2).jpg", L"volume/Sent/photo (2).jpg"}) {
                // A cancel leaves either no copy or a complete one, never a part of it.
                EXPECT_TRUE(!win::FileExists(mFolder + copy) || Content(copy) == photo);
            }
            ASSERT_LT(question, 100);
        }
    }
}

TEST_F(DeviceMedia, AFullDeviceIsToldOnce) {
    PutPhoto(L"a.jpg", L"Lake");
    Link(L"Camp", {mFolder + L"a.jpg"});
    mFiles->room = 10;
    // Caught by hand rather than with EXPECT_THROW, so that the reason can be looked at. It is
    // empty because the message box has already told the user, and a caller that shows reasons
    // would tell it again.
    try {
        dxh::SendLinkedPhotos(*mFiles, mDb, L"Sent/", mContext);
        FAIL();
    } catch (const dxh::CommunicationsError_t& error) {
        EXPECT_EQ(error.Reason(), L"");
    }
    EXPECT_EQ(mBox.text, L"There isn't enough room on My Volume.");
    // The photo didn't arrive, so the link must go on naming the file on the computer.
    EXPECT_THAT(LinksOf(L"Camp"), ElementsAre(mFolder + L"a.jpg"));
}

TEST_F(DeviceMedia, AnArchiveGoesBackUnderItsNewName) {
    Put(L"Alps.kml",
        "<kml xmlns='http://www.opengis.net/kml/2.2'><GroundOverlay><Icon><href>a.png</href></Icon>"
        "<LatLonBox><north>47</north><south>46</south><east>8</east><west>7</west></LatLonBox>"
        "</GroundOverlay></kml>");
    Put(L"a.png", "picture");
    zip::ZipFile_t archive(mFolder + L"volume/Alps.kmz");
    archive.AddFile(mFolder + L"Alps.kml", L"doc.kml");
    archive.AddFile(mFolder + L"a.png", L"a.png");
    archive.Zip();
    Put(L"volume/damaged.kmz", "no archive");
    const dxh::testing::Card_t card(mFiles);
    // A damaged archive is an error, but a missing one is passed over without a word and adds
    // nothing, so just one overlay is counted below.
    EXPECT_THROW(card.ReceiveKmlOverlay(mDb, L"damaged.kmz", mCache, mContext),
                 kml::InvalidKmlFile_t);
    card.ReceiveKmlOverlay(mDb, L"missing.kmz", mCache, mContext);
    card.ReceiveKmlOverlay(mDb, L"Alps.kmz", mCache, mContext);
    ASSERT_EQ(mDb.KmlOverlays().size(), 1u);
    // The overlay gets a new name between receiving and sending, which must not lose the picture
    // that belongs to it.
    mDb.kovl_change_key(mDb.kovl_begin()->first, udb::KmlOverlayDataId_t(udb::Name_t(L"Peaks")));

    card.SendKmlOverlay(mDb, L"New/Peaks.kmz", mContext);
    EXPECT_EQ(mProgress.Phase(), thr::TransferPhase_t::End);
    zip::Archive_t sent(mFolder + L"volume/New/Peaks.kmz", 10'000);
    ASSERT_EQ(sent.Entries().size(), 2u);
    // The picture comes first in the archive that is sent, whereas the one received began with
    // doc.kml.
    EXPECT_EQ(sent.Entries()[0].name, L"a.png");
    EXPECT_EQ(sent.Read(sent.Entries()[0]), "picture");
}

TEST_F(DeviceMedia, ImageryOfMapProductsIsNotTheUsers) {
    // The number decides who gets the file: 9999 and 0 go to the user's overlays, while 10000 goes
    // to those of the maps.
    Put(L"volume/mine.jnx", jnx::testing::SmallFile("Mine", 9999));
    Put(L"volume/map.jnx", jnx::testing::SmallFile("Map", 10000));
    Put(L"volume/other/mine.jnx", jnx::testing::SmallFile("Other", 0));
    Put(L"volume/damaged.jnx", "no imagery");
    const dxh::testing::Card_t card(mFiles);
    udb::Database_t maps;
    for (const wchar_t* path : {L"mine.jnx", L"map.jnx", L"damaged.jnx", L"other/mine.jnx"}) {
        // Both receives are given all four files and each takes only its own. The damaged file
        // must neither throw nor add an overlay to either database.
        card.ReceiveJnxOverlay(mDb, path, mCache, mContext);
        card.ReceiveMapJnxOverlay(maps, mCancel, path);
    }
    std::vector<std::wstring> texts;
    for (const auto& [key, overlay] : mDb.RasterOverlays()) {
        texts.push_back(overlay.SupplementalTexts()[0]);
    }
    EXPECT_THAT(texts, testing::UnorderedElementsAre(L"Mine", L"Other"));
    EXPECT_EQ(NamesIn(maps.RasterOverlays()), "map");
    // Imagery of maps is used where it lies on the volume, whereas the user's overlays are copied
    // to the cache.
    EXPECT_EQ(maps.jovl_begin()->second.JnxFilePath().GetValue(), mFolder + L"volume/map.jnx");

    card.SendJnxOverlay(mDb, L"New/mine.jnx", mContext);
    EXPECT_EQ(Content(L"volume/New/mine.jnx"), Content(L"volume/mine.jnx"));
}

// A database may come from a stranger, and name any file of the user's.
TEST_F(DeviceMedia, OnlyPhotosAndOverlaysLeaveTheComputer) {
    Put(L"id_rsa", "s3cret");
    Put(L"stranger/.keep");
    for (const char* name : {"a.jpg", "a.jnx", "A.kmz"}) {
        // The link's target is relative to its own folder, so each of the three names leads to
        // id_rsa although it has the ending of a photo or an overlay.
        std::filesystem::create_symlink("../id_rsa", Narrow(mFolder) + "stranger/" + name);
    }
    const dxh::testing::Card_t card(mFiles);
    // The first path has the wrong ending and the second the right one, but neither leads to
    // imagery, so both must be refused.
    for (const wchar_t* path : {L"id_rsa", L"stranger/a.jnx"}) {
        udb::JnxOverlayData_t imagery;
        imagery.JnxFilePath(mFolder + path);
        udb::Database_t database;
        database.jovl_insert(udb::JnxOverlayDataId_t(udb::Name_t(L"A")), imagery);
        EXPECT_THROW(card.SendJnxOverlay(database, L"a.jnx", mContext), dxh::CommunicationsError_t);
    }
    udb::Database_t overlays;
    // The overlay is named A and its folder holds A.kmz, which is again a link to the other file.
    overlays.kovl_insert(udb::KmlOverlayDataId_t(udb::Name_t(L"A")),
                         udb::KmlOverlayData_t({}, {}, mFolder + L"stranger/"), {});
    EXPECT_THROW(card.SendKmlOverlay(overlays, L"a.kmz", mContext), dxh::CommunicationsError_t);

    Link(L"A", {mFolder + L"stranger/a.jpg"});
    // Linked photos are passed over without an exception, unlike the single photo and the
    // overlays, which throw. The list of names at the end shows that nothing was sent.
    dxh::SendLinkedPhotos(*mFiles, mDb, L"Photos/", mContext);
    udb::Waypoint_t view;
    view.ResetPhotoImage(mFolder + L"stranger/a.jpg");
    udb::Database_t views;
    views.wpt_insert(Wpt(L"View", Type_t::Photo), view);
    EXPECT_THROW(card.SendGeotaggedPhoto(views, L"a.jpg", mContext), dxh::CommunicationsError_t);
    EXPECT_THAT(Names(L"volume/"), ElementsAre(".keep", "Id.txt"));
}

TEST_F(DeviceMedia, DamagedAdventuresDontHideTheOthers) {
    udb::Track_t track = TrackThrough({At(1, 1), At(2, 2)});
    adv::Adventure_t adventure(Trk(L"Walk"), track, L"Model X", "id-1");
    adventure.Title(L"Up and down");
    // A difficulty of 0 is refused before a file is made, while 1 is accepted further down.
    adventure.Difficulty(0);
    const dxh::testing::Card_t card(mFiles);
    const std::wstring path = L"Brelko/Adventures/new/walk.adv";
    EXPECT_THROW(card.SendAdventure(adventure, path, mContext), dxh::CommunicationsError_t);
    EXPECT_FALSE(mFiles->FileExists(path));

    adventure.Difficulty(1);
    for (const auto& [kind, name] : {std::pair{L"GpsData", L"track.fit"},
                                     {L"custommaps", L"a"},
                                     {L"SKYQUILT", L"b"},
                                     {L"GeotaggedPhotos", L"Lake.jpg"}}) {
        // Of the four kinds only GpsData and GeotaggedPhotos add a name to the list at the end,
        // where the names are in capitals.
        adventure.AddUserDataFilePath({kind, name});
    }
    card.SendAdventure(adventure, path, mContext);
    const std::string sound = Content(L"volume/" + path);
    Put(L"volume/Brelko/Adventures/a.adv", "no XML");
    // Half of a sound file, so it starts well and then breaks off. The others are no XML, a root
    // element without content and an empty file.
    Put(L"volume/Brelko/Adventures/b.adv", sound.substr(0, sound.size() / 2));
    Put(L"volume/Brelko/Adventures/c.adv", "<Adventure/>");
    Put(L"volume/Brelko/Adventures/d.adv");

    dxh::Adventures_t found;
    dxh::DiscoverAdventures(*mFiles, found);
    // Only the sound adventure is found, in a folder below the one with the damaged files, and
    // none of those ends the search.
    ASSERT_EQ(found.size(), 1u);
    EXPECT_EQ(found[0]->Title(), L"Up and down");
    std::set<std::wstring> names;
    dxh::AdventureComponentFiles(found, names);
    EXPECT_THAT(names, ElementsAre(L"LAKE.JPG", L"TRACK.FIT"));
}
