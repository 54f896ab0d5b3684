/*
 * Finds the typeface for a font description and shares the resulting fonts between threads.
 * FontCache_t looks a description up and makes a Font_t on a miss. That tries the program's own
 * resources first, then accepts names that may be substituted, and at last asks whether the family
 * is installed. Failure is an exception, so a font that exists has a typeface to draw with.
 */
#include "GDI/text/font.h"

#include <algorithm>
#include <optional>
#include <string_view>

#include "GDI/exception.h"
#include "GDI/impl/typesetter.h"
#include "plat/bundle.h"
#include "plat/utf8.h"

namespace gdi {

namespace {

struct BaseFont_t {
    std::string_view language;
    std::wstring_view family;
};

constexpr BaseFont_t cBaseFonts[] = {
    {"zh-Hans", L"STXihei"},
    {"zh-Hant", L"LiGothicMed"},
    {"ja", L"Osaka"},
    {"ko", L"AppleGothic"},
};
constexpr std::wstring_view cSystemFont = L"DejaVu Sans";

// Tags must match exactly: "zh-Hans" finds its family, but a bare "zh" gets the system font.
std::wstring_view BaseFontOf(const std::string& language) {
    const auto found = std::ranges::find(cBaseFonts, language, &BaseFont_t::language);
    return found != std::end(cBaseFonts) ? found->family : cSystemFont;
}

// Stored settings name these families, also on machines that lack them.
bool TakesASubstitute(const std::wstring& name) {
    return name == FontDescription_t().name ||
           std::ranges::find(cBaseFonts, name, &BaseFont_t::family) != std::end(cBaseFonts);
}

std::optional<Typeface_t> LoadBundledFont(const std::wstring& name) {
    // A separator would let the name lead out of the "Fonts/" directory, as "../Outside" does.
    if (name.find_first_of(L"/\\") != name.npos) {  // names come from settings and maps
        return std::nullopt;
    }
    for (const char* extension : {".ttf", ".otf"}) {
        const std::string file = "Fonts/" + plat::ReadableUtf8(name) + extension;
        if (const auto path = plat::Bundle::Main().Resource(file)) {
            // The first file that exists decides. If a ".ttf" cannot be read, an ".otf" of the
            // same name is not tried.
            return impl::LoadFontFile(*path);
        }
    }
    return std::nullopt;
}

// A file is handed to the system once; from then on the table knows its name there.
std::optional<Typeface_t> BundledFont(const std::wstring& name) {
    // Allocated and never freed, so that both outlast any static object that still uses fonts
    // while the program ends.
    static auto& mutex = *new std::mutex;
    static auto& loaded = *new std::map<std::wstring, Typeface_t>;
    const std::lock_guard lock(mutex);
    if (const auto known = loaded.find(name); known != loaded.end()) {
        return known->second;
    }
    const std::optional<Typeface_t> typeface = LoadBundledFont(name);
    // Only hits are remembered; a name without a readable file is looked up again at the next
    // call.
    if (typeface) {
        loaded.emplace(name, *typeface);
    }
    return typeface;
}

}  // namespace

Font_t::Font_t(const FontDescription_t& description)
    : mDescription(description), mTypeface{description.name} {
    const std::wstring& name = description.name;
    // The order matters: a bundled file wins over an installed family of the same name. If none is
    // found, `mTypeface` keeps the plain family name from the initialiser.
    if (!InitWithBundleFont(description) && !TakesASubstitute(name) && !impl::IsInstalled(name)) {
        throw FontCreationException_t(__FILE__, __LINE__, name);
    }
}

bool Font_t::InitWithBundleFont(const FontDescription_t& description) {
    // Must come before the font lookups, since Qt's font functions need the application object.
    impl::RequireApplication(description.name);
    if (!plat::IsText(description.name)) {
        throw FontCreationException_t(__FILE__, __LINE__, description.name);
    }
    const std::optional<Typeface_t> typeface = BundledFont(description.name);
    if (typeface) {
        mDescription = description;
        mTypeface = *typeface;
    }
    return typeface.has_value();
}

std::wstring BaseFontName() {
    // Computed once, so a later change of language has no effect. The list of localisations must
    // not be empty.
    static const std::wstring_view name =
        BaseFontOf(plat::Bundle::Main().PreferredLocalisations().front());
    return std::wstring(name);
}

// Sizes such as -3, 0 and NaN all become 0 and share one entry.
glo::SmartPtr_t<Font_t> FontCache_t::CreateOrRetrieveFont(const FontDescription_t& description) {
    // NaN has no place in the order of the map.
    const FontDescription_t key{description.name, description.size > 0 ? description.size : 0};
    // Held while the font is made, so two threads with the same new description get one object. If
    // the constructor throws, the map stays as it was and the next call tries again.
    const std::lock_guard lock(mMutex);
    if (const auto known = mFonts.find(key); known != mFonts.end()) {
        return known->second;
    }
    const glo::SmartPtr_t<Font_t> font(new Font_t(key));
    mFonts.emplace(key, font);
    return font;
}

FontCache_t& FontCache() {
    static auto& cache = *new FontCache_t;
    return cache;
}

}  // namespace gdi
