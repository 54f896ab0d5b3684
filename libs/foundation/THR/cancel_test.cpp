#include "THR/cancel.h"

#include <gtest/gtest.h>

#include "GLO/exception.h"

namespace {

TEST(CancelRequested, StaysSetUntilItIsCleared) {
    thr::CancelRequestedFunctor_t cancelled;
    const auto other = cancelled.Clone();
    cancelled.Set();
    EXPECT_TRUE(cancelled());
    EXPECT_TRUE(cancelled());
    EXPECT_FALSE((*other)());  // a flag without an object shares nothing with its clones
    cancelled.Clear();
    EXPECT_FALSE(cancelled());
}

// A test whose waits end early.
class Impatient_t : public thr::CancelRequestedFunctor_t {
public:
    WaitResult_t Wait(win::Duration_t) const override { return {thr::WaitReason_t::Cancelled, 0}; }
};

TEST(CancelRequested, EndsADelayOnlyIfItsWaitDoes) {
    thr::CancelRequestedFunctor_t cancelled;
    cancelled.Set();
    const win::Timer_t timer;
    thr::Delay(30, cancelled);
    EXPECT_GE(timer.ElapsedTime(), 30);
    EXPECT_THROW(thr::Delay(30, Impatient_t()), glo::Terminate_t);
}

}  // namespace
