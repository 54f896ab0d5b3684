/*
 * Checks how zone records and day rules are decoded from bytes written by hand, and how clock
 * questions are answered from the system's zone. Decoded() puts a record into a work area of two
 * small files and asks about noon UTC of a day. The hexadecimal strings are split by field, low
 * byte first: the header, then for each rule its length, flags, optional fields and two days. The
 * last test sets the variable TZ, on which its results depend.
 */
#include "MPL/zones/zone_record.h"

#include <gmock/gmock.h>

#include <thread>

#include "MPL/exception.h"
#include "MPL/zones/time_zone.h"
#include "support/fickle_file.h"
#include "support/product_files.h"

namespace {

using namespace mpl;
using unt::date_type;

std::uint32_t MapTime(const date_type& day, int hour) {
    return mdb_cnvt_date_to_internal(day) + hour * 3600;
}

ZoneInfo_t Decoded(const std::string& hex, const date_type& day) {
    const std::string record = product_files::FromHex(hex);
    unt::MDB_work_area_type wa;
    // The one zero byte is the area's field, a reference to offset 0, where the record begins. The
    // section's size set below must lie above that offset, or the lookup fails.
    wa.rgn_file = unt::File_t(std::make_unique<FickleFile_t>(std::string(1, '\0'), 1));
    wa.lbl_file = unt::File_t(std::make_unique<FickleFile_t>(record, 3));
    wa.lbl_tbl422.sz = record.size();
    ZoneInfo_t info;
    EXPECT_EQ(unt::Status_t::Ok, get_timezone_info(wa, 0, MapTime(day, 12), info));
    return info;
}

TEST(ZoneRecord, DaysFollowTheirRules) {
    const auto nextTo = [](unsigned month, unsigned mode, unsigned day) {  // a Sunday
        return DateRule_t{DateRule_t::NextToADay, (month - 1) | mode << 7 | day << 10};
    };
    // 0x52 is month 2 + 1 and day 5, plus 16 for the second half: 21 March. Mode 4 is past the
    // four weekday modes and gives the day itself; kind 3 is unknown and gives none.
    const struct {
        DateRule_t rule;
        std::optional<date_type> in2024;
    } cases[] = {
        {{DateRule_t::FixedDay, 0x52, true}, {{3, 21, 2024}}},
        {{DateRule_t::FixedDay, 0x02}, {}},        // day 0
        {{DateRule_t::FixedDay, 0xE1, true}, {}},  // 30 February
        {{DateRule_t::FixedDay, 0x1C}, {}},        // month 13
        {{DateRule_t::FirstOrLast, 0x0002}, {{3, 3, 2024}}},
        {{DateRule_t::FirstOrLast, 0x1FC1}, {{2, 29, 2024}}},  // the last Thursday
        {{DateRule_t::FirstOrLast, 0x0282}, {}},               // the fifth
        {{DateRule_t::FirstOrLast, 0x0072}, {}},               // weekday 7
        {nextTo(3, 0, 10), {{3, 17, 2024}}},
        {nextTo(3, 1, 10), {{3, 10, 2024}}},
        {nextTo(3, 2, 10), {{3, 3, 2024}}},
        {nextTo(3, 3, 10), {{3, 10, 2024}}},
        {nextTo(3, 4, 12), {{3, 12, 2024}}},
        {nextTo(12, 0, 31), {{1, 5, 2025}}},
        {nextTo(1, 2, 1), {{12, 31, 2023}}},
        {{3, 0x52}, {}},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.in2024, get_dst_date(c.rule, 2024)) << &c - cases;
    }
}

TEST(ZoneRecord, ASouthernSummerTakesEachYearsOwnSunday) {
    // Ten hours east; from 2:00 on the first Sunday of October to 3:00 on that of April.
    const std::string record =
        "1028"
        "11"
        "90080305"
        "0900"
        "0300";
    // January lies before the start in 2024, so that of 2023 counts: 1 October 2:00, less ten
    // hours. The end, 7 April 3:00, is by the summer clock, so eleven hours go off.
    const ZoneInfo_t january = Decoded(record, {1, 15, 2024});
    EXPECT_EQ(MapTime({9, 30, 2023}, 16), january.start);
    EXPECT_EQ(MapTime({4, 6, 2024}, 16), january.end);
    const ZoneInfo_t november = Decoded(record, {11, 15, 2024});
    EXPECT_EQ(MapTime({10, 5, 2024}, 16), november.start);
    EXPECT_EQ(MapTime({4, 5, 2025}, 16), november.end);
}

TEST(ZoneRecord, TheFirstRuleThatHoldsCounts) {
    const std::string days = "821f891f";
    const std::string until2010 =
        "15"
        "96080305"
        "9f15" +
        days;  // saves 30 minutes
    const std::string from2030 =
        "15"
        "91080305"
        "213c" +
        days;  // saves 60
    const std::string always =
        "19"
        "9c882305"
        "1400"
        "0f"
        "2d" +
        days;  // 20, from 2:15 to 3:45
    const std::string header =
        "3c0c"
        "1e";  // three rules; 3:30 west

    EXPECT_EQ(30, Decoded(header + until2010 + always + from2030, {7, 1, 2010}).savingMinutes);
    const ZoneInfo_t info = Decoded(header + until2010 + always + from2030, {7, 1, 2024});
    EXPECT_EQ(-210, info.offsetMinutes);
    EXPECT_EQ(20, info.savingMinutes);
    // West of UTC the offset is added: 2:15 + 3:30 = 5:45. At the end the saving goes off again:
    // 3:45 + 3:30 - 0:20 = 6:55.
    EXPECT_EQ(MapTime({3, 31, 2024}, 5) + 45 * 60, info.start);
    EXPECT_EQ(MapTime({10, 27, 2024}, 6) + 55 * 60, info.end);
    // A rule that begins in a later year than the one asked about stops the search, so `always`
    // behind it isn't reached.
    EXPECT_EQ(0, Decoded(header + until2010 + from2030 + always, {7, 1, 2024}).savingMinutes);

    // Seven bytes hold the length, the flags and the saving. The minutes are missing, so the rule
    // is dropped while the zone still applies.
    const ZoneInfo_t cutShort = Decoded(header + always.substr(0, 14), {7, 1, 2024});
    EXPECT_TRUE(cutShort.applies && cutShort.savingMinutes == 0);
}

TEST(TimeZone, WithoutAMapEachThreadChoosesTheSystemsZoneOrAnError) {
    setenv("TZ", "Europe/Berlin", 1);
    const auto utcOf = [](int month, int hour) {
        std::tm local{};
        local.tm_year = 124;
        local.tm_mon = month - 1;
        local.tm_mday = 1;
        local.tm_hour = hour;
        return TimeZone().LocalToUtcTime({}, local);
    };
    // The strategy set here ends with this thread, so the calls below still use the system's zone.
    std::thread([&] {
        TimeZone().MapErrorFallbackStrategy(TimeZone_t::ThrowMapException);
        EXPECT_THROW(utcOf(1, 1), MapException_t);
    }).join();
    EXPECT_EQ(1704067200, utcOf(1, 1));  // both are midnight in UTC
    EXPECT_EQ(1719792000, utcOf(7, 2));
    EXPECT_EQ(3600,
              TimeZone().TimeZoneChangeBetweenPointsInSeconds({}, {}, 1704067200, 1719792000));
    setenv("TZ", "UTC", 1);
}

}  // namespace
