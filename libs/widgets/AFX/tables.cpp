#include "AFX/tables.h"

namespace afx {

void AFXTableDataSource::setStrings(const QStringList& strings) {
    beginResetModel();
    mStrings = strings;
    endResetModel();
}

int AFXTableDataSource::rowCount(const QModelIndex& parent) const {
    return parent.isValid() ? 0 : static_cast<int>(mStrings.size());
}

QVariant AFXTableDataSource::data(const QModelIndex& index, int role) const {
    if (role != Qt::DisplayRole || !index.isValid() || index.row() >= mStrings.size()) {
        return {};
    }
    return mStrings[index.row()];
}

}  // namespace afx
