/*
 * Scales the progress within one leg to the whole job: mBase holds the share of the completed
 * legs, the two percentage methods add that of the current one, and ReportProgress decides what
 * the router hears.
 */
#include "ART/builder/progress.h"

#include <algorithm>

#include "WIN/system_info.h"
#include "base/metadata.h"
#include "base/resource.h"

namespace art {

namespace {

constexpr std::uint32_t gcWhole = 100;

}  // namespace

Progress_t::Progress_t(AutoRouterImplIntf_t& router, std::uint32_t legCount,
                       std::uint32_t searchShare)
    : mRouter(router), mLegCount(legCount), mSearchShare(searchShare) {
    base::Assert(legCount != 0);
}

void Progress_t::LegBegins(const std::wstring& from, const std::wstring& to) const {
    constexpr base::string::TextTable_t cText("art");
    mRouter.SegmentChanged(from.empty() ? to : cText("IDS_ART_2", from, to));
}

void Progress_t::SegmentCompleted() {
    // Multiplying before dividing keeps rounding losses from adding up: 3 legs give 33, 66 and
    // 100.
    mBase = ++mCompletedLegs * gcWhole / mLegCount;
    ReportProgress(mBase);
}

void Progress_t::CalculationPercentage(std::uint32_t percentage) {
    ReportProgress(percentage * mSearchShare / gcWhole / mLegCount + mBase);
}

void Progress_t::ProcessingPercentage(std::uint32_t percentage) {
    // With a search share of 70, half of the writing makes 70 + 30 * 50 / 100 = 85 percent of the
    // leg.
    const std::uint32_t ofLeg = mSearchShare + (gcWhole - mSearchShare) * percentage / gcWhole;
    ReportProgress(ofLeg / mLegCount + mBase);
}

void Progress_t::ReportProgress(std::uint32_t percentage) {
    constexpr std::uint32_t cSmallStep = 2;
    if (percentage > gcWhole && !base::system::AppMetaData().IsRelease()) {
        win::Log(L"Route progress incremented past 100%\n");
    }
    percentage = std::min(percentage, gcWhole);
    // The values are unsigned and progress may go back, so the smaller is subtracted from the
    // larger.
    const auto [low, high] = std::minmax(percentage, mLastReported);
    // Reaching 100 is told even after a small step, but not repeated.
    const bool isEnd = percentage == gcWhole && mLastReported != gcWhole;
    if (isEnd || high - low > cSmallStep) {
        mLastReported = percentage;
        mRouter.ProgressChanged(percentage);
    }
}

}  // namespace art
