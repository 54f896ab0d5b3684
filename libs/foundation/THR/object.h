#pragma once

#include <concepts>
#include <cstdint>

#include "GLO/auto_ptr.h"
#include "GLO/smart_ptr.h"
#include "THR/cancel.h"
#include "THR/port.h"

// Objects that live on one thread and are called from others.
//
// A call is a message to the object's thread, which makes it when its run loop gets there. So an
// object never runs on two threads and needs no lock. Four classes make one callable type:
//
//     class Search_t : public thr::Interface_t               what both sides know
//     class SearchImpl_t : public Search_t, thr::Object_t    the object itself
//     class SearchRef_t : public thr::LocalReference_t       takes arguments off a stack and calls
//                                                            the object
//     class SearchProxy_t : public Search_t                  puts arguments on a stack and sends
//                                                            them through a thr::Proxy_t
//
// The object hands itself to another thread with `Push`, and a proxy there takes it with `Pop`.
// Everything that belongs to an object is done on its own thread, including its destruction.
namespace thr {

// The number of a function. Derived interfaces number theirs from 3.
using Function_t = std::uint64_t;
inline constexpr Function_t gcRequestCancel = 0;
inline constexpr Function_t gcRelease = 1;
inline constexpr Function_t gcRetain = 2;

class Interface_t : public glo::ThreadSafeRefCounter_t {
public:
    virtual void Cancel() = 0;                    // whatever the object is doing
    virtual void Push(Stack_t& stack) const = 0;  // what a proxy needs to reach the object
    virtual void Pop(Stack_t& stack) = 0;         // proxies only
};

inline Stack_t& operator<<(Stack_t& stack, const Interface_t& interface) {
    interface.Push(stack);
    return stack;
}
inline Stack_t& operator>>(Stack_t& stack, Interface_t& interface) {
    interface.Pop(stack);
    return stack;
}

class Object_t : public glo::NonCopyable_t {
public:
    Object_t() = default;
    virtual ~Object_t();

    // Called on the object's thread when somebody asks it to stop.
    virtual void Canceled() const {}

    const ObjectId_t& Id() const { return mId; }

    // Makes the object callable; its constructor does this.
    void AddReference(glo::AutoPtr<LocalReference_t> reference);
    void PushOnStack(Stack_t& stack) const;

    // Counts the references that proxies hold.
    void Retain();
    std::uint32_t Release();

    void RequestCancel();
    // Whether the operation that is running should end: somebody asked for it since it began, or no
    // proxy is left. Handles calls that wait, so that a request can get here.
    bool CancelRequested() const;
    void DropCancelRequest() const { mCancelRequested = false; }
    // The test to pass on to an operation. An incoming call begins with a fresh one, unless it is
    // served in the middle of another call.
    const CancelRequested_t& CancelTest() const { return mCancelTest; }
    void ResetCancel() const;

    // Serves calls until the last proxy is gone.
    void RunLoop() const;

private:
    mutable CancelRequestedFunctor_t mCancelTest;
    ObjectId_t mId;
    mutable bool mCancelRequested = false;
    std::uint32_t mReferences = 0;
    bool mWasRetained = false;
};

// Calls an object with the arguments from a stack.
class LocalReference_t {
public:
    explicit LocalReference_t(Object_t& object) : mObject(object) {}
    virtual ~LocalReference_t() = default;

    virtual const ObjectId_t& ObjectId() const { return mObject.Id(); }
    // Takes the arguments of the function off the stack, calls it and pushes what it returns.
    // Throws thr::Exception_t for a number that it does not know.
    virtual void Call(const Function_t& function, Stack_t& stack) = 0;
    virtual const char* Name() const = 0;  // of the class, for error reports

    void CallAsync(Stack_t& stack);
    void CallSync(Stack_t& stack);

private:
    class RunningCall_t;

    // Converts exceptions of the standard library to our own.
    void CallOwn(const Function_t& function, Stack_t& stack);

    Object_t& mObject;
    int mRunningCalls = 0;
};

// Where an object is.
class RemoteReference_t {
public:
    void CallAsync(Stack_t stack) const;
    void CallSync(Stack_t& stack) const;

    void Push(Stack_t& stack) const;
    void Pop(Stack_t& stack);

private:
    ObjectId_t mObjectId;
    RemotePort_t mPort;
};

// The callers' side of an object. It holds a reference to it from `PopOffStack` until it is
// destroyed.
class Proxy_t : public glo::NonCopyable_t {
public:
    Proxy_t() = default;
    virtual ~Proxy_t();

    // Returns at once. Calls to one object are made in the order in which they were sent.
    void CallAsync(const Function_t& function, Stack_t arguments) const;
    // Serves calls to the objects of this thread until the answer is there; the stack then holds
    // what the function returns. Throws thr::Exception_t when the object is gone or the function
    // failed.
    void CallSync(const Function_t& function, Stack_t& stack) const;
    void RequestCancel() const;

    void PushOnStack(Stack_t& stack) const { mReference.Push(stack); }
    void PopOffStack(Stack_t& stack);

private:
    RemoteReference_t mReference;
};

}  // namespace thr

namespace glo {

// An interface that may be missing. What is popped goes into the proxy that the pointer holds.
template <std::derived_from<thr::Interface_t> Interface>
thr::Stack_t& operator<<(thr::Stack_t& stack, const SmartPtr_t<Interface>& pointer) {
    if (pointer) {
        stack << *pointer;
    }
    return stack << static_cast<bool>(pointer);
}

template <std::derived_from<thr::Interface_t> Interface>
thr::Stack_t& operator>>(thr::Stack_t& stack, SmartPtr_t<Interface>& pointer) {
    bool isThere = false;
    stack >> isThere;
    if (isThere) {
        stack >> *pointer;
    } else {
        pointer.Set(nullptr);
    }
    return stack;
}

}  // namespace glo
