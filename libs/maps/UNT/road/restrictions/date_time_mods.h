#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "UNT/core/file.h"
#include "UNT/core/math/dates.h"

// When a timed restriction is in force. It has a list of modifiers, each of which includes or
// excludes some days and a span of those days. A list that begins with an exception means "always,
// except".
//
// Ranges include both ends and do not wrap: November to February is no month, and 22:00 to 06:00 no
// time of day.
namespace unt {

struct MDB_nod_wa_type;

// What a modifier's first and last value count, and how they are packed. Days of the week run from
// 1, Sunday.
enum class DtmKind_t : std::uint8_t {
    Always = 0,
    Date,       // year << 12 | month << 8 | day; the last takes its zero parts from the first
    DayOfYear,  // 12 bits
    DayOfMonth,
    WeekdayOfMonth,  // day of the week << 4 | week of the month
    WeekdayOfYear,   // day of the week << 8 | week of the year
    WeekOfMonth,     // 4 bits
    WeekOfYear,
    Month,        // 4 bits
    MonthAndDay,  // day << 4 | month; each has a range of its own
    Weekdays,     // a mask, with Sunday in bit 6
};

inline constexpr std::uint16_t gcLastMinuteOfDay = 1439;
// In place of minutes: two events of the day, whose times the query tells.
inline constexpr std::uint16_t gcFirstEvent = 1500;
inline constexpr std::uint16_t gcSecondEvent = 1501;

struct MDB_dtm_type {
    DtmKind_t dtm_kind = DtmKind_t::Always;
    bool dtm_except = false;
    // Days, weeks and months count from the end. The bounds are not swapped for that.
    bool dtm_reverse = false;
    bool dtm_has_extra = false;
    std::uint32_t dtm_extra = 0, dtm_extra_b = 0;
    std::uint32_t dtm_first = 0, dtm_last = 0;
    // From the second event to the first means: not from the first to the second.
    std::uint16_t dtm_start_min = 0, dtm_end_min = gcLastMinuteOfDay;

    // Of a toll's: what is paid while it is in force, and in which toll system.
    constexpr bool HasFee() const { return dtm_has_extra; }
    constexpr std::uint32_t FeeSystem() const { return dtm_extra; }
    constexpr std::uint32_t FeeAmount() const { return dtm_extra_b; }
};

// The time to ask about. Each part may be missing: without a date every rule is in force, and
// without a time the day decides.
struct DtmQuery_t {
    const date_type* date = nullptr;
    const time_type* start = nullptr;
    const time_type* end = nullptr;  // an inclusion must touch the span, an exception cover it
    const time_type* first_event = nullptr;
    const time_type* second_event = nullptr;
};

// Decode a list and move the place behind it. Full when `mods` is too short: call again for more.
Status_t MDB_get_date_time_mods(const MDB_nod_wa_type& nod, std::uint32_t& pos,
                                std::span<MDB_dtm_type> mods, std::size_t& count);
Status_t mdb_get_date_time_mods_bitoff(const File_t& file, std::uint32_t& pos, std::uint8_t& bit,
                                       std::span<MDB_dtm_type> mods, std::size_t& count);

enum class DtmState_t : std::uint8_t { NoMatch = 0, InRange = 1, Excluded = 2, AtStart = 3 };

// For a list that comes in pieces, `state` is the answer for the piece before.
DtmState_t mdb_is_time_in_dtm_range(const DtmQuery_t& query, std::span<const MDB_dtm_type> mods,
                                    DtmState_t state = DtmState_t::AtStart);

// For a stored list of any length: Ok when it is in force, NotFound when it is not.
Status_t mdb_read_time_in_dtm_range(const DtmQuery_t& query, const File_t& file, std::uint32_t pos,
                                    std::uint8_t bit = 0);

}  // namespace unt
