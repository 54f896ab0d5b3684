#include "GUI/windows/pop_up.h"

#include <QEvent>
#include <QScrollArea>
#include <algorithm>
#include <cmath>
#include <utility>

#include "GUI/additions/painting.h"

namespace gui {

namespace {

constexpr float cTailShareOfHeight = 0.2f;
constexpr double cQuarterTurn = 90;

// Cuts the window to the shape, for desktops that can't blend it with what lies behind.
QRegion MaskOf(const QPainterPath& shape) {
    return QRegion(shape.toFillPolygon().toPolygon());
}

}  // namespace

GUIPopUpView::GUIPopUpView(QWidget* parent) : QWidget(parent) {}

GUIPopUpView::GUIPopUpView(const QRect& frame, QWidget* parent) : QWidget(parent) {
    setGeometry(frame);
    tailWidth = std::min(static_cast<float>(frame.height()) * cTailShareOfHeight, tailWidth);
    bubbleRect = QRectF(0, tailWidth, frame.width(), frame.height() - double{tailWidth});
    calloutPoint = QPointF(frame.width() / 2.0, 0);
}

QPainterPath GUIPopUpView::outline() const {
    const QRectF exact = Inset(bubbleRect, shouldStroke ? 1 : 0);
    const QRectF body(QPointF(std::trunc(exact.left()), height() - std::trunc(exact.bottom())),
                      QPointF(std::trunc(exact.right()), height() - std::trunc(exact.top())));
    const QPointF tip(calloutPoint.x(), height() - calloutPoint.y());
    const bool isAboveOrBelow = body.left() < tip.x() && tip.x() < body.right();
    const bool isBeside = body.top() < tip.y() && tip.y() < body.bottom();
    const double across = 2 * cornerRadius;

    QPainterPath path;
    path.moveTo(body.left(), body.bottom() - cornerRadius);
    const auto corner = [&](double x, double y, double startAngle) {
        path.arcTo(x, y, across, across, startAngle, cQuarterTurn);
    };
    const auto tail = [&](bool isHere, const QPointF& foot, const QPointF& direction) {
        if (drawCallout && isHere) {
            path.lineTo(foot - direction * tailWidth / 2);
            path.lineTo(tip);
            path.lineTo(foot + direction * tailWidth / 2);
        }
    };
    corner(body.left(), body.bottom() - across, 2 * cQuarterTurn);
    tail(isAboveOrBelow && tip.y() > body.bottom(), {tip.x(), body.bottom()}, {1, 0});
    corner(body.right() - across, body.bottom() - across, 3 * cQuarterTurn);
    tail(isBeside && tip.x() > body.right(), {body.right(), tip.y()}, {0, -1});
    corner(body.right() - across, body.top(), 0);
    tail(isAboveOrBelow && tip.y() < body.top(), {tip.x(), body.top()}, {-1, 0});
    corner(body.left(), body.top(), cQuarterTurn);
    tail(isBeside && tip.x() < body.left(), {body.left(), tip.y()}, {0, 1});
    path.closeSubpath();
    return path;
}

void GUIPopUpView::paintEvent(QPaintEvent* /*event*/) {
    QPainter painter(this);
    PaintShape(painter, outline(), backgroundColor, shouldStroke ? strokeColor : QColor());
}

bool GUIPopUpWindow::canBecomeKeyWindow() const {
    return windowController == nullptr || windowController->canBecomeKeyWindow;
}

GUIPopUpWindowController::GUIPopUpWindowController(QWidget* contentView, const QRect& bubble,
                                                   const QPoint& callout, QWidget* parent,
                                                   bool closesOnResignedKeyWindow)
    : GUIFadeWindowController(std::make_unique<GUIPopUpWindow>()),
      documentView(contentView),
      windowRect(bubble),
      calloutPoint(callout),
      parentWindow(parent),
      closeOnResignedKeyWindow(closesOnResignedKeyWindow),
      mPopUpView(new GUIPopUpView(&window())),
      mScrollView(new QScrollArea(mPopUpView)) {
    static_cast<GUIPopUpWindow&>(window()).windowController = this;
    mScrollView->setFrameShape(QFrame::NoFrame);
    mScrollView->viewport()->setAutoFillBackground(false);
    awakeFromNib();
    updatePopUp();
}

void GUIPopUpWindowController::updatePopUp() {
    if (documentView && mScrollView->widget() != documentView) {
        mScrollView->setWidget(documentView);
        documentView->setAutoFillBackground(false);
    }
    const QRectF body = windowRect;
    const QPointF tip = calloutPoint;
    const QRectF frame(QPointF(std::min(body.left(), tip.x()), std::min(body.top(), tip.y())),
                       QPointF(std::max(body.right(), tip.x()), std::max(body.bottom(), tip.y())));
    mPopUpView->bubbleRect = {QPointF(body.left() - frame.left(), frame.bottom() - body.bottom()),
                              body.size()};
    mPopUpView->calloutPoint = {tip.x() - frame.left(), frame.bottom() - tip.y()};
    mPopUpView->tailWidth = static_cast<float>(calloutWidth);
    mPopUpView->drawCallout = drawCallout;
    mPopUpView->backgroundColor = ColorOr(backgroundColor, mPopUpView->backgroundColor);
    mPopUpView->setPalette(PaletteOn(mPopUpView->backgroundColor, window().palette()));
    mPopUpView->resize(frame.size().toSize());
    mScrollView->setGeometry(body.translated(-frame.topLeft()).toRect());
    window().setGeometry(frame.toRect());
    window().setMask(MaskOf(mPopUpView->outline()));
    window().update();
}

void GUIPopUpWindowController::close() {
    closeChildWindows();
    GUIFadeWindowController::close();
}

void GUIPopUpWindowController::windowWillShow() {
    mIsOpen = true;
    if (parentWindow) {
        addChildWindow(*parentWindow, window());
    }
}

bool GUIPopUpWindowController::eventFilter(QObject* watched, QEvent* event) {
    if (GUIFadeWindowController::eventFilter(watched, event)) {
        return true;
    }
    if (event->type() == QEvent::WindowDeactivate && closeOnResignedKeyWindow &&
        window().isVisible()) {
        close();
    } else if (event->type() == QEvent::Close && std::exchange(mIsOpen, false)) {
        popUpWillClose();
    }
    return false;
}

void GUIPopUpWindowController::popUpWillClose() {
    closeChildWindows();
    if (parentWindow) {
        removeChildWindow(*parentWindow, window());
    }
    if (delegate != nullptr) {
        delegate->guiPopUpWillClose();
    }
}

void GUIPopUpWindowController::closeChildWindows() {
    for (QWidget* child : childWindows(window())) {
        child->close();
    }
}

}  // namespace gui
