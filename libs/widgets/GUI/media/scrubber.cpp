/*
 * Paints a slider as a bar in two parts with a marked section, and brings the knob to a click
 * beside it. GUIScrubber takes the knob's geometry from the current style, and GUIScrubberCell
 * draws from the knobRect and the fractions it was given. updateKnob runs on slider changes and
 * again before painting, and tells the delegate only when the rectangle differs, so the two paths
 * together report a move once.
 */
#include "GUI/media/scrubber.h"

#include <QMouseEvent>
#include <QStyleOptionSlider>
#include <algorithm>

namespace gui {

namespace {

// A gradient goes before a colour, which serves as both ends; with neither, a built-in pair is
// used.
Gradient_t GradientOrDefault(const std::optional<Gradient_t>& gradient, const QColor& color) {
    return gradient.value_or(color.isValid() ? Gradient_t{color, color}
                                             : Gradient_t{White(0.05f), White(0.15f)});
}

}  // namespace

void GUIScrubberCell::setVideoSection(double start, double endpoint) {
    willDrawVideoSection = true;
    mVideoStartPoint = start;
    mVideoEndPoint = endpoint;
}

Gradient_t GUIScrubberCell::getLeftGradientOrDefault() const {
    return GradientOrDefault(leftGradient, leftColor);
}

Gradient_t GUIScrubberCell::getRightGradientOrDefault() const {
    return GradientOrDefault(rightGradient, rightColor);
}

void GUIScrubberCell::drawBarInside(QPainter& painter, QRectF rect, const QSlider& slider) const {
    constexpr double cVerticalIndent = 8;
    const bool isVertical = slider.orientation() == Qt::Vertical;
    const double radius = barHeight / 2;
    if (slider.tickPosition() != QSlider::NoTicks) {
        rect = {rect.x(), 1 + gcHalfLine, rect.width(), rect.height() - 1};
    } else if (isVertical) {
        rect.moveLeft(rect.center().x() - radius);
    } else {
        // Centres the bar across the slider: 20 high with a bar of 8 puts its top at 10 - 4 = 6.
        rect.moveTop(rect.center().y() - radius);
    }
    const QRectF bar(rect.topLeft(), isVertical ? QSizeF(barHeight, rect.height())
                                                : QSizeF(rect.width(), barHeight));
    const double knob = (isVertical ? knobRect.y() : knobRect.x()) + knobRect.width() / 2;
    const auto part = [&](const QRectF& area, const Gradient_t& gradient) {
        PaintShape(painter, Rounded(area, radius), gradient.Downwards(area), outlineColor);
    };
    part(isVertical ? QRectF(bar.x(), cVerticalIndent, bar.width(), knob)
                    : QRectF(0, bar.y(), knob, bar.height()),
         getLeftGradientOrDefault());
    part(isVertical ? QRectF(bar.x(), knob, bar.width(), bar.height() - knob)
                    : QRectF(knob, bar.y(), bar.width() - knob, bar.height()),
         getRightGradientOrDefault());
    if (willDrawVideoSection) {
        PaintShape(painter, videoSection(bar), videoSectionGradient.Downwards(bar));
    }
}

void GUIScrubberCell::drawKnob(QPainter& painter, bool isHighlighted) const {
    constexpr double cMargin = 3;
    const QRectF inner = Inset(knobRect, cMargin);
    const QRectF circle(inner.x(), inner.center().y() - inner.width() / 2 - 1, inner.width(),
                        inner.width());
    PaintShape(painter, Rounded(circle, circle.width() / 2),
               isHighlighted ? White(0.8f) : ColorOr(knobColor, Qt::white));
}

// An end is round where it is an end of the bar.
QPainterPath GUIScrubberCell::videoSection(const QRectF& bar) const {
    if (mVideoStartPoint < 0 && mVideoEndPoint < 1) {
        return {};
    }
    const double radius = barHeight / 2;
    const double left = bar.width() * mVideoStartPoint;
    const double right = bar.width() * std::min(mVideoEndPoint, 1.0);
    const QRectF section(left, bar.y(), right - left, bar.height());
    // Widened by the radius at a cut end, then cut back to the plain section, which removes the
    // round corners there. From 0.25 to 0.5 of 200, the section 50 to 100 becomes 46 to 104 and is
    // cut at 50 and 100; an end at 0 or 1 isn't widened and stays round.
    const QRectF withEnds = section.adjusted(mVideoStartPoint == 0 ? 0 : -radius, 0,
                                             mVideoEndPoint >= 1 ? 0 : radius, 0);
    return Rounded(withEnds, radius).intersected(Rounded(section, 0));
}

GUIScrubber::GUIScrubber(Qt::Orientation orientation, QWidget* parent)
    : QSlider(orientation, parent) {
    // Set here so that the direction of a right-to-left parent isn't inherited.
    setLayoutDirection(Qt::LeftToRight);
}

void GUIScrubber::drawVideoGradient(double length) {
    // Guards the divisions below. They take the value as a share of maximum alone, so the section
    // fits the bar where the minimum is 0.
    if (maximum() == 0) {
        removeVideoGradientSection();
        return;
    }
    const double start = value();
    cell.setVideoSection(start / maximum(), (start + length) / maximum());
    update();
}

void GUIScrubber::drawVideoGradientFromCurrentValueToPosition(double position) {
    if (position > value()) {
        drawVideoGradient(position - value());
    }
}

void GUIScrubber::removeVideoGradientSection() {
    cell.removeVideoGradientSection();
    update();
}

void GUIScrubber::paintEvent(QPaintEvent* /*event*/) {
    // A resize or a change of style may come without a sliderChange, so the knob is measured again
    // before the cell draws from it.
    updateKnob();
    QPainter painter(this);
    PaintFocus(painter, *this, rect(), palette().window().color());
    cell.drawBarInside(painter, rect(), *this);
    if (!cell.tickMarksVisible) {
        cell.drawKnob(painter, isSliderDown());
        return;
    }
    QStyleOptionSlider option;
    initStyleOption(&option);
    // Leaves out the groove, which would cover the bar just painted.
    option.subControls = QStyle::SC_SliderHandle;
    option.subControls.setFlag(QStyle::SC_SliderTickmarks, tickPosition() != NoTicks);
    style()->drawComplexControl(QStyle::CC_Slider, &option, &painter, this);
}

// Styles take a click beside the knob for a step. We bring the knob there, and have it pressed.
void GUIScrubber::mousePressEvent(QMouseEvent* event) {
    const QRect knob = part(QStyle::SC_SliderHandle);
    const QPoint point = event->position().toPoint();
    if (event->button() != Qt::LeftButton || knob.contains(point)) {
        QSlider::mousePressEvent(event);
        return;
    }
    const QRect groove = part(QStyle::SC_SliderGroove);
    const bool isVertical = orientation() == Qt::Vertical;
    // Where the knob's top left must go for its middle to be under the pointer. With a knob 20
    // wide in a groove of 200 from x 0, a click at 150 gives 150 - 9 = 141 out of 180, which is 78
    // of 100.
    const QPoint place = point - groove.topLeft() - QRect({}, knob.size()).center();
    const QSize way = groove.size() - knob.size();
    setSliderPosition(QStyle::sliderValueFromPosition(
        minimum(), maximum(), isVertical ? place.y() : place.x(),
        isVertical ? way.height() : way.width(), isVertical != invertedAppearance()));
    // The knob has moved, so its place is asked for again; a press at its centre makes QSlider
    // start a drag.
    QMouseEvent onKnob(event->type(), part(QStyle::SC_SliderHandle).center(),
                       event->globalPosition(), event->button(), event->buttons(),
                       event->modifiers());
    QSlider::mousePressEvent(&onKnob);
}

void GUIScrubber::sliderChange(SliderChange change) {
    QSlider::sliderChange(change);
    updateKnob();
}

QRect GUIScrubber::part(QStyle::SubControl part) const {
    QStyleOptionSlider option;
    initStyleOption(&option);
    return style()->subControlRect(QStyle::CC_Slider, &option, part, this);
}

void GUIScrubber::updateKnob() {
    const QRectF knob = part(QStyle::SC_SliderHandle);
    if (knob == cell.knobRect) {
        return;
    }
    // Stored before the call, so the delegate sees the new place and a nested call finds nothing
    // to report.
    cell.knobRect = knob;
    if (mScrubberDelegate != nullptr) {
        mScrubberDelegate->knobUpdated(*this);
    }
}

}  // namespace gui
