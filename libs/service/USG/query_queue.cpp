/*
 * Runs usage database actions one at a time on a worker thread. EnqueueQuery adds entries from any
 * thread, and Start sets the worker going. Stop clears mIsRunning and adds a marker entry that
 * wakes a waiting worker, and Join waits for it to end. Results go into the shared record,
 * failures to the debug log.
 */
#include "USG/query_queue.h"

#include <limits>
#include <string>

#include "SQL/error.h"
#include "WIN/debug_server.h"
#include "base/except.h"
#include "plat/thread.h"
#include "plat/utf8.h"

namespace usg {

namespace {

const char* NameOf(TableAction_t action) {
    switch (action) {
        case TableAction_t::Insert:
            return "ProcessInsertQuery ";
        case TableAction_t::Delete:
            return "ProcessDeleteQuery ";
        case TableAction_t::Update:
            return "ProcessUpdateQuery ";
        default:
            return "ProcessLoadQuery ";
    }
}

void LogFailure(TableAction_t action, const std::string& reason, int line) {
    const std::string text =
        NameOf(action) + reason + " [" + __FILE__ + " " + std::to_string(line) + "] \n";
    win::DebugServer().PrintStr(text.c_str());
}

}  // namespace

QueryQueueManager_t::~QueryQueueManager_t() {
    Stop();
    Join();
}

void QueryQueueManager_t::Start() {
    const std::scoped_lock lock(mWorkerMutex);
    if (!mIsRunning) {
        // Stop does not wait, so an earlier worker may still be finishing; two must never take
        // from the queue together.
        EndWorker();
        // Set before the thread starts, as its loop would otherwise end at once.
        mIsRunning = true;
        mWorker = plat::StartThread([this] { ProcessQueue(); });
    }
}

void QueryQueueManager_t::Stop() {
    // The exchange lets only one of several callers add the marker.
    if (mIsRunning.exchange(false)) {
        EnqueueQuery(TableAction_t::Stop, nullptr);  // wakes a worker that waits
    }
}

void QueryQueueManager_t::Join() {
    const std::scoped_lock lock(mWorkerMutex);
    EndWorker();
}

// The caller must hold mWorkerMutex.
void QueryQueueManager_t::EndWorker() {
    if (mWorker.joinable()) {
        mWorker.join();
        // One that was busy has seen the stop without being woken, and left the marker behind.
        mQueue.pop_if([](const Entry_t& entry) { return entry.first == TableAction_t::Stop; });
    }
}

void QueryQueueManager_t::EnqueueQuery(TableAction_t action, Record_t record) {
    EnqueueQuery({action, std::move(record)});
}

void QueryQueueManager_t::EnqueueQuery(Entry_t entry) {
    mQueue.push(std::move(entry));
}

int QueryQueueManager_t::QueueSize() const {
    const std::size_t size = mQueue.size();
    if (size > static_cast<std::size_t>(std::numeric_limits<int>::max())) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, L"usage queue too long");
    }
    return static_cast<int>(size);
}

// An entry leaves the queue only when it is done, so that an empty queue means that all is done.
void QueryQueueManager_t::ProcessQueue() {
    while (mIsRunning) {
        Entry_t entry;
        mQueue.wait_and_get(entry);
        // A marker has no record, so it must not reach the dereference below. One left in
        // mid-queue by an earlier stop is passed over here.
        if (entry.first != TableAction_t::Stop) {
            const std::scoped_lock lock(mActing);
            ProcessQuery(entry.first, *entry.second);
        }
        // Takes off the very entry just handled: other threads only add at the back, and EndWorker
        // removes one only after the worker has ended.
        mQueue.wait_and_pop(entry);
    }
}

void QueryQueueManager_t::ProcessQuery(TableAction_t action, TableData_t& record) {
    // An exception that left the thread function would end the whole program, so failures are
    // logged and the worker goes on.
    try {
        const int result = PerformAction(action, record);
        record.mReturnValue = result;
        record.mQueryStatus = 1;
    } catch (const UnknownTable_t& unknown) {
        LogFailure(action, "Unknown tableType: " + std::to_string(unknown.type), __LINE__);
    } catch (const sql::SqlException_t& error) {
        LogFailure(action, "Exception: " + plat::ReadableUtf8(error.Reason()), __LINE__);
    } catch (const std::exception&) {
        LogFailure(action, "Unknown Exception: ", __LINE__);
    }
}

QueryQueueManager_t& QueryQueueManager() {
    static auto& manager = *new QueryQueueManager_t;
    return manager;
}

}  // namespace usg
