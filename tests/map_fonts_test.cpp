// The fonts of the map, which need Qt's application object.
#include <gmock/gmock.h>

#include <QGuiApplication>
#include <limits>

#include "GDI/drawing/context.h"
#include "MAP/paints/font.h"
#include "MAP/paints/font_cache.h"

namespace map {
namespace {

using ::testing::FloatEq;

class Fonts : public testing::Test {
protected:
    const win::RegKey_t mKey{win::SettingsKey(), L"Fonts"};

private:
    // QGuiApplication keeps a reference to this count, so it has to be declared before the
    // application and outlive it.
    int mCount = 0;
    QGuiApplication mApplication{mCount, nullptr};
};

TEST_F(Fonts, TheUsersChoiceIsStoredAndTold) {
    struct : FontListener_t {
        void FontChanged() override { ++count; }
        int count = 0;
    } listener;
    Font_t font(mKey);
    EXPECT_EQ((gdi::FontDescription_t{gdi::BaseFontName(), 12}), font.Get());

    font.AddListener(&listener);
    font.Set({L"DejaVu Sans", 11.62});
    // The height is the size without its fraction: 11.62 gives 11, where rounding would give 12.
    EXPECT_EQ(11, font.Height());
    // A second object on the same key shows what was stored, not merely what the first one
    // remembers.
    EXPECT_EQ(L"DejaVu Sans", Font_t(mKey).Get().name);
    EXPECT_FLOAT_EQ(11.62f, Font_t(mKey).Get().size);

    font.Set({L"DejaVu Sans", 1.5});
    // The object itself keeps the odd size; the fallback to 12 comes when the key is read again.
    EXPECT_EQ(1.5, font.Get().size);
    EXPECT_EQ(12, Font_t(mKey).Get().size);  // too small to be meant
    font.Set({L"DejaVu Sans", std::numeric_limits<double>::infinity()});
    EXPECT_EQ(12, Font_t(mKey).Get().size);
    font.RemoveListener(&listener);
    font.Set({L"DejaVu Sans", 12});
    // Three calls of Set came while the listener was registered; the fourth, after its removal,
    // must not count.
    EXPECT_EQ(3, listener.count);
}

TEST_F(Fonts, LabelsHaveTheUsersFamilyAndTheirOwnSizes) {
    // The sizes below are shares of this 30: {0, 3} has 0.3 of it, which is 9, and {2, 16} has
    // 0.7, which is 21.
    Font().Set({L"DejaVu Sans", 30});
    FontCache_t fonts;
    const struct {
        FontCache_t::FontDescriptor_t font;
        float size;
    } cases[] = {{{0, 3}, 9},   {{0, 6}, 22.12f}, {{2, 15}, 10.5f},
                 {{2, 16}, 21}, {{4, 16}, 36},    {{0, 16}, 27}};
    fonts.UpdateFont();
    for (const auto& c : cases) {
        const gdi::Font_t& font = fonts.find(c.font);
        EXPECT_EQ(L"DejaVu Sans", font.Description().name);
        EXPECT_THAT(static_cast<float>(font.Description().size), FloatEq(c.size));
        EXPECT_EQ(c.font.fontType == 15, font.Underline());
        // A second search must give the same object, not an equal copy.
        EXPECT_EQ(&font, &fonts.find(c.font));
    }

    // The text is measured but not drawn, so a single pixel is enough for a context.
    gdi::Bitmap_t bitmap(1, 1);
    gdi::CoreGraphicsContext_t context(bitmap);
    const double small = fonts.GetTextDimensions(L"Bay", {0, 3}, context).width;
    EXPECT_LT(small, fonts.GetTextDimensions(L"Bay", {4, 16}, context).width);

    fonts.UpdateFont({L"DejaVu Sans", 10});
    // The share of 0.7 stays, now of 10.
    EXPECT_FLOAT_EQ(7, fonts.find({2, 16}).Description().size);
}

}  // namespace
}  // namespace map
