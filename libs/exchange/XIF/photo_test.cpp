/*
 * Tests the tagging of photos from end to end, on real files in a test folder. Blank JPEGs come
 * from the program's own encoder, while TIFF, HEIC and CRW files are put together byte by byte.
 * Tags are set and listed by the exiv2 tool, so that errors in the program's own reading and
 * writing can't cancel each other out. Many cases come in two halves: a save that must succeed,
 * and a similar one that must be refused and leave the file byte for byte as it was.
 */
#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>

#include "BIN/stringstream.h"
#include "GDI/images/image.h"
#include "UDB/database/database.h"
#include "XIF/geotagging.h"
#include "base/files/file_error.h"
#include "support/damaged_input.h"
#include "support/full_disk.h"
#include "support/test_folder.h"

namespace xif {
namespace {

using geo::Position_t;
using testing::HasSubstr;

// That is the time in UTC, whereas the camera's time is read as local time. The comparisons hold
// when the tests run with UTC as their time zone.
constexpr long cNoon = 1335873600;  // 2012-05-01 12:00:00

// The photos are tagged and looked at by the command-line tool of the metadata library.
class Photo : public TestFolder_t {
protected:
    // Without tags the tool is not run, and the file stays as the encoder wrote it. Each tag is
    // put between single quotes for the shell, so it must not contain one.
    std::wstring Make(const std::vector<std::string>& tags, const std::wstring& name = L"a.jpg") {
        bin::stringstream jpeg;
        gdi::BlankImage()->ImageToJpgStream(jpeg, false);
        Put(name, jpeg.str());
        std::string commands;
        for (const std::string& tag : tags) {
            commands += " -M'set " + tag + "'";
        }
        if (!tags.empty()) {
            Tool(commands, name);
        }
        return mFolder + name;
    }

    // The place is always south and east, and the altitude below sea level. Tests therefore expect
    // negative latitudes and altitudes from the positive numbers they pass.
    std::wstring MakeAt(const std::string& latitude, const std::string& longitude,
                        const std::string& altitude = "1234/10") {
        return Make({"Exif.GPSInfo.GPSLatitudeRef S", "Exif.GPSInfo.GPSLatitude " + latitude,
                     "Exif.GPSInfo.GPSLongitudeRef E", "Exif.GPSInfo.GPSLongitude " + longitude,
                     "Exif.GPSInfo.GPSAltitudeRef 1", "Exif.GPSInfo.GPSAltitude " + altitude,
                     "Exif.Photo.DateTimeOriginal 2012:05:01 12:00:02",
                     "Exif.Image.Orientation 6"});
    }

    // Key, type and value of each tag, with single blanks between.
    std::string Tags(const std::wstring& name = L"a.jpg", const char* columns = "-PEXkyv") {
        return Tool(columns, name);
    }

    // The points are 10 seconds and 100 metres apart, so each second is a tenth of the way and 10
    // metres of height.
    static udb::Track_t Track(const Position_t& from, const Position_t& to) {
        udb::Track_t track;
        track.push_back(udb::Trackpoint_t(from, glo::Time_t(cNoon), 100.0));
        track.push_back(udb::Trackpoint_t(to, glo::Time_t(cNoon + 10), 200.0));
        return track;
    }

private:
    std::string Tool(const std::string& options, const std::wstring& name) {
        // Kept outside the folder of the photos, so that it does not turn up among the names that
        // a test lists there.
        const std::string output = Narrow(mFolder) + "../tool.txt";
        // Runs of blanks are squeezed into one, which frees the expected texts from the tool's
        // column widths.
        const std::string command =
            "exiv2 " + options + " " + Narrow(mFolder + name) + " | tr -s ' ' >" + output;
        EXPECT_EQ(0, system(command.c_str()));
        return Content(L"../tool.txt");
    }
};

TEST_F(Photo, IsTaggedWithoutTouchingItsPicture) {
    const std::wstring path = Make({});
    const std::string before = Content(L"a.jpg");
    EXPECT_FALSE(Image_t(path).Position().IsKnown());
    EXPECT_TRUE(Image_t(path).IsValid());

    // The seconds, 29.599 and 55.55996, have to be cut to 2959 and 5555 hundredths, not rounded up
    // to 2960 and 5556. The altitude is cut likewise, from 1234.5 to 1234 centimetres.
    ASSERT_TRUE(UpdatePhotoExifData(Position_t::FromDegrees(48.85822196, -122.33209999), -12.345,
                                    L"Grüße", path));
    const std::string tags = Tags();
    // The time of the change is the present one, so just the first digit of its year is compared.
    for (const char* expected :
         {"GPSVersionID Undefined 2 2 0 0", "GPSLatitudeRef Ascii N",
          "GPSLatitude Rational 48/1 51/1 2959/100", "GPSLongitudeRef Ascii W",
          "GPSLongitude Rational 122/1 19/1 5555/100", "GPSAltitudeRef Byte 1",
          "GPSAltitude Rational 1234/100", "GPSMapDatum Ascii WGS 84",
          "ImageDescription Ascii Grüße", "Image.DateTime Ascii 2"}) {
        EXPECT_THAT(tags, HasSubstr(expected));
    }
    // FF DB starts the quantisation tables. From there to the end, the file must have the same
    // bytes as before.
    EXPECT_THAT(Content(L"a.jpg"), testing::EndsWith(before.substr(before.find("\xff\xdb"))));
    EXPECT_EQ(L"Grüße", Image_t(path).Description());
}

// The EXIF data of a JPEG, with their marker and length, and all the rest.
std::pair<std::string, std::string> Parted(const std::string& jpeg) {
    // The name of the block stands behind two bytes of marker and two of length, hence the 4. Its
    // two zeros need the explicit size of 6, or the string would end before them.
    const std::size_t start = jpeg.find(std::string("Exif\0\0", 6)) - 4;
    const auto byte = [&](std::size_t index) { return static_cast<unsigned char>(jpeg[index]); };
    // The length counts its own two bytes but not the marker, hence the 2.
    const std::size_t size = 2 + byte(start + 2) * 256 + byte(start + 3);
    return {jpeg.substr(start, size), jpeg.substr(0, start) + jpeg.substr(start + size)};
}

TEST_F(Photo, KeepsTheWayToItsFurtherPictures) {
    // A segment made by hand: its length of 0x0A covers itself and the 8 bytes from MPF on.
    const std::string index("\xFF\xE2\0\x0AMPF\0MM\0*", 12);
    const std::string second = "\xFF\xD8 second picture, with Exif \xFF\xD9";
    const std::wstring path = Make({"Exif.Image.Artist Ann", "Xmp.dc.source you"});
    const auto [exif, rest] = Parted(Content(L"a.jpg"));
    // With the EXIF block taken out, the next FF E1 is the XMP block. The head is thus what
    // precedes both, and the tail begins with the XMP data and ends with the second picture.
    const std::string head = rest.substr(0, rest.find("\xFF\xE1"));
    const std::string tail = rest.substr(head.size()) + second;

    // Here the index follows the EXIF data, so both it and the second picture move by the same
    // amount, and their distance stays. The save may make the block longer.
    Put(L"a.jpg", head + exif + index + "\xFF" + tail);  // a filling byte
    ASSERT_TRUE(UpdatePhotoExifData({}, {}, L"Lake", path));
    EXPECT_THAT(Parted(Content(L"a.jpg")).first, HasSubstr("Lake"));
    EXPECT_EQ(head + index + "\xFF" + tail, Parted(Content(L"a.jpg")).second);

    // Now the block lies between the index and the second picture. The description makes it
    // longer, so the save has to be refused.
    const std::string before = head + index + exif + tail;  // its distances count the EXIF data
    Put(L"a.jpg", before);
    EXPECT_FALSE(UpdatePhotoExifData({}, {}, L"Lake", path));
    EXPECT_EQ(before, Content(L"a.jpg"));
}

// With the zero at its end, as strict readers count it.
TEST_F(Photo, WritesWholeTexts) {
    ASSERT_TRUE(UpdatePhotoExifData({}, {}, L"Lake", Make({})));
    // The additional c lists the count of each value. "Lake" counts 5 and a date 20, one more than
    // their letters. N and E come from the empty position, 0 degrees both ways.
    const std::string tags = Tags(L"a.jpg", "-PEXkycv");
    for (const char* expected :
         {"GPSLatitudeRef Ascii 2 N", "GPSLongitudeRef Ascii 2 E", "Image.DateTime Ascii 20 2",
          "GPSMapDatum Ascii 7 WGS 84", "ImageDescription Ascii 5 Lake"}) {
        EXPECT_THAT(tags, HasSubstr(expected));
    }
}

TEST_F(Photo, KeepsXmpThatIsNotWellFormed) {
    const std::wstring path = Make({"Xmp.dc.source you-and-me"});
    std::string bytes = Content(L"a.jpg");
    // The new text is as long as the old one, so the length of the segment stays right. A bare &
    // or < is not allowed in XML, and the library can't parse the packet.
    bytes.replace(bytes.find("-and-"), 5, " & < ");
    Put(L"a.jpg", bytes);
    ASSERT_TRUE(UpdatePhotoExifData({}, {}, {}, path));
    EXPECT_THAT(Content(L"a.jpg"), HasSubstr("you & < me"));
}

// Each page is one grey pixel.
std::string Tiff(unsigned int pages) {
    // The count of entries, five entries, the place of the next page, and two bytes for the pixel,
    // 68 in all.
    constexpr unsigned int cPageSize = 2 + 5 * 12 + 4 + 2;
    bin::stringstream file;
    // In little-endian order these are the letters II, the number 42, and the place of the first
    // page, 8.
    file << 0x002A4949u << 8u;
    for (unsigned int page = 1; page <= pages; ++page) {
        // The pixel takes the last two bytes of its page, so its place is next - 2. For the first
        // page, next is 76 and the pixel stands at 74.
        const unsigned int next = 8 + page * cPageSize;
        file << std::uint16_t{5};
        for (const auto& [tag, value] :
             {std::pair{256, 1u}, {257, 1u}, {258, 8u}, {273, next - 2}, {279, 1u}}) {
            file << static_cast<std::uint16_t>(tag) << std::uint16_t{4} << 1u << value;
        }
        // A place of 0 ends the chain of pages.
        file << (page < pages ? next : 0u) << std::uint16_t{128};
    }
    return file.str();
}

// The last page has smaller images below it, which hold nothing but their width.
std::string TiffWithImagesBelow(unsigned int count, unsigned int pagesBefore = 0) {
    // One entry, the width, between the count of entries and the place of the next image.
    constexpr unsigned int cImageSize = 2 + 12 + 4;
    const unsigned int lastPage = 8 + pagesBefore * cImageSize;
    // Behind the last page's six entries, its link and its pixel comes the table of places, and
    // behind that the images. With nine images and no page before, the table is at 88 and the
    // images start at 124.
    const unsigned int places = lastPage + 2 + 6 * 12 + 4 + 2;
    const unsigned int images = places + count * 4;
    bin::stringstream file;
    const auto addImage = [&](unsigned int width, unsigned int next) {
        file << std::uint16_t{1} << std::uint16_t{256} << std::uint16_t{4} << 1u << width << next;
    };
    file << 0x002A4949u << 8u;
    for (unsigned int page = 1; page <= pagesBefore; ++page) {
        addImage(page, 8 + page * cImageSize);
    }
    file << std::uint16_t{6};
    // Tag 330 leads to the table of places. The count must be at least 2, because a single place
    // would stand in the entry itself instead of in a table.
    for (const auto& [tag, values, value] : {std::tuple{256, 1u, 1u},
                                             {257, 1u, 1u},
                                             {258, 1u, 8u},
                                             {273, 1u, places - 2},
                                             {279, 1u, 1u},
                                             {330, count, places}}) {
        file << static_cast<std::uint16_t>(tag) << std::uint16_t{4} << values << value;
    }
    file << 0u << std::uint16_t{128};
    for (unsigned int index = 0; index < count; ++index) {
        file << images + index * cImageSize;
    }
    for (unsigned int index = 0; index < count; ++index) {
        // The widths count up from 1, which lets a test recognise each image by its width.
        addImage(index + 1, 0);
    }
    return file.str();
}

// One page, whose picture is that text. The fields follow those of its size, as tag and value, and
// cPlace stands for the place of the picture.
constexpr unsigned int cPlace = 0xFFFFFFFF;
std::string TiffWithText(const std::string& picture,
                         const std::vector<std::pair<int, unsigned int>>& fields) {
    // The header, the count of entries, the entries with the two of the size, and the link to the
    // next page. Two fields give 62.
    const unsigned int place = 8 + 2 + 12 * (fields.size() + 2) + 4;
    bin::stringstream file;
    file << 0x002A4949u << 8u << static_cast<std::uint16_t>(fields.size() + 2);
    const auto add = [&](int tag, unsigned int value) {
        file << static_cast<std::uint16_t>(tag) << std::uint16_t{4} << 1u << value;
    };
    add(256, picture.size());
    add(257, 1);
    for (const auto& [tag, value] : fields) {
        add(tag, value == cPlace ? place : value);
    }
    file << 0u;
    return file.str() + picture;
}

TEST_F(Photo, IsLeftUntaggedWhenItDoesNotTellWhereItsPictureEnds) {
    const std::string picture = "a picture";
    const auto size = static_cast<unsigned int>(picture.size());
    // Tags 273 and 279 are the place and size of a strip, 324 is the place of a tile, and 519 that
    // of the tables of an early JPEG. The first case must succeed, which shows that the others
    // fail for their missing sizes and not for the way the file is built.
    const struct {
        const char* what;
        std::vector<std::pair<int, unsigned int>> fields;
        bool isTagged;
    } cases[] = {{"strip", {{273, cPlace}, {279, size}}, true},
                 {"strip without a size", {{273, cPlace}}, false},
                 {"strip that tells no size", {{273, cPlace}, {279, 0}}, false},
                 {"tile without a size", {{324, cPlace}}, false},
                 {"early JPEG with tables", {{273, cPlace}, {279, size}, {519, cPlace}}, false}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        const std::string before = TiffWithText(picture, c.fields);
        Put(L"a.tif", before);
        EXPECT_EQ(c.isTagged, UpdatePhotoExifData({}, {}, L"Lake", mFolder + L"a.tif"));
        EXPECT_THAT(Content(L"a.tif"), HasSubstr(picture));
        // A refused file is unchanged, and a tagged one is not, so a save that did nothing would
        // fail here as well.
        EXPECT_EQ(!c.isTagged, Content(L"a.tif") == before);
    }
}

TEST_F(Photo, IsLeftUntaggedRatherThanLoseAnything) {
    // Either text would fit into the 64 kB of a JPEG's EXIF data, but 40000 and 26000 bytes
    // together do not. The library would drop a large tag, and the save must notice that.
    const std::wstring path = Make({"Exif.Image.Artist " + std::string(40000, 'a')});
    const std::string before = Content(L"a.jpg");
    EXPECT_FALSE(UpdatePhotoExifData({}, {}, std::wstring(26000, L'd'), path));
    // Compared outside of EXPECT_EQ, which would print both files on failure.
    EXPECT_TRUE(before == Content(L"a.jpg"));
    EXPECT_TRUE(UpdatePhotoExifData({}, {}, L"short", path));

    // Four pages are the most that the library writes back. The fifth would be lost.
    Put(L"four.tif", Tiff(4));
    Put(L"five.tif", Tiff(5));
    EXPECT_TRUE(UpdatePhotoExifData({}, {}, {}, mFolder + L"four.tif"));
    EXPECT_FALSE(UpdatePhotoExifData({}, {}, {}, mFolder + L"five.tif"));
    EXPECT_EQ(Tiff(5), Content(L"five.tif"));
    // An ORF file differs from TIFF in its first four bytes only, and its fifth page must be
    // missed just the same.
    const std::string raw = "IIRO" + Tiff(5).substr(4);
    Put(L"five.orf", raw);
    EXPECT_FALSE(UpdatePhotoExifData({}, {}, {}, mFolder + L"five.orf"));
    EXPECT_EQ(raw, Content(L"five.orf"));

    Put(L"nine.dng", TiffWithImagesBelow(9));
    EXPECT_TRUE(UpdatePhotoExifData({}, {}, {}, mFolder + L"nine.dng"));
    EXPECT_THAT(Tags(L"nine.dng"), HasSubstr("SubImage9.ImageWidth Long 9"));
    // Each is one step beyond what the library keeps: ten images below the first page, two below
    // the second, and two below the third.
    for (const auto& [count, pagesBefore] : {std::pair{10u, 0u}, {2u, 1u}, {2u, 2u}}) {
        const std::string odd = TiffWithImagesBelow(count, pagesBefore);
        Put(L"odd.dng", odd);
        EXPECT_FALSE(UpdatePhotoExifData({}, {}, {}, mFolder + L"odd.dng")) << pagesBefore;
        EXPECT_EQ(odd, Content(L"odd.dng"));
    }
}

// The library reports success for these, and writes nothing, or no position.
TEST_F(Photo, IsNotCalledTaggedWhenItsKindHasNoPlaceForATag) {
    const Image_t photo(MakeAt("1/1 0/1 0/1", "7/1 0/1 0/1"));
    // The sizes are given because the bytes contain zeros. The HEIC file consists of a box of 0x18
    // and one of 0x0f bytes, which makes 39.
    const struct {
        const wchar_t* name;
        std::string bytes;
    } cases[] = {{L"a.heic",
                  {"\0\0\0\x18"
                   "ftypheic\0\0\0\0mif1heic\0\0\0\x0fmdatpicture",
                   39}},
                 {L"a.crw", {"II\x1a\0\0\0HEAPCCDR\2\0\1\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0", 32}}};
    for (const auto& [name, bytes] : cases) {
        SCOPED_TRACE(Narrow(name));
        Put(name, bytes);
        EXPECT_FALSE(UpdatePhotoExifData({}, 700, L"Lake", mFolder + name));
        EXPECT_THROW(photo.ExportExifData(mFolder + name), ExivError_t);
        EXPECT_EQ(bytes, Content(name));
    }
}

TEST_F(Photo, TellsOnlyPossiblePlaces) {
    const Image_t photo(MakeAt("0/1 30/1 0/1", "180/1 0/1 0/1"));
    // Half a degree south is 5965232.36 semicircles, cut to 5965232. 180 degrees east is the same
    // meridian as 180 west, which is how a position holds it. The altitude of 123.4 below the sea
    // is read as -123.
    EXPECT_EQ(Position_t(-5965232, geo::gcMinLon), photo.Position().GetValue());
    EXPECT_EQ(-123, photo.Altitude().GetValue());

    // Fractions of 0/0 are what a camera without a fix may store. The next latitude is one minute
    // beyond the pole, and the altitude after it has a denominator of 0.
    EXPECT_FALSE(Image_t(MakeAt("0/0 0/0 0/0", "0/0 0/0 0/0")).Position().IsKnown());
    EXPECT_FALSE(Image_t(MakeAt("90/1 1/1 0/1", "1/1 0/1 0/1")).Position().IsKnown());
    EXPECT_FALSE(Image_t(MakeAt("1/1 0/1 0/1", "1/1 0/1 0/1", "5/0")).Altitude().IsKnown());
    // Both parts need all 32 bits. Read as unsigned they make half a metre, which is cut to 0,
    // whereas signed numbers would give more than two million kilometres.
    EXPECT_EQ(0, Image_t(MakeAt("1/1 0/1 0/1", "1/1 0/1 0/1", "2147483648/4294967295"))
                     .Altitude()
                     .GetValue());
    // A lone latitude is no position, and its wrong count of parts is not even looked at. With all
    // four tags there, as in the next line, the wrong count is an error.
    EXPECT_FALSE(Image_t(Make({"Exif.GPSInfo.GPSLatitude 1/1"})).Position().IsKnown());
    EXPECT_THROW(Image_t(MakeAt("1/1 0/1", "1/1 0/1 0/1")), InvalidExifData_t);
    EXPECT_THROW(Image_t(mFolder + L"missing.jpg"), UnknownImage_t);
}

TEST_F(Photo, TellsWhenItWasTaken) {
    const struct {
        const char* stored;
        long seconds;
    } cases[] = {{"2012:05:01 12:00:00", cNoon},
                 {"2012/05/01 12/00/01", cNoon + 1},
                 {"2012:05:01", -1},
                 {"2012:05:01:12:00:00", -1},
                 {"0000:00:00 00:00:00", -1},
                 {"2012:05:01 12:00:xx", -1}};
    for (const auto& c : cases) {
        const auto time =
            GetPhotoCreationTime(Make({std::string("Exif.Photo.DateTimeOriginal ") + c.stored}));
        EXPECT_EQ(c.seconds, time.IsKnown() ? time.GetValue().Seconds() : -1) << c.stored;
    }

    // As older versions tagged it: without the final zero.
    const std::wstring path = Make({"Exif.Photo.DateTimeOriginal 2012:05:01 12:00:00"});
    std::string bytes = Content(L"a.jpg");
    // Tag 0x9003 and type 2, text, in little-endian order. The low byte of the count follows, and
    // lowering it from 20 to 19 takes the final zero out of the value.
    const std::string tag("\x03\x90\x02\0", 4);
    ASSERT_EQ('\x14', bytes.at(bytes.find(tag) + tag.size()));
    bytes[bytes.find(tag) + tag.size()] = '\x13';
    Put(L"a.jpg", bytes);
    EXPECT_EQ(cNoon, GetPhotoCreationTime(path).GetValue().Seconds());
}

TEST_F(Photo, KeepsTheDigitsOfWhatWasNotSet) {
    // Writing these anew would show: the seconds would be cut to 345/100, and the altitude would
    // become 12300/100.
    Image_t photo(MakeAt("1/1 2/1 34567/10000", "7/1 0/1 0/1"));
    photo.Description(L"Lake");
    photo.SaveExifData();
    EXPECT_THAT(Tags(), testing::AllOf(HasSubstr("1/1 2/1 34567/10000"), HasSubstr("1234/10\n"),
                                       HasSubstr("Lake")));
}

TEST_F(Photo, IsNeverHarmedByASave) {
    const std::wstring path = MakeAt("1/1 0/1 0/1", "7/1 0/1 0/1");
    const std::string before = Content(L"a.jpg");
    const auto tag = [](const std::wstring& path) {
        return UpdatePhotoExifData({}, {}, L"Lake", path);
    };

    plat::fs::SetMode(Narrow(path), 0440);
    EXPECT_FALSE(tag(path));
    // Mode 0640 is also what the tagged file must still have at the end, although a new copy takes
    // its place.
    plat::fs::SetMode(Narrow(path), 0640);

    {
        // The block ends the shortage before the save through the link, which has to succeed.
        const FullDisk_t full(100);
        EXPECT_FALSE(tag(path));
    }
    EXPECT_EQ(before, Content(L"a.jpg"));

    std::filesystem::create_symlink("a.jpg", Narrow(mFolder + L"link.jpg"));
    EXPECT_TRUE(tag(mFolder + L"link.jpg"));
    EXPECT_EQ(L"Lake", Image_t(path).Description());
    EXPECT_EQ(std::filesystem::perms{0640}, std::filesystem::status(Narrow(path)).permissions());
    // The link is still there, and no half-written copy was left behind by the saves that failed.
    EXPECT_THAT(Names(), testing::ElementsAre("a.jpg", "link.jpg"));
}

TEST_F(Photo, ExportsAllButItsOrientation) {
    const Image_t photo(MakeAt("1/1 0/1 0/1", "7/1 0/1 0/1"));
    // The target brings XMP data of its own, which must stay beside the new EXIF data. The source
    // has an orientation, and the target must not receive it.
    photo.ExportExifData(Make({"Xmp.dc.source Album"}, L"b.jpg"));
    EXPECT_THAT(Tags(L"b.jpg"), testing::AllOf(HasSubstr("7/1 0/1 0/1"), HasSubstr("Album"),
                                               testing::Not(HasSubstr("Orientation"))));
    // A file that is no photo and a missing file are told apart by their exceptions.
    Put(L"c.jpg", "no photo");
    EXPECT_THROW(photo.ExportExifData(mFolder + L"c.jpg"), ExivError_t);
    EXPECT_THROW(photo.ExportExifData(mFolder + L"d.jpg"), UnknownImage_t);
}

TEST_F(Photo, FindsItsPlaceOnATrack) {
    const Image_t photo(Make({"Exif.Photo.DateTimeOriginal 2012:05:01 12:00:02"}));
    udb::Track_t track = Track(Position_t::FromDegrees(10, 20), Position_t::FromDegrees(11, 21));
    // The photo was taken 2 seconds after the first point, so it lies two tenths along the way.
    // The tolerance leaves room for the steps of a semicircle, about 8.4e-8 degrees.
    const auto [position, altitude] = GetPhotoPosition(photo, track);
    EXPECT_NEAR(10.2, position.GetValue().LatDegrees(), 2e-7);
    EXPECT_NEAR(20.2, position.GetValue().LonDegrees(), 2e-7);
    EXPECT_DOUBLE_EQ(120, altitude.GetValue());

    // A stretch of track includes its first moment but not its last, and no other stretch begins
    // at the last point.
    EXPECT_EQ(100, TrackMatch(photo, track, glo::Time_t(cNoon)).second.GetValue());
    EXPECT_FALSE(TrackMatch(photo, track, glo::Time_t(cNoon + 10)).first.IsKnown());
    EXPECT_FALSE(TrackMatch(photo, udb::Track_t()).first.IsKnown());
    // The point without a time parts the track. The moment asked for lies between 10 and 30
    // seconds, but nothing may be interpolated across the gap.
    track.push_back(udb::Trackpoint_t(Position_t()));
    track.push_back(udb::Trackpoint_t(Position_t(), glo::Time_t(cNoon + 30)));
    EXPECT_FALSE(TrackMatch(photo, track, glo::Time_t(cNoon + 20)).first.IsKnown());

    // The short way across the 180th meridian is 0.2 degrees. Eight tenths of it lead from 179.9
    // to 180.06, which is -179.94. Averaging the plain numbers would end up on the other side of
    // the globe.
    const udb::Track_t across =
        Track(Position_t::FromDegrees(0, 179.9), Position_t::FromDegrees(0, -179.9));
    EXPECT_NEAR(-179.94,
                TrackMatch(photo, across, glo::Time_t(cNoon + 8)).first.GetValue().LonDegrees(),
                2e-7);

    // The photo's own position wins over the track, even at 0 degrees. Its altitude is unusable,
    // so that alone comes from the track, 2 seconds after noon.
    const auto own = GetPhotoPosition(Image_t(MakeAt("0/1 0/1 0/1", "0/1 0/1 0/1", "0/0")), track);
    EXPECT_EQ(Position_t(), own.first.GetValue());
    EXPECT_DOUBLE_EQ(120, own.second.GetValue());
}

TEST_F(Photo, BecomesAWaypoint) {
    const std::wstring path = MakeAt("1/1 0/1 0/1", "7/1 0/1 0/1");
    const auto [key, waypoint] = Image_t(path).CreateWaypoint();
    EXPECT_EQ(L"a.jpg", key.Name().Str());
    EXPECT_EQ(cNoon + 2, waypoint.CreationTime().GetValue().Seconds());
    EXPECT_TRUE(waypoint.HasPhoto());

    udb::Database_t database;
    CreateGeotaggedPhoto(Position_t(), 5.0, L"Lake", path, database);
    EXPECT_EQ(5, Image_t(path).Altitude().GetValue());
    // The file does not exist, and still it becomes a waypoint. As both files are called a.jpg,
    // the second needs a name that differs from the first.
    EXPECT_EQ(L"a1", CreateGeotaggedPhoto(Position_t(), {}, L"", mFolder + L"gone/a.jpg", database)
                         .Name()
                         .Str());
    EXPECT_EQ(2u, database.Waypoints().size());
}

TEST_F(Photo, SurvivesDamage) {
    const std::wstring path = MakeAt("1/1 0/1 0/1", "7/1 0/1 0/1");
    // An error of the type caught here is a proper answer to damage. Another exception, or a
    // crash, makes the test fail.
    const auto tag = [&](const std::string& bytes) {
        std::ofstream(Narrow(path)) << bytes;
        try {
            Image_t photo(path);
            photo.TimeCreated();
            // Sets a position even where the damaged file gave none, since without one a save
            // writes neither altitude nor description.
            photo.Position({});
            photo.SaveExifData();
        } catch (const Exception_t&) {
        }
    };
    const std::string sound = Content(L"a.jpg");
    // The range ends at the quantisation tables, so it covers the segments with the metadata and
    // leaves out the picture.
    ForEachDamaged(sound, tag,
                   {.cuts = 50, .mutations = 700, .places = {{0, sound.find("\xff\xdb")}}});
    // These bytes go into a.jpg as well, because the kind of file is told by its content and not
    // by its name.
    ForEachDamaged(TiffWithImagesBelow(3), tag, {.cuts = 50, .mutations = 500, .places = {}});
}

}  // namespace
}  // namespace xif
