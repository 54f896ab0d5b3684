/*
 * Implements the cancel test that long operations ask, and the pauses between their steps.
 * CancelRequestedFunctor_t keeps an atomic flag and, if it has an object, asks that as well and
 * notes a yes in the flag. The clones of a test with an object forward to the original and keep no
 * state of their own. Delay goes by how the wait ended, while DelayUnlessCancelled also asks the
 * test after each slice.
 */
#include "THR/cancel.h"

#include <algorithm>
#include <chrono>
#include <memory>
#include <thread>

#include "GLO/exception.h"
#include "THR/object.h"

namespace thr {

namespace {

// Answers for another test.
class ConstCancelRequestedClone_t : public CancelRequested_t {
public:
    explicit ConstCancelRequestedClone_t(const CancelRequestedFunctor_t& original)
        : mOriginal(original) {}

    void Clear() override { throw base::except::Assert_t(__FILE__, __LINE__); }
    glo::AutoPtr<CancelRequested_t> Clone() override {
        throw base::except::Assert_t(__FILE__, __LINE__);
    }
    glo::AutoPtr<CancelRequested_t> Clone() const override {
        throw base::except::Assert_t(__FILE__, __LINE__);
    }
    void Set() override { throw base::except::Assert_t(__FILE__, __LINE__); }
    WaitResult_t Wait(win::Duration_t duration) const override { return mOriginal.Wait(duration); }
    WaitResult_t Wait(const std::vector<int>& handles, win::Duration_t duration) const override {
        return mOriginal.Wait(handles, duration);
    }
    bool operator()() const override { return mOriginal(); }

private:
    // Refers to the original, so a request that comes after the cloning shows in the view too.
    const CancelRequestedFunctor_t& mOriginal;
};

// Changes it too.
class CancelRequestedClone_t : public ConstCancelRequestedClone_t {
public:
    explicit CancelRequestedClone_t(CancelRequestedFunctor_t& original)
        : ConstCancelRequestedClone_t(original), mOriginal(original) {}

    void Clear() override { mOriginal.Clear(); }
    void Set() override { mOriginal.Set(); }

private:
    // Refers to the same test as the base does, but without const, which Clear and Set need.
    CancelRequestedFunctor_t& mOriginal;
};

}  // namespace

// An atomic has no copy constructor, so its value is loaded. The copy asks the same object but has
// its own flag: a later Set on one does not show in the other.
CancelRequestedFunctor_t::CancelRequestedFunctor_t(const CancelRequestedFunctor_t& other)
    : mObject(other.mObject), mRequested(other.mRequested.load()) {}

CancelRequestedFunctor_t& CancelRequestedFunctor_t::operator=(
    const CancelRequestedFunctor_t& other) {
    mObject = other.mObject;
    mRequested = other.mRequested.load();
    return *this;
}

void CancelRequestedFunctor_t::Clear() {
    mRequested = false;
    // The object's request has to go too, or the next question would raise the flag again.
    if (mObject != nullptr) {
        mObject->DropCancelRequest();
    }
}

glo::AutoPtr<CancelRequested_t> CancelRequestedFunctor_t::Clone() {
    if (mObject == nullptr) {
        return std::make_unique<CancelRequestedFunctor_t>();
    }
    return std::make_unique<CancelRequestedClone_t>(*this);
}

glo::AutoPtr<CancelRequested_t> CancelRequestedFunctor_t::Clone() const {
    if (mObject == nullptr) {
        return std::make_unique<CancelRequestedFunctor_t>();
    }
    return std::make_unique<ConstCancelRequestedClone_t>(*this);
}

CancelRequested_t::WaitResult_t CancelRequestedFunctor_t::Wait(win::Duration_t duration) const {
    std::this_thread::sleep_for(std::chrono::milliseconds(duration));
    return {WaitReason_t::TimePassed, 0};
}

CancelRequested_t::WaitResult_t CancelRequestedFunctor_t::Wait(const std::vector<int>& /*handles*/,
                                                               win::Duration_t duration) const {
    // The handles play no part. This is a virtual call, so a derived class that overrides the
    // other Wait changes this one as well.
    return Wait(duration);
}

// Once the flag is up, the object is not asked again. Asking it can serve waiting calls.
bool CancelRequestedFunctor_t::operator()() const {
    // Only ever raised here: another thread may raise it while the object is asked.
    if (!mRequested && mObject != nullptr && mObject->CancelRequested()) {
        mRequested = true;
    }
    return mRequested;
}

void Delay(unsigned int milliseconds, const CancelRequested_t& cancelRequested) {
    switch (cancelRequested.Wait(milliseconds).first) {
        case WaitReason_t::TimePassed:
            return;
        case WaitReason_t::Cancelled:
            throw glo::Terminate_t(__FILE__, __LINE__);
    }
    // Reached only if Wait returns a reason outside the enumeration.
    throw base::except::Assert_t(__FILE__, __LINE__);
}

void DelayUnlessCancelled(unsigned int milliseconds, const CancelRequested_t& cancelRequested) {
    constexpr unsigned int cMoment = 200;
    // 450 is waited as 200, 200 and 50, with a question after each. For 0 the test is not asked at
    // all.
    while (milliseconds > 0) {
        const unsigned int slice = std::min(milliseconds, cMoment);
        Delay(slice, cancelRequested);
        if (cancelRequested()) {
            throw glo::Terminate_t(__FILE__, __LINE__);
        }
        // A slice is at most what remains, so the unsigned number can't wrap around.
        milliseconds -= slice;
    }
}

}  // namespace thr
