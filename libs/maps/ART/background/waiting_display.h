#pragma once

#include <deque>
#include <memory>
#include <optional>

#include "ART/job/interfaces.h"
#include "GLO/exception.h"

namespace art {

// Shows nothing. Whoever asks for a calculation gets its result before going on, while the other
// events of the thread are handled, among which may be further calculations.
class WaitingDisplay_t : public RouteDisplayIntf_t {
public:
    // Returns after the final report of this calculation. Throws RouteAborted_t if it was
    // cancelled, or the error that it failed with.
    void CalculationStarted() override;

    void CalculationCompleted() override { End(State_t::Completed); }
    void CalculationCancelled() override { End(State_t::Cancelled); }
    void CalculationFailed(const base::except::Exception_t& error) override;
    void ProgressChanged(std::uint32_t) override {}
    void SegmentChanged(const std::wstring&) override {}

private:
    enum class State_t { Running, Completed, Cancelled, Failed };
    struct Calculation_t {
        State_t state = State_t::Running;
        glo::Exception_t error;
    };

    void End(State_t state, const glo::Exception_t& error = {});

    std::deque<std::shared_ptr<Calculation_t>> mRunning;  // they end in the order of their start
};

}  // namespace art
