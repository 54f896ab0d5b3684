#include "GUI/widget_view.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QScreen>
#include <QTest>

#include "support/qt_test.h"

namespace {

class WidgetView : public QtTest {
protected:
    WidgetView() {
        mWidget.setPalette(QPalette(Qt::white, Qt::white));
        mWidget.resize(200, 100);
        mWidget.show();
        EXPECT_TRUE(QTest::qWaitForWindowExposed(&mWidget));
    }

    // What is on the screen, without painting anything anew.
    QColor Shown(int x, int y) {
        return mWidget.screen()->grabWindow(mWidget.winId()).toImage().pixelColor(x, y);
    }

    QWidget mWidget;
    gui::WidgetView_t mView{mWidget};
    gdi::CocoaView_t mHandle{&mView};
};

TEST_F(WidgetView, TemporaryShapesShowAtOnceAndGoWithInvalidate) {
    struct : gdi::ShapeIntf_t {
        void Draw(gdi::RenderIntf_t& render) override { render.FillRectangle({0, 0, 20, 20}); }
    } square;
    mHandle.DrawTemporaryShapes({&square});
    EXPECT_EQ(QColor(Qt::black), Shown(10, 90));
    EXPECT_EQ(QColor(Qt::white), Shown(10, 10));

    mHandle.Invalidate();
    EXPECT_TRUE(QTest::qWaitFor([&] { return Shown(10, 90) == Qt::white; }));
}

TEST_F(WidgetView, CursorsBelongToTheViewOrToAllWindows) {
    mHandle.SetCursor(gdi::CocoaCursor_t(L"sample_texture", {8, 1}));
    EXPECT_EQ(QPoint(8, 1), mWidget.cursor().hotSpot());

    gdi::CocoaCursor_t::OpenHandCursor().Set();
    gdi::CocoaCursor_t::ClosedHandCursor().Set();
    EXPECT_EQ(Qt::ClosedHandCursor, QApplication::overrideCursor()->shape());
    gdi::CocoaCursor_t::ArrowCursor().Set();
    EXPECT_EQ(nullptr, QApplication::overrideCursor());
}

}  // namespace
