#pragma once

#include <QTimer>

#include "GUI/additions/popover.h"
#include "GUI/windows/glass_window.h"

class QLabel;

namespace gui {

// The one tip that follows the pointer for five seconds and then fades away.
class GUIMouseTipWindowController : private GUIGlassWindowDelegate {
public:
    static GUIMouseTipWindowController& sharedController();

    void showTipText(const QString& text);
    void cancelTipText();

    // A tip is hidden while another program has the keyboard; Qt's application object tells.
    void applicationDidResignActive();
    void applicationDidBecomeActive();

    QWidget& window() { return mWindow; }

    QSize tipOffset{0, 0};  // to the right and up, from the usual place

private:
    GUIMouseTipWindowController();
    bool canBecomeKeyWindow() const override { return false; }
    void timerFired();
    void followPointer();

    GUIGlassWindow mWindow;
    QLabel* mTextField;
    QTimer mTimer;  // runs while there is a tip
    std::chrono::milliseconds mElapsedTime{};
};

// A text with an icon, beside a part of a view.
class GUITextPopoverController {
public:
    GUITextPopoverController();

    void showTextPopover(const QString& text, const QRect& rect, const QWidget& view,
                         Qt::Edge preferredEdge, bool isCritical);
    void showAttributedTextPopover(const QString& html, const QRect& rect, const QWidget& view,
                                   Qt::Edge preferredEdge, bool isCritical);
    void close() { mPopover.close(); }
    void sizePopoverToFit();

    Popover_t& popover() { return mPopover; }

private:
    void setContent(const QString& text, Qt::TextFormat format, bool isCritical);

    Popover_t mPopover;
    QLabel* mImageView;
    QLabel* mTextField;
};

}  // namespace gui
