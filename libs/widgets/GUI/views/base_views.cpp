/*
 * Paints standard controls in chosen colours and swallows pointer input where a view must block
 * it. The progress bar and the divider are filled directly from their colour properties. The
 * scroll bar instead lets the desktop style draw into an image and then recolours that image pixel
 * by pixel. The colours are read anew at each paint, so nothing has to be rebuilt when one
 * changes.
 */
#include "GUI/views/base_views.h"

#include <QEvent>
#include <QStyleOptionSlider>

namespace gui {

namespace {

// Replaces each pixel by a mix of the two colours according to its grey value and keeps its alpha,
// so transparent edges stay as they are.
void MapBrightness(QImage& image, const QColor& dark, const QColor& light) {
    constexpr int cWhite = 255;
    for (int y = 0; y < image.height(); ++y) {
        for (int x = 0; x < image.width(); ++x) {
            const QRgb pixel = image.pixel(x, y);
            const auto mix = [&](int from, int to) {
                // Grey 0 gives exactly `from` and 255 exactly `to`. From 0 to 200, grey 128 gives
                // 200 * 128 / 255 = 100 in whole numbers.
                return from + (to - from) * qGray(pixel) / cWhite;
            };
            image.setPixel(x, y,
                           qRgba(mix(dark.red(), light.red()), mix(dark.green(), light.green()),
                                 mix(dark.blue(), light.blue()), qAlpha(pixel)));
        }
    }
}

}  // namespace

void CustomSquareProgressIndicator::paintEvent(QPaintEvent* /*event*/) {
    QPainter painter(this);
    painter.fillRect(rect(), backgroundColor);
    if (value() > 0 && maximum() > 0) {
        const double share = static_cast<double>(value()) / maximum();
        painter.setLayoutDirection(layoutDirection());
        // A value of 30 out of 120 fills 50 of 200 pixels, starting at the side where reading
        // starts.
        painter.fillRect(
            InReadingDirection(painter, rect()).mapRect(QRectF(0, 0, width() * share, height())),
            progressBarColor);
    }
}

void CustomScroller::paintEvent(QPaintEvent* event) {
    if (!foregroundColor.isValid() && !backgroundColor.isValid()) {
        QScrollBar::paintEvent(event);
        return;
    }
    // The image has as many pixels as the screen uses for the widget, so the copy stays sharp at a
    // ratio of 2.
    QImage image(size() * devicePixelRatio(), QImage::Format_ARGB32);
    image.setDevicePixelRatio(devicePixelRatio());
    image.fill(Qt::transparent);
    QStyleOptionSlider option;
    initStyleOption(&option);
    option.subControls = QStyle::SC_All;
    QPainter standard(&image);
    style()->drawComplexControl(QStyle::CC_ScrollBar, &option, &standard, this);
    // Painting must be over before the image's pixels are read and changed.
    standard.end();
    // A dark desktop draws light on dark. Inverting it first makes the dark parts the ones that
    // get the foreground colour again.
    if (IsDark(palette().window().color())) {
        image.invertPixels();
    }
    MapBrightness(image, ColorOr(foregroundColor, Qt::black), ColorOr(backgroundColor, Qt::white));
    QPainter(this).drawImage(0, 0, image);
}

SplitViewFlatStyle::SplitViewFlatStyle(QWidget* parent) : PaintedSplitView_t(parent) {
    constexpr int cThickness = 7;
    setDividerThickness(cThickness);
}

void SplitViewFlatStyle::drawDividerInRect(QPainter& painter, const QRectF& rect) const {
    constexpr double cHalfGap = 1.5;
    constexpr double cHalfLength = 9;
    painter.fillRect(rect, fillColor);
    if (!drawsGrabber) {
        return;
    }
    const QPointF along = isVertical() ? QPointF(0, 1) : QPointF(1, 0);
    QPainterPath grabber;
    for (const double side : {-cHalfGap, cHalfGap}) {
        // When isVertical() holds, `along` is (0, 1) and its transpose (1, 0): two lines, each 18
        // long, stand 1.5 to the left and right of the centre.
        const QPointF middle = rect.center() + along.transposed() * side;
        grabber.moveTo(middle - along * cHalfLength);
        grabber.lineTo(middle + along * cHalfLength);
    }
    PaintShape(painter, grabber, {}, grabberColor);
}

MouseTrapView::MouseTrapView(QWidget* parent) : QWidget(parent) {
    // Without tracking, moves with no button held would not be sent here.
    setMouseTracking(true);
    setAttribute(Qt::WA_NoMousePropagation);
}

bool MouseTrapView::event(QEvent* event) {
    if (event->isPointerEvent() || event->type() == QEvent::ContextMenu) {
        event->accept();
        return true;
    }
    return QWidget::event(event);
}

}  // namespace gui
