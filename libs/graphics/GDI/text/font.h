#pragma once

#include <compare>
#include <map>
#include <mutex>
#include <string>

#include "GLO/smart_ptr.h"

namespace gdi {

// One point is one unit of user space.
struct FontDescription_t {
    static constexpr double cDefaultSize = 12;

    std::wstring name = L"Verdana";
    double size = cDefaultSize;

    friend auto operator<=>(const FontDescription_t&, const FontDescription_t&) = default;
};

// What the system knows a font by.
struct Typeface_t {
    std::wstring family;
    std::wstring style{};  // empty for the regular one
};

// A font that was found: the resource "Fonts/NAME.ttf" or ".otf", else an installed family. The
// system chooses a substitute for the default family and for those of `BaseFontName`.
//
// Any threads may share one. A size that is not above 0 draws as the default size.
class Font_t : public glo::ThreadSafeRefCounter_t {
public:
    // Throws FontCreationException_t for any other name, and in a program without Qt's application
    // object.
    explicit Font_t(const FontDescription_t& description);

    // Becomes the font of a resource; false, and unchanged, when there is none that can be read.
    bool InitWithBundleFont(const FontDescription_t& description);

    const FontDescription_t& Description() const { return mDescription; }
    const Typeface_t& Typeface() const { return mTypeface; }
    bool Underline() const { return mUnderline; }
    void Underline(bool underline) { mUnderline = underline; }  // before the font is shared

private:
    FontDescription_t mDescription;
    Typeface_t mTypeface;
    bool mUnderline = false;
};

// The family for the language that the program spoke when it was first asked.
std::wstring BaseFontName();

// One font for each description, for all threads.
class FontCache_t {
public:
    glo::SmartPtr_t<Font_t> CreateOrRetrieveFont(const FontDescription_t& description);

private:
    std::mutex mMutex;
    std::map<FontDescription_t, glo::SmartPtr_t<Font_t>> mFonts;
};

FontCache_t& FontCache();

}  // namespace gdi
