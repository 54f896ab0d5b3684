/*
 * Turns times and spans in floating-point seconds into texts for users, and finds the start of the
 * local day and the local offset through the C library. For a clock text, Units splits the
 * seconds, RoundUnits rounds and carries, and Str joins the pieces. Friendly texts are rounded to
 * whole seconds first and take their words from the "Common" resources. Dates go through ICU
 * formatters that are cached per thread, so each call sets the time zone it needs before it
 * formats.
 */
#include "base/chrono.h"

#include <unicode/datefmt.h>
#include <unicode/simpletz.h>

#include <algorithm>
#include <cmath>
#include <ctime>
#include <limits>
#include <map>
#include <memory>
#include <utility>

#include "GLO/utf16.h"
#include "base/resource.h"
#include "plat/locale.h"

namespace base::chrono {

namespace {

constexpr double cSecondsPerHour = TimeSpan_t::scMinutesPerHour * TimeSpan_t::scSecondsPerMinute;
constexpr double cSecondsPerDay = TimeSpan_t::scHoursPerDay * cSecondsPerHour;

std::wstring Padded(std::int64_t number, std::size_t width) {
    const std::wstring digits = std::to_wstring(number);
    // The minimum keeps the unsigned subtraction from wrapping when the number has more digits
    // than the width; such a number is written in full.
    return std::wstring(width - std::min(width, digits.size()), L'0') + digits;
}

std::wstring DaysText(std::int64_t days) {
    const char* const key = days == 1 ? "duration_format_day" : "duration_format_days";
    return std::to_wstring(days) + L" " + string::GetWResource("Common", key, __FILE__, __LINE__) +
           L" ";
}

// Expects seconds that Str has already rounded for the flag, so the milliseconds stay below 1000.
// 5.25 gives ":05" and, with either milliseconds flag, ".250".
std::wstring SecondsText(double seconds, SecFlag_t flag) {
    const double whole = std::trunc(seconds);
    const std::wstring text = L":" + Padded(static_cast<std::int64_t>(whole), 2);
    const auto milliseconds = std::lround((seconds - whole) * 1000);
    const bool showsMilliseconds = flag == SecFlag_t::AlwaysMilliseconds ||
                                   (flag == SecFlag_t::Milliseconds && milliseconds != 0);
    return showsMilliseconds ? text + L"." + Padded(milliseconds, 3) : text;
}

// Both milliseconds flags give None, because Str itself rounds to thousandths before it splits the
// span.
RoundingBehavior_t RoundingFor(SecFlag_t flag) {
    return flag == SecFlag_t::Rounded  ? RoundingBehavior_t::ToSeconds
           : flag == SecFlag_t::Hidden ? RoundingBehavior_t::ToMinutes
                                       : RoundingBehavior_t::None;
}

struct FriendlyKeys_t {
    const char* hoursAndMinutes;
    const char* minutes;
    const char* minutesAndSeconds;
    const char* seconds;
};

constexpr FriendlyKeys_t cShortestKeys = {
    "duration_format_hours_and_min_shortest", "duration_format_min_short",
    "duration_format_min_and_sec_shortest", "duration_format_seconds_short"};
constexpr FriendlyKeys_t cShortKeys = {
    "duration_format_hours_and_min_short", "duration_format_min_short",
    "duration_format_min_and_sec_short", "duration_format_seconds_short"};
constexpr FriendlyKeys_t cLongKeys = {
    "duration_format_hours_and_minutes", "duration_format_minutes",
    "duration_format_minutes_and_seconds", "duration_format_seconds"};

const FriendlyKeys_t& KeysFor(Format_t format) {
    return format == Format_t::Short  ? cShortKeys
           : format == Format_t::Long ? cLongKeys
                                      : cShortestKeys;
}

icu::DateFormat::EStyle DateStyle(DateFormatFlag_t flag) {
    return flag == DateFormatFlag_t::DateNone     ? icu::DateFormat::kNone
           : flag == DateFormatFlag_t::DateShort  ? icu::DateFormat::kShort
           : flag == DateFormatFlag_t::DateMedium ? icu::DateFormat::kMedium
                                                  : icu::DateFormat::kLong;
}

// TimeLong maps to ICU's medium style, which shows seconds but, unlike ICU's long style, no time
// zone.
icu::DateFormat::EStyle ClockStyle(TimeFormatFlag_t flag) {
    return flag == TimeFormatFlag_t::TimeNone    ? icu::DateFormat::kNone
           : flag == TimeFormatFlag_t::TimeShort ? icu::DateFormat::kShort
                                                 : icu::DateFormat::kMedium;
}

// Formatters are slow to make and hold state, so each thread keeps its own. Null when the user's
// language has none.
icu::DateFormat* Formatter(DateFormatFlag_t date, TimeFormatFlag_t clock) {
    thread_local std::map<std::pair<DateFormatFlag_t, TimeFormatFlag_t>,
                          std::unique_ptr<icu::DateFormat>>
        formatters;
    // A new entry starts as null and stays null if ICU has no formatter, so a failure isn't tried
    // again. The locale is read only when an entry is made; a later change doesn't reach
    // formatters that this thread already has. The map keeps ownership of what is returned.
    const auto [formatter, isNew] = formatters.try_emplace({date, clock});
    if (isNew) {
        formatter->second.reset(icu::DateFormat::createDateTimeInstance(
            DateStyle(date), ClockStyle(clock), icu::Locale(plat::DateLocale().c_str())));
    }
    return formatter->second.get();
}

std::tm LocalTime(std::time_t time) {
    std::tm record{};
    // localtime_r need not look at TZ again by itself, so tzset picks up a change made while the
    // program runs.
    tzset();
    localtime_r(&time, &record);
    return record;
}

}  // namespace

// Takes out the largest unit first and passes the rest on: 90061 gives 1 day, then 3661 gives 1
// hour, and 61 gives 1 minute and 1 second. The casts cut towards 0, so a negative span gives
// units that are negative or 0.
TimeSpan_t::Units_t TimeSpan_t::Units() const {
    constexpr double cLongest = 1e15;  // more than any clock can show
    Units_t units;
    // NaN counts as 0, and the clamp keeps the day count within 64 bits, because converting a
    // double that doesn't fit an integer is undefined.
    double rest = std::isnan(mSeconds) ? 0 : std::clamp(mSeconds, -cLongest, cLongest);
    units.days = static_cast<std::int64_t>(rest / cSecondsPerDay);
    rest -= units.days * cSecondsPerDay;
    units.hours = static_cast<std::int16_t>(rest / cSecondsPerHour);
    rest -= units.hours * cSecondsPerHour;
    units.minutes = static_cast<std::int16_t>(rest / scSecondsPerMinute);
    units.seconds = rest - units.minutes * scSecondsPerMinute;
    return units;
}

// Expects units as Units gives them for a span that isn't negative. They are handled from the
// smallest up, so one carry can cause the next: 23:59:59.6 becomes 60 seconds, then 60 minutes,
// then 24 hours and, if asked, one day. A full unit is exactly 60 or 24 at that point, so setting
// it to 0 loses nothing.
void TimeSpan_t::RoundUnits(Units_t& units, RoundingBehavior_t behavior, bool carryIntoDays) const {
    if (behavior == RoundingBehavior_t::ToSeconds) {
        units.seconds = std::round(units.seconds);
    } else if (behavior == RoundingBehavior_t::ToMinutes) {
        // The seconds count as a fraction of a minute: 59 minutes and 30 seconds are 59.5, which
        // rounds to 60 and then carries into the hours.
        const double minutes = units.minutes + units.seconds / scSecondsPerMinute;
        units.minutes = static_cast<std::int16_t>(std::round(minutes));
        units.seconds = 0;
    }
    if (units.seconds >= scSecondsPerMinute) {
        ++units.minutes;
        units.seconds = 0;
    }
    if (units.minutes >= scMinutesPerHour) {
        ++units.hours;
        units.minutes = 0;
    }
    if (carryIntoDays && units.hours >= scHoursPerDay) {
        ++units.days;
        units.hours = 0;
    }
}

std::wstring TimeSpan_t::Str(DayFlag_t dayFlag, SecFlag_t secFlag, HourFlag_t hourFlag) const {
    // A negative span is formatted as its positive counterpart, so both round alike. The minus is
    // left out when no digit but 0 remains: -0.4 gives "0:00", not "-0:00".
    if (mSeconds < 0) {
        const std::wstring text = TimeSpan_t(-mSeconds).Str(dayFlag, secFlag, hourFlag);
        const bool isRoundedToZero = text.find_first_of(L"123456789") == text.npos;
        return isRoundedToZero ? text : L"-" + text;
    }
    const RoundingBehavior_t rounding = RoundingFor(secFlag);
    // Otherwise 5.9996 would have 1000 milliseconds.
    const double seconds =
        rounding == RoundingBehavior_t::None ? std::round(mSeconds * 1000) / 1000 : mSeconds;
    Units_t units = TimeSpan_t(seconds).Units();
    // Without separate days, 24 hours stay as they are, so 86399.6 gives "24:00:00" instead of
    // losing a day that the text wouldn't show.
    RoundUnits(units, rounding, dayFlag == DayFlag_t::Separate);

    std::wstring text;
    if (dayFlag == DayFlag_t::Separate && units.days > 0) {
        text += DaysText(units.days);
    }
    // Days count here even when they are hidden, so a span of exactly one day still has an hour
    // field.
    const bool showsHours = hourFlag == HourFlag_t::Always || units.days + units.hours != 0;
    if (showsHours) {
        const std::int64_t dayHours = dayFlag == DayFlag_t::InHours ? units.days * 24 : 0;
        text += std::to_wstring(dayHours + units.hours) + L":";
    }
    // Minutes are padded only behind hours: "1:05", but "1:01:05".
    text += Padded(units.minutes, showsHours ? 2 : 1);
    if (secFlag != SecFlag_t::Hidden) {
        text += SecondsText(units.seconds, secFlag);
    }
    return text;
}

std::wstring StringFromDuration(const double& seconds, DayFlag_t dayFlag, SecFlag_t secFlag,
                                HourFlag_t hourFlag) {
    return TimeSpan_t(seconds).Str(dayFlag, secFlag, hourFlag);
}

std::wstring StringFromTimeSpan(const TimeSpan_t& span, DayFlag_t dayFlag, SecFlag_t secFlag,
                                HourFlag_t hourFlag) {
    return span.Str(dayFlag, secFlag, hourFlag);
}

std::wstring UserFriendlyStringFromDuration(const double& seconds, Format_t format) {
    constexpr double cLongest = std::numeric_limits<unsigned int>::max();
    // Clamped before the cast, since a double outside the range of unsigned int can't be
    // converted. Negative durations become 0.
    const auto total = static_cast<unsigned int>(std::clamp(std::round(seconds), 0.0, cLongest));
    const unsigned int hours = total / 3600;
    const unsigned int minutes = total % 3600 / 60;
    const unsigned int rest = total % 60;
    const FriendlyKeys_t& keys = KeysFor(format);
    constexpr string::TextTable_t text("Common");
    if (hours != 0) {
        // The seconds are dropped here, not rounded into the minutes: 7399 is 2 hours, 3 minutes
        // and 19 seconds and is told as 2 hours and 3 minutes.
        return text(keys.hoursAndMinutes, hours, minutes);
    }
    if (minutes != 0) {
        return rest == 0 ? text(keys.minutes, minutes)
                         : text(keys.minutesAndSeconds, minutes, rest);
    }
    return text(keys.seconds, rest);
}

std::wstring StringFromTime(double time, double secondsEast, DateFormatFlag_t date,
                            TimeFormatFlag_t clock) {
    const bool showsNothing =
        date == DateFormatFlag_t::DateNone && clock == TimeFormatFlag_t::TimeNone;
    icu::DateFormat* const formatter = showsNothing ? nullptr : Formatter(date, clock);
    if (formatter == nullptr) {
        return {};
    }
    // ICU takes the offset in milliseconds. Limited to one day either way, it is at most 86400000,
    // which fits an int; one hour east gives 3600000.
    const auto offset =
        static_cast<int>(std::clamp(secondsEast, -cSecondsPerDay, cSecondsPerDay)) * 1000;
    // The formatter is shared by calls with other offsets, so the zone is replaced each time. It
    // takes ownership of the new zone and deletes the one before.
    formatter->adoptTimeZone(new icu::SimpleTimeZone(offset, "fixed"));
    icu::UnicodeString text;
    formatter->format(UDate{time * 1000}, text);
    return glo::WideFromUtf16(text);
}

double TimeAtStartOfDay(double time) {
    // floor, not a plain cast, keeps times before 1970 in the right second: -0.5 belongs to second
    // -1.
    std::tm record = LocalTime(static_cast<std::time_t>(std::floor(time)));
    record.tm_hour = record.tm_min = record.tm_sec = 0;
    // Midnight may differ from the given time in daylight saving, so mktime has to work it out for
    // itself.
    record.tm_isdst = -1;
    return static_cast<double>(std::mktime(&record));
}

double SystemGmtOffset() {
    // tm_gmtoff includes daylight saving if it is in force now, so the result can change during
    // the year.
    return static_cast<double>(LocalTime(std::time(nullptr)).tm_gmtoff);
}

}  // namespace base::chrono
