#pragma once

#include <cstdint>

#include "UNT/index/record_reader.h"

// When a ride departs. Times are minutes after midnight, and those behind 1439 belong to the night
// that follows the day.
namespace unt {

struct WantedTime_t {
    std::uint32_t minute = 0;
    std::uint8_t day_of_week = 0;  // 1, Sunday, to 7
    bool arrive_by = false;        // wants the last departure up to then, not the first from then
};

struct Departure_t {
    std::uint32_t minute = 0;
    std::uint32_t wait = 0;  // between it and the wanted time
};

// NotFound when the ride's schedule has nothing for the wanted time.
Status_t rte_sched_get_best_time(const RecordReader_t& schedule, const WantedTime_t& wanted,
                                 Departure_t& best);

}  // namespace unt
