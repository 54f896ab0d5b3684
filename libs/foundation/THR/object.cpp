/*
 * Carries calls from proxies to objects on other threads. A proxy puts the function number on top
 * of the arguments, its reference adds the object's id, and a port sends the stack.
 * LocalReference_t takes the function off and runs it; after a synchronous call it pushes the
 * number back, so that the proxy can check the answer. The object's run loop serves messages while
 * proxies hold references, and its cancel test serves them in the middle of a call.
 */
#include "THR/object.h"

#include <utility>

#include "GLO/blackbox.h"
#include "THR/thread.h"
#include "base/log.h"

namespace thr {

Object_t::~Object_t() {
    LocalPort_t::RemoveReference(mId);
}

void Object_t::AddReference(glo::AutoPtr<LocalReference_t> reference) {
    LocalPort_t::AddReference(std::move(reference));
}

void Object_t::PushOnStack(Stack_t& stack) const {
    stack << mId;
    LocalPort_t::GetLocalPort().Push(stack);
}

void Object_t::Retain() {
    ++mReferences;
    // Tells an object whose proxies have all gone from one that never had any: the count is 0 for
    // both.
    mWasRetained = true;
}

std::uint32_t Object_t::Release() {
    // The count is unsigned: below 0 it would wrap to a huge number and keep the run loop going.
    if (mReferences == 0) {
        throw Exception_t(__FILE__, __LINE__, L"released more often than retained");
    }
    return --mReferences;
}

void Object_t::RequestCancel() {
    // Raised first, so that an override of Canceled which asks CancelRequested gets a yes.
    mCancelRequested = true;
    Canceled();
}

// Each message served here can run a whole call inside the current one, so the state of the object
// may have changed when this returns.
bool Object_t::CancelRequested() const {
    // What waits behind a cancel request comes after the operation that is to end.
    while (!mCancelRequested && ProcessMessageWithNoWait()) {
    }
    return mCancelRequested || mReferences == 0;
}

void Object_t::ResetCancel() const {
    // A fresh test alone is not enough: it would ask the object and find the old request.
    DropCancelRequest();
    mCancelTest = CancelRequestedFunctor_t(this);
}

void Object_t::RunLoop() const {
    if (mWasRetained && mReferences == 0) {
        return;  // the proxies came and went while the object made itself known
    }
    // Serves a message before it looks at the count, which is still 0 when no proxy has been
    // retained yet.
    do {
        try {
            ProcessMessageWithInfiniteWait();
        } catch (const AbortThread_t&) {
            base::system::Log(base::system::LogLevel::Warning,
                              "THR thread communication error, thread runloop forcefully exited.");
            return;
        } catch (...) {
            LogCaughtException(__FILE__, __LINE__);
        }
    } while (mReferences != 0);
}

// Counts a call while it runs. A cancel request is meant for the outermost call, so only that one
// begins without: the calls that it serves while it waits or asks its test leave the request alone.
class LocalReference_t::RunningCall_t : public glo::NonCopyable_t {
public:
    explicit RunningCall_t(LocalReference_t& reference) : mCount(reference.mRunningCalls) {
        if (mCount++ == 0) {
            reference.mObject.ResetCancel();
        }
    }
    ~RunningCall_t() { --mCount; }

private:
    int& mCount;
};

void LocalReference_t::CallAsync(Stack_t& stack) {
    // A cancel request is counted like any call. If nothing else runs it is the outermost, and the
    // next outermost call drops it. Inside a running call it finds the count at 1, and the flag
    // stays up for that call.
    const RunningCall_t running(*this);
    Function_t function = 0;
    stack >> function;
    try {
        switch (function) {
            case gcRequestCancel:
                mObject.RequestCancel();
                return;
            case gcRelease:
                mObject.Release();
                return;
            case gcRetain:
                mObject.Retain();
                return;
            default:
                CallOwn(function, stack);
        }
    } catch (const AbortThread_t&) {
        // Passes on without an entry in the black box, since it is meant to end the run loop.
        throw;
    } catch (const base::except::Exception_t& error) {
        glo::Blackbox().Add("Error generated at: " + error.SourceFile() + " : " +
                            std::to_string(error.Line()) + " while processing THR function.\n");
        throw;
    }
}

void LocalReference_t::CallSync(Stack_t& stack) {
    const RunningCall_t running(*this);
    Function_t function = 0;
    stack >> function;
    CallOwn(function, stack);
    stack << function;
}

void LocalReference_t::CallOwn(const Function_t& function, Stack_t& stack) {
    try {
        Call(function, stack);
    } catch (const base::except::Exception_t&) {
        throw;
    } catch (const std::exception& error) {
        throw glo::Exception_t(__FILE__, __LINE__, error.what());
    }
}

void RemoteReference_t::CallAsync(Stack_t stack) const {
    stack << mObjectId;
    mPort.InvokeAsync(std::move(stack));
}

void RemoteReference_t::CallSync(Stack_t& stack) const {
    stack << mObjectId;
    mPort.InvokeSync(stack);
    ObjectId_t answering;
    stack >> answering;
    if (answering != mObjectId) {
        throw Exception_t(__FILE__, __LINE__, L"answered by another object");
    }
}

void RemoteReference_t::Push(Stack_t& stack) const {
    stack << mObjectId;
    mPort.Push(stack);
}

void RemoteReference_t::Pop(Stack_t& stack) {
    mPort.Pop(stack);
    stack >> mObjectId;
}

Proxy_t::~Proxy_t() {
    try {
        CallAsync(gcRelease, {});
    } catch (...) {
        // The object has ended before its proxy.
    }
}

void Proxy_t::CallAsync(const Function_t& function, Stack_t arguments) const {
    arguments << function;
    mReference.CallAsync(std::move(arguments));
}

void Proxy_t::CallSync(const Function_t& function, Stack_t& stack) const {
    stack << function;
    mReference.CallSync(stack);
    Function_t answering = 0;
    stack >> answering;
    if (answering != function) {
        throw Exception_t(__FILE__, __LINE__, L"answered by another function");
    }
}

void Proxy_t::RequestCancel() const {
    CallAsync(gcRequestCancel, {});
}

void Proxy_t::PopOffStack(Stack_t& stack) {
    // The reference comes first, because the retain is sent through it. Pushing an object retains
    // nothing, so the giver has to keep it alive until then.
    mReference.Pop(stack);
    CallAsync(gcRetain, {});
}

}  // namespace thr
