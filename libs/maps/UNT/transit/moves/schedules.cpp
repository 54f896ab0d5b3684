#include "UNT/transit/moves/schedules.h"

#include <algorithm>

#include "UNT/transit/units.h"

namespace unt {
namespace {

// Departures at even intervals.
struct _rte_interval_frequency {
    std::uint32_t first = 0;
    std::uint32_t headway = 0;
    std::uint32_t count = 0;
};

// A schedule is stored as
//
//     8 bits    flags: there are intervals, and there are lists of times
//     8         service days; the lowest bit is Sunday
//     8         the number of intervals, if there are any
//     8         the number of lists, if there are any
//               the intervals
//     var_fld   the length of the lists in bytes, if there are any
//               the lists
//
// An interval and a list begin with service days of their own.
class ScheduleReader_t {
public:
    ScheduleReader_t(const mdb_fbitbuf_tag_type& reader, const WantedTime_t& wanted)
        : mReader(reader), mWanted(wanted) {}

    Status_t read_adjacency_schedules() {
        constexpr unsigned cHasIntervals = 0, cHasLists = 1;

        std::uint32_t flags = 0, intervals = 0, lists = 0, length = 0;
        bool runs = false;
        UNT_TRY(mdb_fbitbuf_fetch(mReader, flags, 8));
        UNT_TRY(ReadServiceDays(runs));
        if (!runs) {
            return Status_t::NotFound;
        }
        UNT_TRY(mdb_fbitbuf_fetch(mReader, intervals, Bit(flags, cHasIntervals) ? 8 : 0));
        UNT_TRY(mdb_fbitbuf_fetch(mReader, lists, Bit(flags, cHasLists) ? 8 : 0));
        for (; intervals > 0; --intervals) {
            UNT_TRY(ReadInterval());
        }
        if (lists > 0) {
            UNT_TRY(mdb_fbitbuf_get_var_fld_size(mReader, length));
        }
        for (; lists > 0; --lists) {
            UNT_TRY(ReadList());
        }
        return mBest.wait != gcNone ? Status_t::Ok : Status_t::NotFound;
    }

    const Departure_t& Best() const { return mBest; }

private:
    Status_t ReadServiceDays(bool& runs) {
        std::uint32_t days = 0;
        UNT_TRY(mdb_fbitbuf_fetch(mReader, days, 8));
        runs = Bit(days, mWanted.day_of_week - 1);
        return Status_t::Ok;
    }

    Status_t ReadInterval() {
        bool runs = false;
        std::uint32_t word = 0;
        UNT_TRY(ReadServiceDays(runs));
        UNT_TRY(mdb_fbitbuf_fetch(mReader, word, 32));
        if (runs) {
            Consider({.first = Bits(word, 0, 11),
                      .headway = Bits(word, 22, 10),
                      .count = Bits(word, 11, 11)});
        }
        return Status_t::Ok;
    }

    // Two times of 12 bits share three bytes, each with its highest bits first. A last one without
    // a partner is an ordinary number of two bytes.
    Status_t ReadList() {
        bool runs = false;
        std::uint32_t count = 0, word = 0;
        UNT_TRY(ReadServiceDays(runs));
        UNT_TRY(mdb_fbitbuf_fetch(mReader, count, 8));
        for (; count >= 2; count -= 2) {
            UNT_TRY(mdb_fbitbuf_fetch(mReader, word, 24));
            if (runs) {
                Consider(Bits(word, 0, 8) << 4 | Bits(word, 12, 4));
                Consider(Bits(word, 8, 4) << 8 | Bits(word, 16, 8));
            }
        }
        if (count == 1) {
            UNT_TRY(mdb_fbitbuf_fetch(mReader, word, 16));
            if (runs) {
                Consider(word);
            }
        }
        return Status_t::Ok;
    }

    void Consider(std::uint32_t time, std::uint32_t waitLimit = gcNone) {
        const bool canServe = mWanted.arrive_by ? time <= mWanted.minute : time >= mWanted.minute;
        const std::uint32_t wait =
            mWanted.arrive_by ? mWanted.minute - time : time - mWanted.minute;
        if (canServe && wait < std::min(mBest.wait, waitLimit)) {
            mBest = {time, wait};
        }
    }

    // To arrive by a time one takes an interval that has begun before it. For no interval does one
    // wait a whole day.
    void Consider(const _rte_interval_frequency& interval) {
        const auto [first, headway, count] = interval;
        const bool hasBegun = headway != 0 && mWanted.minute > first;
        if (count == 0 || (mWanted.arrive_by && !hasBegun)) {
            return;
        }
        std::uint32_t steps = 0;
        if (hasBegun) {
            const std::uint32_t roundingUp = mWanted.arrive_by ? 0 : headway - 1;
            steps = std::min((mWanted.minute - first + roundingUp) / headway, count - 1);
        }
        Consider(first + steps * headway, gcMinutesPerDay);
    }

    mdb_fbitbuf_tag_type mReader;
    const WantedTime_t& mWanted;
    Departure_t mBest{.wait = gcNone};
};

}  // namespace

Status_t rte_sched_get_best_time(mdb_fbitbuf_tag_type reader, const WantedTime_t& wanted,
                                 Departure_t& best) {
    ScheduleReader_t schedule(reader, wanted);
    UNT_TRY(schedule.read_adjacency_schedules());
    best = schedule.Best();
    return Status_t::Ok;
}

}  // namespace unt
