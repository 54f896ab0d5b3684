#pragma once

#include <atomic>
#include <utility>
#include <vector>

#include "GLO/auto_ptr.h"
#include "WIN/timer.h"

// How the user stops a long operation: it asks a cancel test between its steps, and ends itself
// with glo::Terminate_t when the answer is yes.
//
//     if (cancelled()) {
//         throw glo::Terminate_t(__FILE__, __LINE__);
//     }
namespace thr {

class Object_t;

enum class WaitReason_t : int { Cancelled = 0, TimePassed = 1 };

class CancelRequested_t {
public:
    using WaitResult_t = std::pair<WaitReason_t, int>;  // the number is always 0 here

    virtual ~CancelRequested_t() = default;

    virtual void Clear() = 0;
    virtual glo::AutoPtr<CancelRequested_t> Clone() = 0;
    virtual glo::AutoPtr<CancelRequested_t> Clone() const = 0;
    virtual void Set() = 0;
    virtual WaitResult_t Wait(win::Duration_t duration) const = 0;
    virtual WaitResult_t Wait(const std::vector<int>& handles, win::Duration_t duration) const = 0;
    virtual bool operator()() const = 0;  // true from a request on, until `Clear`
};

// A flag that one thread sets and another reads. Without an object it is just this flag; pass one
// that nobody sets where an operation can't be cancelled.
//
// With an object, the test also asks it for cancel requests that reached its thread by message. It
// then belongs to that thread.
class CancelRequestedFunctor_t : public CancelRequested_t {
public:
    explicit CancelRequestedFunctor_t(const Object_t* object = nullptr) : mObject(object) {}
    CancelRequestedFunctor_t(const CancelRequestedFunctor_t& other);
    CancelRequestedFunctor_t& operator=(const CancelRequestedFunctor_t& other);

    void Clear() override;  // drops the request that its object holds, too
    // For a plain flag, returns a new flag that is not set. For a test with an object, returns a
    // view of this test, which must outlive the view. The const overload's view is read-only.
    // Changing that, or cloning any view, ends the process.
    glo::AutoPtr<CancelRequested_t> Clone() override;
    glo::AutoPtr<CancelRequested_t> Clone() const override;
    void Set() override { mRequested = true; }
    // A plain pause: a request does not end it early.
    WaitResult_t Wait(win::Duration_t duration) const override;
    WaitResult_t Wait(const std::vector<int>& handles, win::Duration_t duration) const override;
    bool operator()() const override;

private:
    const Object_t* mObject;
    mutable std::atomic<bool> mRequested = false;
};

// Pauses, for instance between two attempts. Throws glo::Terminate_t when the test ends the pause.
void Delay(unsigned int milliseconds, const CancelRequested_t& cancelRequested);
// Like Delay(), for long pauses: a request to cancel that comes meanwhile ends them within a
// moment.
void DelayUnlessCancelled(unsigned int milliseconds, const CancelRequested_t& cancelRequested);

}  // namespace thr
