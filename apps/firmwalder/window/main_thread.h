#pragma once

#include <QSocketNotifier>

#include "base/main_thread.h"
#include "plat/run_loop.h"

// Calls between the main thread and the workers. Workers may wait for the main thread; it never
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

using base::thread::OnMainThread;

}  // namespace app
