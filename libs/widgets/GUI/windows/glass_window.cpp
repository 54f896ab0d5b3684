#include "GUI/windows/glass_window.h"

#include <QMoveEvent>
#include <QPointer>
#include <QWindow>
#include <utility>

namespace gui {

namespace {

constexpr const char* cTieName = "childWindow";

// Belongs to the parent, and ends with either window.
class Tie_t : public QObject {
public:
    Tie_t(QWidget& parent, QWidget& child) : QObject(&parent), mChild(child), mPlace(parent.pos()) {
        setObjectName(cTieName);
        parent.installEventFilter(this);
        connect(&child, &QObject::destroyed, this, [this] { delete this; });
    }

    QWidget& Child() const { return mChild; }

private:
    bool eventFilter(QObject* watched, QEvent* event) override {
        if (event->type() == QEvent::Move) {
            const QPoint place = static_cast<QWidget*>(watched)->pos();
            mChild.move(mChild.pos() + place - std::exchange(mPlace, place));
        }
        return false;
    }

    QWidget& mChild;
    QPoint mPlace;
};

QList<Tie_t*> Ties(const QWidget& parent) {
    QList<Tie_t*> ties;
    for (QObject* tie : parent.findChildren<QObject*>(cTieName, Qt::FindDirectChildrenOnly)) {
        ties << static_cast<Tie_t*>(tie);
    }
    return ties;
}

}  // namespace

void addChildWindow(QWidget& parent, QWidget& child) {
    if (!childWindows(parent).contains(&child)) {
        new Tie_t(parent, child);
    }
    child.winId();  // makes the system's window
    child.windowHandle()->setTransientParent(parent.windowHandle());
}

void removeChildWindow(QWidget& parent, const QWidget& child) {
    for (Tie_t* tie : Ties(parent)) {
        if (&tie->Child() == &child) {
            delete tie;
        }
    }
}

QList<QWidget*> childWindows(const QWidget& parent) {
    QList<QWidget*> windows;
    for (const Tie_t* tie : Ties(parent)) {
        windows << &tie->Child();
    }
    return windows;
}

BorderlessWindow_t::BorderlessWindow_t() : QWidget(nullptr, Qt::Tool | Qt::FramelessWindowHint) {
    setAttribute(Qt::WA_TranslucentBackground);
    setMouseTracking(true);
}

void BorderlessWindow_t::setVisible(bool visible) {
    if (visible && !isVisible()) {
        setAttribute(Qt::WA_ShowWithoutActivating, !canBecomeKeyWindow());
        Qt::WindowFlags flags = windowFlags();
        flags.setFlag(Qt::WindowDoesNotAcceptFocus, !canBecomeKeyWindow());
        flags.setFlag(Qt::WindowStaysOnTopHint, level() > 0);
        // Unlike setWindowFlags() this keeps the system's window, and with it its parent.
        overrideWindowFlags(flags);
        if (windowHandle() != nullptr) {
            windowHandle()->setFlags(flags);
        }
    }
    QWidget::setVisible(visible);
}

}  // namespace gui
