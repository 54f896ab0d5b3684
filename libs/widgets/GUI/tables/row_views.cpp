/*
 * Paints the ground and the selection of table rows, either as plain rows or as slices of one
 * rounded box around a group. Both classes only keep colours and measures and paint into the
 * rectangle they are given. In a group each row draws its own slice of the box, so type must match
 * the row's place for the outline to join up.
 */
#include "GUI/tables/row_views.h"

namespace gui {

GUITableRowView::GUITableRowView(std::variant<Gradient_t, QColor> selectionFill,
                                 const QColor& selStrokeColor, float selCornerRadius,
                                 const QColor& backgroundColor)
    : mSelFill(selectionFill),
      mSelStrokeColor(selStrokeColor),
      mSelCornerRadius(selCornerRadius),
      mBgColor(backgroundColor) {}

void GUITableRowView::drawBackgroundInRect(QPainter& painter, const QRectF& bounds) const {
    PaintShape(painter, Rounded(bounds, 0), mBgColor);
}

void GUITableRowView::drawSelectionInRect(QPainter& painter, const QRectF& bounds) const {
    // The gradient is fitted to the row only here, since its height is known only when painting.
    const auto* gradient = std::get_if<Gradient_t>(&mSelFill);
    PaintShape(painter, Rounded(bounds, mSelCornerRadius),
               gradient ? gradient->Downwards(bounds) : std::get<QColor>(mSelFill),
               mSelStrokeColor);
}

GUIGroupedTableRowView::GUIGroupedTableRowView(Type_t place, const QColor& fillColor,
                                               const QColor& selectedFillColor,
                                               const QColor& strokeColor, float cornerRadius,
                                               GridStyle_t gridStyle)
    : type(place),
      mBgColor(fillColor),
      mSelBgColor(selectedFillColor),
      mStrokeColor(strokeColor),
      mCornerRadius(cornerRadius),
      mGridStyle(gridStyle) {}

void GUIGroupedTableRowView::drawBackgroundInRect(QPainter& painter, const QRectF& bounds) const {
    // Fills the whole row first, as the box drawn next leaves out the margin and the corners.
    PaintShape(painter, Rounded(bounds, 0), mBgColor);
    drawWithFillColor(painter, bounds, mBgColor);
}

void GUIGroupedTableRowView::drawSelectionInRect(QPainter& painter, const QRectF& bounds) const {
    drawWithFillColor(painter, bounds, mSelBgColor);
}

void GUIGroupedTableRowView::drawWithFillColor(QPainter& painter, const QRectF& bounds,
                                               const QColor& color) const {
    constexpr double cMargin = 2.5;
    constexpr double cDash = 2;
    const Type_t place = isFloating ? Type_t::Middle : type;
    const bool hasRowAbove = place == Type_t::Middle || place == Type_t::Last;
    const bool hasRowBelow = place == Type_t::Middle || place == Type_t::First;
    // Corners that shall not show are pushed out of the row.
    const double out = mCornerRadius + cMargin;
    const QRectF box =
        Inset(bounds, cMargin).adjusted(0, hasRowAbove ? -out : 0, 0, hasRowBelow ? out : 0);
    painter.save();
    // Cuts off the pushed-out part, which would otherwise cover the neighbouring rows, and keeps
    // to a clip the caller has set.
    painter.setClipRect(bounds, Qt::IntersectClip);
    PaintShape(painter, Rounded(box, mCornerRadius), color, mStrokeColor);
    // The lower of two rows draws the line between them, so it isn't drawn twice.
    if (hasRowAbove && mGridStyle != GridStyle_t::None && mStrokeColor.isValid()) {
        QPen pen(mStrokeColor, 1, Qt::SolidLine, Qt::FlatCap);
        if (mGridStyle == GridStyle_t::Dashed) {
            // Dashes are measured in pen widths; with a width of 1, that is 2 on and 2 off.
            pen.setDashPattern({cDash, cDash});
        }
        painter.setPen(pen);
        painter.drawLine(QLineF(box.left(), bounds.top(), box.right(), bounds.top()));
    }
    painter.restore();
}

}  // namespace gui
