/*
 * Rounds durations up to whole minutes, and shifts and compares moments made of a date and a time.
 */
#pragma once

#include <cstdint>

#include "RTE/transit/units.h"
#include "UNT/core/math/dates.h"

namespace unt {

// A minute that has begun counts.
constexpr std::uint32_t MinutesFor(std::uint64_t seconds) {
    // 0 seconds give 0 minutes, 60 give 1 and 61 give 2.
    return static_cast<std::uint32_t>((seconds + 59) / 60);
}

// A date and a time of that day.
struct Moment_t {
    date_type date;
    time_type time;

    Moment_t operator+(std::int64_t minutes) const {
        Moment_t sum = *this;
        mdb_offset_date_time_signed(sum.date, sum.time, static_cast<std::int32_t>(minutes));
        return sum;
    }
    Moment_t operator-(std::int64_t minutes) const { return *this + -minutes; }

    // The time counts only on equal dates. Moments with the same MinuteOfDay() are not before each
    // other.
    bool IsBefore(const Moment_t& other) const {
        const DateOrder_t order = mdb_cmp_dates(date, other.date);
        return order == DateOrder_t::Same ? MinuteOfDay(time) < MinuteOfDay(other.time)
                                          : order == DateOrder_t::Earlier;
    }
};

}  // namespace unt
