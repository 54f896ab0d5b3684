#include "GUI/navigation/navigation.h"

#include <QDir>
#include <QLabel>
#include <QMenu>
#include <QPushButton>
#include <random>

#include "GUI/additions/web_view.h"
#include "GUI/navigation/companions.h"
#include "GUI/navigation/containers.h"
#include "support/control_test.h"

namespace {

class Navigation : public ControlTest, public gui::GUINavigationDelegate {
protected:
    Navigation() {
        mNavigation.delegate = this;
        mNavigation.resize(300, 200);
        Show(mNavigation);
    }
    bool navigationShouldSwitchFrom(QWidget*, QWidget*) override { return mMayGoBack; }
    void navigationViewDidSwitchFrom(QWidget*, QWidget*) override { ++mSwitches; }

    gui::GUINavigationViewController mNavigation;
    QWidget mViews[3];
    bool mMayGoBack = true;
    int mSwitches = 0;
};

TEST_F(Navigation, GoesBackOnlyWhenItMay) {
    QPushButton& back = mNavigation.backButton();
    mViews[2].resize(40, 20);
    mNavigation.push(mViews[0], "First");
    EXPECT_FALSE(back.isVisible() || mNavigation.pop());
    mNavigation.push(mViews[1], "Second", &mViews[2]);
    mNavigation.push(mViews[1], "Again");
    EXPECT_EQ("First", back.text());
    EXPECT_TRUE(WaitUntil([&] { return mViews[2].isVisible() && !mViews[0].isVisible(); }));
    const QImage steady = back.grab().toImage();
    mNavigation.setIsModal(false);
    EXPECT_EQ(steady, back.grab().toImage());

    mNavigation.setIsModal(true);
    EXPECT_FALSE(mNavigation.pop() || mViews[2].isVisible());
    mNavigation.setIsModal(false);
    mMayGoBack = false;
    Click(back, {5, 5});
    EXPECT_EQ(&mViews[1], mNavigation.currentView());
    mMayGoBack = true;
    Click(back, {5, 5});
    EXPECT_EQ(&mViews[0], mNavigation.currentView());
    EXPECT_TRUE(WaitUntil([&] { return !back.isVisible() && mSwitches == 2; }));
}

TEST_F(Navigation, TheTitleIsToBeSeenBesideLongTitlesAndActionViews) {
    const QString longTitle = "All the routes that were ever planned for the summer";
    for (const Qt::LayoutDirection direction : {Qt::LeftToRight, Qt::RightToLeft}) {
        for (const int points : {9, 20}) {
            gui::GUINavigationViewController navigation;
            QWidget views[2];
            QPushButton action("Edit");  // which nobody has sized
            navigation.setLayoutDirection(direction);
            navigation.setFont(QFont("DejaVu Sans", points));
            navigation.resize(420, 200);
            Show(navigation);
            navigation.push(views[0], longTitle);
            navigation.push(views[1], "Details", &action);
            EXPECT_TRUE(WaitUntil([&] { return action.isVisible() && !views[0].isVisible(); }));
            const QPushButton& back = navigation.backButton();
            const QLabel& title = *navigation.findChild<QLabel*>();
            EXPECT_EQ("Details", title.text());
            EXPECT_GE(title.width(), title.fontMetrics().horizontalAdvance("Details"));
            EXPECT_GE(title.height(), title.fontMetrics().height());
            EXPECT_FALSE(title.geometry().intersects(back.geometry()));
            EXPECT_FALSE(title.geometry().intersects(action.geometry()));
            EXPECT_EQ(direction == Qt::LeftToRight, back.x() < action.x());
            EXPECT_NE(longTitle, back.text());
            EXPECT_EQ(longTitle, back.accessibleName());
            EXPECT_EQ(longTitle, back.toolTip());
        }
    }
}

TEST_F(Navigation, HastyChangesLeaveExactlyTheTopViewInPlace) {
    std::mt19937 random(7);
    for (int step = 0; step < 300; ++step) {
        QWidget& view = mViews[random() % 3];
        switch (random() % 5) {
            case 0:
                mNavigation.showNewBaseView(view, "Base", nullptr);
                break;
            case 1:
                mNavigation.pop();
                break;
            case 2:
                mNavigation.resize(200 + step, 200);
                break;
            default:
                mNavigation.push(view, "View");
        }
        QApplication::processEvents();
    }
    mNavigation.showNewBaseView(mViews[0], "Base", nullptr);
    mSwitches = 0;
    mNavigation.push(mViews[1], "Gone at once");
    mNavigation.pop();
    EXPECT_TRUE(WaitUntil([&] { return mSwitches == 2; }));
    EXPECT_TRUE(mViews[0].isVisible() && !mViews[1].isVisible() && !mViews[2].isVisible());
    EXPECT_EQ(QRect(0, 0, mNavigation.width(), 168), mViews[0].geometry());
    mNavigation.push(mViews[1], "Ends in mid-slide");
}

using Companions = ControlTest;

TEST_F(Companions, AContainerIsFilledByItsLatestView) {
    gui::GUIContainerViewController controller;
    QWidget first, second;
    controller.switchToView(&first);
    controller.view().resize(120, 80);
    Show(controller.view());
    controller.switchToView(&second);
    controller.switchToView(nullptr);
    EXPECT_EQ(QRect(0, 0, 120, 80), controller.subview()->geometry());
    EXPECT_TRUE(second.isVisible() && !first.isVisible());
}

TEST_F(Companions, ALabelIsAFieldWhileItIsEdited) {
    QWidget window;
    gui::GUIEditableLabel label(&window);
    label.setFont(QFont(label.font().family(), 13));
    Show(window);
    Click(label, {5, 5});
    EXPECT_TRUE(label.hasFrame() && label.font().pointSize() == 8);
    Press(label, Qt::Key_Return);
    EXPECT_TRUE(!label.hasFrame() && label.font().pointSize() == 13 && !label.hasFocus());
}

TEST_F(Companions, TabBeginsAnEditButAWindowThatOpensDoesNot) {
    QWidget window;
    gui::GUIEditableLabel label(&window);
    gui::GUIEditableLabel second(&window);
    QPushButton button(&window);
    label.resize(60, 30);
    label.setText("Sunday's walk over the hills to the sea");
    EXPECT_EQ(0, label.cursorPosition());  // from where a text too long for its field is shown
    Show(window);
    EXPECT_TRUE(button.hasFocus() && !label.hasFrame() && !second.hasFrame());
    Press(window, Qt::Key_Tab);
    EXPECT_TRUE(label.hasFocus() && label.hasFrame());
    Press(window, Qt::Key_End);
    Press(window, Qt::Key_Return);
    EXPECT_EQ(0, label.cursorPosition());
}

TEST_F(Companions, AnObserverHearsOnlyOfItsOwnWebView) {
    struct Observer_t : gui::WebViewObserverIntf_t {
        void WebViewLoaded(gui::WebView_t* view) override { loaded.push_back(view); }
        std::vector<gui::WebView_t*> loaded;
    };
    QFile page(QDir::home().filePath("page.html"));
    ASSERT_TRUE(page.open(QFile::WriteOnly) && page.write("<p>Hello") > 0 && page.flush());
    gui::WebView_t own, other;
    auto* observer = new Observer_t;
    const gui::GUIWebViewDelegate delegate(own, observer);
    other.setSource(QUrl::fromLocalFile(page.fileName()));
    own.setSource(QUrl::fromLocalFile(page.fileName()));
    EXPECT_EQ(std::vector{&own}, observer->loaded);
}

TEST_F(Companions, AMenuItemWithoutAnAlternatePictureKeepsItsOwn) {
    QMenu menu;
    gui::GUIAltImageMenuItem item("Item", "notif_icon_critical");
    menu.addAction(&item);
    gui::GUIAltImageMenuDelegate::sharedDelegate().becomeDelegateOf(menu);
    const QImage own = item.icon().pixmap(32).toImage();
    ASSERT_FALSE(own.isNull());
    menu.popup({});
    Press(menu, Qt::Key_Down);
    EXPECT_EQ(own, item.icon().pixmap(32).toImage());
    Press(menu, Qt::Key_Escape);
    EXPECT_EQ(own, item.icon().pixmap(32).toImage());
}

TEST_F(Companions, AMenuItemShowsItsAlternatePictureWhileItIsHighlighted) {
    const std::pair<const char*, QColor> pictures[] = {
        {"lake", Qt::blue}, {"lake-alt", Qt::cyan}, {"wood", Qt::green}};
    for (const auto& [name, color] : pictures) {
        ASSERT_TRUE(Filled(32, 32, color).save(QDir::home().filePath(name + QString(".png"))));
    }
    setenv("PLAT_RESOURCES", qPrintable(QDir::homePath()), true);
    QMenu menu, trips;
    trips.addAction("By boat");
    gui::GUIAltImageMenuItem item("Trips", "lake");
    item.setMenu(&trips);
    menu.addAction(&item);
    QAction* const other = menu.addAction("Other");
    gui::GUIAltImageMenuDelegate::sharedDelegate().becomeDelegateOf(menu);
    const auto shown = [&] { return Pixel(menu, 12, menu.actionGeometry(&item).center().y()); };
    menu.popup({});
    EXPECT_EQ(QColor(Qt::blue), shown());
    Press(menu, Qt::Key_Down);
    EXPECT_EQ(QColor(Qt::cyan), shown());
    Press(menu, Qt::Key_Right);
    EXPECT_TRUE(trips.isVisible() && trips.activeAction() != nullptr);
    EXPECT_EQ(QColor(Qt::cyan), shown());
    Press(trips, Qt::Key_Left);
    Press(menu, Qt::Key_Down);
    EXPECT_EQ(QColor(Qt::blue), shown());
    const auto point = [&](QPoint place) { QTest::mouseMove(WindowOf(menu), place); };
    point(menu.actionGeometry(other).center());
    point(menu.actionGeometry(&item).center());
    EXPECT_EQ(QColor(Qt::cyan), shown());
    point({menu.width() + 100, 0});
    EXPECT_EQ(QColor(Qt::blue), shown());
    item.setImage("wood");
    for (int step = 0; step < 2; ++step) {
        Press(menu, Qt::Key_Up);
        EXPECT_EQ(QColor(Qt::green), shown());
    }
}

TEST_F(Companions, SwitchingPicturesKeepsMenusTheirSizeAndLetsThemRest) {
    ASSERT_TRUE(Filled(32, 32, Qt::cyan).save(QDir::home().filePath("lake-alt.png")));
    setenv("PLAT_RESOURCES", qPrintable(QDir::homePath()), true);
    QMenu menu, more;
    menu.setStyleSheet("QMenu { menu-scrollable: 1 }");
    gui::GUIAltImageMenuItem item("In both", "lake");
    menu.addMenu(&more);
    for (QMenu* const each : {&menu, &more}) {
        each->addAction(&item);
        gui::GUIAltImageMenuDelegate::sharedDelegate().becomeDelegateOf(*each);
    }
    for (int i = 0; i < 100; ++i) {
        menu.addAction("Other");
    }
    menu.popup({});
    const QSize size = menu.size();
    for (const Qt::Key key : {Qt::Key_Down, Qt::Key_Down, Qt::Key_Up}) {
        Press(menu, key);
        QTest::qWait(20);
    }
    EXPECT_EQ(size, menu.size());
    Press(menu, Qt::Key_Right);
    int changes = 0;
    QObject::connect(&item, &QAction::changed, [&] { ++changes; });
    QTest::qWait(200);
    EXPECT_GT(5, changes);
}

}  // namespace
