/*
 * Builds picture files, some with Qt and some byte by byte, and compares what is loaded from them
 * with the expected pixels or sizes. Most tests pass a file's content to the fixture's Loaded,
 * which writes it to disk and reads it back; others use memory, streams or named resources. The
 * small flag of red above blue shows at once whether rows or colour components were swapped. The
 * helpers for Exif data, PNG chunks and length prefixes are combined to make files that Qt
 * wouldn't write, and the last test damages such files systematically.
 */
#include "GDI/images/image.h"

#include <gmock/gmock.h>

#include <QBuffer>
#include <QImage>

#include "GDI/impl/test_support.h"
#include "base/crc.h"
#include "support/damaged_input.h"
#include "support/test_folder.h"

namespace gdi::test {
namespace {

using namespace std::string_literals;

std::string BigEndian(std::uint32_t number) {
    // PNG keeps its numbers with the highest byte first, so the bytes are swapped on a host that
    // stores the lowest first.
    const std::uint32_t swapped = __builtin_bswap32(number);
    return {reinterpret_cast<const char*>(&swapped), sizeof swapped};
}

// Red above blue.
QImage Flag(int width, int height) {
    QImage image(width, height, QImage::Format_RGB32);
    image.fill(cBlue);
    // Rows of 32-bit pixels have no padding, so one run covers the whole upper half. With an odd
    // height the middle row stays blue.
    std::fill_n(reinterpret_cast<std::uint32_t*>(image.bits()), width * (height / 2), cRed);
    return image;
}

std::string Saved(const QImage& image, const char* format) {
    QBuffer buffer;
    EXPECT_TRUE(image.save(&buffer, format)) << format;
    return buffer.data().toStdString();
}

// The same flag, 1 by 2, in the two types that Qt doesn't write.
const std::string cGif =
    "GIF89a\1\0\2\0\x80\0\0"
    "\xff\0\0\0\0\xff"
    ",\0\0\0\0\1\0\2\0\0"
    "\2\2\x44\x0a\0;"s;

// Two pixels behind an ID and a colour map, both to be passed over.
std::string Tga(char width, char height, char bits, char flags, const std::string& pixels) {
    // Each side is given by its low byte, and the high byte is 0. Of the filler "idmap", the first
    // two letters are the ID and the other three the single 24-bit colour of the map.
    return "\2\1\2\0\0\1\0\x18\0\0\0\0"s + width + '\0' + height + '\0' + bits + flags + "idmap" +
           pixels + "\0\0\0\0\0\0\0\0TRUEVISION-XFILE.\0"s;
}

// With these flags the bottom row comes first, so blue is stored before red. A pixel's bytes are
// blue, green, red.
const std::string cTga = Tga(1, 2, 24, 0, "\xff\0\0\0\0\xff"s);

// A picture of one column, with three masks if the compression is 3. A negative height stands for
// one whose top row comes first.
std::string Bmp(std::int32_t height, char bits, char compression, const std::string& pixels) {
    std::string heightBytes(4, '\0');
    std::memcpy(heightBytes.data(), &height, heightBytes.size());
    // The pixels begin at byte 54, or at 66 if three masks of 4 bytes stand before them. The
    // caller puts those masks at the front of the pixels argument.
    return "BM\0\0\0\0\0\0\0\0"s + (compression == 3 ? '\x42' : '\x36') +
           "\0\0\0\x28\0\0\0\1\0\0\0"s + heightBytes + "\1\0"s + bits + '\0' + compression +
           std::string(23, '\0') + pixels;
}

// Exif data with that orientation.
std::string TurnedBy(char orientation) {
    return "MM\0*\0\0\0\x08\0\1\x01\x12\0\3\0\0\0\1\0"s + orientation + "\0\0\0\0\0\0"s;
}

// To be turned a quarter clockwise.
std::string TurnedJpeg(const QImage& image) {
    // The segment belongs behind the two bytes that open a JPEG. Its length of 0x22 is 34: 2 for
    // the length itself, 6 for the Exif name and 26 for what TurnedBy returns. The literal is
    // split after \x22 because the E that follows would be read as another hexadecimal digit.
    return Saved(image, "jpeg")
        .insert(2,
                "\xff\xe1\0\x22"
                "Exif\0\0"s +
                    TurnedBy(6));
}

// Puts another chunk, given without its length and checksum, behind the first one of a PNG.
std::string WithChunk(std::string png, const std::string& chunk) {
    // 8 bytes of signature, then the header chunk: 4 for its length, 4 for its type, 13 of data
    // and 4 of checksum.
    constexpr std::size_t cEndOfFirst = 33;
    std::uint32_t sum = base::math::Crc_t::gcStartCrc32;
    for (const char byte : chunk) {
        sum = base::math::Crc_t::UpdateCrc32Byte(sum, byte);
    }
    sum = base::math::Crc_t::CompleteCrc32Byte(sum);
    // The length counts the data alone, without the 4 bytes of the type, while the checksum covers
    // both. So the chunk must have at least 4 bytes.
    return png.insert(cEndOfFirst, BigEndian(chunk.size() - 4) + chunk + BigEndian(sum));
}

// The length is written as given and not measured, so that a test can announce more bytes than
// follow, or a negative number.
std::vector<char> WithLength(std::int32_t length, const std::string& bytes) {
    bin::stringstream out;
    out << length;
    out.write(bytes.data(), bytes.size());
    return out.Buffer();
}

// Compares the four bytes of a pixel separately and accepts a difference of up to 8, as JPEG
// doesn't keep exact colours.
MATCHER_P(IsNearly, expected, "") {
    for (int shift = 0; shift < 32; shift += 8) {
        if (std::abs(int(arg >> shift & 0xFF) - int(expected >> shift & 0xFF)) > 8) {
            return false;
        }
    }
    return true;
}

class Image : public TestFolder_t {
protected:
    // The name ends in .dat whatever the content is, so the type can't be taken from it. A maximum
    // of 0 asks for the picture at full size; any other makes a thumbnail.
    CoreGraphicsImage_t Loaded(const std::string& content, unsigned int maximum = 0) {
        Put(L"picture.dat", content);
        return {mFolder + L"picture.dat", maximum};
    }
};

TEST_F(Image, KnowsFilesByTheirContent) {
    const QImage flag = Flag(1, 2);
    for (const std::string& file :
         {Saved(flag, "png"), Saved(flag.convertToFormat(QImage::Format_RGBA64), "png"),
          Saved(flag.convertToFormat(QImage::Format_Indexed8), "png"), Saved(flag, "bmp"),
          Saved(flag, "tiff"), cGif, cTga}) {
        EXPECT_EQ((Words_t{cRed, cBlue}), WordsOf(Loaded(file))) << file.substr(0, 4);
    }
    // Qt can write the last two formats, but they aren't among the types that are read here.
    for (const std::string& file : {""s, "BM"s, Saved(flag, "ppm"), Saved(flag, "xpm")}) {
        EXPECT_THROW(Loaded(file), InvalidImage_t);
    }
    EXPECT_THROW(ImageDimensions(mFolder), InvalidImage_t);
    try {
        ImageDimensions(mFolder + L"missing.png");
        ADD_FAILURE();
    } catch (const InvalidImage_t& error) {
        EXPECT_EQ(mFolder + L"missing.png", error.Reason());
    }
}

TEST_F(Image, TgaStartsInAnyCornerAndMayHaveAlpha) {
    // The second file stores its row from right to left, so blue comes first and still ends up on
    // the right. The third has a fourth byte of 0 in each pixel, but its flags announce no alpha,
    // so the pixels must come out opaque.
    for (const std::string& file : {
             Tga(1, 2, 16, 1, "\x1f\0\0\x7c"s),
             Tga(2, 1, 24, 0x10, "\xff\0\0\0\0\xff"s),
             Tga(1, 2, 32, 0, "\xff\0\0\0\0\0\xff\0"s),
             Tga(1, 2, 32, 0x28, "\0\0\xff\xff\xff\0\0\xff"s),
         }) {
        EXPECT_EQ((Words_t{cRed, cBlue}), WordsOf(Loaded(file)));
    }
    // Components are multiplied by alpha. White with alpha 0 becomes 0, and full red with alpha
    // 0x80 becomes 0x80800000.
    EXPECT_EQ((Words_t{0, 0x80800000}),
              WordsOf(Loaded(Tga(1, 2, 32, 0x28, "\xff\xff\xff\0\0\0\xff\x80"s))));
}

TEST_F(Image, ABmpMayBeginWithItsTopRow) {
    // A row is padded to a multiple of 4 bytes, here 3 for the pixel and 1 of filling.
    const std::string pixels = "\0\0\xff\0\xff\0\0\0"s;
    EXPECT_EQ((Words_t{cRed, cBlue}), WordsOf(Loaded(Bmp(-2, 24, 0, pixels))));
    EXPECT_EQ((Words_t{cBlue, cRed}), WordsOf(Loaded(Bmp(2, 24, 0, pixels))));
    // The last height is the lowest 32-bit number, which has no positive counterpart in that type.
    for (const std::int32_t height : {0, -0x7FFFFFFF, -0x7FFFFFFF - 1}) {
        EXPECT_THROW(Loaded(Bmp(height, 24, 0, pixels)), InvalidImage_t) << height;
    }
}

// So magenta, which stands for transparent in symbols, is found in each.
TEST_F(Image, TheBrightestOfFewBitsIsWhite) {
    const std::string fiveSixFive = "\0\xf8\0\0\xe0\x07\0\0\x1f\0\0\0"s;
    // The third pixel of the first case is 0x0410, with red 1 and blue 16 out of 31. At the top of
    // a byte these are 8 and 128; stretching 248 to 255 makes them 8 and 132, which is 0x08 and
    // 0x84. In the second case 0x0020 is green 1 out of 63, or 4 out of 252, and stays 4.
    const struct {
        const char* what;
        std::string file;
        Words_t pixels;
    } cases[] = {
        {"15 bits",
         Bmp(-3, 16, 0, "\xff\x7f\0\0\x1f\x7c\0\0\x10\x04\0\0"s),
         {cWhite, 0xFFFF00FF, 0xFF080084}},
        {"16 bits",
         Bmp(-3, 16, 3, fiveSixFive + "\xff\xff\0\0\x1f\xf8\0\0\x20\0\0\0"s),
         {cWhite, 0xFFFF00FF, 0xFF000400}},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.pixels, WordsOf(Loaded(c.file))) << c.what;
    }
}

TEST_F(Image, OnlyAThumbnailIsTurnedAndItNeverGrows) {
    const std::string photo = TurnedJpeg(Flag(1024, 768));
    EXPECT_EQ(Size_t(1024, 768), Loaded(photo).Size());
    // The maximum exceeds both sides, so the picture is turned but keeps its scale.
    EXPECT_EQ(Size_t(768, 1024), Loaded(photo, 5000).Size());
    const CoreGraphicsImage_t thumbnail = Loaded(photo, 128);
    // The longer side shrinks from 1024 to 128, an eighth, and 768 becomes 96. The turn then swaps
    // the sides.
    EXPECT_EQ(Size_t(96, 128), thumbnail.Size());
    // A quarter turn clockwise takes the red top to the right and leaves blue on the left.
    EXPECT_THAT(thumbnail.Picture()->Row(0).front(), IsNearly(cBlue));
    EXPECT_THAT(thumbnail.Picture()->Row(0).back(), IsNearly(cRed));

    // In proportion the height would be 0.064, but a side is at least 1.
    EXPECT_EQ(Size_t(32, 1), Loaded(Saved(Flag(1000, 2), "png"), 32).Size());
}

TEST_F(Image, TheThumbnailOfAPngStandsAsItsExifSays) {
    constexpr std::uint32_t a = cRed, b = cGreen, c = cBlue, d = cBlack, e = cWhite, f = 0xFF102030;
    const std::string png = FileOf(*ImageOf(2, {a, b, c, d, e, f}));
    // The picture has the rows ab, cd and ef. Orientation 6 turns it clockwise, so its left
    // column, read upwards, becomes the top row e, c, a, and the width becomes 3. The values 0 and
    // 9 lie outside the defined range of 1 to 8 and change nothing.
    const struct {
        char orientation;
        std::size_t width;
        Words_t pixels;
    } cases[] = {
        {0, 2, {a, b, c, d, e, f}}, {1, 2, {a, b, c, d, e, f}}, {2, 2, {b, a, d, c, f, e}},
        {3, 2, {f, e, d, c, b, a}}, {4, 2, {e, f, c, d, a, b}}, {5, 3, {a, c, e, b, d, f}},
        {6, 3, {e, c, a, f, d, b}}, {7, 3, {f, d, b, e, c, a}}, {8, 3, {b, d, f, a, c, e}},
        {9, 2, {a, b, c, d, e, f}},
    };
    for (const auto& [orientation, width, pixels] : cases) {
        SCOPED_TRACE(int(orientation));
        // The same data as from TurnedBy, but with the low byte of each number first. Both byte
        // orders must lead to the same picture.
        const std::string intel =
            "II*\0\x08\0\0\0\1\0\x12\x01\3\0\1\0\0\0"s + orientation + "\0\0\0\0\0\0\0"s;
        for (const std::string& exif : {TurnedBy(orientation), intel}) {
            const std::string turned = WithChunk(png, "eXIf" + exif);
            const CoreGraphicsImage_t thumbnail = Loaded(turned, 100);
            EXPECT_EQ(width, thumbnail.Width());
            EXPECT_EQ(pixels, WordsOf(thumbnail));
            // At full size the orientation is ignored, as it is for a JPEG.
            EXPECT_EQ(2u, Loaded(turned).Width());
        }
    }
}

TEST_F(Image, TakesALargePhotoButNotAHugeOne) {
    QImage large(7000, 5000, QImage::Format_Mono);  // 140 MB when it is loaded
    large.fill(0);
    EXPECT_EQ(Size_t(7000, 5000), Loaded(Saved(large, "png")).Size());

    std::string huge = Saved(Flag(8, 8), "jpeg");
    // Behind the two bytes of the marker come 2 for a length and 1 for the bits of a sample, then
    // the height and the width with 2 each.
    const std::size_t heightAndWidth = huge.find("\xff\xc0") + 5;
    huge.replace(heightAndWidth, 4, "\x30\0\x30\0"s);  // 576 MB
    EXPECT_THROW(Loaded(huge), InvalidImage_t);
    EXPECT_EQ(Size_t(128, 128), Loaded(huge, 128).Size());  // never held at full size
    // 20480 by 20480, which is refused even when only a thumbnail is wanted.
    huge.replace(heightAndWidth, 4, "\x50\0\x50\0"s);
    EXPECT_THROW(Loaded(huge, 128), InvalidImage_t);

    std::string hollow = cTga;
    hollow.replace(12, 4, "\0\x20\0\x20"s);  // 8192 by 8192, and two pixels
    EXPECT_THROW(Loaded(hollow), InvalidImage_t);
}

TEST_F(Image, TheMissingRowsOfACutFileShowNoOldMemory) {
    const std::string plain = Saved(Flag(16, 16), "bmp");
    // The longer header, with masks. Qt announces no alpha for it, and then decodes one.
    const std::string withAlpha =
        "BM\0\0\0\0\0\0\0\0\x7a\0\0\0"
        "\x6c\0\0\0\x10\0\0\0\x10\0\0\0\1\0\x20\0"s +
        std::string(24, '\0') + "\0\0\xff\0\0\xff\0\0\xff\0\0\0\0\0\0\xff"s +
        std::string(52, '\0') + std::string(16 * 16 * 4, '\xff');
    for (const std::string& file : {plain, withAlpha}) {
        const std::uint32_t bottom = WordsOf(Loaded(file)).back();  // and leaves its pixels behind
        // A BMP stores its bottom row first, so the cut takes away upper rows. The second file has
        // 1146 bytes, 122 of them header. Half of it leaves 451 bytes of pixels at 64 a row, a
        // little more than seven rows, so row 15 is intact and rows 0 to 7 got nothing.
        const CoreGraphicsImage_t cut = Loaded(file.substr(0, file.size() / 2));
        EXPECT_THAT(cut.Picture()->Row(15), testing::Each(bottom));
        EXPECT_THAT(cut.Picture()->Pixels().first(16 * 8),
                    testing::Each(testing::AnyOf(0u, cBlack)));
    }
}

TEST_F(Image, TheStreamFormComesBack) {
    const Words_t pixels{cRed, 0x80400000, 0, cBlue};
    bin::stringstream stream;
    ImageOf(2, pixels)->ImageToPngStream(stream, true);
    const std::size_t firstEnd = stream.Buffer().size();
    // The prefix is 4 bytes long and doesn't count itself.
    EXPECT_EQ(WithLength(firstEnd - 4, stream.str().substr(4)), stream.Buffer());
    CoreGraphicsImage_t().ImageToPngStream(stream, true);
    // JPEG has no alpha. The transparent pixel is expected back as white.
    ImageOf(1, {0})->ImageToJpgStream(stream, true);

    // The three pictures are read in the order in which they were written. Each read must stop
    // exactly where its picture ends, or the next would start at a wrong length.
    EXPECT_EQ(pixels, WordsOf(CoreGraphicsImage_t(stream)));
    EXPECT_EQ(Size_t(), CoreGraphicsImage_t(stream).Size());
    EXPECT_THAT(WordsOf(CoreGraphicsImage_t(stream)), testing::ElementsAre(IsNearly(cWhite)));
    EXPECT_FALSE(stream.fail());
    EXPECT_THAT(stream.str(), testing::HasSubstr("JFIF\0\1\1\1\0\x48\0\x48"s));  // 72 to the inch
}

TEST_F(Image, ADamagedStreamFormFailsItsStream) {
    const std::string png = FileOf(*PlainImage(2, 2));
    // Too few bytes or an impossible length only fails the stream. It becomes bad as well when the
    // announced bytes are all there but aren't a picture.
    const struct {
        const char* what;
        std::vector<char> bytes;
        bool isBad;
    } cases[] = {
        {"length cut short", {1, 0}, false},
        {"negative length", WithLength(-1, png), false},
        {"one byte missing", WithLength(png.size() + 1, png), false},
        {"length beyond any file", WithLength(0x7FFFFFFF, png), false},
        {"no picture", WithLength(5, "hello"), true},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        bin::stringstream in(c.bytes);
        EXPECT_FALSE(CoreGraphicsImage_t(in).Picture());
        EXPECT_TRUE(in.fail());
        EXPECT_EQ(c.isBad, in.bad());
    }
}

TEST_F(Image, WhatCannotBeEncodedIsAnError) {
    bin::stringstream out;
    // An empty image can be written with a length in front, as the test of the stream form does,
    // but not as a bare PNG.
    EXPECT_THROW(CoreGraphicsImage_t().ImageToPngStream(out, false), RenderFailed_t);
    // A side of a JPEG is a 16-bit number, so 65535 is the most. Not even the length may have been
    // written when this fails.
    EXPECT_THROW(PlainImage(70000, 1)->ImageToJpgStream(out, true), RenderFailed_t);
    EXPECT_TRUE(out.Buffer().empty());
}

TEST_F(Image, LoadersFromMemoryTakeOnlyTheirOwnType) {
    const std::string png = FileOf(*PlainImage(3, 2));
    const std::string jpeg = FileOf(*PlainImage(3, 2), ImageType_t::Jpeg);
    EXPECT_EQ(Size_t(3, 2), LoadPngImage(png)->Size());
    EXPECT_EQ(Size_t(3, 2), LoadJpgImage(jpeg)->Size());
    // The two loaders differ here: for a foreign type the PNG one returns null and the JPEG one
    // throws.
    EXPECT_FALSE(LoadPngImage(jpeg));
    EXPECT_THROW(LoadJpgImage(png), InvalidImage_t);

    const std::string both = jpeg + png;
    bin::stringstream in({both.begin(), both.end()});
    // A size of 0 gives null and consumes nothing, since the next call still finds the JPEG at the
    // start.
    EXPECT_FALSE(ImageFromStream(in, 0));
    EXPECT_EQ(Size_t(3, 2), ImageFromStream(in, jpeg.size())->Size());
    EXPECT_THROW(ImageFromStream(in, png.size() - 1), InvalidImage_t);
    EXPECT_FALSE(ImageFromStream(in, SIZE_MAX));
    EXPECT_TRUE(in.fail());
}

TEST_F(Image, ResourcesByNameComeOnlyFromTheTopFolder) {
    Resources_t::Put("pin_7.png", FileOf(*PlainImage(1, 1)));
    Resources_t::Put("Badges/3.png", FileOf(*PlainImage(2, 2)));
    Resources_t::Put("Badges/4.png", "damaged");
    // A width of 16 is that of the substitute for what can't be found or decoded. In the top
    // folder a wrong type does no harm, but inside Badges the type must match, even in its case.
    // The bare name 3 isn't looked up in Badges.
    const struct {
        const wchar_t* path;
        const wchar_t* type;
        std::size_t width;
    } cases[] = {
        {L"pin_7", L"tiff", 1},       {L"pin_7.png", L"tiff", 1},    {L"Badges/3", L"png", 2},
        {L"Badges/3.png", L"png", 2}, {L"Badges/3.png", L"PNG", 16}, {L"3", L"png", 16},
        {L"Badges/4", L"png", 16},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.width, ImageFromResource(L"map", c.path, c.type)->Width()) << c.path;
    }
    // The build has rendered it.
    EXPECT_EQ(0xFFDCEDC8, WordsOf(*ImageFromResource(L"gdi", L"sample_texture", L"png")).front());
}

TEST_F(Image, CropKeepsEveryPixelThatIsTouched) {
    const auto whole = ImageOf(3, {1, 2, 3, 4, 5, 6, 7, 8, 9});
    // From 0.9 to 1.1 the second rectangle touches columns 0 and 1, so both stay. A negative size
    // reaches to the left and upwards from its corner, here over pixel 1 only. The last two touch
    // nothing and leave no picture.
    const struct {
        Rect_t rect;
        Words_t left;
    } cases[] = {
        {{1, 0, 2, 1}, {2, 3}},
        {{0.9, 1.2, 0.2, 0.1}, {4, 5}},
        {{2, 1, 1e300, 1e300}, {6, 9}},
        {{1, 1, -5, -5}, {1}},
        {{3, 0, 1, 1}, {}},
        {{NAN, 0, 1, 1}, {}},
    };
    for (const auto& c : cases) {
        CoreGraphicsImage_t image(*whole);
        image.Crop(c.rect);
        EXPECT_EQ(c.left, image.Picture() ? WordsOf(image) : Words_t());
    }
    EXPECT_EQ(Size_t(3, 3), whole->Size());
}

TEST_F(Image, TheScaleIsAssignedButNotCopied) {
    const CoreGraphicsImage_t sharp(PlainImage(401, 200)->Picture(), 2);
    CoreGraphicsImage_t assigned;
    assigned = sharp;
    // At scale 2, 401 pixels make 200 points, without the odd half. The copy below starts again at
    // scale 1.
    EXPECT_EQ(Size_t(200, 100), assigned.Size());
    EXPECT_EQ(200u, assigned.NativeBitmap()->Width());
    EXPECT_EQ(Size_t(401, 200), CoreGraphicsImage_t(sharp).Size());
}

TEST_F(Image, TheNativeBitmapIsUpsideDownAndMadeOnce) {
    const auto image = ImageOf(1, {cRed, cBlue});
    EXPECT_EQ(cBlue, *image->NativeBitmap()->At(0, 0));
    // The bitmap made above outlives the picture it came from, which shows that the next call
    // doesn't make it anew.
    image->SetImage(nullptr);
    EXPECT_EQ(cRed, *image->NativeBitmap()->At(0, 1));
    EXPECT_EQ(1u, CoreGraphicsImage_t().NativeBitmap()->Height());
}

TEST_F(Image, AMaskTurnsBrightnessIntoOpacity) {
    auto image = ImageOf(5, {cWhite, cBlack, 0, 0xFF808080, 0x80808080});
    // The 7 leaves no trace in the result. Grey 0x80 gives alpha 0x80 and the colour times
    // 128/255: 200 becomes 100 and 100 becomes 50, or 0x64 and 0x32. The half transparent grey
    // gives the same, since its components are already multiplied by its alpha.
    MaskImageWithColor(image, Color_t(7, 200, 100, 0));
    EXPECT_EQ((Words_t{0xFFC86400, 0, 0, 0x80643200, 0x80643200}), WordsOf(*image));
}

TEST_F(Image, DamagedFilesLoadOrAreRefused) {
    constexpr std::size_t cLargest = 513 << 20;  // a few bytes may announce a large picture
    const QImage flag = Flag(9, 6);
    int loaded = 0;
    int refused = 0;
    // Null and InvalidImage_t both count as a refusal. Another exception isn't caught here and so
    // fails the test.
    const auto attempt = [&](auto load) {
        try {
            ++(load() ? loaded : refused);
        } catch (const InvalidImage_t&) {
            ++refused;
        }
    };
    const auto read = [&](const std::string& file) {
        bin::stringstream bare({file.begin(), file.end()});
        bin::stringstream counted(WithLength(file.size(), file));
        attempt([&] { return LoadPngImage(file); });
        attempt([&] { return ImageFromStream(bare, file.size()); });
        attempt([&] { return CoreGraphicsImage_t(counted).Picture(); });
        attempt([&] {
            const CoreGraphicsImage_t thumbnail = Loaded(file, 4);
            EXPECT_LE(std::max(thumbnail.Width(), thumbnail.Height()), 4u);
            return thumbnail.Picture();
        });
    };
    for (const std::string& sound :
         {Saved(flag, "png"), WithChunk(Saved(flag, "png"), "eXIf" + TurnedBy(6)), TurnedJpeg(flag),
          Saved(flag, "bmp"), Bmp(-2, 16, 3, "\0\xf8\0\0\xe0\x07\0\0\x1f\0\0\0abcdefgh"s),
          Saved(flag, "tiff"), cGif, cTga}) {
        SCOPED_TRACE(sound.substr(0, 4));
        ForEachDamaged(sound, read,
                       {.cuts = 20, .mutations = 80, .places = {}, .largestAllocation = cLargest});
    }
    // Both outcomes must be frequent. Otherwise the damage would be too mild or too severe to
    // exercise the decoders.
    EXPECT_GT(loaded, 100);
    EXPECT_GT(refused, 100);
}

}  // namespace
}  // namespace gdi::test
