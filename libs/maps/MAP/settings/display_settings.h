#pragma once

#include "MAP/settings/display_features.h"
#include "THR/listeners.h"
#include "WIN/registry.h"

namespace map {

// The symbols of navigation aids.
enum class NavaidType_t : int { Noaa, Iala };

inline constexpr wchar_t gcServicesSetting[] = L"DisplayServices";

// Is called on the thread that changes a setting.
class DisplaySettingsListener_t {
public:
    virtual ~DisplaySettingsListener_t() = default;
    virtual void DetailLevelChanged() = 0;
    virtual void DisplaySettingsChanged() = 0;  // draw the map again
    virtual void OverlaySettingsChanged() = 0;  // draw only routes and tracks again
};

// How the user wants the map to be drawn. Every change is written to the settings at once, and told
// to the listeners; giving a setting the value that it has does nothing.
//
// Between BeginUpdate() and EndUpdate() only changes of the detail level are told. At the end the
// listeners hear of one change at most: when the map is to be drawn again, that of the overlay
// waits for the next of its kind.
//
// Any thread may add and remove listeners. The settings themselves have no lock.
class DisplaySettings_t {
public:
    // Services such as restaurants. What tells the first two apart is up to the view.
    enum Display_t : int { Default = 0, Shown = 1, Hidden = 2 };
    enum class RenderingQuality_t : int { Low = -1, Normal, High };
    enum class LabelQuantity_t : int { Few = -1, Normal, Many };
    enum class IconSize_t : int { Smallest = -1, Small, Normal, Large, Largest };

    // What is missing or out of range gets its default. Programs ask DisplaySettings().
    explicit DisplaySettings_t(const win::RegKey_t& key);

    Display_t Services() const { return mServices.Get(); }
    bool Sectors() const { return mSectors.Get(); }         // of lights
    int DetailLevel() const { return mDetailLevel.Get(); }  // one of MapDetailLevels_t
    RenderingQuality_t RenderingQuality() const { return mRenderingQuality.Get(); }
    LabelQuantity_t LabelQuantity() const { return mLabelQuantity.Get(); }
    IconSize_t IconSize() const { return mIconSize.Get(); }
    int ElevationExaggeration() const { return mElevationExaggeration.Get(); }  // percent
    NavaidType_t NavaidType() const { return mNavaidType.Get(); }
    double SafetyContourDepth() const { return mSafetyContourDepth.Get(); }
    bool DemShading() const { return mDemShading.Get(); }
    bool TideLevelCurrentArrow() const { return mTideLevelCurrentArrow.Get(); }
    float RouteLineWidth() const { return mRouteLineWidth.Get(); }
    float TrackLineWidth() const { return mTrackLineWidth.Get(); }
    bool SmoothLines() const { return mSmoothLines.Get(); }
    bool InvertPitch() const { return mInvertPitch.Get(); }

    void Services(Display_t value);
    void Sectors(bool value);
    void DetailLevel(int value);
    void RenderingQuality(RenderingQuality_t value);
    void LabelQuantity(LabelQuantity_t value);
    void IconSize(IconSize_t value);
    void ElevationExaggeration(int value);  // beyond 0 to 200 it becomes 100
    void NavaidType(NavaidType_t value);
    void SafetyContourDepth(double value);
    void DemShading(bool value);
    void TideLevelCurrentArrow(bool value);
    void RouteLineWidth(float value);
    void TrackLineWidth(float value);
    void SmoothLines(bool value);
    void InvertPitch(bool value);  // tells nobody

    float ScaleToIconSize(float size) const;

    // Not stored in the settings.
    bool DetailedMaps() const { return mDetailedMaps; }
    void DetailedMaps(bool value);
    // Not stored in the settings. For a view that shows detailed maps in any case.
    bool AlwaysDetailedMaps() const { return mAlwaysDetailedMaps; }
    void AlwaysDetailedMaps(bool value);

    // Some display features of the current profile.
    bool Navaids() const { return Shows(cNavaids); }
    bool Soundings() const { return Shows(cSoundings); }
    bool ChartBorders() const { return Shows(cChartBorders); }
    bool PhotoPoints() const { return Shows(cPhotoPoints); }
    bool TideStations() const { return Shows(cTideStations); }
    bool CurrentStations() const { return Shows(cCurrentStations); }
    bool MarineServices() const { return Shows(cMarineServices); }
    void Navaids(bool value) { Show(cNavaids, value); }
    void Soundings(bool value) { Show(cSoundings, value); }
    void ChartBorders(bool value) { Show(cChartBorders, value); }
    void PhotoPoints(bool value) { Show(cPhotoPoints, value); }
    void TideStations(bool value) { Show(cTideStations, value); }
    void CurrentStations(bool value) { Show(cCurrentStations, value); }
    void MarineServices(bool value) { Show(cMarineServices, value); }

    // All display features. Whoever changes them calls BroadcastDisplayFeatureChange(), and so does
    // whoever changes the profile.
    DisplayFeatureSettings_t& DisplayFeatures() { return mDisplayFeatures; }
    const DisplayFeatureSettings_t& DisplayFeatures() const { return mDisplayFeatures; }

    void AddListener(DisplaySettingsListener_t* listener) const { mListeners.Add(listener); }
    void RemoveListener(DisplaySettingsListener_t* listener) const { mListeners.Remove(listener); }

    void BeginUpdate() { mIsUpdating = true; }  // doesn't nest
    void EndUpdate();
    void Broadcast();
    void BroadcastDisplayFeatureChange();  // rebuilds the display features first
    void BroadcastOverlayOnlyChange();

private:
    struct Switch_t {
        DisplayFeature_t::DisplayFeatureType_t type;
        mpl::Items_t category, item;
    };
    static constexpr mpl::Items_t cMarinePoints{226}, cMarineLines{236};
    static constexpr Switch_t cNavaids{DisplayFeature_t::Point, cMarinePoints, mpl::Items_t{328}};
    static constexpr Switch_t cSoundings{DisplayFeature_t::Point, cMarinePoints, mpl::Items_t{326}};
    static constexpr Switch_t cChartBorders{DisplayFeature_t::Line, cMarineLines,
                                            mpl::Items_t{378}};
    static constexpr Switch_t cPhotoPoints{DisplayFeature_t::Point, cMarinePoints,
                                           mpl::Items_t{379}};
    static constexpr Switch_t cTideStations{DisplayFeature_t::Point, cMarinePoints,
                                            mpl::Items_t{331}};
    static constexpr Switch_t cCurrentStations{DisplayFeature_t::Point, cMarinePoints,
                                               mpl::Items_t{380}};
    static constexpr Switch_t cMarineServices{DisplayFeature_t::Point,
                                              mpl::gcOffshoreMarineServices, mpl::Items_t{271}};

    using Broadcast_t = void (DisplaySettings_t::*)();

    // False when it has the value already.
    template <typename Type>
    static bool Store(win::RegValue_t<Type>& setting, const Type& value);
    template <typename Type>
    void Change(win::RegValue_t<Type>& setting, const Type& value, Broadcast_t broadcast);
    bool Shows(const Switch_t& feature) const;
    void Show(const Switch_t& feature, bool value);

    win::RegValue_t<Display_t> mServices;
    win::RegValue_t<bool> mSectors;
    win::RegValue_t<int> mDetailLevel;
    win::RegValue_t<RenderingQuality_t> mRenderingQuality;
    win::RegValue_t<LabelQuantity_t> mLabelQuantity;
    win::RegValue_t<IconSize_t> mIconSize;
    win::RegValue_t<int> mElevationExaggeration;
    win::RegValue_t<NavaidType_t> mNavaidType;
    win::RegValue_t<double> mSafetyContourDepth;
    win::RegValue_t<bool> mDemShading;
    win::RegValue_t<bool> mTideLevelCurrentArrow;
    win::RegValue_t<float> mRouteLineWidth;
    win::RegValue_t<float> mTrackLineWidth;
    win::RegValue_t<bool> mSmoothLines;
    win::RegValue_t<bool> mInvertPitch;

    DisplayFeatureSettings_t mDisplayFeatures;
    bool mDetailedMaps = true;
    bool mAlwaysDetailedMaps = false;

    bool mIsUpdating = false;
    bool mOwesBroadcast = false;
    bool mOwesDisplayFeatureChange = false;
    bool mOwesOverlayChange = false;
    mutable thr::Listeners_t<DisplaySettingsListener_t> mListeners;
};

// It lives until the process ends.
DisplaySettings_t& DisplaySettings();

}  // namespace map
