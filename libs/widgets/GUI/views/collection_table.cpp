// The grid's layout and painting. Its selection and events are in collection_table_selection.cpp.
#include "GUI/views/collection_table.h"

#include <QMouseEvent>
#include <QScrollBar>
#include <algorithm>

#include "GUI/additions/painting.h"
#include "GUI/additions/view_additions.h"
#include "base/log.h"

namespace gui {

namespace {

constexpr std::chrono::milliseconds cRelayoutDelay{250};
constexpr int cScrollStep = 20;

void WarnOfCall(const char* method) {
    base::system::LogFormat(base::system::LogLevel::Warning,
                            "WARNING %s This probably shouldn't have been called!!!", method);
}

}  // namespace

bool CollectionTableViewEmptyItem::isGroupHeader() const {
    WarnOfCall("-[CollectionTableViewEmptyItem isGroupHeader]");
    return false;
}

double CollectionTableViewEmptyItem::viewHeight() const {
    WarnOfCall("-[CollectionTableViewEmptyItem viewHeight]");
    return 1;
}

CollectionTableView::CollectionTableView(QWidget* parent) : QAbstractScrollArea(parent) {
    setFrameShape(NoFrame);
    // A bar that is always there keeps the usable width, and so the number of columns, independent
    // of the number of rows.
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
    verticalScrollBar()->setSingleStep(cScrollStep);
    mLayoutTableTimer.setSingleShot(true);
    mLayoutTableTimer.callOnTimeout([this] { layoutTable(); });
}

CollectionTableViewDelegate* CollectionTableView::collectionTableViewDelegate() const {
    if (mDelegate == nullptr) {
        base::system::Log(base::system::LogLevel::Warning,
                          L"WARNING: CollectionTableView's delegate does not conform to the "
                          L"CollectionTableViewDelegate protocol");
    }
    return mDelegate;
}

void CollectionTableView::reloadData() {
    // The selection holds item indexes, which could mean other items in the new list, so it goes
    // before the layout.
    clearSelectionState();
    mPreDragSelection = {};
    layoutTable();
}

void CollectionTableView::layoutTable() {
    const auto* delegate = collectionTableViewDelegate();
    // Without a delegate or a list the old tables stay, and only the scroll bar and the picture
    // are refreshed.
    if (const auto* items = delegate != nullptr ? delegate->tableItems() : nullptr) {
        // Must be set before the rebuild, which uses it to decide where rows end.
        mColumnCount = fittingColumns();
        mColumnWidth = std::max(delegate->itemViewSize().width(), 0);
        rebuildDisplayTableContents(*items);
    }
    updateScrollBar();
    viewport()->update();
}

int CollectionTableView::displayWidth() const {
    return width() - verticalScrollBar()->sizeHint().width();
}

std::size_t CollectionTableView::itemIndexForColumn(std::size_t column, std::size_t row) const {
    // With 3 columns, column 1 of row 2 is display index 7. The last row may end early, hence the
    // check against the list's size; before the first layout there are no rows, so the answer is
    // NSNotFound.
    const std::size_t display = column + row * mColumnCount;
    return row < rowCount() && display < mDisplayList.size() ? mDisplayList[display] : NSNotFound;
}

std::size_t CollectionTableView::tableViewItemIndexForColumn(std::size_t column,
                                                             std::size_t row) const {
    const std::size_t item = itemIndexForColumn(column, row);
    // The result is a display index, not an item index.
    return item == NSNotFound || isHeader(item) ? NSNotFound : mDisplayIndexes[item];
}

std::size_t CollectionTableView::columnForItemIndex(std::size_t item) const {
    // Once there are items the column count is at least 1, so this never divides by zero.
    return item < itemCount() ? mDisplayIndexes[item] % mColumnCount : NSNotFound;
}

std::size_t CollectionTableView::rowForItemIndex(std::size_t item) const {
    return item < itemCount() ? mDisplayIndexes[item] / mColumnCount : NSNotFound;
}

std::size_t CollectionTableView::itemIndexAtPoint(const QPoint& screenPoint) const {
    return itemAt(viewport()->mapFromGlobal(screenPoint));
}

QRect CollectionTableView::frameForItemIndex(std::size_t item) const {
    if (item >= itemCount()) {
        return {};
    }
    const std::size_t row = rowForItemIndex(item);
    const int pitch = mColumnWidth + intercellSpacing.width();
    // With cells 100 wide and a spacing of 3, column 2 starts at 206. A header always lies in
    // column 0 and spans the viewport. The row tops have one entry more than there are rows, so
    // row + 1 exists for the last row too.
    const QRect frame(static_cast<int>(columnForItemIndex(item)) * pitch,
                      mRowTops[row] - verticalScrollBar()->value(),
                      isHeader(item) ? viewport()->width() : mColumnWidth,
                      mRowTops[row + 1] - mRowTops[row] - intercellSpacing.height());
    return QStyle::visualRect(layoutDirection(), viewport()->rect(), frame);
}

TableCellView_t CollectionTableView::tableCellViewAtIndex(std::size_t item) const {
    const auto* items = mDelegate != nullptr ? mDelegate->tableItems() : nullptr;
    // The delegate's list may have changed since the last layout, so an index must be within both.
    // Fillers, which are NSNotFound, get the empty view here.
    if (items == nullptr || item >= std::min(items->size(), itemCount())) {
        return {};
    }
    return (*items)[item]->makeTableCellView(*this);
}

void CollectionTableView::scrollRowToVisible(std::size_t row) {
    if (row < rowCount()) {
        const int least = mRowTops[row + 1] - viewport()->height();
        QScrollBar& bar = *verticalScrollBar();
        // For a row from 300 to 350 in a viewport 200 high, a value of 0 becomes 150 and one of
        // 400 becomes 300. For a row taller than the viewport its top wins.
        bar.setValue(std::min(std::max(bar.value(), least), mRowTops[row]));
    }
}

QPixmap CollectionTableView::overlayDragImage(QPixmap image, std::size_t selectedItemCount) {
    constexpr int cFontSize = 11;
    constexpr int cPadding = 5;
    if (image.isNull() || selectedItemCount < 2) {
        return image;
    }
    const QString text = QString::number(selectedItemCount);
    // The width grows with the digits: "12" gives 2 * 11 + 5 = 27, at a height of 16.
    QRectF badge(0, 0, static_cast<double>(text.size() * cFontSize + cPadding),
                 cFontSize + cPadding);
    badge.moveCenter(QRectF({}, image.deviceIndependentSize()).center());
    QFont font;
    font.setBold(true);
    font.setPixelSize(cFontSize);
    QPainter painter(&image);
    PaintShape(painter, Rounded(badge, badge.height() / 2), Qt::red);
    painter.setFont(font);
    painter.setPen(Qt::white);
    painter.drawText(badge, Qt::AlignCenter, text);
    // The painter must let go of the pixmap before it is returned.
    painter.end();
    return image;
}

void CollectionTableView::paintEvent(QPaintEvent* event) {
    QPainter painter(viewport());
    // Below the last row rowAt() gives rowCount(), so the end is capped and empty space paints no
    // rows.
    const std::size_t end = std::min(rowAt(event->rect().bottom()) + 1, rowCount());
    for (std::size_t row = rowAt(event->rect().top()); row < end; ++row) {
        // Comes before the cells, so that they are painted on top of the selection frame.
        CollectionTableRowView{*this, row}.drawSelectedViewItemBackground(painter);
        for (std::size_t column = 0; column < mColumnCount; ++column) {
            const std::size_t item = itemIndexForColumn(column, row);
            if (const TableCellView_t cell = tableCellViewAtIndex(item)) {
                // Keeps a pen, font or clip set by one cell from reaching the next.
                painter.save();
                cell(painter, frameForItemIndex(item));
                painter.restore();
            }
        }
    }
    PaintFocus(painter, *this,
               mSelection.empty() ? viewport()->rect() : frameForItemIndex(currentItem()),
               palette().base().color());
}

void CollectionTableView::resizeEvent(QResizeEvent* /*event*/) {
    updateScrollBar();
    // Only the width changes the columns. A running timer is not restarted, so during a long drag
    // the layout is renewed at intervals; it reads the width at that moment.
    if (width() != mLastWidth && !mLayoutTableTimer.isActive()) {
        mLayoutTableTimer.start(cRelayoutDelay);
    }
    mLastWidth = width();
}

std::size_t CollectionTableView::fittingColumns() const {
    const int itemWidth = mDelegate != nullptr ? mDelegate->itemViewSize().width() : 0;
    const int room = displayWidth();
    if (itemWidth <= 0 || room <= itemWidth) {
        return 1;
    }
    // One gap is counted for each column that would fit without gaps. With a room of 305, items
    // 100 wide and a spacing of 3 there are 3 gaps, and (305 - 9) / 100 leaves 2 columns.
    const int gaps = room / itemWidth * intercellSpacing.width();
    return static_cast<std::size_t>(std::max((room - gaps) / itemWidth, 1));
}

// Lays the items out in order and starts a row whenever the last one is full. With 3 columns, an
// item, a header and an item give the display list 0, -, -, 1, -, -, 2, where - is NSNotFound, and
// the display indexes 0, 3, 6.
void CollectionTableView::rebuildDisplayTableContents(
    const CollectionTableViewDelegate::Items_t& items) {
    mDisplayList.clear();
    mDisplayIndexes.clear();
    mHeaders.clear();
    mRowTops = {0};
    const auto fillRow = [this] { mDisplayList.resize(rowCount() * mColumnCount, NSNotFound); };
    for (const auto& item : items) {
        const bool isHeader = mDelegate->isItemGroupHeader(*item);
        if (isHeader) {
            // The item is not counted yet, so the count is its index. Added in this order, the
            // headers stay sorted for the binary search in isHeader().
            mHeaders.push_back(itemCount());
            // Ends the row before the header; the call further down ends the header's own. A full
            // row is left alone.
            fillRow();
        }
        if (mDisplayList.size() == rowCount() * mColumnCount) {
            // The first item sets the height for its whole row. At least 1 keeps the row tops
            // ascending, as the search in rowAt() needs.
            const int height = std::max(qRound(mDelegate->heightOfRowBeginningWith(*item)), 1);
            mRowTops.push_back(mRowTops.back() + height + intercellSpacing.height());
        }
        // This push raises itemCount(), so the next line's itemCount() - 1 is the index of this
        // item.
        mDisplayIndexes.push_back(mDisplayList.size());
        mDisplayList.push_back(itemCount() - 1);
        if (isHeader) {
            fillRow();
        }
    }
}

void CollectionTableView::updateScrollBar() {
    verticalScrollBar()->setPageStep(viewport()->height());
    verticalScrollBar()->setRange(0, std::max(mRowTops.back() - viewport()->height(), 0));
}

bool CollectionTableView::isHeader(std::size_t item) const {
    return std::ranges::binary_search(mHeaders, item);
}

std::size_t CollectionTableView::rowAt(int viewportY) const {
    const int y = viewportY + verticalScrollBar()->value();
    // Finds the first top beyond y; the row is the one before it. With tops 0, 50 and 100, y = 50
    // gives row 1, and y = 120 gives 2, which is rowCount() and no row. The spacing below a row
    // counts as part of it.
    const auto below = std::ranges::upper_bound(mRowTops, y);
    return y < 0 ? NSNotFound : static_cast<std::size_t>(below - mRowTops.begin() - 1);
}

std::size_t CollectionTableView::itemAt(const QPoint& viewportPoint) const {
    const int pitch = std::max(mColumnWidth + intercellSpacing.width(), 1);
    // Mirrors the point for right-to-left layouts, as frameForItemIndex() mirrors the cells. A
    // negative x would become a huge column, so the sign is tested before the column is used.
    const int x = QStyle::visualPos(layoutDirection(), viewport()->rect(), viewportPoint).x();
    const auto column = static_cast<std::size_t>(x / pitch);
    return x >= 0 && column < mColumnCount ? itemIndexForColumn(column, rowAt(viewportPoint.y()))
                                           : NSNotFound;
}

void CollectionTableRowView::drawSelectedViewItemBackground(QPainter& painter) const {
    for (std::size_t column = 0; column < tableView.columnCount(); ++column) {
        if (tableView.selectedItemIndexes().contains(
                tableView.itemIndexForColumn(column, rowIndex))) {
            drawSelectionForColumn(painter, column);
        }
    }
}

void CollectionTableRowView::drawSelectionForColumn(QPainter& painter, std::size_t column) const {
    constexpr double cMargin = 2.5;
    constexpr double cRadius = 6;
    const QRect cell = tableView.frameForItemIndex(tableView.itemIndexForColumn(column, rowIndex));
    // A place without an item has an empty frame, and nothing is painted there.
    if (!cell.isEmpty()) {
        PaintShape(painter, Rounded(Inset(cell, cMargin), cRadius), White(0.82f, 0.5f),
                   White(0.65f));
    }
}

QWidget* Base_NoEmptySelectionCollectionView::hitTest(const QPoint& viewportPoint) const {
    const QModelIndex index = indexAt(viewportPoint);
    return index.isValid() ? itemAtIndex(index.row()).view() : nullptr;
}

bool Base_NoEmptySelectionCollectionView::viewportEvent(QEvent* event) {
    // Qt sends this once a child is complete. When it is merely added, its own constructor may not
    // have run, and the cast could miss it.
    if (event->type() == QEvent::ChildPolished) {
        if (const auto* view = qobject_cast<QWidget*>(static_cast<QChildEvent*>(event)->child())) {
            for (QWidget* subview : subviews(*view)) {
                subview->setAttribute(Qt::WA_TransparentForMouseEvents);
            }
        }
    }
    const auto* mouse = dynamic_cast<const QMouseEvent*>(event);
    // Any mouse event off the items ends here, so the base class cannot take it as a reason to
    // drop the selection.
    const bool isOnNothing = mouse != nullptr && hitTest(mouse->position().toPoint()) == nullptr;
    return isOnNothing || CollectionView_t::viewportEvent(event);
}

}  // namespace gui
