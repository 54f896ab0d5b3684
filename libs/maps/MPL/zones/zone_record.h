#pragma once

#include <cstdint>
#include <optional>

#include "UNT/core/math/dates.h"
#include "UNT/core/work_area.h"

// The records of a time-zone map. Their times are the engine's: seconds since 1989-12-31 UTC.
namespace mpl {

// What a record says of one moment.
struct ZoneInfo_t {
    bool applies = false;  // a zone may have been another one at that date
    int offsetMinutes = 0;

    // The period of daylight saving that lasts, or else the one of that year; all 0 without any.
    int savingMinutes = 0;
    std::uint32_t start = 0;
    std::uint32_t end = 0;
};

// `fieldPos` is the `timezone_pos` of a zone's area. A rule that can't be used gives no saving.
unt::Status_t get_timezone_info(const unt::MDB_work_area_type& wa, std::uint32_t fieldPos,
                                std::uint32_t time, ZoneInfo_t& info);

// How the day on which daylight saving starts or ends is found. Bits 0-3 of the value are the
// month, from 0; weekdays count from Sunday, 0.
struct DateRule_t {
    enum Kind_t : unsigned {
        FixedDay,     // bits 4-7 the day
        FirstOrLast,  // bits 4-6 the weekday; bits 7-12: 0 the month's first, 63 its last
        NextToADay,   // bits 4-6 the weekday; 7-9 after, from, before, up to; 10-14 the day
    };

    unsigned kind = FixedDay;
    std::uint32_t value = 0;
    bool isInSecondHalf = false;  // a fixed day counts from the 16th
};

// None when the rule is of an unknown form, or names a day that does not exist. A weekday next to
// a day may lie in another month or year.
std::optional<unt::date_type> get_dst_date(const DateRule_t& rule, std::uint16_t year);

}  // namespace mpl
