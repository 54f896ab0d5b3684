#pragma once

#include <vector>

#include "GEO/box.h"

namespace udb {

// What the calculation of a route is told: what to avoid, what to aim at, and who travels.
class RoutePreferencesIntf_t {
public:
    enum class CalcType_t : int { FasterTime = 0, ShorterDistance = 1, CurvyRoads = 2 };
    enum class ElevationType_t : int { Standard = 0, MinimizeAscent = 1 };
    enum class HazmatType_t : int { None = 0, Last = 9 };
    enum class TruckType_t : int { Default = 0 };
    enum class CustomSpeedCat_t : int { First = 0, Last = 4 };  // any other ends the process
    static constexpr int gcSpeedCategories = 5;

    // The numbers between are further kinds of automobiles.
    enum class VehicleType_t : int {
        Automobile = 0,
        Pedestrian = 4,
        Bicycle = 5,
        Truck = 6,
        Motorcycle = 10,
        Hiking = 11,
        Mountaineering = 12,
        TourBicycle = 13,
        MountainBike = 14,
        Atv = 15,
        DirtBike = 16,
        Rv = 17,
        OffRoad = 18
    };

    // What older documents and settings hold in the place of five of the flags.
    enum class RoadPref_t : int {
        MinorRoadsOnly = -2,
        PreferMinorRoads = -1,
        Neutral = 0,
        PreferMajorRoads = 1,
        MajorRoadsOnly = 2
    };

    // Names one of the preferences. All that can be avoided is listed in avoidances.h.
    enum class Property_t : int {
        AvoidTollRoads = 0,
        AvoidUnpavedRoads = 1,
        AvoidUTurns = 2,
        AvoidCarpoolLanes = 3,
        AvoidFerries = 4,
        AvoidSeasonalClosures = 5,
        AvoidInterstates = 6,
        AvoidMajorHighways = 7,
        AvoidStateHighways = 8,
        AvoidResidentialRoads = 9,
        AvoidClimbingPaths = 10,
        AvoidCableCars = 11,
        AvoidRoundabouts = 12,
        AvoidNarrowRoads = 13,
        CalcType = 14,
        CustomSpeeds = 15,
        VehicleType = 16,
        ElevationType = 17,
        Other = 26
    };

    virtual ~RoutePreferencesIntf_t() = default;

    virtual bool AvoidTollRoads() const = 0;
    virtual void AvoidTollRoads(bool isOn) = 0;
    virtual bool AvoidUnpavedRoads() const = 0;
    virtual void AvoidUnpavedRoads(bool isOn) = 0;
    virtual bool AvoidUTurns() const = 0;
    virtual void AvoidUTurns(bool isOn) = 0;
    virtual bool AvoidCarpoolLanes() const = 0;
    virtual void AvoidCarpoolLanes(bool isOn) = 0;
    virtual bool AvoidFerries() const = 0;
    virtual void AvoidFerries(bool isOn) = 0;
    virtual bool AvoidSeasonalClosures() const = 0;
    virtual void AvoidSeasonalClosures(bool isOn) = 0;
    virtual bool AvoidInterstates() const = 0;
    virtual void AvoidInterstates(bool isOn) = 0;
    virtual bool AvoidMajorHighways() const = 0;
    virtual void AvoidMajorHighways(bool isOn) = 0;
    virtual bool AvoidStateHighways() const = 0;
    virtual void AvoidStateHighways(bool isOn) = 0;
    virtual bool AvoidResidentialRoads() const = 0;
    virtual void AvoidResidentialRoads(bool isOn) = 0;
    virtual bool AvoidClimbingPaths() const = 0;
    virtual void AvoidClimbingPaths(bool isOn) = 0;
    virtual bool AvoidCableCars() const = 0;
    virtual void AvoidCableCars(bool isOn) = 0;
    virtual bool AvoidRoundabouts() const = 0;
    virtual void AvoidRoundabouts(bool isOn) = 0;
    virtual bool AvoidNarrowRoads() const = 0;
    virtual void AvoidNarrowRoads(bool isOn) = 0;
    virtual bool UseAutoroute() const = 0;
    virtual void UseAutoroute(bool isOn) = 0;
    virtual CalcType_t CalcType() const = 0;
    virtual void CalcType(CalcType_t type) = 0;
    virtual VehicleType_t VehicleType() const = 0;
    virtual void VehicleType(VehicleType_t type) = 0;
    virtual double CustomSpeed(CustomSpeedCat_t category) const = 0;  // tenths of a metre a second
    virtual void CustomSpeed(CustomSpeedCat_t category, const double& speed) = 0;
    virtual ElevationType_t ElevationType() const = 0;
    virtual void ElevationType(ElevationType_t type) = 0;
    virtual double Height() const = 0;
    virtual void Height(const double& value) = 0;
    virtual double Length() const = 0;
    virtual void Length(const double& value) = 0;
    virtual double Width() const = 0;
    virtual void Width(const double& value) = 0;
    virtual double Weight() const = 0;
    virtual void Weight(const double& value) = 0;
    virtual double WeightPerAxle() const = 0;
    virtual void WeightPerAxle(const double& value) = 0;
    virtual unsigned char NumberOfTrailers() const = 0;
    virtual void NumberOfTrailers(const unsigned char& count) = 0;
    virtual HazmatType_t HazmatType() const = 0;
    virtual void HazmatType(const HazmatType_t& type) = 0;
    virtual TruckType_t TruckType() const = 0;
    virtual void TruckType(const TruckType_t& type) = 0;

    virtual std::vector<geo::Box_t> AvoidAreaBoundingBoxes() const = 0;

    // Speeds may differ by what a change of units rounds away. The areas are not compared.
    virtual bool Equals(const RoutePreferencesIntf_t& other) const;
    // Sets the five flags that the older preference stands for. An unknown one counts as Neutral.
    virtual void MigrateAvoidsFromRoadPrefs(RoadPref_t preference);
    // The older preference that stands for the five flags; Neutral when there is none.
    RoadPref_t RoadPrefsFromAvoids() const;

protected:
    RoutePreferencesIntf_t() = default;
    RoutePreferencesIntf_t(const RoutePreferencesIntf_t&) = default;
    RoutePreferencesIntf_t& operator=(const RoutePreferencesIntf_t&) = default;
};

}  // namespace udb
