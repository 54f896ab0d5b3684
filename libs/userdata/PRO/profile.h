#pragma once

#include <string>

#include "PRO/activity.h"
#include "WIN/registry.h"

namespace pro {

// The ids 1 to 14 are those of the built-in profiles.
inline constexpr int gcFirstOldCustomId = 16;  // older versions counted from here
inline constexpr int gcFirstCustomId = 1000;

// A named way of travelling, as it lies in the settings: a key that is named by its id. Profiles
// are made and changed by the profile manager. A copy keeps the values that it was made with.
class Profile_t {
public:
    // What is missing or damaged below the key is replaced by its default.
    Profile_t(const win::RegKey_t& parent, int id);

    int Id() const { return mId; }
    const std::wstring& Name() const { return mName.Get(); }
    ProfileVehicleType_t Activity() const { return mActivity.Get(); }
    bool IsHidden() const { return mIsHidden.Get(); }
    bool ShowsAreaAvoidances() const { return mShowAreaAvoidances.Get(); }

    // An activity's neutral name, or the path of the user's own image.
    const std::wstring& ImageName() const { return mImageName.Get(); }
    bool HasCustomImage() const { return mIsCustom.Get(); }

    // The manager's one object for this id.
    const Preferences_t& Preferences() const;
    Preferences_t& Preferences();

    // Where other libraries keep their settings for this profile.
    win::RegKey_t SubKey(const std::wstring& name) const;
    void DeleteSubKey(const std::wstring& name) { mKey.DeleteSubKey(name); }

private:
    friend class ProfileManager_t;

    win::RegKey_t mKey;
    int mId;
    win::RegValue_t<bool> mIsHidden;
    win::RegValue_t<bool> mIsCustom;
    win::RegValue_t<bool> mShowAreaAvoidances;
    win::RegValue_t<std::wstring> mImageName;
    win::RegValue_t<std::wstring> mName;
    win::RegValue_t<ProfileVehicleType_t> mActivity;
};

}  // namespace pro
