/*
 * Measures time on a steady clock and runs callbacks through the main run loop. The stopwatch
 * keeps two time points and a flag, from which the elapsed time is worked out on demand. The
 * callback timer holds the id of its run loop timer, 0 after a stop, and swaps it atomically, so
 * that a new start replaces the earlier one.
 */
#include "WIN/timer.h"

namespace win {

namespace {

plat::RunLoop::Milliseconds Milliseconds(Duration_t duration) {
    return plat::RunLoop::Milliseconds(static_cast<std::int64_t>(duration));
}

}  // namespace

void Timer_t::Start() {
    mStart = Clock_t::now();
    mStop = mStart;
    mIsRunning = true;
}

void Timer_t::Stop() {
    mIsRunning = false;
    mStop = Clock_t::now();
}

void Timer_t::Continue() {
    if (!mIsRunning) {
        // Moves the start back by the time already shown: after 20 ms it lies 20 ms before now,
        // which leaves out the pause.
        mStart = Clock_t::now() - Milliseconds(ElapsedTime());
        mIsRunning = true;
    }
}

Duration_t Timer_t::ElapsedTime() const {
    const auto end = mIsRunning ? Clock_t::now() : mStop;
    return std::chrono::floor<std::chrono::milliseconds>(end - mStart).count();
}

CallbackTimer_t::~CallbackTimer_t() {
    CallbackTimer_t::Stop();
}

void CallbackTimer_t::OneShot(Duration_t duration) {
    Schedule(duration, false);
}

void CallbackTimer_t::Start(Duration_t duration) {
    mDuration = duration;
    Schedule(duration, true);
}

// One that never ran does not make the main loop, which may fail and so must not happen here.
void CallbackTimer_t::Stop() {
    if (const plat::RunLoop::Id timer = mTimer.exchange(0)) {
        plat::RunLoop::Main().StopTimer(timer);
    }
}

void CallbackTimer_t::Duration(Duration_t duration) {
    if (IsRunning() && duration != mDuration) {
        Start(duration);
    }
}

void CallbackTimer_t::Schedule(Duration_t duration, bool repeats) {
    const auto timer = plat::RunLoop::Main().StartTimer(Milliseconds(duration), repeats, [this] {
        if (mHandler != nullptr) {
            mHandler->HandleTimeout();
        }
    });
    // Each caller stops the id that it swapped out, so two starts at once leave one timer.
    plat::RunLoop::Main().StopTimer(mTimer.exchange(timer));
}

bool CallbackTimer_t::IsRunning() const {
    return plat::RunLoop::Main().IsTimerRunning(mTimer);
}

}  // namespace win
