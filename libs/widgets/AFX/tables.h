#pragma once

#include <QAbstractListModel>
#include <QTableView>
#include <QTreeView>

#include "GUI/additions/item_views.h"

namespace afx {

// Return commits an edit, stays on its cell and leaves the keyboard with the view. Tab moves on as
// usual.
template <typename View>
class EditsInPlace_t : public View {
public:
    using View::View;

protected:
    void closeEditor(QWidget* editor, QAbstractItemDelegate::EndEditHint hint) override {
        const bool isReturn = hint == QAbstractItemDelegate::SubmitModelCache;
        View::closeEditor(editor, hint);
        if (isReturn) {
            View::setFocus();
        }
    }
};

using AFXTableView = EditsInPlace_t<gui::CopiesRows_t<QTableView>>;
using AFXOutlineView = EditsInPlace_t<gui::CopiesRows_t<QTreeView>>;

// A row for each string.
class AFXTableDataSource : public QAbstractListModel {
public:
    void setStrings(const QStringList& strings);
    int rowCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role) const override;

private:
    QStringList mStrings;
};

}  // namespace afx
