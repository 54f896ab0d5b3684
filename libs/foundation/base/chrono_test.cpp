/*
 * Checks the clock texts, the friendly texts, the localized dates and the start of the local day.
 * The date and day tests set environment variables that stay set for whatever runs after them in
 * the same process.
 */
#include "base/chrono.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include <cmath>

namespace {

using namespace base::chrono;

// Takes plain integers so that the table rows stay short; they are the numeric values of the flag
// enumerations.
std::wstring Clock(double seconds, int days, int secondsFlag, int hours) {
    return StringFromDuration(seconds, DayFlag_t(days), SecFlag_t(secondsFlag), HourFlag_t(hours));
}

TEST(TimeSpan, IsShownAsAClockWould) {
    // The values just below a full unit test the carries: 59.6 rounds to 60 seconds and gives
    // "1:00", and 3570 seconds are 59.5 minutes, which round up to a full hour.
    const struct {
        double seconds;
        int days, secondsFlag, hours;
        const wchar_t* text;
    } cases[] = {
        {3725.4, 0, 0, 1, L"1:02:05"},
        {3725.4, 0, 1, 1, L"1:02"},
        {3725.4, 0, 0, 0, L"1:02:05"},
        {59.6, 0, 0, 0, L"1:00"},
        {59.6, 0, 0, 1, L"0:01:00"},
        {3599.6, 0, 0, 0, L"1:00:00"},
        {3570, 0, 1, 0, L"1:00"},
        {5.25, 0, 2, 0, L"0:05.250"},
        {5, 0, 2, 0, L"0:05"},
        {5, 0, 3, 0, L"0:05.000"},
        {59.9996, 0, 3, 0, L"1:00.000"},
        {90061, 0, 0, 0, L"1 day 1:01:01"},
        {90061, 1, 0, 0, L"25:01:01"},
        {90061, 2, 0, 0, L"1:01:01"},
        {86399.6, 0, 0, 0, L"1 day 0:00:00"},
        {86399.6, 2, 0, 0, L"24:00:00"},
        {40000 * 3600.0, 1, 0, 0, L"40000:00:00"},
        {-65, 0, 0, 0, L"-1:05"},
        {-0.4, 0, 0, 0, L"0:00"},
        {std::nan(""), 0, 0, 0, L"0:00"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.text, Clock(c.seconds, c.days, c.secondsFlag, c.hours)) << c.seconds;
    }
}

TEST(TimeSpan, IsToldInWords) {
    EXPECT_EQ(L"2 hr 3 min", UserFriendlyStringFromDuration(7399, Format_t::Long));
    EXPECT_EQ(L"2 min", UserFriendlyStringFromDuration(120, Format_t::Long));
    EXPECT_EQ(L"2 min 5 s", UserFriendlyStringFromDuration(125, Format_t::Short));
    EXPECT_EQ(L"0 s", UserFriendlyStringFromDuration(0.4, Format_t::Shortest));
    EXPECT_EQ(L"1 s", UserFriendlyStringFromDuration(0.5, Format_t::Shortest));
}

TEST(Chrono, DatesFollowTheCountryAndSpeakTheLanguageOfTheTexts) {
    setenv("LANG", "en_US.UTF-8", 1);
    setenv("LC_TIME", "de_DE.UTF-8", 1);
    // The time is 1 February 2024, so the day comes first, as in Germany. The formatter is cached
    // with its locale, so the variables must be set before this thread first asks for this pair of
    // styles.
    EXPECT_EQ(L"01/02/2024", StringFromTime(1706745600, 0, DateFormatFlag_t::DateShort,
                                            TimeFormatFlag_t::TimeNone));
}

TEST(Chrono, FindsTheStartOfTheLocalDay) {
    setenv("TZ", "America/Sao_Paulo", 1);
    // Half a second before the next day starts, which still belongs to 14 October.
    EXPECT_EQ(1507950000, TimeAtStartOfDay(1508036399.5));  // 2017-10-14 00:00 -03
    // Clocks went from 00:00 straight to 01:00 that night, so the day starts at an hour other than
    // 0.
    EXPECT_EQ(1508036400, TimeAtStartOfDay(1508080000));    // that day began at 01:00
}

}  // namespace
