#pragma once

#include "GDI/text/font.h"
#include "THR/listeners.h"
#include "WIN/registry.h"

namespace map {

class FontListener_t {
public:
    virtual ~FontListener_t() = default;
    virtual void FontChanged() = 0;
};

// The font that the user chose for the map. A choice is stored at once.
class Font_t {
public:
    explicit Font_t(const win::RegKey_t& key);

    const gdi::FontDescription_t& Get() const { return mDescription; }
    void Set(const gdi::FontDescription_t& description);
    int Height() const { return static_cast<int>(mDescription.size); }  // in whole points

    void AddListener(FontListener_t* listener) { mListeners.Add(listener); }
    void RemoveListener(FontListener_t* listener) { mListeners.Remove(listener); }

private:
    gdi::FontDescription_t mDescription;
    win::RegValue_t<std::wstring> mFamily;
    win::RegValue_t<float> mSize;
    thr::Listeners_t<FontListener_t> mListeners;
};

Font_t& Font();

}  // namespace map
