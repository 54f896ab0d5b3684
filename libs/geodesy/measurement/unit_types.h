#pragma once

// The units that people choose from, one enumeration for each quantity. Their numbers are stored in
// the settings. units.cpp names the last unit of each quantity: a choice behind it is forgotten at
// once.
namespace measurement {

enum class SystemType_t : int { Statute, Metric, Nautical, Custom };

// Units of distance: each choice has a smaller and a larger one. They also decide on dimensions,
// speeds and paces.
enum class DistUnitsTypes_t : int {
    FeetAndMiles,
    MetersAndKilometers,
    FeetAndNauticalMiles,
    MetersAndNauticalMiles,
};
enum class ElevationUnits_t : int { Feet, Meters };
enum class DepthUnits_t : int { Feet, Meters, Fathoms };
enum class AreaUnits_t : int { SquareFeetAndMiles, SquareMetersAndKilometers, Acres, Hectares };
enum class TemperatureUnits_t : int { Celsius, Fahrenheit };
enum class WeightUnitsTypes_t : int { Kilograms, Pounds };                  // mass flows too
enum class LiquidVolumeUnits_t : int { Gallons, Liters, ImperialGallons };  // liquid flows too
enum class PressureUnits_t : int {
    Pascals,
    Bars,
    PoundsPerSquareInch,
    Atmospheres,
    MillimetersOfMercury,
    InchesOfMercury,
};
enum class FrequencyUnits_t : int { Hertz };
enum class GradeUnits_t : int { Percent, Degrees, PerMille };

}  // namespace measurement
