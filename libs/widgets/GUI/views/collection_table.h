#pragma once

#include <QAbstractScrollArea>
#include <QMenu>
#include <QMimeData>
#include <QMouseEvent>
#include <QTimer>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "GUI/additions/item_views.h"
#include "GUI/views/index_set.h"

namespace gui {

class CollectionTableView;

// Paints one item into its cell. An empty one paints nothing.
using TableCellView_t = std::function<void(QPainter& painter, const QRect& cell)>;

class CollectionTableViewItem {
public:
    virtual ~CollectionTableViewItem() = default;
    virtual TableCellView_t makeTableCellView(const CollectionTableView& table) const = 0;
    virtual bool isGroupHeader() const = 0;
    virtual double viewHeight() const = 0;
};

// A placeholder, which logs it when it is asked about itself.
class CollectionTableViewEmptyItem : public CollectionTableViewItem {
public:
    TableCellView_t makeTableCellView(const CollectionTableView&) const override { return {}; }
    bool isGroupHeader() const override;
    double viewHeight() const override;
};

// All indexes here are item indexes.
class CollectionTableViewDelegate {
public:
    using Item_t = CollectionTableViewItem;
    using Items_t = std::vector<std::shared_ptr<const Item_t>>;

    virtual ~CollectionTableViewDelegate() = default;

    virtual const Items_t* tableItems() const = 0;  // null leaves the layout as it is
    virtual QSize itemViewSize() const = 0;
    virtual bool isItemGroupHeader(const Item_t& item) const = 0;
    virtual double heightOfRowBeginningWith(const Item_t& item) const { return item.viewHeight(); }

    // No answer lets a plain click select, but not the click that asks for a menu.
    virtual std::optional<bool> canSelectIndexes(const IndexSet_t&) { return std::nullopt; }
    virtual std::unique_ptr<QMenu> menuForSelectedIndexes(const IndexSet_t&, const QInputEvent&) {
        return nullptr;
    }
    virtual bool takesDoubleClicks() const { return false; }
    virtual void doubleClickedIndex(std::size_t) {}

    // Without data nothing is dragged. `offset` is the place of the pointer in the picture.
    virtual std::unique_ptr<QMimeData> dragDataForSelectedIndexes(const IndexSet_t&) { return {}; }
    virtual bool selectionContainsMissingObjects(const IndexSet_t&) { return false; }
    virtual std::optional<QPixmap> dragImageForSelectedIndexes(const IndexSet_t&,
                                                               const QMouseEvent&,
                                                               QPoint& /*offset*/) {
        return std::nullopt;
    }
    virtual QObject* collectionItemsMenuController() { return nullptr; }
};

// Shows a list of items as a grid, as many side by side as fit; a group header has a row of its
// own.
//
// An item index is a position in the delegate's list. The display list has the same items with
// fillers around the headers; a display index is column + row * columnCount(). NSNotFound stands
// for no item.
//
// Ranges and arrow keys work from the ends of the selection. Without one an arrow key selects the
// first item, or that beside the header that was clicked.
class CollectionTableView : public QAbstractScrollArea {
public:
    explicit CollectionTableView(QWidget* parent = nullptr);

    void setDelegate(CollectionTableViewDelegate* delegate) { mDelegate = delegate; }
    CollectionTableViewDelegate* collectionTableViewDelegate() const;  // logs it when there is none

    void reloadData();  // clears the selection too
    void layoutTable();

    int displayWidth() const;
    std::size_t columnCount() const { return mColumnCount > 0 ? mColumnCount : fittingColumns(); }
    std::size_t rowCount() const { return mRowTops.size() - 1; }
    const std::vector<std::size_t>& tableViewItems() const { return mDisplayList; }  // item indexes
    std::size_t itemIndexForColumn(std::size_t column, std::size_t row) const;
    std::size_t tableViewItemIndexForColumn(std::size_t column,
                                            std::size_t row) const;  // no header
    std::size_t columnForItemIndex(std::size_t item) const;
    std::size_t rowForItemIndex(std::size_t item) const;
    std::size_t itemIndexAtPoint(const QPoint& screenPoint) const;
    QRect frameForItemIndex(std::size_t item) const;  // in the viewport
    TableCellView_t tableCellViewAtIndex(std::size_t item) const;
    void scrollRowToVisible(std::size_t row);

    const IndexSet_t& selectedItemIndexes() const { return mSelection; }
    void selectItemsWithIndexSet(IndexSet_t items);
    void selectOneIndex(std::size_t item) { selectItemsInclusivelyFromIndex(item, item); }
    void selectItemsInclusivelyFromIndex(std::size_t first, std::size_t last);  // without headers
    void selectControlClickAtIndex(std::size_t item);  // keeps a selection that has the item
    void deselectAll();

    bool canDragRowsAtPoint(const QPoint& viewportPoint) const;
    // For more than one item it puts their number on the picture.
    static QPixmap overlayDragImage(QPixmap image, std::size_t selectedItemCount);

    bool allowsMultipleSelection = false;
    bool allowsEmptySelection = true;
    bool commandClickDefault = false;  // every click toggles
    QSize intercellSpacing{3, 2};

private:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;

    std::size_t fittingColumns() const;
    void rebuildDisplayTableContents(const CollectionTableViewDelegate::Items_t& items);
    void updateScrollBar();
    std::size_t itemCount() const { return mDisplayIndexes.size(); }
    bool isHeader(std::size_t item) const;
    std::size_t rowAt(int viewportY) const;
    std::size_t itemAt(const QPoint& viewportPoint) const;

    void clearSelectionState();
    void click(std::size_t item, bool toggles, bool extends);
    void toggle(std::size_t item);
    std::size_t currentItem() const;  // the one among the selected that has the focus
    void showMenuAt(const QInputEvent& event, const QPoint& viewportPoint);
    void showMenuBesideSelection(const QInputEvent& event);
    void showMenu(const QInputEvent& event, const QPoint& viewportPoint);
    QPixmap dragImage(const QMouseEvent& event, QPoint& offset);

    // Where an arrow key leads, past all headers; NSNotFound at the edge.
    std::size_t itemAbove(std::size_t item) const;
    std::size_t itemBelow(std::size_t item) const;
    std::size_t itemBefore(std::size_t item) const;
    std::size_t itemAfter(std::size_t item) const;

    CollectionTableViewDelegate* mDelegate = nullptr;
    std::size_t mColumnCount = 0;
    int mColumnWidth = 0;
    std::vector<std::size_t> mDisplayList;
    std::vector<std::size_t> mDisplayIndexes;  // of each item
    std::vector<std::size_t> mHeaders;         // item indexes, ascending
    std::vector<int> mRowTops{0};              // and the bottom of the last row
    int mLastWidth = 0;
    QTimer mLayoutTableTimer;

    IndexSet_t mSelection;
    IndexSet_t mPreDragSelection;
    std::size_t mAnchor = NSNotFound;  // last clicked or reached by a key; perhaps a header
    std::optional<QPoint> mDragStart;
};

// Paints the frames behind the selected items of one row.
class CollectionTableRowView {
public:
    void drawSelectedViewItemBackground(QPainter& painter) const;
    void drawSelectionForColumn(QPainter& painter, std::size_t column) const;

    const CollectionTableView& tableView;
    std::size_t rowIndex;
};

// A collection in which a click on empty space does nothing. The subviews of an item's view get no
// clicks.
class Base_NoEmptySelectionCollectionView : public CollectionView_t {
public:
    using CollectionView_t::CollectionView_t;
    QWidget* hitTest(const QPoint& viewportPoint) const;

private:
    bool viewportEvent(QEvent* event) override;
};

}  // namespace gui
