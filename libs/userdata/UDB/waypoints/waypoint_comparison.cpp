#include <cmath>
#include <string_view>

#include "UDB/values/tolerances.h"
#include "UDB/waypoints/waypoint.h"

namespace udb {

namespace {

constexpr double cRounding = 0.0001;  // devices keep these numbers as floats

bool IsMissing(const Waypoint_t::Categories_t& categories) {
    return categories.none();
}

template <typename Value>
bool IsMissing(const glo::Optional_t<Value>& value) {
    return !value.IsKnown();
}

template <typename TextOrList>
bool IsMissing(const TextOrList& value) {
    return value.empty();
}

// Nothing tells them apart: they are equal, or one of them is missing.
template <typename Value>
bool Agree(const Value& a, const Value& b) {
    return IsMissing(a) || IsMissing(b) || a == b;
}

bool AgreeRounded(const Waypoint_t::Number_t& a, const Waypoint_t::Number_t& b) {
    return Agree(a, b) || std::abs(a.GetValue() - b.GetValue()) < cRounding;
}

// A carriage return that is left over when the other text has ended does count.
bool AreEqualButForCarriageReturns(std::wstring_view a, std::wstring_view b) {
    while (!a.empty() && !b.empty()) {
        if (a.front() == b.front()) {
            a.remove_prefix(1);
            b.remove_prefix(1);
        } else if (a.front() == L'\r') {
            a.remove_prefix(1);
        } else if (b.front() == L'\r') {
            b.remove_prefix(1);
        } else {
            return false;
        }
    }
    return a.empty() && b.empty();
}

}  // namespace

// One field a line.
// clang-format off
bool Waypoint_t::Equals(const Waypoint_t& other) const {
    return mPosition == other.mPosition &&
           mDescription == other.mDescription &&
           mProximity == other.mProximity &&
           mDisplayMode == other.mDisplayMode &&
           mSymbol == other.mSymbol &&
           mTemperature == other.mTemperature &&
           mCity == other.mCity &&
           mState == other.mState &&
           IsAboutSameAltitude(mAltitude, other.mAltitude) &&
           mDepth == other.mDepth &&
           mAddress == other.mAddress &&
           mLinks == other.mLinks &&
           mUserCategories == other.mUserCategories &&
           mCategories == other.mCategories &&
           mContactInfos == other.mContactInfos &&
           mCountry == other.mCountry &&
           mPostalCode == other.mPostalCode &&
           mSamples == other.mSamples &&
           mExpiration == other.mExpiration &&
           mDestinationMapIds == other.mDestinationMapIds &&
           mShapingMapIds == other.mShapingMapIds;
}

bool Waypoint_t::FuzzyEquals(const Waypoint_t& other) const {
    return PositionFuzzyEquals(other) &&
           AgreeRounded(mProximity, other.mProximity) &&
           mDisplayMode == other.mDisplayMode &&
           mSymbol == other.mSymbol &&
           AgreeRounded(mTemperature, other.mTemperature) &&
           Agree(mCity, other.mCity) &&
           Agree(mState, other.mState) &&
           IsAboutSameAltitude(mAltitude, other.mAltitude) &&
           AgreeRounded(mDepth, other.mDepth) &&
           Agree(mAddress, other.mAddress) &&
           Agree(mLinks, other.mLinks) &&
           Agree(mUserCategories, other.mUserCategories) &&
           Agree(mCategories, other.mCategories) &&
           Agree(mContactInfos, other.mContactInfos) &&
           Agree(mCountry, other.mCountry) &&
           Agree(mPostalCode, other.mPostalCode) &&
           AreEqualButForCarriageReturns(mDescription, other.mDescription) &&
           Agree(mSamples, other.mSamples) &&
           Agree(mExpiration, other.mExpiration) &&
           mPhotoPath == other.mPhotoPath &&
           mVideoPath == other.mVideoPath &&
           Agree(mAuxText, other.mAuxText);
}
// clang-format on

bool Waypoint_t::PositionFuzzyEquals(const Waypoint_t& other) const {
    return IsAboutSamePosition(mPosition, other.mPosition);
}

}  // namespace udb
