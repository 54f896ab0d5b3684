/*
 * Checks two lists of images against resources and pictures made on the spot. The ImageList test
 * is one sequence in which the order of loads matters, since the first one that succeeds fixes the
 * size. The DynamicImageList tests add pictures, fetch them by the index that Add returned, and do
 * so from several threads at once.
 */
#include "GDI/images/image_list.h"

#include <gtest/gtest.h>

#include <thread>

#include "GDI/images/dynamic_image_list.h"
#include "GDI/impl/test_support.h"

namespace gdi::test {
namespace {

TEST(ImageList, LoadsOnDemandAndTakesItsSizeFromTheFirst) {
    Resources_t::Put("Signs/sign_0.png", FileOf(*PlainImage(24, 24)));
    Resources_t::Put("Signs/sign_3.png", FileOf(*PlainImage(33, 16)));
    ImageList_t list(L"sign_", L"Signs", 5, L"png");
    EXPECT_EQ(Size_t(), list.LabelOffset(0));
    EXPECT_EQ(33u, list.GetImage(3).Width());
    // FullSize loads image 0, which is 24 by 24, but image 3 came first and has set the size.
    EXPECT_EQ(Size_t(33, 16), list.FullSize());
    EXPECT_EQ(Size_t(16, 8), list.LabelOffset(0));

    EXPECT_THROW(list.Load(1), InvalidImage_t);
    // The failed load left its slot empty, so the same index works once the resource exists.
    Resources_t::Put("Signs/sign_1.png", FileOf(*PlainImage(2, 2)));
    EXPECT_EQ(2u, list.NativeImage(1)->Width());

    list.Shrink(12);
    EXPECT_THROW(list.Load(5), base::except::OutOfRange_t);
    list.Shrink(3);
    EXPECT_FALSE(list.IsValidIndex(3));
}

TEST(DynamicImageList, ShrinksWhatExceedsTheMaximum) {
    // The larger side of the maximum limits both sides: 80 by 80 with a maximum of 30 by 60
    // becomes 60 by 60. No side falls below 1, so 1000 by 1 becomes 32 by 1.
    const struct {
        Size_t size;
        Size_t maximum;
        Size_t stored;
    } cases[] = {
        {{200, 100}, {50, 50}, {50, 25}}, {{100, 200}, {50, 50}, {25, 50}},
        {{40, 40}, {50, 50}, {40, 40}},   {{80, 80}, {30, 60}, {60, 60}},
        {{1000, 1}, {32, 32}, {32, 1}},   {{3, 3}, {0, 0}, {1, 1}},
    };
    DynamicImageList_t list;
    for (const auto& c : cases) {
        auto image = PlainImage(c.size.width, c.size.height);
        const auto item = list.ImageItem(list.Add(image, c.maximum));
        EXPECT_FALSE(image);
        EXPECT_EQ(Rect_t(Point_t(), c.stored), item->Rect());
    }
    EXPECT_FALSE(list.ImageItem(std::size(cases)));

    auto image = ImageOf(1, {cRed, cRed, cBlue, cBlue});
    EXPECT_EQ((Words_t{cRed, cBlue}),
              WordsOf(list.ImageItem(list.Add(image, Size_t(2, 2)))->Image()));
}

TEST(DynamicImageList, AMissingResourceKeepsItsPlace) {
    Resources_t::Put("Marks/flag.png", FileOf(*PlainImage(5, 7)));
    const std::wstring names[] = {L"Marks/missing", L"Marks/flag.png"};
    const DynamicImageList_t list(names, 2, L"png");
    EXPECT_EQ(Size_t(16, 16), list.ImageItem(0)->Size());
    EXPECT_EQ(Size_t(5, 7), list.ImageItem(1)->Size());
}

TEST(DynamicImageList, EveryThreadFindsWhatItAdded) {
    DynamicImageList_t list;
    // Declared after the list, so the threads are joined before the list is destroyed.
    std::vector<std::jthread> threads;
    for (std::size_t width = 1; width <= 4; ++width) {
        threads.emplace_back([&list, width] {
            for (int i = 0; i < 500; ++i) {
                auto image = PlainImage(width, 1);
                ASSERT_EQ(width, list.ImageItem(list.Add(image))->Image().Width());
            }
        });
    }
}

}  // namespace
}  // namespace gdi::test
