/*
 * Helpers that place widgets, convert their coordinates and switch groups of them on and off.
 * Conversions to the screen go through convertRectToScreen(), which needs the native window and
 * otherwise falls back to the window's coordinates. The functions that work on a view's children
 * take them from subviews(), so they reach one level down and leave out dialogs and other windows
 * that the view merely owns.
 */
#include "GUI/additions/view_additions.h"

#include <QAbstractButton>
#include <QApplication>
#include <QButtonGroup>
#include <QMenu>
#include <algorithm>
#include <array>

#include "GUI/additions/text_fitting.h"
#include "WIN/system_info.h"

namespace gui {

namespace {

bool IsControl(const QWidget& view) {
    return std::ranges::any_of(std::array{"QAbstractButton", "QAbstractSlider", "QAbstractSpinBox",
                                          "QAbstractItemView", "QComboBox"},
                               [&](const char* kind) { return view.inherits(kind); });
}

// The field itself stays enabled and only borrows the application's colours for the wanted state.
// setColor() without a group sets the colour for active, inactive and disabled alike, so it shows
// whatever state the field is in.
void SetTextLooksEnabled(QWidget& field, bool enabled) {
    QPalette palette = field.palette();
    for (const auto role : {QPalette::WindowText, QPalette::Text}) {
        palette.setColor(role, QApplication::palette().color(
                                   enabled ? QPalette::Active : QPalette::Disabled, role));
    }
    field.setPalette(palette);
}

}  // namespace

QList<QWidget*> subviews(const QWidget& view) {
    QList<QWidget*> children;
    for (QWidget* child : view.findChildren<QWidget*>(Qt::FindDirectChildrenOnly)) {
        if (!child->isWindow()) {
            children << child;
        }
    }
    return children;
}

QRect screenRect(const QWidget& view) {
    return convertRectToScreen(view, view.rect());
}

QRect convertRectToScreen(const QWidget& view, const QRect& rect) {
    // A top-level widget has no window handle until its native window is created, and
    // mapToGlobal() would then have no real position to start from.
    if (view.window()->windowHandle() == nullptr) {
        win::Log(
            L"-[NSView convertRectToScreen:]: trying to get screen frame from view that has no "
            L"window attached");
        return {view.mapTo(view.window(), rect.topLeft()), rect.size()};
    }
    return {view.mapToGlobal(rect.topLeft()), rect.size()};
}

QPoint convertPointToScreen(const QWidget& view, const QPoint& point) {
    return convertRectToScreen(view, {point, QSize(0, 0)}).topLeft();
}

QPoint gui_convertPointFromScreen(const QWidget& window, const QPoint& point) {
    return window.mapFromGlobal(point);
}

bool isMouseInView(const QWidget& view) {
    // The handle is checked first, because screenRect() would otherwise log and return window
    // coordinates, which cannot be compared with the cursor's place on the screen.
    return view.window()->windowHandle() != nullptr && screenRect(view).contains(QCursor::pos());
}

void resizeWidthRelativeToView(QWidget& view, const QWidget& other, float margin, float minWidth,
                               float maxWidth) {
    const auto room = static_cast<float>(other.width());
    // With margin 40, minimum 10 and maximum 500, another view 300 wide gives 300 - 30 = 270, and
    // one 45 wide gives 0, as 50 does not fit. The maximum is applied last and so wins over the
    // minimum.
    const float width = margin + minWidth > room
                            ? 0
                            : std::min(std::max(room - (margin - minWidth), minWidth), maxWidth);
    view.resize(qRound(width), view.height());
}

void centerSubview(const QWidget& view, QWidget& subview) {
    centerSubviewHorizontally(view, subview);
    centerSubviewVertically(view, subview);
}

void centerSubviewHorizontally(const QWidget& view, QWidget& subview) {
    if (subview.width() <= view.width()) {
        subview.move((view.width() - subview.width()) / 2, subview.y());
    }
}

void centerSubviewVertically(const QWidget& view, QWidget& subview) {
    if (subview.height() <= view.height()) {
        subview.move(subview.x(), (view.height() - subview.height()) / 2);
    }
}

void moveSubviewToTopLeft(const QWidget& view, QWidget& subview) {
    // The x is set to 0 even for a subview wider than the view; only the y is kept when the
    // subview is too tall.
    subview.move(0, subview.height() <= view.height() ? 0 : subview.y());
}

QPixmap contentImage(QWidget& view) {
    return view.grab();
}

void addSubviewBelowSiblingViews(QWidget& view, QWidget& subview) {
    // The siblings move before the subview is added, so that a new subview is not shifted along
    // with them.
    for (QWidget* sibling : subviews(view)) {
        sibling->move(sibling->x(), sibling->y() - subview.height());
    }
    subview.setParent(&view);
    subview.move(0, view.height() - subview.height());
    // setParent() hides a widget, so it has to be shown again.
    subview.show();
}

void setSubviewsEnabled(QWidget& view, bool enabled) {
    for (QWidget* subview : subviews(view)) {
        // Text fields are sorted out before the controls, so that a field is never really
        // disabled.
        if (isTextField(*subview)) {
            SetTextLooksEnabled(*subview, enabled);
        } else if (IsControl(*subview)) {
            subview->setEnabled(enabled);
        }
    }
}

void deselectAllSegments(QButtonGroup& segments) {
    const bool wasExclusive = segments.exclusive();
    // An exclusive group does not let its checked button be unchecked, so the rule is lifted for
    // the loop and the former setting put back afterwards.
    segments.setExclusive(false);
    for (QAbstractButton* segment : segments.buttons()) {
        segment->setChecked(false);
    }
    segments.setExclusive(wasExclusive);
}

void setAllItemsEnabled(QMenu& menu, bool enabled) {
    for (QAction* item : menu.actions()) {
        // The object name decides, not the visible title. An item that opens a submenu is switched
        // itself, while the items inside it keep their state.
        if (!item->objectName().startsWith('_')) {
            item->setEnabled(enabled);
        }
    }
}

}  // namespace gui
