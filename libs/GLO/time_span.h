#pragma once

namespace glo {

// A length of time in seconds; may be negative.
class TimeSpan_t {
public:
    static constexpr double mcHoursPerDay = 24;
    static constexpr double mcMinutesPerHour = 60;
    static constexpr double mcSecondsPerMinute = 60;

    constexpr TimeSpan_t() = default;
    constexpr explicit TimeSpan_t(double seconds) : mSeconds(seconds) {}

    constexpr double Seconds() const { return mSeconds; }
    constexpr TimeSpan_t operator-() const { return TimeSpan_t(-mSeconds); }
    auto operator<=>(const TimeSpan_t&) const = default;

private:
    double mSeconds = 0;
};

}  // namespace glo
