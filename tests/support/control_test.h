/*
 * Drives widgets in tests by sending mouse, key and wheel events to the window that holds them,
 * from where Qt hands them on. Points are given in the widget's own coordinates and mapped to the
 * window's. A test shows the window first, since the events need its native handle, then sends
 * them and may wait for a condition or look at a pixel. The waits share one limit of 30 seconds.
 */
#pragma once

#include <QtTest/qtestkeyboard.h>
#include <QtTest/qtestmouse.h>
#include <QtWidgets/qtestsupport_widgets.h>

#include <QImage>
#include <QWheelEvent>
#include <QWidget>
#include <QWindow>

#include "support/qt_test.h"

// A test of controls. Events go in through the control's window, as the system's do.
class ControlTest : public QtTest {
protected:
    // Unlike the base's, this also looks again while no event comes.
    template <typename Condition>
    static bool WaitUntil(Condition condition) {
        return QTest::qWaitFor(condition, cPatience);
    }
    static bool WaitUntilActive(QWidget& window) {
        return QTest::qWaitForWindowActive(&window, cPatience);
    }

    static void Show(QWidget& window) {
        window.show();
        window.activateWindow();
        EXPECT_TRUE(WaitUntilActive(window));
    }

    static QWindow* WindowOf(const QWidget& widget) { return widget.window()->windowHandle(); }

    static void Click(QWidget& widget, QPoint point, Qt::KeyboardModifiers keys = {},
                      Qt::MouseButton button = Qt::LeftButton) {
        QTest::mouseClick(WindowOf(widget), button, keys, widget.mapTo(widget.window(), point));
    }
    static void DoubleClick(QWidget& widget, QPoint point) {
        QTest::mouseDClick(WindowOf(widget), Qt::LeftButton, {},
                           widget.mapTo(widget.window(), point));
    }
    // The widget only picks the window; the key goes to whatever has the focus there.
    static void Press(QWidget& widget, Qt::Key key, Qt::KeyboardModifiers keys = {}) {
        QTest::keyClick(WindowOf(widget), key, keys);
    }
    static void Type(QWidget& widget, std::string_view text) {
        // Sends one key for each byte, so the text has to be ASCII.
        for (const char character : text) {
            QTest::keyClick(WindowOf(widget), character);
        }
    }
    static void Wheel(QWidget& widget, QPoint point, QPoint angle) {
        QWheelEvent event(widget.mapTo(widget.window(), point), widget.mapToGlobal(point), {},
                          angle, {}, {}, Qt::NoScrollPhase, false);
        QSpontaneKeyEvent::setSpontaneous(&event);
        // Delivers before it returns, so the event can live on the stack.
        qApp->notify(WindowOf(widget), &event);
    }

    static QColor Pixel(QWidget& widget, int x, int y) {
        // The picture counts device pixels, so x and y match the widget's coordinates only at a
        // pixel ratio of 1.
        return widget.grab().toImage().pixelColor(x, y);
    }
    static QPixmap Filled(int width, int height, const QColor& color) {
        QPixmap picture(width, height);
        picture.fill(color);
        return picture;
    }

private:
    static constexpr int cPatience = 30'000;  // milliseconds
};

// GoogleTest finds these through the type of the argument, and so shows readable values when a
// check fails.
inline void PrintTo(const QString& text, std::ostream* out) {
    *out << '"' << text.toStdString() << '"';
}
inline void PrintTo(const QColor& color, std::ostream* out) {
    *out << color.name(QColor::HexArgb).toStdString();
}
