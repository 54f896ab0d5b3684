/*
 * Tests the painted views and item delegates, mostly by comparing single pixels of what they paint
 * with the colours expected there. The tests set properties, then read colours, visibility or
 * event counts. Where clicks, pointer moves or visibility matter, the top widget is shown first.
 * Child widgets on the stack are declared after their parent, so they are destroyed first and the
 * parent doesn't delete them a second time.
 */
#include <QListWidget>
#include <QStandardItemModel>

#include "GUI/painted/mouse_views.h"
#include "GUI/painted/picture_views.h"
#include "GUI/painted/text_cells.h"
#include "GUI/views/base_views.h"
#include "support/control_test.h"

namespace {

using Painted = ControlTest;

const QColor cRed = Qt::red;

// Counts what its subviews let through.
struct Container_t : QWidget {
    // Presses and wheel turns share one count, since the test asks whether anything at all came
    // through.
    void mousePressEvent(QMouseEvent*) override { ++presses; }
    void wheelEvent(QWheelEvent*) override { ++presses; }
    void contextMenuEvent(QContextMenuEvent*) override { ++menus; }
    int presses = 0;
    int menus = 0;
};

TEST_F(Painted, AGradientStartsAtTheTopAndItsLinesLieInsideAStroke) {
    gui::GUIGradientView view;
    view.resize(40, 200);
    view.setLook({.startColorString = "FF0000"});
    EXPECT_GT(Pixel(view, 20, 0).red(), 250);
    EXPECT_LT(Pixel(view, 20, 199).red(), 5);
    // With a stroke set, the outermost pixel belongs to it, so the top line is looked for at y = 1
    // and the right one at x = 38 of 0 to 39.
    view.setLook({.strokeColor = Qt::blue, .topLineColor = cRed, .rightLineColorString = "00FF00"});
    EXPECT_EQ(cRed, Pixel(view, 20, 1));
    EXPECT_EQ(QColor(Qt::green), Pixel(view, 38, 100));
}

TEST_F(Painted, ProgressFillsClockwiseOrFromTheLeft) {
    gui::GUICircularProgressIndicator disc;
    disc.resize(60, 60);
    disc.setPercentage(0.25f);
    // The centre is (30, 30). A quarter covers the upper right, where (40, 20) lies, and leaves
    // the upper left and lower right unfilled.
    EXPECT_EQ(0, Pixel(disc, 40, 20).red());
    EXPECT_GT(std::min(Pixel(disc, 20, 20).red(), Pixel(disc, 40, 40).red()), 100);

    gui::CustomSquareProgressIndicator bar;
    bar.resize(200, 10);
    bar.setValue(25);
    // 25 percent of 200 pixels are 50, so x = 49 is the last filled column and x = 50 the first
    // empty one.
    EXPECT_EQ(bar.progressBarColor, Pixel(bar, 49, 5));
    EXPECT_EQ(bar.backgroundColor, Pixel(bar, 50, 5));
    // A maximum of 0 leaves no range to divide by, and the bar has to come out empty.
    bar.setMaximum(0);
    EXPECT_EQ(bar.backgroundColor, Pixel(bar, 0, 5));
}

TEST_F(Painted, DividersAndScrollersTakeColoursThatAreSetLater) {
    gui::GUIGradientSplitView split;
    split.addWidget(new QWidget);
    split.addWidget(new QWidget);
    split.resize(100, 60);
    Show(split);
    // Paints once with the default colours, so that the next check fails if the divider kept them.
    split.grab();
    split.gradientStartColor = split.gradientEndColor = cRed;
    // QSplitter hides handle 0. Handle 1 is the one between the two widgets.
    EXPECT_EQ(cRed, Pixel(*split.handle(1), 4, 5));
    EXPECT_EQ(split.borderColor, Pixel(*split.handle(1), 0, 5));

    gui::CustomScroller scroller;
    scroller.resize(14, 100);
    scroller.backgroundColor = cRed;
    for (const QColor desktop : {QColor(240, 240, 240), QColor(45, 45, 45)}) {
        scroller.setPalette(QPalette(desktop));
        // Whatever is painted over the red ground may darken it on either desktop, but must not
        // bring in any green.
        EXPECT_TRUE(Pixel(scroller, 7, 50).red() > 100 && Pixel(scroller, 7, 50).green() == 0);
    }
}

TEST_F(Painted, APhotoIsCroppedAndActsOnADoubleClick) {
    QPixmap photo = Filled(300, 100, Qt::blue);
    QPainter(&photo).fillRect(100, 0, 100, 100, cRed);
    gui::GUIPhotoBox box;
    int actions = 0;
    box.action = [&](auto&) { ++actions; };
    box.setImage(photo);
    box.resize(58, 58);
    Show(box);
    // The shadow's margin of 4 leaves a 50 by 50 target, which shows the middle 100 by 100 of the
    // photo, all of it red. Squeezed in whole, the photo would be blue at x = 6.
    EXPECT_EQ(cRed, Pixel(box, 6, 30));
    Click(box, {9, 9});
    EXPECT_EQ(0, actions);
    DoubleClick(box, {9, 9});
    EXPECT_EQ(1, actions);
}

TEST_F(Painted, TheParallelogramLeansRightAndASwipeHidesItself) {
    gui::GUISkewedMaskedView view;
    view.resize(100, 40);
    QLabel content(&view);
    content.setPixmap(Filled(100, 40, cRed));
    Show(view);
    // The slant takes 20 pixels off the top left and bottom right corners. At y = 2 the left edge
    // lies at x = 19, and at y = 37 the right edge lies at about x = 81.
    EXPECT_TRUE(Pixel(view, 95, 2) == cRed && Pixel(view, 4, 37) == cRed);
    EXPECT_TRUE(Pixel(view, 4, 2) != cRed && Pixel(view, 95, 37) != cRed);

    gui::GUISwipeView swipe(&view);
    swipe.setGeometry(30, 10, 20, 20);
    swipe.swipeImage({}, {}, gui::eNoSwipe);
    EXPECT_FALSE(swipe.isVisible());
    swipe.swipeImage(Filled(5, 5, cRed), {}, gui::eSwipeLeft);
    // Comes during the first swipe and must be ignored. Otherwise the empty pictures would replace
    // the red one before the pixel is read.
    swipe.swipeImage({}, {}, gui::eSwipeLeft);
    EXPECT_EQ(cRed, Pixel(swipe, 1, 1));
    EXPECT_TRUE(WaitUntil([&] { return !swipe.isVisible(); }));
    swipe.swipeImage({}, {}, gui::eSwipeRight);  // ends in mid-flight
}

TEST_F(Painted, ViewsKeepOrPassOnTheMouse) {
    struct Log_t : gui::GUIEventViewProtocol {
        void mouseDown(const QMouseEvent& event) override { at = event.position(); }
        QPointF at;
    } log;
    Container_t window;
    gui::GUIEventView events(&window);
    gui::MouseTrapView trap(&window);
    gui::GUITextFieldAllowsMenu field(&window);
    gui::GUIShowOnHoverView hover(&window);
    QLabel shy("Shy", &hover);
    int y = 0;
    for (QWidget* view : std::initializer_list<QWidget*>{&events, &trap, &field, &hover}) {
        view->setGeometry(40, y += 30, 60, 25);
    }
    Show(window);
    // There is no delegate yet, so this click must neither crash nor reach the window, whose
    // counts are checked below.
    Click(events, {2, 3});
    events.delegate = &log;
    Click(events, {4, 5});
    EXPECT_EQ(QPointF(4, 5), log.at);
    Click(trap, {5, 5}, {}, Qt::RightButton);
    Wheel(trap, {5, 5}, {0, 120});
    // Checked before the field is clicked, because that click is meant to raise the menu count.
    EXPECT_EQ(0, window.presses + window.menus);
    Click(field, {5, 5}, {}, Qt::RightButton);
    EXPECT_EQ(1, window.menus);

    EXPECT_FALSE(shy.isVisible());
    QTest::mouseMove(WindowOf(window), hover.geometry().center());
    EXPECT_TRUE(shy.isVisible());
    // The point (5, 5) lies outside all four views, which start at x = 40 and y = 30.
    QTest::mouseMove(WindowOf(window), {5, 5});
    EXPECT_FALSE(shy.isVisible());
}

TEST_F(Painted, ProgressStaysInItsRowAndEditingBeginsBesideThePicture) {
    QListWidget list;
    list.setItemDelegate(new gui::ProgressCellDelegate_t(&list));
    list.addItems({"", " "});
    QListWidgetItem& busy = *list.item(0);
    busy.setData(Qt::DisplayRole,
                 QVariantMap{{"ProgressKey", 40}, {"ImageKey", Filled(8, 8, cRed)}});
    busy.setFlags(busy.flags() | Qt::ItemIsEditable);
    list.setFocusPolicy(Qt::NoFocus);
    list.resize(216, 100);
    Show(list);
    QWidget& rows = *list.viewport();
    // The picture's strip is 8 + 2 * 3 = 14 pixels at a screen scale of 1. With a frame one pixel
    // wide, 200 remain for the text, and 40 percent of them end the bar at x = 94, between the two
    // pixels read here.
    EXPECT_LT(Pixel(rows, 90, 8).red(), 170);
    EXPECT_GT(Pixel(rows, 98, 8).red(), 200);
    // The second item is a plain text, which counts as complete and gets no bar.
    EXPECT_EQ(QColor(Qt::white), Pixel(rows, 50, list.visualItemRect(list.item(1)).center().y()));
    list.editItem(&busy);
    EXPECT_EQ(14, list.findChild<QLineEdit*>()->x());
}

TEST_F(Painted, ProgressIsLegibleOnADarkDesktopAndHasAName) {
    QStandardItemModel items;
    items.appendRow(new QStandardItem);
    items.setData(items.index(0, 0), QVariantMap{{"NameKey", "Topo map"}, {"ProgressKey", 40}},
                  Qt::DisplayRole);
    gui::ProgressCellNames_t named;
    named.setSourceModel(&items);
    EXPECT_EQ("Topo map, 40 %", named.index(0, 0).data(Qt::AccessibleTextRole).toString());
    // A text that the model supplies itself takes precedence over the one made from the map.
    items.setData(items.index(0, 0), "A map", Qt::AccessibleTextRole);
    EXPECT_EQ("A map", named.index(0, 0).data(Qt::AccessibleTextRole).toString());

    QListView list;
    QPalette dark(QColor(45, 45, 45));
    dark.setColor(QPalette::Base, QColor(35, 35, 35));
    list.setPalette(dark);
    list.setItemDelegate(new gui::ProgressCellDelegate_t(&list));
    list.setModel(&named);
    list.resize(216, 100);
    Show(list);
    EXPECT_LT(Pixel(*list.viewport(), 180, 5).lightness(), 60);  // the track, under light letters
    // Mirrored, the bar grows from the right: x = 205 now lies in the finished part and x = 30 in
    // the track.
    list.setLayoutDirection(Qt::RightToLeft);
    EXPECT_LT(Pixel(*list.viewport(), 30, 5).lightness(), 60);
    EXPECT_GT(Pixel(*list.viewport(), 205, 5).lightness(), 120);
}

}  // namespace
