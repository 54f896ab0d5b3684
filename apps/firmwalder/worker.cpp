#include "firmwalder/worker.h"

#include "plat/thread.h"

namespace app {

Worker_t::Worker_t() : mThread(plat::StartThread([this] { Work(); })) {}

Worker_t::~Worker_t() {
    {
        const std::lock_guard lock(mMutex);
        mIsEnding = true;
        mTasks.clear();
    }
    mChanged.notify_one();
    mThread.join();
}

void Worker_t::Run(std::function<void()> task) {
    {
        const std::lock_guard lock(mMutex);
        mTasks.push_back(std::move(task));
    }
    mChanged.notify_one();
}

void Worker_t::Work() {
    for (;;) {
        std::function<void()> task;
        {
            std::unique_lock lock(mMutex);
            mChanged.wait(lock, [this] { return mIsEnding || !mTasks.empty(); });
            if (mIsEnding) {
                return;
            }
            task = std::move(mTasks.front());
            mTasks.pop_front();
        }
        task();
    }
}

}  // namespace app
