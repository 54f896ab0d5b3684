/*
 * Puts the result list, the tables, the scroll views and the collection items through simulated
 * input and compares what they report, select or paint. The ResultList fixture is itself the
 * list's delegate: each callback appends a word to one string, which the tests compare. The list
 * is opened for a line edit that keeps the focus, so keys are pressed on that field and not on the
 * list. The later tests build their own widgets and share no state through a fixture of this file.
 */
#include <QClipboard>
#include <QLineEdit>
#include <QScreen>
#include <QScrollBar>

#include "GUI/tables/result_list.h"
#include "GUI/tables/row_views.h"
#include "support/control_test.h"

namespace {

class ResultList : public ControlTest, public gui::GUIResultTableDelegateProtocol {
protected:
    ResultList() { Show(mField); }

    // Fills the list before showing it, and lets pending events run so that sizes and focus are
    // settled. The field must still have the focus afterwards, since Keys() types into it.
    void Open(std::size_t count, const QPoint& point = {50, 60}) {
        mList.setValues({count, QTextDocumentFragment::fromPlainText("A result")});
        mList.showAtPoint(point, mField);
        QApplication::processEvents();
        EXPECT_TRUE(mField.hasFocus());
    }
    // What the owner hears.
    std::string Keys(std::initializer_list<Qt::Key> keys) {
        mList.makeTableFirstResponder();
        for (const Qt::Key key : keys) {
            Press(mField, key);
        }
        // Emptying the string here lets each call return only what its own keys caused.
        return std::exchange(mHeard, "");
    }

    bool rowSelected(int row) override {
        mHeard += "row " + std::to_string(row);
        // False keeps the list open after a row is chosen, so one test can send several series of
        // keys.
        return mCloses;
    }
    void moreSelected() override { mHeard += "more"; }
    void userCanceled() override { mHeard += "cancel"; }
    void upPressedOnFirstRow() override { mHeard += "up"; }

    QLineEdit mField;
    // Declared after the field it is shown for, so it is destroyed first.
    gui::GUIResultTableViewController mList{*this};
    std::string mHeard;
    bool mCloses = false;
};

TEST_F(ResultList, HangsBelowItsPointAsFarAsRowsAndScreenGo) {
    mList.setHasYelpResults(true);
    Open(3);
    EXPECT_EQ(QPoint(50, 60), mList.window().pos());
    // The five rows are three results, the one for more and the one for reviews.
    EXPECT_EQ(95, mList.window().height());
    mList.setValues({});
    EXPECT_EQ(0, mList.window().height());
    mList.close();
    // A list that had shrunk to nothing and was closed must come back when it is filled again.
    Open(3);
    EXPECT_TRUE(WindowOf(mList.window())->isVisible());
    mList.setHasYelpResults(false);
    mList.setShowMoreEnabled(false);
    Open(20);
    // If five rows take 95, twenty of the same height would take 380; the list stops growing
    // before that.
    EXPECT_EQ(209, mList.window().height());
    // Only 30 pixels are left below this point, so the list is cut to them and not moved up.
    Open(20, {50, mField.screen()->availableGeometry().height() - 30});
    EXPECT_EQ(30, mList.window().height());
}

TEST_F(ResultList, RowsHaveRoomForLargeLettersAndNamesForScreenReaders) {
    QApplication::setFont(QFont("DejaVu Sans", 20));
    mList.setHasYelpResults(true);
    Open(2);
    // Two results and the two extra rows make four, each at least one line of the large font high.
    EXPECT_GE(mList.window().height(), 4 * mList.window().fontMetrics().height());
    const QAbstractItemModel& rows = *mList.window().findChild<QTableView*>()->model();
    const char* const names[] = {"A result", "A result", "More…", "Reviews by"};
    for (int row = 0; row < 4; ++row) {
        EXPECT_EQ(names[row], rows.index(row, 0).data(Qt::AccessibleTextRole).toString());
    }
}

TEST_F(ResultList, TakesKeysFromTheParentUntilItIsLeft) {
    Open(3);
    // The first row is already selected when the table takes the keys, so two Downs lead from row
    // 0 to row 2.
    EXPECT_EQ("row 2", Keys({Qt::Key_Down, Qt::Key_Down, Qt::Key_Return}));
    EXPECT_EQ("row 0", Keys({Qt::Key_Down, Qt::Key_Up, Qt::Key_Tab}));
    mList.makeTableFirstResponder();
    Press(mField, Qt::Key_C, Qt::ControlModifier);
    EXPECT_EQ("\"A result\"", QApplication::clipboard()->text());
    // Up on row 0 reports "up" and ends the list's hold on the keys. The letter then lands in the
    // field, and Return is no longer heard as a choice.
    EXPECT_EQ("up", Keys({Qt::Key_Up, Qt::Key_A, Qt::Key_Return}));
    EXPECT_EQ("a", mField.text());
    EXPECT_TRUE(mList.window().isVisible());
    // Three Downs from row 0 lead past the results 0 to 2 to the row for more. Choosing it closes
    // the list although mCloses is false.
    EXPECT_EQ("more", Keys({Qt::Key_Down, Qt::Key_Down, Qt::Key_Down, Qt::Key_Enter}));
    EXPECT_FALSE(mList.window().isVisible());
    Open(3);
    EXPECT_EQ("cancel", Keys({Qt::Key_Escape}));
    EXPECT_FALSE(mList.window().isVisible());
}

TEST_F(ResultList, AClickChoosesButNoRowIsNoChoice) {
    mCloses = true;
    Open(3);
    // Nothing is selected yet, so this must add nothing; otherwise the string would hold more than
    // the "row 1" of the click.
    mList.rowSelected();
    Click(mList.window(), {10, 25});
    EXPECT_EQ("row 1", mHeard);
    EXPECT_FALSE(mList.window().isVisible());
}

using Tables = ControlTest;

TEST_F(Tables, ASelectionStaysOneRange) {
    QStringListModel rows({"a", "b", "c"});
    gui::GUIContiguousSelTableView table;
    table.setModel(&rows);
    Show(table);
    Click(*table.viewport(), table.visualRect(rows.index(0)).center());
    Click(*table.viewport(), table.visualRect(rows.index(2)).center(), Qt::ControlModifier);
    EXPECT_EQ(QModelIndexList{rows.index(0)}, table.selectionModel()->selectedIndexes());
    // The keys go on from row 0: two Ctrl+Down steps lead to row 2, where Space is tried with Ctrl
    // and without.
    for (const auto& [key, held] : {std::pair(Qt::Key_Down, Qt::ControlModifier),
                                    {Qt::Key_Down, Qt::ControlModifier},
                                    {Qt::Key_Space, Qt::ControlModifier},
                                    {Qt::Key_Space, Qt::NoModifier}}) {
        Press(table, key, held);
        const QItemSelection& selection = table.selectionModel()->selection();
        // The size counts ranges, not rows. Row 2 added apart from row 0 would make it 2.
        EXPECT_EQ(1, selection.size());
    }
    EXPECT_TRUE(table.selectionModel()->isSelected(rows.index(2)));
}

TEST_F(Tables, TheKeyboardCopiesTheirRowsAndCanLeaveThem) {
    QStringListModel rows({"a", "b"});
    QWidget window;
    gui::GUIContiguousSelTableView table(&window);
    QLineEdit next(&window);
    table.setModel(&rows);
    Show(window);
    table.setFocus();
    table.selectAll();
    Press(table, Qt::Key_C, Qt::ControlModifier);
    // The first line is the column's header, which Qt numbers from 1; the quoted rows follow.
    EXPECT_EQ("1\n\"a\"\n\"b\"", QApplication::clipboard()->text());
    Press(table, Qt::Key_Tab);
    EXPECT_EQ(&next, window.focusWidget());
}

TEST_F(Tables, TheWheelPassesThroughAndScrollsSideways) {
    gui::GUIHorizontalScrollView outer;
    auto* inner = new gui::GUIPassThroughScrollView;
    auto* content = new QWidget;
    // Larger than the inner view, which is larger than the outer one, so both have room to scroll
    // and a wrong receiver of the wheel would show.
    content->resize(2000, 2000);
    inner->setWidget(content);
    inner->resize(1000, 1000);
    outer.setWidget(inner);
    outer.resize(200, 200);
    Show(outer);
    Wheel(outer, {50, 50}, {0, -1});
    EXPECT_EQ(outer.horizontalScrollBar()->singleStep(), outer.horizontalScrollBar()->value());
    // Neither bar goes below 0, so a sum of 0 means that both stayed where they were.
    EXPECT_EQ(0, outer.verticalScrollBar()->value() + inner->verticalScrollBar()->value());
}

TEST_F(Tables, ItemsTellTheirObjectsUnlessThatIsIgnored) {
    // The item is given a QObject and finds setSelected() by a dynamic cast, so the object needs
    // both bases.
    struct Object_t : QObject, gui::GUISelectableItemRepresentedObject {
        void setSelected(bool value) override { selected = value; }
        bool selected = false;
    } object;
    gui::CollectionView_t collection;
    auto* view = new gui::GUISelectableItemView;
    view->resize(40, 40);
    collection.appendItem(std::make_unique<gui::GUISelectableCollectionViewItem>(view, &object));
    Show(collection);
    EXPECT_EQ(&object, collection.representedObjectForView(view));
    EXPECT_TRUE(collection.hasItemViewAtScreenPoint(view->mapToGlobal(QPoint(9, 9))));
    EXPECT_FALSE(collection.hasItemViewAtScreenPoint(view->mapToGlobal(QPoint(99, 9))));
    Click(*view, {9, 9});
    EXPECT_TRUE(view->selected() && object.selected);
    collection.setSelectionIndexes({}, false);
    // Clearing the selection this way reaches the view, while the object still holds the true from
    // the click.
    EXPECT_TRUE(!view->selected() && object.selected);
}

TEST_F(Tables, GroupedRowsAreClosedOnlyAtTheEndsOfTheirGroup) {
    using Row_t = gui::GUIGroupedTableRowView;
    // Each case names the row type and whether the red must touch the top and the bottom edge.
    const std::tuple<Row_t::Type_t, bool, bool> cases[] = {{Row_t::Type_t::Only, false, false},
                                                           {Row_t::Type_t::First, false, true},
                                                           {Row_t::Type_t::Middle, true, true},
                                                           {Row_t::Type_t::Last, true, false}};
    for (const auto& [type, reachesTop, reachesBottom] : cases) {
        QImage image = Filled(60, 30, Qt::white).toImage();
        QPainter painter(&image);
        Row_t(type, Qt::white, Qt::red, Qt::black, 5, Row_t::GridStyle_t::None)
            .drawSelectionInRect(painter, image.rect());
        // Column 30 is the middle of the image, away from any rounding at the corners.
        EXPECT_EQ(reachesTop, image.pixelColor(30, 0) == Qt::red);
        EXPECT_EQ(reachesBottom, image.pixelColor(30, 29) == Qt::red);
    }
}

}  // namespace
