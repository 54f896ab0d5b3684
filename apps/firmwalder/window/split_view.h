#pragma once

#include <QSplitter>

namespace app {

// How two views above each other share their height: the upper one keeps its own, the lower one
// takes what is left. In pixels.
class KPHoldingSplitViewDelegate {
public:
    // The minimum heights of the views.
    float minimumStaticViewHeight = 0;
    float minimumDynamicViewHeight = 0;

    // The upper view's height after the split view's own has changed.
    float resizeSubviews(float oldHeight, float height, float upper, float lower,
                         float divider) const;

    struct Move_t {
        int position;      // of the divider
        int windowGrowth;  // downwards, before the divider is moved
    };
    // Where the divider goes when the user pulls it. Pulled too far down it takes the window along,
    // where that has room to grow.
    Move_t constrainSplitPosition(float proposed, float height, bool canWindowGrow) const;
};

// Two widgets above each other: the upper one keeps its height, the lower one takes what is left.
class HoldingSplitView : public QSplitter {
public:
    HoldingSplitView(QWidget* upper, QWidget* lower);

    // Neither widget gets lower than it has to be by its minimum height.
    void setMinimumHeights(int upper, int lower);
    void moveDivider(int proposed);

protected:
    void resizeEvent(QResizeEvent* event) override;
    QSplitterHandle* createHandle() override;

private:
    KPHoldingSplitViewDelegate mDelegate;
};

}  // namespace app
