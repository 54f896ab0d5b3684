/*
 * Translates profile ids and route preferences into the words of the trip extensions and back.
 * WordFor and ValueFor look up the same tables in opposite directions, a word's position being its
 * numeric value. For writing, PreferencesInForce picks the preferences that count and WordsOf puts
 * them into words. For reading, SetProfileAndModes applies the words to a route, with IsDirect
 * deciding between straight lines and calculation. What is known of profiles comes from the shared
 * udb::Profiles().
 */
#include "GPXEX/values/modes.h"

#include <algorithm>
#include <span>

#include "base/string.h"

namespace gpxex {

namespace {

using CalcType_t = udb::RoutePreferences_t::CalcType_t;
using ElevationType_t = udb::RoutePreferences_t::ElevationType_t;
using Words_t = std::span<const wchar_t* const>;

constexpr wchar_t cDirect[] = L"Direct";

// In the order of the built-in profiles, and of the two enumerations.
constexpr int cFirstProfile = 1;
// A position plus cFirstProfile is the profile id: Walking at position 2 is profile 3. Inserting
// or moving a word changes the profile of those after it.
constexpr const wchar_t* cTransportationWords[] = {
    L"Automotive", L"Motorcycling",   L"Walking",     L"Bicycling",      L"Trucking", cDirect,
    L"Hiking",     L"Mountaineering", L"TourCycling", L"MountainBiking", L"ATV",      L"DirtBiking",
    L"RV",         L"OffRoad"};
constexpr const wchar_t* cCalculationWords[] = {L"FasterTime", L"ShorterDistance", L"CurvyRoads"};
constexpr const wchar_t* cElevationWords[] = {L"Standard", L"MinimizeAscent"};

template <typename Value>
std::wstring WordFor(Words_t words, Value value) {
    // A negative value becomes a huge index here, so it gives the empty word just as one past the
    // end does.
    const auto index = static_cast<std::size_t>(value);
    return index < words.size() ? words[index] : L"";
}

template <typename Value>
std::optional<Value> ValueFor(Words_t words, const std::wstring& word) {
    const auto found = std::ranges::find_if(
        words, [&](const wchar_t* known) { return base::string::NoCaseEqual(known, word); });
    if (found == words.end()) {
        return std::nullopt;
    }
    return static_cast<Value>(found - words.begin());
}

// The built-in profile of an activity has the lowest id among its variants.
int BuiltInVariant(int profileId) {
    int lowest = profileId;
    for (const CalcType_t type :
         {CalcType_t::FasterTime, CalcType_t::ShorterDistance, CalcType_t::CurvyRoads}) {
        // A type without a variant leaves the lowest id as it is. With variants 1, 20 and 21,
        // profile 20 gives 1 and so Automotive.
        lowest = std::min(lowest, udb::Profiles().FindVariant(profileId, type).value_or(lowest));
    }
    return lowest;
}

udb::RoutePreferences_t PreferencesOf(int profileId) {
    const udb::ProfilesIntf_t& profiles = udb::Profiles();
    return profiles.Preferences(profiles.ProfileExists(profileId) ? profileId : udb::gcNoProfile);
}

}  // namespace

std::optional<std::wstring> TransportationWord(int profileId) {
    if (!udb::Profiles().ProfileExists(profileId)) {
        return std::nullopt;
    }
    const std::wstring word =
        WordFor(cTransportationWords, BuiltInVariant(profileId) - cFirstProfile);
    // Direct keeps its place in the table, so ProfileForWord accepts it and gives 6, but it is not
    // given out as an activity.
    return word.empty() || word == cDirect ? std::nullopt : std::optional(word);
}

std::optional<int> ProfileForWord(const std::wstring& word) {
    const auto index = ValueFor<int>(cTransportationWords, word);
    return index ? std::optional(*index + cFirstProfile) : std::nullopt;
}

udb::RoutePreferences_t PreferencesInForce(const udb::Route_t& route,
                                           const udb::RouteWaypoint_t& via) {
    // A via point whose profile doesn't exist falls through to the preferences of the route.
    if (via.profileId.IsKnown() && udb::Profiles().ProfileExists(via.profileId.GetValue())) {
        return PreferencesOf(via.profileId.GetValue());
    }
    return route.Preferences().IsKnown() ? route.Preferences().GetValue()
                                         : PreferencesOf(route.ProfileId());
}

ModeWords_t WordsOf(const udb::RoutePreferences_t& preferences) {
    if (!preferences.UseAutoroute()) {
        return {cDirect, {}};
    }
    return {WordFor(cCalculationWords, preferences.CalcType()),
            WordFor(cElevationWords, preferences.ElevationType())};
}

std::optional<bool> IsDirect(const ModeWords_t& modes) {
    if (base::string::NoCaseEqual(modes.calculation, cDirect)) {
        return true;
    }
    return ValueFor<CalcType_t>(cCalculationWords, modes.calculation) ? std::optional(false)
                                                                      : std::nullopt;
}

void SetProfileAndModes(udb::Route_t& route, std::optional<int> profileId,
                        const ModeWords_t& modes) {
    const bool isDirect = IsDirect(modes).value_or(false);
    const auto calcType = ValueFor<CalcType_t>(cCalculationWords, modes.calculation);
    const auto elevationType = ValueFor<ElevationType_t>(cElevationWords, modes.elevation);
    // The profile comes first, because the usual preferences are looked up by the id that the
    // route now has.
    route.ProfileId(
        profileId.value_or(isDirect ? udb::gcDirectProfile : udb::Profiles().CurrentProfileId()));

    const udb::RoutePreferences_t usual = PreferencesOf(route.ProfileId());
    udb::RoutePreferences_t asked = usual;
    // With an empty or unknown calculation word neither holds, and the profile's own choice stays.
    if (isDirect || calcType) {
        asked.UseAutoroute(!isDirect);
    }
    asked.CalcType(calcType.value_or(usual.CalcType()));
    asked.ElevationType(elevationType.value_or(usual.ElevationType()));
    // Automotive with FasterTime stores nothing here if that is what the profile does anyway.
    if (!asked.Equals(usual)) {
        route.Preferences(asked);
        route.DesiredCalcType(calcType);
    }
}

}  // namespace gpxex
