/*
 * Shares a height between two widgets so that the upper one keeps its own while the lower one has
 * its minimum. The delegate is plain arithmetic; the view gives it its sizes and carries out the
 * result. A change of size goes through resizeEvent, a drag from the handle to moveDivider, which
 * may first make the window taller. Until setMinimumHeights is called the delegate's minimums are
 * 0.
 */
#include "firmwalder/window/split_view.h"

#include <QMouseEvent>
#include <QResizeEvent>
#include <QScreen>
#include <algorithm>
#include <cmath>

namespace app {

namespace {

class Handle : public QSplitterHandle {
public:
    explicit Handle(HoldingSplitView* view) : QSplitterHandle(Qt::Vertical, view), mView(*view) {}

protected:
    void mousePressEvent(QMouseEvent* event) override {
        mGrip = event->position().toPoint().y();
        QSplitterHandle::mousePressEvent(event);
    }
    void mouseMoveEvent(QMouseEvent* event) override {
        // The base class is not called, as it would move the divider within the present height
        // only. Taking off the grip keeps the divider under the pointer: gripped at 4 and pulled
        // to 204 in the view, it goes to 200.
        if ((event->buttons() & Qt::LeftButton) != 0) {
            mView.moveDivider(mapToParent(event->position().toPoint()).y() - mGrip);
        }
    }

private:
    HoldingSplitView& mView;
    int mGrip = 0;
};

}  // namespace

float KPHoldingSplitViewDelegate::resizeSubviews(float oldHeight, float height, float upper,
                                                 float lower, float divider) const {
    const float change = height - oldHeight;
    if (change >= 0) {
        return upper;
    }
    const float shrunkUpper = upper + change;
    const float shrunkLower = lower + change;
    const bool isUpperTooLow = minimumStaticViewHeight > shrunkUpper;
    // Either view is tried with the whole loss. With minimums of 100 and 50, a divider of 10 and a
    // height going from 400 to 350, a lower view of 90 would fall to 40, so it gets 50 and the
    // upper one 290. If both fall short, the lower view gets its minimum only if it would be the
    // smaller one.
    if (minimumDynamicViewHeight > shrunkLower && !(isUpperTooLow && shrunkUpper <= shrunkLower)) {
        return height - minimumDynamicViewHeight - divider;
    }
    return isUpperTooLow ? std::max(height - divider - shrunkLower, minimumStaticViewHeight)
                         : upper;
}

KPHoldingSplitViewDelegate::Move_t KPHoldingSplitViewDelegate::constrainSplitPosition(
    float proposed, float height, bool canWindowGrow) const {
    // The height comes without the divider. If it is too small for both minimums, the upper one
    // wins.
    const float lowest = std::max(minimumStaticViewHeight, height - minimumDynamicViewHeight);
    const float position = std::min(std::max(proposed, minimumStaticViewHeight), lowest);
    // Rounded up, so that the lower view does not lose a part of a pixel. It is negative when the
    // divider is pulled too far up, which grows nothing.
    const int excess = static_cast<int>(std::ceil(proposed - position));
    if (excess > 0 && canWindowGrow) {
        return {static_cast<int>(proposed), excess};
    }
    return {static_cast<int>(position), 0};
}

HoldingSplitView::HoldingSplitView(QWidget* upper, QWidget* lower) : QSplitter(Qt::Vertical) {
    setChildrenCollapsible(false);
    addWidget(upper);
    addWidget(lower);
}

void HoldingSplitView::setMinimumHeights(int upper, int lower) {
    widget(0)->setMinimumHeight(upper);
    widget(1)->setMinimumHeight(lower);
    mDelegate.minimumStaticViewHeight = static_cast<float>(upper);
    mDelegate.minimumDynamicViewHeight = static_cast<float>(lower);
}

void HoldingSplitView::moveDivider(int proposed) {
    QWidget& top = *window();
    const int room = screen()->availableGeometry().bottom() - top.frameGeometry().bottom();
    const auto move = mDelegate.constrainSplitPosition(
        static_cast<float>(proposed), static_cast<float>(height() - handleWidth()),
        room > 0 && !top.isMaximized() && !top.isFullScreen());
    // The window grows first, as moveSplitter keeps the divider within the height that there is.
    if (move.windowGrowth > 0) {
        top.resize(top.width(), top.height() + std::min(move.windowGrowth, room));
    }
    moveSplitter(move.position, 1);
}

void HoldingSplitView::resizeEvent(QResizeEvent* event) {
    // Read before the base class shares out the new height by its own rules.
    const QList<int> before = sizes();
    QSplitter::resizeEvent(event);
    const float upper =
        mDelegate.resizeSubviews(static_cast<float>(event->oldSize().height()),
                                 static_cast<float>(height()), static_cast<float>(before[0]),
                                 static_cast<float>(before[1]), static_cast<float>(handleWidth()));
    setSizes({static_cast<int>(upper), height() - static_cast<int>(upper) - handleWidth()});
}

QSplitterHandle* HoldingSplitView::createHandle() {
    return new Handle(this);
}

}  // namespace app
