#include "GUI/windows/glass_window.h"

#include <QApplication>
#include <QEvent>
#include <QPointer>
#include <QWindow>
#include <utility>

namespace gui {

namespace {

constexpr const char* cTieName = "parentWindow";

// Belongs to the child, and ends with either window.
class Tie_t : public QObject {
public:
    Tie_t(QWidget& parent, QWidget& child)
        : QObject(&child), mParent(parent), mChild(child), mPlace(parent.pos()) {
        setObjectName(cTieName);
        parent.installEventFilter(this);
        child.installEventFilter(this);
        connect(&parent, &QObject::destroyed, this, [this] {
            QWidget& window = mChild;
            delete this;
            window.close();
        });
        HideWithoutParent();
    }

    QWidget& Parent() const { return mParent; }

private:
    bool eventFilter(QObject* watched, QEvent* event) override {
        if (watched == &mChild) {
            ChildDoes(*event);
        } else {
            ParentDoes(*event);
        }
        return false;
    }

    void ParentDoes(const QEvent& event) {
        switch (event.type()) {
            case QEvent::Move: {
                const QPoint place = mParent.pos();
                mChild.move(mChild.pos() + place - std::exchange(mPlace, place));
                break;
            }
            case QEvent::Close:
                // The window may refuse, or ask the user first in an event loop of its own. The
                // mark lasts until control is back in the present loop, so that only a close finds
                // it.
                mClosing = new QObject(this);
                mClosing->deleteLater();
                if (!mParent.isVisible()) {
                    mChild.close();
                }
                break;
            case QEvent::Hide:
                if (mClosing) {
                    mChild.close();
                } else {
                    HideChild();
                }
                break;
            case QEvent::Show:
                if (event.spontaneous()) {  // no longer minimised
                    BringChildBack();
                }
                break;
            case QEvent::ShowToParent:  // unlike Show, when the window is there
                BringChildBack();
                break;
            default:
                break;
        }
    }

    void ChildDoes(const QEvent& event) {
        if (event.type() == QEvent::Close) {
            mComesBack = false;
        } else if (event.type() == QEvent::ShowToParent) {
            HideWithoutParent();
        }
    }

    bool IsParentAway() const { return !mParent.isVisible() || mParent.isMinimized(); }

    void HideChild() {
        if (mChild.isVisible()) {
            mComesBack = true;
            mChild.hide();
        }
    }

    void HideWithoutParent() {
        if (IsParentAway()) {
            HideChild();
        }
    }

    void BringChildBack() {
        if (!IsParentAway() && std::exchange(mComesBack, false)) {
            // Window managers minimise it with its parent, and would do so again with both.
            mChild.setWindowState(mChild.windowState() & ~Qt::WindowMinimized);
            mChild.show();
            mChild.raise();
        }
    }

    QWidget& mParent;
    QWidget& mChild;
    QPoint mPlace;
    QPointer<QObject> mClosing;
    bool mComesBack = false;
};

const Tie_t* TieOf(const QWidget& child) {
    return static_cast<const Tie_t*>(
        child.findChild<QObject*>(cTieName, Qt::FindDirectChildrenOnly));
}

}  // namespace

void addChildWindow(QWidget& parent, QWidget& child) {
    if (const Tie_t* tie = TieOf(child); tie == nullptr || &tie->Parent() != &parent) {
        delete tie;
        new Tie_t(parent, child);
    }
    child.winId();  // makes the system's window
    child.windowHandle()->setTransientParent(parent.windowHandle());
}

void removeChildWindow(QWidget& parent, const QWidget& child) {
    if (const Tie_t* tie = TieOf(child); tie != nullptr && &tie->Parent() == &parent) {
        delete tie;
    }
}

QList<QWidget*> childWindows(const QWidget& parent) {
    QList<QWidget*> windows;
    for (QWidget* window : QApplication::topLevelWidgets()) {
        const Tie_t* tie = TieOf(*window);
        if (tie != nullptr && &tie->Parent() == &parent) {
            windows << window;
        }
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
        // A child is above its parent anyway. It must not be above the parent's dialogs too, nor
        // above other programs.
        const bool isChild =
            windowHandle() != nullptr && windowHandle()->transientParent() != nullptr;
        flags.setFlag(Qt::WindowStaysOnTopHint, level() > 0 && !isChild);
        // Unlike setWindowFlags() this keeps the system's window, and with it its parent.
        overrideWindowFlags(flags);
        if (windowHandle() != nullptr) {
            windowHandle()->setFlags(flags);
        }
    }
    QWidget::setVisible(visible);
}

}  // namespace gui
