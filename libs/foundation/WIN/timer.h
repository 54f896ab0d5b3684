#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>

#include "plat/run_loop.h"

namespace win {

// Milliseconds. The infinite one stands for waiting without a time-out.
using Duration_t = std::uint64_t;
inline constexpr Duration_t gcDurationInfinite = 0xFFFFFFFF;

// A stopwatch. It runs from the start, and is not moved when somebody sets the clock.
class Timer_t {
public:
    Timer_t() { Start(); }

    void Start();
    void Stop();
    void Continue();  // after a stop, from the whole milliseconds that it showed
    bool IsRunning() const { return mIsRunning; }
    Duration_t ElapsedTime() const;

private:
    using Clock_t = std::chrono::steady_clock;
    Clock_t::time_point mStart;
    Clock_t::time_point mStop;
    bool mIsRunning = false;
};

class TimerEventIntf_t {
public:
    virtual ~TimerEventIntf_t() = default;
    virtual void HandleTimeout() = 0;
};

class CallbackTimerIntf_t {
public:
    virtual ~CallbackTimerIntf_t() = default;
    virtual void SetHandler(TimerEventIntf_t& handler) = 0;
    virtual void OneShot(Duration_t duration) = 0;
    virtual void Start(Duration_t duration) = 0;
    virtual void Stop() = 0;
    virtual void Duration(Duration_t duration) = 0;
};

// Calls its handler on the main thread, once or again and again, whenever the main loop runs. It
// may be started and stopped from any thread, and must outlive its last call: a timer that other
// threads stop and destroy belongs to an object that lives as long as the process.
class CallbackTimer_t : public CallbackTimerIntf_t {
public:
    CallbackTimer_t() = default;
    ~CallbackTimer_t() override;
    CallbackTimer_t(const CallbackTimer_t&) = delete;
    CallbackTimer_t& operator=(const CallbackTimer_t&) = delete;

    void SetHandler(TimerEventIntf_t& handler) override { mHandler = &handler; }
    void OneShot(Duration_t duration) override;
    void Start(Duration_t duration) override;
    void Stop() override;
    // Changes the period of a running timer; a stopped one keeps its old period.
    void Duration(Duration_t duration) override;

private:
    void Schedule(Duration_t duration, bool repeats);
    bool IsRunning() const;

    std::atomic<plat::RunLoop::Id> mTimer = 0;
    Duration_t mDuration = 100;
    TimerEventIntf_t* mHandler = nullptr;
};

}  // namespace win
