#pragma once

#include <QDialog>
#include <QScrollArea>
#include <QString>
#include <string>

#include "firmwalder/window/actions.h"

class QBoxLayout;
class QLabel;

// What the pages of the main window, and the sheets above it, are made of.
namespace app {

QString Q(const std::wstring& text);

// Lengths are given for text of the normal size; larger text needs more room everywhere.
int Scaled(int pixels, const QWidget& widget);
// How large a window may be to stand on the screen with its frame. A sheet gets the frame of its
// window.
QSize RoomOnScreen(const QWidget& window);
int ScaledWidth(int pixels, const QWidget& window);  // no more than that

// Shows the text as it is, on as many lines as it needs: names of devices and updates come from
// outside and must not be taken for HTML.
QLabel* Label(const char* name, const std::wstring& text);
QLabel* Title(const char* name, const std::wstring& text);

// The icon for success or failure.
enum class Mark_t { Good, Bad };
QLabel* Mark(Mark_t mark);

// A view that is as high as its content needs. Where the screen has no room for that, the content
// scrolls.
class Scrolled : public QScrollArea {
public:
    explicit Scrolled(QLayout* content);
    int heightForWidth(int width) const override;

protected:
    void resizeEvent(QResizeEvent* event) override;
};

// A dialog in which Escape does what the button "mCancelButton" does: nothing while that is
// disabled or hidden.
class Cancellable : public QDialog {
protected:
    void keyPressEvent(QKeyEvent* event) override;
};

// Builds a page from top to bottom, with its buttons in the last line:
//
//     Page_t("Failed", actions)
//         .Mark(Mark_t::Bad)
//         .Title("text", "That did not work.")
//         .Next("retry", "Try Again", &WindowActionsIntf_t::retry)
//         .Done();
class Page_t {
public:
    using Action_t = void (WindowActionsIntf_t::*)();

    Page_t(const char* name, WindowActionsIntf_t& actions);

    // Adds the icon beside the texts that follow.
    Page_t& Mark(Mark_t mark);
    // Adds a text. Without a key it comes later.
    Page_t& Title(const char* name, const char* key = "");
    Page_t& Line(const char* name, const char* key = "");
    Page_t& Add(QWidget* widget, int stretch = 0);
    // A progress display: the current step, a bar, and the remaining time.
    Page_t& Progress();
    // A busy indicator without a percentage.
    Page_t& Busy();

    // Adds a text to the last line, before its buttons.
    Page_t& Note(const char* name);
    Page_t& Button(const char* name, const char* key, Action_t action);
    // The one thing that the user most likely wants to do now.
    Page_t& Next(const char* name, const char* key, Action_t action);

    QWidget* Done();

private:
    Page_t& AddText(QLabel* label);

    WindowActionsIntf_t& mActions;
    QWidget* mPage;
    QBoxLayout* mContent;
    QBoxLayout* mTexts;  // beside the mark; null once something else stands below it
    QBoxLayout* mButtons;
    bool mIsFilled = false;
};

}  // namespace app
