/*
 * Starts threads and lets a thread handle the work on its own run loop, one item for each call.
 * The wait is zero, unlimited or up to a point in time.
 */
#include "THR/thread.h"

#include <utility>

#include "THR/port.h"
#include "plat/run_loop.h"
#include "plat/thread.h"

namespace thr {

namespace {

using Milliseconds_t = plat::RunLoop::Milliseconds;

void RunThread(ThreadFunction_t* function, Stack_t& arguments) {
    try {
        function(arguments);
    } catch (...) {
        LogCaughtException(__FILE__, __LINE__);
    }
    // Reached after a failure too. It ends the port on its own thread, which refuses the
    // synchronous calls still in the queue.
    LocalPort_t::ReleaseLocalPort();
}

}  // namespace

void StartThread(ThreadFunction_t* function, Stack_t arguments) {
    plat::StartThread([function, arguments = std::move(arguments)]() mutable {
        RunThread(function, arguments);
    }).detach();
}

bool ProcessMessageWithNoWait() {
    return plat::RunLoop::Current().RunNext(Milliseconds_t(0));
}

bool ProcessMessageWithInfiniteWait() {
    return plat::RunLoop::Current().RunNext(Milliseconds_t::max());
}

bool ProcessMessageUntil(std::chrono::steady_clock::time_point time) {
    const auto remaining = time - std::chrono::steady_clock::now();
    // Once the time has passed, nothing is handled even if it is due. Rounding up keeps a rest of
    // 0.3 ms from becoming a wait of 0, with which a caller's loop would spin.
    return remaining.count() > 0 &&
           plat::RunLoop::Current().RunNext(std::chrono::ceil<Milliseconds_t>(remaining));
}

}  // namespace thr
