#pragma once

#include <string>

#include "base/chrono.h"

namespace glo {

// A length of time in seconds; may be negative.
class TimeSpan_t {
public:
    static constexpr double mcHoursPerDay = base::chrono::TimeSpan_t::scHoursPerDay;
    static constexpr double mcMinutesPerHour = base::chrono::TimeSpan_t::scMinutesPerHour;
    static constexpr double mcSecondsPerMinute = base::chrono::TimeSpan_t::scSecondsPerMinute;

    constexpr TimeSpan_t() = default;
    constexpr explicit TimeSpan_t(double seconds) : mSeconds(seconds) {}

    constexpr double Seconds() const { return mSeconds; }
    constexpr TimeSpan_t operator-() const { return TimeSpan_t(-mSeconds); }
    auto operator<=>(const TimeSpan_t&) const = default;

    // The span in the user's language: hours and minutes, or minutes, or seconds. Duration rounds
    // up to whole minutes, DurationWithRounding to the nearest. For spans from 0 to 2^32 - 1
    // seconds.
    std::wstring Duration(bool isEstimate) const;
    std::wstring DurationWithRounding(bool isEstimate) const;

private:
    double mSeconds = 0;
};

}  // namespace glo
