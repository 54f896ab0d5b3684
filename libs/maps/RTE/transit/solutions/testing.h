/*
 * Gives tests a small transit network and short ways to write moments and solution nodes on it.
 * Lines_t hands its recipe to the base class, and At then looks strands up there by name.
 */
#pragma once

#include <string>

#include "RTE/transit/solutions/solution.h"
#include "RTE/transit/testing.h"

// For tests only.
namespace unt::testing {

// Days of 2026-12; the 28th is a Monday.
inline Moment_t On(std::uint8_t day, std::int16_t hour, std::uint8_t minute) {
    return {{12, day, 2026}, {hour, minute, 0}};
}

// Nothing is padded, and month, year and seconds are left out: On(28, 12, 5) gives "28 12:5".
inline std::string Text(const Moment_t& moment) {
    return std::to_string(moment.date.day) + " " + std::to_string(moment.time.hours) + ":" +
           std::to_string(moment.time.minutes);
}

// Stops are numbered in the order of the recipe: X is 1.
struct Lines_t : TransitPlaces_t {
    // NIGHT also runs at 24:05 and 24:15, which fall after midnight but belong to the timetable of
    // the day before.
    Lines_t()
        : TransitPlaces_t(R"(
            road 6 0,0 1000,0
            stop X 0,10
            stop Y 500,10
            stop Z 1000,10
            transit CITY.MMR
            service DAY
            strand DAY X Y Z both-ways minutes=7 from=06:00 every=10 until=20:00
            service NIGHT
            strand NIGHT X Z minutes=20 at=00:10,24:05,24:15
            service WEEKLY
            strand WEEKLY X Y minutes=9 at=12:00 days=2
            service ANYTIME
            strand ANYTIME X Y minutes=5)") {}

    // An empty strand name leaves leg_link at gcNone. The flags stay 0, so the node counts as a
    // stop and not as an access.
    _MDB_rte_multi_sol_node_type At(std::uint32_t stop, const std::string& strand,
                                    const Moment_t& moment, std::uint32_t seconds) const {
        _MDB_rte_multi_sol_node_type node{
            .transit_place = stop, .leg_link = gcNone, .leg_time = seconds};
        node.leg_link = strand.empty() ? gcNone : Strand(strand);
        node.SetMoment(moment);
        return node;
    }
};

}  // namespace unt::testing
