#pragma once

#include <cstdint>
#include <string>

#include "ART/job/interfaces.h"

namespace art {

// Tells the router how far a job is, in percent of all its legs. Small steps are not told.
class Progress_t {
public:
    // The search for its roads takes so many percent of a leg, and writing it down the rest.
    Progress_t(AutoRouterImplIntf_t& router, std::uint32_t legCount, std::uint32_t searchShare);

    // Both names are those of via points, and may be empty.
    void LegBegins(const std::wstring& from, const std::wstring& to) const;
    void SegmentCompleted();
    void CalculationPercentage(std::uint32_t percentage);
    void ProcessingPercentage(std::uint32_t percentage);

private:
    void ReportProgress(std::uint32_t percentage);

    AutoRouterImplIntf_t& mRouter;
    const std::uint32_t mLegCount;
    const std::uint32_t mSearchShare;
    std::uint32_t mCompletedLegs = 0;
    std::uint32_t mBase = 0;  // the percentage that they make
    std::uint32_t mLastReported = 0;
};

}  // namespace art
