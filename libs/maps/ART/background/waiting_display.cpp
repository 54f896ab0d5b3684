/*
 * Makes a background calculation look like a blocking call: CalculationStarted runs the message
 * loop until a final report, handled within that loop, sets the state that it waits for.
 */
#include "ART/background/waiting_display.h"

#include "ART/exception.h"
#include "THR/thread.h"

namespace art {

void WaitingDisplay_t::CalculationStarted() {
    // Ownership is shared because End takes the entry out of the queue while this call still has
    // to read its state and error.
    const auto calculation = std::make_shared<Calculation_t>();
    mRunning.push_back(calculation);
    while (calculation->state == State_t::Running) {
        thr::ProcessMessageWithInfiniteWait();
    }
    if (calculation->state == State_t::Cancelled) {
        throw RouteAborted_t(__FILE__, __LINE__);
    }
    if (calculation->state == State_t::Failed) {
        throw glo::Exception_t(calculation->error);
    }
}

void WaitingDisplay_t::CalculationFailed(const base::except::Exception_t& error) {
    glo::Exception_t copy;
    static_cast<base::except::Exception_t&>(copy) = error;
    End(State_t::Failed, copy);
}

void WaitingDisplay_t::End(State_t state, const glo::Exception_t& error) {
    const std::shared_ptr<Calculation_t> first = std::move(mRunning.front());
    mRunning.pop_front();
    first->state = state;
    first->error = error;
}

}  // namespace art
