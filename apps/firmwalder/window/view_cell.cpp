/*
 * Places the widget that is stored in a cell's data whenever the cell is painted, and gives its
 * size as the cell's hint; cells without one are drawn as usual.
 */
#include "firmwalder/window/view_cell.h"

#include <QAbstractScrollArea>

namespace app {

void KPViewCell::paint(QPainter* painter, const QStyleOptionViewItem& option,
                       const QModelIndex& index) const {
    auto* view = index.data(cViewRole).value<QWidget*>();
    if (view == nullptr) {
        QStyledItemDelegate::paint(painter, option, index);
        return;
    }
    // The cast requires that the delegate is used by a scroll area, as Qt's item views are.
    QWidget* control = static_cast<const QAbstractScrollArea*>(option.widget)->viewport();
    // Done once for a widget. Qt hides a widget that gets a new parent, hence the show.
    if (view->parentWidget() != control) {
        view->setParent(control);
        view->show();
    }
    view->setGeometry({option.rect.topLeft(), QSize(option.rect.width(), view->height())});
}

QSize KPViewCell::sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const {
    const auto* view = index.data(cViewRole).value<QWidget*>();
    return view != nullptr ? view->size() : QStyledItemDelegate::sizeHint(option, index);
}

}  // namespace app
