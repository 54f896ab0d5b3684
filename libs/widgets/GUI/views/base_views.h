#pragma once

#include <QProgressBar>
#include <QScrollBar>

#include "GUI/painted/decorated_views.h"

// Standard controls in flat colours. After a change of a public property, call update().
namespace gui {

class CustomSquareProgressIndicator : public QProgressBar {
public:
    using QProgressBar::QProgressBar;

    QColor progressBarColor = gcOrange;
    QColor backgroundColor = gcGray;

private:
    void paintEvent(QPaintEvent* event) override;
};

// The standard scroll bar of a light desktop, recoloured by its brightness once either colour is
// valid.
class CustomScroller : public QScrollBar {
public:
    using QScrollBar::QScrollBar;

    QColor foregroundColor;  // for the dark parts; else black
    QColor backgroundColor;  // for the light ones; else white

private:
    void paintEvent(QPaintEvent* event) override;
};

class SplitViewFlatStyle : public PaintedSplitView_t {
public:
    explicit SplitViewFlatStyle(QWidget* parent = nullptr);
    void drawDividerInRect(QPainter& painter, const QRectF& rect) const override;
    int splitterThickness() const { return dividerThickness(); }
    void setSplitterThickness(int thickness) { setDividerThickness(thickness); }

    QColor fillColor = Qt::black;
    QColor grabberColor = Qt::white;
    bool drawsGrabber = true;
};

// Takes every mouse event, so that nothing behind it gets one.
class MouseTrapView : public QWidget {
public:
    explicit MouseTrapView(QWidget* parent = nullptr);

private:
    bool event(QEvent* event) override;
};

}  // namespace gui
