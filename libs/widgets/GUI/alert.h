#pragma once

#include <QMessageBox>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "WIN/desktop.h"
#include "WIN/question.h"

namespace gui {

// What an error has to say to the user. Any text may be empty.
struct NSError {
    std::wstring localizedDescription{};
    std::wstring localizedFailureReason{};
    std::wstring localizedRecoverySuggestion{};
    std::vector<std::wstring> localizedRecoveryOptions{};  // titles of buttons
    std::wstring helpAnchor{};
    std::shared_ptr<const NSError> underlyingError{};
};

// Description, reason and suggestion, as paragraphs.
std::wstring localizedTextFromError(const NSError& error, bool includeDescription);

// The box behind every question and alert. For the main thread.
//
// Its response is gui::gcFirstButtonReturn plus the index of the button.
class NSAlert : public QMessageBox {
public:
    using Completion_t = std::function<void(long response)>;

    explicit NSAlert(const win::Question_t& question, QWidget* window = nullptr);
    // Without an error, or its description, the alert tells of an unknown one.
    static std::unique_ptr<NSAlert> gui_alertWithError(const NSError* error);

    long runModal();
    // As a sheet it blocks only that window. The alert must live until it is answered; the
    // completion is called afterwards, from the event loop, and may delete it.
    void gui_beginSheetModalForWindow(QWidget& window, Completion_t completion);
    long runModalSheetForWindowSynchronous(QWidget& window);

    const std::wstring& helpAnchor() const { return mHelpAnchor; }

private:
    void setVisible(bool visible) override;
    void showEvent(QShowEvent* event) override;
    void fitIntoScreen();
    void becomeSheetOf(QWidget& window);
    long response() const;

    std::vector<QPushButton*> mButtons;
    std::chrono::duration<double> mTimeout;
    std::wstring mHelpAnchor;
};

// The desktop of a program with widgets: its questions are boxes over the main window, if there is
// one. Any thread may ask, and the main thread shows the box.
class WidgetDesktop_t : public win::Desktop_t {
public:
    std::size_t Ask(const win::Question_t& question) override;
};

}  // namespace gui
