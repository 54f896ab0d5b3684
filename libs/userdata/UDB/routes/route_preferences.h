/*
 * Keeps the preferences of a route calculation in plain members behind the common preferences
 * interface. Getter and setter of a preference share one name and differ by their arguments; the
 * setters store what they get, and only the speed accessors check their category. An object is
 * filled from defaults, from a full list of values, from another implementation of the interface
 * or from a document. It can be copied freely, because it refers to nothing outside itself.
 */
#pragma once

#include <array>
#include <vector>

#include "DOC/fwd.h"
#include "UDB/routes/route_preferences_intf.h"

namespace udb {

// Preferences as a plain value, which a route without a profile keeps for itself. It has no areas
// to avoid.
class RoutePreferences_t : public RoutePreferencesIntf_t {
public:
    // Relies on the initialisers of the members: flags off, numbers zero, enumerations at their
    // zero value.
    RoutePreferences_t() = default;
    RoutePreferences_t(bool avoidTollRoads, bool avoidUnpavedRoads, bool avoidUTurns,
                       bool avoidCarpoolLanes, bool avoidFerries, bool avoidSeasonalClosures,
                       bool avoidInterstates, bool avoidMajorHighways, bool avoidStateHighways,
                       bool avoidResidentialRoads, bool avoidClimbingPaths, bool avoidCableCars,
                       bool avoidRoundabouts, bool avoidNarrowRoads, bool useAutoroute,
                       CalcType_t calcType, VehicleType_t vehicleType, double speed0, double speed1,
                       double speed2, double speed3, double speed4, ElevationType_t elevationType,
                       double height, double length, double width, double weight,
                       double weightPerAxle, unsigned char numberOfTrailers,
                       HazmatType_t hazmatType, TruckType_t truckType);
    // Takes a snapshot through the getters, so later changes to the other object do not show here.
    // Explicit, so that passing some other implementation does not silently make a copy.
    explicit RoutePreferences_t(const RoutePreferencesIntf_t& other);

    bool AvoidTollRoads() const override { return mAvoidTollRoads; }
    void AvoidTollRoads(bool isOn) override { mAvoidTollRoads = isOn; }
    bool AvoidUnpavedRoads() const override { return mAvoidUnpavedRoads; }
    void AvoidUnpavedRoads(bool isOn) override { mAvoidUnpavedRoads = isOn; }
    bool AvoidUTurns() const override { return mAvoidUTurns; }
    void AvoidUTurns(bool isOn) override { mAvoidUTurns = isOn; }
    bool AvoidCarpoolLanes() const override { return mAvoidCarpoolLanes; }
    void AvoidCarpoolLanes(bool isOn) override { mAvoidCarpoolLanes = isOn; }
    bool AvoidFerries() const override { return mAvoidFerries; }
    void AvoidFerries(bool isOn) override { mAvoidFerries = isOn; }
    bool AvoidSeasonalClosures() const override { return mAvoidSeasonalClosures; }
    void AvoidSeasonalClosures(bool isOn) override { mAvoidSeasonalClosures = isOn; }
    bool AvoidInterstates() const override { return mAvoidInterstates; }
    void AvoidInterstates(bool isOn) override { mAvoidInterstates = isOn; }
    bool AvoidMajorHighways() const override { return mAvoidMajorHighways; }
    void AvoidMajorHighways(bool isOn) override { mAvoidMajorHighways = isOn; }
    bool AvoidStateHighways() const override { return mAvoidStateHighways; }
    void AvoidStateHighways(bool isOn) override { mAvoidStateHighways = isOn; }
    bool AvoidResidentialRoads() const override { return mAvoidResidentialRoads; }
    void AvoidResidentialRoads(bool isOn) override { mAvoidResidentialRoads = isOn; }
    bool AvoidClimbingPaths() const override { return mAvoidClimbingPaths; }
    void AvoidClimbingPaths(bool isOn) override { mAvoidClimbingPaths = isOn; }
    bool AvoidCableCars() const override { return mAvoidCableCars; }
    void AvoidCableCars(bool isOn) override { mAvoidCableCars = isOn; }
    bool AvoidRoundabouts() const override { return mAvoidRoundabouts; }
    void AvoidRoundabouts(bool isOn) override { mAvoidRoundabouts = isOn; }
    bool AvoidNarrowRoads() const override { return mAvoidNarrowRoads; }
    void AvoidNarrowRoads(bool isOn) override { mAvoidNarrowRoads = isOn; }
    bool UseAutoroute() const override { return mUseAutoroute; }
    void UseAutoroute(bool isOn) override { mUseAutoroute = isOn; }
    CalcType_t CalcType() const override { return mCalcType; }
    void CalcType(CalcType_t type) override { mCalcType = type; }
    VehicleType_t VehicleType() const override { return mVehicleType; }
    void VehicleType(VehicleType_t type) override { mVehicleType = type; }
    // The category has to lie between First and Last; both overloads assert it.
    double CustomSpeed(CustomSpeedCat_t category) const override;
    void CustomSpeed(CustomSpeedCat_t category, const double& speed) override;
    ElevationType_t ElevationType() const override { return mElevationType; }
    void ElevationType(ElevationType_t type) override { mElevationType = type; }
    double Height() const override { return mHeight; }
    void Height(const double& value) override { mHeight = value; }
    double Length() const override { return mLength; }
    void Length(const double& value) override { mLength = value; }
    double Width() const override { return mWidth; }
    void Width(const double& value) override { mWidth = value; }
    double Weight() const override { return mWeight; }
    void Weight(const double& value) override { mWeight = value; }
    double WeightPerAxle() const override { return mWeightPerAxle; }
    void WeightPerAxle(const double& value) override { mWeightPerAxle = value; }
    unsigned char NumberOfTrailers() const override { return mNumberOfTrailers; }
    void NumberOfTrailers(const unsigned char& count) override { mNumberOfTrailers = count; }
    HazmatType_t HazmatType() const override { return mHazmatType; }
    void HazmatType(const HazmatType_t& type) override { mHazmatType = type; }
    TruckType_t TruckType() const override { return mTruckType; }
    void TruckType(const TruckType_t& type) override { mTruckType = type; }

    // Answers the interface with an empty list, so a caller that asks here gets no areas, even if
    // the preferences were copied from an object that has some.
    std::vector<geo::Box_t> AvoidAreaBoundingBoxes() const override { return {}; }

    // For documents from data version 109 on.
    void Read(doc::Input_t& in);
    // Writes in the form of the output's version; what that version lacks is left out or, for the
    // separate road flags before version 150, folded into one road preference.
    void Write(doc::Output_t& out) const;

private:
    // Called by Read() on its temporary once the old lists are passed; the input has to stand
    // exactly there.
    void ReadLaterFields(doc::Input_t& in);
    void WriteLaterFields(doc::Output_t& out) const;

    bool mAvoidTollRoads = false;
    bool mAvoidUnpavedRoads = false;
    bool mAvoidUTurns = false;
    bool mAvoidCarpoolLanes = false;
    bool mAvoidFerries = false;
    bool mAvoidSeasonalClosures = false;
    // The eight flags from here to mAvoidNarrowRoads are stored one by one from version 150 on.
    bool mAvoidInterstates = false;
    bool mAvoidMajorHighways = false;
    bool mAvoidStateHighways = false;
    bool mAvoidResidentialRoads = false;
    bool mAvoidClimbingPaths = false;
    bool mAvoidCableCars = false;
    bool mAvoidRoundabouts = false;
    bool mAvoidNarrowRoads = false;
    // Stored right after the first six flags, ahead of the eight that came with version 150.
    bool mUseAutoroute = false;
    // Stored as an int, while the other enumerations take one byte.
    CalcType_t mCalcType{};
    VehicleType_t mVehicleType{};
    // Indexed by the category's value, so it has to have more elements than the value of Last.
    std::array<double, gcSpeedCategories> mCustomSpeeds{};
    // Stored with the flags of version 150, not with the truck fields below.
    ElevationType_t mElevationType{};
    // From here on the fields exist in documents from version 177 on; after reading an older one
    // they are zero.
    double mHeight = 0;
    double mLength = 0;
    double mWidth = 0;
    double mWeight = 0;
    double mWeightPerAxle = 0;
    unsigned char mNumberOfTrailers = 0;
    HazmatType_t mHazmatType{};
    TruckType_t mTruckType{};
};

}  // namespace udb
