/*
 * Pins down how converters from the shared table turn base values into text and numbers, and typed
 * text back into base values. Most checks run through tables of cases: a converter or number, the
 * input and the exact expected result. Metres, degrees Celsius and pascals are among the base
 * units. The death checks cover an unknown enumerator and an empty series, which must stop the
 * process rather than give a result.
 */
#include "measurement/unit_converter.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "base/except.h"
#include "measurement/converter_table.h"

namespace {

using namespace measurement;

// Metres below, kilometres above: the pair that the tests use wherever the kind of quantity does
// not matter.
const UnitConverter_t& Kilometers() {
    return UnitConverterTable().DistanceConverter(DistUnitsTypes_t::MetersAndKilometers);
}

TEST(UnitConverter, ShowsValuesInTheUnitThatFits) {
    const UnitConverterTable_t& table = UnitConverterTable();
    const UnitConverter_t& miles = table.DistanceConverter(DistUnitsTypes_t::FeetAndMiles);
    // Goes on in feet for longer than the distance converter: 200 m is 656 ft here but 0.1 mi
    // there.
    const UnitConverter_t& scale = table.ScaleDistanceConverter(DistUnitsTypes_t::FeetAndMiles);
    const UnitConverter_t& kmh = table.SpeedConverter(DistUnitsTypes_t::MetersAndKilometers);
    const UnitConverter_t& kilograms = table.WeightConverter(WeightUnitsTypes_t::Kilograms);
    const struct {
        const UnitConverter_t& converter;
        double value;
        const wchar_t* text;
    } cases[] = {
        {Kilometers(), 1234.5, L"1.2 km"},
        {Kilometers(), 999, L"999 m"},
        {Kilometers(), 150000, L"150 km"},
        {Kilometers(), -1500, L"-1.5 km"},
        {Kilometers(), NAN, L"nan m"},
        {Kilometers(), INFINITY, L"inf km"},
        {miles, 100, L"328 ft"},
        {miles, 200, L"0.1 mi"},
        {scale, 200, L"656 ft"},
        {table.DimensionConverter(DistUnitsTypes_t::FeetAndNauticalMiles), 10, L"32.8 ft"},
        {table.ElevationConverter(ElevationUnits_t::Meters), 408.51, L"409 m"},
        {table.DepthConverter(DepthUnits_t::Fathoms), 9.144, L"5.0 fathoms"},
        {table.AreaConverter(AreaUnits_t::Hectares), 15000, L"1.5 ha"},
        {table.TemperatureConverter(TemperatureUnits_t::Fahrenheit), 100, L"212 °F"},
        {table.TemperatureConverter(TemperatureUnits_t::Celsius), -0.3, L"0 °C"},
        {table.TemperatureConverter(TemperatureUnits_t::Celsius), -0.6, L"-1 °C"},
        {kilograms, 1.44, L"1.4 kg"},
        {kilograms, 12.4, L"12 kg"},
        {kmh, 1, L"3.6 km/h"},
        {kmh, 2, L"7 km/h"},
        {table.SpeedConverter(DistUnitsTypes_t::MetersAndNauticalMiles), 10, L"19 kt"},
        {table.GradeConverter(GradeUnits_t::Percent), 0.05, L"5.0 %"},
        {table.GradeConverter(GradeUnits_t::PerMille), 0.05, L"50 ‰"},
        {table.GradeConverter(GradeUnits_t::Degrees), 1, L"45.0 °"},
        {table.PressureConverter(PressureUnits_t::Bars), 101325, L"1.0 bar"},
        {table.PressureConverter(PressureUnits_t::Bars), 500, L"5 mbar"},
        {table.MassFlowConverter(WeightUnitsTypes_t::Kilograms), 2, L"2000 g/s"},
        {table.LiquidFlowConverter(LiquidVolumeUnits_t::Liters), 0.01, L"36.0 L/h"},
    };
    // Sign, rounding and unit switch meet in these cases: -1500 becomes -1.5 km, so the size
    // without sign picks the unit, and -0.3 °C must not show as "-0".
    for (const auto& c : cases) {
        EXPECT_EQ(c.text, c.converter.AsString(c.value));
    }
    // With false the number is not rounded; with true the third argument fixes the decimals, so
    // 1.2346 becomes 1.235.
    EXPECT_EQ(L"1.2345 km", Kilometers().AsString(1234.5, false));
    EXPECT_EQ(L"1.235 km", Kilometers().AsString(1234.6, true, 3));
    EXPECT_EQ(L"12.3 m", Kilometers().AsString(12.34, true, 1));
    // 3 is one past Fathoms, the last depth unit.
    EXPECT_DEATH(table.DepthConverter(static_cast<DepthUnits_t>(3)), "");
}

TEST(UnitConverter, GivesOneDecimalToSmallNumbers) {
    // The limit is where rounding would reach 100: 99.4 keeps its decimal, 99.5 does not. The sign
    // does not count, and zero gets no decimal.
    const struct {
        double number;
        int decimals;
    } cases[] = {{0, 0}, {0.4, 1}, {99.4, 1}, {99.5, 0}, {-99.6, 0}, {1e300, 0}, {INFINITY, 0}};
    for (const auto& c : cases) {
        EXPECT_EQ(c.decimals, Kilometers().Precision(c.number)) << c.number;
    }
}

TEST(UnitConverter, PutsASeriesIntoOneUnit) {
    // The 7 must vanish, which shows that the output is replaced and not appended to.
    std::vector<double> numbers = {7};
    // The largest value decides with its sign: 200 keeps the series in metres despite the -5000,
    // while 1500 takes 200 along as 0.2 km.
    EXPECT_FALSE(Kilometers().ValueRangeToUnits({-5000, 200}, numbers));
    EXPECT_EQ((std::vector<double>{-5000, 200}), numbers);
    EXPECT_TRUE(Kilometers().ValueRangeToUnits({200, 1500}, numbers));
    EXPECT_EQ((std::vector<double>{0.2, 1.5}), numbers);
    EXPECT_FALSE(Kilometers().IsMajor(-1500));
    EXPECT_DEATH(Kilometers().ValueRangeToUnits({}, numbers), "");
}

TEST(UnitConverter, ReadsWhatPeopleType) {
    const UnitConverterTable_t& table = UnitConverterTable();
    EXPECT_EQ(12000, Kilometers().FromMajorString(L" 12"));
    EXPECT_EQ(1000, Kilometers().FromMinorString(L"1e3"));
    // 300 seconds for 1000 metres are 0.3 seconds for one.
    EXPECT_DOUBLE_EQ(
        0.3, table.PaceConverter(DistUnitsTypes_t::MetersAndNauticalMiles).FromMajorString(L"300"));
    EXPECT_EQ(0, table.TemperatureConverter(TemperatureUnits_t::Fahrenheit).FromMajorString(L"32"));
    // The grade is the tangent of the angle, which floating point may miss by a last digit at 45
    // degrees.
    EXPECT_NEAR(1, table.GradeConverter(GradeUnits_t::Degrees).FromMajorString(L"45"), 1e-15);

    // Gives an empty text when nothing is thrown, so the check for empty messages also catches
    // input that was wrongly accepted.
    const auto messageFor = [](const wchar_t* text) {
        try {
            Kilometers().FromMajorString(text);
        } catch (const base::except::InvalidUserInput_t& error) {
            return error.Message();
        }
        return std::wstring();
    };
    const std::wstring noNumber = messageFor(L"abc");
    // A blank may come before the number but not after it.
    const std::wstring tooMuch = messageFor(L"12 ");
    EXPECT_FALSE(noNumber.empty() || tooMuch.empty() || noNumber == tooMuch);
    EXPECT_EQ(noNumber, messageFor(L""));
    // The number ends at the comma, so the rest counts as surplus text.
    EXPECT_EQ(tooMuch, messageFor(L"1,5"));
}

}  // namespace
