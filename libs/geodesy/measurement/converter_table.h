#pragma once

#include <vector>

#include "measurement/unit_converter.h"
#include "measurement/unit_types.h"

namespace measurement {

// A converter for each unit that people can choose, whether or not it is chosen now. They stay
// until the process ends. A number that is no unit ends it.
class UnitConverterTable_t {
public:
    UnitConverterTable_t();

    // The base units are metres and square metres.
    const UnitConverter_t& AreaConverter(AreaUnits_t unit) const;
    const UnitConverter_t& DepthConverter(DepthUnits_t unit) const;
    const UnitConverter_t& DimensionConverter(DistUnitsTypes_t unit) const;  // of small things
    const UnitConverter_t& DistanceConverter(DistUnitsTypes_t unit) const;
    const UnitConverter_t& ScaleDistanceConverter(DistUnitsTypes_t unit) const;  // of map scales
    const UnitConverter_t& ElevationConverter(ElevationUnits_t unit) const;
    // The base units are litres, and litres per second.
    const UnitConverter_t& LiquidVolumeConverter(LiquidVolumeUnits_t unit) const;
    const UnitConverter_t& LiquidFlowConverter(LiquidVolumeUnits_t unit) const;
    // The base unit is metres per second; for paces any unit of time per metre.
    const UnitConverter_t& SpeedConverter(DistUnitsTypes_t unit) const;
    const UnitConverter_t& PaceConverter(DistUnitsTypes_t unit) const;
    const UnitConverter_t& GradeConverter(GradeUnits_t unit) const;              // rise to run
    const UnitConverter_t& TemperatureConverter(TemperatureUnits_t unit) const;  // degrees Celsius
    // The base units are kilograms, and kilograms per second.
    const UnitConverter_t& WeightConverter(WeightUnitsTypes_t unit) const;
    const UnitConverter_t& MassFlowConverter(WeightUnitsTypes_t unit) const;
    const UnitConverter_t& PressureConverter(PressureUnits_t unit) const;    // pascals
    const UnitConverter_t& FrequencyConverter(FrequencyUnits_t unit) const;  // hertz

private:
    using Converters_t = std::vector<UnitConverter_t>;  // in the order of the enumeration

    Converters_t mArea;
    Converters_t mDepth;
    Converters_t mDimension;
    Converters_t mDistance;
    Converters_t mScaleDistance;
    Converters_t mElevation;
    Converters_t mLiquidVolume;
    Converters_t mLiquidFlow;
    Converters_t mSpeed;
    Converters_t mPace;
    Converters_t mGrade;
    Converters_t mTemperature;
    Converters_t mWeight;
    Converters_t mMassFlow;
    Converters_t mPressure;
    Converters_t mFrequency;
};

const UnitConverterTable_t& UnitConverterTable();

}  // namespace measurement
