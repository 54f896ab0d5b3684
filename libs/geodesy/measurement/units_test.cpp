#include "measurement/units.h"

#include <gtest/gtest.h>

#include <cstdlib>

namespace {

using namespace measurement;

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
            const bool isRight = Units().MeasurementSystemType() == c.system &&
                                 Units().DistUnitsType() == SystemOf(c.system).Units().distance;
            std::exit(isRight ? 0 : 1);
        };
        EXPECT_EXIT(check(), testing::ExitedWithCode(0), "");
    }
}

TEST(Units, FollowTheStoredSystemUntilTheyAreChosen) {
    base::settings::SetBool("AppleMetricUnits", true);
    base::settings::SetInt32("MeasurementSystem", 2);
    base::settings::SetInt32("DepthUnits", 99);  // no such unit
    const Units_t units;
    EXPECT_EQ(DistUnitsTypes_t::FeetAndNauticalMiles, units.DistUnitsType());
    EXPECT_EQ(PressureUnits_t::PoundsPerSquareInch, units.PressureUnitsType());
    EXPECT_EQ(DepthUnits_t::Feet, units.DepthUnitsType());
    EXPECT_EQ(GradeUnits_t::Percent, units.GradeUnitsType());
    EXPECT_EQ(-1, Stored("PressureUnitsType"));

    base::settings::SetInt32("MeasurementSystem", 3);
    EXPECT_EQ(DistUnitsTypes_t::MetersAndKilometers, Units_t().DistUnitsType());
}

TEST(Units, TellListenersOnceAboutEachChange) {
    base::settings::SetBool("AppleMetricUnits", true);
    Listener_t listener;
    Units().AddListener(&listener);
    Units().AddListener(&listener);

    SystemOf(SystemType_t::Metric).Select();  // as it is
    Units().ElevUnitsType(ElevationUnits_t::Meters);
    EXPECT_EQ(0, listener.calls);
    EXPECT_EQ(-1, Stored("ElevationUnits"));

    SystemOf(SystemType_t::Statute).Select();
    EXPECT_EQ(1, listener.calls);
    EXPECT_EQ(0, Stored("MeasurementSystem"));
    EXPECT_EQ(0, Stored("ElevationUnits"));
    EXPECT_EQ(L"328 ft", Units().DistanceConverter().AsString(100));

    SystemOf(SystemType_t::Custom).Select();
    EXPECT_EQ(2, listener.calls);
    EXPECT_EQ(SystemType_t::Custom, Units().MeasurementSystem().Type());
    EXPECT_EQ(ElevationUnits_t::Feet, Units().ElevUnitsType());

    Units().PressureUnitsType(PressureUnits_t::Atmospheres);
    EXPECT_EQ(3, listener.calls);
    EXPECT_EQ(3u, Units().ChangeCounter());
    Units().RemoveListener(&listener);
    Units().PressureUnitsType(PressureUnits_t::Pascals);
    EXPECT_EQ(3, listener.calls);
    EXPECT_DEATH(Units().AddListener(nullptr), "");
}

}  // namespace
