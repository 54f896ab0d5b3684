/*
 * Defines the named systems of units and finds them by type. The list is built on the first call
 * of SystemOf() and kept from then on. The fixed systems carry their own choice of units, while
 * the custom one asks the current settings each time. Select() passes the system on to those
 * settings.
 */
#include "measurement/system.h"

#include <vector>

#include "base/except.h"
#include "base/resource.h"
#include "measurement/units.h"
#include "plat/locale.h"

namespace measurement {

namespace {

// The order must follow SystemType_t, as SystemOf() uses the type as an index.
std::vector<System_t> Systems() {
    const UnitChoice_t statute = {AreaUnits_t::SquareFeetAndMiles, DepthUnits_t::Feet,
                                  DistUnitsTypes_t::FeetAndMiles,  ElevationUnits_t::Feet,
                                  LiquidVolumeUnits_t::Gallons,    TemperatureUnits_t::Fahrenheit,
                                  WeightUnitsTypes_t::Pounds,      PressureUnits_t::Bars};
    const UnitChoice_t metric = {AreaUnits_t::SquareMetersAndKilometers,
                                 DepthUnits_t::Meters,
                                 DistUnitsTypes_t::MetersAndKilometers,
                                 ElevationUnits_t::Meters,
                                 LiquidVolumeUnits_t::Liters,
                                 TemperatureUnits_t::Celsius,
                                 WeightUnitsTypes_t::Kilograms,
                                 PressureUnits_t::Pascals};
    // Nautical differs from statute only in distance and pressure, so any other change to statute
    // above carries over to it.
    UnitChoice_t nautical = statute;
    nautical.distance = DistUnitsTypes_t::FeetAndNauticalMiles;
    nautical.pressure = PressureUnits_t::PoundsPerSquareInch;
    return {{SystemType_t::Statute, "IDS_MAT_40", statute},
            {SystemType_t::Metric, "IDS_MAT_41", metric},
            {SystemType_t::Nautical, "IDS_MAT_43", nautical},
            {SystemType_t::Custom, "IDS_MAT_42", {}}};
}

}  // namespace

System_t::System_t(SystemType_t type, const char* nameKey, const UnitChoice_t& units)
    : mType(type),
      mName(base::string::GetWResource("measurement", nameKey, __FILE__, __LINE__)),
      mUnits(units) {}

UnitChoice_t System_t::Units() const {
    // The units stored in the custom system are mere placeholders and are not returned. The caller
    // gets a copy, which does not follow later changes of the settings.
    return mType == SystemType_t::Custom ? measurement::Units().Choice() : mUnits;
}

void System_t::Select() const {
    measurement::Units().UpdateAll(*this);
}

const System_t& SystemOf(SystemType_t type) {
    static const auto& systems = *new std::vector<System_t>(Systems());
    // A negative type becomes a huge index, so this check covers it too.
    const auto index = static_cast<std::size_t>(type);
    if (index >= systems.size()) {
        throw base::except::Assert_t(__FILE__, __LINE__);
    }
    return systems[index];
}

const System_t& SystemUnits() {
    // A change of the locale while the process runs has no effect, because the answer is kept.
    static const bool prefersMetric = plat::PrefersMetric();
    return SystemOf(prefersMetric ? SystemType_t::Metric : SystemType_t::Statute);
}

}  // namespace measurement
