/*
 * Binds one profile's route preferences to registry values and puts right what was read before
 * anyone can use the object. The constructor first binds each value to its name and default, then
 * repairs numbers outside their enumerations, converts the old road preference and loads the
 * avoided areas. Areas are held twice, as subkeys of "AreaAvoidances" and in the map mAreas.
 * Adding and deleting change both, while the getters look at the map alone.
 */
#include "PRO/registry_route_preferences.h"

#include <algorithm>
#include <cmath>

#include "PRO/impl/keys.h"
#include "base/except.h"

namespace pro {

namespace {

constexpr wchar_t cOldRoadPreference[] = L"RoadsPref";

// The value names count from 1 and the categories from 0, so category 0 is stored as
// "CustomSpeed1". The result is in category order, which lets IndexOf serve as the index into it.
std::vector<win::RegValue_t<double>> BindSpeeds(const win::RegKey_t& key,
                                                const Preferences_t& defaults) {
    std::vector<win::RegValue_t<double>> speeds;
    for (int number = 0; number < Preferences_t::gcSpeedCategories; ++number) {
        speeds.emplace_back(key, L"CustomSpeed" + std::to_wstring(number + 1),
                            defaults.CustomSpeed(Preferences_t::CustomSpeedCat_t{number}));
    }
    return speeds;
}

std::size_t IndexOf(Preferences_t::CustomSpeedCat_t category) {
    using Category_t = Preferences_t::CustomSpeedCat_t;
    // The vector's operator[] checks nothing, so the range has to be checked here.
    base::Assert(category >= Category_t::First && category <= Category_t::Last);
    return static_cast<std::size_t>(category);
}

geo::Position_t BindCorner(const win::RegKey_t& area, const wchar_t* latitudeName,
                           const wchar_t* longitudeName, const geo::Position_t& otherwise) {
    win::RegValue_t<int> latitude(area, latitudeName, otherwise.Lat());
    const win::RegValue_t<int> longitude(area, longitudeName, otherwise.Lon());
    // An int can hold more than the range of latitudes, so a damaged number may lie beyond a pole.
    // It gives way to the latitude of `otherwise`.
    if (latitude.Get() < geo::gcMinLat || latitude.Get() > geo::gcMaxLat) {
        latitude.SetToDefault();
    }
    return {latitude.Get(), longitude.Get()};
}

// Edges that the key lacks are written with those of `otherwise`.
geo::Box_t BindArea(const win::RegKey_t& area, const geo::Box_t& otherwise) {
    // The box takes its north-east corner first and its south-west corner second.
    return {BindCorner(area, L"North", L"East", otherwise.NE()),
            BindCorner(area, L"South", L"West", otherwise.SW())};
}

}  // namespace

RegistryRoutePreferences_t::RegistryRoutePreferences_t(const win::RegKey_t& key,
                                                       const Preferences_t& defaults)
    : mAvoidTollRoads(key, L"AvoidTollRoads", defaults.AvoidTollRoads()),
      mAvoidUnpavedRoads(key, L"AvoidUnpavedRoads", defaults.AvoidUnpavedRoads()),
      mAvoidUTurns(key, L"AvoidUTurns", defaults.AvoidUTurns()),
      mAvoidCarpoolLanes(key, L"AvoidCarpoolLanes", defaults.AvoidCarpoolLanes()),
      mAvoidFerries(key, L"AvoidFerries", defaults.AvoidFerries()),
      mAvoidSeasonalClosures(key, L"AvoidSeasonalClosures", defaults.AvoidSeasonalClosures()),
      mAvoidInterstates(key, L"AvoidInterstates", defaults.AvoidInterstates()),
      mAvoidMajorHighways(key, L"AvoidMajorHighways", defaults.AvoidMajorHighways()),
      mAvoidStateHighways(key, L"AvoidStateHighways", defaults.AvoidStateHighways()),
      mAvoidResidentialRoads(key, L"AvoidResidentialRoads", defaults.AvoidResidentialRoads()),
      mAvoidClimbingPaths(key, L"AvoidClimbingPaths", defaults.AvoidClimbingPaths()),
      mAvoidCableCars(key, L"AvoidCableCars", defaults.AvoidCableCars()),
      mAvoidRoundabouts(key, L"AvoidRoundabouts", defaults.AvoidRoundabouts()),
      mAvoidNarrowRoads(key, L"AvoidNarrowRoads", defaults.AvoidNarrowRoads()),
      mUseAutoroute(key, L"UseAutoroute", defaults.UseAutoroute()),
      mCalcType(key, L"CalcType", defaults.CalcType()),
      mVehicleType(key, L"VehicleType", static_cast<std::uint8_t>(defaults.VehicleType())),
      mCustomSpeeds(BindSpeeds(key, defaults)),
      mElevationType(key, L"ElevationType", defaults.ElevationType()),
      mHeight(key, L"Height", defaults.Height()),
      mLength(key, L"Length", defaults.Length()),
      mWidth(key, L"Width", defaults.Width()),
      mWeight(key, L"WeightTons", defaults.Weight()),
      mWeightPerAxle(key, L"WeightPerAxle", defaults.WeightPerAxle()),
      mNumberOfTrailers(key, L"NumberOfTrailers", defaults.NumberOfTrailers()),
      mHazmatType(key, L"HazardType", defaults.HazmatType()),
      mTruckType(key, L"TruckType", defaults.TruckType()),
      mAreasKey(impl::ClaimKey(key, L"AreaAvoidances")) {
    // These steps use the object's own getters and setters, so they have to wait until all values
    // are bound.
    RepairValues();
    ConvertOldRoadPreference(key);
    LoadAreas();
}

double RegistryRoutePreferences_t::CustomSpeed(CustomSpeedCat_t category) const {
    return mCustomSpeeds[IndexOf(category)].Get();
}

void RegistryRoutePreferences_t::CustomSpeed(CustomSpeedCat_t category, const double& speed) {
    SetNumber(mCustomSpeeds[IndexOf(category)], speed);
}

std::vector<geo::Box_t> RegistryRoutePreferences_t::AvoidAreaBoundingBoxes() const {
    std::vector<geo::Box_t> boxes;
    for (const auto& [name, box] : mAreas) {
        boxes.push_back(box);
    }
    return boxes;
}

void RegistryRoutePreferences_t::AddAreaAvoidance(const std::wstring& name, const geo::Box_t& box) {
    base::Assert(impl::IsKeyName(name));
    // `box` fills in just the edges that the key lacks, and emplace leaves an entry that exists. A
    // name in use therefore keeps its old box in both places; to change a box, delete the area
    // first.
    BindArea(impl::ClaimKey(mAreasKey, name), box);
    mAreas.emplace(name, box);
}

bool RegistryRoutePreferences_t::DeleteAreaAvoidance(const std::wstring& name) {
    // A backslash separates keys in the registry, so a name with one would lead to a key further
    // down.
    base::Assert(impl::IsKeyName(name));
    mAreasKey.DeleteSubKey(name);
    // The answer comes from the map, whether or not the registry had such a subkey.
    return mAreas.erase(name) > 0;
}

// A flag that is neither 0 nor 1 was unreadable, and has its default already.
void RegistryRoutePreferences_t::RepairValues() {
    // Any number may be stored, also one that is no enumerator. Together with the type, the
    // autoroute setting is turned off, whatever its default.
    if (CalcType() < CalcType_t::FasterTime || CalcType() > CalcType_t::CurvyRoads) {
        mCalcType.SetToDefault();
        UseAutoroute(false);
    }
    // Needs no lower bound, as the number comes from an unsigned byte.
    if (VehicleType() > VehicleType_t::OffRoad) {
        mVehicleType.SetToDefault();
    }
    // A number beyond either end becomes the nearest enumerator: one above MinimizeAscent turns
    // into MinimizeAscent. std::clamp returns a reference to one of its temporary arguments, so
    // the result has to be copied, not bound to a reference.
    const ElevationType_t elevation =
        std::clamp(ElevationType(), ElevationType_t::Standard, ElevationType_t::MinimizeAscent);
    if (elevation != ElevationType()) {
        ElevationType(elevation);
    }
}

void RegistryRoutePreferences_t::ConvertOldRoadPreference(win::RegKey_t key) {
    if (!key.ValueExists(cOldRoadPreference)) {
        return;
    }
    const win::ConstRegValue_t<RoadPref_t> preference(key, cOldRoadPreference);
    // A value that exists but can't be read as RoadPref_t changes no setting and is deleted all
    // the same.
    if (preference.HasValue()) {
        MigrateAvoidsFromRoadPrefs(preference.Get());
    }
    // Once the value is gone, the conversion doesn't run again and can't overwrite what the user
    // has chosen since. It goes last, so that it is still there for the next attempt if the
    // migration throws.
    key.Delete(cOldRoadPreference);
}

void RegistryRoutePreferences_t::LoadAreas() {
    const geo::Box_t zeros(geo::Position_t{}, geo::Position_t{});
    for (const std::wstring& name : impl::SubKeyNames(mAreasKey)) {
        // Edges that are missing come from `zeros`: a key with just "North" and "East" gets its
        // south-west corner from there.
        mAreas.emplace(name, BindArea({mAreasKey, name}, zeros));
    }
}

void RegistryRoutePreferences_t::SetNumber(win::RegValue_t<double>& setting, double value) {
    // Infinite values pass this test and are stored; just "not a number" is dropped.
    if (!std::isnan(value)) {
        setting.Set(value);
    }
}

}  // namespace pro
