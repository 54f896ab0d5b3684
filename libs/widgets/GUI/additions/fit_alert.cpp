#include "GUI/additions/fit_alert.h"

#include <QApplication>
#include <QPainter>
#include <QPointer>
#include <QTimer>

#include "GUI/additions/resources.h"
#include "GUI/additions/text_fitting.h"
#include "GUI/alert.h"
#include "GUI/widget_additions.h"
#include "base/log.h"
#include "base/metadata.h"

namespace gui {

namespace {

constexpr std::chrono::milliseconds cRetryInterval{500};
constexpr double cOutlineWidth = 5;
constexpr float cAlertingAlpha = 0.3f;

bool IsRelease() {
    return base::system::AppMetaData().IsRelease();
}

QSize NeededSize(const QWidget& control) {
    if (control.hasHeightForWidth()) {
        return control.size().expandedTo(optimalSizeHeightFlexible(control));
    }
    return optimalSizeWidthFlexible(control);
}

win::Question_t FitAlert(const QSizeF& designed, const QSizeF& needed) {
    const QSizeF delta = needed - designed;
    const QString sizes = QString::asprintf(
        "Default size:\nw:%.2f, h:%.2f\n\nFitted size:\nw:%.2f, h:%.2f\n\nDelta size:\n w:%.2f, "
        "h:%.2f",
        designed.width(), designed.height(), needed.width(), needed.height(), delta.width(),
        delta.height());
    return {.message = L"DEV ALERT: String doesn't fit in control.",
            .details = sizes.toStdWString(),
            .buttons = {localizedText("Arvine", "ok").toStdWString()}};
}

}  // namespace

void GUIFitAlertProtocol::testFit() {
    GUIFitAlertControlHelper::testFitControl(*this);
}

void GUIFitAlertProtocol::showFitFailedAlert() {
    GUIFitAlertControlHelper::showFitFailedAlertForControl(*this);
}

void GUIFitAlertControlHelper::startUpControl(GUIFitAlertProtocol& checked) {
    checked.doesFit = true;
    checked.alertIsUp = false;
    checked.debugMonitor = dynamic_cast<GUIDebugMonitorProtocol*>(QCoreApplication::instance());
    controlUpdated(checked);
}

void GUIFitAlertControlHelper::controlUpdated(GUIFitAlertProtocol& checked) {
    if (!IsRelease()) {
        QTimer::singleShot(0, &checked.control(), [&checked] { checked.testFit(); });
    }
}

void GUIFitAlertControlHelper::testFitControl(GUIFitAlertProtocol& checked) {
    checked.doesFit = true;
    checked.alertIsUp = false;
    if (IsRelease()) {
        return;
    }
    QWidget& control = checked.control();
    const QSize needed = NeededSize(control);
    checked.sizedFrame = QRect(control.pos(), needed);
    checked.doesFit = needed.width() <= control.width() && needed.height() <= control.height();
    control.update();
    if (!checked.doesFit) {
        const std::wstring text = stringValue(control).toStdWString();
        showFitFailedAlertForControl(checked);
        base::system::Log(base::system::LogLevel::Warning, text);
    }
}

void GUIFitAlertControlHelper::showFitFailedAlertForControl(GUIFitAlertProtocol& checked) {
    const QPointer<QWidget> control = &checked.control();  // may end while the alert is up
    GUIDebugMonitorProtocol* const monitor = checked.debugMonitor;
    if (monitor != nullptr && monitor->guiDebugIsAlerting()) {
        QTimer::singleShot(cRetryInterval, control, [&checked] { checked.showFitFailedAlert(); });
        return;
    }
    const auto setAlerting = [&](bool isAlerting) {
        if (monitor != nullptr) {
            monitor->setGuiDebugIsAlerting(isAlerting);
        }
        if (control) {
            checked.alertIsUp = isAlerting;
            control->update();
        }
    };
    setAlerting(true);
    NSAlert(FitAlert(control->size(), checked.sizedFrame.size())).runModal();
    setAlerting(false);
}

void GUIFitAlertControlHelper::drawFitWarnings(GUIFitAlertProtocol& checked, const QRect& rect) {
    if (IsRelease()) {
        return;
    }
    QPainter painter(&checked.control());
    if (!checked.doesFit) {
        painter.setPen(QPen(Qt::red, cOutlineWidth));
        painter.drawRect(rect);
    }
    if (checked.alertIsUp) {
        painter.fillRect(rect, QColor::fromRgbF(1, 0, 0, cAlertingAlpha));
    }
}

GUIFitAlertTextField::GUIFitAlertTextField(QWidget* parent) : QLabel(parent) {
    setTextFormat(Qt::PlainText);
    GUIFitAlertControlHelper::startUpControl(*this);
}

void GUIFitAlertTextField::setStringValue(const QString& text) {
    setText(text);
    GUIFitAlertControlHelper::controlUpdated(*this);
}

void GUIFitAlertTextField::paintEvent(QPaintEvent* event) {
    QLabel::paintEvent(event);
    GUIFitAlertControlHelper::drawFitWarnings(*this, rect());
}

GUIFitAlertButton::GUIFitAlertButton(QWidget* parent) : QPushButton(parent) {
    GUIFitAlertControlHelper::startUpControl(*this);
}

void GUIFitAlertButton::setTitle(const QString& title) {
    setText(textForButton(title));
    GUIFitAlertControlHelper::controlUpdated(*this);
}

void GUIFitAlertButton::paintEvent(QPaintEvent* event) {
    QPushButton::paintEvent(event);
    GUIFitAlertControlHelper::drawFitWarnings(*this, rect());
}

}  // namespace gui
