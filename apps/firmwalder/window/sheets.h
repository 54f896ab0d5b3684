#pragma once

#include <functional>
#include <string>
#include <vector>

class QWidget;

// Questions and messages over the main window. All return at once, on the main thread; the answer
// comes by the function that they are given.
namespace app {

// How a licence sheet ended.
enum SheetCode_t : int { Cancelled = 0, Agreed = 1, Dismissed = 2 };  // the first two are Qt's

// Shows the licences one after another. Agreed when the user agreed to all of them, at once when
// there are none; the first that is declined ends it.
void showAgreements(QWidget* window, const std::wstring& text, std::vector<std::wstring> links,
                    std::function<void(SheetCode_t)> done);

struct AgreementButton_t {
    std::wstring title;
    std::wstring tip;
};
// Asks about notes in HTML, such as what an update changes. Without a title there is no button.
void showNotesAgreement(QWidget* window, const std::wstring& text, const std::wstring& notes,
                        const AgreementButton_t& agree, const AgreementButton_t& cancel,
                        std::function<void(SheetCode_t)> done);

void showMessage(QWidget* window, const std::wstring& title, const std::wstring& text);

// Gives the number of the button, from 0. Closing the sheet counts as the last button.
void showQuestion(QWidget* window, const std::wstring& title, const std::wstring& text,
                  const std::vector<std::wstring>& buttons, std::function<void(int)> done);

// Asks with the buttons "Try Again" and "Cancel".
void askToRetry(QWidget* window, const std::wstring& title, const std::wstring& text,
                std::function<void()> retry);

}  // namespace app
