/*
 * Keeps a moment as whole seconds since 1970 in UTC and converts it to calendar fields and texts.
 * Constructors end in the one that takes seconds and clamps them, so a moment lies between 0 and
 * `cLatest`; `+=` throws instead of leaving that range. Single fields are changed by breaking the
 * moment down into a std::tm, setting one member and letting the C library put the record together
 * again. Texts for display go through Formatted, while StrUtc writes its fixed form itself.
 */
#include "GLO/time.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "base/chrono.h"
#include "base/except.h"

namespace glo {

namespace {

constexpr long cLatest = 1'000'000'000'000'000;  // the system can count no years far beyond it

// std::tm counts years from 1900 and months from 0, so March 2024 is stored as 124 and 2.
std::tm Record(int year, int month, int day, int hour, int minute, int second) {
    std::tm record{};
    record.tm_year = year - 1900;
    record.tm_mon = month - 1;
    record.tm_mday = day;
    record.tm_hour = hour;
    record.tm_min = minute;
    record.tm_sec = second;
    return record;
}

// The record is taken by value because timegm rewrites it while bringing fields into range.
// Moments before 1970 come out negative and are clamped to 0 by the constructor.
Time_t FromUtc(std::tm record) {
    return Time_t(timegm(&record));
}

Time_t FromLocal(std::tm record) {
    tzset();
    return Time_t(std::mktime(&record));
}

// The member pointer lets one function serve the six setters. A value out of range carries over:
// 31 January set to month 2 becomes 31 February, which is 3 March, or 2 March in a leap year.
Time_t WithUtc(const Time_t& time, int std::tm::*field, int value) {
    std::tm record = time.Utc();
    record.*field = value;
    return FromUtc(record);
}

Time_t WithLocal(const Time_t& time, int std::tm::*field, int value) {
    std::tm record = time.Local();
    record.*field = value;
    return FromLocal(record);
}

// Years above 65535 do not fit, though the range of seconds reaches them: 65536 would become 0.
unsigned short Field(int value) {
    return static_cast<unsigned short>(value);
}

std::wstring Formatted(const Time_t& time, Time_t::DateFormatFlag_t date,
                       Time_t::TimeFormatFlag_t clock, double secondsEast) {
    using base::chrono::DateFormatFlag_t;
    using base::chrono::TimeFormatFlag_t;
    // Whatever is neither "no" nor "short" is taken as long, here and for the clock.
    const DateFormatFlag_t dateStyle = date == Time_t::NoDate      ? DateFormatFlag_t::DateNone
                                       : date == Time_t::ShortDate ? DateFormatFlag_t::DateShort
                                                                   : DateFormatFlag_t::DateLong;
    const TimeFormatFlag_t clockStyle = clock == Time_t::NoTime      ? TimeFormatFlag_t::TimeNone
                                        : clock == Time_t::ShortTime ? TimeFormatFlag_t::TimeShort
                                                                     : TimeFormatFlag_t::TimeLong;
    // The seconds stay in UTC; the distance to the east is handed over separately and not added
    // here.
    return base::chrono::StringFromTime(static_cast<double>(time.Seconds()), secondsEast, dateStyle,
                                        clockStyle);
}

}  // namespace

// If the clock cannot be read, std::time gives -1, which becomes 0.
Time_t::Time_t() : Time_t(std::time(nullptr)) {}

// Clamps silently at both ends, unlike `+=`. Utc and Local rely on the upper limit, since the year
// has to fit into an int.
Time_t::Time_t(long secondsSince1970) : mSeconds(std::clamp(secondsSince1970, 0L, cLatest)) {}

// A date alone means noon, so a shift of less than twelve hours either way stays on the same day.
Time_t::Time_t(unsigned short year, unsigned short month, unsigned short day)
    : Time_t(year, month, day, 12, 0, 0) {}

Time_t::Time_t(unsigned short year, unsigned short month, unsigned short day, unsigned short hour,
               unsigned short minute, unsigned short second)
    : Time_t(Record(year, month, day, hour, minute, second)) {}

Time_t::Time_t(const std::tm& utc) : Time_t(FromUtc(utc)) {}

Time_t Time_t::MakeLocalTime(unsigned short year, unsigned short month, unsigned short day) {
    return MakeLocalTime(year, month, day, 12, 0, 0);
}

Time_t Time_t::MakeLocalTime(unsigned short year, unsigned short month, unsigned short day,
                             unsigned short hour, unsigned short minute, unsigned short second) {
    return MakeLocalTime(Record(year, month, day, hour, minute, second));
}

Time_t Time_t::MakeLocalTime(const std::tm& local) {
    return FromLocal(local);
}

Time_t& Time_t::operator+=(const TimeSpan_t& span) {
    // Rounds half seconds away from zero: 10 plus -10.4 gives 0, but 10 plus -10.5 gives -1 and
    // throws. Doubles hold whole numbers exactly up to 2^53, far above `cLatest`.
    const double seconds = static_cast<double>(mSeconds) + std::round(span.Seconds());
    // Written as a negated condition so that NaN, for which both comparisons are false, is refused
    // too. `mSeconds` is unchanged when this throws.
    if (!(seconds >= 0 && seconds <= cLatest)) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
    mSeconds = static_cast<long>(seconds);
    return *this;
}

std::tm Time_t::Utc() const {
    std::tm record{};
    gmtime_r(&mSeconds, &record);
    return record;
}

std::tm Time_t::Local() const {
    std::tm record{};
    // localtime_r, unlike localtime, need not read the time zone settings itself, so they are
    // loaded first.
    tzset();
    localtime_r(&mSeconds, &record);
    return record;
}

unsigned short Time_t::YearUtc() const {
    // Undoes the offset of std::tm, as do the other getters for years and months.
    return Field(Utc().tm_year + 1900);
}
unsigned short Time_t::MonthUtc() const {
    return Field(Utc().tm_mon + 1);
}
unsigned short Time_t::DayUtc() const {
    return Field(Utc().tm_mday);
}
unsigned short Time_t::HourUtc() const {
    return Field(Utc().tm_hour);
}
unsigned short Time_t::MinuteUtc() const {
    return Field(Utc().tm_min);
}
unsigned short Time_t::SecondUtc() const {
    return Field(Utc().tm_sec);
}
unsigned short Time_t::YearLocal() const {
    return Field(Local().tm_year + 1900);
}
unsigned short Time_t::MonthLocal() const {
    return Field(Local().tm_mon + 1);
}
unsigned short Time_t::DayLocal() const {
    return Field(Local().tm_mday);
}
unsigned short Time_t::HourLocal() const {
    return Field(Local().tm_hour);
}
unsigned short Time_t::MinuteLocal() const {
    return Field(Local().tm_min);
}
unsigned short Time_t::SecondLocal() const {
    return Field(Local().tm_sec);
}

// From 29 February 2024, the year 2023 leads to 1 March 2023, as that day does not exist there.
Time_t Time_t::YearUtc(int year) const {
    return WithUtc(*this, &std::tm::tm_year, year - 1900);
}
Time_t Time_t::MonthUtc(int month) const {
    return WithUtc(*this, &std::tm::tm_mon, month - 1);
}
// Day 0 is the last day of the month before.
Time_t Time_t::DayUtc(int day) const {
    return WithUtc(*this, &std::tm::tm_mday, day);
}
// Hour 25 is 1 o'clock on the next day, and -1 is 23 o'clock on the day before.
Time_t Time_t::HourUtc(int hour) const {
    return WithUtc(*this, &std::tm::tm_hour, hour);
}
Time_t Time_t::MinuteUtc(int minute) const {
    return WithUtc(*this, &std::tm::tm_min, minute);
}
Time_t Time_t::SecondUtc(int second) const {
    return WithUtc(*this, &std::tm::tm_sec, second);
}
Time_t Time_t::YearLocal(int year) const {
    return WithLocal(*this, &std::tm::tm_year, year - 1900);
}
Time_t Time_t::MonthLocal(int month) const {
    return WithLocal(*this, &std::tm::tm_mon, month - 1);
}
Time_t Time_t::DayLocal(int day) const {
    return WithLocal(*this, &std::tm::tm_mday, day);
}
Time_t Time_t::HourLocal(int hour) const {
    return WithLocal(*this, &std::tm::tm_hour, hour);
}
Time_t Time_t::MinuteLocal(int minute) const {
    return WithLocal(*this, &std::tm::tm_min, minute);
}
Time_t Time_t::SecondLocal(int second) const {
    return WithLocal(*this, &std::tm::tm_sec, second);
}

// Goes back to the start of the UTC day: 100000 seconds, which is 03:46:40 on 2 January 1970,
// becomes 86400.
Time_t Time_t::GetMidnightUtc() const {
    std::tm record = Utc();
    record.tm_hour = record.tm_min = record.tm_sec = 0;
    return FromUtc(record);
}

Time_t Time_t::GetMidnightLocal() const {
    std::tm record = Local();
    record.tm_hour = record.tm_min = record.tm_sec = 0;
    return FromLocal(record);
}

bool Time_t::DaysEqualLocal(const Time_t& other) const {
    const std::tm a = Local();
    const std::tm b = other.Local();
    // The day of the year stands for month and day together; the year is needed because the number
    // repeats annually.
    return a.tm_year == b.tm_year && a.tm_yday == b.tm_yday;
}

std::wstring Time_t::StrUtc() const {
    const std::tm record = Utc();
    wchar_t text[64];
    // The width of 4 is a minimum. The latest moment has a year of eight digits, which makes 24
    // characters and still fits.
    std::swprintf(text, std::size(text), L"%04d-%02d-%02dT%02d:%02d:%02dZ", record.tm_year + 1900,
                  record.tm_mon + 1, record.tm_mday, record.tm_hour, record.tm_min, record.tm_sec);
    return text;
}

std::wstring Time_t::ToString(const std::tm& time, DateFormatFlag_t date, TimeFormatFlag_t clock) {
    // Reads the fields as UTC and formats them with no offset, so no time zone is applied to what
    // the caller gives.
    return Formatted(Time_t(time), date, clock, 0);
}

std::wstring Time_t::ToStringLocal(DateFormatFlag_t date, TimeFormatFlag_t clock) const {
    // The fields are local already; ToString takes them as they are, so the zone is not applied
    // twice.
    return ToString(Local(), date, clock);
}

std::wstring Time_t::ToStringUtc(DateFormatFlag_t date, TimeFormatFlag_t clock) const {
    return ToString(Utc(), date, clock);
}

std::wstring Time_t::ToStringOffset(DateFormatFlag_t date, TimeFormatFlag_t clock,
                                    const TimeSpan_t& offset) const {
    // `offset` is the distance east of UTC, so one hour shows 12:00 UTC as 13:00. The moment
    // itself stays the same.
    return Formatted(*this, date, clock, offset.Seconds());
}

TimeSpan_t operator-(const Time_t& a, const Time_t& b) {
    // Negative when `a` is the earlier moment.
    return TimeSpan_t(std::difftime(a.Seconds(), b.Seconds()));
}

}  // namespace glo
