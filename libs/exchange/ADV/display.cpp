/*
 * Formats an adventure's values for display and checks entered texts against their limits. A value
 * that is not known becomes an empty string. The validators chain Require with &&, so the first
 * rule that fails supplies the message and later ones are not tried. When all rules hold, message
 * keeps its old content, so callers must go by the result.
 */
#include "ADV/display.h"

#include <algorithm>
#include <limits>

#include "ADV/adventure.h"
#include "ADV/impl/text.h"
#include "GLO/text.h"
#include "GLO/uri.h"
#include "WIN/encoding.h"
#include "measurement/units.h"

namespace adv {

namespace {

// A double holds every 32-bit integer exactly, so this limit survives the cast back unchanged.
constexpr double cLargestStored = std::numeric_limits<std::uint32_t>::max();

bool Require(bool holds, const char* textKey, std::wstring& message) {
    if (!holds) {
        message = impl::Text(textKey);
    }
    return holds;
}

// Limits count UTF-8 bytes, not characters: "é" as one code point takes two.
bool Fits(const std::wstring& text, std::uint64_t bytes) {
    return glo::SizeInBytes(text, win::Utf8Encoding()) <= bytes;
}

}  // namespace

// Clamping keeps the key among the five from 1 to 5: 0 gives 1, and 9 gives 5.
std::wstring StringForDifficulty(unsigned int difficulty) {
    return impl::Text("IDS_ADV_DIFFICULTY_" + std::to_string(std::clamp(difficulty, 1u, 5u)));
}

std::wstring DateString(const Adventure_t& adventure) {
    const udb::Track_t* const track = adventure.MainTrack();
    return track != nullptr ? DatePostedString(track->StartTime()) : std::wstring();
}

std::wstring DatePostedString(const glo::Optional_t<glo::Time_t>& time) {
    return time.IsKnown()
               ? time.GetValue().ToStringLocal(glo::Time_t::LongDate, glo::Time_t::NoTime)
               : std::wstring();
}

std::wstring LengthString(unsigned int meters) {
    return measurement::Units().DistanceConverter().AsString(meters);
}

std::wstring DurationString(const glo::Optional_t<glo::TimeSpan_t>& duration) {
    // The clock of a track may have gone backwards.
    return duration.IsKnown() ? std::max(duration.GetValue(), glo::TimeSpan_t()).Duration(false)
                              : std::wstring();
}

std::wstring ElevationString(const glo::Optional_t<double>& meters) {
    return meters.IsKnown() ? measurement::Units().ElevationConverter().AsString(meters.GetValue())
                            : std::wstring();
}

std::wstring TagsString(const std::vector<std::wstring>& tags) {
    std::wstring text;
    for (const std::wstring& tag : tags) {
        // Comparing addresses, not texts, finds the first element, so equal tags stay separated:
        // "a" twice gives "a,a".
        text += (&tag == tags.data() ? L"" : L",") + tag;
    }
    return text;
}

std::uint32_t MaxLengthMiles() {
    const double length = measurement::Units().DistanceConverter().ValueToMajor(cLargestStored);
    // Casting a double beyond the target's range is undefined, hence the min. The unit follows the
    // user's setting: in kilometres, 4294967295 m gives 4294967.
    return static_cast<std::uint32_t>(std::min(length, cLargestStored));
}

std::uint32_t MaxDurationHours() {
    // 4294967295 seconds / 3600 is about 1193046.47, and the cast drops the fraction to give
    // 1193046.
    return static_cast<std::uint32_t>(
        cLargestStored / (glo::TimeSpan_t::mcSecondsPerMinute * glo::TimeSpan_t::mcMinutesPerHour));
}

std::wstring CoverArtImageUrl(const std::wstring& baseUrl, const std::wstring& imageName) {
    // Only the image name is encoded, so baseUrl must already be in URL form.
    return baseUrl + (baseUrl.ends_with(L'/') ? L"" : L"/") + L"WebPreview/" +
           base::network::UriEncodeParam(imageName);
}

bool ValidateTitle(const std::wstring& title, std::wstring& message) {
    return Require(!title.empty(), "IDS_ADV_EMPTY_TITLE", message) &&
           Require(Fits(title, gcMaxTitleByteLength), "IDS_ADV_TITLE_LENGTH", message);
}

bool ValidateDescription(const std::wstring& description, std::wstring& message) {
    return Require(!description.empty(), "IDS_ADV_DESCRIPTION_EMPTY", message);
}

bool ValidateType(const std::wstring& type, std::wstring& message) {
    return Require(!type.empty(), "IDS_ADV_TYPE_EMPTY", message) &&
           Require(Fits(type, gcMaxTypeByteLength), "IDS_ADV_ACTIVITY_LENGTH", message);
}

// Unlike a title or type, an empty tag is accepted.
bool ValidateTag(const std::wstring& tag, std::wstring& message) {
    return Require(Fits(tag, gcMaxTagByteLength), "IDS_ADV_TAG_LENGTH", message);
}

}  // namespace adv
