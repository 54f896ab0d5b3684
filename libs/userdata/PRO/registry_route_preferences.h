/*
 * Declares the route preferences of a profile as an object whose settings are each tied to a
 * registry value. The public constructor picks the defaults for an activity and passes them to the
 * private one, which binds, repairs and loads everything. After that, each getter reads a member
 * and each setter goes through the member's Set, with SetNumber in between for floating-point
 * settings. Avoided areas differ from the rest: they are a varying number of named boxes, kept in
 * a map beside the registry key that holds them.
 */
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "PRO/activity.h"
#include "WIN/registry.h"

namespace pro {

using Areas_t = std::map<std::wstring, geo::Box_t>;  // by name

// The route preferences of one profile, each a setting of its own below the given key. What is
// missing or damaged there is replaced by the activity's default when the object is made.
//
// Getters answer from memory and setters write at once, so two objects on one key don't see each
// other's writes: ask the profile manager for the one that all share. A setter that is given "not a
// number" changes nothing. Height, length and width are metres, both weights kilograms.
class RegistryRoutePreferences_t : public udb::RoutePreferencesIntf_t {
public:
    // Turns the activity into a full set of defaults first, so that the private constructor needs
    // to know nothing about activities.
    RegistryRoutePreferences_t(const win::RegKey_t& key, ProfileVehicleType_t activity)
        : RegistryRoutePreferences_t(key, DefaultRoutePreferences(activity)) {}

    // Getter and setter share a name: without an argument it reads, with one it writes. A new
    // setting needs such a pair, a member below and an entry in the private constructor's list
    // that gives its value name and default.
    bool AvoidTollRoads() const override { return mAvoidTollRoads.Get(); }
    void AvoidTollRoads(bool isOn) override { mAvoidTollRoads.Set(isOn); }
    bool AvoidUnpavedRoads() const override { return mAvoidUnpavedRoads.Get(); }
    void AvoidUnpavedRoads(bool isOn) override { mAvoidUnpavedRoads.Set(isOn); }
    bool AvoidUTurns() const override { return mAvoidUTurns.Get(); }
    void AvoidUTurns(bool isOn) override { mAvoidUTurns.Set(isOn); }
    bool AvoidCarpoolLanes() const override { return mAvoidCarpoolLanes.Get(); }
    void AvoidCarpoolLanes(bool isOn) override { mAvoidCarpoolLanes.Set(isOn); }
    bool AvoidFerries() const override { return mAvoidFerries.Get(); }
    void AvoidFerries(bool isOn) override { mAvoidFerries.Set(isOn); }
    bool AvoidSeasonalClosures() const override { return mAvoidSeasonalClosures.Get(); }
    void AvoidSeasonalClosures(bool isOn) override { mAvoidSeasonalClosures.Set(isOn); }
    bool AvoidInterstates() const override { return mAvoidInterstates.Get(); }
    void AvoidInterstates(bool isOn) override { mAvoidInterstates.Set(isOn); }
    bool AvoidMajorHighways() const override { return mAvoidMajorHighways.Get(); }
    void AvoidMajorHighways(bool isOn) override { mAvoidMajorHighways.Set(isOn); }
    bool AvoidStateHighways() const override { return mAvoidStateHighways.Get(); }
    void AvoidStateHighways(bool isOn) override { mAvoidStateHighways.Set(isOn); }
    bool AvoidResidentialRoads() const override { return mAvoidResidentialRoads.Get(); }
    void AvoidResidentialRoads(bool isOn) override { mAvoidResidentialRoads.Set(isOn); }
    bool AvoidClimbingPaths() const override { return mAvoidClimbingPaths.Get(); }
    void AvoidClimbingPaths(bool isOn) override { mAvoidClimbingPaths.Set(isOn); }
    bool AvoidCableCars() const override { return mAvoidCableCars.Get(); }
    void AvoidCableCars(bool isOn) override { mAvoidCableCars.Set(isOn); }
    bool AvoidRoundabouts() const override { return mAvoidRoundabouts.Get(); }
    void AvoidRoundabouts(bool isOn) override { mAvoidRoundabouts.Set(isOn); }
    bool AvoidNarrowRoads() const override { return mAvoidNarrowRoads.Get(); }
    void AvoidNarrowRoads(bool isOn) override { mAvoidNarrowRoads.Set(isOn); }
    bool UseAutoroute() const override { return mUseAutoroute.Get(); }
    void UseAutoroute(bool isOn) override { mUseAutoroute.Set(isOn); }
    CalcType_t CalcType() const override { return mCalcType.Get(); }
    // The range is checked when the object is made, not here, so callers have to pass a real
    // enumerator.
    void CalcType(CalcType_t type) override { mCalcType.Set(type); }
    // RepairValues has replaced a stored number above OffRoad by the time anyone can call this.
    VehicleType_t VehicleType() const override { return VehicleType_t{mVehicleType.Get()}; }
    void VehicleType(VehicleType_t type) override {
        // Just one byte is kept, so enumerators must stay within 0 to 255. One with the value 256
        // would be stored as 0.
        mVehicleType.Set(static_cast<std::uint8_t>(type));
    }
    double CustomSpeed(CustomSpeedCat_t category) const override;
    // The category must lie between First and Last, as IndexOf asserts. The speed then goes
    // through SetNumber like the measures below.
    void CustomSpeed(CustomSpeedCat_t category, const double& speed) override;
    ElevationType_t ElevationType() const override { return mElevationType.Get(); }
    void ElevationType(ElevationType_t type) override { mElevationType.Set(type); }
    double Height() const override { return mHeight.Get(); }
    // This and the other setters for measures go through SetNumber, which is where "not a number"
    // is held back. There is no check for negative or very large values.
    void Height(const double& value) override { SetNumber(mHeight, value); }
    double Length() const override { return mLength.Get(); }
    void Length(const double& value) override { SetNumber(mLength, value); }
    double Width() const override { return mWidth.Get(); }
    void Width(const double& value) override { SetNumber(mWidth, value); }
    double Weight() const override { return mWeight.Get(); }
    void Weight(const double& value) override { SetNumber(mWeight, value); }
    double WeightPerAxle() const override { return mWeightPerAxle.Get(); }
    void WeightPerAxle(const double& value) override { SetNumber(mWeightPerAxle, value); }
    unsigned char NumberOfTrailers() const override { return mNumberOfTrailers.Get(); }
    // An integer can't be "not a number", so this one does without SetNumber.
    void NumberOfTrailers(const unsigned char& count) override { mNumberOfTrailers.Set(count); }
    HazmatType_t HazmatType() const override { return mHazmatType.Get(); }
    void HazmatType(const HazmatType_t& type) override { mHazmatType.Set(type); }
    TruckType_t TruckType() const override { return mTruckType.Get(); }
    void TruckType(const TruckType_t& type) override { mTruckType.Set(type); }

    std::vector<geo::Box_t> AvoidAreaBoundingBoxes() const override;  // in the order of their names
    // Refers to the live map, not to a copy. Adding and deleting areas shows through it, and
    // deleting one invalidates iterators and references to that entry.
    const Areas_t& AreaAvoidances() const { return mAreas; }
    // The name is that of a key: not empty, without "/" and "\". One that is taken keeps its box.
    void AddAreaAvoidance(const std::wstring& name, const geo::Box_t& box);
    // The name follows the same rule as for adding. The subkey is deleted from the registry before
    // the map entry goes.
    bool DeleteAreaAvoidance(const std::wstring& name);  // false when there was none

private:
    // The defaults have to be complete, since each of them may be needed for a value that the key
    // lacks.
    RegistryRoutePreferences_t(const win::RegKey_t& key, const Preferences_t& defaults);
    // Called by the constructor once the values are bound, because it reads and writes through the
    // getters and setters above.
    void RepairValues();
    // Does its work once per key, as it deletes the old value at the end. Later objects on the
    // same key return at once.
    void ConvertOldRoadPreference(win::RegKey_t key);
    // Fills mAreas from the subkeys of mAreasKey, which the constructor has to claim beforehand.
    void LoadAreas();
    static void SetNumber(win::RegValue_t<double>& setting, double value);

    // Members are initialized in the order of these declarations, whatever the order of the
    // constructor's list, so keep the two alike.
    win::RegValue_t<bool> mAvoidTollRoads;
    win::RegValue_t<bool> mAvoidUnpavedRoads;
    win::RegValue_t<bool> mAvoidUTurns;
    win::RegValue_t<bool> mAvoidCarpoolLanes;
    win::RegValue_t<bool> mAvoidFerries;
    win::RegValue_t<bool> mAvoidSeasonalClosures;
    win::RegValue_t<bool> mAvoidInterstates;
    win::RegValue_t<bool> mAvoidMajorHighways;
    win::RegValue_t<bool> mAvoidStateHighways;
    win::RegValue_t<bool> mAvoidResidentialRoads;
    win::RegValue_t<bool> mAvoidClimbingPaths;
    win::RegValue_t<bool> mAvoidCableCars;
    win::RegValue_t<bool> mAvoidRoundabouts;
    win::RegValue_t<bool> mAvoidNarrowRoads;
    win::RegValue_t<bool> mUseAutoroute;
    win::RegValue_t<CalcType_t> mCalcType;
    win::RegValue_t<std::uint8_t> mVehicleType;  // one byte, unlike other enumerations
    // One for each speed category, at the index that equals the category's number. The size is
    // fixed by the constructor.
    std::vector<win::RegValue_t<double>> mCustomSpeeds;
    win::RegValue_t<ElevationType_t> mElevationType;
    win::RegValue_t<double> mHeight;
    win::RegValue_t<double> mLength;
    win::RegValue_t<double> mWidth;
    win::RegValue_t<double> mWeight;
    win::RegValue_t<double> mWeightPerAxle;
    win::RegValue_t<std::uint8_t> mNumberOfTrailers;
    win::RegValue_t<HazmatType_t> mHazmatType;
    win::RegValue_t<TruckType_t> mTruckType;
    // Parent of one subkey for each area, which bears the area's name and holds its four edges.
    win::RegKey_t mAreasKey;
    // The same areas in memory. Whatever changes one of the two has to change the other, since
    // getters don't go back to the registry.
    Areas_t mAreas;
};

}  // namespace pro
