/*
 * Pins down the limits, the calendar arithmetic, the time zone handling and the wording of times
 * and spans. The expected texts are US English, so the tests need that language to be in effect.
 * The time zone test sets TZ for the whole process and leaves it at UTC.
 */
#include "GLO/time.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include <limits>

#include "base/except.h"

namespace {

using glo::Time_t;
using glo::TimeSpan_t;

TEST(Time, IsNeverBefore1970) {
    EXPECT_EQ(0, Time_t(-5L).Seconds());
    EXPECT_EQ(0, Time_t(1969, 12, 31).Seconds());
    Time_t time(10L);
    // The span is rounded before the range is checked: -10.4 becomes -10 and lands on 0, while
    // -10.6 becomes -11 and would land on -1.
    time += TimeSpan_t(-10.4);
    EXPECT_EQ(0, time.Seconds());
    time = Time_t(10L);
    EXPECT_THROW(time += TimeSpan_t(-10.6), base::except::OutOfRange_t);
    EXPECT_EQ(10, time.Seconds());
    // Halves go away from 0 in both directions, so adding and then subtracting 2.5 moves by 3 each
    // time and returns to 10.
    EXPECT_EQ(13, (time += TimeSpan_t(2.5)).Seconds());
    EXPECT_EQ(10, (time -= TimeSpan_t(2.5)).Seconds());
}

TEST(Time, TakesDatesApartAndPutsThemTogether) {
    // Noon, 43200 seconds after the midnight that starts the day.
    EXPECT_EQ(1582977600, Time_t(2020, 2, 29).Seconds());
    EXPECT_EQ(631065600, Time_t(1989, 12, 31, 0, 0, 0).Seconds());
    EXPECT_EQ(L"1989-12-31T00:00:00Z", Time_t(631065600L).StrUtc());
    // Month 13 of 2020 carries into January 2021; the other fields stay.
    const Time_t carried = Time_t(2020, 5, 6, 7, 8, 9).MonthUtc(13);
    EXPECT_EQ(L"2021-01-06T07:08:09Z", carried.StrUtc());
    EXPECT_NE(0, Time_t(std::numeric_limits<long>::max()).DayUtc());  // from a damaged file
}

TEST(Time, FollowsTheTimeZone) {
    setenv("TZ", "Europe/Berlin", 1);
    // Berlin is two hours ahead in July, so this is 00:30 on the 2nd there. That local day ends at
    // 22:00 UTC, which parts the two comparisons below.
    const Time_t summer(2020, 7, 1, 22, 30, 0);
    EXPECT_EQ(0, summer.HourLocal());
    EXPECT_EQ(2, summer.DayLocal());
    EXPECT_TRUE(summer.DaysEqualLocal(Time_t(2020, 7, 2, 21, 59, 59)));
    EXPECT_FALSE(summer.DaysEqualLocal(Time_t(2020, 7, 2, 22, 0, 0)));
    EXPECT_EQ(Time_t(2020, 7, 1, 22, 0, 0), summer.GetMidnightLocal());
    EXPECT_EQ(Time_t(2020, 7, 1, 11, 0, 0), Time_t::MakeLocalTime(2020, 7, 1));  // standard time
    // The same object gives another hour now, so local fields must be worked out at each call and
    // not stored.
    setenv("TZ", "UTC", 1);
    EXPECT_EQ(22, summer.HourLocal());
}

TEST(Time, IsShownInTheChosenStyles) {
    const Time_t time(2019, 3, 7, 14, 5, 9);
    EXPECT_EQ(L"3/7/19", time.ToStringUtc(Time_t::ShortDate, Time_t::NoTime));
    EXPECT_EQ(L"March 7, 2019", time.ToStringUtc(Time_t::LongDate, Time_t::NoTime));
    EXPECT_EQ(L"2:05:09\u202fPM", time.ToStringUtc(Time_t::NoDate, Time_t::MediumTime));
    // 14:05 UTC moved by 7200 seconds is 16:05.
    EXPECT_EQ(L"4:05\u202fPM",
              time.ToStringOffset(Time_t::NoDate, Time_t::ShortTime, TimeSpan_t(7200)));
    EXPECT_EQ(L"", time.ToStringUtc(Time_t::NoDate, Time_t::NoTime));
}

TEST(TimeSpan, IsShownInItsGreatestUnits) {
    // The cases sit at the rounding limits: 89 and 90 seconds part for the nearest minute, and
    // 3569 and 3570 decide whether 59 minutes become an hour.
    const struct {
        double seconds;
        const wchar_t* duration;
        const wchar_t* rounded;
    } cases[] = {
        {0, L"0 sec", L"0 sec"},
        {29, L"1 min", L"29 sec"},
        {59, L"1 min", L"1 min"},
        {89, L"2 min", L"1 min"},
        {90, L"2 min", L"2 min"},
        {3540, L"59 min", L"59 min"},
        {3569, L"1 hr 0 min", L"59 min"},
        {3570, L"1 hr 0 min", L"1 hr 0 min"},
        {7260, L"2 hr 1 min", L"2 hr 1 min"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.duration, TimeSpan_t(c.seconds).Duration(true)) << c.seconds;
        EXPECT_EQ(c.rounded, TimeSpan_t(c.seconds).DurationWithRounding(true)) << c.seconds;
    }
    EXPECT_EQ(L"2 h 1 min", TimeSpan_t(7260).Duration(false));
}

}  // namespace
