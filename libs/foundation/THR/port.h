#pragma once

#include <compare>
#include <cstdint>
#include <map>
#include <memory>
#include <string>

#include "GLO/auto_ptr.h"
#include "GLO/smart_ptr.h"
#include "THR/stack.h"

// How calls get from thread to thread. To write or call an object, see THR/object.h.
//
// A call is one stack. From the bottom: the arguments, the number of the function, the id of the
// object, the name of the port that waits for an answer. The answer is alike, with the results in
// place of the arguments.
namespace thr {

class LocalReference_t;

enum class MessageId_t : std::uint32_t {
    AsyncCall = 100,
    SyncCall = 200,
    Reply = 300,
    Refusal = 400,  // the object is gone, or the called function failed
};

class ObjectId_t {
public:
    ObjectId_t();  // a new one, unlike any other

    friend auto operator<=>(const ObjectId_t&, const ObjectId_t&) = default;
    friend Stack_t& operator<<(Stack_t& stack, const ObjectId_t& id) { return stack << id.mId; }
    friend Stack_t& operator>>(Stack_t& stack, ObjectId_t& id) { return stack >> id.mId; }

private:
    std::string mId;
};

class MessageHandlerIntf_t {
public:
    virtual ~MessageHandlerIntf_t() = default;
    // `replyPort` is where the sender waits for an answer, empty if it does not.
    virtual void ProcessMessage(Stack_t& stack, MessageId_t id, const std::wstring& replyPort) = 0;
};

// A queue of messages under a name that all threads can send to. The run loop of the thread that
// made the port hands them to the handler; the port must be destroyed on that thread too.
class MessagePort_t : public glo::NonCopyable_t {
public:
    explicit MessagePort_t(MessageHandlerIntf_t& handler);
    ~MessagePort_t();  // refuses the synchronous calls that are still in the queue

    const std::wstring& Name() const;

    // Returns at once. Throws when there is no port of that name (any more).
    static void SendStack(MessageId_t id, Stack_t stack, const std::wstring& destination,
                          const std::wstring& replyPort = {});

private:
    struct Queue_t;
    std::shared_ptr<Queue_t> mQueue;
};

// The objects of one thread that others may call, and the port that the calls come through.
class LocalPort_t : public MessageHandlerIntf_t, public glo::NonCopyable_t {
public:
    static LocalPort_t& GetLocalPort();  // the current thread's, made on first use
    static void ReleaseLocalPort();

    // For objects of the current thread. The port is destroyed with its last reference.
    static void AddReference(glo::AutoPtr<LocalReference_t> reference);
    static void RemoveReference(const ObjectId_t& id);

    void Push(Stack_t& stack) const { stack << mPort.Name(); }

    void ProcessMessage(Stack_t& stack, MessageId_t id, const std::wstring& replyPort) override;
    virtual void InvokeAsync(Stack_t& stack);
    virtual void InvokeSync(Stack_t& stack, const std::wstring& replyPort);

private:
    LocalPort_t() = default;
    static std::shared_ptr<LocalPort_t>& OfThread();
    std::shared_ptr<LocalReference_t> GetReference(const ObjectId_t& id) const;

    MessagePort_t mPort{*this};
    std::map<ObjectId_t, std::shared_ptr<LocalReference_t>> mReferences;
};

// The port of another thread, as callers know it.
class RemotePort_t {
public:
    void Push(Stack_t& stack) const { stack << mName; }
    void Pop(Stack_t& stack) { stack >> mName; }

    void InvokeAsync(Stack_t stack) const;
    // Runs the current thread's run loop until the answer is there, and leaves it in the stack.
    // Throws when the call was refused.
    void InvokeSync(Stack_t& stack) const;

private:
    std::wstring mName;
};

}  // namespace thr
