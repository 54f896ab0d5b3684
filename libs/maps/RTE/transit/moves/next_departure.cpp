/*
 * Finds the soonest timetabled ride from a stop and moves a date and time on to it. Each segment
 * that passes the filters is looked up in the timetables from yesterday's to that of a week ahead,
 * and the fewest minutes win. The date and time change once, after the last segment, so that all
 * lookups count from the same moment.
 */
#include <algorithm>

#include "RTE/transit/moves/adjacencies.h"
#include "RTE/transit/moves/ride_times.h"
#include "RTE/transit/moves/segments.h"

namespace unt {
namespace {

// How many minutes after that one of that day the ride leaves next; gcNone for not within a week.
// The timetable of a day runs on into the night, so it may still hold after midnight, and rides of
// the next day's may come sooner.
Status_t FindMinutesTo(const _MDB_multi_nod_wa_type& tables, std::uint32_t schedule,
                       std::uint32_t minute, unsigned dayOfWeek, std::uint32_t& minutes) {
    constexpr int cDaysPerWeek = 7;

    minutes = gcNone;
    // Day 7 is the same weekday again, for rides that have already left today.
    for (int day = -1; day <= cDaysPerWeek; ++day) {
        const std::int64_t untilDay = std::int64_t{day} * gcMinutesPerDay - minute;
        // A later day's rides cannot leave before its midnight, so none of them can be sooner.
        if (untilDay >= minutes) {
            break;
        }
        // Thursday 0:41 is minute 1481 of Wednesday's timetable; its ride at 25:00, minute 1500,
        // is 19 minutes away.
        const WantedTime_t wanted{static_cast<std::uint32_t>(std::max<std::int64_t>(-untilDay, 0)),
                                  DayOfWeekAfter(dayOfWeek, day)};
        Departure_t departure;
        const Status_t status = FindDeparture(tables, schedule, wanted, departure);
        if (status == Status_t::Ok) {
            minutes = std::min<std::uint32_t>(minutes, untilDay + departure.minute);
        } else if (status != Status_t::NotFound) {
            return status;
        }
    }
    return Status_t::Ok;
}

}  // namespace

Status_t RTE_get_multi_adj_next_time(const _MDB_multi_nod_wa_type& tables, date_type& date,
                                     time_type& time, std::uint32_t stop,
                                     std::optional<std::uint32_t> targetStop,
                                     std::optional<std::uint32_t> strand) {
    const std::uint32_t minute = MinuteOfDay(time);
    const unsigned dayOfWeek = mdb_get_day_of_week(date);
    const _RTE_multi_adj_wa_type wa{.multi_wa = &tables};
    SegmentWalk_t segments{wa, stop};
    std::uint32_t soonest = gcNone;
    Status_t status = Status_t::Ok;
    for (TransitMove_t move; status == Status_t::Ok;) {
        status = get_next_adjacency_segment(segments, move);
        // A filter that is not given is compared as the move's own value, and so lets it pass.
        const bool isWanted = status == Status_t::Ok && !move.is_walk && move.schedule != gcNone &&
                              move.adj.kind == TransitPlace_t::Stop &&
                              move.adj.target == targetStop.value_or(move.adj.target) &&
                              move.adj.link == strand.value_or(move.adj.link);
        if (isWanted) {
            std::uint32_t minutes = gcNone;
            status = FindMinutesTo(tables, move.schedule, minute, dayOfWeek, minutes);
            soonest = std::min(soonest, minutes);
        }
    }
    if (soonest != gcNone) {
        // A started minute counts as over: at 7:59:30 the ride at 8:00 is 0 minutes away, and this
        // 1 takes 7:59:00 there.
        const std::uint32_t startedMinute = time.seconds != 0;
        time.seconds = 0;
        mdb_offset_date_time(date, time, soonest + startedMinute);
    }
    return status;
}

}  // namespace unt
