/*
 * Checks which percentages reach the router for two legs with a search share of 70.
 */
#include "ART/builder/progress.h"

#include <gmock/gmock.h>

#include "ART/testing.h"

TEST(Progress, SharesAHundredPercentAmongTheLegs) {
    art::testing::Listener_t listener;
    art::Progress_t progress(listener, 2, 70);
    progress.CalculationPercentage(50);
    progress.CalculationPercentage(54);  // too small a step
    progress.ProcessingPercentage(50);
    progress.SegmentCompleted();
    progress.CalculationPercentage(50);
    progress.ProcessingPercentage(97);
    // From 99 this is a step of one, told only because it reaches 100.
    progress.SegmentCompleted();
    progress.SegmentCompleted();  // more than were promised
    EXPECT_THAT(listener.percentages, testing::ElementsAre(17, 42, 50, 67, 99, 100));
}
