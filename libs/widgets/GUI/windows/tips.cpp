#include "GUI/windows/tips.h"

#include <QApplication>
#include <QLabel>
#include <QStyle>
#include <QToolTip>
#include <algorithm>

#include "GUI/additions/resources.h"

namespace gui {

namespace {

using namespace std::chrono_literals;

constexpr auto cTick = 20ms;
constexpr auto cTipLife = 5s;  // after which it fades out within a second
constexpr double cFaintest = 0.01;
constexpr int cTipMargin = 8;
constexpr int cLeastTipHeight = 22;
constexpr QPoint cPointerToBottomLeft(24, 20);

constexpr QRect cIconFrame(10, 10, 32, 32);
constexpr QRect cTextFrame(52, 10, 240, 32);
constexpr QSize cPopoverSize(302, 52);

}  // namespace

GUIMouseTipWindowController& GUIMouseTipWindowController::sharedController() {
    static auto& controller = *new GUIMouseTipWindowController;
    return controller;
}

GUIMouseTipWindowController::GUIMouseTipWindowController() : mTextField(new QLabel(&mWindow)) {
    mWindow.glassWindowDelegate = this;
    mWindow.setWindowFlags(Qt::ToolTip | Qt::FramelessWindowHint | Qt::WindowTransparentForInput);
    mTextField->setTextFormat(Qt::PlainText);
    mTextField->setAlignment(Qt::AlignCenter);
    mTextField->setPalette(QToolTip::palette());
    mTextField->setBackgroundRole(QPalette::ToolTipBase);
    mTextField->setForegroundRole(QPalette::ToolTipText);
    mTextField->setAutoFillBackground(true);
    mTimer.callOnTimeout([this] { timerFired(); });
    QObject::connect(qApp, &QGuiApplication::applicationStateChanged, &mTimer,
                     [this](Qt::ApplicationState state) {
                         state == Qt::ApplicationActive ? applicationDidBecomeActive()
                                                        : applicationDidResignActive();
                     });
}

void GUIMouseTipWindowController::showTipText(const QString& text) {
    mElapsedTime = {};
    mTextField->setText(text);
    const QSize needed = mTextField->sizeHint();
    mTextField->resize(needed.width() + 2 * cTipMargin, std::max(needed.height(), cLeastTipHeight));
    mWindow.resize(mTextField->size());
    followPointer();
    mWindow.setWindowOpacity(1);
    mWindow.show();
    mTimer.start(cTick);
}

void GUIMouseTipWindowController::cancelTipText() {
    mTextField->clear();
    mWindow.hide();
    mTimer.stop();
}

void GUIMouseTipWindowController::applicationDidResignActive() {
    mWindow.hide();
}

void GUIMouseTipWindowController::applicationDidBecomeActive() {
    mWindow.setVisible(mTimer.isActive());
}

void GUIMouseTipWindowController::timerFired() {
    followPointer();
    mElapsedTime += cTick;
    if (mElapsedTime <= cTipLife) {
        return;
    }
    const double opacity = 1 - std::chrono::duration<double>(mElapsedTime - cTipLife).count();
    mWindow.setWindowOpacity(opacity);
    if (opacity < cFaintest) {
        cancelTipText();
    }
}

void GUIMouseTipWindowController::followPointer() {
    mWindow.move(QCursor::pos() + cPointerToBottomLeft +
                 QPoint(tipOffset.width(), -tipOffset.height() - mWindow.height()));
}

GUITextPopoverController::GUITextPopoverController()
    : mPopover(new QWidget),
      mImageView(new QLabel(&mPopover.contentView())),
      mTextField(new QLabel(&mPopover.contentView())) {
    mTextField->setWordWrap(true);
    mTextField->setMinimumHeight(cIconFrame.height());
}

void GUITextPopoverController::showTextPopover(const QString& text, const QRect& rect,
                                               const QWidget& view, Qt::Edge preferredEdge,
                                               bool isCritical) {
    setContent(text, Qt::PlainText, isCritical);
    mPopover.showRelativeToRect(rect, view, preferredEdge);
}

void GUITextPopoverController::showAttributedTextPopover(const QString& html, const QRect& rect,
                                                         const QWidget& view,
                                                         Qt::Edge preferredEdge, bool isCritical) {
    setContent(html, Qt::RichText, isCritical);
    mPopover.showRelativeToRect(rect, view, preferredEdge);
}

void GUITextPopoverController::sizePopoverToFit() {
    // From the full width, which an earlier short text has given up.
    mImageView->setGeometry(cIconFrame);
    mTextField->setGeometry(cTextFrame);
    mPopover.setContentSize(cPopoverSize);
    mPopover.resizeForTextFieldContents(mTextField);
    const QWidget& content = mPopover.contentView();
    for (QLabel* part : {mImageView, mTextField}) {
        part->setGeometry(
            QStyle::visualRect(content.layoutDirection(), content.rect(), part->geometry()));
    }
}

void GUITextPopoverController::setContent(const QString& text, Qt::TextFormat format,
                                          bool isCritical) {
    mImageView->setPixmap(
        imageNamed(isCritical ? "notif_icon_critical" : "notif_icon_informative"));
    mTextField->setTextFormat(format);
    mTextField->setText(text);
    sizePopoverToFit();
}

}  // namespace gui
