/*
 * Adds up the time between looks, per thread, with long gaps cut down.
 */
#include "IOL/wait_clock.h"

#include <utility>

namespace iol {

WaitClock_t::time_point WaitClock_t::now() {
    using System_t = std::chrono::steady_clock;
    constexpr std::chrono::seconds cStandstill(1);
    constexpr std::chrono::milliseconds cUsualPause(200);
    thread_local System_t::time_point lastLook = System_t::now();
    thread_local duration time{};
    const auto now = System_t::now();
    const duration sinceLastLook = now - std::exchange(lastLook, now);
    // A gap of 1.1 seconds adds 200 ms, while one of exactly a second still counts in full.
    time += sinceLastLook <= cStandstill ? sinceLastLook : cUsualPause;
    return time_point(time);
}

}  // namespace iol
