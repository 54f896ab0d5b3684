#pragma once

#include <thread>
#include <utility>

#include "plat/crash.h"

namespace plat {

// Starts a thread whose crash leaves a report even when it has used up its stack. Use it in place
// of the constructor of std::thread.
template <typename Work>
std::thread StartThread(Work work) {
    return std::thread([work = std::move(work)]() mutable {
        const crash::SpareStack spare;
        work();
    });
}

}  // namespace plat
