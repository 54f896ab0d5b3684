#pragma once

#include <chrono>
#include <thread>

#include "WIN/event.h"
#include "WIN/timer.h"

namespace win {

// The constructor sleeps for the whole time; the event does not end it early.
class Delay_t {
public:
    Delay_t(Duration_t milliseconds, const Event_t& /*event*/) {
        std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
    }
};

}  // namespace win
