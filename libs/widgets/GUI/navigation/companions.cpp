/*
 * Holds a line edit that looks like a label until it is edited, a link from a web view's loading
 * to an observer, and menu items with a second icon for the highlight. In the label, a filled
 * mOriginalLook means that editing goes on; the focus events save and restore it. In a watched
 * menu, an event filter runs before the menu paints and has the shared delegate choose the icons
 * by the active action.
 */
#include "GUI/navigation/companions.h"

#include <QApplication>
#include <QFocusEvent>
#include <QMenu>
#include <algorithm>
#include <utility>

#include "GUI/additions/resources.h"
#include "GUI/additions/web_view.h"
#include "GUI/widget_additions.h"

namespace gui {

namespace {

// QMenu doesn't tell when an item is no longer highlighted, but it paints itself anew.
class BeforePainting_t : public QObject {
public:
    using QObject::QObject;

    bool eventFilter(QObject* watched, QEvent* event) override {
        // Shared by the filters of different menus, because setting an icon sends ActionChanged at
        // once to the other menus that hold the action too.
        static bool isSwitching = false;
        if (event->type() == QEvent::Paint) {
            const auto& menu = *static_cast<QMenu*>(watched);
            isSwitching = true;
            GUIAltImageMenuDelegate::sharedDelegate().menu(menu, menu.activeAction());
            isSwitching = false;
        }
        // A menu that heard of it would undo its scrolling, and two with a common item would make
        // each other paint for ever.
        return isSwitching && event->type() == QEvent::ActionChanged;
    }
};

}  // namespace

GUIEditableLabel::GUIEditableLabel(QWidget* parent) : QLineEdit(parent) {
    QPalette colors = palette();
    colors.setColor(QPalette::Base, Qt::transparent);
    setLook({colors, font(), false});
    connect(this, &QLineEdit::returnPressed, this, [this] { clearFocus(); });
    connect(this, &QLineEdit::textChanged, this, [this] {
        // Shows the start of a long text; during editing this would take the cursor from the user.
        if (!mOriginalLook) {
            home(false);
        }
    });
}

void GUIEditableLabel::focusInEvent(QFocusEvent* event) {
    constexpr double cRoomForFrame = 5;  // points
    constexpr double cSmallestLegible = 7;
    // Only the window became active, so the user hasn't asked to edit. An edit already going on
    // continues.
    if (event->reason() == Qt::ActiveWindowFocusReason && !mOriginalLook) {
        passFocusOn();
        return;
    }
    // Skipped on return from a popup or another window, where the editing look would be saved as
    // the original.
    if (!mOriginalLook) {
        mOriginalLook = {palette(), font(), hasFrame()};
        Look_t editing{palette(), QApplication::font(), true};
        editing.palette.setColor(QPalette::Base, Qt::white);
        editing.palette.setColor(QPalette::Text, Qt::black);
        const double size = QFontInfo(font()).pointSizeF();
        // Smaller to make room for the frame, but not below 7 unless the label's font already was:
        // 18 becomes 13, 10 becomes 7 and 6 stays 6.
        editing.font.setPointSizeF(
            std::max(size - cRoomForFrame, std::min(size, cSmallestLegible)));
        setLook(editing);
    }
    QLineEdit::focusInEvent(event);
}

void GUIEditableLabel::focusOutEvent(QFocusEvent* event) {
    // A context menu or a switch of windows takes the focus only for a while, so editing goes on.
    const bool isBackSoon =
        event->reason() == Qt::PopupFocusReason || event->reason() == Qt::ActiveWindowFocusReason;
    if (mOriginalLook && !isBackSoon) {
        setLook(*std::exchange(mOriginalLook, std::nullopt));
        home(false);
    }
    QLineEdit::focusOutEvent(event);
}

// To the next control that Tab reaches and that is no such label, if there is one.
void GUIEditableLabel::passFocusOn() {
    const auto takesFocus = [](const QWidget& control) {
        return control.focusPolicy() & Qt::TabFocus && control.isEnabled() && control.isVisible() &&
               dynamic_cast<const GUIEditableLabel*>(&control) == nullptr;
    };
    QWidget* next = nextInFocusChain();
    // The focus chain is a ring, so without a match the search ends back at this label.
    while (next != this && !takesFocus(*next)) {
        next = next->nextInFocusChain();
    }
    if (next == this) {
        clearFocus();
    } else {
        next->setFocus(Qt::ActiveWindowFocusReason);
    }
}

void GUIEditableLabel::setLook(const Look_t& look) {
    setPalette(look.palette);
    setFont(look.font);
    setFrame(look.hasFrame);
}

GUIWebViewDelegate::GUIWebViewDelegate(WebView_t& view,
                                       glo::SmartPtr_t<WebViewObserverIntf_t> observer)
    : mObserver(std::move(observer)) {
    if (mObserver.Get() != nullptr) {
        view.whenLoaded(*this, [this, &view] { mObserver->WebViewLoaded(&view); });
    }
}

GUIAltImageMenuItem::GUIAltImageMenuItem(const QString& title, const QString& imageName,
                                         QObject* parent)
    : QAction(textForButton(title), parent) {
    setImage(imageName);
}

void GUIAltImageMenuItem::setImage(const QString& name) {
    mDefaultImageName = name;
    mIsUsingAltImage = false;
    setIcon(imageNamed(name));
}

void GUIAltImageMenuItem::useAltImage() {
    // The delegate calls this at each painting while the item is highlighted, and the image is
    // looked up only the first time. Where there is no "-alt" picture, the flag is set all the
    // same and the default icon stays.
    if (std::exchange(mIsUsingAltImage, true)) {
        return;
    }
    if (const QPixmap alternate = imageNamed(mDefaultImageName + "-alt"); !alternate.isNull()) {
        setIcon(alternate);
    }
}

void GUIAltImageMenuItem::useDefaultImage() {
    if (std::exchange(mIsUsingAltImage, false)) {
        setIcon(imageNamed(mDefaultImageName));
    }
}

GUIAltImageMenuDelegate& GUIAltImageMenuDelegate::sharedDelegate() {
    static GUIAltImageMenuDelegate delegate;
    return delegate;
}

void GUIAltImageMenuDelegate::becomeDelegateOf(QMenu& watched) const {
    // The menu owns the filter, which goes when the menu does.
    watched.installEventFilter(new BeforePainting_t(&watched));
    QObject::connect(&watched, &QMenu::aboutToHide, [this, &watched] { menuDidClose(watched); });
}

void GUIAltImageMenuDelegate::menu(const QMenu& menu, const QAction* willHighlightItem) const {
    for (QAction* action : menu.actions()) {
        if (auto* item = dynamic_cast<GUIAltImageMenuItem*>(action)) {
            // With no active action the pointer is null and matches no item, so the items get
            // their default image.
            item == willHighlightItem ? item->useAltImage() : item->useDefaultImage();
        }
    }
}

}  // namespace gui
