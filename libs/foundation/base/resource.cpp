/*
 * Finds the user's texts in the bundle by trying the preferred localisation, then English, and at
 * last returning the key itself. The first miss for a place is logged on the way, and a locked set
 * remembers the places already reported. The wide lookup only converts the result of the narrow
 * one. Apart from that, the localisation is mapped to a culture name and the user's locale to a
 * country.
 */
#include "base/resource.h"

#include <unicode/locid.h>

#include <mutex>
#include <optional>
#include <set>
#include <string_view>
#include <tuple>
#include <utility>

#include "base/log.h"
#include "plat/bundle.h"
#include "plat/locale.h"
#include "plat/utf8.h"

namespace base::string {

namespace {

// Stands in the table of a language for a text that is still to be translated.
constexpr std::string_view cUntranslated = "@@@";

// Gives nothing both for a missing entry and for the "@@@" mark, so callers fall back in the same
// way. A missing text never equals the mark and is passed on as it is.
std::optional<std::string> Translation(const std::string& localisation, const std::string& table,
                                       const std::string& key) {
    auto text = plat::Bundle::Main().Text(localisation, table, key);
    return text == cUntranslated ? std::nullopt : text;
}

bool IsFirstMiss(const std::string& table, const std::string& key, const char* sourceFile,
                 unsigned short line) {
    using Misses_t = std::set<std::tuple<std::string, std::string, std::string, unsigned short>>;
    static auto& mutex = *new std::mutex;
    static auto& misses = *new Misses_t;
    const std::scoped_lock lock(mutex);
    return misses.emplace(table, key, sourceFile, line).second;
}

}  // namespace

std::wstring GetWResource(const std::string& table, const std::string& key, const char* sourceFile,
                          unsigned short line) {
    return plat::ReadableWide(GetNResource(table, key, sourceFile, line));
}

std::string GetNResource(const std::string& table, const std::string& key, const char* sourceFile,
                         unsigned short line) {
    // Read once, at the first lookup: a later change of language has no effect here. The list must
    // have at least one entry.
    static const auto& language =
        *new std::string(plat::Bundle::Main().PreferredLocalisations().front());
    if (const auto text = Translation(language, table, key)) {
        return *text;
    }
    const auto english = Translation("en", table, key);
    if (IsFirstMiss(table, key, sourceFile, line)) {
        // Without a slash rfind gives npos, and adding 1 makes that 0, so the whole name stays.
        const std::string file = sourceFile;
        system::Log(
            system::LogLevel::Error,
            (english ? "WARNING: Localized value for " + key + " was only found in English. "
                     : "ERROR: Localized value for " + key + " not found. ") +
                file.substr(file.rfind('/') + 1) + ":" + std::to_string(line));
    }
    return english.value_or(key);
}

}  // namespace base::string

namespace base::system {

namespace {

// The culture that web services know for each of our localisations.
constexpr std::pair<std::string_view, std::wstring_view> cCultures[] = {
    {"ar", L"ar"},        {"cs", L"cs"},           {"da", L"da"},           {"de", L"de"},
    {"el", L"el"},        {"en", L"en"},           {"es", L"es"},           {"fi", L"fi"},
    {"fr", L"fr"},        {"he", L"he"},           {"hr", L"hr"},           {"hu", L"hu"},
    {"id", L"id"},        {"it", L"it"},           {"ja", L"ja"},           {"ko", L"ko"},
    {"ms", L"ms"},        {"nb", L"nb-NO"},        {"nl", L"nl"},           {"pl", L"pl"},
    {"pt", L"pt-PT"},     {"pt-BR", L"pt"},        {"ru", L"ru"},           {"sk", L"sk"},
    {"sl", L"sl"},        {"sv", L"sv-SE"},        {"th", L"th"},           {"tr", L"tr"},
    {"uk", L"uk"},        {"zh-Hans", L"zh-Hans"}, {"zh-Hant", L"zh-Hant"}, {"zh_CN", L"zh-Hans"},
    {"zh_TW", L"zh-Hant"}};

}  // namespace

std::wstring AppWinDotNetLangID() {
    // Asked anew on each call, unlike the language of GetNResource. Names must match exactly: "pt"
    // gives "pt-PT", but "pt-BR" gives "pt".
    const std::string localisation = plat::Bundle::Main().PreferredLocalisations().front();
    for (const auto& [known, culture] : cCultures) {
        if (known == localisation) {
            return std::wstring(culture);
        }
    }
    return L"en";
}

std::wstring ISO3166CountryCode() {
    // The country's characters belong to the temporary Locale, which lives until the conversion is
    // done.
    return plat::ReadableWide(icu::Locale(plat::UserLocale().c_str()).getCountry());
}

}  // namespace base::system
