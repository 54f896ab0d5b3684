#pragma once

#include <ctime>
#include <string>

#include "GLO/time_span.h"

namespace glo {

// A point in time in whole seconds, never before 1970: earlier times become 0.
//
// Fields outside their range carry over: the 32nd of January is the 1st of February. Local times
// follow the system's time zone as it is at the moment of the call. All calls are safe on any
// thread.
class Time_t {
public:
    // How a text shows the date, in the user's language.
    enum DateFormatFlag_t { NoDate = 0, ShortDate = 1, LongDate = 2 };
    enum TimeFormatFlag_t { NoTime = 0, ShortTime = 1, MediumTime = 2 };  // medium shows seconds

    Time_t();  // now
    explicit Time_t(long secondsSince1970);
    // A date alone stands for noon, so that it stays the same wherever it is shown.
    Time_t(unsigned short year, unsigned short month, unsigned short day);
    Time_t(unsigned short year, unsigned short month, unsigned short day, unsigned short hour,
           unsigned short minute, unsigned short second);
    explicit Time_t(const std::tm& utc);

    static Time_t MakeLocalTime(unsigned short year, unsigned short month, unsigned short day);
    // The fields are local standard time; daylight saving time is ignored.
    static Time_t MakeLocalTime(unsigned short year, unsigned short month, unsigned short day,
                                unsigned short hour, unsigned short minute, unsigned short second);
    static Time_t MakeLocalTime(const std::tm& local);

    long Seconds() const { return mSeconds; }  // since 1970-01-01 00:00:00 UTC

    // The span is rounded to whole seconds, halves away from 0. Throws base::except::OutOfRange_t,
    // and leaves the time alone, when the result would lie before 1970 or beyond any calendar.
    // Constructors clamp to the valid range instead.
    Time_t& operator+=(const TimeSpan_t& span);
    Time_t& operator-=(const TimeSpan_t& span) { return *this += -span; }
    bool less_than(const Time_t& other) const { return mSeconds < other.mSeconds; }
    auto operator<=>(const Time_t&) const = default;

    std::tm Utc() const;
    std::tm Local() const;

    unsigned short YearUtc() const;
    unsigned short MonthUtc() const;  // 1 to 12
    unsigned short DayUtc() const;
    unsigned short HourUtc() const;
    unsigned short MinuteUtc() const;
    unsigned short SecondUtc() const;
    unsigned short YearLocal() const;
    unsigned short MonthLocal() const;
    unsigned short DayLocal() const;
    unsigned short HourLocal() const;
    unsigned short MinuteLocal() const;
    unsigned short SecondLocal() const;

    // The time with that one field replaced.
    Time_t YearUtc(int year) const;
    Time_t MonthUtc(int month) const;
    Time_t DayUtc(int day) const;
    Time_t HourUtc(int hour) const;
    Time_t MinuteUtc(int minute) const;
    Time_t SecondUtc(int second) const;
    Time_t YearLocal(int year) const;
    Time_t MonthLocal(int month) const;
    Time_t DayLocal(int day) const;
    Time_t HourLocal(int hour) const;
    Time_t MinuteLocal(int minute) const;
    Time_t SecondLocal(int second) const;

    Time_t GetMidnightUtc() const;
    Time_t GetMidnightLocal() const;
    bool DaysEqualLocal(const Time_t& other) const;

    std::wstring StrUtc() const;  // "2019-03-07T14:05:09Z", as XML writes it

    static std::wstring ToString(const std::tm& time, DateFormatFlag_t date,
                                 TimeFormatFlag_t clock);
    std::wstring ToStringLocal(DateFormatFlag_t date, TimeFormatFlag_t clock) const;
    std::wstring ToStringUtc(DateFormatFlag_t date, TimeFormatFlag_t clock) const;
    // The time as a text, in the time zone with that offset from UTC.
    std::wstring ToStringOffset(DateFormatFlag_t date, TimeFormatFlag_t clock,
                                const TimeSpan_t& offset) const;

private:
    long mSeconds = 0;
};

TimeSpan_t operator-(const Time_t& a, const Time_t& b);

}  // namespace glo
