/*
 * Drives run loops by hand and checks what ran, in which order. Each loop test makes its own loop,
 * and its tasks append to a string or raise a counter, so the final value shows the order or
 * number of runs. Tasks run only inside a call such as RunOnce, RunFor or Run, which is why they
 * can capture the test's locals by reference. The last test checks notification handlers instead,
 * which are called without a loop.
 */
#include "plat/run_loop.h"

#include <gtest/gtest.h>
#include <poll.h>
#include <unistd.h>

#include <string>
#include <thread>

#include "plat/notifications.h"

namespace {

using plat::RunLoop;
using std::chrono::milliseconds;

TEST(RunLoop, RunsWhatIsDueInOrderAndNeverAtOnce) {
    RunLoop loop;
    std::string order;
    // Started first but due last: the timer must not overtake the tasks, whose order follows from
    // when they came due.
    loop.StartTimer(milliseconds(300), false, [&] { order += "c"; });
    loop.Post([&] {
        order += "a";
        loop.Post([&] { order += "b"; });
        EXPECT_EQ("a", order);
    });
    EXPECT_EQ("", order);
    // The number of rounds is left open, since "b" is posted during a round and "c" comes due only
    // after 300 ms.
    while (order.size() < 3) {
        loop.RunOnce(milliseconds(1000));
    }
    EXPECT_EQ("abc", order);
}

TEST(RunLoop, RunsOneThingWhenAskedTo) {
    RunLoop loop;
    std::string order;
    loop.Post([&] { order += "a"; });
    loop.Post([&] { order += "b"; });
    EXPECT_TRUE(loop.RunNext(milliseconds(0)));
    EXPECT_EQ("a", order);
    EXPECT_TRUE(loop.RunNext(milliseconds(0)));
    EXPECT_EQ("ab", order);
    EXPECT_FALSE(loop.RunNext(milliseconds(0)));
}

TEST(RunLoop, RepeatsUntilStopped) {
    RunLoop loop;
    int count = 0;
    RunLoop::Id timer = 0;
    // The id is assigned after StartTimer returns. The task can still read it, because no timer
    // fires before the loop runs.
    timer = loop.StartTimer(milliseconds(1), true, [&] {
        EXPECT_TRUE(loop.IsTimerRunning(timer));
        if (++count == 3) {
            EXPECT_TRUE(loop.StopTimer(timer));
        }
    });
    while (loop.IsTimerRunning(timer)) {
        loop.RunOnce(milliseconds(1000));
    }
    // A 1 ms timer that was still alive would raise the count within these 10 ms.
    loop.RunFor(milliseconds(10));
    EXPECT_EQ(3, count);
    EXPECT_FALSE(loop.StopTimer(timer));
}

TEST(RunLoop, TakesTasksFromOtherThreads) {
    RunLoop loop;
    // Stop runs as a task, so it takes effect within Run even when the other thread posts before
    // Run has begun.
    std::thread other([&] { loop.Post([&] { loop.Stop(); }); });
    loop.Run();
    other.join();
}

TEST(RunLoop, AModeServesOnlyItsOwn) {
    RunLoop loop;
    std::string order;
    loop.Post([&] { order += "ordinary"; });
    loop.Post([&] { order += "private "; }, "private");
    EXPECT_TRUE(loop.RunOnce(milliseconds(1000), "private"));
    loop.RunFor(milliseconds(10), "private");
    EXPECT_EQ("private ", order);
    loop.RunOnce(milliseconds(0));
    EXPECT_EQ("private ordinary", order);
}

TEST(RunLoop, WatchesDescriptorsAndCanBeWatchedItself) {
    RunLoop loop;
    int ends[2];
    ASSERT_EQ(0, pipe(ends));
    int bytes = 0;
    const auto watch = loop.Watch(ends[0], RunLoop::gcReadable, [&](unsigned ready) {
        EXPECT_EQ(RunLoop::gcReadable, ready);
        char byte;
        bytes += static_cast<int>(read(ends[0], &byte, 1));
    });
    const auto isDue = [&] {
        // A limit of 0 makes poll report the present state without waiting.
        pollfd due{loop.Descriptor(), POLLIN, 0};
        return poll(&due, 1, 0) == 1;
    };
    EXPECT_FALSE(isDue());
    ASSERT_EQ(1, write(ends[1], "x", 1));
    EXPECT_TRUE(isDue());
    EXPECT_TRUE(loop.RunOnce(milliseconds(1000)));
    EXPECT_EQ(1, bytes);
    EXPECT_FALSE(isDue());
    loop.Post([] {});
    EXPECT_TRUE(isDue());
    loop.RunOnce(milliseconds(0));
    EXPECT_FALSE(isDue());
    loop.Unwatch(watch);
    // The byte stays unread in the pipe, so only the missing watch explains that nothing runs.
    ASSERT_EQ(1, write(ends[1], "x", 1));
    EXPECT_FALSE(loop.RunOnce(milliseconds(0)));
    close(ends[0]);
    close(ends[1]);
}

TEST(RunLoop, SurvivesATaskThatThrows) {
    RunLoop loop;
    int count = 0;
    loop.StartTimer(milliseconds(1), true, [&] {
        if (++count == 1) {
            throw 1;
        }
    });
    // The exception leaves RunFor long before the minute is over. The next call shows that the
    // repeating timer has outlived it.
    EXPECT_THROW(loop.RunFor(milliseconds(60'000)), int);
    EXPECT_TRUE(loop.RunOnce(milliseconds(60'000)));
    EXPECT_GT(count, 1);
}

TEST(Notifications, ReachHandlersThatComeAndGoMeanwhile) {
    plat::Notifications notifications;
    std::string order;
    plat::Notifications::Id second = 0;
    // Changes the handlers while they are being called: the one removed here must be skipped, and
    // the one added here still gets the same notification.
    notifications.Add("a", [&](const plat::Value& value) {
        order += value.ToText();
        notifications.Remove(second);
        notifications.Add("a", [&](const plat::Value&) { order += "new"; });
    });
    second = notifications.Add("a", [&](const plat::Value&) { order += "removed"; });
    notifications.Add("b", [&](const plat::Value&) { order += "other"; });
    notifications.Post("a", "1 ");
    EXPECT_EQ("1 new", order);
}

}  // namespace
