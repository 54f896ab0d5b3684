/*
 * Chooses colours that can be read on a given ground and paints the keyboard focus frame for
 * widgets and for the items of delegates. The choice of colours rests on one test of brightness,
 * which also decides how strongly the frame is painted. Both public ways to paint the frame fill
 * in a style option and end in the same helper, which paints nothing without the focus flag.
 */
#include "GUI/additions/painting.h"

#include <QApplication>
#include <QStyleOption>
#include <QWidget>

namespace gui {

bool IsDark(const QColor& ground) {
    constexpr int cMiddleGray = 128;
    // qGray weighs green most and blue least: orange (255, 128, 0) gives 151 and is light, pure
    // blue gives 39 and is dark. An invalid colour reads as black, so it is dark.
    return qGray(ground.rgb()) < cMiddleGray;
}

QColor TextColorOn(const QColor& ground) {
    return IsDark(ground) ? Qt::white : Qt::black;
}

QColor LinkColorOn(const QColor& ground) {
    constexpr QColor cLightBlue(120, 180, 255);
    return IsDark(ground) ? cLightBlue : QColor(Qt::blue);
}

QPalette PaletteOn(const QColor& ground, QPalette palette) {
    palette.setColor(QPalette::Window, ground);
    palette.setColor(QPalette::WindowText, TextColorOn(ground));
    // Has to follow the line above, which sets the colour for all groups, the disabled one
    // included.
    palette.setColor(QPalette::Disabled, QPalette::WindowText, gcGray);
    return palette;
}

QTransform InReadingDirection(const QPainter& painter, const QRectF& frame) {
    // Mirrors x within the frame and leaves y alone: in a frame from 10 to 110, 30 becomes 120 -
    // 30 = 90.
    return painter.layoutDirection() == Qt::RightToLeft
               ? QTransform(-1, 0, 0, 1, frame.left() + frame.right(), 0)
               : QTransform();
}

namespace {

void PaintFocus(QPainter& painter, const QStyleOption& state, const QWidget* control,
                const QRect& area, const QColor& ground) {
    if (!state.state.testFlag(QStyle::State_HasFocus)) {
        return;
    }
    QStyleOptionFocusRect option;
    option.QStyleOption::operator=(state);
    // Styles recognise a focus option by its type and version, so these are set after the
    // assignment, which can bring along those of the source.
    option.type = QStyleOptionFocusRect::Type;
    option.version = QStyleOptionFocusRect::Version;
    option.rect = area;
    option.backgroundColor = ground;
    // An item's option may come without a widget; the application's style then paints the frame.
    const QStyle& style = control != nullptr ? *control->style() : *QApplication::style();
    // Some styles draw a faint veil, one layer of which doesn't show on a dark ground.
    for (int layers = IsDark(ground) ? 3 : 1; layers > 0; --layers) {
        style.drawPrimitive(QStyle::PE_FrameFocusRect, &option, &painter, control);
    }
}

QColor ColorOf(const QStyleOptionViewItem& item, QPalette::ColorRole role,
               QPalette::ColorRole roleIfSelected) {
    const bool isSelected = item.state.testFlag(QStyle::State_Selected);
    return item.palette.color(isSelected ? roleIfSelected : role);
}

}  // namespace

void PaintFocus(QPainter& painter, const QWidget& control, const QRect& area,
                const QColor& ground) {
    QStyleOption state;
    state.initFrom(&control);
    PaintFocus(painter, state, &control, area, ground);
}

QColor GroundColor(const QStyleOptionViewItem& item) {
    return ColorOf(item, QPalette::Base, QPalette::Highlight);
}

QColor TextColor(const QStyleOptionViewItem& item) {
    return ColorOf(item, QPalette::Text, QPalette::HighlightedText);
}

void PaintFocus(QPainter& painter, const QStyleOptionViewItem& item) {
    PaintFocus(painter, item, item.widget, item.rect, GroundColor(item));
}

}  // namespace gui
