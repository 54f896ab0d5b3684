// The profile manager as the libraries below see it.
#include "PRO/profile_manager.h"
#include "UDB/routes/profiles.h"

namespace pro {

namespace {

// Holds no state of its own: each call asks ProfileManager() again, so the answers follow what the
// manager has at that moment.
class ManagedProfiles_t : public udb::ProfilesIntf_t {
public:
    bool ProfileExists(int id) const override { return ProfileManager().ProfileExists(id); }
    int CurrentProfileId() const override { return ProfileManager().CurrentProfile(); }
    void CurrentProfileId(int id) override { ProfileManager().CurrentProfile(id); }

    udb::RoutePreferences_t Preferences(int id) const override {
        return udb::RoutePreferences_t(ProfileManager().Preferences(id));
    }

    std::wstring ProfileName(int id) const override { return ProfileManager().Profile(id).Name(); }

    // Takes the first match in the order of Profiles(), which may be the given profile itself. An
    // empty result means that a variant may be created but there is none yet.
    std::optional<int> FindVariant(int id, CalcType_t type) const override {
        ProfileManager_t& manager = ProfileManager();
        const ProfileVehicleType_t activity = manager.Profile(id).Activity();
        for (const auto& [otherId, other] : manager.Profiles()) {
            if (other.Activity() == activity && other.Preferences().CalcType() == type) {
                return otherId;
            }
        }
        // Who has no choice would lose a new variant's at the next start.
        const bool hasChoice = CanChangeRoutePreferenceProperty(
            manager.Preferences(id), udb::RoutePreferences_t::Property_t::CalcType);
        // Without a choice the id itself comes back, though its calculation type is not the one
        // asked for.
        return hasChoice ? std::nullopt : std::optional(id);
    }

    // Image and activity come from the model. Its preferences are not copied: just the calculation
    // type is set here.
    int CreateVariant(int id, CalcType_t type, const std::wstring& name) override {
        ProfileManager_t& manager = ProfileManager();
        const Profile_t& model = manager.Profile(id);
        const int newId = manager.CreateProfile(name, model.ImageName(), model.Activity());
        manager.Preferences(newId).CalcType(type);
        return newId;
    }
};

}  // namespace

void UseManagerForRoutes() {
    // Never deleted, so the pointer handed over stays valid until the process ends, even while
    // other statics are destroyed.
    static auto& profiles = *new ManagedProfiles_t;
    udb::UseProfiles(&profiles);
}

}  // namespace pro
