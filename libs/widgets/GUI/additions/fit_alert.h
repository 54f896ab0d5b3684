#pragma once

#include <QLabel>
#include <QPushButton>

// An aid for translators: controls that notice when their text no longer fits, mark themselves red
// and say so. In a release build they are plain controls.
namespace gui {

// Lets only one such alert be on the screen. An application object may derive from it.
class GUIDebugMonitorProtocol {
public:
    virtual ~GUIDebugMonitorProtocol() = default;
    virtual bool guiDebugIsAlerting() const = 0;
    virtual void setGuiDebugIsAlerting(bool isAlerting) = 0;
};

class GUIFitAlertProtocol {
public:
    virtual ~GUIFitAlertProtocol() = default;

    virtual QWidget& control() = 0;
    void testFit();
    void showFitFailedAlert();

    bool doesFit = true;
    bool alertIsUp = false;
    QRect sizedFrame;  // what the text needed at the last check
    GUIDebugMonitorProtocol* debugMonitor = nullptr;
};

class GUIFitAlertControlHelper {
public:
    // Has the control checked on a later pass of the event loop.
    static void startUpControl(GUIFitAlertProtocol& checked);
    static void controlUpdated(GUIFitAlertProtocol& checked);

    static void testFitControl(GUIFitAlertProtocol& checked);
    static void showFitFailedAlertForControl(GUIFitAlertProtocol& checked);
    static void drawFitWarnings(GUIFitAlertProtocol& checked, const QRect& rect);
};

class GUIFitAlertTextField : public QLabel, public GUIFitAlertProtocol {
public:
    explicit GUIFitAlertTextField(QWidget* parent = nullptr);
    QWidget& control() override { return *this; }
    void setStringValue(const QString& text);

private:
    void paintEvent(QPaintEvent* event) override;
};

class GUIFitAlertButton : public QPushButton, public GUIFitAlertProtocol {
public:
    explicit GUIFitAlertButton(QWidget* parent = nullptr);
    QWidget& control() override { return *this; }
    void setTitle(const QString& title);

private:
    void paintEvent(QPaintEvent* event) override;
};

}  // namespace gui
