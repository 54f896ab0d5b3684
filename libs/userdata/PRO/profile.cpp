/*
 * Reads a profile from the key that is named by its id, and leaves its route preferences to the
 * manager.
 */
#include "PRO/profile.h"

#include "PRO/impl/keys.h"
#include "PRO/profile_manager.h"

namespace pro {

// mKey is declared before the values because they are built on it.
Profile_t::Profile_t(const win::RegKey_t& parent, int id)
    : mKey(impl::ClaimKey(parent, std::to_wstring(id))),
      mId(id),
      mIsHidden(mKey, L"IsHidden", false),
      mIsCustom(mKey, L"IsCustom", false),
      mShowAreaAvoidances(mKey, L"ShowAreaAvoidances", false),
      mImageName(mKey, L"ImageName", std::wstring()),
      mName(mKey, L"ProfileName", std::wstring()),
      mActivity(mKey, L"TransportationMethod", ProfileVehicleType_t::Unknown) {
    // A number that names no activity becomes Unknown, which LoadBuiltInProfiles() takes as the
    // sign to set it anew.
    if (!IsActivity(Activity())) {
        mActivity.SetToDefault();
    }
}

const Preferences_t& Profile_t::Preferences() const {
    return ProfileManager().Preferences(mId);
}

Preferences_t& Profile_t::Preferences() {
    return ProfileManager().Preferences(mId);
}

win::RegKey_t Profile_t::SubKey(const std::wstring& name) const {
    return impl::ClaimKey(mKey, name);
}

}  // namespace pro
