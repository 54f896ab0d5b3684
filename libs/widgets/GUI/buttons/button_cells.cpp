/*
 * Paints buttons, pop-up buttons, links and segments from the state they are handed, and works out
 * the size some of them need. A button cell leaves bezel and colours to its GUIButtonRenderer and
 * places picture and title itself: first the bezel, then DrawImage(), which returns the room left
 * for the title. Shapes that have a leading side are laid out as for left-to-right text and then
 * mapped through InReadingDirection(). An invalid colour means that none was chosen, and a
 * fallback is taken, often one that stands out from the ground.
 */
#include "GUI/buttons/button_cells.h"

#include <algorithm>

namespace gui {

namespace {

constexpr float cUsualRadius = 3;
constexpr double cArrowDepth = 12;
constexpr int cImageGap = 4;

GUIButtonRenderer DarkRenderer() {
    return {.startColor = White(0.29f),
            .endColor = White(0.15f),
            .cornerRadius = cUsualRadius,
            .textColor = White(0.9f),
            .borderColor = Qt::black};
}

QColor Brighter(const QColor& color, float step) {
    // The clamp is needed because fromHsvF() rejects values outside 0 to 1; 0.9 raised by 0.25
    // becomes 1. A grey has the hue -1, which fromHsvF() accepts.
    return QColor::fromHsvF(color.hsvHueF(), color.hsvSaturationF(),
                            std::clamp(color.valueF() + step, 0.0f, 1.0f), color.alphaF());
}

QBrush BezelFill(const QRectF& area, const QColor& start, const QColor& end) {
    // Greys get gentler edges, both derived from the start colour: 0.29 gives a highlight of about
    // 0.54 and a shade of about 0.14. Other colours take their shade from the end colour.
    const bool isGrey = start.red() == start.green() && start.green() == start.blue();
    const QColor grey(start.rgb());
    const QColor highlight = isGrey ? Brighter(grey, 0.25f) : Brighter(start, 0.45f);
    const QColor shade = isGrey ? Brighter(grey, -0.15f) : Brighter(end, -0.25f);
    QLinearGradient gradient(area.topLeft(), area.bottomLeft());
    // The edges take a tenth of the height each, so on a button 20 high the highlight fades over
    // the top 2 and the shade over the bottom 2.
    gradient.setStops({{0, highlight}, {0.1, start}, {0.9, end}, {1, shade}});
    return gradient;
}

// Runs towards a corner and leaves it in the direction `out`, on a curve that begins `radius` and
// has its control points `control` from the corner.
void AddCorner(QPainterPath& path, const QPointF& corner, const QPointF& in, const QPointF& out,
               double radius, double control) {
    // For the corner (100, 50), coming from the left and leaving upwards, with radius 3 and
    // control 1.5, the line ends at (97, 50), the control points are (98.5, 50) and (100, 48.5),
    // and the curve ends at (100, 47).
    path.lineTo(corner - in * radius);
    path.cubicTo(corner - in * control, corner + out * control, corner + out * radius);
}

constexpr QPointF cRight(1, 0);
constexpr QPointF cDown(0, 1);

QPainterPath BackArrow(const QRectF& r, double radius) {
    // Begins at the tip, halfway up the left edge, and runs along the bottom, the right side and
    // the top. Closing the path draws the upper slope of the tip.
    QPainterPath path({r.left(), r.center().y()});
    path.lineTo(r.left() + cArrowDepth, r.bottom());
    AddCorner(path, r.bottomRight(), cRight, -cDown, radius, radius / 2);
    AddCorner(path, r.topRight(), -cDown, -cRight, radius, radius / 2);
    path.lineTo(r.left() + cArrowDepth, r.top());
    path.closeSubpath();
    return path;
}

QPainterPath SegmentOutline(const QRectF& r, bool isFirst, bool isLast) {
    constexpr double cRadius = 6;
    // With radius 0 the curve shrinks to the corner point itself, so the inner sides of
    // neighbouring segments stay straight and meet without a gap.
    const double left = isFirst ? cRadius : 0;
    const double right = isLast ? cRadius : 0;
    QPainterPath path({r.left(), r.center().y()});
    AddCorner(path, r.bottomLeft(), cDown, cRight, left, left / 3);
    AddCorner(path, r.bottomRight(), cRight, -cDown, right, right / 3);
    AddCorner(path, r.topRight(), -cDown, -cRight, right, right / 3);
    AddCorner(path, r.topLeft(), -cRight, cDown, left, left / 3);
    path.closeSubpath();
    return path;
}

// The arrows' corners count from the middle of the right edge.
QPainterPath PopUpArrows(const QRectF& frame, bool pullsDown) {
    QPainterPath arrows;
    if (pullsDown) {
        arrows.addPolygon(QPolygonF({{-15, -2}, {-7, -2}, {-11, 3}}));
    } else {
        arrows.addPolygon(QPolygonF({{-12, 2}, {-7, 2}, {-9.5, 6}}));
        arrows.addPolygon(QPolygonF({{-12, -2}, {-7, -2}, {-9.5, -6}}));
    }
    // In a frame 100 wide and 20 high at the origin, the single triangle has its corners at (85,
    // 8), (93, 8) and (89, 13).
    return arrows.translated(frame.right(), frame.center().y());
}

// Draws the picture at the beginning of the frame, or centred without a title. Gives what is left.
QRectF DrawImage(QPainter& painter, const QRectF& frame, const ButtonState_t& state, double drop) {
    if (state.image.isNull()) {
        return frame;
    }
    const QSizeF size = state.image.deviceIndependentSize();
    const double x = state.title.isEmpty() ? (frame.width() - size.width()) / 2 : cImageGap;
    const QPointF place(x, (frame.height() - size.height()) / 2 + drop);
    const QTransform side = InReadingDirection(painter, frame);
    // Only the place is mapped, not the picture, which would otherwise be drawn mirrored.
    painter.drawPixmap(side.mapRect(QRectF(frame.topLeft() + place, size)).topLeft(), state.image);
    // The title's room begins where the picture ends: one 16 wide covers 4 to 20, and the frame
    // loses 16 + 4 = 20 at its beginning.
    return side.mapRect(frame.adjusted(size.width() + cImageGap, 0, 0, 0));
}

}  // namespace

void GUIButtonRenderer::drawBezelWithFrame(QPainter& painter, const QRectF& frame,
                                           const ButtonState_t& cell) const {
    const QPainterPath shape = bezel(painter, frame);
    // Without a start colour the button has no fill, just an outline in a colour chosen for the
    // ground behind it.
    const QBrush fill = startColor.isValid() ? BezelFill(shape.boundingRect(), startColor,
                                                         ColorOr(endColor, startColor))
                                             : QBrush();
    PaintShape(
        painter, shape, fill,
        ColorOr(borderColor, startColor.isValid() ? Qt::black : TextColorOn(cell.groundColor)));
    // The veil goes over the finished bezel in the same shape. A disabled button gets the 0.3 one
    // even while highlighted.
    if (!cell.isEnabled || cell.isHighlighted) {
        PaintShape(painter, shape, White(0, cell.isEnabled ? 0.35f : 0.3f));
    }
}

QPainterPath GUIButtonRenderer::bezel(const QPainter& painter, const QRectF& frame) const {
    // A stroke lies half on each side of its path, so the path is moved inwards to keep the
    // outline inside the frame.
    const QRectF area = Inset(frame, gcHalfLine);
    return InReadingDirection(painter, area)
        .map(isBackButton ? BackArrow(area, cornerRadius.value_or(cUsualRadius))
                          : Rounded(area, cornerRadius.value_or(0)));
}

QColor GUIButtonRenderer::titleColor(const ButtonState_t& cell) const {
    // The title stands on the button's own fill if there is one, otherwise on what lies behind the
    // button. A chosen text colour is not used while the button is disabled.
    const QColor ground = ColorOr(startColor, cell.groundColor);
    if (!cell.isEnabled) {
        return IsDark(ground) ? gcGray : gcDarkGray;
    }
    return ColorOr(textColor, TextColorOn(ground));
}

void GUICustomButtonCell::drawWithFrame(QPainter& painter, const QRectF& frame,
                                        const ButtonState_t& state) const {
    buttonRenderer.drawBezelWithFrame(painter, frame, state);
    // Comes after the bezel, whose fill would cover picture and title.
    drawTitle(painter, DrawImage(painter, frame, state, gcHalfLine), state);
}

QSize GUICustomButtonCell::cellSize(const QFontMetrics& font, const ButtonState_t& state) const {
    constexpr QSize cMargins(8, 8);
    const QSize image = state.image.deviceIndependentSize().toSize();
    // Picture and title stand side by side, so widths add up while the greater height counts. A
    // title of 40 by 16 with a picture of 16 by 16 needs 64 by 24.
    return cMargins + QSize(font.horizontalAdvance(state.title) + image.width(),
                            std::max(font.height(), image.height()));
}

void GUICustomButtonCell::drawTitle(QPainter& painter, const QRectF& frame,
                                    const ButtonState_t& state) const {
    painter.setPen(buttonRenderer.titleColor(state));
    painter.drawText(frame.translated(0, controlSize == ControlSize_t::Regular ? -1 : 0),
                     Qt::AlignCenter, state.title);
}

GUIDarkButtonCell::GUIDarkButtonCell() {
    buttonRenderer = DarkRenderer();
}

QSize GUIDarkBackButtonCell::cellSize(const QFontMetrics& font, const ButtonState_t& state) const {
    // Extra width for the tip, which takes cArrowDepth from the body of the button.
    constexpr QSize cArrowRoom(14, 0);
    return GUIDarkButtonCell::cellSize(font, state) + cArrowRoom;
}

void GUIDarkBackButtonCell::drawTitle(QPainter& painter, const QRectF& frame,
                                      const ButtonState_t& state) const {
    constexpr double cPastArrow = 3;
    const QTransform side = InReadingDirection(painter, frame);
    // The shift is made before the mapping, so that it leads away from the tip in either reading
    // direction.
    GUIDarkButtonCell::drawTitle(painter, side.mapRect(frame.translated(cPastArrow, 0)), state);
}

void GUICustomPopUpButtonCell::drawWithFrame(QPainter& painter, const QRectF& frame,
                                             const ButtonState_t& state) const {
    constexpr double cArrowRoom = 18;
    const QColor color = buttonRenderer.titleColor(state);
    buttonRenderer.drawBezelWithFrame(painter, Inset(frame, 1), state);
    const QTransform side = InReadingDirection(painter, frame);
    PaintShape(painter, side.map(PopUpArrows(frame, pullsDown)), color);
    // DrawImage() returns a rectangle already mapped to the reading direction. Mapping it again
    // brings it back to the left-to-right layout, where the margins can be taken off at the proper
    // ends, and the drawing call maps the result once more. The arrows reach 15 in from the edge,
    // so their room of 18 leaves 3 before the title.
    const QRectF title = side.mapRect(DrawImage(painter, frame, state, 0));
    painter.setPen(color);
    painter.drawText(side.mapRect(title.adjusted(2 * cImageGap, 0, -cArrowRoom, 0)),
                     Qt::AlignVCenter, state.title);
}

GUIDarkPopUpButtonCell::GUIDarkPopUpButtonCell() {
    buttonRenderer = DarkRenderer();
}

QRectF GUIHyperlinkButtonCell::drawTitle(QPainter& painter, const QRectF& frame,
                                         const ButtonState_t& state) const {
    QFont font = painter.font();
    font.setUnderline(true);
    // Set before anything is measured, since the metrics below are those of the painter's font.
    painter.setFont(font);
    const QColor usual = ColorOr(fontColor, LinkColorOn(state.groundColor));
    painter.setPen(!state.isEnabled      ? gcGray
                   : state.isHighlighted ? ColorOr(highlightFontColor, usual)
                                         : usual);

    constexpr int cFlags = Qt::TextWordWrap;
    // At least one line is allowed, so a frame lower than the font does not cut the title down to
    // nothing.
    const double room = std::max<double>(frame.height(), painter.fontMetrics().height());
    QString shown = state.title;
    // Drops one character at a time from the end until the wrapped text fits: "Read more" is tried
    // next as "Read mor…". If nothing fits, the ellipsis alone remains and the loop ends at 0.
    for (qsizetype kept = shown.size();
         kept > 0 && painter.boundingRect(frame, cFlags, shown).height() > room;) {
        shown = state.title.left(--kept) + u'…';
    }
    QRectF taken;
    painter.drawText(frame, cFlags, shown, &taken);
    // What the text really covers, which may be less than the frame.
    return taken;
}

void GUICustomSegmentedCell::drawSegment(QPainter& painter, const QRectF& frame,
                                         const Segment_t& segment) const {
    Gradient_t fill{deselectedTopColor, deselectedBottomColor};
    if (segment.isSelected) {
        // A selected segment that is disabled shows the deselected colours upside down, so the
        // selection can still be seen.
        fill = segment.state.isEnabled ? Gradient_t{selectedTopColor, selectedBottomColor}
                                       : Gradient_t{deselectedBottomColor, deselectedTopColor};
    }
    const bool isFilled = fill.start.isValid();
    // Chosen to stand out from the fill or, without one, from the ground. It then serves for the
    // outline as well as for a label without a colour of its own.
    const QColor plain = TextColorOn(ColorOr(fill.start, segment.state.groundColor));
    PaintShape(painter, SegmentOutline(frame, segment.isFirst, segment.isLast),
               isFilled ? fill.Downwards(frame) : QBrush(), isFilled ? Qt::black : plain);
    painter.setPen(ColorOr(labelColor, plain));
    painter.drawText(frame.translated(0, -1), Qt::AlignCenter, segment.state.title);
    // The state passed on holds just the picture. With its title empty, DrawImage() centres the
    // picture instead of putting it at the beginning.
    DrawImage(painter, frame, {.image = segment.state.image}, 0);
}

}  // namespace gui
