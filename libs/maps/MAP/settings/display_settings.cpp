/*
 * Keeps the display settings of the program and tells listeners when one changes. A setter goes
 * through Store(), which writes only a different value, and then through a broadcast that fits the
 * setting: general, overlay only, or one that first rebuilds the feature filters. While an update
 * is under way these broadcasts only note that they are owed, and EndUpdate() makes up for them.
 * Stored values that are out of range are put right in the constructor, before the first use.
 */
#include "MAP/settings/display_settings.h"

#include <array>
#include <utility>

#include "MAP/settings/detail_levels.h"
#include "PRO/profile_manager.h"
#include "base/except.h"

namespace map {
namespace {

constexpr int cDefaultExaggeration = 100, cMostExaggeration = 200;
constexpr float cThinnestLine = 2, cThickestLine = 8;

// No number is out of every range.
template <typename Type>
void Repair(win::RegValue_t<Type>& setting, Type lowest, Type highest) {
    // Asks whether the value is inside and negates that, because comparisons with NaN are false.
    // Asking whether it is below or above the range would let NaN stay.
    if (!(lowest <= setting.Get() && setting.Get() <= highest)) {
        setting.SetToDefault();
    }
}

// Older versions had levels in between.
void MoveOldDetailLevel(win::RegValue_t<int>& setting) {
    // Turns 1 into 2, 3 into 4 and -3 into -4, so each old level moves to the next one further
    // from normal that is still offered.
    for (const auto& [old, level] :
         {std::pair<int, int>{1, SomewhatMoreDetail}, {3, MoreDetail}, {-3, LeastDetail}}) {
        if (setting.Get() == old) {
            setting.Set(level);
            return;
        }
    }
}

}  // namespace

DisplaySettings_t::DisplaySettings_t(const win::RegKey_t& key)
    : mServices(key, gcServicesSetting, Default),
      mSectors(key, L"DisplaySectors", true),
      mDetailLevel(key, L"Detail", NormalDetail),
      mRenderingQuality(key, L"RenderingQuality", RenderingQuality_t::Normal),
      mLabelQuantity(key, L"LabelQuantity", LabelQuantity_t::Normal),
      mIconSize(key, L"IconSize", IconSize_t::Normal),
      mElevationExaggeration(key, L"ElevationExaggeration", cDefaultExaggeration),
      mNavaidType(key, L"NavaidType", NavaidType_t::Noaa),
      mSafetyContourDepth(key, L"SafetyContourDepth", 1.0),
      mDemShading(key, L"DemShading", true),
      mTideLevelCurrentArrow(key, L"TideLevelCurrentArrow", true),
      mRouteLineWidth(key, L"RouteLineWidth", 6.0f),
      mTrackLineWidth(key, L"TrackLineWidth", 4.0f),
      mSmoothLines(key, L"SmoothLines", false),
      mInvertPitch(key, L"InvertPitch", false) {
    Repair(mServices, Default, Hidden);
    // The braces turn the enumerators into int. Otherwise the compiler would deduce two different
    // types for Type and reject the call.
    Repair(mDetailLevel, int{LeastDetail}, int{MostDetail});
    Repair(mRenderingQuality, RenderingQuality_t::Low, RenderingQuality_t::High);
    Repair(mLabelQuantity, LabelQuantity_t::Few, LabelQuantity_t::Many);
    Repair(mIconSize, IconSize_t::Smallest, IconSize_t::Largest);
    Repair(mElevationExaggeration, 0, cMostExaggeration);
    Repair(mNavaidType, NavaidType_t::Noaa, NavaidType_t::Iala);
    Repair(mRouteLineWidth, cThinnestLine, cThickestLine);
    Repair(mTrackLineWidth, cThinnestLine, cThickestLine);
    // The old levels lie between -4 and 7, so the range check above leaves them for this step.
    MoveOldDetailLevel(mDetailLevel);
}

template <typename Type>
bool DisplaySettings_t::Store(win::RegValue_t<Type>& setting, const Type& value) {
    // The result tells the caller whether listeners need to hear of it, so setting the same value
    // again causes no redraw.
    if (setting.Get() == value) {
        return false;
    }
    setting.Set(value);
    return true;
}

template <typename Type>
void DisplaySettings_t::Change(win::RegValue_t<Type>& setting, const Type& value,
                               Broadcast_t broadcast) {
    // The value is stored before the broadcast, so listeners that read the setting get the new
    // one.
    if (Store(setting, value)) {
        (this->*broadcast)();
    }
}

void DisplaySettings_t::Services(Display_t value) {
    // The point filter depends on this setting, so the features must be rebuilt and a plain
    // broadcast is not enough. The rebuild reads the setting again from the settings key.
    Change(mServices, value, &DisplaySettings_t::BroadcastDisplayFeatureChange);
}

void DisplaySettings_t::Sectors(bool value) {
    Change(mSectors, value, &DisplaySettings_t::Broadcast);
}

void DisplaySettings_t::DetailLevel(int value) {
    // Listeners get DetailLevelChanged() here, not the DisplaySettingsChanged() that Broadcast()
    // sends.
    if (Store(mDetailLevel, value)) {
        mListeners.Notify(
            [](DisplaySettingsListener_t& listener) { listener.DetailLevelChanged(); });
    }
}

void DisplaySettings_t::RenderingQuality(RenderingQuality_t value) {
    Change(mRenderingQuality, value, &DisplaySettings_t::Broadcast);
}

void DisplaySettings_t::LabelQuantity(LabelQuantity_t value) {
    Change(mLabelQuantity, value, &DisplaySettings_t::Broadcast);
}

void DisplaySettings_t::IconSize(IconSize_t value) {
    Change(mIconSize, value, &DisplaySettings_t::Broadcast);
}

void DisplaySettings_t::ElevationExaggeration(int value) {
    if (value != ElevationExaggeration()) {
        // A value out of range becomes the default and not the nearest limit: 250 gives 100, not
        // 200.
        const bool isInRange = 0 <= value && value <= cMostExaggeration;
        mElevationExaggeration.Set(isInRange ? value : cDefaultExaggeration);
        Broadcast();
    }
}

void DisplaySettings_t::NavaidType(NavaidType_t value) {
    Change(mNavaidType, value, &DisplaySettings_t::Broadcast);
}

void DisplaySettings_t::SafetyContourDepth(double value) {
    Change(mSafetyContourDepth, value, &DisplaySettings_t::Broadcast);
}

void DisplaySettings_t::DemShading(bool value) {
    Change(mDemShading, value, &DisplaySettings_t::Broadcast);
}

void DisplaySettings_t::TideLevelCurrentArrow(bool value) {
    Change(mTideLevelCurrentArrow, value, &DisplaySettings_t::Broadcast);
}

void DisplaySettings_t::RouteLineWidth(float value) {
    Change(mRouteLineWidth, value, &DisplaySettings_t::BroadcastOverlayOnlyChange);
}

void DisplaySettings_t::TrackLineWidth(float value) {
    Change(mTrackLineWidth, value, &DisplaySettings_t::BroadcastOverlayOnlyChange);
}

void DisplaySettings_t::SmoothLines(bool value) {
    Change(mSmoothLines, value, &DisplaySettings_t::BroadcastOverlayOnlyChange);
}

void DisplaySettings_t::InvertPitch(bool value) {
    // Only stored. Listeners are not told, so whoever uses it has to read it when needed.
    Store(mInvertPitch, value);
}

float DisplaySettings_t::ScaleToIconSize(float size) const {
    constexpr std::array cFactors = {0.5f, 0.75f, 1.0f, 1.25f, 1.5f};
    // Counts from the smallest size, so the enumerators must follow each other without gaps and in
    // the order of the factors. The smallest has index 0 and turns a size of 16 into 8.
    const auto index = static_cast<std::size_t>(static_cast<int>(IconSize()) -
                                                static_cast<int>(IconSize_t::Smallest));
    // A value below the smallest becomes a huge unsigned index, so this one comparison catches
    // both ends.
    base::Assert(index < cFactors.size());
    return size * cFactors[index];
}

void DisplaySettings_t::DetailedMaps(bool value) {
    // Sets the new value and compares the former one in a single step. This is a plain member that
    // the constructor does not read from the settings key.
    if (std::exchange(mDetailedMaps, value) != value) {
        Broadcast();
    }
}

void DisplaySettings_t::AlwaysDetailedMaps(bool value) {
    if (std::exchange(mAlwaysDetailedMaps, value) != value) {
        Broadcast();
    }
}

void DisplaySettings_t::EndUpdate() {
    // Must come first: the broadcasts look at this flag and would otherwise only note their debt
    // again.
    mIsUpdating = false;
    // The widest debt goes first. The feature change ends in Broadcast(), which settles an owed
    // general broadcast too, so listeners are not told twice.
    if (mOwesDisplayFeatureChange) {
        BroadcastDisplayFeatureChange();
    } else if (mOwesBroadcast) {
        Broadcast();
    } else if (mOwesOverlayChange) {
        BroadcastOverlayOnlyChange();
    }
}

void DisplaySettings_t::Broadcast() {
    // Notes the debt during an update and clears it otherwise, before the listeners are called.
    mOwesBroadcast = mIsUpdating;
    if (mIsUpdating) {
        return;
    }
    try {
        mListeners.Notify(
            [](DisplaySettingsListener_t& listener) { listener.DisplaySettingsChanged(); });
    } catch (const base::except::Exception_t&) {  // the setting is changed all the same
    }
}

void DisplaySettings_t::BroadcastDisplayFeatureChange() {
    mOwesDisplayFeatureChange = mIsUpdating;
    if (!mIsUpdating) {
        // Rebuilt before the broadcast, so that listeners who fetch the filters in answer to it
        // get the new ones.
        mDisplayFeatures.BuildDisplayFeatures();
        Broadcast();
    }
}

void DisplaySettings_t::BroadcastOverlayOnlyChange() {
    if (mIsUpdating) {
        mOwesOverlayChange = true;
        return;
    }
    mListeners.Notify(
        [](DisplaySettingsListener_t& listener) { listener.OverlaySettingsChanged(); });
    mOwesOverlayChange = false;
}

bool DisplaySettings_t::Shows(const Switch_t& feature) const {
    // Reads the switch of the current profile from the settings, not from the list built last.
    return mDisplayFeatures.GetDisplay(feature.type, feature.category, feature.item);
}

void DisplaySettings_t::Show(const Switch_t& feature, bool value) {
    // Shows() and the call below both use the current profile, so the comparison is with the very
    // switch that would be written.
    if (Shows(feature) != value) {
        mDisplayFeatures.SetDisplay(feature.type, feature.category, feature.item, value,
                                    pro::ProfileManager().CurrentProfile());
        // Comes after the switch is stored, because the rebuild reads the switches from the
        // settings.
        BroadcastDisplayFeatureChange();
    }
}

DisplaySettings_t& DisplaySettings() {
    // Made at the first call and never destroyed, so it can still be used while other static
    // objects are being torn down.
    static DisplaySettings_t& settings = *new DisplaySettings_t(win::SettingsKey());
    return settings;
}

}  // namespace map
