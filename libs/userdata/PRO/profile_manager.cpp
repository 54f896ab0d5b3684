/*
 * Keeps the profiles and their route preferences in two maps by id and stores changes in the
 * registry. Construction loads the built-in profiles and the user's own, moves old ones over and
 * then repairs the values, each step working on the map that the earlier ones filled. Renaming,
 * hiding or restoring a profile goes through Existing() first, so that an unknown id throws before
 * anything is stored, and ends by telling the listeners. Preferences objects are made by
 * RegistryPreferences() when first asked for, and stay until RemoveProfile() erases them.
 */
#include "PRO/profile_manager.h"

#include <algorithm>
#include <limits>
#include <optional>

#include "PRO/impl/copying.h"
#include "PRO/impl/keys.h"
#include "UDB/routes/profiles.h"
#include "WIN/files/file_names.h"
#include "WIN/files/file_operations.h"
#include "WIN/files/folders.h"
#include "WIN/registry_store.h"
#include "base/except.h"

namespace pro {

namespace {

// No profile can have this id: the built-in ones start at 1 and the user's own at
// gcFirstOldCustomId or above.
constexpr int cNoValidProfile = -1;

[[noreturn]] void Refuse(const std::wstring& reason) {
    throw base::except::OutOfRange_t(__FILE__, __LINE__, reason);
}

std::wstring AreaName(const std::wstring& name) {
    if (name.empty()) {
        Refuse(L"An area needs a name");
    }
    return impl::AsKeyName(name);
}

// Gives the path of the copy.
std::optional<std::wstring> CopyToImagesFolder(const std::wstring& path) {
    if (!win::FileExists(path)) {
        return std::nullopt;
    }
    const std::wstring& folder = ActivityImagesFilePath();
    win::EnsureValidPath(folder);
    const std::wstring name = base::file::PathComponents_t(path).BaseExtension();
    // The path is normalized because ChangeProfileImage() compares it with the normalized path of
    // the old image.
    const std::wstring copy =
        win::NormalizePath(folder + win::UniqueFileName(base::file::SafeComponent(name), folder));
    return win::CopyFile(path, copy) ? std::optional(copy) : std::nullopt;
}

}  // namespace

// The current id is the unnamed value of a key that lies among the profiles. Its name is no
// number, so CustomProfileIds() passes over it.
ProfileManager_t::ProfileManager_t()
    : mSettingsKey(impl::ClaimKey(win::SettingsKey(), L"Profiles")),
      mDataKey(impl::ClaimKey(win::DataKey(), L"Profiles")),
      mCurrentId(impl::ClaimKey(mSettingsKey, L"CurrentProfile"), L"", udb::gcNoProfile) {
    LoadBuiltInProfiles();
    for (const int id : impl::CustomProfileIds(mDataKey)) {
        LoadCustomProfile(id);
    }
    MigrateOldCustomProfiles();
    // Comes after the move, so that the profiles just moved are repaired too. The current id is
    // checked last, against the complete map.
    FixInvalidProfiles();
    FixCurrentProfile();
}

const Profile_t& ProfileManager_t::Profile(int id) const {
    return const_cast<ProfileManager_t&>(*this).Profile(id);
}

Profile_t& ProfileManager_t::Profile(int id) {
    return Existing(id, L"Profile " + std::to_wstring(id) + L" does not exist");
}

const std::vector<int>& ProfileManager_t::ProfileSortOrder() const {
    // The list is never destroyed, so code that runs while the program ends can still read it.
    static const auto& order = *[] {
        using enum ProfileVehicleType_t;
        auto* const ids = new std::vector<int>;
        for (const auto activity :
             {Automotive, Motorcycling, Walking, Hiking, Mountaineering, Bicycling, TourCycling,
              MountainBiking, Atv, DirtBiking, Trucking, Rv, OffRoad, Direct}) {
            ids->push_back(BuiltInProfileId(activity));
        }
        return ids;
    }();
    return order;
}

int ProfileManager_t::GetFirstValidProfile() const {
    for (const int id : ProfileSortOrder()) {
        if (!Profile(id).IsHidden()) {
            return id;
        }
    }
    // By now the built-in ones are known to be hidden, so this finds the user's own profile with
    // the lowest id.
    for (const auto& [id, profile] : mProfiles) {
        if (!profile.IsHidden()) {
            return id;
        }
    }
    return cNoValidProfile;
}

void ProfileManager_t::CurrentProfile(int id) {
    if (id != CurrentProfile()) {
        mCurrentId.Set(id);
        Broadcast(&ProfileListener_t::CurrentProfileChanged);
    }
}

int ProfileManager_t::CreateProfile(const std::wstring& name, const std::wstring& imageName,
                                    ProfileVehicleType_t activity) {
    // The map is never empty here, because RemoveProfile() erases no id below gcFirstCustomId and
    // the built-in profiles therefore stay.
    const int largest = mProfiles.rbegin()->first;
    if (largest == std::numeric_limits<int>::max()) {
        Refuse(L"No profile id is left");
    }
    // With 20 as the largest id this asks for max(21, 1000) = 1000. The key may get a higher
    // number if that one is taken in the registry, so only the returned id counts.
    const int id = mDataKey.AddNumberedSubKey(std::max(largest + 1, gcFirstCustomId));
    Profile_t& profile = LoadCustomProfile(id);
    profile.mName.Set(name);
    profile.mImageName.Set(imageName);
    profile.mActivity.Set(activity);
    // Told last, so that a listener that looks the profile up finds its name, image and activity.
    Broadcast(&ProfileListener_t::ProfileAdded, id);
    return id;
}

void ProfileManager_t::RenameProfile(int id, const std::wstring& name) {
    Existing(id, L"Renaming invalid profile id").mName.Set(name);
    Broadcast(&ProfileListener_t::ProfileUpdated, id);
}

void ProfileManager_t::ChangeProfileImage(int id, const std::wstring& path) {
    Profile_t& profile = Existing(id, L"Changing the image of an invalid profile id");
    const auto copy = id >= gcFirstCustomId ? CopyToImagesFolder(path) : std::nullopt;
    if (!copy) {
        return;
    }
    // A copy of the text, since setting the new name below changes what ImageName() refers to.
    const std::wstring old = profile.ImageName();
    // If the old file was gone, the copy may have taken its name.
    const bool isOldUnwanted = MayDeleteImage(profile) && win::NormalizePath(old) != *copy;
    profile.mIsCustom.Set(true);
    profile.mImageName.Set(*copy);
    // Until the settings are written, those on the disk name the old one.
    if (isOldUnwanted && win::MacRegistryStore().Synchronize()) {
        win::RemoveFile(old);
    }
    Broadcast(&ProfileListener_t::ProfileUpdated, id);
}

void ProfileManager_t::RemoveProfile(int id) {
    Existing(id, L"Removing invalid profile id");
    // For an id below this only the preferences object goes. The next request makes it again from
    // what is stored.
    if (id >= gcFirstCustomId) {
        mDataKey.DeleteSubKey(std::to_wstring(id));
        mProfiles.erase(id);
    }
    mPreferences.erase(id);
    // One of the user's own is already out of the map and cannot be chosen again. If all others
    // are hidden, the driving profile is shown and made current, so listeners hear of it before
    // they hear of the removal.
    if (id == CurrentProfile() && !MakeFirstValidCurrent()) {
        RestoreProfile(udb::gcDrivingProfile);
        CurrentProfile(udb::gcDrivingProfile);
    }
    Broadcast(&ProfileListener_t::ProfileRemoved, id);
}

void ProfileManager_t::HideProfile(int id) {
    Existing(id, L"Hiding invalid profile id").mIsHidden.Set(true);
    // The profile is already marked as hidden, so it is not chosen again. If no other is visible
    // it stays current, and FixCurrentProfile() shows it at the next start.
    if (id == CurrentProfile()) {
        MakeFirstValidCurrent();
    }
    Broadcast(&ProfileListener_t::ProfileRemoved, id);
}

void ProfileManager_t::RestoreProfile(int id) {
    Existing(id, L"Restoring invalid profile id.").mIsHidden.Set(false);
    Broadcast(&ProfileListener_t::ProfileAdded, id);
}

Preferences_t& ProfileManager_t::Preferences(int id) {
    return RegistryPreferences(id);
}

void ProfileManager_t::ResetProfile(int id) {
    const Profile_t& profile = Existing(id, L"Resetting invalid profile id.");
    MigratePreferences(DefaultRoutePreferences(profile.Activity()), Preferences(id));
}

void ProfileManager_t::MigratePreferences(const Preferences_t& source, Preferences_t& target) {
    for (const udb::Avoidance_t& avoidance : udb::gcAvoidances) {
        impl::CopyAvoidance(avoidance, source, target);
    }
    impl::CopySpeeds(source, target);
    target.UseAutoroute(source.UseAutoroute());
    target.CalcType(source.CalcType());
    target.VehicleType(source.VehicleType());
    target.ElevationType(source.ElevationType());
}

std::wstring ProfileManager_t::AddAreaAvoidance(int id, const std::wstring& name,
                                                const geo::Box_t& box) {
    Existing(id, L"Adding area avoidance to invalid profile id");
    const std::wstring wanted = AreaName(name);
    RegistryRoutePreferences_t& preferences = RegistryPreferences(id);
    std::wstring free = wanted;
    // Names are compared after cleaning. "A/B" is stored as "A-B", a following "A\B" then becomes
    // "A-B 1" and a third "A-B 2".
    for (int number = 1; preferences.AreaAvoidances().contains(free); ++number) {
        free = wanted + L" " + std::to_wstring(number);
    }
    preferences.AddAreaAvoidance(free, box);
    Broadcast(&ProfileListener_t::ProfileUpdated, id);
    return free;
}

void ProfileManager_t::DeleteAreaAvoidance(int id, const std::wstring& name) {
    Existing(id, L"Removing area avoidance from invalid profile id");
    // The name is cleaned as it was when the area was added, so "A/B 1" finds the area "A-B 1".
    RegistryPreferences(id).DeleteAreaAvoidance(AreaName(name));
    Broadcast(&ProfileListener_t::ProfileUpdated, id);
}

const Areas_t& ProfileManager_t::AreaAvoidancesForProfile(int id) {
    Existing(id, L"Getting area avoidances for profile with invalid registy preferences.");
    return RegistryPreferences(id).AreaAvoidances();
}

std::size_t ProfileManager_t::AreaAvoidancesCount() const {
    std::size_t count = 0;
    // Only preferences that have been made are seen. FixInvalidProfiles() makes those of the
    // profiles loaded at the start, and areas added later go through RegistryPreferences() as
    // well. Those for id 0 count once they were asked for.
    for (const auto& [id, preferences] : mPreferences) {
        count += preferences.AreaAvoidances().size();
    }
    return count;
}

void ProfileManager_t::HideAreaAvoidances(int id) {
    Existing(id, L"Hiding area avoidances for invalid profile id").mShowAreaAvoidances.Set(false);
    Broadcast(&ProfileListener_t::AreaAvoidancesHidden, id);
}

void ProfileManager_t::ShowAreaAvoidances(int id) {
    Existing(id, L"Show area avoidances for invalid profile id.").mShowAreaAvoidances.Set(true);
    Broadcast(&ProfileListener_t::AreaAvoidancesShown, id);
}

void ProfileManager_t::RemoveListener(ProfileListener_t* listener) const {
    base::Assert(listener != nullptr);
    mListeners.Remove(listener);
}

Profile_t& ProfileManager_t::Existing(int id, const std::wstring& reason) {
    const auto profile = mProfiles.find(id);
    if (profile == mProfiles.end()) {
        Refuse(reason);
    }
    // The reference outlives the adding of other profiles, since std::map does not move its
    // elements, but not the removal of this one.
    return profile->second;
}

RegistryRoutePreferences_t& ProfileManager_t::RegistryPreferences(int id) {
    if (const auto made = mPreferences.find(id); made != mPreferences.end()) {
        return made->second;
    }
    const bool isGlobal = id == udb::gcNoProfile;
    const win::RegKey_t key =
        impl::ClaimKey(isGlobal ? win::SettingsKey() : Profile(id).mKey, impl::gcRoutingKey);
    // The activity is handed over only here, when the object is made. Whoever makes a profile must
    // therefore set its activity before its preferences are first asked for, as CreateProfile()
    // does.
    const auto activity = isGlobal ? ProfileVehicleType_t::Unknown : Profile(id).Activity();
    return mPreferences.try_emplace(id, key, activity).first->second;
}

// Makes its key if there is none.
Profile_t& ProfileManager_t::LoadCustomProfile(int id) {
    return mProfiles.try_emplace(id, mDataKey, id).first->second;
}

// False when all are hidden.
bool ProfileManager_t::MakeFirstValidCurrent() {
    const int id = GetFirstValidProfile();
    if (id != cNoValidProfile) {
        CurrentProfile(id);
    }
    return id != cNoValidProfile;
}

// The stored name may be anything, and a profile that was made from another shares its image.
bool ProfileManager_t::MayDeleteImage(const Profile_t& profile) const {
    const std::wstring image = win::NormalizePath(profile.ImageName());
    const bool isOurs = base::file::PathComponents_t(image).directory ==
                        win::NormalizePath(ActivityImagesFilePath());
    // Three things must hold: the image is marked as the user's, it lies directly in the images
    // folder, and no other profile names it. The profile itself is left out of the search, as it
    // would match its own image.
    return profile.HasCustomImage() && isOurs &&
           std::ranges::none_of(mProfiles, [&](const auto& other) {
               return other.first != profile.Id() &&
                      win::NormalizePath(other.second.ImageName()) == image;
           });
}

ProfileManager_t& ProfileManager() {
    // The constructor must not call ProfileManager(), not even through Profile_t::Preferences(),
    // because entering the initialization of a static again is undefined. The object is never
    // destroyed, so references to it hold until the program ends.
    static auto& manager = *new ProfileManager_t;
    return manager;
}

}  // namespace pro
