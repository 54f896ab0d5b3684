/*
 * Makes the fonts for map labels on first use and keeps them until UpdateFont clears both sets.
 * Standard types take only the family from the user's font and their size from a table, while the
 * custom type scales the base font that UpdateFont stored. UpdateFont therefore has to run before
 * a custom font is asked for and after each change of the user's font.
 */
#include "MAP/paints/font_cache.h"

#include <iterator>

#include "MAP/paints/font.h"
#include "base/except.h"

namespace map {

namespace {

struct FontRow_t {
    float size = 0;  // in points
    bool isUnderlined = false;
};

constexpr FontRow_t Points(int points) {
    return {static_cast<float>(points)};
}
constexpr FontRow_t Percent(int percent) {
    // In points: 75 percent gives 10.5 and 117 percent 16.38.
    constexpr float cWhole = 14;
    return {static_cast<float>(percent) * cWhole / 100};
}
constexpr FontRow_t Underlined(FontRow_t row) {
    row.isUnderlined = true;
    return row;
}

// By type.
constexpr FontRow_t cFonts[] = {
    Percent(100), Points(11),   Points(10),   Points(9),
    Percent(117), Percent(83),  Percent(158), Percent(100),
    Percent(100), Percent(83),  Percent(75),  Percent(100),
    Percent(83),  Percent(100), Percent(75),  Underlined(Percent(75)),
};
// The position of a row is its type, so the order matters as well as the count.
static_assert(std::size(cFonts) == FontCache_t::cHighestType + 1);

float CustomSizeFactor(int sizeCode) {
    constexpr int cSmall = 2;
    constexpr int cLarge = 4;
    switch (sizeCode) {
        case cSmall:
            return 0.7f;
        case cLarge:
            return 1.2f;
        default:
            return 0.9f;
    }
}

}  // namespace

const gdi::Font_t& FontCache_t::find(FontType_t type) const {
    base::Assert(type >= 0 && type <= cHighestType);
    const auto known = mStandard.find(type);
    if (known != mStandard.end()) {
        return known->second;
    }
    gdi::Font_t font({Font().Get().name, cFonts[type].size});
    font.Underline(cFonts[type].isUnderlined);
    return mStandard.try_emplace(type, font).first->second;
}

const gdi::Font_t& FontCache_t::find(const FontDescriptor_t& descriptor) const {
    if (descriptor.fontType != cCustomType) {
        return find(descriptor.fontType);
    }
    const auto known = mCustom.find(descriptor.sizeCode);
    if (known != mCustom.end()) {
        return known->second;
    }
    // With a base of 20 points, code 2 gives 14, code 4 gives 24 and any other 18.
    const float size = static_cast<float>(mBase.size) * CustomSizeFactor(descriptor.sizeCode);
    return mCustom.try_emplace(descriptor.sizeCode, gdi::FontDescription_t{mBase.name, size})
        .first->second;
}

void FontCache_t::UpdateFont() {
    UpdateFont(Font().Get());
}

void FontCache_t::UpdateFont(const gdi::FontDescription_t& font) {
    // References that `find` gave out end here, so none may be kept across an update.
    ClearCustomCache();
    ClearStandardCache();
    mBase = font;
}

gdi::Size_t FontCache_t::GetTextDimensions(const std::wstring& text,
                                           const FontDescriptor_t& descriptor,
                                           gdi::RenderIntf_t& render) const {
    // The font stays set in `render` after the call.
    render.SetFont(find(descriptor));
    return render.MeasureString(text, gdi::RenderIntf_t::StringBoundsType_t::Typographic);
}

}  // namespace map
