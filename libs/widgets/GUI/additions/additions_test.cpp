#include <QButtonGroup>
#include <QClipboard>
#include <QLineEdit>
#include <QMenu>
#include <QTabWidget>
#include <QTableWidget>
#include <QTimer>
#include <QTreeWidget>

#include "GUI/additions/fit_alert.h"
#include "GUI/additions/item_views.h"
#include "GUI/additions/popover.h"
#include "GUI/additions/text_fitting.h"
#include "GUI/additions/utilities.h"
#include "GUI/additions/view_additions.h"
#include "GUI/additions/web_view.h"
#include "base/metadata.h"
#include "support/control_test.h"

namespace {

using gui::GUIUtilities;
using Additions = ControlTest;

const QString cLongText = "A rather long text that will not fit into one narrow line at all";

TEST_F(Additions, FramesKeepTheEdgesThatAreAskedFor) {
    const QRectF old(10, 20, 30, 40);
    EXPECT_EQ(QRectF(5, 13, 35, 47), GUIUtilities::frameFromOldFrame(old, {35, 47}, 0));
    EXPECT_EQ(QRectF(10, 20, 35, 47), GUIUtilities::frameFromOldFrame(old, {35, 47}, 0x11));
    EXPECT_EQ(QRectF(8, 17, 35, 47), GUIUtilities::frameFromOldFrame(old, {35, 47}, 10));

    QWidget window;
    QLabel label("Text", &window);
    label.setGeometry(100, 50, 200, 80);
    gui::sizeToFitWithAlignment(label, 0, 3, 1);
    EXPECT_EQ(QPoint(299, 50), label.geometry().topRight());
    EXPECT_EQ(label.sizeHint() + QSize(6, 2), label.size());
}

TEST_F(Additions, ReadsHexadecimalColours) {
    for (const char* green : {"00FF00", " 0xff00 rest", "AB00ff00"}) {
        EXPECT_EQ(QColor(Qt::green), GUIUtilities::colorFromHexString(green)) << green;
    }
    for (const char* black : {"", "#00FF00", "xyz"}) {
        EXPECT_EQ(QColor(Qt::black), GUIUtilities::colorFromHexString(black)) << black;
    }
}

TEST_F(Additions, ReplacesOnceOnEveryTab) {
    QTabWidget tabs;
    auto* shown = new QLabel("a-a");
    auto* hidden = new QLineEdit("a");
    tabs.addTab(shown, "1");
    tabs.addTab(hidden, "2");
    GUIUtilities::replaceOccurencesOf("a", "aa", tabs);
    EXPECT_EQ("aa-aa", shown->text());
    EXPECT_EQ("aa", hidden->text());
}

TEST_F(Additions, KnowsEditableText) {
    QLineEdit field;
    EXPECT_TRUE(GUIUtilities::isObjectEditableText(&field));
    field.setReadOnly(true);
    EXPECT_FALSE(GUIUtilities::isObjectEditableText(&field));
    EXPECT_FALSE(GUIUtilities::isObjectEditableText(nullptr));

    struct Form_t : gui::WebView_t {
        std::optional<gui::WebElement_t> activeElement() const override { return element; }
        gui::WebElement_t element{"INPUT", "Text"};
    } form;
    EXPECT_TRUE(GUIUtilities::isObjectEditableText(form.viewport()));
    form.element.type = "checkbox";
    EXPECT_FALSE(GUIUtilities::isObjectEditableText(&form));
}

TEST_F(Additions, TextShrinksUntilItFitsButNotBelowTheMinimum) {
    QLabel label;
    label.resize(200, 30);
    gui::setAutoSizedTitle(label, "Go", {}, 14, 6, 0);
    EXPECT_NEAR(13.9, label.font().pointSizeF(), 1e-4);
    gui::setAutoSizedTitle(label, "Go", {}, 14, 6, 500);
    EXPECT_EQ(6, label.font().pointSizeF());

    label.setText(cLongText.left(30));
    gui::autosizeFontWithMaximumFontSize(label, 30, 2, true);
    EXPECT_FALSE(gui::isTextClipping(label, true));
    EXPECT_GT(label.font().pointSizeF(), 5);

    QTextEdit view;
    gui::setAutoSizedStringValue(view, cLongText, {0, 0, 100, 5}, 4);
    EXPECT_EQ(4, QTextCursor(view.document()).charFormat().fontPointSize());

    const int height = gui::wrappedTextHeight(cLongText, label.font(), 100);
    EXPECT_TRUE(GUIUtilities::willStringFit(cLongText, label.font(), QRect(0, 0, 132, height)));
    EXPECT_FALSE(
        GUIUtilities::willStringFit(cLongText, label.font(), QRect(0, 0, 132, height - 1)));
}

TEST_F(Additions, PlacesFadesAndDisablesSubviews) {
    QWidget view;
    view.resize(100, 100);
    QLabel label("Text", &view);
    label.resize(40, 20);
    gui::centerSubview(view, label);
    auto* button = new QPushButton;
    button->resize(30, 10);
    gui::addSubviewBelowSiblingViews(view, *button);
    EXPECT_EQ(QPoint(30, 30), label.pos());
    EXPECT_EQ(QPoint(0, 90), button->pos());

    gui::setSubviewsEnabled(view, false);
    EXPECT_TRUE(label.isEnabled());
    EXPECT_NE(view.palette().windowText(), label.palette().windowText());
    EXPECT_FALSE(button->isEnabled());

    button->hide();
    Show(view);
    GUIUtilities::crossFadeView(label, *button);
    EXPECT_TRUE(button->isVisible() && !label.isVisible());

    QMenu menu;
    menu.addAction("Ours");
    menu.addAction("System's")->setObjectName("_services");
    gui::setAllItemsEnabled(menu, false);
    EXPECT_TRUE(!menu.actions()[0]->isEnabled() && menu.actions()[1]->isEnabled());
}

TEST_F(Additions, CopiesSelectedRows) {
    QTableWidget table(3, 2);
    table.setHorizontalHeaderLabels({"Name", "Height"});
    for (int cell = 0; cell < 6; ++cell) {
        table.setItem(cell / 2, cell % 2, new QTableWidgetItem(QString::number(cell)));
    }
    QApplication::clipboard()->setText("before");
    gui::copy(table);
    EXPECT_EQ("before", QApplication::clipboard()->text());
    table.item(2, 0)->setSelected(true);
    table.item(0, 0)->setSelected(true);
    gui::copy(table);
    EXPECT_EQ("Name\tHeight\n\"0\"\t\"1\"\n\"4\"\t\"5\"", QApplication::clipboard()->text());
    table.setCellWidget(0, 0, new QLabel);
    gui::copy(table);
    EXPECT_EQ("", QApplication::clipboard()->text());
}

TEST_F(Additions, DropsOntoTheChildAboveWhereItIsShown) {
    QTreeWidget outline;
    auto* folder = new QTreeWidgetItem(&outline);
    for (int child = 0; child < 5; ++child) {
        new QTreeWidgetItem(folder);
    }
    const gui::DropTarget_t proposed{outline.model()->index(0, 0), 3};
    gui::DropTarget_t target = proposed;
    gui::setDropOnItemForProposedItem(outline, target);
    EXPECT_EQ(proposed, target);
    folder->setExpanded(true);
    gui::setDropOnItemForProposedItem(outline, target);
    EXPECT_EQ((gui::DropTarget_t{outline.model()->index(2, 0, proposed.item), -1}), target);
}

TEST_F(Additions, APopoverGrowsWithItsText) {
    auto* content = new QWidget;
    content->resize(120, 30);
    auto* label = new QLabel(cLongText, content);
    label->setWordWrap(true);
    label->setGeometry(10, 10, 100, 10);
    gui::Popover_t popover(content);
    popover.resizeToFitTextField();
    EXPECT_EQ(QSize(120, 20 + label->heightForWidth(100)), popover.size());
}

TEST_F(Additions, TextThatDoesNotFitIsReportedOneAlertAtATime) {
    struct Monitor_t : gui::GUIDebugMonitorProtocol {
        bool guiDebugIsAlerting() const override { return isAlerting; }
        void setGuiDebugIsAlerting(bool value) override { isAlerting = value; }
        bool isAlerting = true;
    } monitor;
    gui::GUIFitAlertTextField field;
    field.debugMonitor = &monitor;
    field.setWordWrap(true);
    field.setStringValue(cLongText);
    field.resize(100, field.heightForWidth(100));
    QTest::qWait(10);
    EXPECT_TRUE(field.doesFit);

    field.resize(100, field.height() - 1);
    field.testFit();
    ASSERT_EQ(base::system::AppMetaData().IsRelease(), field.doesFit);
    if (field.doesFit) {
        return;
    }
    EXPECT_FALSE(field.alertIsUp);
    EXPECT_EQ(QColor(Qt::red), Pixel(field, 1, 1));

    bool wasAlerted = false;
    QTimer reader;
    reader.callOnTimeout([&] {
        if (QWidget* alert = QApplication::activeModalWidget()) {
            wasAlerted = field.alertIsUp && monitor.isAlerting;
            alert->findChild<QPushButton*>()->click();
        }
    });
    reader.start(10);
    monitor.isAlerting = false;
    EXPECT_TRUE(WaitUntil([&] { return wasAlerted && !monitor.isAlerting; }));
}

}  // namespace
