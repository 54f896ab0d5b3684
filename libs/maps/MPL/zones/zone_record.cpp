#include "MPL/zones/zone_record.h"

#include <algorithm>
#include <limits>

#include "UNT/core/bits/byte_reader.h"
#include "UNT/tile/extended/local_fields.h"

namespace mpl {
namespace {

using unt::Bit;
using unt::Bits;
using unt::date_type;
using unt::DateOrder_t;
using unt::Status_t;
using Date_t = std::optional<date_type>;

constexpr int cMinutesPerHour = 60;
constexpr int cSecondsPerMinute = 60;
constexpr int cMinutesPerDay = 24 * cMinutesPerHour;
constexpr unsigned cDaysPerWeek = 7;

bool IsBefore(const date_type& a, const date_type& b) {
    return mdb_cmp_dates(a, b) == DateOrder_t::Earlier;
}

std::uint32_t AsMapTime(std::int64_t seconds) {
    return static_cast<std::uint32_t>(
        std::clamp<std::int64_t>(seconds, 0, std::numeric_limits<std::uint32_t>::max()));
}

std::uint32_t MapTimeOf(const date_type& date, int minutesAfterMidnight) {
    const std::int64_t days = std::int64_t{mdb_date_to_ad_days(date)} -
                              mdb_date_to_ad_days(unt::mdb_cnvt_date_from_internal(0));
    return AsMapTime((days * cMinutesPerDay + minutesAfterMidnight) * cSecondsPerMinute);
}

Date_t ExistingDay(std::uint16_t year, unsigned month, unsigned day) {
    const date_type date{static_cast<std::uint8_t>(month), static_cast<std::uint8_t>(day), year};
    return day >= 1 && day <= mdb_get_days_in_month(date) ? Date_t(date) : std::nullopt;
}

// The one day with that weekday in the week that begins `shift` days after `day`.
Date_t WeekdayFrom(const Date_t& day, int shift, unsigned weekday) {
    if (!day || weekday >= cDaysPerWeek) {
        return std::nullopt;
    }
    date_type date;
    for (std::uint32_t number = mdb_date_to_ad_days(*day) + shift;; ++number) {
        mdb_ad_days_to_date(number, date);
        if (mdb_get_day_of_week(date) == weekday + 1) {
            return date;
        }
    }
}

// The days, both included, for which a record or a rule holds.
struct Validity_t {
    Date_t from, until;

    bool Holds(const date_type& day) const {
        return !(from && IsBefore(day, *from)) && !(until && IsBefore(*until, day));
    }
};

struct Reader_t : unt::mdb_fbuf_type {
    bool hasReadableDates = true;

    // Bits 0-4 the day, 5-8 the month, 9-15 the years since 2000.
    Status_t FetchDate(Date_t& date) {
        constexpr unsigned cFirstYear = 2000;
        std::uint16_t packed = 0;
        UNT_TRY(hasReadableDates ? mdb_fbuf_fetch(*this, packed) : Status_t::Failure);
        date = {static_cast<std::uint8_t>(Bits(packed, 5, 4)),
                static_cast<std::uint8_t>(Bits(packed, 0, 5)),
                static_cast<std::uint16_t>(cFirstYear + Bits(packed, 9, 7))};
        return Status_t::Ok;
    }

    // The two lowest flags announce its dates.
    Status_t FetchValidity(std::uint32_t flags, Validity_t& validity) {
        UNT_TRY(Bit(flags, 0) ? FetchDate(validity.from) : Status_t::Ok);
        return Bit(flags, 1) ? FetchDate(validity.until) : Status_t::Ok;
    }
};

// The start or the end of daylight saving.
struct Change_t {
    DateRule_t day;
    int minuteOfDay = 0;  // by the clock before the change
};

struct Rule_t {
    int savingMinutes = 0;
    Change_t start, end;
};

// What follows a rule's dates of validity. Its flags:
//
//     0, 1    valid from, valid until      2-3     the saving: 60, 30, 0, or a u16 follows
//     4-6     kind of the start's day      7-9     kind of the end's day
//     10-14   hour of the start            15      its minutes follow, u8
//     16-20   hour of the end              21      its minutes follow, u8
//     22      fixed days count from 16     24-25, 26-27  bytes of the two days, less one
//
// NotFound for a form that we don't know.
Status_t FetchRule(Reader_t& in, std::uint32_t flags, Rule_t& rule) {
    constexpr std::uint16_t cSavings[] = {60, 30, 0};
    constexpr unsigned cLargestDaySize = 3;
    const unsigned savingCode = Bits(flags, 2, 2);
    const bool isSavingStated = savingCode == std::size(cSavings);
    const unsigned startSize = Bits(flags, 24, 2) + 1, endSize = Bits(flags, 26, 2) + 1;
    if (std::max(startSize, endSize) > cLargestDaySize) {
        return Status_t::NotFound;
    }
    std::uint16_t saving = isSavingStated ? 0 : cSavings[savingCode];
    std::uint8_t startMinute = 0, endMinute = 0;
    UNT_TRY(FetchIf(isSavingStated, in, saving));
    UNT_TRY(FetchIf(Bit(flags, 15), in, startMinute));
    UNT_TRY(FetchIf(Bit(flags, 21), in, endMinute));
    const auto change = [&](unsigned kindAt, unsigned hourAt, int minute) {
        return Change_t{{.kind = Bits(flags, kindAt, 3), .isInSecondHalf = Bit(flags, 22)},
                        static_cast<int>(Bits(flags, hourAt, 5)) * cMinutesPerHour + minute};
    };
    rule = {saving, change(4, 10, startMinute), change(7, 16, endMinute)};
    UNT_TRY(mdb_fbuf_fetch(in, rule.start.day.value, startSize));
    return mdb_fbuf_fetch(in, rule.end.day.value, endSize);
}

// Each begins with its length and its flags (u32). NotFound when none holds today.
Status_t FindRule(Reader_t& in, unsigned count, const date_type& today, Rule_t& rule) {
    for (; count > 0; --count) {
        std::uint32_t length = 0, flags = 0;
        Validity_t validity;
        UNT_TRY(mdb_fbuf_get_var_fld_size(in, length));
        const unt::FilePos_t next = in.fbuf_pos + length;
        UNT_TRY(mdb_fbuf_fetch(in, flags));
        UNT_TRY(in.FetchValidity(flags, validity));
        if (validity.Holds(today)) {
            return FetchRule(in, flags, rule);
        }
        if (validity.from && validity.from->year > today.year) {  // they are in order of time
            break;
        }
        mdb_fbuf_seek(in, next);
    }
    return Status_t::NotFound;
}

void TakeSaving(const Rule_t& rule, const date_type& today, ZoneInfo_t& info) {
    Date_t start = get_dst_date(rule.start.day, today.year);
    Date_t end = get_dst_date(rule.end.day, today.year);
    if (start && end && IsBefore(*end, *start)) {  // summer lies across the new year
        if (IsBefore(today, *start)) {
            start = get_dst_date(rule.start.day, today.year - 1);
        } else {
            end = get_dst_date(rule.end.day, today.year + 1);
        }
    }
    if (start && end) {
        info.savingMinutes = rule.savingMinutes;
        info.start = MapTimeOf(*start, rule.start.minuteOfDay - info.offsetMinutes);
        info.end = MapTimeOf(*end, rule.end.minuteOfDay - info.offsetMinutes - rule.savingMinutes);
    }
}

// The area's field holds the place of the record in the label file's section of zones.
Status_t FindRecord(const unt::MDB_work_area_type& wa, std::uint32_t fieldPos, Reader_t& in) {
    constexpr unsigned cFieldDeclaration = 4;
    constexpr unsigned cWidestReference = 2;
    const unt::Table_t& zones = wa.lbl_tbl422;
    const unsigned width = SizeCode(wa.rgn_ext_area, cFieldDeclaration) + 1;
    if (fieldPos == unt::gcNone || width > cWidestReference) {
        return Status_t::Failure;
    }
    std::uint32_t reference = 0;
    UNT_TRY(mdb_fread_number(wa.rgn_file, fieldPos, reference, width));
    in.hasReadableDates = !Bit(zones.flags, 0);
    return reference < zones.sz
               ? mdb_fbuf_init(in, wa.lbl_file, unt::FilePos_t{zones.ofs} + reference)
               : Status_t::Failure;
}

}  // namespace

//     u16  bits 0, 1: dates of validity follow; 2: minutes of the offset follow (u8); 3: it lies
//          west of UTC; 4-9: the number of rules; 10-14: its hours
//     what those announce, and the rules
Status_t get_timezone_info(const unt::MDB_work_area_type& wa, std::uint32_t fieldPos,
                           std::uint32_t time, ZoneInfo_t& info) {
    info = {};
    Reader_t in;
    std::uint16_t header = 0;
    std::uint8_t minutes = 0;
    Validity_t validity;
    UNT_TRY(FindRecord(wa, fieldPos, in));
    UNT_TRY(mdb_fbuf_fetch(in, header));
    UNT_TRY(in.FetchValidity(header, validity));
    UNT_TRY(FetchIf(Bit(header, 2), in, minutes));
    const int offset = static_cast<int>(Bits(header, 10, 5)) * cMinutesPerHour + minutes;
    info.offsetMinutes = Bit(header, 3) ? -offset : offset;

    const date_type today = unt::mdb_cnvt_date_from_internal(
        AsMapTime(std::int64_t{time} + info.offsetMinutes * cSecondsPerMinute));
    info.applies = validity.Holds(today);
    // A rule that can't be read costs the saving, not the zone.
    if (Rule_t rule;
        info.applies && FindRule(in, Bits(header, 4, 6), today, rule) == Status_t::Ok) {
        TakeSaving(rule, today, info);
    }
    return Status_t::Ok;
}

std::optional<date_type> get_dst_date(const DateRule_t& rule, std::uint16_t year) {
    constexpr unsigned cFirst = 0, cLast = 63, cHalfAMonth = 16;
    constexpr int cWeekStarts[] = {1, 0, -7, -6};  // after, from, before and up to a day
    const unsigned month = Bits(rule.value, 0, 4) + 1;
    const unsigned weekday = Bits(rule.value, 4, 3);
    switch (rule.kind) {
        case DateRule_t::FixedDay:
            return ExistingDay(year, month,
                               Bits(rule.value, 4, 4) + (rule.isInSecondHalf ? cHalfAMonth : 0));
        case DateRule_t::FirstOrLast: {
            const unsigned which = Bits(rule.value, 7, 6);
            const Date_t first = ExistingDay(year, month, 1);
            if (!first || (which != cFirst && which != cLast)) {
                return std::nullopt;
            }
            const int lastWeek = static_cast<int>(mdb_get_days_in_month(*first) - cDaysPerWeek);
            return WeekdayFrom(first, which == cFirst ? 0 : lastWeek, weekday);
        }
        case DateRule_t::NextToADay: {
            const unsigned mode = Bits(rule.value, 7, 3);
            const Date_t day = ExistingDay(year, month, Bits(rule.value, 10, 5));
            return mode < std::size(cWeekStarts) ? WeekdayFrom(day, cWeekStarts[mode], weekday)
                                                 : day;
        }
        default:
            return std::nullopt;
    }
}

}  // namespace mpl
