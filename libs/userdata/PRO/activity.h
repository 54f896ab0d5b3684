#pragma once

#include <string>

#include "UDB/routes/route_preferences.h"

// The ways of travelling, and what is fixed about each.
namespace pro {

using Preferences_t = udb::RoutePreferencesIntf_t;

// An activity. Its number is also the id of its built-in profile.
enum class ProfileVehicleType_t : int {
    Unknown = 0,
    Automotive = 1,
    Motorcycling = 2,
    Walking = 3,
    Bicycling = 4,
    Trucking = 5,
    Direct = 6,  // straight lines, not along roads
    Hiking = 7,
    Mountaineering = 8,
    TourCycling = 9,
    MountainBiking = 10,
    Atv = 11,
    DirtBiking = 12,
    Rv = 13,
    OffRoad = 14,
    Last = OffRoad
};

constexpr int BuiltInProfileId(ProfileVehicleType_t activity) {
    return static_cast<int>(activity);
}
constexpr bool IsActivity(ProfileVehicleType_t value) {
    return value >= ProfileVehicleType_t::Unknown && value <= ProfileVehicleType_t::Last;
}

// The activity's name in the user's language. A value that is no activity ends the process.
const std::wstring& ActivityName(ProfileVehicleType_t activity);
// The activity's name in English. A value that is no activity ends the process.
const std::wstring& NeutralActivityName(ProfileVehicleType_t activity);

// The preferences that an activity begins with. Unknown, and a value that is no activity, have
// those of Automotive.
const Preferences_t& DefaultRoutePreferences(ProfileVehicleType_t activity);
double DefaultProfileSpeed(Preferences_t::CustomSpeedCat_t category);  // tenths of a metre a second

// The defaults of an activity as a value that may be changed.
template <ProfileVehicleType_t activity>
class DefaultsOf_t : public udb::RoutePreferences_t {
public:
    DefaultsOf_t() : RoutePreferences_t(DefaultRoutePreferences(activity)) {}
};

using AutomotiveRoutePreferences_t = DefaultsOf_t<ProfileVehicleType_t::Automotive>;
using MotorcycleRoutePreferences_t = DefaultsOf_t<ProfileVehicleType_t::Motorcycling>;
using PedestrianRoutePreferences_t = DefaultsOf_t<ProfileVehicleType_t::Walking>;
using BicycleRoutePreferences_t = DefaultsOf_t<ProfileVehicleType_t::Bicycling>;
using TruckingRoutePreferences_t = DefaultsOf_t<ProfileVehicleType_t::Trucking>;
using DirectRoutePreferences_t = DefaultsOf_t<ProfileVehicleType_t::Direct>;
using HikingRoutePreferences_t = DefaultsOf_t<ProfileVehicleType_t::Hiking>;
using MountaineeringRoutePreferences_t = DefaultsOf_t<ProfileVehicleType_t::Mountaineering>;
using TourBicycleRoutePreferences_t = DefaultsOf_t<ProfileVehicleType_t::TourCycling>;
using MountainBikeRoutePreferences_t = DefaultsOf_t<ProfileVehicleType_t::MountainBiking>;
using AtvRoutePreferences_t = DefaultsOf_t<ProfileVehicleType_t::Atv>;
using DirtBikeRoutePreferences_t = DefaultsOf_t<ProfileVehicleType_t::DirtBiking>;
using RVRoutePreferences_t = DefaultsOf_t<ProfileVehicleType_t::Rv>;
using OffRoadRoutePreferences_t = DefaultsOf_t<ProfileVehicleType_t::OffRoad>;

// The activity that a vehicle belongs to. For a number that is no vehicle the activity stays as it
// is, and the id becomes 0.
void GetProfileVehicleType(const Preferences_t::VehicleType_t& vehicle,
                           ProfileVehicleType_t& activity);
void GetProfileIdFromVehicleType(const Preferences_t::VehicleType_t& vehicle, int& id);
// Whether the vehicle has no activity of its own, and counts as Automotive.
bool IsFurtherAutomobile(Preferences_t::VehicleType_t vehicle);

// The map engine's codes for the activity's own vehicle.
void GetMdbVehicleType(ProfileVehicleType_t activity, unsigned char& vehicleClass,
                       unsigned char& subType);

// Whether the user may set this one of the preferences, given their vehicle. Nothing may be set
// while they don't follow roads.
bool CanChangeRoutePreferenceProperty(const Preferences_t& preferences,
                                      const Preferences_t::Property_t& property);

inline constexpr wchar_t gcActivityImagesFolder[] = L"ActivityImages";
// The folder of the activities' images, in the workspace of the first call. Ends in "/", and need
// not exist.
const std::wstring& ActivityImagesFilePath();

}  // namespace pro
