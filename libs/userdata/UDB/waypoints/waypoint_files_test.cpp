// The thumbnail, and the files that a waypoint has on the disk.
#include <gmock/gmock.h>

#include <filesystem>

#include "GDI/images/image.h"
#include "UDB/data_folders.h"
#include "UDB/testing.h"
#include "UDB/waypoints/waypoint.h"
#include "WIN/files/workspace.h"
#include "base/files/file_error.h"
#include "support/test_folder.h"

using namespace udb;
using namespace udb::testing;
using ::testing::ElementsAre;
using ::testing::IsEmpty;
using ::testing::SizeIs;

namespace {

// The tests tell by the size of the picture which file was read.
std::string Png(int width, int height) {
    bin::stringstream png;
    gdi::CoreGraphicsImage_t(gdi::CGImage::Adopt({std::size_t(width), std::size_t(height)}))
        .ImageToPngStream(png, false);
    return png.str();
}

// The form of an image that lies inside a document: its length as an int, then its bytes.
std::string WithLength(const std::string& bytes) {
    return Written(static_cast<int>(bytes.size())) + bytes;
}

// Gives each test a document folder with a photo and the two folders for side files. Saving with
// mDocument puts thumbnails and logs there, while a form without a folder has no place for them.
class WaypointFiles : public TestFolder_t {
protected:
    WaypointFiles() {
        Put(L"photo.png", Png(512, 128));
        plat::fs::CreateFolders(Narrow(mFolder + L"Thumbnails"));
        plat::fs::CreateFolders(Narrow(mFolder + L"GeocacheLogs"));
    }

    // The stored form that refers to a side file: a mark, the path of the photo and the name of
    // the file, each text ended by a zero.
    Thumbnail_t ThumbnailIn(const std::string& fileName) const {
        return Read<Thumbnail_t>(Bytes("01 '/a.jpg'") + fileName + '\0', mDocument);
    }

    // With a photo and a log, as it comes from a document: nothing is loaded yet.
    Waypoint_t Saved(const std::wstring& photo) const {
        Waypoint_t waypoint;
        waypoint.ResetPhotoImage(photo);
        GeocacheData_t cache;
        cache.AddLog({});
        waypoint.GeocacheData(cache);
        // Saving creates the side files, and the waypoint read back knows them only by name.
        return SavedAgain(waypoint);
    }
    Waypoint_t SavedAgain(const Waypoint_t& waypoint) const {
        return Read<Waypoint_t>(Written(waypoint, mDocument), mDocument);
    }

    // Asking for the image and the logs is what loads them, so a test must do this only when the
    // files are in the state it wants to check.
    static bool IsWhole(const Waypoint_t& waypoint) {
        return waypoint.Thumbnail().HasImage() &&
               waypoint.GeocacheData().GetValue().Logs().size() == 1;
    }
    std::size_t SideFiles() const {
        return Names(L"Thumbnails").size() + Names(L"GeocacheLogs").size();
    }

    // In the workspace's folder of photos.
    static std::wstring OwnPhoto(const std::wstring& name) {
        const std::string path = Narrow(GeoTaggedPhotosFilePath() + name);
        // The name may contain a folder, as in "001a55f1/photo.png", so everything up to the last
        // slash is created.
        plat::fs::CreateFolders(path.substr(0, path.rfind('/')));
        EXPECT_FALSE(plat::fs::WriteFile(path, Png(8, 8)));
        return GeoTaggedPhotosFilePath() + name;
    }

    const std::wstring mPhoto = mFolder + L"photo.png";
    const Form_t mDocument{.folder = mFolder};
};

}  // namespace

TEST_F(WaypointFiles, AThumbnailLiesInsideOldDocumentsAndThoseInMemory) {
    const std::string image = WithLength(Png(3, 2));
    const auto thumbnail = Read<Thumbnail_t>(Bytes("01 '/ä.jpg'") + image);
    EXPECT_EQ(thumbnail.Image().Width(), 3u);
    ExpectStoredAs(thumbnail, Bytes("01 '/ä.jpg'") + image);
    // A folder alone does not bring about a side file: this older form keeps the image inside. The
    // one below also leaves out the photo's path.
    ExpectStoredAs(thumbnail, Bytes("01 '/ä.jpg'") + image, {143, 102, mFolder});
    ExpectStoredAs(thumbnail, Bytes("01") + image, {113});
    EXPECT_THAT(Names(L"Thumbnails"), IsEmpty());

    Thumbnail_t target = thumbnail;
    // A read that fails must leave the target as it was, here with its image.
    EXPECT_FALSE(ReadInto(target, Bytes("01 ''") + WithLength("no picture")));
    EXPECT_TRUE(target.HasImage());
}

TEST_F(WaypointFiles, AThumbnailIsSavedOnceAndLoadedAtFirstUse) {
    const Thumbnail_t thumbnail(mPhoto);
    const std::string bytes = Written(thumbnail, mDocument);
    const std::string name = Names(L"Thumbnails").at(0);
    const std::wstring file = L"Thumbnails/" + plat::ReadableWide(name);
    EXPECT_EQ(bytes, '\x01' + Narrow(mPhoto) + '\0' + name + '\0');
    // The photo of 512 by 128 is scaled down by 4.
    EXPECT_EQ(gdi::ImageDimensions(mFolder + file), gdi::Size_t(128, 32));

    const auto read = Read<Thumbnail_t>(bytes, mDocument);
    // Exchanges the side file behind the thumbnail's back. A width of 200 below proves two things:
    // reading had not loaded the image yet, and saving again did not overwrite the file.
    Put(file, Png(200, 1));
    Written(thumbnail, mDocument);
    EXPECT_EQ(read.Image().Width(), 200u);

    // A side file that has vanished is written again from the image in memory.
    plat::fs::Remove(Narrow(mFolder + file));
    Written(thumbnail, mDocument);
    EXPECT_THAT(Names(L"Thumbnails"), SizeIs(1));
    EXPECT_THROW(Written(thumbnail, {.folder = mFolder + L"missing/"}), base::file::Exception_t);
}

TEST_F(WaypointFiles, WhatIsNoImageCountsAsNoThumbnail) {
    Put(L"Thumbnails/damaged", "no picture");
    // A sound picture in an existing file, so the thumbnail that names it below can only be
    // refused for the backslash in its name.
    Put(L"Thumbnails/a\\b", Png(1, 1));
    const Thumbnail_t cases[] = {Thumbnail_t(mFolder + L"Thumbnails/damaged"),
                                 Thumbnail_t(std::make_unique<gdi::CoreGraphicsImage_t>(), mPhoto),
                                 Read<Thumbnail_t>(Bytes("01 '' 00000000")),
                                 ThumbnailIn(""),
                                 ThumbnailIn("a\\b"),
                                 ThumbnailIn("../photo.png")};
    for (const Thumbnail_t& thumbnail : cases) {
        // The difference of the pointers is the index of the case, which is printed if it fails.
        EXPECT_EQ(Written(thumbnail, mDocument), Bytes("00")) << &thumbnail - cases;
    }
    EXPECT_THAT(Names(L"Thumbnails"), ElementsAre("a\\b", "damaged"));
}

TEST_F(WaypointFiles, AThumbnailThatCannotBeReadKeepsItsName) {
    // One file is there but incomplete, the other is not there at all; both must be treated alike.
    Put(L"Thumbnails/late", "half of a pic");
    for (const char* name : {"late", "missing"}) {
        Thumbnail_t thumbnail = ThumbnailIn(name);
        EXPECT_FALSE(thumbnail.HasImage());
        thumbnail.Duplicate();
        // The name survives although nothing could be loaded, or saving the document would cut the
        // link to a file that turns up later. Without a folder the name is of no use, and no
        // thumbnail is written.
        EXPECT_EQ(Written(thumbnail, mDocument), Bytes("01 '/a.jpg'") + name + '\0');
        EXPECT_EQ(Written(thumbnail), Bytes("00"));
        Put(L"Thumbnails/" + plat::ReadableWide(name), Png(1, 1));
        // The failure above was not remembered: once the file is whole, the same object loads it.
        EXPECT_TRUE(thumbnail.HasImage());
    }
}

TEST_F(WaypointFiles, ADuplicateNeedsNoneOfItsOriginals) {
    const Waypoint_t original = Saved(mPhoto);
    Waypoint_t copy = original;
    // Must come before the files are removed, as the copy has loaded nothing by then and still
    // shares them with the original.
    copy.Duplicate();
    for (const wchar_t* folder : {L"Thumbnails/", L"GeocacheLogs/"}) {
        plat::fs::Remove(Narrow(mFolder + folder) + Names(folder).at(0));
    }
    EXPECT_FALSE(IsWhole(original));
    EXPECT_TRUE(IsWhole(SavedAgain(copy)));
}

TEST_F(WaypointFiles, NoEditDeletesASideFile) {
    Waypoint_t waypoint = Saved(mPhoto);
    // Has loaded nothing either, so it depends on the files that the edits below might delete.
    const Waypoint_t forUndo = waypoint;
    waypoint.GeocacheData({});
    waypoint.Thumbnail({});
    waypoint.CleanupFilesOnDisk();
    SavedAgain(waypoint);
    EXPECT_TRUE(IsWhole(forUndo));
    EXPECT_TRUE(IsWhole(SavedAgain(forUndo)));
    // One thumbnail and one log: saving the older state again has added no files.
    EXPECT_EQ(SideFiles(), 2u);
}

TEST_F(WaypointFiles, OnlyAPhotoInTheWorkspaceGoesWithItsWaypoint) {
    // This photo lies in the document's folder, outside the workspace, and so belongs to the user.
    Saved(mPhoto).CleanupFilesOnDisk();
    EXPECT_TRUE(plat::fs::Exists(Narrow(mPhoto)));

    const std::wstring own = OwnPhoto(L"own.png");
    Saved(own).CleanupFilesOnDisk();
    EXPECT_FALSE(plat::fs::Exists(Narrow(own)));
}

TEST_F(WaypointFiles, ANewPhotoBringsANewThumbnail) {
    Waypoint_t waypoint = Saved(mPhoto);
    Put(L"other.bmp", Png(8, 8));
    // Ignored are the photo it already has, a file whose name does not end like a photo's, though
    // it holds a PNG, and a file that does not exist.
    for (const std::wstring& ignored : {mPhoto, mFolder + L"other.bmp", mFolder + L"missing.png"}) {
        waypoint.ResetPhotoImage(ignored);
        EXPECT_EQ(waypoint.PhotoPath(), mPhoto);
    }
    Put(L"other.png", Png(64, 256));
    waypoint.ResetPhotoImage(mFolder + L"other.png");
    // 64 by 256 becomes 32 by 128; the thumbnail of the first photo would be 128 wide.
    EXPECT_EQ(waypoint.Thumbnail().Image().Width(), 32u);

    Waypoint_t withoutPhoto;
    withoutPhoto.Thumbnail(SavedAgain(waypoint).Thumbnail());
    // Without a photo there is nothing to make a thumbnail from, so the present one has to stay.
    withoutPhoto.RefreshThumbnail();
    EXPECT_TRUE(withoutPhoto.Thumbnail().HasImage());
}

TEST_F(WaypointFiles, AMissingPhotoIsLookedForInTheWorkspace) {
    Waypoint_t waypoint = Saved(mPhoto);
    // The result tells whether the path was changed. It is false without a photo, with one that is
    // still in place, and with a lost one that is not found.
    EXPECT_FALSE(Waypoint_t().FixPhotoPath());
    EXPECT_FALSE(waypoint.FixPhotoPath());
    plat::fs::Remove(Narrow(mPhoto));
    EXPECT_FALSE(waypoint.FixPhotoPath());
    // With the photo gone, the old thumbnail must not be thrown away.
    waypoint.RefreshThumbnail();
    EXPECT_TRUE(IsWhole(waypoint));

    const std::wstring moved = OwnPhoto(L"photo.png");
    EXPECT_TRUE(waypoint.FixPhotoPath());
    EXPECT_EQ(waypoint.PhotoPath(), moved);
    EXPECT_EQ(waypoint.Thumbnail().SourcePath(), moved);

    // Another photo of that name is no better than none.
    waypoint.PhotoPath(L"/old/GeotaggedPhotos/001a55f1/photo.png");
    EXPECT_FALSE(waypoint.FixPhotoPath());
    // Now the folder below the photos matches as well, not just the name of the file.
    const std::wstring same = OwnPhoto(L"001a55f1/photo.png");
    EXPECT_TRUE(waypoint.FixPhotoPath());
    EXPECT_EQ(waypoint.PhotoPath(), same);
}
