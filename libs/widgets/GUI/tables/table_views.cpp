/*
 * Sends keys, clicks, wheel turns and selection changes to a delegate, a scroll bar or a
 * represented object, and leaves other events to Qt's base classes. The key-press table's
 * rowSelected() carries no row; selectedRow() tells which one it is. The two scroll views differ
 * in who handles the wheel: the one passes it to its parent, the other turns it into sideways
 * movement. A collection item updates its own state first, then its object, then its view.
 */
#include "GUI/tables/table_views.h"

#include <QApplication>
#include <QPainter>
#include <QScrollBar>
#include <QWheelEvent>
#include <algorithm>

namespace gui {

GUIKeyPressTableView::GUIKeyPressTableView(KeyPressTableDelegate_t& delegate, QWidget* parent)
    : CopiesRows_t(parent), mDelegate(delegate) {
    setSelectionBehavior(SelectRows);
    setSelectionMode(SingleSelection);
}

int GUIKeyPressTableView::selectedRow() const {
    const QModelIndexList cells = model() != nullptr ? selectedIndexes() : QModelIndexList();
    return cells.isEmpty() ? -1 : cells.first().row();
}

// Tab moves the focus before it would come to keyPressEvent().
bool GUIKeyPressTableView::event(QEvent* event) {
    // The cast holds only for a key press. Other events get 0, which matches no key below, and so
    // reach the base class.
    const int key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(event)->key() : 0;
    if (key == Qt::Key_Return || key == Qt::Key_Enter || key == Qt::Key_Tab) {
        // The selection is not looked at here, so the delegate can hear this while selectedRow()
        // is -1.
        mDelegate.rowSelected();
    } else if (key == Qt::Key_Escape) {
        mDelegate.cancel();
    } else if (key == Qt::Key_Up && selectedRow() == 0) {
        mDelegate.upPressedOnFirstRow();
    } else {
        return QTableView::event(event);
    }
    return true;
}

void GUIKeyPressTableView::mousePressEvent(QMouseEvent* event) {
    QTableView::mousePressEvent(event);
    // The base class has already handled the press. Clearing here makes selectedRow() -1 by the
    // time the release reports rowSelected().
    if (!indexAt(event->position().toPoint()).isValid()) {
        clearSelection();
    }
}

void GUIKeyPressTableView::mouseReleaseEvent(QMouseEvent* event) {
    QTableView::mouseReleaseEvent(event);
    if (event->button() == Qt::LeftButton) {
        mDelegate.rowSelected();
    }
}

GUIContiguousSelTableView::GUIContiguousSelTableView(QWidget* parent) : CopiesRows_t(parent) {
    setSelectionBehavior(SelectRows);
    setSelectionMode(ContiguousSelection);
    setTabKeyNavigation(false);  // or the keyboard could not leave it
}

bool GUIContiguousSelTableView::viewportEvent(QEvent* event) {
    const auto* mouse = dynamic_cast<const QMouseEvent*>(event);
    // With Ctrl held, moves, releases and double clicks end here too, so a drag cannot change the
    // selection either.
    if (mouse == nullptr || !mouse->modifiers().testFlag(Qt::ControlModifier)) {
        return QTableView::viewportEvent(event);
    }
    if (event->type() == QEvent::MouseButtonPress) {
        QApplication::beep();
    }
    return true;
}

void GUIPassThroughScrollView::wheelEvent(QWheelEvent* event) {
    // Qt offers an ignored wheel event to the parent widget.
    event->ignore();
}

void GUIHorizontalScrollView::wheelEvent(QWheelEvent* event) {
    const QPoint angle = event->angleDelta();
    if (angle.x() != 0 || angle.y() == 0) {
        QScrollArea::wheelEvent(event);
        return;
    }
    // With 3 lines per step, a full notch of 120 gives 3 lines. A fine turn of 15 gives 0.375,
    // rounds to 0 and is raised to 1, so that it still moves.
    const int lines = std::max(1, qRound(std::abs(angle.y()) * QApplication::wheelScrollLines() /
                                         double{QWheelEvent::DefaultDeltasPerStep}));
    QScrollBar& bar = *horizontalScrollBar();
    bar.setValue(bar.value() + (angle.y() > 0 ? -lines : lines) * bar.singleStep());
    event->accept();
}

void GUISelectableItemView::setSelected(bool selected) {
    mSelected = selected;
    update();
}

void GUISelectableItemView::paintEvent(QPaintEvent* /*event*/) {
    if (mSelected) {
        QPainter painter(this);
        drawSelectionBackgroundInRect(painter, rect());
    }
}

void GUISelectableCollectionViewItem::setSelected(bool selected) {
    CollectionViewItem_t::setSelected(selected);
    auto* object = dynamic_cast<GUISelectableItemRepresentedObject*>(representedObject());
    // While the collection ignores selection changes the object keeps its old state, but the view
    // below still follows.
    if (object != nullptr && !(collectionView() && collectionView()->ignoreSelectionChanges())) {
        object->setSelected(selected);
    }
    if (auto* selectable = dynamic_cast<GUISelectableItemView*>(view())) {
        selectable->setSelected(selected);
    }
}

}  // namespace gui
