#pragma once

#include <mutex>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "MPL/categories/search_parameters.h"

namespace map {

// A kind of map features that the user can show or hide: a category of MPL/categories.
class DisplayFeature_t {
public:
    enum DisplayFeatureType_t : int { Area = 0, Line = 1, Point = 2 };

    DisplayFeature_t(DisplayFeatureType_t type, mpl::Items_t item, std::wstring name,
                     int imageIndex, bool value)
        : DisplayFeature_t(type, item, {}, std::move(name), imageIndex, value) {}
    DisplayFeature_t(DisplayFeatureType_t type, mpl::Items_t item,
                     std::vector<DisplayFeature_t> subTypes, std::wstring name, int imageIndex,
                     bool value)
        : mType(type),
          mItem(item),
          mSubTypes(std::move(subTypes)),
          mName(std::move(name)),
          mImageIndex(imageIndex),
          mValue(value) {}

    DisplayFeatureType_t DisplayFeatureType() const { return mType; }
    mpl::Items_t ItemType() const { return mItem; }
    // Sub-types have none themselves.
    const std::vector<DisplayFeature_t>& SubTypes() const { return mSubTypes; }
    const std::wstring& Name() const { return mName; }
    int ImageIndex() const { return mImageIndex; }  // in the list of map symbols

    bool Value() const { return mValue; }  // whether it is shown
    void Value(bool value) { mValue = value; }
    void AddSubType(const DisplayFeature_t& subType) { mSubTypes.push_back(subType); }

private:
    DisplayFeatureType_t mType;
    mpl::Items_t mItem;
    std::vector<DisplayFeature_t> mSubTypes;
    std::wstring mName;
    int mImageIndex;
    bool mValue;
};

// What the user wants to see on the map: a switch for each feature and profile, in the settings.
//
// The features and filters are those of the profile that was current at the last
// BuildDisplayFeatures(). Neither a new profile nor a changed switch rebuilds them: the caller
// does, while nobody reads them.
//
// A hidden feature with sub-types hides nothing by itself; each of them has its own switch.
class DisplayFeatureSettings_t {
public:
    using Features_t = std::vector<DisplayFeature_t>;
    using Type_t = DisplayFeature_t::DisplayFeatureType_t;
    using Parent_t = std::optional<mpl::Items_t>;  // only of a sub-type

    DisplayFeatureSettings_t() { BuildDisplayFeatures(); }

    void BuildDisplayFeatures();
    const Features_t& DisplayFeatureList() const;
    // Exclusive filters of all that is hidden.
    const mpl::Filter_t& AreaExclusiveFilter() const { return ExclusiveFilter(Type_t::Area); }
    const mpl::Filter_t& LineExclusiveFilter() const { return ExclusiveFilter(Type_t::Line); }
    const mpl::Filter_t& PointExclusiveFilter() const { return ExclusiveFilter(Type_t::Point); }
    // Tells two sets of switches apart. Hexadecimal, four switches a digit.
    std::wstring DisplayFeaturesHash();

    // DisplayFeaturesForProfile() and the functions behind it go to the settings each time. An
    // unknown profile has the switches of no profile.
    Features_t DisplayFeaturesForProfile(int profile) const;
    void ResetDisplayFeaturesForProfile(int profile);  // only of a known profile
    bool GetDisplay(Type_t type, const Parent_t& parent, mpl::Items_t item) const;
    bool GetDisplay(Type_t type, const Parent_t& parent, mpl::Items_t item, int profile) const;
    void SetDisplay(Type_t type, const Parent_t& parent, mpl::Items_t item, bool value,
                    int profile);
    void Update(const DisplayFeature_t& feature, const Parent_t& parent, int profile);

private:
    // By Type_t.
    struct Filters_t {
        mpl::Filter_t ofType[3];
    };

    const mpl::Filter_t& ExclusiveFilter(Type_t type) const;
    Features_t BuildFeatures(int profile, Filters_t& hidden) const;
    DisplayFeature_t BuildDisplayFeature(Type_t type, const Parent_t& parent,
                                         const mpl::ItemLabel_t& label, int profile,
                                         Filters_t& hidden) const;

    mutable std::recursive_mutex mMutex;
    Features_t mFeatures;
    Filters_t mHidden;
    std::wstring mHash;  // empty until it is asked for
};

}  // namespace map
