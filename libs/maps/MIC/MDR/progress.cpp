/*
 * Calls back at most once for each whole percent, and turns a refusal into an exception that ends
 * the work.
 */
#include "MIC/MDR/progress.h"

#include "MIC/MDR/exception.h"

namespace mdr {

void Progress_t::UpdateCallback(std::uint64_t position) {
    const std::uint8_t percent = GetCompletionPercentage(position);
    if (percent <= mLastPercent) {
        return;
    }
    mLastPercent = percent;
    if (mCallback && !mCallback(percent)) {
        throw Abort_t(__FILE__, __LINE__);
    }
}

}  // namespace mdr
