#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "GLO/optional.h"
#include "GLO/time.h"
#include "GLO/time_span.h"

// An adventure's values as the user sees and enters them.
namespace adv {

class Adventure_t;

// The value in the user's language and units. What is not known is an empty text.
std::wstring StringForDifficulty(unsigned int difficulty);  // the nearest of 1 to 5
std::wstring DateString(const Adventure_t& adventure);      // when its main track began
std::wstring DatePostedString(const glo::Optional_t<glo::Time_t>& time);
std::wstring LengthString(unsigned int meters);
std::wstring DurationString(const glo::Optional_t<glo::TimeSpan_t>& duration);
std::wstring ElevationString(const glo::Optional_t<double>& meters);
std::wstring TagsString(const std::vector<std::wstring>& tags);

// The greatest length and duration that can be stored.
std::uint32_t MaxLengthMiles();  // or whatever the user's larger unit is
std::uint32_t MaxDurationHours();

std::wstring CoverArtImageUrl(const std::wstring& baseUrl, const std::wstring& imageName);

// False, with a message for the user, when the text is empty or too long. A tag may be empty, and a
// description of any length.
bool ValidateTitle(const std::wstring& title, std::wstring& message);
bool ValidateDescription(const std::wstring& description, std::wstring& message);
bool ValidateType(const std::wstring& type, std::wstring& message);
bool ValidateTag(const std::wstring& tag, std::wstring& message);

}  // namespace adv
