/*
 * Builds the converters for the units of each quantity and hands them out by the number of the
 * enumeration. The constructor fills one list per quantity, and the getters fetch their entry
 * through Find(), which throws for a number beyond the list. Some getters map their argument
 * first, because their list is shorter than the enumeration. UnitConverterTable() creates the
 * shared table on its first call and gives out only const access to it.
 */
#include "measurement/converter_table.h"

#include <limits>

#include "base/except.h"
#include "base/math.h"

namespace measurement {

using namespace base::math;

namespace {

// Flows and speeds are shown per hour but kept per second, so their factors are divided by this.
constexpr double cSecondsPerHour = 3600;

// The number in the inner braces is the factor of the scale, here the metres in one unit. The
// offset stays 0 and the slope flag false.
constexpr Unit_t cFoot = {"IDS_MAT_15", {gcMetersPerFoot}};
constexpr Unit_t cMeter = {"IDS_MAT_16", {1}};
constexpr Unit_t cFathom = {"IDS_MAT_17", {gcMetersPerFoot * gcFeetPerFathom}};
constexpr Unit_t cKilometer = {"IDS_MAT_18", {1000}};
constexpr Unit_t cNauticalMile = {"IDS_MAT_20", {gcMetersPerKnot}};
constexpr Unit_t cMile = {"IDS_MAT_22", {gcMetersPerMile}};

// Shown in one unit, with a decimal for numbers below the threshold.
UnitConverter_t One(const Unit_t& unit, int decimalThreshold) {
    // A transition of 0 makes AsString() take the major unit for every number, zero included, and
    // only that unit gets a decimal by default. With a threshold of 10, 9.4 is shown as 9.4, but
    // 9.6 rounds to 10 and is shown as 10.
    return {unit, unit, 0, decimalThreshold};
}

// Shown in one unit and without decimals, since every value counts as a minor one.
UnitConverter_t Whole(const Unit_t& unit) {
    // No ordinary value reaches this transition, so AsString() stays with the minor unit, and
    // 1234.6 metres become 1235. The threshold of 0 keeps decimals off the major texts as well.
    return {unit, unit, std::numeric_limits<double>::max(), 0};
}

// Grades have no minor unit, and so no suffix for one.
UnitConverter_t Grade(const Unit_t& unit, int decimalThreshold) {
    // The minor unit keeps the scale of the major one, so numbers agree whichever of the two a
    // caller asks for.
    return {{"", unit.scale}, unit, 0, decimalThreshold};
}

template <typename Number>
const UnitConverter_t& Find(const std::vector<UnitConverter_t>& converters, Number number) {
    // A negative number turns into a huge index here, so the one comparison below catches both
    // ends of the range.
    const auto index = static_cast<std::size_t>(number);
    if (index >= converters.size()) {
        throw base::except::Assert_t(__FILE__, __LINE__);
    }
    return converters[index];
}

// What is never measured in miles: feet for both choices with feet, metres for both with metres.
int FeetOrMeters(DistUnitsTypes_t unit) {
    // Relies on the order of the enumeration, in which feet and metres take turns: 0 and 2 have
    // feet, 1 and 3 have metres.
    return static_cast<int>(unit) % 2;
}

}  // namespace

// The entries of each list must stand in the order of their enumeration, as Find() uses its number
// as the index; a new unit needs its entry at the matching place. Transitions are in base units,
// not in the unit shown: square feet give way to square miles at a million square feet, written as
// square metres. The scale distances start as a copy of mDistance, so that member has to be
// declared before mScaleDistance.
UnitConverterTable_t::UnitConverterTable_t()
    : mArea{{{"IDS_MAT_24", {gcMetersPerFoot * gcMetersPerFoot}},
             {"IDS_MAT_25", {gcMetersPerMile * gcMetersPerMile}},
             1000000 * gcMetersPerFoot * gcMetersPerFoot,
             100},
            {{"IDS_MAT_26", {1}}, {"IDS_MAT_27", {1000000}}, 100000, 100},
            One({"IDS_MAT_28", {gcSquareMetersPerAcre}}, 100),
            One({"IDS_MAT_29", {gcSquareMetersPerHectare}}, 100)},
      mDepth{One(cFoot, 10), One(cMeter, 100), One(cFathom, 10)},
      mDimension{One(cFoot, 50), One(cMeter, 50)},
      mDistance{{cFoot, cMile, gcMetersPerMile / 10, 100},
                {cMeter, cKilometer, 1000, 100},
                {cFoot, cNauticalMile, gcMetersPerKnot / 10, 100},
                {cMeter, cNauticalMile, gcMetersPerKnot / 10, 100}},
      mScaleDistance(mDistance),
      mElevation{Whole(cFoot), Whole(cMeter)},
      mLiquidVolume{One({"IDS_MAT_45", {gcLitersPerGallon}}, 100), One({"IDS_MAT_47", {1}}, 100),
                    One({"IDS_MAT_45", {gcLitersPerImperialGallon}}, 100)},
      mLiquidFlow{One({"IDS_MAT_48", {gcLitersPerGallon / cSecondsPerHour}}, 100),
                  One({"IDS_MAT_49", {1 / cSecondsPerHour}}, 100),
                  One({"IDS_MAT_48", {gcLitersPerImperialGallon / cSecondsPerHour}}, 100)},
      mSpeed{One({"IDS_MAT_23", {gcMetersPerMile / cSecondsPerHour}}, 5),
             One({"IDS_MAT_19", {1 / 3.6}}, 5),
             One({"IDS_MAT_21", {gcMetersPerKnot / cSecondsPerHour}}, 5)},
      mPace{One({"IDS_MAT_35", {1 / gcMetersPerMile}}, 2), One({"IDS_MAT_34", {0.001}}, 2)},
      mGrade{Grade({"%", {0.01}}, 50), Grade({"IDS_MAT_DEGREES", {1, 0, true}}, 90),
             Grade({"IDS_MAT_PERMIL", {0.001}}, 50)},
      mTemperature{Whole({"IDS_MAT_30", {1}}),
                   Whole({"IDS_MAT_31", {gcDegreesCPerDegreeF, gcDegreeConversionOffset}})},
      mWeight{One({"IDS_MAT_37", {1}}, 2), One({"IDS_MAT_38", {gcKilogramsPerPound}}, 2)},
      mMassFlow{{{"grams_per_second", {0.001}}, {"kilograms_per_second", {1}}, 1000, 100},
                {{"ounces_per_second", {gcKilogramsPerPound / 16}},
                 {"pounds_per_second", {gcKilogramsPerPound}},
                 16,
                 100}},
      mPressure{{{"IDS_MAT_PASCAL", {1}}, {"IDS_MAT_KILOPASCAL", {1000}}, 1000, 100},
                {{"IDS_MAT_MILBAR", {gcMilBarsPerPascal}},
                 {"IDS_MAT_BAR", {gcBarsPerPascal}},
                 1000,  // bars take over at 10 millibars already
                 100},
                One({"IDS_MAT_PSI", {gcPSIsPerPascal}}, 2),
                One({"IDS_MAT_ATM", {gcATMsPerPascal}}, 2),
                One({"millimeters_hg_symbol", {gcMillimetersHGPerPascal}}, 2),
                One({"inches_hg_symbol", {gcInchesHGPerPascal}}, 2)},
      mFrequency{{{"IDS_MAT_HERTZ", {1}}, {"IDS_MAT_KILOHERTZ", {1000}}, 1000, 10}} {
    // Scales of maps stay in feet for longer.
    mScaleDistance[0] = {cFoot, cMile, 1000 * gcMetersPerFoot, 100};
}

// In the metric choice, square kilometres start at 100000 square metres, so 300000 are shown as
// 0.3.
const UnitConverter_t& UnitConverterTable_t::AreaConverter(AreaUnits_t unit) const {
    return Find(mArea, unit);
}

const UnitConverter_t& UnitConverterTable_t::DepthConverter(DepthUnits_t unit) const {
    return Find(mDepth, unit);
}

// This list has two entries for four choices, so metres with nautical miles, number 3, has to
// become 1 before the lookup.
const UnitConverter_t& UnitConverterTable_t::DimensionConverter(DistUnitsTypes_t unit) const {
    return Find(mDimension, FeetOrMeters(unit));
}

// Metres change to kilometres at 1000, but to nautical miles at a tenth of one, which is about 185
// metres.
const UnitConverter_t& UnitConverterTable_t::DistanceConverter(DistUnitsTypes_t unit) const {
    return Find(mDistance, unit);
}

// Differs from DistanceConverter() only for feet with miles. There 200 metres stay in feet, about
// 656, while the other converter has changed to miles at about 161 metres.
const UnitConverter_t& UnitConverterTable_t::ScaleDistanceConverter(DistUnitsTypes_t unit) const {
    return Find(mScaleDistance, unit);
}

const UnitConverter_t& UnitConverterTable_t::ElevationConverter(ElevationUnits_t unit) const {
    return Find(mElevation, unit);
}

const UnitConverter_t& UnitConverterTable_t::LiquidVolumeConverter(LiquidVolumeUnits_t unit) const {
    return Find(mLiquidVolume, unit);
}

// Takes the same choice as the volumes, so both lists must keep the same order: gallons, litres,
// imperial gallons.
const UnitConverter_t& UnitConverterTable_t::LiquidFlowConverter(LiquidVolumeUnits_t unit) const {
    return Find(mLiquidFlow, unit);
}

// Both nautical choices share the third entry. Without this mapping the fourth choice would lie
// beyond the list and Find() would throw.
const UnitConverter_t& UnitConverterTable_t::SpeedConverter(DistUnitsTypes_t unit) const {
    const bool isNautical = unit == DistUnitsTypes_t::MetersAndNauticalMiles;
    return Find(mSpeed, isNautical ? DistUnitsTypes_t::FeetAndNauticalMiles : unit);
}

// The factor is the inverse of a length, as the base is time per metre: 0.3 seconds per metre
// divided by 0.001 gives 300 seconds per kilometre.
const UnitConverter_t& UnitConverterTable_t::PaceConverter(DistUnitsTypes_t unit) const {
    return Find(mPace, FeetOrMeters(unit));
}

// The entry for degrees goes through tangent and arc tangent instead of a factor, so a rise to run
// of 1 is shown as 45.
const UnitConverter_t& UnitConverterTable_t::GradeConverter(GradeUnits_t unit) const {
    return Find(mGrade, unit);
}

// Fahrenheit is the one scale in the table with an offset, so differences between temperatures
// must not go through it: a value of 0 becomes 32.
const UnitConverter_t& UnitConverterTable_t::TemperatureConverter(TemperatureUnits_t unit) const {
    return Find(mTemperature, unit);
}

const UnitConverter_t& UnitConverterTable_t::WeightConverter(WeightUnitsTypes_t unit) const {
    return Find(mWeight, unit);
}

const UnitConverter_t& UnitConverterTable_t::MassFlowConverter(WeightUnitsTypes_t unit) const {
    return Find(mMassFlow, unit);
}

const UnitConverter_t& UnitConverterTable_t::PressureConverter(PressureUnits_t unit) const {
    return Find(mPressure, unit);
}

// The only entry changes to kilohertz at 1000 hertz: 1500 is shown as 1.5, and 12000 as 12,
// without a decimal.
const UnitConverter_t& UnitConverterTable_t::FrequencyConverter(FrequencyUnits_t unit) const {
    return Find(mFrequency, unit);
}

const UnitConverterTable_t& UnitConverterTable() {
    // The table is never deleted, so references to its converters stay valid even while static
    // objects are destroyed at exit.
    static const auto& table = *new UnitConverterTable_t;
    return table;
}

}  // namespace measurement
