#include "GUI/windows/fade_window.h"

#include <QEvent>
#include <QLabel>
#include <QVBoxLayout>

#include "GUI/windows/glass_window.h"
#include "WIN/system_info.h"

namespace gui {

namespace {

using namespace std::chrono_literals;

constexpr auto cFadeInDuration = 250ms;
constexpr auto cFadeOutDuration = 400ms;
constexpr auto cCloseDelay = 500ms;
constexpr auto cGlideDelay = 100ms;
constexpr auto cLinger = 1s;

QLabel* AddLabel(QWidget& window, const QString& text) {
    auto* label = new QLabel(text);
    label->setTextFormat(Qt::PlainText);
    label->setWordWrap(true);
    window.layout()->addWidget(label);
    return label;
}

std::unique_ptr<QWidget> PointerWindow() {
    auto window = std::make_unique<QFrame>(nullptr, Qt::ToolTip | Qt::FramelessWindowHint);
    window->setAttribute(Qt::WA_ShowWithoutActivating);
    window->setFrameShape(QFrame::StyledPanel);
    (new QVBoxLayout(window.get()))->setSizeConstraint(QLayout::SetFixedSize);
    return window;
}

}  // namespace

GUIFadeWindowController::GUIFadeWindowController(std::unique_ptr<QWidget> window)
    : mWindow(std::move(window)), mFade(mWindow.get(), "windowOpacity") {
    mCloseTimer.setSingleShot(true);
    mCloseTimer.callOnTimeout([this] { closeWithoutAnimation(); });
}

GUIFadeWindowController::~GUIFadeWindowController() {
    mWindow->removeEventFilter(this);
}

void GUIFadeWindowController::awakeFromNib() {
    mAwakeFromNibCalled = true;
    mWindow->installEventFilter(this);
}

void GUIFadeWindowController::showWindow() {
    const bool fades = canFade() && !mWindow->isVisible();
    showWithOpacity(fades ? 0 : 1);
    if (fades) {
        fadeTo(1, cFadeInDuration);
    }
}

void GUIFadeWindowController::showWindowWithoutAnimation() {
    showWithOpacity(1);
}

void GUIFadeWindowController::close() {
    if (!canFade() || !mWindow->isVisible()) {
        closeWithoutAnimation();
    } else if (!mCloseTimer.isActive()) {
        mCloseTimer.start(cCloseDelay);
        fadeTo(0, cFadeOutDuration);
    }
}

void GUIFadeWindowController::closeWithoutAnimation() {
    mCloseTimer.stop();
    mFade.stop();
    mWindow->close();
}

bool GUIFadeWindowController::eventFilter(QObject* /*watched*/, QEvent* event) {
    if (event->type() != QEvent::Close || !event->spontaneous()) {
        return false;
    }
    event->ignore();
    close();
    return true;
}

bool GUIFadeWindowController::canFade() const {
    if (!mAwakeFromNibCalled) {
        win::Log(
            L"TSFadeWindowController's awakeFromNib wasn't called, won't fade. Try adding [super "
            L"awakeFromNib] in derived class.");
    }
    return mAwakeFromNibCalled;
}

void GUIFadeWindowController::fadeTo(double opacity, std::chrono::milliseconds duration) {
    mFade.stop();
    mFade.setStartValue(mWindow->windowOpacity());
    mFade.setEndValue(opacity);
    mFade.setDuration(static_cast<int>(duration.count()));
    mFade.start();
}

void GUIFadeWindowController::showWithOpacity(double opacity) {
    mCloseTimer.stop();
    mFade.stop();
    mWindow->setWindowOpacity(opacity);
    windowWillShow();
    mWindow->show();
    mWindow->raise();
    if (!mWindow->testAttribute(Qt::WA_ShowWithoutActivating)) {
        mWindow->activateWindow();  // not every window manager does so for windows without a frame
    }
}

GUIPointerWindowController::GUIPointerWindowController(const QString& title, const QString& info,
                                                       const QPoint& start, const QPoint& end,
                                                       float lifetimeSeconds, QWidget* parentWindow)
    : GUIFadeWindowController(PointerWindow()),
      mTitleText(AddLabel(window(), title)),
      mInfoText(AddLabel(window(), info)),
      mParentWindow(parentWindow),
      mEndPoint(end) {
    QFont bold = mTitleText->font();
    bold.setBold(true);
    mTitleText->setFont(bold);
    awakeFromNib();
    window().layout()->activate();
    window().setGeometry(windowFrameForPointPos(start));
    const auto life = std::chrono::round<std::chrono::milliseconds>(
        std::chrono::duration<float>(lifetimeSeconds));
    QTimer::singleShot(cGlideDelay, this, [this] { moveToEndPoint(); });
    QTimer::singleShot(cGlideDelay + life + cLinger, this, [this] { close(); });
    if (parentWindow != nullptr) {
        addChildWindow(*parentWindow, window());
    }
    showWindow();
}

QString GUIPointerWindowController::titleText() const {
    return mTitleText->text();
}

void GUIPointerWindowController::setTitleText(const QString& text) {
    mTitleText->setText(text);
}

QString GUIPointerWindowController::infoText() const {
    return mInfoText->text();
}

void GUIPointerWindowController::setInfoText(const QString& text) {
    mInfoText->setText(text);
}

void GUIPointerWindowController::close() {
    if (mParentWindow) {
        removeChildWindow(*mParentWindow, window());
    }
    GUIFadeWindowController::close();
}

QRect GUIPointerWindowController::windowFrameForPointPos(const QPoint& point) const {
    return {point - QPoint(0, window().height() / 2), window().size()};
}

void GUIPointerWindowController::moveToEndPoint() {
    auto* glide = new QPropertyAnimation(&window(), "geometry", this);
    glide->setEndValue(windowFrameForPointPos(mEndPoint));
    glide->setEasingCurve(QEasingCurve::InOutQuad);
    glide->start(QAbstractAnimation::DeleteWhenStopped);
}

}  // namespace gui
