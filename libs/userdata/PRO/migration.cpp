// How the profile manager brings what older versions stored, or what was damaged, up to date.
#include "PRO/impl/copying.h"
#include "PRO/impl/keys.h"
#include "PRO/profile_manager.h"
#include "UDB/routes/profiles.h"
#include "base/resource.h"

namespace pro {

namespace {

constexpr base::string::TextTable_t Text("pro");

using Property_t = Preferences_t::Property_t;

// What the user cannot set gets its default. The vehicle comes first, because it decides that.
void ResetWhatIsFixed(const Preferences_t& defaults, Preferences_t& preferences) {
    // Each call looks at the preferences as they are at that moment, so the checks after the
    // vehicle's reset judge the new vehicle, not the stored one.
    const auto isFixed = [&](Property_t property) {
        return !CanChangeRoutePreferenceProperty(preferences, property);
    };
    preferences.UseAutoroute(defaults.UseAutoroute());
    // A vehicle that IsFurtherAutomobile() accepts goes back to the default even where the user
    // can change the type.
    if (isFixed(Property_t::VehicleType) || IsFurtherAutomobile(preferences.VehicleType())) {
        preferences.VehicleType(defaults.VehicleType());
    }
    if (isFixed(Property_t::ElevationType)) {
        preferences.ElevationType(defaults.ElevationType());
    }
    if (isFixed(Property_t::CalcType)) {
        preferences.CalcType(defaults.CalcType());
    }
    for (const udb::Avoidance_t& avoidance : udb::gcAvoidances) {
        if (isFixed(avoidance.property)) {
            impl::CopyAvoidance(avoidance, defaults, preferences);
        }
    }
    if (isFixed(Property_t::CustomSpeeds)) {
        impl::CopySpeeds(defaults, preferences);
    }
}

// For a profile that takes the place of another. MigratePreferences() alone would leave a lorry
// without its height, and send it under low bridges.
void CopyAllPreferences(const RegistryRoutePreferences_t& source,
                        RegistryRoutePreferences_t& target) {
    ProfileManager_t::MigratePreferences(source, target);
    target.Height(source.Height());
    target.Length(source.Length());
    target.Width(source.Width());
    target.Weight(source.Weight());
    target.WeightPerAxle(source.WeightPerAxle());
    target.NumberOfTrailers(source.NumberOfTrailers());
    target.HazmatType(source.HazmatType());
    target.TruckType(source.TruckType());
    for (const auto& [name, box] : source.AreaAvoidances()) {
        target.AddAreaAvoidance(name, box);
    }
}

}  // namespace

// Their names are written at every start, so that they follow the language.
void ProfileManager_t::LoadBuiltInProfiles() {
    for (int id = 1; id <= BuiltInProfileId(ProfileVehicleType_t::Last); ++id) {
        const ProfileVehicleType_t activity{id};
        Profile_t& profile = mProfiles.try_emplace(id, mSettingsKey, id).first->second;
        profile.mName.Set(ProfileString(activity));
        // Unknown is what Profile_t makes of a missing or invalid activity. A profile 4 that was
        // stored with activity 15 thus becomes Bicycling again, while a valid entry keeps its
        // activity and its image name.
        if (profile.Activity() == ProfileVehicleType_t::Unknown) {
            profile.mImageName.Set(ProfileStringNeutral(activity));
            profile.mActivity.Set(activity);
        }
    }
}

// Older versions kept the user's own profiles beside the built-in ones.
void ProfileManager_t::MigrateOldCustomProfiles() {
    // The ids are a list of their own, so deleting keys within the loop does not disturb it.
    for (const int id : impl::CustomProfileIds(mSettingsKey)) {
        const Profile_t old(mSettingsKey, id);
        Profile_t& profile = LoadCustomProfile(id);
        profile.mIsHidden.Set(old.IsHidden());
        profile.mImageName.Set(old.ImageName());
        profile.mName.Set(old.Name());
        // Must be set before RegistryPreferences(id) is called below: that makes the preferences
        // with the activity it finds, and keeps them.
        profile.mActivity.Set(old.Activity());
        profile.mShowAreaAvoidances.Set(old.ShowsAreaAvoidances());
        CopyAllPreferences({old.SubKey(impl::gcRoutingKey), old.Activity()},
                           RegistryPreferences(id));
        // Goes last, so that a move that is cut short leaves the old key in place and the next
        // start does it again.
        mSettingsKey.DeleteSubKey(std::to_wstring(id));
    }
}

// Asking for the preferences of a profile adds to mPreferences only, so the walk through mProfiles
// stays valid.
void ProfileManager_t::FixInvalidProfiles() {
    for (const auto& [id, profile] : mProfiles) {
        // The direct profile counts as Direct whatever activity is stored for it.
        const auto activity =
            id == udb::gcDirectProfile ? ProfileVehicleType_t::Direct : profile.Activity();
        ResetWhatIsFixed(DefaultRoutePreferences(activity), Preferences(id));
    }
}

// An id without a profile, such as 42, becomes gcNoProfile. If the current profile exists but all
// are hidden, GetFirstValidProfile() gives -1, which no profile has, and the current one is shown
// again.
void ProfileManager_t::FixCurrentProfile() {
    if (!ProfileExists(CurrentProfile())) {
        CurrentProfile(udb::gcNoProfile);
    } else if (!ProfileExists(GetFirstValidProfile())) {
        RestoreProfile(CurrentProfile());
    }
}

void ProfileManager_t::MigrateCustomPreferencesOfProfiles() {
    // The list is taken before new profiles join mProfiles. The reset must come last, because the
    // copies are made from the old preferences.
    const std::vector<int> ids = DetectProfilesWithCustomPreferences();
    MigrateRoutePreferencesForProfiles(CreateCustomProfilesForProfiles(ids));
    ResetTransportPreferencesForProfiles(ids);
}

std::vector<int> ProfileManager_t::DetectProfilesWithCustomPreferences() {
    std::vector<int> ids;
    for (const auto& [id, profile] : mProfiles) {
        if (Preferences(id).VehicleType() !=
            DefaultRoutePreferences(profile.Activity()).VehicleType()) {
            ids.push_back(id);
        }
    }
    return ids;
}

ProfileManager_t::IdPairs_t ProfileManager_t::CreateCustomProfilesForProfiles(
    const std::vector<int>& ids) {
    IdPairs_t pairs;
    std::map<ProfileVehicleType_t, int> created;
    for (const int id : ids) {
        ProfileVehicleType_t activity = ProfileVehicleType_t::Unknown;
        GetProfileVehicleType(Preferences(id).VehicleType(), activity);
        std::wstring name = Text("IDS_PRO_PROFILECUSTOMNAME", ProfileString(activity));
        // The first copy for an activity finds a count of 0 and gets the plain name, the second
        // gets " 1". If profiles 4 and 9 both hold a motorcycle, their copies are "Custom
        // Motorcycling" and "Custom Motorcycling 1".
        if (const int number = created[activity]++; number > 0) {
            name += L" " + std::to_wstring(number);
        }
        const int newId = CreateProfile(name, ProfileStringNeutral(activity), activity);
        mProfiles.at(newId).mShowAreaAvoidances.Set(Profile(id).ShowsAreaAvoidances());
        // Making one of the two objects does not move the other, as a std::map keeps its elements
        // in place.
        CopyAllPreferences(RegistryPreferences(id), RegistryPreferences(newId));
        pairs.emplace(id, newId);
    }
    return pairs;
}

// Whoever keeps routes moves them to the new profiles when it hears this.
void ProfileManager_t::MigrateRoutePreferencesForProfiles(const IdPairs_t& pairs) {
    for (const auto& [oldId, newId] : pairs) {
        Broadcast(&ProfileListener_t::ProfileMigrated, oldId, newId);
    }
}

void ProfileManager_t::ResetTransportPreferencesForProfiles(const std::vector<int>& ids) {
    for (const int id : ids) {
        ResetProfile(id);
    }
}

void FixProfileSettingsOnUpgrade(const glo::Optional_t<base::system::Version_t>& previousVersion) {
    // Without a known previous version nothing changes. Coming from 4.3 switches the avoidance
    // off, coming from 4.4 leaves it as it was set.
    if (previousVersion.IsKnown() && previousVersion.GetValue() < base::system::Version_t{4, 4}) {
        ProfileManager()
            .Preferences(BuiltInProfileId(ProfileVehicleType_t::Mountaineering))
            .AvoidClimbingPaths(false);
    }
}

}  // namespace pro
