/*
 * Ties the stored choice of units to the converters in the shared table. Construction settles a
 * fallback for each unit from the stored measurement system or the country; later reads go to the
 * settings and use the fallback if no valid number is there. Setters store what differs, and
 * NotifyIf then raises the counter and calls the listeners under the mutex that also guards their
 * set.
 */
#include "measurement/units.h"

#include "base/except.h"

namespace measurement {

namespace {

// The fallback is the system of the user's country, so a stored number is needed only for another
// choice.
StoredChoice_t<SystemType_t> StoredSystem() {
    return {"MeasurementSystem", SystemType_t::Custom, SystemUnits().Type()};
}

// The custom system decides on nothing, so the user's country does.
UnitChoice_t DefaultUnits(SystemType_t system) {
    return (system == SystemType_t::Custom ? SystemUnits() : SystemOf(system)).Units();
}

}  // namespace

// The system is read here once for the fallbacks. If its stored number is changed behind this
// object's back, units that were never chosen keep the old fallbacks until a new object is made.
Units_t::Units_t() : Units_t(StoredSystem(), DefaultUnits(StoredSystem().Get())) {}

// Each second argument must be the last enumerator of its type, as larger stored numbers are
// ignored: with Fathoms, 2 is valid and 3 is not. Frequency and grade have fixed fallbacks,
// whatever the system.
Units_t::Units_t(const StoredChoice_t<SystemType_t>& system, const UnitChoice_t& otherwise)
    : mSystem(system),
      mArea("AreaUnits", AreaUnits_t::Hectares, otherwise.area),
      mDepth("DepthUnits", DepthUnits_t::Fathoms, otherwise.depth),
      mDistance("DistanceUnitsType", DistUnitsTypes_t::MetersAndNauticalMiles, otherwise.distance),
      mElevation("ElevationUnits", ElevationUnits_t::Meters, otherwise.elevation),
      mLiquidVolume("LiquidVolumeUnitsType", LiquidVolumeUnits_t::ImperialGallons,
                    otherwise.liquidVolume),
      mTemperature("TemperatureUnits", TemperatureUnits_t::Fahrenheit, otherwise.temperature),
      mWeight("WeightUnitsType", WeightUnitsTypes_t::Pounds, otherwise.weight),
      mPressure("PressureUnitsType", PressureUnits_t::InchesOfMercury, otherwise.pressure),
      mFrequency("FrequencyUnitsType", FrequencyUnits_t::Hertz, FrequencyUnits_t::Hertz),
      mGrade("GradeUnits", GradeUnits_t::PerMille, GradeUnits_t::Percent) {}

// Like its siblings below, it reads the setting anew in each call. A caller that keeps the
// reference keeps the old unit after a change.
const UnitConverter_t& Units_t::AreaConverter() const {
    return UnitConverterTable().AreaConverter(AreaUnitsType());
}

const UnitConverter_t& Units_t::DepthConverter() const {
    return UnitConverterTable().DepthConverter(DepthUnitsType());
}

// Has no setting of its own: dimensions, scales, paces and speeds all follow the distance choice.
const UnitConverter_t& Units_t::DimensionConverter() const {
    return UnitConverterTable().DimensionConverter(DistUnitsType());
}

const UnitConverter_t& Units_t::DistanceConverter() const {
    return UnitConverterTable().DistanceConverter(DistUnitsType());
}

const UnitConverter_t& Units_t::ScaleDistanceConverter() const {
    return UnitConverterTable().ScaleDistanceConverter(DistUnitsType());
}

const UnitConverter_t& Units_t::ElevationConverter() const {
    return UnitConverterTable().ElevationConverter(ElevUnitsType());
}

const UnitConverter_t& Units_t::LiquidFlowConverter() const {
    return UnitConverterTable().LiquidFlowConverter(LiquidVolumeUnitsType());
}

const UnitConverter_t& Units_t::LiquidVolumeConverter() const {
    return UnitConverterTable().LiquidVolumeConverter(LiquidVolumeUnitsType());
}

const UnitConverter_t& Units_t::PaceConverter() const {
    return UnitConverterTable().PaceConverter(DistUnitsType());
}

const UnitConverter_t& Units_t::GradeConverter() const {
    return UnitConverterTable().GradeConverter(GradeUnitsType());
}

const UnitConverter_t& Units_t::SpeedConverter() const {
    return UnitConverterTable().SpeedConverter(DistUnitsType());
}

const UnitConverter_t& Units_t::TemperatureConverter() const {
    return UnitConverterTable().TemperatureConverter(TemperatureUnitsType());
}

const UnitConverter_t& Units_t::WeightConverter() const {
    return UnitConverterTable().WeightConverter(WeightUnitsType());
}

const UnitConverter_t& Units_t::PressureConverter() const {
    return UnitConverterTable().PressureConverter(PressureUnitsType());
}

const UnitConverter_t& Units_t::FrequencyConverter() const {
    return UnitConverterTable().FrequencyConverter(FrequencyUnitsType());
}

const UnitConverter_t& Units_t::MassFlowConverter() const {
    return UnitConverterTable().MassFlowConverter(WeightUnitsType());
}

// The order must match the fields of UnitChoice_t. As each has its own enumeration type, swapping
// two does not compile.
UnitChoice_t Units_t::Choice() const {
    return {mArea.Get(),         mDepth.Get(),       mDistance.Get(), mElevation.Get(),
            mLiquidVolume.Get(), mTemperature.Get(), mWeight.Get(),   mPressure.Get()};
}

// The units are fetched before anything is stored, so they cannot depend on a half-finished
// change. Both results are kept in variables because a short-circuiting || between the calls would
// skip storing the units once the system differs.
void Units_t::UpdateAll(const System_t& system) {
    const UnitChoice_t units = system.Units();
    const bool isOther = mSystem.Set(system.Type());
    const bool hasOtherUnits = Store(units);
    NotifyIf(isOther || hasOtherUnits);
}

// Uses |= because it runs every Set; with || the first change would keep the later units from
// being stored. A unit that equals its fallback is not written.
bool Units_t::Store(const UnitChoice_t& units) {
    bool hasChanged = mArea.Set(units.area);
    hasChanged |= mDepth.Set(units.depth);
    hasChanged |= mDistance.Set(units.distance);
    hasChanged |= mElevation.Set(units.elevation);
    hasChanged |= mLiquidVolume.Set(units.liquidVolume);
    hasChanged |= mTemperature.Set(units.temperature);
    hasChanged |= mWeight.Set(units.weight);
    hasChanged |= mPressure.Set(units.pressure);
    return hasChanged;
}

void Units_t::NotifyIf(bool hasChanged) {
    if (!hasChanged) {
        return;
    }
    // Raised before the calls, so a listener that compares counters already sees the new one.
    ++mChangeCounter;
    // Held during the calls. That is why listeners must not add or remove any: the mutex is not
    // recursive.
    const std::lock_guard lock(mMutex);
    for (UnitsListenerIntf_t* listener : mListeners) {
        listener->UnitsChanged();
    }
}

void Units_t::AddListener(UnitsListenerIntf_t* listener) {
    base::Assert(listener != nullptr);
    const std::lock_guard lock(mMutex);
    // A set, so adding a listener twice still means one call per change, and one removal is
    // enough.
    mListeners.insert(listener);
}

void Units_t::RemoveListener(UnitsListenerIntf_t* listener) {
    // Waits for a running round of calls. Once this returns, the listener is not called any more
    // and may be destroyed. An unknown pointer is ignored.
    const std::lock_guard lock(mMutex);
    mListeners.erase(listener);
}

Units_t& Units() {
    // Never destroyed, so it can still be used while other static objects are torn down at exit.
    static auto& units = *new Units_t;
    return units;
}

}  // namespace measurement
