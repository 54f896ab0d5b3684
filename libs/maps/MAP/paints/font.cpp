#include "MAP/paints/font.h"

namespace map {

namespace {

constexpr float cDefaultSize = 12;
constexpr float cSmallestSize = 2;  // that is believed when it comes from the store

}  // namespace

Font_t::Font_t(const win::RegKey_t& key)
    : mFamily(key, L"MapFontFamilyName", gdi::BaseFontName()),
      mSize(key, L"MapFontPointSize", cDefaultSize) {
    mDescription = {mFamily.Get(), mSize.Get() >= cSmallestSize ? mSize.Get() : cDefaultSize};
}

void Font_t::Set(const gdi::FontDescription_t& description) {
    mDescription = description;
    mFamily.Set(description.name);
    mSize.Set(static_cast<float>(description.size));
    mListeners.Notify([](FontListener_t& listener) { listener.FontChanged(); });
}

Font_t& Font() {
    static auto& font = *new Font_t(win::SettingsKey());
    return font;
}

}  // namespace map
