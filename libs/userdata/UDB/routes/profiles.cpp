/*
 * Answers what routes ask about activity profiles, and gives a route a profile that exists.
 * Profiles() hands out what UseProfiles() last put in use, or else a built-in set.
 * EnsureValidProfile() asks that object first and only then derives an id from the route's own
 * preferences.
 */
#include "UDB/routes/profiles.h"

#include <atomic>

#include "UDB/routes/route.h"

namespace udb {

namespace {

class PlainProfiles_t : public ProfilesIntf_t {
public:
    bool ProfileExists(int id) const override { return id > gcNoProfile; }
    int CurrentProfileId() const override { return gcNoProfile; }
    void CurrentProfileId(int) override {}
    std::wstring ProfileName(int) const override { return {}; }
    std::optional<int> FindVariant(int id, CalcType_t) const override { return id; }
    int CreateVariant(int id, CalcType_t, const std::wstring&) override { return id; }

    RoutePreferences_t Preferences(int id) const override {
        RoutePreferences_t preferences;
        preferences.UseAutoroute(id != gcDirectProfile);
        return preferences;
    }
};

// Set before any dynamic initialisation, so static objects may already call Profiles(). Being
// atomic protects the pointer, not the object behind it.
constinit std::atomic<ProfilesIntf_t*> gProfiles = nullptr;

int ProfileFor(const RoutePreferences_t& preferences, int defaultProfileId) {
    using Vehicle_t = RoutePreferences_t::VehicleType_t;
    if (!preferences.UseAutoroute()) {
        return gcDirectProfile;
    }
    switch (const Vehicle_t vehicle = preferences.VehicleType()) {
        case Vehicle_t::Pedestrian:
            return gcWalkingProfile;
        case Vehicle_t::Bicycle:
            return gcCyclingProfile;
        case Vehicle_t::Truck:
            return gcTruckingProfile;
        default:
            // Depends on the order of the enumeration: the types from Automobile up to the one
            // before Motorcycle drive, the rest get the default.
            return vehicle >= Vehicle_t::Automobile && vehicle < Vehicle_t::Motorcycle
                       ? gcDrivingProfile
                       : defaultProfileId;
    }
}

}  // namespace

ProfilesIntf_t& Profiles() {
    // Never deleted, so it can still be used while static objects are destroyed.
    static ProfilesIntf_t& plain = *new PlainProfiles_t;
    // Loaded once, so that the test and the result use the same pointer.
    ProfilesIntf_t* inUse = gProfiles;
    return inUse ? *inUse : plain;
}

void UseProfiles(ProfilesIntf_t* profiles) {
    gProfiles = profiles;
}

void EnsureValidProfile(Route_t& route, int defaultProfileId) {
    if (Profiles().ProfileExists(route.ProfileId())) {
        return;
    }
    // This refers to the route's own field, so it must be used before the preferences are cleared
    // below. A bicycle that follows roads gives profile 4, and the preferences are then dropped.
    const auto& own = route.Preferences();
    route.ProfileId(own.IsKnown() ? ProfileFor(own.GetValue(), defaultProfileId)
                                  : defaultProfileId);
    if (route.ProfileId() != gcNoProfile) {
        route.Preferences({});
    }
}

}  // namespace udb
