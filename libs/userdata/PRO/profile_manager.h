#pragma once

#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "GLO/optional.h"
#include "PRO/profile.h"
#include "PRO/registry_route_preferences.h"
#include "THR/listeners.h"
#include "base/metadata.h"

namespace pro {

// Is called on the thread that makes a change, while it makes it, and may add or remove listeners.
// To a listener a hidden profile is removed, and a restored one added.
class ProfileListener_t {
public:
    virtual ~ProfileListener_t() = default;
    virtual void CurrentProfileChanged() {}
    virtual void ProfileAdded(int /*id*/) {}
    virtual void ProfileRemoved(int /*id*/) {}
    virtual void ProfileUpdated(int /*id*/) {}
    virtual void ProfileMigrated(const int& /*oldId*/, const int& /*newId*/) {}
    virtual void AreaAvoidancesHidden(int /*id*/) {}
    virtual void AreaAvoidancesShown(int /*id*/) {}
};

// Keeps the fourteen built-in profiles and the user's own, their route preferences, and which of
// them is current. Every change is written to the settings at once.
//
// An id that names no profile throws base::except::OutOfRange_t before anything changes. It has no
// lock: one thread uses it at a time.
class ProfileManager_t {
public:
    // Loads the profiles, moves those of older versions and repairs what is damaged. Programs ask
    // ProfileManager().
    ProfileManager_t();

    const std::wstring& ProfileString(ProfileVehicleType_t activity) const {
        return ActivityName(activity);
    }
    const std::wstring& ProfileStringNeutral(ProfileVehicleType_t activity) const {
        return NeutralActivityName(activity);
    }

    // ----- The profiles.

    const std::map<int, Profile_t>& Profiles() const { return mProfiles; }
    bool ProfileExists(int id) const { return mProfiles.contains(id); }
    const Profile_t& Profile(int id) const;
    Profile_t& Profile(int id);
    const std::vector<int>& ProfileSortOrder() const;  // of the built-in ones, as lists show them
    int GetFirstValidProfile() const;                  // the first that is not hidden, or -1

    int CurrentProfile() const { return mCurrentId.Get(); }  // 0 for none
    void CurrentProfile(int id);                             // takes any id

    // Gives the new id, or throws base::except::OutOfRange_t when the ids are used up.
    int CreateProfile(const std::wstring& name, const std::wstring& imageName,
                      ProfileVehicleType_t activity);
    void RenameProfile(int id, const std::wstring& name);  // a built-in one until the next start
    // Copies the file into the folder of activity images. Nothing changes if that fails, or for an
    // id below gcFirstCustomId.
    void ChangeProfileImage(int id, const std::wstring& path);
    // Below gcFirstCustomId the profile stays, although the listeners hear "removed". References to
    // its preferences die in either case.
    void RemoveProfile(int id);
    void HideProfile(int id);
    void RestoreProfile(int id);

    // ----- The route preferences of profiles.

    Preferences_t& Preferences(int id);  // also for 0: those of routes without a profile
    // Leaves the vehicle's dimensions, its load and the avoided areas alone.
    void ResetProfile(int id);
    // Copies all but the vehicle's dimensions, its load and the avoided areas.
    static void MigratePreferences(const Preferences_t& source, Preferences_t& target);

    // Moves preferences whose vehicle belongs to another activity into new profiles, and resets
    // the old ones.
    void MigrateCustomPreferencesOfProfiles();

    // ----- The avoided areas of profiles. In a name "/" and "\" count as "-"; an empty one throws.

    // Gives the name used, which has a number behind it if it was taken.
    std::wstring AddAreaAvoidance(int id, const std::wstring& name, const geo::Box_t& box);
    void DeleteAreaAvoidance(int id, const std::wstring& name);
    const Areas_t& AreaAvoidancesForProfile(int id);
    std::size_t AreaAvoidancesCount() const;  // of all profiles
    void HideAreaAvoidances(int id);
    void ShowAreaAvoidances(int id);

    // ----- Listeners, which are not owned.

    void AddListener(ProfileListener_t* listener) const { mListeners.Add(listener); }
    void RemoveListener(ProfileListener_t* listener) const;

private:
    using IdPairs_t = std::set<std::pair<int, int>>;  // old and new

    Profile_t& Existing(int id, const std::wstring& reason);
    RegistryRoutePreferences_t& RegistryPreferences(int id);
    Profile_t& LoadCustomProfile(int id);
    bool MakeFirstValidCurrent();
    bool MayDeleteImage(const Profile_t& profile) const;

    void LoadBuiltInProfiles();
    void MigrateOldCustomProfiles();
    void FixInvalidProfiles();
    void FixCurrentProfile();

    std::vector<int> DetectProfilesWithCustomPreferences();
    IdPairs_t CreateCustomProfilesForProfiles(const std::vector<int>& ids);
    void MigrateRoutePreferencesForProfiles(const IdPairs_t& pairs);
    void ResetTransportPreferencesForProfiles(const std::vector<int>& ids);

    template <typename Event, typename... Ids>
    void Broadcast(Event event, Ids... ids) const {
        mListeners.Notify([&](ProfileListener_t& listener) { (listener.*event)(ids...); });
    }

    win::RegKey_t mSettingsKey;  // holds the built-in profiles
    win::RegKey_t mDataKey;      // holds the user's own
    win::RegValue_t<int> mCurrentId;
    std::map<int, Profile_t> mProfiles;
    std::map<int, RegistryRoutePreferences_t> mPreferences;  // made when first asked for
    mutable thr::Listeners_t<ProfileListener_t> mListeners;
};

// The manager of this program, made at the first call, from whichever thread.
ProfileManager_t& ProfileManager();

// A program that reads or writes routes calls this at its start. From then on udb::Profiles() asks
// the manager, which is still made only when it is first needed.
void UseManagerForRoutes();

// Before 4.4 mountaineers avoided climbing paths.
void FixProfileSettingsOnUpgrade(const glo::Optional_t<base::system::Version_t>& previousVersion);

}  // namespace pro
