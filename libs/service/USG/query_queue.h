#pragma once

#include <atomic>
#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <thread>
#include <utility>

#include "USG/usage_tables.h"

namespace usg {

// First in, first out, for any number of threads.
template <typename Entry>
class ConcurrentQueue_t {
public:
    void push(Entry entry) {
        {
            const std::scoped_lock lock(mMutex);
            mEntries.push_back(std::move(entry));
        }
        mIsFilled.notify_one();
    }
    // Waits for an entry, and leaves it in the queue.
    void wait_and_get(Entry& entry) {
        auto lock = WaitForEntry();
        entry = mEntries.front();
    }
    void wait_and_pop(Entry& entry) {
        auto lock = WaitForEntry();
        entry = std::move(mEntries.front());
        mEntries.pop_front();
    }
    // Removes the first entry if the condition holds for it.
    template <typename Condition>
    void pop_if(Condition condition) {
        const std::scoped_lock lock(mMutex);
        if (!mEntries.empty() && condition(mEntries.front())) {
            mEntries.pop_front();
        }
    }
    std::size_t size() const {
        const std::scoped_lock lock(mMutex);
        return mEntries.size();
    }

private:
    std::unique_lock<std::mutex> WaitForEntry() {
        std::unique_lock lock(mMutex);
        mIsFilled.wait(lock, [this] { return !mEntries.empty(); });
        return lock;
    }

    mutable std::mutex mMutex;
    std::condition_variable mIsFilled;
    std::deque<Entry> mEntries;
};

// Carries out all actions on the usage database, one after the other, on a thread of its own.
//
// Any thread may add actions and goes on at once. The outcome stands in the shared record: look at
// it when `QueueSize` is 0, which is when everything that was asked for has been done. A failure is
// logged, and leaves the record as it was.
class QueryQueueManager_t {
public:
    using Record_t = std::shared_ptr<TableData_t>;
    using Entry_t = std::pair<TableAction_t, Record_t>;

    virtual ~QueryQueueManager_t();

    void Start();
    // Ends the worker after the action in hand; what is still queued stays for the next start.
    // `Join` waits for that end, and must not come without a stop.
    void Stop();
    void Join();

    void EnqueueQuery(TableAction_t action, Record_t record);
    void EnqueueQuery(Entry_t entry);
    int QueueSize() const;

    // Does something with the database file itself, here and now, while no action is under way.
    template <typename Step>
    auto BetweenActions(Step step) {
        const std::scoped_lock lock(mActing);
        return step();
    }

private:
    void EndWorker();
    void ProcessQueue();
    void ProcessQuery(TableAction_t action, TableData_t& record);

    ConcurrentQueue_t<Entry_t> mQueue;
    std::mutex mActing;  // held during each action
    std::atomic<bool> mIsRunning = false;
    std::mutex mWorkerMutex;
    std::thread mWorker;
};

QueryQueueManager_t& QueryQueueManager();

}  // namespace usg
