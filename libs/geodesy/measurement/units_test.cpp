/*
 * Checks where units come from, how each converter follows its choice and when listeners hear of a
 * change. The settings and Units() are shared by the whole process, and the fallbacks are fixed
 * when a Units_t is built. So tests write settings before they build or first use one, and the
 * country test runs each case in a child process. The listener test counts from zero and needs a
 * process where Units() is unchanged.
 */
#include "measurement/units.h"

#include <gtest/gtest.h>

#include <cstdlib>

namespace {

using namespace measurement;

// Valid choices start at 0, so -1 means that nothing is stored.
int Stored(const char* key) {
    return base::settings::GetInt32(key, -1);
}

struct Listener_t : UnitsListenerIntf_t {
    int calls = 0;
    void UnitsChanged() override { ++calls; }
};

TEST(Units, AreThoseOfTheUsersCountry) {
    const struct {
        const char* locale;
        SystemType_t system;
    } cases[] = {
        {"de_AT.UTF-8", SystemType_t::Metric},
        {"en_US.UTF-8", SystemType_t::Statute},
        {"C", SystemType_t::Statute},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.locale);
        const auto check = [&] {  // the country is asked once in a process
            setenv("LC_MEASUREMENT", c.locale, 1);
            // Checks a unit besides the system, to show that the fallbacks follow the country as
            // well.
            const bool isRight = Units().MeasurementSystemType() == c.system &&
                                 Units().DistUnitsType() == SystemOf(c.system).Units().distance;
            std::exit(isRight ? 0 : 1);
        };
        // Runs check in a child, so the exit does not end the test and the next locale meets a
        // fresh Units().
        EXPECT_EXIT(check(), testing::ExitedWithCode(0), "");
    }
}

TEST(Units, FollowTheStoredSystemUntilTheyAreChosen) {
    base::settings::SetBool("AppleMetricUnits", true);
    // 2 is Nautical.
    base::settings::SetInt32("MeasurementSystem", 2);
    base::settings::SetInt32("DepthUnits", 99);  // no such unit
    // An object of its own, built after the settings above, as the constructor reads the system.
    const Units_t units;
    EXPECT_EQ(DistUnitsTypes_t::FeetAndNauticalMiles, units.DistUnitsType());
    EXPECT_EQ(PressureUnits_t::PoundsPerSquareInch, units.PressureUnitsType());
    EXPECT_EQ(DepthUnits_t::Feet, units.DepthUnitsType());
    EXPECT_EQ(GradeUnits_t::Percent, units.GradeUnitsType());
    // Reading a fallback must not store it.
    EXPECT_EQ(-1, Stored("PressureUnitsType"));

    // 3 is Custom, which has no units of its own to fall back on. A new object is needed, since
    // the one above has settled its fallbacks.
    base::settings::SetInt32("MeasurementSystem", 3);
    EXPECT_EQ(DistUnitsTypes_t::MetersAndKilometers, Units_t().DistUnitsType());
}

TEST(Units, ShowEachQuantityAsChosen) {
    SystemOf(SystemType_t::Statute).Select();
    // These three differ from the statute units, so the cases show single choices winning over the
    // system. Litres must change the flow as well as the volume.
    Units().DepthUnitsType(DepthUnits_t::Fathoms);
    Units().GradeUnitsType(GradeUnits_t::PerMille);
    Units().LiquidVolumeUnitsType(LiquidVolumeUnits_t::Liters);
    const struct {
        const UnitConverter_t& (Units_t::*converter)() const;
        double value;
        const wchar_t* text;
    } cases[] = {
        {&Units_t::AreaConverter, 10, L"108 sq ft"},
        {&Units_t::DepthConverter, 9.144, L"5.0 fathoms"},
        {&Units_t::DimensionConverter, 10, L"32.8 ft"},
        {&Units_t::DistanceConverter, 200, L"0.1 mi"},
        {&Units_t::ScaleDistanceConverter, 200, L"656 ft"},
        {&Units_t::ElevationConverter, 1000, L"3281 ft"},
        {&Units_t::LiquidFlowConverter, 0.01, L"36.0 L/h"},
        {&Units_t::LiquidVolumeConverter, 5, L"5.0 L"},
        {&Units_t::PaceConverter, 0.3, L"483 /mi"},
        {&Units_t::GradeConverter, 0.05, L"50 ‰"},
        {&Units_t::SpeedConverter, 10, L"22 mph"},
        {&Units_t::TemperatureConverter, 100, L"212 °F"},
        {&Units_t::WeightConverter, 10, L"22 lb"},
        {&Units_t::PressureConverter, 101325, L"1.0 bar"},
        {&Units_t::FrequencyConverter, 50, L"50 Hz"},
        {&Units_t::MassFlowConverter, 1, L"35 oz/s"},
    };
    for (const auto& c : cases) {
        // The inner parentheses are needed, as a call binds tighter than .* does.
        EXPECT_EQ(c.text, (Units().*c.converter)().AsString(c.value));
    }
}

TEST(Units, TellListenersOnceAboutEachChange) {
    base::settings::SetBool("AppleMetricUnits", true);
    Listener_t listener;
    Units().AddListener(&listener);
    // Added twice on purpose: the counts below must still rise by one.
    Units().AddListener(&listener);

    // Choosing what already holds neither calls the listener nor stores a number.
    SystemOf(SystemType_t::Metric).Select();  // as it is
    Units().ElevUnitsType(ElevationUnits_t::Meters);
    EXPECT_EQ(0, listener.calls);
    EXPECT_EQ(-1, Stored("ElevationUnits"));

    SystemOf(SystemType_t::Statute).Select();
    // Several units changed, yet there is one call for the whole switch.
    EXPECT_EQ(1, listener.calls);
    EXPECT_EQ(0, Stored("MeasurementSystem"));
    EXPECT_EQ(0, Stored("ElevationUnits"));
    EXPECT_EQ(L"328 ft", Units().DistanceConverter().AsString(100));

    // Only the system changes here: the units stay statute, but listeners still hear of it.
    SystemOf(SystemType_t::Custom).Select();
    EXPECT_EQ(2, listener.calls);
    EXPECT_EQ(SystemType_t::Custom, Units().MeasurementSystem().Type());
    EXPECT_EQ(ElevationUnits_t::Feet, Units().ElevUnitsType());

    Units().PressureUnitsType(PressureUnits_t::Atmospheres);
    EXPECT_EQ(3, listener.calls);
    EXPECT_EQ(3u, Units().ChangeCounter());
    Units().RemoveListener(&listener);
    // Changes the unit after the removal, so the count must stay at 3.
    Units().PressureUnitsType(PressureUnits_t::Pascals);
    EXPECT_EQ(3, listener.calls);
    EXPECT_DEATH(Units().AddListener(nullptr), "");
}

}  // namespace
