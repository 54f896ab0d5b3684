#include "UNT/core/math/dates.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <tuple>

namespace unt {

namespace {

constexpr std::int32_t cSecondsPerHour = 60 * 60;
constexpr std::uint32_t cSecondsPerDay = 24 * cSecondsPerHour;
constexpr std::int64_t cMinutesPerDay = 24 * 60;

constexpr unsigned cFebruary = 2;
constexpr unsigned cDecember = 12;
constexpr date_type cInternalEpoch{cDecember, 31, 1989};

bool IsLeapYear(unsigned year) {
    return year % 4 == 0 && (year % 100 != 0 || year % 400 == 0);
}

bool IsMonth(unsigned month) {
    return 1 <= month && month <= cDecember;
}

// Of the first so many months of the year, 0 to 12.
unsigned DaysOfMonths(unsigned months, unsigned year) {
    constexpr unsigned elapsed_days[] = {0,   31,  59,  90,  120, 151, 181,
                                         212, 243, 273, 304, 334, 365};
    return elapsed_days[months] + (months >= cFebruary && IsLeapYear(year) ? 1 : 0);
}

// The week of a day, which is counted from `first` as day 1.
unsigned WeekOf(unsigned day, const date_type& first) {
    return (mdb_date_to_ad_days(first) % 7 + day + 6) / 7;
}

void NextDay(date_type& date) {
    if (date.day < mdb_get_days_in_month(date)) {
        ++date.day;
    } else if (date.month < cDecember) {
        date = {static_cast<std::uint8_t>(date.month + 1), 1, date.year};
    } else {
        date = {1, 1, static_cast<std::uint16_t>(date.year + 1)};
    }
}

void PreviousDay(date_type& date) {
    if (date.day > 1) {
        --date.day;
    } else if (date.month > 1) {
        --date.month;
        date.day = mdb_get_days_in_month(date);
    } else {
        date = {cDecember, 31, static_cast<std::uint16_t>(date.year - 1)};
    }
}

void Move(date_type& date, time_type& time, std::int64_t minutes) {
    minutes += time.hours * 60 + time.minutes;
    for (; minutes >= cMinutesPerDay; minutes -= cMinutesPerDay) {
        NextDay(date);
    }
    for (; minutes < 0; minutes += cMinutesPerDay) {
        PreviousDay(date);
    }
    time.hours = static_cast<std::int16_t>(minutes / 60);
    time.minutes = static_cast<std::uint8_t>(minutes % 60);
}

}  // namespace

std::uint32_t mdb_date_to_ad_days(const date_type& date) {
    const std::int32_t years = date.year - 1;
    return 365 * years + years / 4 - years / 100 + years / 400 + mdb_get_day_of_year(date);
}

unsigned mdb_ad_days_to_date(std::uint32_t days, date_type& date) {
    // The last century of four and the last year of four have a day more, which must not count as
    // the start of a fifth.
    constexpr struct {
        std::uint32_t years, days, most;
    } cPeriods[] = {{400, 146097, ~0u}, {100, 36524, 3}, {4, 1461, 24}, {1, 365, 3}};

    std::uint32_t year = 1;
    std::uint32_t rest = days - 1;
    for (const auto& period : cPeriods) {
        const std::uint32_t count = std::min(rest / period.days, period.most);
        year += count * period.years;
        rest -= count * period.days;
    }
    std::uint8_t month = 1;
    while (month < cDecember && rest >= DaysOfMonths(month, year)) {
        ++month;
    }
    const unsigned before = DaysOfMonths(month - 1, year);
    date = {month, static_cast<std::uint8_t>(rest - before + 1), static_cast<std::uint16_t>(year)};
    return before;
}

unsigned mdb_get_day_of_week(const date_type& date) {
    return mdb_date_to_ad_days(date) % 7 + 1;
}

unsigned mdb_get_day_of_year(const date_type& date) {
    return (IsMonth(date.month) ? DaysOfMonths(date.month - 1, date.year) : 0) + date.day;
}

unsigned mdb_get_days_in_month(const date_type& date) {
    if (!IsMonth(date.month)) {
        return 0;
    }
    return DaysOfMonths(date.month, date.year) - DaysOfMonths(date.month - 1, date.year);
}

unsigned mdb_get_days_in_year(const date_type& date) {
    return DaysOfMonths(cDecember, date.year);
}

unsigned mdb_get_week_of_month(const date_type& date) {
    return WeekOf(date.day, {date.month, 1, date.year});
}

unsigned mdb_get_week_of_year(const date_type& date) {
    return WeekOf(mdb_get_day_of_year(date), {1, 1, date.year});
}

unsigned mdb_get_weeks_in_month(const date_type& date) {
    return WeekOf(mdb_get_days_in_month(date), {date.month, 1, date.year});
}

unsigned mdb_get_weeks_in_year(const date_type& date) {
    return mdb_get_week_of_year({cDecember, 31, date.year});
}

void mdb_offset_date_time(date_type& date, time_type& time, std::uint32_t minutes) {
    Move(date, time, minutes);
}

void mdb_offset_date_time_signed(date_type& date, time_type& time, std::int32_t minutes) {
    Move(date, time, minutes);
}

DateOrder_t mdb_cmp_dates(const date_type& a, const date_type& b) {
    const auto order = std::tie(a.year, a.month, a.day) <=> std::tie(b.year, b.month, b.day);
    return order < 0 ? DateOrder_t::Earlier : order > 0 ? DateOrder_t::Later : DateOrder_t::Same;
}

date_type mdb_cnvt_date_from_internal(std::uint32_t seconds) {
    date_type date;
    mdb_ad_days_to_date(mdb_date_to_ad_days(cInternalEpoch) + seconds / cSecondsPerDay, date);
    return date;
}

std::uint32_t mdb_cnvt_date_to_internal(const date_type& date) {
    return (mdb_date_to_ad_days(date) - mdb_date_to_ad_days(cInternalEpoch)) * cSecondsPerDay;
}

time_type mdb_cnvt_time_from_internal(std::uint32_t seconds) {
    time_type time;
    utl_cnvt_time_type(static_cast<std::int32_t>(seconds % cSecondsPerDay), time);
    return time;
}

bool utl_cnvt_time_type(std::int32_t seconds, time_type& time) {
    using Hours_t = std::numeric_limits<std::int16_t>;
    const std::int32_t held = std::clamp(seconds, (Hours_t::min() - 1) * cSecondsPerHour + 1,
                                         (Hours_t::max() + 1) * cSecondsPerHour - 1);
    const std::int32_t rest = std::abs(held % cSecondsPerHour);
    time = {static_cast<std::int16_t>(held / cSecondsPerHour), static_cast<std::uint8_t>(rest / 60),
            static_cast<std::uint8_t>(rest % 60)};
    return held == seconds;
}

std::int32_t utl_cnvt_time_type(const time_type& time) {
    return time.hours * cSecondsPerHour + time.minutes * 60 + time.seconds;
}

}  // namespace unt
