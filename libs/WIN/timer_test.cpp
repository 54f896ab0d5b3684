/*
 * Checks with real waiting times that a stopped timer keeps its time, and that a callback timer
 * reaches its handler through the main run loop, which the test drives itself with RunFor.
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
    timer.Continue();
    EXPECT_TRUE(timer.IsRunning());
    // The margin of 15 ms is below the 20 ms slept while stopped, so a timer that counted the
    // pause would fail here.
    EXPECT_LT(timer.ElapsedTime(), elapsed + 15);
}

struct Handler_t : win::TimerEventIntf_t {
    void HandleTimeout() override { ++count; }
    int count = 0;
};

TEST(CallbackTimer, CallsOnTheMainLoopWhoeverStartedIt) {
    Handler_t handler;
    win::CallbackTimer_t timer;
    timer.SetHandler(handler);
    timer.Duration(50);  // starts nothing
    std::thread([&] { timer.OneShot(1); }).join();
    plat::RunLoop::Main().RunFor(milliseconds(30));
    EXPECT_EQ(1, handler.count);
    timer.Start(1000);
    timer.Duration(1);
    plat::RunLoop::Main().RunFor(milliseconds(30));
    // A period of 1000 ms could not fire within 30 ms, so going from 1 to at least 3 calls shows
    // that Duration changed the running timer.
    EXPECT_GT(handler.count, 2);
    timer.Stop();
    const int count = handler.count;
    plat::RunLoop::Main().RunFor(milliseconds(10));
    EXPECT_EQ(count, handler.count);
}

}  // namespace
