// A picture that is missing turns silently into a blank one.
#include <gmock/gmock.h>

#include <algorithm>
#include <set>
#include <vector>

#include "MAP/symbols/image_list.h"
#include "MAP/symbols/road_shields.h"
#include "MAP/symbols/symbol_tables.h"

namespace map {
namespace {

using Pixels_t = std::vector<std::uint32_t>;

// Copies the pixels, so that pictures can be kept in a set and compared by content.
Pixels_t PixelsOf(const gdi::CoreGraphicsImage_t& image) {
    return {image.Picture()->Pixels().begin(), image.Picture()->Pixels().end()};
}

// Alpha is the top byte: 0x7F7F0000 gives 127.
constexpr unsigned Alpha(std::uint32_t pixel) {
    return pixel >> 24;
}

// Needs a pixel of alpha 128 or more, so a picture of nothing but faint pixels counts as blank.
bool HasInk(const Pixels_t& pixels) {
    return std::ranges::any_of(pixels, [](std::uint32_t pixel) { return Alpha(pixel) > 127; });
}

// Those that take the colours of a light, a buoy or a danger.
const std::set<int> cTemplates = {105, 107, 129, 130, 131, 132, 133, 152, 160,
                                  272, 273, 274, 275, 276, 277, 278, 279, 291};

// Masks the alpha off first, so a marker colour is found however transparent its pixel is.
bool IsMarker(std::uint32_t pixel) {
    constexpr std::uint32_t cMarkers[] = {0xFF00FF, 0x0000FF, 0x800000, 0xFFFF00,
                                          0x00FFFF, 0xFF0000, 0x00FF00};
    return std::ranges::find(cMarkers, pixel & 0xFFFFFF) != std::end(cMarkers);
}

// Goes through the fixed pictures of a fresh list, which has none made for points yet.
TEST(Pictures, EachPointHasItsOwn) {
    const ImageList_t images;
    std::set<Pixels_t> pictures;
    for (int i = 0; i < gcFixedImageCount; ++i) {
        SCOPED_TRACE(i);
        const auto item = images.ImageItem(i);
        const Pixels_t pixels = PixelsOf(item->Image());
        EXPECT_EQ(i != gcNoImage, HasInk(pixels));
        EXPECT_THAT(item->Size().width, ::testing::AllOf(::testing::Ge(16), ::testing::Le(24)));
        // Fails both for a template without a marker colour and for an ordinary picture that
        // happens to contain one.
        EXPECT_EQ(cTemplates.contains(i), std::ranges::any_of(pixels, IsMarker));
        if (cTemplates.contains(i)) {  // a smooth edge would keep its colour
            EXPECT_TRUE(std::ranges::all_of(
                pixels, [](std::uint32_t pixel) { return pixel == 0 || Alpha(pixel) == 255; }));
        }
        pictures.insert(pixels);
    }
    // Equal pictures collapse into one entry of the set, so the full count proves that no two are
    // alike.
    EXPECT_EQ(gcFixedImageCount, pictures.size());
    // The first number past the fixed pictures has no item until a picture is made.
    EXPECT_FALSE(images.ImageItem(gcFixedImageCount));
}

// Checks a box of 20 by 8 pixels in the centre of the plate. On a plate 24 pixels wide, left is 2
// and columns 2 to 21 are checked.
TEST(Pictures, ShieldsLeaveRoomForADarkNumber) {
    const RoadShieldImages_t shields;
    std::set<Pixels_t> pictures;
    for (unsigned int i = 0; i < RoadShieldImages_t::cCount; ++i) {
        const gdi::CoreGraphicsImage_t& shield = shields.GetImage(i);
        constexpr int cNumberHeight = 8, cNumberWidth = 20;
        const int left = (shield.Picture()->Width() - cNumberWidth) / 2;
        const int top = (shield.Picture()->Height() - cNumberHeight) / 2;
        for (int y = top; y < top + cNumberHeight; ++y) {
            const auto middle = shield.Picture()->Row(y).subspan(left, cNumberWidth);
            // Opaque white is required exactly; a slightly tinted or translucent pixel fails.
            EXPECT_THAT(middle, ::testing::Each(0xFFFFFFFF)) << i;
        }
        pictures.insert(PixelsOf(shield));
    }
    EXPECT_EQ(RoadShieldImages_t::cCount, pictures.size());
}

}  // namespace
}  // namespace map
