/*
 * Works out language, date format, time zone and units from the environment, ICU and the stored
 * defaults. LocaleFor settles which variable counts for a category, and the other functions
 * combine its answers; an empty text means that no particular locale was chosen.
 */
#include "plat/locale.h"

#include <unicode/timezone.h>
#include <unicode/ulocdata.h>

#include <algorithm>
#include <cstdlib>
#include <memory>

#include "plat/defaults.h"

namespace plat {

namespace {

std::string Variable(const char* name) {
    const char* value = std::getenv(name);
    return value == nullptr ? "" : value;
}

// "de_AT.UTF-8@euro" without what follows the country.
std::string LanguageAndCountry(const std::string& locale) {
    return locale.substr(0, locale.find_first_of(".@"));
}

// What the user chose for one category, or for all; "" for nothing.
std::string LocaleFor(const char* category) {
    // The first variable that is not empty decides, so "C" in LC_ALL ends the search even when
    // LANG names a country.
    for (const char* name : {"LC_ALL", category, "LANG"}) {
        const std::string locale = LanguageAndCountry(Variable(name));
        if (!locale.empty()) {
            return locale == "C" || locale == "POSIX" ? "" : locale;
        }
    }
    return {};
}

}  // namespace

std::string UserLocale() {
    return LocaleFor("LC_MESSAGES");
}

std::string DateLocale() {
    const std::string texts = UserLocale();
    const std::string dates = LocaleFor("LC_TIME");
    const std::string language = texts.empty() ? "en" : texts.substr(0, texts.find('_'));
    // Language of the texts, country of the dates: de_DE and en_GB give "de_GB". Without a country
    // in the dates, only the language is left.
    return language + dates.substr(std::min(dates.find('_'), dates.size()));
}

std::vector<std::string> UserLanguages() {
    const std::string locale = UserLocale();
    if (locale.empty()) {  // LANGUAGE counts only beside a locale
        return {};
    }
    // The locale comes last, as the fallback: "de:en" with en_US gives de, en, en_US. An unset
    // LANGUAGE leaves an empty first entry, which is skipped below.
    const std::string list = Variable("LANGUAGE") + ":" + locale;
    std::vector<std::string> languages;
    for (std::size_t start = 0; start < list.size();) {
        const std::size_t end = std::min(list.find(':', start), list.size());
        const std::string language = LanguageAndCountry(list.substr(start, end - start));
        const bool isNew =
            std::find(languages.begin(), languages.end(), language) == languages.end();
        if (isNew && !language.empty()) {
            languages.push_back(language);
        }
        start = end + 1;
    }
    return languages;
}

std::string TimeZone() {
    icu::UnicodeString name;
    std::string zone;
    std::unique_ptr<icu::TimeZone>(icu::TimeZone::createDefault())->getID(name).toUTF8String(zone);
    return zone;
}

bool PrefersMetric() {
    if (const auto setting = Defaults::Standard().Get("AppleMetricUnits")) {
        return setting->ToBool();
    }
    const std::string locale = LocaleFor("LC_MEASUREMENT");
    UErrorCode error = U_ZERO_ERROR;
    // Britain, for which ICU has a system of its own, does not count as metric.
    return !locale.empty() && ulocdata_getMeasurementSystem(locale.c_str(), &error) == UMS_SI &&
           U_SUCCESS(error);
}

}  // namespace plat
