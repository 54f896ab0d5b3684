#pragma once

#include <cstdint>

// Dates and times as maps hold them: opening hours, restrictions, schedules.
//
// The calendar is the Gregorian one for all years. A date may come from a damaged map: a month that
// is not 1 to 12 has no days, and none before it.
namespace unt {

struct date_type {
    std::uint8_t month = 0;
    std::uint8_t day = 0;
    std::uint16_t year = 0;

    friend bool operator==(const date_type&, const date_type&) = default;
};

struct time_type {
    std::int16_t hours = 0;
    std::uint8_t minutes = 0;
    std::uint8_t seconds = 0;

    friend bool operator==(const time_type&, const time_type&) = default;
};

// Day 1 is the first of January of the year 1.
std::uint32_t mdb_date_to_ad_days(const date_type& date);
// Finds the date of a day, and answers how many days of its year lie before the date's month.
unsigned mdb_ad_days_to_date(std::uint32_t days, date_type& date);

// Days of the week run from 1, Sunday, to 7, Saturday.
unsigned mdb_get_day_of_week(const date_type& date);
constexpr unsigned mdb_get_next_day(unsigned dayOfWeek) {
    return dayOfWeek % 7 + 1;
}
// In a mask of days Sunday is bit 6 and Saturday bit 0.
constexpr unsigned mdb_dow_t8_to_day_bitmask_bit_num(unsigned dayOfWeek) {
    return 7 - dayOfWeek;
}

unsigned mdb_get_day_of_year(const date_type& date);
unsigned mdb_get_days_in_month(const date_type& date);
unsigned mdb_get_days_in_year(const date_type& date);

// Weeks begin on Sunday. The first of a month or year lies in its week 1, however short that is.
unsigned mdb_get_week_of_month(const date_type& date);
unsigned mdb_get_week_of_year(const date_type& date);
unsigned mdb_get_weeks_in_month(const date_type& date);
unsigned mdb_get_weeks_in_year(const date_type& date);

// Moves a date and time by so many minutes. The seconds stay.
void mdb_offset_date_time(date_type& date, time_type& time, std::uint32_t minutes);
void mdb_offset_date_time_signed(date_type& date, time_type& time, std::int32_t minutes);

enum class DateOrder_t { Earlier = 0, Same = 1, Later = 2 };

// What `a` is, seen from `b`.
DateOrder_t mdb_cmp_dates(const date_type& a, const date_type& b);

// The internal form counts seconds from the start of 1989-12-31, as devices do.
date_type mdb_cnvt_date_from_internal(std::uint32_t seconds);
std::uint32_t mdb_cnvt_date_to_internal(const date_type& date);
time_type mdb_cnvt_time_from_internal(std::uint32_t seconds);  // the time of day

// A span of time and its seconds. Only the hours carry a sign. False when they can't hold the span;
// the time is then the longest that they can.
bool utl_cnvt_time_type(std::int32_t seconds, time_type& time);
std::int32_t utl_cnvt_time_type(const time_type& time);

}  // namespace unt
