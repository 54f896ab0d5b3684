#pragma once

#include <QStyledItemDelegate>

namespace app {

// Lets cells of a list or table hold a widget. It has the place and width of its cell, and keeps
// its own height:
//
//     table.setItemDelegateForColumn(0, new KPViewCell(&table));
//     KPViewCell::setView(*table.item(0, 0), widget);
class KPViewCell : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    // The widget belongs to the table once it is shown there.
    template <typename Item>
    static void setView(Item& item, QWidget* view) {
        item.setData(cViewRole, QVariant::fromValue(view));
    }

    void paint(QPainter* painter, const QStyleOptionViewItem& option,
               const QModelIndex& index) const override;
    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override;

private:
    static constexpr int cViewRole = Qt::UserRole;
};

}  // namespace app
