#pragma once

#include <QList>
#include <QPixmap>
#include <QRect>

class QButtonGroup;
class QMenu;
class QWidget;

// Places and groups of views. All coordinates are Qt's: y grows downwards.
namespace gui {

QList<QWidget*> subviews(const QWidget& view);  // direct children that are no windows

// For a view whose window was never made, this logs it and gives the window's coordinates.
QRect screenRect(const QWidget& view);
QRect convertRectToScreen(const QWidget& view, const QRect& rect);
QPoint convertPointToScreen(const QWidget& view, const QPoint& point);
QPoint gui_convertPointFromScreen(const QWidget& window, const QPoint& point);
bool isMouseInView(const QWidget& view);

// The width becomes the other's less (margin - minWidth), within the limits; 0 where the other is
// narrower than margin and minimum together.
void resizeWidthRelativeToView(QWidget& view, const QWidget& other, float margin, float minWidth,
                               float maxWidth);

// A subview keeps its place in a direction in which it is larger than the view.
void centerSubview(const QWidget& view, QWidget& subview);
void centerSubviewHorizontally(const QWidget& view, QWidget& subview);
void centerSubviewVertically(const QWidget& view, QWidget& subview);
void moveSubviewToTopLeft(const QWidget& view, QWidget& subview);

QPixmap contentImage(QWidget& view);

// Puts the subview in the bottom left corner, and moves the others up by its height.
void addSubviewBelowSiblingViews(QWidget& view, QWidget& subview);

// Labels and text fields only change their colour. Views that are no controls stay as they are.
void setSubviewsEnabled(QWidget& view, bool enabled);

// Works also where one segment of the group must otherwise be selected.
void deselectAllSegments(QButtonGroup& segments);

// Passes over items whose object name begins with "_". Submenus are not entered.
void setAllItemsEnabled(QMenu& menu, bool enabled);

}  // namespace gui
