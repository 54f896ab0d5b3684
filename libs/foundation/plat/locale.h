#pragma once

#include <string>
#include <vector>

namespace plat {

// The user's language and country, "de_AT" or "de"; "" for one who chose none.
std::string UserLocale();

// For dates: the language of the texts around them, and the country whose customs the user chose
// for dates. "en_DE" reads English and expects the day before the month.
std::string DateLocale();

// The languages that the user reads, as "de_AT" or "de", most wanted first.
std::vector<std::string> UserLanguages();

std::string TimeZone();  // "Europe/Vienna"

// Whether people measure in metres where the user lives. The setting "AppleMetricUnits" wins.
bool PrefersMetric();

}  // namespace plat
