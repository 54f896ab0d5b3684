/*
 * Finds the ride of one strand from a stop to a target that gets there soonest, within a limit of
 * seconds. It reads the timetables of three days, since a ride soon after midnight may belong to
 * the day before and one late in the evening may only come on the next. What it finds is turned
 * into a wait from the moment of being at the stop and a departure with its date.
 */
#include "RTE/transit/solutions/rides.h"

#include <array>
#include <span>

#include "RTE/transit/moves/adjacencies.h"
#include "UNT/core/ok_if.h"

namespace unt {
namespace {

using Ride_t = _RTE_multimodal_adj_type;

constexpr std::size_t cMostRides = 30;

// A day whose timetable may have the ride.
struct ServiceDay_t {
    Moment_t midnight;
    std::uint32_t minute = 0;  // from which on, counted from midnight
    std::uint32_t wait = 0;    // seconds from being at the stop until then
};

// At 23:50 the next day is read from minute 0 with 600 seconds to wait until then. At 0:12 the day
// before is read from minute 1452, as its timetable may run on past midnight.
std::array<ServiceDay_t, 3> ServiceDaysAt(const Moment_t& moment) {
    const Moment_t midnight{moment.date, {}};
    const std::uint32_t minute = MinuteOfDay(moment.time);
    return {{{midnight, minute},
             {midnight + gcMinutesPerDay, 0, 60 * (gcMinutesPerDay - minute)},
             {midnight - gcMinutesPerDay, gcMinutesPerDay + minute}}};
}

Status_t ReadRides(const _MDB_multi_nod_wa_type& tables, const WantedRide_t& wanted,
                   const ServiceDay_t& day, const _RTE_multi_adj_cost_type& costs,
                   std::array<Ride_t, cMostRides>& rides, std::uint8_t& count) {
    // The weekday is that of the timetable's day, which isn't always that of the moment asked for.
    const _RTE_multi_adj_filter filter{
        .mode_mask = gcAllTransitModes,
        .time_of_day = static_cast<std::uint16_t>(day.minute),
        .day_of_week = static_cast<std::uint8_t>(mdb_get_day_of_week(day.midnight.date)),
        .read_segments = true,
        .use_schedules = true,
        .target_filter = wanted.target,
        .strand_filter = wanted.strand};
    const Status_t status =
        RTE_get_multimodal_adjs({.multi_wa = &tables}, wanted.stop, &filter, &costs, rides, count);
    return OkIfSomeOrNone(status);
}

// A timetable counts seconds from its own day's midnight, so the date follows from that day.
// Without one the vehicle leaves after the wait: 240 seconds from 12:00 give 12:04.
FoundRide_t Describe(Ride_t ride, const ServiceDay_t& day, const Moment_t& from) {
    const bool isScheduled = ride.departure != gcNone;
    ride.wait += day.wait;
    return {ride, isScheduled ? day.midnight + ride.departure / 60 : from + MinutesFor(ride.wait)};
}

}  // namespace

Status_t FindRide(const _MDB_multi_nod_wa_type& tables, const WantedRide_t& wanted,
                  const _RTE_multi_adj_cost_type& costs, FoundRide_t& found) {
    // The limit is one more than allowed, so a ride of just most_seconds still passes; 64 bits
    // keep the largest value from wrapping to zero.
    std::uint64_t limit = std::uint64_t{wanted.most_seconds} + 1;
    bool isFound = false;
    for (const ServiceDay_t& day : ServiceDaysAt(wanted.from)) {
        std::array<Ride_t, cMostRides> rides;
        std::uint8_t count = 0;
        UNT_TRY(ReadRides(tables, wanted, day, costs, rides, count));
        for (const Ride_t& ride : std::span(rides).first(count)) {
            const std::uint64_t seconds = std::uint64_t{day.wait} + ride.wait + ride.time;
            // Being strictly less, a ride as quick as the best so far doesn't replace it.
            if (seconds < limit) {
                found = Describe(ride, day, wanted.from);
                limit = seconds;
                isFound = true;
            }
        }
    }
    return isFound ? Status_t::Ok : Status_t::NotFound;
}

}  // namespace unt
