#pragma once

#include <variant>

#include "GUI/additions/painting.h"

// Painters of what lies behind the cells of a table's row: first the background, then, if the row
// is selected, the selection. An invalid colour is left out.
namespace gui {

class GUITableRowView {
public:
    GUITableRowView(std::variant<Gradient_t, QColor> selectionFill, const QColor& selStrokeColor,
                    float selCornerRadius, const QColor& backgroundColor);

    void drawBackgroundInRect(QPainter& painter, const QRectF& bounds) const;
    void drawSelectionInRect(QPainter& painter, const QRectF& bounds) const;

private:
    std::variant<Gradient_t, QColor> mSelFill;
    QColor mSelStrokeColor;
    float mSelCornerRadius;
    QColor mBgColor;
};

// One row of a rounded box that holds a group of rows.
class GUIGroupedTableRowView {
public:
    enum class Type_t { Only = 0, First = 1, Middle = 2, Last = 3 };
    enum class GridStyle_t { None = 0, Solid = 2, Dashed = 8 };  // of the lines between rows

    GUIGroupedTableRowView(Type_t place, const QColor& fillColor, const QColor& selectedFillColor,
                           const QColor& strokeColor, float cornerRadius, GridStyle_t gridStyle);

    void drawBackgroundInRect(QPainter& painter, const QRectF& bounds) const;
    void drawSelectionInRect(QPainter& painter, const QRectF& bounds) const;

    Type_t type;
    bool isFloating = false;  // looks like a middle row

private:
    void drawWithFillColor(QPainter& painter, const QRectF& bounds, const QColor& color) const;

    QColor mBgColor;
    QColor mSelBgColor;
    QColor mStrokeColor;
    float mCornerRadius;
    GridStyle_t mGridStyle;
};

}  // namespace gui
