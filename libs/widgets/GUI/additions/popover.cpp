/*
 * Places a popup beside a rectangle of a view and keeps it as large as its content. Placement is
 * worked out in screen coordinates, first at the preferred edge, then at the opposite one, and is
 * at last pushed into the free part of the screen. Fitting to a text measures the field and passes
 * the difference on to the content and the window.
 */
#include "GUI/additions/popover.h"

#include <QScreen>
#include <algorithm>
#include <iterator>

#include "GUI/additions/text_fitting.h"
#include "GUI/additions/view_additions.h"
#include "GUI/windows/glass_window.h"
#include "base/log.h"

namespace gui {

namespace {

QRect Beside(const QRect& anchor, const QSize& size, Qt::Edge edge) {
    // The frame is centred on the anchor, then moved out along one axis. QRect's bottom is its
    // last row, hence the steps of 1: an anchor with rows 100 to 119 gets a popover from row 120,
    // or up to row 99.
    QRect frame({}, size);
    frame.moveCenter(anchor.center());
    switch (edge) {
        case Qt::TopEdge:
            frame.moveBottom(anchor.top() - 1);
            break;
        case Qt::BottomEdge:
            frame.moveTop(anchor.bottom() + 1);
            break;
        case Qt::LeftEdge:
            frame.moveRight(anchor.left() - 1);
            break;
        case Qt::RightEdge:
            frame.moveLeft(anchor.right() + 1);
            break;
    }
    return frame;
}

Qt::Edge Opposite(Qt::Edge edge) {
    if (edge == Qt::TopEdge || edge == Qt::BottomEdge) {
        return edge == Qt::TopEdge ? Qt::BottomEdge : Qt::TopEdge;
    }
    return edge == Qt::LeftEdge ? Qt::RightEdge : Qt::LeftEdge;
}

void Warn(const std::string& text) {
    base::system::Log(base::system::LogLevel::Warning, text);
}

}  // namespace

Popover_t::Popover_t(QWidget* contentView)
    : QFrame(nullptr, Qt::Popup | Qt::FramelessWindowHint), mContentView(contentView) {
    setFrameShape(StyledPanel);
    contentView->setParent(this);
    contentView->move(0, 0);
    // No layout is at work here, so the content needs its size beforehand, and later changes must
    // go through setContentSize.
    resize(contentView->size());
}

void Popover_t::setContentSize(const QSize& size) {
    mContentView->resize(size);
    resize(size);
}

void Popover_t::showRelativeToRect(const QRect& rect, const QWidget& view, Qt::Edge preferredEdge) {
    const QRect anchor = convertRectToScreen(view, rect);
    const QRect room = view.screen()->availableGeometry();
    QRect frame = Beside(anchor, size(), preferredEdge);
    const QRect other = Beside(anchor, size(), Opposite(preferredEdge));
    // The opposite edge is taken only if the popover fits there entirely. If it fits at neither,
    // it stays at the preferred edge and is shifted, perhaps over the anchor.
    if (!room.contains(frame) && room.contains(other)) {
        frame = other;
    }
    // With a room from 0 to 1920 and a width of 300, x = 1800 becomes 1620. The outer max wins
    // when the popover is larger than the room, so its top left corner stays visible.
    move(std::max(room.x(), std::min(frame.x(), room.x() + room.width() - width())),
         std::max(room.y(), std::min(frame.y(), room.y() + room.height() - height())));
    addChildWindow(*view.window(), *this);
    show();
}

void Popover_t::resizeToFitTextField() {
    QList<QWidget*> fields;
    std::ranges::copy_if(isTextField(*mContentView) ? QList{mContentView} : subviews(*mContentView),
                         std::back_inserter(fields),
                         [](const QWidget* view) { return isTextField(*view); });
    if (fields.isEmpty()) {
        Warn(
            "WARNING: -[NSPopover(BrelkoAdditions) resizeToFitTextField] failed to find an "
            "NSTextField in the provided popover.");
        return;
    }
    if (fields.size() > 1) {
        Warn(
            "WARNING: -[NSPopover resizeToFitText] found multiple child NSTextFields. You should "
            "call resizeForTextFieldContents: instead.");
    }
    resizeForTextFieldContents(fields.first());
}

void Popover_t::resizeForTextFieldContents(QWidget* field) {
    if (field == nullptr) {
        return;
    }
    const QSize optimal = optimalSizeHeightFlexible(*field);
    // The field must still have its old size here, or the difference would be zero. A field of 200
    // x 20 that needs 180 x 50 turns a content of 300 x 100 into 280 x 130.
    setContentSize(mContentView->size() + optimal - field->size());
    field->resize(optimal);
}

}  // namespace gui
