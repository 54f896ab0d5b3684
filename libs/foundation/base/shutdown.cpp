/*
 * Keeps the tasks in a locked list and runs them from the back until none is left.
 */
#include "base/shutdown.h"

#include <mutex>
#include <utility>
#include <vector>

namespace base::system {

namespace {

struct Tasks_t {
    std::mutex mutex;
    std::vector<std::function<void()>> tasks;
};

Tasks_t& Tasks() {
    static auto& tasks = *new Tasks_t;
    return tasks;
}

std::function<void()> TakeLast() {
    const std::scoped_lock lock(Tasks().mutex);
    if (Tasks().tasks.empty()) {
        // An empty function ends the loop in ShutDown.
        return {};
    }
    auto last = std::move(Tasks().tasks.back());
    Tasks().tasks.pop_back();
    return last;
}

}  // namespace

void AtShutdown(std::function<void()> task) {
    const std::scoped_lock lock(Tasks().mutex);
    Tasks().tasks.push_back(std::move(task));
}

void ShutDown() {
    while (const auto task = TakeLast()) {
        // Runs without the lock, so a task may register another, which is then run next.
        task();
    }
}

}  // namespace base::system
