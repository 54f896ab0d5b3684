#pragma once

#include <QColor>
#include <QLinearGradient>
#include <QPainter>
#include <QPainterPath>
#include <QPalette>

class QStyleOptionViewItem;

// What the painted controls share. Throughout, an invalid QColor stands for "no colour".
namespace gui {

inline QColor White(float level, float alpha = 1) {
    return QColor::fromRgbF(level, level, level, alpha);
}

inline const QColor gcOrange{255, 128, 0};
inline const QColor gcGray{128, 128, 128};
inline const QColor gcDarkGray{85, 85, 85};
inline const QColor gcLightGray{170, 170, 170};

inline QColor ColorOr(const QColor& color, const QColor& otherwise) {
    return color.isValid() ? color : otherwise;
}

struct Gradient_t {
    QColor start;
    QColor end;

    QBrush Between(const QPointF& from, const QPointF& to) const {
        QLinearGradient gradient(from, to);
        gradient.setStops({{0, start}, {1, end}});
        return gradient;
    }
    QBrush Downwards(const QRectF& area) const {
        return Between(area.topLeft(), area.bottomLeft());
    }
    QBrush Rightwards(const QRectF& area) const { return Between(area.topLeft(), area.topRight()); }
};

inline QRectF Inset(const QRectF& rect, double margin) {
    return rect.adjusted(margin, margin, -margin, -margin);
}

// Puts an outline one point wide on whole pixels.
inline constexpr double gcHalfLine = 0.5;

inline QPainterPath Rounded(const QRectF& rect, double radius) {
    QPainterPath path;
    path.addRoundedRect(rect, radius, radius);
    return path;
}

// Paints the shape with smooth edges. Without a colour there is no outline.
inline void PaintShape(QPainter& painter, const QPainterPath& shape, const QBrush& fill,
                       const QColor& outline = {}) {
    painter.setRenderHint(QPainter::Antialiasing);
    if (fill.gradient() != nullptr || fill.color().isValid()) {
        painter.fillPath(shape, fill);
    }
    if (outline.isValid()) {
        painter.strokePath(shape, QPen(outline, 1, Qt::SolidLine, Qt::FlatCap, Qt::MiterJoin));
    }
}

bool IsDark(const QColor& ground);
QColor TextColorOn(const QColor& ground);
QColor LinkColorOn(const QColor& ground);

// The colours for texts on a ground that isn't the desktop's own.
QPalette PaletteOn(const QColor& ground, QPalette palette);

// Where texts run from right to left, this turns what is laid out from left to right in the frame.
QTransform InReadingDirection(const QPainter& painter, const QRectF& frame);

// Paints the frame by which the desktop's style marks what the keyboard works on, if that is the
// control.
void PaintFocus(QPainter& painter, const QWidget& control, const QRect& area, const QColor& ground);

// Paints the frame of an item that the keyboard works on, for delegates, which paint whole items.
void PaintFocus(QPainter& painter, const QStyleOptionViewItem& item);
QColor GroundColor(const QStyleOptionViewItem& item);
QColor TextColor(const QStyleOptionViewItem& item);

}  // namespace gui
