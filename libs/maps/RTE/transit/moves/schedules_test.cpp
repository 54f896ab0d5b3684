/*
 * Tests the search for the best departure in two ways. Stored schedules written out by hand are
 * asked for known answers, and random timetables are turned into bytes whose answers must match a
 * plain scan of the same timetable. Both ways put an answer into the same text, a clock time and a
 * wait, so that results compare as strings.
 */
#include "RTE/transit/moves/schedules.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdio>
#include <random>
#include <string>
#include <vector>

#include "UNT/core/testing.h"

namespace unt {
namespace {

using namespace testing;

constexpr std::uint8_t gcSunday = 1, gcMonday = 2, gcSaturday = 7;

constexpr std::uint32_t At(std::uint32_t hour, std::uint32_t minute) {
    return hour * 60 + minute;
}
// Hours run on past midnight: minute 1445 gives 24:05, which tells it from 00:05.
std::string Clock(std::uint32_t minute) {
    char text[16];
    std::snprintf(text, sizeof text, "%02u:%02u", minute / 60, minute % 60);
    return text;
}

// The departure, and the minutes between it and the wanted time.
std::string Ask(const std::string& schedule, const WantedTime_t& wanted) {
    const File_t file = FileOf(schedule);
    // The reader's end is given in bits, hence the factor 8. It lets a shortened string be noticed
    // as damaged.
    const RecordReader_t reader(file, 0, 0, 8 * schedule.size());
    Departure_t best;
    const Status_t status = rte_sched_get_best_time(reader, wanted, best);
    return status == Status_t::NotFound  ? "none"
           : status == Status_t::Failure ? "damaged"
                                         : Clock(best.minute) + " " + std::to_string(best.wait);
}

TEST(Schedules, AnswerFromStoredBytes) {
    const std::string interval = Hex("01 7f 01 7f 68298002");  // 5 from 06:00, every 10 minutes
    const std::string onWeekdays = Hex("01 3e 01 7f 68298002");
    // With a count of 0 the reader has to leave before it works out count - 1, which would wrap.
    const std::string noDepartures = Hex("01 7f 01 7f 68018002");
    const std::string times = Hex("02 7f 02 13 7f02 1a41c2 0201 e001");  // 08:00 only on Mondays
    const std::string both = Hex("03 7f 01 01 7f a4190005 0b 7f02 1c25a5");  // 3 from 07:00; 24:05

    // At 06:41 the interval gives (401 - 360 + 9) / 10 = 5 steps, capped at 4, so its last
    // departure, 06:40, is too early and the answer is none. Arriving by 06:00 finds nothing
    // either, because an interval has to begin before the wanted minute.
    const struct {
        const std::string& schedule;
        WantedTime_t wanted;
        const char* answer;
    } cases[] = {
        {interval, {At(5, 0), gcSaturday}, "06:00 60"},
        {interval, {At(6, 5), gcSunday}, "06:10 5"},
        {interval, {At(6, 40), gcSunday}, "06:40 0"},
        {interval, {At(6, 41), gcSunday}, "none"},
        {interval, {At(6, 25), gcSunday, true}, "06:20 5"},
        {interval, {At(20, 0), gcSunday, true}, "06:40 800"},
        {interval, {At(6, 0), gcSunday, true}, "none"},
        {onWeekdays, {At(5, 0), gcSunday}, "none"},
        {onWeekdays, {At(5, 0), gcMonday}, "06:00 60"},
        {noDepartures, {At(5, 0), gcSunday}, "none"},
        {noDepartures, {At(23, 0), gcSunday, true}, "none"},
        {times, {At(7, 0), gcSunday}, "07:00 0"},
        {times, {At(7, 1), gcSunday}, "07:30 29"},
        {times, {At(7, 31), gcSunday}, "none"},
        {times, {At(7, 31), gcMonday}, "08:00 29"},
        {times, {At(6, 59), gcSunday, true}, "none"},
        {both, {At(7, 10), gcSunday}, "07:20 10"},
        {both, {At(7, 35), gcSunday, true}, "07:30 5"},
        {both, {At(23, 50), gcSunday}, "24:05 15"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.answer, Ask(c.schedule, c.wanted))
            << Clock(c.wanted.minute) << " on day " << int{c.wanted.day_of_week};
    }
    // Wherever the bytes are cut off, the answer must be damaged, even if a fitting departure was
    // read before the cut.
    for (std::size_t size = 1; size < both.size(); ++size) {
        EXPECT_EQ("damaged", Ask(both.substr(0, size), {At(7, 10), gcSunday}));
    }
}

// A timetable that is kept as it was made up, and answers by looking through all of it.
struct Timetable_t {
    struct Interval_t {
        unsigned days, first, headway, count;
    };
    struct List_t {
        unsigned days;
        std::vector<unsigned> times;
    };
    std::vector<Interval_t> intervals;
    std::vector<List_t> lists;

    // `below` gives a random number below its argument.
    explicit Timetable_t(const auto& below) : intervals(below(4)), lists(below(4)) {
        for (Interval_t& interval : intervals) {
            // Counts of 0 occur, but no headway of 0. Departures may run far past midnight: the
            // latest possible is 1439 + 28 * 90 = 3959.
            interval = {below(128), below(1440), 1 + below(90), below(30)};
        }
        for (List_t& list : lists) {
            list = {below(128), std::vector<unsigned>(below(120))};
            // The times are unsorted and may repeat, so the reader cannot stop at the first that
            // fits. All are below 4096 and fit into 12 bits.
            std::ranges::generate(list.times, [&] { return below(1500); });
        }
    }

    std::string Bytes() const {
        // Both flags are set, so both counts are written even when they are 0.
        std::string bytes = Hex("03 7f") + Stored(intervals.size(), 1) + Stored(lists.size(), 1);
        for (const auto& [days, first, headway, count] : intervals) {
            // The start takes the lowest 11 bits, the count the next 11 and the headway the upper
            // 10. For 5 departures from minute 360, every 10 minutes, that is 360 + 10240 +
            // 41943040 = 41953640.
            bytes += Stored(days, 1) + Stored(first + 2048 * count + 4194304ull * headway, 4);
        }
        std::string stored;
        for (const auto& [days, times] : lists) {
            stored += Stored(days, 1) + Stored(times.size(), 1);
            for (std::size_t i = 0; i + 1 < times.size(); i += 2) {
                // Times 430 and 450 make 0x1AE1C2, written highest byte first as 1A E1 C2.
                const unsigned pair = times[i] * 4096 + times[i + 1];
                stored += Stored(pair >> 16, 1) + Stored(pair >> 8, 1) + Stored(pair, 1);
            }
            stored += times.size() % 2 != 0 ? Stored(times.back(), 2) : "";
        }
        // The reader expects a length only when there are lists. Three lists of 119 times take 3 *
        // 181 = 543 bytes, and 543 * 4 + 2 = 2174 still fits into two bytes.
        return bytes + (lists.empty() ? "" : Stored(stored.size() * 4 + 2, 2)) + stored;
    }

    std::string Ask(const WantedTime_t& wanted) const {
        const auto runs = [&](unsigned days) { return days >> (wanted.day_of_week - 1) & 1; };
        std::vector<unsigned> usable;
        for (const Interval_t& interval : intervals) {
            // An interval that begins at the very minute to arrive by does not count, as in the
            // reader, though a listed time at that minute does.
            const bool counts = !wanted.arrive_by || interval.first < wanted.minute;
            for (unsigned i = 0; runs(interval.days) && counts && i < interval.count; ++i) {
                usable.push_back(interval.first + i * interval.headway);
            }
        }
        for (const List_t& list : lists) {
            if (runs(list.days)) {
                usable.insert(usable.end(), list.times.begin(), list.times.end());
            }
        }
        std::erase_if(usable, [&](unsigned minute) {
            return wanted.arrive_by ? minute > wanted.minute : minute < wanted.minute;
        });
        // The minimum and maximum of an empty range are undefined, so this comes first.
        if (usable.empty()) {
            return "none";
        }
        const auto [first, last] = std::ranges::minmax(usable);
        return wanted.arrive_by ? Clock(last) + " " + std::to_string(wanted.minute - last)
                                : Clock(first) + " " + std::to_string(first - wanted.minute);
    }
};

TEST(Schedules, AgreeWithAPlainReadingOfTheTimetable) {
    // The fixed seed gives the same timetables on each run, so a failure can be repeated.
    std::mt19937 random(1);
    const auto below = [&](unsigned limit) { return static_cast<unsigned>(random() % limit); };
    for (int i = 0; i < 3000; ++i) {
        const Timetable_t timetable(below);
        const std::string bytes = timetable.Bytes();
        for (int question = 0; question < 10; ++question) {
            // Wanted minutes reach 1499, so questions behind midnight occur too.
            const WantedTime_t wanted{below(1500), static_cast<std::uint8_t>(1 + below(7)),
                                      below(2) != 0};
            ASSERT_EQ(timetable.Ask(wanted), Ask(bytes, wanted))
                << Clock(wanted.minute) << " on day " << int{wanted.day_of_week}
                << (wanted.arrive_by ? ", arriving by" : "");
        }
    }
}

}  // namespace
}  // namespace unt
