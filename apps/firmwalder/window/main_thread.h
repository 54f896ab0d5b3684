#pragma once

#include <QSocketNotifier>
#include <future>
#include <type_traits>

#include "base/thread.h"
#include "plat/run_loop.h"

// How the window's thread and the workers meet. Workers may wait for the main thread; it never
// waits for them.
namespace app {

// Lets Qt's event loop serve what the libraries post to the main thread. Lives as long as Qt's
// loop.
class MainThreadPump_t {
public:
    MainThreadPump_t() : mNotifier(plat::RunLoop::Main().Descriptor(), QSocketNotifier::Read) {
        QObject::connect(&mNotifier, &QSocketNotifier::activated,
                         [] { plat::RunLoop::Main().RunOnce(std::chrono::milliseconds(0)); });
    }

private:
    QSocketNotifier mNotifier;
};

// Runs a step on the main thread and waits for it.
template <typename Step>
auto OnMainThread(Step step) {
    if (base::thread::IsOnMainThread()) {
        return step();
    }
    std::packaged_task<std::invoke_result_t<Step>()> task(std::move(step));
    auto result = task.get_future();
    base::thread::RunOnMainThread([&task] { task(); });
    return result.get();
}

}  // namespace app
