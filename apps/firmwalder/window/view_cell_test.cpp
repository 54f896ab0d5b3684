/*
 * Puts a widget into a table's cell and checks that it takes the cell's place and width but keeps
 * its height.
 */
#include "firmwalder/window/view_cell.h"

#include <QTableWidget>

#include "firmwalder/window/qt_test.h"

namespace {

class ViewCell : public PumpedQtTest {};

TEST_F(ViewCell, PutsAWidgetIntoItsCell) {
    QTableWidget table(2, 1);
    table.setItemDelegate(new app::KPViewCell(&table));
    table.setItem(1, 0, new QTableWidgetItem);
    auto* view = new QWidget;
    view->resize(500, 17);
    app::KPViewCell::setView(*table.item(1, 0), view);
    table.setColumnWidth(0, 80);
    table.show();
    // The widget gets its parent and place only when the cell is painted, so that has to be
    // awaited.
    ASSERT_TRUE(WaitUntil([&] { return view->isVisible(); }));
    const QRect cell = table.visualItemRect(table.item(1, 0));
    EXPECT_EQ(QRect(cell.topLeft(), QSize(cell.width(), 17)), view->geometry());
}

}  // namespace
