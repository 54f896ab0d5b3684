/*
 * Plays the main thread itself: the tests post work, then run the loop by hand until a task sets a
 * flag.
 */
#include "base/thread.h"

#include <gtest/gtest.h>

#include <chrono>
#include <string>
#include <thread>

#include "base/main_thread.h"
#include "plat/run_loop.h"

namespace {

// The flag is a reference, so the loop sees what a task changed. The tasks run on this same
// thread, so a plain bool is enough.
void ServeMainThreadUntil(const bool& isDone) {
    while (!isDone) {
        plat::RunLoop::Main().RunNext(std::chrono::seconds(1));
    }
}

TEST(MainThread, TakesWorkInItsOrder) {
    std::string order;
    bool isDone = false;
    base::thread::RunOnMainThread({});
    // Posted first but due a second later, so both letters are in place before the flag ends the
    // loop.
    base::thread::RunOnMainAfterDelay([&] { isDone = true; }, 1);
    base::thread::RunOnMainThread([&] { order += 'a'; });
    base::thread::RunOnMainThread([&] { order += 'b'; });
    EXPECT_EQ("", order);  // not at once, even here
    ServeMainThreadUntil(isDone);
    EXPECT_EQ("ab", order);
}

TEST(MainThread, AnswersAWorkerThatWaits) {
    bool isDone = false;
    std::thread worker([&] {
        EXPECT_FALSE(base::thread::IsOnMainThread());
        EXPECT_TRUE(base::thread::OnMainThread(base::thread::IsOnMainThread));
        EXPECT_THROW(base::thread::OnMainThread([] { throw std::string("refused"); }), std::string);
        base::thread::RunOnMainThread([&] { isDone = true; });
    });
    ServeMainThreadUntil(isDone);
    // Joining before serving would hang: the worker waits for answers that only this thread's loop
    // can give.
    worker.join();
}

}  // namespace
