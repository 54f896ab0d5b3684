#pragma once

#include <QAbstractItemView>

namespace app {

// A list or table in which the current row is always the selected one: neither a click beside the
// rows nor one with Ctrl on the selected row changes anything.
template <typename View>
class OneSelected : public View {
public:
    using View::View;

protected:
    QItemSelectionModel::SelectionFlags selectionCommand(const QModelIndex& index,
                                                         const QEvent* /*event*/) const override {
        return index.isValid() ? QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows
                               : QItemSelectionModel::NoUpdate;
    }
    // The keyboard may bring a current row into a list that had none.
    void currentChanged(const QModelIndex& current, const QModelIndex& previous) override {
        View::currentChanged(current, previous);
        this->selectionModel()->select(current, selectionCommand(current, nullptr));
    }
};

}  // namespace app
