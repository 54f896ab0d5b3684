#pragma once

#include <QPointer>
#include <QPropertyAnimation>
#include <QTimer>
#include <QWidget>
#include <memory>

class QLabel;

namespace gui {

// Owns a window that fades in when it is shown and out when it is closed, also by its close button.
// Showing it again while it fades out keeps it open.
class GUIFadeWindowController : public QObject {
public:
    explicit GUIFadeWindowController(std::unique_ptr<QWidget> window);
    ~GUIFadeWindowController() override;

    QWidget& window() const { return *mWindow; }

    // Whoever has filled the window calls this. Without it nothing fades, and the log says so.
    void awakeFromNib();
    bool awakeFromNibCalled() const { return mAwakeFromNibCalled; }

    void showWindow();
    void showWindowWithoutAnimation();
    virtual void close();
    void closeWithoutAnimation();

protected:
    virtual void windowWillShow() {}
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    bool canFade() const;
    void fadeTo(double opacity, std::chrono::milliseconds duration);
    void showWithOpacity(double opacity);

    std::unique_ptr<QWidget> mWindow;
    QPropertyAnimation mFade;
    QTimer mCloseTimer;
    bool mAwakeFromNibCalled = false;
};

// A note that appears at once, glides from one point of the screen to another and closes itself
// 1.1 seconds after its lifetime. The points are those of the middle of its left edge.
class GUIPointerWindowController : public GUIFadeWindowController {
public:
    GUIPointerWindowController(const QString& title, const QString& info, const QPoint& start,
                               const QPoint& end, float lifetimeSeconds, QWidget* parentWindow);

    QString titleText() const;
    void setTitleText(const QString& text);
    QString infoText() const;
    void setInfoText(const QString& text);
    QWidget* parentWindow() const { return mParentWindow; }

    void close() override;

private:
    QRect windowFrameForPointPos(const QPoint& point) const;
    void moveToEndPoint();

    QLabel* mTitleText;
    QLabel* mInfoText;
    QPointer<QWidget> mParentWindow;
    QPoint mEndPoint;
};

}  // namespace gui
