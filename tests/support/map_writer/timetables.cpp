/*
 * Turns departure lines of a recipe into the record of a stop. Times become minutes since
 * midnight, and the stop's delay is added here, so the same lines can serve stop after stop.
 * Intervals and listed times are gathered apart, because the record has all intervals before the
 * lists, whatever the order of the lines.
 */
#include "support/map_writer/timetables.h"

#include "support/map_writer/bytes.h"

namespace map_writer {
namespace {

int MinuteOf(const std::string& time) {
    const std::size_t colon = time.find(':');
    Require(colon != time.npos, "no time of day: " + time);
    return NumberOf(time.substr(0, colon)) * 60 + NumberOf(time.substr(colon + 1));
}

// Bit 0 is day 1, so `days=1,7` gives 0x41. Without `days=`, all seven bits are set.
int DaysOf(const Line_t& line) {
    if (!line.Has("days")) {
        return 0x7F;
    }
    int days = 0;
    for (const std::int64_t day : line.Values("days")) {
        Require(day >= 1 && day <= 7, "days are numbered from 1 to 7");
        days |= 1 << (day - 1);
    }
    return days;
}

// Five bytes: 8 + 11 + 11 + 10 bits. The count comes from times without the delay, so it is the
// same at later stops: from 06:00 until 07:00 every 20 gives (420 - 360) / 20 + 1 = 4.
std::string Interval(const Line_t& line, int delay) {
    const int first = MinuteOf(line.Text("from"));
    const int headway = line.Value("every", 0);
    // Keeps the division below from a headway of 0.
    Require(headway > 0 || !line.Has("until"), "until= needs every=");
    const int count = line.Has("until") ? (MinuteOf(line.Text("until")) - first) / headway + 1
                                        : line.Value("count", 1);
    Require(first + delay < 1 << 11 && count >= 0 && count < 1 << 11 && headway < 1 << 10,
            "no such interval");
    Bits_t bits;
    bits.LowestFirst(DaysOf(line), 8);
    bits.LowestFirst(first + delay, 11);
    bits.LowestFirst(count, 11);
    bits.LowestFirst(headway, 10);
    return bits.Bytes();
}

// Two times in three bytes, the highest digit first. One that is left over has two of its own.
std::string TimeList(const Line_t& line, int delay) {
    const std::vector<std::string> times = line.Texts("at");
    Require(times.size() <= 255, "too many times");
    Bits_t bits;
    for (std::size_t i = 0; i < times.size(); ++i) {
        const int minute = MinuteOf(times[i]) + delay;
        Require(minute < 1 << 12, "no such time");
        // Three times take 3 + 2 bytes: index 2 is last and even, so it has no partner.
        if (i + 1 == times.size() && i % 2 == 0) {
            bits.LowestFirst(minute, 16);
        } else {
            bits.HighestFirst(minute, 12);
        }
    }
    return Number(DaysOf(line), 1) + Number(times.size(), 1) + bits.Bytes();
}

}  // namespace

bool SaysWhen(const Line_t& line) {
    return line.Has("from") || line.Has("at");
}

std::string Timetable(const std::vector<Line_t>& departures, int delay) {
    std::string intervals, lists;
    int intervalCount = 0, listCount = 0, days = 0;
    for (const Line_t& line : departures) {
        days |= DaysOf(line);
        if (line.Has("from")) {
            intervals += Interval(line, delay);
            ++intervalCount;
        }
        if (line.Has("at")) {
            lists += TimeList(line, delay);
            ++listCount;
        }
    }
    Require(intervalCount <= 255 && listCount <= 255, "too many departures");
    const bool hasIntervals = intervalCount > 0, hasLists = listCount > 0;
    // Flag 1 is for intervals and 2 for lists. The same conditions are the widths of the two
    // counts, 1 or 0 bytes.
    return Number(hasIntervals | hasLists << 1, 1) + Number(days, 1) +
           Number(intervalCount, hasIntervals) + Number(listCount, hasLists) + intervals +
           (hasLists ? WithLength(lists) : "");
}

}  // namespace map_writer
