/*
 * Small helpers for Qt widgets: opacity fades, text replacement through a tree of views, frame
 * arithmetic, hex colours, and questions about a widget or a text. A running fade lives in the
 * graphics effect of its view, and crossFadeView() watches that effect to learn when the fade is
 * over. isObjectEditableText() asks webFrameFromWebDocumentView() first, because a web view is
 * itself a text widget and would otherwise be judged by its own read-only flag.
 */
#include "GUI/additions/utilities.h"

#include <QAbstractSpinBox>
#include <QApplication>
#include <QComboBox>
#include <QEventLoop>
#include <QGraphicsOpacityEffect>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPropertyAnimation>
#include <QRegularExpression>

#include "GUI/additions/text_fitting.h"
#include "GUI/additions/web_view.h"

namespace gui {

namespace {

constexpr std::chrono::milliseconds cCrossFadeDuration{350};
constexpr double cFitSideRoom = 32;

bool IsTextInput(const WebElement_t& element) {
    const QString tag = element.tagName.toLower();
    return tag == "textarea" || (tag == "input" && element.type.toLower() == "text");
}

}  // namespace

void fadeView(QWidget& view, double from, double to, std::chrono::milliseconds duration,
              std::function<void()> completion) {
    auto* effect = new QGraphicsOpacityEffect;
    effect->setOpacity(from);
    view.setGraphicsEffect(effect);  // deletes an earlier one with its animation
    auto* animation = new QPropertyAnimation(effect, "opacity", effect);
    // Without a start value the animation begins at the property's current value, which is the
    // `from` set above.
    animation->setEndValue(to);
    animation->setDuration(static_cast<int>(duration.count()));
    const auto finish = [effect, completion = std::move(completion)] {
        // A disabled effect no longer touches the painting, so a view faded to 0 would show again
        // at full strength unless the completion hides it. The change also emits enabledChanged,
        // on which crossFadeView() waits.
        effect->setEnabled(false);
        if (completion) {
            completion();
        }
    };
    // Queued, so that the completion may start another fade.
    QObject::connect(animation, &QPropertyAnimation::finished, effect, finish,
                     Qt::QueuedConnection);
    animation->start();
}

void GUIUtilities::crossFadeView(QWidget& toHide, QWidget& toShow, BlockingMode_t mode) {
    QEventLoop loop;
    toShow.show();
    fadeView(toShow, 0, 1, cCrossFadeDuration);
    fadeView(toHide, 1, 0, cCrossFadeDuration, [&toHide] { toHide.hide(); });
    if (mode == BlockingMode_t::Blocking) {
        // Fetched after the fades have begun, since fadeView() gives the view a new effect.
        QGraphicsEffect* fade = toHide.graphicsEffect();
        QObject::connect(fade, &QGraphicsEffect::enabledChanged, &loop, &QEventLoop::quit);
        // A later fade of the same view, or the view's end, deletes the effect without disabling
        // it. The loop would then never quit.
        QObject::connect(fade, &QObject::destroyed, &loop, &QEventLoop::quit);
        loop.exec(QEventLoop::ExcludeUserInputEvents);
    }
}

void GUIUtilities::replaceOccurencesOf(const QString& search, const QString& replacement,
                                       QWidget& root) {
    // QString finds an empty text everywhere, so the replacement would be inserted between the
    // characters.
    if (search.isEmpty()) {
        return;
    }
    QList<QWidget*> views = root.findChildren<QWidget*>();
    // findChildren() does not include the object it is called on.
    views.prepend(&root);
    for (QWidget* view : views) {
        if (isTextField(*view) && stringValue(*view).contains(search)) {
            setStringValue(*view, stringValue(*view).replace(search, replacement));
        }
    }
}

double GUIUtilities::doubleClickInterval() {
    const std::chrono::milliseconds interval(QApplication::doubleClickInterval());
    return std::chrono::duration<double>(interval).count();
}

QRectF GUIUtilities::frameFromOldFrame(const QRectF& oldFrame, const QSizeF& newSize,
                                       unsigned alignment) {
    // The growth is taken off the origin, which keeps the far edge in place: x 10 and width 100
    // growing to 131 give a shift of 31, x -21, and a right edge still at 110. Centred, the shift
    // is 15 and x is -5. gcKeepLeft sets the shift to 0, so the centring bit then changes nothing.
    int shiftX =
        (alignment & gcKeepLeft) ? 0 : static_cast<int>(newSize.width() - oldFrame.width());
    if (alignment & gcCenterHorizontally) {
        shiftX /= 2;
    }
    int shiftY =
        (alignment & gcKeepBottom) ? 0 : static_cast<int>(newSize.height() - oldFrame.height());
    if (alignment & gcCenterVertically) {
        shiftY /= 2;
    }
    return {QPointF(oldFrame.x() - shiftX, oldFrame.y() - shiftY), newSize};
}

QColor GUIUtilities::colorFromHexString(const QString& text) {
    static const QRegularExpression cNumber("^\\s*(?:0[xX])?([0-9a-fA-F]+)");
    constexpr int cColorDigits = 6;
    // The last six digits count, so "0x11223344" gives 223344, and a long number cannot overflow
    // toUInt(). Without a match the captured text is empty, which converts to 0, black.
    return QColor(cNumber.match(text).captured(1).right(cColorDigits).toUInt(nullptr, 16));
}

bool GUIUtilities::isPointVisible(const QPoint& point, const QWidget& window) {
    return QApplication::topLevelAt(window.mapToGlobal(point)) == &window;
}

bool GUIUtilities::isObjectEditableText(const QObject* object) {
    if (const auto* web = webFrameFromWebDocumentView(qobject_cast<const QWidget*>(object))) {
        const auto element = web->activeElement();
        return element && IsTextInput(*element);
    }
    if (const auto* box = qobject_cast<const QComboBox*>(object)) {
        return box->isEditable();
    }
    if (object != nullptr && object->inherits("QDateTimeEdit")) {
        return true;
    }
    const bool isText =
        qobject_cast<const QLineEdit*>(object) || qobject_cast<const QAbstractSpinBox*>(object) ||
        qobject_cast<const QTextEdit*>(object) || qobject_cast<const QPlainTextEdit*>(object);
    // The four classes share no base class with this property, so it is read by name.
    return isText && !object->property("readOnly").toBool();
}

const WebView_t* GUIUtilities::webFrameFromWebDocumentView(const QWidget* view) {
    for (; view != nullptr; view = view->parentWidget()) {
        // WebView_t declares no Q_OBJECT, so qobject_cast could not tell it from a plain
        // QTextBrowser. The search starts at the view itself and climbs, so the viewport inside a
        // web view leads to it too.
        if (const auto* web = dynamic_cast<const WebView_t*>(view)) {
            return web;
        }
    }
    return nullptr;
}

bool GUIUtilities::willStringFit(const QString& text, const QFont& font, const QRectF& rect) {
    // A rectangle 200 wide is measured with 168.
    return rect.height() >= wrappedTextHeight(text, font, rect.width() - cFitSideRoom);
}

}  // namespace gui
