/*
 * Carries calls between threads as stacks of bytes. SendStack finds a queue by name, appends the
 * message and posts a task to the run loop of the thread that made the port; the task takes one
 * message off and gives it to the port's handler. LocalPort_t is the handler that looks up the
 * called object and calls it, and Answer_t the one that keeps the result for
 * RemotePort_t::InvokeSync. One lock guards all the queues, and it is free while a handler runs,
 * so a handler may itself send messages and make or end ports.
 */
#include "THR/port.h"

#include <deque>
#include <mutex>
#include <optional>
#include <utility>

#include "THR/object.h"
#include "THR/thread.h"
#include "WIN/system_info.h"
#include "plat/run_loop.h"

namespace thr {

namespace {

struct Message_t {
    MessageId_t id;
    Stack_t stack;
};

// Ends the wait of whoever made a synchronous call, unless it has ended already.
void Refuse(const std::wstring& replyPort) {
    // SendStack throws when the waiting port is gone. Nothing may get out of here, because a
    // destructor and a catch block call this.
    try {
        MessagePort_t::SendStack(MessageId_t::Refusal, {}, replyPort);
    } catch (...) {
    }
}

// Waits for the answer to one call. It has a port of its own, so that calls that are made while
// others wait cannot take each other's answers.
class Answer_t : public MessageHandlerIntf_t {
public:
    const std::wstring& Port() const { return mPort.Name(); }

    void ProcessMessage(Stack_t& stack, MessageId_t id, const std::wstring&) override {
        if (id != MessageId_t::Reply && id != MessageId_t::Refusal) {
            throw Exception_t(__FILE__, __LINE__, L"a call sent to a port for answers");
        }
        mId = id;
        mStack = std::move(stack);
    }

    Stack_t Wait() {
        // Each pass handles whatever is due on this thread, which may be a call to one of its own
        // objects. Two threads that call each other therefore both get their answers.
        while (!mId) {
            ProcessMessageWithInfiniteWait();
        }
        if (mId == MessageId_t::Refusal) {
            throw Exception_t(__FILE__, __LINE__, L"the called object is gone or has failed");
        }
        // The name of the reply port is off by now, so the id of the object is on top.
        return std::move(mStack);
    }

private:
    // Messages come only from this thread's run loop, so none arrives before the members below are
    // made.
    MessagePort_t mPort{*this};
    std::optional<MessageId_t> mId;
    Stack_t mStack;
};

}  // namespace

ObjectId_t::ObjectId_t() : mId(win::CreateGUID()) {}

// Shared by the port, the list of all queues and the posted tasks. A task that runs after the port
// has ended thus still finds a queue, but an empty one, and does not touch `handler`, which may be
// gone.
struct MessagePort_t::Queue_t {
    // Guards all queues. It is held while a message goes to a run loop, so that the port, and with
    // it the loop, cannot end meanwhile.
    static std::mutex& Lock() {
        static auto& lock = *new std::mutex;
        return lock;
    }
    static auto& All() {
        static auto& queues = *new std::map<std::wstring, std::shared_ptr<Queue_t>>;
        return queues;
    }

    void HandlePortMessage() {
        std::unique_lock lock(Lock());
        if (messages.empty()) {
            return;  // the port has ended
        }
        Message_t message = std::move(messages.front());
        messages.pop_front();
        // The mutex is not recursive: a handler that sends a message would block on it for good.
        lock.unlock();
        try {
            std::wstring replyPort;
            message.stack >> replyPort;
            handler.ProcessMessage(message.stack, message.id, replyPort);
        } catch (const AbortThread_t&) {
            // Passes on to the run loop, while a failure of any other kind stops at the log.
            throw;
        } catch (...) {
            LogCaughtException(__FILE__, __LINE__);
        }
    }

    std::wstring name;
    MessageHandlerIntf_t& handler;
    plat::RunLoop& loop;
    std::deque<Message_t> messages;
};

MessagePort_t::MessagePort_t(MessageHandlerIntf_t& handler) {
    // Guarded by the lock below. It only grows, so a late message for an ended port cannot reach a
    // newer one by its name.
    static std::uint64_t theLast = 0;
    const std::scoped_lock lock(Queue_t::Lock());
    mQueue = std::make_shared<Queue_t>(L"brelko." + std::to_wstring(++theLast), handler,
                                       plat::RunLoop::Current());
    Queue_t::All()[mQueue->name] = mQueue;
}

MessagePort_t::~MessagePort_t() {
    std::deque<Message_t> unserved;
    {
        const std::scoped_lock lock(Queue_t::Lock());
        // Once the name is gone no sender can add to the queue, and the swap leaves nothing for
        // tasks that are still posted.
        Queue_t::All().erase(mQueue->name);
        unserved.swap(mQueue->messages);
    }
    // Done after the lock is released, as Refuse takes it again through SendStack. Only
    // synchronous calls have somebody waiting; other messages are dropped.
    for (Message_t& message : unserved) {
        if (message.id == MessageId_t::SyncCall) {
            std::wstring replyPort;
            message.stack >> replyPort;
            Refuse(replyPort);
        }
    }
}

const std::wstring& MessagePort_t::Name() const {
    return mQueue->name;
}

void MessagePort_t::SendStack(MessageId_t id, Stack_t stack, const std::wstring& destination,
                              const std::wstring& replyPort) {
    // Pushed even when empty, because HandlePortMessage takes a name off each message.
    stack << replyPort;
    std::unique_lock lock(Queue_t::Lock());
    const auto found = Queue_t::All().find(destination);
    if (found == Queue_t::All().end()) {
        lock.unlock();
        throw Exception_t(__FILE__, __LINE__, L"there is no port \"" + destination + L"\"");
    }
    const std::shared_ptr<Queue_t> queue = found->second;
    queue->messages.push_back({id, std::move(stack)});
    queue->loop.Post([queue] { queue->HandlePortMessage(); });
}

std::shared_ptr<LocalPort_t>& LocalPort_t::OfThread() {
    plat::RunLoop::Current();  // made first, so that it ends after the port
    thread_local std::shared_ptr<LocalPort_t> port;
    return port;
}

LocalPort_t& LocalPort_t::GetLocalPort() {
    std::shared_ptr<LocalPort_t>& port = OfThread();
    if (!port) {
        // The constructor is private, so std::make_shared could not call it.
        port.reset(new LocalPort_t);
    }
    return *port;
}

void LocalPort_t::ReleaseLocalPort() {
    OfThread().reset();
}

void LocalPort_t::AddReference(glo::AutoPtr<LocalReference_t> reference) {
    const ObjectId_t id = reference->ObjectId();
    GetLocalPort().mReferences.emplace(id, reference.Release());
}

void LocalPort_t::RemoveReference(const ObjectId_t& id) {
    // Not GetLocalPort, which would make a port just to remove something from it. An id that is
    // not there never ends the port.
    const std::shared_ptr<LocalPort_t>& port = OfThread();
    if (port && port->mReferences.erase(id) != 0 && port->mReferences.empty()) {
        ReleaseLocalPort();
    }
}

// Gives out shared ownership, so that the reference outlives a call that removes it from the map.
std::shared_ptr<LocalReference_t> LocalPort_t::GetReference(const ObjectId_t& id) const {
    const auto reference = mReferences.find(id);
    return reference == mReferences.end() ? nullptr : reference->second;
}

void LocalPort_t::ProcessMessage(Stack_t& stack, MessageId_t id, const std::wstring& replyPort) {
    const std::shared_ptr<LocalPort_t> keptAlive = OfThread();  // the call may end the last object
    switch (id) {
        case MessageId_t::AsyncCall:
            InvokeAsync(stack);
            return;
        case MessageId_t::SyncCall:
            InvokeSync(stack, replyPort);
            return;
        default:
            throw Exception_t(__FILE__, __LINE__, L"an answer sent to a port for calls");
    }
}

void LocalPort_t::InvokeAsync(Stack_t& stack) {
    ObjectId_t id;
    stack >> id;
    // A call to an object that is gone is dropped without a word, since nobody waits for it.
    if (const auto reference = GetReference(id)) {
        reference->CallAsync(stack);
    }
}

void LocalPort_t::InvokeSync(Stack_t& stack, const std::wstring& replyPort) {
    try {
        ObjectId_t id;
        stack >> id;
        const auto reference = GetReference(id);
        if (!reference) {
            Refuse(replyPort);
            return;
        }
        reference->CallSync(stack);
        MessagePort_t::SendStack(MessageId_t::Reply, stack << id, replyPort);
    } catch (...) {
        // Without this the caller would wait forever. The exception then goes on to
        // HandlePortMessage.
        Refuse(replyPort);
        throw;
    }
}

void RemotePort_t::InvokeAsync(Stack_t stack) const {
    MessagePort_t::SendStack(MessageId_t::AsyncCall, std::move(stack), mName);
}

// The arguments are moved out before the call is sent, so after an exception the stack no longer
// holds them for another try.
void RemotePort_t::InvokeSync(Stack_t& stack) const {
    Answer_t answer;
    MessagePort_t::SendStack(MessageId_t::SyncCall, std::move(stack), mName, answer.Port());
    stack = answer.Wait();
}

}  // namespace thr
