/*
 * Reads the map font's family and size from the registry, and stores a new choice before telling
 * the listeners, who can then already read it through Get.
 */
#include "MAP/paints/font.h"

namespace map {

namespace {

constexpr float cDefaultSize = 12;

// A stored size outside of these was not meant.
constexpr float cSmallestSize = 2;
constexpr float cLargestSize = 1000;

float RepairedSize(float stored) {
    // Replaced, not clamped: 1500 becomes 12, not 1000. NaN fails both comparisons and becomes 12
    // too.
    return stored >= cSmallestSize && stored <= cLargestSize ? stored : cDefaultSize;
}

}  // namespace

Font_t::Font_t(const win::RegKey_t& key)
    : mFamily(key, L"MapFontFamilyName", gdi::BaseFontName()),
      mSize(key, L"MapFontPointSize", cDefaultSize) {
    mDescription = {mFamily.Get(), RepairedSize(mSize.Get())};
}

void Font_t::Set(const gdi::FontDescription_t& description) {
    mDescription = description;
    mFamily.Set(description.name);
    mSize.Set(static_cast<float>(description.size));
    mListeners.Notify([](FontListener_t& listener) { listener.FontChanged(); });
}

Font_t& Font() {
    // Never deleted, so it stays usable until the program ends.
    static auto& font = *new Font_t(win::SettingsKey());
    return font;
}

}  // namespace map
