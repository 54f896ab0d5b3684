/*
 * Fills in the time, the wait and the departures of a move. A scheduled ride goes through
 * SetDeparture, which turns the filter's time into a wanted minute, shifts it for a change of
 * lines and asks the schedule for a departure. Other moves go through SetTime, which charges a
 * wait taken from the costs. Both compare the strand one arrives on with the strand of the move
 * through ChangeTo, and the lines found there are kept between calls.
 */
#include "RTE/transit/moves/ride_times.h"

#include <algorithm>

#include "RTE/transit/moment.h"
#include "RTE/transit/tables/record.h"
#include "RTE/transit/tables/strands.h"

namespace unt {
namespace {

constexpr std::uint32_t cSecondsPerMinute = 60;

}  // namespace

Status_t FindDeparture(const _MDB_multi_nod_wa_type& tables, std::uint32_t schedule,
                       const WantedTime_t& wanted, Departure_t& departure) {
    return rte_sched_get_best_time(TransitRecord(tables, tables.sched_tbl, schedule), wanted,
                                   departure);
}

Status_t RideTimes_t::SetDeparture(TransitMove_t& move, bool& runs) {
    runs = false;
    move.adj.time = SecondsOf(move);
    const std::uint32_t rideMinutes = mFilter.arrive_by ? MinutesFor(move.adj.time) : 0;
    // A ride of 25 minutes cannot arrive by minute 20. Leaving here also keeps the unsigned
    // subtraction below from wrapping.
    if (rideMinutes > mFilter.time_of_day) {
        return Status_t::Ok;
    }
    // The first minute that will do, or the last.
    const std::uint32_t limit = mFilter.time_of_day - rideMinutes;
    WantedTime_t wanted{limit, mFilter.day_of_week, mFilter.arrive_by};
    UNT_TRY(DelayByChange(move.adj.link, wanted.minute));
    // The minutes for another system or company move the wanted minute later, even when arriving
    // by a time. The cap keeps the departure at or before the limit, so that the wait below cannot
    // wrap.
    if (mFilter.arrive_by) {
        wanted.minute = std::min(wanted.minute, limit);
    }

    Departure_t departure, next;
    Status_t status = FindDeparture(mTables, move.schedule, wanted, departure);
    if (status != Status_t::Ok) {
        return status == Status_t::NotFound ? Status_t::Ok : status;
    }
    runs = true;
    move.adj.departure = departure.minute * cSecondsPerMinute;
    // The wait counts from the limit and not from the shifted minute, so it includes the time for
    // the change. With a limit of 600, a shift to 607 and a departure at 610, it is 10 minutes.
    move.adj.wait = cSecondsPerMinute *
                    (mFilter.arrive_by ? limit - departure.minute : departure.minute - limit);
    // Here arrive_by stays false, so this is the first later departure even when arriving by a
    // time. Having none is no error.
    status =
        FindDeparture(mTables, move.schedule, {departure.minute + 1, mFilter.day_of_week}, next);
    move.adj.next_departure = status == Status_t::Ok ? next.minute * cSecondsPerMinute : gcNone;
    return status == Status_t::NotFound ? Status_t::Ok : status;
}

Status_t RideTimes_t::SetTime(TransitMove_t& move) {
    if (mCosts == nullptr) {
        return Status_t::Ok;
    }
    const std::uint32_t strand = move.adj.link, entryStrand = mCosts->entry_strand;
    Change_t change;
    Status_t status = Status_t::Ok;
    std::uint32_t minutes = 0;
    if (entryStrand == gcNone) {
        minutes = mCosts->access_in_minutes;
    } else if (entryStrand == strand) {
        minutes = mCosts->stay_minutes;
    } else if (strand != gcNone) {
        // A failed lookup leaves the change at its defaults, so transfer_minutes alone is charged.
        // The wait and time are still set before the status is returned.
        status = ChangeTo(strand, change);
        const bool staysOnLine = status == Status_t::Ok && change.is_same_line;
        minutes = mCosts->transfer_minutes + change.system_minutes +
                  (staysOnLine ? mCosts->stay_minutes : 0);
    }
    move.adj.wait = minutes * cSecondsPerMinute;
    move.adj.time = SecondsOf(move);
    return status;
}

std::uint32_t RideTimes_t::SecondsOf(const TransitMove_t& move) const {
    return move.is_walk ? WalkingTime(move, mCosts) : move.seconds;
}

Status_t RideTimes_t::Find(std::uint32_t strand, KnownLine_t& known) const {
    if (known.strand != strand) {
        UNT_TRY(FindLineOf(strand, mTables, known.line));
        // Noted after the lookup has succeeded, so a strand that failed is looked up again.
        known.strand = strand;
    }
    return Status_t::Ok;
}

// Needs costs and two strands other than gcNone, which both callers check. An unused KnownLine_t
// holds gcNone, so Find would take that for a strand it knows.
Status_t RideTimes_t::ChangeTo(std::uint32_t strand, Change_t& change) {
    UNT_TRY(Find(mCosts->entry_strand, mEntryLine));
    UNT_TRY(Find(strand, mLastLine));
    const MDB_multi_line_info_type &from = mEntryLine.line, &to = mLastLine.line;
    change.is_same_line = from.line == to.line;
    if (from.system != to.system) {
        change.system_minutes = mCosts->other_system_minutes;
    } else if (from.company != to.company) {
        change.system_minutes = mCosts->same_system_minutes;
    }
    return Status_t::Ok;
}

// Arriving by a time, one has to be there earlier for a change of lines. The time for another
// company or system counts the other way.
Status_t RideTimes_t::DelayByChange(std::uint32_t strand, std::uint32_t& minute) {
    const bool changes = mCosts != nullptr && mCosts->entry_strand != gcNone && strand != gcNone &&
                         mCosts->entry_strand != strand && mCosts->transfer_minutes != 0 &&
                         mFilter.read_segments;
    if (!changes) {
        return Status_t::Ok;
    }
    Change_t change;
    UNT_TRY(ChangeTo(strand, change));
    minute += change.system_minutes;
    const std::uint32_t transfer = change.is_same_line ? 0 : mCosts->transfer_minutes;
    // With 2 system minutes and a transfer of 5, a wanted 600 becomes 607 for a departure, and 597
    // when arriving by it.
    minute = mFilter.arrive_by && minute > transfer ? minute - transfer : minute + transfer;
    return Status_t::Ok;
}

}  // namespace unt
