#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>

namespace plat {

// What a thread does while it waits: runs tasks that were posted to it, timers, and handlers of
// descriptors that became ready.
//
// Each thread has one loop, made on first use; other threads may post to it, and start and stop
// timers on it. Everything runs on the loop's own thread, in the order in which it came due.
// Nothing is ever run while it is being posted, not even from the same thread.
//
// A mode names a group of tasks, timers and descriptors that is served alone: a wait that must not
// let the rest of the program go on runs the loop in a mode of its own. Without a name, things
// belong to the ordinary mode. A handler may run the loop again.
//
// When a window runs, its event loop watches `Descriptor()` and calls `RunOnce` when it is
// readable.
class RunLoop {
public:
    using Clock = std::chrono::steady_clock;
    using Milliseconds = std::chrono::milliseconds;
    using Task = std::function<void()>;
    using Id = std::uint64_t;  // never 0
    enum Ready : unsigned { gcReadable = 1, gcWritable = 2 };

    static RunLoop& Main();     // of the thread that ran `main`
    static RunLoop& Current();  // of the calling thread; lives until that thread ends
    static bool IsMainThread();

    RunLoop();
    ~RunLoop();
    RunLoop(const RunLoop&) = delete;
    RunLoop& operator=(const RunLoop&) = delete;

    void Post(Task task, const std::string& mode = {});

    // Runs the task after the delay, once or again and again. A timer that was stopped does not run
    // any more, even when it was due already.
    Id StartTimer(Milliseconds delay, bool repeats, Task task, const std::string& mode = {});
    // False when there is no such timer (any more).
    bool StopTimer(Id timer);
    bool IsTimerRunning(Id timer) const;

    // Calls the task, with what it is ready for, as long as the descriptor is ready.
    Id Watch(int descriptor, unsigned ready, std::function<void(unsigned ready)> task,
             const std::string& mode = {});
    void Unwatch(Id watch);

    // Waits until something is due, at most for the given time, and runs all that is due then.
    // True when anything ran.
    bool RunOnce(Milliseconds limit, const std::string& mode = {});
    // Waits like RunOnce, and runs the first thing only.
    bool RunNext(Milliseconds limit, const std::string& mode = {});
    // Runs for the whole time.
    void RunFor(Milliseconds time, const std::string& mode = {});
    // Runs until `Stop` is called by a task or another thread.
    void Run();
    void Stop();

    // Readable whenever something of the ordinary mode is due.
    int Descriptor() const;

private:
    struct Impl;
    std::unique_ptr<Impl> mImpl;
};

}  // namespace plat
