// Bitmaps and sections: the two stores whose pixels callers reach.
#include <gmock/gmock.h>

#include "GDI/images/bitmap.h"
#include "GDI/images/dib_section.h"
#include "GDI/impl/test_support.h"
#include "GLO/blackbox.h"

namespace gdi::test {
namespace {

// Its square is 2 to the 64th, which wraps to 0 in a 64-bit size_t. Multiplied without a check, it
// would look like a request for nothing.
constexpr std::size_t cOverflowingSide = std::size_t{1} << 32;

TEST(Bitmap, PixelsAreRowsOfBlueGreenRedAlpha) {
    Bitmap_t bitmap(3, 2);
    *bitmap.At(2, 1) = 0x04030201;
    // The pixel is the last of six, so 20 bytes precede it. Its word 0x04030201 lies in memory
    // with the lowest byte, blue, first.
    const unsigned char* bytes = bitmap.CoreGraphicsBitmap()->RasterData();
    EXPECT_EQ(std::string(20, '\0') + "\1\2\3\4", std::string(bytes, bytes + 24));
    EXPECT_THROW(bitmap.At(3, 0), base::except::OutOfRange_t);
    EXPECT_THROW(bitmap.At(0, 2), base::except::OutOfRange_t);

    const CoreGraphicsImage_t snapshot(bitmap);
    *bitmap.At(2, 1) = 0;
    EXPECT_EQ(0x04030201u, WordsOf(snapshot).back());
}

TEST(Bitmap, ASizeThatOverflowsIsALackOfMemory) {
    EXPECT_THROW(Bitmap_t(cOverflowingSide, cOverflowingSide), std::bad_alloc);
    EXPECT_THAT(glo::Blackbox().CurrentText(), testing::HasSubstr("valid bitmap context"));

    DibSection_t section;
    section.Create(2, 2);
    EXPECT_THROW(section.Create(cOverflowingSide, cOverflowingSide), RenderFailed_t);
    // The failed call has dropped the four pixels from before, whereas a failed Load further down
    // keeps what was there.
    EXPECT_TRUE(section.Pixels().empty());
}

TEST(DibSection, TheImageFollowsEveryAccess) {
    DibSection_t section;
    EXPECT_EQ(Words_t(16 * 16), WordsOf(section.GetImage()));

    section.Create(2, 2);
    section.Fill({0xFFFF00FF});
    const CGImageRef before = section.GetImage().Picture();
    EXPECT_EQ(before, section.GetImage().Picture());
    // Column 3 of a row of two runs on into the next row and reaches the last pixel, number 3.
    // At(0, 2) would be number 4, beyond the end.
    section.At(3, 0) = {0xFEFF00FF};
    EXPECT_EQ(0xFEFF00FFu, WordsOf(section.GetImage()).back());
    // Only exact matches are replaced, so the pixel with alpha 0xFE stays. The next call makes the
    // first two pixels opaque.
    section.Replace({0xFFFF00FF}, {0x00FF0000});
    CorrectMapImageAlpha(section.Pixels().data(), 2);
    EXPECT_EQ((Words_t{cRed, cRed, 0x00FF0000, 0xFEFF00FF}), WordsOf(section.GetImage()));
    EXPECT_EQ(0xFFFF00FFu, before->Pixels().back());
    EXPECT_DEATH(section.At(0, 2), "");
}

TEST(DibSection, CopiesABlockOfAnImage) {
    DibSection_t source;
    source.CreateFromBitmap(*ImageOf(3, {1, 2, 3, 4, 5, 6}));
    DibSection_t section;
    section.Create(3, 3);
    section.Blt(0, 1, 2, 2, source, 1, 0);
    EXPECT_EQ((Words_t{0, 0, 0, 2, 3, 0, 5, 6, 0}), WordsOf(section.GetImage()));

    EXPECT_THROW(section.Load(L"missing"), InvalidImage_t);
    EXPECT_EQ(9u, section.Pixels().size());
}

}  // namespace
}  // namespace gdi::test
