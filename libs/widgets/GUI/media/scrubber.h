#pragma once

#include <QSlider>
#include <QStyle>
#include <optional>

#include "GUI/additions/painting.h"

namespace gui {

// Paints a scrubber: a bar in two parts, a section of it, and a round knob.
class GUIScrubberCell {
public:
    // The fractions are 0 at the left end and 1 at the right one.
    void setVideoSection(double start, double endpoint);
    void removeVideoGradientSection() { willDrawVideoSection = false; }

    Gradient_t getLeftGradientOrDefault() const;
    Gradient_t getRightGradientOrDefault() const;

    void drawBarInside(QPainter& painter, QRectF rect, const QSlider& slider) const;
    void drawKnob(QPainter& painter, bool isHighlighted) const;

    QColor leftColor, rightColor;  // where the side has no gradient
    std::optional<Gradient_t> leftGradient, rightGradient;
    QColor outlineColor = White(0.05f);
    QColor knobColor;  // else white
    QRectF knobRect;
    Gradient_t videoSectionGradient{QColor(255, 128, 0, 0), gcOrange};
    bool willDrawVideoSection = false;
    bool tickMarksVisible = true;  // the standard knob and tick marks in place of the round knob
    float barHeight = 8;

private:
    QPainterPath videoSection(const QRectF& bar) const;

    double mVideoStartPoint = 0;
    double mVideoEndPoint = 0;
};

class GUIScrubber;

class GUIScrubberDelegate {
public:
    virtual ~GUIScrubberDelegate() = default;
    virtual void knobUpdated(
        GUIScrubber& scrubber) = 0;  // once for each new place, whatever moved it
};

// A slider along a time line, on which the span of a video can be marked. A click on the line goes
// there. Time runs to the right in every language.
class GUIScrubber : public QSlider {
public:
    explicit GUIScrubber(Qt::Orientation orientation = Qt::Horizontal, QWidget* parent = nullptr);

    void setScrubberDelegate(GUIScrubberDelegate* delegate) { mScrubberDelegate = delegate; }

    // Marks a span from the present value on, in the slider's units.
    void drawVideoGradient(double length);
    void drawVideoGradientFromCurrentValueToPosition(double position);  // only one further on
    void removeVideoGradientSection();

    GUIScrubberCell cell;

private:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void sliderChange(SliderChange change) override;
    QRect part(QStyle::SubControl part) const;
    void updateKnob();

    GUIScrubberDelegate* mScrubberDelegate = nullptr;
};

}  // namespace gui
