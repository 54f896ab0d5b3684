#pragma once

#include <memory>
#include <string>

#include "WIN/question.h"

class QWidget;

// What only a desktop can do: opening files and links with the user's programs, and questions about
// our own windows. For the main thread.
namespace win {

// The interface to the desktop. The window layer installs its own implementation while a window
// runs. This default needs no window: it opens things with the system's opener, and prints alerts.
class Desktop_t {
public:
    virtual ~Desktop_t() = default;

    // Opens a path or an address with the user's program for its kind. False when there is none.
    virtual bool Open(const std::wstring& target);
    virtual bool OpenWith(const std::wstring& application, const std::wstring& path);
    // Shows an item selected in the file manager, or failing that opens its folder.
    virtual bool Reveal(const std::wstring& item, const std::wstring& folder);
    virtual void Deactivate() {}  // gives the focus to other programs

    // Asks the question and waits for the answer, which is the index of a button; may be called
    // from any thread. Without a window the texts go to the standard error output, and the first
    // button answers at once.
    virtual std::size_t Ask(const Question_t& question);
    // Like Ask, with a warning sign and one button.
    virtual void ShowAlert(const std::wstring& message, const std::wstring& details,
                           const std::wstring& button);

    virtual QWidget* MainWindow() { return nullptr; }
    virtual bool IsAppModal() { return false; }  // a modal dialog is open
    virtual float MainScreenScaleFactor() { return 1; }
};

Desktop_t& Desktop();
void SetDesktop(std::unique_ptr<Desktop_t> desktop);  // null restores the default

QWidget* MainWindow();  // may be null
bool IsAppModal();
float MainScreenScaleFactor();  // pixels to a point: 1, 2 ...

// Opens a file with a certain application; an empty name leaves the choice to the user's settings.
// Like OpenLink and SendEmail it gives false when no program could be started.
bool OpenFile(const std::wstring& path, const std::wstring& application, bool deactivate);
bool OpenLink(const std::wstring& link);  // a web address may lack its "http://"
// Opens a new message, which the user may change and send.
bool SendEmail(const std::wstring& address, const std::wstring& subject, const std::wstring& body);

}  // namespace win
