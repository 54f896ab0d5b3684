/*
 * Counts finished units against a total and estimates the time left. Count and total change under
 * one lock, and the count never exceeds the total. Update runs before the lock is released, so
 * that a watcher sees the two numbers that belong together.
 */
#include "THR/progress.h"

#include <algorithm>
#include <limits>

#include "GLO/time_span.h"

namespace thr {

Progress_t::Progress_t(std::uint32_t total, std::uint32_t completed)
    : mCompleted(std::min(completed, total)), mTotal(total) {}

void Progress_t::Completed(std::uint32_t count, bool update) {
    const win::SmartCriticalSection_t lock(mLock);
    mCompleted = std::min(count, mTotal);
    if (update) {
        Update();
    }
}

void Progress_t::Total(std::uint32_t count) {
    const win::SmartCriticalSection_t lock(mLock);
    // With 8 units done, a total of 5 becomes 8.
    mTotal = std::max(count, mCompleted);
    Update();
}

void Progress_t::Increment(std::uint32_t count) {
    const win::SmartCriticalSection_t lock(mLock);
    // Limits the step before adding, as the sum could wrap: 0xFFFFFFF0 + 0x20 would give 0x10.
    mCompleted += std::min(count, mTotal - mCompleted);
    Update();
}

std::uint32_t Progress_t::Completed() const {
    const win::SmartCriticalSection_t lock(mLock);
    return mCompleted;
}

std::uint32_t Progress_t::Total() const {
    const win::SmartCriticalSection_t lock(mLock);
    return mTotal;
}

double Progress_t::ExactPercentComplete() const {
    const win::SmartCriticalSection_t lock(mLock);
    return mTotal == 0 ? 0 : mCompleted * 100.0 / mTotal;
}

std::wstring RemainingTime(win::Duration_t elapsed, double percentComplete) {
    // In seconds, whereas the limit below is in milliseconds.
    constexpr double cWhileUnknown = 2 * 60 * 60;
    constexpr double cLongest = std::numeric_limits<std::uint32_t>::max();  // 49 days
    if (percentComplete == 0) {
        return glo::TimeSpan_t(cWhileUnknown).Duration(true);
    }
    const auto passed = static_cast<double>(elapsed);
    // 300000 ms at 50 percent make 600000 in all, so 300000 are left.
    const double remaining = std::min(passed / (percentComplete / 100) - passed, cLongest);
    return glo::TimeSpan_t(remaining / 1000).Duration(true);
}

}  // namespace thr
