/*
 * Checks the delegate's arithmetic with fixed numbers, then a real view in which a resize and a
 * pull on the divider go through the same rules.
 */
#include "firmwalder/window/split_view.h"

#include "firmwalder/window/qt_test.h"

namespace {

// A divider of 10 between an upper view of at least 100 and a lower one of at least 50.
app::KPHoldingSplitViewDelegate Rules() {
    app::KPHoldingSplitViewDelegate rules;
    rules.minimumStaticViewHeight = 100;
    rules.minimumDynamicViewHeight = 50;
    return rules;
}

TEST(HoldingSplitView, KeepsTheUpperViewAsLongAsItCan) {
    const struct {
        const char* what;
        float upper, lower, height, expected;
    } cases[] = {
        {"more room", 200, 190, 500, 200},
        {"a little less", 200, 190, 380, 200},
        {"the lower one can't shrink any more", 300, 90, 350, 290},
        {"the upper one is low already", 110, 280, 360, 110},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        // The old height of 400 is the sum of both views and the divider in each case, such as 300
        // + 90 + 10.
        EXPECT_EQ(c.expected, Rules().resizeSubviews(400, c.height, c.upper, c.lower, 10));
    }
}

TEST(HoldingSplitView, KeepsTheDividerBetweenTheMinimumsOrLetsTheWindowGrow) {
    const auto move = [](float proposed, bool canGrow) {
        const auto result = Rules().constrainSplitPosition(proposed, 400, canGrow);
        return std::pair(result.position, result.windowGrowth);
    };
    EXPECT_EQ(std::pair(200, 0), move(200, true));
    EXPECT_EQ(std::pair(100, 0), move(20, true));
    // The lowest place is 400 - 50 = 350. The 20.5 beyond it are dropped, or become 21 pixels of
    // growth.
    EXPECT_EQ(std::pair(350, 0), move(370.5F, false));
    EXPECT_EQ(std::pair(370, 21), move(370.5F, true));
}

class HoldingSplitViewWidget : public PumpedQtTest {};

TEST_F(HoldingSplitViewWidget, MovesAndGrowsItsWindow) {
    app::HoldingSplitView view(new QWidget, new QWidget);
    view.setHandleWidth(10);
    view.setMinimumHeights(100, 50);
    view.resize(200, 400);
    view.show();
    view.setSizes({200, 190});
    view.resize(200, 420);
    EXPECT_EQ((QList<int>{200, 210}), view.sizes());
    // At a height of 420 the divider can go to 420 - 10 - 50 = 360. The 30 that are missing make
    // the window 450 high, given that the screen has room for them.
    view.moveDivider(390);
    EXPECT_EQ(450, view.height());
    EXPECT_EQ((QList<int>{390, 50}), view.sizes());
}

}  // namespace
