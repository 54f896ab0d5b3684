#pragma once

#include <optional>
#include <string>

#include "UDB/routes/route.h"

// How a route is travelled and calculated, in the words of the trip extensions. They are read
// without regard to case, and an unknown one counts as none.
namespace gpxex {

// The activity of a profile. None when the profile does not exist or goes in straight lines.
std::optional<std::wstring> TransportationWord(int profileId);
// The built-in profile of that activity.
std::optional<int> ProfileForWord(const std::wstring& word);

// The words for how a route is calculated. Each is empty when there is none.
struct ModeWords_t {
    std::wstring calculation;
    std::wstring elevation;
};

// The preferences of the via point's profile, else the route's own, else those of the route's
// profile.
udb::RoutePreferences_t PreferencesInForce(const udb::Route_t& route,
                                           const udb::RouteWaypoint_t& via);
ModeWords_t WordsOf(const udb::RoutePreferences_t& preferences);
// Whether the modes say that a leg goes straight. Nothing when they don't say how it is calculated.
std::optional<bool> IsDirect(const ModeWords_t& modes);

// Gives a route that was read its profile, and preferences of its own where the modes are not
// those of that profile. Creates no profile.
void SetProfileAndModes(udb::Route_t& route, std::optional<int> profileId,
                        const ModeWords_t& modes);

}  // namespace gpxex
