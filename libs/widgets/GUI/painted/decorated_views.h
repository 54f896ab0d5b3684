#pragma once

#include <QSplitter>
#include <optional>

#include "GUI/additions/painting.h"

// Views that only paint a shape. After a change of a public property, call update().
namespace gui {

// A gradient from the top down, with lines along its edges.
class GUIGradientView : public QWidget {
public:
    // A text of six hexadecimal digits counts where the colour of the same name is invalid.
    struct Look_t {
        QColor startColor{}, endColor{}, strokeColor{};
        QColor topLineColor{}, bottomLineColor{}, leftLineColor{}, rightLineColor{};
        QString startColorString{}, endColorString{};
        QString topLineColorString{}, bottomLineColorString{};
        QString leftLineColorString{}, rightLineColorString{};
        std::optional<float> startColorAlpha{}, endColorAlpha{};  // only for the texts
        float cornerRadius = 0;
    };

    using QWidget::QWidget;
    const Look_t& look() const { return mLook; }
    void setLook(const Look_t& look);
    void setFillColor(const QColor& color);

private:
    void paintEvent(QPaintEvent* event) override;
    QBrush fill() const;

    Look_t mLook;
};

// A split view whose subclass paints the dividers.
class PaintedSplitView_t : public QSplitter {
public:
    using QSplitter::QSplitter;
    int dividerThickness() const { return handleWidth(); }
    void setDividerThickness(int thickness) { setHandleWidth(thickness); }
    bool isVertical() const { return orientation() == Qt::Horizontal; }  // said of the dividers
    virtual void drawDividerInRect(QPainter& painter, const QRectF& rect) const = 0;

private:
    QSplitterHandle* createHandle() override;
};

class GUIGradientSplitView : public PaintedSplitView_t {
public:
    explicit GUIGradientSplitView(QWidget* parent = nullptr);
    void drawDividerInRect(QPainter& painter, const QRectF& rect) const override;

    QColor gradientStartColor = White(0.98f);
    QColor gradientEndColor = White(0.9f);
    QColor borderColor = gcLightGray;
    bool insetGradient = true;  // leaves a border on both long sides
    bool drawDimple = true;
};

class GUIRoundedRectBox : public QWidget {
public:
    using QWidget::QWidget;

    double cornerRadius = 7;
    QColor fillColor;
    QColor borderColor = Qt::black;

private:
    void paintEvent(QPaintEvent* event) override;
};

// A disc that fills clockwise from twelve.
class GUICircularProgressIndicator : public QWidget {
public:
    using QWidget::QWidget;
    void setPercentage(float fraction);  // 1 is complete
    void setActive(bool isActive) { mIsActive = isActive; }
    void timerDidFire();  // paints anew unless it is at rest

private:
    void paintEvent(QPaintEvent* event) override;

    int mDegrees = 0;
    bool mIsActive = false;
};

}  // namespace gui
