/*
 * Decodes lists of date and time modifiers from a file and decides whether a trip's date and times
 * fall under them. ReadModifier() turns each stored modifier into an MDB_dtm_type; MatchesDate()
 * and MatchesTime() test it, and mdb_is_time_in_dtm_range() folds the results into one DtmState_t.
 * mdb_read_time_in_dtm_range() joins both halves and passes the state and the file position from
 * one batch to the next. Times are minutes of the day, except that gcFirstEvent and gcSecondEvent
 * stand for events until WindowOf() puts in the query's times.
 */
#include "UNT/road/restrictions/date_time_mods.h"

#include <array>
#include <optional>

#include "UNT/core/bits/bit_reader.h"
#include "UNT/road/nod_work_area.h"

namespace unt {
namespace {

using Reader_t = mdb_fbitbuf_tag_type;

// The size of a batch: a list of 30 is read as 12, 12 and 6.
constexpr std::size_t gcModsAtATime = 12;
constexpr int gcMinutesPerHour = 60;
constexpr unsigned gcMonthsPerYear = 12;

// A modifier begins with these 16 bits. What they announce follows in this order: the first value,
// the last value, the start time, the end time, the extension.
struct Header_t {
    static constexpr unsigned cBits = 16;
    static constexpr std::size_t cLongestExtension = 31;

    // For example 0x8620: kind 1, a last value, a start time and the end of the list. Two 24-bit
    // values and a time of one or two bytes follow it.
    std::uint32_t word = 0;

    unsigned ExtensionSize() const { return Bits(word, 0, 5); }
    unsigned Kind() const { return Bits(word, 5, 4); }
    bool HasLastValue() const { return Bit(word, 9); }
    bool HasStartTime() const { return Bit(word, 10); }
    bool HasEndTime() const { return Bit(word, 11); }
    bool IsException() const { return Bit(word, 12); }
    bool IsReverse() const { return Bit(word, 13); }
    bool EndsList() const { return Bit(word, 15); }
};

// The width of a value, by kind.
constexpr std::uint8_t gcValueBits[] = {0, 24, 16, 8, 8, 16, 8, 8, 8, 16, 8};

// A byte: the hour in bits 0 to 4. With bit 7 another follows, with the minutes in bits 0 to 5;
// without it, bits 5 and 6 may name the events.
struct StoredTime_t {
    static constexpr unsigned cBetweenEvents = 1;
    static constexpr unsigned cOutsideEvents = 2;

    std::uint16_t minutes = 0;
    unsigned events = 0;
};

Status_t ReadTime(Reader_t& reader, StoredTime_t& time) {
    std::uint32_t hour = 0;
    std::uint32_t minute = 0;
    UNT_TRY(mdb_fbitbuf_fetch(reader, hour, 8));
    const bool hasMinute = Bit(hour, 7);
    UNT_TRY(mdb_fbitbuf_fetch(reader, minute, hasMinute ? 8 : 0));
    // The bytes 0x96 0x1E are hour 22 and minute 30, so 1350. A single 0x20 is hour 0 with events
    // 1.
    time.minutes = Bits(hour, 0, 5) * gcMinutesPerHour + Bits(minute, 0, 6);
    time.events = hasMinute ? 0 : Bits(hour, 5, 2);
    return Status_t::Ok;
}

Status_t ReadWindow(Reader_t& reader, Header_t header, MDB_dtm_type& mod) {
    StoredTime_t start;
    // An absent start means midnight, an absent end the last minute of the day.
    StoredTime_t end{gcLastMinuteOfDay};
    if (header.HasStartTime()) {
        UNT_TRY(ReadTime(reader, start));
    }
    if (header.HasEndTime()) {
        UNT_TRY(ReadTime(reader, end));
    } else if (start.events == StoredTime_t::cBetweenEvents) {
        // Reached only without a stored end time. WindowOf() recognises this pair of codes later,
        // as the events' times come with the query.
        start.minutes = gcFirstEvent;
        end.minutes = gcSecondEvent;
    } else if (start.events == StoredTime_t::cOutsideEvents) {
        start.minutes = gcSecondEvent;
        end.minutes = gcFirstEvent;
    }
    mod.dtm_start_min = start.minutes;
    mod.dtm_end_min = end.minutes;
    return Status_t::Ok;
}

// A byte with the sizes of two values in bits 0-1 and 2-3, the values, and what we don't know.
Status_t ReadExtension(Reader_t& reader, unsigned size, MDB_dtm_type& mod) {
    // A copy reads the values, so that `reader` itself moves by exactly `size` bytes below,
    // whatever they hold.
    Reader_t inside = reader;
    std::uint32_t sizes = 0;
    UNT_TRY(mdb_fbitbuf_fetch(inside, sizes, 8));
    mod.dtm_has_extra = Bits(sizes, 0, 2) != 0;
    if (mod.dtm_has_extra) {
        // Sizes 1 to 3 mean 2 to 4 bytes here, while the second value's size is its number of
        // bytes: 0x06 gives 3 bytes and then 1.
        UNT_TRY(mdb_fbitbuf_fetch(inside, mod.dtm_extra, (Bits(sizes, 0, 2) + 1) * 8));
    }
    UNT_TRY(mdb_fbitbuf_fetch(inside, mod.dtm_extra_b, Bits(sizes, 2, 2) * 8));

    std::array<std::uint8_t, Header_t::cLongestExtension> passed;
    return mdb_fbitbuf_fetch_bytes(reader, std::span(passed).first(size));
}

Status_t ReadModifier(Reader_t& reader, Header_t header, MDB_dtm_type& mod) {
    // An unknown kind has no known width, so the modifiers behind it could not be found either.
    if (header.Kind() >= std::size(gcValueBits)) {
        return Status_t::Failure;
    }
    mod = {.dtm_kind = static_cast<DtmKind_t>(header.Kind()),
           .dtm_except = header.IsException(),
           .dtm_reverse = header.IsReverse()};
    UNT_TRY(mdb_fbitbuf_fetch(reader, mod.dtm_first, gcValueBits[header.Kind()]));
    mod.dtm_last = mod.dtm_first;
    if (header.HasLastValue()) {
        UNT_TRY(mdb_fbitbuf_fetch(reader, mod.dtm_last, gcValueBits[header.Kind()]));
    }
    UNT_TRY(ReadWindow(reader, header, mod));
    return header.ExtensionSize() == 0 ? Status_t::Ok
                                       : ReadExtension(reader, header.ExtensionSize(), mod);
}

Status_t ReadModifiers(Reader_t& reader, std::span<MDB_dtm_type> mods, std::size_t& count) {
    for (MDB_dtm_type& mod : mods) {
        Header_t header;
        UNT_TRY(mdb_fbitbuf_fetch(reader, header.word, Header_t::cBits));
        UNT_TRY(ReadModifier(reader, header, mod));
        // Counts complete modifiers only. When `mods` is full, the reader stands on the next
        // header, so a later call can go on from there.
        ++count;
        if (header.EndsList()) {
            return Status_t::Ok;
        }
    }
    return Status_t::Full;
}

// Where a count lies in a modifier's values.
struct Field_t {
    unsigned at;
    unsigned bits;
};

// `total` is what a reverse modifier counts back from; days of the week have none.
bool InRange(const MDB_dtm_type& mod, Field_t field, int value, std::optional<int> total = {}) {
    const auto bound = [&](std::uint32_t stored) {
        const int count = static_cast<int>(Bits(stored, field.at, field.bits));
        // Counted from the end, 1 is the last: stored bounds 7 and 1 in a month of 31 days become
        // 25 and 31.
        return mod.dtm_reverse && total ? *total - count + 1 : count;
    };
    return bound(mod.dtm_first) <= value && value <= bound(mod.dtm_last);
}

// 0x7E8C19 is 25 December 2024: the year from bit 12, the month from bit 8, the day below.
date_type DateOf(std::uint32_t stored, const date_type& forZeroParts = {}) {
    const auto part = [stored]<typename Part>(Field_t field, Part otherwise) {
        const std::uint32_t value = Bits(stored, field.at, field.bits);
        return value != 0 ? static_cast<Part>(value) : otherwise;
    };
    return {.month = part({8, 4}, forZeroParts.month),
            .day = part({0, 8}, forZeroParts.day),
            .year = part({12, 12}, forZeroParts.year)};
}

bool InDates(const MDB_dtm_type& mod, const date_type& date) {
    // Zero parts of the last date come from the first: 0x000C1F after 0x7E8C19 is 31 December
    // 2024.
    const date_type first = DateOf(mod.dtm_first);
    const std::uint32_t day = mdb_date_to_ad_days(date);
    return mdb_date_to_ad_days(first) <= day &&
           day <= mdb_date_to_ad_days(DateOf(mod.dtm_last, first));
}

// A trip at an unknown time of day may well last into the next.
bool InWeekdays(const MDB_dtm_type& mod, const DtmQuery_t& query) {
    const auto has = [&](unsigned day) {
        return Bit(mod.dtm_first, mdb_dow_t8_to_day_bitmask_bit_num(day));
    };
    const unsigned today = mdb_get_day_of_week(*query.date);
    return has(today) || (query.start == nullptr && has(mdb_get_next_day(today)));
}

bool MatchesDate(const MDB_dtm_type& mod, const DtmQuery_t& query) {
    const date_type& date = *query.date;
    // No total is passed, so a reverse modifier turns only the week count round: 0x21 as a weekday
    // of the month is then weekday 2 in the last week.
    const auto weekday = [&](Field_t f) { return InRange(mod, f, mdb_get_day_of_week(date)); };
    const auto month = [&](Field_t f) { return InRange(mod, f, date.month, gcMonthsPerYear); };
    const auto dayOfMonth = [&](Field_t f) {
        return InRange(mod, f, date.day, mdb_get_days_in_month(date));
    };
    const auto weekOfMonth = [&](Field_t f) {
        return InRange(mod, f, mdb_get_week_of_month(date), mdb_get_weeks_in_month(date));
    };
    const auto weekOfYear = [&](Field_t f) {
        return InRange(mod, f, mdb_get_week_of_year(date), mdb_get_weeks_in_year(date));
    };
    switch (mod.dtm_kind) {
        case DtmKind_t::Always:
            return true;
        case DtmKind_t::Date:
            return InDates(mod, date);
        case DtmKind_t::DayOfYear:
            return InRange(mod, {0, 12}, mdb_get_day_of_year(date), mdb_get_days_in_year(date));
        case DtmKind_t::DayOfMonth:
            return dayOfMonth({0, 8});
        case DtmKind_t::WeekdayOfMonth:
            return weekday({4, 4}) && weekOfMonth({0, 4});
        case DtmKind_t::WeekdayOfYear:
            return weekday({8, 4}) && weekOfYear({0, 8});
        case DtmKind_t::WeekOfMonth:
            return weekOfMonth({0, 4});
        case DtmKind_t::WeekOfYear:
            return weekOfYear({0, 8});
        case DtmKind_t::Month:
            return month({0, 4});
        case DtmKind_t::MonthAndDay:
            return month({0, 4}) && dayOfMonth({4, 8});
        case DtmKind_t::Weekdays:
            return InWeekdays(mod, query);
    }
    return false;
}

int MinutesOf(const time_type* time, int otherwise) {
    return time != nullptr ? time->hours * gcMinutesPerHour + time->minutes : otherwise;
}

// A modifier's span of the day, with the times of the events put in.
struct Window_t {
    int start = 0;
    int end = 0;
    bool isException = false;
};

Window_t WindowOf(const MDB_dtm_type& mod, const DtmQuery_t& query) {
    const bool between = mod.dtm_start_min == gcFirstEvent && mod.dtm_end_min == gcSecondEvent;
    const bool outside = mod.dtm_start_min == gcSecondEvent && mod.dtm_end_min == gcFirstEvent;
    if (!between && !outside) {
        return {mod.dtm_start_min, mod.dtm_end_min, mod.dtm_except};
    }
    // Outside the events is treated as an exception between them, so the flag flips while the
    // window still runs from the first event to the second. An exception outside them becomes an
    // ordinary window between them.
    return {MinutesOf(query.first_event, gcFirstEvent),
            MinutesOf(query.second_event, gcSecondEvent), mod.dtm_except != outside};
}

// A window that starts when it ends stands for the whole day.
bool MatchesTime(const Window_t& window, const DtmQuery_t& query) {
    if (query.start == nullptr || window.start == window.end) {
        return true;
    }
    const int start = MinutesOf(query.start, 0);
    const int end = MinutesOf(query.end, start);
    // An exception must cover the whole trip, while other windows need only touch it. A trip from
    // 590 to 620 matches an ordinary window from 480 to 600, but not an exception with those
    // times.
    return window.isException ? window.start <= start && end <= window.end
                              : window.start <= end && start <= window.end;
}

}  // namespace

Status_t MDB_get_date_time_mods(const MDB_nod_wa_type& nod, std::uint32_t& pos,
                                std::span<MDB_dtm_type> mods, std::size_t& count) {
    std::uint8_t bit = 0;  // stays so, since all fields are whole bytes
    return mdb_get_date_time_mods_bitoff(nod.nod_file, pos, bit, mods, count);
}

Status_t mdb_get_date_time_mods_bitoff(const File_t& file, std::uint32_t& pos, std::uint8_t& bit,
                                       std::span<MDB_dtm_type> mods, std::size_t& count) {
    count = 0;
    Reader_t reader;
    UNT_TRY(mdb_fbitbuf_init(file, pos, bit, reader));
    const Status_t status = ReadModifiers(reader, mods, count);
    // The position is handed back whatever `status` says, since after Full the caller goes on from
    // it.
    UNT_TRY(MDB_bit_to_byte_sub_byte_count(mdb_fbitbuf_tell_bit_pos(reader), pos, bit));
    return status;
}

DtmState_t mdb_is_time_in_dtm_range(const DtmQuery_t& query, std::span<const MDB_dtm_type> mods,
                                    DtmState_t state) {
    // Without a date no modifier can be tested, so a list that has some counts as in range.
    if (query.date == nullptr && !mods.empty()) {
        return DtmState_t::InRange;
    }
    for (auto mod = mods.begin(); mod != mods.end() && state != DtmState_t::Excluded; ++mod) {
        const Window_t window = WindowOf(*mod, query);
        if (MatchesDate(*mod, query) && MatchesTime(window, query)) {
            state = window.isException ? DtmState_t::Excluded : DtmState_t::InRange;
        } else if (state == DtmState_t::AtStart) {
            // Only the first modifier sets what holds without a match: a leading exception leaves
            // the rest in range. If weekends are the sole exception, a Monday gives InRange and a
            // Saturday Excluded, which is final.
            state = window.isException ? DtmState_t::InRange : DtmState_t::NoMatch;
        }
    }
    // Still AtStart only if there was no modifier to test.
    return state == DtmState_t::AtStart ? DtmState_t::NoMatch : state;
}

Status_t mdb_read_time_in_dtm_range(const DtmQuery_t& query, const File_t& file, std::uint32_t pos,
                                    std::uint8_t bit) {
    DtmState_t state = DtmState_t::AtStart;
    for (bool more = true; more && state != DtmState_t::Excluded;) {
        std::array<MDB_dtm_type, gcModsAtATime> mods;
        std::size_t count = 0;
        const Status_t status = mdb_get_date_time_mods_bitoff(file, pos, bit, mods, count);
        // Full is no failure here: `pos` and `bit` have moved on, and another batch follows.
        more = status == Status_t::Full;
        if (!more) {
            UNT_TRY(status);
        }
        // Passing the state on keeps the rule for the first modifier from applying again in the
        // next batch.
        state = mdb_is_time_in_dtm_range(query, std::span(mods).first(count), state);
    }
    return state == DtmState_t::InRange ? Status_t::Ok : Status_t::NotFound;
}

}  // namespace unt
