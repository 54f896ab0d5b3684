#pragma once

#include <QAction>
#include <QLineEdit>
#include <optional>

#include "GLO/smart_ptr.h"

// Small things for the views of a navigation: a title to edit, web content, menus.
namespace gui {

class WebView_t;

// Looks like a label, which shows the start of its text, until the user clicks it or comes to it by
// a key, and again after Return. Its window's getting the keyboard does not begin an edit.
class GUIEditableLabel : public QLineEdit {
public:
    explicit GUIEditableLabel(QWidget* parent = nullptr);

private:
    struct Look_t {
        QPalette palette;
        QFont font;
        bool hasFrame;
    };

    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    void passFocusOn();
    void setLook(const Look_t& look);

    std::optional<Look_t> mOriginalLook;  // while it is edited
};

class WebViewObserverIntf_t : public glo::RefCounter_t {
public:
    virtual void WebViewLoaded(WebView_t* view) = 0;
};

// While it lives, it holds the observer and tells it whenever the web view has loaded a page.
class GUIWebViewDelegate : public QObject {
public:
    GUIWebViewDelegate(WebView_t& view, glo::SmartPtr_t<WebViewObserverIntf_t> observer);
    WebViewObserverIntf_t* observer() const { return mObserver.Get(); }

private:
    glo::SmartPtr_t<WebViewObserverIntf_t> mObserver;
};

// While highlighted it shows the picture NAME-alt in place of NAME, if there is one.
class GUIAltImageMenuItem : public QAction {
public:
    GUIAltImageMenuItem(const QString& title, const QString& imageName, QObject* parent = nullptr);

    void setImage(const QString& name);  // in place of setIcon(), whose picture wouldn't last
    void useAltImage();
    void useDefaultImage();

private:
    QString mDefaultImageName;
    bool mIsUsingAltImage = false;
};

// Switches the pictures of GUIAltImageMenuItem in the menus that it is given.
class GUIAltImageMenuDelegate {
public:
    static GUIAltImageMenuDelegate& sharedDelegate();

    void becomeDelegateOf(QMenu& menu) const;
    void menu(const QMenu& menu, const QAction* willHighlightItem) const;
    void menuDidClose(const QMenu& closed) const { menu(closed, nullptr); }

private:
    GUIAltImageMenuDelegate() = default;
};

}  // namespace gui
