/*
 * Turns raw Qt events into what two kinds of view need. The event view sorts enter, leave, move
 * and left button events into calls on its delegate and accepts them, while the rest goes to
 * QWidget. The hover view switches its subviews on enter and leave, and still passes the event on
 * to its base class.
 */
#include "GUI/painted/mouse_views.h"

#include "GUI/additions/view_additions.h"

namespace gui {

GUIEventView::GUIEventView(QWidget* parent) : QWidget(parent) {
    setMouseTracking(true);
    setFocusPolicy(Qt::StrongFocus);
}

bool GUIEventView::event(QEvent* event) {
    GUIEventViewProtocol nobody;
    GUIEventViewProtocol& receiver = delegate != nullptr ? *delegate : nobody;
    const auto* mouse = dynamic_cast<const QMouseEvent*>(event);
    if (event->type() == QEvent::Enter) {
        receiver.mouseEntered(*event);
    } else if (event->type() == QEvent::Leave) {
        receiver.mouseExited(*event);
    } else if (event->type() == QEvent::MouseMove) {
        // A move has no button() of its own, so the buttons held down tell a drag from a plain
        // move.
        mouse->buttons().testFlag(Qt::LeftButton) ? receiver.mouseDragged(*mouse)
                                                  : receiver.mouseMoved(*mouse);
    } else if (mouse != nullptr && mouse->button() == Qt::LeftButton) {
        event->type() == QEvent::MouseButtonRelease ? receiver.mouseUp(*mouse)
                                                    : receiver.mouseDown(*mouse);
    } else {
        return QWidget::event(event);
    }
    event->accept();
    return true;
}

void GUIShowOnHoverView::setSubviewsHidden(bool hidden) {
    for (QWidget* subview : subviews(*this)) {
        subview->setHidden(hidden);
    }
}

bool GUIShowOnHoverView::mouseIsInBounds() const {
    // The extra pixel lets a pointer just past the right or bottom edge count as inside.
    return rect().adjusted(0, 0, 1, 1).contains(mapFromGlobal(QCursor::pos()));
}

bool GUIShowOnHoverView::event(QEvent* event) {
    const QEvent::Type type = event->type();
    if (type == QEvent::Enter || type == QEvent::Leave) {
        setSubviewsHidden(type == QEvent::Leave);
    } else if ((type == QEvent::Show || type == QEvent::Move || type == QEvent::Resize) &&
               !mouseIsInBounds()) {
        // When the view appears or moves away from the pointer, no Leave need follow that would
        // hide the subviews.
        setSubviewsHidden(true);
    }
    return QWidget::event(event);
}

}  // namespace gui
