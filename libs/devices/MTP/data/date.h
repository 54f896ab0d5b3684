#pragma once

#include <string>

#include "GLO/optional.h"
#include "GLO/time.h"

namespace mtp {

// "20240131T235959Z"
std::wstring MtpDateString(const glo::Time_t& time);

// Tenths of a second (".5") and a zone ("+0200") may follow the seconds; without a zone the time is
// UTC. Unknown when the text is too short; a field without digits is 0.
glo::Optional_t<glo::Time_t> TimeFromMtpDateString(const std::wstring& text);

}  // namespace mtp
