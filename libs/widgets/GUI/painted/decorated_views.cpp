#include "GUI/painted/decorated_views.h"

#include <algorithm>
#include <cmath>

#include "GUI/additions/utilities.h"

namespace gui {

namespace {

constexpr int cFullCircle = 360;

QColor Parsed(const QString& text, std::optional<float> alpha = {}) {
    QColor color = GUIUtilities::colorFromHexString(text);
    color.setAlphaF(alpha.value_or(1));
    return color;
}

class Divider_t : public QSplitterHandle {
public:
    using QSplitterHandle::QSplitterHandle;

private:
    void paintEvent(QPaintEvent* /*event*/) override {
        QPainter painter(this);
        static_cast<PaintedSplitView_t*>(splitter())->drawDividerInRect(painter, contentsRect());
    }
};

}  // namespace

void GUIGradientView::setLook(const Look_t& look) {
    mLook = look;
    update();
}

void GUIGradientView::setFillColor(const QColor& color) {
    mLook.startColor = mLook.endColor = color;
    update();
}

void GUIGradientView::paintEvent(QPaintEvent* /*event*/) {
    QPainter painter(this);
    const QRectF shape = Inset(rect(), mLook.strokeColor.isValid() ? gcHalfLine : 0);
    PaintShape(painter, Rounded(shape, mLook.cornerRadius), fill(), mLook.strokeColor);

    const auto line = [&](const QColor& color, const QString& text, const QRectF& place) {
        if (color.isValid() || !text.isNull()) {
            painter.fillRect(place, ColorOr(color, Parsed(text)));
        }
    };
    const double w = shape.width();
    const double h = shape.height();
    const double top = height() - h;  // the lines count from the bottom left corner
    line(mLook.topLineColor, mLook.topLineColorString, {0, top, w, 1});
    line(mLook.bottomLineColor, mLook.bottomLineColorString, {0, top + h - 1, w, 1});
    line(mLook.leftLineColor, mLook.leftLineColorString, {0, top, 1, h});
    line(mLook.rightLineColor, mLook.rightLineColorString, {w - 1, top, 1, h});
}

QBrush GUIGradientView::fill() const {
    if (mLook.startColor.isValid()) {
        return Gradient_t{mLook.startColor, ColorOr(mLook.endColor, mLook.startColor)}.Downwards(
            rect());
    }
    if (mLook.startColorString.isNull()) {
        return {};
    }
    return Gradient_t{Parsed(mLook.startColorString, mLook.startColorAlpha),
                      Parsed(mLook.endColorString, mLook.endColorAlpha)}
        .Downwards(rect());
}

QSplitterHandle* PaintedSplitView_t::createHandle() {
    return new Divider_t(orientation(), this);
}

GUIGradientSplitView::GUIGradientSplitView(QWidget* parent) : PaintedSplitView_t(parent) {
    constexpr int cThickness = 8;
    setDividerThickness(cThickness);
}

void GUIGradientSplitView::drawDividerInRect(QPainter& painter, const QRectF& rect) const {
    QRectF area = rect;
    if (insetGradient) {
        painter.fillRect(rect, borderColor);
        area = isVertical() ? rect.adjusted(1, 0, -1, 0) : rect.adjusted(0, 1, 0, -1);
    }
    const Gradient_t gradient{gradientStartColor, gradientEndColor};
    painter.fillRect(area, isVertical() ? gradient.Rightwards(area) : gradient.Downwards(area));
    if (drawDimple) {
        const Gradient_t hollow{White(0.5f, 0.8f), White(0.8f, 0.8f)};
        const double across = dividerThickness() / 2.0;
        const QRectF dimple(rect.x() + std::floor((rect.width() - across) / 2),
                            rect.y() + std::floor((rect.height() - across) / 2), across, across);
        PaintShape(painter, Rounded(dimple, across / 2), hollow.Downwards(dimple));
    }
}

void GUIRoundedRectBox::paintEvent(QPaintEvent* /*event*/) {
    QPainter painter(this);
    PaintShape(painter, Rounded(Inset(rect(), gcHalfLine), cornerRadius), fillColor, borderColor);
}

void GUICircularProgressIndicator::setPercentage(float fraction) {
    mDegrees = std::isnan(fraction)
                   ? 0
                   : static_cast<int>(std::clamp(fraction, -1.0f, 1.0f) * cFullCircle);
    mIsActive = mIsActive || mDegrees > 0;
    update();
}

void GUICircularProgressIndicator::timerDidFire() {
    if (mIsActive || (mDegrees != 0 && mDegrees != cFullCircle)) {
        update();
    }
}

void GUICircularProgressIndicator::paintEvent(QPaintEvent* /*event*/) {
    constexpr double cTwelveOClock = 90;
    constexpr double cRimShare = 1.0 / 30;
    const QColor sliceColor = QColor::fromRgbF(0, 0.486f, 0.764f);
    QPainter painter(this);
    const QRectF disc(0, (height() - width()) / 2.0, width(), width());
    PaintShape(painter, Rounded(disc, disc.width() / 2), White(0.5f, 0.25f));
    QPainterPath slice(disc.center());
    slice.arcTo(Inset(disc, disc.width() * cRimShare), cTwelveOClock, -mDegrees);
    PaintShape(painter, slice, sliceColor);
}

}  // namespace gui
