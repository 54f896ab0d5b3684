/*
 * Builds the list of map features that the user can switch on and off, and the filters that keep
 * the hidden ones off the map. The categories and their subcategories come from the search
 * parameters, the switches from the settings of a profile. One recursive pass makes both the list
 * and the filters, so they agree with each other. Changing a switch only writes the settings;
 * BuildDisplayFeatures() must run afterwards for the list, the filters and the hash to follow.
 */
#include "MAP/settings/display_features.h"

#include <algorithm>
#include <bit>
#include <iterator>

#include "MAP/settings/display_settings.h"
#include "MAP/symbols/symbol_tables.h"
#include "MAP/types/filters.h"
#include "PRO/profile_manager.h"
#include "base/except.h"

namespace map {
namespace {

// The subkey for all switches of a profile. Resetting a profile deletes it whole, so nothing else
// should be kept under it.
constexpr wchar_t cKeyName[] = L"DisplayFeature";

// Given to lines and areas, for which ImageOf() looks up no symbol.
constexpr int cOtherPlaceImage = 76;

using Type_t = DisplayFeatureSettings_t::Type_t;
using Parent_t = DisplayFeatureSettings_t::Parent_t;

Type_t TypeOf(const mpl::ItemLabel_t& label) {
    switch (label.itemClass) {
        case mpl::ItemClass_t::Points:
            return Type_t::Point;
        case mpl::ItemClass_t::Lines:
            return Type_t::Line;
        case mpl::ItemClass_t::PublicLandSurvey:
            return Type_t::Area;
    }
    base::Unreachable();
}

// The fixed ones, and then the others by name.
mpl::ItemLabels_t InOrder(mpl::ItemLabels_t fixed, mpl::ItemLabels_t sorted) {
    // Only the second list is sorted; the fixed one keeps the order in which it came and goes in
    // front.
    std::ranges::sort(sorted, mpl::ItemLabel_t::CompareLabelName_t());
    std::ranges::move(sorted, std::back_inserter(fixed));
    return fixed;
}

mpl::ItemLabels_t Categories() {
    mpl::ItemLabels_t fixed, sorted;
    mpl::MdbSearchParameters().GetDisplayFilterLabels(fixed, sorted);
    return InOrder(std::move(fixed), std::move(sorted));
}

mpl::ItemLabels_t Subcategories(mpl::Items_t category) {
    mpl::ItemLabels_t fixed, sorted;
    mpl::MdbSearchParameters().GetSubtypeDisplayFilterLabels(category, fixed, sorted);
    return InOrder(std::move(fixed), std::move(sorted));
}

// A category is represented by its first subcategory, and that by its first type.
int ImageOf(Type_t type, const mpl::Filter_t& types) {
    if (type != Type_t::Point) {
        return cOtherPlaceImage;
    }
    // The list must not be empty, which BuildDisplayFeature() asserts before it calls this. The
    // lowest set bit is the first subtype: a mask of binary 1100 gives subtype 2.
    const mpl::FilterElement_t& first = *types.begin();
    return LookupDefaultSymbolImage(first.type,
                                    static_cast<std::uint8_t>(std::countr_zero(first.subtypes)));
}

// Where the settings keep the switches of a category.
win::RegKey_t KeyOf(Type_t type, const Parent_t& parent, mpl::Items_t item, int profile) {
    const pro::ProfileManager_t& profiles = pro::ProfileManager();
    const win::RegKey_t root = profiles.ProfileExists(profile)
                                   ? profiles.Profile(profile).SubKey(cKeyName)
                                   : win::RegKey_t(win::SettingsKey(), cKeyName);
    // A category has no parent and is its own group, so its switch lies beside those of its
    // subcategories. With type 2, category 12 and subcategory 15, the key ends in 2\12 and holds
    // the values "12" and "15".
    const mpl::Items_t group = parent.value_or(item);
    return {root, std::to_wstring(type) + L'\\' + std::to_wstring(group)};
}

win::RegValue_t<bool> SwitchOf(Type_t type, const Parent_t& parent, mpl::Items_t item,
                               int profile) {
    // The default is true, so a feature whose switch was never stored is shown.
    return {KeyOf(type, parent, item, profile), std::to_wstring(item), true};
}

// Its All node, if that is in the list.
mpl::Items_t RepresentativeOf(mpl::Items_t category) {
    mpl::ItemLabels_t labels, sorted;
    mpl::MdbSearchParameters().GetSubtypeDisplayFilterLabels(category, labels, sorted);
    std::ranges::move(sorted, std::back_inserter(labels));
    // Takes the first item within the range of All nodes that is not the category itself, looking
    // through the fixed labels before the sorted ones. Without one the category stands for itself.
    const auto found = std::ranges::find_if(labels, [category](const mpl::ItemLabel_t& label) {
        return label.id <= mpl::gcLastAllItem && label.id != category;
    });
    return found != labels.end() ? found->id : category;
}

bool HidesServices() {
    win::RegValue_t<int> services(win::SettingsKey(), gcServicesSetting,
                                  DisplaySettings_t::Default);
    // A number outside the enumeration is put back to the default, so it cannot hide anything.
    if (services.Get() < DisplaySettings_t::Default || services.Get() > DisplaySettings_t::Hidden) {
        services.SetToDefault();
    }
    return services.Get() == DisplaySettings_t::Hidden;
}

void AppendBits(const std::vector<DisplayFeature_t>& features, std::vector<bool>& bits) {
    for (const DisplayFeature_t& feature : features) {
        // Subcategories come before their category. This order is part of the hash, so changing it
        // changes the hash of the same switches.
        AppendBits(feature.SubTypes(), bits);
        bits.push_back(feature.Value());
    }
}

}  // namespace

void DisplayFeatureSettings_t::BuildDisplayFeatures() {
    const std::scoped_lock lock(mMutex);
    // Collected apart from mHidden, so the old filters stay as they are if building throws.
    Filters_t hidden;
    mFeatures = BuildFeatures(pro::ProfileManager().CurrentProfile(), hidden);
    // The services have a setting of their own besides the switches. Their filter joins that of
    // the points, so callers need only one filter for a type.
    if (HidesServices()) {
        hidden.ofType[Type_t::Point] += ServiceFilter();
    }
    mHidden = hidden;
    // Makes the next DisplayFeaturesHash() compute it anew from the new list.
    mHash.clear();
}

const DisplayFeatureSettings_t::Features_t& DisplayFeatureSettings_t::DisplayFeatureList() const {
    const std::scoped_lock lock(mMutex);
    // The lock ends with the return, while the reference lives on. That is why a rebuild must wait
    // until nobody reads the list.
    return mFeatures;
}

const mpl::Filter_t& DisplayFeatureSettings_t::ExclusiveFilter(Type_t type) const {
    const std::scoped_lock lock(mMutex);
    return mHidden.ofType[type];
}

std::wstring DisplayFeatureSettings_t::DisplayFeaturesHash() {
    constexpr std::size_t cBitsInDigit = 4;
    constexpr wchar_t cDigits[] = L"0123456789abcdef";
    if (mHash.empty()) {
        std::vector<bool> bits;
        // Taken from the built list and not from the settings, so the hash belongs to the same
        // state as the filters.
        AppendBits(mFeatures, bits);
        // What is left of the last digit counts as shown.
        bits.resize(std::max<std::size_t>(1, (bits.size() + 3) / cBitsInDigit) * cBitsInDigit,
                    true);
        for (std::size_t i = 0; i < bits.size(); i += cBitsInDigit) {
            // The first switch is the lowest bit of its digit. Five switches are filled up to
            // eight; with only the first hidden, the digits are 14 and 15, which gives "ef".
            mHash += cDigits[bits[i] | bits[i + 1] << 1 | bits[i + 2] << 2 | bits[i + 3] << 3];
        }
    }
    return mHash;
}

DisplayFeatureSettings_t::Features_t DisplayFeatureSettings_t::DisplayFeaturesForProfile(
    int profile) const {
    // Only collected because BuildFeatures() needs somewhere to put it; the filters in use stay
    // untouched.
    Filters_t hidden;
    return BuildFeatures(profile, hidden);
}

void DisplayFeatureSettings_t::ResetDisplayFeaturesForProfile(int profile) {
    // For an unknown profile KeyOf() falls back to the common settings, so without this check a
    // reset might seem to apply there.
    if (pro::ProfileManager_t& profiles = pro::ProfileManager(); profiles.ProfileExists(profile)) {
        // With the subkey gone, each switch reads as its default, which is shown.
        profiles.Profile(profile).DeleteSubKey(cKeyName);
    }
}

bool DisplayFeatureSettings_t::GetDisplay(Type_t type, const Parent_t& parent,
                                          mpl::Items_t item) const {
    return GetDisplay(type, parent, item, pro::ProfileManager().CurrentProfile());
}

bool DisplayFeatureSettings_t::GetDisplay(Type_t type, const Parent_t& parent, mpl::Items_t item,
                                          int profile) const {
    return SwitchOf(type, parent, item, profile).Get();
}

void DisplayFeatureSettings_t::SetDisplay(Type_t type, const Parent_t& parent, mpl::Items_t item,
                                          bool value, int profile) {
    SwitchOf(type, parent, item, profile).Set(value);
}

void DisplayFeatureSettings_t::Update(const DisplayFeature_t& feature, const Parent_t& parent,
                                      int profile) {
    SetDisplay(feature.DisplayFeatureType(), parent, feature.ItemType(), feature.Value(), profile);
    for (const DisplayFeature_t& subType : feature.SubTypes()) {
        // The feature's own item becomes the parent, so the switch is written into the key from
        // which GetDisplay() reads it.
        Update(subType, feature.ItemType(), profile);
    }
}

DisplayFeatureSettings_t::Features_t DisplayFeatureSettings_t::BuildFeatures(
    int profile, Filters_t& hidden) const {
    Features_t features;
    for (const mpl::ItemLabel_t& category : Categories()) {
        features.push_back(BuildDisplayFeature(TypeOf(category), {}, category, profile, hidden));
    }
    base::Assert(!features.empty());
    return features;
}

DisplayFeature_t DisplayFeatureSettings_t::BuildDisplayFeature(Type_t type, const Parent_t& parent,
                                                               const mpl::ItemLabel_t& label,
                                                               int profile,
                                                               Filters_t& hidden) const {
    const mpl::MdbSearchParameters_t& tree = mpl::MdbSearchParameters();
    // A subcategory is looked up within its parent; a category is looked up through its All node,
    // if it has one.
    mpl::Filter_t types = parent ? tree.GenerateDisplayFilter(*parent, label.id)
                                 : tree.GenerateDisplayFilter(label.id, RepresentativeOf(label.id));
    base::Assert(!types.empty());
    const int image = ImageOf(type, types);
    const bool isShown = GetDisplay(type, parent, label.id, profile);

    Features_t subTypes;
    // Only a category goes down a level, so the recursion ends after the subcategories.
    if (!parent) {
        for (const mpl::ItemLabel_t& subcategory : Subcategories(label.id)) {
            subTypes.push_back(BuildDisplayFeature(type, label.id, subcategory, profile, hidden));
        }
    }
    // Take a hidden category with three subcategories, one of them hidden: only the types of that
    // one are added. A hidden category without subcategories adds its own.
    if (!isShown && subTypes.empty()) {
        types.make_exclusive();
        hidden.ofType[type] += types;
    }
    return {type, label.id, std::move(subTypes), label.label, image, isShown};
}

}  // namespace map
