#include "THR/progress.h"

#include <gtest/gtest.h>

#include <string>

namespace {

// Writes down what a watcher would see at each update.
class Watched_t : public thr::PhasedProgress_t<thr::TransferPhase_t> {
public:
    using PhasedProgress_t::PhasedProgress_t;
    void Update() const override {
        mSeen += std::to_string(static_cast<int>(Phase())) + ":" + std::to_string(Completed()) +
                 "/" + std::to_string(Total()) + " ";
    }
    mutable std::string mSeen;
};

TEST(Progress, NeverGoesBeyondItsTotal) {
    thr::Progress_t progress;
    EXPECT_EQ(0, progress.ExactPercentComplete());
    progress.Total(0xFFFFFFFF);
    progress.Completed(0xFFFFFFF0);
    progress.Increment(0x20);  // must not wrap round
    EXPECT_EQ(100, progress.ExactPercentComplete());
    progress.Total(5);
    EXPECT_EQ(0xFFFFFFFF, progress.Total());
    progress.Completed(0);
    progress.Total(8);
    progress.Completed(9);
    EXPECT_EQ(8u, progress.Completed());
}

TEST(Progress, TellsItsWatcherOfEachChange) {
    Watched_t progress(10, thr::TransferPhase_t::Start, 20);
    progress.Phase(13, 500);
    progress.Increment(3);
    progress.Completed(7, false);
    EXPECT_EQ("0:0/500 13:0/500 13:3/500 ", progress.mSeen);
    EXPECT_EQ(7u, progress.Completed());
}

TEST(Progress, EstimatesTheTimeThatIsLeft) {
    EXPECT_EQ(L"2 hr 0 min", thr::RemainingTime(5000, 0));
    EXPECT_EQ(L"5 min", thr::RemainingTime(300000, 50));
    EXPECT_EQ(L"0 sec", thr::RemainingTime(300000, 100));
    // A slow start gives a long time, not the rest of it after a lap.
    EXPECT_EQ(L"1193 hr 3 min", thr::RemainingTime(3600000, 0.001));
}

}  // namespace
