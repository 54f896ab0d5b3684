/*
 * Exercises the stopwatch with short sleeps and the callback timer with a real main loop. Timings
 * are compared with lower or upper bounds, not exact values, since a sleep may last longer than
 * asked. Callbacks are counted by a handler while the test itself runs the loop.
 */
#include "WIN/timer.h"

#include <gtest/gtest.h>

#include <thread>

namespace {

using std::chrono::milliseconds;

TEST(Timer, StopsAndContinues) {
    win::Timer_t timer;
    std::this_thread::sleep_for(milliseconds(20));
    timer.Stop();
    const auto elapsed = timer.ElapsedTime();
    EXPECT_GE(elapsed, 20u);
    std::this_thread::sleep_for(milliseconds(20));
    EXPECT_EQ(elapsed, timer.ElapsedTime());
    // Begins before the timer continues, so its reading is an upper bound for what that timer
    // adds.
    const win::Timer_t since;
    timer.Continue();
    EXPECT_TRUE(timer.IsRunning());
    const auto continued = timer.ElapsedTime();
    EXPECT_LE(continued, elapsed + since.ElapsedTime());  // the pause does not count
}

struct Handler_t : win::TimerEventIntf_t {
    void HandleTimeout() override { ++count; }
    int count = 0;
};

// However slow the machine is; a timer that never comes ends the test by its time-out.
void RunUntil(const int& count, int wanted) {
    while (count < wanted) {
        plat::RunLoop::Main().RunOnce(milliseconds(1000));
    }
}

TEST(CallbackTimer, CallsOnTheMainLoopWhoeverStartedIt) {
    Handler_t handler;
    win::CallbackTimer_t timer;
    timer.SetHandler(handler);
    timer.Duration(50);  // starts nothing
    std::thread([&] { timer.OneShot(1); }).join();
    RunUntil(handler.count, 1);
    // Leaves time for a second call, which a one-shot timer must not make.
    plat::RunLoop::Main().RunFor(milliseconds(10));
    EXPECT_EQ(1, handler.count);
    timer.Start(1'000'000);
    // Has to restart the timer with the new period, as the first one would end only after 1000
    // seconds.
    timer.Duration(1);
    RunUntil(handler.count, 3);
    timer.Stop();
    const int count = handler.count;
    plat::RunLoop::Main().RunFor(milliseconds(10));
    EXPECT_EQ(count, handler.count);
}

}  // namespace
