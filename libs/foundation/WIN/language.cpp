/*
 * Finds the names and numbers under which other systems know the program's language and the
 * user's. A table keyed by localisation supplies the code page, the three-letter name and the
 * number; the bundle's preferred localisation picks the row. The code page, the number and the
 * user's languages are worked out at the first call and kept, while the rest is looked up each
 * time. The support page combines the language with the country and falls back in two steps.
 */
#include "WIN/language.h"

#include <unicode/locid.h>

#include <algorithm>
#include <string_view>

#include "plat/bundle.h"
#include "plat/locale.h"
#include "plat/utf8.h"

namespace win {

namespace {

// What Windows calls a language. The defaults are for one that it does not know.
struct Language_t {
    std::string_view localisation;  // the name of its folder of texts
    unsigned short codePage = 1252;
    std::wstring_view name = L"enu";
    // Zero means that there is no number, and FirstLanguageId then goes on to the next
    // localisation.
    unsigned short id = 0;
};

// Rows are found by the exact spelling, so "zh-Hans" and "zh_CN" need one each. A row without a
// number, such as "he", gets 0.
constexpr Language_t cLanguages[] = {
    {"en", 1252, L"enu", 1033},
    {"ar", 1256, L"aru"},
    {"zh-Hans", 936, L"chs", 2052},
    {"zh_CN", 936, L"chs"},
    {"zh-Hant", 950, L"cht", 1028},
    {"zh_TW", 950, L"cht"},
    {"cs", 1250, L"csy", 1029},
    {"da", 1252, L"dan", 1030},
    {"de", 1252, L"deu", 1031},
    {"el", 1253, L"ell", 1032},
    {"es", 1252, L"esp", 1034},
    {"fi", 1252, L"fin", 1035},
    {"fr", 1252, L"fra", 1036},
    {"he", 1255, L"heb"},
    {"hu", 1250, L"hun", 1038},
    {"hr", 1250, L"hrv", 1050},
    {"it", 1252, L"ita", 1040},
    {"ja", 932, L"jpn", 1041},
    {"ko", 949, L"kor", 1042},
    {"nl", 1252, L"nld", 1043},
    {"nb", 1252, L"nor", 1044},
    {"pl", 1250, L"plk", 1045},
    {"pt", 1252, L"ptg", 2070},
    {"pt-BR", 1252, L"ptb", 1046},
    {.localisation = "pt-PT", .id = 2070},
    {"ru", 1251, L"rus", 1049},
    {"sk", 1250, L"sky", 1051},
    {"sl", 1250, L"slv", 1060},
    {"sv", 1252, L"sve", 1053},
    {"th", 874, L"tha", 1054},
    {"tr", 1254, L"trk", 1055},
    {"uk", 1251, L"ukr"},
};

// The web site has pages for these languages and countries ...
constexpr std::wstring_view cSupportPages[] = {
    L"es-AR", L"en-AU", L"de-AT", L"fr-BE", L"pt-BR", L"zh-CN", L"nl-BE", L"en-CA", L"fr-CA",
    L"es-CL", L"hr-HR", L"cs-CZ", L"da-DK", L"fi-FI", L"fr-FR", L"de-DE", L"en-HK", L"en-IN",
    L"id-ID", L"en-IE", L"it-IT", L"ro-RO", L"ja-JP", L"ko-KR", L"ms-MY", L"es-MX", L"nl-NL",
    L"en-NZ", L"nb-NO", L"en-PH", L"pl-PL", L"pt-PT", L"en-SG", L"sl-SI", L"en-ZA", L"es-ES",
    L"sv-SE", L"de-CH", L"fr-CH", L"zh-TW", L"th-TH", L"en-GB", L"en-US", L"vi-VN"};

// ... and these for readers of a language in any other country.
constexpr std::wstring_view cSupportPagesByCulture[][2] = {
    {L"zh-Hans", L"zh-CN"}, {L"zh-Hant", L"zh-TW"}, {L"cs", L"cs-CZ"},    {L"da", L"da-DK"},
    {L"de", L"de-DE"},      {L"es", L"es-ES"},      {L"fi", L"fi-FI"},    {L"fr", L"fr-FR"},
    {L"hr", L"hr-HR"},      {L"it", L"it-IT"},      {L"id", L"id-ID"},    {L"ja", L"ja-JP"},
    {L"ko", L"ko-KR"},      {L"ms", L"ms-MY"},      {L"nl", L"nl-NL"},    {L"nb-NO", L"nb-NO"},
    {L"nb", L"nb-NO"},      {L"pl", L"pl-PL"},      {L"pt-PT", L"pt-PT"}, {L"pt", L"pt-BR"},
    {L"pt-BR", L"pt-BR"},   {L"sl", L"sl-SI"},      {L"sv-SE", L"sv-SE"}, {L"sv", L"sv-SE"},
    {L"th", L"th-TH"}};

// An unlisted localisation gives the defaults: 1252, "enu" and the number 0.
Language_t LanguageOf(const std::string& localisation) {
    const auto language = std::find_if(
        std::begin(cLanguages), std::end(cLanguages),
        [&](const Language_t& language) { return language.localisation == localisation; });
    return language == std::end(cLanguages) ? Language_t() : *language;
}

std::string AppLocalisation() {
    // The list must not be empty, as front() has no meaning then.
    return plat::Bundle::Main().PreferredLocalisations().front();
}

// For "he" followed by "de" the 0 of the first is passed over and the result is 1031. If none has
// a number, it is the 1033 of English.
unsigned short FirstLanguageId() {
    for (const std::string& localisation : plat::Bundle::Main().PreferredLocalisations()) {
        if (const auto id = LanguageOf(localisation).id; id != 0) {
            return id;
        }
    }
    return LanguageOf("en").id;
}

std::vector<std::wstring> UserLanguages() {
    std::vector<std::wstring> languages;
    // The loop works on copies, in which "he_IL" becomes "he-IL". An empty list is replaced by
    // "en", so callers get at least one language.
    for (std::string language : plat::UserLanguages()) {
        std::replace(language.begin(), language.end(), '_', '-');
        languages.push_back(plat::ReadableWide(language));
    }
    return languages.empty() ? std::vector<std::wstring>{L"en"} : languages;
}

}  // namespace

unsigned short WindowsCodePage() {
    // Fixed at the first call for the life of the process; a language set later does not reach it.
    static const unsigned short codePage = LanguageOf(AppLocalisation()).codePage;
    return codePage;
}

std::wstring AppWinLangID() {
    return std::wstring(LanguageOf(AppLocalisation()).name);
}

std::wstring AppISOLangID() {
    // ICU takes the language out of the localisation, so "pt-BR" gives "pt".
    return plat::ReadableWide(icu::Locale(AppLocalisation().c_str()).getLanguage());
}

unsigned short AppLanguageId() {
    static const unsigned short id = FirstLanguageId();
    return id;
}

std::vector<std::wstring> PreferredISOLangIDs() {
    static const auto& languages = *new std::vector<std::wstring>(UserLanguages());
    return languages;
}

std::wstring BrelkoSupportLanguageCode() {
    const std::wstring culture = AppWinDotNetLangID();
    // Two letters of the culture and the country make the page: "de" in AT gives "de-AT", which is
    // listed.
    const std::wstring page = culture.substr(0, 2) + L"-" + base::system::ISO3166CountryCode();
    if (std::find(std::begin(cSupportPages), std::end(cSupportPages), page) !=
        std::end(cSupportPages)) {
        return page;
    }
    // Here the whole culture is compared, because "zh-Hans" and "zh-Hant" share their first two
    // letters but have different pages. "de" in BR finds no "de-BR" above and gets "de-DE"; "ru"
    // is in neither table and gets "en-GB".
    for (const auto& [known, itsPage] : cSupportPagesByCulture) {
        if (known == culture) {
            return std::wstring(itsPage);
        }
    }
    return L"en-GB";
}

}  // namespace win
