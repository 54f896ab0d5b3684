/*
 * Numbers threads from 1 in the order in which they first ask, using one atomic counter.
 */
#include "WIN/thread_id.h"

#include <atomic>

#include "plat/run_loop.h"

namespace win {

unsigned int GetThreadId() {
    static std::atomic<unsigned int> last = 0;
    thread_local const unsigned int id = ++last;
    return id;
}

bool IsMainThread() {
    return plat::RunLoop::IsMainThread();
}

}  // namespace win
