#pragma once

#include <QColor>

#include "GUI/windows/fade_window.h"
#include "GUI/windows/glass_window.h"

class QPainterPath;
class QScrollArea;

namespace gui {

// Paints a speech bubble. Its rectangle and point count from the bottom left, y growing upwards.
// Call update() after changing a property.
class GUIPopUpView : public QWidget {
public:
    explicit GUIPopUpView(QWidget* parent = nullptr);
    // A view that is filled by a bubble whose tail points down from the middle.
    explicit GUIPopUpView(const QRect& frame, QWidget* parent = nullptr);

    // The bubble in Qt's coordinates. There is a tail only to a point straight out from one of the
    // edges.
    QPainterPath outline() const;

    QRectF bubbleRect;
    QPointF calloutPoint;
    float cornerRadius = 6;
    float tailWidth = 24;
    QColor backgroundColor = Qt::white;
    QColor strokeColor = Qt::white;
    bool drawCallout = true;
    bool shouldStroke = false;

private:
    void paintEvent(QPaintEvent* event) override;
};

class GUIPopUpWindowController;

class GUIPopUpWindow : public BorderlessWindow_t {
public:
    bool canBecomeKeyWindow() const override;
    unsigned level() const override { return cFloatingLevel; }

    const GUIPopUpWindowController* windowController = nullptr;

private:
    static constexpr unsigned cFloatingLevel = 3;
};

class GUIPopUpWindowViewControllerProtocol {
public:
    virtual ~GUIPopUpWindowViewControllerProtocol() = default;
    virtual void guiPopUpWillClose() = 0;  // must not delete the controller, but for deleteLater()
};

// Shows a view in a bubble that points at a place of the screen. Its own child windows close with
// it.
class GUIPopUpWindowController : public GUIFadeWindowController {
public:
    // Takes over the view.
    GUIPopUpWindowController(QWidget* contentView, const QRect& bubble, const QPoint& callout,
                             QWidget* parent, bool closesOnResignedKeyWindow);

    void updatePopUp();  // after a change of the properties
    void close() override;

    QScrollArea& scrollView() const { return *mScrollView; }
    GUIPopUpView& popUpView() const { return *mPopUpView; }

    QPointer<QWidget> documentView;  // one that it replaces is deleted
    QRect windowRect;                // of the bubble without its tail, on the screen
    QPoint calloutPoint;
    QPointer<QWidget> parentWindow;
    bool closeOnResignedKeyWindow;
    QColor backgroundColor;  // if valid
    double calloutWidth = 24;
    bool drawCallout = true;
    bool canBecomeKeyWindow = true;
    GUIPopUpWindowViewControllerProtocol* delegate = nullptr;

private:
    void windowWillShow() override;
    bool eventFilter(QObject* watched, QEvent* event) override;
    void popUpWillClose();
    void closeChildWindows();

    GUIPopUpView* mPopUpView;
    QScrollArea* mScrollView;
    bool mIsOpen = false;  // also while it is hidden with its parent
};

}  // namespace gui
