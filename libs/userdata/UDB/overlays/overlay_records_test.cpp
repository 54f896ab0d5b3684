/*
 * Checks the keys, paths, stored forms and disk files of overlays. Stored forms are compared with
 * bytes spelt out by hand, several of them version by version, so a change of the format shows up
 * here. Many records are made from the old structures, whose fields can be set one at a time. The
 * tests of files write small pictures, let the records cut, copy or delete them, and then look at
 * the disk.
 */
#include <tuple>

#include "BIN/stringstream.h"
#include "GDI/images/image.h"
#include "UDB/data_folders.h"
#include "UDB/exception.h"
#include "UDB/legacy/overlay_100to143.h"
#include "UDB/overlays/jnx_tile.h"
#include "UDB/overlays/overlay_paths.h"
#include "UDB/overlays/testing.h"
#include "UDB/testing.h"
#include "WIN/files/file_operations.h"
#include "WIN/files/workspace.h"
#include "base/files/file_operations.h"
#include "support/test_folder.h"

using namespace udb;
using namespace udb::testing;

namespace {

using Icon_t = KmlGroundOverlay_t::Icon_t;

// Fixture for the tests that need real files. The picture, the pixel grid and the tile made here
// fit together: 64 by 32 pixels over the box from Pixels(0, 0, 64, 32).
class OverlayFiles : public TestFolder_t {
protected:
    // Creates missing folders first. It returns the path, so that a call can stand where a path is
    // wanted.
    static std::wstring Write(const std::wstring& path, const std::string& content) {
        base::file::EnsureValidPath(path);
        EXPECT_FALSE(plat::fs::WriteFile(Narrow(path), content));
        return path;
    }
    static std::string ContentOf(const std::wstring& path) {
        std::string content;
        EXPECT_FALSE(plat::fs::ReadFile(Narrow(path), content));
        return content;
    }

    // 64 by 32 pixels; the top left quarter is white, the rest black.
    static std::string Jpeg() {
        gdi::Bitmap_t bitmap(64, 32);
        for (std::size_t y = 0; y < 32; ++y) {
            for (std::size_t x = 0; x < 64; ++x) {
                *bitmap.At(x, y) = x < 32 && y < 16 ? 0xFFFFFFFF : 0xFF000000;
            }
        }
        bin::stringstream jpeg;
        gdi::CoreGraphicsImage_t(bitmap).ImageToJpgStream(jpeg, false);
        return jpeg.str();
    }

    // A pixel is 100 semicircles.
    static geo::Box_t Pixels(int left, int top, int right, int bottom) {
        // The north-east corner comes first, then the south-west one, each as latitude and
        // longitude. Rows count downwards but latitude grows upwards, hence the subtraction:
        // Pixels(0, 0, 64, 32) is {{3200, 6400}, {0, 0}}.
        return {{3200 - top * 100, right * 100}, {3200 - bottom * 100, left * 100}};
    }

    static JnxTile_t DownloadedTile(const std::string& content, const geo::Box_t& clipBox) {
        OldGroundOverlay_t old;
        old.imagePath = L"GcsOverlays/tile";
        old.tileBox = geo::BoxWithAlt_t(Pixels(0, 0, 64, 32));
        old.clipBox = geo::BoxWithAlt_t(clipBox);
        old.tileMetadata = {1.5, 3, 64, 32, L"http://t", old.tileBox};
        JnxTile_t tile(old);
        // The file has to be in place before the state becomes Complete, since it is that step
        // which cuts the picture to the clip box. It can throw, or leave the tile Failed.
        Write(tile.ImagePath(), content);
        tile.DownloadState(DownloadState_t::Complete);
        return tile;
    }

    // Width, height, and how much of the picture is white, in percent.
    static std::tuple<int, int, int> Picture(const JnxTile_t& tile) {
        // A finished tile's file lacks the two bytes that begin a JPEG, so they are put back for
        // decoding. ImageFileSize counts them nevertheless.
        const std::string jpeg = "\xFF\xD8" + ContentOf(tile.ImagePath());
        EXPECT_EQ(tile.ImageFileSize(), jpeg.size());
        const auto image = gdi::LoadJpgImage(jpeg);
        const int width = image->Width(), height = image->Height();
        EXPECT_EQ(tile.ImageWidth(), width);
        EXPECT_EQ(tile.ImageHeight(), height);
        int white = 0;
        for (int pixel = 0; pixel < width * height; ++pixel) {
            // JPEG is lossy, so white and black don't come back exactly; one channel above the
            // middle counts as white.
            white += (*image->NativeBitmap()->At(pixel % width, pixel / width) & 0xFF) > 0x80;
        }
        // Whole percent, rounded down: 128 white pixels of 768 give 16.
        return {width, height, 100 * white / (width * height)};
    }
};

}  // namespace

TEST(OverlayIds, OrderAndNumber) {
    EXPECT_TRUE(KmlGroundOverlayId_t("ab").LessThan(KmlGroundOverlayId_t("abc")));
    // Case matters for picture keys: "B" is 0x42 and "a" is 0x61.
    EXPECT_TRUE(JnxTileId_t("B").LessThan(JnxTileId_t("a")));
    // Bytes compare as unsigned, so 0xE4 comes after "z" even where char is signed.
    EXPECT_TRUE(JnxTileId_t("z").LessThan(JnxTileId_t("\xE4")));
    const KmlOverlayDataId_t maps{Name_t(L"Maps")};
    // Overlay names, unlike picture keys, are equal whatever their case.
    EXPECT_EQ(maps, KmlOverlayDataId_t(Name_t(L"MAPS")));
    EXPECT_EQ(NumberedKovlKey(maps, 10).String(), L"KML overlay: Maps 10");
    ExpectStoredAs(maps, Bytes("'Maps'"));
}

TEST(OverlayPaths, StayInTheirFolder) {
    // Even a name made of dots alone must become a real folder below the base.
    EXPECT_EQ(KmlOverlayDataFolderPath(L"/w/", L".."), L"/w/%2E%2E/");
    EXPECT_EQ(JnxFilePath(JnxOverlayDataId_t(Name_t(L"../a")), L"", L"/w/", L".jnx"),
              L"/w/..%2Fa.jnx");
    const KmlOverlayDataId_t key{Name_t(L"a/b")};
    const KmlOverlayData_t overlay({}, {}, KmlOverlayPath(key, L"/w", L"/x/"));
    EXPECT_EQ(KmlOverlayFolderPath(key, overlay), L"/w/x/");
    // A leading slash doesn't make a reference absolute. The fourth one climbs out of the folder,
    // so it loses "sub" as well and keeps its file name alone.
    for (const auto& [reference, path] : {std::pair{L"sub\\a.png", L"/w/sub/a.png"},
                                          {L"sub/../a.png", L"/w/a.png"},
                                          {L"/sub/a.png", L"/w/sub/a.png"},
                                          {L"x/../../sub/a.png", L"/w/a.png"},
                                          {L"..", L"/w/%2E%2E"},
                                          {L"", L"/w/_"}}) {
        EXPECT_EQ(PathBelow(L"/w/", reference), path);
    }
}

TEST(KmlGroundOverlay, IsStoredFieldByField) {
    // The values differ from one another where possible, so that swapped fields would show in the
    // bytes.
    OldGroundOverlay_t old;
    old.filePath = L"/f";
    old.imagePath = L"i";
    old.name = std::wstring(L"ä");
    old.isOpen = false;
    old.address = std::wstring(L"a");
    old.snippet = std::wstring(L"s");
    old.lookAt = {geo::PositionWithAlt_t(1, 2, 2.0), {}, 0.5, {}};
    old.color = 0x11223344u;
    old.drawOrder = -2;
    old.icon = Icon_t{std::wstring(L"h"), Icon_t::RefreshMode_t::OnExpire, 1.0f};
    old.altitudeMode = KmlGroundOverlay_t::AltitudeMode_t::RelativeToGround;
    old.isRelative = true;
    old.downloadState = DownloadState_t::Complete;
    old.imageWidth = 2;
    old.imageHeight = 1;
    old.imageFileSize = 9;
    // Numbers have their lowest byte first: the colour 0x11223344 becomes 44332211 and the draw
    // order -2 becomes feffffff. The picture's width and height are stored as floats, 2 as
    // 00000040 and 1 as 0000803f, but its file size as an integer.
    ExpectStoredAs(KmlGroundOverlay_t(old), Bytes(R"(
        '/f' 'i' 01 c3a400 01 0100 01'a' 00 01's' 00
        01 01 01000000 02000000 01 0000000000000040 00 01 000000000000e03f 00
        00 01 44332211 01 feffffff
        01 01'h' 01 02000000 01 0000803f 00 00 00
        00 01 01000000 00 04000000 01 00 00000040 0000803f 09000000)"));

    // In this form an absent icon still writes its fields, as zeros and empty texts, and a reader
    // has to step over them.
    const Form_t withFillers{188, 100};
    EXPECT_EQ(Written(glo::Optional_t<Icon_t>(), withFillers),
              Bytes("00 00'' 00 00000000 00 00000000 00 00000000 00'' 00''"));
    const std::string filled = Written(KmlGroundOverlay_t(old), withFillers);
    // Compares the bytes of a second writing, which covers all stored fields at once.
    EXPECT_EQ(Written(Read<KmlGroundOverlay_t>(filled, withFillers)),
              Written(KmlGroundOverlay_t(old)));
}

TEST_F(OverlayFiles, AGroundOverlayFindsItsPicture) {
    Put(L"sub/a.jpg", Jpeg());
    // It has a KML file but neither a picture path nor an icon, so there is nothing yet to find a
    // picture by.
    KmlGroundOverlay_t overlay = GroundOverlay({}, mFolder + L"doc.kml");
    EXPECT_THROW(overlay.ImagePath(), InvalidOverlay_t);
    EXPECT_THROW(overlay.Icon(Icon_t()), InvalidOverlay_t);
    EXPECT_THROW(overlay.ImagePath({}, true, false), InvalidOverlay_t);
    // Clearing is allowed without a picture, and leaves the overlay waiting for one.
    overlay.ClearGroundOverlayImages();
    EXPECT_EQ(overlay.DownloadState(), DownloadState_t::Pending);

    // With the last argument true an empty path is accepted, where the call above with false was
    // refused. The icon then supplies the path, taken from the folder of the KML file.
    overlay.ImagePath({}, false, true);
    overlay.Icon(Icon_t{std::wstring(L"sub/a.jpg")});
    EXPECT_EQ(overlay.ImagePath(), mFolder + L"sub/a.jpg");
    // The file is there already, but it counts only after DownloadComplete, which also measures
    // the picture.
    EXPECT_FALSE(overlay.HasValidImage());
    EXPECT_EQ(overlay.ImageWidth(), 0);
    overlay.DownloadComplete();
    EXPECT_TRUE(overlay.HasValidImage());
    EXPECT_EQ(std::tuple(overlay.ImageWidth(), overlay.ImageHeight(), overlay.ImageFileSize()),
              std::tuple(64, 32, Jpeg().size()));
}

TEST_F(OverlayFiles, CleanupsDeleteOnlyOwnFiles) {
    // The same steps run once in the workspace's folder for KML files and once in the test's
    // folder, which is not the workspace's own.
    for (const bool isOwn : {true, false}) {
        const std::wstring folder = (isOwn ? KmlFilesPath() : mFolder) + L"Cleanups/";
        GroundOverlay({}, {}, Write(folder + L"a.png", "")).ClearGroundOverlayImages();
        RasterOverlay(Write(folder + L"a.jnx", "")).CleanupJnxFile();
        // Existence must be the opposite of isOwn: own files are gone, foreign ones remain.
        EXPECT_NE(win::FileExists(folder + L"a.png"), isOwn);
        EXPECT_NE(win::FileExists(folder + L"a.jnx"), isOwn);
        // Comes last, because it deletes the folder with its content and would hide a file that
        // the two calls before had left.
        KmlOverlay({}, folder).CleanupFilesOnDisk();
        EXPECT_NE(win::DirectoryExists(folder), isOwn);
    }
}

TEST(KmlOverlayData, SumsUpItsGroundOverlaysAndIsStoredByVersion) {
    KmlGroundOverlays_t parts{{KmlGroundOverlayId_t("b"), {}}, {KmlGroundOverlayId_t("a"), {}}};
    // Both have a path, but just the last one waits for a download. That gives the count of 1 and
    // the "not ready" in the bytes below.
    parts.begin()->second.ImagePath(L"/none", false, false);
    parts.rbegin()->second.ImagePath(L"/none", false, true);
    KmlOverlayData_t overlay({parts.begin(), parts.end()}, {{4, 3}, {2, 1}}, L"/k/");
    overlay.Time(glo::Time_t(5));
    overlay.DrawOrder(7);
    // Folder, one downloadable, not ready, time 5, then the two keys. They were given as "b", "a"
    // and come out sorted, since the record keeps them in a set.
    const std::string middle = "'/k/' 01000000 00 01 05000000 02000000 'a' 'b'";
    const std::string box = "00 04000000 03000000 02000000 01000000";
    ExpectStoredAs(overlay, Bytes(box + middle + "07000000 00000000 00000000"));
    EXPECT_EQ(Written(overlay, {147}), Bytes(box + middle + "07000000"));
    // Version 146 ends before the draw order, so the default of 20 has to survive the reading.
    EXPECT_EQ(Read<KmlOverlayData_t>(Bytes(box + middle), {146}).DrawOrder(), 20);
    // The older box has one more byte behind each corner, 00 where there is no altitude.
    EXPECT_EQ(Written(overlay, {143}),
              Bytes("00 04000000 03000000 00 02000000 01000000 00" + middle));

    // A cancelled download is no longer waited for, so the whole overlay is ready.
    parts.rbegin()->second.DownloadState(DownloadState_t::Cancelled);
    EXPECT_TRUE(KmlOverlayData_t({parts.begin(), parts.end()}, {}, {}).IsReady());
}

TEST(JnxOverlayData, IsStoredByVersion) {
    const auto overlayWith = [](int asked, int completed, int failed) {
        return JnxOverlayData_t(L"/j", L"a", L"b", L"c", L"d", 9, {}, {{5, {L"x", L"y", L"z", 5}}},
                                JnxSubscriptionType_t{1}, true, asked, completed, failed, 31);
    };
    EXPECT_EQ(overlayWith(0, 10, 0).DownloadState(), DownloadState_t::Complete);
    // Of 12 tiles asked for, 8 are completed and 2 failed, which leaves 2 open.
    EXPECT_EQ(overlayWith(12, 8, 2).DownloadState(), DownloadState_t::Started);
    JnxOverlayData_t overlay = overlayWith(10, 8, 2);
    overlay.TileIds({JnxTileId_t("t")});

    const std::string front = "01000000 't' '' 'a' 'b' 'c' 'd' 0900 01 01000000 'x''y''z' 05000000";
    // Each version in the list adds its fields at the end, so the expected bytes grow from round
    // to round and what was there before must stay unchanged.
    std::string bytes = Bytes(front + "00000000 01 00");
    EXPECT_EQ(Written(overlay, {130}), bytes);
    for (const auto& [version, more] : {std::pair<unsigned short, const char*>{131, "00"},
                                        {133, "00"},
                                        {134, "01000000 01 00 00"},
                                        {135, "03000000"},
                                        {136, "01 '/j'"},
                                        {137, "0a000000 08000000 02000000"},
                                        {140, "1f000000"},
                                        {188, "00000000 00000000"}}) {
        bytes += Bytes(more);
        EXPECT_EQ(Written(overlay, {version}), bytes) << version;
        // Reading and writing again at the same version must neither lose nor invent anything.
        EXPECT_EQ(Written(Read<JnxOverlayData_t>(bytes, {version}), {version}), bytes) << version;
    }
    ExpectStoredAs(overlay, bytes);
    // The three tile counts are stored from 137 on. A record of 134 comes without them and must
    // still count as complete.
    EXPECT_EQ(Read<JnxOverlayData_t>(Written(overlay, {134}), {134}).DownloadState(),
              DownloadState_t::Complete);
    // Version 130 wrote a zero behind the front part; another number there makes the reading fail.
    EXPECT_FALSE(ReadInto(overlay, Bytes(front + "01000000 01 00"), {130}));
}

TEST(OldOverlays, BecomeKmlOrRasterOverlays) {
    OldOverlayData_t old;
    // The order is deliberate: the KML overlay sorts the keys, while the raster overlay below
    // keeps "b" before "a".
    old.groundOverlayIds = {{L"b"}, {L"a"}};
    old.folderPath = L"/o/";
    old.isReady = false;
    old.time = glo::Time_t(5);
    // The old record has no draw order, so the default is written: 14000000 is 20.
    EXPECT_EQ(Written(KmlOverlayData_t(old), {147}),
              Bytes("01 '/o/' 00000000 00 01 05000000 02000000 'a' 'b' 14000000"));
    // The same old record, now with raster metadata, serves for the other kind of overlay.
    old.rasterMetadata = {{L"1", L"2", L"3", L"4"}, 9, {}, {}};
    EXPECT_EQ(
        Written(JnxOverlayData_t(old), {134}),
        Bytes("02000000 'b' 'a' '/o/' '1' '2' '3' '4' 0900 01 00000000 00000000 00 01 05000000"
              "01 00 02000000 00 00 00"));
}

TEST_F(OverlayFiles, ATileIsCutToItsClipBox) {
    // An empty clip box leaves the picture whole, and edges beyond the tile are drawn in to it.
    // The fourth box keeps columns 16 to 63 and rows 8 to 23, so 48 by 16; 16 by 8 of these pixels
    // are white, which is 16 percent. The last box is 40 semicircles wide, less than half a pixel,
    // and still yields one column.
    const struct {
        geo::Box_t clipBox;
        std::tuple<int, int, int> picture;
    } cases[] = {
        {{}, {64, 32, 25}},
        {Pixels(-5, -5, 70, 40), {64, 32, 25}},
        {Pixels(-5, -5, 32, 16), {32, 16, 100}},
        {Pixels(16, 8, 70, 24), {48, 16, 16}},
        {Pixels(0, 16, 64, 32), {64, 16, 0}},
        {{{3200, 6400}, {0, 6360}}, {1, 32, 0}},
    };
    for (const auto& c : cases) {
        const JnxTile_t tile = DownloadedTile(Jpeg(), c.clipBox);
        EXPECT_EQ(Picture(tile), c.picture);
    }
    // The box begins at column 70 of a tile that ends at 64, so no picture would be left.
    EXPECT_THROW(DownloadedTile(Jpeg(), Pixels(70, 0, 80, 32)), base::except::OutOfRange_t);
    // What can't be decoded doesn't throw; the tile is marked as failed and its file stays as it
    // was.
    const JnxTile_t stub = DownloadedTile("x", {});
    EXPECT_EQ(stub.DownloadState(), DownloadState_t::Failed);
    EXPECT_EQ(ContentOf(stub.ImagePath()), "x");
}

TEST_F(OverlayFiles, ATileIsCutFromAnother) {
    const JnxTile_t source = DownloadedTile(Jpeg(), Pixels(16, 0, 64, 32));
    // The box asked for is wider than the source, which begins at column 16. All that the source
    // has is wanted, so its file is copied byte for byte under a new path.
    const JnxTile_t whole(source, Pixels(0, 0, 64, 32), L"GcsOverlays/cut/");
    EXPECT_NE(whole.ImagePath(), source.ImagePath());
    EXPECT_EQ(ContentOf(whole.ImagePath()), ContentOf(source.ImagePath()));

    JnxTile_t piece(source, Pixels(0, 0, 40, 16), L"GcsOverlays/cut/");
    // Columns 16 to 39 are common to both boxes, so 24 are left. 16 of them are white, which is 66
    // percent.
    EXPECT_EQ(Picture(piece), std::tuple(24, 16, 66));
    EXPECT_TRUE(piece.ImageBox().Equals(Pixels(16, 0, 40, 16)));
    piece.ClearImages();
    EXPECT_FALSE(win::FileExists(piece.ImagePath()));
}

TEST(JnxTile, IsStoredWithEitherPathOrNone) {
    // All that follows the path: f83f ends the double 1.5, and 4000 and 2000 are the 16-bit
    // numbers 64 and 32.
    const std::string rest = R"(04000000 09000000 000000000000f83f 03000000 4000 2000 'u'
                                00 04000000 03000000 00 02000000 01000000 00  01 01)";
    // The byte before the path tells whether it is relative to the workspace; with 00 it is taken
    // as it stands.
    const auto relative = Read<JnxTile_t>(Bytes("01 't'" + rest));
    EXPECT_EQ(relative.ImagePath(), win::AppWorkspace() + L"t");
    EXPECT_TRUE(relative.ImageBox().Equals({{4, 3}, {2, 1}}));
    ExpectStoredAs(relative, Bytes("01 't'" + rest));
    EXPECT_EQ(Read<JnxTile_t>(Bytes("00 '/t'" + rest)).ImagePath(), L"/t");

    // An empty relative path must stay empty. Joined to the workspace, it would name that folder
    // itself.
    auto pathless = Read<JnxTile_t>(Bytes("01 ''" + rest));
    EXPECT_EQ(pathless.ImagePath(), L"");
    EXPECT_FALSE(pathless.HasValidImage());
    // Must do without a file to delete.
    pathless.ClearImages();
}
