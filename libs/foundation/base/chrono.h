#pragma once

#include <cstdint>
#include <string>

// Times and time spans as floating-point seconds, and their texts. The types that most libraries
// use are glo::Time_t, glo::TimeSpan_t and glo::GpsTime_t.
namespace base::chrono {

// What a clock text such as "1:02:05" shows.
enum class DayFlag_t : int {
    Separate = 0,  // "2 days 3:04:05"
    InHours = 1,   // "51:04:05"
    Hidden = 2,    // "3:04:05"
};
enum class SecFlag_t : int {
    Rounded = 0,
    Hidden = 1,        // rounded to whole minutes
    Milliseconds = 2,  // "5.250", but "05" for whole seconds
    AlwaysMilliseconds = 3,
};
enum class HourFlag_t : int { WhenNeeded = 0, Always = 1 };

enum class RoundingBehavior_t : int { ToSeconds = 0, ToMinutes = 1, None = 2 };

// How long the words of a friendly text are.
enum class Format_t : int { Shortest = 0, Short = 1, Long = 2 };

// How a text shows the date, in the user's language.
enum class DateFormatFlag_t : int { DateNone = 0, DateShort = 1, DateMedium = 2, DateLong = 3 };
enum class TimeFormatFlag_t : int { TimeNone = 0, TimeShort = 1, TimeLong = 2 };

class TimeSpan_t {
public:
    static constexpr double scHoursPerDay = 24;
    static constexpr double scMinutesPerHour = 60;
    static constexpr double scSecondsPerMinute = 60;

    struct Units_t {
        std::int64_t days = 0;
        std::int16_t hours = 0;
        std::int16_t minutes = 0;
        double seconds = 0;  // with their fraction
    };

    constexpr TimeSpan_t() = default;
    constexpr explicit TimeSpan_t(double seconds) : mSeconds(seconds) {}

    Units_t Units() const;
    // Rounds halves away from 0. Full minutes and hours carry over; hours carry into days only if
    // asked.
    void RoundUnits(Units_t& units, RoundingBehavior_t behavior, bool carryIntoDays) const;
    std::wstring Str(DayFlag_t days, SecFlag_t seconds, HourFlag_t hours) const;

private:
    double mSeconds = 0;
};

std::wstring StringFromDuration(const double& seconds, DayFlag_t days, SecFlag_t secondsFlag,
                                HourFlag_t hours);
std::wstring StringFromTimeSpan(const TimeSpan_t& span, DayFlag_t days, SecFlag_t seconds,
                                HourFlag_t hours);

// Hours and minutes, or minutes and seconds, in words.
std::wstring UserFriendlyStringFromDuration(const double& seconds, Format_t format);

// Date and time of day, a number of seconds east of Greenwich. Times are seconds since 1970.
std::wstring StringFromTime(double time, double secondsEast, DateFormatFlag_t date,
                            TimeFormatFlag_t clock);

// Devices count their seconds from 1989-12-31 00:00:00 UTC.
inline constexpr double gcGpsEpoch = 631065600;
constexpr double GpsToStandardEpoch(double time) {
    return time + gcGpsEpoch;
}
constexpr double StandardToGpsEpoch(double time) {
    return time - gcGpsEpoch;
}

double TimeAtStartOfDay(double time);  // of the local day
double SystemGmtOffset();              // at present, in seconds, positive east of Greenwich

}  // namespace base::chrono
