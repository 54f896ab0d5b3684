#include "RTE/transit/moves/schedules.h"

#include <algorithm>

#include "RTE/transit/units.h"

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
    ScheduleReader_t(const RecordReader_t& schedule, const WantedTime_t& wanted)
        : mSchedule(schedule), mWanted(wanted) {}

    Status_t read_adjacency_schedules(Departure_t& best) {
        constexpr unsigned cHasIntervals = 0, cHasLists = 1;

        const std::uint32_t flags = mSchedule.Take(1);
        if (TakeServiceDays()) {
            std::uint32_t intervals = mSchedule.TakeIf(Bit(flags, cHasIntervals), 1);
            std::uint32_t lists = mSchedule.TakeIf(Bit(flags, cHasLists), 1);
            for (; intervals > 0; --intervals) {
                TakeInterval();
            }
            if (lists > 0) {
                mSchedule.TakeVarSize();
            }
            for (; lists > 0; --lists) {
                TakeList();
            }
        }
        UNT_TRY(mSchedule.Status());
        best = mBest;
        return mBest.wait != gcNone ? Status_t::Ok : Status_t::NotFound;
    }

private:
    // Whether they include the wanted day.
    bool TakeServiceDays() { return Bit(mSchedule.Take(1), mWanted.day_of_week - 1); }

    void TakeInterval() {
        const bool runs = TakeServiceDays();
        const std::uint32_t first = mSchedule.TakeBits(11);
        const std::uint32_t count = mSchedule.TakeBits(11);
        const std::uint32_t headway = mSchedule.TakeBits(10);
        if (runs) {
            Consider({first, headway, count});
        }
    }

    // Two times of 12 bits share three bytes, each with its highest bits first. A last one without
    // a partner is an ordinary number of two bytes.
    void TakeList() {
        const bool runs = TakeServiceDays();
        std::uint32_t count = mSchedule.Take(1);
        if (!runs) {
            return mSchedule.Skip((count * 3 + 1) / 2);
        }
        for (; count >= 2; count -= 2) {
            const std::uint32_t pair = mSchedule.Take(3);
            Consider(Bits(pair, 0, 8) << 4 | Bits(pair, 12, 4));
            Consider(Bits(pair, 8, 4) << 8 | Bits(pair, 16, 8));
        }
        if (count == 1) {
            Consider(mSchedule.Take(2));
        }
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

    RecordReader_t mSchedule;
    const WantedTime_t& mWanted;
    Departure_t mBest{.wait = gcNone};
};

}  // namespace

Status_t rte_sched_get_best_time(const RecordReader_t& schedule, const WantedTime_t& wanted,
                                 Departure_t& best) {
    return ScheduleReader_t(schedule, wanted).read_adjacency_schedules(best);
}

}  // namespace unt
