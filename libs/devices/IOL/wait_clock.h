#pragma once

#include <chrono>

namespace iol {

// The time that a device gets for its answer. It hardly passes while the program stands still, on a
// paused virtual machine for one: the answer may have come meanwhile.
//
// Each thread has such a clock of its own, and must look at it several times a second while it
// waits. More than a second without a look is a standstill, and counts like the usual pause between
// two looks: so a wait ends even on a computer that stands still again and again.
struct WaitClock_t {
    using duration = std::chrono::steady_clock::duration;
    using rep = duration::rep;
    using period = duration::period;
    using time_point = std::chrono::time_point<WaitClock_t>;
    static constexpr bool is_steady = true;

    static time_point now();
};

}  // namespace iol
