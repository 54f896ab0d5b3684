/*
 * Writes the selected rows of tables and outlines to the clipboard, corrects drop targets in
 * outlines, and runs a list whose entries each show a view of their own. Both forms of copying
 * reduce the selection to the first cell of each row, put the rows in order and leave the text to
 * CopyRows. In the collection, an entry's row is also its item's index in mItems, and selection
 * changes find their items by it, so entries must come through appendItem and keep their order.
 */
#include "GUI/additions/item_views.h"

#include <QApplication>
#include <QClipboard>
#include <QHeaderView>
#include <QTableView>
#include <QTreeView>
#include <algorithm>
#include <set>

#include "GUI/additions/view_additions.h"

namespace gui {

namespace {

QString HeaderLine(const QHeaderView& header) {
    QString line;
    for (int place = 0, written = 0; place < header.count(); ++place) {
        // Columns come in the order on the screen, which differs from the model's once one has
        // been moved.
        const int column = header.logicalIndex(place);
        if (!header.isSectionHidden(column)) {
            line += header.model()->headerData(column, Qt::Horizontal).toString();
            line += written++ < header.count() - 1 ? "\t" : "";
        }
    }
    return line;
}

QString RowLine(const QHeaderView& header, const QModelIndex& row) {
    QString line;
    for (int place = 0; place < header.count(); ++place) {
        const int column = header.logicalIndex(place);
        if (header.isSectionHidden(column)) {
            continue;
        }
        const QModelIndex cell = row.siblingAtColumn(column);
        // A cell with only a picture or a check box gets no quotes, while one without any data
        // counts as an empty text.
        const bool isText = cell.data().isValid() || !(cell.data(Qt::DecorationRole).isValid() ||
                                                       cell.data(Qt::CheckStateRole).isValid());
        if (isText) {
            line += '"' + cell.data().toString() + '"';
        }
        // Below a header line a picture still takes its tab, so that the texts after it stay under
        // their titles.
        if (place < header.count() - 1 && (isText || !header.isHidden())) {
            line += '\t';
        }
    }
    return line;
}

// The first cells of the selected rows. Those of a table come from top to bottom.
std::set<QModelIndex> SelectedRows(const QAbstractItemView& view) {
    std::set<QModelIndex> rows;
    if (view.model() != nullptr) {
        for (const QModelIndex& cell : view.selectionModel()->selectedIndexes()) {
            rows.insert(cell.siblingAtColumn(0));
        }
    }
    return rows;
}

void CopyRows(const QAbstractItemView& view, const QHeaderView& header,
              const QModelIndexList& rows) {
    if (view.model() == nullptr) {
        return;
    }
    // Tested before the empty selection, so a table of views empties the clipboard even when
    // nothing is selected. In other tables an empty selection leaves the clipboard as it was.
    if (view.indexWidget(view.model()->index(0, 0, view.rootIndex())) != nullptr) {
        QApplication::clipboard()->setText("");
        return;
    }
    if (rows.isEmpty()) {
        return;
    }
    QStringList lines;
    if (!header.isHidden()) {
        lines << HeaderLine(header);
    }
    for (const QModelIndex& row : rows) {
        lines << RowLine(header, row);
    }
    QApplication::clipboard()->setText(lines.join('\n'));
}

bool ShowsChildren(const QTreeView& outline, QModelIndex item) {
    // The item itself must be open too, not just its ancestors. The root counts as open.
    for (; item.isValid() && item != outline.rootIndex(); item = item.parent()) {
        if (!outline.isExpanded(item)) {
            return false;
        }
    }
    return true;
}

}  // namespace

void copy(const QTableView& table) {
    const std::set<QModelIndex> rows = SelectedRows(table);
    CopyRows(table, *table.horizontalHeader(), {rows.begin(), rows.end()});
}

void copy(const QTreeView& outline) {
    const std::set<QModelIndex> selected = SelectedRows(outline);
    QModelIndexList rows;  // from top to bottom, without those in closed branches
    // Indexes sort by their row within the parent, which isn't the order on the screen. Walking
    // down with indexBelow gives that order and passes over closed branches. Without a model the
    // selection is empty, and the model isn't touched here.
    QModelIndex row =
        selected.empty() ? QModelIndex() : outline.model()->index(0, 0, outline.rootIndex());
    for (; row.isValid(); row = outline.indexBelow(row)) {
        if (selected.contains(row)) {
            rows << row;
        }
    }
    CopyRows(outline, *outline.header(), rows);
}

void setDropOnItemForProposedItem(const QTreeView& outline, DropTarget_t& proposal) {
    if (proposal.childIndex < 0 || proposal.item == outline.rootIndex() ||
        !ShowsChildren(outline, proposal.item)) {
        return;
    }
    // Child index 3 gives child 2, and index 0 gives child 0, as nothing is above it. Without
    // children the proposal stays.
    const QModelIndex above =
        outline.model()->index(std::max(proposal.childIndex - 1, 0), 0, proposal.item);
    if (above.isValid()) {
        proposal = {above, DropTarget_t::cOnItem};
    }
}

CollectionView_t::CollectionView_t(QWidget* parent) : QListWidget(parent) {
    setViewMode(IconMode);
    // Icon mode by itself would let the user drag the items about.
    setMovement(Static);
    setResizeMode(Adjust);
    setSelectionMode(ExtendedSelection);
}

CollectionView_t::~CollectionView_t() = default;

void CollectionView_t::appendItem(std::unique_ptr<CollectionViewItem_t> item) {
    auto* entry = new QListWidgetItem(this);
    // The entry takes the size that the view has now, so the view must be sized before it is
    // appended.
    entry->setSizeHint(item->view()->size());
    setItemWidget(entry, item->view());
    item->mCollectionView = this;
    mItems.push_back(std::move(item));
}

QRect CollectionView_t::frameForItemAtIndex(int index) const {
    return visualItemRect(item(index));
}

QObject* CollectionView_t::representedObjectForView(const QWidget* view) const {
    const auto found = std::ranges::find(mItems, view, &CollectionViewItem_t::view);
    return found == mItems.end() ? nullptr : (*found)->representedObject();
}

bool CollectionView_t::hasItemViewAtScreenPoint(const QPoint& point) const {
    // indexAt expects a point in the viewport, so the viewport's origin on the screen is taken
    // off.
    return indexAt(point - convertPointToScreen(*viewport(), {})).isValid();
}

void CollectionView_t::setSelectionIndexes(const std::vector<int>& indexes, bool notifyRepObject) {
    QItemSelection selection;
    for (const int index : indexes) {
        selection.select(model()->index(index, 0), model()->index(index, 0));
    }
    // The selection model calls selectionChanged before select returns, so the flag has to be set
    // around that call. Afterwards it is false, even if setIgnoreSelectionChanges had set it.
    mIgnoreSelectionChanges = !notifyRepObject;
    selectionModel()->select(selection, QItemSelectionModel::ClearAndSelect);
    mIgnoreSelectionChanges = false;
}

void CollectionView_t::selectionChanged(const QItemSelection& selected,
                                        const QItemSelection& deselected) {
    QListWidget::selectionChanged(selected, deselected);
    // Items learn of each change even while changes are ignored; an override of setSelected has to
    // ask the collection for the flag.
    for (const QModelIndex& index : deselected.indexes()) {
        itemAtIndex(index.row()).setSelected(false);
    }
    for (const QModelIndex& index : selected.indexes()) {
        itemAtIndex(index.row()).setSelected(true);
    }
}

}  // namespace gui
