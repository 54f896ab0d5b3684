#pragma once

#include <QScrollArea>
#include <QTableView>

#include "GUI/additions/item_views.h"

// Tables, scroll views and collection items that treat keys, clicks or the wheel in their own way.
namespace gui {

class KeyPressTableDelegate_t {
public:
    virtual ~KeyPressTableDelegate_t() = default;
    virtual void rowSelected() {}  // Return, Enter, Tab or a click
    virtual void cancel() = 0;     // Escape
    virtual void upPressedOnFirstRow() = 0;
};

class GUIKeyPressTableView : public CopiesRows_t<QTableView> {
public:
    explicit GUIKeyPressTableView(KeyPressTableDelegate_t& delegate, QWidget* parent = nullptr);
    int selectedRow() const;  // -1 for none

private:
    bool event(QEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

    KeyPressTableDelegate_t& mDelegate;
};

// Its selection is always one range of rows. A Ctrl-click only beeps.
class GUIContiguousSelTableView : public CopiesRows_t<QTableView> {
public:
    explicit GUIContiguousSelTableView(QWidget* parent = nullptr);

private:
    bool viewportEvent(QEvent* event) override;
};

// Leaves the wheel to the view around it.
class GUIPassThroughScrollView : public QScrollArea {
public:
    using QScrollArea::QScrollArea;

private:
    void wheelEvent(QWheelEvent* event) override;
};

// Scrolls sideways for the ordinary wheel too.
class GUIHorizontalScrollView : public QScrollArea {
public:
    using QScrollArea::QScrollArea;

private:
    void wheelEvent(QWheelEvent* event) override;
};

class GUISelectableItemRepresentedObject {
public:
    virtual ~GUISelectableItemRepresentedObject() = default;
    virtual void setSelected(bool selected) = 0;
};

class GUISelectableItemView : public QWidget {
public:
    using QWidget::QWidget;
    bool selected() const { return mSelected; }
    void setSelected(bool selected);

protected:
    virtual void drawSelectionBackgroundInRect(QPainter& /*painter*/, const QRect& /*rect*/) {}
    void paintEvent(QPaintEvent* event) override;

private:
    bool mSelected = false;
};

// Passes its selection on to a GUISelectableItemView and a GUISelectableItemRepresentedObject.
class GUISelectableCollectionViewItem : public CollectionViewItem_t {
public:
    using CollectionViewItem_t::CollectionViewItem_t;
    void setSelected(bool selected) override;
};

}  // namespace gui
