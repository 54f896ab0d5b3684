#pragma once

#include <optional>
#include <string>

#include "UDB/routes/route_preferences.h"

// What routes need to know of the user's activity profiles, which are kept by a library above.
namespace udb {

class Route_t;

inline constexpr int gcNoProfile = 0;
inline constexpr int gcDrivingProfile = 1;
inline constexpr int gcWalkingProfile = 3;
inline constexpr int gcCyclingProfile = 4;
inline constexpr int gcTruckingProfile = 5;
inline constexpr int gcDirectProfile = 6;

// The user's activity profiles. A variant of a profile is one of the same activity.
class ProfilesIntf_t {
public:
    using CalcType_t = RoutePreferencesIntf_t::CalcType_t;

    virtual ~ProfilesIntf_t() = default;
    virtual bool ProfileExists(int id) const = 0;
    virtual RoutePreferences_t Preferences(int id) const = 0;
    virtual std::wstring ProfileName(int id) const = 0;
    virtual int CurrentProfileId() const = 0;
    virtual void CurrentProfileId(int id) = 0;

    // The variant with the lowest id that calculates in this way; else the profile itself, if its
    // user has no choice.
    virtual std::optional<int> FindVariant(int id, CalcType_t type) const = 0;
    // Makes a variant with the profile's image, and the activity's defaults for all other
    // preferences.
    virtual int CreateVariant(int id, CalcType_t type, const std::wstring& name) = 0;
};

// Programs put the profile manager in use (pro::UseManagerForRoutes). Without it, as in the tests
// of the lower libraries, every id above 0 exists and is its own only variant, all but the direct
// profile follow roads, and none is the current one.
ProfilesIntf_t& Profiles();
// Puts profiles in use, which must live for as long. Null goes back to those that Profiles() has by
// itself.
void UseProfiles(ProfilesIntf_t* profiles);

// A route whose profile does not exist gets the one that fits its own preferences, else the
// default. It keeps those preferences only if it is still without a profile.
void EnsureValidProfile(Route_t& route, int defaultProfileId);

}  // namespace udb
