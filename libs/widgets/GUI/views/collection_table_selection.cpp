// The grid's selection: clicks, arrow keys, menus and dragging.
#include <QApplication>
#include <QDrag>
#include <QMouseEvent>
#include <algorithm>
#include <utility>

#include "GUI/views/collection_table.h"

namespace gui {

// The set is taken as it stands: headers are not filtered out and mAnchor is left alone, so
// callers see to both.
void CollectionTableView::selectItemsWithIndexSet(IndexSet_t items) {
    mSelection = std::move(items);
    viewport()->update();
}

// Walks the sorted mHeaders and cuts the range into runs between them, so that no header is
// selected. With headers 0 and 5 among 7 items, 1 to 6 becomes the runs 1 to 4 and 6 alone.
void CollectionTableView::selectItemsInclusivelyFromIndex(std::size_t first, std::size_t last) {
    const std::size_t end = last < itemCount() ? last + 1 : itemCount();
    IndexSet_t items;
    for (auto header = std::ranges::lower_bound(mHeaders, first); first < end;) {
        const std::size_t stop = header != mHeaders.end() ? std::min(*header++, end) : end;
        if (stop > first) {
            items.add(first, stop - 1);
        }
        first = stop + 1;
    }
    selectItemsWithIndexSet(std::move(items));
}

// A delegate without an answer counts as a refusal here, whereas a left press takes that as
// consent. An item already selected keeps the whole selection, so a menu can serve several items.
void CollectionTableView::selectControlClickAtIndex(std::size_t item) {
    if (item < itemCount() && !isHeader(item) && !mSelection.contains(item) &&
        mDelegate != nullptr && mDelegate->canSelectIndexes(IndexSet_t(item)).value_or(false)) {
        selectOneIndex(item);
    }
}

void CollectionTableView::deselectAll() {
    if (allowsEmptySelection) {
        clearSelectionState();
        mPreDragSelection = {};
    }
}

// An item that the press took out of the selection is still in mPreDragSelection but no longer in
// mSelection; a drag from it would carry the other items without it.
bool CollectionTableView::canDragRowsAtPoint(const QPoint& viewportPoint) const {
    const std::size_t item = itemAt(viewportPoint);
    const bool wasJustDeselected = !mSelection.contains(item) && mPreDragSelection.contains(item);
    return item != NSNotFound && !wasJustDeselected && mDelegate != nullptr &&
           !mDelegate->selectionContainsMissingObjects(mSelection);
}

void CollectionTableView::mousePressEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton) {
        return;
    }
    const QPoint point = event->position().toPoint();
    const Qt::KeyboardModifiers keys =
        allowsMultipleSelection ? event->modifiers() : Qt::NoModifier;
    // Saved before click changes the selection, since canDragRowsAtPoint compares the two.
    mPreDragSelection = mSelection;
    mDragStart.reset();
    if (keys.testFlag(Qt::MetaModifier)) {
        showMenuAt(*event, point);
        return;
    }
    std::size_t item = itemAt(point);
    if (item != NSNotFound && mDelegate != nullptr &&
        !mDelegate->canSelectIndexes(IndexSet_t(item)).value_or(true)) {
        // A refused item is handled as empty space, so a plain click on it clears the selection.
        item = NSNotFound;
    }
    const bool toggles = keys.testFlag(Qt::ControlModifier) || commandClickDefault;
    click(item, toggles, keys.testFlag(Qt::ShiftModifier) && !toggles);
    mDragStart = point;
}

// Qt sends the second press of a quick pair here and not to mousePressEvent, so it bypasses click
// and can't toggle the item back.
void CollectionTableView::mouseDoubleClickEvent(QMouseEvent* event) {
    const std::size_t item = itemAt(event->position().toPoint());
    if (event->button() == Qt::LeftButton && item != NSNotFound && !isHeader(item) &&
        mDelegate != nullptr && mDelegate->takesDoubleClicks()) {
        mPreDragSelection = mSelection;
        selectOneIndex(item);
        mAnchor = item;
        mDelegate->doubleClickedIndex(item);
    }
}

void CollectionTableView::mouseMoveEvent(QMouseEvent* event) {
    if (!mDragStart || !event->buttons().testFlag(Qt::LeftButton) ||
        (event->position() - *mDragStart).manhattanLength() < QApplication::startDragDistance()) {
        return;
    }
    // The press point decides, not where the pointer is now. Without a delegate canDragRowsAtPoint
    // is false, so the pointer is never followed when null.
    auto data = canDragRowsAtPoint(*mDragStart) ? mDelegate->dragDataForSelectedIndexes(mSelection)
                                                : nullptr;
    if (data == nullptr) {
        mDragStart.reset();
        return;
    }
    QPoint offset;
    // The drag takes over the mime data. dragImage reads mDragStart, so the reset has to come
    // after it.
    auto* drag = new QDrag(this);
    drag->setMimeData(data.release());
    drag->setPixmap(dragImage(*event, offset));
    drag->setHotSpot(offset);
    mDragStart.reset();
    drag->exec(Qt::CopyAction | Qt::MoveAction, Qt::CopyAction);
}

void CollectionTableView::contextMenuEvent(QContextMenuEvent* event) {
    if (event->reason() == QContextMenuEvent::Keyboard) {
        showMenuBesideSelection(*event);
    } else {
        showMenuAt(*event, viewport()->mapFromGlobal(event->globalPos()));
    }
}

void CollectionTableView::keyPressEvent(QKeyEvent* event) {
    int key = event->key();
    // In a mirrored grid the next item lies to the left, so Left has to act as Right.
    if (isRightToLeft() && (key == Qt::Key_Left || key == Qt::Key_Right)) {
        key = key == Qt::Key_Left ? Qt::Key_Right : Qt::Key_Left;
    }
    const bool goesBack = key == Qt::Key_Up || key == Qt::Key_Left;
    if (!(goesBack || key == Qt::Key_Down || key == Qt::Key_Right) || itemCount() == 0) {
        return;
    }
    const std::size_t first = mSelection.firstIndex();
    const std::size_t last = mSelection.lastIndex();
    // Movement starts at the end of the selection that faces the direction: with 2 to 4 selected,
    // Left goes to 1 and Right to 5. With nothing selected it starts from mAnchor, or from the
    // first item that is no header if that is NSNotFound.
    const std::size_t from = mSelection.empty() ? mAnchor : goesBack ? first : last;
    if (from >= itemCount()) {
        click(isHeader(0) ? itemAfter(0) : 0, false, false);
        scrollRowToVisible(rowForItemIndex(mAnchor));
        return;
    }
    const std::size_t to = goesBack ? (key == Qt::Key_Up ? itemAbove(from) : itemBefore(from))
                                    : (key == Qt::Key_Down ? itemBelow(from) : itemAfter(from));
    // Shift needs a selection to grow. Without a neighbour a plain arrow narrows the selection to
    // `from`, while Shift leaves it as it is.
    if (mSelection.empty() || !event->modifiers().testFlag(Qt::ShiftModifier)) {
        mAnchor = to != NSNotFound ? to : from;
        selectOneIndex(mAnchor);
    } else if (to != NSNotFound) {
        mAnchor = to;
        // Gaps are filled: 1 and 3 with Shift and Right become 1 to 4.
        selectItemsInclusivelyFromIndex(std::min(first, to), std::max(last, to));
    }
    scrollRowToVisible(rowForItemIndex(to));
}

void CollectionTableView::focusInEvent(QFocusEvent* /*event*/) {
    viewport()->update();
}

void CollectionTableView::focusOutEvent(QFocusEvent* /*event*/) {
    viewport()->update();
}

// Leaves mPreDragSelection alone, which mousePressEvent has just saved, and doesn't ask
// allowsEmptySelection as deselectAll does.
void CollectionTableView::clearSelectionState() {
    mAnchor = NSNotFound;
    selectItemsWithIndexSet({});
}

// A plain click on a selected item changes nothing, so several items can be dragged by one of
// them. The clearing comes before the early return so that a click on empty space deselects.
void CollectionTableView::click(std::size_t item, bool toggles, bool extends) {
    const bool isSelected = mSelection.contains(item);
    if (!toggles && !extends && !isSelected) {
        clearSelectionState();
    }
    if (item == NSNotFound) {
        return;
    }
    if (toggles) {
        toggle(item);
    } else if (!isSelected) {
        const bool isRange = extends && !mSelection.empty();
        selectItemsInclusivelyFromIndex(isRange ? std::min(mSelection.firstIndex(), item) : item,
                                        isRange ? std::max(mSelection.lastIndex(), item) : item);
        mAnchor = item;
    }
}

// IndexSet_t::add may only be given an index that is not in the set, hence the check. Adding
// leaves mAnchor where it was; removing the anchor moves it to the last selected item, or to
// NSNotFound when none is left.
void CollectionTableView::toggle(std::size_t item) {
    viewport()->update();
    if (!mSelection.contains(item)) {
        mSelection.add(item, item);
        return;
    }
    mSelection.remove(item);
    mAnchor = mAnchor == item ? mSelection.lastIndex() : mAnchor;
}

// toggle adds items without moving mAnchor, so the anchor may lie outside the selection; the first
// selected item then takes its place.
std::size_t CollectionTableView::currentItem() const {
    return mSelection.contains(mAnchor) ? mAnchor : mSelection.firstIndex();
}

// What the user chooses is done to the selection, so there is no menu over an item outside it.
void CollectionTableView::showMenuAt(const QInputEvent& event, const QPoint& viewportPoint) {
    const std::size_t item = itemAt(viewportPoint);
    // Has to come first: an unselected item that the delegate allows becomes the selection here,
    // and one that it refuses gets no menu.
    selectControlClickAtIndex(item);
    if (item == NSNotFound || mSelection.contains(item)) {
        showMenu(event, viewportPoint);
    }
}

void CollectionTableView::showMenuBesideSelection(const QInputEvent& event) {
    // Scrolling can move the item within the viewport, so its frame is read afterwards.
    scrollRowToVisible(rowForItemIndex(currentItem()));
    showMenu(event, frameForItemIndex(currentItem()).center());
}

void CollectionTableView::showMenu(const QInputEvent& event, const QPoint& viewportPoint) {
    if (mDelegate == nullptr || mSelection.empty()) {
        return;
    }
    if (QMenu* menu = mDelegate->menuForSelectedIndexes(mSelection, event).release()) {
        // setParent without the flags would turn the popup into an ordinary child. popup returns
        // at once, so the menu has to outlive this call and deletes itself on closing.
        menu->setParent(this, menu->windowFlags());
        menu->setAttribute(Qt::WA_DeleteOnClose);
        menu->popup(viewport()->mapToGlobal(viewportPoint));
    }
}

// Needs mDragStart and a delegate, both ensured by mouseMoveEvent. The offset starts as the press
// point within the cell, which keeps the picture in place under the pointer.
QPixmap CollectionTableView::dragImage(const QMouseEvent& event, QPoint& offset) {
    const QRect cell = frameForItemIndex(itemAt(*mDragStart));
    offset = *mDragStart - cell.topLeft();
    if (const auto image = mDelegate->dragImageForSelectedIndexes(mSelection, event, offset)) {
        return *image;
    }
    return overlayDragImage(viewport()->grab(cell), mSelection.count());
}

// Finds the last item before this row, then steps left to the same column. In 3 columns without
// headers, 4 is in column 1; the item found is 2 in column 2, and one step back gives 1. A shorter
// row gives its last item.
std::size_t CollectionTableView::itemAbove(std::size_t item) const {
    const std::size_t above = itemBefore(itemIndexForColumn(0, rowForItemIndex(item)));
    if (above == NSNotFound || columnForItemIndex(above) <= columnForItemIndex(item)) {
        return above;
    }
    return above - (columnForItemIndex(above) - columnForItemIndex(item));
}

// Goes to the start of the next row that is no header, then right as far as the item's column or
// the row's last item. With "HabcdHe" in 3 columns, 2 leads to 4, as 5 is a header, and 4 leads to
// 6.
std::size_t CollectionTableView::itemBelow(std::size_t item) const {
    std::size_t row = rowForItemIndex(item) + 1;
    while (isHeader(itemIndexForColumn(0, row))) {
        ++row;
    }
    std::size_t below = itemIndexForColumn(0, row);
    for (std::size_t steps = columnForItemIndex(item);
         steps > 0 && below + 1 < itemCount() && !isHeader(below + 1); --steps) {
        ++below;
    }
    return below;
}

std::size_t CollectionTableView::itemBefore(std::size_t item) const {
    while (item > 0) {
        if (!isHeader(--item)) {
            return item;
        }
    }
    return NSNotFound;
}

std::size_t CollectionTableView::itemAfter(std::size_t item) const {
    while (++item < itemCount()) {
        if (!isHeader(item)) {
            return item;
        }
    }
    return NSNotFound;
}

}  // namespace gui
