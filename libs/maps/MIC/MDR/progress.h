#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>

namespace mdr {

// Gets the percentage that is done. False stops the work.
using ProgressCallback_t = std::function<bool(unsigned char percent)>;

// Tells how far a trim has come, by the bytes that it has written of those expected. It calls back
// only when the percentage grows.
class Progress_t {
public:
    Progress_t(ProgressCallback_t callback, std::uint64_t expectedSize)
        : mCallback(std::move(callback)), mExpectedSize(std::max<std::uint64_t>(expectedSize, 1)) {}

    std::uint8_t GetCompletionPercentage(std::uint64_t position) const {
        return static_cast<std::uint8_t>(std::min<std::uint64_t>(position, mExpectedSize) * 100 /
                                         mExpectedSize);
    }

    // Throws Abort_t when the callback wants to stop. Steps that write nothing for long call it
    // too, with a position of their own making.
    void UpdateCallback(std::uint64_t position);
    void Finish() { UpdateCallback(mExpectedSize); }

private:
    ProgressCallback_t mCallback;
    std::uint64_t mExpectedSize;
    int mLastPercent = -1;
};

}  // namespace mdr
