#include "UNT/core/math/dates.h"

#include <gtest/gtest.h>

#include <chrono>

namespace unt {
namespace {

namespace chrono = std::chrono;
using namespace std::chrono_literals;

date_type DateOf(chrono::year_month_day day) {
    return {static_cast<std::uint8_t>(unsigned(day.month())),
            static_cast<std::uint8_t>(unsigned(day.day())),
            static_cast<std::uint16_t>(int(day.year()))};
}

TEST(Dates, EveryDayAgreesWithTheStandardCalendar) {
    std::uint32_t number = 1;
    for (chrono::sys_days day = 1y / 1 / 1; day <= 2400y / 12 / 31;
         day += chrono::days(1), ++number) {
        const date_type date = DateOf(day);
        date_type found;
        mdb_ad_days_to_date(number, found);
        ASSERT_TRUE(found == date && mdb_date_to_ad_days(date) == number &&
                    mdb_get_day_of_week(date) == chrono::weekday(day).c_encoding() + 1)
            << "day " << number;
    }
}

TEST(Dates, WeeksBeginOnSunday) {
    // January 2000 began on a Saturday, February 2015 on a Sunday.
    EXPECT_EQ(1u, mdb_get_week_of_month({1, 1, 2000}));
    EXPECT_EQ(2u, mdb_get_week_of_month({1, 2, 2000}));
    EXPECT_EQ(6u, mdb_get_weeks_in_month({1, 9, 2000}));
    EXPECT_EQ(4u, mdb_get_weeks_in_month({2, 9, 2015}));
    EXPECT_EQ(10u, mdb_get_week_of_year({3, 4, 2000}));
    EXPECT_EQ(54u, mdb_get_weeks_in_year({3, 4, 2000}));
}

TEST(Dates, MovesByMinutesInBothDirections) {
    const struct {
        date_type from;
        std::int32_t minutes;
        date_type to;
        time_type time;
    } cases[] = {
        {{1, 30, 2001}, 1440, {1, 31, 2001}, {0, 10, 7}},
        {{12, 31, 2001}, 1430, {1, 1, 2002}, {0, 0, 7}},
        {{3, 1, 2004}, -30, {2, 29, 2004}, {23, 40, 7}},
        {{3, 1, 2100}, -60 * 1440, {12, 31, 2099}, {0, 10, 7}},
        {{200, 9, 2001}, 1440, {1, 1, 2002}, {0, 10, 7}},
    };
    for (const auto& c : cases) {
        date_type date = c.from;
        time_type time{0, 10, 7};
        mdb_offset_date_time_signed(date, time, c.minutes);
        EXPECT_EQ(c.to, date);
        EXPECT_EQ(c.time, time);
        EXPECT_EQ(c.minutes > 0 ? DateOrder_t::Later : DateOrder_t::Earlier,
                  mdb_cmp_dates(date, c.from));
    }
    EXPECT_EQ(9u, mdb_get_day_of_year({13, 9, 2001}));
    EXPECT_EQ(0u, mdb_get_days_in_month({0, 9, 2001}));
}

TEST(Dates, InternalSecondsCountFromTheLastDayOf1989) {
    EXPECT_EQ((date_type{12, 31, 1989}), mdb_cnvt_date_from_internal(86399));
    EXPECT_EQ((date_type{2, 29, 1992}), mdb_cnvt_date_from_internal(790 * 86400));
    EXPECT_EQ(86400u, mdb_cnvt_date_to_internal({1, 1, 1990}));
    EXPECT_EQ((time_type{1, 1, 1}), mdb_cnvt_time_from_internal(90061));
    EXPECT_EQ(90061, utl_cnvt_time_type({25, 1, 1}));

    time_type time;
    EXPECT_TRUE(utl_cnvt_time_type(-117968399, time));
    EXPECT_FALSE(utl_cnvt_time_type(0x7080000, time));
    EXPECT_EQ((time_type{32767, 59, 59}), time);
}

}  // namespace
}  // namespace unt
