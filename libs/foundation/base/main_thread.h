#pragma once

#include <future>
#include <memory>
#include <type_traits>
#include <utility>

#include "base/thread.h"

namespace base::thread {

// Runs a step on the main thread and waits for it; what it throws comes to the caller. So the main
// thread itself must never wait for a thread that may call this.
template <typename Step>
auto OnMainThread(Step step) {
    if (IsOnMainThread()) {
        return step();
    }
    using Task_t = std::packaged_task<std::invoke_result_t<Step>()>;
    const auto task = std::make_shared<Task_t>(std::move(step));
    auto result = task->get_future();
    RunOnMainThread([task] { (*task)(); });
    return result.get();
}

}  // namespace base::thread
