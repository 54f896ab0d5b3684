#include <QCheckBox>
#include <QClipboard>
#include <QPushButton>
#include <QStringListModel>
#include <QTimer>
#include <QTreeWidget>

#include "AFX/message_controller.h"
#include "AFX/tables.h"
#include "AFX/utilities.h"
#include "plat/defaults.h"
#include "plat/fs.h"
#include "plat/login_item.h"
#include "support/control_test.h"

namespace {

using afx::AFXMacUtils;
using Controls = ControlTest;

TEST_F(Controls, ASwitchedOffMessageGivesItsLastAnswer) {
    auto& defaults = plat::Defaults::Standard();
    afx::AFXDontShowAgainMsgController message(
        "K", {.text = "Send?", .button2 = "Keep & close", .rememberButtonChoice = true});
    EXPECT_FALSE(defaults.Get("K") || defaults.Get("KReturn"));
    for (const bool switchOff : {false, true}) {
        EXPECT_FALSE(message.isDisabled());
        QTimer::singleShot(0, [switchOff] {
            QWidget& window = *QApplication::activeModalWidget();
            Press(window, Qt::Key_Escape);
            window.close();
            EXPECT_TRUE(window.isVisible());
            if (switchOff) {
                Click(*window.findChild<QCheckBox*>(), {6, 10});
            }
            QPushButton& second = *window.findChildren<QPushButton*>().last();
            EXPECT_TRUE(second.shortcut().isEmpty() && second.text().contains("&&"));
            Click(second, {9, 9});
        });
        EXPECT_EQ(1001, message.runModal());
        EXPECT_EQ(plat::Value(1001), defaults.Get("KReturn"));
    }
    EXPECT_EQ(plat::Value(false), defaults.Get("K"));
    EXPECT_EQ(1001, message.runModal());
    EXPECT_EQ(1000, afx::AFXDontShowAgainMsgController("K", {}).runModal());
    defaults.Set("KReturn", "1001");
    EXPECT_EQ(1000, message.runModal());
    defaults.Set("K", "NO");
    EXPECT_FALSE(message.isDisabled());
}

TEST_F(Controls, ReturnEndsAnEditInPlace) {
    QStringListModel rows({"a", "b"});
    afx::AFXTableView table;
    table.setModel(&rows);
    Show(table);
    table.setCurrentIndex(rows.index(0));
    Type(table, "xy");
    Press(table, Qt::Key_Return);
    EXPECT_TRUE(WaitUntil([&] { return table.hasFocus() && rows.stringList()[0] == "xy"; }));
    EXPECT_EQ(0, table.currentIndex().row());
    Type(table, "z");
    Press(table, Qt::Key_Tab);
    EXPECT_EQ(1, table.currentIndex().row());
}

TEST_F(Controls, CopyTakesTheSelectedRowsOrTheTextThatIsEdited) {
    QTreeWidget tree;
    tree.setHeaderLabels({"Place", "Visits"});
    auto* const lakes = new QTreeWidgetItem(&tree, {"Lakes", "3"});
    new QTreeWidgetItem(lakes, {"Long Lake", "2"});
    auto* const woods = new QTreeWidgetItem(&tree, {"Woods", "0"});
    woods->setFlags(woods->flags() | Qt::ItemIsEditable);
    QAbstractItemModel& places = *tree.model();
    const auto copied = [](QWidget& window) {
        Press(window, Qt::Key_C, Qt::ControlModifier);
        return QApplication::clipboard()->text();
    };

    afx::AFXOutlineView outline;
    outline.setModel(&places);
    outline.setSelectionMode(QAbstractItemView::ExtendedSelection);
    Show(outline);
    outline.expandAll();
    outline.selectAll();
    EXPECT_EQ("Place\tVisits\n\"Lakes\"\t\"3\"\n\"Long Lake\"\t\"2\"\n\"Woods\"\t\"0\"",
              copied(outline));

    afx::AFXTableView table;
    table.setModel(&places);
    Show(table);
    table.selectAll();
    const QString all = "Place\tVisits\n\"Lakes\"\t\"3\"\n\"Woods\"\t\"0\"";
    EXPECT_EQ(all, copied(table));
    table.clearSelection();
    EXPECT_EQ(all, copied(table));
    table.setCurrentIndex(places.index(1, 0));
    Type(table, "Hills");
    Press(table, Qt::Key_A, Qt::ControlModifier);
    EXPECT_EQ("Hills", copied(table));
}

TEST_F(Controls, FitsWindowsAndSortsMenus) {
    const auto fitted = [](const QRectF& frame) {
        return AFXMacUtils::getFrameForDrawerFit({300, 1}, frame, {0, 0, 1440, 900});
    };
    EXPECT_EQ(QRectF(730, 5, 400, 9), fitted({1000, 5, 400, 9}));
    EXPECT_EQ(QRectF(100, 5, 400, 9), fitted({100, 5, 400, 9}));
    EXPECT_EQ(QRectF(0, 5, 1130, 9), fitted({-50, 5, 1400, 9}));

    AFXMacUtils::Items_t items;
    for (const int tag : {30, 4, 100}) {
        items.emplace_back(new QAction(QString::number(tag)))->setData(tag);
    }
    const auto byTag = AFXMacUtils::tagSortedMenuWithItems(items);
    EXPECT_EQ("4", byTag->actions().first()->text());
    EXPECT_EQ("100", items.back()->text());
    EXPECT_EQ("4", AFXMacUtils::alphabeticallySortedMenuWithItems(items)->actions().last()->text());
}

TEST_F(Controls, TheLoginItemIsAQuotedDesktopFile) {
    EXPECT_FALSE(afx::AFX_LoginItems::removeApplication());
    EXPECT_TRUE(afx::AFX_LoginItems::addApplication() && afx::AFX_LoginItems::isOpenAtLogin());
    EXPECT_TRUE(afx::AFX_LoginItems::removeApplication() && !afx::AFX_LoginItems::isOpenAtLogin());

    ASSERT_FALSE(plat::login_item::Add("odd", "/a b/$5%\\\nX=1"));
    std::string entry;
    plat::fs::ReadFile(std::string(getenv("XDG_CONFIG_HOME")) + "/autostart/odd.desktop", entry);
    EXPECT_TRUE(entry.ends_with(R"(Exec="/a b/\\$5%%\\\\\nX=1")"
                                "\n"))
        << entry;
    EXPECT_FALSE(plat::login_item::Exists("odd", "/a b"));
}

}  // namespace
