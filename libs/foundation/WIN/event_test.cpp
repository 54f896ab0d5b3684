/*
 * Tests events, the two kinds of lock and the thread numbers, mostly with a second thread. Where
 * one thread must be seen to wait, the test itself holds the lock, so the outcome doesn't hang on
 * timing.
 */
#include "WIN/event.h"

#include <gtest/gtest.h>

#include <chrono>
#include <memory>
#include <thread>

#include "WIN/error.h"
#include "WIN/lock.h"
#include "WIN/thread_id.h"

namespace {

win::Event_t MakeEvent() {
    // These values are the supported ones and log no warning.
    return win::Event_t(0, 1, 0, nullptr);
}

TEST(Event, AWaitTakesOnlyItsOwnSignal) {
    const win::Event_t a = MakeEvent();
    const win::Event_t b = MakeEvent();
    a.Set();
    EXPECT_EQ(0u, b.Wait(b.Bit(), 0));
    EXPECT_FALSE(a.IsSignaled(0));
    // The result follows the order of the list, not that of the bits. This wait also takes the
    // signal, so the next one finds nothing.
    EXPECT_EQ((std::vector<bool>{false, true}), win::Event_t::WaitForMultiple({&b, &a}, 0));
    EXPECT_EQ(0u, a.Wait(a.Bit(), 0));
}

TEST(Event, WakesAnotherThreadAndEndsInTime) {
    const win::Event_t event = MakeEvent();
    // The captured copy shares its bit with the original.
    std::thread other([event] { event.Set(); });
    EXPECT_EQ(event.Bit(), event.Wait(event.Bit(), 10'000));
    other.join();
    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ(0u, event.Wait(event.Bit(), -2000));  // microseconds
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(1));
}

TEST(Event, ThereAreThirtyTwo) {
    std::vector<std::unique_ptr<win::Event_t>> events;
    for (int i = 0; i < 32; ++i) {
        events.push_back(std::make_unique<win::Event_t>(MakeEvent()));
    }
    // The limit holds for the whole process, so this test needs all other events to be gone by
    // now.
    EXPECT_THROW(MakeEvent(), win::Error_t);
    const unsigned int freed = events[5]->Bit();
    // Signalled before it is freed, so a bit that kept its signal would show up in the new event
    // below.
    events[5]->Set();
    events[5].reset();
    const win::Event_t again = MakeEvent();
    EXPECT_EQ(freed, again.Bit());
    EXPECT_EQ(0u, again.Wait(again.Bit(), 0));
}

TEST(CriticalSection, IsLeftAsOftenAsItWasEntered) {
    win::CriticalSection_t section;
    bool isInside = false;
    section.Enter();
    section.Enter();
    std::thread other([&] {
        const win::SmartCriticalSection_t lock(section);
        isInside = true;
    });
    section.Leave();
    // Gives the other thread time to get in if a single Leave were enough.
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
    EXPECT_FALSE(isInside);
    section.Leave();
    other.join();
    EXPECT_TRUE(isInside);
}

TEST(ReadWriteMutex, LetsReadersInTogetherUnlessAWriterWaits) {
    win::ReadWriteMutex_t mutex;
    win::SmartReadWriteMutex_t reader(mutex, win::SmartReadWriteMutex_t::Reading);
    EXPECT_TRUE(mutex.TryAcquireRead());
    mutex.ReleaseRead();
    EXPECT_FALSE(mutex.TryAcquireWrite());

    bool hasWritten = false;
    std::thread writer([&] {
        const win::SmartReadWriteMutex_t lock(mutex, win::SmartReadWriteMutex_t::Writing);
        hasWritten = true;
    });
    // The reader above keeps the writer out, so a refused read can only mean that the writer is
    // waiting.
    while (mutex.TryAcquireRead()) {  // until the writer waits
        mutex.ReleaseRead();
        std::this_thread::yield();
    }
    EXPECT_FALSE(hasWritten);
    // The writer gets its turn during this call, so what was read before may have changed when it
    // returns.
    reader.Promote();  // after the writer
    EXPECT_TRUE(hasWritten);
    EXPECT_FALSE(mutex.TryAcquireRead());
    writer.join();
}

TEST(ThreadId, IsNeverUsedAgain) {
    unsigned int first = 0;
    unsigned int second = 0;
    // The first thread has ended before the second starts, which is when a system may hand out the
    // same number again.
    std::thread([&] { first = win::GetThreadId(); }).join();
    std::thread([&] { second = win::GetThreadId(); }).join();
    EXPECT_NE(first, second);
    EXPECT_TRUE(win::IsMainThread());
}

}  // namespace
