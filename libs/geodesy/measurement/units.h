#pragma once

#include <atomic>
#include <mutex>
#include <set>

#include "GLO/smart_ptr.h"
#include "base/settings.h"
#include "measurement/converter_table.h"
#include "measurement/system.h"

namespace measurement {

// A choice in the settings. An invalid stored number counts as no choice.
template <typename Choice>
class StoredChoice_t {
public:
    StoredChoice_t(const char* key, Choice last, Choice otherwise)
        : mKey(key), mLast(last), mOtherwise(otherwise) {}

    Choice Get() const {
        const int number = base::settings::GetInt32(mKey, -1);
        return number >= 0 && number <= static_cast<int>(mLast) ? static_cast<Choice>(number)
                                                                : mOtherwise;
    }
    bool Set(Choice choice) {  // false, and nothing is stored, when that is chosen already
        if (Get() == choice) {
            return false;
        }
        base::settings::SetInt32(mKey, static_cast<int>(choice));
        return true;
    }

private:
    const char* mKey;
    Choice mLast;
    Choice mOtherwise;
};

class UnitsListenerIntf_t {
public:
    virtual ~UnitsListenerIntf_t() = default;
    // Must neither change units nor add or remove listeners.
    virtual void UnitsChanged() = 0;
};

// The units that the user chose, as the settings hold them now. Those that were never chosen are as
// the chosen measurement system has them; without one the user's country decides.
//
// May be used from any thread.
class Units_t : public glo::NonCopyable_t {
public:
    Units_t();

    // The converter for values of a quantity in its chosen unit. It stays until the process ends.
    const UnitConverter_t& AreaConverter() const;
    const UnitConverter_t& DepthConverter() const;
    const UnitConverter_t& DimensionConverter() const;
    const UnitConverter_t& DistanceConverter() const;
    const UnitConverter_t& ScaleDistanceConverter() const;
    const UnitConverter_t& ElevationConverter() const;
    const UnitConverter_t& LiquidFlowConverter() const;
    const UnitConverter_t& LiquidVolumeConverter() const;
    const UnitConverter_t& PaceConverter() const;
    const UnitConverter_t& GradeConverter() const;
    const UnitConverter_t& SpeedConverter() const;
    const UnitConverter_t& TemperatureConverter() const;
    const UnitConverter_t& WeightConverter() const;
    const UnitConverter_t& PressureConverter() const;
    const UnitConverter_t& FrequencyConverter() const;
    const UnitConverter_t& MassFlowConverter() const;

    SystemType_t MeasurementSystemType() const { return mSystem.Get(); }
    const System_t& MeasurementSystem() const { return SystemOf(mSystem.Get()); }
    AreaUnits_t AreaUnitsType() const { return mArea.Get(); }
    DepthUnits_t DepthUnitsType() const { return mDepth.Get(); }
    DistUnitsTypes_t DistUnitsType() const { return mDistance.Get(); }
    ElevationUnits_t ElevUnitsType() const { return mElevation.Get(); }
    GradeUnits_t GradeUnitsType() const { return mGrade.Get(); }
    LiquidVolumeUnits_t LiquidVolumeUnitsType() const { return mLiquidVolume.Get(); }
    TemperatureUnits_t TemperatureUnitsType() const { return mTemperature.Get(); }
    WeightUnitsTypes_t WeightUnitsType() const { return mWeight.Get(); }
    PressureUnits_t PressureUnitsType() const { return mPressure.Get(); }
    FrequencyUnits_t FrequencyUnitsType() const { return mFrequency.Get(); }
    UnitChoice_t Choice() const;

    // Listeners are notified once for each call that changes something.
    void AreaUnitsType(AreaUnits_t unit) { NotifyIf(mArea.Set(unit)); }
    void DepthUnitsType(DepthUnits_t unit) { NotifyIf(mDepth.Set(unit)); }
    void DistUnitsType(DistUnitsTypes_t unit) { NotifyIf(mDistance.Set(unit)); }
    void ElevUnitsType(ElevationUnits_t unit) { NotifyIf(mElevation.Set(unit)); }
    void GradeUnitsType(GradeUnits_t unit) { NotifyIf(mGrade.Set(unit)); }
    void LiquidVolumeUnitsType(LiquidVolumeUnits_t unit) { NotifyIf(mLiquidVolume.Set(unit)); }
    void TemperatureUnitsType(TemperatureUnits_t unit) { NotifyIf(mTemperature.Set(unit)); }
    void WeightUnitsType(WeightUnitsTypes_t unit) { NotifyIf(mWeight.Set(unit)); }
    void PressureUnitsType(PressureUnits_t unit) { NotifyIf(mPressure.Set(unit)); }
    void FrequencyUnitsType(FrequencyUnits_t unit) { NotifyIf(mFrequency.Set(unit)); }
    void UpdateAll(const UnitChoice_t& units) { NotifyIf(Store(units)); }
    void UpdateAll(const System_t& system);

    // The listener is not owned. It is called on the thread that changes the units.
    void AddListener(UnitsListenerIntf_t* listener);
    void RemoveListener(UnitsListenerIntf_t* listener);
    // Rises with every change: tells whether cached texts and numbers are still valid.
    unsigned int ChangeCounter() const { return mChangeCounter; }

private:
    Units_t(const StoredChoice_t<SystemType_t>& system, const UnitChoice_t& otherwise);
    bool Store(const UnitChoice_t& units);  // whether anything changed
    void NotifyIf(bool hasChanged);

    StoredChoice_t<SystemType_t> mSystem;
    StoredChoice_t<AreaUnits_t> mArea;
    StoredChoice_t<DepthUnits_t> mDepth;
    StoredChoice_t<DistUnitsTypes_t> mDistance;
    StoredChoice_t<ElevationUnits_t> mElevation;
    StoredChoice_t<LiquidVolumeUnits_t> mLiquidVolume;
    StoredChoice_t<TemperatureUnits_t> mTemperature;
    StoredChoice_t<WeightUnitsTypes_t> mWeight;
    StoredChoice_t<PressureUnits_t> mPressure;
    StoredChoice_t<FrequencyUnits_t> mFrequency;
    StoredChoice_t<GradeUnits_t> mGrade;

    std::mutex mMutex;
    std::set<UnitsListenerIntf_t*> mListeners;
    std::atomic<unsigned int> mChangeCounter = 0;
};

Units_t& Units();

}  // namespace measurement
