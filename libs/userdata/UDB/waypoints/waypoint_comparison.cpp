/*
 * Compares two states of a waypoint and merges them field by field. The helpers at the top settle
 * when a value is missing, when two values agree and when a value from a copy is news; the type of
 * the field picks the overload. Equals() and FuzzyEquals() build on the first two. The three
 * methods that merge leave both waypoints alone and return a changed copy, or nothing if there is
 * nothing to gain.
 */
#include <algorithm>
#include <string_view>

#include "GLO/text.h"
#include "UDB/files/copies.h"
#include "UDB/values/tolerances.h"
#include "UDB/waypoints/waypoint.h"
#include "WIN/files/file_operations.h"

namespace udb {

namespace {

bool IsMissing(const Waypoint_t::Categories_t& categories) {
    return categories.none();
}

// More specialised than the general template below, so an Optional_t comes here and needs no
// empty().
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
    // Not transitive: "Bern" agrees with an empty city, and that with "Basel", but "Bern" does not
    // agree with "Basel". So it cannot serve to sort or group waypoints.
    return IsMissing(a) || IsMissing(b) || a == b;
}

bool AgreeRounded(const Waypoint_t::Number_t& a, const Waypoint_t::Number_t& b) {
    // GetValue() is reached only if both numbers are known, since Agree() is already true when one
    // is missing.
    return Agree(a, b) || IsAboutSameNumber(a.GetValue(), b.GetValue());
}

// A carriage return that is left over when the other text has ended does count.
bool AreEqualButForCarriageReturns(std::wstring_view a, std::wstring_view b) {
    // "a\r\nb" and "a\nb" are equal: after the "a", the carriage return meets a line feed and is
    // skipped alone, and the rest matches pair by pair.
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

std::wstring InCapitals(std::wstring text) {
    // Carriage returns go too, or a text whose line ends were changed would no longer match as a
    // beginning.
    std::erase(text, L'\r');
    return glo::toupperstr(text);
}

// Whether a copy of the waypoint has something in a field that ours lacks or has otherwise. Units
// cut texts, and some know only capitals.
template <typename Value>
bool IsNews(const Value& ours, const Value& theirs) {
    return !IsMissing(theirs) && !(theirs == ours);
}

// A missing number of ours has to be asked for by itself: AgreeRounded() takes it for agreement,
// and a depth that only the copy knows would be lost.
bool IsNews(const Waypoint_t::Number_t& ours, const Waypoint_t::Number_t& theirs) {
    return !IsMissing(theirs) && (IsMissing(ours) || !AgreeRounded(ours, theirs));
}

// A text that ours begins with is no news: for "Campsite by the lake", neither "Campsite" nor
// "CAMPSITE" is, but "Campsite 2" is. An empty text is the beginning of every other, so it never
// counts.
bool IsNews(const std::wstring& ours, const std::wstring& theirs) {
    return !ours.starts_with(theirs) && !InCapitals(ours).starts_with(InCapitals(theirs));
}

// Without this overload the template would be the better match, and a text that was merely cut
// would count as news.
bool IsNews(const Rare_t<std::wstring>& ours, const Rare_t<std::wstring>& theirs) {
    return IsNews(*ours, *theirs);
}

bool IsNews(const MapIds_t& ours, const MapIds_t& theirs) {
    return theirs != MapIds_t() && theirs != ours;
}

bool IsNews(Symbol_t ours, Symbol_t theirs) {
    // A copy that shows a found geocache as a plain one must not undo the find. The other way
    // round, from Geocache to GeocacheFound, is news.
    const bool wasFound = ours == Symbol_t::GeocacheFound && theirs == Symbol_t::Geocache;
    return !StandsForUnknown(theirs) && !wasFound && theirs != ours;
}

// SymbolAndName is treated like a missing value, so a copy with it never replaces another mode of
// ours.
bool IsNews(DisplayMode_t ours, DisplayMode_t theirs) {
    return theirs != DisplayMode_t::SymbolAndName && theirs != ours;
}

// Devices get only the links to photos, and give them back as copies. Other programs may keep only
// one link.
Links_t Joined(const Links_t& ours, const Links_t& theirs) {
    // Our links come first and in their order, so the result equals ours exactly when nothing was
    // added. Callers rely on that to detect a change.
    Links_t joined = ours;
    for (const std::wstring& link : theirs) {
        if (std::ranges::none_of(
                ours, [&](const std::wstring& own) { return own == link || IsCopy(own, link); })) {
            joined.push_back(link);
        }
    }
    return joined;
}

}  // namespace

// One field a line.
// clang-format off
bool Waypoint_t::Equals(const Waypoint_t& other) const {
    // The time stamp, the creation time, the thumbnail and the extensions are left out, so
    // waypoints that differ only there are equal. The altitude alone has a tolerance.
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

// Optional details that one side lacks do not count as a difference. The description, the symbol,
// the display mode and both media paths get no such leniency: an empty description differs from a
// filled one.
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

// The copy's values win where they are news. What the copy lacks stays as it is here, so a device
// that drops fields cannot erase them.
std::optional<Waypoint_t> Waypoint_t::WithNewsOf(const Waypoint_t& newer) const {
    Waypoint_t merged = *this;
    bool hasNews = false;
    const auto take = [&](auto... fields) {
        const auto takeOne = [&](auto field) {
            // Compares with this waypoint and not with the merged one, so the order of the fields
            // does not matter.
            if (IsNews(this->*field, newer.*field)) {
                merged.*field = newer.*field;
                hasNews = true;
            }
        };
        (takeOne(fields), ...);
    };
    take(&Waypoint_t::mDescription, &Waypoint_t::mSymbol, &Waypoint_t::mDisplayMode,
         &Waypoint_t::mProximity, &Waypoint_t::mTemperature, &Waypoint_t::mDepth,
         &Waypoint_t::mAddress, &Waypoint_t::mCity, &Waypoint_t::mState, &Waypoint_t::mCountry,
         &Waypoint_t::mPostalCode, &Waypoint_t::mContactInfos, &Waypoint_t::mCategories,
         &Waypoint_t::mUserCategories, &Waypoint_t::mSamples, &Waypoint_t::mExpiration,
         &Waypoint_t::mDestinationMapIds, &Waypoint_t::mShapingMapIds, &Waypoint_t::mVideoPath,
         &Waypoint_t::mAuxText);
    // Asked first, so that an altitude that was only rounded on the way does not count as news.
    if (!IsAboutSameAltitude(mAltitude, newer.mAltitude)) {
        take(&Waypoint_t::mAltitude);
    }
    merged.mLinks = Joined(mLinks, newer.mLinks);
    hasNews |= merged.mLinks != mLinks;
    if (!hasNews) {
        return std::nullopt;
    }
    // From here on there is real news. A position, time stamp or extension that differs is not
    // enough by itself to get here, but comes along with other changes.
    merged.mPosition = newer.mPosition;
    const auto takeKnown = [&](auto field) {
        if (!IsMissing(newer.*field)) {
            merged.*field = newer.*field;
        }
    };
    takeKnown(&Waypoint_t::mTimeStamp);
    takeKnown(&Waypoint_t::mExtensions);
    // The creation time and the thumbnail only fill a gap; ours are kept if there are any.
    if (IsMissing(mCreationTime)) {
        merged.mCreationTime = newer.mCreationTime;
    }
    if (IsMissing(mThumbnail)) {
        merged.mThumbnail = newer.mThumbnail;
    }
    return merged;
}

std::optional<Waypoint_t> Waypoint_t::WithPhotosOf(const Waypoint_t& older) const {
    Links_t photos = older.mLinks;
    // Links that lead to no existing file are dropped, so only files still on the disk are brought
    // back.
    std::erase_if(photos, [](const std::wstring& link) { return !win::FileExists(link); });
    Waypoint_t merged = *this;
    merged.mLinks = Joined(mLinks, photos);
    return merged.mLinks == mLinks ? std::nullopt : std::optional(merged);
}

// Fills gaps only: a field that has a value here is never replaced, even if the other waypoint is
// newer. The copy is made at the first gap that can be filled, so without one the result stays
// empty.
std::optional<Waypoint_t> Waypoint_t::WithMissingDetailsOf(const Waypoint_t& other) const {
    std::optional<Waypoint_t> merged;
    const auto take = [&](auto... fields) {
        const auto takeOne = [&](auto field) {
            if (IsMissing(this->*field) && !IsMissing(other.*field)) {
                if (!merged) {
                    merged = *this;
                }
                (*merged).*field = other.*field;
            }
        };
        (takeOne(fields), ...);
    };
    take(&Waypoint_t::mDescription, &Waypoint_t::mAddress, &Waypoint_t::mCity, &Waypoint_t::mState,
         &Waypoint_t::mCountry, &Waypoint_t::mPostalCode, &Waypoint_t::mLinks,
         &Waypoint_t::mContactInfos, &Waypoint_t::mCategories, &Waypoint_t::mUserCategories,
         &Waypoint_t::mProximity);
    // Or the next copy that was changed in between would count as newer, without the description.
    if (merged && merged->mDescription != mDescription && mTimeStamp.IsKnown() &&
        other.mTimeStamp.IsKnown() && mTimeStamp < other.mTimeStamp) {
        // Moves the time stamp only forwards, and only if the description was filled in: with ours
        // at 10 and the other at 12, the result has 12.
        merged->mTimeStamp = other.mTimeStamp;
    }
    return merged;
}

}  // namespace udb
