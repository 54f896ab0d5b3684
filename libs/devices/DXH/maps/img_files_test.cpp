/*
 * Checks, on a small volume of real files, how map images are listed, cached, described, removed
 * and replaced. The fixture writes four files before each test, and the tests overwrite or add to
 * them and list the volume again. The watched volume hands out the media: by the ending of a path
 * it makes an image fail to open or to read, and it counts openings, which shows whether a listing
 * came from the cache or from the files. Records give relative paths in upper case, whatever the
 * case on disk.
 */
#include "DXH/maps/img_files.h"

#include <gmock/gmock.h>

#include "DSK/disk.h"
#include "DSK/file_media.h"
#include "DXH/exception.h"
#include "DXH/kinds/testing.h"
#include "DXH/maps/img_file_cache.h"
#include "DXH/maps/overwrite_question.h"
#include "DXH/maps/testing.h"
#include "MPL/testing.h"
#include "base/files/file_error.h"
#include "support/damaged_input.h"

namespace {

using namespace dxh::testing;
using testing::ElementsAre;

// A file on a bad sector.
struct BrokenMedia_t : mpl::FileMedia_t {
    using FileMedia_t::FileMedia_t;
    // The media is made as usual, so the failure comes with the first read and not when the image
    // is opened.
    std::uint64_t Read(void*, std::uint64_t) override {
        throw base::file::Exception_t(__FILE__, __LINE__, Name());
    }
};

// Counts the images that are opened. Some can't be, or not be read.
struct WatchedVolume_t : SmallVolume_t {
    using SmallVolume_t::SmallVolume_t;
    glo::SmartPtr_t<dsk::Media_t> MediaPointer(
        const std::wstring& path, bool readOnly, const std::wstring& name,
        const thr::CancelRequested_t& cancelRequested) const override {
        ++openings;
        // Case matters here: the ending "b.img" fits Map/b.img but not MAP/B.IMG.
        if (path.ends_with(unreachable)) {
            throw dxh::CommunicationsError_t(__FILE__, __LINE__, L"");
        }
        if (path.ends_with(broken)) {
            return new BrokenMedia_t(HostPath(path), readOnly, name, cancelRequested);
        }
        return SmallVolume_t::MediaPointer(path, readOnly, name, cancelRequested);
    }

    // Fits no path that ends in ".img". An empty ending would fit every path.
    std::wstring unreachable = L"none";
    std::wstring broken = L"none";
    mutable int openings = 0;
};

class ImgFiles : public VolumeFixture_t {
protected:
    // Only two of the four give a record: b.img, which came with the device, and a.img, which
    // lists one map each of products 7 and 8. The damaged one and the one without maps are passed
    // over.
    ImgFiles() {
        Put(L"volume/Map/b.img", Preprogrammed(ImageOf(7, {1})));
        Put(L"volume/Brelko/a.img", ImageWithList(Listed(7, 2) + Listed(8, 1, "Roads")));
        Put(L"volume/Brelko/damaged.img", "no image");
        Put(L"volume/Brelko/empty.img", ImageWithList("V\2\0\0\0"));
    }

    using Names_t = std::vector<std::wstring>;
    // The cache belongs to the fixture, so a later call in the same test builds on what earlier
    // ones have remembered.
    Names_t Cached(const dxh::Device_t& device) {
        dxh::ImgFileInfos_t images;
        mCache.ImgFileInfo(device, images);
        Names_t names;
        for (const dxh::ImgFileInfo_t& image : images) {
            names.push_back(image.relativePath);
        }
        return names;
    }

    const std::shared_ptr<WatchedVolume_t> mVolume =
        std::make_shared<WatchedVolume_t>(mFolder + L"volume/", L"My Volume");
    dxh::DeviceImgFileInfoCache_t mCache;
};

TEST_F(ImgFiles, TellWhichMapsTheyHold) {
    dxh::ImgFileInfos_t images;
    GetInfoForImgFilesOnDevice(Card_t(mVolume), images);
    ASSERT_EQ(2u, images.size());
    const dxh::ImgFileInfo_t& mixed = images[0];
    EXPECT_EQ(L"BRELKO/A.IMG", mixed.relativePath);
    EXPECT_EQ(mFolder + L"volume/Brelko/a.img", mixed.path);
    EXPECT_EQ(Content(L"volume/Brelko/a.img").size(), mixed.size);
    EXPECT_EQ((std::map<std::uint32_t, std::wstring>{{7, L"Trails"}, {8, L"Roads"}}),
              mixed.products);
    EXPECT_EQ(2u, mixed.mapRegionIds.size());
    EXPECT_FALSE(mixed.preprogrammed);
    EXPECT_TRUE(images[1].preprogrammed);

    // A card has no unit id.
    const std::wstring root = mFolder + L"volume/";
    EXPECT_EQ((win::UniqueDeviceId_t{{}, root, {}}), mixed.deviceId);
    // The same folder taken as a unit, now with a description file, has the unit id 77 beside the
    // same root.
    Put(L"volume/Brelko/BrelkoDevice.xml", DescriptionFile(""));
    EXPECT_EQ((win::UniqueDeviceId_t{77u, root, {}}), dxh::MapVolumeId(Unit_t(mVolume)));
}

TEST_F(ImgFiles, AreReadOnceAsLongAsTheyStayTheSame) {
    const Card_t card(mVolume);
    mVolume->unreachable = L"b.img";
    dxh::ImgFileInfos_t images;
    // An image that can't be opened ends the plain listing with an exception, while the cache
    // still gives the others.
    EXPECT_THROW(GetInfoForImgFilesOnDevice(card, images), dxh::CommunicationsError_t);
    EXPECT_THAT(Cached(card), ElementsAre(L"BRELKO/A.IMG"));
    // Now b.img opens but can't be read, which both ways of listing pass over without an
    // exception.
    std::swap(mVolume->unreachable, mVolume->broken);
    images.clear();
    GetInfoForImgFilesOnDevice(card, images);
    EXPECT_EQ(1u, images.size());
    EXPECT_THAT(Cached(card), ElementsAre(L"BRELKO/A.IMG"));
    mVolume->broken = L"none";
    // The failed read was not remembered as a damaged image, so b.img appears as soon as it can be
    // read.
    EXPECT_THAT(Cached(card), ElementsAre(L"BRELKO/A.IMG", L"MAP/B.IMG"));
    mVolume->openings = 0;
    EXPECT_THAT(Cached(card), ElementsAre(L"BRELKO/A.IMG", L"MAP/B.IMG"));
    // Covers the damaged and the empty image too: that they hold nothing is also remembered.
    EXPECT_EQ(0, mVolume->openings);

    // The new content has the old size, so comparing sizes alone would miss the change. The single
    // opening shows that b.img is not read again with it.
    Put(L"volume/Brelko/a.img", std::string(Content(L"volume/Brelko/a.img").size(), 'x'));
    EXPECT_THAT(Cached(card), ElementsAre(L"MAP/B.IMG"));
    EXPECT_EQ(1, mVolume->openings);
}

TEST_F(ImgFiles, AreDescribedByTheirProducts) {
    const mpl::testing::MadeFamily_t family(mpl::testing::gcProduct +
                                            mpl::testing::RowOfRegions(2));
    const std::uint32_t product = family.ProductId();
    Put(L"volume/Brelko/a.img", ImageOf(product, {1}, "Made"));
    Put(L"volume/Map/b.img", ImageOf(7, {1}));
    dxh::ImgFileInfos_t images;
    GetInfoForImgFilesOnDevice(Card_t(mVolume), images);
    // The made product has two regions and the image holds one of them. Trails is not installed,
    // so nothing is said about missing maps.
    EXPECT_EQ(L"Trails\nMade (some maps only)\n", DescriptionStringForImgContents(images));

    AddImgFilesToDatabase(images, mDb);
    ASSERT_EQ(1u, mDb.Maps().size());  // the other product is not installed
    EXPECT_EQ(product, mDb.Maps().begin()->ProductId());

    Put(L"volume/Map/own.img", Preprogrammed(ImageOf(7, {2})));
    const auto known = GetRecognizedProductInfos(Card_t(mVolume), nullptr);
    ASSERT_EQ(1u, known.recognized.size());
    EXPECT_EQ(L"BRELKO/A.IMG", known.recognized[0].relativePath);
    // The size is that of b.img alone, since own.img came with the device and is in neither list.
    EXPECT_EQ(Content(L"volume/Map/b.img").size(), known.sizeOfOthers);

    Put(L"volume/Map/c.img", ImageOf(product, {2}, "Made"));
    images.clear();
    GetInfoForImgFilesOnDevice(Card_t(mVolume), images);
    // Regions 1 and 2 lie in different images, so completeness is judged over all of them
    // together.
    EXPECT_EQ(L"Trails\nMade\n", DescriptionStringForImgContents(images));
}

TEST_F(ImgFiles, GoTogetherWithTheirTrails) {
    // Writes the part number into a.img and commits it before the listing, which reads the file
    // anew. The image is the first record because BRELKO sorts before MAP.
    const auto removed = [&](const std::wstring& partNumber) {
        const Card_t card(mVolume);
        const auto media =
            card.GetFileXferIntf().MediaPointer(L"Brelko/a.img", false, L"", mCancel);
        dsk::Disk_t image(media, 1);
        image.PartNumber(partNumber);
        image.Commit();
        dxh::ImgFileInfos_t images;
        GetInfoForImgFilesOnDevice(card, images);
        Names_t paths;
        FilesToRemoveForImg(card, images.at(0), paths);
        for (std::wstring& path : paths) {
            path = path.substr(mFolder.size());
        }
        return paths;
    };
    Put(L"volume/Brelko/SQL/006-D0001.db");
    Put(L"volume/Brelko/OUTSIDE.db");
    Put(L"volume/Brelko/SQL/.db");
    EXPECT_THAT(removed(L"006-D0001"),
                ElementsAre(L"volume/Brelko/a.img", L"volume/Brelko/SQL/006-D0001.db"));
    // Each would name a wrong file if it were simply put into SQL/ plus ".db": the empty one finds
    // SQL/.db, the second a file that isn't there, and the third leaves the folder for OUTSIDE.db.
    for (const wchar_t* partNumber : {L"", L"006-D0002", L"../OUTSIDE"}) {
        EXPECT_THAT(removed(partNumber), ElementsAre(L"volume/Brelko/a.img"));
    }
}

TEST_F(ImgFiles, LeaveTrailsThatOthersUse) {
    const Card_t card(mVolume);
    for (const wchar_t* path : {L"Brelko/a.img", L"Map/c.img"}) {
        Put(L"volume/" + std::wstring(path), ImageOf(7, {1}));
        dsk::Disk_t image(card.GetFileXferIntf().MediaPointer(path, false, L"", mCancel), 1);
        image.PartNumber(L"006-D0001");
        image.Commit();
    }
    Put(L"volume/Brelko/SQL/006-D0001.db");
    dxh::ImgFileInfos_t images;
    GetInfoForImgFilesOnDevice(card, images);
    const auto image = [&](const wchar_t* path) {
        return *std::ranges::find(images, path, &dxh::ImgFileInfo_t::relativePath);
    };
    Names_t paths;
    FilesToRemoveForImg(card, image(L"BRELKO/A.IMG"), paths);
    EXPECT_EQ(1u, paths.size());
    FilesToRemoveForImg(card, image(L"MAP/C.IMG"), paths);
    // Grows by two: c.img itself, and the trails, whose other user a.img is already among the
    // paths. That is why the same list is passed to both calls.
    EXPECT_EQ(3u, paths.size());
}

TEST_F(ImgFiles, AreReplacedWithoutAQuestionOnlyWhenTheyAreDamaged) {
    struct Questions_t : tui::MessageBoxIntf_t {
        int Ask(const std::wstring&, std::uint32_t) override { return ++count, tui::No; }
        int count = 0;
    } questions;
    EXPECT_TRUE(IsOkToOverwriteMapSet(*mVolume, questions, L"Brelko/a.img"));
    EXPECT_TRUE(IsOkToOverwriteMapSet(*mVolume, questions, L"Brelko/damaged.img"));
    EXPECT_EQ(0, questions.count);
    mVolume->broken = L"a.img";
    EXPECT_FALSE(IsOkToOverwriteMapSet(*mVolume, questions, L"Brelko/a.img"));
    // One question and not two, because the first No settles it.
    EXPECT_EQ(1, questions.count);
}

TEST_F(ImgFiles, NeverBringTheLibraryDown) {
    const Card_t card(mFiles);
    // Overwrites a.img with each damaged version. Whatever becomes of that one, the intact image
    // in Map must still be listed.
    const auto read = [&](const std::string& image) {
        Put(L"volume/Brelko/a.img", image);
        dxh::ImgFileInfos_t images;
        GetInfoForImgFilesOnDevice(card, images);
        EXPECT_THAT(images, testing::SizeIs(testing::Ge(1)));  // that of the folder Map
    };
    const DamageRun_t run{
        .cuts = 50,
        .mutations = 500,
        .places = {{0, 131}, {446, 512}, {4096, 5700}}};  // the headers and the root's records
    ForEachDamaged(ImageWithList(Listed(7, 2) + Listed(8, 1)), read, run);
}

}  // namespace
