#pragma once

#include <algorithm>
#include <condition_variable>
#include <mutex>
#include <set>
#include <thread>
#include <vector>

#include "base/except.h"

namespace thr {

// Listeners that any thread may add, remove and notify, also from within a notification. They are
// not owned. Only one thread notifies at a time.
template <typename Listener>
class Listeners_t {
public:
    void Add(Listener* listener) {
        base::Assert(listener != nullptr);
        const std::scoped_lock lock(mMutex);
        mListeners.insert(listener);
    }

    // Waits while another thread is calling this listener, so that it may be destroyed afterwards.
    void Remove(Listener* listener) {
        std::unique_lock lock(mMutex);
        mListeners.erase(listener);
        mCallEnded.wait(lock, [&] {
            return mCaller == std::this_thread::get_id() ||
                   std::ranges::find(mBeingCalled, listener) == mBeingCalled.end();
        });
    }

    // Calls the function with each listener. One that is added meanwhile hears of the next event.
    template <typename Function>
    void Notify(Function function) {
        const std::scoped_lock oneThread(mNotifying);
        for (Listener* listener : Snapshot()) {
            if (BeginCall(listener)) {
                const EndOfCall_t end{*this};
                function(*listener);
            }
        }
    }

private:
    struct EndOfCall_t {
        ~EndOfCall_t() {
            const std::scoped_lock lock(owner.mMutex);
            owner.mBeingCalled.pop_back();
            owner.mCallEnded.notify_all();
        }
        Listeners_t& owner;
    };

    std::set<Listener*> Snapshot() {
        const std::scoped_lock lock(mMutex);
        return mListeners;
    }

    // False for a listener that was removed meanwhile.
    bool BeginCall(Listener* listener) {
        const std::scoped_lock lock(mMutex);
        if (!mListeners.contains(listener)) {
            return false;
        }
        mCaller = std::this_thread::get_id();
        mBeingCalled.push_back(listener);
        return true;
    }

    std::recursive_mutex mNotifying;
    std::mutex mMutex;  // for what follows; never held during a call
    std::condition_variable mCallEnded;
    std::set<Listener*> mListeners;
    std::vector<Listener*> mBeingCalled;  // several when notifications are nested
    std::thread::id mCaller;
};

}  // namespace thr
