#pragma once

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

class ProfilesIntf_t {
public:
    virtual ~ProfilesIntf_t() = default;
    virtual bool ProfileExists(int id) const = 0;
    virtual RoutePreferences_t Preferences(int id) const = 0;
    virtual int CurrentProfileId() const = 0;
};

// Until others are put in use, every id above 0 exists, all but the direct profile follow roads,
// and none is the current one.
const ProfilesIntf_t& Profiles();
// They must live as long as they are in use. Null goes back to those above.
void UseProfiles(const ProfilesIntf_t* profiles);

// A route whose profile does not exist gets the one that fits its own preferences, else the
// default. It keeps those preferences only if it is still without a profile.
void EnsureValidProfile(Route_t& route, int defaultProfileId);

}  // namespace udb
