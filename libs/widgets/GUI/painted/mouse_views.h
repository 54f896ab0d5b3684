#pragma once

#include <QContextMenuEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

namespace gui {

// Points are in the view's own coordinates. Only the left button presses, drags and releases.
class GUIEventViewProtocol {
public:
    virtual ~GUIEventViewProtocol() = default;
    virtual void mouseMoved(const QMouseEvent& /*event*/) {}
    virtual void mouseDown(const QMouseEvent& /*event*/) {}
    virtual void mouseDragged(const QMouseEvent& /*event*/) {}
    virtual void mouseUp(const QMouseEvent& /*event*/) {}
    virtual void mouseEntered(const QEvent& /*event*/) {}
    virtual void mouseExited(const QEvent& /*event*/) {}
};

// Hands its mouse events to the delegate, and swallows them without one.
class GUIEventView : public QWidget {
public:
    explicit GUIEventView(QWidget* parent = nullptr);

    GUIEventViewProtocol* delegate = nullptr;

private:
    bool event(QEvent* event) override;
};

// A control that leaves the context menu to its container.
template <typename Control>
class AllowsMenu_t : public Control {
public:
    using Control::Control;

protected:
    void contextMenuEvent(QContextMenuEvent* event) override { event->ignore(); }
};

using GUIViewAllowsMenu = AllowsMenu_t<QWidget>;
using GUIImageViewAllowsMenu = AllowsMenu_t<QLabel>;
using GUIButtonAllowsMenu = AllowsMenu_t<QPushButton>;
using GUITextFieldAllowsMenu = AllowsMenu_t<QLineEdit>;

// Shows its subviews only while the pointer is over it.
class GUIShowOnHoverView : public GUIViewAllowsMenu {
public:
    using GUIViewAllowsMenu::GUIViewAllowsMenu;
    void setSubviewsHidden(bool hidden);
    bool mouseIsInBounds() const;

private:
    bool event(QEvent* event) override;
};

}  // namespace gui
