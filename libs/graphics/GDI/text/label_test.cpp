/*
 * Draws and measures text on a small bitmap and compares pixels, frames and sizes with values
 * known beforehand. The fixture supplies Qt's application object, and one test runs without it to
 * see the error. The cases cover line breaking, alignment, rotation, halos, bubbles, the search
 * for fonts, scripts without a font and use from several threads. Many numbers hold for the DejaVu
 * fonts, which must be installed.
 */
#include "GDI/text/label.h"

#include <gmock/gmock.h>

#include <QFontDatabase>
#include <QGuiApplication>
#include <future>

#include "GDI/impl/test_support.h"
#include "WIN/debug_server.h"
#include "WIN/registry.h"
#include "plat/utf8.h"

namespace gdi::test {
namespace {

using Horizontal_t = RenderIntf_t::HorizontalAlignment_t;
using Vertical_t = RenderIntf_t::VerticalAlignment_t;
constexpr auto cTypographic = RenderIntf_t::StringBoundsType_t::Typographic;

using TextWithoutApplication = Drawing_t;

class Text : public Drawing_t {
protected:
    // Around all that is at least half covered.
    Rect_t Ink() const {
        // Starts without a value instead of an empty rectangle, which could pull the union towards
        // the origin.
        std::optional<Rect_t> ink;
        for (int i = 0; i < cSide * cSide; ++i) {
            const Rect_t pixel(i % cSide, i / cSide, 1, 1);
            if (AlphaAt(i % cSide, i / cSide) >= 128) {
                ink = ink.value_or(pixel);
                ink->Union(pixel);
            }
        }
        return ink.value_or(Rect_t());
    }

    // Qt keeps a reference to this count, so it must be declared before the application and thus
    // outlive it.
    int mCount = 0;
    QGuiApplication mApplication{mCount, nullptr};
};

TEST_F(TextWithoutApplication, ThrowsWhereQtWouldAbort) {
    EXPECT_THROW(mContext.DrawString({0, 0}, L"a", false), FontCreationException_t);
    EXPECT_THAT([] { Font_t{FontDescription_t()}; },
                testing::ThrowsMessage<FontCreationException_t>(
                    testing::HasSubstr("must make a QGuiApplication")));
    // The context still answers questions that need no font after the exceptions.
    EXPECT_EQ(Size_t(72, 72), mContext.GetDpi());
}

TEST_F(Text, IsMeasuredWithoutRounding) {
    // One line is 13.97 high, so the heights count the lines: 27.94 is two and 41.91 three. A
    // carriage return adds no width, a line feed at the end opens no further line, and a wrap
    // width of 0 puts every letter on its own line.
    const struct {
        const wchar_t* text;
        double wrapWidth;
        Size_t size;
    } cases[] = {
        {L"", 100, {0, 0}},
        {L"YBby", 100, {30.28, 13.97}},
        {L"a\nb", 100, {7.62, 27.94}},
        {L"a\r\nb\n", 100, {7.62, 27.94}},
        {L"hello world again", 60, {36.86, 41.91}},
        {L"ab", 0, {7.62, 27.94}},
    };
    const auto font = FontCache().CreateOrRetrieveFont({L"DejaVu Sans", 12});
    for (const auto& c : cases) {
        const Rect_t bounds = Label_t(font, c.text, c.wrapWidth, {}).TypographicBounds(mContext);
        EXPECT_NEAR(c.size.width, bounds.width, 0.01) << c.text;
        EXPECT_NEAR(c.size.height, bounds.height, 0.01) << c.text;
    }
    mContext.SetFont(FontDescription_t{L"DejaVu Sans", 12.8});
    // The width follows the exact size: 30.28 * 12.8 / 12 is 32.30, while a size rounded to 13
    // would give 32.80.
    EXPECT_NEAR(32.30, mContext.MeasureString(L"YBby", cTypographic).width, 0.01);
    EXPECT_EQ(14, mContext.GetFontHeight());
}

TEST_F(Text, TheFrameIsWhereTheInkIs) {
    mContext.SetFont(FontDescription_t{L"DejaVu Sans", 30});
    const struct {
        const wchar_t* text;
        Point_t point;
        Horizontal_t horizontal;
        Vertical_t vertical;
    } cases[] = {
        {L"Hp", {5, 5}, Horizontal_t::Left, Vertical_t::Top},
        {L"H中", {50, 50}, Horizontal_t::Center, Vertical_t::Center},          // from another font
        {L"\u05d0\u05d1", {95, 95}, Horizontal_t::Right, Vertical_t::Bottom},  // right to left
        {L"H\nH", {50, 95}, Horizontal_t::Left, Vertical_t::Bottom},
    };
    for (const auto& c : cases) {
        // Ink() looks at the whole bitmap, so what the case before has drawn must go.
        mContext.Clear(gcTransparent);
        mContext.DrawString(c.point, c.text, c.horizontal, c.vertical);
        const Rect_t frame =
            mContext.StringFrame(c.point, c.text, c.horizontal, c.vertical, cTypographic);
        const Rect_t ink = Ink();
        // Guards against a blank bitmap, whose ink would be all zeros.
        EXPECT_GT(ink.width, 15);
        // A tolerance of one pixel, because Ink() sees whole pixels and the frame has fractions.
        EXPECT_NEAR(frame.x, ink.x, 1);
        EXPECT_NEAR(frame.y, ink.y, 1);
        EXPECT_NEAR(frame.GetRight(), ink.GetRight(), 1);
        EXPECT_NEAR(frame.GetBottom(), ink.GetBottom(), 1);
    }
}

TEST_F(Text, TurnsCounterClockwiseAboutItsCorner) {
    mContext.DrawRotatedString({50, 90}, L"HHHHH", 90, false);
    // The box spans x 50 to 64 and y 44 to 90, so the text climbs from the given point and its
    // lines stack to the right.
    EXPECT_TRUE(Rect_t(50, 44, 14, 46).Contains(Ink()));
    // Five letters in a row are longer than they are high, so this much height shows that the text
    // was really turned.
    EXPECT_GT(Ink().height, 40);
}

TEST_F(Text, TheHaloLiesUnderGlyphsAndUnderlineWhateverThePen) {
    Font_t font({L"DejaVu Sans", 60});
    // Set before the font goes to the context, since a shared font must not change.
    font.Underline(true);
    mContext.SetFont(font);
    mContext.SetBrush(Color_t(cRed));
    // Blue, dotted and wide, so that any pen setting that leaked into the label would show in the
    // pixels.
    mContext.SetPen({Color_t(cBlue), LineStyle_t{LineStyle_t::Dot}, 3});
    mContext.DrawString({10.12, 0.8}, L"I",
                        true);  // a stem from x 16 to 22, the baseline at y 56.5
    for (int y = 15; y < 55; ++y) {
        // The halo reaches 1.25 beyond the stem, from x 16 to 14.75. Pixel 15 is therefore all
        // white, pixel 13 is untouched and pixel 18 lies in the red stem.
        ASSERT_EQ((Words_t{0, cWhite, cRed}), (Words_t{At(13, y), At(15, y), At(18, y)})) << y;
    }
    // The underline is centred 2 below the baseline, at y 58.5, and 1 wide, so it fills row 58
    // with black. Column 12 lies left of the stem and its halo.
    EXPECT_NEAR(0, Color_t(At(12, 58)).GetRed(), 8);
    EXPECT_EQ(255, AlphaAt(12, 58));
    // The underline's halo ends at y 59.5 and covers half of row 59, which is why the blue is only
    // compared with a lower limit.
    EXPECT_GT(Color_t(At(12, 59)).GetBlue(), 100);
}

TEST_F(Text, ABubbleStringIsWrittenIntoItsBubble) {
    std::vector<Rect_t> occupied;
    // Both calls share `occupied`, so the text that was refused must not keep the second from
    // being drawn.
    const auto draw = [&](const wchar_t* text) {
        return mContext.DrawBubbleString({20, 90}, text, {0, 0, 100, 100}, occupied, 0, gcWhite,
                                         gcWhite, gcBlack, Color_t(cRed), {L"Verdana", 40}, 3,
                                         false);
    };
    EXPECT_FALSE(draw(L"far too long"));
    EXPECT_TRUE(draw(L"I"));
    // Red is passed for just one of the four colours, so this pixel tells that the letter itself
    // was drawn there.
    EXPECT_EQ(cRed, At(29, 45));
}

TEST_F(Text, FontsAreBundledInstalledOrSubstituted) {
    std::string mono;
    ASSERT_FALSE(plat::fs::ReadFile("/usr/share/fonts/truetype/dejavu/DejaVuSansMono.ttf", mono));
    // The file goes by a name that is not its own family, so "Example" can only be found through
    // the resource.
    Resources_t::Put("Fonts/Example.otf", mono);
    Resources_t::Put("Fonts/DejaVu Serif.ttf", "damaged");
    // Lies outside "Fonts/", where the name "../Outside" would lead if separators were let
    // through.
    Resources_t::Put("Outside.ttf", mono);

    mContext.SetFont(FontDescription_t{L"Example", 12});
    // Narrow and wide letters measure the same only in a monospaced font, which proves that the
    // bundled file is in use.
    EXPECT_EQ(mContext.MeasureString(L"iii", cTypographic),
              mContext.MeasureString(L"WWW", cTypographic));
    // The first has a damaged resource and falls back to the installed family; the other two may
    // be substituted.
    for (const wchar_t* name : {L"DejaVu Serif", L"Verdana", L"Osaka"}) {
        EXPECT_NO_THROW(Font_t({name, 12})) << name;
    }
    // An unknown family, an empty name, a path and a lone surrogate, which is not valid text.
    for (const wchar_t* name : {L"No Such Family", L"", L"../Outside", L"\xd800"}) {
        EXPECT_THROW(FontCache().CreateOrRetrieveFont({name, 12}), FontCreationException_t);
    }
}

// As its first question, when Qt has not yet read the list of fonts.
TEST_F(Text, AFontIsFoundByItsNameInAnotherLanguage) {
    EXPECT_NO_THROW(Font_t({L"\u6587\u6cc9\u9a7f\u5fae\u7c73\u9ed1", 12}));  // WenQuanYi Micro Hei
}

TEST_F(Text, AScriptWithoutAFontIsDrawnAsBoxes) {
    for (const auto script : {QFontDatabase::Devanagari, QFontDatabase::Bengali,
                              QFontDatabase::Tamil, QFontDatabase::Khmer}) {
        // With a font for any of these scripts there would be real glyphs, and the counts below
        // would not hold.
        if (!QFontDatabase::families(script).isEmpty()) {
            GTEST_SKIP() << "This computer has a font for " +
                                QFontDatabase::writingSystemName(script).toStdString();
        }
    }
    win::RegKey_t settings = win::SettingsKey();
    win::stored::Write(settings, L"ShowDebug", true);
    const std::wstring texts[] = {
        L"\u0939\u093f\u0928\u094d\u0926\u0940",  // Hindi
        L"\u09ac\u09be\u0982\u09b2\u09be",        // Bengali
        L"\u0ba4\u0bae\u0bbf\u0bb4\u0bcd",        // Tamil
        L"\u1781\u17d2\u1798\u17c2\u179a",        // Khmer
    };
    mContext.SetFont(FontDescription_t{L"DejaVu Sans", 12});
    for (const std::wstring& text : texts) {
        mContext.Clear(gcTransparent);
        mContext.DrawString({10, 10}, text, false);
        // Each character gets a cell of 12, the font size, with a box 8 wide that starts 2 into
        // it: from x 10 the first runs from 12 to 20. Only five boxes are compared, as the
        // shortest texts have five characters.
        EXPECT_EQ("12-20 24-32 36-44 48-56 60-68 ", Stretches(12).substr(0, 30));
        // Further down the row crosses just the sides of a box, each one pixel wide, so the boxes
        // are hollow.
        EXPECT_EQ("12-13 19-20 24-25 31-32 ", Stretches(15).substr(0, 24));
        mContext.DrawString({10, 40}, text, true);
        // Combining marks count like letters, so the six characters of the first text measure 72.
        EXPECT_EQ(12 * text.size(), mContext.MeasureString(text, cTypographic).width);
    }
    // Returns all pixels of a fresh drawing, so that two texts can be compared as pictures.
    const auto drawn = [&](const wchar_t* text) {
        mContext.Clear(gcTransparent);
        mContext.DrawString({10.3, 10}, text, false);
        return WordsOf(CoreGraphicsImage_t(mBitmap));
    };
    EXPECT_EQ(drawn(L"\u0939\u0939"), drawn(L"\u0939\u200d\u0939\u200d"));  // joiners have none

    std::string log;
    ASSERT_FALSE(plat::fs::ReadFile(plat::ReadableUtf8(win::DebugServer().Path()), log));
    std::size_t warnings = 0;
    // Moving on by one after a hit keeps the search from finding the same place for ever.
    for (std::size_t at = 0; (at = log.find("No installed font", at)) != log.npos; ++at) {
        ++warnings;
    }
    // Every text was drawn twice and measured too, so repeated warnings would push the count above
    // four.
    EXPECT_EQ(std::size(texts), warnings);  // one for each script
}

TEST_F(Text, ThreadsShareAFontAndDrawAlike) {
    const auto draw = [] {
        // Bitmap and context belong to the thread; the threads meet only in the font cache and in
        // what lies behind it.
        Bitmap_t bitmap(60, 20);
        const auto context = NativeContext(bitmap);
        // Repeats the work so that the threads are likely to overlap.
        for (int i = 0; i < 50; ++i) {
            context->SetFont(FontDescription_t{L"DejaVu Sans", 11});
            context->DrawString({0, 0}, L"Main St", true);
        }
        // Returns the font along with the pixels, so the comparisons below also demand that all
        // threads got the same object.
        return std::pair(WordsOf(CoreGraphicsImage_t(bitmap)),
                         FontCache().CreateOrRetrieveFont({L"DejaVu Sans", 11}));
    };
    // Without this policy the work might be put off until get() and run on the calling thread.
    auto first = std::async(std::launch::async, draw);
    auto second = std::async(std::launch::async, draw);
    const auto own = draw();
    EXPECT_EQ(own, first.get());
    EXPECT_EQ(own, second.get());
}

}  // namespace
}  // namespace gdi::test
