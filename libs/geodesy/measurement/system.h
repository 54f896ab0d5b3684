#pragma once

#include <string>

#include "measurement/unit_types.h"

namespace measurement {

// What a measurement system decides on at once. Frequencies and grades are chosen apart.
struct UnitChoice_t {
    AreaUnits_t area;
    DepthUnits_t depth;
    DistUnitsTypes_t distance;
    ElevationUnits_t elevation;
    LiquidVolumeUnits_t liquidVolume;
    TemperatureUnits_t temperature;
    WeightUnitsTypes_t weight;
    PressureUnits_t pressure;
};

// A choice of units with a name. The custom system stands for whatever is chosen now.
class System_t {
public:
    System_t(SystemType_t type, const char* nameKey, const UnitChoice_t& units);

    SystemType_t Type() const { return mType; }
    const std::wstring& Name() const { return mName; }  // in the user's language
    UnitChoice_t Units() const;
    void Select() const;

private:
    SystemType_t mType;
    std::wstring mName;
    UnitChoice_t mUnits;
};

const System_t& SystemOf(SystemType_t type);

// The system that the user's country prefers, statute or metric. Asked once in a process.
const System_t& SystemUnits();

}  // namespace measurement
