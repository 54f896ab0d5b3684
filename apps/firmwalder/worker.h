#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>

namespace app {

// Runs long operations, one after the other: a new one waits for the one before, even when that was
// cancelled, because both may use the same device.
class Worker_t {
public:
    Worker_t();
    // Waits for the running task; those behind it are dropped.
    ~Worker_t();
    Worker_t(const Worker_t&) = delete;
    Worker_t& operator=(const Worker_t&) = delete;

    void Run(std::function<void()> task);

private:
    void Work();

    std::mutex mMutex;
    std::condition_variable mChanged;
    std::deque<std::function<void()>> mTasks;
    bool mIsEnding = false;
    std::thread mThread;  // last: it uses the others
};

}  // namespace app
